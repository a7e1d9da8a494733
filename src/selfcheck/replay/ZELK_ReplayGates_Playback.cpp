// A scripted drive is recorded, replayed, rewound and left: the replay is the drive again, and the live world comes back exactly.

#include <algorithm>

#include "damage/ZELK_Damage.h"
#include "selfcheck/replay/ZELK_ReplayGates.h"
#include "selfcheck/replay/ZELK_ReplayTrack.h"

using namespace engine;

namespace ZELK_ReplayBench {

namespace {

// A failure here ends the run early, because the later comparisons need a replay that covers the
// whole drive and a slot for the car.
constexpr Gate kStart{"replay-start", "The start was refused, the window does not cover the drive, or the player's vehicle has no slot."};
constexpr Gate kReplayedDrive{"replay-pose-drift", ""};  // its verdict comes with the other comparisons
constexpr Gate kRewind{"replay-rewind-spin", "Rewinding does not negate the pinned velocities, or the replay ended before it."};
constexpr Gate kRestore{
    "replay-restore-exact",
    "The stop does not put back pose, velocities, gear, damage, kinematic flag, damage filter, input override or time scale."};

// Share of counted wheel-steps that must flip: 90 of 100 passes, 89 fails.
constexpr float REWIND_MIN_FLIP = 0.9f;
constexpr float kPositionLimit = 1e-5f, kRotationLimit = 1e-6f, kVelocityLimit = 1e-4f;  // m; of each component; m/s and rad/s
constexpr float kRestoreSampleTimeout = 5;                                               // s

// What a replay must give back
struct LiveState {
    // Reads everything at once from the car, which must have a rigid body and inputs, as neither
    // is tested. A car without a damage component records filter 0, so its snapshots before and
    // after still agree.
    explicit LiveState(ZELK_CarController& car)
        : position(car.Rigid()->Position()),
          velocity(car.Rigid()->Velocity()),
          angularVelocity(car.Rigid()->AngularVelocity()),
          rotation(car.Rigid()->Rotation()),
          gear(GearOf(car)),
          zones(CopyZones(car)),
          kinematic(car.Rigid()->kinematic),
          overridden(car.Inputs()->overridePlayerInputs),
          damageFilter(car.Damage() ? static_cast<int>(car.Damage()->damageFilter) : 0) {}

