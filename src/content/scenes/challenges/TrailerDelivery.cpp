// A haulier's yard: hitch the trailer, swing out before the warehouse, and reverse it to the green door.
#include "challenges/trailer_delivery/DeliveryHUD.h"
#include "content/scenery/Scenery.h"
#include "content/scenery/Town.h"
#include "content/scenes/SceneKit.h"
#include "content/scenes/challenges/ChallengeScene.h"
#include "content/settings/Layers.h"
#include "engine/math/Rotation.h"
#include "engine/physics/BoxCollider.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/drivetrain/ZELK_Engine.h"
#include "vehicle/drivetrain/ZELK_Limiter.h"
#include "vehicle/trailer/ZELK_TrailerController.h"

using namespace engine;
using namespace content;
using namespace QuorvanGames::Wendmoor::TrailerDelivery;

namespace {

constexpr Vector3 kStart{0, 0, -28}, kTrailer{0, 0, -34.9f};  // the hitches are 2 m apart
constexpr Vector3 kBay{-9, 0, 12}, kBaySize{3.4f, 3, 7};      // it opens to the right
constexpr float kWall = -22;                                  // x of the warehouse: the chase camera has room before it
constexpr float kContainers = -14;                            // x of those beside the start

void AddYard(Course& course) {
    course.Fence({90, 100});
    town::AddWarehouse(course.At({kWall, 0, kBay.z}, -kRight), 42, "Goods in", Course::kGreen);
    town::AddWarehouse(course.At({20, 0, 36}), 30, "Depot");
    town::AddContainers(course.At({kContainers, 0, -26}, -kRight), 8, 1);
    town::AddContainers(course.At({38, 0, -14}, kRight), 12, 2);
    town::AddContainers(course.At({-4, 0, 40}), 5, 3);
    course.At({14, 0, -14}, kForward - kRight).Floodlight();
    course.At({40, 0, 26}, kRight).Floodlight();
    for (const float dock : {-2.0f, -1.0f, 0.0f, 1.0f, 2.0f}) {
        course.At(kBay + kForward * (dock * town::kDockSpacing), kRight);
        for (const float side : {-0.5f, 0.5f}) course.Line({side * kBaySize.x, kWall - kBay.x}, {side * kBaySize.x, kBaySize.z / 2});
    }
}

// A footway along the containers, and where lorries wait
void MarkYard(Course& course) {
    course.At({kContainers + 2, 0, -26}).Field({2, 32}, Course::kGreen).HazardEdges({3, 32});
    course.At({0, 0, -44});
    for (const float x : {-3.5f, 3.5f}) course.Line({x, 0}, {x, 44}, 0.2f);
    course.At({22, 0, -12}, kRight).Words("Lorries", 1.2f, Course::kYellow, {0, -2});
    for (float x = -14; x <= 14; x += 4) course.Line({x, 0}, {x, 15}, 0.2f, Course::kYellow);
    course.At({20, 0, 36});
    for (float x = -15; x <= 15; x += town::kDockSpacing) course.Line({x, -9}, {x, -1});
}

// White arrows lead onto a yellow line, along which one reverses.
void MarkWay(Course& course) {
    for (const float z : {-20.0f, -11.0f, -2.0f}) course.At({0, 0, z}).Arrow();
    course.At({2.5f, 0, 7}, kForward + kRight).Arrow();
    course.At({10, 0, kBay.z + 1.5f}, kRight).Arrow();
    course.At(kBay, kRight).Bay({kBaySize.x, kBaySize.z});
    for (float z = 4.5f; z < 34; z += 2) course.Line({0, z}, {0, z + 1.2f}, 0.2f, Course::kYellow);
    course.At({25, 0, kBay.z + 7}, kRight).Board("Now reverse", Course::kYellow);  // clear of the rig
    course.At({3.5f, 0, kBay.z + 7}).Board("< Bay", Course::kGreen);               // not between the bay and the cameras of a replay
    for (const float side : {-1.0f, 1.0f}) course.Cone(kBay + Vector3(kBaySize.z / 2, 0, side * (kBaySize.x / 2 + 0.6f)));
}

// Who backs up just holds the key down. With a trailer the car is so slow then that a learner's corrections come in time.
class ReversesSlowly : public Component {
public:
    static constexpr int kExecutionOrder = ZELK_Limiter::kExecutionOrder;

