/*
 * Sets up the damage check: level ground, a repair bay, a teleporter on the runway and the probe
 * that runs the tests. AddProbeGround can also be called by other scenes that need the same floor
 * and two vehicles.
 */
#include "content/scenes/checks/DamageCheck.h"

#include <utility>

#include "challenges/demo/ZELK_Teleporter.h"
#include "content/scenes/SceneKit.h"
#include "content/scenes/Stations.h"
#include "content/scenes/checks/SelfCheck.h"
#include "engine/core/Allocations.h"
#include "engine/physics/BoxCollider.h"
#include "selfcheck/damage/ZELK_CrashLane.h"
#include "selfcheck/damage/ZELK_DamageProbe.h"
#include "vehicle/car/ZELK_CarController.h"

using namespace engine;

namespace {

void AddTeleporter(SceneObject& scene, Vector3 ground, Vector3 destination) {
    SceneObject& gate = scene.AddChild("Teleporter");
    // Raised by 1 m, the box of 2 m height stands on the ground.
    gate.SetPosition(ground + kUp);
    auto& box = gate.Add<BoxCollider>();
    box.size = {4, 2, 1};
    box.trigger = true;
    SceneObject& exit = gate.AddChild("Exit");
    exit.SetPosition(destination + kUp);
    gate.Add<ZELK_Teleporter>().spawnPoint = &exit;
}

// The teleporter stands on the probe's runway: no crash succeeds unless the probe switches it off.
void BuildScene(SceneObject& scene) {
    content::AddProbeGround(scene);
    content::AddRepairBay(scene, {-10, 0, 30}, kForward);
    AddTeleporter(scene, {ZELK_CrashLane::LaneXOffset, 0, ZELK_CrashLane::WallDistance / 2}, {0, 0, -40});
    scene.AddChild("Probe").Add<ZELK_DamageProbe>();
}

}

void content::AddProbeGround(SceneObject& scene, Vehicle player) {
    SceneKit::AddServices(scene);
    SceneKit::AddBlock(scene, {0, -0.5f, 0}, {160, 1, 160});
    // The bystander must not become the player's vehicle: it is added first, does not register
    // itself and takes no control.
    ZELK_CarController& bystander = SceneKit::AddVehicle(scene, kCoupe, {-20, 0, 0}, kForward);
    bystander.neverAutoRegister = true;
    bystander.canControl = false;
    SceneKit::AddVehicle(scene, player, {}, kForward);
}

void content::AddDamageCheck() {
    SelfCheck check{.name = "CheckDamage", .build = &BuildScene, .run = &RunProbe, .checks = 103};
    // Where allocations are not counted, the test that depends on the count may be skipped.
    if (!Allocations::Counted()) check.maySkip = {"budget-recompute-allocation-free"};
    AddSelfCheck(std::move(check));
}
