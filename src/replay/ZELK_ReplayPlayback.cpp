/*
 * Plays recorded frames back onto the live vehicles, props and trailers. Begin fixes the window
 * and makes the first seek; after that EarlyStep moves the position on and pins bodies and inputs
 * to the recording, and LateStep overwrites what the modules worked out, lets impacts happen and
 * poses props and trailers. HoldStep shows the same frame without motion, and SeekTo jumps. They
 * share the position, as frame and framePos, and the direction that the early part leaves for the
 * late one. The event cursor and each slot's appliedThrough keep an impact from happening twice.
 */
#include "replay/ZELK_ReplayPlayback.h"

#include <algorithm>
#include <cmath>

#include "effects/lights/ZELK_Lights.h"
#include "engine/physics/RigidBody.h"
#include "replay/ZELK_ReplayDirector.h"
#include "replay/ZELK_ReplayWorldState.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/control/ZELK_Input.h"
#include "vehicle/drivetrain/ZELK_Axle.h"
#include "vehicle/drivetrain/ZELK_Engine.h"
#include "vehicle/drivetrain/ZELK_Gearbox.h"
#include "vehicle/trailer/ZELK_TrailerController.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;
using Flags = ZELK_ReplayVehicleFlags;

ZELK_ReplayPlayback::ZELK_ReplayPlayback(ZELK_ReplayDirector& director, ZELK_ReplayBuffer& buffer, ZELK_ReplayCapture& capture)
    : director(director), buffer(buffer), capture(capture), slots(buffer.MaxVehicles()) {
    for (Slot& slot : slots) slot.inputs = {};
    impactIndex.reserve(buffer.MaxEvents());
}

ZELK_CarController* ZELK_ReplayPlayback::SlotVehicle(int slot) const {
    return InRange(slot) && slots[slot] ? slots[slot].car.get() : nullptr;
}

bool ZELK_ReplayPlayback::IsSlotPresent(int slot, std::int64_t f) const {
    // The order of the tests matters: the frame must be known to lie in the buffer before its row
    // is read. A frame older than the slot's start doesn't count, even if the buffer still holds
    // it.
    return SlotVehicle(slot) && f >= SlotStart(slot) && buffer.Contains(f) && buffer.Vehicle(f, slot).Present();
}

int ZELK_ReplayPlayback::PlayerSlot() const {
    const ZELK_SceneManager* const scene = director.CachedSceneManager();
    return scene ? capture.SlotOf(scene->activePlayerVehicle.get()) : -1;
}

void ZELK_ReplayPlayback::Begin(bool atEnd) {
    // A window prepared beforehand is kept; otherwise the replay covers everything that the buffer
    // holds.
    if (!prepared) PrepareWindow(buffer.OldestFrame(), buffer.NewestFrame());
    prepared = rewinding = false;
    active = true;
    clipBaseSnapshots.clear();

    focusSlot = PlayerSlot();
    for (int s = 0; s < SlotCount(); ++s) {
        Slot& slot = slots[s];
        slot.parked = false;
        slot.appliedImpacts = 0;
        // In a clip the impacts are still to come, so nothing counts as applied: for a window from
        // 100 to 400 this is 99. Otherwise the vehicles come from the end of the recording with
        // its impacts already on them, and it is 400.
        slot.appliedThrough = clipMode ? windowStart - 1 : windowEnd;
        if (!slot) continue;
        slot.lastPosition = slot.car->Host().Position();
        if (ZELK_Engine* const motor = slot.car->Engine()) motor->replayOverrideKeepsInputs = true;
        if (focusSlot < 0) focusSlot = s;
    }

    BuildTimeline();
    // Starting at the beginning, the first frame is entered before its impacts, so that they
    // happen in play.
    SeekTo(atEnd ? windowEnd : windowStart, !atEnd);
}

// The bodies are the world state's to put back.
void ZELK_ReplayPlayback::End() {
    active = prepared = rewinding = holdFirst = false;
    for (int s = 0; s < SlotCount(); ++s) {
        // Must come before the slot is reset, which drops the car whose wheels are to be released.
        if (slots[s].car) OverrideSlips(s, false);
        // Puts the slot back to its defaults but carries its inputs object over, so the next
        // replay uses the same one.
        slots[s] = {.inputs = slots[s].inputs};
    }
    clipBaseSnapshots.clear();
    impactIndex.clear();
}

// Jumps

