// However a replay fails to begin or comes to its end, the world is left as it was: refused, rolled back, or without its director.

#include <cmath>
#include <optional>
#include <stdexcept>
#include <utility>

#include "camera/ZELK_PhotoMode.h"
#include "damage/softbody/ZELK_DeformationSolver.h"
#include "engine/core/World.h"
#include "engine/physics/Cube.h"
#include "replay/panel/ZELK_UI_ReplayPanel.h"
#include "selfcheck/replay/ZELK_ReplayWorldFixtures.h"
#include "vehicle/ZELK.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/car/ZELK_OtherAddons.h"
#include "vehicle/recorder/ZELK_Recorder.h"

using namespace engine;

namespace ZELK_ReplayBench {

namespace {

// The watch is created before the call and read right after it, so a warning that is logged in a
// later frame is not counted.
template <class Call>
int WarningsOf(Call call) {
    const ZELK_LogWatch log;
    call();
    return log.Warnings();
}

// Refusals

constexpr Gate kRefusals{"replay-refusals",
                         "A guard of the start is missing or out of order, a refused start still changes the world, or the facade does not "
                         "report NoDirector with one warning. Without multiplayer that case cannot be tried, and the check is never true."};

// Deliberately too little history: the start that follows this wait is expected to answer
// BufferTooShort.
constexpr float kTooShortSeconds = 0.3f;

// Goes through the facade ZELK::StartReplay and not through the helper that the other cases use,
// because the facade's result and its single warning are what is tested.
void RefuseWithoutDirector(ZELK_ReplayProbe& probe, Verdict& verdict) {
    ZELK_Undo undo;
    undo.SetEnabled(probe.director.get(), false);
    Result result{};
    const int warnings = WarningsOf([&result] { result = ZELK::StartReplay(); });
    // Brings the director back before the verdict, so IsActive also shows that nothing began to
    // replay once it returned.
    undo.Restore();

    const bool ok = result == Result::NoDirector && warnings == 1 && !ZELK_ReplayDirector::IsActive();
    verdict.Add(ok, "NoDirector: facade=", result, " warnings=", warnings, " (must be 1) ok=", ok);
}

// Both starts share one undo, so the first replay is still running when the second is tried.
// IsActive at the end shows that the refusal did not stop the first. The replay ends when the undo
// leaves scope.
void RefuseWhileActive(ZELK_ReplayProbe& probe, Verdict& verdict) {
    ZELK_Undo undo;
    const Result first = StartReplay(probe, undo), second = StartReplay(probe, undo);
    const bool ok = first == Result::Started && second == Result::AlreadyActive && ZELK_ReplayDirector::IsActive();
    verdict.Add(ok, "AlreadyActive: first=", first, " second=", second, " ok=", ok);
}

// The undo is destroyed on return, which ends the replay, so the caller gets the result of a start
// that is already over.
Result StartAndStop(ZELK_ReplayProbe& probe) {
    ZELK_Undo undo;
    return StartReplay(probe, undo);
}

// Must run right after a case that has just left a replay, because it counts on the cut which that
// exit makes in the history. The first start is only reported. The second, after the short wait,
// decides the verdict, and the time scale must be what it was before.
Routine RefuseAfterExit(ZELK_ReplayProbe& probe, float preScale, Verdict& verdict) {
    const Result beforeTheCut = StartAndStop(probe);
    co_await probe.WaitGameSeconds(kTooShortSeconds);
    const Result result = StartAndStop(probe);

    const bool ok = result == Result::BufferTooShort && Time::scale == preScale;
    verdict.Add(ok, "BufferTooShort ", kTooShortSeconds, " s after an exit's cut: ", result, " '", probe.director->LastStartMessage(),
                "' ok=", ok, " (diagnostic: in the exit's own frame, before the pending cut lands, StartReplay=", beforeTheCut, ")");
}

void RefuseInPhotoMode(ZELK_ReplayProbe& probe, float preScale, Verdict& verdict) {
    ZELK_Undo undo;
    ZELK_PhotoMode& photo = FindOrAddPhotoMode("ZELK_ReplayProbe_T12PhotoMode", undo);
    photo.EnterPhotoMode();
    // Read before the start, so the refusal counts only if photo mode was really on.
    const bool photoOn = ZELK_PhotoMode::IsActive();
    const Result result = StartReplay(probe, undo);
    // Photo mode ends before the time scale is compared, so the check covers the refused start and
    // the exit together.
    photo.ExitPhotoMode();

    const bool ok = photoOn && result == Result::PhotoModeActive && !ZELK_ReplayDirector::IsActive() && Time::scale == preScale;
    verdict.Add(ok, "PhotoModeActive: photoOn=", photoOn, " result=", result, " timeScale after exit=", Time::scale, " ok=", ok);
}

// A car without ZELK_OtherAddons fails the verdict and is not passed over, because the case was
// not tried.
Routine RefuseWhileRecording(ZELK_ReplayProbe& probe, Verdict& verdict) {
    const Ref<ZELK_OtherAddons> addons = probe.car->OtherAddonsManager();
    if (!addons) co_return verdict.Add(false, "LegacyRecorderBusy: NOT RUN — the car has no ZELK_OtherAddons to host a recorder");
    ZELK_Undo undo;
    const bool added = !addons->Recorder();
    if (added) {
        // The old value of the field is kept before a recorder is added, so the undo can put it
        // back. A recorder that the car already has is used as it is.
        undo.Keep(*addons, &ZELK_OtherAddons::recorder);
        undo.Own(addons->Host().AddChild("ZELK_ReplayProbe_LegacyRecorder")).Add<ZELK_Recorder>();
        // Gives the added recorder a frame to become known to the addons, since Recorder() was
        // null until now and is dereferenced below.
        co_await NextFrame();
    }
    // Set through the undo, so a recorder that belonged to the car gets its former mode back.
    undo.Set(*addons->Recorder(), &ZELK_Recorder::mode, ZELK_Recorder::RecorderMode::Record);
    const Result result = StartReplay(probe, undo);

    const bool ok = result == Result::LegacyRecorderBusy && !ZELK_ReplayDirector::IsActive() && !InputLocked(*probe.car);
    verdict.Add(ok, "LegacyRecorderBusy: recorderAddedByProbe=", added, " result=", result, " ok=", ok);
}

}

// The waits are part of the test. A start needs enough history, otherwise it could be refused as
// too short and hide the refusal that is meant. RefuseAfterExit has no wait before it, because it
// needs the fresh exit of RefuseWhileActive.
Routine RunRefusalGates(ZELK_ReplayProbe& probe) {
    co_await probe.WaitGameSeconds(kPlayableSeconds);
    // Taken before the first case, as the baseline for the later comparisons of the time scale.
    const float preScale = Time::scale;
    Verdict verdict;

    RefuseWithoutDirector(probe, verdict);
    co_await probe.WaitGameSeconds(kPlayableSeconds);
    RefuseWhileActive(probe, verdict);
    co_await RefuseAfterExit(probe, preScale, verdict);
    co_await probe.WaitGameSeconds(kPlayableSeconds);
    RefuseInPhotoMode(probe, preScale, verdict);
    co_await RefuseWhileRecording(probe, verdict);

    // Looks at the world once more after all cases, to find a lock, a frozen body or a changed
    // time scale that a single case did not check.
    const bool untouched =
        !ZELK_ReplayDirector::IsActive() && Time::scale == preScale && !InputLocked(*probe.car) && !probe.car->Rigid()->kinematic;
    // Reported as incomplete even if all the rest passes, since the multiplayer refusal is not
    // tried.
    probe.CheckIncomplete(kRefusals, verdict.pass && untouched, verdict.detail,
                          " | Multiplayer: not compiled (this program has no networking), so it is unverified",
                          " | world untouched afterwards=", untouched);
}

// The director goes, or the application does

namespace {

constexpr Gate kLifecycle{"replay-lifecycle-restores",
                          "A director that is disabled, destroyed or told of the application's end does not restore the whole world, which "
                          "stays frozen or locked; or a pause of the application does not pause the replay."};

constexpr float kCubeOffset = 7, kCubeLift = 0.6f;  // m to the left, m

// A replay, up to the moment at which something befalls its director
struct Interruption {
    explicit Interruption(const WatchedWorld& world) : world(world) {}

