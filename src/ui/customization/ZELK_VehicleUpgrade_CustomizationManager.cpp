/*
 * Applies colours and suspension settings to the vehicle, and writes them into the record that it
 * shares with the loadout. End describes an axle and Rate a spring or damper, so one setter serves
 * both ends. A setter changes the wheels, lights or particles and then calls Record, which stores
 * the value and leads to Keep. Initialize waits for the end of the frame, captures the stock
 * values once and applies the saved record; Restore applies the stock values the same way.
 */
#include "ui/customization/ZELK_VehicleUpgrade_CustomizationManager.h"

#include "damage/ZELK_Damage.h"
#include "effects/lights/ZELK_Light.h"
#include "effects/lights/ZELK_Lights.h"
#include "effects/particles/ZELK_Particles.h"
#include "effects/particles/ZELK_WheelSlipParticles.h"
#include "engine/render/ParticleSystem.h"
#include "ui/customization/ZELK_Customizer.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/drivetrain/ZELK_Axle.h"
#include "vehicle/settings/ZELK_Settings.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;
using Data = ZELK_CustomizationData;
using Manager = ZELK_VehicleUpgrade_CustomizationManager;
using Preset = ZELK_Settings::BehaviorType;

// One end of the car as pointers to members. kFront and kRear must follow the order camber,
// height, travel, spring, damper: all are float members, so a swap would still compile.
struct Manager::End {
    ZELK_Axle* (ZELK_MainComponent::*axle)();
    float Data::*camber, Data::*height, Data::*travel, Data::*spring, Data::*damper;
};

struct Manager::Rate {
    // Points to a member of End that itself points to a member of Data: end.*kind.field with kRear
    // and kSpring gives &Data::suspensionSpringForceRear.
    float Data::*End::*field;
    float ZELK_WheelCollider::*base;
    float Preset::*multiplier;
    float (ZELK_WheelCollider::*get)() const;
    void (ZELK_WheelCollider::*set)(float);
};

const Manager::End Manager::kFront{&ZELK_MainComponent::FrontAxle,    &Data::cambersFront,
                                   &Data::suspensionTargetFront,      &Data::suspensionDistanceFront,
                                   &Data::suspensionSpringForceFront, &Data::suspensionDamperFront};
const Manager::End Manager::kRear{&ZELK_MainComponent::RearAxle,    &Data::cambersRear,
                                  &Data::suspensionTargetRear,      &Data::suspensionDistanceRear,
                                  &Data::suspensionSpringForceRear, &Data::suspensionDamperRear};
const Manager::Rate Manager::kSpring{&End::spring, &ZELK_WheelCollider::BaseSuspensionSpring, &Preset::suspensionSpringMultiplier,
                                     &ZELK_WheelCollider::SuspensionSpring, &ZELK_WheelCollider::SetSuspensionSpring};
const Manager::Rate Manager::kDamper{&End::damper, &ZELK_WheelCollider::BaseSuspensionDamper, &Preset::suspensionDamperMultiplier,
                                     &ZELK_WheelCollider::SuspensionDamper, &ZELK_WheelCollider::SetSuspensionDamper};

namespace {

constexpr float kNoRealTravel = 0.01f, kShortTravel = 0.05f;  // m: up to the first, the second is taken

// What no workshop would set, and would throw the car about
constexpr float kMostCamber = 30;     // degrees
constexpr float kMostTimesStock = 8;  // of travel and rates

bool IsValid(float value) { return ZELK_WheelCollider::IsValidSuspensionValue(value); }

const ZELK_WheelCollider* WheelOf(const ZELK_Axle* axle) {
    if (!axle) return nullptr;
    const auto [left, right] = axle->Wheels();
    return left ? left : right;
}

// Null when no preset applies. One is chosen by the general override or by the car's own index of
// 0 or more, and ineffectiveBehavior outweighs both.
const Preset* PresetInForce(ZELK_CarController& car) {
    const bool chosen = car.ZELKSettings().overrideBehavior || (car.useCustomBehavior && car.customBehaviorIndex >= 0);
    return chosen && !car.ineffectiveBehavior ? car.GetVehicleBehaviorType() : nullptr;
}

// Those with a particle system, wheel by wheel
std::vector<ZELK_WheelSlipParticles*> SmokeEmitters(const ZELK_Particles& particles) {
    std::vector<ZELK_WheelSlipParticles*> emitters;
    for (const ZELK_Particles::WheelParticles& wheel : particles.wheelParticles)
        for (const Ref<ZELK_WheelSlipParticles>& emitter : wheel.allWheelParticles)
            if (emitter && emitter->WheelParticles()) emitters.push_back(emitter.get());
    return emitters;
}

}

