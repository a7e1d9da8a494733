#pragma once

#include "vehicle/base/ZELK_Singleton.h"

// Goes ahead of the player's vehicle and looks back at it; the animation of its pivot makes the shots.
class ZELK_CinematicCamera : public ZELK_Singleton<ZELK_CinematicCamera> {
public:
    engine::Ref<engine::SceneObject> pivot;  // where the picture is taken; made when missing
    float targetFOV = 60;                    // degrees

    void OnCreate() override;
    void OnFrame() override;
};
