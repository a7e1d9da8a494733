#pragma once

#include <string>
#include <vector>

#include "engine/core/Component.h"

namespace engine {
class Visual;
}

class ZELK_CarController;

// Hides the meshes below its object, so that the wheels and the running gear are seen on their own.
class ZELK_BodyShellToggle : public engine::Component {
public:
    std::vector<engine::Ref<engine::SceneObject>> keepVisible;  // besides the wheel models and the mechanical rigs
    std::string toggleKey = "<Keyboard>/x";                     // for the player's vehicle; empty: none

    bool ShellHidden() const { return shellHidden; }
    void SetShellHidden(bool hide);  // shows again only what it has hidden
    void ToggleShell() { SetShellHidden(!shellHidden); }

    void OnCreate() override;
    void OnFrame() override;
    void OnDisable() override { SetShellHidden(false); }

private:
    bool KeyPressed() const;
    bool IsPlayerVehicle() const;
    std::vector<const engine::SceneObject*> KeptRoots() const;
    void HideShell();
    void ShowShell();

    bool shellHidden = false;
    std::vector<engine::Ref<engine::Visual>> hiddenRenderers;
    engine::Ref<ZELK_CarController> carController;
};
