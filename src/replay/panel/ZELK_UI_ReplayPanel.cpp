// How the panel comes, fades and goes.

#include "replay/panel/ZELK_UI_ReplayPanel.h"

#include "camera/ZELK_PhotoMode.h"
#include "engine/core/Time.h"
#include "engine/ui/Button.h"
#include "engine/ui/FadeGroup.h"
#include "engine/ui/Slider.h"
#include "replay/panel/ZELK_UI_ReplaySurfaces.h"
#include "ui/Widgets.h"
#include "ui/ZELK_UI_PageFader.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;
using Panel = ZELK_UI_ReplayPanel;

namespace {

constexpr double REEVALUATE_INTERVAL = 0.5;  // s
constexpr float FADE_SECONDS = 0.3f;
constexpr float HIDDEN_ALPHA = 0.05f;  // below it a finger cannot see what it presses

// Both the widget and the release callback may be left out. The reveal blocker, for one, passes
// only a press.
void RelayPresses(const Component* widget, Panel& panel, void (Panel::*down)(), void (Panel::*up)() = nullptr) {
    if (!widget) return;
    auto& relay = RelayOn<ZELK_UI_ReplayScrubHandler>(*widget);
    relay.onDown.Add(panel, down);
    if (up) relay.onUp.Add(panel, up);
}

}

void Panel::Bind() {
    // OnCreate and Show both come here, and the flag lets only the first call through. A second
    // pass would register each handler again and list each shot button twice.
    if (std::exchange(bound, true)) return;
    BindControls(desktop);
    BindControls(mobile);
    if (dragSurface) RelayOn<ZELK_UI_ReplayDragSurface>(*dragSurface).panel = this;
    RelayPresses(revealBlocker.get(), *this, &Panel::Reveal);
}

void Panel::BindControls(const Controls& controls) {
    RelayPresses(controls.timeline.get(), *this, &Panel::BeginScrub, &Panel::EndScrub);
    RelayPresses(controls.rewindButton.get(), *this, &Panel::BeginRewindHold, &Panel::EndRewindHold);

    // A button gets its shot from its place in the list. An empty entry is skipped without moving
    // the others up, and buttons beyond SHOT_ORDER are ignored.
    for (std::size_t i = 0; i < std::min(controls.shotButtons.size(), SHOT_ORDER.size()); ++i) {
        Button* const button = controls.shotButtons[i].get();
        if (!button) continue;
        Drawable* const plate = button->target ? button->target.get() : button->Host().Get<Drawable>();
        Text* const label = button->Host().FindBelow<Text>(Inactive::Include);
        // The colours are read before the first PaintShotButtons, since Show binds before it
        // refreshes. Read later, they could be the highlight colours, and the button would never
        // look unselected again.
        allShotButtons.push_back({SHOT_ORDER[i], button, plate, label, plate ? plate->color : Color{1}, label ? label->color : Color{1}});
    }
}

void Panel::OnEnable() {
    ZELK_ReplayDirector::OnStateChanged.Add(*this, &Panel::Director_OnStateChanged);
    nextReevaluateTime = 0;
    Sync();
}

void Panel::OnDisable() {
    // Unsubscribed before Hide, so that what the director reports while the holds are released
    // does not come back into Sync.
    ZELK_ReplayDirector::OnStateChanged.Remove(*this, &Panel::Director_OnStateChanged);
    if (shown) Hide(true);
}

void Panel::Director_OnStateChanged(ZELK_ReplayDirector&) {
    Sync();
    const bool paused = director && director->IsPaused();
    // The exchange stands first so that wasPaused follows each notification, even when a later
    // condition fails. Only the step into pause reveals the panel, not every report during it.
    if (!std::exchange(wasPaused, paused) && paused && shown && visibility < 1 && !photoModeHidden) Reveal();
    if (shown) RefreshControls();
}

void Panel::OnFrame() {
    Sync();
    // Before the return below, because the settings row must also be kept up to date while no
    // replay is shown.
    RefreshSettingsButton();
    if (!shown || FollowPhotoMode()) return;

    if (Time::UnscaledNow() >= nextReevaluateTime) {
        nextReevaluateTime = Time::UnscaledNow() + REEVALUATE_INTERVAL;
        SelectLayout(false);
        RefreshShotAvailability();
    }
    ReadKeyboard();
    if (!shown) return;  // a key has ended the replay
    UpdateAutoHide();
    RefreshControls();
}

