// Judges damage on the player's vehicle. It crashes the car into a wall of its own, dents the soft body directly, and takes it through
// repair, saving, fire and every tier of the deformation budget. Each routine below is one gate or a row of gates, in the order of a run.
#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "damage/ZELK_DamageZone.h"
#include "selfcheck/ZELK_Probe.h"
#include "selfcheck/damage/ZELK_CrashLane.h"

class ZELK_Damage;
class ZELK_DamageMechanics;
class ZELK_DeformationSolver;
class ZELK_Undo;
class ZELK_WheelCollider;

class ZELK_DamageProbe : public ZELK_Probe {
private:
    using Routine = engine::Routine;

    // The run
    Routine RunAllRoutine() override { return Reported(RunSections()); }
    Routine RunSections();
    void NoteSavedDamage(ZELK_Undo& undo);
    std::function<void()> NoteCar();  // the function puts it back
    void TakeOverCar(ZELK_Undo& undo);
    void Listen(ZELK_Undo& undo);
    void OnZone(ZELK_CarController& vehicle, ZELK_DamageZone, float) { zoneEvents += car == &vehicle; }
    void OnDamaged(ZELK_CarController& vehicle) { damagedEvents += car == &vehicle; }
    void OnRepaired(ZELK_CarController& vehicle) { repairedEvents += car == &vehicle; }
    void OnCarCollision(ZELK_CarController& vehicle, const engine::Collision& collision);

    // What the sections share
    Routine WaitWhile(std::function<bool()> condition, float seconds, Patience::Clock clock = Patience::Unscaled);  // sets `waited`
    Routine WaitForSleep();
    Routine WaitForBuild();
    Routine Repair(int minFrames = 3);
    void Strike(engine::Vector3 point, float impulse);  // the soft body, from ahead
    engine::Vector3 Nose() const;
    ZELK_WheelCollider& Wheel() const;  // the first
    bool EngineRuns() const;            // false without an engine

    // _Budget.cpp: the budget without a vehicle
    void RunBudgetArithmetic();
    void CheckDemotions();
    void CheckPromotionsAndCosts();
    void CheckSettledAtLegacy();
    Routine RunBudgetRegistry();
    void CheckOverrideRoundTrip();
    Routine RunBudgetBuildRate();
    Routine RunBudgetFirstClaimantServed(int cap);

    // _Crash.cpp: the wall, repair and the save slot
    Routine CrashSection();
    Routine RepairAndLoadSection();
    Routine FlatTyreSection();

    // _Mechanics.cpp: what damage does to the drive
    Routine MechanicsSection();
    Routine CheckStandstillBrake();
    Routine CheckTorqueLoss();
    Routine CheckBentWheel();
    Routine CheckFire();
    Routine CheckStartsWhileBurning();
    Routine CheckFireWithEngineOff();
    Routine CheckMechanicsRepair();
    Routine Ignite();
    void SetEngineHealth(float health);  // 0..100

    // _Solver.cpp: the soft body
    Routine XpbdSolverSection();
    Routine CheckDentWithoutSolver();
    void FailRemainingXpbd(const std::string& reason);
    Routine CheckDentSleepsAndStays();
    Routine CheckHiddenMesh(int index, engine::Vector3 point);
    Routine CheckHeavyImpact(int index, engine::Vector3 point);
    void CheckSeams();
    Routine CheckSaveRepairLoad();
    Routine CheckPreemptedRepair();
    Routine CheckSpringBack();
    Routine CheckRebind();
    Routine CheckDentWhileDisabled();
    Routine CheckDentAfterRebind();
    Routine CheckChangedBuildParams();
    Routine CheckFrozenIslands();
    Routine SwitchSolverOff();
    float Tolerance() const;  // m that count as moved

    // _Tiers.cpp: the budget on the car's soft body
    Routine RunBudgetIntegration();
    Routine CheckFullAndSoftened(engine::Vector3 point);
    void CheckLegacyAndRepairFloor(engine::Vector3 point);
    void CheckRecomputeAllocatesNothing();
    void CheckCostFit();
    Routine RunBudgetDemotion();
    Routine CheckStandDownAndReturn(int meshIndex, engine::Vector3 point);
    Routine CheckCrashWhileStoodDown();
    Routine RunBudgetMemoryPass();
    Routine CheckCpuPressure(bool offScreenConfirmed);
    Routine CheckMasterSwitch();
    Routine CheckRelease(int meshIndex, float dentDepth, std::int64_t builtBytes, bool offScreenConfirmed);
    Routine CheckReadmission();
    void BorrowBudget(ZELK_Undo& undo);  // the restore gives the car back to the player, and clears the override
    void StandDown(float budgetMs);      // the car is no longer exempt, and has so much time
    Routine StrikeTwice(int stepsBetween);
    Routine HoldStill(std::function<bool()> condition);  // while it holds; sets `waited`
    Routine HoldOffScreen();

    engine::Ref<ZELK_CarController> car;
    engine::Ref<ZELK_Damage> damage;
    engine::Ref<ZELK_DamageMechanics> mech;
    engine::Ref<ZELK_DeformationSolver> solver;
    ZELK_CrashLane lane;

    float waited = 0;                 // s that the last WaitWhile took
    float crashMaxScaledImpulse = 0;  // between the car and the wall
    bool crashConnected = false;      // the first crash was hard enough to damage
    int zoneEvents = 0, damagedEvents = 0, repairedEvents = 0;
};
