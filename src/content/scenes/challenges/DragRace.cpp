/*
 * Builds a 400 m drag strip with two lanes, a light tree, the player's car and the race that ties
 * them together, and registers it as a card. Build paints everything through one Course and
 * finishes it, then sets the car down, and takes the race's poses from where the car stands.
 * Lights and HUD come last because both keep a pointer to the race. The paint, signs, stands and
 * tree derive their places from kStart, so moving it shifts them along with the car.
 */
#include <array>
#include <string>

#include "challenges/drag_racing/DragRaceHUD.h"
#include "challenges/drag_racing/DragRaceLights.h"
#include "content/materials/Materials.h"
#include "content/scenery/Building.h"
#include "content/scenery/Course.h"
#include "content/scenery/Scenery.h"
#include "content/scenes/challenges/ChallengeScene.h"
#include "content/shape/MeshBuilder.h"
#include "engine/core/World.h"
#include "engine/math/Rotation.h"
#include "engine/render/MeshVisual.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/drivetrain/ZELK_Axle.h"
#include "vehicle/drivetrain/ZELK_Nos.h"

using namespace engine;
using namespace content;
using namespace QuorvanGames::Wendmoor::DragRacing;

namespace {

// Metres. The strip runs along z; lane A is the left one.
constexpr Vector2 kStrip{25, 880};
constexpr float kLaneMiddle = 5, kLaneWidth = 9, kLength = 400;
constexpr float kStart = -410;
constexpr float kRollout = 0.4f;  // from where a car is set down to the start
constexpr float kNose = 2.12f;    // the car is timed by its middle: the lines are painted where its nose is then
// Gives -407.88 and -7.88. The car is set down with its middle at -410.4 and its nose at -408.28,
// so 0.4 m short of the paint.
constexpr float kStartPaint = kStart + kNose, kFinishPaint = kStartPaint + kLength;
constexpr float kVerge = kStrip.x / 2 + 0.6f;
constexpr float kHour = 14.8f;  // h

constexpr Color kRubber{0.17f, 0.17f, 0.18f, 1}, kPrepared{0.27f, 0.27f, 0.28f, 1};

// The strip

void PaintLane(Course& course, float x, std::string_view name) {
    constexpr float kEdge = kLaneWidth / 2, kBox = 5.6f, kTrack = 0.77f;
    // From here on z = 0 is the start paint. A field is placed by its middle, hence the half
    // length to make it run from start to finish.
    course.At({x, 0, kStartPaint}).Field({kLaneWidth, kLength}, kPrepared, {0, kLength / 2});
    for (const float side : {-1.0f, 1.0f}) {
        course.Line({side * kEdge, -16}, {side * kEdge, kLength});
        // The rubber of many launches
        course.batch.Flat(std::array{Vector3(side * kTrack - 0.28f, 0.008f, 0), Vector3(side * kTrack, 0.008f, 120),
                                     Vector3(side * kTrack + 0.28f, 0.008f, 0)},
                          kRubber);
        course.Line({side * 1.5f, -kBox}, {side * 1.5f, 0}, 0.15f, Course::kYellow);
    }
    course.Line({-1.5f, -kBox}, {1.5f, -kBox}, 0.15f, Course::kYellow).Field({kLaneWidth, 0.4f}, Course::kWhite, {0, 0.2f}, 3);
    course.Words(name, 3, Course::kWhite, {0, 7});
}

// Stripes on the median and flags on the walls tell the speed.
void AddSpeedMarks(Course& course) {
    constexpr Color kFlags[]{Course::kRed, Course::kYellow, Course::kBlue};
    constexpr float kPole = 7.5f, kFlag = 3;  // m: the flags hang above the cameras that a replay has beside the strip
    for (int metres = 20; metres < kLength; metres += 10) {
        course.At({0, 0, kStartPaint + static_cast<float>(metres)}).Field({0.5f, 4}, Course::kYellow);
        if (metres % 20 != 0) continue;
        for (const float side : {-1.0f, 1.0f}) {
            course.batch.Box({side * kVerge, kPole / 2, 0}, {0.08f, kPole, 0.08f}, Course::kSteel);
            // The flag hangs outward from the pole, away from the strip, with its top level with
            // the pole's: it spans heights 4.5 to 7.5 m. The colour goes round by threes: 20 m
            // gives yellow, 40 blue, 60 red.
            course.batch.Box({side * (kVerge + 0.45f), kPole - kFlag / 2, 0}, {0.8f, kFlag, 0.03f},
                             kFlags[metres / 20 % std::size(kFlags)]);
        }
    }
}

void AddSigns(Course& course) {
    course.At({0, 0, kStartPaint + 45}).Gate(2 * kVerge, 6, "Wendmoor Dragway", Course::kRed);
    for (const int metres : {100, 200, 300})
        for (const float side : {-1.0f, 1.0f})
            course.At({side * (kVerge + 3), 0, kStartPaint + static_cast<float>(metres) - 1})
                .Board(std::to_string(metres), Course::kWhite, 1);

    course.At({0, 0, kFinishPaint + 2}).Chequer({kStrip.x, 4}).Gate(2 * kVerge, 6, "Finish", Course::kGreen);
    constexpr int kSquares = 26;  // of a metre, over the whole gate
    for (int i = 0; i < kSquares; ++i)
        for (int row = 0; row < 2; ++row)
            course.batch.Box({static_cast<float>(i) - (kSquares - 1) / 2.0f, 7.7f + static_cast<float>(row), 0}, {1, 1, 0.2f},
                             (i + row) % 2 ? Course::kBlack : Course::kWhite);

    for (const float metres : {110.0f, 230.0f}) course.At({0, 0, kFinishPaint + metres}).Gate(2 * kVerge, 6, "Brake", Course::kYellow);
    // The hazard field is 80 m long about z = 400 and so ends with the strip at 440.
    course.At({0, 0, kStrip.y / 2 - 40}).HazardEdges({kStrip.x, 80}).Words("Stop", 4, Course::kYellow);
}

// Stacks the tower from the ground: a 4 m base, then two storeys of 3 m each, a 1 m red slab under
// 2 m of wall. That is why the storeys start at 4 and 7, the roof slab sits on 10 and the mast
// starts at 10.4.
void AddTower(Course& course, Vector3 ground) {
    course.At(ground).Block({0, 2, 0}, {7, 4, 10}, Course::kWhite);
    for (const float y : {4.0f, 7.0f}) {
        course.batch.Box({0, y + 0.5f, 0}, {8, 1, 11}, Course::kRed);
        const Building storey{course.batch, kUp * (y + 1), {7.6f, 2, 10.6f}, Course::kWhite};
        storey.AddWalls();
        for (const Building::Side side : Building::kSides)
            storey.Wall(side).Patch({0, 1}, {storey.Wall(side).width - 0.4f, 1.8f}, With(Pattern::LitWindow, Course::kWhite));
    }
    course.batch.Box({0, 10.2f, 0}, {9, 0.4f, 12}, Course::kWhite);
    course.batch.Box({2, 12.4f, 0}, {0.1f, 4, 0.1f}, Course::kSteel);
}

void AddStands(Course& course) {
    constexpr float kWidth = 36;
    AddTower(course, {kVerge + 7, 0, kStartPaint + 26});
    for (const float side : {-1.0f, 1.0f}) {
        // The tower stands on the right at 26 m, where the first stand would be, so on that side
        // this one moves to 132 m. Stands are 36 m wide at a spacing of 40, which leaves gaps of 4
        // m.
        for (const float metres : {side < 0 ? 12.0f : 132.0f, 52.0f, 92.0f, kLength - 22})
            course.At({side * (kVerge + 6), 0, kStartPaint + metres}, side * kRight).Grandstand(kWidth);
        // Starts at 72 m, in the gap between the stands at 52 and 92, and goes on past the finish
        // to 472 m to light the braking stretch.
        for (float metres = 72; metres < kLength + 100; metres += 80)
            course.At({side * (kVerge + 4), 0, kStartPaint + metres}, side * kRight).Floodlight();
    }
}

// The light tree, between the lanes

constexpr Vector3 kTree{0, 0, kStartPaint + 12};  // not behind the buttons of a phone
// The five lamps of a lane hang at 2.7, 2.2, 1.7, 1.2 and 0.7 m. AddTreePost sizes the board by
// the same numbers, so both change together.
constexpr float kLampPitch = 0.5f, kTopLamp = 2.7f;

void AddTreePost(Course& course) {
    course.At(kTree).Block({0, kTopLamp / 2, 0.2f}, {0.16f, kTopLamp, 0.16f}, Course::kSteel);
    course.batch.Box({0, kTopLamp - 2 * kLampPitch, 0.1f}, {1.2f, 5 * kLampPitch + 0.15f, 0.14f}, Course::kBlack);
    course.batch.Box({0, 0.15f, 0.2f}, {0.7f, 0.3f, 0.7f}, Course::kYellow);
}

std::shared_ptr<Material> Lit(Color color) {
    std::shared_ptr<Material> lamp = Lens(color);
    lamp->Set("_EmissionColor", color);
    lamp->Set("_EMISSION", 1.6f);
    return lamp;
}

void AddLights(SceneObject& scene, DragRaceChallenge& race, int lane) {
    SceneObject& tree = scene.AddChild(lane == 0 ? "Lights A" : "Lights B");
    // Lanes A and B hang 0.29 m left and right of the post; with bulbs 0.44 m wide the columns
    // stay about 0.14 m apart.
    tree.SetPosition(kTree + kRight * (lane == 0 ? -0.29f : 0.29f));
    auto& lights = tree.Add<DragRaceLights>();
    lights.challenge = &race;
    lights.laneIndex = lane;
    lights.off = Plain({0.2f, 0.19f, 0.17f, 1}, 0.3f);
    lights.amber = Lit({1, 0.5f, 0.02f, 1});
    lights.green = Lit({0.05f, 1, 0.2f, 1});
    lights.red = Lit({1, 0.04f, 0.02f, 1});

    MeshBuilder bulb;
    bulb.Pebble(0, {}, {0.44f, 0.44f, 0.2f}, 1);
    // The mesh is built once and captured, so the five lamps use the same one. Row 0 is the top,
    // and each lamp starts with the dark material.
    const auto lamp = [&, mesh = bulb.Finish()](float row) {
        auto& visual = tree.AddChild("Lamp").Add<MeshVisual>();
        visual.Host().SetLocalPosition(kUp * (kTopLamp - row * kLampPitch));
        visual.mesh = mesh;
        visual.materials = {lights.off};
        return &visual;
    };
    lights.amberLights = {lamp(0), lamp(1), lamp(2)};
    lights.greenLight = lamp(3);
    lights.redLight = lamp(4);
}

// The race

// The HUD calls for the Shift key, which elsewhere fires the nitrous; here the car has none.
class ShiftKey : public Component {
public:
    // Must be set before the first press, as OnPointerDown uses it without a test.
    Ref<ZELK_Gearbox> gearbox;