    void OnPhysicsStep() override {
        constexpr Vector2 kAlone{3, 9}, kTowing{2, 5};  // km/h: up to the first there is full throttle, from the second on none
        ZELK_CarController& car = *Host().Get<ZELK_CarController>();
        const Vector2 band = car.ConnectedTrailer() ? kTowing : kAlone;
        if (car.reversingNow && car.Engine()) car.Engine()->LimitFuel(1 - Fraction(band.x, band.y, car.absoluteSpeed()));
    }
};

// The HUD tells at once to reverse. This is there until the rig has turned onto the yellow line.
class FirstTheArrows : public Component {
public:
    Ref<const TrailerDeliveryChallenge> delivery;
    Ref<SceneObject> words;

    void OnFrame() override {
        constexpr float kAcross = 40;  // degrees, more than who reverses well has to turn
        const ZELK_CarController* const car = delivery->Instruction() == DeliveryInstruction::EnterBay ? delivery->TowVehicle() : nullptr;
        words->SetActive(car && AngleBetween(car->Host().Forward(), kRight) > kAcross);
    }
};

BoxCollider& AddBay(SceneObject& parent) {
    auto& bay = parent.AddChild("Parking Bay").Add<BoxCollider>();
    bay.Host().layer = kIgnoreRaycastLayer;
    bay.Host().SetPosition(kBay + kUp);
    bay.Host().SetRotation(Facing(kRight));
    bay.size = kBaySize;
    bay.trigger = true;
    return bay;
}

void Build(SceneObject& scene) {
    ChallengeScene stage(scene);
    AddCountry(scene, {100, 110});
    Course course(scene);
    AddYard(course);
    MarkYard(course);
    MarkWay(course);
    course.Finish();

    ZELK_CarController& car = stage.AddPlayer(kOffRoader, kStart, kForward);
    car.Host().Add<ReversesSlowly>();
    constexpr float kDistance = 12, kHeight = 9;  // m: the car hides neither trailer nor bay, also from ahead of who reverses
    stage.RaiseCamera(kDistance, kHeight, 30);
    ZELK_TrailerController& trailer = SceneKit::AddTrailer(scene, kTrailer, kForward);
    trailer.manualSetCameraDistanceAndHeight = true;
    trailer.TPSDistance = kDistance;
    trailer.TPSHeight = kHeight;

    auto& delivery = scene.AddChild("Trailer Delivery").Add<TrailerDeliveryChallenge>();
    delivery.SetTowVehicle(&car);
    delivery.SetTrailer(&trailer);
    delivery.SetTrailerBounds(trailer.Host().Get<BoxCollider>());
    delivery.bay = &AddBay(delivery.Host());
    delivery.targetPose = &delivery.bay->Host();
    delivery.startOnPlay = true;

    auto& hud = stage.canvas.Add<DeliveryHUD>();
    hud.challenge = &delivery;
    hud.readout = &kit::Label(stage.plate, "", kit::kStrong);
    hud.resultNotification = &stage.banner;
    auto& arrows = stage.canvas.Add<FirstTheArrows>();
    arrows.delivery = &delivery;
    arrows.words = &kit::Label(stage.plate, "First follow the arrows to the yellow line.").Host();
    hud.towRetrySpawn = &stage.MarkPose(car.Host());
    hud.trailerRetrySpawn = &stage.MarkPose(trailer.Host(), "Trailer Retry Pose");
    stage.AddRetry().clicked.Wire(hud, &DeliveryHUD::Retry);
    stage.marshal.stuck.words.gamepad = "Press LT fully to reverse, or Select to retry.";
}

}

void content::AddTrailerDeliveryCard() {
    AddCard({.title = "Trailer Delivery",
             .scene = "Scenes/TrailerDelivery",
             .goal = "Back up to hitch the trailer. Pull onto the yellow line and reverse it into the green bay.",
             .controls = {.keys = "Hold {S} to reverse. Stop with Space.",
                          .gamepad = "Press LT fully to reverse. Stop with A.",
                          .touch = "Hold the brake to reverse. Stop with P."},
             .view = {.from = {9, 3.5f, -39}, .at = {-1, 1, -29}}},
            &Build);
}
