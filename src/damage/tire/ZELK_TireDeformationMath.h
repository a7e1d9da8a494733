// The shape of a loaded tyre. DeformVertices.glsl holds the same formula for the graphics device.
#pragma once

#include "engine/math/Vector.h"

struct ZELK_TireDeformationMath {
    // How one wheel stands on the ground, in the world's frame.
    struct Stance {
        engine::Vector3 center, axle;     // m; a direction
        engine::Vector3 contact, normal;  // of the ground: m; a direction
        float radius = 0;                 // m
        float compression = 0;            // m of flattening
        float bulgeRatio = 0;             // of the sidewall, against the flattening
        float beadRatio = 0;              // of the radius; all within it is rigid
    };

    // m of flattening, at most `limit`, under a load in N. The stiffness in N/m holds at the nominal pressure. 0 for unusable numbers.
    static float Compression(float load, float pressure, float nominalPressure, float stiffness, float limit);

    static float ContactBand(float radius, float compression);  // m above the ground within which rubber moves

    // axleCenterRatio: where the middle of the point's own tyre lies on the axle, in radii.
    static engine::Vector3 Deform(engine::Vector3 point, const Stance& stance, float axleCenterRatio);
};
