// What touches in a replay: vehicles that were recorded overlapping leave each other alone, and a crash has not happened before its time.

#include <algorithm>

#include "engine/physics/Physics.h"
#include "selfcheck/replay/ZELK_ReplayFixtures.h"
#include "selfcheck/replay/ZELK_ReplayGates.h"

using namespace engine;

namespace ZELK_ReplayBench {

namespace {

// Grades two properties of a replay, each by building a situation, recording it, replaying it and
// comparing numbers. The overlap gate pushes a second vehicle into the first with their mutual
// collisions off, then replays that span twice: once with the pairs as the replay set them, once
// with collisions forced on as a control. It measures how far a physics step carries a body from
// its recorded position. The damage gate copies the damage zones, drives into a wall and compares
// the zones at the start of the replay with that copy. Both need a director and no replay running,
// and release the driver before the replay starts.
constexpr Gate kIsolated{"replay-overlap-isolated",
                         "The replay does not keep the colliders of its vehicles from touching; or the control pass does not push, and the "
                         "measurement is blind."};
constexpr Gate kBaseStart{"replay-damage-base-start", "The director refused the replay after the crash."};
constexpr Gate kBase{"replay-damage-base",
                     "Playback does not begin with the earliest damage snapshot of its window, or the capture took none."};

// The 5 cm limit works both ways: the isolated pass has to stay below it and the control pass has
// to exceed it, otherwise a quiet result proves nothing.
constexpr float OVERLAP_PUSH_MAX_CM = 5, OVERLAP_SIDE_METERS = 0.3f, OVERLAP_RECORD_SECONDS = 2, OVERLAP_CONTROL_SECONDS = 0.3f;
constexpr float kApart = 10;           // m between the two before and after
constexpr float kImplausibleCm = 100;  // for a wheel that stands on the other body

struct Overlap {
    // A cm of -1 means that nothing was measured, while 0 is a real measurement of a body exactly
    // on its recording. The counters therefore test for >= 0.
    struct Push {
        float cm = -1;
        std::int64_t frame = -1;
        std::string who;
        float recordedStep = -1;  // cm that this vehicle moved in the recording
    };

    explicit Overlap(ZELK_ReplayProbe& probe) : probe(probe) {}

    std::int64_t Frame() const { return probe.director->Playback()->Frame(); }

    // Covers each pair across the two vehicles, so 3 and 4 colliders give 12 calls. Pairs within
    // one vehicle are left as they are, and null entries are skipped.
    void SetOverlapPairsIgnored(bool ignored) const {
        for (const auto& a : overlapPairA)
            for (const auto& b : overlapPairB)
                if (a && b) Physics::SetIgnored(*a, *b, ignored);
    }

    Routine Record() {
        const Vector3 side = probe.car->Host().Right();
        co_await UntilSlotted(probe, overlapCar, kPlayableSeconds);
        slotA = SlotOf(probe, probe.car);
        slotB = SlotOf(probe, overlapCar);
        overlapPairA = GatherBodyColliders(*probe.car);
        overlapPairB = GatherBodyColliders(*overlapCar);
        ZELK_Undo undo;
        // Registered before the pairs are changed, so the reset is already in place when the
        // routine suspends further down.
        undo.Add([this] { SetOverlapPairsIgnored(false); });
        SetOverlapPairsIgnored(true);

        // Half widths of 0.9 m and 1.0 m give 0.9 + 1.0 - 0.3 = 1.6 m between the middles, which
        // leaves the bodies 0.3 m inside each other.
        offset = HalfWidth(*probe.car, overlapPairA) + HalfWidth(*overlapCar, overlapPairB) - OVERLAP_SIDE_METERS;
        Vector3 inside = probe.car->Rigid()->Position() + side * offset;
        // The second vehicle keeps its own height, since it may ride higher or lower than the
        // first.
        inside.y = overlapCar->Rigid()->Position().y;
        // Read before the body is placed, so no frame from movedIn on predates the move. movedOut
        // is read the same way and marks the end of the overlap, itself excluded.
        movedIn = probe.director->Buffer()->NextFrame();
        PlaceBody(*overlapCar, inside, probe.car->Rigid()->Rotation());
        co_await probe.WaitGameSeconds(OVERLAP_RECORD_SECONDS);
        movedOut = probe.director->Buffer()->NextFrame();
        PlaceBody(*overlapCar, inside + side * kApart, probe.car->Rigid()->Rotation());
        co_await probe.RunSteps(ZELK_Probe::WaitSteps(2), ZELK_ReplayProbe::REPLAY_STEP_TIMEOUT);
    }

