// Moments at which a replay easily goes wrong: in the middle of a shift, with a part broken off, pinned against a wall, and from
// within a collision.

#include <algorithm>
#include <cmath>
#include <limits>
#include <unordered_set>

#include "damage/ZELK_DetachablePart.h"
#include "effects/audio/ZELK_Audio.h"
#include "engine/audio/AudioSource.h"
#include "engine/core/Stopwatch.h"
#include "engine/physics/Physics.h"
#include "selfcheck/replay/ZELK_ReplayFixtures.h"
#include "selfcheck/replay/ZELK_ReplayGates.h"
#include "vehicle/base/ZELK_Events.h"

using namespace engine;

namespace ZELK_ReplayBench {

namespace {

// The start is clamped to 0, so a timeline shorter than asked is replayed from its beginning: a
// length of 10 s with 1.2 s asked seeks to 8.8 s, a length of 0.8 s seeks to 0.
void SeekBeforeEnd(ZELK_ReplayDirector& director, float seconds) { director.Seek(std::max(director.TimelineLength() - seconds, 0.f)); }

// A replay that begins in the middle of a shift leaves a vehicle that pulls away as it does without one.

constexpr Gate kMidShiftRun{"replay-restore-mid-shift-replay-run",
                            "The replay did not start; or the shift was over before it, or not recorded as one; or the gearbox is still "
                            "marked as shifting after it."};
constexpr Gate kMidShift{"replay-restore-mid-shift",
                         "The restore writes back a stale shiftingNow: the gearbox stays in neutral with the clutch held, and the vehicle "
                         "gains no speed. If the control gains none either, the vehicle cannot drive and the comparison says nothing."};

// The larger of the two tolerances counts. A control gain of 10 km/h allows max(1, 0.25 * 10) =
// 2.5 km/h, one of 2 km/h allows max(1, 0.5) = 1 km/h, so a slow control does not make the limit
// unreachably tight.
constexpr float MIDSHIFT_ABS_TOLERANCE_KMH = 1, MIDSHIFT_REL_TOLERANCE = 0.25f, MIDSHIFT_MIN_CONTROL_KMH = 1;

struct Shift {
    int startGear, target;
    float wait;  // s in which it is surely over
};

// One is filled by the control and one by the replay run. The control leaves result,
// lastFrameShifting and shiftingBeforeExit at their defaults, since only ReplayTheShift writes
// them.
struct ShiftReadings {
    Result result = Result::Failed;
    bool shiftingAtStart = false, lastFrameShifting = false, shiftingBeforeExit = false, shiftingAfter = false;
    int gearAfter = 0;
    float gain = 0;  // km/h in a second of full throttle
};

// Playing is asked again before each look at the playback, so the wait also ends when the replay
// is stopped before its window is through.
Routine PlayToTheEnd(ZELK_ReplayDirector& director) {
    while (Playing(director) && director.Playback()->Frame() < director.Playback()->WindowEnd()) co_await NextPhysicsStep();
}

// The readings at the end have to be taken before this routine returns: its local undo goes out of
// scope there, and the replay that was started with it must still stand while the buffer and the
// gearbox are read.
Routine ReplayTheShift(ZELK_ReplayProbe& probe, Shift shift, ShiftReadings& run) {
    ZELK_Undo undo;
    run.result = StartReplay(probe, undo);
    if (run.result != Result::Started) co_return;
    probe.director->SetPaused(false);
    // The replay runs longer than the shift can take, so a live shift has time to pass while the
    // recording still says Shifting. With a wait of 0.6 s it starts 0.7 s before the end, on whose
    // last frames the shift was under way.
    SeekBeforeEnd(*probe.director, shift.wait + 0.1f);
    co_await probe.RunReplaySteps(PlayToTheEnd(*probe.director), kMidShiftRun, "the mid-shift replay physics step", shift.wait * 4 + 5);

    const ZELK_ReplayBuffer& buffer = *probe.director->Buffer();
    const int slot = SlotOf(probe, probe.car);
    const std::int64_t frame = probe.director->Playback()->Frame();
    // The slot and the frame are checked before the vehicle is looked up. A vehicle without a
    // slot, or a frame that has left the buffer, then reads as "not shifting" and fails the run's
    // gate.
    run.lastFrameShifting = slot >= 0 && buffer.Contains(frame) && buffer.Vehicle(frame, slot).Has(ZELK_ReplayVehicleFlags::Shifting);
    run.shiftingBeforeExit = probe.car->Gearbox()->shiftingNow;
}

// The gain is a difference of speeds and not the speed reached, so that a vehicle that still rolls
// a little when the throttle opens does not score for it.
Routine PullAway(ZELK_ReplayProbe& probe, float& gain) {
    constexpr float kTimeout = 6;  // s
    Driver driver(probe);
    const float speedBefore = probe.car->speed;
    driver.Set({.throttleInput = 1});
    co_await probe.RunSteps(StepFor(1), kTimeout);
    gain = probe.car->speed - speedBefore;
}

// Both runs go through the same steps and differ only in the middle, where one replays and the
// other waits for shift.wait. A difference in gain can therefore be put down to the replay.
Routine MidShiftRun(ZELK_ReplayProbe& probe, Shift shift, bool withReplay, ShiftReadings& run) {
    const Ref<ZELK_Gearbox> gearbox = probe.car->Gearbox();
    gearbox->ShiftToGear(shift.startGear);
    // The shift into the start gear must be over before the next one is asked for. A shifting time
    // of 0.2 s gives the minimum of 1.5 s, one of 1.4 s gives 1.9 s.
    co_await HoldFor(probe, std::max(gearbox->shiftingTime + 0.5f, 1.5f));
    co_await WaitLiveSteps(probe, kMidShiftRun, 1);
    gearbox->ShiftToGear(shift.target);
    // Two live steps put the running shift on record before the replay starts. Without a recorded
    // frame that carries the Shifting flag, lastFrameShifting could not become true.
    co_await WaitLiveSteps(probe, kMidShiftRun, 2);
    run.shiftingAtStart = gearbox->shiftingNow;

    if (withReplay) co_await ReplayTheShift(probe, shift, run);
    else co_await probe.WaitGameSeconds(shift.wait);
    // The gearbox gets a few live steps after the replay or the wait before it is judged, so that
    // the reading shows what it does when running live and not just the values that were put back.
    co_await WaitLiveSteps(probe, kMidShiftRun, 3);
    run.shiftingAfter = gearbox->shiftingNow;
    run.gearAfter = gearbox->currentGear;

    co_await PullAway(probe, run.gain);
    // The vehicle is held again after its sprint, so that the second run, or the next gate, does
    // not begin at full speed.
    co_await HoldFor(probe, 1.5f);
}

Routine RunMidShiftGate(ZELK_ReplayProbe& probe) {
    const ZELK_Gearbox* const gearbox = probe.car->Gearbox();
    if (!ReadyToReplay(probe) || !gearbox) co_return probe.Check(kMidShift, false, "no director / gearbox, or a replay is still active");
    // With two or more ratios the shift goes from index 1 to 0, otherwise from 0 to 1; 1 -
    // startGear gives the other of the two.
    const int startGear = gearbox->gearRatios.size() >= 2 ? 1 : 0;
    // Three times the shifting time, but at least half a second: 0.1 s gives 0.5 s, 0.5 s gives
    // 1.5 s. The same wait sets the length of the replay and that of the control's pause.
    const Shift shift{startGear, 1 - startGear, std::max(3 * gearbox->shiftingTime, 0.5f)};

    ShiftReadings control, replay;
    // The control goes first, so that no replay of this gate can have touched the gearbox before
    // it is measured.
    co_await MidShiftRun(probe, shift, false, control);
    co_await MidShiftRun(probe, shift, true, replay);

    const float difference = std::abs(replay.gain - control.gain);
    const float tolerance = std::max(MIDSHIFT_ABS_TOLERANCE_KMH, MIDSHIFT_REL_TOLERANCE * std::abs(control.gain));
    const std::string detail =
        Join("result=", replay.result, " shift ", shift.startGear, "->", shift.target,
             " | replay run: shiftingAtStart=", replay.shiftingAtStart, " last replayed frame recorded Shifting=", replay.lastFrameShifting,
             " (must be true: provoked) shiftingNow just before StopReplay=", replay.shiftingBeforeExit,
             " shiftingAfterExit=", replay.shiftingAfter, " gearAfterExit=", replay.gearAfter, " full-throttle 1 s gain=", F2(replay.gain),
             " km/h | no-replay control: shiftingAtStart=", control.shiftingAtStart, " shiftingAfterWait=", control.shiftingAfter,
             " gain=", F2(control.gain), " km/h (must be >= ", MIDSHIFT_MIN_CONTROL_KMH,
             ", else not provoked) | |replay - control|=", F2(difference), " km/h (limit <= ", F2(tolerance), " = max(",
             MIDSHIFT_ABS_TOLERANCE_KMH, ", ", MIDSHIFT_REL_TOLERANCE * 100, "% of control))");
    // This gate says whether the situation came about at all: a shift that was live at the start,
    // recorded on the last replayed frame and gone after the exit. The control's readings are only
    // reported in the detail.
    probe.Check(kMidShiftRun,
                replay.result == Result::Started && replay.shiftingAtStart && replay.lastFrameShifting && !replay.shiftingAfter, detail);
    // Two vehicles that both stand still would have a difference of 0 and pass. The comparison is
    // therefore judged only when the control has shown that this vehicle can pull away.
    if (control.gain >= MIDSHIFT_MIN_CONTROL_KMH) probe.Check(kMidShift, difference <= tolerance, detail);
    else
        probe.CheckNotProvoked(kMidShift, "NOT PROVOKED (the no-replay control itself never gained ", MIDSHIFT_MIN_CONTROL_KMH,
                               " km/h): ", detail);
}

// A part that broke off no longer hangs below its vehicle, but in a replay it is still that vehicle's, and no loose prop.

constexpr Gate kBrokenPart{"replay-broken-part-not-frozen",
                           "A part that broke off is frozen as a loose prop, is left out of the collision isolation, or is put back on "
                           "as a kinematic body, so that it drags the pinned vehicle off its recorded path."};

constexpr float kPartCarOffset = 8;                       // m to the right
constexpr float kPartSeconds = 1.2f, kPartTimeout = 8;    // s replayed; s of real time
// The mean catches a steady drag off the path, the maximum a single jolt. One step at 1.5 cm is
// allowed as long as the mean stays below 0.5 cm.
constexpr float kMeanDriftLimit = 0.5f, kDriftLimit = 2;  // cm

// RunBrokenPartGate fills the vehicle, slot and body; the replay then adds its samples. If the
// replay does not start, samples and driftCount stay 0 and isolated stays false, which fails the
// gate.
struct BrokenPart {
    bool Kinematic() const { return body && body->kinematic; }
    // With nothing measured the mean is the largest float and not 0, so that an empty series
    // exceeds the limit instead of looking like a perfect path.
    float MeanDrift() const { return driftCount > 0 ? static_cast<float>(driftSum / driftCount) : std::numeric_limits<float>::max(); }

