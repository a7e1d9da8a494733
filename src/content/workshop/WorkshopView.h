#pragma once

#include "camera/ZELK_Camera.h"
#include "vehicle/base/ZELK_UIComponent.h"

namespace content {

// While it is active, the player's camera shows the vehicle from the side that is being worked on, in the middle of what the panel
// leaves free. Between two such moves the player can drag the view round as ever. A showroom's camera is only turned past the panel.
class WorkshopView : public ZELK_UIComponent {
public:
    static constexpr int kExecutionOrder = ZELK_Camera::kExecutionOrder + 1;

    engine::Ref<engine::SceneObject> panel;  // stands at the right edge, on an upright phone at the lower one

    void TurnTo(engine::Vector2 angles);  // degrees: heading against the vehicle's, and pitch

    void OnEnable() override;
    void OnLateFrame() override;
    void OnDisable() override;

private:
    void TakeOver(ZELK_Camera& playerCamera);
    void Turn();
    engine::Vector2 Covered() const;  // width or height that the panel takes from the screen, in heights of that
    float FittingAngle() const;       // degrees
    void LookPastPanel(const engine::Camera& camera) const;

    engine::Ref<ZELK_Camera> rig;
    ZELK_Camera::CameraMode modeBefore = ZELK_Camera::CameraMode::TPS;
    float angleBefore = 0;               // degrees, of the rig's picture at rest
    engine::Ref<engine::Camera> turned;  // to look past the panel
    engine::Vector2 now, goal;           // degrees
    bool turning = false;
};

}