    // Of the vehicle that the step just shown left further from its recording
    Push MaxPush() const {
        const ZELK_ReplayBuffer& buffer = *probe.director->Buffer();
        const std::int64_t frame = Frame();
        // The step is compared with frame + 1, which must still lie inside the overlap. With
        // movedIn 100 and movedOut 220 the last usable frame is 218, compared with 219; frame 219
        // would be compared with 220, where the second vehicle may already be 10 m away, and that
        // would read as a huge push.
        if (frame < movedIn || frame > movedOut - 2 || !overlapCar || !buffer.Contains(frame)) return {};
        const auto a = DriftFrom(buffer, frame + 1, slotA, probe.car->Rigid()->Position());
        const auto b = DriftFrom(buffer, frame + 1, slotB, overlapCar->Rigid()->Position());
        if (!a || !b) return {};
        const int slot = *a >= *b ? slotA : slotB;
        // The last value is the distance between this vehicle's recorded positions at frame and
        // frame + 1. It shows whether a push is merely as large as the recorded motion of that
        // step.
        return {std::max(*a, *b), frame, *a >= *b ? "player " + NameOf(probe.car.get()) : "second car " + NameOf(overlapCar.get()),
                *DriftFrom(buffer, frame + 1, slot, buffer.Vehicle(frame, slot).position)};
    }

    Routine SampleIsolatedOverlap() {
        while (ZELK_ReplayDirector::IsActive() && Frame() < movedOut - 2) {
            co_await NextPhysicsStep();
            const Push push = MaxPush();
            if (excludedSeekSteps == 0) {  // it shows the frame of the seek again
                excludedSeekSteps = 1;
                excludedSeekPush = push.cm;
                continue;
            }
            // An unmeasured step returns -1 and so changes none of these three values. The maximum
            // also starts at -1, so even a push of 0 cm replaces it and brings its frame and
            // vehicle along.
            if (push.cm > isolated.cm) isolated = push;
            isolatedSteps += push.cm >= 0;
            isolatedOver1cm += push.cm > 1;
            if (probe.director->IsPaused()) co_return;
        }
    }

    Routine SampleOverlapControl() {
        bool firstAfterSeek = true;
        // Bounded by time rather than by frame, because a short stretch is enough to see the
        // bodies pushed apart. The first step after the seek counts towards controlMax, and
        // controlSettledMax reports the maximum without it.
        for (const GameTimer timer; ZELK_ReplayDirector::IsActive() && timer.Elapsed() < OVERLAP_CONTROL_SECONDS; firstAfterSeek = false) {
            co_await NextPhysicsStep();
            const float push = MaxPush().cm;
            controlSteps += push >= 0;
            controlMax = std::max(controlMax, push);
            if (!firstAfterSeek) controlSettledMax = std::max(controlSettledMax, push);
        }
    }

    // The isolated pass has to come first, while the pairs are still as the replay left them. Both
    // passes seek to the same frame, so they start from the same recorded overlap.
    Routine ReplayTwice() {
        SeekToFrame(*probe.director, movedIn);
        co_await probe.RunReplaySteps(SampleIsolatedOverlap(), kIsolated, "the isolated overlap physics step", 15);
        SeekToFrame(*probe.director, movedIn);
        ZELK_Undo undo;
        undo.Add([this] { SetOverlapPairsIgnored(true); });  // as the replay had them
        SetOverlapPairsIgnored(false);
        co_await probe.RunReplaySteps(SampleOverlapControl(), kIsolated, "the overlap control physics step", 10);
    }

