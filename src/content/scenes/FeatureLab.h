/*
 * Names the lab's scene and declares what adds its card.
 */
#pragma once

namespace content {

inline constexpr const char* kFeatureLab = "Scenes/FeatureLab";

void AddFeatureLabCard();

}
