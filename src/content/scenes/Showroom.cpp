/*
 * Builds a scene in which the player looks through the vehicles on a podium and drives off with
 * one. ZELK_CarSelectionExample holds the state: buttons and keys call its methods, and Presenter
 * watches its index each frame to update the texts and the camera distance. Build makes the
 * services first, because the selection borrows their camera, and then the panels, which fill in
 * the references that selection and presenter need. ChosenVehicle reads the stored choice back for
 * other scenes.
 */
#include "content/scenes/Showroom.h"

#include "camera/ZELK_Camera.h"
#include "camera/ZELK_CameraCarSelection.h"
#include "challenges/demo/ZELK_CarSelectionExample.h"
#include "challenges/demo/ZELK_UI_VehicleSelectionLoading.h"
#include "content/materials/Materials.h"
#include "content/panels/PanelKit.h"
#include "content/scenery/Course.h"
#include "content/scenery/Scenery.h"
#include "content/scenes/Cards.h"
#include "content/scenes/FreeDrive.h"
#include "content/scenes/Hub.h"
#include "content/scenes/SceneKit.h"
#include "effects/rig/ZELK_RainbowEmission.h"
#include "engine/core/Preferences.h"
#include "engine/core/Strings.h"
#include "engine/math/Rotation.h"
#include "engine/physics/RigidBody.h"
#include "engine/render/Camera.h"
#include "engine/render/MeshVisual.h"
#include "engine/ui/FadeGroup.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/drivetrain/ZELK_Engine.h"
#include "vehicle/settings/ZELK_DemoVehicles.h"

using namespace engine;
using namespace content;
using namespace content::kit;
using Selection = ZELK_CarSelectionExample;

namespace {

constexpr Vector3 kStage{0, 0, 2};
constexpr float kPodiumRadius = 5.6f;  // m

// Tells of the vehicle that is shown, and gives a long one more room.
class Presenter : public Component {
public:
    // All references are set from outside, by Build and AddChoicePanel, and must be there before
    // the first frame, since OnFrame uses them unchecked.
    Ref<Selection> selection;
    Ref<ZELK_CameraCarSelection> camera;
    Ref<Text> name, facts;

    void OnFrame() override {
        // Waits until there are vehicles to tell of, then does nothing until the index changes, so
        // texts are not rebuilt each frame. The check for an empty list has to come before the
        // indexing below.
        if (selection->IsWarmingUp() || selection->spawnedVehicles.empty() || shown == selection->selectedIndex) return;
        shown = selection->selectedIndex;
        ZELK_CarController& car = *selection->spawnedVehicles[shown];
        name->Set(ZELK_DemoVehicles::GetDisplayName(car.Host().name));
        facts->Set(ToText(car.Rigid()->mass, "N0") + " kg  ·  " + ToText(car.Engine()->maximumTorqueAsNM, "N0") + " N m");
        // The same index serves spawnedVehicles and kVehicles, so both must be in the same order.
        camera->distance = kVehicles[shown].showroomDistance;
    }

private:
    // Matches no index, so the first vehicle counts as a change and is shown too.
    int shown = -1;
};

// Besides laying out the buttons, it gives the selection its fade group and the presenter its two
// labels. The group sits on the whole safe area, so the Back button belongs to it as well as the
// card.
void AddChoicePanel(SceneObject& canvas, Selection& selection, Presenter& presenter) {
    SceneObject& screen = SafeArea(canvas);
    selection.menuCanvasGroup = &screen.Add<FadeGroup>();
    SceneObject& row = Row(Card(screen, "Choice", kBottom, 860), "Row");
    Button& previous = AddButton(row, "", {.sign = Sign::Left, .keys = {"leftArrow", "dpad/left"}, .name = "Previous"});
    previous.clicked.Wire(selection, &Selection::PreviousVehicle);
    SceneObject& words = Column(row, "Vehicle", 0);
    Grow(words, 2.2f);
    presenter.name = &Label(words, "", kHeading.Centred(), "Name");
    presenter.facts = &Label(words, "", kSmall.Centred(), "Facts");
    AddButton(row, "", {.sign = Sign::Right, .keys = {"rightArrow", "dpad/right"}, .name = "Next"})
        .clicked.Wire(selection, &Selection::NextVehicle);
    Button& drive = AddButton(row, "Drive", {.look = Look::Primary, .sign = Sign::Play, .keys = {"enter", "buttonSouth"}});
    drive.clicked.Wire(selection, &Selection::SelectVehicle);
    Button& back = AddButton(screen, "Back", {.look = Look::Glass, .keys = kBack, .name = "HomeButton"});
    Pin(back.Host(), kUpperRight, {170, kControl});
    WireHome(back);
}

// The panel lies on the canvas itself and not in the safe area, so it does not belong to the group
// that holds the choice buttons.
void AddLoadingPanel(SceneObject& canvas, Selection& selection) {
    auto& loading = canvas.Add<ZELK_UI_VehicleSelectionLoading>();
    loading.carSelection = &selection;
    loading.loadingPanel = &Picture(canvas, "Loading", nullptr, {Vector3(kSheet), 1}).Host();
    SceneObject& card = Card(*loading.loadingPanel, "Card", kMiddle, 560, {});
    loading.progressLabel = &Label(card, "", kStrong.Centred());
    loading.progressFill = &Bar(card, "Progress");
}

// Pillars with a band of colour, on a circle beyond the camera's.
void AddColonnade(SceneObject& scene) {
    constexpr int kPillars = 12;
    constexpr float kRadius = 19;  // m
    Course course(scene);
    course.At(kStage).Ring(kRadius - 1.5f, 0.3f);
    for (int i = 0; i < kPillars; ++i) {
        // Steps of 30 degrees for twelve pillars. The number should stay even, or two of the same
        // colour would stand side by side where the circle closes.
        const Vector3 out = TurnAbout(kUp, 360.0f * static_cast<float>(i) / kPillars) * kForward;
        course.At(kStage + out * kRadius, out).Banner(i % 2 ? Course::kWhite : Course::kOrange, 1.9f);
    }
    course.Finish();
}

void Build(SceneObject& scene) {
    SceneKit::AddServices(scene);
    AddCountry(scene, {50, 50});
    AddColonnade(scene);

    auto& selection = scene.AddChild("Car Selection").Add<Selection>();
    // The podium's pose is where the vehicles appear and, further down, also what the camera aims
    // at, so the two stay together.
    selection.spawnPosition = &AddPodium(scene, kStage);
    selection.nextScene = kFreeDrive;
    // AddServices must have run, as it puts this camera into the scene. The search includes
    // inactive objects, here and for the Camera below it.
    selection.KWEPCamera = scene.FindBelow<ZELK_Camera>(Inactive::Include);
    selection.KWEPCamera->Host().FindBelow<Camera>(Inactive::Include)->fieldOfView = 34;

    // Sits on the same object as the selection it watches. The camera component is added to the
    // borrowed camera's object, so that only this scene has it.
    auto& presenter = selection.Host().Add<Presenter>();
    presenter.selection = &selection;
    presenter.camera = &selection.KWEPCamera->Host().Add<ZELK_CameraCarSelection>();
    presenter.camera->Host().SetRotation(Facing(-kForward));  // it begins before the vehicle
    presenter.camera->target = selection.spawnPosition;

    SceneObject& canvas = AddCanvas(scene, "Showroom Canvas");
    AddChoicePanel(canvas, selection, presenter);
    AddLoadingPanel(canvas, selection);
    AddWayHome(scene, nullptr);
}

}

