// Triggers that do something to the vehicles in them.
#include <algorithm>

#include "challenges/demo/ZELK_CustomizationDemo.h"
#include "challenges/demo/ZELK_CustomizationStation.h"
#include "challenges/demo/ZELK_CustomizationTrigger.h"
#include "challenges/demo/ZELK_EntryZone.h"
#include "challenges/demo/ZELK_GasStation.h"
#include "challenges/demo/ZELK_RepairStation.h"
#include "challenges/demo/ZELK_SpeedLimiter.h"
#include "challenges/demo/ZELK_SpikeStrip.h"
#include "challenges/demo/ZELK_Teleporter.h"
#include "challenges/demo/ZELK_TransportOnTrigger.h"
#include "damage/ZELK_Damage.h"
#include "engine/core/Log.h"
#include "engine/core/Time.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/RigidBody.h"
#include "ui/Widgets.h"
#include "ui/ZELK_UIManager.h"
#include "vehicle/ZELK.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/car/ZELK_OtherAddons.h"
#include "vehicle/drivetrain/ZELK_FuelTank.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;

namespace {

// Searches upward from the collider's object, so different colliders of one vehicle lead to the
// same controller. Null if there is none.
ZELK_CarController* VehicleOf(const Collider& collider) { return collider.Host().FindAbove<ZELK_CarController>(); }

// On a vehicle that has met a speed limiter. All limiters share it, so that none takes another's damping for the vehicle's own.
class LimiterHold : public Component {
public:
    static constexpr int kExecutionOrder = -100;  // before the vehicle reads its damping

    void Damp(RigidBody& vehicle, float damping) {
        // Saved at the first touch only. With an own damping of 0.05 and a limiter's 1.0, saving
        // again in the next step would take 1.0 for the vehicle's own.
        if (!body) ownDamping = vehicle.linearDamping;
        body = &vehicle;
        vehicle.linearDamping = damping;
        touched = true;
    }
    void OnPhysicsStep() override {
        // Damp sets the flag and each step takes it back. A step that finds it unset knows that no
        // limiter has called since the step before, and gives the damping back.
        if (!std::exchange(touched, false)) LetGo();
    }
    // A disabled component gets no further steps, so the damping has to be given back here.
    void OnDisable() override { LetGo(); }

private:
    void LetGo() {
        if (body) body->linearDamping = ownDamping;
        // Marks the hold as free, so that the next Damp saves the damping anew.
        body = nullptr;
    }

    Ref<RigidBody> body;  // while it is held
    float ownDamping = 0;
    bool touched = false;  // in the last step
};

}

void ZELK_GasStation::OnTriggerStay(Collider& other) {
    ZELK_CarController* const car = VehicleOf(other);
    ZELK_FuelTank* const tank = car ? car->Addon(&ZELK_OtherAddons::FuelTank) : nullptr;
    if (!tank) return;
    // The first call at a new physics time empties the list. Several colliders of one car may each
    // bring a call, and the list keeps the car at one refill per step.
    if (std::exchange(lastRefillTime, Time::PhysicsNow()) != Time::PhysicsNow()) served.clear();
    if (std::ranges::count(served, car, &Ref<ZELK_CarController>::get)) return;
    served.emplace_back(car);
    tank->Refill(refillSpeed);
}

void ZELK_EntryZone::OnPhysicsStep() {
    // Notice ignores contacts during a replay, so the flags would run out. Leaving the list alone
    // keeps cars that were inside from entering a second time afterwards.
    if (ZELK::IsReplayActive()) return;
    // Drops the visitors that Notice has not seen since the last step, and takes back the flag of
    // the others for the next one.
    std::erase_if(inside, [](Visitor& visitor) { return !std::exchange(visitor.touches, false); });
}

void ZELK_EntryZone::Notice(const Collider& other) {
    ZELK_CarController* const car = other.trigger || ZELK::IsReplayActive() ? nullptr : VehicleOf(other);
    if (!car) return;
    for (Visitor& visitor : inside)
        if (visitor.car == car) {
            visitor.touches = true;
            return;
        }
    // From here on the car's other colliders find it in the list, so OnEntry runs once per visit
    // rather than once per collider.
    inside.push_back({car});
    OnEntry(*car);
}

