/*
 * Turns damage into trouble with the drive at each physics step: less torque, heat and fire for
 * the engine, false steering and lost air for the wheels. OnPhysicsStep reads the engine zone's
 * health once for the engine and fire stages, while the wheel stages go by displacement. Heat and
 * the fire timers carry over between steps. The effects are written into the engine and the
 * wheels, where they would outlast this component, so a repair clears the engine's share, and
 * Neutralise also clears the wheels' when the component is disabled or finds no damage module.
 */
#include "damage/ZELK_DamageMechanics.h"

#include <algorithm>
#include <utility>

#include "damage/ZELK_Damage.h"
#include "engine/core/Log.h"
#include "engine/core/Time.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/car/ZELK_AeroDynamics.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/drivetrain/ZELK_Engine.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;

namespace {

constexpr float kFullDragSpeed = 5;  // km/h; below it the drag of a flat tyre fades, or it would hold the car like a brake

// What shall take no time is over at once.
float ShareOf(float seconds, float duration) { return duration > 0 ? seconds / duration : seconds > 0 ? 1 : 0; }

bool MovesWheels(const ZELK_Damage& damage) { return damage.wheelDamageMode != ZELK_Damage::WheelDamageMode::VisualOnly; }

// With a maximumDamage of 0.75 an offset of 0.3 m gives 0.4. A maximum of zero gives 0 instead of
// a division by it.
float Displacement(const ZELK_Damage& damage, int wheelIndex) {
    return damage.maximumDamage > 0 ? Clamp01(damage.GetWheelDamageOffset(wheelIndex) / damage.maximumDamage) : 0;
}

void Warn(const ZELK_CarController& car, const char* problem) {
    Log::Warning("ZELK_DamageMechanics on '" + car.Host().name + "' " + problem);
}

}

void ZELK_DamageMechanics::OnPhysicsStep() {
    ZELK_CarController* const car = CarController();
    if (!car) return;
    const ZELK_Damage* const damage = car->Damage();
    if (!damage) {
        // The first step without a damage module warns and takes the effects back; the following
        // ones do nothing. The flag is cleared below once a module is there, so losing it again is
        // noticed.
        if (std::exchange(warnedNoDamage, true)) return;
        Warn(*car, "needs an ZELK_Damage component (with Track Zone Health enabled) — idling.");
        return Neutralise();
    }
    warnedNoDamage = false;
    CheckSettings(*car, *damage);

    const float health = damage->GetZoneHealth(engineZone);
    if (ZELK_Engine* const engine = car->Engine()) WeakenEngine(*engine, health);
    MisalignWheels(*car, *damage);
    LeakTyres(*car, *damage);
    Burn(*car, health);
}

void ZELK_DamageMechanics::CheckSettings(const ZELK_CarController& car, const ZELK_Damage& damage) {
    if (!damage.trackZoneHealth && (engineDamage || fireDamage) && !std::exchange(warnedNoZoneTracking, true))
        Warn(car,
             "has engine damage and/or fire enabled, but ZELK_Damage.trackZoneHealth is off — those two read zone health and will see "
             "a fully healthy engine zone. Steering misalignment and staged deflation are unaffected.");
    if (damage.maximumDamage <= 0 && (steeringMisalignment || stagedDeflation) && !std::exchange(warnedNoMaximumDamage, true))
        Warn(car,
             "has steering misalignment and/or staged deflation enabled, but ZELK_Damage.maximumDamage is 0 — both normalize wheel "
             "displacement against it, so both stay inert. Set a positive maximumDamage (default 0.75) to use them.");
}

// The engine

