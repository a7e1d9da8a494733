/*
 * Shows one line of hints on the controls, worded for the device last used. Each late frame it
 * asks for the three wordings, picks one, and hides the plate when that is empty. The component
 * sits on the screen and not on the plate, so it goes on asking while the plate is off.
 */
#include "content/panels/Advice.h"

#include "content/panels/PanelKit.h"
#include "engine/input/Input.h"

using namespace engine;
using namespace content::kit;

namespace {

class Adviser : public Component {
public:
    content::Advice (*ask)() = nullptr;
    Ref<Element> plate;
    Ref<Text> line;

    void OnLateFrame() override {
        const std::string_view words = ask().ForDeviceAtHand();
        plate->Host().SetActive(!words.empty());
        if (line->Value() == words) return;
        line->Set(words);
        // Only new words get here, so the plate is measured once for each change.
        plate->sizeDelta.x = line->PreferredSize().x + 2 * kPadding;
    }
};

}

std::string_view content::Advice::ForDeviceAtHand() const {
    const Input::Means means = Input::LastUsed();
    return WithKeyNames(means == Input::Means::Gamepad ? gamepad : means == Input::Means::Touch ? touch : keys);
}

void content::AddAdviceLine(SceneObject& screen, Advice (*ask)()) {
    constexpr float kHeight = 48;
    auto& adviser = screen.Add<Adviser>();
    adviser.ask = ask;
    SceneObject& plate = Plate(screen, "Advice");
    adviser.plate = &Pin(plate, kTop, Vector2{kHeight}, {0, kMargin + kControl + kGap});
    adviser.line = &Label(plate, "", kBody.Centred());
    adviser.line->style.wrap = false;
    plate.SetActive(false);
}
