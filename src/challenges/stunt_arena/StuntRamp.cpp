/*
 * Answers geometric questions about one ramp: whether a wheel contact belongs to its takeoff or
 * its pad, how well a car came down, and what the bonus target gives. Takeoffs are measured in the
 * frame of the ramp's object, landings in that of the pad, and bonuses in that of the target. The
 * queries change nothing, so they can be asked in any order.
 */
#include "challenges/stunt_arena/StuntRamp.h"

#include "wheels/ZELK_WheelCollider.h"

using namespace engine;

namespace QuorvanGames::Wendmoor::StuntArena {

// The dot product of two unit vectors exceeds this when they are less than 60 degrees apart.
constexpr float kCos60 = 0.5f;

// Gives the first problem only. The missing references come first because the later checks
// dereference both.
std::string_view StuntRamp::SetupProblem() const {
    if (!takeoffSurface) return "Takeoff Surface is not assigned. Assign the solid collider at the ramp lip.";
    if (!landingPad) return "Landing Pad is not assigned. Assign the solid Box Collider of the landing pad.";
    if (takeoffSurface.get() == landingPad.get())
        return "Takeoff Surface and Landing Pad use the same collider. Assign a separate Box Collider to Landing Pad.";
    if (takeoffSurface->trigger) return "Takeoff Surface is a trigger. Clear Is Trigger on that collider.";
    if (landingPad->trigger) return "Landing Pad is a trigger. Clear Is Trigger on the landing pad Box Collider.";
    return {};
}

bool StuntRamp::MatchesTakeoff(const ZELK_WheelHit& hit, Vector3 velocity, Vector3 heading) const {
    constexpr float kPastLip = 0.25f;  // m
    constexpr float kLeastSpeed = 1;   // m/s
    if (!ActiveAndEnabled() || hit.collider.get() != takeoffSurface.get()) return false;
    const Vector3 forward = Host().Forward();
    // Signed distance from the lip, negative behind it. At a depth of 2.5 m, a contact at -2
    // counts and one at 0.3 is too far past.
    const float along = glm::dot(hit.point - Host().Position(), forward);
    return along >= -takeoffDepth && along <= kPastLip && glm::dot(hit.normal, Host().Up()) > kCos60 &&
           glm::dot(velocity, forward) > kLeastSpeed && glm::dot(heading, forward) > kCos60;
}

bool StuntRamp::MatchesLanding(const ZELK_WheelHit& hit) const {
    return landingPad && hit.collider.get() == landingPad.get() && glm::dot(hit.normal, landingPad->Host().Up()) > kCos60;
}

std::optional<float> StuntRamp::TryGetLandingPrecision(Vector3 position) const {
    if (!landingPad) return {};
    const Vector3 off = glm::abs(landingPad->Host().PointToLocal(position) - landingPad->center), half = landingPad->size / 2.0f;
    // The worse axis decides, and height is ignored. On a pad of 8 by 12, being 1 across and 3
    // along gives max(0.25, 0.5), so the precision is 0.5.
    const float toEdge = std::max(off.x / half.x, off.z / half.z);
    return toEdge <= 1 ? std::optional(1 - Clamp01(toEdge)) : std::nullopt;
}

std::optional<float> StuntRamp::TryGetAlignmentPrecision(Quaternion rotation) const {
    constexpr float kNoHeading = 0.001f;  // squared length: the car stands on its nose or tail
    const SceneObject& pad = landingPad->Host();
    // Flattened onto the pad, so that pitch counts as tilt and not as a heading error too.
    const Vector3 heading = ProjectOntoPlane(rotation * kForward, pad.Up());
    const float headingError = AngleBetween(heading, pad.Forward()), tilt = AngleBetween(rotation * kUp, pad.Up());
    if (glm::dot(heading, heading) > kNoHeading && headingError <= maxHeadingError && tilt <= maxTilt)
        return ((1 - Fraction(0, maxHeadingError, headingError)) + (1 - Fraction(0, maxTilt, tilt))) / 2;
    return {};
}

int StuntRamp::TargetBonusPoints() const {
    constexpr int kMost = 1000;
    return bonusTarget && bonusTargetSize.x > 0 && bonusTargetSize.y > 0 ? std::clamp(bonusPoints, 0, kMost) : 0;
}

int StuntRamp::GetTargetBonus(Vector3 position) const {
    const int points = TargetBonusPoints();
    if (points == 0) return 0;
    // The y of the target's size runs along its local z. A size of 4 by 6 reaches 2 to each side
    // and 3 to each end, edges included.
    const Vector3 off = glm::abs(bonusTarget->PointToLocal(position));
    return off.x <= bonusTargetSize.x / 2 && off.z <= bonusTargetSize.y / 2 ? points : 0;
}

}
