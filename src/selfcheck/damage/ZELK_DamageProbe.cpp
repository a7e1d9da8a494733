/*
 * Runs the damage checks in a fixed order and supplies what they share: waiting, repairing,
 * striking the soft body and counting events. The budget sections come first because they need no
 * vehicle. Then the player's car is taken over and put in the crash lane, and the remaining
 * sections work on that one car, each starting from what the last one left. Every change to
 * settings, saved data, control and listeners is registered with one undo object as it is made.
 */
#include "selfcheck/damage/ZELK_DamageProbe.h"

#include <algorithm>

#include "camera/ZELK_CrashCamera.h"
#include "challenges/demo/ZELK_RepairStation.h"
#include "challenges/demo/ZELK_Teleporter.h"
#include "damage/ZELK_DamageData.h"
#include "damage/ZELK_DamageMechanics.h"
#include "damage/softbody/ZELK_DeformationSolver.h"
#include "engine/core/Preferences.h"
#include "engine/core/World.h"
#include "engine/physics/Collision.h"
#include "engine/physics/RigidBody.h"
#include "selfcheck/ZELK_Undo.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/control/ZELK_Input.h"
#include "vehicle/drivetrain/ZELK_Engine.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;

namespace {

template <class Station>
SceneObject* ObjectOf() {
    // Inactive objects are found as well; the result is null if the level has none.
    Station* const station = World::Find<Station>(Inactive::Include);
    return station ? &station->Host() : nullptr;
}

// The probe's crashes are filmed like any other, in slow motion.
void EndCrashShot() {
    ZELK_CrashCamera* const camera = World::Find<ZELK_CrashCamera>();
    if (camera && (camera->InSequence() || camera->IsRecoveringTime())) camera->EndSequenceImmediate();
}

}

// The run

Routine ZELK_DamageProbe::RunSections() {
    // Declared before undo, so that it still exists when the undo step reads it through its
    // reference.
    bool cutShort = true;
    ZELK_Undo undo;
    undo.Keep(ZELK_DeformationBudget::enabledOverride);
    undo.Keep(ZELK_DeformationBudget::budgetOverrideMs);
    undo.Keep(ZELK_DeformationBudget::memoryCapOverrideMB);
    RunBudgetArithmetic();
    co_await RunBudgetRegistry();
    co_await RunBudgetBuildRate();

    car = ZELKSceneManager().activePlayerVehicle;
    damage = car ? car->Damage() : nullptr;
    // A missing car leaves damage null too, so this one test covers both.
    if (!damage) co_return Check("setup", false, "No player vehicle with ZELK_Damage in scene.");

    // A whole run leaves the car in the lane, repaired. One that is cut short must not leave a wreck.
    undo.Add([&cutShort, putBack = NoteCar()] {
        // The flag is read only when the undo runs, but NoteCar has already recorded the car here,
        // before the lane moves it.
        if (cutShort) putBack();
    });
    NoteSavedDamage(undo);
    TakeOverCar(undo);
    undo.Own(lane.Build(*car));
    co_await lane.SettleAtRest();

    Listen(undo);
    co_await CrashSection();
    co_await RepairAndLoadSection();
    co_await FlatTyreSection();
    co_await MechanicsSection();
    co_await XpbdSolverSection();
    co_await Repair(5);
    // Reached only after the final repair; leaving earlier keeps the flag set and puts the car
    // back.
    cutShort = false;
}

void ZELK_DamageProbe::NoteSavedDamage(ZELK_Undo& undo) {
    const std::string key = ZELK_DamageData::KeyOf(damage->saveName);
    // Key and text are copied now, since the sections save under the same key. A slot that was
    // empty is removed again, not filled with empty text.
    undo.Add([key, wasSaved = Preferences::Has(key), text = Preferences::Text(key)] {
        if (wasSaved) Preferences::SetText(key, text);
        else Preferences::Remove(key);
        Preferences::Save();  // the test's wreck has reached the disk
    });
}

std::function<void()> ZELK_DamageProbe::NoteCar() {
    // The captures are taken when NoteCar is called; the body runs later, when the car may be
    // wrecked, burning or gone.
    return [this, snapshot = ZELK_DamageData::CaptureSnapshot(car.get()), position = car->Rigid()->Position(),
            rotation = car->Rigid()->Rotation(), engineRan = EngineRuns()] {
        EndCrashShot();
        if (!car || !damage) return;
        lane.Place(position, rotation);
        ZELK_DamageData::RestoreSnapshot(car.get(), snapshot.get(), true);
        // Only mechanics that are enabled get switched off and on, so a disabled one stays
        // disabled.
        if (ZELK_DamageMechanics* const mechanics = car->DamageMechanics(); mechanics && mechanics->Enabled()) {
            mechanics->SetEnabled(false);  // a snapshot knows nothing of fire
            mechanics->SetEnabled(true);
        }
        if (engineRan) car->StartEngine();
        else car->KillEngine();
    };
}

