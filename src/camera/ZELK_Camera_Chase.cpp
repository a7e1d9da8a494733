// The view from behind the vehicle, and how far away it has to be.
#include <cmath>

#include "camera/ZELK_Camera.h"
#include "engine/core/Time.h"
#include "engine/math/Noise.h"
#include "engine/math/Rotation.h"
#include "engine/math/Smoothing.h"
#include "engine/physics/RigidBody.h"
#include "replay/ZELK_ReplayDirector.h"
#include "replay/ZELK_ReplayPlayback.h"
#include "vehicle/car/ZELK_GetBounds.h"
#include "vehicle/trailer/ZELK_TrailerController.h"
#include "wheels/ZELK_WheelCollider.h"

using engine::FromEuler;
using engine::Quaternion;
using engine::SceneObject;
using engine::Time;
using engine::ToEuler;
using engine::Vector3;

namespace {

constexpr float kFullSpeed = 260;  // km/h, for field of view and shake

// m/s, as it was driven: a replay that is rewound carries it the other way.
Vector3 DrivenVelocity(ZELK_CarController& vehicle) {
    // Only the vehicle in the replay's focus takes the velocity recorded for the playback frame;
    // the others take their rigid body's, or zero without one.
    const ZELK_ReplayDirector* const replay = ZELK_ReplayDirector::Current();
    if (replay && replay->FocusVehicle() == &vehicle)
        return replay->Buffer()->Vehicle(replay->Playback()->Frame(), replay->FocusSlot()).velocity;
    return vehicle.Rigid() ? vehicle.Rigid()->Velocity() : Vector3();
}

bool Reverses(ZELK_CarController& vehicle) {
    constexpr float kReversing = -5;  // km/h
    return glm::dot(DrivenVelocity(vehicle), vehicle.Host().Forward()) * engine::kKphPerMps < kReversing;
}

// Into the turn of the nose goes the way that a drifting vehicle really takes.
Vector3 BentByDrift(ZELK_CarController& vehicle, Vector3 ahead) {
    for (const engine::Ref<ZELK_WheelCollider>& wheel : vehicle.AllWheelColliders()) {
        if (!wheel || !wheel->driftMode) continue;
        const Vector3 way = engine::ProjectOntoPlane(DrivenVelocity(vehicle), vehicle.Host().Up());
        // The first drifting wheel decides for the whole vehicle. At 50 km/h half of the velocity,
        // about 7 of 14 m/s, joins a nose vector of length 1, so the way outweighs the nose.
        return engine::Mix(ahead, way + ahead, vehicle.absoluteSpeed() / 100);
    }
    return ahead;
}

}

// Sets the reference that FollowTeleport measures against, so a vehicle taken over just now
// doesn't count as a jump. In free fall only the heading is used, since the nose may point at sky
// or ground.
void ZELK_Camera::LookWhereVehicleHeads() {
    const ZELK_CarController* const vehicle = cameraTarget.playerVehicle.get();
    if (!vehicle) return;
    seenPosition = vehicle->Host().Position();
    seenHeading = ToEuler(vehicle->Host().Rotation()).y;
    TPSLastRotation = InFreeFall() ? engine::TurnAbout(engine::kUp, seenHeading) : engine::Facing(vehicle->Host().Forward());
}

// A vehicle that is put elsewhere takes the view along, as if nothing had happened.
void ZELK_Camera::FollowTeleport() {
    constexpr float kJump = 2, kReach = 2 / engine::kKphPerMps;  // m, and twice the way of a frame
    const ZELK_CarController& vehicle = *cameraTarget.playerVehicle;
    const Vector3 position = vehicle.Host().Position();
    const float heading = ToEuler(vehicle.Host().Rotation()).y;

    // At 100 km/h and 0.02 s a frame the limit is 2 + 1.1 m, while driving covers 0.56 m, so speed
    // alone doesn't pass for a teleport.
    if (glm::distance(position, seenPosition) > kJump + kReach * vehicle.absoluteSpeed() * Time::Delta()) {
        // Turning by the change of heading keeps the view's angle to the vehicle. The chase
        // computes its position anew from the vehicle, so it needs no shift.
        TPSLastRotation = engine::TurnAbout(engine::kUp, heading - seenHeading) * TPSLastRotation;
        if (cameraMode == CameraMode::TOP) Host().SetPosition(Host().Position() + position - seenPosition);
    }
    seenPosition = position;
    seenHeading = heading;
}