    // Adds nothing below 5 cm, points to the wheels from 5 cm up to 100 cm, and calls anything
    // from 100 cm on unexplained. An unmeasured -1 also adds nothing.
    std::string MagnitudeNote() const {
        if (isolated.cm < OVERLAP_PUSH_MAX_CM) return "";
        if (isolated.cm < kImplausibleCm)
            return "; wheel-contact isolation regression: a wheel may be querying another participant's body. See the wheel solver's "
                   "contact filtering and the participant isolation. The live world is restored on exit.";
        return Join("; unexplained magnitude: ", F0(isolated.cm), " cm is far beyond a plausible wheel-grounding push (< ", kImplausibleCm,
                    " cm), so it is not the wheel contact. The second participant may have fallen through or off the scene. The live world "
                    "is still restored exactly on exit.");
    }

    void Grade(ZELK_ReplayStartResult result, const std::string& model) const {
        // isolated.cm starts at -1, which would pass the limit by itself, so isolatedSteps > 0 is
        // what demands a real measurement. If the replay never ran, the step count stays 0 and the
        // gate fails.
        probe.Check(kIsolated,
                    result == ZELK_ReplayStartResult::Started && slotA >= 0 && slotB >= 0 && isolated.cm < OVERLAP_PUSH_MAX_CM &&
                        isolatedSteps > 0 && controlMax > OVERLAP_PUSH_MAX_CM,
                    "isolatedMaxPush=", F3(isolated.cm), "cm over ", isolatedSteps, " steps (limit < ", OVERLAP_PUSH_MAX_CM,
                    ") at frame movedIn+", isolated.frame - movedIn, " on the ", isolated.who,
                    ", whose RECORDED move over that same step was ", F3(isolated.recordedStep), "cm; steps over 1cm=", isolatedOver1cm,
                    "; controlMaxPush(collisions re-enabled)=", F3(controlMax), "cm over ", controlSteps,
                    " steps (must exceed the limit); result=", result, " slots=", slotA, "/", slotB, " template=", model,
                    " overlap=", OVERLAP_SIDE_METERS, "m offset=", F2(offset), "m frames ", movedIn, "..", movedOut,
                    " pairs=", static_cast<int>(overlapPairA.size()), "x", static_cast<int>(overlapPairB.size()),
                    "; left out after the seek: ", excludedSeekSteps, " step, push on it=", F3(excludedSeekPush),
                    "cm (not gated); control max on settled steps only=", F3(controlSettledMax), "cm (diagnostic)", MagnitudeNote());
    }

