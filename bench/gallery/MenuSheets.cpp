// The pictures for the menu's cards, the menu itself, and each of its scenes as it begins.
#include <filesystem>

#include "Gallery.h"
#include "challenges/WendmoorTaskNotification.h"
#include "challenges/drift/DriftChallenge.h"
#include "content/scenes/Cards.h"
#include "content/scenes/CrashYard.h"
#include "content/scenes/DemoMenu.h"
#include "content/scenes/FreeDrive.h"
#include "content/scenes/Hub.h"
#include "engine/core/Screen.h"
#include "engine/core/World.h"
#include "engine/math/Rotation.h"
#include "engine/physics/RigidBody.h"
#include "engine/ui/Canvas.h"
#include "featurelab/panel/ZELK_FeatureLabUI.h"
#include "ui/hud/ZELK_UI_ModernDashboard.h"
#include "ui/settings/ZELK_UI_SettingsLayout.h"
#include "vehicle/ZELK.h"
#include "vehicle/car/ZELK_CarController.h"

using namespace engine;

namespace {

// Photographs the menu, its cards and the scenes behind them. The functions open a studio per
// scene, let it run for a while, and add one or more pictures to a sheet. For the cards, the
// interface is taken away first, apart from canvases in the world, and two scenes get special
// care: the lab's panel is moved to a canvas of its own, and the drift car is set sliding. This
// constant is the game time that most of the other scenes get before their picture.
constexpr float kSettled = 2;  // s

// The lab's card shows its panel, larger than life.
void KeepLabInPicture(SceneObject& root) {
    // Null in scenes without the lab, which are left as they are.
    auto* const lab = World::Find<ZELK_FeatureLabUI>();
    if (!lab) return;
    lab->SetEnabled(false);  // else it would enlarge its type for the small picture
    // Must be made after the loop that disables the canvases, or it would be disabled with them.
    auto& canvas = root.AddChild("Lab Canvas").Add<Canvas>();
    canvas.reference = {1440, 810};
    lab->Host().SetParent(&canvas.Host(), Keep::LocalPose);
    lab->Host().FindChild("Toast")->SetActive(false);
}

// The card of the drift square shows a slide, and is filmed from the car; all others from the scene's origin.
SceneObject& Slide(gallery::Studio& studio) {
    // Also tells the scenes apart: without a drift challenge the camera's place is taken from the
    // root, which stands still.
    const auto* drift = World::Find<QuorvanGames::Wendmoor::Drift::DriftChallenge>();
    if (!drift) return studio.Root();
    ZELK_CarController& car = *drift->Vehicle();
    ZELK::Transport(&car, {-16, 0.1f, 18}, TurnAbout(kUp, 140), true);
    // The velocity is set anew every 0.1 s for 2.4 s, so that the tyres cannot end the slide. It
    // is given in the car's frame, 10 m/s sideways and 11 ahead, and so turns with the car.
    for (int i = 0; i < 24; ++i) {
        car.Rigid()->SetVelocity(car.Host().Rotation() * Vector3(-10, 0, 11));
        studio.RunSeconds(0.1f);
    }
    return car.Host();
}

// The program shows those in src/content/cards.
const gallery::Entry cards{"cards", [] {
                               constexpr int kLarger = 3;  // the lab chooses its type for the screen on which it starts
                               // The sheets' names contain this folder. A folder that is already
                               // there is no error.
                               std::filesystem::create_directories("pictures/cards");
                               for (const content::MenuCard& card : content::Cards()) {
                                   // Takes what follows the last slash: Scenes/StuntArena gives
                                   // cards/StuntArena. Without a slash rfind returns npos, and
                                   // adding 1 wraps to 0, which keeps the whole name.
                                   gallery::Sheet sheet("cards/" + card.scene.substr(card.scene.rfind('/') + 1), 1, 512, 288);
                                   // The scene starts on a screen of 1536 by 864 and is filmed on
                                   // one of 512 by 288. The size must be back before the sheet
                                   // takes its picture.
                                   Screen::width *= kLarger, Screen::height *= kLarger;
                                   gallery::Studio studio(card.scene);
                                   studio.RunSeconds(card.view.seconds);
                                   Screen::width /= kLarger, Screen::height /= kLarger;
                                   World::Each<Canvas>([](Canvas& canvas) { canvas.SetEnabled(canvas.inWorld); });
                                   KeepLabInPicture(studio.Root());
                                   // For the drift scene, Slide runs another 2.4 s before the
                                   // camera is placed.
                                   studio.Look(Slide(studio), card.view.from, card.view.at, card.view.fieldOfView);
                                   sheet.Add(studio, "");
                               }
                           }};

void PhotographMenu(const std::string& name, int width, int height) {
    gallery::Sheet sheet(name, 1, width, height);
    gallery::Studio studio(content::kHub);
    studio.Run(5);
    World::FindObject("Caption")->SetActive(false);
    sheet.Add(studio, "");
}

void PhotographStarts(const std::string& name, int width, int height) {
    gallery::Sheet sheet(name, 3, width, height);
    for (const content::MenuCard& card : content::Cards()) {
        // Lives for one turn of the loop, so each scene has ended before the next one starts.
        gallery::Studio studio(card.scene);
        studio.RunSeconds(kSettled);
        sheet.Add(studio, card.title);
    }
}

// Nine pictures in three columns. The inner blocks end one studio before the next is opened.
void PhotographDemo() {
    gallery::Sheet sheet("demo", 3, 960, 540);
    {
        gallery::Studio studio(content::kFreeDrive);
        // Just four frames, to catch the start that the two seconds below would run past.
        studio.Run(4);
        sheet.Add(studio, "Warming up");
        studio.RunSeconds(kSettled);
        ZELK_UI_ModernDashboard& dashboard = *World::Find<ZELK_UI_ModernDashboard>();
        dashboard.ToggleSettings();
        World::Find<ZELK_UI_SettingsLayout>()->SelectCategory(1);
        studio.RunSeconds(0.5f);
        sheet.Add(studio, "Swap, and Home");
        // The second toggle closes the settings, which would otherwise cover the views of the
        // stations.
        dashboard.ToggleSettings();
        studio.RunSeconds(0.5f);
        // Seen from the root, so these are places in the scene and not relative to the car.
        studio.Look(studio.Root(), {-158, 5, -108}, {-110, 2, -92}, 45);
        sheet.Add(studio, "Stations");
        studio.Look(studio.Root(), {-50, 9, -235}, {-50, 0, -175}, 45);
        sheet.Add(studio, "Spikes, limiter, teleporter");
    }
    {
        using Banner = QuorvanGames::Wendmoor::WendmoorTaskNotification;
        gallery::Studio studio(content::kCrashYard);
        // The result is set by hand; no stage is driven for it.
        World::Find<Banner>()->SetResult(Banner::Outcome::Success, "Timed stage complete.");
        studio.RunSeconds(kSettled);
        sheet.Add(studio, "Banner");
    }
    // The scene's name serves as the label too.
    for (const char* scene : {content::kDemoMenu, "Api", "OverrideInputs", "Customization"}) {
        gallery::Studio studio(scene);
        studio.RunSeconds(kSettled);
        sheet.Add(studio, scene);
    }
}

const gallery::Entry menuOnPhone{"menu-phone", [] { gallery::OnPhone(&PhotographMenu, "menu-phone"); }};
const gallery::Entry startsOnPhone{"starts-phone", [] { gallery::OnPhone(&PhotographStarts, "starts-phone"); }};
const gallery::Entry demo{"demo", &PhotographDemo};
const gallery::Entry menu{"menu", [] { PhotographMenu("menu", 1920, 1080); }};
const gallery::Entry starts{"starts", [] { PhotographStarts("starts", 640, 360); }};

}