// Needs a followed vehicle. The first second doesn't count as flight, so a vehicle that still
// settles onto its wheels can't hold the view.
bool ZELK_Camera::InFreeFall() const { return TPSFreeFall && Time::Now() >= 1 && !cameraTarget.playerVehicle->IsGrounded(); }

void ZELK_Camera::HandOverToTruckView() {
    const ZELK_TrailerController* const trailer = cameraTarget.playerVehicle ? cameraTarget.playerVehicle->ConnectedTrailer() : nullptr;
    if (cameraMode == CameraMode::TPS && trailer && trailer->Host().ActiveInTree()) cameraMode = CameraMode::TRUCKTRAILER;
}

void ZELK_Camera::Chase() {
    if (useOrbitInTPSCameraMode) KeepLookAround();
    if (tPSMode == TPSMode::TPS1) return ChaseWithSprings();

    ZELK_CarController& vehicle = *cameraTarget.playerVehicle;
    const float sign = TPSAutoReverse && Reverses(vehicle) ? -1 : 1;
    const Vector3 direction = BentByDrift(vehicle, vehicle.Host().Forward() * sign);
    // Looking back turns round whatever direction was chosen: in reverse at 10 km/h the view
    // points to the rear, and looking back then shows the front.
    ChaseAlong(lookBackNow ? -direction : direction, GetPlayerPosition());
}

void ZELK_Camera::ChaseTruck() {
    if (useOrbitInTPSCameraMode) KeepLookAround();
    ZELK_CarController& vehicle = *cameraTarget.playerVehicle;
    ZELK_TrailerController* const trailer = vehicle.ConnectedTrailer();
    // Without a trailer there is no middle to look at, so the view goes back to the vehicle alone.
    if (!trailer) {
        cameraMode = CameraMode::TPS;
        return SetTarget(&vehicle);
    }
    const bool backward = (TPSAutoReverse && Reverses(vehicle)) != lookBackNow;
    ChaseAlong(vehicle.Host().Forward() * (backward ? -1.0f : 1.0f), (vehicle.Host().Position() + trailer->CenterPosition()) * 0.5f);
}

// Turns toward the direction, and stands behind the point.
void ZELK_Camera::ChaseAlong(Vector3 direction, Vector3 point) {
    // previousLookBackNow makes the frame after the release jump too; otherwise the view would
    // swing through half a turn.
    const bool flying = InFreeFall(), snap = lookBackNow || previousLookBackNow;
    const float dt = CameraSmoothDelta();
    const Quaternion vehicle = GetPlayerRotation();

    const Vector3 aim = ToEuler(engine::Facing(direction)), present = ToEuler(TPSLastRotation);
    const float slope = flying && forcedFrozenThisFrame ? 0 : aim.x;  // of the road; a tumbling vehicle would show sky and ground
    // An angle that isn't locked keeps its present value, except roll, which goes to level.
    const Quaternion wanted = FromEuler({TPSLockX ? slope : present.x, TPSLockY ? aim.y : present.y, TPSLockZ ? ToEuler(vehicle).z : 0});
    // Rate 0 holds the direction in flight. On the ground a damping of 0.5 gives 2.5/s, about 4 %
    // of the remaining turn in a frame of 1/60 s.
    const float rate = flying && !forcedFrozenThisFrame ? 0 : TPSRotationDamping * 5;
    const Quaternion rotation = LookedAround(engine::Mix(TPSLastRotation, wanted, snap ? 1 : rate * dt));

    // The offset turns with the vehicle, so it fades out in flight, where a tumbling vehicle would
    // swing the camera about.
    _TPSOffset = flying ? engine::Mix(_TPSOffset, Vector3(), 10 * dt) : engine::Mix(_TPSOffset, TPSOffset, 5 * dt);
    const Vector3 position = point + vehicle * _TPSOffset - rotation * engine::kForward * (TPSDistance + zoomScroll);

    // Smoothed, since the speed changes with physics steps and the picture with frames.
    const float lean = TPSTiltMultiplier * TPSTiltMaximum * engine::Clamp(SidewaysSpeed(), -10, 10) * 0.04f;
    TPSTiltAngle = engine::Mix(TPSTiltAngle, lean, 10 * dt);
    PlaceBehind(position, rotation, acceleration_Smoothed.z * -6);
}

Quaternion ZELK_Camera::LookedAround(Quaternion rotation) const {
    // The raw angles tell whether the player looks around, the smoothed ones where to. An
    // untouched axis stays with the chase. The heading is used as it is, not added to the
    // vehicle's as in ChaseWithSprings.
    if (!useOrbitInTPSCameraMode || (orbitX == 0 && orbitY == 0)) return rotation;
    const Vector3 chase = ToEuler(rotation);
    return FromEuler({orbitY != 0 ? orbitY_Smoothed : chase.x, orbitX != 0 && !lookBackNow ? orbitX_Smoothed : chase.y, 0});
}

