#pragma once

#include <span>

#include "effects/lights/ZELK_MeshArrays.h"

// Shapes of a vehicle's contact shadow. Lengths in metres.
class ZELK_FakeShadowMath {
public:
    // The ground at one place along the shadow
    struct ProfileSample {
        float z = 0, height = 0;  // m
        float slope = 0;          // height per z
    };

    // 1 inside a rectangle with round corners about the origin, falling to 0 in the last `softness` before its outline.
    static float RoundedRectAlpha(float x, float z, float width, float length, float softness, float cornerRadius);

    static int GridSide(int gridSegments);  // vertices in each row of a body's shadow
    static ZELK_MeshArrays BuildBodyShadow(float width, float length, float softness, float cornerRadius, int gridSegments);
    static ZELK_MeshArrays BuildSpot(int radialSegments);  // a soft disc, 1 m across

    // The ground through samples in order of z. Where the tangents of two neighbours meet between them, it has a crease.
    static float ProfileHeight(float z, std::span<const ProfileSample> samples);
};
