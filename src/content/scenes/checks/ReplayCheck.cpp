#include "content/scenes/checks/ReplayCheck.h"

#include "content/panels/DrivingCanvas.h"
#include "content/scenes/SceneKit.h"
#include "content/scenes/checks/SelfCheck.h"
#include "engine/core/SceneObject.h"
#include "selfcheck/replay/ZELK_ReplayProbe.h"

using namespace engine;

namespace {

// An empty floor, wide enough for all the drives of a run one after the other
void BuildScene(SceneObject& scene) {
    content::SceneKit::AddServices(scene);
    content::SceneKit::AddBlock(scene, {0, -0.5f, 0}, {2000, 1, 2000});
    content::SceneKit::AddVehicle(scene, content::kSedan, {20, 0, 20}, kForward);
    content::AddDrivingCanvas(scene);
    scene.AddChild("Probe").Add<ZELK_ReplayProbe>();
}

}

void content::AddReplayCheck() { AddSelfCheck({.name = "CheckReplay", .build = &BuildScene, .run = &RunProbe}); }
