/*
 * Turns sphere sweeps below a wheel into one contact: how far the suspension is pressed, which way
 * the ground faces and how the tyre's axes lie on it. RefreshContact has to run first and after
 * each change of the settings, as the later steps read the cached fan and limits. In a step, Frame
 * and BuildSamples lay out the sweeps, the caller runs them, ValidateSamples judges the hits and
 * ResolveValidated merges them. Samples, hits and verdicts share one index, with the middle of the
 * fan at count / 2. The contact memory carries the smoothed normal and the wall latch to the next
 * step.
 */
#include "wheels/ZELK_WheelContact.h"

#include <algorithm>
#include <bit>
#include <cassert>
#include <cmath>
#include <numbers>

#include "engine/math/Scalar.h"
#include "wheels/ZELK_Tire.h"

using namespace engine;

namespace {

constexpr float kMinRadius = 0.001f, kMinTravel = 0.001f;  // m
constexpr float kMaxFan = glm::radians(75.0f);
constexpr float kWallReleaseDeg = 5;         // a wheel at a wall lets go of it only on a slope that is this much gentler
constexpr float kSamePlaneCos = 0.9961947f;  // of 5 degrees
constexpr float kNoArc = 0.0001f;            // rad; there is none between normals that are so near to equal or opposite

// Only the middle sample may be pressed further than the travel: an outer one would lift the wheel onto what stands beside it.
ZELK_ValidatedSample Validate(const ZELK_WheelSettingsCache& cache, const ZELK_ContactFrame& frame, const SphereCast& sample,
                              const Hit& hit, bool centre) {
    // A refused hit keeps the axis as its normal and a compression of 0. So ResolveValidated takes
    // it neither for a wall nor for support, and ValidateSamples gives it no second chance.
    ZELK_ValidatedSample result{.normal = frame.axis};
    if (hit.normal == Vector3() || !(hit.distance > 0) || !Finite(hit.distance) || !Finite(hit.point)) return result;

    // From the contact to the middle of the sphere: right on edges and corners, too, where the surface has no normal.
    const Vector3 toCentre = sample.origin + sample.direction * hit.distance - hit.point;
    const Vector3 normal = glm::length(toCentre) > 0.00001f ? NormalizedOrZero(toCentre) : NormalizedOrZero(hit.normal);
    if (!Finite(normal)) return result;

    // Both values are filled in even if the sample fails below: ValidateSamples needs them to
    // readmit an outer one, and ResolveValidated finds walls by the normal.
    result.normal = normal;
    // The sweep starts startMargin above full compression. With 0.2 m of travel and a margin of
    // 0.05, a hit at 0.15 means 0.1 m of compression, one at 0.05 the full 0.2, and one at 0.02
    // lies 0.03 beyond the travel.
    result.compression = cache.travel + cache.startMargin - hit.distance;
    result.valid =
        result.compression >= 0 && (centre || result.compression <= cache.travel) && glm::dot(normal, frame.axis) >= cache.cosWall;
    return result;
}

// The outer samples count less, and not at all once they stand a margin higher than the deepest.
Vector3 BlendNormals(const ZELK_ContactSettings& settings, std::span<const ZELK_ValidatedSample> samples, unsigned kept,
                     std::size_t deepest) {
    const float margin = std::max(settings.contactMargin, 0.00001f);
    Vector3 sum;
    for (; kept; kept &= kept - 1) {
        const std::size_t i = std::countr_zero(kept);
        const float weight = i == samples.size() / 2 ? 1 : std::max(0.0f, settings.offAxisWeight);
        // With a margin of 0.005 and an offAxisWeight of 0.4, an outer sample pressed 0.002 m less
        // than the deepest weighs 0.4 * (1 - 0.4) = 0.24.
        sum += samples[i].normal * (weight * std::max(0.0f, 1 - (samples[deepest].compression - samples[i].compression) / margin));
    }
    const Vector3 blended = NormalizedOrZero(sum);
    return blended == Vector3() ? samples[deepest].normal : blended;
}

// Along the arc from the last normal, no faster than it may turn.
Vector3 Smooth(const ZELK_ContactSettings& settings, const ZELK_ContactMemory& memory, Vector3 raw, float deltaTime) {
    const Vector3 last = memory.filteredNormal;
    // NoContact clears wasGrounded but leaves the old normal in the memory, so this test is what
    // keeps a landing wheel from turning out of a stale normal.
    if (!memory.wasGrounded || last == Vector3() || !(settings.normalSmoothTime > 0)) return raw;
    const float angle = 2 * ZELK_Tire::Atan(glm::length(raw - last) / glm::length(raw + last));  // rad
    if (angle < kNoArc || angle > std::numbers::pi_v<float> - kNoArc) return raw;
    const float dt = std::max(deltaTime, 0.0f), smoothing = 1 - std::exp(-dt / std::max(settings.normalSmoothTime, 0.0001f));
    // The slower of two limits wins. In 0.01 s with the default settings the smoothing allows a
    // share of 0.28, and the rate 0.1 rad. Of an arc of 0.5 rad that is 0.2, so the normal turns
    // by 0.1 rad.
    const float share = std::min(smoothing, dt * std::max(0.0f, settings.normalMaxRate) / angle);
    // Normalising stands in for the division by the sine of the whole angle. Near 0 or half a turn
    // the sum would shrink to almost nothing, hence the early return above.
    return NormalizedOrZero(last * ZELK_Tire::Sin((1 - share) * angle) + raw * ZELK_Tire::Sin(share * angle));
}

// Turns the normal toward the axis until it is no further from it than the angle.
Vector3 ClampIntoCone(Vector3 normal, Vector3 axis, float maxAngle) {
    const float cosine = glm::dot(normal, axis);
    if (cosine >= std::cos(maxAngle)) return normal;
    const Vector3 hinge = NormalizedOrZero(glm::cross(normal, axis));
    if (hinge == Vector3()) return normal;
    return NormalizedOrZero(ZELK_WheelContact::RotateAbout(normal, hinge, std::acos(Clamp(cosine, -1, 1)) - maxAngle));
}

void FindTireAxes(const ZELK_ContactFrame& frame, ZELK_ContactResult& contact) {
    const Vector3 plane = contact.frictionNormal;
    const Vector3 forward = frame.forward - plane * glm::dot(plane, frame.forward);
    // The length is the sine of the angle between the wheel's heading and the normal. A normal
    // within 70 degrees of the axis leaves at least cos 70 = 0.34, well above the limit.
    if (glm::length(forward) >= 0.1f) {
        contact.longitudinal = NormalizedOrZero(forward);
        contact.lateral = glm::cross(plane, contact.longitudinal);
        contact.tireCapable = true;
        return;
    }
    // The wheel points into the road; what is left is its axle.
    const Vector3 side = frame.side - plane * glm::dot(plane, frame.side);
    contact.tireCapable = glm::length(side) >= 0.1f;
    contact.lateral = NormalizedOrZero(contact.tireCapable ? side : frame.side);
    contact.longitudinal = glm::cross(contact.lateral, plane);
}

// Leaves the wheel at full droop with the frame's own directions. The latch is set or released
// here, depending on whether the caller met a wall.
ZELK_ContactResult NoContact(const ZELK_ContactFrame& frame, float travel, bool wall, ZELK_ContactMemory& memory) {
    memory.wasGrounded = false;
    memory.wallLatched = wall;

    ZELK_ContactResult contact;
    contact.wallContact = wall;
    contact.normal = contact.rawNormal = contact.frictionNormal = frame.axis;
    contact.longitudinal = frame.forward;
    contact.lateral = frame.side;
    contact.hub = frame.anchor - frame.axis * travel;
    return contact;
}

}

