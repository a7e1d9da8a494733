// The driving canvas on a desktop, a laptop and a phone with a notch.
#include "Gallery.h"
#include "content/panels/DrivingCanvas.h"
#include "damage/ZELK_Damage.h"
#include "effects/lights/ZELK_TimeOfDay.h"
#include "engine/core/Preferences.h"
#include "engine/core/Screen.h"
#include "engine/core/World.h"
#include "engine/render/Graphics.h"
#include "engine/ui/Dropdown.h"
#include "engine/ui/Element.h"
#include "ui/ZELK_UI_PhotoMode.h"
#include "ui/hud/ZELK_UI_DriverCamera.h"
#include "ui/hud/ZELK_UI_ModernDashboard.h"
#include "ui/hud/ZELK_UI_ThemeApplier.h"
#include "ui/settings/ZELK_UI_SettingsLayout.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/control/ZELK_Input.h"
#include "vehicle/drivetrain/ZELK_Gearbox.h"
#include "vehicle/settings/ZELK_Settings.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;

namespace {

// Takes the modern dashboard through its gauge styles, settings pages and photo mode, and
// photographs each state for four screens. MakeSheet sets the static Screen fields first, then
// builds sheet, studio, canvas and car, and lends them to AddInstruments, which is left out on an
// upright screen, and to AddMenus. Both work on one running program, so a state set for one
// picture lasts into the next until it is undone. Screen and the stored preferences are put back
// at the end for the sheets that follow.
constexpr int kFade = 14;  // frames

// Does nothing where no clock exists.
void SetHour(float hour) {
    if (ZELK_TimeOfDay* clock = ZELK_TimeOfDay::Instance()) clock->SetHour(hour);
}

// Yields six pictures, three rows of the two-column sheet. Hour and theme are set back at the end,
// because AddMenus films the same program next.
void AddInstruments(gallery::Sheet& sheet, gallery::Studio& studio, ZELK_UI_ModernDashboard& dashboard, ZELK_CarController& car) {
    const auto add = [&](int style, std::string_view label) {
        dashboard.SetGaugeStyle(style);
        // 28 frames, and Add runs one more. Whatever was changed before the call has this long to
        // show.
        studio.Run(2 * kFade);
        sheet.Add(studio, label);
    };
    Shared<ZELK_Inputs> inputs;
    inputs->throttleInput = 1;
    studio.Run(5);
    // Nothing takes this override back, so full throttle stays the car's input for the pictures
    // that follow.
    car.Inputs()->OverrideInputs(inputs);
    studio.RunSeconds(4);
    add(0, "Radial");

    // Four unequal values, so that the zones can be told apart. Neither these nor the flat tyre
    // are mended afterwards; later pictures have them too.
    car.Damage()->zoneHealth = {20, 100, 60, 90};
    car.AllWheelColliders()[2]->Deflate();
    ZELK_Events::Event_OnZELKUIInformer("Nothing to replay yet");
    dashboard.Host().Get<ZELK_UI_DriverCamera>()->Open();
    car.Gearbox()->transmissionType = ZELK_Gearbox::TransmissionType::Manual;
    add(1, "Analogue; damage, a message, the driver");
    dashboard.Host().Get<ZELK_UI_DriverCamera>()->Close();

    car.Gearbox()->transmissionType = ZELK_Gearbox::TransmissionType::Automatic_DNRP;
    // The reference is kept to hide the telemetry again before the compact gauge is filmed.
    SceneObject& telemetry = World::Instantiate(*dashboard.ZELKSettings().ZELKTelemetry);
    studio.RunSeconds(3);
    add(2, "Digital; telemetry");
    telemetry.SetActive(false);
    add(4, "Compact");

    SetHour(23);
    add(3, "Minimal, by night");
    dashboard.Host().Get<ZELK_UI_ThemeApplier>()->SetTheme(1);
    add(0, "Ice, by night");
    dashboard.Host().Get<ZELK_UI_ThemeApplier>()->SetTheme(0);
    SetHour(11);
}

void AddMenus(gallery::Sheet& sheet, gallery::Studio& studio, ZELK_UI_ModernDashboard& dashboard, bool wide) {
    const auto add = [&](std::string_view label) {
        studio.Run(kFade);
        sheet.Add(studio, label);
    };
    dashboard.ToggleSettings();
    auto& layout = *World::Find<ZELK_UI_SettingsLayout>();
    // Tests, then decrements: three cards give pages 2, 1, 0, and no cards give none. Page 0 comes
    // last, so its open dropdown hangs over no other page.
    for (int page = static_cast<int>(layout.cards.size()); page-- > 0;) {
        layout.SelectCategory(page);
        if (page == 0) dashboard.gaugeStyleDropdown->Open();
        add(layout.cards[page]->Host().name);
    }
    dashboard.gaugeStyleDropdown->Close();
    // An upright sheet ends here, with one picture per card; a wide one gets two more.
    if (!wide) return;

    dashboard.rebindInputs->SetActive(true);
    add("Bindings");
    dashboard.rebindInputs->SetActive(false);
    dashboard.Host().Get<ZELK_UI_PhotoMode>()->TogglePhotoMode();
    add("Photo mode");
    dashboard.Host().Get<ZELK_UI_PhotoMode>()->TogglePhotoMode();
}

// A notch is what makes the screen a phone: with all edges 0, mobile stays false and dpi 0.
void MakeSheet(std::string name, int width, int height, Edges notch = {}) {
    Screen::mobile = notch != Edges{};
    Screen::dpi = Screen::mobile ? 440 : 0;
    Screen::covered = notch;
    {
        // The inner block ends before Screen is reset. Within it the studio goes first, then the
        // sheet, which is written as it goes.
        gallery::Sheet sheet(std::move(name), width > height ? 2 : 4, width, height);
        gallery::Studio studio;
        Graphics::SetQuality(0);
        ZELK_UI_ModernDashboard& dashboard = content::AddDrivingCanvas(studio.Root());
        dashboard.ZELKSettings().mobileControllerEnabled = Screen::mobile;
        ZELK_CarController& car = studio.AddVehicle(content::kSedan);
        if (width > height) AddInstruments(sheet, studio, dashboard, car);
        AddMenus(sheet, studio, dashboard, width > height);
        // Gauge style and theme must not carry over from this sheet to the next one of the same
        // run.
        for (const char* key : {"ZELK_ModernGaugeStyle", "ZELK_ModernUITheme"}) Preferences::Remove(key);
    }
    Screen::mobile = false;
    Screen::dpi = 0;
    Screen::covered = {};
}

const gallery::Entry desktop{"interface", [] { MakeSheet("interface", 1920, 1080); }};
const gallery::Entry laptop{"interface-laptop", [] { MakeSheet("interface-laptop", 1280, 720); }};
const gallery::Entry phone{"interface-phone", [] { MakeSheet("interface-phone", 2400, 1080, {.left = 110}); }};
const gallery::Entry upright{"interface-upright", [] { MakeSheet("interface-upright", 1080, 2400, {.top = 110}); }};

}
