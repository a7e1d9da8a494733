// In a replay, a crash has not happened before its time.

#include <algorithm>

#include "selfcheck/replay/ZELK_ReplayFixtures.h"
#include "selfcheck/replay/ZELK_ReplayGates.h"

using namespace engine;

namespace ZELK_ReplayBench {

namespace {

constexpr Gate kBaseStart{"replay-damage-base-start", "The director refused the replay after the crash."};
constexpr Gate kBase{"replay-damage-base",
                     "Playback does not begin with the earliest damage snapshot of its window, or the capture took none."};

}

Routine RunDamageBaseGate(ZELK_ReplayProbe& probe) {
    if (!probe.director || !probe.car->Damage() || ZELK_ReplayDirector::IsActive())
        co_return probe.Check(kBase, false, "no director, no ZELK_Damage, or a replay is still active");
    Driver driver(probe);
    co_await Settle(probe, driver);
    driver.ReleaseControl();
    const auto snapshot = ZELK_DamageData::CaptureSnapshot(probe.car.get());  // only for its size
    const std::vector<float> before = CopyZones(*probe.car);
    const std::int64_t fromFrame = probe.director->Buffer()->NextFrame();

    ZELK_Undo undo;
    WallImpact impact;
    co_await impact.Drive(probe, fromFrame, undo);
    undo.Restore();
    const std::vector<float> live = CopyZones(*probe.car);
    const bool damaged = !std::ranges::equal(live, before, std::greater_equal{});
    const bool provoked = impact.EventFound() && damaged;

    ZELK_ReplayDirector& director = *probe.director;
    const ZELK_ReplayStartResult result = StartReplay(probe, undo);
    const bool started = result == ZELK_ReplayStartResult::Started;
    director.Seek(0);
    const std::vector<float> atStart = CopyZones(*probe.car);
    const int timelineImpacts = started ? director.ImpactCount() : -1;
    undo.Restore();
    const std::vector<float> after = CopyZones(*probe.car);

    const std::string detail =
        Join(provoked ? "provoked" : "NOT PROVOKED (no damaging impact recorded)", " by a static wall at ", WallImpact::WALL_DISTANCE,
             " m, hit at ", F1(impact.speedAtImpact), " km/h (closed loop to ", WallImpact::WALL_TARGET_KMH, ") | hPre=", Zones(before),
             " live(after impact)=", Zones(live), " atReplayStart=", started ? Zones(atStart) : "n/a", " afterExit=", Zones(after),
             " damaged=", damaged, " event=", impact.EventFound(), "@", impact.eventFrame, " (drive began at ", fromFrame,
             ") snapshot=", impact.snapshotFound, " result=", result, " timelineImpacts=", timelineImpacts,
             " exitRestoresLive=", after == live, " | one snapshot of this car = ", Megabytes(snapshot ? snapshot->bytes : -1),
             " MB against damageSnapshotBudgetMB=", director.damageSnapshotBudgetMB, " (stored now: ", director.Capture()->SnapshotCount(),
             " snapshots, ", Megabytes(director.Capture()->SnapshotBytes()), " MB) message='", director.LastStartMessage(), "'");
    probe.Check(kBaseStart, started, detail);
    if (provoked) probe.Check(kBase, impact.snapshotFound && started && atStart == before, detail);
    else probe.CheckNotProvoked(kBase, detail);
}

}
