/*
 * Draws the damage panel for the active player vehicle: each frame it decides whether the panel
 * may be seen at all, fades it, then updates zones, flat tyres, heat and fire. In ShowOnCollision
 * mode everything turns on visibilityTimer. The collision handler and NoticeNews refill it, Fade
 * runs it down and derives the wanted alpha from it. A critical state can hold the panel up after
 * the timer has run out.
 */
#include "ui/hud/ZELK_SportyDamageUI.h"

#include <algorithm>

#include "camera/ZELK_PhotoMode.h"
#include "damage/ZELK_Damage.h"
#include "damage/ZELK_DamageMechanics.h"
#include "engine/core/Time.h"
#include "engine/physics/Collision.h"
#include "engine/ui/FadeGroup.h"
#include "engine/ui/Slider.h"
#include "ui/Widgets.h"
#include "ui/ZELK_UIManager.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/car/ZELK_CarController.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;
using namespace widgets;

namespace {

constexpr Color kRed{1, 0, 0, 1}, kYellow{1, 0.92156863f, 0.015686275f, 1}, kCyan{0, 1, 1, 1};
constexpr float kNoticedDamage = 0.005f;  // rise of the overall ratio
constexpr float kIntact = 0.99f;          // health

bool Flat(const Ref<ZELK_WheelCollider>& wheel) { return wheel && wheel->deflated; }

// Mechanics that are switched off are treated like none, which hides the gauges and keeps old heat
// or fire from counting as critical.
const ZELK_DamageMechanics* WorkingMechanics(ZELK_CarController& car) {
    const ZELK_DamageMechanics* mechanics = car.DamageMechanics();
    return mechanics && mechanics->Enabled() ? mechanics : nullptr;
}

}

void ZELK_SportyDamageUI::OnEnable() { ZELK_Events::OnZELKCollision.Add(*this, &ZELK_SportyDamageUI::ZELK_Events_OnZELKCollision); }
void ZELK_SportyDamageUI::OnDisable() { ZELK_Events::OnZELKCollision.Remove(*this, &ZELK_SportyDamageUI::ZELK_Events_OnZELKCollision); }

void ZELK_SportyDamageUI::OnStart() {
    if (healthGradient.colors.size() < 2) healthGradient = {.colors = {{kRed, 0}, {kYellow, 0.5f}, {kCyan, 1}}};
    // Starts transparent, so the panel doesn't show at the start only to fade out again.
    if (canvasGroup && displayMode == DisplayMode::ShowOnCollision) canvasGroup->alpha = 0;
}

void ZELK_SportyDamageUI::ZELK_Events_OnZELKCollision(ZELK_CarController& car, const Collision& collision) {
    if (displayMode != DisplayMode::ShowOnCollision || ZELKSceneManager().activePlayerVehicle != &car) return;
    // A hit refills the timer and doesn't add to it, so several hits in a row still end
    // visibilityDuration after the last one.
    if (glm::length(collision.relativeVelocity) >= minCollisionForce) visibilityTimer = visibilityDuration;
}

void ZELK_SportyDamageUI::OnFrame() {
    ZELK_CarController* car = ZELKSceneManager().activePlayerVehicle.get();
    const bool hide = MustHide(car);
    ShowHost(canvasGroup, !hide);
    // Past this point the vehicle and its damage component are known to exist, which the code
    // below relies on. While hidden, the timer stands still and NoticeNews isn't called, so its
    // remembered values wait too.
    if (hide) return;

    if (displayMode == DisplayMode::ShowOnCollision && NoticeNews(*car)) visibilityTimer = visibilityDuration;
    Fade(*car);
    const ZELK_Damage& damage = *car->Damage();
    UpdateZoneGlow(frontZoneGlow.get(), damage.GetZoneHealth(ZELK_DamageZone::Front));
    UpdateZoneGlow(rearZoneGlow.get(), damage.GetZoneHealth(ZELK_DamageZone::Rear));
    UpdateZoneGlow(leftZoneGlow.get(), damage.GetZoneHealth(ZELK_DamageZone::Left));
    UpdateZoneGlow(rightZoneGlow.get(), damage.GetZoneHealth(ZELK_DamageZone::Right));
    ShowFlats(*car);
    ShowHeat(*car);
}

bool ZELK_SportyDamageUI::MustHide(ZELK_CarController* car) const {
    const ZELK_UIManager* canvas = Host().Get<ZELK_UIManager>();
    // The null vehicle has to be caught here, because the next lines read from it.
    if ((canvas && canvas->IsMenuOpen()) || ZELK_PhotoMode::IsActiveOrReplay() || !car) return true;
    if (ZELKSceneManager().disableUIWhenNoPlayerVehicle && !(car->canControl && car->ActiveAndEnabled())) return true;
    return !car->Damage() || !car->Damage()->Enabled();
}

