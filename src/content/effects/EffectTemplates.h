// The templates of what vehicles throw up, give off and leave behind.
#pragma once

#include "content/settings/Grounds.h"

namespace engine {
class SceneObject;
}
class ZELK_Settings;
class ZELK_Skidmarks;

namespace content {

// The blurred disc of a wheel, before its module scales it: it is so large, and floats so far outside the wheel's centre.
inline constexpr float kBlurDiscRadius = 5.5f, kBlurDiscHeight = 2.3f;  // m

void AddEffectTemplates(ZELK_Settings& settings);          // sparks, smoke, fire, bursts, exhaust and wheel blur
engine::SceneObject* BuildGroundParticles(Ground ground);  // null: tyres throw up nothing there
ZELK_Skidmarks* BuildSkidmarks(Ground ground);             // null: they leave no marks

}