// The older way: each angle follows the vehicle by itself.
void ZELK_Camera::ChaseWithSprings() {
    ZELK_CarController& vehicle = *cameraTarget.playerVehicle;
    const bool around = useOrbitInTPSCameraMode && orbitX != 0, snap = lookBackNow || previousLookBackNow;
    const float flip = lookBackNow || (TPSAutoReverse && Reverses(vehicle)) ? 180 : 0;
    // Seconds that the angles take to follow: more damping means less time, 0 arrives at once, and
    // 11 all but holds the view in flight.
    const float time = lookBackNow ? 0 : InFreeFall() ? 11 : 1 - TPSRotationDamping;
    const float dt = Time::Delta();
    const Vector3 seat = ToEuler(GetPlayerRotation()), present = ToEuler(TPSLastRotation);

    Vector3 angles;
    // Seen the other way round, a climb is a descent, so the pitch changes sign with the half
    // turn.
    if (TPSLockX) angles.x = engine::FollowAngle(present.x, flip != 0 ? -seat.x : seat.x, xVelocity, time, dt);
    if (useOrbitInTPSCameraMode && orbitY != 0) angles.x = orbitY_Smoothed;

    if (around) angles.y = engine::FollowAngle(present.y, orbitX_Smoothed + (TPSLockY ? seat.y : 0), yVelocity, 0.025f, dt);
    else if (TPSLockY) angles.y = engine::FollowAngle(present.y, seat.y + flip, yVelocity, time, dt);
    // Overrides the angle just followed, and clears its velocity so that the old swing doesn't go
    // on in the next frame.
    if (TPSLockY && snap) {
        angles.y = seat.y + (around && !lookBackNow ? orbitX_Smoothed : flip);
        yVelocity = 0;
    }
    if (TPSLockZ) angles.z = engine::FollowAngle(present.z, seat.z, zVelocity, time, dt);
    // The rig stays where it was: stored in TPSLastRotation, a broken angle would come back as the
    // present one in the next frame.
    if (!engine::Finite(angles)) return;

    const Quaternion rotation = FromEuler(angles);
    const Vector3 position =
        GetPlayerPosition() + GetPlayerRotation() * TPSOffset - rotation * engine::kForward * (TPSDistance + zoomScroll);
    const float sideways = engine::Clamp(SidewaysSpeed(), -1, 1);
    TPSTiltAngle = TPSTiltMultiplier * TPSTiltMaximum * sideways * std::abs(sideways) / 250;
    PlaceBehind(position, rotation, acceleration_Smoothed.z * -10);
}

float ZELK_Camera::SidewaysSpeed() const {
    ZELK_CarController& vehicle = *cameraTarget.playerVehicle;
    return vehicle.Host().DirectionToLocal(DrivenVelocity(vehicle)).x;
}

// Above the position, with all that speed and slides add. TPSDynamic off: there is no smoothed acceleration.
void ZELK_Camera::PlaceBehind(Vector3 position, Quaternion rotation, float extraPitch) {
    // FindOcclusion gets the rig itself as the eye, so the pose has to be set before it is asked.
    Host().SetRotation(rotation);
    Host().SetPosition(position + engine::kUp * TPSHeight - GetPlayerRotation() * acceleration_Smoothed * 2.0f);
    if (Vector3 place; FindOcclusion(Host(), place)) Host().SetPosition(place);
    // Stored before pitch, lean and shake are added; otherwise they would pile up frame by frame.
    TPSLastRotation = rotation;

    const float speed = engine::Clamp01(cameraTarget.playerVehicle->absoluteSpeed() / kFullSpeed);
    targetFieldOfView = engine::Mix(TPSMinimumFOV, TPSMaximumFOV, speed);
    Host().SetRotation(rotation * FromEuler({TPSPitch + extraPitch, 0, TPSYaw + TPSTiltAngle}));
    if (!TPSShake) return;

    const float t = 3 * static_cast<float>(Time::Now()), strength = speed * 0.1f;  // m, degrees
    // At full speed, noise from 0 to 1 becomes at most 0.05 m, and 0.2 degrees of roll.
    const auto noise = [&](float x, float y) { return (engine::Noise(x, y) - 0.5f) * strength; };
    Host().SetPosition(Host().Position() + Host().Right() * noise(t, 0) + Host().Up() * noise(0, t));
    Host().SetRotation(Host().Rotation() * FromEuler({0, 0, noise(t, t) * 4}));
}