bool ZELK_SportyDamageUI::NoticeNews(ZELK_CarController& car) {
    const float ratio = car.Damage()->GetOverallDamageRatio();
    // The stored ratio moves on with each call. A jump from 0.100 to 0.110 between two calls
    // counts as news; the same rise in steps of 0.002 doesn't.
    bool worse = ratio > std::exchange(lastDamageRatio, ratio) + kNoticedDamage;

    const auto& wheels = car.AllWheelColliders();
    // Another number of wheels means a first call or another vehicle. The old states can't be
    // compared then, so this round only records the new ones and existing flats raise no alarm.
    const bool sameWheels = lastFlatStates.size() == wheels.size();
    lastFlatStates.resize(wheels.size());
    for (std::size_t i = 0; i < wheels.size(); ++i) {
        worse |= sameWheels && Flat(wheels[i]) && !lastFlatStates[i];
        lastFlatStates[i] = Flat(wheels[i]);
    }

    // The |= always evaluates its right side, so the fire state is stored even when something else
    // has already got worse. Only the change from no fire to fire counts.
    if (const ZELK_DamageMechanics* mechanics = car.DamageMechanics())
        worse |= !std::exchange(lastOnFireState, mechanics->IsOnFire()) && mechanics->IsOnFire();
    return worse;
}

void ZELK_SportyDamageUI::Fade(ZELK_CarController& car) {
    bool shown = true;
    if (displayMode == DisplayMode::ShowOnCollision) {
        // Unscaled time keeps the countdown and the fade running when the game's time is slowed or
        // stopped.
        if (visibilityTimer > 0) visibilityTimer -= Time::UnscaledDelta();
        shown = visibilityTimer > 0 || (holdWhileCritical && IsInCriticalState(&car));
    }
    // The step limits the change per frame: with a fadeSpeed of 3, going from 0 to 1 takes about a
    // third of a second.
    if (canvasGroup) canvasGroup->alpha = StepTo(canvasGroup->alpha, shown ? 1 : 0, Time::UnscaledDelta() * fadeSpeed);
}

bool ZELK_SportyDamageUI::IsInCriticalState(ZELK_CarController* car) const {
    if (!car) return false;
    const ZELK_DamageMechanics* mechanics = WorkingMechanics(*car);
    if (mechanics && (mechanics->IsOnFire() || mechanics->EngineHeat01() >= criticalHeatThreshold)) return true;
    return std::ranges::any_of(car->AllWheelColliders(), Flat);
}

void ZELK_SportyDamageUI::UpdateZoneGlow(Image* zoneGlow, float health01) const {
    if (!zoneGlow) return;
    const bool intact = health01 >= kIntact;
    // The glow gets stronger as health falls: alpha is 0.85 at health 0, 0.5 at 0.5 and about 0.16
    // just below intact. The gradient gives only the colour; its own alpha is dropped.
    zoneGlow->color = intact ? normalColor : Color{Vector3(healthGradient.At(health01)), 0.85f - 0.7f * Clamp01(health01)};
    Show(&zoneGlow->Host(), !intact || normalColor.a > 0);
}

void ZELK_SportyDamageUI::ShowFlats(ZELK_CarController& car) {
    const auto& wheels = car.AllWheelColliders();
    // Icons and wheels are paired by index. Stopping at the shorter list leaves surplus icons
    // untouched and wheels without an icon unshown.
    for (std::size_t i = 0; i < std::min(wheels.size(), wheelFlatIcons.size()); ++i) {
        ShowHost(wheelFlatIcons[i], Flat(wheels[i]));
        if (Flat(wheels[i])) Paint(wheelFlatIcons[i], Mix(kRed, kYellow, PingPong(Time::UnscaledNow() * 4)));
    }
}

void ZELK_SportyDamageUI::ShowHeat(ZELK_CarController& car) {
    const ZELK_DamageMechanics* mechanics = WorkingMechanics(car);
    const bool burning = mechanics && mechanics->IsOnFire();
    ShowHost(tempSlider, mechanics != nullptr);
    ShowHost(fireIntensitySlider, burning);
    Show(fireWarningBadge, burning);
    if (mechanics && tempSlider) {
        tempSlider->Set(mechanics->EngineHeat01());
        Paint(tempGaugeFill, Mix(kYellow, kRed, mechanics->EngineHeat01()));
    }
    // Burning implies working mechanics, so the pointer can be used below without another check.
    if (!burning) return;
    if (fireIntensitySlider) fireIntensitySlider->Set(mechanics->FireIntensity01());
    if (Drawable* badge = fireWarningBadge ? fireWarningBadge->Get<Drawable>() : nullptr)
        badge->color.a = PingPong(Time::UnscaledNow() * 3);
}
