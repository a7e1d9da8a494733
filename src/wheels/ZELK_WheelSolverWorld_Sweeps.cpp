// What the sweeps of the wheels hit is exact, but an edge needs care: its normal is that of a ramp, which would throw the car up.

#include <algorithm>
#include <array>
#include <cmath>

#include "engine/physics/Collider.h"
#include "engine/physics/RigidBody.h"
#include "wheels/ZELK_WheelSolver.h"
#include "wheels/ZELK_WheelSolverWorld.h"

using namespace engine;

namespace {

constexpr float kProbe = 0.015f;           // m that a probe starts above the surface; it ends as far below
constexpr float kFlat = 0.99999f;          // cosine between normals that count as equal
constexpr float kMinCrossingSpeed = 0.5f;  // m/s along the edge's slope
constexpr float kMinCrossing = 0.0001f;    // m toward an edge or away from it; less counts as standing
constexpr float kCrossingTime = 0.02f;     // s, at least, whose way an edge's slope is taken from: over less way it is steeper

Vector3 VelocityAt(const ZELK_BodyState& body, Vector3 point) {
    return body.velocity + glm::cross(body.angularVelocity, point - body.centerOfMass);
}

// A sphere where it touches the ground, and how it moves there.
struct Touch {
    Vector3 center, normal;
    Vector3 ground;    // the normal of what the wheel stood on so far
    Vector3 slope;     // the part of the normal that leans away from that
    Vector3 velocity;  // m/s against what it touches

    Touch(const ZELK_BodyState& body, const SphereCast& sample, const Hit& hit, Vector3 ground)
        : center(sample.origin + sample.direction * hit.distance),
          normal(NormalizedOrZero(center - hit.point)),
          ground(ground),
          slope(normal - ground * glm::dot(normal, ground)),
          velocity(VelocityAt(body, center)) {
        if (const RigidBody* other = hit.collider->Body()) velocity -= other->VelocityAt(hit.point);
    }

    bool CrossesSlope() const { return !(std::abs(glm::dot(velocity, slope)) < kMinCrossingSpeed); }
};

// A sphere on an edge stands on a slope between the two faces. A usual step is longer than the way over the edge, so the wheel gets the
// mean slope of its way in that time in place of the steepest one. Shorter steps do the same, or they would throw the car.
void LimitEdgeSlope(const Touch& touch, const SphereCast& sample, float cosWall, float deltaTime, Hit& hit) {
    const auto& [center, normal, ground, slope, velocity] = touch;
    const float radius = sample.radius;
    const Vector3 up = -sample.direction;
    if (glm::dot(normal, up) < cosWall) return;

    Hit face;
    if (hit.collider->RayCast({hit.point + normal * kProbe, -normal}, 2 * kProbe, face) && glm::dot(normal, face.normal) > kFlat) return;

    // The face above the edge is the one that the wheel comes from or climbs onto.
    const Vector3 above = hit.point + ground * kProbe - NormalizedOrZero(slope) * 0.005f;
    if (!hit.collider->RayCast({above, -ground}, 2 * kProbe, face)) return;
    const float cosine = glm::dot(normal, face.normal);
    if (cosine <= 0 || cosine > kFlat || glm::dot(face.normal, up) < cosWall) return;
    if (std::abs(glm::dot(face.normal, hit.point - face.point)) > 0.002f) return;

    const Vector3 lean = normal - face.normal * cosine;
    const float sine = glm::length(lean);
    const Vector3 outward = lean / sine;
    const float way = -glm::dot(velocity, outward) * std::max(deltaTime, kCrossingTime);  // m toward the face
    float tilt = 0;
    if (way > kMinCrossing) {
        const float left = std::max(0.0f, sine * radius - way);  // m before the edge at the end of that way
        tilt = (std::sqrt(radius * radius - left * left) - cosine * radius) / way;
    } else if (way < -kMinCrossing) {
        // Down from the face: no steeper than the ground below allows.
        const float steepest = sine / std::max(cosine, ZELK_WheelContact::CosMin);
        const SphereCast down{.origin = center - outward * way,
                              .direction = -face.normal,
                              .length = 2 * radius - steepest * way,
                              .layers = sample.layers,
                              .ignored = sample.ignored};
        Hit below;
        Physics::SphereCastBatch({&down, 1}, {&below, 1});
        if (!below || glm::dot(face.normal, below.normal) <= 0.5f) return;
        tilt = std::min(steepest, std::max(0.0f, below.distance - radius / glm::dot(face.normal, below.normal)) / -way);
    } else {
        return;
    }

    hit.normal = NormalizedOrZero(face.normal + outward * tilt);
    hit.point = center - hit.normal * radius;
}

}

