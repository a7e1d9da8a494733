/*
 * Drives the car's customization sheet through simulated users and checks what reaches the car,
 * the screen and the stored preferences. A change goes from a control to the customizer's loadout
 * at once and, after a short rest, as JSON into the preferences under the car's name. The tests
 * share that one entry, so the fixture removes it when it ends. Screen sizes are set before the
 * fixture is built, and frames have to run between a change and its saving, unless the sheet is
 * closed.
 */
#include "engine/core/Files.h"
#include "engine/render/Camera.h"
#include "engine/ui/Element.h"
#include "engine/ui/Menu.h"
#include "engine/ui/Slider.h"
#include "tests/support/LayoutCheck.h"
#include "tests/ui/DrivingScreen.h"
#include "ui/customization/Managers.h"
#include "ui/customization/ZELK_UI_Customizer.h"

using namespace engine;
using Means = TestUser::Means;

namespace {

// The base sets up the car before the customizer is fetched from it. Removing the entry at the end
// lets the next screen, also the next round of a loop, start with nothing saved.
struct Workshop : DrivingScreen {
    ZELK_Customizer& customizer = *car.Customizer();
    ~Workshop() { Preferences::Remove("Sedan"); }

    // Reads the saved text, not the loadout on the car, so a change that was applied but not saved
    // shows up.
    static ZELK_CustomizationLoadout Stored() { return ZELK_CustomizationLoadout::FromJson(Preferences::Text("Sedan")).value(); }
};

}

TEST(Workshop, EveryDeviceChangesSomethingOnEveryPageAndResetsIt) {
    for (const Means means : {Means::Keys, Means::Gamepad, Means::Mouse, Means::Touch}) {
        SCOPED_TRACE(static_cast<int>(means));
        // Must stand before the screen, which is then built at this size.
        const TestScreen size(means == Means::Touch ? TestScreen::kPhone : TestScreen::kLaptop);
        Workshop screen;
        TestUser user = screen.User(means);
        for (const char* control : {"Options", "Workshop", "Red Paint"}) user.Press(control);
        // Red paint with green at one half gives the (1, 0.5, 0) expected below.
        user.Slide("Green", 0.5f);
        for (const char* control : {"Wheels", "Black star", "Upgrades", "More Brake", "Spoiler", "Wing", "Siren", "Light bar", "Decals",
                                    "Right", "Flames", "Lights", "Violet", "Suspension"})
            user.Press(control);
        user.Slide("Camber Rear", 0.75f);
        user.Press("Done");
        EXPECT_FALSE(Menu::Top());
        EXPECT_LT(screen.car.absoluteSpeed(), 0.5f) << "keys in a menu drove";

        const ZELK_CustomizationLoadout stored = Workshop::Stored();
        // A tolerance, since a slider moved by a device need not stop exactly at one half.
        EXPECT_LT(glm::length(stored.paint - Color(1, 0.5f, 0, 1)), 0.03f);
        // One press of More Brake makes level 1. The others are places in their lists, so the
        // light bar's 0 is a choice too.
        EXPECT_EQ((std::array{stored.wheel, stored.brakeLevel, stored.spoiler, stored.siren, stored.decalIndexRight, stored.neonIndex}),
                  (std::array{4, 1, 1, 0, 2, 2}));
        EXPECT_EQ(stored.customizationData->cambersRear, 4);

        // Resetting takes two presses. Neither two with a change of page between them, nor one
        // before Done and one after reopening, nor two in quick succession may clear the entry.
        for (const char* control :
             {"Options", "Workshop", "Reset all", "Suspension", "Reset all", "Done", "Options", "Workshop", "Reset all", "Reset all"})
            user.Press(control);
        EXPECT_TRUE(Preferences::Has("Sedan")) << "one press or a double click takes all back";
        // The last press still waits for its confirmation after these frames, and the next one
        // gives it.
        user.Wait(25);
        user.Press("Reset all");
        EXPECT_FALSE(Preferences::Has("Sedan"));
        // The sliders have to follow the reset as well, not just the stored entry.
        EXPECT_EQ(TestUser::Find("Camber Rear")->Get<Slider>()->Value(), 0);
        EXPECT_TRUE(TestWorld::log.empty()) << TestWorld::log.front();
    }
}

