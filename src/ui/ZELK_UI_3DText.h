#pragma once

#include "engine/render/Camera.h"
#include "vehicle/base/ZELK_UIComponent.h"

// Turns a text in the scene to face the screen.
class ZELK_UI_3DText : public ZELK_UIComponent {
public:
    void OnFrame() override {
        if (const engine::Camera* camera = engine::Camera::Main()) Host().SetRotation(camera->Host().Rotation());
    }
};
