#pragma once

// Finds the ground below a wheel. A fan of small spheres along the lower arc of the tyre is swept down the suspension; what they hit
// becomes one contact. So the wheel climbs kerbs, rests on edges and tells a slope from a wall.
//
// The suspension axis points up. The anchor is the hub at full compression; compression counts from full droop.

#include <array>
#include <span>

#include "engine/math/Vector.h"
#include "engine/physics/Physics.h"

struct ZELK_ContactSettings {
    float radius = 0, travel = 0;    // m
    float maxStepHeight = 0.15f;     // m that the fan reaches up in front of the wheel
    float contactPatchWidth = 0.2f;  // m
    float contactMargin = 0.005f;    // m within which heights count as equal
    float startMargin = 0.05f;       // m above the anchor where the sweeps begin
    int samples = 7;                 // 1..9, made odd
    float wallSlopeDeg = 75;         // steeper is a wall
    float maxDrivableSlopeDeg = 70;  // the tyre's plane leans no further from the axis
    float offAxisWeight = 0.4f;      // of the outer samples in the normal
    float normalSmoothTime = 0.03f;  // s, 0: off
    float normalMaxRate = 10;        // rad/s

    static ZELK_ContactSettings Create(float radius, float travel);
};

// Follows from the settings of a wheel.
struct ZELK_WheelSettingsCache {
    static constexpr int MaxSamples = 9;

    float travel = 0, startMargin = 0;  // m, in their valid range
    float cosWall = 0, cosWallLatched = 0;
    int sampleCount = 1;
    float sphereRadius = 0, sweepLength = 0;      // m
    std::array<engine::Vector2, MaxSamples> fan;  // m ahead of and below the hub, where each sphere begins

    void RefreshContact(const ZELK_ContactSettings& settings);
};

// A wheel in the world, all directions of length 1.
struct ZELK_ContactFrame {
    engine::Vector3 anchor;   // m
    engine::Vector3 axis;     // up the suspension
    engine::Vector3 forward;  // steered, square to the axis
    engine::Vector3 side;     // to the right
};

// A single ray below a wheel whose fan found no support.
struct ZELK_FallbackHit {
    bool valid = false;
    float distance = 0;  // m
    engine::Vector3 point, normal;
    bool centreOverlap = false;  // the sweep of the middle sample began inside the same thing
};

struct ZELK_ValidatedSample {
    bool valid = false;
    float compression = 0;  // m
    engine::Vector3 normal;
};

struct ZELK_ContactMemory {
    engine::Vector3 filteredNormal;
    bool wasGrounded = false;
    bool wallLatched = false;
};

struct ZELK_ContactResult {
    bool grounded = false;
    bool wallContact = false;  // nothing but surfaces too steep to stand on
    bool tireCapable = false;  // the tyre's axes mean something
    bool bottomed = false;
    engine::Vector3 point;                  // m, zero in the air
    engine::Vector3 normal, rawNormal;      // smoothed, and of this step alone
    engine::Vector3 frictionNormal;         // smoothed, no further from the axis than a drivable slope
    engine::Vector3 longitudinal, lateral;  // of the tyre, on the road
    engine::Vector3 hub;                    // m
    float compression = 0;                  // m, 0..travel
    float overtravel = 0;                   // m beyond it
    float cosTheta = 0;                     // between normal and axis
    int winningSample = -1;                 // the deepest of the fan, -1: none or the single ray
};

namespace ZELK_WheelContact {

inline constexpr float CosMin = 0.258819f;  // of 75 degrees, the least that forces are divided by

ZELK_ContactFrame Frame(engine::Vector3 anchor, engine::Vector3 axis, engine::Vector3 forward, float steerRadians);

int SampleCount(const ZELK_ContactSettings& settings);
float SphereRadius(const ZELK_ContactSettings& settings);
float PhiMax(const ZELK_ContactSettings& settings);  // radians that the fan spans either way
void BuildSamples(const ZELK_WheelSettingsCache& cache, const ZELK_ContactFrame& frame, engine::LayerMask layers,
                  std::span<engine::SphereCast> samples);

// Judges what the samples of one wheel hit. True: at least one of them supports it.
bool ValidateSamples(const ZELK_ContactSettings& settings, const ZELK_WheelSettingsCache& cache, const ZELK_ContactFrame& frame,
                     std::span<const engine::SphereCast> samples, std::span<const engine::Hit> hits,
                     std::span<ZELK_ValidatedSample> validated);
bool ShareSupportPlane(const ZELK_ContactSettings& settings, engine::Vector3 centrePoint, engine::Vector3 centreNormal,
                       engine::Vector3 point, engine::Vector3 normal);

ZELK_ContactResult ResolveValidated(const ZELK_ContactSettings& settings, const ZELK_WheelSettingsCache& cache,
                                    const ZELK_ContactFrame& frame, std::span<const ZELK_ValidatedSample> validated,
                                    std::span<const engine::Hit> hits, float deltaTime, ZELK_ContactMemory& memory,
                                    const ZELK_FallbackHit& fallback);

engine::Vector3 RotateAbout(engine::Vector3 v, engine::Vector3 axis, float radians);

}