    Ref<ZELK_CarController> car;
    int slot = -1;
    Ref<RigidBody> body;

    // Of the replay
    bool isolated = false;  // from the player's vehicle
    int samples = 0, kinematicSteps = 0, driftCount = 0;
    double driftSum = 0;  // cm
    float driftMax = 0;   // cm
};

// Each physics step counts as a sample of the part, but a drift is added only in frames that hold
// the vehicle. driftCount can thus be smaller than samples, and the mean divides by driftCount.
Routine SampleBrokenPart(ZELK_ReplayDirector& director, BrokenPart& part) {
    for (const GameTimer timer; Playing(director) && timer.Elapsed() < kPartSeconds;) {
        co_await NextPhysicsStep();
        ++part.samples;
        // The bool adds 1 for a step in which the body was kinematic and 0 otherwise; one such
        // step is enough to fail the gate.
        part.kinematicSteps += part.Kinematic();
        const std::int64_t frame = director.Playback()->Frame();
        // It may have got its slot later than the replay was sought to: until then it is parked far away.
        if (!part.car || part.slot < 0 || !director.Buffer()->Vehicle(frame, part.slot).Present()) continue;
        // The position is compared with the record of the frame after the one the playback
        // reports. Where there is no drift to be had, the step is left out of both the sum and the
        // count.
        if (const auto drift = DriftFrom(*director.Buffer(), frame + 1, part.slot, part.car->Rigid()->Position())) {
            ++part.driftCount;
            part.driftSum += *drift;
            part.driftMax = std::max(part.driftMax, *drift);
        }
    }
}

// The two colliders are looked up while the scene is still live. The part's come from its own
// body, since it can no longer be found below its vehicle.
Routine ReplayBrokenPart(ZELK_ReplayProbe& probe, BrokenPart& part, Result& result) {
    const Ref<Collider> ofPart = FirstBodyCollider(part.body->Host()), ofPlayer = FirstBodyCollider(probe.car->Host());
    ZELK_Undo undo;
    result = StartReplay(probe, undo);
    if (result != Result::Started) co_return;
    SeekBeforeEnd(*probe.director, kPartSeconds);
    // The isolation is read right after the start and the seek, before the first awaited step, so
    // it has to be in place by then.
    part.isolated = ofPart && ofPlayer && Physics::Ignored(*ofPart, *ofPlayer);
    co_await probe.RunReplaySteps(SampleBrokenPart(*probe.director, part), kBrokenPart, "the detached part replay physics step",
                                  kPartTimeout);
}

// The gate needs a second vehicle beside the player's: the part is broken off that one, while the
// player's vehicle is held and serves as the one the part must not collide with during the replay.
Routine RunBrokenPartGate(ZELK_ReplayProbe& probe) {
    if (!ReadyToReplay(probe)) co_return probe.Check(kBrokenPart, false, "no director, or a replay is still active");
    const Ref<ZELK_CarController> model = FindDemoVehicle(kVehicleWithParts);
    if (!model)
        co_return probe.Check(kBrokenPart, false, "the demo vehicle '", kVehicleWithParts,
                              "' is not available: the demo content is not installed");

    ZELK_Undo undo;
    Driver driver(probe);
    driver.SetHold();
    BrokenPart part;
    part.car = SpawnBeside(probe, model.get(), kPartCarOffset, undo);
    if (!part.car) co_return probe.Check(kBrokenPart, false, "SpawnKWEP returned null for ", NameOf(model.get()));
    // Only a vehicle with a slot in the recording can be compared with its path, so the part is
    // not broken off before this wait is over.
    co_await UntilSlotted(probe, part.car, kPlayableSeconds);
    part.slot = SlotOf(probe, part.car);

    ZELK_DetachablePart* const panel = FirstDetachablePart(*part.car);
    if (!panel) co_return probe.Check(kBrokenPart, false, NameOf(model.get()), " has no enabled detachable part with a rigid body");
    // The blow is handed straight to the part, so that it breaks off without a real crash that
    // would also push the vehicle about.
    panel->OnCollision(kBreakingBlow);
    const bool broken = panel->broken;
    const std::string name = NameOf(panel);
    // The loose part is handed to the undo on its own. It no longer hangs below the spawned
    // vehicle and would not go away along with it.
    part.body = undo.Own(panel->Host()).Get<RigidBody>();
    co_await probe.WaitGameSeconds(0.5f);
    // This is the reference for the state after the exit, and it must itself be false: a part that
    // was kinematic before the replay would prove nothing.
    const bool kinematicLive = part.Kinematic();
    driver.ReleaseControl();

    Result result = Result::Failed;
    co_await ReplayBrokenPart(probe, part, result);
    co_await WaitLiveSteps(probe, kBrokenPart, 1);

    // The count of samples is part of the condition because a replay without a single step also
    // has 0 kinematic steps.
    const bool stayedFree = !kinematicLive && part.samples > 0 && part.kinematicSteps == 0 && part.Kinematic() == kinematicLive;
    const bool onItsPath = part.driftCount > 0 && part.MeanDrift() < kMeanDriftLimit && part.driftMax < kDriftLimit;
    probe.Check(kBrokenPart, result == Result::Started && broken && stayedFree && part.isolated && onItsPath, "result=", result,
                " part=", name, " broken=", broken, " liveIsKinematic=", kinematicLive, " kinematicSteps=", part.kinematicSteps, "/",
                part.samples, " isolatedFromPlayer=", part.isolated, " isKinematicAfterExit=", part.Kinematic(),
                " carDrift mean=", F3(part.MeanDrift()), "cm max=", F3(part.driftMax), "cm (limits < ", kMeanDriftLimit, " / < ",
                kDriftLimit, ") slot=", part.slot,
                " (detached via ZELK_DetachablePart.OnCollision, so it stays loose for the whole replay)");
}

// A vehicle that is pinned to its recording touches the wall again, for real. The crash is heard once all the same.

constexpr Gate kContactsStart{"replay-no-live-contact-effects-start", "The replay was refused; the detail has the result."};
constexpr Gate kContacts{"replay-no-live-contact-effects",
                         "Live contacts of a replayed vehicle still reach its sound and particles, so the crash plays on top of the "
                         "recorded one; or nothing was swallowed, because the vehicle never touched the wall."};

constexpr Vector3 kWallSize{14, 3, 1};                  // m
constexpr float kWallDistance = 12;                     // m
constexpr float kCrashSeconds = 6, kCrashTimeout = 25;  // of game time, of real time
// The recording runs on for this long after the first crash sound, so that sounds from a rebound
// are counted live and belong to the stretch that is replayed.
constexpr float kAftermathSeconds = 1.5f;

// Each crash sound is a source of its own below the vehicle.
class CrashCounter {
public:
    // The first count is thrown away. It only marks the sources that exist already, so that later
    // calls report what has been added since.
    explicit CrashCounter(ZELK_CarController& vehicle) : car(&vehicle) { CountNewCrashSources(); }

