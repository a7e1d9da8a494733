// Crashes. The camera is there before they happen: on a ring round the point of contact, first watching the vehicle come, then
// the place. Under the automatic shot the replay slows down for it, and a chain of crashes makes one slow motion.

#include <algorithm>
#include <cmath>

#include "camera/ZELK_ShotScoring.h"
#include "engine/core/Screen.h"
#include "replay/ZELK_ReplayPlayback.h"
#include "replay/camera/ZELK_ReplayCameraDirector.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/car/ZELK_GetBounds.h"

using namespace engine;

namespace {

constexpr float kSameTime = 1e-4f;  // s

constexpr float IMPACT_SHOT_DISTANCE = 6;        // m; half of it where there is no room
constexpr float IMPACT_ANCHOR_CLEARANCE = 0.5f;  // m from the contact along its normal
constexpr float kWayClearance = 1;               // m, level, at least from the body of the passing vehicle
constexpr float kWideClearance = 2.5f;           // m, where there is room: nearer by, the vehicle hides its own crash
constexpr float IMPACT_ORBIT_DEGREES_PER_SECOND = 7;
constexpr float IMPACT_LOOK_SHARPNESS = 8;            // 1/s
constexpr float IMPACT_LOOK_HANDOFF_SECONDS = 0.25f;  // before the impact, the look leaves the vehicle for the anchor
constexpr float IMPACT_LOOK_CAR_BIAS = 0.5f;          // 0..1 from the anchor toward the vehicle
constexpr float IMPACT_LOOK_MAX_ANCHOR_ANGLE = 9;     // degrees

// Leans toward the vehicle without losing the anchor.
Vector3 BiasedImpactLook(Vector3 camera, Vector3 anchor, Vector3 vehicle) {
    const Vector3 between = Mix(anchor, vehicle, IMPACT_LOOK_CAR_BIAS);
    const Vector3 a = anchor - camera, b = between - camera;
    if (glm::dot(a, a) < 1e-6f || glm::dot(b, b) < 1e-6f) return anchor;
    const float angle = AngleBetween(a, b);
    if (angle <= IMPACT_LOOK_MAX_ANCHOR_ANGLE) return between;
    return camera + glm::normalize(Slerp(a, b, IMPACT_LOOK_MAX_ANCHOR_ANGLE / angle)) * glm::length(b);
}

// Degrees from the middle of the picture to its nearer edges, which are those at the sides on a phone held upright
float NarrowerHalf(float fieldOfView) {
    const float shape = static_cast<float>(Screen::width) / static_cast<float>(Screen::height);
    return glm::degrees(std::atan(std::tan(glm::radians(fieldOfView / 2)) * std::min(shape, 1.0f)));
}

}

// Slow motion

bool ZELK_ReplayCameraDirector::TickSlowMo(float dt) {
    const float position = TimelineSeconds();
    const bool wanted = director.slowMoOnCrashes && !director.IsRewinding() && director.PlaybackSpeed() >= 1;
    if (slowMo.on && wanted && position >= slowMo.start - 0.001f) {
        ExtendSlowMo(position);
        if (position < slowMo.end) {
            UpdateImpactCut(dt);
            return true;
        }
    }
    EndSlowMo(true);

    const int upcoming = wanted ? FindUpcomingImpact(position) : -1;
    if (upcoming >= 0) BeginSlowMo(upcoming);
    return upcoming >= 0;
}

const ZELK_ReplayEvent& ZELK_ReplayCameraDirector::ImpactEvent(int index) const {
    return director.Buffer()->EventAt(Playback().ImpactEventIndex(index));
}

bool ZELK_ReplayCameraDirector::IsImpactAhead(int index, float position) const {
    const float time = Playback().ImpactTime(index);
    return time <= position + SLOW_MO_LEAD_SECONDS && time > slowMo.lastTriggeredImpactTime + kSameTime &&
           Playback().IsSlotPresent(ImpactEvent(index).slot, ImpactEvent(index).frame);
}

// Of two vehicles that hit each other, the one that is not in focus already.
int ZELK_ReplayCameraDirector::FindUpcomingImpact(float position) const {
    int best = -1;
    for (int i = 0; i < Playback().ImpactCount(); ++i) {
        if (Playback().ImpactTime(i) < position - kSameTime || !IsImpactAhead(i, position)) continue;
        const bool together = best >= 0 && Playback().ImpactTime(i) <= Playback().ImpactTime(best) + kSameTime;
        if (best < 0 || (together && ImpactEvent(best).slot == focusSlot && ImpactEvent(i).slot != focusSlot)) best = i;
    }
    return best;
}

