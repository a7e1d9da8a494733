// Live recording, before anything is replayed: it advances, allocates nothing, and always has room for the player.

#include <algorithm>
#include <cmath>

#include "engine/core/Allocations.h"
#include "engine/core/World.h"
#include "engine/physics/Cube.h"
#include "selfcheck/replay/ZELK_ReplayAllocations.h"
#include "selfcheck/replay/ZELK_ReplayFixtures.h"
#include "selfcheck/replay/ZELK_ReplayGates.h"
#include "vehicle/ZELK.h"

using namespace engine;

namespace ZELK_ReplayBench {

namespace {

constexpr Gate kAdvances{
    "replay-recording-advances",
    "The director builds no buffer, records no frames in its physics step, or never gives the player's vehicle a slot."};
constexpr Gate kAllocFree{
    "replay-record-alloc-free",
    "Opening a frame, a sample or a refresh allocates; or the counter missed the positive control, or the prop was never sampled."};
constexpr Gate kPlayerRecorded{
    "replay-player-always-recorded",
    "The refresh does not evict a vehicle for the player when all slots are held, or spawning does not make the new one the player."};

// The gate waits for 2 s of game time, so this asks for at least 45 frames for each of these
// seconds.
constexpr int RECORDING_MIN_FRAMES = 90;
constexpr float PLAYER_SLOT_TIMEOUT = 2;                              // s
// Repetition makes a small leak plain: 16 B in each step would add up to 32000 B in one measured
// frame.
constexpr int ALLOC_SAMPLE_STEPS = 2000, ALLOC_REFRESH_PASSES = 500;  // in one frame
constexpr float PROP_CUBE_OFFSET = 8;                                 // m to the left
// Far fewer frames than the 2000 steps of a measurement, so that writing over old frames is
// measured as well.
constexpr int kScratchFrames = 64, kScratchEvents = 64;
constexpr float kKilobyte = 1024;

// The timer lives inside the condition's capture and starts at the call. A local variable would be
// gone by the time the returned routine runs. The second argument ends the wait if game time
// hardly moves.
Routine WaitFramesFor(float gameSeconds, float atMost) {
    return ZELK_Probe::WaitUntil([gameSeconds, timer = GameTimer{}] { return timer.Elapsed() >= gameSeconds; }, atMost);
}

Routine RunRecordingAdvances(ZELK_ReplayProbe& probe) {
    const GameTimer timer;
    co_await WaitFramesFor(2, 15);
    // Without a director or buffer the numbers below become -1, so the check fails with a report
    // and nothing null is dereferenced.
    const bool ready = probe.director && probe.director->Buffer();
    const int frames = ready ? probe.director->Buffer()->Count() : -1;
    const int slot = ready ? probe.director->Capture()->SlotOf(probe.car.get()) : -1;
    probe.Check(kAdvances, frames >= RECORDING_MIN_FRAMES && slot >= 0, "buffer.Count=", frames, " (need >= ", RECORDING_MIN_FRAMES,
                ") playerSlot=", slot, " gameSeconds=", F2(timer.Elapsed()), " provisioned=", probe.report.directorProvisionedByProbe);
}

// A recorder beside the live one, which may be run thousands of times in a frame
struct ScratchRecorder {
    // Takes its sizes per frame from the live buffer, so that a step does comparable work, but
    // holds just 64 frames. The first refresh has to come before the samples, which need the slots
    // and props it assigns. All this growth happens in the constructor and so outside the
    // measurements.
    ScratchRecorder(ZELK_ReplayDirector& director, const ZELK_ReplayBuffer& live)
        : buffer(kScratchFrames, live.MaxVehicles(), live.MaxWheelsPerVehicle(), live.MaxProps(), kScratchEvents, 0),
          capture(director, buffer) {
        RunRefreshPasses(1);  // so that every list has its working size
        RunSampleSteps(8);
        RunRefreshPasses(2);
    }
    // The body of the destructor runs before the members are destroyed, so the capture still has
    // its buffer when it is disposed of.
    ~ScratchRecorder() { capture.Dispose(); }

    void RunSampleSteps(int steps) {
        for (int step = 0; step < steps; ++step) {
            // Both samples write to the number that BeginFrame() returns, so the frame has to be
            // opened first.
            const std::int64_t frame = buffer.BeginFrame();
            capture.SampleEarly(frame);
            capture.SampleLate(frame);
        }
    }
    void RunRefreshPasses(int passes) {
        for (int pass = 0; pass < passes; ++pass) {
            capture.RefreshParticipants();
            capture.RefreshProps();
        }
    }
    // The index is checked first, since a prop that was not found has a negative one.
    bool Sampled(int prop) const {
        const std::int64_t frame = buffer.NewestFrame();
        return prop >= 0 && buffer.Contains(frame) && buffer.Prop(frame, prop).present;
    }

