// Vehicles and props come and go. A replay shows each of them for just as long as it was there.

#include <algorithm>

#include "damage/ZELK_Damage.h"
#include "damage/ZELK_DetachablePart.h"
#include "engine/core/World.h"
#include "engine/physics/Cube.h"
#include "engine/physics/Physics.h"
#include "selfcheck/replay/ZELK_ReplayWorldFixtures.h"
#include "vehicle/ZELK.h"

using namespace engine;

namespace ZELK_ReplayBench {

// A vehicle that is spawned late, and then teleported

namespace {

// The second string of a gate describes the failure, so it reads as what is broken when the check
// comes out false.
constexpr Gate kParking{
    "replay-parking-and-teleport",
    "An absent vehicle is not parked, not unparked at its first frame or not given back live; or a teleport cuts the whole "
    "recording instead of that vehicle's."};

constexpr float kTeleportDistance = 40;                            // m
// The teleport moves the car by 40 m, so a car that is merely in the wrong place cannot be taken
// for a parked one.
constexpr float kParkedDepth = 5000;                               // m; deeper counts as parked
constexpr float kPinLimit = 2;                                     // cm
constexpr int kRestartFrames = 3;                                  // after the teleport, at most
// With a restart at frame 500, the replay is put at 510 and steps back to 495, so the rewind has
// to cross the restart itself.
constexpr int kFramesAfterRestart = 10, kFramesBeforeRestart = 5;  // where the rewind begins and ends
constexpr float kRewindTimeout = 5;                                // s

// Depth is measured from the place the car was teleported to, not from where it was spawned. The
// frame numbers stay at -1 until the gate has read them.
struct Teleported {
    float Depth() const { return target.y - body->Position().y; }  // m
    // Both conditions are needed: a car posed near its target may be frozen without being parked,
    // and a car that has fallen far is not parked unless it is frozen too.
    bool Parked() const { return body->kinematic && Depth() > kParkedDepth; }

    Ref<RigidBody> body;
    int slot = -1;
    Vector3 target;                                    // m
    std::int64_t spawnFrame = -1, teleportFrame = -1;  // from which it was recorded, and in which it jumped
    // This can be read only some time after the jump, because until then the slot still reports
    // its first frame from the spawn.
    std::int64_t restartFrame = -1;                    // from which it is recorded since
};

// Each finding starts out as a failure, so a replay that did not start cannot satisfy AllRight().
struct ParkingSeen {
    bool AllRight() const { return parkedAtStart && parkedBeforeTeleport && pinned && parkedByStepping; }

