#include "content/scenes/checks/CameraAndSoundChecks.h"

#include <utility>

#include "content/scenes/SceneKit.h"
#include "content/scenes/checks/SelfCheck.h"
#include "effects/audio/ZELK_Audio.h"
#include "selfcheck/audio/ZELK_AudioProbe.h"
#include "selfcheck/audio/ZELK_TimeScaleProbe.h"
#include "selfcheck/camera/ZELK_CameraModeProbe.h"
#include "selfcheck/camera/ZELK_CrashCamProbe.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/car/ZELK_CarController.h"

using namespace engine;
using namespace content;

namespace {

// The player's, in the middle of a plain that it cannot leave in a run
ZELK_CarController& AddSedanOnPlain(SceneObject& scene) {
    SceneKit::AddServices(scene);
    SceneKit::AddBlock(scene, {0, -0.5f, 0}, {2000, 1, 2000});
    return SceneKit::AddVehicle(scene, kSedan, {}, kForward);
}

template <class Probe>
void BuildScene(SceneObject& scene) {
    AddSedanOnPlain(scene);
    scene.AddChild("Probe").Add<Probe>();
}

// With a vehicle whose impacts the camera must ignore. It comes first: the last one becomes the player's.
void BuildCrashScene(SceneObject& scene) {
    SceneKit::AddVehicle(scene, kCoupe, {-20, 0, 0}, kForward);
    BuildScene<ZELK_CrashCamProbe>(scene);
}

// A drive in a circle makes no one-shot that could be left over. This sounds a crash whenever time begins to run fast or slow.
class Knocker : public ZELK_GenericComponent {
public:
    void OnFrame() override {
        constexpr float kImpulse = 10000;  // N s
        ZELK_CarController* const car = ZELKSceneManager().activePlayerVehicle.get();
        const bool changed = std::exchange(lastScale, Time::scale) != Time::scale;
        if (car && changed && Time::scale > 0 && Time::scale != 1) car->Audio()->OnCollisionRaw(car->Host().Position(), kImpulse);
    }

private:
    float lastScale = 1;
};

void BuildTimeScaleScene(SceneObject& scene) {
    AddSedanOnPlain(scene);
    auto& probe = scene.AddChild("Probe").Add<ZELK_TimeScaleProbe>();
    probe.probeSteer = 0.6f;  // this long, the tyres slip a little in enough frames, also in those of a slow device
    probe.driveSeconds = 9.5f;
    scene.AddChild("Knocker").Add<Knocker>();
}

}

void content::AddCameraAndSoundChecks() {
    AddSelfCheck({.name = "CheckCameraModes", .build = &BuildScene<ZELK_CameraModeProbe>, .run = &RunProbe, .checks = 8});
    AddSelfCheck({.name = "CheckCrashCamera", .build = &BuildCrashScene, .run = &RunProbe, .checks = 27});
    AddSelfCheck({.name = "CheckAudio", .build = &BuildScene<ZELK_AudioProbe>, .run = &RunProbe, .checks = 18});
    AddSelfCheck({.name = "CheckTimeScale", .build = &BuildTimeScaleScene, .run = &RunProbe, .checks = 5});
}