ZELK_ContactSettings ZELK_ContactSettings::Create(float radius, float travel) {
    ZELK_ContactSettings settings;
    settings.radius = radius;
    settings.travel = travel;
    return settings;
}

void ZELK_WheelSettingsCache::RefreshContact(const ZELK_ContactSettings& settings) {
    travel = std::max(settings.travel, kMinTravel);
    startMargin = std::max(0.0f, settings.startMargin);
    cosWall = std::cos(glm::radians(settings.wallSlopeDeg));
    cosWallLatched = std::cos(glm::radians(settings.wallSlopeDeg - kWallReleaseDeg));

    sampleCount = ZELK_WheelContact::SampleCount(settings);
    sphereRadius = ZELK_WheelContact::SphereRadius(settings);
    sweepLength = travel + startMargin + std::max(0.0f, settings.contactMargin);
    const float arc = std::max(settings.radius, kMinRadius) - sphereRadius;  // so that each sphere touches the tyre from inside
    const float phiMax = ZELK_WheelContact::PhiMax(settings);
    for (int i = 0; i < sampleCount; ++i) {
        // The count is odd, so the middle sample gets exactly 0. Seven samples and 60 degrees give
        // -60, -40, -20, 0, 20, 40 and 60; a lone sample would divide by zero.
        const float angle = sampleCount < 2 ? 0 : (2.0f * i / (sampleCount - 1) - 1) * phiMax;
        fan[i] = Vector2(std::sin(angle), std::cos(angle)) * arc;
    }
}