void ZELK_ReplayPlayback::SeekTo(std::int64_t target, bool beforeItsImpacts) {
    // The order is fixed: Teleport sets frame, which the damage and the modules then follow. With
    // beforeItsImpacts, a seek to 250 brings the damage to 249, and an impact of 250 is still due.
    if (!active) return;
    EnsureClipBase();
    Teleport(std::clamp(target, windowStart, windowEnd));
    SyncDamage(beforeItsImpacts ? frame - 1 : frame);
    RestoreModules(frame);
}

void ZELK_ReplayPlayback::RestoreModules(std::int64_t f) {
    for (int s = 0; s < SlotCount(); ++s)
        if (!clipMode && IsSlotPresent(s, f)) capture.ModuleState(f, s).Restore(*slots[s].car);
}

void ZELK_ReplayPlayback::Teleport(std::int64_t target) {
    frame = target;
    framePos = static_cast<double>(target);
    // The next EarlyStep shows the frame that was sought instead of moving past it.
    holdFirst = true;
    // Events are gone through from the first again; those that a slot has already taken are sorted
    // out by appliedThrough.
    eventCursor = 0;

    for (int s = 0; s < SlotCount(); ++s) {
        if (!ShowOrPark(s)) continue;
        ParkInterpolation(slots[s]);
        PinBody(s, rewinding ? -1 : 1);
        // Comes before ShowControls, which reads the reverse gear from the gearbox that is set
        // here.
        DriveModules(s, !rewinding);
        ShowControls(s);
    }
    PoseProps();
    PoseTrailers(framePos);
}

void ZELK_ReplayPlayback::ParkInterpolation(const Slot& slot) { director.ParkInterpolation(slot.rigid.get(), slot.rigid->interpolated); }

// Brings an occupied slot in or out of the scene and tells the caller whether to pose it. An empty
// slot is neither parked nor unparked.
bool ZELK_ReplayPlayback::ShowOrPark(int s) {
    const bool present = IsSlotPresent(s, frame);
    if (present) Unpark(slots[s]);
    else if (slots[s]) Park(s);
    return present;
}

void ZELK_ReplayPlayback::Park(int s) {
    Slot& slot = slots[s];
    OverrideSlips(s, false);
    // The body's own kinematic flag is saved on the first call alone. Park runs again on each step
    // of an absent vehicle, and would otherwise save the true that is set below.
    if (!std::exchange(slot.parked, true)) {
        slot.parkedWasKinematic = slot.rigid->kinematic;
        ParkInterpolation(slot);
    }
    slot.rigid->kinematic = true;
    // Sunk straight down from the place where it was last shown, out of the picture.
    slot.rigid->SetPosition(slot.lastPosition - kUp * PARK_DEPTH);
}

void ZELK_ReplayPlayback::Unpark(Slot& slot) {
    if (!std::exchange(slot.parked, false)) return;
    slot.rigid->kinematic = slot.parkedWasKinematic;
    ParkInterpolation(slot);
}

// A step

void ZELK_ReplayPlayback::EarlyStep() {
    if (!active) return;
    EnsureClipBase();
    // After a seek holdFirst is true and Advance isn't called, so the position stays. From then on
    // Advance moves it, and false means that the window's edge is passed.
    if (std::exchange(holdFirst, false) || Advance()) return ApplyFrame(rewinding ? -1 : 1);

    // The edge frame is applied before the director is told. A rewind stops dead at the start,
    // while a forward pass keeps the recorded velocities at the end.
    ApplyFrame(rewinding ? 0 : 1);
    if (rewinding) director.NotifyReachedStart();
    else director.NotifyReachedEnd();
}

bool ZELK_ReplayPlayback::Advance() {
    const double wanted = framePos + (rewinding ? -frameScale : frameScale);
    framePos = std::clamp(wanted, static_cast<double>(windowStart), static_cast<double>(windowEnd));
    frame = static_cast<std::int64_t>(std::floor(framePos));
    // False when the position had to be clamped. With the end at 400 and a scale of 1, the step
    // from 399 to 400 is still true; the next one wants 401, stays at 400 and gives false.
    return framePos == wanted;
}

// Sign 0 pins the bodies without velocity and releases the pedals, while the position stays where
// it is.
void ZELK_ReplayPlayback::HoldStep() {
    if (!active) return;
    EnsureClipBase();
    ApplyFrame(0);
}

