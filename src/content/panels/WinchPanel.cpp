#include "challenges/winch_recovery/ZELK_UI_Winch.h"
#include "content/panels/DrivingPanels.h"
#include "content/panels/PanelKit.h"
#include "content/panels/TouchControls.h"
#include "engine/core/Screen.h"
#include "engine/ui/Hotkey.h"
#include "input/touch/ZELK_UIController.h"
#include "ui/hud/ZELK_UI_ModernDashboard.h"

using namespace engine;
using namespace content::kit;

// The buttons only show their keys: the winch's actions hear them.
void content::AddWinchPanel(ZELK_UI_ModernDashboard& dashboard, SceneObject& hud) {
    const Vector2 button{194, ThumbSize()};
    SceneObject& buttons = Cells(hud, "Winch", 2, button);
    Pin(buttons, kLowerLeft, 2.0f * button + kGap);
    PlaceBesideSteering(buttons, Screen::mobile ? dashboard.gearUpButton.get() : nullptr);
    const auto add = [&](std::string_view words, std::string_view key) -> Button& {
        Button& added = AddButton(buttons, words, {.look = Look::Glass, .keys = {.key = key}});
        added.Host().Get<Hotkey>()->key.clear();
        return added;
    };

    auto& panel = dashboard.Host().Add<ZELK_UI_Winch>();
    panel.controls = &buttons;
    panel.payout = &add("PAY OUT", "j").Host().Add<ZELK_UIController>();
    panel.reel = &add("REEL IN", "u").Host().Add<ZELK_UIController>();
    panel.attach = &add("ATTACH", "g");
    panel.detach = &add("DETACH", "h");
    KeepLegible(buttons);
    buttons.SetActive(false);
}
