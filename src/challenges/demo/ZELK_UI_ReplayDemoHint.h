#pragma once

#include <string>
#include <string_view>

#include "engine/input/Input.h"
#include "vehicle/base/ZELK_UIComponent.h"

namespace engine {
class Text;
}
class ZELK_CarController;
class ZELK_ReplayDirector;

// Invites to a replay, above all after a crash, and tells why one did not start.
class ZELK_UI_ReplayDemoHint : public ZELK_UIComponent {
public:
    engine::Ref<engine::SceneObject> hintRoot;  // shown while no replay runs
    engine::Ref<engine::Text> statusText;
    float statusSeconds = 4;          // unscaled
    float crashPromptImpulse = 8000;  // N s; 0: no prompt
    std::string crashPrompt =
        "Crashed? Press " + std::string(engine::Input::KeyLabel("p")) + ", rewind, then Enter to drive on from before it.";

    void OnEnable() override;
    void OnFrame() override;
    void OnDisable() override;

private:
    void Refresh();
    void OnReplayEnded();
    void OnCollision(ZELK_CarController& vehicle, const engine::Collision& collision);
    const ZELK_ReplayDirector* Director();
    void ShowStatus(std::string_view text);
    void ClearStatus();

    engine::Ref<ZELK_ReplayDirector> director;
    std::string shownMessage;  // of the director
    double statusUntil = -1;   // s, unscaled; -1: none is shown
};
