// Two runs of their own: what the driving aids do to a rewind, and what a budget too small for one damage snapshot does to a replay.

#include <algorithm>
#include <cmath>
#include <utility>

#include "selfcheck/replay/ZELK_ReplayTrack.h"
#include "vehicle/control/ZELK_Stability.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;
using namespace ZELK_ReplayBench;

// Rewinding

namespace {

constexpr Gate kRewindSetup{"experiment-setup", "The scene has no active player vehicle."};
constexpr Gate kRewindStart{"experiment-start", "StartReplay refused."};

// Tallies one rewind over the recorded drive, step by step: wheel torques and speeds, flips, and
// the steps with an aid engaged. It refers to the drive, which must outlive it.
struct RewindPass {
    struct WheelSums {
        double brake = 0, motor = 0, absRpm = 0;  // N m, N m, rpm
    };

    void Sample(int row) {
        // A step without a valid live sample has nothing to be compared with, so it counts neither
        // here nor in the means.
        if (!drive.live[row].valid) return;
        ++samples;
        // A car without the component adds 0.
        espSteps += stability && stability->ESPEngaged;
        absSteps += stability && stability->ABSEngaged;
        counts.Add(drive.live[row], drive.sampler);
        for (std::size_t w = 0; w < drive.sampler.wheels.size(); ++w) {
            const ZELK_WheelCollider* wheel = drive.sampler.wheels[w].get();
            // A missing wheel is skipped but keeps its index, so sums and counts stay matched to
            // the sampler's wheels.
            if (!wheel) continue;
            sums[w].brake += wheel->AppliedBrakeTorque();
            sums[w].motor += wheel->AppliedMotorTorque();
            // Without the absolute value, forward and backward rotation would cancel out in the
            // mean.
            sums[w].absRpm += std::abs(wheel->Rpm());
        }
    }

    void Report(const char* label) const {
        // With no samples the sum is 0 and is divided by 1, so the report says 0 instead of
        // dividing by zero.
        const auto mean = [this](double sum) { return F1(static_cast<float>(sum / std::max(1, samples))); };
        for (std::size_t w = 0; w < drive.sampler.wheels.size(); ++w)
            drive.probe.AddMetric(Join("rewind.", label, ".wheel", static_cast<int>(w)), drive.sampler.WheelLabel(w),
                                  " flip=", counts.flipped[w], "/", counts.counted[w], " meanBrakeTorque=", mean(sums[w].brake),
                                  "Nm meanMotorTorque=", mean(sums[w].motor), "Nm mean|rpm|=", mean(sums[w].absRpm));
        drive.probe.AddMetric(Join("rewind.", label, ".assists"), "samples=", samples, " ESPEngaged=", espSteps, " ABSEngaged=", absSteps);
    }

    const DrivePair& drive;
    Ref<ZELK_Stability> stability;
    RewindCounts counts;
    std::array<WheelSums, TRACK_MAX_WHEELS> sums;
    int samples = 0, espSteps = 0, absSteps = 0;
};

Routine RewindLog(const char* label, const DrivePair& drive, Ref<ZELK_Stability> stability) {
    ZELK_ReplayProbe& probe = drive.probe;
    // Starts at the last recorded step and runs back from there: with probeStart 100 and 300
    // steps, at frame 399.
    SeekToFrame(*probe.director, drive.probeStart + drive.steps - 1);
    probe.director->SetPaused(false);
    probe.director->SetRewinding(true);
    RewindPass pass{.drive = drive, .stability = stability};
    // The callback holds a reference to pass, which is valid because this routine waits here until
    // the rewind is done.
    co_await probe.RunReplaySteps(drive.Rewind([&pass](int row) { pass.Sample(row); }), kRewindStart, "the rewind experiment physics step",
                                  kRewindTimeout);
    probe.director->SetRewinding(false);
    pass.Report(label);
}

Routine RewindWithAndWithoutEsp(ZELK_ReplayProbe& probe) {
    co_await probe.WaitGameSeconds(1);
    DrivePair drive(probe);
    // The live samples are the reference for both rewinds, so they are taken once, while the drive
    // is recorded.
    co_await probe.RunSteps(drive.Record([&drive](int row) { drive.live[row] = drive.sampler.SampleTrack(); }), kDriveTimeout);

    // Inactive ones are included, so a switched-off component is found as well.
    const Ref<ZELK_Stability> stability = probe.car->Host().FindBelow<ZELK_Stability>(Inactive::Include);
    ZELK_Undo undo;
    if (stability) undo.Keep(*stability, &ZELK_Stability::ESP);  // put back after the stop, which writes the aids too
    if (const auto result = StartReplay(probe, undo); result != ZELK_ReplayStartResult::Started)
        co_return probe.Check(kRewindStart, false, "result=", result, " '", probe.director->LastStartMessage(), "'");

    // Both passes rewind the same recording and differ in ESP alone, so a change between their
    // reports points to that aid.
    co_await RewindLog("assistsAsAuthored", drive, stability);
    // Switches ESP off and keeps its authored value for the report; without the component, nothing
    // is written and the value reads false.
    const bool espWas = stability && std::exchange(stability->ESP, false);
    co_await RewindLog("espOff", drive, stability);
    // Comes before the metric, which reads ESP again to show that the authored value is back.
    undo.Restore();
    probe.AddMetric("rewind.stability", !stability ? "no ZELK_Stability"
                                                   : Join("authored ESP=", espWas, " ABS=", stability->ABS, " TCS=", stability->TCS,
                                                          "; ESP restored to ", stability->ESP));
}

}

void ZELK_ReplayProbe::RunRewindExperiment() { Start(RunRewindExperimentRoutine()); }

