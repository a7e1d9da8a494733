/*
 * Shows a drag race on screen and hands clicks on the lane and retry buttons to the challenge. It
 * polls the challenge on each frame instead of listening to it. Lane texts and status are
 * rewritten only when they differ from what was last displayed, and OnEnable clears that memory to
 * force a fresh display. The title and controls texts found in OnCreate are the base to which
 * later texts are added or return.
 */
#include "challenges/drag_racing/DragRaceHUD.h"

#include <cmath>

#include "challenges/SetUpWarning.h"
#include "engine/core/Strings.h"
#include "engine/input/Input.h"
#include "engine/ui/Button.h"
#include "ui/Widgets.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/drivetrain/ZELK_Engine.h"

using namespace engine;

namespace QuorvanGames::Wendmoor::DragRacing {

namespace {

using Outcome = WendmoorTaskNotification::Outcome;

constexpr std::string_view kLabel = "Drag Race HUD";
constexpr std::string_view SetupText = "SETUP NEEDED\nASSIGN VEHICLE AND START LINE";
constexpr float kNearLimiter = 100;  // rpm

std::string_view StartControl() {
    const Input::Means means = Input::LastUsed();
    return means == Input::Means::Touch ? "THE THROTTLE" : means == Input::Means::Gamepad ? "A" : "SPACE";
}

// Halves go to the even neighbour in the default rounding mode, so 2.5 gives 2 and 3.5 gives 4.
int Rounded(double value) { return static_cast<int>(std::lrint(value)); }

// Gears count from 0 here and the top one never asks for a shift: with six ratios, index 5 fails
// the size test. Engine speed alone is not enough; with a target speed of 100 and a threshold of
// 0.8 the car must also have reached 80. The range tests stand before the lookup in TargetSpeeds,
// which they guard.
bool ShiftIsDue(const ZELK_CarController& car, ZELK_Gearbox& gearbox) {
    const int gear = gearbox.currentGear;
    return !gearbox.shiftingNow && gearbox.currentGearState.gearState == ZELK_Gearbox::GearState::InForwardGear && gear >= 0 &&
           gear + 1 < std::ssize(gearbox.gearRatios) && car.engineRPM >= gearbox.shiftUpRPM &&
           car.speed >= gearbox.TargetSpeeds()[gear] * gearbox.shiftThreshold;
}

}

void DragRaceHUD::SwitchLane() {
    if (challenge) challenge->SwitchLane();
}

void DragRaceHUD::Retry() {
    if (challenge) challenge->Retry();
}

void DragRaceHUD::OnCreate() {
    // The label is looked for even when inactive, as the button may start hidden.
    if (laneSwitchButton) laneSwitchLabel = laneSwitchButton->Host().FindBelow<Text>(Inactive::Include);
    // Taken before ShowLanes appends a lane to the title; read later, it would carry the old
    // suffix along.
    if (raceTitle) titleText = raceTitle->Value();
    if (controls) controlsText = controls->Value();
}

void DragRaceHUD::OnEnable() {
    // The buttons are remembered so that OnDisable unsubscribes from these same ones, even if the
    // public fields have been changed meanwhile.
    subscribedLaneButton = laneSwitchButton;
    subscribedRetryButton = retryButton;
    if (laneSwitchButton) laneSwitchButton->clicked.Add(*this, &DragRaceHUD::SwitchLane);
    if (retryButton) retryButton->clicked.Add(*this, &DragRaceHUD::Retry);
    // -2 is none of the values ShowLanes can compute (-1, 0 and 1), so its first call gets past
    // the comparison.
    displayedLane = -2;
    displayed.reset();
    ShowLanes();
    if (!challenge) WarnOfSetUp(kLabel, *this, "Challenge is not assigned. Assign the Drag Race Challenge to Challenge on this HUD.");
}

void DragRaceHUD::OnStart() { WarnWithoutEventSystem(kLabel, *this); }

void DragRaceHUD::OnDisable() {
    if (subscribedLaneButton) subscribedLaneButton->clicked.Remove(*this, &DragRaceHUD::SwitchLane);
    if (subscribedRetryButton) subscribedRetryButton->clicked.Remove(*this, &DragRaceHUD::Retry);
}

void DragRaceHUD::OnFrame() {
    ShowLanes();
    widgets::Fill(progressFill, challenge ? challenge->Progress01() : 0);
    widgets::Write(controls, ControlsText());
    ShowStatus();
}

void DragRaceHUD::ShowLanes() {
    if (!laneSwitchButton) return;
    // -1 stands for no choice of lane: the button is hidden and the title keeps its plain text.
    const int lane = challenge && challenge->HasSecondLane() ? challenge->ActiveLane() : -1;
    widgets::ShowHost(laneSwitchButton, lane >= 0);
    // Set before the early return, because CanSwitchLane changes with the race state while the
    // lane stays the same.
    laneSwitchButton->interactable = challenge && challenge->CanSwitchLane();
    if (lane == displayedLane) return;
    displayedLane = lane;
    // The button names the lane it leads to, not the one in use.
    widgets::Write(laneSwitchLabel, lane == 1 ? "Use Lane A" : "Use Lane B");
    widgets::Write(raceTitle, titleText + (lane == 1 ? "  |  LANE B" : lane == 0 ? "  |  LANE A" : ""));
}

// Gives a shift prompt only while racing and when a shift is due; at other times the original text
// comes back.
std::string_view DragRaceHUD::ControlsText() const {
    ZELK_CarController* const car = challenge && challenge->State() == DragRaceState::Racing ? challenge->Vehicle() : nullptr;
    if (!car || !car->Gearbox() || !ShiftIsDue(*car, *car->Gearbox())) return controlsText;
    const ZELK_Engine* const motor = car->Engine();
    // With a limit of 7000 rpm the stronger prompt appears from 6900, provided that the engine's
    // limiter is switched on.
    const bool atLimiter = motor && motor->engineRevLimiter && car->engineRPM >= motor->maxEngineRPM - kNearLimiter;
    if (Input::LastUsed() == Input::Means::Touch) return atLimiter ? RevLimitByTouchText : ShiftUpByTouchText;
    return atLimiter ? RevLimitText : ShiftUpText;
}

// Reduces the challenge to a mode and two whole numbers, rounded to the digits on display, so that
// equal readings mean there is nothing to redraw. A countdown of 2.34 s becomes 23 and is shown as
// 2.3; 12.3456 s becomes 12346 and is shown as 12.346.
DragRaceHUD::Reading DragRaceHUD::Read() const {
    if (!challenge) return {Mode::NoChallenge};
    if (!challenge->IsConfigured()) return {Mode::NotConfigured};
    const int milliseconds = Rounded(challenge->ElapsedSeconds() * 1000);
    // The cast needs Mode to number the race states as DragRaceState does; its other modes are
    // assigned by hand.
    switch (const auto mode = static_cast<Mode>(challenge->State())) {
        case Mode::Staging:
            // The input means is part of the reading, so the prompt is rewritten when the driver
            // changes from keyboard to gamepad.
            if (challenge->IsWaitingForDriver()) return {Mode::WaitingForDriver, static_cast<int>(Input::LastUsed())};
            return {mode};
        case Mode::Countdown: return {mode, Rounded(challenge->CountdownRemaining() * 10)};
        case Mode::Racing: return {mode, Rounded(challenge->DistanceMeters()), milliseconds};
        case Mode::Finished: return {mode, Rounded(challenge->FinishSpeedKph() * 10), milliseconds};
        default: return {mode};
    }
}

// Redraws only when the reading differs from the last one. A value added to the status text has to
// change the reading too, or the old text stays on screen.
void DragRaceHUD::ShowStatus() {
    const Reading reading = Read();
    if (reading == displayed) return;
    displayed = reading;

    const auto [outcome, message] = [mode = reading.mode]() -> std::pair<Outcome, std::string_view> {
        if (mode == Mode::Finished) return {Outcome::Success, "Drag race complete."};
        if (mode == Mode::FalseStart) return {Outcome::Failure, "False start. Select Retry."};
        if (mode == Mode::OutOfLane) return {Outcome::Failure, "Out of lane. Select Retry."};
        return {Outcome::None, {}};
    }();
    if (resultNotification) resultNotification->SetResult(outcome, message);
    if (status) status->Set(WendmoorTaskNotification::FormatFor(*status, StatusText(reading), outcome));
}

// Turns the whole numbers back into text; what a and b mean depends on the mode, as set in Read.
// The reaction helper follows challenge without a test, so it belongs only in modes that Read
// gives when there is a challenge.
std::string DragRaceHUD::StatusText(const Reading& reading) const {
    const auto elapsed = [&] { return ToText(reading.b / 1000.0, "0.000") + " s"; };
    const auto reaction = [&] { return "\nREACTION " + ToText(challenge->ReactionSeconds(), "0.000") + " s"; };
    const auto tenths = [&] { return ToText(reading.a / 10.0, "0.0"); };
    switch (reading.mode) {
        case Mode::WaitingForDriver: return "READY\nTAP " + std::string(StartControl()) + " TO START THE LIGHTS";
        case Mode::NoChallenge: return std::string(kAssignChallenge);
        case Mode::NotConfigured: return std::string(SetupText);
        case Mode::Staging: return "STAGING\nSTOP IN THE MARKED BOX";
        case Mode::Countdown: return "STAGED\nGREEN IN " + tenths() + " s";
        case Mode::Green: return "GO\nCROSS THE START LINE";
        case Mode::Racing: return ToText(reading.a) + " / " + ToText(challenge->laneLength, "0") + " m  |  " + elapsed() + reaction();
        case Mode::Finished: return "FINISHED  |  SELECT RETRY\n" + elapsed() + "  |  " + tenths() + " km/h" + reaction();
        case Mode::FalseStart: return "FALSE START\nSELECT RETRY";
        case Mode::OutOfLane: return "OUT OF LANE\nSELECT RETRY";
    }
    // Reached only if the mode is none of those listed, since each case returns.
    return {};
}

}