void ZELK_DamageMechanics::WeakenEngine(ZELK_Engine& engine, float health) {
    if (!engineDamage) {
        engine.damageTorqueMultiplier = 1;
        engineHeat = 0;
        return;
    }
    // An engine that is not running cools, however broken it is. With the default curve heat
    // builds at rate 2 at the red line and is full after 60 / 2 = 30 s; the max keeps a negative
    // curve value from cooling.
    if (engine.engineRunning && health < overheatHealthThreshold) {
        const float revs =
            engine.maxEngineRPM > engine.minEngineRPM ? Fraction(engine.minEngineRPM, engine.maxEngineRPM, engine.engineRPM) : 0;
        engineHeat = Clamp01(engineHeat + ShareOf(Time::Delta() * std::max(0.0f, rpmToHeatRateCurve.At(revs)), overheatBuildTime));
    } else {
        engineHeat = Clamp01(engineHeat - ShareOf(Time::Delta(), overheatCoolTime));
    }
    // With the defaults a health of 0 at full heat leaves 0.4 * (1 - 0.3) = 0.28 of the torque.
    engine.damageTorqueMultiplier = Clamp01(healthToTorqueCurve.At(health) * (1 - engineHeat * overheatTorqueFade));
}

void ZELK_DamageMechanics::Burn(ZELK_CarController& car, float health) {
    // The larger threshold counts, so a fire cannot go out at a health at which it could start.
    // With the defaults an engine that caught fire at 0.15 burns on at 0.3 and is out above 0.35.
    if (!fireDamage || (onFire && health > std::max(fireHealthThreshold, fireExtinguishHealthThreshold))) return Extinguish();

    if (onFire) {
        fireTimer += Time::Delta();
        fireIntensity = Clamp01(ShareOf(fireTimer, fireToEngineDeathTime));
        // A false result leaves the flag unset, so the attempt is repeated each step and an engine
        // started later in the same fire is stopped too.
        if (fireTimer >= fireToEngineDeathTime && !fireDeathApplied) fireDeathApplied = KillEngine(car);
    } else if (health < 1 && health <= fireHealthThreshold) {
        // Health must stay low without a break, as one step above the threshold resets this timer.
        // The test for less than 1 keeps an unhurt engine from burning even with a threshold of 1.
        fireIgnitionTimer += Time::Delta();
        if (fireIgnitionTimer < fireIgnitionDelay) return;
        onFire = true;
        fireTimer = 0;
        ZELK_Events::Event_OnZELKCaughtFire(car);
    } else {
        fireIgnitionTimer = 0;
    }
}

bool ZELK_DamageMechanics::KillEngine(ZELK_CarController& car) {
    // An engine that was already off is not noted as killed by the fire, so Extinguish does not
    // start it again.
    if (car.Engine() && !car.Engine()->engineRunning) return false;
    engineKilledByFire = true;
    car.KillEngine();
    return true;
}

// The fire is out first: an engine that still burns refuses to start.
void ZELK_DamageMechanics::Extinguish() {
    onFire = fireDeathApplied = false;
    fireIntensity = fireTimer = fireIgnitionTimer = 0;
    if (std::exchange(engineKilledByFire, false) && CarController()) CarController()->StartEngine();
}

void ZELK_DamageMechanics::MendEngine() {
    engineHeat = 0;
    if (ZELK_Engine* const engine = CarController() ? CarController()->Engine() : nullptr) engine->damageTorqueMultiplier = 1;
    Extinguish();
}

// The wheels

void ZELK_DamageMechanics::MisalignWheels(ZELK_CarController& car, const ZELK_Damage& damage) const {
    const bool misaligns = steeringMisalignment && MovesWheels(damage) && damage.maximumDamage > 0;
    const std::vector<Ref<ZELK_WheelCollider>>& wheels = car.AllWheelColliders();
    for (int i = 0; i < std::ssize(wheels); ++i)
        if (ZELK_WheelCollider* const wheel = wheels[i].get()) wheel->damageSteerBias = misaligns ? ToeError(damage, i) : 0;
}

