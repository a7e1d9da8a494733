#include "content/scenes/checks/ReplayCheck.h"

#include <algorithm>
#include <cstdlib>
#include <stdexcept>

#include "content/panels/DrivingCanvas.h"
#include "content/scenes/SceneKit.h"
#include "content/scenes/checks/SelfCheck.h"
#include "content/vehicles/VehicleBuilder.h"
#include "damage/ZELK_Damage.h"
#include "engine/core/Allocations.h"
#include "engine/core/World.h"
#include "replay/ZELK_ReplayDirector.h"
#include "selfcheck/ZELK_LogWatch.h"
#include "selfcheck/ZELK_Undo.h"
#include "selfcheck/replay/ZELK_ReplayProbe.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/car/ZELK_CarController.h"

using namespace engine;
using content::Verdicts;

namespace {

constexpr Vector3 kStart{20, 0, 20};                                 // m
constexpr double kSettleTime = 1;                                    // s in which a new vehicle comes to rest and becomes the player's
constexpr float kFineEdge = 0.04f;                                   // m; one damage snapshot of such a sedan takes more than a megabyte
constexpr float kWearShare = 0.1f;                                   // of what a crash does to zones and wheels elsewhere
constexpr float kLightestBlow = 5000;                                // N s that leave a mark
constexpr std::string_view kFleet = "prototype, ZELK_CompactSUV01";  // the sedan and the off-roader

constexpr int kFullRun = 82;  // checks of a vehicle
std::vector<std::string> MaySkip() {
    std::vector<std::string> checks{
        "replay-trim-terminates",  // as long as the budget spares each vehicle's newest snapshot, it cannot be provoked
        "replay-refusals",         // one of them wants a multiplayer session
    };
    if (!Allocations::Counted())
        checks.insert(checks.end(), {"replay-record-alloc-free", "replay-camera-alloc-free", "replay-playing-alloc-free",
                                     "replay-playing-cut-alloc-free"});
    return checks;
}

using Call = std::function<void(ZELK_ReplayProbe&)>;

struct Entry {
    std::string_view name;
    Call start;
    int checks = 1;                // that it hands in; an experiment that grades nothing is one itself
    std::vector<Call> afterwards;  // on the same probe, each when the one before is done
    float longestEdge = 0;         // m, of the sedan's triangles; 0: as it is offered
};

const std::vector<Entry> kEntries{
    {"RunRound3Only", &ZELK_ReplayProbe::RunRound3Only, 3},
    {"RunPlayerRestartWindowOnly", &ZELK_ReplayProbe::RunPlayerRestartWindowOnly},
    {"RunClips", &ZELK_ReplayProbe::RunClips, 9},
    {"RunCamera", &ZELK_ReplayProbe::RunCamera, 12},
    {"RunCameraScrubOnly", &ZELK_ReplayProbe::RunCameraScrubOnly},
    {"RunUI", &ZELK_ReplayProbe::RunUI, 14},
    {"RunTask12", &ZELK_ReplayProbe::RunTask12, 13},
    {"RunRewindExperiment", &ZELK_ReplayProbe::RunRewindExperiment},
    {"PrepareCameraShowcase",
     &ZELK_ReplayProbe::PrepareCameraShowcase,
     1,
     {&ZELK_ReplayProbe::MeasureAutoVisibility, &ZELK_ReplayProbe::EndCameraShowcase}},
    {"RunSkidShotComparison", &ZELK_ReplayProbe::RunSkidShotComparison},
    {.name = "RunEvictionFloorExperiment", .start = &ZELK_ReplayProbe::RunEvictionFloorExperiment, .longestEdge = kFineEdge},
    {"RunSkidPacingExperiment", [](ZELK_ReplayProbe& probe) { probe.RunSkidPacingExperiment(false); }},
    {"RunSkidPacingExperimentAssistsOff", [](ZELK_ReplayProbe& probe) { probe.RunSkidPacingExperimentAssistsOff(true); }},
};

// All of them, unless the environment names one
std::vector<Entry> ChosenEntries() {
    const char* const only = std::getenv("ZELK_ENTRY");
    std::vector<Entry> chosen;
    std::ranges::copy_if(kEntries, std::back_inserter(chosen), [only](const Entry& entry) { return !only || entry.name == only; });
    return chosen;
}

std::string_view ChosenFleet() {
    const char* const chosen = std::getenv("ZELK_FLEET");
    return chosen ? chosen : kFleet;
}

int CountOf(std::string_view fleet) { return static_cast<int>(std::ranges::count(fleet, ',')) + 1; }

// A full run drives into one wall after another without a repair, and its last gates still need a vehicle that pulls, runs straight
// and has health left to lose. Its lightest blows, a falling box and a parked sedan, must leave a mark even on the truck.
class BenchToughness : public Component {
public:
    void OnCreate() override { ZELK_Events::OnZELKSpawned.Add(*this, &BenchToughness::Apply); }

private:
    static void Apply(ZELK_CarController& car) {
        ZELK_Damage* const damage = car.Damage();
        if (!damage) return;
        damage->zoneDamageMultiplier *= kWearShare;
        damage->wheelDamageMultiplier *= kWearShare;
        damage->minimumCollisionImpulse = std::min(damage->minimumCollisionImpulse, kLightestBlow / ZELK_Damage::kImpulseUnit);
    }
};

// An empty floor, wide enough for all the drives of a run one after the other
void BuildGround(SceneObject& scene) {
    scene.AddChild("Bench Toughness").Add<BenchToughness>();
    content::SceneKit::AddServices(scene);
    content::SceneKit::AddBlock(scene, {0, -0.5f, 0}, {2000, 1, 2000});
    content::AddDrivingCanvas(scene);
}

void BuildBench(SceneObject& scene) {
    BuildGround(scene);
    content::SceneKit::AddVehicle(scene, content::kSedan, kStart, kForward);
    scene.AddChild("Probe").Add<ZELK_ReplayProbe>();
}

void AddSedan(SceneObject& bench, float longestEdge, ZELK_Undo& undo) {
    if (longestEdge == 0) {
        content::SceneKit::AddVehicle(bench, content::kSedan, kStart, kForward);
        return;
    }
    content::VehicleSpec spec = content::Sedan();
    spec.body.longestEdge = longestEdge;
    const ZELK_CarController& model = content::BuildVehicle(spec);
    undo.Own(model.Host());
    content::SceneKit::AddVehicle(bench, model, kStart, kForward);
}

// With a vehicle, a recording and a probe of its own. One that grades nothing passes when it ends without an error.
Routine RunEntry(const Entry& entry, Verdicts& verdicts) {
    ZELK_Undo undo;
    SceneObject& bench = undo.Own(World::Create("Bench"));
    if (ZELK_ReplayDirector* used = ZELK_ReplayDirector::Current()) World::DestroyNow(&used->Host());
    content::SceneKit::AddReplayDirector(bench);
    AddSedan(bench, entry.longestEdge, undo);
    auto& probe = bench.AddChild("Probe").Add<ZELK_ReplayProbe>();
    probe.reportLabel = entry.name;
    co_await UnscaledSeconds(kSettleTime);

    const ZELK_LogWatch log;
    entry.start(probe);
    co_await content::FollowProbe(&probe, verdicts);
    for (const Call& call : entry.afterwards) {
        call(probe);
        co_await content::FollowProbe(&probe, verdicts);
    }
    if (probe.results.empty()) verdicts.Add(entry.name, probe.finished && log.Errors() == 0, ZELK_BenchText::Join("errors=", log.Errors()));
}

Routine RunEntries(Verdicts& verdicts) {
    const std::vector<Entry> chosen = ChosenEntries();
    if (chosen.empty()) {
        std::string names;
        for (const Entry& entry : kEntries) names.append(" ").append(entry.name);
        throw std::invalid_argument("ZELK_ENTRY names none of these:" + names);
    }
    for (const Entry& entry : chosen) {
        co_await RunEntry(entry, verdicts);
        co_await UnscaledSeconds(kSettleTime);
    }
}

// Each vehicle's checks are those of a probe that lives for its run only.
Routine RunFleet(Verdicts& verdicts) {
    const std::string_view names = ChosenFleet();
    const Ref<ZELK_CarController> resident = ZELK_SceneManager::Instance().activePlayerVehicle;
    ZELK_ReplayProbe& fleet = *World::Find<ZELK_ReplayProbe>();
    fleet.RunFleet(names);
    int runs = 0;
    while (fleet.Running()) {
        Ref<ZELK_ReplayProbe> running;
        World::Each<ZELK_ReplayProbe>([&](ZELK_ReplayProbe& probe) {
            if (&probe != &fleet && probe.Running()) running = &probe;
        });
        runs += static_cast<bool>(running);
        if (running) co_await content::FollowProbe(running, verdicts);
        else co_await NextFrame();
    }
    const bool residentBack = resident->ActiveAndEnabled() && ZELK_SceneManager::Instance().activePlayerVehicle == resident;
    verdicts.Add("fleet", fleet.finished && runs == CountOf(names) && residentBack,
                 ZELK_BenchText::Join("runs=", runs, " of '", names, "' residentBack=", residentBack));
}

}

void content::AddReplayChecks() {
    int entryChecks = 0;
    for (const Entry& entry : ChosenEntries()) entryChecks += entry.checks;
    AddSelfCheck(
        {.name = "CheckReplay", .build = &BuildBench, .run = &RunProbe, .checks = kFullRun, .maySkip = MaySkip(), .timeLimit = 900});
    AddSelfCheck({.name = "CheckReplayFleet",
                  .build = &BuildBench,
                  .run = &RunFleet,
                  .checks = kFullRun * CountOf(ChosenFleet()) + 1,
                  .maySkip = MaySkip(),
                  .timeLimit = 6000});
    AddSelfCheck({.name = "CheckReplayExperiments",
                  .build = &BuildGround,
                  .run = &RunEntries,
                  .checks = entryChecks,
                  .maySkip = MaySkip(),
                  .timeLimit = 3600});
}
