/*
 * Fills the settings sheet with its Display, Driving, Controls and Audio pages and a shortcut to
 * photo mode. Each page is made by AddPage and then gets sections and rows from top to bottom; a
 * control in a row is tied to a component that carries out the change, often one on the control's
 * own object. Controls that the dashboard needs later are stored in its fields as well. The sheet
 * has to exist first, and the dashboard must already carry the components that are looked up on
 * it. The order of the calls in AddSettingsPages is the order of the pages.
 */
#include "content/panels/DrivingPanels.h"
#include "content/panels/SettingsSheet.h"
#include "engine/core/World.h"
#include "engine/render/Graphics.h"
#include "engine/ui/LayoutHints.h"
#include "input/touch/ZELK_UI_MobileLayoutManager.h"
#include "ui/ZELK_UI_PhotoMode.h"
#include "ui/hud/ZELK_UI_DashboardButton.h"
#include "ui/hud/ZELK_UI_DriverCamera.h"
#include "ui/hud/ZELK_UI_ModernDashboard.h"
#include "ui/settings/ZELK_UI_SettingsControls.h"
#include "ui/telemetry/ZELK_Telemetry.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;
using namespace content;
using namespace content::kit;
using namespace content::sheet;
using Dashboard = ZELK_UI_ModernDashboard;
using Action = ZELK_UI_DashboardButton::ButtonType;

namespace {

// Shows the telemetry panel, which is made when it is first wanted.
class TelemetrySwitch : public ZELK_UIComponent {
public:
    // A hidden panel is found as well, so switching on again shows the old one instead of making a
    // second. Switching off before there is a panel does nothing, and neither does switching on
    // when the settings name none.
    void Show(bool shown) {
        if (const ZELK_Telemetry* panel = Panel()) panel->Host().SetActive(shown);
        else if (shown && ZELKSettings().ZELKTelemetry) World::Instantiate(*ZELKSettings().ZELKTelemetry);
    }

    // The panel may have been shown or hidden elsewhere since, so the switch takes its state from
    // the panel whenever it appears. It is set silently because this is no choice of the user's
    // and must not run Show.
    void OnEnable() override {
        const ZELK_Telemetry* panel = Panel();
        Host().Get<Toggle>()->SetSilently(panel && panel->Host().Active());
    }

private:
    static ZELK_Telemetry* Panel() { return World::Find<ZELK_Telemetry>(Inactive::Include); }
};

// A preset switches aids, too, a step after it was chosen. A dashboard button would not notice.
class AidMarkers : public Component {
public:
    // Filled by AddAids, one for each aid.
    std::vector<Ref<ZELK_UI_DashboardButton>> buttons;

    void OnFrame() override {
        for (const Ref<ZELK_UI_DashboardButton>& button : buttons) button->CheckImage();
    }
};

// The vehicle of a challenge keeps its own preset, whatever is chosen here.
class PresetRow : public ZELK_UIComponent {
public:
    std::vector<Ref<SceneObject>> parts;