// A wheel steers to the side that it was pushed to; one pushed straight back does not.
float ZELK_DamageMechanics::ToeError(const ZELK_Damage& damage, int wheelIndex) const {
    const float offset = damage.GetWheelDamageOffset(wheelIndex);
    // Keeps a zero offset out of the division below, and NaN fails the test too. An offset of 0.3
    // m with 0.15 m of it sideways and a maximumDamage of 0.75 gives 0.4 * 3 * 0.5 = 0.6 degrees
    // by default.
    if (!(offset > 0)) return 0;
    const float sideways = damage.damagedWheelData[wheelIndex].wheelPosition.x - damage.originalWheelData[wheelIndex].wheelPosition.x;
    return offsetToToeCurve.At(Displacement(damage, wheelIndex)) * maxToeError * Clamp(sideways / offset, -1, 1);
}

void ZELK_DamageMechanics::LeakTyres(ZELK_CarController& car, const ZELK_Damage& damage) {
    const std::vector<Ref<ZELK_WheelCollider>>& wheels = car.AllWheelColliders();
    const bool leaks = stagedDeflation && MovesWheels(damage);
    const float drag = deflatedBrakeDrag * Clamp01(car.absoluteSpeed() / kFullDragSpeed);

    for (int i = 0; i < std::ssize(wheels); ++i) {
        ZELK_WheelCollider* const wheel = wheels[i].get();
        if (!wheel) continue;
        wheel->deflationWobble = stagedDeflation ? wobbleAmplitude : 0;

        const float displacement = Displacement(damage, i);
        const bool punctured = leaks && displacement > 0 && displacement >= leakThreshold;
        // leakedByBlow holds the last step's answer, so Deflate is called only when the threshold
        // is crossed. A tyre inflated again on a wheel still bent is not deflated here until the
        // wheel has gone below the threshold and past it once more.
        if (punctured && !wheel->leakedByBlow) wheel->Deflate(slowLeakDuration);
        wheel->leakedByBlow = punctured;
        if (leaks && wheel->deflated && drag > 0) wheel->AddBrakeTorque(drag * wheel->deflationT);
    }
}

// Life

template <class Piece>
void ZELK_DamageMechanics::ZELK_Events_OnDetached(ZELK_CarController& car, Piece&) {
    if (&car == CarController() && recomputeInertiaOnDetach && car.AeroDynamics()) car.AeroDynamics()->RecomputeInertia();
}

void ZELK_DamageMechanics::ZELK_Events_OnZELKRepaired(ZELK_CarController& car) {
    if (&car == CarController()) MendEngine();
}

void ZELK_DamageMechanics::OnEnable() {
    ZELK_Component::OnEnable();
    ZELK_Events::OnZELKRepaired.Add(*this, &ZELK_DamageMechanics::ZELK_Events_OnZELKRepaired);
    ZELK_Events::OnZELKPartDetached.Add(*this, &ZELK_DamageMechanics::ZELK_Events_OnDetached<ZELK_DetachablePart>);
    ZELK_Events::OnZELKWheelDetached.Add(*this, &ZELK_DamageMechanics::ZELK_Events_OnDetached<ZELK_WheelCollider>);
}

void ZELK_DamageMechanics::OnDisable() {
    ZELK_Component::OnDisable();
    ZELK_Events::OnZELKRepaired.Remove(*this, &ZELK_DamageMechanics::ZELK_Events_OnZELKRepaired);
    ZELK_Events::OnZELKPartDetached.Remove(*this, &ZELK_DamageMechanics::ZELK_Events_OnDetached<ZELK_DetachablePart>);
    ZELK_Events::OnZELKWheelDetached.Remove(*this, &ZELK_DamageMechanics::ZELK_Events_OnDetached<ZELK_WheelCollider>);
    Neutralise();
}

void ZELK_DamageMechanics::Neutralise() {
    MendEngine();
    if (!CarController()) return;
    // Tyres that are flat stay flat here. With leakedByBlow cleared, a wheel still past the
    // threshold is deflated anew when the component works again.
    for (const Ref<ZELK_WheelCollider>& wheel : CarController()->AllWheelColliders()) {
        if (!wheel) continue;
        wheel->damageSteerBias = wheel->deflationWobble = 0;
        wheel->leakedByBlow = false;
    }
}
