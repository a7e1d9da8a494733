#include "challenges/winch_recovery/ZELK_UI_Winch.h"
#include "content/panels/DrivingPanels.h"
#include "content/panels/PanelKit.h"
#include "engine/ui/Hotkey.h"
#include "input/touch/ZELK_UIController.h"
#include "ui/hud/ZELK_UI_ModernDashboard.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;
using namespace content::kit;

namespace {

// In the lower left, in the room that the touch steering leaves there.
class ClearOfSteering : public ZELK_UIComponent {
public:
    void OnLateFrame() override { Host().Get<Element>()->position = Place(); }

private:
    static Vector2 Place() {
        using Steering = ZELK_Settings::MobileController;
        constexpr Vector2 kCorner{kMargin}, kAboveButtons{kMargin, 216}, kBesideWheel{392, kMargin + kControl + kGap};
        const ZELK_Settings& settings = ZELKSettings();
        if (!settings.mobileControllerEnabled || settings.mobileController == Steering::Gyro) return kCorner;
        return settings.mobileController == Steering::TouchScreen ? kAboveButtons : kBesideWheel;
    }
};

}

// The buttons only show their keys: the winch's actions hear them.
void content::AddWinchPanel(ZELK_UI_ModernDashboard& dashboard, SceneObject& hud) {
    constexpr Vector2 kButton{194, kControl};
    SceneObject& buttons = Cells(hud, "Winch", 2, kButton);
    Pin(buttons, kLowerLeft, 2.0f * kButton + kGap);
    buttons.Add<ClearOfSteering>();
    const auto add = [&](std::string_view words, std::string_view key) -> Button& {
        Button& button = AddButton(buttons, words, {.look = Look::Glass, .keys = {.key = key}});
        button.Host().Get<Hotkey>()->key.clear();
        return button;
    };

    auto& panel = dashboard.Host().Add<ZELK_UI_Winch>();
    panel.controls = &buttons;
    panel.payout = &add("PAY OUT", "j").Host().Add<ZELK_UIController>();
    panel.reel = &add("REEL IN", "u").Host().Add<ZELK_UIController>();
    panel.attach = &add("ATTACH", "g");
    panel.detach = &add("DETACH", "h");
    buttons.SetActive(false);
}
