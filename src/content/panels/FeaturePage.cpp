// The settings' page of features, and the lab that it opens.
#include "content/panels/DrivingPanels.h"
#include "content/panels/SettingsSheet.h"
#include "engine/core/Screen.h"
#include "engine/ui/PointerTrigger.h"
#include "featurelab/ZELK_FeatureLab.h"
#include "featurelab/ZELK_UI_FeatureControl.h"
#include "featurelab/ZELK_UI_FeatureSettings.h"
#include "featurelab/panel/ZELK_FeatureLabUI.h"
#include "ui/hud/ZELK_UI_ModernDashboard.h"

using namespace engine;
using namespace content;
using namespace content::kit;
using namespace content::sheet;
using Dashboard = ZELK_UI_ModernDashboard;
using Features = ZELK_UI_FeatureSettings;

namespace {

// What the lab needs while it stands in for the settings.
class LabAsMenu : public Component {
public:
    Ref<Features> features;
    Ref<SceneObject> hotkeys;  // that lead back: keys reach nothing in it, and the menu button is hidden with the instruments

    // It sits on the dashboard's object and runs with the lab closed too, so that the hotkeys go
    // off and the toast returns to 0 whichever way the lab was closed.
    void OnFrame() override {
        constexpr float kBesideButtons = 310, kReadable = 1.5f;  // on a phone the panel's footer lies where the toast comes
        const bool open = features->IsFeatureLabOpen();
        hotkeys->SetActive(open);
        // Only a phone moves the toast. Elsewhere, or while the panel has no child of that name,
        // the null ends the frame's work here.
        SceneObject* const toast = Screen::mobile ? features->featureLab->Host().FindChild("Toast") : nullptr;
        if (!toast) return;
        Element::On(*toast).position.x = open ? kBesideButtons : 0;
        toast->SetLocalScale(Vector3{kReadable});
    }
};

// Above instruments and pedals, below the menus. It costs nothing until it is first opened.
void AddLab(Dashboard& dashboard, Features& features) {
    SceneObject& lab = Group(dashboard.Host(), "Feature Lab");
    // Switched off before the components are added, so that they are not running while
    // settingsOwner and the rest are set.
    lab.SetActive(false);
    // Taking the index of the settings puts the lab just before them, so they must exist already.
    lab.SetSiblingIndex(dashboard.settings->SiblingIndex());
    lab.Add<ZELK_FeatureLab>();
    features.featureLab = &lab.Add<ZELK_FeatureLabUI>();
    features.featureLab->settingsOwner = &dashboard;  // so that it never docks

    // Both bindings lead to the one trigger, whose release closes the lab. The group is active
    // only while the lab is open, so that back and start keep their other uses.
    SceneObject& hotkeys = Group(dashboard.Host(), "Leave Lab");
    hotkeys.SetActive(false);
    Bind(hotkeys, kBack);
    Bind(hotkeys, {.pad = "start"});
    hotkeys.Add<PointerTrigger>().up.Wire(features, &Features::CloseFeatureLab);
    auto& asMenu = dashboard.Host().Add<LabAsMenu>();
    asMenu.features = &features;
    asMenu.hotkeys = &hotkeys;
}

Text& AddNotice(SceneObject& parent, std::string name = "Availability") { return Label(parent, "", kSmall, std::move(name)); }

// Makes a row of the settings one of the catalog.
ZELK_UI_FeatureControl& Tie(SceneObject& value, std::string featureId, Control* control) {
    // value is what AddRow returned, and the component goes on its parent, the row. control may be
    // null for a row that only shows a state, as that of the recorder.
    auto& row = value.Parent()->Add<ZELK_UI_FeatureControl>();
    row.featureId = std::move(featureId);
    row.control = control;
    row.availabilityLabel = &AddNotice(row.Host());
    row.availabilityLabel->Host().SetActive(false);
    return row;
}

// Nothing is wired to the button here: the id and the control given to Tie are its whole link to
// the feature. The id "fuel-refill" thus stands behind the button "Refuel" in the row "Tank".
ZELK_UI_FeatureControl& AddActionRow(SceneObject& page, std::string_view label, std::string featureId, std::string_view words) {
    SceneObject& value = AddRow(page, label);
    return Tie(value, std::move(featureId), &AddButton(value, words));
}

void AddReplayRows(SceneObject& page, Features& features) {
    AddSection(page, "Instant replay");
    features.instantReplayToggle = &AddToggle(AddRow(page, "Keep the last minute"), "", "Keep Replay");
    // This choice goes through the catalog by its id, while the toggle above and the button below
    // are fields of Features itself.
    SceneObject& paused = AddRow(page, "Open at its end");
    Tie(paused, std::string(Features::OpenPausedFeature), &AddToggle(paused, "", "Open Paused"));
    features.replayButton = &AddButton(AddRow(page, "Replay"), "Watch");
    features.replayButton->clicked.Wire(features, &Features::StartReplay);
    features.replayStatus = &AddNotice(page, "ReplayStatus");
}

void AddRecorderRows(SceneObject& page, Features& features) {
    AddSection(page, "Recorder");
    // One notice for the whole section, besides the one that Tie gives to each row.
    features.recorderAvailabilityStatus = &AddNotice(page);
    SceneObject& state = AddRow(page, "State");
    Tie(state, "recorder-mode", nullptr).valueLabel = &ValueLabel(state);
    AddActionRow(page, "This drive", "recorder-record", "Record");
    AddActionRow(page, "The last clip", "recorder-replay", "Drive it again");
    AddActionRow(page, "Recording or playback", "recorder-stop", "Stop");
}

void AddVehicleRows(SceneObject& page) {
    AddSection(page, "Vehicle");
    SceneObject& grip = AddRow(page, "Tyre grip");
    ZELK_UI_FeatureControl& row = Tie(grip, "wheels-grip", &AddSlider(grip, 0, 1, "Grip"));
    row.valueLabel = &ValueLabel(grip);
    AddActionRow(page, "Damage", "damage-repair", "Repair");
    AddActionRow(page, "Flat tyres", "wheels-inflate", "Inflate");
    AddActionRow(page, "Tank", "fuel-refill", "Refuel");
}

}

// The component comes first, since the lab, the toggles and the buttons all refer to it. AddLab
// fills features.featureLab before the button that opens it is wired.
void content::AddFeaturePage(Dashboard& dashboard) {
    auto& features = dashboard.Host().Add<Features>();
    dashboard.featureSettings = &features;
    AddLab(dashboard, features);

    SceneObject& page = AddPage(dashboard, "Features", Sign::Chart, "The lab changes the car while it runs, and puts it back.");
    AddSection(page, "Lab");
    AddButton(AddRow(page, "All features"), "Open the lab").clicked.Wire(features, &Features::OpenFeatureLab);
    AddReplayRows(page, features);
    AddRecorderRows(page, features);
    AddVehicleRows(page);
}