    Vector3 position, velocity, angularVelocity;
    Quaternion rotation;
    int gear;
    std::vector<float> zones;
    bool kinematic, overridden;
    int damageFilter;
    // Filled from the global at construction, not from the car.
    float timeScale = Time::scale;
};

// Fills the live rows that the replay and the rewind are later compared with. The counter is a
// named local so that it lives until the drive is over, and the slot is looked up once the
// recording has run.
Routine SampleLiveDrive(ZELK_ReplayProbe& probe, DrivePair& drive) {
    const ImpactCounter counter(*probe.car, drive.liveImpacts);
    co_await probe.RunSteps(drive.Record([&drive](int row) { drive.live[row] = drive.sampler.SampleTrack(); }), kDriveTimeout);
    drive.slot = probe.director->Capture()->SlotOf(probe.car.get());
}

// Starts the replay and reports whether the drive can be compared at all. The window end is
// inclusive, hence the -1: a drive of 50 steps from frame 100 needs frames 100 to 149. A negative
// probeStart fails whatever the window is.
bool StartOverDrive(ZELK_ReplayProbe& probe, const DrivePair& drive, ZELK_Undo& undo) {
    const ZELK_ReplayStartResult result = StartReplay(probe, undo);
    const ZELK_ReplayPlayback& playback = *probe.director->Playback();
    const bool covers = result == ZELK_ReplayStartResult::Started && drive.probeStart >= 0 && drive.probeStart >= playback.WindowStart() &&
                        drive.probeStart + drive.steps - 1 <= playback.WindowEnd();
    probe.Check(kStart, covers && drive.slot >= 0, "result=", result, " message='", probe.director->LastStartMessage(),
                "' slot=", drive.slot, " probeStart=", drive.probeStart, " window=", playback.WindowStart(), "..", playback.WindowEnd(),
                " liveSteps=", static_cast<int>(std::ranges::count_if(drive.live, &TrackRow::valid)), "/", drive.steps,
                " liveImpacts=", drive.liveImpacts);
    return covers && drive.slot >= 0;
}

// Adds a metric and makes no check, so it cannot fail the run.
void MeasureFrozenBodies(ZELK_ReplayProbe& probe) {
    constexpr float kReach = 15;  // m
    constexpr int kNamed = 8;
    std::vector<Ref<RigidBody>> frozen;
    probe.director->CopyFrozenBodies(frozen);
    int close = 0;
    std::string names;
    // The order of the conditions matters: close goes up just for live bodies within reach, and
    // goes on counting after the names stop. With 11 bodies near the car it reports 11 and names
    // 8. Null entries are skipped here but still count in the total.
    for (const auto& body : frozen)
        if (body && glm::distance(body->Position(), probe.car->Rigid()->Position()) <= kReach && ++close <= kNamed)
            names += (close == 1 ? ": " : ", ") + NameOf(body.get());
    probe.AddMetric("replay.frozenNearCar", close, " of ", static_cast<int>(frozen.size()), " frozen bodies within ", kReach, " m", names);
}

// Writes the replayed rows under the same row numbers as the live ones, so that the two can be
// compared row by row.
Routine SampleReplayDrive(ZELK_ReplayProbe& probe, DrivePair& drive) {
    const auto sample = [&](int row) {
        drive.replay[row] = drive.sampler.SampleTrack();
        drive.replayContacts[row] = probe.car->replaySuppressedContacts;
    };
    // Starts at the first frame of the drive, or the replayed rows would be shifted against the
    // live ones.
    SeekToFrame(*probe.director, drive.probeStart);
    // Read after the seek, so that the count starts at the drive itself. The result is a
    // difference: 3 before and 8 after gives 5 impacts.
    const int impactsBefore = probe.director->Playback()->AppliedImpacts(drive.slot);
    co_await probe.RunReplaySteps(drive.Replay(sample), kReplayedDrive, "the replay drive physics step", kDriveTimeout);
    drive.replayImpacts = probe.director->Playback()->AppliedImpacts(drive.slot) - impactsBefore;
}

// Plays the drive backwards and compares the wheels with the live row of the same step. If the
// replay is no longer active the gate fails at once instead of waiting for steps.
Routine RunRewindGate(ZELK_ReplayProbe& probe, const DrivePair& drive) {
    if (!ZELK_ReplayDirector::IsActive()) co_return probe.Check(kRewind, false, "no active replay");
    probe.director->SetPaused(false);
    probe.director->SetRewinding(true);
    const std::int64_t fromFrame = probe.director->Playback()->Frame();
    RewindCounts counts;
    const auto sample = [&](int row) { counts.Add(drive.live[row], drive.sampler); };
    co_await probe.RunReplaySteps(drive.Rewind(sample), kRewind, "the rewind physics step", kRewindTimeout);
    const std::int64_t reached = probe.director->Playback()->Frame();
    probe.director->SetRewinding(false);

    int counted = 0, flipped = 0;
    std::string perWheel;
    // The verdict pools all wheels, while perWheel shows which one is at fault. With four wheels
    // of 100 counted steps, one that does not flip at all gives 300/400 = 0.75 and fails; one that
    // misses 30 steps gives 0.925 and passes.
    for (std::size_t w = 0; w < drive.sampler.wheels.size(); ++w) {
        perWheel += Join(w > 0 ? " " : "", drive.sampler.WheelLabel(w), "=", counts.flipped[w], "/", counts.counted[w]);
        counted += counts.counted[w];
        flipped += counts.flipped[w];
    }
    // With nothing counted the share is 0, so a rewind without usable samples fails and there is
    // no division by zero.
    const float share = counted > 0 ? static_cast<float>(flipped) / static_cast<float>(counted) : 0;
    probe.Check(kRewind, share >= REWIND_MIN_FLIP, "flipped=", flipped, "/", counted, " (", F1(share * 100),
                "%, limit >= ", REWIND_MIN_FLIP * 100, "%) wheel-steps with |live rpm| > ", REWIND_MIN_RPM, "; rewound frames ", fromFrame,
                " -> ", reached, " over ", REWIND_SECONDS, "s (first ", REWIND_SETTLE_SECONDS, "s settle not sampled) perWheel=[", perWheel,
                "]");
}

// Stops the replay and compares the car with the snapshot taken before the start. Pose, velocities
// and gear come from the RestoreSample; zones, flags, damage filter and time scale come from a
// second LiveState.
Routine RunExactRestore(ZELK_ReplayProbe& probe, const LiveState& pre) {
    probe.director->StopReplay();
    RestoreSample got;
    // The earlier pose is passed in for the round trip in the report, which shows how much error
    // writing and reading a pose brings by itself, next to the error of the restore.
    co_await got.Take(probe, {pre.position, pre.rotation}, kRestoreSampleTimeout);
    const LiveState now(*probe.car);

    const float positionError = glm::distance(got.position, pre.position), rotationError = ComponentError(got.rotation, pre.rotation);
    const float velocityError = glm::distance(got.velocity, pre.velocity);
    const float angularError = glm::distance(got.angularVelocity, pre.angularVelocity);
    const bool bodyBack = positionError <= kPositionLimit && rotationError <= kRotationLimit && velocityError <= kVelocityLimit &&
                          angularError <= kVelocityLimit;
    // These must match exactly, without a limit. The zones compare as vectors, so a different
    // number of zones fails as well as a different value.
    const bool restBack = got.gear == pre.gear && now.zones == pre.zones && now.kinematic == pre.kinematic &&
                          now.damageFilter == pre.damageFilter && now.timeScale == pre.timeScale && now.overridden == pre.overridden;
    const bool active = ZELK_ReplayDirector::IsActive();
    // The exact and bitwise comparisons are printed for diagnosis and do not decide; the verdict
    // rests on the limits, the exact state, a successful sample and the replay being over.
    probe.Check(kRestore, got.sampled && bodyBack && restBack && !active, "sampled=", got.sampled, " positionError=", G4(positionError),
                "m (limit ", kPositionLimit, ") rotationError=", G4(rotationError), " (limit ", kRotationLimit,
                " per component) positionExact=", got.position == pre.position, " (pre ", V3(pre.position), " post ", V3(got.position),
                ") rotationExact=", got.rotation == pre.rotation, " velocityError=", G4(velocityError), " angularError=", G4(angularError),
                " (limit 1e-4) gear ", pre.gear, "->", got.gear, " zones ", Zones(pre.zones), "->", Zones(now.zones), " isKinematic ",
                pre.kinematic, "->", now.kinematic, " damageFilter ", pre.damageFilter, "->", now.damageFilter, " timeScale ",
                pre.timeScale, "->", now.timeScale, " overridePlayerInputs ", pre.overridden, "->", now.overridden, " stillActive=", active,
                " | apiRoundTrip: write(pre)->read error=", G4(glm::distance(got.apiRoundTrip.position, pre.position)),
                "m, restore error=", G4(positionError), "m, restoredEqualsApiRoundTripBitwise=",
                got.position == got.apiRoundTrip.position && got.rotation == got.apiRoundTrip.rotation);
}

}

// The order is fixed: the live drive supplies the reference rows, the replay fills its own rows,
// the comparison needs both, and the stop comes last because the rewind needs an active replay. A
// failed rewind does not prevent the restore check.
Routine RunPlaybackGates(ZELK_ReplayProbe& probe) {
    if (!probe.director || !probe.director->Buffer()) co_return probe.Check(kStart, false, "no director / buffer");
    DrivePair drive(probe);
    co_await SampleLiveDrive(probe, drive);
    // Taken after the drive and before the replay starts, since this is the state that the stop
    // has to bring back.
    const LiveState before(*probe.car);

    ZELK_Undo undo;
    if (!StartOverDrive(probe, drive, undo)) co_return;
    MeasureFrozenBodies(probe);
    co_await SampleReplayDrive(probe, drive);
    EvaluateDriveGates(probe, drive);
    co_await RunRewindGate(probe, drive);
    co_await RunExactRestore(probe, before);
}

}
