/*
 * Lays out a fenced yard in which five lanes fan out from the start, each to its own way of
 * wrecking a car, with piles of boxes between some of them and a repair bay beyond. Build draws
 * the ground's markings and fixed scenery through one Course and finishes it before it adds
 * machines, boxes and cars. The player's starting pose is marked once, and both the portal at the
 * far end and the retry button carry the car back to it.
 */
#include "content/scenes/CrashYard.h"

#include "challenges/demo/ZELK_Prop.h"
#include "challenges/demo/ZELK_TransportOnTrigger.h"
#include "content/scenery/Course.h"
#include "content/scenery/Scenery.h"
#include "content/scenes/Stations.h"
#include "content/scenes/challenges/ChallengeScene.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/RigidBody.h"
#include "vehicle/ZELK.h"
#include "vehicle/car/ZELK_CarController.h"

using namespace engine;
using namespace content;

namespace {

constexpr Vector2 kYard{140, 160};  // m
constexpr Vector3 kStart{0, 0, -48};
constexpr float kLine = 6;  // m along z, where the lanes have what they lead to

class BackToStart : public Component {
public:
    Ref<SceneObject> start;

    // Does nothing during a replay, which would otherwise have the car moved under it.
    void Go() {
        if (!ZELK::IsReplayActive()) ZELK::Transport(start->Position(), start->Rotation());
    }
};

// They fan out from the start.
void MarkLanes(Course& course) {
    // From left to right, as Build sets up what they lead to: the wall two spacings to the left,
    // the spikes two to the right. A change of order here must be made there too.
    constexpr const char* kNames[]{"Wall", "Hammer", "Press", "Shredder", "Spikes"};
    constexpr float kBegin = -28;  // m along z
    course.At(kStart).Bay({4, 7}, Course::kOrange);
    float x = -2 * kMachineSpacing;
    for (const char* name : kNames) {
        const Vector3 begin(x, 0, kBegin), fork = kStart + kForward * 4.0f, way = glm::normalize(begin - fork);
        course.At(begin).Lane({6.7f, kLine - 8 - kBegin}, Course::kYellow).Words(name, 0.75f, Course::kWhite, {0, 9});
        // Arrows stand 8 m apart from 12 m past the fork and stop 3 m before the lane. The middle
        // lane begins 16 m from the fork and gets one, as 12 is below 13 but 20 is not.
        for (float along = 12; along < glm::distance(begin, fork) - 3; along += 8) course.At(fork + way * along, way).Arrow(3);
        x += kMachineSpacing;
    }
}

void AddWall(Course& course, Vector3 ground) {
    // The block is 1.5 m deep and centred 0.75 m back, so its front lies on `ground`.
    course.At(ground).HazardEdges({7, 16}).Block({0, 1.25f, 0.75f}, {7, 2.5f, 1.5f}, Course::kConcrete);
    // Fourteen stripes of 0.5 m cover the 7 m of the wall, centred from -3.25 to 3.25 m. They use
    // the frame set by At above, so they must come before the gate moves it.
    for (int i = 0; i < 14; ++i)
        course.batch.Box({static_cast<float>(i) / 2 - 3.25f, 1, 0}, {0.5f, 0.6f, 0.06f}, i % 2 ? Course::kBlack : Course::kYellow);
    course.At(ground - kForward).Gate(7.4f, 4.6f, "Wall", Course::kYellow);
}

// A pyramid of boxes. They stay where they fall: a replay can only show what is still there.
void AddBoxes(SceneObject& scene, Vector3 ground) {
    constexpr int kRows = 3;
    constexpr float kEdge = 0.9f;  // m
    constexpr Color kCardboard{0.68f, 0.52f, 0.33f, 1};
    for (int row = 0; row < kRows; ++row)
        for (int i = 0; i < kRows - row; ++i) {
            SceneObject& box = scene.AddChild("Box " + std::to_string(scene.Children().size()));  // for clips of a replay, too
            StaticBatch look;
            look.StandAt({});
            look.Box({}, Vector3(kEdge), kCardboard);
            // The white band is 0.01 m larger than the box, so that the two surfaces don't flicker
            // in one plane.
            look.Box({}, {0.12f, kEdge + 0.01f, kEdge + 0.01f}, Course::kWhite);
            look.Finish(box);
            // Counted in edges of a box: rows of three, two and one, 1.1 apart, so 0.09 m stay
            // free between neighbours. The lowest row stands at -0.99, 0 and 0.99 m.
            box.SetPosition(ground +
                            Vector3(1.1f * (static_cast<float>(2 * i + row + 1 - kRows) / 2), static_cast<float>(row) + 0.5f, 0) * kEdge);
            auto& collider = box.Add<BoxCollider>();
            collider.size = Vector3(kEdge);
            collider.material = MaterialOf(Ground::Asphalt);
            box.Add<RigidBody>().mass = 15;
            box.Add<ZELK_Prop>().destroyAfterCollision = 0;
        }
}

void Build(SceneObject& scene) {
    ChallengeScene stage(scene);
    stage.RaiseCamera(7.5f, 3, 13);  // to look over the press, too
    AddCountry(scene, kYard);
    Course course(scene);
    course.Fence(kYard);
    MarkLanes(course);
    AddWall(course, {-2 * kMachineSpacing, 0, kLine});
    for (const float x : {-32.0f, 32.0f}) course.At({x, 0, kYard.y / 2 + 3}).Grandstand(36);
    for (const float x : {-1.0f, 1.0f})
        for (const float z : {-1.0f, 1.0f}) course.At({x * (kYard.x / 2 + 2), 0, z * (kYard.y / 2 + 2)}, {x, 0, z}).Floodlight(22);
    course.Finish();

    AddCrashMachines(scene, {0, 0, kLine}, kForward);
    AddSpikes(scene, {2 * kMachineSpacing, 0, kLine}, kForward);
    for (const float x : {-0.5f, 0.5f}) AddBoxes(scene, {x * kMachineSpacing, 0, kLine});
    AddRepairBay(scene, {0, 0, 42}, kForward);
    stage.AddOther(kSedan, {-kMachineSpacing, 0, 42}, kRight).SetCanControl(false);
    stage.AddOther(kMinibus, {kMachineSpacing, 0, 42}, -kRight).SetCanControl(false);

    SceneObject& start = stage.MarkPose(stage.AddPlayer(kSedan, kStart, kForward).Host());
    AddPortal(scene, {0, 0, 66}, kForward, "To the start").Add<ZELK_TransportOnTrigger>().transportToHere = &start;
    auto& back = stage.canvas.Add<BackToStart>();
    back.start = &start;
    stage.AddRetry().clicked.Wire(back, &BackToStart::Go);
    kit::Label(stage.plate, "Pick a lane and wreck the car. The green bay mends it.");
}

}

void content::AddCrashYardCard() {
    AddCard({.title = "Crash Yard",
             .scene = kCrashYard,
             .goal = "Wall, hammer, press, shredder and spikes: see what the car can take. The green bay makes it as good as new.",
             .controls = {"Backspace puts you back at the start, repaired.", "Select puts you back at the start, repaired.",
                          "Retry puts you back at the start, repaired."},
             .view = {{-36, 3.5f, -10}, {-17, 3.4f, kLine}, 36}},
            &Build);
}