    bool parkedAtStart = false, parkedBeforeTeleport = false, pinned = false, parkedByStepping = false;
    float depthAtStart = 0;  // m
    // -1 stands for no reading, which is why the check on pinError also asks for a value of at
    // least 0.
    float pinError = -1;     // cm
    std::int64_t rewoundFrame = -1;
};

// Ends when the playhead reaches the given frame, but also when the replay stops or the rewinding
// is switched off. IsActive() is asked first, so Playback() is not touched after the replay has
// ended.
Routine SampleParkingRewind(const ZELK_ReplayDirector& director, std::int64_t to) {
    while (ZELK_ReplayDirector::IsActive() && director.IsRewinding() && director.Playback()->Frame() > to) co_await NextPhysicsStep();
}

// Visits four moments of one recording: the window's start before the spawn, a frame between spawn
// and teleport, a frame after the restart, and the frames before the restart again, reached by
// stepping. The car has to be parked in all but the third. The body is read after a physics step
// each time, since a seek alone need not have moved it yet.
Routine WatchParking(ZELK_ReplayProbe& probe, const Teleported& other, ParkingSeen& seen) {
    ZELK_ReplayDirector& director = *probe.director;
    director.SetPaused(false);
    director.Seek(0);
    co_await probe.WaitForReplayStep(kParking, "the parking window-start physics step");
    seen.parkedAtStart = other.Parked();
    seen.depthAtStart = other.Depth();

    // The middle of the car's first stretch: spawned at 300 and teleported at 420, it is looked at
    // in frame 360. The car did exist then, but its slot now counts from the restart, so the
    // replay has to treat it as absent.
    SeekToFrame(director, (other.teleportFrame + other.spawnFrame) / 2);
    co_await probe.WaitForReplayStep(kParking, "the pre-teleport parking physics step");
    seen.parkedBeforeTeleport = other.Parked();

    SeekToFrame(director, other.restartFrame + kFramesAfterRestart);
    co_await WaitReplaySteps(probe, kParking, 2, "the post-teleport physics steps");
    // The car is compared with the frame after the playhead, whereas the pillar further down is
    // compared with the playhead's own frame. Being one frame off would add a frame's travel to
    // the error. Without a recorded position the result is -1, which fails the check below.
    seen.pinError = DriftFrom(*director.Buffer(), director.Playback()->Frame() + 1, other.slot, other.body->Position()).value_or(-1);
    seen.pinned = !other.body->kinematic && seen.pinError >= 0 && seen.pinError < kPinLimit;

    // Rewinding step by step, and not by another seek, tests that the car is also parked when
    // playback runs backwards over its restart.
    director.SetRewinding(true);
    co_await probe.RunReplaySteps(SampleParkingRewind(director, other.restartFrame - kFramesBeforeRestart), kParking,
                                  "the parking rewind physics step", kRewindTimeout);
    // One more step after the loop, so that the body is read once the last frame reached has been
    // applied.
    co_await probe.WaitForReplayStep(kParking, "the final parking rewind physics step");
    seen.rewoundFrame = director.Playback()->Frame();
    seen.parkedByStepping = other.Parked();
    director.SetRewinding(false);
}

}

// Records the player alone, adds a second car, teleports it and replays the whole. The player's
// first frame and the window's start are compared from before to after, which shows whether the
// jump cut only the slot of the car that jumped.
Routine RunParkingTeleportGate(ZELK_ReplayProbe& probe) {
    // The player drives alone at first, so that the window holds frames in which the second car
    // does not exist.
    co_await probe.WaitGameSeconds(kPlayableSeconds);
    const auto firstFrameOf = [&probe](int slot) { return probe.director->Capture()->SlotFirstFrame(slot); };
    // The next frame to be written before the spawn. A window that starts later than this has lost
    // the time without the second car.
    const std::int64_t windowFloor = probe.director->Buffer()->NextFrame();
    ZELK_Undo undo;
    const Ref<ZELK_CarController> car = SpawnT12Car(probe, SecondCarTemplate(probe), {9, 0, 6}, undo);
    co_await WaitSlotted(probe, car, kPlayableSeconds);
    const int slot = SlotOf(probe, car), playerSlot = SlotOf(probe, probe.car);
    // Has to come before anything else is read: the code below dereferences the car and uses both
    // slots as indices.
    if (slot < 0 || playerSlot < 0)
        co_return probe.Check(kParking, false, "second car not slotted (spawned=", static_cast<bool>(car), " slot=", slot, ")");

    const std::int64_t playerBefore = firstFrameOf(playerSlot);
    // The teleport frame is the next one to be written, and so the first that can hold the jump.
    // The target lies 40 m along the player's right-hand side from where the second car stands
    // now.
    Teleported other{.body = car->Rigid(),
                     .slot = slot,
                     .target = car->Rigid()->Position() + probe.car->Host().Right() * kTeleportDistance,
                     .spawnFrame = firstFrameOf(slot),
                     .teleportFrame = probe.director->Buffer()->NextFrame()};
    PlaceBody(*car, other.target, other.body->Rotation());
    // Gives the slot time to restart, and then enough frames behind the restart for the seek that
    // goes 10 frames past it.
    co_await HoldFor(probe, kPlayableSeconds);
    other.restartFrame = firstFrameOf(slot);
    const std::int64_t playerAfter = firstFrameOf(playerSlot);
    // Kept as the reference for the exit: the body must come back in the state it had live,
    // whichever that was.
    const bool liveKinematic = other.body->kinematic;

    const Result result = StartReplay(probe, undo);
    const std::int64_t windowStart = probe.director->Playback()->WindowStart();
    ParkingSeen seen;
    if (result == Result::Started) co_await WatchParking(probe, other, seen);
    probe.director->StopReplay();
    co_await WaitLiveSteps(probe, kParking, 1);

    // Teleported in frame 500, the slot must report a first frame from 500 to 503. An earlier one
    // means that the jump was not noticed.
    const bool slotRestarted = other.restartFrame >= other.teleportFrame && other.restartFrame <= other.teleportFrame + kRestartFrames;
    const bool windowKept = playerAfter == playerBefore && windowStart <= windowFloor;
    probe.Check(kParking,
                slotRestarted && windowKept && result == Result::Started && seen.AllRight() && other.body->kinematic == liveKinematic,
                "window starts at ", windowStart, " (player recording from ", playerBefore, "->", playerAfter,
                ", must not move; window must start <= ", windowFloor, ") | second car slot ", slot, ": first frame at spawn ",
                other.spawnFrame, ", teleported ", kTeleportDistance, " m at ", other.teleportFrame, " -> slot first frame ",
                other.restartFrame, " (per-slot restart=", slotRestarted, ") | at window start parked=", seen.parkedAtStart, " (",
                F0(seen.depthAtStart), " m under) | between spawn and teleport parked=", seen.parkedBeforeTeleport,
                " | after the teleport present & pinned=", seen.pinned, " (error ", F3(seen.pinError), " cm, limit < ", kPinLimit,
                ") | rewound by stepping to frame ", seen.rewoundFrame, " (before the restart) parked=", seen.parkedByStepping,
                " | kinematic live ", liveKinematic, " -> after exit ", other.body->kinematic, " result=", result);
}

// A pillar that is knocked over

namespace {

constexpr Gate kPropPosing{
    "replay-prop-posing",
    "Props are not posed from the buffer in each step (the wrong frame, slot or neighbour), not frozen for the replay, or "
    "not given back live."};

constexpr Vector3 kPillarSize{0.4f, 2, 0.4f};            // m
constexpr float kPillarMass = 40;                        // kg
// On 40 kg this impulse gives a change of speed of 250 / 40 = 6.25 m/s. It acts 0.1 m below the
// top of a pillar whose half height is 1 m, so that the pillar tips over and does not just slide.
constexpr float kPushImpulse = 250, kPushHeight = 0.9f;  // N s, m above its centre
constexpr float kFallSeconds = 3;
// A tilt between the two limits counts neither as standing nor as lying, so a pillar that only
// leans fails.
constexpr float kStandingTilt = 10, kLyingTilt = 60;          // degrees
constexpr float kPoseLimit = 1, kBackLimit = 0.05f;           // cm, m
constexpr int kMinCompared = 10;                              // frames
constexpr float kListedTimeout = 6, kPropReplayTimeout = 20;  // s

struct Pillar {
    // The angle between the pillar's own up axis and the world's: 0 when it stands, about 90 when
    // it lies flat. A turn about the vertical does not change it.
    float Tilt() const { return AngleBetween(body->Rotation() * kUp, kUp); }  // degrees