    // This runs on the page and not on one of the parts: a part that is switched off would get no
    // more frames and could never show itself again. Without a vehicle the parts are shown.
    void OnFrame() override {
        const ZELK_CarController* const car = ZELKSceneManager().activePlayerVehicle.get();
        for (const Ref<SceneObject>& part : parts) part->SetActive(!(car && car->useCustomBehavior));
    }
};

// A dropdown in a row of its own, with the component that ties it to its value.
template <class Setter>
SceneObject& AddChoice(SceneObject& page, std::string label, const std::vector<std::string>& options, void (Setter::*set)(int)) {
    // The setter receives the index of the chosen option, so the order of the options has to match
    // the numbers it expects. The whole row is returned, not just the value, so that a caller can
    // hide it.
    SceneObject& value = AddRow(page, label);
    Dropdown& dropdown = AddDropdown(value, options, label);
    dropdown.changed.Wire(dropdown.Host().Add<Setter>(), set);
    return *value.Parent();
}

// The component does the work, so no click is wired here. It is returned for callers such as
// AddAids that have more to set on it.
ZELK_UI_DashboardButton& Perform(Button& button, Action action) {
    auto& doer = button.Host().Add<ZELK_UI_DashboardButton>();
    doer.buttonType = action;
    return doer;
}

void AddDisplayPage(Dashboard& dashboard) {
    SceneObject& page = AddPage(dashboard, "Display", Sign::Display, "What the picture shows, and how fine it is drawn.");
    AddSection(page, "Picture");
    std::vector<std::string> levels;
    // The names stay in the order of Qualities(), so an option's index is the index of its
    // quality.
    for (const Quality& quality : Graphics::Qualities()) levels.push_back(quality.name);
    Dropdown& quality = AddDropdown(AddRow(page, "Quality"), levels, "Quality");
    // The dropdown itself is passed along as a fixed argument, so the setter reads the choice from
    // it.
    quality.changed.Wire(quality.Host().Add<ZELK_UI_SetQuality>(), &ZELK_UI_SetQuality::SetQualityLevel, &quality);

    auto& clock = page.Add<ZELK_UI_TimeOfDay>();
    SceneObject& hour = AddRow(page, "Time of day");
    clock.rows = {hour.Parent()};
    clock.slider = &AddSlider(hour, 0, 24, "Hour");
    // The step is a share of the slider's range: 0.5 / 24 of 24 hours is half an hour for a key
    // press.
    clock.slider->keyStep = 0.5f / 24;
    clock.label = &ValueLabel(hour, "", 64);

    AddSection(page, "Instruments");
    // SetGaugeStyle gets the index of the option, so a new style must be put where its number
    // says.
    dashboard.gaugeStyleDropdown = &AddDropdown(AddRow(page, "Gauge"), {"Radial", "Analogue", "Digital", "Minimal", "Compact"}, "Gauge");
    dashboard.gaugeStyleDropdown->changed.Wire(dashboard, &Dashboard::SetGaugeStyle);
    AddThemes(dashboard, AddRow(page, "Theme"));

    Toggle& telemetry = AddToggle(AddRow(page, "Telemetry"), "", "Telemetry");
    telemetry.changed.Wire(telemetry.Host().Add<TelemetrySwitch>(), &TelemetrySwitch::Show);

    auto& driver = *dashboard.Host().Get<ZELK_UI_DriverCamera>();
    driver.toggleButton = &AddButton(AddRow(page, "Driver's picture"), "Show or hide", {.name = "Driver"});
    driver.toggleButton->clicked.Wire(driver, &ZELK_UI_DriverCamera::Toggle);
    // The sheet would cover the picture that was just switched, so the same click closes it.
    driver.toggleButton->clicked.Wire(dashboard, &Dashboard::CloseSettings);
}

void AddAudioPage(Dashboard& dashboard) {
    SceneObject& page = AddPage(dashboard, "Audio", Sign::Speaker, "Engines, tyres, crashes and wind, all together.");
    AddSection(page, "Output");
    // One component on the page serves the switch, the slider and the label, so it is given all
    // three.
    auto& audio = page.Add<ZELK_UI_SetAudio>();
    audio.audioToggle = &AddToggle(AddRow(page, "Sound"), "", "Sound");
    audio.audioToggle->changed.Wire(audio, &ZELK_UI_SetAudio::SetAudioEnabled);
    SceneObject& volume = AddRow(page, "Volume");
    audio.volumeSlider = &AddSlider(volume, 0, 1, "Volume");
    audio.volumeSlider->changed.Wire(audio, &ZELK_UI_SetAudio::SetVolume);
    audio.volumeLabel = &ValueLabel(volume, "", 64);
}

void AddControlsPage(Dashboard& dashboard) {
    SceneObject& page = AddPage(dashboard, "Controls", Sign::Gamepad, "What is in use can be changed: keys and gamepad, or the screen.");
    AddSection(page, "Keys and gamepad");
    dashboard.rebindInputsButton = &AddButton(AddRow(page, "Bindings"), "Change", {.name = "Rebind"});
    // True is bound as the argument, so the click opens the page for the bindings. That page must
    // exist already, as it is dereferenced here.
    dashboard.rebindInputsButton->clicked.Wire(*dashboard.rebindInputs, &SceneObject::SetActive, true);

    AddSection(page, "Touch");
    AddChoice(page, "Steering", {"Buttons", "Tilt", "Wheel", "Stick"}, &ZELK_UI_SetMobileController::SetMobileController);
    AddHint(page, "Wheel, stick and tilt steer more finely than buttons.");
    auto& editor = *dashboard.Host().Get<ZELK_UI_MobileLayoutManager>();
    SceneObject& places = AddRow(page, "Places on the screen");
    dashboard.editControlsButton = &AddButton(places, "Move");
    // Moving the controls needs a free view of the screen, so the settings close before the editor
    // starts. Resetting them needs no view and leaves the settings open.
    dashboard.editControlsButton->clicked.Wire(dashboard, &Dashboard::CloseSettings);
    dashboard.editControlsButton->clicked.Wire(editor, &ZELK_UI_MobileLayoutManager::EnterEditMode);
    dashboard.resetControlsButton = &AddButton(places, "Reset");
    dashboard.resetControlsButton->clicked.Wire(editor, &ZELK_UI_MobileLayoutManager::RestoreDefaults);
}

void AddAids(SceneObject& page) {
    struct Aid {
        std::string_view name;
        Action action;
    };
    // Six aids in two columns make three rows. A further aid needs only an entry here, with an
    // action that the dashboard button knows.
    constexpr Aid kAids[] = {{"ABS", Action::ABS}, {"Steering helper", Action::SteeringHelper},
                             {"ESP", Action::ESP}, {"Traction helper", Action::TractionHelper},
                             {"TCS", Action::TCS}, {"Spin damping", Action::AngularDragHelper}};
    SceneObject& grid = Cells(page, "Assists", 2, Vector2{kControl});
    grid.Add<LayoutHints>();
    auto& markers = grid.Add<AidMarkers>();
    for (const Aid& aid : kAids) {
        const SwitchButton button = AddSwitchButton(grid, aid.name);
        markers.buttons.push_back(&Perform(button.button, aid.action));
        // The marker that shows an aid as on belongs to the switch button; the component has to
        // know it for CheckImage to keep it up to date.
        markers.buttons.back()->imageOn = &button.on;
    }
}

void AddDrivingPage(Dashboard& dashboard) {
    SceneObject& page = AddPage(dashboard, "Driving", Sign::Gears, "How the vehicle shifts, and what helps its driver.");
    std::vector<std::string> presets;
    // Read once, when the page is built, and kept in the order of behaviorTypes, because the
    // setter is given the index.
    for (const ZELK_Settings::BehaviorType& preset : Dashboard::ZELKSettings().behaviorTypes) presets.push_back(preset.behaviorName);
    AddSection(page, "Vehicle");
    auto& preset = page.Add<PresetRow>();
    // The row and its hint are hidden together; the hint alone would explain a choice that is not
    // there.
    preset.parts.push_back(&AddChoice(page, "Preset", presets, &ZELK_UI_SetBehaviorType::SetBehaviorType));
    preset.parts.push_back(&AddHint(page, "A preset sets tyres, steering and aids at once.").Host());
    // Whatever its name suggests, GetGearbox is what receives the chosen index here.
    AddChoice(page, "Gearbox", {"Automatic", "Automatic with D N R P", "Manual"}, &ZELK_UI_SetGearbox::GetGearbox);
    SceneObject& parts = AddRow(page, "Body and trailer");
    dashboard.mechanicalRigButton = &AddButton(parts, "Body on / off");
    Perform(*dashboard.mechanicalRigButton, Action::MechanicalRigVisibility);
    dashboard.trailerDetachButton = &AddButton(parts, "Unhitch");
    Perform(*dashboard.trailerDetachButton, Action::TrailAttachDetach);

    AddSection(page, "Aids");
    AddAids(page);
}

}

void content::AddSettingsPages(Dashboard& dashboard) {
    AddDisplayPage(dashboard);
    AddDrivingPage(dashboard);
    AddControlsPage(dashboard);
    AddAudioPage(dashboard);
    AddShortcut(dashboard, "Photo", Sign::Photo)
        .clicked.Wire(*dashboard.Host().Get<ZELK_UI_PhotoMode>(), &ZELK_UI_PhotoMode::TogglePhotoMode);
}
