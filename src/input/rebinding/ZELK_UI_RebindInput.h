#pragma once

#include <memory>
#include <string>

#include "engine/core/Component.h"
#include "engine/core/Transient.h"
#include "engine/core/WiredEvent.h"
#include "vehicle/base/ZELK_UIComponent.h"

namespace engine {
class InputAction;
class InputActions;
class Rebinding;
class Text;
}

// One row of the list of controls: shows a binding, and asks for a new one when it is clicked.
class ZELK_UI_RebindInput : public ZELK_UIComponent {
public:
    std::string action;            // "Vehicle/Throttle"
    std::string bindingId;         // GUID
    std::string displayName;       // empty: the action's title
    bool cancelWithEscape = true;  // or with Start, where a gamepad is asked

    engine::Ref<engine::Text> actionLabel, bindingText;
    engine::Ref<engine::SceneObject> rebindOverlay;  // shown while the player is asked
    engine::Ref<engine::Text> rebindPrompt;

    // With the text shown, the device's layout and the control's path, such as "Gamepad" and "buttonSouth"
    engine::WiredEvent<ZELK_UI_RebindInput&, const std::string&, const std::string&, const std::string&> updateBindingUIEvent;
    engine::WiredEvent<ZELK_UI_RebindInput&, engine::Rebinding&> startRebindEvent, stopRebindEvent;

    void StartInteractiveRebind();  // for the row's button
    void CancelInteractiveRebind();
    void ResetToDefault();
    void UpdateBindingDisplay();
    void UpdateActionLabel();
    engine::Rebinding* OngoingRebind() const { return question->get(); }

    void OnEnable() override;
    void OnDisable() override;

private:
    struct Target {
        engine::InputAction* action = nullptr;
        int binding = -1;

        explicit operator bool() const { return binding >= 0; }
    };

    engine::InputAction* FindAction() const;
    Target FindBinding() const;
    Target Resolve() const;  // the same, but an unknown binding is an error
    void Ask(Target target, bool allParts, const std::string& issue);
    void OnAnswer(Target target, bool allParts);
    engine::Routine AskAgain(Target target, bool allParts, std::string issue);
    void Finish();
    void ShowPrompt(Target target, const std::string& issue);
    void OnBindingsChanged(const engine::InputActions& actions, const engine::InputAction* changed);

    inline static engine::Ref<ZELK_UI_RebindInput> rebindingRow;  // one at a time

    engine::Transient<std::shared_ptr<engine::Rebinding>> question;
    bool actionWasEnabled = false;
    std::string conflict;  // why the last answer was refused
};
