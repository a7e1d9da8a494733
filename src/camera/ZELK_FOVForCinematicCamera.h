#pragma once

#include "vehicle/base/ZELK_GenericComponent.h"

class ZELK_CinematicCamera;

// Lets an animation set the field of view of the cinematic camera above it.
class ZELK_FOVForCinematicCamera : public ZELK_GenericComponent {
public:
    float FOV = 30;  // degrees, animated

    void OnCreate() override;
    void OnFrame() override;

private:
    engine::Ref<ZELK_CinematicCamera> cinematicCamera;
};
