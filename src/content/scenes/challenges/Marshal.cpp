#include "content/scenes/challenges/Marshal.h"

#include "engine/core/Time.h"
#include "vehicle/ZELK.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/car/ZELK_CarController.h"

using namespace engine;

void content::Marshal::OnFrame() {
    constexpr float kAway = 3, kEvery = 2;  // m; s, less than a message stays
    const ZELK_CarController* const car = ZELK_SceneManager::Instance().activePlayerVehicle.get();
    if (!car || ZELK::IsReplayActive()) return;

    const bool getsOn = glm::distance(car->Host().Position(), place) > kAway && !(isLost && isLost(*car));
    if (getsOn || !car->canControl) {
        place = car->Host().Position();
        seconds = 0;
        return;
    }
    const bool tries = std::max(car->throttleInput_P, car->brakeInput_P) > 0.1f;
    if (seconds > 0 || tries) seconds += Time::Delta();
    if (seconds < patience || !tries) return;
    ZELK_Events::Event_OnZELKUIInformer(std::string(advice.ForDeviceAtHand()));
    seconds = patience - kEvery;
}