void ZELK_ReplayPlayback::ApplyFrame(float velocitySign) {
    // Kept for LateStep, which uses it to find the place that the simulation has reached after the
    // step.
    direction = velocitySign;
    for (int s = 0; s < SlotCount(); ++s) {
        if (!ShowOrPark(s)) continue;
        PinBody(s, velocitySign);
        DriveModules(s, !rewinding && velocitySign != 0);
        OverrideSlips(s, !rewinding);
    }
}

void ZELK_ReplayPlayback::PinBody(int s, float velocitySign) {
    const ZELK_ReplayVehicleFrame& now = buffer.Vehicle(frame, s);
    Vector3 position = now.position, velocity = now.velocity, angularVelocity = now.angularVelocity;
    Quaternion rotation = now.rotation;
    // Between two frames the pose is mixed: a blend of 0.25 at frame 12 lies a quarter of the way
    // to 13. A next frame outside the window or without the vehicle has no pose to mix with, so
    // the current one stands alone.
    if (const float blend = CurrentBlend(); blend > 0 && frame < windowEnd && IsSlotPresent(s, frame + 1)) {
        const ZELK_ReplayVehicleFrame& next = buffer.Vehicle(frame + 1, s);
        position = Mix(position, next.position, blend);
        rotation = Mix(rotation, next.rotation, blend);
        velocity = Mix(velocity, next.velocity, blend);
        angularVelocity = Mix(angularVelocity, next.angularVelocity, blend);
    }
    RigidBody& body = *slots[s].rigid;
    body.SetPosition(position);
    body.SetRotation(rotation);
    // Sign -1 turns the motion round for a rewind, so that the simulation carries the body towards
    // the earlier frame; 0 holds it.
    body.SetVelocity(velocity * velocitySign);
    body.SetAngularVelocity(angularVelocity * velocitySign);
    // Park sinks the body from here once the vehicle is absent.
    slots[s].lastPosition = position;
}

void ZELK_ReplayPlayback::DriveModules(int s, bool driveInputs) {
    const ZELK_ReplayVehicleFrame& row = buffer.Vehicle(frame, s);
    ZELK_CarController& car = *slots[s].car;

    ZELK_Inputs& inputs = *slots[s].inputs;
    // Throttle, brakes and nitrous go to 0 when the vehicle is held or runs backwards, or they
    // would work on it. Steering and clutch are given in either case.
    inputs.throttleInput = driveInputs ? row.throttleP : 0;
    inputs.brakeInput = driveInputs ? row.brakeP : 0;
    inputs.handbrakeInput = driveInputs ? row.handbrakeP : 0;
    inputs.nosInput = driveInputs ? row.nosP : 0;
    inputs.steerInput = row.steerP;
    inputs.clutchInput = row.clutchP;
    if (ZELK_Input* const input = car.Inputs()) input->SetReplayInputs(slots[s].inputs);

    if (ZELK_Gearbox* const gearbox = car.Gearbox()) {
        gearbox->OverrideRecordedGear(row.gear, row.gearInputV, row.gearState);
        gearbox->shiftingNow = row.Has(Flags::Shifting);
    }
    if (ZELK_Engine* const motor = car.Engine()) {
        motor->OverrideRPM(row.engineRPM);
        motor->replayCutFuel = row.Has(Flags::CutFuel);
        motor->engineRunning = row.Has(Flags::EngineRunning);
    }
    car.canControl = row.Has(Flags::CanControl);
    car.externalControl = row.Has(Flags::ExternalControl);
    if (ZELK_Lights* const lights = car.Lights()) {
        lights->lowBeamHeadlights = row.Has(Flags::LowBeam);
        lights->highBeamHeadlights = row.Has(Flags::HighBeam);
        lights->indicatorsLeft = row.Has(Flags::IndicatorL);
        lights->indicatorsRight = row.Has(Flags::IndicatorR);
        lights->indicatorsAll = row.Has(Flags::IndicatorAll);
    }
}

// What the picture shows of them, before the next step does it: a paused replay takes none.
void ZELK_ReplayPlayback::ShowControls(int s) {
    const ZELK_ReplayVehicleFrame& row = buffer.Vehicle(frame, s);
    ZELK_CarController& car = *slots[s].car;
    car.brakeInput_V = row.brakeV;
    car.reversingNow = car.Gearbox() && car.Gearbox()->IsInReverseGear();
    for (const Ref<ZELK_Axle>& axle : car.SteeredAxles()) {
        // The recorded value is a share of the axle's largest angle: 0.5 of 40 degrees steers 20,
        // and a steerMultiplier of -0.5 turns the wheels by -10.
        axle->steerAngle = row.steerV * axle->maxSteerAngle;
        for (ZELK_WheelCollider* const wheel : axle->Wheels())
            if (wheel) wheel->ApplySteering(axle->steerMultiplier * axle->steerAngle);
    }
}

