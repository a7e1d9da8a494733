/*
 * Turns the switches of the vehicle's ZELK_Lights into a target for one lamp in each frame, fades
 * currentIntensity towards it and passes the result on to the light, the emission and the flare.
 * OnStart prepares this: it finds the flare, stores the strength that a repair restores, picks the
 * render mode and acquires the emission that OnDestroy releases. Collisions wear the strength down
 * until the lamp breaks; from then on the target counts as 0 while the fade keeps running, so the
 * lamp dims instead of cutting out.
 */
#include "effects/lights/ZELK_Light.h"

#include "effects/lights/ZELK_Lights.h"
#include "engine/core/Time.h"
#include "engine/render/Camera.h"
#include "engine/render/Flare.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;

namespace {

constexpr float kFadeRate = 100;          // 1/s at a smoothness of 1
constexpr float kBrakeAsTailLamp = 0.3f;  // intensity of brake lamps that stand in for tail lamps
constexpr float kWearPerImpulse = 20;
constexpr double kCameraRefreshSeconds = 1;

// Glare of a lamp that is seen from an angle (degrees off its axis) and a distance (m).
float FlareShare(float angle, float distance, float halfDistance) {
    constexpr float kFullDistance = 8;  // m
    constexpr float kDarkAngle = 100;   // degrees
    constexpr float kOffAxisShare = 1.0f / 3;
    // Exactly on the axis the glare is full at whatever distance. Off it, at most a third is left
    // from 8 m on.
    if (NearlyEqual(angle, 0)) return 1;

    // Distances beyond the full one shrink so that the half distance counts as twice the full one.
    if (distance > kFullDistance)
        distance = kFullDistance + (distance - kFullDistance) / std::max(1.0f, (halfDistance - kFullDistance) / kFullDistance);
    // With a half distance of 200 the divisor above is 192 / 8 = 24, so 200 m shrinks to 8 + 192 /
    // 24 = 16 and the last factor is 8 / 16, a half. Beyond 100 degrees the share turns negative,
    // which UpdateFlare cuts to 0. The lower limit on the distance prevents a division by zero.
    return kOffAxisShare * (1 - angle / kDarkAngle) * kFullDistance / std::max(distance, 0.01f);
}

}

Light* ZELK_Light::LightSource() {
    if (!_lightSource) _lightSource = Host().Get<Light>();
    return _lightSource.get();
}

Color ZELK_Light::GetLightColor() {
    const Light* const light = LightSource();
    return light ? light->color : Color{1};
}

void ZELK_Light::SetLightColor(Color color) {
    if (Light* light = LightSource()) light->color = color;
}

void ZELK_Light::Reload() {
    if (Light* light = LightSource()) light->intensity = 0;
    currentIntensity = finalFlareBrightness = 0;
}

void ZELK_Light::OnStart() {
    if (useLensFlares) lensFlare = Host().Get<Flare>();
    orgStrength = strength;
    if (!overrideRenderMode) ChooseRenderMode();
    AcquireEmission();
}

void ZELK_Light::ChooseRenderMode() {
    const ZELK_Settings& settings = ZELKSettings();
    const auto choose = [this](bool perVertex) { lightRendererMode = perVertex ? Light::Detail::Vertex : Light::Detail::Pixel; };
    switch (lightType) {
        case LightType::Headlight_LowBeam: return choose(settings.useHeadLightsAsVertexLights);
        // High beams have no setting and keep the mode that the field already holds.
        case LightType::Headlight_HighBeam: return;
        case LightType::Brakelight:
        case LightType::Taillight: return choose(settings.useBrakeLightsAsVertexLights);
        case LightType::Reverselight: return choose(settings.useReverseLightsAsVertexLights);
        case LightType::IndicatorLeftLight:
        case LightType::IndicatorRightLight: return choose(settings.useIndicatorLightsAsVertexLights);
    }
}