TEST(Workshop, EveryPageFitsEveryScreenBesideTheCarAndLookingChangesNothing) {
    for (const TestScreen::Size& size : {TestScreen::kDesktop, TestScreen::kLaptop, TestScreen::kPhone, {"4:3", 1024, 768, 0, {}}}) {
        SCOPED_TRACE(size.name);
        const TestScreen testScreen(size);
        Workshop screen;
        // Of these sizes, one with a dpi is used by touch; the 4:3 screen has 0 and gets the
        // mouse.
        TestUser user = screen.User(size.dpi > 0 ? Means::Touch : Means::Mouse);
        screen.world.RunSeconds(2);
        screen.dashboard.OpenCustomization();
        const Element& sheet = *screen.dashboard.customization->FindChild("Sheet")->Get<Element>();
        for (const char* page : {"Paint", "Wheels", "Suspension", "Upgrades", "Spoiler", "Siren", "Decals", "Lights"}) {
            user.Wait(1);
            user.Press(page);
            user.Wait(30);
            EXPECT_EQ(LayoutFaults(), "") << page;
            // One point behind the car's origin and one before it, both on its centre line, have
            // to lie between the left edges of the screen and of the sheet.
            for (const float z : {-2.35f, 2.27f}) {
                const float x = Camera::Main()->ToScreen(screen.car.Host().PointToWorld({0, 0, z})).x;
                EXPECT_TRUE(x > 0 && x < sheet.ToScreen({sheet.Area().x, 0}).x) << page << ": " << x;
            }
        }
        user.Press("Paint");
        EXPECT_NEAR(TestUser::Find("Own mixture/Blue/Blue")->Get<Slider>()->Value(), 0.42f, 0.001f) << "the sedan's own";
        // A single press only asks, so this checks the layout with the question showing and resets
        // nothing.
        user.Press("Reset all");
        EXPECT_EQ(LayoutFaults(), "") << "asking back";
        user.Press("Done");
        EXPECT_FALSE(Preferences::Has("Sedan"));
        // The camera has to be back in its resting pose once the sheet is closed.
        EXPECT_EQ(Camera::Main()->Host().LocalRotation(), Quaternion());
    }
}

TEST(Workshop, ASliderAppliesAtOnceAndSavesWhenItRests) {
    Workshop screen;
    screen.dashboard.OpenCustomization();
    screen.User(Means::Mouse).Wait(15);
    screen.User(Means::Mouse).Press("Suspension");
    Slider& slider = *TestUser::Find("Springs Front")->Get<Slider>();
    // Steps of 1000 are exact in a float, so the loop does reach 60000 and the values can be
    // compared for equality.
    for (float rate = 40000; rate <= 60000; rate += 1000) {
        slider.Set(rate);
        screen.world.Run(5);
        EXPECT_EQ(screen.customizer.loadout.customizationData->suspensionSpringForceFront, rate);
    }
    // Each change starts the wait anew. Five frames after the last one nothing is saved yet, after
    // ten it is.
    EXPECT_FALSE(Preferences::Has("Sedan"));
    screen.world.Run(5);
    EXPECT_EQ(Workshop::Stored().customizationData->suspensionSpringForceFront, 60000);

    // Lifting the rear tilts the car, which must not set it rolling.
    TestUser::Find("Ride height Rear")->Get<Slider>()->Set(1);
    screen.world.RunSeconds(3);
    EXPECT_LT(screen.car.absoluteSpeed(), 0.1f) << "it rolls out of the workshop";

    // An unusual number, so that finding it in the file below can't be a chance match. No frame
    // runs before the sheet is hidden, so hiding has to save by itself.
    slider.Set(20011);
    screen.dashboard.customization->SetActive(false);
    EXPECT_EQ(Workshop::Stored().customizationData->suspensionSpringForceFront, 20011);
    EXPECT_NE(Files::ReadText(Files::DataFolder() / "preferences.json").find("20011"), std::string::npos) << "a kill would lose it";
}

TEST(Workshop, TakesThePlaceOfTheMenuInWhichItsBayIsReached) {
    // The type of the whole list is deduced from the first entry, so that one has to name it. The
    // last control of each way tells which menu is open when the workshop comes.
    for (const std::vector<const char*>& ways : {std::vector{"Options"},
                                                 {"Options", "Controls Page", "Rebind"},
                                                 {"Options", "Controls Page", "Move"},
                                                 {"Options", "Features Page", "Open the lab"}}) {
        Workshop screen;
        // Only the way that ends in Move runs with the mobile controller on.
        screen.dashboard.ZELKSettings().mobileControllerEnabled = ways.back() == std::string_view("Move");
        TestUser user = screen.User(Means::Mouse);
        for (const char* control : ways) user.Press(control);
        screen.dashboard.customization->SetActive(true);  // as the bay does
        user.Wait(20);
        EXPECT_EQ(LayoutFaults(), "") << ways.back();
        // The full path picks the workshop's own Done. Afterwards none may be found, not even one
        // of the menu it replaced.
        user.Press("Workshop/Sheet/Column/Header/Done");
        EXPECT_FALSE(screen.dashboard.IsMenuOpen()) << ways.back();
        EXPECT_FALSE(TestUser::Find("Done")) << ways.back();
    }
}

TEST(Workshop, AnUpgradeTellsWhatTheNextLevelBrings) {
    Workshop screen;
    auto& manager = *screen.customizer.UpgradeManager();
    auto& button = screen.Find<ZELK_UI_Upgrade>();
    manager.UpgradeEngineWithoutSave(2);
    // Below the top level the text shows the present and the next value; at level 5 there is no
    // next, so one value stands alone.
    EXPECT_EQ(button.GetStatText(manager, 2), "254 > 262 Nm");
    manager.UpgradeEngineWithoutSave(5);
    EXPECT_EQ(button.GetStatText(manager, 5), "276 Nm");
    button.upgradeClass = ZELK_UI_Upgrade::UpgradeClass::Handling;
    EXPECT_EQ(button.GetStatText(manager, 0), "100 > 104%");
    // The decimals go by the value before rounding: 9.996 is below 10 and keeps two, which gives
    // 10.00, while 12.5 gets none and becomes 12, not 13.
    EXPECT_EQ(ZELK_UI_Upgrade::FormatStatValue(9.996f) + " " + ZELK_UI_Upgrade::FormatStatValue(12.5f), "10.00 12");
}
