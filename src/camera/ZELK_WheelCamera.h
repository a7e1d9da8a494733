#pragma once

#include "vehicle/base/ZELK_Component.h"

// The place of the view along the wheels.
class ZELK_WheelCamera : public ZELK_Component {
public:
    void FixShake();  // of a body on this object, after it was moved

private:
    engine::Routine RestartInterpolation();
};
