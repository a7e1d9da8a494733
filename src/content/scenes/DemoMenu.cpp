/*
 * Builds a menu of example scenes and five small scenes behind it, and registers them by path.
 * AddDemoScenes hands each builder to Scenes and fills ZELK_DemoScenes with the paths. In the
 * menu, a press goes from a button to the ZELK_UI_SceneSelector on the same object, which holds
 * the scene to open, while ZELK_DemoAIO holds the menu's parts and loads scenes. The examples
 * build on each other: BuildGround lays out a drivable place, BuildBlank adds a car to it, and the
 * others add a canvas with one component to try out. Ground and services must exist before an
 * example looks for the camera.
 */
#include "content/scenes/DemoMenu.h"

#include "camera/ZELK_Camera.h"
#include "camera/ZELK_ShowroomCamera.h"
#include "challenges/demo/ZELK_CustomizationDemo.h"
#include "challenges/demo/ZELK_CustomizationTrigger.h"
#include "challenges/demo/ZELK_DemoAIO.h"
#include "challenges/demo/ZELK_UI_APITest.h"
#include "challenges/demo/ZELK_UI_OverrideVehicleExample.h"
#include "challenges/demo/ZELK_UI_ReplayDemoHint.h"
#include "challenges/demo/ZELK_UI_SceneSelector.h"
#include "content/panels/DrivingCanvas.h"
#include "content/panels/MainMenu.h"
#include "content/panels/PanelKit.h"
#include "content/panels/TouchControls.h"
#include "content/scenery/Scenery.h"
#include "content/scenes/CrashYard.h"
#include "content/scenes/FeatureLab.h"
#include "content/scenes/FreeDrive.h"
#include "content/scenes/Hub.h"
#include "content/scenes/SceneKit.h"
#include "content/scenes/Showroom.h"
#include "content/scenes/Stations.h"
#include "engine/audio/AudioListener.h"
#include "engine/core/Assets.h"
#include "engine/input/Input.h"
#include "engine/render/Camera.h"
#include "engine/ui/CanvasInput.h"
#include "engine/ui/Panels.h"
#include "input/touch/ZELK_UI_MobileDrag.h"
#include "ui/ZELK_UI_CreditsText.h"
#include "ui/hud/ZELK_UI_ModernDashboard.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/settings/ZELK_DemoScenes.h"
#include "vehicle/settings/ZELK_DemoVehicles.h"

using namespace engine;
using namespace content;
using namespace content::kit;
using DemoScene = ZELK_UI_SceneSelector::DemoScene;

