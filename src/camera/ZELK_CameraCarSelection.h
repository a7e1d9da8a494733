#pragma once

#include "vehicle/base/ZELK_GenericComponent.h"

// Circles the vehicle that the player may choose. Sits on the player's camera and is enabled for that time only.
class ZELK_CameraCarSelection : public ZELK_GenericComponent {
public:
    engine::Ref<engine::SceneObject> target;
    float distance = 5;  // m
    float speed = 25;    // half degrees/s
    float angle = 10;    // degrees above the target

    void OnEnable() override;
    void OnLateFrame() override;

private:
    float x = 0;  // heading, degrees
};
