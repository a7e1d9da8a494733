#include <string_view>

#include "camera/ZELK_Camera.h"
#include "challenges/destruction_derby/DerbyHUD.h"
#include "content/scenery/Course.h"
#include "content/scenery/Scenery.h"
#include "content/scenes/challenges/ChallengeScene.h"
#include "content/vehicles/Driver.h"
#include "engine/math/Rotation.h"
#include "engine/physics/BoxCollider.h"
#include "engine/render/MeshVisual.h"
#include "ui/hud/ZELK_UI_ModernDashboard.h"
#include "vehicle/ai/ZELK_AI.h"
#include "vehicle/ai/ZELK_AIDynamicObstacleAvoidance.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/drivetrain/ZELK_Engine.h"

using namespace engine;
using namespace content;
using namespace QuorvanGames::Wendmoor::DestructionDerby;

namespace {

constexpr float kArena = 70, kWall = 1.5f;  // m
constexpr float kGrid = 26;                 // m from the middle
constexpr float kHunt = 52;                 // m, where the rivals' ways lead
constexpr float kTorque = 650;              // N m, of the player: he gets away from a standoff at once
constexpr float kHour = 15.4f;              // h
constexpr Color kClay{0.56f, 0.42f, 0.30f, 1};

struct Rival {
    std::string_view name;
    Color paint;
};
constexpr Rival kRivals[]{{"Red Rita", {0.7f, 0.04f, 0.03f, 1}},
                          {"Lemon Lou", {0.92f, 0.72f, 0.04f, 1}},
                          {"Green Gus", {0.08f, 0.5f, 0.12f, 1}},
                          {"Violet Vi", {0.42f, 0.1f, 0.58f, 1}},
                          {"Chalky Joe", {0.86f, 0.86f, 0.83f, 1}}};
constexpr int kCars = std::size(kRivals) + 1;

// From a place on the grid to the middle. The player has place 0.
Vector3 Inward(int place) { return TurnAbout(kUp, 360.0f * static_cast<float>(place) / kCars) * kForward; }

// The stadium

void PaintFloor(Course& course) {
    course.At({}).Ring(7, 0.35f).Ring(1.2f, 1.2f).Ring(kGrid - 4, 0.2f);
    for (int place = 0; place < kCars; ++place) {
        const Color color = place == 0 ? Course::kBlue : kRivals[place - 1].paint;
        course.At(-kGrid * Inward(place), Inward(place)).Line({-1.6f, 3}, {1.6f, 3}, 0.4f, color);
        for (const float x : {-1.6f, 1.6f}) course.Line({x, -2}, {x, 3}, 0.2f, color);
    }
}

// In the frame of a side: posts and cables that catch what flies over the wall, and the chase camera, which would hop over its top.
void AddCatchFence(Course& course) {
    constexpr float kHeight = 4, kSpan = 5, kUnseen = 7;  // m
    course.Solid({0, kUnseen / 2, 0.3f}, {kArena, kUnseen, 0.6f});
    for (float x = -kArena / 2; x <= kArena / 2; x += kSpan)
        course.batch.Box({x, kHeight / 2, 0.7f}, {0.12f, kHeight, 0.12f}, Course::kSteel);
    for (const float y : {2.3f, 3.1f, 3.9f}) course.batch.Box({0, y, 0.7f}, {kArena, 0.04f, 0.04f}, Course::kSteel);
}

void AddStadium(SceneObject& scene) {
    constexpr std::string_view kSlogans[]{"Wendmoor Derby", "Hit hard", "Last car wins", "No brakes"};
    Course course(scene);
    course.Fence(Vector2(kArena), kWall);
    PaintFloor(course);
    for (int side = 0; side < 4; ++side) {
        const Quaternion turn = TurnAbout(kUp, 90.0f * static_cast<float>(side));
        const auto at = [&](float x, float beyond) -> Course& {
            return course.At(turn * Vector3(x, 0, kArena / 2 + beyond), turn * kForward);
        };
        AddCatchFence(at(0, 0));
        for (const float x : {-22.5f, 22.5f}) at(x, 2.5f).Grandstand(24, 9);
        at(0, 4).Grandstand(19, 4);
        at(0, 3).Gate(19.6f, 8, kSlogans[side], side % 2 ? Course::kYellow : Course::kRed);
        const Vector3 corner = turn * Vector3(1, 0, 1);
        course.At(corner * (kArena / 2 + 4), corner).Floodlight(17);
    }
    course.Finish();
}

void AddFloor(SceneObject& scene) {
    SceneObject& floor = AddCountry(scene, Vector2(kArena), Ground::Gravel);
    floor.Get<MeshVisual>()->OwnMaterial(0)->Set("_BaseColor", kClay);
}

// The match

ZELK_AI& AddRival(ChallengeScene& stage, int place) {
    const Rival& rival = kRivals[place - 1];
    ZELK_CarController& car = stage.AddOther(kSedan, -kGrid * Inward(place), Inward(place), "Arcade", rival.paint);
    car.Host().name = rival.name;
    AddDriver(car);
    ZELK_AI& driver = *car.Host().FindBelow<ZELK_AI>();
    driver.behaviour = ZELK_AI::BehaviourType::ChaseTarget;
    driver.agressiveness = 3;
    driver.maxBrake = 0.25f;  // too little to brake for a turn, which would hold him at 25 km/h
    driver.Host().Get<ZELK_AIDynamicObstacleAvoidance>()->SetEnabled(false);  // it would swerve round its prey
    return driver;
}

// The rivals find their ways on this, just below the floor. It keeps off the wall: who drives after a car along it would run his nose
// into it time and again.
BoxCollider& AddHuntingGround(SceneObject& scene) {
    auto& ground = scene.AddChild("Hunting Ground").Add<BoxCollider>();
    ground.center.y = -0.52f;
    ground.size = {kHunt, 1, kHunt};
    return ground;
}

DerbyMatch& AddMatch(ChallengeScene& stage) {
    auto& match = stage.scene.AddChild("Derby Match").Add<DerbyMatch>();
    // A blow at 60 km/h does three times as much as one at 20, so that a run-up pays; shoving does nothing.
    // The hardest one leaves half a car, and the rivals don't wreck each other before time is up: who only stands and waits would win.
    match.settings =
        std::make_shared<DerbySettings>(DerbySettings{.minimumImpulse = 2500, .fullDamageImpulse = 22000, .maximumDamage = 0.5f});
    match.arenaFloor = &AddHuntingGround(stage.scene);
    match.player = &stage.AddPlayer(kSedan, -kGrid * Inward(0), Inward(0), "Arcade");
    match.player->Host().name = "You";
    match.player->Host().FindBelow<ZELK_Engine>(Inactive::Include)->maximumTorqueAsNM = kTorque;
    for (int place = 1; place < kCars; ++place) match.rivals.push_back(&AddRival(stage, place));
    return match;
}

void AddFeedback(ChallengeScene& stage, DerbyHUD& hud) {
    SceneObject& panel = kit::Column(stage.plate, "Feedback", 4);
    hud.feedbackPanel = &panel;
    hud.pointsGain = &kit::Label(panel, "", kit::kHeading.In(kit::kGood));
    hud.knockoutFeed = &kit::Label(panel, "", kit::kStrong.In(kit::kAccent));
}

void AddHud(ChallengeScene& stage, DerbyMatch& match) {
    auto& hud = stage.canvas.Add<DerbyHUD>();
    hud.match = &match;
    hud.resultNotification = &stage.banner;
    hud.status = &kit::Label(stage.plate, "", kit::kStrong.Sized(20));

    SceneObject& figures = kit::Row(stage.plate, "Figures", 0);
    const auto figure = [&](std::string_view caption, float width) {
        SceneObject& column = kit::Column(figures, std::string(caption), 0);
        kit::Fix(column, {width, -1});
        kit::Label(column, caption, kit::kCaption).style.wrap = false;
        Text& value = kit::Label(column, "", kit::kHeading);
        value.style.wrap = false;
        return &value;
    };
    hud.timer = figure("Time", 96);
    hud.score = figure("Score", 82);
    hud.rivals = figure("Rivals", 98);
    hud.integrity = figure("Car", 84);
    hud.integrityBar = &kit::Bar(stage.plate, "Integrity", kit::kGood);
    AddFeedback(stage, hud);
    hud.retry = &stage.AddRetry();
    hud.pauseWhileOpen = stage.dashboard.settings;
    stage.dashboard.damagePercentText->Host().Parent()->SetActive(false);  // it counts more than blows: two figures for one car
}

void Build(SceneObject& scene) {
    ChallengeScene stage(scene, kHour);
    AddFloor(scene);
    DerbyMatch& match = AddMatch(stage);
    AddStadium(scene);
    AddHud(stage, match);
    stage.RaiseCamera(8.5f, 2.8f, 13);  // to see who comes from the side
    scene.FindBelow<ZELK_Camera>(Inactive::Include)->TPSAutoReverse = false;
    stage.marshal.stuck = {
        3, {"Only speed hurts: hold {S}, then ram.", "Only speed hurts: hold LT, then ram.", "Only speed hurts: back off, then ram."}};
}

}

void content::AddDerbyCard() {
    AddCard(
        {.title = "Derby",
         .scene = "Scenes/Derby",
         .goal = "Five rivals, ninety seconds. The last car running wins, or else the most points. Once you have points, save your car.",
         .controls = {"Only speed hurts: hold {S} to back off for a run-up.", "Only speed hurts: hold LT to back off for a run-up.",
                      "Only speed hurts: hold the brake to back off for a run-up."},
         .view = {{-27.5f, 1.9f, 8.5f}, {0, 1.5f, 27}, 36}},
        &Build);
}