namespace {

// These strings are keys. The same constant registers a builder and fills a field of
// ZELK_DemoScenes, so both ends stay equal when a path changes. kStability is only handed out as a
// path and compared with the active one.
constexpr const char *kBlank = "Scenes/Blank", *kApi = "Scenes/Api", *kOverride = "Scenes/OverrideInputs",
                     *kCustomization = "Scenes/Customization", *kReplay = "Scenes/ReplayDemo", *kStability = "Scenes/CheckStability";

// The menu

Button& Select(Button& button, DemoScene scene) {
    // The selector sits on the button's own object and so lives as long as the button. Returning
    // the button lets callers nest the call and take Host() from the result.
    auto& selector = button.Host().Add<ZELK_UI_SceneSelector>();
    selector.demoScene = scene;
    button.clicked.Wire(selector, &ZELK_UI_SceneSelector::OnClick);
    return button;
}

void AddSceneButtons(ZELK_DemoAIO& switcher, SceneObject& card) {
    constexpr Vector2 kButton{280, kControl};
    // The order here is the order in which the buttons are added to the grid. A new example needs
    // an entry here, a path in AddDemoScenes and a builder registered under that path.
    constexpr std::pair<std::string_view, DemoScene> kScenes[] = {{"Country road", DemoScene::City},
                                                                  {"Vehicle selection", DemoScene::CitySelectVehicle},
                                                                  {"Other drivers", DemoScene::CityAI},
                                                                  {"Damage", DemoScene::Damage},
                                                                  {"Transport", DemoScene::Transport},
                                                                  {"Replay", DemoScene::Replay},
                                                                  {"Blank", DemoScene::Blank},
                                                                  {"Facade", DemoScene::BlankAPI},
                                                                  {"Overridden inputs", DemoScene::BlankOverrideInputs},
                                                                  {"Customization", DemoScene::BlankCustomization},
                                                                  {"Stability test", DemoScene::StabilityTest},
                                                                  {"Feature lab", DemoScene::FeatureLab}};
    SceneObject& grid = Cells(card, "Scenes", 3, kButton);
    for (const auto& [words, scene] : kScenes) Select(AddButton(grid, words), scene);

    Label(card, "Add-ons", kCaption);
    SceneObject& addOns = Cells(card, "Add-ons", 3, kButton);
    // Add-on buttons are kept by the switcher as well, each in a list of its own, together with a
    // note below. The scene buttons above are wired and then left alone.
    switcher.networkButtons = {&Select(AddButton(addOns, "Network"), DemoScene::NetworkLobby).Host()};
    switcher.sharedAssetsButtons = {&Select(AddButton(addOns, "Enter and exit"), DemoScene::BlankEnterExitTPS).Host()};
    switcher.cityTrafficButtons = {&Select(AddButton(addOns, "Traffic"), DemoScene::CityTraffic).Host()};
    // Same count and same width as the buttons above, so that each note lines up with its button.
    // The loop must therefore name the notes in the order of the buttons: network, shared assets,
    // traffic.
    SceneObject& infos = Cells(card, "Infos", 3, {kButton.x, 24});
    for (Ref<SceneObject>* info : {&switcher.networkInfo, &switcher.sharedAssetsInfo, &switcher.cityTrafficInfo})
        *info = &Label(infos, "Not installed", kSmall.Centred()).Host();
}

// The bench's panels fill the screen and lie over every canvas, so the way back is a panel there, beside the bench's title.
class WayOutOfBench : public Component {
public:
    static constexpr int kExecutionOrder = 1;  // of two boxes, the last one lies on top

    // The home button's object. BuildMenu sets it right after adding this component, and OnFrame
    // uses it unchecked, so it must be there before the first frame.
    Ref<SceneObject> house;

    // Sets the button anew in each frame, so it comes back by itself once another scene is active.
    // The component sits on the canvas and not on the button, so it does not switch itself off.
    // The keys count in the bench only and keep their other meanings everywhere else.
    void OnFrame() override {
        house->SetActive(!InBench());
        if (InBench() && (Input::PressedNow("<Keyboard>/escape") || Input::PressedNow("<Gamepad>/buttonEast"))) Leave();
    }