Vector3 ZELK_WheelContact::RotateAbout(Vector3 v, Vector3 axis, float radians) {
    if (radians == 0) return v;  // most wheels do not steer
    const float cosine = std::cos(radians);
    return v * cosine + glm::cross(axis, v) * std::sin(radians) + axis * (glm::dot(axis, v) * (1 - cosine));
}

ZELK_ContactFrame ZELK_WheelContact::Frame(Vector3 anchor, Vector3 axis, Vector3 forward, float steerRadians) {
    const Vector3 up = NormalizedOrZero(axis);
    const Vector3 steered = RotateAbout(forward, up, steerRadians);
    const Vector3 ahead = NormalizedOrZero(steered - up * glm::dot(up, steered));
    return {.anchor = anchor, .axis = up, .forward = ahead, .side = glm::cross(up, ahead)};
}

// An even count drops by one so that there is a middle: 8 becomes 7, while 12 becomes 11 and then
// 9.
int ZELK_WheelContact::SampleCount(const ZELK_ContactSettings& settings) {
    if (settings.samples <= 0) return 1;
    return std::min(settings.samples - (settings.samples + 1) % 2, ZELK_WheelSettingsCache::MaxSamples);
}

float ZELK_WheelContact::SphereRadius(const ZELK_ContactSettings& settings) {
    return std::min(std::max(settings.contactPatchWidth / 2, 0.005f), std::max(settings.radius, kMinRadius) / 2);
}

// A point of the tyre at angle phi stands radius * (1 - cos phi) above the lowest one. A radius of
// 0.3 and a step of 0.15 give acos 0.5, which is 60 degrees.
float ZELK_WheelContact::PhiMax(const ZELK_ContactSettings& settings) {
    const float radius = std::max(settings.radius, kMinRadius);
    const float step = std::min(std::max(settings.maxStepHeight, 0.0f), 0.9f * radius);
    return std::min(std::acos(Clamp(1 - step / radius, -1, 1)), kMaxFan);
}

void ZELK_WheelContact::BuildSamples(const ZELK_WheelSettingsCache& cache, const ZELK_ContactFrame& frame, LayerMask layers,
                                     std::span<SphereCast> samples) {
    assert(std::ssize(samples) >= cache.sampleCount);
    // A sweep from the fully compressed wheel itself would meet the ground at distance 0, which
    // Validate refuses; the margin leaves it room.
    const Vector3 start = frame.anchor + frame.axis * cache.startMargin;
    for (int i = 0; i < cache.sampleCount; ++i)
        samples[i] = {.origin = start + frame.forward * cache.fan[i].x - frame.axis * cache.fan[i].y,
                      .direction = -frame.axis,
                      .radius = cache.sphereRadius,
                      .length = cache.sweepLength,
                      .layers = layers};
}

bool ZELK_WheelContact::ValidateSamples(const ZELK_ContactSettings& settings, const ZELK_WheelSettingsCache& cache,
                                        const ZELK_ContactFrame& frame, std::span<const SphereCast> samples, std::span<const Hit> hits,
                                        std::span<ZELK_ValidatedSample> validated) {
    const int count = cache.sampleCount, centre = count / 2;
    assert(std::ssize(samples) >= count && std::ssize(hits) >= count && std::ssize(validated) >= count);
    // The middle goes first, as the outer samples are compared with it.
    validated[centre] = Validate(cache, frame, samples[centre], hits[centre], true);
    bool any = validated[centre].valid;

    for (int i = 0; i < count; ++i) {
        if (i == centre) continue;
        ZELK_ValidatedSample& side = validated[i] = Validate(cache, frame, samples[i], hits[i], false);
        // Pressed beyond the travel, but by the very ground that the middle stands on.
        if (validated[centre].valid && !side.valid && side.compression > cache.travel && glm::dot(side.normal, frame.axis) >= cache.cosWall)
            side.valid = ShareSupportPlane(settings, hits[centre].point, validated[centre].normal, hits[i].point, side.normal);
        any |= side.valid;
    }
    return any;
}

