/*
 * Counts how long the player drives in vain, and then broadcasts a hint that fits his trouble. On
 * each frame OnFrame sorts the case into engine off, lost or stuck, in that order of precedence,
 * and uses that hint's patience and words. The optional isLost decides whether he is lost, and
 * WatchGates supplies one for courses with gates. A change of case starts the count anew.
 */
#include "content/scenes/challenges/Marshal.h"

#include <cmath>
#include <utility>

#include "engine/core/Time.h"
#include "engine/ui/FadeGroup.h"
#include "engine/ui/Text.h"
#include "ui/Widgets.h"
#include "ui/hud/ZELK_UI_Informer.h"
#include "vehicle/ZELK.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/car/ZELK_OtherAddons.h"
#include "vehicle/drivetrain/ZELK_Engine.h"
#include "vehicle/drivetrain/ZELK_FuelTank.h"

using namespace engine;

namespace {

constexpr content::Marshal::Hint kEngineOff{
    3,
    {"The engine is off. Press {I} to start it.", "The engine is off. Press {I} on the keyboard, or restart.",
     "The engine is off. Tap the menu, then Restart."}};

// Without fuel, or burnt down, it would not start.
bool OnlySwitchedOff(ZELK_CarController& car) {
    ZELK_Engine* const engine = car.Engine();
    const ZELK_FuelTank* const tank = car.Addon(&ZELK_OtherAddons::FuelTank);
    // A car without a tank counts as having fuel.
    return engine && !engine->engineRunning && !engine->engineStarting && engine->CanStartEngine() && (!tank || tank->fuelTankCapacity > 0);
}

}

void content::Marshal::WatchGates(std::function<std::optional<Vector3>(const ZELK_CarController&)> beyond) {
    constexpr std::string_view kWords = "Missed a gate: go back, or press Retry.";
    lost = {2, {kWords, kWords, "Missed a gate: go back, or tap Retry."}};
    isLost = [beyond = std::move(beyond)](const ZELK_CarController& car) {
        constexpr float kGoesBack = -2;  // km/h
        const std::optional<Vector3> onward = beyond(car);
        // The product is the speed along the course. Standing still gives 0 and counts as lost;
        // backing or driving the other way at 5 km/h gives -5 and does not.
        return onward && car.speed * glm::dot(car.Host().Forward(), *onward) > kGoesBack;
    };
}

void content::Marshal::StartAnew() {
    seconds = 0;
    const ZELK_UI_Informer* const informer = ZELK_UI_Informer::Instance();
    // Hidden only while it still shows this marshal's words, so that another message stays.
    if (informer && informer->informerText && informer->informerText->Value() == said) widgets::ShowHost(informer->cGroup, false);
}

void content::Marshal::OnFrame() {
    constexpr float kAway = 3, kEvery = 2;  // m; s, less than a message stays
    constexpr float kRolls = 2;             // km/h
    ZELK_CarController* const car = ZELK_SceneManager::Instance().activePlayerVehicle.get();
    if (!car || ZELK::IsReplayActive()) return;

    const bool off = OnlySwitchedOff(*car);
    if (std::exchange(engineOff, off) != off) StartAnew();

    const bool strays = isLost && isLost(*car), changed = std::exchange(strayed, strays) != strays;
    // Distance counts as progress only with the engine on and while he is not lost.
    const bool getsOn = !off && !strays && glm::distance(car->Host().Position(), place) > kAway;
    if (changed || getsOn || !car->canControl) {
        place = car->Host().Position();
        seconds = 0;
        return;
    }
    const float pedal = std::max(car->throttleInput_P, brakeReverses ? car->brakeInput_P : 0);
    // Letting go at rest pauses the count without clearing it.
    if (pedal < 0.1f && (off || std::abs(car->speed) < kRolls)) return;
    seconds += Time::Delta();
    const Hint& hint = off ? kEngineOff : strays ? lost : stuck;
    if (seconds < hint.patience) return;
    said = hint.words.ForDeviceAtHand();
    ZELK_Events::Event_OnZELKUIInformer(said);
    // Leaves 2 s to go, so the hint repeats at that interval while he keeps trying.
    seconds = hint.patience - kEvery;
}