void ZELK_ReplayCameraDirector::BeginSlowMo(int index) {
    const float time = Playback().ImpactTime(index);
    slowMo = {.on = true,
              .start = time - SLOW_MO_LEAD_SECONDS,
              .end = time + SLOW_MO_TAIL_SECONDS,
              .lastTriggeredImpactTime = time,
              .previousFocus = focusSlot,
              .previousShot = activeShot};
    SetFocus(ImpactEvent(index).slot);
    slowMo.impactReady = SetupImpact(index);
    if (slowMo.impactReady && ImpactSeesCar()) EnterShot(Shot::Impact);
    director.SetCrashSlowMo(true);
}

void ZELK_ReplayCameraDirector::ExtendSlowMo(float position) {
    for (int i = 0; i < Playback().ImpactCount(); ++i) {
        if (!IsImpactAhead(i, position)) continue;
        slowMo.lastTriggeredImpactTime = Playback().ImpactTime(i);
        slowMo.end = std::max(slowMo.end, Playback().ImpactTime(i) + SLOW_MO_TAIL_SECONDS);
    }
}

// The impact shot is shown only while it sees the vehicle.
void ZELK_ReplayCameraDirector::UpdateImpactCut(float dt) {
    if (!slowMo.impactReady) return;
    if (activeShot != Shot::Impact) {
        slowMo.retrySeconds += dt;
        if (slowMo.retrySeconds < AUTO_RETRY_SECONDS) return;
        slowMo.retrySeconds = 0;
        if (ImpactSeesCar()) EnterShot(Shot::Impact);
        return;
    }
    slowMo.hiddenSeconds = ImpactSeesCar() ? 0 : slowMo.hiddenSeconds + dt;
    if (slowMo.hiddenSeconds < AUTO_RETRY_SECONDS) return;
    slowMo.hiddenSeconds = slowMo.retrySeconds = 0;
    const Shot before = slowMo.previousShot;
    const bool usable = before != Shot::Impact && IsShotAvailable(before) && (before != Shot::TV || CurrentSegment());
    EnterShot(usable ? before : Shot::Orbit);
}

void ZELK_ReplayCameraDirector::EndSlowMo(bool restore) {
    if (!std::exchange(slowMo.on, false)) return;
    director.SetCrashSlowMo(false);
    if (!restore) return;
    if (IsPresent(slowMo.previousFocus)) SetFocus(slowMo.previousFocus);
    const Shot before = slowMo.previousShot;
    RestartHold();
    EnterShot(before != Shot::Impact && IsShotAvailable(before) ? before : NextAutoShot(Shot::Auto, 0));
}

// The shot

bool ZELK_ReplayCameraDirector::SetupNearestImpact() {
    const auto away = [this](int index) { return std::abs(Playback().ImpactTime(index) - TimelineSeconds()); };
    int nearest = 0;
    for (int i = 1; i < Playback().ImpactCount(); ++i)
        if (away(i) < away(nearest)) nearest = i;
    if (Playback().ImpactCount() == 0 || !SetupImpact(nearest)) return false;
    SetFocus(ImpactEvent(nearest).slot);
    return true;
}

bool ZELK_ReplayCameraDirector::SetupImpact(int index) {
    const ZELK_ReplayEvent& event = ImpactEvent(index);
    const ZELK_CarController* const car = Playback().SlotVehicle(event.slot);
    if (!car || !director.Buffer()->Contains(event.frame)) return false;

    const ZELK_ReplayVehicleFrame& pose = director.Buffer()->Vehicle(event.frame, event.slot);
    const Vector3 normal = NormalizedOrZero(pose.rotation * (glm::length(event.localNormal) < 0.001f ? -kForward : event.localNormal));
    const Vector3 contact = pose.position + pose.rotation * (event.localPoint * car->Host().WorldScale());
    Impact shot{.anchor = contact + normal * IMPACT_ANCHOR_CLEARANCE,
                .centre = pose.position + kUp * LOOK_HEIGHT,
                .time = Playback().ImpactTime(index),
                .index = index,
                .body = ZELK_GetBounds::GetVehicleBounds(car->Host())};

    // The best view of a head-on crash is from straight behind, where the vehicle would drive through the camera.
    Vector3 camera;
    const auto select = [&](const std::function<bool(Vector3)>& allowed) {
        return ZELK_ShotScoring::SelectImpactShot(shot.anchor, normal, shot.centre, IMPACT_SHOT_DISTANCE, kAllLayers, &car->Host(), hits,
                                                  camera, allowed);
    };
    const auto beside = [&](float clearance) { return select([&](Vector3 place) { return !IsOnTheWay(place, shot, clearance); }); };
    if (!beside(kWideClearance) && !beside(kWayClearance) && !select(nullptr)) return false;

    const Vector3 offset = camera - shot.anchor;
    shot.distance = std::max(glm::length(offset), 0.001f);
    shot.azimuth = glm::degrees(std::atan2(offset.x, offset.z));
    shot.elevation = glm::degrees(std::asin(Clamp(offset.y / shot.distance, -1, 1)));
    const bool coming = TimelineSeconds() < shot.time - IMPACT_LOOK_HANDOFF_SECONDS;
    shot.look = coming && Sees(LookPoint(*car), camera, car) ? LookPoint(*car) : shot.anchor;
    impact = shot;
    return true;
}