// The framing of what is followed

namespace {

void AddCorners(const SceneObject& vehicle, std::vector<Vector3>& corners, float& extent) {
    const engine::Bounds bounds = ZELK_GetBounds::GetVehicleBounds(vehicle);
    const Vector3 center = bounds.Center(), half = bounds.Half();
    for (int corner = 0; corner < 8; ++corner) {
        // Each bit of the number picks one side: 5 is 101 in binary, so +x, -y, +z.
        const Vector3 side{corner & 1 ? 1 : -1, corner & 2 ? 1 : -1, corner & 4 ? 1 : -1};
        corners.push_back(vehicle.Position() + vehicle.Rotation() * (center + half * side));
    }
    // Added, not replaced, so that truck and trailer sum up: half lengths of 3 and 6 m give 9.
    extent += std::max({half.x, half.y, half.z});
}

}

void ZELK_Camera::FrameVehicle(float duration) {
    const ZELK_CarController* const vehicle = cameraTarget.playerVehicle.get();
    if (!vehicle) return;
    std::vector<Vector3> corners;
    float extent = 0;
    AddCorners(vehicle->Host(), corners, extent);
    StartFraming(corners, GetPlayerPosition(), extent, duration);
}

void ZELK_Camera::FrameTruck(ZELK_TrailerController& trailer, float duration) {
    const SceneObject& vehicle = cameraTarget.playerVehicle->Host();
    std::vector<Vector3> corners;
    float extent = 0;
    AddCorners(vehicle, corners, extent);
    AddCorners(trailer.Host(), corners, extent);
    StartFraming(corners, (vehicle.Position() + trailer.CenterPosition()) * 0.5f, extent, duration);
}

// So far away and so high that all corners lie in the picture, with the road ahead above them. They are measured in the vehicle's
// frame, as on a level road, since the framing outlasts the crash or the jump in which it may begin.
void ZELK_Camera::StartFraming(std::span<Vector3> corners, Vector3 point, float extent, float duration) {
    float top = 0;
    for (Vector3& corner : corners) {
        corner = glm::inverse(GetPlayerRotation()) * (corner - point);
        top = std::max(top, corner.y);
    }
    // An extent of 2.5 m gives a distance of 6.96 m and a height of 1.65 m; a roof more than 0.9 m
    // above the point raises the camera further.
    Framing framing{.distance = extent * 2.65f * 1.05f, .height = std::max(extent * 0.6f * 1.1f, top + 0.75f)};

    const Vector3 eye = TPSOffset - engine::kForward * framing.distance + engine::kUp * framing.height;
    float lowest = -90;  // degrees below the horizon
    for (const Vector3& corner : corners) {
        const Vector3 seen = corner - eye;
        // The least depth of 0.01 m keeps corners beside or behind the eye at angles below 90
        // degrees.
        lowest = std::max(lowest, glm::degrees(std::atan2(-seen.y, std::max(seen.z, 0.01f))));
    }
    // The picture is narrowest at rest, so that width counts. With 40 degrees and the lowest
    // corner at 25, the pitch is 25 - 20 + 2 = 7. The upper limit, here 10.3, keeps the horizon no
    // higher than halfway from the middle to the top edge.
    const float half = TPSMinimumFOV / 2, steepest = glm::degrees(std::atan(std::tan(glm::radians(half)) * 0.5f));
    framing.pitch = std::min(std::max(lowest - half + 2, 0.0f), steepest);

    // Two routines would both write distance, height and pitch, so the old one ends first.
    focus.Stop();
    focusTarget = framing;
    focus = StartRoutine(MoveToFraming(framing, duration));
}

engine::Routine ZELK_Camera::MoveToFraming(Framing target, float duration) {
    // Starts from the present values, so a fit that interrupts another goes on from where that one
    // stood.
    const Framing start{TPSDistance, TPSHeight, TPSPitch};
    const auto show = [&](float t) {
        TPSDistance = engine::Mix(start.distance, target.distance, t);
        TPSHeight = engine::Mix(start.height, target.height, t);
        TPSPitch = engine::Mix(start.pitch, target.pitch, t);
    };
    for (float elapsed = 0; elapsed < duration;) {
        elapsed += Time::Delta();
        show(engine::SmoothStep(elapsed / duration));
        co_await engine::NextFrame();
    }
    // Lands exactly on the target, and at once when the duration is 0, as the loop then doesn't
    // run or divide.
    TPSDistance = target.distance;
    TPSHeight = target.height;
    TPSPitch = target.pitch;
}
