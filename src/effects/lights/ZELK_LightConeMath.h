#pragma once

#include <span>

#include "effects/lights/ZELK_MeshArrays.h"

// Shapes and fades of headlight beams. Lengths in metres.
class ZELK_LightConeMath {
public:
    static constexpr int MinRadialSegments = 3;

    // The largest of the `cap` smallest among the first `count`, which are reordered. Infinite when all fit.
    static float CutoffDistance(std::span<float> distances, int count, int cap);

    static float DistanceFade01(float distance, float fadeStart, float cullDistance);  // 1 up to the start, 0 from the cull on
    static float FrontFade01(float forwardDotToCamera, float frontFade);               // 1 from the side, frontFade head-on

    // A hollow cone along +z that fades towards its far end
    static ZELK_MeshArrays BuildCone(float length, float startRadius, float endRadius, int radialSegments, int lengthSegments,
                                     float falloffPower);

    static ZELK_MeshArrays BuildPool(float width, float length, int gridSegments, float falloffPower);  // level, about the origin
    static float PoolFalloff(float radius01, float falloffPower);  // 1 in the middle of a pool, 0 on its rim
};
