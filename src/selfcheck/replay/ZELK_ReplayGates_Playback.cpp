// A scripted drive is recorded, replayed and rewound: the replay is the drive again, forwards and backwards.

#include <algorithm>
#include <cmath>

#include "selfcheck/replay/ZELK_ReplayGates.h"
#include "selfcheck/replay/ZELK_ReplayTrack.h"
#include "vehicle/drivetrain/ZELK_Axle.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;

namespace ZELK_ReplayBench {

namespace {

constexpr Gate kStart{"replay-start", "The start was refused, the window does not cover the drive, or the player's vehicle has no slot."};
constexpr Gate kReplayedDrive{"replay-pose-drift", ""};  // its verdict comes with the other comparisons
constexpr Gate kRewind{"replay-rewind-spin", "Rewinding does not negate the pinned velocities, or the replay ended before it."};

constexpr float DRIVE_SECONDS = 12;
constexpr float REWIND_SECONDS = 3, REWIND_SETTLE_SECONDS = 0.5f, REWIND_MIN_RPM = 20, REWIND_MIN_FLIP = 0.9f;
constexpr float kDriveTimeout = 70, kRewindTimeout = 20;  // s

Routine SampleLiveDrive(ZELK_ReplayProbe& probe, DrivePair& drive) {
    const ImpactCounter counter(*probe.car, drive.liveImpacts);
    Driver driver(probe);
    driver.SetDrive(0);
    while (true) {
        co_await NextPhysicsStep();
        const std::int64_t frame = probe.director->CurrentFrame();
        if (frame < 0) continue;
        if (drive.probeStart < 0) drive.probeStart = frame;
        const std::int64_t row = frame - drive.probeStart;
        if (row >= drive.steps) co_return;
        drive.live[row] = drive.sampler.Sample();
        driver.SetDrive(probe.director->Buffer()->Seconds(row + 1));
    }
}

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

void MeasureFrozenBodies(ZELK_ReplayProbe& probe) {
    constexpr float kReach = 15;  // m
    constexpr int kNamed = 8;
    std::vector<Ref<RigidBody>> frozen;
    probe.director->CopyFrozenBodies(frozen);
    int close = 0;
    std::string names;
    for (const auto& body : frozen)
        if (body && glm::distance(body->Position(), probe.car->Rigid()->Position()) <= kReach && ++close <= kNamed)
            names += (close == 1 ? ": " : ", ") + NameOf(body.get());
    probe.AddMetric("replay.frozenNearCar", close, " of ", static_cast<int>(frozen.size()), " frozen bodies within ", kReach, " m", names);
}

Routine SampleReplayDrive(ZELK_ReplayProbe& probe, DrivePair& drive) {
    while (ZELK_ReplayDirector::IsActive()) {
        co_await NextPhysicsStep();
        const std::int64_t row = probe.director->Playback()->Frame() - drive.probeStart;
        if (row >= 0 && row < drive.steps) {
            drive.replay[row] = drive.sampler.Sample();
            drive.replayContacts[row] = probe.car->replaySuppressedContacts;
        }
        if (row >= drive.steps - 1 || probe.director->IsPaused()) co_return;
    }
}

// By wheel: the steps in which it rolled live, and those of them in which it now turns the other way
struct RewindCounts {
    std::array<int, TRACK_MAX_WHEELS> counted{}, flipped{};
};

Routine SampleReplayRewind(ZELK_ReplayProbe& probe, const DrivePair& drive, RewindCounts& counts) {
    const auto& wheels = drive.sampler.wheels;
    for (const GameTimer timer; ZELK_ReplayDirector::IsActive() && probe.director->IsRewinding() && timer.Elapsed() < REWIND_SECONDS;) {
        co_await NextPhysicsStep();
        const std::int64_t row = probe.director->Playback()->Frame() - drive.probeStart;
        if (timer.Elapsed() < REWIND_SETTLE_SECONDS || row < 0 || row >= drive.steps || !drive.live[row].valid) continue;
        for (std::size_t w = 0; w < wheels.size(); ++w) {
            const float liveRpm = drive.live[row].wheelRpm[w];
            if (!wheels[w] || std::abs(liveRpm) <= REWIND_MIN_RPM) continue;
            ++counts.counted[w];
            counts.flipped[w] += liveRpm * wheels[w]->Rpm() < 0;
        }
    }
}

Routine RunRewindGate(ZELK_ReplayProbe& probe, const DrivePair& drive) {
    if (!ZELK_ReplayDirector::IsActive()) co_return probe.Check(kRewind, false, "no active replay");
    probe.director->SetPaused(false);
    probe.director->SetRewinding(true);
    const std::int64_t fromFrame = probe.director->Playback()->Frame();
    RewindCounts counts;
    co_await probe.RunReplaySteps(SampleReplayRewind(probe, drive, counts), kRewind, "the rewind physics step", kRewindTimeout);
    const std::int64_t reached = probe.director->Playback()->Frame();
    probe.director->SetRewinding(false);

    int counted = 0, flipped = 0;
    std::string perWheel;
    for (std::size_t w = 0; w < drive.sampler.wheels.size(); ++w) {
        const ZELK_WheelCollider* wheel = drive.sampler.wheels[w].get();
        const bool driven = wheel && wheel->connectedAxle && wheel->connectedAxle->isPower;
        perWheel += Join(w > 0 ? " " : "", NameOf(wheel), driven ? "(driven)=" : "(free)=", counts.flipped[w], "/", counts.counted[w]);
        counted += counts.counted[w];
        flipped += counts.flipped[w];
    }
    const float share = counted > 0 ? static_cast<float>(flipped) / static_cast<float>(counted) : 0;
    probe.Check(kRewind, share >= REWIND_MIN_FLIP, "flipped=", flipped, "/", counted, " (", F1(share * 100),
                "%, limit >= ", REWIND_MIN_FLIP * 100, "%) wheel-steps with |live rpm| > ", REWIND_MIN_RPM, "; rewound frames ", fromFrame,
                " -> ", reached, " over ", REWIND_SECONDS, "s (first ", REWIND_SETTLE_SECONDS, "s settle not sampled) perWheel=[", perWheel,
                "]");
}

}

Routine RunPlaybackGates(ZELK_ReplayProbe& probe) {
    if (!probe.director || !probe.director->Buffer()) co_return probe.Check(kStart, false, "no director / buffer");
    DrivePair drive(*probe.car, static_cast<int>(std::nearbyint(DRIVE_SECONDS / probe.director->Buffer()->StepSeconds())));
    co_await probe.RunSteps(SampleLiveDrive(probe, drive), kDriveTimeout);
    drive.slot = probe.director->Capture()->SlotOf(probe.car.get());

    ZELK_Undo undo;
    if (!StartOverDrive(probe, drive, undo)) co_return;
    MeasureFrozenBodies(probe);
    SeekToFrame(*probe.director, drive.probeStart);
    const int impactsBefore = probe.director->Playback()->AppliedImpacts(drive.slot);
    co_await probe.RunReplaySteps(SampleReplayDrive(probe, drive), kReplayedDrive, "the replay drive physics step", kDriveTimeout);
    drive.replayImpacts = probe.director->Playback()->AppliedImpacts(drive.slot) - impactsBefore;

    EvaluateDriveGates(probe, drive);
    co_await RunRewindGate(probe, drive);
}

}