SceneObject& content::AddPodium(SceneObject& scene, Vector3 ground) {
    constexpr Color kSlate = With(Pattern::Plaster, {0.2f, 0.21f, 0.24f});
    // Radius and height of the rim's inner and outer edge: a band 18 cm wide that falls from 15 to
    // 10 mm and begins where the slate ends.
    constexpr Vector2 kRim[]{{kPodiumRadius, 0.015f}, {kPodiumRadius + 0.18f, 0.01f}};
    Course course(scene);
    course.At(ground).Ring(kPodiumRadius, kPodiumRadius, kSlate, 1).Ring(kPodiumRadius - 0.5f, 0.05f).Finish();

    StaticBatch rim;
    // Built round the origin, because the podium's object is moved to the ground afterwards.
    // Starting at the ground here would count the distance twice.
    rim.StandAt({});
    rim.Round(kRim, 72, Color{1}, Color{1});
    SceneObject& podium = scene.AddChild("Podium");
    rim.Finish(podium);
    podium.SetPosition(ground);
    // Finds the visual that Finish has just put below the podium, so it cannot come earlier. The
    // rainbow component is added only once the visual has its material.
    MeshVisual& glow = *podium.FindBelow<MeshVisual>(Inactive::Include);
    glow.Host().name = "Plane";
    glow.materials = {Paint({0.1f, 0.1f, 0.1f, 1})};
    glow.castsShadow = false;
    podium.Add<ZELK_RainbowEmission>().cycleSpeed = 0.05f;

    // An object of its own beside the podium, which is returned so that the caller can place
    // vehicles by its position and heading.
    SceneObject& pose = scene.AddChild("Spawn Position");
    pose.SetPosition(ground + kUp * 0.8f);  // the highest vehicle stands there, the others drop
    pose.SetRotation(Facing(-kForward));    // into the sun
    return pose;
}

Vehicle content::ChosenVehicle() {
    // Keeps a stored number within the list, for example after vehicles were removed: with five
    // vehicles, 7 becomes 4 and -1 becomes 0. The result can therefore index kVehicles, as long as
    // that is not empty.
    return static_cast<Vehicle>(std::clamp<int>(Preferences::Int(Selection::kSelectionKey), 0, std::size(kVehicles) - 1));
}

// Hands over the card's texts together with the address of Build. The three control texts are for
// keyboard, gamepad and touch, in this order.
void content::AddShowroomCard() {
    AddCard({.title = "Showroom",
             .scene = kShowroom,
             .goal = "Look at all the vehicles and take one out on the road. Free Drive remembers your choice.",
             .controls = {"Left and right arrows browse, Enter drives.", "The d-pad browses, A drives.", "Tap the arrows to browse."},
             .view = {{-6.2f, 2.2f, -5.2f}, {0, 0.5f, 2}, 28}},
            &Build);
}
