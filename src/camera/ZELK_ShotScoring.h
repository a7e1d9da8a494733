#pragma once

#include <functional>
#include <span>

#include "engine/core/Layers.h"
#include "engine/math/Vector.h"

namespace engine {
struct Hit;
class SceneObject;
}

// Finds a place from which an impact can be seen.
class ZELK_ShotScoring {
public:
    static constexpr int CANDIDATE_AZIMUTHS = 12;             // all around
    static constexpr float CANDIDATE_ELEVATIONS[] = {8, 28};  // degrees above the impact
    static constexpr float SelfOcclusionPenalty = 10;         // for views through the subject

    // Azimuth 0 is forward in the world; positive elevations lie above the anchor.
    static engine::Vector3 CandidatePosition(engine::Vector3 anchor, float azimuthDegrees, float elevationDegrees, float distance);

    // The subject itself does not block; it may be null. The buffer must hold more hits than the line can have.
    static bool IsSightlineBlocked(engine::Vector3 from, engine::Vector3 to, engine::LayerMask occlusionMask,
                                   const engine::SceneObject* subjectRoot, std::span<engine::Hit> buffer, bool& subjectCrossesLine);

    // False: a camera at that place would stand inside a collider, or behind one as seen from the car.
    static bool IsInTheOpen(engine::Vector3 place, engine::Vector3 carCentre, engine::LayerMask occlusionMask,
                            const engine::SceneObject* subjectRoot, std::span<engine::Hit> buffer);

    // The camera looks against the normal: with that of a collision, from the side of the car toward what it has hit.
    // False, and a zero position: nothing sees the anchor, neither from the shot distance nor from half of it.
    static bool SelectImpactShot(engine::Vector3 anchor, engine::Vector3 normal, engine::Vector3 carCentre, float shotDistance,
                                 engine::LayerMask occlusionMask, const engine::SceneObject* subjectRoot, std::span<engine::Hit> buffer,
                                 engine::Vector3& position, const std::function<bool(engine::Vector3)>& allowed = nullptr);
};
