// The world-state section, and those of its gates that ask a playing replay to leave no trace: no skidmarks, no allocations.

#include <algorithm>
#include <cmath>
#include <exception>

#include "effects/particles/ZELK_Skidmarks.h"
#include "effects/rig/ZELK_Lod.h"
#include "engine/core/World.h"
#include "replay/camera/ZELK_ReplayCameraDirector.h"
#include "selfcheck/replay/ZELK_ReplayAllocations.h"
#include "selfcheck/replay/ZELK_ReplayGates.h"
#include "selfcheck/replay/ZELK_ReplayWorldFixtures.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;

namespace ZELK_ReplayBench {

namespace {

// Skidmarks

constexpr Gate kSkidmarks{
    "replay-no-skidmarks-during-replay",
    "Replayed wheels draw, and double the live marks: the level of detail that the replay forces switches drawSkid on "
    "again. Or the restore does not put each wheel's drawSkid back; or a live slide laid no mark."};

// The slide proper lasts only 2 s: Slide runs for 4 s in all, and the first 2 go to the run-up.
constexpr float kRunUpSeconds = 2, kSlideSeconds = 4;   // both from the start
constexpr float kSlideTimeout = 20, kSpanTimeout = 30;  // s

// Inactive objects are counted too, so a skidmark object that gets switched off between two counts
// does not lower the second one. Callers use only the difference of two calls, so sections already
// on the ground do not matter.
std::int64_t CountSkidmarks() {
    std::int64_t sections = 0;
    World::Each<ZELK_Skidmarks>([&sections](const ZELK_Skidmarks& marks) { sections += marks.NumMarks(); }, Inactive::Include);
    return sections;
}

// A missing wheel yields '0' instead of being skipped. The string thus keeps one character per
// entry, and comparing two strings also notices which wheel changed.
std::string DrawSkidFlags(ZELK_CarController& car) {  // "1111": all four wheels draw
    std::string flags;
    for (const auto& wheel : car.AllWheelColliders()) flags += wheel && wheel->drawSkid ? '1' : '0';
    return flags;
}

// A slide, and its replay
struct SkidPass {
    // The live count must be above 0, or a replay that adds nothing would prove nothing: the slide
    // itself might have laid no marks.
    bool Clean() const { return liveMarks > 0 && result == Result::Started && replayMarks == 0 && restored; }
    std::string ReplayDetail() const {
        return Join(", result=", result, ", marks added during the replay=", replayMarks, " (must be 0), drawSkid pre=", drawSkidBefore,
                    " restored=", restored);
    }