    // Reads the world before the start, as the state to return to, and registers the stop before
    // it too, so the undo can end the replay however the case goes on. The two frames let the
    // replay take hold before the world is read again.
    Routine Begin(ZELK_ReplayDirector& target) {
        before = world.ReadWorld();
        StopAtRestore(&target, undo);
        result = target.StartReplay();
        co_await ZELK_Probe::WaitFrames(2);
        const T12WorldState during = world.ReadWorld();
        // Shows that the replay had really taken over the prop, the car and the pair. Without this
        // a start that changed nothing would count as perfectly restored.
        froze = during.active && during.propKinematic && during.carLocked && during.pairIgnored;
    }
    // Call it directly after the interruption, with no wait between, so that the restoring is
    // credited to the interruption and not to the undo.
    void Compare() { restored = SameWorld(before, world.ReadWorld(), diff); }
    void Grade(const char* label, Verdict& verdict) const {
        const bool ok = restored && result == Result::Started && froze;
        verdict.Add(ok, label, ": start=", result, " froze(prop kinematic, input lock, pair ignored)=", froze, " restored=", ok,
                    diff.empty() ? "" : " [" + diff + "]");
    }

    const WatchedWorld& world;
    // Lives as long as the case, so the director is enabled again and a replay still running is
    // stopped only after the grading.
    ZELK_Undo undo;
    T12WorldState before;
    Result result = Result::Failed;
    bool froze = false, restored = false;
    std::string diff;
};

// Disables the director through the undo of the case, which enables it again at the end. History
// has to build up first, or the start would be refused.
Routine DisableDirector(ZELK_ReplayProbe& probe, const WatchedWorld& world, Verdict& verdict) {
    co_await probe.WaitGameSeconds(kPlayableSeconds);
    Interruption replay(world);
    co_await replay.Begin(*probe.director);
    replay.undo.SetEnabled(probe.director.get(), false);
    replay.Compare();
    replay.Grade("(a) director disabled", verdict);
}

// Uses a director of its own, because the probe's must survive for the cases that follow. The
// probe's is disabled first so that the two do not compete, and the new one has to wait until the
// cars have slots again.
Routine DestroyDirector(ZELK_ReplayProbe& probe, const WatchedWorld& world, Verdict& verdict) {
    Interruption replay(world);
    replay.undo.SetEnabled(probe.director.get(), false);
    const Ref<ZELK_ReplayDirector> scratch =
        &Tracked(World::Create("ZELK_ReplayProbe_T12ScratchDirector"), replay.undo).Add<ZELK_ReplayDirector>();
    co_await WaitSlotted(probe, world.other, kSlottedSeconds);
    co_await replay.Begin(*scratch);
    // Destroys at once, so that Compare, on the next line, already sees the effect.
    World::DestroyNow(&scratch->Host());
    replay.Compare();
    replay.Grade("(b) director destroyed", verdict);
}

// Calls OnQuit directly, so the application runs on and the world can be compared afterwards. The
// wait is needed because the case before had this director disabled.
Routine QuitApplication(ZELK_ReplayProbe& probe, const WatchedWorld& world, Verdict& verdict) {
    co_await probe.WaitGameSeconds(kPlayableSeconds);
    Interruption replay(world);
    co_await replay.Begin(*probe.director);
    probe.director->OnQuit();
    replay.Compare();
    replay.Grade("(c) OnQuit", verdict);
}

// Unlike the other cases, the interruption here must not end the replay. It has to hold it, with
// the time scale at 0 and the replay still active, so StopReplay is called before the world is
// compared.
Routine PauseApplication(ZELK_ReplayProbe& probe, const WatchedWorld& world, Verdict& verdict) {
    co_await probe.WaitGameSeconds(kPlayableSeconds);
    Interruption replay(world);
    co_await replay.Begin(*probe.director);
    ZELK_ReplayDirector& director = *probe.director;
    director.OnPause(true);
    const bool paused = director.IsPaused() && Time::scale == 0 && ZELK_ReplayDirector::IsActive();
    director.OnPause(false);
    // Only reported: whether the replay stays paused when the application returns has no influence
    // on the verdict.
    const bool stillPaused = director.IsPaused();
    director.StopReplay();

    replay.Compare();
    // Folds the pause into restored, so Grade fails the case if either part is wrong. It has to
    // come after Compare, which assigns restored anew.
    replay.restored &= paused;
    // Never empty, so Grade prints these values even when the case passes.
    replay.diff = Join("paused=", paused, " stillPausedAfterResumeFocus=", stillPaused, replay.diff.empty() ? "" : " diff:", replay.diff);
    replay.Grade("(d) OnPause(true)", verdict);
}

}

// The second car supplies the pair whose collision is ignored and the cube the prop that becomes
// kinematic. Interruption::Begin needs both to prove that the replay took hold.
Routine RunLifecycleGates(ZELK_ReplayProbe& probe) {
    ZELK_Undo undo;
    const Ref<ZELK_CarController> other = SpawnT12Car(probe, SecondCarTemplate(probe), {9, 0, 0}, undo);
    SceneObject& cube = Tracked(MakeCube(World::Create("ZELK_ReplayProbe_T12Cube")), undo);
    cube.SetPosition(probe.car->Host().Position() - probe.car->Host().Right() * kCubeOffset + kUp * kCubeLift);
    const Ref<RigidBody> cubeBody = &cube.Add<RigidBody>();
    co_await WaitSlotted(probe, other, kSlottedSeconds);

    // Gets raw pointers to the second car and the cube, which the undo cleans up. The undo is
    // declared first and so destroyed last, after the world that points to them.
    const WatchedWorld world(*probe.car, other.get(), cubeBody.get());
    const bool slotted = SlotOf(probe, other) >= 0;
    Verdict verdict;
    verdict.Add(slotted, "second car slotted=", slotted);
    co_await DisableDirector(probe, world, verdict);
    co_await DestroyDirector(probe, world, verdict);
    co_await QuitApplication(probe, world, verdict);
    co_await PauseApplication(probe, world, verdict);
    probe.Check(kLifecycle, verdict.pass, verdict.detail);
}

// Two vehicles collide, and the replay of it fails halfway through its start

namespace {

constexpr Gate kSnapshotPerCar{"replay-snapshot-per-car",
                               "Snapshots are shared by slot or by frame instead of by vehicle, or a seek back restores the wrong zones."};
constexpr Gate kRollback{"replay-start-rollback",
                         "A start that fails does not undo all that it had taken over (locks, frozen bodies, isolation, time, the live "
                         "damage), leaves the director active, or spoils the next start."};

constexpr float kRamKmh = 40;
constexpr float kRamSeconds = 10, kRamTimeout = 40;  // of game time, of real time
constexpr float kAftermathSeconds = 1.5f;
constexpr int kMessageCharacters = 140;

// The damaging impacts of one vehicle since a frame
struct Hits {
    // Keeps the first impact that has a snapshot as the reference; a negative id means none. Only
    // events within SNAPSHOT_SHARE_FRAMES of that first one must share its snapshot, while later
    // ones are counted but not compared.
    Hits(const ZELK_ReplayBuffer& buffer, int slot, std::int64_t from) {
        for (const ZELK_ReplayEvent& event : ImpactsOf(buffer, slot, from)) {
            if (event.snapshotId < 0) continue;
            if (++count == 1) first = event;
            else if (event.frame - first.frame <= ZELK_ReplayCapture::SNAPSHOT_SHARE_FRAMES)
                allShare &= event.snapshotId == first.snapshotId;
        }
    }

