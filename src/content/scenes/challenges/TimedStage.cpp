// A rally stage: up the hill on asphalt, over it on gravel, and down past a hamlet to where it began.
#include "content/scenes/challenges/TimedStage.h"

#include <cmath>

#include "challenges/timed_stage/TimedStageHUD.h"
#include "content/scenery/Course.h"
#include "content/scenery/Land.h"
#include "content/scenery/RoadLine.h"
#include "content/scenery/Scenery.h"
#include "content/scenery/Tick.h"
#include "content/scenes/SceneKit.h"
#include "content/scenes/challenges/ChallengeScene.h"
#include "engine/math/Rotation.h"
#include "vehicle/car/ZELK_CarController.h"

using namespace engine;
using namespace content;
using namespace QuorvanGames::Wendmoor::TimedStage;

namespace {

constexpr Vector2 kSize{500, 600};  // m
// The first four points lie in line at x = -160 and height 0: this is the level straight that
// carries the start, the finish and the arena.
constexpr Vector3 kRoad[]{{-160, 0, -150}, {-160, 0, -100},   {-160, 0, -50}, {-160, 0, 0},    {-158, 0.5f, 50}, {-130, 2, 90},
                          {-140, 4, 140},  {-130, 6, 195},    {-80, 8, 210},  {-45, 11, 170},  {-45, 13, 120},   {-10, 15, 85},
                          {35, 16, 105},   {55, 15, 155},     {100, 13, 185}, {150, 11, 160},  {160, 9, 105},    {125, 7, 60},
                          {105, 6, 10},    {140, 5, -35},     {160, 4, -90},  {140, 3, -145},  {90, 2, -155},    {50, 1.5f, -120},
                          {0, 1, -125},    {-25, 0.5f, -170}, {-65, 0, -215}, {-120, 0, -230}, {-158, 0, -200}};

// m along the road, which is a ring: the finish lies behind the start, and the straight is its run-off.
constexpr float kFinish = 20, kGrid = 55, kStart = 72, kCheckpoints[]{300, 530, 735, 990, 1220};
// Metres along the road, like the gates: the checkpoints at 530 and 735 fall on gravel, the other
// three on asphalt.
constexpr Stretch kGravel{400, 930};

constexpr float kGateWidth = 13.6f, kArenaWidth = 15.4f, kGateHeight = 5;  // m: the posts stand behind rails and barriers

// Draws a gate and sets its component on the same spot of the road. The course is left standing
// there, so the chequers that the caller draws next lie under the gate.
TimedStageGate& AddGate(SceneObject& scene, Course& course, float along, const std::string& name, Color color, float width = kGateWidth) {
    const RoadLine::RoadSample place = TimedStageRoad().At(along);
    course.At(place.position, place.forward).Gate(width, kGateHeight, name, color);
    auto& gate = scene.AddChild(name).Add<TimedStageGate>();
    gate.width = width;
    gate.Host().SetPosition(place.position + kUp * 2.0f);
    gate.Host().SetRotation(Facing(place.forward));
    return gate;
}

// The list of checkpoints must be filled in the order of kCheckpoints, since NextGate looks up a
// gate by the number of those passed.
void AddGates(SceneObject& scene, Course& course, TimedStageChallenge& challenge) {
    challenge.startGate = &AddGate(scene, course, kStart, "Start", Course::kGreen, kArenaWidth);
    course.Chequer({2 * kRoadEdge, 1});
    challenge.finishGate = &AddGate(scene, course, kFinish, "Finish", Course::kRed, kArenaWidth);
    course.Chequer({2 * kRoadEdge, 2});
    for (const float along : kCheckpoints) {
        const int number = challenge.CheckpointCount() + 1;
        TimedStageGate& gate = AddGate(scene, course, along, "Checkpoint " + std::to_string(number), Course::kYellow);
        challenge.checkpoints.push_back(&gate);
        // The tick sits 1.2 m above the top of the gate. Its condition keeps a number of its own:
        // that of checkpoint 3 holds from the third pass on.
        AddTick(scene, TimedStageRoad().At(along).position + kUp * (kGateHeight + 1.2f), gate.Host().Forward(), 2.2f,
                [stage = Ref<TimedStageChallenge>(&challenge), number] { return stage->CheckpointsPassed() >= number; });
    }
}

// m along the road
std::optional<float> NextGate(const TimedStageChallenge& stage) {
    // With two of five passed, the next gate is kCheckpoints[2] at 735 m; with all five it is the
    // finish at 20 m. A stage that neither waits nor runs has none.
    if (stage.State() == StageState::Waiting) return kStart;
    if (stage.State() != StageState::Running) return {};
    const int passed = stage.CheckpointsPassed();
    return passed < stage.CheckpointCount() ? kCheckpoints[passed] : kFinish;
}

// The marshal gets a function that answers with the road's direction at the car once the car is
// more than 8 m past the next gate, and with nothing otherwise.
void TellWhoMissedAGate(Marshal& marshal, const TimedStageChallenge& challenge) {
    marshal.WatchGates([stage = Ref<const TimedStageChallenge>(&challenge)](const ZELK_CarController& car) -> std::optional<Vector3> {
        constexpr float kBeyond = 8;  // m along the road
        const std::optional<float> gate = stage ? NextGate(*stage) : std::nullopt;
        if (!gate) return {};
        const RoadLine& road = TimedStageRoad();
        const float here = road.NearestTo(car.Host().Position());
        // Near the finish the plain difference misleads. On a ring of 1500 m, a car at 1480 is
        // 1460 from the finish at 20, which wraps to -40: it is still before the gate. So a car
        // over half a ring beyond a gate counts as coming up to it.
        return std::remainder(here - *gate, road.Length()) > kBeyond ? std::optional(road.At(here).forward) : std::nullopt;
    });
}

void AddBoards(Course& course) {
    constexpr float kLeft = 9, kAhead = 45;  // m
    const auto board = [&](float along, std::string_view words, Color color) {
        const RoadLine::RoadSample place = TimedStageRoad().At(along);
        course.At(place.position - place.right * kLeft, place.forward).Board(words, color);
    };
    // Either change of surface is announced 45 m ahead, so at 355 and at 885 m.
    board(kGravel.from - kAhead, "Gravel", Course::kOrange);
    board(kGravel.to - kAhead, "Asphalt", Course::kBlue);
    // 100 m before the finish would be -80; adding the length of the ring gives the same place as
    // a positive distance.
    board(TimedStageRoad().Length() + kFinish - 100, "Finish 100", Course::kRed);
}

// Stands on both sides of the straight, from the finish to beyond the start
void AddArena(SceneObject& scene, Course& course, const Yard& yard) {
    // The corners of a yard hold x and z, so y means z here. The middle comes to (-160, -90), the
    // size to 40 by 100.
    const Vector2 middle = (yard.low + yard.high) / 2.0f, size = yard.high - yard.low;
    SceneKit::AddBlock(scene, {middle.x, -0.52f, middle.y}, {size.x, 1, size.y}, Ground::Gravel);
    for (const float side : {-1.0f, 1.0f}) {
        const auto at = [&](float out, float z) { return Vector3(middle.x + side * out, 0, z); };
        // The barrier begins 13 m out, 12 m before the yard, closes in to 8 m and then runs along
        // the straight.
        course.Barrier(std::array{at(13, yard.low.y - 12), at(8, yard.low.y + 4), at(8, yard.high.y - 4)});
        for (const float z : {-32.0f, 0.0f, 32.0f}) course.At(at(11, middle.y + z), kRight * side).Grandstand(26, 5);
    }
}

void AddLandscape(SceneObject& scene, const Yard& arena) {
    const RoadLine& road = TimedStageRoad();
    const Land land(kSize, road, {arena}, {{{-5, 140}, 26, Patch::Gravel}, {{105, 130}, 28, Patch::Sand}});
    land.AddGround(scene);
    land.AddHorizon(scene);
    AddRoad(scene, road, land, kGravel);
    AddRoadside(scene, road);
    // The hamlet is built before the woods, which take what it returns.
    AddWoods(scene, land, AddHamlet(scene, land, {35, -70}, road, {90, -150}));
}

void Build(SceneObject& scene) {
    constexpr Yard kArena{{-180, -140}, {-140, -40}};
    ChallengeScene stage(scene);
    AddLandscape(scene, kArena);
    auto& challenge = scene.AddChild("Timed Stage").Add<TimedStageChallenge>();

    Course course(scene);
    AddGates(scene, course, challenge);
    AddBoards(course);
    AddArena(scene, course, kArena);
    course.Finish();

    // 55 m lies between the finish at 20 and the start at 72, so the car has 17 m to the start and
    // does not cross the finish first.
    const RoadLine::RoadSample grid = TimedStageRoad().At(kGrid);
    ZELK_CarController& car = stage.AddPlayer(kCoupe, grid.position, grid.forward);
    stage.RaiseCamera(6.5f, 2.2f, 8);
    challenge.SetVehicle(&car);
    TellWhoMissedAGate(stage.marshal, challenge);

    auto& hud = stage.canvas.Add<TimedStageHUD>();
    hud.challenge = &challenge;
    hud.resultNotification = &stage.banner;
    hud.timeText = &kit::Label(stage.plate, "", kit::kFigure, "Time");
    hud.statusText = &kit::Label(stage.plate, "", kit::kStrong, "Status");
    hud.retrySpawn = &stage.MarkPose(car.Host());
    stage.AddRetry().clicked.Wire(hud, &TimedStageHUD::Retry);
}

}

// The road is built at the first call and kept until the program ends, so that callers share one
// object and their references stay valid.
const RoadLine& content::TimedStageRoad() {
    static const RoadLine road(kRoad);
    return road;
}

void content::AddTimedStageCard() {
    constexpr std::string_view kAdvice = "Brake early on the gravel. Turn back for a missed gate.";
    AddCard({.title = "Timed Stage",
             .scene = "Scenes/TimedStage",
             .goal = "Race the clock over the hill, on asphalt and gravel. Pass the five checkpoints in their order.",
             .controls = {kAdvice, kAdvice, kAdvice},
             .view = {{-156.5f, 2.2f, -106}, {-161, 2.4f, -80}, 42}},
            &Build);
}