    std::int64_t start = 0, end = 0;               // frames
    // The -1 differs from the 0 that Clean() asks for, so a pass whose replay never ran cannot
    // look like one that added no marks.
    std::int64_t liveMarks = 0, replayMarks = -1;  // sections added
    // It stays -1 when the car has no ZELK_Lod.
    int lodLevel = -1;                             // when the replay began
    std::string drawSkidBefore = "n/a";
    Result result = Result::Failed;
    bool restored = false;
};

// The input is set again on every physics step: full throttle straight ahead until 2 s, then half
// throttle with full steering and handbrake until 4 s.
Routine Slide(Driver& driver) {
    for (const GameTimer timer; timer.Elapsed() < kSlideSeconds;) {
        if (timer.Elapsed() < kRunUpSeconds) driver.Set({.throttleInput = 1});
        else driver.Set({.throttleInput = 0.5f, .steerInput = 1, .handbrakeInput = 1});
        co_await NextPhysicsStep();
    }
}

// Fills the live half of the pass: the frame span of the slide and the sections it added. The
// replay half comes from ReplaySpanCountingMarks, which needs this span.
Routine SkidDrive(ZELK_ReplayProbe& probe, SkidPass& pass) {
    Driver driver(probe);
    driver.SetHold();
    co_await probe.WaitGameSeconds(1);

    // Count and frame number are taken together, after the hold, and again right after the slide.
    // Both therefore describe the same stretch, and marks from settling stay out of it.
    const std::int64_t marksBefore = CountSkidmarks();
    pass.start = probe.director->Buffer()->NextFrame();
    co_await probe.RunSteps(Slide(driver), kSlideTimeout);
    pass.end = probe.director->Buffer()->NextFrame();
    pass.liveMarks = CountSkidmarks() - marksBefore;

    driver.SetHold();
    co_await probe.WaitGameSeconds(1);
}

// This only waits; the caller does the counting. It also ends when the replay stops playing, so a
// replay that ends early does not keep it looping until the timeout.
Routine SampleSkidmarks(const ZELK_ReplayDirector& director, std::int64_t to) {
    while (Playing(director) && director.Playback()->Frame() < to) co_await NextPhysicsStep();
}

// Level and flags are read before StartReplay, because the replay changes both. If the start is
// refused, replayMarks stays -1 and restored stays false, so Clean() fails along with the result.
Routine ReplaySpanCountingMarks(ZELK_ReplayProbe& probe, const ZELK_Lod* lod, SkidPass& pass) {
    pass.lodLevel = lod ? lod->currentLODLevel : -1;
    pass.drawSkidBefore = DrawSkidFlags(*probe.car);
    ZELK_Undo undo;
    pass.result = StartReplay(probe, undo);
    if (pass.result != Result::Started) co_return;

    SeekToFrame(*probe.director, pass.start);
    // Counted after the start and the seek, so the difference covers only what the playing span
    // adds.
    const std::int64_t before = CountSkidmarks();
    co_await probe.RunReplaySteps(SampleSkidmarks(*probe.director, pass.end), kSkidmarks, "the skidmark replay physics step", kSpanTimeout);
    // The wait above ends as soon as playback reaches the end frame. Two more steps let marks from
    // the last replayed steps enter the count.
    co_await WaitReplaySteps(probe, kSkidmarks, 2, "the final skidmark physics steps");
    pass.replayMarks = CountSkidmarks() - before;

    // The restore has to come before the comparison, which judges the flags as the restore leaves
    // them.
    undo.Restore();
    pass.restored = DrawSkidFlags(*probe.car) == pass.drawSkidBefore;
}

// The replay forces the finest level, and that change of level switches the marks on behind its back.
Routine ReplayFromCoarsestLevel(ZELK_ReplayProbe& probe, Ref<ZELK_Lod> lod, SkidPass& pass) {
    // This undo spans the whole inner pass, which has an undo of its own for the replay. The
    // forced level must still hold when the inner pass reads its level and starts the replay.
    ZELK_Undo undo;
    undo.Set(*lod, &ZELK_Lod::forceToLatestLevel, true);
    // The forced level needs frames to take effect; read at once, currentLODLevel could still be
    // the old one, and the gate wants at least 1 here.
    co_await ZELK_Probe::WaitFrames(2);
    co_await ReplaySpanCountingMarks(probe, lod.get(), pass);
    undo.Restore();
    // The caller reads the drawSkid flags next, so the level gets time to change back first.
    co_await ZELK_Probe::WaitFrames(2);
}

// Two slides from the same pose, each followed by its replay: A at whatever level the car has, B
// from the coarsest. Without a ZELK_Lod, B is never replayed, keeps its failing defaults, and the
// gate fails.
Routine RunSkidmarkGate(ZELK_ReplayProbe& probe) {
    ZELK_CarController& car = *probe.car;
    if (!ReadyToReplay(probe) || car.AllWheelColliders().empty())
        co_return probe.Check(kSkidmarks, false, "no director, a replay still active, no wheels, or ZELK_Skidmarks.numMarks not found");
    const Ref<ZELK_Lod> lod = car.Host().FindBelow<ZELK_Lod>(Inactive::Include);
    const ZELK_ReplayProbe::Pose start = PoseOf(car);

    SkidPass a, b;
    co_await SkidDrive(probe, a);
    co_await ReplaySpanCountingMarks(probe, lod.get(), a);
    PlaceBody(*probe.car, start);
    co_await SkidDrive(probe, b);
    if (lod) co_await ReplayFromCoarsestLevel(probe, lod, b);
    // An empty string would also count as all on; the check for wheels at the top rules that out.
    const bool drawSkidBackOn = DrawSkidFlags(*probe.car).find('0') == std::string::npos;
    PlaceBody(*probe.car, start);
    co_await HoldFor(probe, 1);

    // The demand on b.lodLevel gives pass B its meaning: from level 0 the replay would have no
    // coarser level to leave, and the switch under test would not happen. Pass A has no such
    // demand, its level is only printed.
    probe.Check(kSkidmarks, a.Clean() && b.Clean() && b.lodLevel >= 1, "replay A: live drive added ", a.liveMarks,
                " skidmark sections (must be > 0), LOD level ", a.lodLevel, " at start", a.ReplayDetail(), " | replay B: live drive added ",
                b.liveMarks, " (must be > 0), LOD level ", b.lodLevel, " at start (must be >= 1)", b.ReplayDetail(),
                " | diagnostic, not gated: drawSkid all on again once the probe's LOD force is cleared=", drawSkidBackOn, " | frames A ",
                a.start, "..", a.end, " B ", b.start, "..", b.end);
}

// Allocations

constexpr Gate kPlayingAlloc{
    "replay-playing-alloc-free",
    "The playback's step, or the automatic camera's hold timer or look-ahead for crashes, allocates; or the counter "
    "missed the positive control, or the window holds an impact."};
constexpr Gate kCutAlloc{"replay-playing-cut-alloc-free",
                         "The sightlines of ShotClearFor, the bookkeeping of a cut or the entry into a director shot allocate. What "
                         "ZELK_Camera.SetTarget costs is only printed."};

constexpr float kCruiseSeconds = 8, kCruiseTimeout = 30;  // of game time, of real time
constexpr float kCruiseKmh = 30;
constexpr int kMinSteps = 50, kMaxSteps = 300, kCutTicks = 400, kShotEntries = 100;  // in one frame
// One cut frame advances the camera by 400 x 0.1 = 40 s, time enough for automatic cuts to fall
// due. The hold tick is a hundredth of that, so that the timer is exercised with little time
// passing.
constexpr float kHoldTick = 0.001f, kCutTick = 0.1f;                                 // s

// GradePlaying subtracts the cost of camera entries only. A shot missing from this list would
// count as a director entry, and its camera bytes would end up in the residual.
bool RunsOnCameraMode(Shot shot) { return shot == Shot::Chase || shot == Shot::Hood || shot == Shot::Top || shot == Shot::Cinematic; }

struct ShotEntries {
    int camera = 0, director = 0;  // into a mode of the player's camera, into a shot on the replay's rig
};

struct PlayingBytes {
    std::int64_t windowFrames = 0;
    int impacts = 0;
    int stepsPerFrame = 0;
    AllocationBaseline baseline;
    FrameBytes steps, hold, cut, directorEntries, cameraEntries;
    int cuts = 0;
    // Must belong to the same frame as the least reading in cut, since GradePlaying subtracts the
    // cost of exactly these entries from it.
    ShotEntries inQuietestCut;
};

// Holds about 30 km/h by switching the throttle between half and none, without steering. The
// recording it leaves must hold no impact, or both allocation gates fail.
Routine Cruise(ZELK_ReplayProbe& probe) {
    Driver driver(probe);
    for (const GameTimer timer; timer.Elapsed() < kCruiseSeconds;) {
        driver.Set({.throttleInput = probe.car->absoluteSpeed() < kCruiseKmh ? 0.5f : 0.f});
        co_await NextPhysicsStep();
    }
}

// The seeks lie in frames that are not read.
Routine MeasureSteps(ZELK_ReplayDirector& director, PlayingBytes& bytes) {
    for (int repeat = 0; repeat < ALLOC_REPEATS; ++repeat) {
        director.Seek(0);
        co_await NextFrame();
        // No co_await inside the loop, so all steps fall into one frame and their bytes add up
        // there. The reading follows once that frame is over.
        for (int step = 0; step < bytes.stepsPerFrame; ++step) {
            director.Playback()->EarlyStep();
            director.Playback()->LateStep();
        }
        co_await NextFrame();
        bytes.steps.Read();
    }
    // Puts playback back at the start for the next measurement, and lets the frame with this seek
    // pass first.
    director.Seek(0);
    co_await NextFrame();
}

// Drives the camera by hand and notes the kind of each shot it changes to. Needs Shot::Auto to be
// selected, since otherwise no automatic cuts would come.
Routine MeasureCuts(ZELK_ReplayCameraDirector& camera, PlayingBytes& bytes) {
    const int cutsBefore = camera.DebugAutoCutIndex();
    for (int repeat = 0; repeat < ALLOC_REPEATS; ++repeat) {
        ShotEntries entries;
        for (int tick = 0; tick < kCutTicks; ++tick) {
            const Shot before = camera.ActiveShot();
            camera.Tick(kCutTick);
            if (camera.ActiveShot() != before) ++(RunsOnCameraMode(camera.ActiveShot()) ? entries.camera : entries.director);
        }
        co_await NextFrame();
        // The entries are kept only when Read() accepts the frame, so they stay paired with the
        // reading that is graded.
        if (bytes.cut.Read()) bytes.inQuietestCut = entries;
    }
    bytes.cuts = camera.DebugAutoCutIndex() - cutsBefore;
}

// Alternates the two shots so that every call is a real change. With 100 entries a frame ends on
// the second shot, so the next frame's first call changes it again.
Routine MeasureEntries(ZELK_ReplayDirector& director, Shot first, Shot second, FrameBytes& bytes) {
    return bytes.Measure(ALLOC_REPEATS, [&director, first, second] {
        for (int entry = 0; entry < kShotEntries; ++entry) director.SelectShot(entry % 2 == 0 ? first : second);
    });
}

Routine MeasurePlaying(ZELK_ReplayDirector& director, PlayingBytes& bytes) {
    ZELK_ReplayCameraDirector& camera = *director.CameraDirector();
    bytes.impacts = director.ImpactCount();
    bytes.windowFrames = director.Playback()->WindowEnd() - director.Playback()->WindowStart();
    // Half the window, held within 50 to 300: a window of 400 frames gives 200 steps, one of 60
    // gives 50 rather than 30, and one of 1000 gives 300 rather than 500.
    bytes.stepsPerFrame = std::clamp(static_cast<int>(bytes.windowFrames / 2), kMinSteps, kMaxSteps);
    director.SelectShot(Shot::Auto);
    director.SetPlaybackSpeed(1);
    director.SetPaused(false);
    director.Seek(0);

    // The baseline is taken with the replay already playing in Auto at normal speed, so what a
    // playing frame costs anyway is part of the floor and not charged to the work measured below.
    co_await bytes.baseline.Measure();
    co_await MeasureSteps(director, bytes);
    co_await bytes.hold.Measure(ALLOC_REPEATS, [&camera] {
        for (int tick = 0; tick < CAMERA_ALLOC_TICKS; ++tick) camera.Tick(kHoldTick);
    });
    co_await MeasureCuts(camera, bytes);
    // These two leave Auto, so they come after the hold and the cuts, which depend on it.
    co_await MeasureEntries(director, Shot::Orbit, Shot::TV, bytes.directorEntries);
    co_await MeasureEntries(director, Shot::Chase, Shot::Top, bytes.cameraEntries);
    director.SelectShot(Shot::Auto);
}

// Works only on the stored readings, each compared with the quiet frame. A dead counter or an
// impact in the window disarms both gates, which then fail whatever the other numbers say.
void GradePlaying(ZELK_ReplayProbe& probe, const PlayingBytes& bytes) {
    const FrameBytes& quiet = bytes.baseline.quiet;
    const bool armed = bytes.baseline.Alive() && bytes.impacts == 0;
    const float perDirectorEntry = bytes.directorEntries.Each(quiet, kShotEntries);
    const float perCameraEntry = bytes.cameraEntries.Each(quiet, kShotEntries);
    // Takes the known cost of camera entries out of the cut frame. With 1200 B over the floor, 5
    // camera entries and 240 B per entry, 1200 - 5 x 240 leaves 0. Director entries are not
    // subtracted, because they must be free themselves. The product is rounded, not the cost per
    // entry, and a negative residual passes.
    const std::int64_t residual = bytes.cut.Over(quiet) - RoundToInt(perCameraEntry * static_cast<float>(bytes.inQuietestCut.camera));
    const bool directorZero = bytes.directorEntries.Zero(quiet), residualZero = residual <= ALLOC_TOLERANCE_BYTES;

    const auto told = [&quiet](const FrameBytes& work) {
        return Join(work.least, " B (", work.Over(quiet), " over floor, zero=", work.Zero(quiet), ")");
    };
    const std::string instrument =
        Join("window ", bytes.windowFrames, " frames, impacts in it=", bytes.impacts,
             " (must be 0) | baselineFrameMin (replay playing at 1x)=", quiet.least, " B; control=", bytes.baseline.control.least, " B -> ",
             F1(bytes.baseline.PerObject()), " B/object (instrumentAlive=", bytes.baseline.Alive(),
             "); rule: least amplified frame <= least quiet frame + ", ALLOC_TOLERANCE_BYTES, " B");

    probe.AddMetric("playingAlloc.shotEntry", "director shots (Orbit/TV, REPLAY mode): ", F1(perDirectorEntry),
                    " B per entry; ZELK_Camera modes (Chase/Top, ZELK_Camera.SetTarget): ", F1(perCameraEntry), " B per entry (floor ",
                    quiet.least, " B, ", kShotEntries, " entries per frame)");
    probe.Check(kPlayingAlloc, armed && bytes.steps.Zero(quiet) && bytes.hold.Zero(quiet), instrument, " | playback EarlyStep+LateStep x",
                bytes.stepsPerFrame, "=", told(bytes.steps), " | Auto hold + slow-mo look-ahead, ", CAMERA_ALLOC_TICKS,
                " Ticks=", told(bytes.hold));
    // At least one cut is required: without any, the residual would be small and say nothing about
    // cutting.
    probe.Check(kCutAlloc, armed && bytes.cuts > 0 && directorZero && residualZero, instrument, " | Auto cuts, ", kCutTicks, " Ticks of ",
                kCutTick, " s=", bytes.cut.least, " B (", bytes.cut.Over(quiet), " over floor; cuts over the ", ALLOC_REPEATS,
                " frames=", bytes.cuts, "; in the quietest frame ", bytes.inQuietestCut.camera,
                " entries into an ZELK_Camera mode (Chase/Cinematic/Top) and ", bytes.inQuietestCut.director,
                " into a director shot (TV/Orbit)) | GATED: ", kShotEntries, " director-shot entries=", bytes.directorEntries.least, " B (",
                F1(perDirectorEntry), " B per entry, zero=", directorZero,
                "); residual of the cut frame after the ZELK_Camera entries (ShotClearFor + cut bookkeeping)=", residual,
                " B (zero=", residualZero, ") | reported, not gated: ", F1(perCameraEntry),
                " B inside core ZELK_Camera.SetTarget — the same allocation a live vehicle switch makes; an Auto cut lands one every ",
                probe.director->autoCutMinSeconds, "-", probe.director->autoCutMaxSeconds, " s");
}

// Records a calm drive, replays it and measures while it plays.
Routine RunPlayingAllocGate(ZELK_ReplayProbe& probe) {
    co_await probe.WaitGameSeconds(kSettleSeconds);
    co_await probe.RunSteps(Cruise(probe), kCruiseTimeout);
    co_await HoldFor(probe, 1);

    ZELK_Undo undo;
    if (const Result result = StartReplay(probe, undo); result != Result::Started)
        co_return probe.Check(kPlayingAlloc, false, RefusedStart(probe, result));
    // Asked only after the replay has started, so a refused start is a failure even where
    // allocations cannot be counted. Without a counter both gates are marked incomplete instead of
    // being graded on empty readings.
    if (!Allocations::Counted()) {
        for (const Gate& gate : {kPlayingAlloc, kCutAlloc}) probe.CheckIncomplete(gate, true, NO_ALLOC_COUNTER);
        co_return;
    }
    PlayingBytes bytes;
    co_await MeasurePlaying(*probe.director, bytes);
    undo.Restore();
    GradePlaying(probe, bytes);
}

// The section

constexpr Gate kNoErrors{"replay-t12-no-console-errors",
                         "Replay code throws, or logs an error, on one of the paths that this section covers."};
constexpr Gate kException{"exception", "A world-state gate ended with an error; the section went on with the next."};

// The replay is stopped before the car is placed, as a playing one could move it again. The
// director may be null, and then only the car is put back.
Routine GoHome(ZELK_ReplayProbe& probe) {
    if (probe.director) probe.director->StopReplay();
    PlaceBody(*probe.car, probe.home);
    co_await HoldFor(probe, 1);
}

// The gate routine is created by the caller but awaited only after GoHome. This relies on a
// Routine not running its body before it is awaited; otherwise the gate would start from wherever
// the last one left the car.
Routine FromHome(ZELK_ReplayProbe& probe, Routine gate) {
    co_await GoHome(probe);
    try {
        co_await std::move(gate);
    } catch (const std::exception& error) {
        // An error ends only its own gate: it is logged and reported as a failed check, and the
        // caller goes on to the next.
        Log::Exception(error);
        probe.Check(kException, false, error.what());
    }
}

}

Routine RunTask12Gates(ZELK_ReplayProbe& probe) {
    // Created before the first gate and read after the last, so it watches the whole section. The
    // marker identifies the exception that the rollback gate throws on purpose, which must not
    // count.
    const ZELK_LogWatch log(T12_INJECTED_MARKER);
    co_await FromHome(probe, RunSkidmarkGate(probe));
    co_await FromHome(probe, RunRefusalGates(probe));
    co_await FromHome(probe, RunLifecycleGates(probe));
    co_await FromHome(probe, RunParkingTeleportGate(probe));
    co_await FromHome(probe, RunPropPosingGate(probe));
    co_await FromHome(probe, RunPlayingAllocGate(probe));
    co_await FromHome(probe, RunMidReplayJoinGate(probe, log));
    co_await FromHome(probe, RunSnapshotPerCarAndRollbackGates(probe));
    co_await FromHome(probe, RunPropPurgeGate(probe));
    co_await FromHome(probe, RunNoDirectorGate(probe, log));

    const std::string first = log.First(kFirstLogCharacters);
    // Only errors decide; warnings are printed but do not fail the check.
    probe.Check(kNoErrors, log.Errors() == 0,
                "errors/exceptions logged during the Task 12 sections (the one exception the rollback gate injects on purpose excluded): ",
                log.Errors(), " (warnings ", log.Warnings(), ")", first.empty() ? "" : " first: ", first);
}

}

// The steps are handed over as functions, not as routines already created, with the lead-in ahead
// of the gates.
void ZELK_ReplayProbe::RunTask12() { Start(Run({&ZELK_ReplayBench::LeadIn, &ZELK_ReplayBench::RunTask12Gates})); }