// Nobody else may drive, brake, repair or move it.
void ZELK_DamageProbe::TakeOverCar(ZELK_Undo& undo) {
    // The brake flags are cleared before canControl, so that they are already off when control is
    // taken away.
    if (ZELK_Input* const inputs = car->Inputs()) {
        undo.Set(*inputs, &ZELK_Input::applyBrakeOnDisable, false);
        undo.Set(*inputs, &ZELK_Input::applyHandBrakeOnDisable, false);
    }
    undo.Set(*car, &ZELK_CarController::canControl, false);
    undo.SetActive(ObjectOf<ZELK_RepairStation>(), false);
    undo.SetActive(ObjectOf<ZELK_Teleporter>(), false);
}

void ZELK_DamageProbe::Listen(ZELK_Undo& undo) {
    // Counting starts from zero with each run; sections that compare counts rely on these hooks
    // being in place first.
    zoneEvents = damagedEvents = repairedEvents = 0;
    const auto listen = [&](auto& event, auto hook) {
        event.Add(*this, hook);
        // Removes the same hook that was added, so a finished run no longer hears events.
        undo.Add([this, &event, hook] { event.Remove(*this, hook); });
    };
    listen(ZELK_Events::OnZELKZoneDamaged, &ZELK_DamageProbe::OnZone);
    listen(ZELK_Events::OnZELKDamaged, &ZELK_DamageProbe::OnDamaged);
    listen(ZELK_Events::OnZELKRepaired, &ZELK_DamageProbe::OnRepaired);
    listen(ZELK_Events::OnZELKCollision, &ZELK_DamageProbe::OnCarCollision);
}

void ZELK_DamageProbe::OnCarCollision(ZELK_CarController& vehicle, const Collision& collision) {
    // One crash can report several contacts, and the hardest is kept: 2, 5 and 3 units leave 5.
    // Collisions with anything but the lane's wall are ignored.
    if (car == &vehicle && lane.wall == &collision.other)
        crashMaxScaledImpulse = std::max(crashMaxScaledImpulse, glm::length(collision.impulse) / ZELK_Damage::kImpulseUnit);
}

// What the sections share

Routine ZELK_DamageProbe::WaitWhile(std::function<bool()> condition, float seconds, Patience::Clock clock) {
    // Ends when the condition turns false or the time is up, without saying which; callers can
    // check the condition again or read waited. The condition is taken by value because the
    // routine outlives the caller's temporary lambda.
    Patience wait(seconds, clock);
    while (wait.While(condition())) co_await NextFrame();
    waited = wait.waited;
}

Routine ZELK_DamageProbe::WaitForSleep() {
    // Needs solver to be set, as do WaitForBuild and Strike.
    return WaitWhile([this] { return solver->HasLiveIslands(); }, 25);
}

Routine ZELK_DamageProbe::WaitForBuild() {
    return WaitWhile([this] { return !solver->IslandsBuilt(); }, 30);
}

Routine ZELK_DamageProbe::Repair(int minFrames) {
    // This is only a request. The frames that follow give it time to be taken up before
    // repairPending is read, which might otherwise still be false.
    damage->repairNow = true;
    co_await WaitFrames(minFrames);
    const float springBackTime = car->DeformationSolver() ? car->DeformationSolver()->repairSettleTimeout : 0;
    // Allows a second beyond the solver's own limit: 2 s there means up to 3 s here, and 1 s
    // without a solver. It overwrites waited.
    co_await WaitWhile([this] { return damage->repairPending; }, springBackTime + 1);
}

void ZELK_DamageProbe::Strike(Vector3 point, float impulse) { solver->InjectImpact(point, -car->Host().Forward(), impulse); }

Vector3 ZELK_DamageProbe::Nose() const { return car->Host().Position() + car->Host().Forward() * 1.5f; }

ZELK_WheelCollider& ZELK_DamageProbe::Wheel() const { return *car->AllWheelColliders().at(0); }

bool ZELK_DamageProbe::EngineRuns() const { return car->Engine() && car->Engine()->engineRunning; }