    void OnPointerDown(PointerEvent&) override { gearbox->ShiftUp(); }
};

ZELK_CarController& AddDragster(ChallengeScene& stage) {
    constexpr float kSteerAngle = 3;  // degrees; with more, one tap at full throttle would turn it out of its lane
    ZELK_CarController& car = stage.AddPlayer(kCoupe, {-kLaneMiddle, 0, kStart - kRollout}, kForward, "Race");
    car.Host().Each<ZELK_Axle>([](ZELK_Axle& axle) { axle.maxSteerAngle = kSteerAngle; }, Inactive::Include);
    // Removes the whole object that holds the nitrous, at once, so that Shift is free for the
    // gearbox.
    World::DestroyNow(&car.Host().FindBelow<ZELK_Nos>()->Host());
    SceneObject& key = kit::Group(stage.screen, "Shift Key");
    key.Add<ShiftKey>().gearbox = car.Gearbox();
    kit::Bind(key, {.key = "leftShift"});
    return car;
}

DragRaceChallenge& AddRace(ChallengeScene& stage, ZELK_CarController& car) {
    // Starts from a pose marked at the car and shifts it in world axes. The car must therefore
    // still stand where AddDragster put it. The offsets for lane B are 10 m to the right, from x =
    // -5 to 5.
    const auto mark = [&](std::string name, Vector3 fromCar) {
        SceneObject& pose = stage.MarkPose(car.Host(), std::move(name));
        pose.SetPosition(pose.Position() + fromCar);
        return &pose;
    };
    auto& race = stage.scene.AddChild("Drag Race").Add<DragRaceChallenge>();
    race.SetVehicle(&car);
    race.laneLength = kLength;
    race.laneHalfWidth = kLaneWidth / 2;
    // 0.4 m ahead of the car's middle gives z = -410, which is kStart; a retry pose stays at
    // -410.4.
    race.startLine = mark("Start Line A", {0, 0, kRollout});
    race.retrySpawn = mark("Retry Pose A", {});
    race.secondStartLine = mark("Start Line B", {2 * kLaneMiddle, 0, kRollout});
    race.secondRetrySpawn = mark("Retry Pose B", {2 * kLaneMiddle, 0, 0});
    return race;
}

void AddHud(ChallengeScene& stage, DragRaceChallenge& race) {
    auto& hud = stage.canvas.Add<DragRaceHUD>();
    hud.challenge = &race;
    hud.resultNotification = &stage.banner;
    hud.raceTitle = &kit::Label(stage.plate, "400 m", kit::kCaption);
    hud.status = &kit::Label(stage.plate, "", kit::kStrong);
    hud.progressFill = &kit::Bar(stage.plate, "Progress");
    hud.controls = &kit::Label(stage.plate, "Don't steer. Shift up when told.");
    hud.retryButton = &stage.AddRetry();
    hud.laneSwitchButton = &stage.AddAction("Use Lane B", Sign::Car, {"x", "leftStickPress"});
}

void Build(SceneObject& scene) {
    ChallengeScene stage(scene, kHour);
    AddCountry(scene, {60, kStrip.y + 20});
    Course course(scene);
    course.Fence(kStrip, 1.1f);
    PaintLane(course, -kLaneMiddle, "A");
    PaintLane(course, kLaneMiddle, "B");
    AddSpeedMarks(course);
    AddSigns(course);
    AddStands(course);
    AddTreePost(course);
    course.Finish();

    DragRaceChallenge& race = AddRace(stage, AddDragster(stage));
    for (const int lane : {0, 1}) AddLights(scene, race, lane);
    AddHud(stage, race);

    // Across the lane there is no way back into the staging box.
    constexpr float kAcross = 45, kPatience = 5;  // degrees; s, longer than the countdown
    // With the throttle alone counting, a driver who holds the brake in the box is not told that
    // he is stuck.
    stage.marshal.brakeReverses = false;
    stage.marshal.stuck.patience = stage.marshal.lost.patience = kPatience;
    stage.marshal.isLost = [](const ZELK_CarController& car) { return AngleBetween(car.Host().Forward(), kForward) > kAcross; };
}

}

// The three control texts are for keys, gamepad and touch, in that order. They must be kept in
// step with the bindings in AddDragster and AddHud.
void content::AddDragRaceCard() {
    AddCard({.title = "Drag Race",
             .scene = "Scenes/DragRace",
             .goal = "400 metres from a standing start, without aids. Go at green, don't steer off the line, and shift by hand when told.",
             .controls = {"Space starts the lights, Shift shifts up, {X} changes lanes.", "A starts the lights, RB shifts up.",
                          "A pedal starts the lights, + shifts up."},
             .view = {{-8.6f, 1.3f, kStart - 8.5f}, {-1.9f, 1.9f, kStart + 8}, 38}},
            &Build);
}