void ZELK_WheelSolverWorld::LimitEdgeSlopes(float deltaTime) {
    for (const ZELK_WheelSolverSlot& car : slots) {
        for (int t = car.firstWheel; t < car.firstWheel + car.wheelCount; ++t) {
            const auto samples = wheels.SamplesOf(wheels.samples, t);
            const auto hits = wheels.SamplesOf(wheels.hits, t);
            const ZELK_ContactMemory& memory = wheels.states[t].contact;
            const bool remembered = memory.wasGrounded && glm::dot(memory.filteredNormal, memory.filteredNormal) > 0.25f;
            const Vector3 ground = remembered ? memory.filteredNormal : wheels.frames[t].axis;
            for (std::size_t i = 0; i < hits.size(); ++i) {
                if (!hits[i] || !(hits[i].distance > 0)) continue;
                if (const Touch touch(car.body, samples[i], hits[i], ground); touch.CrossesSlope())
                    LimitEdgeSlope(touch, samples[i], wheels.settingsCache[t].cosWall, deltaTime, hits[i]);
            }
        }
    }
}

// A wheel without support below its middle, or with something higher beside it, asks with a single ray how deep it stands in the ground.
void ZELK_WheelSolverWorld::FindRayFallbacks() {
    for (const ZELK_WheelSolverSlot& car : slots) {
        for (int t = car.firstWheel; t < car.firstWheel + car.wheelCount; ++t) {
            wheels.fallbackHits[t] = {};
            Hit& hit = wheels.fallbackResults[t] = {};
            if (!wheels.requests[t].live) continue;

            const ZELK_WheelSettingsCache& cache = wheels.settingsCache[t];
            const int centre = cache.sampleCount / 2;
            const auto validated = wheels.SamplesOf(wheels.validatedSamples, t);
            const bool supported = std::ranges::any_of(validated, &ZELK_ValidatedSample::valid);
            const SphereCast& middle = wheels.SamplesOf(wheels.samples, t)[centre];
            if (supported && wheels.SamplesOf(wheels.hits, t)[centre].distance > 0 && !HasHigherSupport(t)) continue;

            const ZELK_ContactFrame& frame = wheels.frames[t];
            const SphereCast ray{.origin = frame.anchor + frame.axis * cache.startMargin,
                                 .direction = -frame.axis,
                                 .length = cache.startMargin + wheels.contactSettings[t].radius,
                                 .layers = car.layerMask,
                                 .ignored = middle.ignored};
            Physics::SphereCastBatch({&ray, 1}, {&hit, 1});
            if (!hit) continue;

            std::array<Collider*, 64> around;
            const int count = Physics::OverlapSphere(middle.origin, middle.radius, LayerMask{1} << hit.collider->Host().layer, around);
            const bool inside = std::find(around.begin(), around.begin() + count, hit.collider) != around.begin() + count;
            wheels.fallbackHits[t] = {
                .valid = true, .distance = hit.distance, .point = hit.point, .normal = hit.normal, .centreOverlap = inside};
        }
    }
}

// One of the outer samples stands clearly above the ground in the middle.
bool ZELK_WheelSolverWorld::HasHigherSupport(int wheel) {
    const ZELK_WheelSettingsCache& cache = wheels.settingsCache[wheel];
    const auto validated = wheels.SamplesOf(wheels.validatedSamples, wheel);
    const auto hits = wheels.SamplesOf(wheels.hits, wheel);
    const int centre = cache.sampleCount / 2;
    if (!validated[centre].valid) return false;

    const Vector3 normal = validated[centre].normal, axis = wheels.frames[wheel].axis;
    const float tolerance = std::max(wheels.contactSettings[wheel].contactMargin, 0.001f);
    const float threshold = std::max(hits[centre].distance * glm::dot(normal, axis) - tolerance, tolerance);
    for (int i = 0; i < cache.sampleCount; ++i) {
        if (i == centre) continue;
        const bool counts =
            validated[i].valid || (validated[i].compression > cache.travel && glm::dot(validated[i].normal, axis) >= cache.cosWall);
        if (counts && glm::dot(hits[i].point - hits[centre].point, normal) > threshold) return true;
    }
    return false;
}
