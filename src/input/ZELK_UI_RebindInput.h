#pragma once

#include <memory>
#include <string>

#include "engine/core/Ref.h"
#include "engine/core/Transient.h"
#include "engine/core/WiredEvent.h"
#include "ui/ZELK_UIComponent.h"

namespace engine {
class InputAction;
class InputActions;
class Rebinding;
class Text;
}

// One row of the list of controls: shows a binding and asks for a new one when clicked.
class ZELK_UI_RebindInput : public ZELK_UIComponent {
public:
    std::string action;                                 // "Vehicle/Throttle"
    std::string bindingId;                              // GUID
    std::string displayName;                            // empty: the action's name
    bool cancelWithEscape = true;

    engine::Ref<engine::Text> actionLabel, bindingText;
    engine::Ref<engine::SceneObject> rebindOverlay;     // shown while the player is asked
    engine::Ref<engine::Text> rebindPrompt;

    // With the text shown, the device's layout and the control's path, such as "Gamepad" and "buttonSouth".
    engine::WiredEvent<ZELK_UI_RebindInput&, const std::string&, const std::string&, const std::string&> updateBindingUIEvent;
    engine::WiredEvent<ZELK_UI_RebindInput&, engine::Rebinding&> startRebindEvent, stopRebindEvent;

    void StartInteractiveRebind();                      // for the row's button
    void CancelInteractiveRebind();
    void ResetToDefault();
    void UpdateBindingDisplay();
    void UpdateActionLabel();
    engine::Rebinding* OngoingRebind() const;

    void OnEnable() override;
    void OnDisable() override;
};