    ZELK_ReplayProbe& probe;
    Ref<ZELK_CarController> overlapCar;
    Colliders overlapPairA, overlapPairB;
    int slotA = -1, slotB = -1;
    float offset = 0;  // m between their middles
    std::int64_t movedIn = -1, movedOut = -1;
    Push isolated;
    // excludedSeekSteps is also the flag that tells the isolated pass whether its first step has
    // been left out yet.
    int isolatedSteps = 0, isolatedOver1cm = 0, excludedSeekSteps = 0, controlSteps = 0;
    float excludedSeekPush = -1, controlMax = -1, controlSettledMax = -1;  // cm
};

}

Routine RunOverlapGate(ZELK_ReplayProbe& probe) {
    if (!probe.director || ZELK_ReplayDirector::IsActive())
        co_return probe.Check(kIsolated, false, "no director, or a replay is still active");
    const Ref<ZELK_CarController> model = SecondCarTemplate(probe);
    Driver driver(probe);
    co_await Settle(probe, driver);

    Overlap overlap(probe);
    ZELK_Undo undo;
    // Spawned 10 m away, so that the two do not touch before Record has switched their collisions
    // off.
    overlap.overlapCar = SpawnBeside(probe, model.get(), kApart, undo);
    if (!overlap.overlapCar) co_return probe.Check(kIsolated, false, "SpawnKWEP returned null for template ", NameOf(model.get()));
    co_await overlap.Record();
    driver.ReleaseControl();

    const ZELK_ReplayStartResult result = StartReplay(probe, undo);
    // If the playback window no longer reaches back to movedIn, both passes are skipped. Grade
    // still runs and fails the gate, with the frames in its message.
    if (result == ZELK_ReplayStartResult::Started && overlap.movedIn >= probe.director->Playback()->WindowStart())
        co_await overlap.ReplayTwice();
    overlap.Grade(result, NameOf(model.get()));
}

Routine RunDamageBaseGate(ZELK_ReplayProbe& probe) {
    if (!probe.director || !probe.car->Damage() || ZELK_ReplayDirector::IsActive())
        co_return probe.Check(kBase, false, "no director, no ZELK_Damage, or a replay is still active");
    Driver driver(probe);
    co_await Settle(probe, driver);
    driver.ReleaseControl();
    const auto snapshot = ZELK_DamageData::CaptureSnapshot(probe.car.get());  // only for its size
    // The reference for the whole gate, so it has to be copied before the drive begins.
    const std::vector<float> hPre = CopyZones(*probe.car);
    const std::int64_t dropFrame = probe.director->Buffer()->NextFrame();

    ZELK_Undo undo;
    WallImpact impact;
    co_await impact.Drive(probe, dropFrame, undo);
    undo.Restore();
    const std::vector<float> live = CopyZones(*probe.car);
    // Damage means that at least one zone value fell: {1, 1} to {1, 0.8} counts, {0.8, 1} to {1,
    // 1} does not. Lists of different length also count as damaged.
    const bool damaged = !std::ranges::equal(live, hPre, std::greater_equal{});
    const bool provoked = impact.EventFound() && damaged;

    ZELK_ReplayDirector& director = *probe.director;
    const ZELK_ReplayStartResult result = StartReplay(probe, undo);
    const bool started = result == ZELK_ReplayStartResult::Started;
    director.Seek(0);
    // Has to be copied before the Restore below, while the car still shows the state of the
    // replay. Without a started replay these are just the live values, so the message prints n/a
    // instead.
    const std::vector<float> atStart = CopyZones(*probe.car);
    const int timelineImpacts = started ? director.ImpactCount() : -1;
    undo.Restore();
    const std::vector<float> after = CopyZones(*probe.car);

    const std::string detail =
        Join(provoked ? "provoked" : "NOT PROVOKED (no damaging impact recorded)", " by a static wall at ", WallImpact::WALL_DISTANCE,
             " m, hit at ", F1(impact.speedAtImpact), " km/h (closed loop to ", WallImpact::WALL_TARGET_KMH, ") | hPre=", Zones(hPre),
             " live(after impact)=", Zones(live), " atReplayStart=", started ? Zones(atStart) : "n/a", " afterExit=", Zones(after),
             " damaged=", damaged, " event=", impact.EventFound(), "@", impact.eventFrame, " (drive began at ", dropFrame,
             ") snapshot=", impact.snapshotFound, " result=", result, " timelineImpacts=", timelineImpacts,
             " exitRestoresLive=", after == live, " | one snapshot of this car = ", Megabytes(snapshot ? snapshot->bytes : -1),
             " MB against damageSnapshotBudgetMB=", director.damageSnapshotBudgetMB, " (stored now: ", director.Capture()->SnapshotCount(),
             " snapshots, ", Megabytes(director.Capture()->SnapshotBytes()), " MB) message='", director.LastStartMessage(), "'");
    probe.Check(kBaseStart, started, detail);
    // The zones must equal the earlier copy exactly, without a tolerance. This is graded only when
    // the crash was both recorded and damaging, because an undamaged car would match its earlier
    // state whatever the replay did.
    if (provoked) probe.Check(kBase, impact.snapshotFound && started && atStart == hPre, detail);
    else probe.CheckNotProvoked(kBase, detail);
}

}