    int count = 0;
    ZELK_ReplayEvent first;
    bool allShare = true;  // those close behind the first have its snapshot
};

// One of the two, with the health of its zones before the ram, after it, and where the replay begins
struct Collided {
    // Copies the zones at construction, so it must be built before the ram, and after the car has
    // its slot, which is looked up once here.
    Collided(const ZELK_ReplayProbe& probe, const Ref<ZELK_CarController>& car)
        : car(car), slot(SlotOf(probe, car)), before(CopyZones(*car)) {}

    // Meaningful only once live has been filled after the ram, since it is empty until then.
    bool HasLiveDents() const { return CopyZones(*car) == live; }
    // An empty shown equals no vector, so a replay that was never looked at fails.
    bool ShownUnhit() const { return shown == before; }
    std::string ShownDetail() const {
        return Join(shown ? Zones(*shown) : "n/a", " vs its pre-impact ", Zones(before), " own=", ShownUnhit());
    }

    Ref<ZELK_CarController> car;
    int slot;
    std::vector<float> before, live;
    std::optional<std::vector<float>> shown;
};

struct Ram {
    bool HasLiveDents() const { return rammer.HasLiveDents() && parked.HasLiveDents(); }

    Collided rammer, parked;
    // The next frame to be recorded when the ram begins, so older impacts in the buffer are not
    // counted.
    std::int64_t from = 0;  // frame
    bool bothHit = false;
    float hitKmh = 0;
};

// Ends as soon as both cars have a damaging impact, or after kRamSeconds of game time. In the
// second case bothHit stays false, and the snapshot gate is reported as not provoked.
Routine DriveIntoParked(ZELK_ReplayProbe& probe, Ram& ram) {
    Driver driver(probe);
    const auto isHit = [&](const Collided& who) { return Hits(*probe.director->Buffer(), who.slot, ram.from).count > 0; };
    for (const GameTimer timer; !ram.bothHit && timer.Elapsed() < kRamSeconds;) {
        // Read before the physics step, so hitKmh is the speed on entering the step in which the
        // second hit was found, not the speed left after it.
        const float kmh = probe.car->absoluteSpeed();
        driver.Set({.throttleInput = kmh < kRamKmh ? 1.f : 0.f});
        co_await NextPhysicsStep();
        ram.bothHit = isHit(ram.rammer) && isHit(ram.parked);
        if (ram.bothHit) ram.hitKmh = kmh;
    }
}

struct FailedStart {
    // Defaults describe a failed test: nothing injected, a start that succeeded and nothing given
    // back.
    bool injected = false;
    Result result = Result::Started;
    bool worldBack = false, dentsBack = false, directorOk = false;
    std::string diff, message;
};

// A start takes the dents out with a repair, and a listener throws at the first one.
FailedStart SabotageStart(ZELK_ReplayProbe& probe, const Ram& ram, ZELK_Undo& undo) {
    const WatchedWorld world(*probe.car, ram.parked.car.get());
    const T12WorldState before = world.ReadWorld();
    FailedStart start;
    Listener saboteur;
    ZELK_Events::OnZELKRepaired.Add(saboteur, [&start](ZELK_CarController&) {
        // std::exchange returns the old value, so only the first repair throws. Later repairs go
        // through, both while the start is undone and in the next replay. The flag also tells the
        // gate that the failure was really provoked.
        if (!std::exchange(start.injected, true)) throw std::logic_error(Join(T12_INJECTED_MARKER, " (OnZELKRepaired listener)"));
    });
    start.result = StartReplay(probe, undo);
    start.worldBack = SameWorld(before, world.ReadWorld(), start.diff);
    // Compares with the zones copied after the ram, so those have to be filled before this
    // function is called.
    start.dentsBack = ram.HasLiveDents();
    start.directorOk = probe.director->State() == ZELK_ReplayDirector::ReplayState::Recording && !ZELK_ReplayDirector::IsActive();
    start.message = FirstCharacters(probe.director->LastStartMessage(), kMessageCharacters);
    return start;
}

// Looks at both cars at the very start of the window, which should lie before the ram. If the
// start is refused, shown stays empty and the snapshot gate fails. On return the undo ends the
// replay, and the live dents should be back.
Result LookAtWindowStart(ZELK_ReplayProbe& probe, Ram& ram) {
    ZELK_Undo undo;
    const Result result = StartReplay(probe, undo);
    if (result != Result::Started) return result;
    probe.director->Seek(0);
    for (Collided* who : {&ram.rammer, &ram.parked}) who->shown = CopyZones(*who->car);
    return result;
}

// Keeps "the situation did not arise" apart from pass and fail: without a collision or a thrown
// exception the result says nothing about the code.
template <class... Pieces>
void CheckIfProvoked(ZELK_ReplayProbe& probe, const Gate& gate, bool provoked, bool pass, const Pieces&... detail) {
    if (provoked) probe.Check(gate, pass, "provoked", detail...);
    else probe.CheckNotProvoked(gate, "NOT PROVOKED", detail...);
}

void GradeSnapshots(ZELK_ReplayProbe& probe, const Ram& ram, Result next) {
    const Collided &rammer = ram.rammer, &parked = ram.parked;
    const Hits a(*probe.director->Buffer(), rammer.slot, ram.from), b(*probe.director->Buffer(), parked.slot, ram.from);
    const int idA = a.first.snapshotId, idB = b.first.snapshotId;
    const auto *snapshotA = probe.director->Capture()->GetSnapshot(idA), *snapshotB = probe.director->Capture()->GetSnapshot(idB);
    // Different ids are not enough: both snapshots must be found and be different objects. Two ids
    // that lead to one object would still mean a shared snapshot.
    const bool sameId = idA >= 0 && idA == idB, distinct = snapshotA && snapshotB && snapshotA != snapshotB;

    // Requires a recorded impact on both cars and changed zones on both, since undamaged cars
    // would look right at the window start in any case.
    const bool provoked = ram.bothHit && rammer.live != rammer.before && parked.live != parked.before;
    const bool pass = !sameId && distinct && next == Result::Started && a.allShare && rammer.ShownUnhit() && parked.ShownUnhit();
    const std::string name = NameOf(parked.car.get());
    // With one event allShare is true without having been tested, so the report says so.
    const std::string sharing = a.count > 1
                                    ? Join(", within ", ZELK_ReplayCapture::SNAPSHOT_SHARE_FRAMES, " frames all share it=", a.allShare)
                                    : " (sharing not exercised: one event)";
    // A name such as "Coupe(Clone)" is shortened to "Coupe". Without the suffix, find returns npos
    // and substr keeps the whole name.
    CheckIfProvoked(probe, kSnapshotPerCar, provoked, pass, " (rammed a parked ", name.substr(0, name.find("(Clone)")), " at ",
                    F1(ram.hitKmh), " km/h) | probe car: ", a.count, " damaging event(s), snapshot id ", idA, sharing,
                    " | rammed car: ", b.count, " damaging event(s), snapshot id ", idB, " | same id across the two cars=", sameId,
                    " (must be false), distinct snapshot objects=", distinct, " | seek to the window start: probe car zones ",
                    rammer.ShownDetail(), "; rammed car ", parked.ShownDetail(), " | exit restores the live dents=", ram.HasLiveDents());
}

// Also demands that the next start succeeds, because a rollback that leaves something behind may
// show only there.
void GradeRollback(ZELK_ReplayProbe& probe, const FailedStart& start, Result next) {
    const bool pass = start.result == Result::Failed && next == Result::Started && start.worldBack && start.dentsBack && start.directorOk;
    CheckIfProvoked(probe, kRollback, start.injected, pass,
                    " (a throwing OnZELKRepaired listener during the base-damage restore) | StartReplay=", start.result, " message='",
                    start.message, "' | world back exactly=", start.worldBack, start.diff.empty() ? "" : " [" + start.diff + "]",
                    " | live dents back=", start.dentsBack, " | director Recording and not active=", start.directorOk,
                    " | the next StartReplay=", next);
}

}

Routine RunSnapshotPerCarAndRollbackGates(ZELK_ReplayProbe& probe) {
    ZELK_Undo undo;
    const Ref<ZELK_CarController> other = SpawnT12Car(probe, SecondCarTemplate(probe), {0, 0, 18}, undo);
    co_await WaitSlotted(probe, other, kSlottedSeconds);
    if (SlotOf(probe, other) < 0) {
        // Fails both gates, so that the early return does not make them vanish from the report.
        for (const Gate& gate : {kSnapshotPerCar, kRollback}) probe.Check(gate, false, "second car not slotted");
        co_return;
    }
    undo.SetEnabled(other->DeformationSolver(), false);

    // Built only after the second car has a slot, as both Collided store their slot and their
    // undamaged zones here.
    Ram ram{.rammer{probe, probe.car}, .parked{probe, other}, .from = probe.director->Buffer()->NextFrame()};
    co_await HoldFor(probe, 0.5f);
    co_await probe.RunSteps(DriveIntoParked(probe, ram), kRamTimeout);
    co_await HoldFor(probe, kAftermathSeconds);
    // Read after the hold, so that damage which arrives late in the crash belongs to the live
    // state that must come back.
    for (Collided* who : {&ram.rammer, &ram.parked}) who->live = CopyZones(*who->car);

    // The sabotaged start comes first, so the normal one after it also proves that the failure
    // spoiled nothing. Its result goes to both gates.
    const FailedStart failed = SabotageStart(probe, ram, undo);
    const Result next = LookAtWindowStart(probe, ram);
    GradeSnapshots(probe, ram, next);
    GradeRollback(probe, failed, next);
}

// There is no director at all

namespace {

constexpr Gate kNoDirector{"replay-no-director",
                           "Something counts on a director: the vehicle logs without one, the Replay button stays, or the facade does not "
                           "return NoDirector with one warning."};

constexpr float kLivelySeconds = 20, kLivelyTimeout = 80;  // of game time, of real time

// Every ten seconds: weaving, a handbrake turn, a stop
Routine DriveLively(ZELK_ReplayProbe& probe) {
    // One round lasts ten seconds, so the drive makes two. At 16.5 s the phase is 6.5, which is
    // the handbrake turn. The steering uses the total time and not the phase, so the second round
    // weaves differently from the first.
    Driver driver(probe);
    for (const GameTimer timer; timer.Elapsed() < kLivelySeconds;) {
        const float seconds = timer.Elapsed(), phase = std::fmod(seconds, 10.f);
        if (phase < 6) driver.Set({.throttleInput = 0.7f, .steerInput = 0.6f * std::sin(1.3f * seconds)});
        else if (phase < 8) driver.Set({.steerInput = 1, .handbrakeInput = 1});
        else driver.Set({.brakeInput = 1});
        co_await NextPhysicsStep();
    }
}

}

// sectionLog only supplies text for the report; the counts come from the watch that is created for
// the drive.
Routine RunNoDirectorGate(ZELK_ReplayProbe& probe, const ZELK_LogWatch& sectionLog) {
    ZELK_Undo undo;
    undo.SetActive(&probe.director->Host(), false);
    co_await NextFrame();
    const bool currentNull = !ZELK_ReplayDirector::Current();
    Verdict verdict;
    verdict.Add(currentNull, "director deactivated, Current null=", currentNull);

    // Its counts are read before the facade is called, because that call must log a warning, which
    // would otherwise spoil the check for a silent drive.
    const ZELK_LogWatch drive;
    co_await probe.RunSteps(DriveLively(probe), kLivelyTimeout);
    co_await HoldFor(probe, 1);
    verdict.Add(drive.Errors() == 0 && drive.Warnings() == 0, kLivelySeconds, " s of driving: errors ", drive.Errors(), " warnings ",
                drive.Warnings(), FirstLogged(sectionLog));

    // The search includes inactive objects, so a closed panel is found too. A scene without a
    // panel or button counts as hidden.
    const auto* panel = World::Find<ZELK_UI_ReplayPanel>(Inactive::Include);
    const bool buttonHidden = !panel || !panel->settingsReplayButton || !panel->settingsReplayButton->Active();
    verdict.Add(buttonHidden, "settings Replay button hidden=", buttonHidden, panel ? "" : " (no ZELK_UI_ReplayPanel in the scene)");

    Result facade{};
    const int facadeWarnings = WarningsOf([&facade] { facade = ZELK::StartReplay(); });
    // Stopping without a director must be silent, whereas starting must warn exactly once.
    const int stopWarnings = WarningsOf(&ZELK::StopReplay);
    verdict.Add(facade == Result::NoDirector && facadeWarnings == 1, "ZELK.StartReplay()=", facade, " with ", facadeWarnings,
                " warning(s) (must be 1)");
    verdict.Add(stopWarnings == 0, "ZELK.StopReplay() warnings=", stopWarnings);
    verdict.Add(!ZELK::IsReplayActive(), "IsReplayActive=", ZELK::IsReplayActive());

    // Restored before the check, with a frame for the director to become Current again. The gate
    // fails if it does not return, even if all else passed.
    undo.Restore();
    co_await NextFrame();
    const bool back = ZELK_ReplayDirector::Current() == probe.director.get();
    probe.Check(kNoDirector, verdict.pass && back, verdict.detail, " | director back as Current after re-activation=", back);
}

}
