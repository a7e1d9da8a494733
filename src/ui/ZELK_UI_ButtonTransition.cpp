/*
 * Finds the controls below this object, gives each targeted one a handler, and drives the handlers
 * from a single OnFrame. Handlers enter activeHandlers through Register when their goal changes,
 * and leave it when Tick reports that they have arrived.
 */
#include "ui/ZELK_UI_ButtonTransition.h"

#include <algorithm>

#include "engine/core/Time.h"
#include "engine/ui/Button.h"
#include "engine/ui/Toggle.h"
#include "input/touch/ZELK_UIController.h"
#include "ui/ZELK_UI_ButtonTextHighlighter.h"
#include "ui/ZELK_UI_ButtonTransitionHandler.h"

using namespace engine;
using Handler = ZELK_UI_ButtonTransitionHandler;

void ZELK_UI_ButtonTransition::OnCreate() {
    allHandlers.reserve(160);
    activeHandlers.reserve(16);
    Refresh();
}

void ZELK_UI_ButtonTransition::Refresh() {
    Host().Each<Control>(
        [this](Control& control) {
            // An existing handler marks a control as done, so repeated scans add no duplicates.
            if (control.Host().Get<Handler>() || !IsTargeted(control)) return;
            auto& handler = control.Host().Add<Handler>();
            handler.Initialize(*this, control);
            allHandlers.push_back(&handler);
        },
        Inactive::Include);
    nextRescanTime = Time::UnscaledNow() + rescanInterval;
}

bool ZELK_UI_ButtonTransition::IsTargeted(const Control& control) const {
    // Controls with either of these components are left alone, as are those without a tint of
    // their own.
    if (!control.tinted || control.Host().Get<ZELK_UIController>() || control.Host().Get<ZELK_UI_ButtonTextHighlighter>()) return false;
    return dynamic_cast<const Button*>(&control)   ? includeButtons
           : dynamic_cast<const Toggle*>(&control) ? includeToggles
                                                   : includeOtherSelectables;
}

void ZELK_UI_ButtonTransition::ResampleLabelColors() {
    for (const Ref<Handler>& handler : allHandlers)
        if (handler) handler->ResampleLabelColors();
}

void ZELK_UI_ButtonTransition::Register(Handler& handler) {
    if (std::find(activeHandlers.begin(), activeHandlers.end(), &handler) == activeHandlers.end()) activeHandlers.push_back(&handler);
}

void ZELK_UI_ButtonTransition::Unregister(Handler& handler) { std::erase(activeHandlers, &handler); }

void ZELK_UI_ButtonTransition::OnFrame() {
    // Destroyed handlers must go first, since the next loop does not test for null. Watching comes
    // before ticking, so a control that has just changed its interactability starts moving in this
    // same frame.
    std::erase_if(allHandlers, [](const Ref<Handler>& handler) { return !handler; });
    for (const Ref<Handler>& handler : allHandlers) handler->WatchInteractable();
    std::erase_if(activeHandlers, [](const Ref<Handler>& handler) { return !handler || !handler->Tick(Time::UnscaledDelta()); });
    if (autoRescan && Time::UnscaledNow() >= nextRescanTime) Refresh();
}

void ZELK_UI_ButtonTransition::OnDisable() {
    // Settling also clears each handler's registered flag; with the list emptied but the flag
    // still set, a handler would not register again.
    for (const Ref<Handler>& handler : activeHandlers)
        if (handler) handler->ForceSettle();
    activeHandlers.clear();
}
