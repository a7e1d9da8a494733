// The sedan on a plinth in a courtyard, with buttons for its doors and lids and for six views.
#include "challenges/vehicle_inspection/VehicleInspectionCamera.h"
#include "challenges/vehicle_inspection/VehicleInspectionHinge.h"
#include "content/scenery/Scenery.h"
#include "content/scenery/Town.h"
#include "content/scenes/Hub.h"
#include "content/scenes/SceneKit.h"
#include "content/scenes/challenges/ChallengeScene.h"
#include "engine/audio/AudioListener.h"
#include "engine/render/Camera.h"
#include "engine/ui/CanvasInput.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/car/ZELK_CarController.h"

using namespace engine;
using namespace content;
using namespace content::kit;
using namespace QuorvanGames::Wendmoor::VehicleInspection;

namespace {

// Both points are in world coordinates. Build sets the car at the origin facing forward, so they
// are also distances from the car.
struct View {
    const char* name;
    Vector3 from, at;  // m
};
// The order matters: a view's index here is its index in the camera's list and the argument of its
// button. The first is shown at the start and on the card.
constexpr View kViews[]{{"Front", {-4.6f, 1.7f, 5.6f}, {0, 0.5f, 0.2f}},  {"Side", {7.2f, 1.2f, 0}, {0, 0.6f, 0}},
                        {"Rear", {3.9f, 2.2f, -6}, {0, 0.5f, -0.4f}},     {"Engine", {-1.7f, 2.2f, 4.3f}, {0, 0.7f, 1.4f}},
                        {"Cabin", {-2.9f, 1.4f, -1.3f}, {0, 0.7f, 0.3f}}, {"Above", {-4, 7.5f, 2.5f}, {0, 0.3f, 0}}};

// name is what the button says, object the child under Parts in the car.
struct Part {
    const char *name, *object;
};
constexpr Part kParts[]{{"Bonnet", "Hood"}, {"Left door", "Door_FL"}, {"Right door", "Door_FR"}, {"Boot", "Trunk"}};

void AddCourtyard(SceneObject& scene) {
    constexpr float kHalf = 24;  // m
    AddCountry(scene, {70, 70});
    Course course(scene);
    course.Field(Vector2(2 * kHalf), town::kPaving)
        .Ring(4.2f, 4.2f, With(Pattern::Plaster, {0.2f, 0.22f, 0.25f}))
        .Ring(4.3f, 0.16f, Course::kOrange, 3);
    for (const float radius : {7.0f, 11.0f, 16.0f}) course.Ring(radius, 0.3f);
    int seed = 40;
    for (const Vector3& way : {kForward, engine::kRight, -kForward, -engine::kRight}) {
        // Each side is 48 m long and gets its own seed, 41 to 44, so the four terraces need not
        // look alike.
        town::AddTerrace(course.At(way * kHalf, way), 2 * kHalf, ++seed);
        // Moves the origin 4 m in from the houses, so the lamps stand in front of them.
        course.At(way * (kHalf - 4), way);
        for (const float x : {-9.0f, 9.0f}) town::AddStreetLamp(course, x);
    }
    course.Finish();
}

VehicleInspectionCamera& AddCamera(SceneObject& scene) {
    auto& camera = scene.AddChild("Camera").Add<Camera>();
    camera.isMain = true;
    camera.fieldOfView = 36;
    camera.Host().Add<AudioListener>();
    auto& inspector = camera.Host().Add<VehicleInspectionCamera>();
    // Each view becomes an object whose pose the camera can take. LookAt comes after SetPosition,
    // because the direction depends on where the pose stands.
    for (const View& view : kViews) {
        SceneObject& pose = scene.AddChild(std::string(view.name) + " View");
        pose.SetPosition(view.from);
        pose.LookAt(view.at);
        inspector.views.emplace_back(&pose);
    }
    // Comes once the list is filled, as 0 is an index into it.
    inspector.ShowView(0);
    return inspector;
}

// One menu, so that arrows and d-pad reach all. It covers the hub's Home, and so has its own.
void AddButtons(SceneObject& scene, VehicleInspectionCamera& camera, const SceneObject& car) {
    constexpr float kWidth = 230;
    SceneObject& screen = SafeArea(AddCanvas(scene, "Inspection Canvas"));
    screen.Add<Menu>();

    SceneObject& parts = Card(screen, "Open and close", kLowerLeft, kWidth);
    Label(parts, "Open, close", kCaption);
    for (const Part& part : kParts) {
        // Puts the hinge on the part itself and lets the button toggle it. The result of FindChild
        // is used untested, so the car must have a child for each entry of kParts.
        auto& hinge = car.FindChild(std::string("Parts/") + part.object)->Add<VehicleInspectionHinge>();
        AddButton(parts, part.name).clicked.Wire(hinge, &VehicleInspectionHinge::Toggle);
    }
    WireHome(AddButton(parts, "Home", {.sign = Sign::Home, .keys = kBack, .name = "HomeButton"}));

    SceneObject& views = Card(screen, "Views", kLowerRight, kWidth);
    Label(views, "View", kCaption);
    // Passes i along with the click, so one method serves all six buttons.
    for (int i = 0; i < std::ssize(kViews); ++i)
        AddButton(views, kViews[i].name).clicked.Wire(camera, &VehicleInspectionCamera::ShowView, i);
}

void Build(SceneObject& scene) {
    scene.AddChild("Scene Manager").Add<ZELK_SceneManager>();
    scene.AddChild("Event System").Add<CanvasInput>();
    DayNight::AddTo(scene, DayNight::kAfternoon);
    AddWayHome(scene, nullptr);
    AddCourtyard(scene);
    ZELK_CarController& car = SceneKit::AddVehicle(scene, kSedan, {}, kForward);
    car.neverAutoRegister = true;
    // With control off the car does not take the player's driving, and the views, fixed in the
    // world, go on fitting it.
    car.canControl = false;
    // The camera has to exist first, because the view buttons are wired to the one AddCamera
    // returns.
    AddButtons(scene, AddCamera(scene), car.Host());
}

}

void content::AddInspectionCard() {
    AddCard({.title = "Inspection",
             .scene = "Scenes/Inspection",
             .goal = "Look at the sedan from six sides. Open and close its doors, bonnet and boot.",
             .controls = {.keys = "Arrows choose a button, Enter presses it.",
                          .gamepad = "The d-pad chooses a button, A presses it.",
                          .touch = "Tap a part or a view."},
             .view = {.from = kViews[0].from, .at = kViews[0].at, .fieldOfView = 30}},
            &Build);
}
