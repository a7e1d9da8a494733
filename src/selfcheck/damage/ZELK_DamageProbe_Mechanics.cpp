// What damage does to the drive. Nothing is crashed here: the gates write the damage module's state, and watch the mechanics answer.

#include <cmath>

#include "damage/ZELK_Damage.h"
#include "damage/ZELK_DamageMechanics.h"
#include "selfcheck/ZELK_Undo.h"
#include "selfcheck/damage/ZELK_DamageProbe.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/drivetrain/ZELK_Engine.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;
using namespace ZELK_BenchText;

namespace {

constexpr auto kScaled = ZELK_Probe::Patience::Scaled;
// A shorter wait could look at the engine before a start had finished, so a forbidden start would
// go unnoticed and a permitted one would seem to fail.
constexpr double kCrankingTime = 1.2;  // s, a little more than a start takes

std::string StartState(const ZELK_Engine& engine) { return Join("running=", engine.engineRunning, " starting=", engine.engineStarting); }

std::string FireState(const ZELK_DamageMechanics& mech, const ZELK_Engine* engine) {
    return Join("fire=", mech.IsOnFire(), " engineRunning=", engine ? ToText(engine->engineRunning) : "no engine");
}

}

Routine ZELK_DamageProbe::MechanicsSection() {
    ZELK_Undo added;
    mech = car->Host().FindBelow<ZELK_DamageMechanics>(Inactive::Include);
    if (!mech) {
        // A car without the component gets one for the duration of this section; `added` owns it.
        mech = &added.Own(car->Host().Add<ZELK_DamageMechanics>());
        co_await WaitFrames(2);
    }
    co_await CheckStandstillBrake();
    co_await CheckTorqueLoss();
    co_await CheckBentWheel();

    // Shortens ignition to 0.5 s and engine death to 1 s, well inside the 4 s limits of the fire
    // gates. The last check runs on the restored values, and on the fire and switched-off engine
    // that CheckFireWithEngineOff leaves behind, so the order matters.
    ZELK_Undo quickFire;
    quickFire.Set(*mech, &ZELK_DamageMechanics::fireIgnitionDelay, 0.5f);
    quickFire.Set(*mech, &ZELK_DamageMechanics::fireToEngineDeathTime, 1);
    co_await CheckFire();
    co_await CheckFireWithEngineOff();
    quickFire.Restore();
    co_await CheckMechanicsRepair();
}

// Writes the zone directly, with no crash. Health below full also clears `repaired`; a return to
// full leaves that flag alone, so CheckFire can restore health without passing it off as a repair.
void ZELK_DamageProbe::SetEngineHealth(float health) {
    damage->zoneHealth[static_cast<int>(mech->engineZone)] = health;
    if (health < ZELK_Damage::kFullHealth) damage->repaired = false;
}

// Engine and wheels

Routine ZELK_DamageProbe::CheckStandstillBrake() {
    constexpr float kDrag = 50, kStanding = 5;  // N m, km/h
    Wheel().Inflate();
    lane.Halt();
    Wheel().Deflate();
    ZELK_Undo undo;
    undo.Set(*mech, &ZELK_DamageMechanics::stagedDeflation, true);
    undo.Set(*mech, &ZELK_DamageMechanics::deflatedBrakeDrag, kDrag);

    // Halting before each step keeps the car at rest while the flat wheel's brake torque settles.
    // The limit is half of the forced 50 N m: full drag fails, a value near 0 passes.
    for (int step = 0; step < 3; ++step) {
        lane.Halt();
        co_await NextPhysicsStep();
    }
    const float torque = Wheel().AppliedBrakeTorque();
    Check("mech-deflation-no-standstill-brake", Wheel().deflated && car->absoluteSpeed() < kStanding && torque < kDrag / 2,
          "absSpeed=", F2(car->absoluteSpeed()), " deflatedWheelBrakeNm=", F1(torque), " (forcedDrag=50, gated->~0 at rest)");

    undo.Restore();
    Wheel().Inflate();
    lane.Halt();
    co_await WaitFrames(3);
}

Routine ZELK_DamageProbe::CheckTorqueLoss() {
    constexpr float kWeakened = 0.6f;  // share of the torque
    SetEngineHealth(10);
    // Waits for the multiplier to sink, 2 s at most. A car without an engine ends the wait at once
    // and then fails the gate.
    co_await WaitWhile([this] { return car->Engine() && car->Engine()->damageTorqueMultiplier >= kWeakened; }, 2, kScaled);
    const ZELK_Engine* const engine = car->Engine();
    Check("mech-torque-drops", engine && engine->damageTorqueMultiplier < kWeakened,
          "mult=", engine ? F2(engine->damageTorqueMultiplier) : "no engine", " afterSeconds=", F1(waited));
}

