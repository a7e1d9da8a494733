/*
 * Adds the four winch buttons to the driving display and hands them to ZELK_UI_Winch, which sits
 * on the dashboard's own object and so stays active while the buttons are hidden. They start
 * hidden.
 */
#include "challenges/winch_recovery/ZELK_UI_Winch.h"
#include "content/panels/DrivingPanels.h"
#include "content/panels/PanelKit.h"
#include "content/panels/TouchControls.h"
#include "engine/core/Screen.h"
#include "engine/core/World.h"
#include "engine/ui/Hotkey.h"
#include "input/touch/ZELK_UIController.h"
#include "ui/hud/ZELK_UI_ModernDashboard.h"

using namespace engine;
using namespace content::kit;

// The buttons only show what works the winch: its actions hear that.
void content::AddWinchPanel(ZELK_UI_ModernDashboard& dashboard, SceneObject& hud) {
    const Vector2 button{Screen::mobile ? 244 : 204, ThumbSize()};
    SceneObject& buttons = Cells(hud, "Winch", 2, button);
    // Room for two columns and two rows with one gap between: on a desktop 2 * 204 plus the gap in
    // width.
    Pin(buttons, kLowerLeft, 2.0f * button + kGap);
    PlaceBesideSteering(buttons, Screen::mobile ? dashboard.gearUpButton.get() : nullptr);
    const auto add = [&](std::string_view words, Keys keys) -> Button& {
        Button& added = AddButton(buttons, words, {.look = Look::Glass, .keys = keys});
        // The keys are passed so that the button shows them. Its hotkey goes at once, or a key
        // would press the button as well as work the winch's action.
        World::DestroyNow(added.Host().Get<Hotkey>());
        return added;
    };

    auto& panel = dashboard.Host().Add<ZELK_UI_Winch>();
    panel.controls = &buttons;
    panel.payout = &add("PAY OUT", {"j", "A+B ↑"}).Host().Add<ZELK_UIController>();
    panel.reel = &add("REEL IN", {"u", "A+B ↓"}).Host().Add<ZELK_UIController>();
    panel.attach = &add("ATTACH", {"g", "B"});
    panel.detach = &add("DETACH", {"h", "Hold B"});
    KeepLegible(buttons);
    buttons.SetActive(false);
}