// Smoke and squeal follow the slips of the recording, not those of a pinned body.
void ZELK_ReplayPlayback::OverrideSlips(int s, bool on) {
    const std::vector<Ref<ZELK_WheelCollider>>& wheels = slots[s].car->AllWheelColliders();
    for (int w = 0; w < std::ssize(wheels); ++w) {
        ZELK_WheelCollider* const wheel = wheels[w].get();
        if (!wheel) continue;
        // Wheels beyond those that the buffer records keep their own slip, as do all wheels when
        // the override is off.
        wheel->replaySlipOverride = on && w < buffer.MaxWheelsPerVehicle();
        if (!wheel->replaySlipOverride) continue;
        wheel->replayForwardSlip = buffer.Wheel(frame, s, w).forwardSlip;
        wheel->replaySidewaysSlip = buffer.Wheel(frame, s, w).sidewaysSlip;
    }
}

void ZELK_ReplayPlayback::LateStep() {
    if (!active) return;
    for (int s = 0; s < SlotCount(); ++s) {
        ZELK_Engine* const motor = IsSlotPresent(s, frame) ? slots[s].car->Engine() : nullptr;
        if (!motor) continue;
        const ZELK_ReplayVehicleFrame& row = buffer.Vehicle(frame, s);
        // Written after the step, so that the recorded values stand over those the engine has just
        // worked out.
        motor->turboChargePsi = row.turboPsi;
        motor->turboBlowOut = row.Has(Flags::TurboBlowOut);
        motor->cutFuel = row.Has(Flags::CutFuel);
        motor->launchControlActive = row.Has(Flags::LaunchControl);
    }
    if (!rewinding) ApplyImpacts();
    if (!rewinding && !clipMode) GrowDents();
    if (rewinding && !clipMode) SyncDamage(std::min(frame + 1, windowEnd));  // one behind, so that a stop syncs once more, exactly
    // The step has carried the bodies one frame on, and the modules must match: from frame 250
    // this is 251 forwards, 249 backwards and 250 when held.
    RestoreModules(std::clamp(frame + static_cast<std::int64_t>(direction), windowStart, windowEnd));
    director.WorldState().HideVanishedParts(capture, frame);
    PoseProps();
    PoseTrailers(framePos + direction * frameScale);
}

// Each impact happens once in a forward pass, also when a fast clip steps over its frame. Rewinding ends with a seek, which resets the cursor.
void ZELK_ReplayPlayback::ApplyImpacts() {
    // Relies on events being stored in the order of their frames. The cursor also moves past
    // events that are skipped below, so an impact on a vehicle that is absent at this frame isn't
    // made up for later in the pass.
    for (; eventCursor < buffer.EventCount() && buffer.EventAt(eventCursor).frame <= frame; ++eventCursor) {
        const ZELK_ReplayEvent& event = buffer.EventAt(eventCursor);
        if (!IsSlotPresent(event.slot, frame)) continue;
        Slot& slot = slots[event.slot];
        if (event.frame <= slot.appliedThrough) continue;
        if (event.IsRepair()) {
            // A repair is just started here, and isn't counted among the applied impacts.
            if (ZELK_Damage* const damage = slot.car->Damage()) damage->repairNow = true;
            continue;
        }
        const SceneObject& vehicle = slot.car->Host();
        // The impact was recorded in the vehicle's own frame, and is turned into the world by the
        // place where the vehicle stands now.
        slot.car->ApplyRecordedImpact(vehicle.PointToWorld(event.localPoint), vehicle.DirectionToWorld(event.localNormal),
                                      vehicle.DirectionToWorld(event.localImpulse), event.relativeVelocity, event.filterFlags);
        ++slot.appliedImpacts;
    }
    // Raised after the loop, not in it: otherwise the second of two impacts in one frame would be
    // taken for one already applied. The maximum keeps the mark from falling back.
    for (Slot& slot : slots) slot.appliedThrough = std::max(slot.appliedThrough, frame);
}

ZELK_ReplayPropFrame ZELK_ReplayPlayback::PropPose(int prop, std::int64_t f, float blend) const {
    // The lower limit keeps the mixing away from frames before the prop was first recorded.
    return buffer.PropBetween(f, blend, prop, std::max(windowStart, capture.PropFirstFrame(prop)), windowEnd);
}

