/*
 * Picks a camera place for an impact by trying points on rings around it and scoring those that
 * see it. SelectImpactShot takes each point from CandidatePosition, drops it if IsSightlineBlocked
 * or IsInTheOpen speaks against it, and keeps the best of the rest. There is no state between
 * calls. The caller lends the hit buffer, which each ray overwrites.
 */
#include "camera/ZELK_ShotScoring.h"

#include <array>
#include <limits>

#include "engine/core/SceneObject.h"
#include "engine/math/Rotation.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"

using engine::Hit;
using engine::Vector3;

Vector3 ZELK_ShotScoring::CandidatePosition(Vector3 anchor, float azimuthDegrees, float elevationDegrees, float distance) {
    // The elevation is negated because a positive pitch turns forward downwards. At 28 degrees and
    // 6 m the place lies about 2.8 m above the anchor and 5.3 m away from it across the ground.
    return anchor + engine::FromEuler({-elevationDegrees, azimuthDegrees, 0}) * engine::kForward * distance;
}

bool ZELK_ShotScoring::IsSightlineBlocked(Vector3 from, Vector3 to, engine::LayerMask occlusionMask, const engine::SceneObject* subjectRoot,
                                          std::span<Hit> buffer, bool& subjectCrossesLine) {
    subjectCrossesLine = false;
    const float length = glm::distance(from, to);
    // Two equal points have no direction to divide out, and nothing can stand between them.
    if (length <= std::numeric_limits<float>::min()) return false;

    const std::size_t count = engine::Physics::RayCastAll({from, (to - from) / length}, length, occlusionMask, buffer);
    if (count >= buffer.size()) return true;  // there may be more than it could hold
    for (const Hit& hit : buffer.first(count)) {
        // With a null subject, the first hit already blocks. Hits on the subject are only noted,
        // so that the caller can rate them.
        if (!subjectRoot || !hit.collider->Host().Inside(*subjectRoot)) return true;
        subjectCrossesLine = true;
    }
    return false;
}

// A ray does not hit the collider that it starts in, so this one starts at the car.
bool ZELK_ShotScoring::IsInTheOpen(Vector3 place, Vector3 carCentre, engine::LayerMask occlusionMask,
                                   const engine::SceneObject* subjectRoot, std::span<Hit> buffer) {
    constexpr float kClearance = 0.3f;  // m around the lens
    bool throughSubject = false;
    // Room for one is enough, as a single collider near the lens rules the place out. Here the
    // subject's own colliders count too.
    std::array<engine::Collider*, 1> near;
    return !IsSightlineBlocked(carCentre, place, occlusionMask, subjectRoot, buffer, throughSubject) &&
           engine::Physics::OverlapSphere(place, kClearance, occlusionMask, near) == 0;
}

bool ZELK_ShotScoring::SelectImpactShot(Vector3 anchor, Vector3 normal, Vector3 carCentre, float shotDistance,
                                        engine::LayerMask occlusionMask, const engine::SceneObject* subjectRoot, std::span<Hit> buffer,
                                        Vector3& position, const std::function<bool(Vector3)>& allowed) {
    constexpr float kLowest = -0.5f;  // m below the anchor
    const Vector3 facing = engine::NormalizedOrZero(normal);
    position = {};

    // All places of one round share its distance, so only the directions count.
    for (const float distance : {shotDistance, shotDistance * 0.5f}) {
        float best = -std::numeric_limits<float>::infinity();
        for (int j = 0; j < CANDIDATE_AZIMUTHS; ++j) {
            for (const float elevation : CANDIDATE_ELEVATIONS) {
                const Vector3 place = CandidatePosition(anchor, 360.0f / CANDIDATE_AZIMUTHS * static_cast<float>(j), elevation, distance);
                bool throughSubject = false;
                if (place.y < anchor.y + kLowest || IsSightlineBlocked(place, anchor, occlusionMask, subjectRoot, buffer, throughSubject))
                    continue;

                // The caller's own test comes last and is asked only about places that passed the
                // others.
                if (!IsInTheOpen(place, carCentre, occlusionMask, subjectRoot, buffer) || (allowed && !allowed(place))) continue;

                // Against the normal, with much of the car in the picture.
                const Vector3 view = engine::NormalizedOrZero(anchor - place);
                // Without the penalty a score lies between -1.6 and 1.6. With it, -8.4 is the
                // most, so a clear view beats every view through the subject in its round. A zero
                // normal leaves only the second term.
                const float score = -glm::dot(view, facing) + 0.6f * glm::dot(view, engine::NormalizedOrZero(carCentre - place)) -
                                    (throughSubject ? SelfOcclusionPenalty : 0);
                // On a tie the earlier candidate stays.
                if (score <= best) continue;
                best = score;
                position = place;
            }
        }
        if (best > -std::numeric_limits<float>::infinity()) return true;
    }
    return false;
}
