#include "content/scenes/Hub.h"

#include "challenges/demo/ZELK_DemoAIO.h"
#include "challenges/hub/WendmoorDemoHub.h"
#include "content/panels/MainMenu.h"
#include "content/panels/SettingsSheet.h"
#include "content/scenes/DemoMenu.h"
#include "engine/core/Screen.h"
#include "engine/core/World.h"
#include "engine/ui/CanvasInput.h"
#include "ui/hud/ZELK_UI_ModernDashboard.h"

using namespace engine;
using QuorvanGames::Wendmoor::WendmoorDemoHub;

namespace {

// Both menus outlive the scene, so that nothing in it can be wired to them.
class WayHome : public Component {
public:
    void Go() {
        if (auto* hub = World::Find<WendmoorDemoHub>()) hub->ReturnToMenu();
        else if (ZELK_DemoAIO* switcher = ZELK_DemoAIO::Instance()) switcher->LoadScene(content::kDemoMenu);
    }
};

}

void content::BuildHub(SceneObject& scene) {
    scene.AddChild("Event System").Add<CanvasInput>();
    AddWayHome(scene, nullptr);
}

void content::AddWayHome(SceneObject& scene, ZELK_UI_ModernDashboard* dashboard) {
    if (!World::Find<WendmoorDemoHub>() && !ZELK_DemoAIO::Instance()) AddMainMenu(scene).menuScenePath = kHub;
    if (!dashboard) return;
    Button& home = sheet::AddAction(*dashboard, "Home", "HomeButton");
    home.Host().SetSiblingIndex(home.Host().SiblingIndex() - 1);  // Quit stays the last
    home.clicked.Wire(*dashboard, &ZELK_UI_ModernDashboard::CloseSettings);
    WireHome(home);
    // A phone has its own way out of a program, and room beside five pages for three actions only.
    if (Screen::mobile) World::DestroyNow(home.Host().Parent()->FindChild("QuitButton"));
    // Four actions fill the bar: their words need the whole width of the buttons.
    home.Host().Parent()->Each<Text>([](Text& words) { kit::Inset(words.Host(), {}); }, Inactive::Include);
}

void content::WireHome(Button& button) { button.clicked.Wire(button.Host().Add<WayHome>(), &WayHome::Go); }
