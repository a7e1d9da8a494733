/*
 * Gives an AI driver its brake zone. While a collider of the car touches the trigger and the car's
 * own position lies inside the trigger's bounds, OnTriggerStay names this zone again and again; a
 * collider that leaves makes the driver forget it.
 */
#include "vehicle/ai/ZELK_AIBrakeZone.h"

#include "engine/physics/BoxCollider.h"
#include "vehicle/ai/ZELK_AI.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/car/ZELK_OtherAddons.h"

namespace {

// Who drives the car that the collider belongs to; null: no car, or no AI.
ZELK_AI* DriverOf(const engine::Collider& collider) {
    ZELK_CarController* const car = collider.Host().FindAbove<ZELK_CarController>();
    ZELK_OtherAddons* const addons = car ? car->OtherAddonsManager() : nullptr;
    return addons ? addons->AI() : nullptr;
}

}

void ZELK_AIBrakeZone::OnCreate() { trigger = Host().Get<engine::BoxCollider>(); }

void ZELK_AIBrakeZone::OnTriggerStay(engine::Collider& other) {
    if (!Enabled() || !trigger) return;
    ZELK_AI* const driver = DriverOf(other);
    if (driver && trigger->WorldBounds().Contains(driver->CarController()->Host().Position())) driver->EnteredBrakeZone(this);
}

// Clears whichever zone the driver holds. If the car is still inside this or another one, the next
// OnTriggerStay there sets it again.
void ZELK_AIBrakeZone::OnTriggerEnd(engine::Collider& other) {
    if (!Enabled()) return;
    if (ZELK_AI* const driver = DriverOf(other)) driver->ExitedBrakeZone();
}
