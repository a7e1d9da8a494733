#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "challenges/WendmoorTaskNotification.h"
#include "challenges/drag_racing/DragRaceChallenge.h"

namespace engine {
class Button;
}

namespace QuorvanGames::Wendmoor::DragRacing {

// The timing slip, the choice of lane and the call to shift up. All but the challenge is optional.
class DragRaceHUD : public engine::Component {
public:
    static constexpr std::string_view ShiftUpText = "<color=#75D99C>SHIFT UP</color>   Shift / RB";
    static constexpr std::string_view RevLimitText = "<color=#FFB43A>REV LIMIT</color>   Shift / RB";
    static constexpr std::string_view ShiftUpByTouchText = "<color=#75D99C>SHIFT UP</color>   +";
    static constexpr std::string_view RevLimitByTouchText = "<color=#FFB43A>REV LIMIT</color>   +";

    engine::Ref<DragRaceChallenge> challenge;
    engine::Ref<WendmoorTaskNotification> resultNotification;
    engine::Ref<engine::Text> status;
    engine::Ref<engine::Text> raceTitle;  // gets the lane behind its own words
    engine::Ref<engine::Text> controls;   // its own words give way to the call to shift up
    engine::Ref<engine::Image> progressFill;
    engine::Ref<engine::Button> laneSwitchButton, retryButton;

    void SwitchLane();
    void Retry();

    void OnCreate() override;
    void OnEnable() override;
    void OnStart() override;
    void OnFrame() override;
    void OnDisable() override;

private:
    enum class Mode {
        WaitingForDriver = -3,
        NoChallenge,
        NotConfigured,
        Staging,
        Countdown,
        Green,
        Racing,
        Finished,
        FalseStart,
        OutOfLane
    };
    struct Reading {
        Mode mode;
        int a = 0, b = 0;  // the figures of that mode, in their last digit; while it waits, the device at hand

        bool operator==(const Reading&) const = default;
    };

    void ShowLanes();
    std::string_view ControlsText() const;
    Reading Read() const;
    void ShowStatus();
    std::string StatusText(const Reading& reading) const;

    engine::Ref<engine::Text> laneSwitchLabel;
    std::string titleText, controlsText;
    engine::Ref<engine::Button> subscribedLaneButton, subscribedRetryButton;
    int displayedLane = -2;  // -1: there is only one
    std::optional<Reading> displayed;
};

}