// The parts of the replayed vehicles are not posed: they break off anew.
void ZELK_ReplayPlayback::PoseProps() {
    for (int prop = 0; prop < buffer.MaxProps(); ++prop) {
        RigidBody* const body = capture.Props()[prop].get();
        if (!body || director.IsParticipantPart(body)) continue;
        const ZELK_ReplayPropFrame pose = PropPose(prop);
        // A prop that is absent from the frame is left where it is.
        if (!pose.present) continue;
        body->SetPosition(pose.position);
        body->SetRotation(pose.rotation);
    }
}

// Their velocity is that of the way to this frame.
void ZELK_ReplayPlayback::LetGo(const std::vector<Ref<RigidBody>>& shown) const {
    // At the window's start there is no earlier frame, so the way to the following one is taken:
    // at 100, the poses of 100 and 101.
    const std::int64_t before = std::max(frame - 1, windowStart);
    for (int prop = 0; prop < buffer.MaxProps(); ++prop) {
        RigidBody* const body = capture.Props()[prop].get();
        const ZELK_ReplayPropFrame from = PropPose(prop, before, 0), to = PropPose(prop, before + 1, 0);
        // The velocity needs a pose at both ends, and bodies that weren't shown keep the motion
        // they have.
        if (!body || std::ranges::find(shown, body) == shown.end() || !from.present || !to.present) continue;
        const Vector3 center = body->CenterOfMass();
        const float seconds = buffer.StepSeconds();
        Vector3 axis;
        float degrees;
        AxisAngle(to.rotation * glm::inverse(from.rotation), axis, degrees);
        // Measured at the centre of mass, since a prop that turns about its origin moves its
        // centre even if the position stays the same.
        body->SetVelocity((to.position + to.rotation * center - from.position - from.rotation * center) / seconds);
        // A turn of more than half a circle is taken the short way: 350 degrees become -10, which
        // over 0.02 s is about -8.7 rad/s.
        body->SetAngularVelocity(axis * glm::radians(degrees > 180 ? degrees - 360 : degrees) / seconds);
    }
}

// A trailer stands where the simulation carries its vehicle, or it would trail behind the hitch. Frames show both between their last
// two places: where these differ, at the window's end and when the direction turns, neither may be interpolated.
void ZELK_ReplayPlayback::PoseTrailers(double place) {
    // The last call left the place that the position was expected to reach. Going forwards from
    // 250 at a scale of 1 this is 251, and a step to 251 is no jump; if the direction turns, the
    // position is 249 and it is one.
    const bool jumps = std::exchange(trailersAt, place) != framePos;
    for (int prop = 0; prop < buffer.MaxProps(); ++prop) {
        RigidBody* const body = capture.Props()[prop].get();
        const auto* const trailer = body ? body->Host().Get<ZELK_TrailerController>() : nullptr;
        if (!trailer) continue;
        if (jumps) {
            director.ParkInterpolation(body, body->interpolated);
            if (RigidBody* const vehicle = trailer->carController ? trailer->carController->Rigid() : nullptr)
                director.ParkInterpolation(vehicle, vehicle->interpolated);
        }

        // Before the first pose and beyond the newest, the nearest two go on.
        const std::int64_t first = std::max(windowStart, capture.PropFirstFrame(prop));
        // Picks the earlier frame of the pair, at most the last but one of the window. With an end
        // of 400, a place of 401 uses 399 and 400 with a share of 2, and so runs on beyond them.
        std::int64_t before = std::min(static_cast<std::int64_t>(place), windowEnd - 1);
        // Moves on by one frame when the earlier one has no pose. For a prop first seen at 300, a
        // place of 299.5 uses 300 and 301 with a share of -0.5.
        if (before < first || !buffer.Prop(before, prop).present) ++before;
        if (before < first || before >= windowEnd) continue;
        if (!buffer.Prop(before, prop).present || !buffer.Prop(before + 1, prop).present) continue;
        const ZELK_ReplayPropFrame &from = buffer.Prop(before, prop), &to = buffer.Prop(before + 1, prop);
        const auto share = static_cast<float>(place - static_cast<double>(before));
        // Written out instead of using Toward, so that shares below 0 and above 1 plainly carry on
        // along the same line.
        body->SetPosition(from.position + (to.position - from.position) * share);
        body->SetRotation(glm::slerp(from.rotation, to.rotation, share));
    }
}