// Whole records

void Manager::Initialize() {
    // Stays set until the routine has passed its wait, so OnEnable can tell that it was lost and
    // start it again.
    initializationPending = true;
    if (Host().ActiveInTree()) StartRoutine(InitializeAtEndOfFrame());
}

// A vehicle that is put away in its first frame loses the routine.
void Manager::OnEnable() {
    ZELK_Component::OnEnable();
    if (initializationPending) Initialize();
}

Routine Manager::InitializeAtEndOfFrame() {
    co_await EndOfFrame();
    initializationPending = false;
    const ZELK_CustomizationLoadout* const loadout = Loadout();
    if (!loadout) co_return;

    // Only once, and before anything saved is applied: on a later run the wheels may carry the
    // player's values, which would then count as stock.
    if (!customizationDataDefault.initialized) Capture(customizationDataDefault);
    // From here on both use the same record, so what Record writes is in the loadout too.
    customizationData = loadout->customizationData;
    if (!customizationData->initialized) Capture(*customizationData);
    ApplyWithoutSave(WithinReason(*customizationData));
}

Data Manager::WithinReason(Data data) const {
    const Data& stock = customizationDataDefault;
    // Height is left out because SetRideHeight clamps it. A camber of 30 stays and 31 goes back to
    // stock; with a stock travel of 0.2 m, 1.6 m is the limit and 1.7 m falls back to 0.2 m.
    for (const End* end : {&kFront, &kRear}) {
        if (std::abs(data.*end->camber) > kMostCamber) data.*end->camber = stock.*end->camber;
        for (float Data::*field : {end->travel, end->spring, end->damper})
            if (data.*field > kMostTimesStock * stock.*field) data.*field = stock.*field;
    }
    return data;
}

void Manager::Restore() {
    const ZELK_CustomizationLoadout* const loadout = customizationDataDefault.initialized ? Loadout() : nullptr;
    if (!loadout) return;
    customizationData = loadout->customizationData;  // first, or each setter would hand the old record to a new loadout
    ApplyWithoutSave(customizationDataDefault);
    if (!customizationData->initialized) Capture(*customizationData);
}

// Takes a copy, since the setters write into *customizationData while the rest of the values are
// still to be read.
void Manager::ApplyWithoutSave(Data data) {
    ZELK_Customizer* const customizer = Customizer();
    if (!customizer) return;
    // Each setter ends in Keep, so without this a single call could save up to twelve times: two
    // colours, and five values for each of two axles.
    customizer->WithoutAutoSave([&] {
        SetHeadlightsColor(data.headlightColor);
        SetSmokeColor(data.wheelSmokeColor);
        for (const End* end : {&kFront, &kRear}) {
            SetCamber(*end, data.*end->camber);
            SetRideHeight(*end, data.*end->height);
            SetTravel(*end, data.*end->travel);
            SetRate(*end, kSpring, data.*end->spring);
            SetRate(*end, kDamper, data.*end->damper);
        }
    });
}

// Both callers hold a loadout, which is only found through a car, so CarController() is not null
// here. What the vehicle lacks leaves its field as it was.
void Manager::Capture(Data& data) {
    for (const End* end : {&kFront, &kRear}) {
        const ZELK_WheelCollider* const wheel = WheelOf(AxleAt(*end));
        if (!wheel) continue;
        data.*end->camber = wheel->camber;
        // Height runs against the target position: 0.3 there is a height of 0.7, and SetRideHeight
        // turns it back.
        data.*end->height = 1 - wheel->SuspensionTargetPosition();
        data.*end->travel = wheel->SuspensionDistance();
        data.*end->spring = RateInForce(*wheel, kSpring);
        data.*end->damper = RateInForce(*wheel, kDamper);
    }
    if (const ZELK_Lights* lights = CarController()->Lights())
        if (const std::vector<ZELK_Light*> headlights = lights->Headlights(); !headlights.empty())
            data.headlightColor = headlights.front()->GetLightColor();
    TryGetSmokeColor(data.wheelSmokeColor);
    data.initialized = true;
}

template <class Value>
void Manager::Record(Value Data::*field, Value value) {
    (*customizationData).*field = value;
    Keep();
}

// Suspension

ZELK_Axle* Manager::AxleAt(const End& end) { return CarController() ? (CarController()->*end.axle)() : nullptr; }

