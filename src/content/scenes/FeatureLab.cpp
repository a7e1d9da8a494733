// The country road with the lab docked beside the car. Its tunnel, hill, stations and traffic, and a trailer, give every
// entry something to act on.
#include "content/scenes/FeatureLab.h"

#include <optional>

#include "content/panels/DrivingCanvas.h"
#include "content/panels/DrivingPanels.h"
#include "content/panels/MainMenu.h"
#include "content/panels/SettingsSheet.h"
#include "content/scenery/Course.h"
#include "content/scenes/Cards.h"
#include "content/scenes/FreeDrive.h"
#include "content/scenes/Hub.h"
#include "content/scenes/SceneKit.h"
#include "damage/softbody/ZELK_DeformationBudget.h"
#include "engine/core/Screen.h"
#include "engine/core/Strings.h"
#include "engine/core/World.h"
#include "engine/math/Rotation.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Dropdown.h"
#include "featurelab/ZELK_FeatureLab.h"
#include "featurelab/ZELK_FeatureLabCatalog.h"
#include "featurelab/ZELK_FeatureLabSelfTest.h"
#include "featurelab/ZELK_UI_FeatureSettings.h"
#include "featurelab/panel/ZELK_FeatureLabUI.h"
#include "featurelab/panel/ZELK_FeatureLabVehicleSelector.h"
#include "ui/hud/ZELK_UI_ModernDashboard.h"
#include "ui/settings/ZELK_UI_SettingsControls.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/settings/ZELK_DemoVehicles.h"
#include "vehicle/settings/ZELK_Settings.h"
#include "vehicle/trailer/ZELK_TrailerController.h"

using namespace engine;
using namespace content;
using namespace content::kit;

namespace {

// Keeps the docked lab clear of notches, and its button and bar clear of instruments and pedals.
class Dock : public Component {
public:
    static constexpr int kExecutionOrder = 1;  // after the panel has built itself

    Ref<ZELK_FeatureLabUI> ui;
    Ref<ZELK_UI_FeatureSettings> features;
    Ref<SceneObject> whileDriving;

    void OnStart() override {
        const float scale = Screen::mobile ? ThumbSize() / 52 : 1.5f;
        SceneObject& button = *ui->Host().FindChild("FeaturesButton");
        SceneObject& bar = ui->SelectorBarRoot()->Host();
        for (SceneObject* moved : {&button, &bar}) moved->SetParent(whileDriving.get(), Keep::LocalPose);

        Pin(button, kUpperLeft, {150, ThumbSize()}, {kMargin, BelowHome()});
        bar.SetLocalScale(Vector3{scale});
        if (!Screen::mobile) return void(Pin(bar, kTop, {560, 48}, {60, 20}));  // between the docked lab and the buttons
        KeepLegible(button);
        Pin(bar, kUpperLeft, {360, 68}, {kMargin + CornerWidth() + kGap, kMargin});
        PinUpright(bar, kUpperLeft, {kMargin, kBelowAll + ThumbSize() + kGap});
        button.Get<Button>()->clicked.Wire(*features, &ZELK_UI_FeatureSettings::OpenFeatureLab);  // in the middle, and larger
    }

    void OnFrame() override {
        const float scale = ui->Host().FindAbove<Canvas>()->ScaleFactor();
        const Edges covered = ui->settingsOwner ? Edges{} : Screen::covered;  // an owned panel finds the safe area by itself
        Inset(ui->Host(), {covered.left / scale, covered.top / scale, covered.right / scale, covered.bottom / scale});
    }
};

// What the lab changes beyond its scene goes back when that ends. What the player chooses in the settings stays.
class LeavesNoTrace : public ZELK_UIComponent {
public:
    void OnCreate() override { found = ZELKSettings(); }
    void OnDestroy() override {
        ZELKSettings() = found;
        ZELK_DeformationBudget::SetEnabledOverride(std::nullopt);
        ZELK_DeformationBudget::SetBudgetOverride(-1);
    }

    template <class Choice, auto... fields>
    void Keep(const ZELK_UI_ModernDashboard& settings) {
        const SceneObject& choice = settings.Host().FindBelow<Choice>(Inactive::Include)->Host();
        choice.Get<Dropdown>()->changed.Wire(*this, &LeavesNoTrace::Take<fields...>);
    }

private:
    template <auto... fields>
    void Take() {
        ((found.*fields = ZELKSettings().*fields), ...);
    }

    ZELK_Settings found;
};

// Says in the settings how the self test stands.
class SelfTestStatus : public Component {
public:
    Ref<ZELK_FeatureLabSelfTest> test;

