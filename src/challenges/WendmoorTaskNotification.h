#pragma once

#include <string>
#include <string_view>

#include "engine/core/Component.h"
#include "engine/math/Vector.h"

namespace engine {
class FadeGroup;
class Image;
class Text;
}

namespace QuorvanGames::Wendmoor {

// The banner at the end of a challenge. It fades in, holds and fades out in real time, and shows a result once, however often
// it is told. Every part is optional.
class WendmoorTaskNotification : public engine::Component {
public:
    enum class Outcome { None, Success, Failure, Neutral };

    static constexpr engine::Color SuccessColor{117 / 255.0f, 217 / 255.0f, 156 / 255.0f, 1};
    static constexpr engine::Color FailureColor{240 / 255.0f, 120 / 255.0f, 120 / 255.0f, 1};
    static constexpr engine::Color WarningColor{1, 180 / 255.0f, 58 / 255.0f, 1};
    static constexpr engine::Color PrimaryColor{237 / 255.0f, 242 / 255.0f, 242 / 255.0f, 1};
    static constexpr engine::Color MutedColor{198 / 255.0f, 208 / 255.0f, 212 / 255.0f, 1};
    static constexpr std::string_view SuccessTag = "<color=#75D99C>", FailureTag = "<color=#F07878>", NeutralTag = "<color=#FFB43A>";
    static constexpr std::string_view EndColorTag = "</color>", LineBreaks = "\r\n";
    static constexpr float FadeSeconds = 0.25f, HoldSeconds = 3;

    engine::Ref<engine::FadeGroup> group;  // without it nothing is shown
    engine::Ref<engine::Text> title, detail;
    engine::Ref<engine::Image> accent;
    engine::Ref<engine::SceneObject> successIcon, failureIcon, neutralIcon;

    void SetResult(Outcome outcome, std::string_view message);  // None clears it
    void Clear();
    static std::string FormatStatus(std::string_view text, Outcome outcome);  // its first line in the colour of the outcome
    static std::string FormatFor(const engine::Text& label, std::string_view text, Outcome outcome);  // likewise, if it reads tags

    void OnCreate() override;
    void OnFrame() override;
    void OnDisable() override;

private:
    void ShowIcon(Outcome outcome);
    void Hide();

    Outcome lastOutcome = Outcome::None;
    std::string lastMessage;
    double shownAt = 0;  // s, unscaled
    bool isShowing = false;
};

}
