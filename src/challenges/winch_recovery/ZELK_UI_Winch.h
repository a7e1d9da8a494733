#pragma once

#include "vehicle/base/ZELK_UIComponent.h"

class IZELK_Winch;
class ZELK_CarController;
class ZELK_UIController;

namespace engine {
class Button;
}

// Four buttons that show while the player's vehicle has a winch. The winch never runs on without a finger on one of them.
class ZELK_UI_Winch : public ZELK_UIComponent {
public:
    engine::Ref<engine::SceneObject> controls;
    engine::Ref<ZELK_UIController> payout, reel;
    engine::Ref<engine::Button> attach, detach;

    void OnCreate() override;
    void OnLateFrame() override;
    void OnDisable() override { ResetSpool(); }
    void OnFocus(bool focused) override;
    void OnPause(bool paused) override;

private:
    IZELK_Winch* Winch() const;
    bool IsUsable() const;
    void Attach();
    void Detach();
    void UpdateSpool();
    void ResetSpool();

    engine::Ref<ZELK_CarController> vehicle;
};
