/*
 * Keeps the list of a vehicle's lamps and works out the switches that do not come from the player.
 * At the start the list is checked and, if need be, gathered anew from the objects below the
 * module. In each frame lamps that are gone are dropped, brake and reverse are read from the car,
 * and the blink timer moves on. Queries by kind filter that same list.
 */
#include "effects/lights/ZELK_Lights.h"

#include <algorithm>
#include <initializer_list>

#include "effects/lights/ZELK_Light.h"
#include "effects/lights/ZELK_LightCones.h"
#include "engine/core/Time.h"
#include "vehicle/car/ZELK_CarController.h"

using namespace engine;
using LightType = ZELK_Light::LightType;

namespace {

constexpr float kMinBrakeInput = 0.1f;  // that lights the brake lamps

// Skips lamps that are gone. The pointers own nothing, so they should not be kept beyond the
// moment.
std::vector<ZELK_Light*> OfTypes(const std::vector<Ref<ZELK_Light>>& lamps, std::initializer_list<LightType> types) {
    std::vector<ZELK_Light*> found;
    for (const Ref<ZELK_Light>& lamp : lamps)
        if (lamp && std::ranges::find(types, lamp->lightType) != types.end()) found.push_back(lamp.get());
    return found;
}

}

std::vector<ZELK_Light*> ZELK_Lights::Headlights() const {
    return OfTypes(lights, {LightType::Headlight_LowBeam, LightType::Headlight_HighBeam});
}
std::vector<ZELK_Light*> ZELK_Lights::Brakelights() const { return OfTypes(lights, {LightType::Brakelight, LightType::Taillight}); }
std::vector<ZELK_Light*> ZELK_Lights::Reverselights() const { return OfTypes(lights, {LightType::Reverselight}); }
std::vector<ZELK_Light*> ZELK_Lights::Indicatorlights() const {
    return OfTypes(lights, {LightType::IndicatorLeftLight, LightType::IndicatorRightLight});
}

ZELK_LightCones* ZELK_Lights::LightCones() {
    const ZELK_CarController* const car = CarController();
    if (!car) return nullptr;
    // The remembered beams are used only while they belong to this car; otherwise the search runs
    // again, first below the module, then on the car itself, then below it.
    if (_lightCones && _lightCones->BelongsTo(*car)) return _lightCones.get();

    _lightCones = ZELK_LightCones::FindOnChildren(Host(), *car);
    if (!_lightCones) _lightCones = car->Host().Get<ZELK_LightCones>();
    if (!_lightCones) _lightCones = ZELK_LightCones::FindOnChildren(car->Host(), *car);
    return _lightCones.get();
}

void ZELK_Lights::RegisterLight(ZELK_Light& newLight) {
    // A lamp already listed is not added twice, but its kind is still noted, as it may have
    // changed.
    if (std::find(lights.begin(), lights.end(), &newLight) == lights.end()) lights.emplace_back(&newLight);
    NoteKind(newLight);
}

// Only ever raises the flags. Lowering them takes RefreshLightFlags, which clears both and goes
// through the list again.
void ZELK_Lights::NoteKind(const ZELK_Light& lamp) {
    tailLightFound |= lamp.lightType == LightType::Taillight;
    highBeamLightFound |= lamp.lightType == LightType::Headlight_HighBeam;
}

void ZELK_Lights::GetAllLights() {
    lights.clear();
    Host().Each<ZELK_Light>([this](ZELK_Light& lamp) { lights.emplace_back(&lamp); }, Inactive::Include);
    RefreshLightFlags();
}

void ZELK_Lights::RefreshLightFlags() {
    tailLightFound = highBeamLightFound = false;
    for (const Ref<ZELK_Light>& lamp : lights)
        if (lamp) NoteKind(*lamp);
}

bool ZELK_Lights::NeedsLightsRebuild() const {
    // One lamp that is gone or lies outside this module is enough to distrust the whole list.
    return lights.empty() ||
           std::ranges::any_of(lights, [this](const Ref<ZELK_Light>& lamp) { return !lamp || !lamp->Host().Inside(Host()); });
}

void ZELK_Lights::OnStart() {
    if (NeedsLightsRebuild()) GetAllLights();
    // Needed even without a rebuild, since a list that was already filled has not set the flags.
    RefreshLightFlags();
}

void ZELK_Lights::OnFrame() {
    CheckLights();
    Inputs();
    IndicatorTimer();
}

void ZELK_Lights::CheckLights() {
    std::erase_if(lights, [](const Ref<ZELK_Light>& lamp) { return !lamp; });
}

void ZELK_Lights::Inputs() {
    const ZELK_CarController* const car = CarController();
    // Without a car, brake and reverse keep their last values.
    if (!car) return;
    brakeLights = car->brakeInput_V >= kMinBrakeInput;
    reverseLights = car->reversingNow;
}

void ZELK_Lights::IndicatorTimer() {
    indicatorTimer += Time::Delta();
    // The remainder is dropped: 0.99 s plus a frame of 0.02 s gives 0, not 0.01. With no indicator
    // on, the timer is held at 0, so blinking starts at the beginning of a period.
    if (indicatorTimer >= kBlinkPeriod || !(indicatorsLeft || indicatorsRight || indicatorsAll)) indicatorTimer = 0;
}