// Safe to repeat: it acts only where the wish and the shown flag differ. The director may be null
// when it leads to Hide, which is why the release methods check for it.
void Panel::Sync() {
    director = ZELK_ReplayDirector::Current();
    const bool wanted = director && ZELK_ReplayDirector::IsActive();
    if (wanted && !shown) Show();
    else if (!wanted && shown) Hide(false);
}

void Panel::Show() {
    shown = true;
    Bind();
    // The states must be taken once for each showing. A second call would record the objects as
    // already hidden, and Hide would then leave them off.
    hudStates = widgets::HideAll(hideWhileReplaying);
    widgets::Show(panelRoot, false);  // it may still be fading out, and fades in when it is switched on
    widgets::Show(panelRoot, true);
    if (canvasGroup) canvasGroup->blocksPointer = true;

    visibility = 1;
    idleSeconds = 0;
    toastUntil = 0;
    photoModeHidden = scrubbing = rewindHeldByButton = rewindHeldByKey = false;
    // Forced even if the layout stays the same, as this also clears what the labels are thought to
    // show.
    SelectLayout(true);
    CloseShotPopup();
    widgets::ShowHost(revealBlocker, false);

    // Both layouts get their markers now, so that a change of layout in mid replay finds them in
    // place.
    BuildImpactMarkers(desktop, desktopMarkers.impacts);
    BuildImpactMarkers(mobile, mobileMarkers.impacts);
    BuildCutMarkers(desktop, desktopMarkers.cuts);
    BuildCutMarkers(mobile, mobileMarkers.cuts);
    RefreshControls();
}

void Panel::Hide(bool immediate) {
    ReleaseHolds();  // first: the director answers with a notification, which would show the panel again
    shown = false;
    CloseShotPopup();
    widgets::ShowHost(revealBlocker, false);
    widgets::Restore(hideWhileReplaying, hudStates);
    if (immediate) widgets::Show(panelRoot, false);
    else ZELK_UI_PageFader::Close(panelRoot.get());
}

bool Panel::FollowPhotoMode() {
    const bool photoMode = ZELK_PhotoMode::IsActive();
    // Only a change of photo mode goes further. In between, the returned flag alone keeps OnFrame
    // from reading keys and fading.
    if (std::exchange(photoModeHidden, photoMode) == photoMode) return photoMode;
    if (photoMode) {
        ReleaseHolds();
        CloseShotPopup();
        ApplyAlpha(0);
    } else {
        Reveal();
    }
    if (canvasGroup) canvasGroup->blocksPointer = !photoMode;
    return photoMode;
}

void Panel::SelectLayout(bool force) {
    const bool phone = ZELKSettings().mobileControllerEnabled && mobileRoot;
    if (phone == mobileActive && !force) return;
    // Closed before mobileActive changes, while Active() still means the layout that is being
    // left.
    CloseShotPopup();
    mobileActive = phone;
    widgets::Show(desktopRoot, !phone);
    widgets::Show(mobileRoot, phone);
    written = {};
    if (!phone) widgets::ShowHost(revealBlocker, false);
}

void Panel::CloseShotPopup() { widgets::Show(Active().shotPopupRoot, false); }

// The alpha is written only while it changes, so that the root's own fade comes through.
void Panel::UpdateAutoHide() {
    const float delay = AutoHideSeconds();
    const bool held = scrubbing || rewindHeldByButton || rewindHeldByKey || director->IsPaused() || widgets::Seen(Active().shotPopupRoot);
    // A delay of zero or less keeps the panel up for good. A hold, a pause, an open popup or input
    // starts the wait again from zero.
    idleSeconds = held || delay <= 0 || AnyInput() ? 0 : idleSeconds + Time::UnscaledDelta();

    if (const float target = delay > 0 && idleSeconds >= delay ? 0 : 1; visibility != target) {
        // A full fade takes 0.3 s in either direction: a frame of 0.03 s moves the visibility by
        // 0.1.
        visibility = StepTo(visibility, target, Time::UnscaledDelta() / FADE_SECONDS);
        ApplyAlpha(visibility);
    }
    widgets::ShowHost(revealBlocker, mobileActive && visibility < HIDDEN_ALPHA);
}

void Panel::Reveal() {
    idleSeconds = 0;
    visibility = 1;
    // Written here because UpdateAutoHide writes no alpha once the visibility has reached its
    // target.
    ApplyAlpha(1);
    widgets::ShowHost(revealBlocker, false);
}

void Panel::ApplyAlpha(float alpha) {
    if (canvasGroup) canvasGroup->alpha = alpha;
}