Routine ZELK_ReplayProbe::RunRewindExperimentRoutine() {
    // TakeCar has to succeed first, since the lines below dereference car.
    if (!TakeCar()) co_return ReportFailure(kRewindSetup, "no player vehicle");
    Say("rewind experiment on '", NameOf(car.get()), "' drivetrain=", DescribeDrivetrain(*car));
    co_await RunRestored(RewindWithAndWithoutEsp(*this));
    WriteReport();
}

// The floor of the eviction: a vehicle's newest snapshot stays, whatever the budget.

namespace {

constexpr Gate kFloorSetup{"experiment-setup", "The scene has no active player vehicle with a damage component."};
constexpr Gate kFloorHolds{"eviction-floor-holds",
                           "The vehicle's only snapshot was evicted, the replay began from an evicted or stale one, or the latch of the "
                           "over-budget warning never engaged although that snapshot alone exceeded the 1 MB budget."};
constexpr float kForcedBudgetMB = 1;
constexpr float kBackOff = 8;  // m

// What a crash has left in the capture
struct Aftermath {
    // Copies the values at once: the same WallImpact is driven again for the second crash, and the
    // capture moves on, so a later look would mix the two crashes. A snapshot that the capture no
    // longer returns counts as evicted.
    Aftermath(const WallImpact& impact, const ZELK_ReplayCapture& capture)
        : damaged(impact.EventFound()),
          snapshotId(impact.snapshotId),
          alive(capture.GetSnapshot(impact.snapshotId) != nullptr),
          warned(capture.budgetExceededByFloorWarned) {}
    std::string Told(const char* aliveLabel) const {
        return Join("damaged=", damaged, " snapshotId=", snapshotId, " ", aliveLabel, "=", alive, " floorWarned=", warned);
    }

    bool damaged;
    int snapshotId;
    bool alive, warned;
};

void BackOff(ZELK_CarController& car) {
    RigidBody& body = *car.Rigid();
    // Moves the car back along its heading, flattened to the ground and brought to length 1, so a
    // car on a slope still goes the full 8 m level. If it points straight up or down, the
    // direction is zero and it stays in place.
    body.SetPosition(body.Position() - NormalizedOrZero(ProjectOntoPlane(car.Host().Forward(), kUp)) * kBackOff);
    // Without this, the car would carry the speed and spin of the first crash into the second
    // run-up.
    body.SetVelocity({});
    body.SetAngularVelocity({});
}

Routine CrashTwiceOverBudget(ZELK_ReplayProbe& probe) {
    const auto ownSnapshot = ZELK_DamageData::CaptureSnapshot(probe.car.get());  // only for its size
    // The walls have an undo of their own, because they go before the replay starts while the
    // forced budget stays in force.
    ZELK_Undo undo, walls;
    undo.Set(*probe.director, &ZELK_ReplayDirector::damageSnapshotBudgetMB, kForcedBudgetMB);

    WallImpact impact;
    co_await impact.Drive(probe, probe.director->Buffer()->NextFrame(), walls);
    const Aftermath first(impact, *probe.director->Capture());
    // The damage between the two crashes, which the replay is expected to show at its start. It
    // has to be copied before the second crash adds to it.
    const std::vector<float> preSecond = CopyZones(*probe.car);
    BackOff(*probe.car);
    co_await probe.RunSteps(ZELK_Probe::WaitSteps(2), ZELK_ReplayProbe::REPLAY_STEP_TIMEOUT);
    co_await impact.Drive(probe, probe.director->Buffer()->NextFrame(), walls);
    walls.Restore();
    const ZELK_ReplayCapture& capture = *probe.director->Capture();
    const Aftermath second(impact, capture);

    const ZELK_ReplayStartResult result = StartReplay(probe, undo);
    const bool started = result == ZELK_ReplayStartResult::Started;
    probe.director->Seek(0);
    // Read before the replay is stopped, so that the check judges what the replay itself put on
    // the car.
    const std::vector<float> restored = CopyZones(*probe.car);
    probe.director->StopReplay();

    // The zones are compared exactly, without a tolerance. After a refused start, what was copied
    // says nothing about a replay and fails the check.
    const bool restoredCorrectly = started && restored == preSecond;
    // Both snapshots must have been alive right after their own crash, while the warning may have
    // come with either one.
    probe.Check(
        kFloorHolds, first.damaged && first.alive && second.damaged && second.alive && restoredCorrectly && (first.warned || second.warned),
        "car=", NameOf(probe.car.get()), " ownSnapshotBytes=", Megabytes(ownSnapshot ? ownSnapshot->bytes : -1),
        " MB (budget forced to 1 MB, exceeds it) | impact 1: ", first.Told("aliveRightAfter"), " | impact 2: ", second.Told("aliveAfter"),
        " | replay result=", result, " restoredZonesAtStart=", started ? Zones(restored) : "n/a", " vs pre-impact-2=", Zones(preSecond),
        " restoredCorrectly=", restoredCorrectly, " | snapshotCount=", capture.SnapshotCount(),
        " snapshotBytesRetained=", Megabytes(capture.SnapshotBytes()), " MB");
}

}

void ZELK_ReplayProbe::RunEvictionFloorExperiment() { Start(RunEvictionFloorExperimentRoutine()); }

Routine ZELK_ReplayProbe::RunEvictionFloorExperimentRoutine() {
    // The order matters: car can be asked for its damage component only after TakeCar has
    // succeeded.
    if (!TakeCar() || !car->Damage()) co_return ReportFailure(kFloorSetup, "no player vehicle / no ZELK_Damage");
    Say("eviction-floor experiment on '", NameOf(car.get()), "'");
    co_await RunRestored(CrashTwiceOverBudget(*this));
    WriteReport();
}