float Manager::Multiplier(const Rate& kind) {
    const Preset* const preset = PresetInForce(*CarController());
    // Gives 1 without a usable preset multiplier, so callers can multiply and divide without
    // asking.
    return preset && IsValid(preset->*kind.multiplier) ? preset->*kind.multiplier : 1;
}

float Manager::RateInForce(const ZELK_WheelCollider& wheel, const Rate& kind) {
    // With a preset the rate is worked out from the base, whether or not it has reached the wheel
    // yet: 40000 with a multiplier of 1.5 gives 60000.
    return PresetInForce(*CarController()) ? wheel.*kind.base * Multiplier(kind) : (wheel.*kind.get)();
}

void Manager::SetCamber(const End& end, float degrees) {
    const ZELK_Axle* const axle = AxleAt(end);
    if (!axle) return;
    for (ZELK_WheelCollider* wheel : axle->Wheels())
        if (wheel) wheel->camber = degrees;
    Record(end.camber, degrees);
}

void Manager::SetRideHeight(const End& end, float height) {
    const ZELK_Axle* const axle = AxleAt(end);
    if (!axle) return;
    height = Clamp01(height);
    for (ZELK_WheelCollider* wheel : axle->Wheels())
        if (wheel) wheel->SetSuspensionTargetPosition(1 - height);
    Record(end.height, height);
}

void Manager::SetAllSuspensionsTargetPos(float height) {
    SetFrontSuspensionsTargetPos(height);
    SetRearSuspensionsTargetPos(height);
}

// A vehicle's front and rear axle always have a wheel: it tells them by that.
void Manager::SetTravel(const End& end, float travel) {
    const ZELK_Axle* const axle = AxleAt(end);
    if (!axle) return;
    // 0.005 m becomes 0.05 m, while 0 and 0.02 m go to the wheel unchanged.
    if (travel > 0 && travel <= kNoRealTravel) travel = kShortTravel;
    for (ZELK_WheelCollider* wheel : axle->Wheels())
        if (wheel) wheel->SetSuspensionDistance(travel);
    // Read back, so that the record holds what the wheel made of the value.
    Record(end.travel, WheelOf(axle)->SuspensionDistance());
}

void Manager::SetRate(const End& end, const Rate& kind, float rate) {
    const ZELK_Axle* const axle = AxleAt(end);
    // Needs both wheels, unlike the other setters, because the right one is copied from the left.
    if (!axle || !axle->leftWheelCollider || !axle->rightWheelCollider) return;
    ZELK_WheelCollider &left = *axle->leftWheelCollider, &right = *axle->rightWheelCollider;
    if (IsValid(rate)) {
        // Divided so that base times multiplier gives the wanted rate again: 60000 with 1.5 stores
        // 40000.
        left.*kind.base = right.*kind.base = rate / Multiplier(kind);
        (left.*kind.set)(rate);
        right.SetSuspensionForces(left.SuspensionSpring(), left.SuspensionDamper());
        right.SetSuspensionTargetPosition(left.SuspensionTargetPosition());
    }
    // Reached after an invalid rate too: the record then takes the rate that the left wheel still
    // has.
    Record(end.*kind.field, (left.*kind.get)());
}

// Colours

void Manager::SetHeadlightsColor(Color color) {
    const ZELK_Lights* const lights = CarController() ? CarController()->Lights() : nullptr;
    if (!lights) return;
    for (ZELK_Light* headlight : lights->Headlights()) headlight->SetLightColor(color);
    Record(&Data::headlightColor, color);
}

void Manager::SetSmokeColor(Color color) {
    const ZELK_Particles* const particles = CarController() ? CarController()->Particles() : nullptr;
    if (!particles) return;
    for (ZELK_WheelSlipParticles* emitter : SmokeEmitters(*particles)) {
        // The caller's alpha gives way to kSmokeAlpha, and the colour recorded below then carries
        // it as well.
        color.a = kSmokeAlpha;
        emitter->SetStartColor(color);
    }
    Record(&Data::wheelSmokeColor, color);
}

bool Manager::TryGetSmokeColor(Color& color) {
    const ZELK_Particles* const particles = CarController() ? CarController()->Particles() : nullptr;
    if (!particles) return false;
    const std::vector<ZELK_WheelSlipParticles*> emitters = SmokeEmitters(*particles);
    // The first emitter speaks for all, since SetSmokeColor gives them the same colour. With none,
    // the caller's colour stays as it was.
    if (!emitters.empty()) color = emitters.front()->WheelParticles()->startColor.max;
    return !emitters.empty();
}

void Manager::Repair() {
    if (ZELK_Damage* damage = CarController() ? CarController()->Damage() : nullptr) damage->repairNow = true;
}
