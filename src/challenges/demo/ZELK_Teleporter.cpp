/*
 * Transports the vehicle that owns an entering solid collider to the spawn point; trigger
 * colliders are ignored.
 */
#include "challenges/demo/ZELK_Teleporter.h"

#include "engine/physics/Collider.h"
#include "vehicle/ZELK.h"
#include "vehicle/car/ZELK_CarController.h"

void ZELK_Teleporter::OnTriggerBegin(engine::Collider& other) {
    ZELK_CarController* const car = other.trigger ? nullptr : other.Host().FindAbove<ZELK_CarController>();
    if (car && spawnPoint) ZELK::Transport(car, spawnPoint->Position(), spawnPoint->Rotation());
}