void ZELK_RepairStation::OnEntry(ZELK_CarController& car) {
    if (ZELK_Damage* const damage = car.Damage()) damage->repairNow = true;
}

void ZELK_CustomizationStation::OnEntry(ZELK_CarController& car) {
    if (ZELKSceneManager().activePlayerVehicle != &car || !car.Customizer()) return;
    if (const ZELK_UIManager* canvas = ZELK_UIManager::Instance()) widgets::Show(canvas->customization, true);
    else Log::Error("ZELK_UIManager couldn't be found in the scene.");
}

void ZELK_CustomizationTrigger::OnEntry(ZELK_CarController& car) {
    // An inactive trigger object means that a vehicle has already been taken in and has not yet
    // moved away.
    if (!car.Customizer() || (trigger && !trigger->Active())) return;
    ZELK_CustomizationDemo* const showroom = ZELK_CustomizationDemo::Instance();
    if (!showroom) return Log::Error("ZELK_CustomizationDemo couldn't be found in the scene.");
    showroom->EnableCustomization(&car);
    widgets::Show(trigger, false);
    // Remembered for OnFrame, which waits for this vehicle to leave.
    vehicle = &car;
}

void ZELK_CustomizationTrigger::OnFrame() {
    constexpr float kAway = 30;  // m
    // The trigger object returns once the vehicle is at least 30 m from this component's own
    // object. Until then the car could set it off again at once.
    if (!vehicle || !trigger || trigger->Active() || glm::distance(vehicle->Host().Position(), Host().Position()) < kAway) return;
    trigger->SetActive(true);
    vehicle = nullptr;
}

void ZELK_SpeedLimiter::OnTriggerStay(Collider& other) {
    // The damping grows with the speed: 100 km/h gives 2, but 20 km/h only 0.4, so fast vehicles
    // are held back much more than slow ones.
    constexpr float kDampingPerKmh = 0.02f;
    ZELK_CarController* const car = VehicleOf(other);
    if (!car || !car->Rigid() || !Enabled()) return;
    // Added at the first contact and then reused, so a vehicle has one hold for all limiters.
    LimiterHold* const hold = car->Host().Get<LimiterHold>();
    (hold ? *hold : car->Host().Add<LimiterHold>()).Damp(*car->Rigid(), car->absoluteSpeed() * kDampingPerKmh);
}

void ZELK_SpikeStrip::OnCreate() {
    col = Host().Get<BoxCollider>();
    if (col) col->trigger = true;
}

void ZELK_SpikeStrip::OnTriggerStay(Collider& other) {
    ZELK_CarController* const car = VehicleOf(other);
    if (!car || !col || !Enabled()) return;
    const Bounds spikes = col->WorldBounds();
    for (const Ref<ZELK_WheelCollider>& wheel : car->AllWheelColliders()) {
        // Tests the position of each wheel, so a touch by the bodywork alone deflates nothing.
        if (!wheel || !spikes.Contains(wheel->Host().Position())) continue;
        wheel->Deflate();
        ZELK_Damage* const damage = car->Damage();
        if (!damage) continue;
        damage->deformingNow = true;
        // Withdraws a repair request along with the finished mark, as new damage is to be worked
        // in.
        damage->deformed = damage->repairNow = false;
        damage->MarkDamaged();
    }
}

void ZELK_Teleporter::OnEntry(ZELK_CarController& car) {
    if (spawnPoint) ZELK::Transport(&car, spawnPoint->Position(), spawnPoint->Rotation());
}

void ZELK_TransportOnTrigger::OnEntry(ZELK_CarController& car) {
    if (!transportToHere) return;
    // Without resetRotation the car keeps the rotation it arrived with.
    ZELK::Transport(&car, transportToHere->Position(), resetRotation ? transportToHere->Rotation() : car.Host().Rotation(), resetVelocity);
}