    void OnFrame() override {
        const bool written = !test->LastReportPath().empty();
        Host().Get<Text>()->Set(test->IsRunning() ? "Running" : written ? "Report saved" : "");
    }
};

SceneObject& AddAnchor(SceneObject& scene, std::string name, Vector3 ground, Vector3 forward) {
    constexpr float kDrop = 0.9f;  // m, enough for the truck
    SceneObject& anchor = scene.AddChild(std::move(name));
    anchor.SetPosition(ground + kUp * kDrop);
    anchor.SetRotation(Facing(forward));
    return anchor;
}

// Beside the entrance of the proving ground. Gives the place from which one backs onto its hitch.
SceneObject& ParkTrailer(SceneObject& scene) {
    constexpr Vector3 kBay{-158, 0, -72}, kOut{0, 0, -1};
    constexpr float kAhead = 7;  // m
    Course course(scene);
    course.At(kBay, -kOut).Bay({3.4f, 7}, Course::kBlue);
    course.At(kBay + Vector3(4.4f, 0, 3.5f), -kOut).Board("Trailer").Finish();  // out of the way of who backs up

    SceneKit::AddTrailer(scene, kBay, kOut);
    return AddAnchor(scene, "Trailer Anchor", kBay + kAhead * kOut, kOut);
}

void AddVehicleBar(SceneObject& scene, ZELK_FeatureLabUI& ui, SceneObject& start) {
    auto& selector = scene.AddChild("Vehicle Selector").Add<ZELK_FeatureLabVehicleSelector>();
    selector.vehiclePrefabs = ZELK_DemoVehicles::Instance()->vehicles;
    selector.vehiclePrefabs[kSedan] = &LabCar();
    for (const VehicleModel& model : kVehicles) selector.displayNames.emplace_back(model.nameInLab);
    selector.spawnPoint = &start;
    selector.ui = &ui;
}

void AddSelfTest(SceneObject& scene, ZELK_UI_ModernDashboard& dashboard) {
    auto& test = scene.AddChild("Self Test").Add<ZELK_FeatureLabSelfTest>();
    SceneObject& row = sheet::AddRow(*sheet::FindPage(dashboard, "Features"), "Self test");
    row.Parent()->SetSiblingIndex(3);  // last of the lab's section
    AddButton(row, "Run", {.name = "Run Self Test"}).clicked.Wire(test, &ZELK_FeatureLabSelfTest::RunAll);
    ValueLabel(row, "", 160).Host().Add<SelfTestStatus>().test = &test;
}

void Build(SceneObject& scene) {
    SceneKit::AddServices(scene);
    ZELK_UI_ModernDashboard& dashboard = AddDrivingCanvas(scene);
    AddWayHome(scene, &dashboard);
    AddFreeDriveGround(scene);
    AddFreeDriveTraffic(scene);

    // The lab that the settings keep is this scene's own.
    ZELK_FeatureLabUI& ui = *dashboard.featureSettings->featureLab;
    ui.settingsOwner = nullptr;
    ui.startOpen = !Screen::mobile;  // there it would cover the steering
    ui.Host().SetActive(true);
    auto& dock = scene.AddChild("Lab Dock").Add<Dock>();
    auto& trace = dock.Host().Add<LeavesNoTrace>();
    trace.Keep<ZELK_UI_SetMobileController, &ZELK_Settings::mobileController>(dashboard);
    trace.Keep<ZELK_UI_SetBehaviorType, &ZELK_Settings::overrideBehavior, &ZELK_Settings::behaviorSelectedIndex>(dashboard);
    dock.features = dashboard.featureSettings;
    dock.ui = &ui;
    dock.whileDriving = &WhileDriving(dashboard.Host(), "Lab Buttons");

    auto& lab = *ui.Host().Get<ZELK_FeatureLab>();
    const RoadPlace start = FreeDriveStart();
    lab.spawnAnchor = &AddAnchor(scene, "Start", start.ground, start.forward);
    lab.trailerAnchor = &ParkTrailer(scene);
    AddVehicleBar(scene, ui, *lab.spawnAnchor);
    AddSelfTest(scene, dashboard);
}

}

void content::AddFeatureLabCard() {
    AddCard({.title = "Feature Lab",
             .scene = kFeatureLab,
             .goal = "Change the car while you drive it: " + ToText(ZELK_FeatureLabCatalog::Build().size()) +
                     " features, each with its help. One press puts them back.",
             .controls = {.keys = "F1: the panel. The bar swaps the car.",
                          .gamepad = "The panel needs a mouse or a finger.",
                          .touch = "Features opens the panel. The bar swaps the car."},
             .view = {.from = {-202.7f, 1.5f, -113.6f}, .at = {-206.9f, 0.7f, -120.6f}, .fieldOfView = 32}},
            &Build);
}
