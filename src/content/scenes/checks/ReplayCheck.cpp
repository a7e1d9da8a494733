#include "content/scenes/checks/ReplayCheck.h"

#include <cstdlib>

#include "content/panels/DrivingCanvas.h"
#include "content/scenes/SceneKit.h"
#include "content/scenes/checks/SelfCheck.h"
#include "damage/ZELK_Damage.h"
#include "damage/ZELK_DamageMechanics.h"
#include "engine/core/World.h"
#include "selfcheck/ZELK_LogWatch.h"
#include "selfcheck/ZELK_Undo.h"
#include "selfcheck/replay/ZELK_ReplayProbe.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/car/ZELK_CarController.h"

using namespace engine;
using content::Verdicts;

namespace {

constexpr Vector3 kStart{20, 0, 20};  // m
constexpr double kSettleTime = 1;     // s in which a new vehicle comes to rest and becomes the player's

struct Entry {
    std::string_view name;
    std::function<void(ZELK_ReplayProbe&)> start;
};

const std::vector<Entry> kEntries{
    {"RunRound3Only", &ZELK_ReplayProbe::RunRound3Only},
    {"RunPlayerRestartWindowOnly", &ZELK_ReplayProbe::RunPlayerRestartWindowOnly},

    {"RunClips", &ZELK_ReplayProbe::RunClips},

    {"RunCamera", &ZELK_ReplayProbe::RunCamera},
    {"RunCameraScrubOnly", &ZELK_ReplayProbe::RunCameraScrubOnly},
    {"RunUI", &ZELK_ReplayProbe::RunUI},

    {"RunTask12", &ZELK_ReplayProbe::RunTask12},

    // harness
};

// A full run drives into one wall after another without a repair, and its last gates still need a vehicle that pulls and stands level.
class SturdyVehicles : public Component {
public:
    void OnCreate() override { ZELK_Events::OnZELKSpawned.Add(*this, &SturdyVehicles::Protect); }

private:
    static void Protect(ZELK_CarController& car) {
        if (!car.Damage()) return;
        auto* mechanics = car.Host().FindBelow<ZELK_DamageMechanics>(Inactive::Include);
        if (!mechanics) mechanics = &car.Damage()->Host().AddChild("ZELK_DamageMechanics").Add<ZELK_DamageMechanics>();
        mechanics->engineDamage = mechanics->fireDamage = mechanics->stagedDeflation = false;
    }
};

// An empty floor, wide enough for all the drives of a run one after the other
void BuildGround(SceneObject& scene) {
    scene.AddChild("Sturdy Vehicles").Add<SturdyVehicles>();
    content::SceneKit::AddServices(scene);
    content::SceneKit::AddBlock(scene, {0, -0.5f, 0}, {2000, 1, 2000});
    content::AddDrivingCanvas(scene);
}

void BuildBench(SceneObject& scene) {
    BuildGround(scene);
    content::SceneKit::AddVehicle(scene, content::kSedan, kStart, kForward);
    scene.AddChild("Probe").Add<ZELK_ReplayProbe>();
}

// With a vehicle and a probe of its own. One that grades nothing passes when it ends without an error.
Routine RunEntry(const Entry& entry, Verdicts& verdicts) {
    ZELK_Undo undo;
    SceneObject& bench = undo.Own(World::Create("Bench"));
    content::SceneKit::AddVehicle(bench, content::kSedan, kStart, kForward);
    auto& probe = bench.AddChild("Probe").Add<ZELK_ReplayProbe>();
    probe.reportLabel = entry.name;
    co_await UnscaledSeconds(kSettleTime);

    const ZELK_LogWatch log;
    entry.start(probe);
    co_await content::FollowProbe(&probe, verdicts);
    if (probe.results.empty()) verdicts.Add(entry.name, probe.finished && log.Errors() == 0, ZELK_BenchText::Join("errors=", log.Errors()));
}

Routine RunEntries(Verdicts& verdicts) {
    const char* only = std::getenv("ZELK_ENTRY");
    for (const Entry& entry : kEntries) {
        if (only && entry.name != only) continue;
        co_await RunEntry(entry, verdicts);
        co_await UnscaledSeconds(kSettleTime);
    }
}

}

void content::AddReplayChecks() {
    AddSelfCheck({.name = "CheckReplay", .build = &BuildBench, .run = &RunProbe, .timeLimit = 900});
    AddSelfCheck({.name = "CheckReplayExperiments", .build = &BuildGround, .run = &RunEntries, .timeLimit = 3600});
}
