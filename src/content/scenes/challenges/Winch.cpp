// A training ground: the truck stands on the gravel, its sled lies in a bed of sand behind it.
#include "camera/ZELK_Camera.h"
#include "challenges/winch_recovery/WinchRecoveryHud.h"
#include "content/scenery/Scenery.h"
#include "content/scenery/Town.h"
#include "content/scenes/SceneKit.h"
#include "content/scenes/challenges/ChallengeScene.h"
#include "content/settings/Layers.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/RigidBody.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/car/ZELK_CarController.h"

using namespace engine;
using namespace content;
using namespace QuorvanGames::Wendmoor::WinchRecovery;

namespace {

// The front of the sled's box is at -14.8, so it has 6.8 m to go to the middle of the line, and
// the rear 9.2 m.
constexpr float kSled = -16, kLine = -8;  // z; the truck stands at the origin

// The chase camera would look past the truck, with the sled behind it. Driving off brings it back.
class ViewOfSled : public Component {
public:
    // Waits, frame by frame, until there is a camera that follows a vehicle, turns it once and
    // then switches itself off. The retry button switches it on again for another turn.
    void OnFrame() override {
        constexpr Vector2 kFromAhead{128, 13};  // degrees round the truck, and down
        const ZELK_SceneManager& scene = ZELK_SceneManager::Instance();
        ZELK_Camera* const camera = scene.activePlayerCamera.get();
        // Returning here leaves the component enabled, so it tries again in the next frame.
        if (!camera || !camera->cameraTarget.playerVehicle) return;
        camera->ApplyActivityOpeningOrbit(scene.activePlayerVehicle.get(), kFromAhead);
        // Without this the view would be set anew in every frame.
        SetEnabled(false);
    }
};

// Concrete blocks on yellow runners.
RigidBody& AddSled(SceneObject& scene) {
    // The parts are laid out round the sled's own middle and finished before the sled is moved to
    // its place. The red plate faces the truck: its front is at z = 1.2, flush with the collider.
    SceneObject& sled = scene.AddChild("Training Sled");
    sled.layer = kPropLayer;  // hanging on the hook, it would push the chase camera onto the truck's bed
    StaticBatch shape;
    shape.StandAt({});
    shape.Box({0, -0.3f, 0}, {2, 0.16f, 2.4f}, Course::kYellow);
    shape.Box({0, 0.15f, 1.14f}, {0.5f, 0.9f, 0.12f}, Course::kRed);
    for (const float side : {-1.0f, 1.0f}) {
        // The runners reach down to -0.49 - 0.11 = -0.6, which is also the underside of the
        // collider. Placed at a height of 0.6, the sled therefore just touches the ground.
        shape.Box({0.85f * side, -0.49f, 0}, {0.24f, 0.22f, 2.6f}, Course::kYellow);
        shape.Box({0, 0.18f, 0.55f * side}, {1.7f, 0.8f, 1}, Course::kConcrete);
        // The straps end 2 cm above the concrete and 2 cm beyond it at front and rear, so that
        // they show on its surface.
        shape.Box({0.5f * side, 0.19f, 0}, {0.12f, 0.82f, 2.14f}, Course::kOrange);
    }
    shape.Finish(sled);
    sled.SetPosition({0, 0.6f, kSled});

    auto& box = sled.Add<BoxCollider>();
    box.size = {2, 1.2f, 2.4f};
    // The sled carries the sand's material itself, because the ground below is made as gravel and
    // the bed is a coloured field.
    box.material = MaterialOf(Ground::Sand);
    auto& body = sled.Add<RigidBody>();
    body.mass = 3000;
    body.interpolated = true;
    return body;
}

void AddGround(SceneObject& scene) {
    constexpr Color kSand{0.8f, 0.69f, 0.48f, 1};
    Course course(scene);
    course.Fence({60, 80});
    course.At({0, 0, -17}).Field({9, 17}, kSand).HazardEdges({9, 17});
    // The line is 1 m deep and begins at -8.5, where the bed of sand ends.
    course.At({0, 0, kLine}).Chequer({9, 1});
    course.At({0, 0, -12}).Arrow(3);
    for (const float side : {-1.0f, 1.0f}) {
        course.At({side * 5.3f, 0, kLine}).Block({0, 0.5f, 0}, {1.2f, 1, 1.2f}, Course::kYellow);
        for (const float z : {-12.0f, -17.0f, -22.0f}) course.Cone({side * 5.3f, 0, z});
    }
    course.At({9.5f, 0, -27}, -kForward).Board("Recovery", Course::kOrange, 0.9f);  // out of the way of who backs up
    town::AddWarehouse(course.At({15, 0, -16}, kRight), 30, "Breakdown service");
    town::AddContainers(course.At({2, 0, -33}, -kForward), 9, 4);
    town::AddContainers(course.At({-22, 0, 4}, -kRight), 6, 5);
    course.At({-12, 0, -26}, -kForward).Floodlight();
    course.Finish();
}

void Build(SceneObject& scene) {
    ChallengeScene stage(scene);
    AddCountry(scene, {70, 90}, Ground::Gravel);
    AddGround(scene);
    stage.RaiseCamera(16, 2, 10);
    ZELK_CarController& truck = stage.AddPlayer(kRecoveryTruck, {}, kForward);

    auto& recovery = scene.AddChild("Winch Recovery").Add<WinchRecoveryChallenge>();
    // The equipment comes from the truck, so the truck must have been added before.
    recovery.equipment = truck.Host().Get<WinchRecoveryEquipment>();
    recovery.load = &AddSled(scene);
    recovery.recoveryLine = &scene.AddChild("Recovery Line");
    // The same kLine places the chequers, so what is painted and what the challenge uses stay
    // together.
    recovery.recoveryLine->SetPosition(kForward * kLine);
    recovery.parkUntilThrottle = true;

    auto& hud = stage.canvas.Add<WinchRecoveryHud>();
    hud.challenge = &recovery;
    hud.status = &kit::Label(stage.plate, "");
    hud.resultNotification = &stage.banner;
    Button& retry = stage.AddRetry();
    retry.clicked.Wire(hud, &WinchRecoveryHud::Retry);
    // A second listener on the same button: a retry also turns the camera back to the sled.
    retry.clicked.Wire(stage.canvas.Add<ViewOfSled>(), &ViewOfSled::SetEnabled, true);
}

}

void content::AddWinchCard() {
    AddCard({.title = "Winch",
             .scene = "Scenes/Winch",
             .goal = "Pay out the cable and hook the sled. Reel it in across the chequered line.",
             .controls = {.keys = "{J}, {U}: cable. {G}, {H}: hook. {Comma}, {period}: boom. {N}, {M}: rear lift.",
                          .gamepad = "Hold A and B, left stick: cable. Tap B: hook.",
                          .touch = "Work the winch with its four buttons."},
             .view = {.from = {-13, 4, 7}, .at = {0, 1, -5}}},
            &Build);
}