    // Must stay above the capture: members are built in the order of their declaration, and the
    // capture is given this buffer in its constructor.
    ZELK_ReplayBuffer buffer;
    ZELK_ReplayCapture capture;
};

// Reports the work against a quiet frame, so that what the rest of the program allocates in a
// frame is not blamed on the recorder.
std::string Told(const FrameBytes& work, const FrameBytes& quiet, int count, const char* unit) {
    return Join(work.least, " B (", work.Over(quiet), " B over floor min, ", F3(work.Each(quiet, count)), " B/", unit,
                ", zero=", work.Zero(quiet), ")");
}

// Runs the recorder thousands of times within a frame and compares that frame with quiet ones. A
// positive control proves that the counter works, and a cube that was really sampled proves that
// the props were part of the measured work. Without either of them, a zero would mean nothing.
Routine RunAllocGate(ZELK_ReplayProbe& probe) {
    if (!probe.director || !probe.director->Buffer()) co_return probe.Check(kAllocFree, false, "no director / buffer");
    ZELK_Undo undo;
    Driver driver(probe);
    driver.Set({.throttleInput = 0.35f, .steerInput = 0.15f});
    co_await WaitFramesFor(1, 10);

    // Added so that there is at least one prop to sample, whatever the scene contains.
    SceneObject& cube = undo.Own(MakeCube(World::Create("ZELK_ReplayProbe_PropCube")));
    cube.SetPosition(probe.car->Host().Position() - probe.car->Host().Right() * PROP_CUBE_OFFSET + kUp * 0.6f);
    const Ref<RigidBody> propBody = &cube.Add<RigidBody>();
    co_await WaitReplaySteps(probe, kAllocFree, 2, "the allocation prop physics steps");
    if (probe.TimedOut(kAllocFree)) co_return probe.director->StopReplay();

    ScratchRecorder scratch(*probe.director, *probe.director->Buffer());
    // Both indices belong to the scratch capture. Those of the live one may differ.
    const int slot = scratch.capture.SlotOf(probe.car.get()), prop = PropIndex(scratch.capture, propBody.get());
    const bool propSampled = scratch.Sampled(prop);
    // Without a counter nothing can be said about allocations. The slot and the prop can still be
    // judged, so the gate is reported as incomplete and not as passed.
    if (!Allocations::Counted()) co_return probe.CheckIncomplete(kAllocFree, slot >= 0 && propSampled, NO_ALLOC_COUNTER);

    AllocationBaseline baseline;
    FrameBytes samples, refreshes;
    co_await baseline.Measure();
    co_await samples.Measure(ALLOC_REPEATS, [&scratch] { scratch.RunSampleSteps(ALLOC_SAMPLE_STEPS); });
    co_await refreshes.Measure(ALLOC_REPEATS, [&scratch] { scratch.RunRefreshPasses(ALLOC_REFRESH_PASSES); });

    const FrameBytes& quiet = baseline.quiet;
    probe.Check(kAllocFree, samples.Zero(quiet) && refreshes.Zero(quiet) && baseline.Alive() && slot >= 0 && propSampled,
                "baselineFrame=", quiet.least, "..", quiet.most, " B; control(", ALLOC_CONTROL_OBJECTS,
                " objects)=", baseline.control.least, " B -> ", F1(baseline.PerObject()), " B/object (instrumentAlive=", baseline.Alive(),
                "); recording(", ALLOC_SAMPLE_STEPS,
                " BeginFrame+SampleEarly+SampleLate)=", Told(samples, quiet, ALLOC_SAMPLE_STEPS, "step"), "; refresh(",
                ALLOC_REFRESH_PASSES, " RefreshParticipants+RefreshProps)=", Told(refreshes, quiet, ALLOC_REFRESH_PASSES, "pass"),
                "; rule: least amplified frame <= least quiet frame + ", ALLOC_TOLERANCE_BYTES, " B; playerScratchSlot=", slot,
                " propIndex=", prop, " propSampled=", propSampled, " speed=", F1(probe.car->speed), "km/h");
}

// It is the scene's current director until the restore hands that back.
ZELK_ReplayDirector& AddSingleSlotDirector(ZELK_ReplayProbe& probe, ZELK_Undo& undo) {
    // Switching the earlier director off and on again is what gives it back its place as the
    // current one.
    undo.Add([director = probe.director] {
        if (!director) return;
        director->SetEnabled(false);
        director->SetEnabled(true);
    });
    SceneObject& host = undo.Own(World::Create("ZELK_ReplayDirector (probe, maxVehicles=1)"));
    // The host stays inactive while the component is added, so that both limits are set before the
    // director starts to work with them.
    host.SetActive(false);
    auto& director = host.Add<ZELK_ReplayDirector>();
    director.maxVehicles = 1;
    director.recordProps = false;
    host.SetActive(true);
    return director;
}

// Fills the only slot with the present player and then spawns a new one. The new car can be
// recorded only if the refresh gives it the slot that the old one holds.
Routine RunPlayerAlwaysRecorded(ZELK_ReplayProbe& probe) {
    const Ref<ZELK_CarController> model = PrototypeTemplate(probe);
    ZELK_Undo undo;
    const Ref<ZELK_ReplayDirector> single = &AddSingleSlotDirector(probe, undo);
    const auto slotOf = [&single](const Ref<ZELK_CarController>& car) { return car ? single->Capture()->SlotOf(car.get()) : -1; };
    // The old car must hold the slot before the spawn. If the slot were still free, the newcomer
    // could take it and no eviction would be tested.
    for (const Timer timer; slotOf(probe.car) < 0 && timer.Elapsed() < PLAYER_SLOT_TIMEOUT;) co_await NextFrame();
    const bool originalSlotted = slotOf(probe.car) >= 0;

    const Vector3 beside = probe.car->Host().Position() + probe.car->Host().Right() * 6.f + kUp * 0.5f;
    const Ref<ZELK_CarController> spawned = ZELK::SpawnKWEP(model.get(), beside, probe.car->Host().Rotation(), true, true, true);
    if (spawned) undo.Own(spawned->Host());
    // The spawn makes the new car the player, so the role has to be handed back to the original
    // one if it still exists.
    undo.Add([car = probe.car] {
        if (car) ZELK::RegisterPlayerVehicle(car.get());
    });
    const bool isPlayer = spawned && PlayerVehicle() == spawned.get();
    const Timer waited;
    while (spawned && slotOf(spawned) < 0 && waited.Elapsed() < PLAYER_SLOT_TIMEOUT) co_await NextFrame();

    const int slot = slotOf(spawned);
    probe.Check(kPlayerRecorded, originalSlotted && isPlayer && slot >= 0, "maxVehicles=1 template=", NameOf(model.get()),
                " originalSlotted=", originalSlotted, " newIsPlayer=", isPlayer, " newPlayerSlot=", slot, " waited=", F2(waited.Elapsed()),
                "s (limit ", PLAYER_SLOT_TIMEOUT, "s) slot0=", NameOf(single->Capture()->Slots()[0].get(), "none"));
}

// Builds a buffer for one car and one minute, and takes the difference in heap use around its
// construction. With a step of 0.02 s it holds 60 / 0.02 = 3000 frames.
void MeasureHeapOfOneCar(ZELK_ReplayProbe& probe) {
    constexpr const char* kGrowth = "oneCar60s.heapGrowth";
    constexpr float kMinute = 60;
    if (!Allocations::Counted()) return probe.AddMetric(kGrowth, NO_ALLOC_COUNTER);

    const std::int64_t before = Allocations::InUse();
    const ZELK_ReplayBuffer oneCar(static_cast<int>(std::ceil(kMinute / Time::stepLength)), 1, 8, 0, kScratchEvents, 0);
    // Read while the buffer is still alive; after its destruction the difference would be lost.
    const std::int64_t growth = Allocations::InUse() - before;
    probe.AddMetric(kGrowth, growth, " B (capacity ", oneCar.CapacityFrames(), " frames, 8 wheel slots, 0 props; struct payload ",
                    oneCar.ApproximateBytes(), " B)");
    probe.AddMetric("oneCar60s.perCarSecond", F2(static_cast<float>(growth) / kMinute / kKilobyte), " KB/s");
}

void RecordMemoryMetrics(ZELK_ReplayProbe& probe) {
    // Written out by hand, so they must be changed together with the buffer's own reckoning. With
    // 4 wheels a frame takes 124 + 4 * 20 = 204 B, which at a step of 0.02 s is 9.96 KB/s. With 8
    // wheels it takes 284 B, or 13.87 KB/s.
    constexpr int kVehicleBytes = 124, kWheelBytes = 20, kPropBytes = 32;  // what the buffer reckons for a frame of each
    const auto perSecond = [](int wheels) {
        return F2(static_cast<float>(kVehicleBytes + wheels * kWheelBytes) / Time::stepLength / kKilobyte);
    };
    probe.AddMetric("sizeof.vehicleFrame", kVehicleBytes, " B");
    probe.AddMetric("sizeof.wheelFrame", kWheelBytes, " B");
    probe.AddMetric("sizeof.propFrame", kPropBytes, " B");
    probe.AddMetric("perCarSecond.fourWheelsUsed", perSecond(4), " KB/s");
    probe.AddMetric("perCarSecond.eightWheelSlotsReserved", perSecond(8), " KB/s");
    MeasureHeapOfOneCar(probe);
    // Without a live buffer only the last two metrics are missing; those above do not depend on
    // it.
    const ZELK_ReplayBuffer* live = probe.director ? probe.director->Buffer() : nullptr;
    if (!live) return;
    probe.AddMetric("director.capacityFrames", live->CapacityFrames());
    probe.AddMetric("director.bufferBytes", live->ApproximateBytes(), " B (", Megabytes(live->ApproximateBytes()), " MB)");
}

}

Routine RunRecordingGates(ZELK_ReplayProbe& probe) {
    co_await RunRecordingAdvances(probe);
    co_await RunAllocGate(probe);
    co_await RunPlayerAlwaysRecorded(probe);
    RecordMemoryMetrics(probe);
}

}
