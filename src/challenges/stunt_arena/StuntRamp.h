#pragma once

#include <optional>
#include <string_view>

#include "engine/physics/BoxCollider.h"

struct ZELK_WheelHit;

namespace QuorvanGames::Wendmoor::StuntArena {

// Its object stands on the lip, and faces along the ramp's surface the way of the jump.
class StuntRamp : public engine::Component {
public:
    engine::Ref<engine::Collider> takeoffSurface;
    float takeoffDepth = 2.5f;  // m behind the lip in which a wheel can start a jump
    engine::Ref<engine::BoxCollider> landingPad;
    float maxHeadingError = 35;                    // degrees off the pad's forward
    float maxTilt = 55;                            // degrees off the pad's up
    engine::Ref<engine::SceneObject> bonusTarget;  // optional, inside the pad
    engine::Vector2 bonusTargetSize{4, 6};         // m across and along, at the target's scale
    int bonusPoints = 0;                           // 0..1000

    std::string_view SetupProblem() const;  // empty: none
    bool MatchesTakeoff(const ZELK_WheelHit& hit, engine::Vector3 velocity, engine::Vector3 heading) const;
    bool MatchesLanding(const ZELK_WheelHit& hit) const;

    // 1 is perfect, 0 the last that counts; none: it does not count.
    std::optional<float> TryGetLandingPrecision(engine::Vector3 position) const;
    std::optional<float> TryGetAlignmentPrecision(engine::Quaternion rotation) const;  // needs the pad

    int TargetBonusPoints() const;  // on offer
    int GetTargetBonus(engine::Vector3 position) const;
};

}