    int CountNewCrashSources() {
        const auto& crashClips = car->Audio()->crashSound.audioClips;
        int count = 0;
        const auto note = [&](AudioSource& source) {
            // The insertion stands first, so each source is remembered whatever its clip, and is
            // looked at only once. If two crash sources and one other appear, this call returns 2
            // and the next one 0.
            count += seen.emplace(&source).second && source.Clip() && std::ranges::count(crashClips, source.Clip()) > 0;
        };
        // Inactive objects are included, so a source whose object is switched off is seen as well.
        car->Host().Each<AudioSource>(note, Inactive::Include);
        return count;
    }

private:
    Ref<ZELK_CarController> car;
    std::unordered_set<Ref<AudioSource>> seen;
};

// The order of the members matters: the gate initialises counter, slot and recordStart by
// position. Drive and replay share the one counter, so a source counts for the phase in which it
// first appears.
struct Crash {
    CrashCounter counter;
    int slot = -1;
    std::int64_t recordStart = 0, recordEnd = 0;  // frames; the end is the first one after the drive
    int liveSounds = 0, replaySounds = 0, reapplied = 0;
};

// The vehicle drives until the first crash sound, then brakes while the recording goes on for the
// aftermath. If it hits nothing, the loop gives up after kCrashSeconds and liveSounds stays 0.
Routine DriveIntoWall(Driver& driver, Crash& crash) {
    std::optional<GameTimer> sinceHit;
    driver.Set({.throttleInput = 0.6f});
    for (const GameTimer timer; timer.Elapsed() < kCrashSeconds && !(sinceHit && sinceHit->Elapsed() > kAftermathSeconds);) {
        co_await NextPhysicsStep();
        crash.liveSounds += crash.counter.CountNewCrashSources();
        // Only the step with the first sound passes this line; later ones must neither restart the
        // timer nor touch the driver again.
        if (sinceHit || crash.liveSounds == 0) continue;
        sinceHit = GameTimer{};
        driver.SetHold();
    }
}

// The last frame of the drive is recordEnd - 1: with recordEnd at 400 the loop ends once the
// playback reports 399. Sounds are collected after each step, as they were in the live drive.
Routine ListenToReplay(ZELK_ReplayDirector& director, Crash& crash) {
    while (Playing(director) && director.Playback()->Frame() < crash.recordEnd - 1) {
        co_await NextPhysicsStep();
        crash.replaySounds += crash.counter.CountNewCrashSources();
    }
}

Routine ReplayCrash(ZELK_ReplayProbe& probe, Crash& crash) {
    // The playback's count need not be 0 here, so the number of impacts applied again is taken as
    // a difference.
    const int appliedBefore = probe.director->Playback()->AppliedImpacts(crash.slot);
    SeekToFrame(*probe.director, crash.recordStart);
    co_await probe.RunReplaySteps(ListenToReplay(*probe.director, crash), kContacts, "the contact-effects replay physics step",
                                  kCrashTimeout);
    // In a frame of several steps the last one has already run, and the replay has paused at its end.
    if (Playing(*probe.director)) co_await probe.WaitForReplayStep(kContacts, "the final contact-effects physics step");
    // Sounds from the final step come after the last count in ListenToReplay, and would be missing
    // from the comparison without this one.
    crash.replaySounds += crash.counter.CountNewCrashSources();
    crash.reapplied = probe.director->Playback()->AppliedImpacts(crash.slot) - appliedBefore;
}

Routine RunNoLiveContactEffectsGate(ZELK_ReplayProbe& probe) {
    // The counter knows a crash sound by its clip. Without crash clips it would count 0 in both
    // phases, so the gate fails at once instead.
    if (!ReadyToReplay(probe) || !probe.car->Audio() || probe.car->Audio()->crashSound.audioClips.empty())
        co_return probe.Check(kContacts, false, "no director, a replay still active, or no crash clips on the car");
    ZELK_Undo undo;
    Driver driver(probe);
    driver.SetHold();
    co_await probe.WaitGameSeconds(1);
    undo.Own(BuildWallAhead(*probe.car, "ZELK_ReplayProbe_Wall", kWallSize, kWallDistance));
    co_await WaitLiveSteps(probe, kContacts, 2);

    // The frame about to be recorded is the first of the drive. The wall already stands by then,
    // and the sources that exist now are marked as old.
    Crash crash{CrashCounter(*probe.car), SlotOf(probe, probe.car), probe.director->Buffer()->NextFrame()};
    co_await probe.RunSteps(DriveIntoWall(driver, crash), kCrashTimeout);
    crash.recordEnd = probe.director->Buffer()->NextFrame();
    driver.ReleaseControl();
    const std::size_t recorded = ImpactsOf(*probe.director->Buffer(), crash.slot, crash.recordStart).size();

    // The vehicle keeps a running count of suppressed contacts, of which only the growth during
    // this replay matters. If it grows from 5 to 12, 7 were swallowed.
    const int swallowedBefore = probe.car->replaySuppressedContacts;
    const Result result = StartReplay(probe, undo);
    if (result == Result::Started) co_await ReplayCrash(probe, crash);
    // The restore is called by hand so that swallowed is read only after the replay has been
    // undone. It covers the wall too, which was handed to the same undo.
    undo.Restore();
    const int swallowed = probe.car->replaySuppressedContacts - swallowedBefore;
    co_await HoldFor(probe, 1);

    const std::string detail = Join(
        "crash one-shots live=", crash.liveSounds, " replay=", crash.replaySounds,
        " (must be equal, ±0); recorded impact events=", recorded, " re-applied in the replay=", crash.reapplied,
        "; live contacts swallowed by the replay gate=", swallowed, " (> 0 proves the pinned car re-touched the wall); result=", result);
    probe.Check(kContactsStart, result == Result::Started, detail);
    // With no live sound, 0 == 0 would look like a pass. Both conditions are needed: equal counts
    // alone would also hold if the pinned vehicle had not touched the wall again.
    if (crash.liveSounds > 0) probe.Check(kContacts, crash.replaySounds == crash.liveSounds && swallowed > 0, detail);
    else
        probe.CheckNotProvoked(kContacts, "NOT PROVOKED (the drive never hit the wall this gate spawns ", kWallDistance,
                               " m ahead): ", detail);
}

// The start moves its window past each impact whose snapshot is gone. It must come to an end even if that is the newest frame.
// As long as the budget spares each vehicle's newest snapshot, this cannot be provoked.

constexpr Gate kTrim{
    "replay-trim-terminates",
    "The start trims its window for ever when the snapshot of an impact on the newest frame is gone, or it begins a replay "
    "of less than a second. Not provoked: there was no such impact."};

// About one byte, so that no snapshot fits into the budget.
constexpr float TRIM_PROBE_BUDGET_MB = 1e-6f;

// eventFrame doubles as the mark that the start was tried. The default result is Started, so only
// windowSeconds at -1 tells an untried start from a playable one.
struct TrimmedStart {
    bool Called() const { return eventFrame >= 0; }

