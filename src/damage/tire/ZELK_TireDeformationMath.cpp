/*
 * Turns the load on a tyre into a depth of flattening, and shifts single points of the tyre to
 * suit. The caller puts the result of Compression into a Stance, and Deform moves one point by it:
 * sideways on the sidewall, downwards towards the tread. No state is kept, so points can be taken
 * in any order.
 */
#include "damage/tire/ZELK_TireDeformationMath.h"

#include <algorithm>

using namespace engine;

float ZELK_TireDeformationMath::Compression(float load, float pressure, float nominalPressure, float stiffness, float limit) {
    constexpr double kLowestPressure = 0.4;  // bar; less flattens no further
    for (const float value : {load, pressure, nominalPressure, stiffness, limit})
        if (!Finite(value) || value <= 0) return 0;
    // 4000 N on 200000 N/m give 0.02 m at the nominal pressure, and 0.04 m at 1.1 instead of 2.2
    // bar.
    const double depth = static_cast<double>(load) / stiffness * nominalPressure / std::max<double>(kLowestPressure, pressure);
    return static_cast<float>(std::min<double>(limit, depth));
}

float ZELK_TireDeformationMath::ContactBand(float radius, float compression) { return std::max(0.6f * radius, 3 * compression); }

Vector3 ZELK_TireDeformationMath::Deform(Vector3 point, const Stance& stance, float axleCenterRatio) {
    const auto& [center, axle, contact, normal, radius, compression, bulgeRatio, beadRatio] = stance;
    if (radius <= 0 || compression <= 0) return point;

    const float band = std::min(ContactBand(radius, compression), glm::dot(normal, center - contact));
    const float height = glm::dot(normal, point - contact);
    // With the axle close to the ground the band can shrink to the flattening, and the divisor in
    // nearGround would be zero or less.
    if (compression >= band || height >= band) return point;

    const float axial = glm::dot(point - center, axle);
    const float beyondBead = glm::length(point - center - axle * axial) / radius - beadRatio;
    if (beyondBead <= 0) return point;

    // The sidewall bulges most halfway between bead and tread, to the side of its own tyre on which it lies.
    const float nearGround = SmoothStep((band - height) / (band - compression));
    const float upSidewall = SmoothStep(beyondBead / std::max(0.05f, 1.05f - beadRatio));
    const float towardTread = SmoothStep(beyondBead / std::max(0.01f, 1 - beadRatio));
    // Reaches its full value a quarter of a radius from the middle of the tyre, and is zero at the
    // middle, so the two sidewalls move apart.
    const float side = Clamp(4 * (axial / radius - axleCenterRatio), -1, 1);
    const float bulge = compression * bulgeRatio * nearGround * (4 * upSidewall * (1 - upSidewall)) * side;

    // The tread sinks until it lies on the ground.
    Vector3 offset = axle * bulge - normal * (compression * nearGround * towardTread);
    // A point 0.012 m high that sinks by 0.02 m would end at -0.008 m, so 0.008 m is given back
    // along the normal.
    offset -= normal * std::min(height + glm::dot(normal, offset), 0.0f);
    return point + offset;
}
