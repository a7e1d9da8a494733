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

using namespace engine;

void content::Marshal::WatchGates(std::function<std::optional<Vector3>(const ZELK_CarController&)> beyond) {
    constexpr std::string_view kWords = "Missed a gate: go back, or press Retry.";
    lost = {2, {kWords, kWords, "Missed a gate: go back, or tap Retry."}};
    isLost = [beyond = std::move(beyond)](const ZELK_CarController& car) {
        constexpr float kGoesBack = -2;  // km/h
        const std::optional<Vector3> onward = beyond(car);
        return onward && car.speed * glm::dot(car.Host().Forward(), *onward) > kGoesBack;
    };
}

void content::Marshal::StartAnew() {
    seconds = 0;
    const ZELK_UI_Informer* const informer = ZELK_UI_Informer::Instance();
    if (informer && informer->informerText && informer->informerText->Value() == said) widgets::ShowHost(informer->cGroup, false);
}

void content::Marshal::OnFrame() {
    constexpr float kAway = 3, kEvery = 2;  // m; s, less than a message stays
    constexpr float kRolls = 2;             // km/h
    const ZELK_CarController* const car = ZELK_SceneManager::Instance().activePlayerVehicle.get();
    if (!car || ZELK::IsReplayActive()) return;

    const bool strays = isLost && isLost(*car), changed = std::exchange(strayed, strays) != strays;
    const bool getsOn = !strays && glm::distance(car->Host().Position(), place) > kAway;
    if (changed || getsOn || !car->canControl) {
        place = car->Host().Position();
        seconds = 0;
        return;
    }
    const float pedal = std::max(car->throttleInput_P, brakeReverses ? car->brakeInput_P : 0);
    if (pedal < 0.1f && std::abs(car->speed) < kRolls) return;
    seconds += Time::Delta();
    const Hint& hint = strays ? lost : stuck;
    if (seconds < hint.patience) return;
    said = hint.words.ForDeviceAtHand();
    ZELK_Events::Event_OnZELKUIInformer(said);
    seconds = hint.patience - kEvery;
}
