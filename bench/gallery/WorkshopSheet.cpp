// The workshop's pages on three screens, and all vehicles with what it offers.
#include "Gallery.h"
#include "content/panels/DrivingCanvas.h"
#include "content/workshop/Catalog.h"
#include "effects/lights/ZELK_TimeOfDay.h"
#include "engine/core/Screen.h"
#include "engine/render/Graphics.h"
#include "engine/ui/Button.h"
#include "ui/customization/Managers.h"
#include "ui/hud/ZELK_UI_ModernDashboard.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/settings/ZELK_Settings.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;
using namespace content;

namespace {

void MakePages(std::string name, int width, int height, Edges notch = {}) {
    // The screen is described before the studio and the canvas are made, so they are built for it
    // from the start.
    Screen::mobile = notch != Edges{};
    Screen::dpi = Screen::mobile ? 440 : 0;
    Screen::covered = notch;
    {
        gallery::Sheet sheet(std::move(name), 2, width, height);
        gallery::Studio studio;
        Graphics::SetQuality(0);
        ZELK_UI_ModernDashboard& dashboard = AddDrivingCanvas(studio.Root());
        dashboard.ZELKSettings().mobileControllerEnabled = Screen::mobile;
        ZELK_CarController& car = studio.AddVehicle(kSedan);
        studio.RunSeconds(3);
        dashboard.OpenCustomization();

        // The first name in each visit is the page, which also becomes the caption; the others are
        // clicked on that page in turn. A name given twice is clicked twice, as "More Engine" is.
        // Eight visits fill four rows of two.
        const std::vector<std::string_view> visits[] = {{"Paint", "Red Paint"}, {"Wheels", "Gold mesh"},
                                                        {"Suspension"},         {"Upgrades", "More Engine", "More Engine", "More Speed"},
                                                        {"Spoiler", "Wing"},    {"Decals", "Left", "Number", "Front", "Stripes"},
                                                        {"Siren", "Light bar"}, {"Lights", "Blue"}};
        for (const auto& clicks : visits) {
            // The buttons are searched anew for each click, so one that appears only after an
            // earlier click is found as well. Every button of that name is clicked, and a name
            // without a button does nothing.
            for (const std::string_view click : clicks)
                dashboard.customization->Each<Button>([click](Button& button) {
                    if (button.Host().name == click) button.Click();
                });
            // This page is visited last, so the night doesn't darken the other pictures.
            if (clicks.front() == "Lights") ZELK_TimeOfDay::Instance()->SetHour(23);
            studio.RunSeconds(1.2f);
            sheet.Add(studio, clicks.front());
        }
        // The clicks have gone through the customizer with its saving left as it was, so what they
        // chose is deleted while the car still exists. Dress turns saving off instead.
        car.Customizer()->Delete();
    }
    Screen::mobile = false;
    Screen::dpi = 0;
    Screen::covered = {};
}

void Dress(ZELK_CarController& car, int choice) {
    constexpr Color kPaints[] = {{0.7f, 0.05f, 0.05f, 1}, {0.1f, 0.35f, 0.75f, 1}, {0.05f, 0.05f, 0.06f, 1}};
    ZELK_Customizer& customizer = *car.Customizer();
    // Saving is turned off before the first change, so that none of these outfits is kept for a
    // later run.
    customizer.autoSave = false;
    // The choice runs from 0 to 3 and wraps round the shorter lists: 3 gets the first paint again.
    customizer.PaintManager()->Paint(kPaints[choice % 3]);
    // The wheel set is looked up by style and by the radius fitted now, so each vehicle keeps
    // wheels of its size.
    customizer.WheelManager()->UpdateWheel(catalog::WheelSetIndex(choice % 3, car.AllWheelColliders().front()->FittedRadius()));
    customizer.SpoilerManager()->Upgrade(choice % 2);
    // Not every vehicle has a siren manager. Even choices pass -1 and odd ones 0, the first siren.
    if (customizer.SirenManager()) customizer.SirenManager()->Upgrade(choice % 2 - 1);
    // All four places get the same decal, and the catalog needs at least four of them, one for
    // each choice.
    for (int location = 0; location < 4; ++location) customizer.DecalManager()->Upgrade(location, catalog::Decals()[choice].material);
    // Only the last choice gets neon, the one photographed in the evening.
    customizer.NeonManager()->Upgrade(choice == 3 ? catalog::Neons()[2].material : nullptr);
}

void MakeVehicles() {
    constexpr Vector3 kViews[] = {{5, 2.6f, 6}, {-5, 2.2f, -6}, {-6.5f, 1.6f, 4.5f}, {5, 2.4f, -6}};
    gallery::Sheet sheet("workshop-vehicles", 4);
    for (const Vehicle vehicle : {kSedan, kCoupe, kOffRoader, kMinibus, kRecoveryTruck, kPolice}) {
        gallery::Studio studio;
        ZELK_CarController& car = studio.AddVehicle(vehicle);
        studio.Run(2);
        for (int choice = 0; choice < 4; ++choice) {
            // Each choice changes the same car and overwrites what the one before has set, so
            // Dress has to touch every part each time, even to take the neon off.
            Dress(car, choice);
            if (choice == 3) ZELK_TimeOfDay::Instance()->SetHour(19.5f);
            studio.Look(car.Host(), kViews[choice] * gallery::SizeOf(vehicle), kUp * 0.4f * gallery::SizeOf(vehicle), 26);
            studio.RunSeconds(0.5f);
            sheet.Add(studio, catalog::Decals()[choice].name);
        }
    }
}

const gallery::Entry desktop{"workshop", [] { MakePages("workshop", 1920, 1080); }};
const gallery::Entry laptop{"workshop-laptop", [] { MakePages("workshop-laptop", 1280, 720); }};
const gallery::Entry phone{"workshop-phone", [] { MakePages("workshop-phone", 2400, 1080, {.left = 110}); }};
const gallery::Entry vehicles{"workshop-vehicles", &MakeVehicles};

}
