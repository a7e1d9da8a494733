#pragma once

#include "engine/core/Component.h"

namespace engine {
class Image;
class Toggle;
}

// Slides the knob of a switch from side to side, in real time: the lab can slow the game down.
class ZELK_FeatureLabPillVisual : public engine::Component {
public:
    static constexpr engine::Color TrackOff{1, 1, 1, 0.12f}, TrackOn{1, 0.478f, 0, 0.3f}, KnobOff{0.55f, 0.57f, 0.62f, 1};
    static constexpr float KnobXOff = -43, KnobXOn = -13;  // units from the right edge
    static constexpr float BlendSpeed = 8;                 // swings a second

    void Bind(engine::Toggle& targetToggle, engine::Image& trackImage, engine::Image& knobImage);

    void OnEnable() override { blend = -1; }
    void OnLateFrame() override;

private:
    engine::Ref<engine::Toggle> toggle;
    engine::Ref<engine::Image> track, knob;
    float blend = -1;  // 0 off .. 1 on; below 0: the next frame jumps to the switch's state
};
