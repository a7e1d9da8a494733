/*
 * Keeps the low beams of vehicles in step with day and night, and writes an hour as clock text.
 * NotifyDayNight switches the vehicles already in the scene; those spawned later are caught by the
 * two spawn events, subscribed to only while the object is enabled.
 */
#include "effects/lights/ZELK_TimeOfDay.h"

#include "effects/lights/ZELK_Lights.h"
#include "engine/core/Strings.h"
#include "engine/core/World.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/car/ZELK_CarController.h"

using namespace engine;

std::string ZELK_TimeOfDay::FormatHour(float hour) {
    constexpr int kHours = 24, kMinutes = 60;
    // Rounding down wraps negative hours too: -1.5 becomes 22.5, shown as 22:30. An hour just
    // below 0 can round up to exactly 24, which the remainder on the next line turns into 00:00.
    const float wrapped = Clamp(hour - std::floor(hour / kHours) * kHours, 0, kHours);
    const int minutes = RoundToInt(std::floor(wrapped * kMinutes)) % (kHours * kMinutes);
    return ToText(minutes / kMinutes, "00") + ":" + ToText(minutes % kMinutes, "00");
}

void ZELK_TimeOfDay::SetLowBeams(ZELK_CarController* vehicle, bool isNight) {
    if (ZELK_Lights* lights = vehicle ? vehicle->Lights() : nullptr) lights->lowBeamHeadlights = isNight;
}

void ZELK_TimeOfDay::NotifyDayNight(bool isNight) {
    if (const ZELK_SceneManager* manager = Host().InScene() ? World::Find<ZELK_SceneManager>() : nullptr)
        for (const Ref<ZELK_CarController>& vehicle : manager->allVehicles) SetLowBeams(vehicle.get(), isNight);
    ZELK_Events::Event_OnZELKDayNightChanged(isNight);
}

void ZELK_TimeOfDay::OnEnable() {
    instance = this;
    ZELK_Events::OnZELKSpawned.Add(*this, &ZELK_TimeOfDay::ZELK_Events_OnZELKSpawned);
    ZELK_Events::OnZELKAISpawned.Add(*this, &ZELK_TimeOfDay::ZELK_Events_OnZELKSpawned);
}

void ZELK_TimeOfDay::OnDisable() {
    ZELK_Events::OnZELKSpawned.Remove(*this, &ZELK_TimeOfDay::ZELK_Events_OnZELKSpawned);
    ZELK_Events::OnZELKAISpawned.Remove(*this, &ZELK_TimeOfDay::ZELK_Events_OnZELKSpawned);
    // Another clock enabled since then keeps its place.
    if (instance == this) instance = nullptr;
}