    void OnPanels(Panels& ui) override {
        if (!InBench()) return;
        const PanelSkin bare{.label = ui.Skin().label, .box = Color{0}};
        // skin and box are named locals because they must live until the button below has been
        // drawn. As unnamed temporaries they would end with their own lines.
        const auto skin = ui.UseSkin(bare);
        const auto box = ui.Box(180, 10, 100, 48);
        if (ui.Button("Back (Esc)", -1, 26)) Leave();
    }

private:
    static bool InBench() { return Scenes::ActivePath() == kStability; }
    // Goes through the switcher, which BuildMenu puts on the same canvas as this component, so the
    // instance is there whenever this runs.
    static void Leave() { ZELK_DemoAIO::Instance()->LoadScene(kDemoMenu); }
};

void BuildMenu(SceneObject& scene) {
    // Half the brightness of the sheet colour, with full opacity: a channel of 0.2 becomes 0.1.
    // The menu and the loading curtain share it, so nothing of the scene behind shows through
    // either.
    constexpr Color kOpaque{Vector3(kSheet) / 2.0f, 1};
    scene.AddChild("Event System").Add<CanvasInput>();
    // This canvas outlives the scene it was built in. One order above the driving canvas keeps the
    // home button and the curtain on top of whatever example is loaded.
    SceneObject& canvas = AddCanvas(scene, "Demo Menu", kDrivingCanvasOrder + 1);
    auto& switcher = canvas.Add<ZELK_DemoAIO>();

    // Of the three parts the switcher gets, only the menu starts switched on. Back and Loading
    // start switched off.
    const DialogParts menu = Dialog(canvas, "Content", "Examples", 904);
    menu.root.Get<Image>()->color = kOpaque;
    menu.root.SetActive(true);
    switcher.content = &menu.root;
    AddSceneButtons(switcher, menu.card);
    switcher.credits = &Label(menu.card, "", kSmall.Right(), "Credits").Host();
    switcher.credits->Add<ZELK_UI_CreditsText>();

    // The home button hangs below this group, so it shows only while both the group and the button
    // are on. The switcher holds the group, and WayOutOfBench sets the button.
    switcher.back = &Group(canvas, "Back");
    switcher.back->SetActive(false);
    Button& home = AddButton(HomeCorner(WhileDriving(*switcher.back)), "", {.look = Look::Glass, .sign = Sign::Home});
    Pin(Select(home, DemoScene::AIO).Host(), kUpperLeft, Vector2{kControl});
    canvas.Add<WayOutOfBench>().house = &home.Host();

    // Added after the menu and Back, to lie over both. It catches the pointer, so that no button
    // beneath takes a second press while a scene loads.
    Image& curtain = Picture(canvas, "Loading", nullptr, kOpaque);
    curtain.catchesPointer = true;
    Label(curtain.Host(), "Loading...", kHeading.Centred());
    switcher.loading = &curtain.Host();
    switcher.loading->SetActive(false);
}

// The examples

ZELK_UI_ModernDashboard& BuildGround(SceneObject& scene) {
    // Services come first, since callers look for the camera among what is there once this
    // returns. No vehicle is added, because BuildApi needs a place without one. The dashboard is
    // returned for callers that wire its parts.
    SceneKit::AddServices(scene);
    AddCountry(scene, {200, 300});
    ZELK_UI_ModernDashboard& dashboard = AddDrivingCanvas(scene);
    AddWayHome(scene, &dashboard);
    return dashboard;
}

ZELK_UI_ModernDashboard& BuildBlank(SceneObject& scene) {
    ZELK_UI_ModernDashboard& dashboard = BuildGround(scene);
    // BuildCustomization relies on this spot: its gate at z = -75 stands 25 m further along the
    // same line.
    SceneKit::AddVehicle(scene, kSedan, {0, 0, -100}, kForward);
    return dashboard;
}

SceneObject& AddPanel(SceneObject& canvas) {
    // WhileDriving keeps the panel to the time of driving, and BelowHome() starts it under the
    // home button in the same corner.
    return Card(WhileDriving(canvas), "Example", kUpperLeft, CornerWidth(), {kMargin, BelowHome()});
}

// The example only hears its switches. They appear with the first vehicle, and go off with what they stand for.
void AddSteps(ZELK_UI_APITest& example, SceneObject& panel, SceneObject& instruments) {
    SceneObject& first = Row(panel, "First Step");
    Fix(first, {-1, kControl});  // also while its button is away
    Button& spawn = AddButton(first, "Spawn at the camera");
    spawn.clicked.Wire(example, &ZELK_UI_APITest::SpawnKWEP);
    spawn.clicked.Wire(spawn.Host(), &SceneObject::SetActive, false);  // while the camera stays, a second one would stand in the first
    // Makes one step: a switch that calls the example with its new state. It stays hidden until a
    // vehicle has been spawned, as its call would have nothing to act on. Each spawn sets it back
    // to off silently, because a new vehicle starts without any of the steps and the example
    // should not hear of the reset as a call.
    const auto add = [&](std::string_view words, std::string name, void (ZELK_UI_APITest::*call)(bool)) -> Toggle& {
        Toggle& step = AddToggle(panel, words, std::move(name));
        step.changed.Wire(example, call);
        step.Host().SetActive(false);
        spawn.clicked.Wire(step.Host(), &SceneObject::SetActive, true);
        spawn.clicked.Wire(step, &Toggle::SetSilently, false);
        return step;
    };
    Toggle& player = add("The player's vehicle", "Register", &ZELK_UI_APITest::Register);
    Toggle& control = add("Takes inputs", "Control", &ZELK_UI_APITest::SetCanControl);
    add("Engine", "Engine", &ZELK_UI_APITest::SetEngine);
    // Runs on both changes of the player's switch, so "Takes inputs" has to be set again after
    // each registration. The engine's switch is left as it is.
    player.changed.Wire(control, &Toggle::SetSilently, false);
    // The new state is passed on to SetActive. Spawning hides the button, registering shows it and
    // the instruments, and giving the vehicle up hides both again.
    player.changed.Wire(spawn.Host(), &SceneObject::SetActive);
    player.changed.Wire(instruments, &SceneObject::SetActive);
    instruments.SetActive(false);
}

void BuildApi(SceneObject& scene) {
    const ZELK_UI_ModernDashboard& dashboard = BuildGround(scene);
    // The vehicle appears at the camera, so the camera waits where the other examples park their
    // car, 1.5 m up. The search includes inactive objects, and its result is used unchecked:
    // BuildGround has to run first.
    scene.FindBelow<ZELK_Camera>(Inactive::Include)->Host().SetPosition({0, 1.5f, -100});
    SceneObject& canvas = AddCanvas(scene, "Example Canvas");
    auto& example = canvas.Add<ZELK_UI_APITest>();
    example.spawnableVehicle = ZELK_DemoVehicles::Instance()->vehicles.at(kSedan);
    SceneObject& panel = AddPanel(canvas);
    Label(panel, "Each step is one call of the facade. After all four, drive.");
    // The parent of the cluster root is passed, so that the whole group of instruments goes on and
    // off together. The four steps of the label are the spawn button and the three switches.
    AddSteps(example, panel, *dashboard.legacyClusterRoot->Parent());
}

void BuildOverride(SceneObject& scene) {
    using Example = ZELK_UI_OverrideVehicleExample;
    // The car added here is the one to be overridden. Its dashboard is not needed, so the result
    // is dropped.
    BuildBlank(scene);
    SceneObject& canvas = AddCanvas(scene, "Example Canvas");
    auto& example = canvas.Add<Example>();
    SceneObject& panel = AddPanel(canvas);
    Label(panel, "Override lets the sliders drive in the player's place.");
    example.statusText = &Label(panel, "", kStrong);
    SceneObject& buttons = Row(panel, "Buttons");
    AddButton(buttons, "Override").clicked.Wire(example, &Example::EnableOverride);
    AddButton(buttons, "Give back").clicked.Wire(example, &Example::DisableOverride);
    // Pedal-like inputs run from 0 to 1, the default. Steering alone passes -1, so that its
    // middle, 0, is straight ahead.
    const auto slider = [&](const char* name, float min = 0) { return &AddSlider(Field(panel, name), min, 1, name); };
    example.throttle = slider("Throttle");
    example.brake = slider("Brake");
    example.steering = slider("Steering", -1);
    example.handbrake = slider("Handbrake");
    example.nos = slider("Nitrous");
}

// The panel has its own ways to be closed.
class ReleaseOnClose : public Component {
public:
    // Compares state instead of listening for a close: a car still held while its panel is gone or
    // inactive is let go. It runs late in the frame, so a close made earlier in the same frame
    // already counts. The panel must be on by then in the frame that sets vehicle, or the car is
    // released at once. It has to share its object with ZELK_CustomizationDemo, which it fetches
    // unchecked.
    void OnLateFrame() override {
        ZELK_CustomizationDemo& showroom = *Host().Get<ZELK_CustomizationDemo>();
        if (showroom.vehicle && !(showroom.modificationCanvas && showroom.modificationCanvas->Active())) showroom.DisableCustomization();
    }
};

// Everything stands in one line along z: the car at -100, the gate at -75, the showroom camera at
// -63 and the podium at -55. The camera thus looks at its target from 8 m away and 2 m up.
void BuildCustomization(SceneObject& scene) {
    const ZELK_UI_ModernDashboard& dashboard = BuildBlank(scene);
    auto& showroom = scene.AddChild("Showroom").Add<ZELK_CustomizationDemo>();
    showroom.Host().Add<ReleaseOnClose>();
    showroom.location = &AddPodium(scene, {0, 0, -55});
    showroom.location->SetRotation({});
    showroom.modificationCanvas = dashboard.customization;
    showroom.KWEPCamera = scene.FindBelow<ZELK_Camera>(Inactive::Include);

    SceneObject& camera = scene.AddChild("Showroom Camera");
    // Switched off before the lens and the listener are added below it. Both would otherwise
    // compete with the driving camera, as this lens too is marked as main.
    camera.SetActive(false);
    camera.SetPosition({0, 2, -63});
    auto& lens = camera.AddChild("Lens").Add<Camera>();  // which the workshop turns past its panel
    lens.isMain = true;
    lens.fieldOfView = 40;
    camera.Add<AudioListener>();
    showroom.showroomCamera = &camera.Add<ZELK_ShowroomCamera>();
    showroom.showroomCamera->target = showroom.location;
    AddDragSurface(camera, kViewDragOrder + 1).Add<ZELK_UI_MobileDrag>();

    SceneObject& gate = scene.AddChild("Gate");
    SceneObject& zone = AddPortal(gate, {0, 0, -75}, kForward, "Customize");
    // The portal is built below the gate, then its zone is moved out to the scene. The trigger
    // component on the zone gets the gate as its object, and switching the gate off must not take
    // the zone with it.
    zone.SetParent(&scene);
    zone.Add<ZELK_CustomizationTrigger>().trigger = &gate;
}

void BuildReplay(SceneObject& scene) {
    // Uses the whole country road, with its traffic, so that there is something worth watching
    // again. The example adds no more than a hint and a status line.
    BuildFreeDrive(scene);
    SceneObject& canvas = AddCanvas(scene, "Example Canvas");
    auto& hint = canvas.Add<ZELK_UI_ReplayDemoHint>();
    SceneObject& panel = AddPanel(canvas);
    hint.hintRoot = &Label(panel, WithKeyNames("Drive a while, then press {P} to watch it again.")).Host();
    hint.statusText = &Label(panel, "", kStrong.In(kAccent));
}

}