Vector3 ZELK_ReplayCameraDirector::ImpactCamera(float azimuth) const {
    return ZELK_ShotScoring::CandidatePosition(impact.anchor, azimuth, impact.elevation, impact.distance);
}

bool ZELK_ReplayCameraDirector::IsOnTheWay(Vector3 place, const Impact& shot, float clearance) const {
    const ZELK_ReplayBuffer& buffer = *director.Buffer();
    const ZELK_ReplayEvent& event = ImpactEvent(shot.index);
    const std::int64_t last = event.frame + RoundToInt(SLOW_MO_TAIL_SECONDS / buffer.StepSeconds());
    for (std::int64_t frame = event.frame - RoundToInt(SLOW_MO_LEAD_SECONDS / buffer.StepSeconds()); frame <= last; ++frame) {
        if (!Playback().IsSlotPresent(event.slot, frame)) continue;
        const ZELK_ReplayVehicleFrame& pose = buffer.Vehicle(frame, event.slot);
        const Vector3 level{place.x - pose.position.x, 0, place.z - pose.position.z};
        if (shot.body.SquaredDistance(glm::inverse(pose.rotation) * level) < clearance * clearance) return true;
    }
    return false;
}

// After the impact the camera stays with the place, and the vehicle may drive, fly or roll out of the picture, or over the camera.
bool ZELK_ReplayCameraDirector::ImpactSeesCar() {
    const ZELK_CarController* const car = FocusCar();
    const Vector3 camera = ImpactCamera(impact.azimuth);
    if (!car || !ZELK_ShotScoring::IsInTheOpen(camera, LookPoint(*car), kAllLayers, &car->Host(), hits)) return false;
    if (TimelineSeconds() < impact.time - IMPACT_LOOK_HANDOFF_SECONDS) return true;

    constexpr float kReach = 1.5f;  // m from its middle to where there is still something of it to see
    const Vector3 look = BiasedImpactLook(camera, impact.anchor, LookPoint(*car)) - camera, way = LookPoint(*car) - camera;
    return AngleBetween(look, way) < NarrowerHalf(IMPACT_FOV) + glm::degrees(std::atan2(kReach, glm::length(way)));
}

// The camera creeps along its ring as far as the view stays open.
void ZELK_ReplayCameraDirector::UpdateImpact(const ZELK_CarController* car, float dt) {
    const float next = impact.azimuth + IMPACT_ORBIT_DEGREES_PER_SECOND * dt;
    if (dt > 0 && !IsOnTheWay(ImpactCamera(next), impact, kWayClearance) && Sees(ImpactCamera(next), impact.anchor, car) &&
        ZELK_ShotScoring::IsInTheOpen(ImpactCamera(next), impact.centre, kAllLayers, car ? &car->Host() : nullptr, hits))
        impact.azimuth = Wrap360(next);
    const Vector3 camera = ImpactCamera(impact.azimuth);

    Vector3 wanted = impact.anchor;
    if (car && Sees(LookPoint(*car), camera, car)) {
        const bool coming = TimelineSeconds() < impact.time - IMPACT_LOOK_HANDOFF_SECONDS;
        wanted = coming ? LookPoint(*car) : BiasedImpactLook(camera, impact.anchor, LookPoint(*car));
    }
    impact.look = dt > 0 ? Mix(impact.look, wanted, 1 - std::exp(-IMPACT_LOOK_SHARPNESS * dt)) : wanted;
    PoseRig(camera, impact.look, IMPACT_FOV);
}