    Ref<RigidBody> body;
    // The index in the live capture's list of props, by which the buffer is read later. It stays
    // negative until the pillar is listed.
    int prop = -1;
    std::int64_t pushFrame = -1, endFrame = -1;
};

struct PosingSeen {
    // Zero steps would satisfy the comparison of the kinematic counts. The demand for more than 10
    // compared frames rules that out, since each compared frame has also been counted as a step.
    bool AllRight() const {
        return tiltAtPush < kStandingTilt && tiltAtEnd > kLyingTilt && compared > kMinCompared && maxError < kPoseLimit &&
               kinematicSteps == steps;
    }

    float tiltAtPush = -1, tiltAtEnd = -1;  // degrees
    float maxError = -1;                    // cm
    int steps = 0, kinematicSteps = 0, compared = 0;
};

// Finds the ground with a ray that starts 20 m above the chosen place and reaches 40 m below it.
// Without a hit, the ground is taken to be 0.5 m below the car's position. For ground at 3 m the
// pillar's centre is set to 3 + 1 + 0.01 = 4.01 m, so that it starts just clear of the surface and
// does not overlap it.
RigidBody& BuildPillar(const SceneObject& car, ZELK_Undo& undo) {
    constexpr float kAhead = 6, kLeft = 4;             // m
    constexpr float kRayLift = 20, kRayLength = 60;    // m
    constexpr float kRideHeight = 0.5f, kGap = 0.01f;  // m
    Vector3 place = car.Position() + car.Forward() * kAhead - car.Right() * kLeft;
    Hit ground;
    const bool found = Physics::RayCast({place + kUp * kRayLift, -kUp}, kRayLength, kAllLayers, ground);
    place.y = (found ? ground.point.y : car.Position().y - kRideHeight) + kPillarSize.y / 2 + kGap;

    SceneObject& pillar = Tracked(MakeCube(World::Create("ZELK_ReplayProbe_T12Pillar")), undo);
    pillar.SetLocalScale(kPillarSize);
    pillar.SetPosition(place);
    RigidBody& body = pillar.Add<RigidBody>();
    body.mass = kPillarMass;
    return body;
}

// Stores the index while it waits. If the caller's time runs out first, the index is still
// negative and the gate does not go on to judge the replay.
Routine UntilListed(const ZELK_ReplayProbe& probe, Pillar& pillar) {
    while ((pillar.prop = PropIndex(*probe.director->Capture(), pillar.body.get())) < 0) co_await NextPhysicsStep();
}

// Counts in each step whether the pillar is frozen, but compares its position only in even frames
// that the buffer still holds and in which the prop is present. It stops 2 frames before the end:
// with an end frame of 1150, the loop is left at 1148.
Routine SamplePropReplay(const ZELK_ReplayDirector& director, const Pillar& pillar, PosingSeen& seen) {
    const ZELK_ReplayBuffer& buffer = *director.Buffer();
    while (Playing(director) && director.Playback()->Frame() < pillar.endFrame - 2) {
        co_await NextPhysicsStep();
        ++seen.steps;
        seen.kinematicSteps += pillar.body->kinematic;
        const std::int64_t frame = director.Playback()->Frame();
        // Contains() is asked before Prop(), so that a frame outside the buffer is not read.
        if (frame % 2 != 0 || !buffer.Contains(frame) || !buffer.Prop(frame, pillar.prop).present) continue;
        ++seen.compared;
        seen.maxError =
            std::max(seen.maxError, glm::distance(pillar.body->Position(), buffer.Prop(frame, pillar.prop).position) * kCentimetres);
    }
}

// Within the step itself: by the end of a long frame the push has come.
Routine SampleBeforePush(const Pillar& pillar, PosingSeen& seen) {
    // The seek goes to 4 frames before the push. Two steps let the pose take effect and still
    // leave the playhead short of the push.
    co_await NextPhysicsStep();
    co_await NextPhysicsStep();
    seen.tiltAtPush = pillar.Tilt();
}

Routine WatchPosing(ZELK_ReplayProbe& probe, const Pillar& pillar, PosingSeen& seen) {
    constexpr int kFramesBeforePush = 4;
    SeekToFrame(*probe.director, pillar.pushFrame - kFramesBeforePush);
    co_await probe.RunReplaySteps(SampleBeforePush(pillar, seen), kPropPosing, "the prop seek physics steps", kPropReplayTimeout);
    // Set only once the seek has been sampled, so a -1 in the report shows that the second stage
    // was not reached.
    seen.maxError = 0;
    co_await probe.RunReplaySteps(SamplePropReplay(*probe.director, pillar, seen), kPropPosing, "the prop replay physics step",
                                  kPropReplayTimeout);
    // Read before the gate stops the replay, as the exit puts the pillar back into its live pose.
    seen.tiltAtEnd = pillar.Tilt();
}

}

// Knocks a pillar over live, then replays the fall. Live and replayed tilt are judged separately:
// if the pillar did not fall live, the replay has nothing to show and the gate fails.
Routine RunPropPosingGate(ZELK_ReplayProbe& probe) {
    co_await probe.WaitGameSeconds(kSettleSeconds);
    ZELK_Undo undo;
    Pillar pillar{.body = &BuildPillar(probe.car->Host(), undo)};
    // The push waits until the pillar is listed, because the replay is looked up by its index
    // among the props.
    co_await probe.RunSteps(UntilListed(probe, pillar), kListedTimeout);
    // Records the pillar standing for a while, so that there are frames before the push to seek
    // to.
    co_await probe.WaitGameSeconds(0.5f);

    // Taken before the impulse is applied, and therefore the first frame that can show its effect.
    pillar.pushFrame = probe.director->Buffer()->NextFrame();
    const float tiltBefore = pillar.Tilt();
    pillar.body->AddForceAt(probe.car->Host().Right() * kPushImpulse, pillar.body->Position() + kUp * kPushHeight, ForceKind::Impulse);
    co_await probe.WaitGameSeconds(kFallSeconds);
    // NextFrame() has not been written yet, so the newest recorded frame is one less.
    pillar.endFrame = probe.director->Buffer()->NextFrame() - 1;
    const float tiltLive = pillar.Tilt();
    const Vector3 livePosition = pillar.body->Position();

    const Result result = StartReplay(probe, undo);
    const bool replayed = result == Result::Started && pillar.prop >= 0;
    PosingSeen seen;
    if (replayed) co_await WatchPosing(probe, pillar, seen);
    probe.director->StopReplay();
    co_await probe.WaitForReplayStep(kPropPosing, "the prop restore physics step");

    const bool dynamic = !pillar.body->kinematic;
    const float backDistance = glm::distance(pillar.body->Position(), livePosition);
    probe.Check(kPropPosing, replayed && tiltLive > kLyingTilt && seen.AllRight() && dynamic && backDistance < kBackLimit,
                "listed as prop ", pillar.prop, " | live: tilt ", F1(tiltBefore), "deg -> ", F1(tiltLive),
                "deg after the push (must fall, > ", kLyingTilt, ") | replay: tilt before the push ", F1(seen.tiltAtPush),
                "deg (must stand, < ", kStandingTilt, "), at the end ", F1(seen.tiltAtEnd), "deg (must lie, > ", kLyingTilt,
                "); sampled-frame position error max ", F3(seen.maxError), " cm over ", seen.compared, " even frames (limit < ", kPoseLimit,
                " cm); kinematic on ", seen.kinematicSteps, "/", seen.steps, " steps (must be all) | after exit dynamic=", dynamic,
                " back where it lay within ", F4(backDistance), " m (limit ", kBackLimit, ") result=", result);
}

// One vehicle joins in the middle of a replay, and another is destroyed

namespace {

constexpr Gate kJoin{
    "replay-mid-replay-join",
    "A vehicle that is spawned or destroyed during a replay makes it fail or stop, or the new one is not live after the exit."};

constexpr float kJoinSeconds = 0.6f;  // between two readings of the frame
constexpr float kRefreshTimeout = 3;  // s: three chances for the recorder to notice a change

// All three frames start at -1. Since the gate asks for strictly rising numbers, a replay that did
// not start fails there too.
struct JoinSeen {
    Ref<ZELK_CarController> joined;
    bool kinematicDuring = false;
    std::int64_t frameAtJoin = -1, frameAfterJoin = -1, frameAfterDestroy = -1;
};

// Reads the playhead before the join, after it, and after the destruction. Two changes with a wait
// behind each show which of them stopped the replay.
Routine ChangePopulation(ZELK_ReplayProbe& probe, Ref<ZELK_CarController> participant, JoinSeen& seen, ZELK_Undo& undo) {
    const auto frame = [&probe] { return probe.director->Playback()->Frame(); };
    probe.director->SetPaused(false);
    // The waits below add up to 1.5 s, so the replay is begun at the window's start and not
    // wherever the playhead happens to be.
    probe.director->Seek(0);
    co_await probe.WaitGameSeconds(0.3f, kJoin);

    seen.frameAtJoin = frame();
    seen.joined = SpawnT12Car(probe, SecondCarTemplate(probe), {9, 0, -6}, undo);
    co_await probe.WaitGameSeconds(kJoinSeconds, kJoin);

    seen.frameAfterJoin = frame();
    seen.kinematicDuring = seen.joined && seen.joined->Rigid()->kinematic;
    // This car was recorded before the replay began, so its body vanishes while playback still
    // holds a slot for it.
    if (participant) DestroyTracked(&participant->Host());
    co_await probe.WaitGameSeconds(kJoinSeconds, kJoin);
    seen.frameAfterDestroy = frame();
}

// A replay can leave three marks on a car: a frozen body, suppressed contacts and locked input.
// All must be gone for it to count as live.
bool IsLive(ZELK_CarController& car) { return !car.Rigid()->kinematic && !car.replaySuppressLiveContacts && !InputLocked(car); }

}

Routine RunMidReplayJoinGate(ZELK_ReplayProbe& probe, const ZELK_LogWatch& sectionLog) {
    ZELK_Undo undo;
    const Ref<ZELK_CarController> participant = SpawnT12Car(probe, SecondCarTemplate(probe), {-9, 0, 4}, undo);
    co_await WaitSlotted(probe, participant, kSlottedSeconds);
    // Noted before the replay, because this car is destroyed in the middle of it and cannot be
    // looked up afterwards.
    const bool participantSlotted = SlotOf(probe, participant) >= 0;

    // Started after the spawn, so that errors from setting up do not count. The section's own log
    // serves only to quote a first message in the report.
    const ZELK_LogWatch log;
    const Result result = StartReplay(probe, undo);
    JoinSeen seen;
    if (result == Result::Started) co_await ChangePopulation(probe, participant, seen, undo);
    probe.director->StopReplay();
    co_await WaitLiveSteps(probe, kJoin, 1);

    const bool joinedLive = seen.joined && IsLive(*seen.joined);
    // Frames 10, 40 and 70 would pass; 10, 40 and 40 would mean that the replay stood still after
    // the destruction. The replay must also have ended by now.
    const bool kept =
        seen.frameAtJoin < seen.frameAfterJoin && seen.frameAfterJoin < seen.frameAfterDestroy && !ZELK_ReplayDirector::IsActive();
    // With no joined car the condition holds at once, so a failed spawn does not cost the full
    // timeout.
    co_await ZELK_Probe::WaitUntil([&] { return !seen.joined || SlotOf(probe, seen.joined) >= 0; }, kRefreshTimeout);
    const bool recorded = SlotOf(probe, seen.joined) >= 0;

    probe.Check(
        kJoin, result == Result::Started && participantSlotted && kept && joinedLive && recorded && log.Errors() == 0, "result=", result,
        " participantSlotted=", participantSlotted, " | replay frames: at join ", seen.frameAtJoin, ", ", kJoinSeconds, " s later ",
        seen.frameAfterJoin, ", ", kJoinSeconds, " s after destroying a participant ", seen.frameAfterDestroy,
        " (must keep advancing)=", kept, " | joined car: kinematic during the replay=", seen.kinematicDuring,
        " (one that joins mid-replay is not captured, so not frozen: a known gap, not gated), fully live after the exit=", joinedLive,
        ", recorded by the next refresh=", recorded, " | errors logged=", log.Errors(), FirstLogged(sectionLog));
}

// A part breaks off, and is repaired

namespace {

constexpr Gate kPropPurge{
    "replay-prop-purge-after-repair",
    "The refresh keeps a repaired part among the props, so that a replay would pose it while it hangs on its joint; or "
    "there is no demo vehicle with detachable parts."};

}

// Breaks a part off with a made-up blow, waits until it is listed as a prop, repairs the car and
// waits until the part is gone from the list. The part has to be active at both ends; otherwise it
// could have left the list for being disabled.
Routine RunPropPurgeGate(ZELK_ReplayProbe& probe) {
    const Ref<ZELK_CarController> model = FindDemoVehicle(kVehicleWithParts);
    if (!model)
        co_return probe.Check(kPropPurge, false, "demo vehicle ", kVehicleWithParts, " not available: the demo content is not installed");
    ZELK_Undo undo;
    const Ref<ZELK_CarController> partOwner = SpawnT12Car(probe, model.get(), {9, 0, 0}, undo);
    co_await WaitSlotted(probe, partOwner, kPlayableSeconds);
    const Ref<ZELK_DetachablePart> part = partOwner ? FirstDetachablePart(*partOwner) : nullptr;
    if (!part) co_return probe.Check(kPropPurge, false, "no enabled detachable part with a rigid body on ", NameOf(model.get()));
    const Ref<RigidBody> partBody = Tracked(part->Host(), undo).Get<RigidBody>();
    // Looks the body up anew at each call, since a refresh may change the list in between.
    const auto isProp = [&] { return PropIndex(*probe.director->Capture(), partBody.get()) >= 0; };

    part->OnCollision(kBreakingBlow);
    const bool broken = part->Broken();
    // The blow went straight to the part, so the car's damage component is told separately that
    // there is damage.
    if (partOwner->Damage()) partOwner->Damage()->MarkDamaged();
    const Timer sinceBlow;
    co_await ZELK_Probe::WaitUntil(isProp, kRefreshTimeout);
    // A broken part switches itself off after a time. This records that the repair came before
    // that.
    const bool listed = isProp(), activeAtRepair = part->Host().ActiveInTree();
    const float brokenFor = sinceBlow.Elapsed();

    ZELK::Repair(partOwner.get());
    co_await ZELK_Probe::WaitUntil([&part] { return !part->Broken(); }, kRefreshTimeout);
    const bool reattached = !part->Broken();
    // Started only once the part is back on, so the reported time is that of the refresh and not
    // of the repair.
    const Timer sinceRepair;
    co_await ZELK_Probe::WaitUntil([&isProp] { return !isProp(); }, kRefreshTimeout);
    const bool dropped = !isProp(), stillActive = part->Host().ActiveInTree();

    probe.Check(kPropPurge, broken && listed && activeAtRepair && reattached && dropped && stillActive, "part ", NameOf(part.get()),
                " broken=", broken, " -> listed as a prop=", listed, " (", F2(brokenFor), " s after breaking; it disables itself after ",
                part->deactiveAfterSeconds, " s) | active at repair=", activeAtRepair, " | ZELK.Repair -> reattached=", reattached,
                " -> dropped from the props=", dropped, " after ", F2(sinceRepair.Elapsed()), " s (refresh every ",
                ZELK_ReplayDirector::REFRESH_INTERVAL, " s), still active then=", stillActive,
                " (so it was dropped for being repaired, not for being disabled)");
}

}