// Builders are handed over as functions, so no scene is built here. Several fields may share a
// path: the three city fields lead to the free drive, and damage and transport both lead to the
// crash yard. The paths of other scenes are used here but registered along with those scenes.
void content::AddDemoScenes() {
    Scenes::Add(kDemoMenu, &BuildMenu);
    Scenes::Add(kBlank, &BuildBlank);
    Scenes::Add(kApi, &BuildApi);
    Scenes::Add(kOverride, &BuildOverride);
    Scenes::Add(kCustomization, &BuildCustomization);
    Scenes::Add(kReplay, &BuildReplay);
    Assets::Add<ZELK_DemoScenes>("ZELK_DemoScenes", [](ZELK_DemoScenes& paths) {
        paths.path_city_AIO = kDemoMenu;
        paths.path_demo_City = paths.path_demo_CityWithTraffic = paths.path_demo_CityWithAI = kFreeDrive;
        paths.path_demo_CarSelection = kShowroom;
        paths.path_demo_protototype = paths.path_demo_BlankMobile = kBlank;
        paths.path_demo_APIBlank = kApi;
        paths.path_demo_OverrideInputs = kOverride;
        paths.path_demo_Customization = kCustomization;
        paths.path_demo_Damage = paths.path_demo_Transport = kCrashYard;
        paths.path_demo_StabilityTest = kStability;
        paths.path_demo_FeatureLab = kFeatureLab;
        paths.path_demo_Replay = kReplay;
    });
}