// Equal normals are not enough: the top of a kerb 0.1 m high faces the same way as the road, but
// its point lies far off the middle sample's plane.
bool ZELK_WheelContact::ShareSupportPlane(const ZELK_ContactSettings& settings, Vector3 centrePoint, Vector3 centreNormal, Vector3 point,
                                          Vector3 normal) {
    return glm::dot(centreNormal, normal) >= kSamePlaneCos &&
           std::abs(glm::dot(centreNormal, point - centrePoint)) <= std::max(0.001f, settings.contactMargin);
}

// Call it once for each wheel and step, after ValidateSamples, since it both reads and advances
// the memory.
ZELK_ContactResult ZELK_WheelContact::ResolveValidated(const ZELK_ContactSettings& settings, const ZELK_WheelSettingsCache& cache,
                                                       const ZELK_ContactFrame& frame, std::span<const ZELK_ValidatedSample> validated,
                                                       std::span<const Hit> hits, float deltaTime, ZELK_ContactMemory& memory,
                                                       const ZELK_FallbackHit& fallback) {
    const std::size_t count = cache.sampleCount;
    assert(validated.size() >= count && hits.size() >= count);
    // With the default settings a slope of 72 degrees carries a wheel that was not at a wall. One
    // that is latched to a wall needs less than about 70 before the slope counts as ground.
    const float wallCos = memory.wallLatched ? cache.cosWallLatched : cache.cosWall;

    unsigned kept = 0;  // a bit for each sample that supports the wheel
    int best = -1;
    bool wall = false;
    for (std::size_t i = 0; i < count; ++i) {
        if (glm::dot(validated[i].normal, frame.axis) < wallCos) {
            wall = true;
        } else if (validated[i].valid) {
            kept |= 1u << i;
            if (best < 0 || validated[i].compression > validated[best].compression) best = static_cast<int>(i);
        }
    }

    // The single ray steps in where no sample holds, or where the middle one began inside the ground.
    bool useFallback = false;
    float pressed = best < 0 ? 0 : validated[best].compression;
    if (fallback.valid && (best < 0 || fallback.centreOverlap)) {
        // A sphere on a slope touches beside its lowest point. At 60 degrees and a radius of 0.1
        // the ray meets the ground 0.1 m below the sphere's bottom, which the term with 1 / cosine
        // makes up for.
        const float cosine = glm::dot(frame.axis, fallback.normal);
        if (cosine > 0 && cosine >= wallCos) {
            // How far the ground reaches above the lowest point of the fully compressed wheel.
            const float reach = cache.startMargin + settings.radius + (1 / cosine - 1) * cache.sphereRadius - fallback.distance;
            const float over = FiniteOrZero(reach);
            // Where the fan has support, the ray takes over only if the ground reaches up to the
            // start of the sweeps: with a margin of 0.05, at 0.07 but not at 0.03. Its support
            // then counts as full compression, plus what stands higher.
            useFallback = best < 0 || (over > 0 && over >= cache.startMargin);
            if (useFallback) pressed = cache.travel + std::max(0.0f, over);
        } else {
            wall = true;
        }
    }
    if (best < 0 && !useFallback) return NoContact(frame, cache.travel, wall, memory);

    ZELK_ContactResult contact;
    contact.grounded = true;
    contact.compression = std::min(pressed, cache.travel);
    contact.bottomed = pressed >= cache.travel;
    contact.overtravel = pressed - contact.compression;
    contact.winningSample = useFallback ? -1 : best;
    contact.point = useFallback ? fallback.point : hits[best].point;
    contact.hub = frame.anchor + frame.axis * (contact.compression - cache.travel);

    // BlendNormals takes the middle of its span for the middle of the fan, so the span must be cut
    // to count.
    contact.rawNormal = useFallback ? fallback.normal : BlendNormals(settings, validated.first(count), kept, best);
    contact.normal = Smooth(settings, memory, contact.rawNormal, deltaTime);
    contact.frictionNormal = ClampIntoCone(contact.normal, frame.axis, glm::radians(settings.maxDrivableSlopeDeg));
    contact.cosTheta = glm::dot(contact.normal, frame.axis);
    FindTireAxes(frame, contact);

    // The smoothed normal is kept, not the clamped one, so the friction limit does not feed back
    // into the smoothing. Standing on ground releases the wall latch.
    memory = {.filteredNormal = contact.normal, .wasGrounded = true, .wallLatched = false};
    return contact;
}
