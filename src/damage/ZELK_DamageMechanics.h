#pragma once

#include "damage/ZELK_DamageZone.h"
#include "engine/math/Curve.h"
#include "vehicle/base/ZELK_Component.h"

class ZELK_Damage;
class ZELK_Engine;

// What a hurt engine has come to.
struct ZELK_DamageConsequences {
    bool onFire = false;
    float fireIntensity = 0, engineHeat = 0;     // 0..1
    float fireIgnitionTimer = 0, fireTimer = 0;  // s
    bool fireDeathApplied = false;               // this fire has stopped the engine
    bool engineKilledByFire = false;             // it starts again when the fire is out
};

// What damage does to the drive. A hurt engine pulls less, overheats and at last burns; a bent wheel steers off and loses its air.
// Health is that of the engine's zone, 0..1. A wheel's displacement is 0..1 of the damage module's maximumDamage.
class ZELK_DamageMechanics : public ZELK_Component, public ZELK_DamageConsequences {
public:
    static constexpr int kExecutionOrder = -8;  // before the engine, which uses its multiplier in the same step

    bool engineDamage = true;
    ZELK_DamageZone engineZone = ZELK_DamageZone::Front;
    engine::Curve healthToTorqueCurve = engine::Curve::Line(0, 0.4f, 1, 1);  // share of the torque
    float overheatHealthThreshold = 0.5f;                                    // below it the radiator is broken
    float overheatBuildTime = 60;                                            // s to full heat at rate 1
    engine::Curve rpmToHeatRateCurve{{{0, 0.1f}, {0.5f, 1}, {1, 2}}};        // from idle, 0, to the red line, 1
    float overheatCoolTime = 45;                                             // s from full heat to none
    float overheatTorqueFade = 0.3f;                                         // share of the torque lost at full heat

    bool steeringMisalignment = true;
    float maxToeError = 3;                                             // degrees
    engine::Curve offsetToToeCurve = engine::Curve::Line(0, 0, 1, 1);  // share of that, by displacement

    bool stagedDeflation = true;
    float leakThreshold = 0.5f;    // displacement from which a tyre leaks
    float slowLeakDuration = 10;   // s until it is flat
    float wobbleAmplitude = 1.5f;  // degrees that a flat wheel's model sways
    float deflatedBrakeDrag = 50;  // N m on a flat wheel that rolls

    bool fireDamage = true;
    float fireHealthThreshold = 0.15f;            // at or below it the engine can catch fire
    float fireIgnitionDelay = 3;                  // s that the health must stay there
    float fireToEngineDeathTime = 20;             // s of fire that stop the engine
    float fireExtinguishHealthThreshold = 0.35f;  // above it, and above the other, a fire goes out

    bool recomputeInertiaOnDetach = false;  // when a part or a wheel comes off

    bool IsOnFire() const { return onFire; }
    float FireIntensity01() const { return fireIntensity; }  // 0..1, 1: the engine is dead
    float EngineHeat01() const { return engineHeat; }        // 0..1

    void OnEnable() override;
    void OnPhysicsStep() override;
    void OnDisable() override;

private:
    // The stages of a step
    void CheckSettings(const ZELK_CarController& car, const ZELK_Damage& damage);
    void WeakenEngine(ZELK_Engine& engine, float health);
    void MisalignWheels(ZELK_CarController& car, const ZELK_Damage& damage) const;
    void LeakTyres(ZELK_CarController& car, const ZELK_Damage& damage);
    void Burn(ZELK_CarController& car, float health);

    float ToeError(const ZELK_Damage& damage, int wheelIndex) const;  // degrees
    bool KillEngine(ZELK_CarController& car);                         // false: it was not running
    void Extinguish();
    void MendEngine();
    void Neutralise();

    void ZELK_Events_OnZELKRepaired(ZELK_CarController& car);
    template <class Piece>
    void ZELK_Events_OnDetached(ZELK_CarController& car, Piece&);

    bool warnedNoDamage = false, warnedNoZoneTracking = false, warnedNoMaximumDamage = false;
};
