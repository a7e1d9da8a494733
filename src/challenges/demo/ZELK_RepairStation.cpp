/*
 * Looks upwards from the touching collider for its vehicle and requests a repair; one without a
 * damage component is ignored.
 */
#include "challenges/demo/ZELK_RepairStation.h"

#include "damage/ZELK_Damage.h"
#include "engine/physics/Collider.h"
#include "vehicle/car/ZELK_CarController.h"

void ZELK_RepairStation::OnTriggerBegin(engine::Collider& other) {
    ZELK_CarController* const car = other.Host().FindAbove<ZELK_CarController>();
    if (ZELK_Damage* const damage = car ? car->Damage() : nullptr) damage->repairNow = true;
}