void ZELK_Light::OnFrame() {
    ZELK_CarController* const car = CarController();
    const ZELK_Lights* const lights = car ? car->Lights() : nullptr;
    // Without a vehicle the target is 0, but the fade still runs, so a lamp that loses its vehicle
    // goes dark gradually.
    Lighting(lights ? Target(*lights) : 0);
    if (Light* light = LightSource(); light && lights) light->detail = lightRendererMode;
    if (Flare* flare = lensFlare.get(); flare && useLensFlares) UpdateFlare(*flare);
}

float ZELK_Light::Target(const ZELK_Lights& lights) const {
    const auto litIf = [this](bool on) { return on ? intensity : 0; };
    const auto blinking = [&](bool side) {
        // Lit in the first half of the period. The timer belongs to ZELK_Lights, so the indicators
        // of a vehicle blink in step.
        return (side || lights.indicatorsAll) && lights.indicatorTimer < ZELK_Lights::kBlinkPeriod / 2;
    };
    switch (lightType) {
        case LightType::Headlight_LowBeam:
        case LightType::Taillight: return litIf(lights.lowBeamHeadlights);
        case LightType::Headlight_HighBeam:
            return litIf(lights.highBeamHeadlights && (lights.lowBeamHeadlights || !lights.highBeamWithLowBeamOnly));
        case LightType::Brakelight:
            if (lights.brakeLights) return intensity;
            return lights.lowBeamHeadlights && !lights.tailLightFound ? kBrakeAsTailLamp : 0;
        case LightType::Reverselight: return litIf(lights.reverseLights);
        case LightType::IndicatorLeftLight: return litIf(blinking(lights.indicatorsLeft));
        case LightType::IndicatorRightLight: return litIf(blinking(lights.indicatorsRight));
    }
    // Reached only by a value outside the enum; the lamp then holds its level.
    return currentIntensity;
}

void ZELK_Light::Lighting(float target) {
    // Covers a share of the remaining gap: at a smoothness of 0.5 and a frame of 0.01 s it is 0.5
    // * 100 * 0.01, half of it.
    currentIntensity = Mix(currentIntensity, broken ? 0 : target, Time::Delta() * smoothness * kFadeRate);
    if (Light* light = LightSource()) light->intensity = currentIntensity;
    UpdateEmission();
}

void ZELK_Light::UpdateFlare(Flare& flare) {
    // The main camera is looked up once a second at most, so a change of camera can take that long
    // to show here.
    if (Time::Now() >= nextCameraRefreshAt) {
        mainCam = Camera::Main();
        nextCameraRefreshAt = Time::Now() + kCameraRefreshSeconds;
    }
    const Camera* const camera = mainCam.get();
    if (!camera) return;

    const Vector3 toCamera = camera->Host().Position() - Host().Position();
    const float share = FlareShare(AngleBetween(Host().Forward(), toCamera), glm::length(toCamera), flareHalfDistance);
    finalFlareBrightness = std::max(0.0f, flareBrightness * share);
    // The lamp's faded intensity is a factor, so the flare fades along with it.
    flare.intensity = currentIntensity * finalFlareBrightness;
}

void ZELK_Light::OnCollision(float impulse) {
    // A broken lamp takes no more wear, so the event is raised once for each break.
    if (!Enabled() || !isBreakable || broken) return;
    // From 100, impulses that add up to 3.25 take off 65 and reach a break point of 35, which
    // already breaks the lamp.
    strength = std::max(0.0f, strength - kWearPerImpulse * impulse);
    if (strength > static_cast<float>(breakPoint)) return;

    // Set before the event, so that its handlers find the lamp broken.
    broken = true;
    if (ZELK_CarController* car = CarController()) ZELK_Events::Event_OnZELKLightBroken(*car, *this);
}

void ZELK_Light::OnRepair() {
    if (!Enabled()) return;
    broken = false;
    // Without its strength back, the lamp would break again at the next touch.
    strength = orgStrength;
}

void ZELK_Light::OnDestroy() { ReleaseEmission(); }