    std::int64_t eventFrame = -1;
    Result result = Result::Started;
    float callMs = 0;
    float windowSeconds = -1;  // -1: it did not start
    std::string message;
};

// Three things must coincide: the director stands on the buffer's newest frame, an impact is
// recorded on it, and that impact's snapshot id no longer yields a snapshot. An impact with a
// negative id had none to lose and does not count.
bool NewestImpactLostItsSnapshot(const ZELK_ReplayDirector& director) {
    const ZELK_ReplayBuffer* const buffer = director.Buffer();
    if (!buffer || director.CurrentFrame() < 0 || director.CurrentFrame() != buffer->NewestFrame()) return false;
    for (int i = 0; i < buffer->EventCount(); ++i) {
        const ZELK_ReplayEvent& event = buffer->EventAt(i);
        if (event.frame == director.CurrentFrame() && event.snapshotId >= 0 && !director.Capture()->GetSnapshot(event.snapshotId))
            return true;
    }
    return false;
}

// This runs within the collision event, so the replay is started from inside a collision. It
// happens at most once, and only for the player's vehicle.
void OnTrimCollision(ZELK_ReplayProbe& probe, const ZELK_CarController& vehicle, TrimmedStart& trim, ZELK_Undo& undo) {
    if (trim.Called() || probe.car != &vehicle || !probe.director || !NewestImpactLostItsSnapshot(*probe.director)) return;
    // The frame is noted before the start is called, so that Called is already true should another
    // collision be reported while it runs.
    trim.eventFrame = probe.director->CurrentFrame();
    const Stopwatch stopwatch;
    trim.result = StartReplay(probe, undo);
    trim.callMs = static_cast<float>(stopwatch.Milliseconds());
    trim.message = probe.director->LastStartMessage();
    if (trim.result == Result::Started) trim.windowSeconds = probe.director->TimelineLength();
}

// The listener is declared after the undo and is therefore destroyed before it. Its callback holds
// a reference to that undo, and to the caller's trim, so neither may have a shorter life.
Routine CrashWithoutBudget(ZELK_ReplayProbe& probe, WallImpact& impact, TrimmedStart& trim) {
    ZELK_Undo undo;
    undo.Set(*probe.director, &ZELK_ReplayDirector::damageSnapshotBudgetMB, TRIM_PROBE_BUDGET_MB);
    // The small budget is in force for a while before the drive, so that the impact meets a
    // recording already kept under it.
    co_await HoldFor(probe, 1.5f);
    Listener listener;
    ZELK_Events::OnZELKCollisionEnter.Add(
        listener, [&](ZELK_CarController& vehicle, const Collision&) { OnTrimCollision(probe, vehicle, trim, undo); });
    co_await impact.Drive(probe, probe.director->Buffer()->NextFrame(), undo);
}

Routine RunTrimTerminatesGate(ZELK_ReplayProbe& probe) {
    if (!ReadyToReplay(probe) || !probe.car->Damage())
        co_return probe.Check(kTrim, false, "no director / ZELK_Damage, or a replay is still active");
    WallImpact impact;
    TrimmedStart trim;
    co_await CrashWithoutBudget(probe, impact, trim);
    co_await HoldFor(probe, 0.3f);

    const std::string detail = Join(trim.Called() ? "provoked" : "NOT PROVOKED", " (a damaging wall impact at ", F1(impact.speedAtImpact),
                                    " km/h whose snapshot was already evicted, on the newest frame): provokedOnNewestFrame=", trim.Called(),
                                    " eventFrame=", trim.eventFrame, " result=", trim.result, " (StartReplay returned in ", F2(trim.callMs),
                                    " ms) window=", F2(trim.windowSeconds), "s message='", trim.message, "' budget=", TRIM_PROBE_BUDGET_MB,
                                    " MB (probe-written, live director only)");
    // Two outcomes are right: a replay of at least a second, or a refusal as too short. A start
    // with a window of 0.4 s fails, and so does a refusal for another reason.
    const bool playable = trim.result == Result::Started && trim.windowSeconds >= 1;
    if (trim.Called()) probe.Check(kTrim, playable || trim.result == Result::BufferTooShort, detail);
    else probe.CheckNotProvoked(kTrim, detail);
}

}

// The gates share one probe with its vehicle and director, so each is awaited to its end before
// the next begins. One that finds a replay still active fails instead of running on top of it.
Routine RunFixRoundGates(ZELK_ReplayProbe& probe) {
    co_await RunPhotoModeTimeScaleGate(probe);
    co_await RunMidShiftGate(probe);
    co_await RunBrokenPartGate(probe);
    co_await RunNoLiveContactEffectsGate(probe);
    co_await RunTrimTerminatesGate(probe);
}

}
