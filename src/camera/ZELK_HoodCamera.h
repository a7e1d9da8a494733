#pragma once

#include "camera/ZELK_HoodMotion.h"
#include "vehicle/base/ZELK_Component.h"

// The place of the view from the hood, or from behind the wheel.
class ZELK_HoodCamera : public ZELK_Component {
public:
    float fpsFieldOfView = 0;         // degrees, 0: as the player's camera says
    bool overrideHoodMotion = false;  // uses the next one instead of the camera's
    ZELK_HoodMotionSettings hoodMotion;

    void FixShake();  // of a body on this object, against the frames between two physics steps

    void OnStart() override;

private:
    engine::Routine StopInterpolation();
};