Routine ZELK_DamageProbe::CheckBentWheel() {
    constexpr float kPulling = 0.5f;  // degrees
    const auto bend = [this](float metres) {
        damage->damagedWheelData.at(0).wheelPosition = damage->originalWheelData.at(0).wheelPosition + kRight * metres;
    };
    // Starts from a straight, inflated wheel. The second Inflate undoes a leak that may have
    // struck during the two steps, and preDeflated makes sure that the later leak is a new one.
    bend(0);
    Wheel().Inflate();
    co_await WaitSteps(2);
    Wheel().Inflate();
    const bool preDeflated = Wheel().deflated;

    bend(damage->maximumDamage);
    co_await WaitWhile([this] { return std::abs(Wheel().damageSteerBias) <= kPulling; }, 2, kScaled);
    Check("mech-steer-bias", std::abs(Wheel().damageSteerBias) > kPulling, "bias=", F2(Wheel().damageSteerBias),
          " afterSeconds=", F1(waited));

    co_await WaitWhile([this] { return !Wheel().deflated; }, 4, kScaled);
    Check("mech-leak-triggers", !preDeflated && Wheel().deflated, "preDeflated=", preDeflated, " afterSeconds=", F1(waited));

    // The wheel is still bent here, so this shows that the same bend does not empty it again right
    // after it was refilled.
    Wheel().Inflate();
    co_await WaitSteps(4);
    Check("mech-inflate-sticks-while-bent", !Wheel().deflated, "deflated=", Wheel().deflated,
          " offset=", F2(damage->GetWheelDamageOffset(0)), " leakThreshold=", F2(mech->leakThreshold));
}

// Fire

Routine ZELK_DamageProbe::Ignite() {
    SetEngineHealth(0);
    co_await WaitWhile([this] { return !mech->IsOnFire(); }, 4, kScaled);
}

Routine ZELK_DamageProbe::CheckFire() {
    co_await Ignite();
    Check("mech-fire-ignites", mech->IsOnFire(), "afterSeconds=", F1(waited));

    co_await WaitWhile([this] { return EngineRuns(); }, 4, kScaled);
    Check("mech-fire-kills-engine", !EngineRuns(), "afterSeconds=", F1(waited));

    if (car->Engine()) co_await CheckStartsWhileBurning();

    // The fire stopped the engine, not the driver, so it must be running again once the fire is
    // out.
    SetEngineHealth(ZELK_Damage::kFullHealth);
    co_await WaitWhile([this] { return mech->IsOnFire(); }, 4, kScaled);
    Check("mech-fire-extinguishes-on-health-restore", !mech->IsOnFire() && (!car->Engine() || EngineRuns()),
          FireState(*mech, car->Engine()), " afterSeconds=", F1(waited));
}

Routine ZELK_DamageProbe::CheckStartsWhileBurning() {
    const Ref engine = car->Engine();
    // Tries the engine's own start and then two through the car. The closing wait outlasts a
    // crank, so it catches a start that was accepted but had not yet finished.
    engine->StartEngine();
    Check("mech-fire-blocks-ignition", !engine->engineStarting && !engine->engineRunning, StartState(*engine));

    car->StartEngine();
    Check("mech-fire-blocks-immediate-start", !engine->engineRunning, StartState(*engine));

    car->SetEngine(true);
    Check("mech-fire-blocks-set-engine", !engine->engineRunning, StartState(*engine));

    co_await Seconds(kCrankingTime);
    Check("mech-fire-stays-stopped", !engine->engineRunning, StartState(*engine));
}

// Switching off in time must not be a way around the engine's death.
Routine ZELK_DamageProbe::CheckFireWithEngineOff() {
    co_await Ignite();
    car->KillEngine();
    co_await Seconds(mech->fireToEngineDeathTime + 1);

    car->StartEngine();
    // Running into the 3 s limit is the good outcome here: it means that the engine did not come
    // up.
    co_await WaitWhile([this] { return EngineRuns(); }, 3, kScaled);
    Check("mech-fire-blocks-start-after-off-burn", mech->IsOnFire() && !EngineRuns(), FireState(*mech, car->Engine()),
          " afterSeconds=", F1(waited));
}

// The engine was switched off by hand, so the repair leaves it off.
Routine ZELK_DamageProbe::CheckMechanicsRepair() {
    co_await Repair(10);
    const Ref engine = car->Engine();
    const bool engineMended = !engine || (!engine->engineRunning && NearlyEqual(engine->damageTorqueMultiplier, 1));
    // CheckBentWheel left the wheel bent, so a steer bias of 0 shows that the repair reached the
    // wheel too.
    Check("mech-repair-restores", !mech->IsOnFire() && engineMended && NearlyEqual(Wheel().damageSteerBias, 0),
          FireState(*mech, engine.get()));
    if (!engine) co_return;

    engine->StartEngine();
    co_await Seconds(kCrankingTime);
    Check("mech-repaired-engine-can-start", engine->engineRunning, StartState(*engine));
}
