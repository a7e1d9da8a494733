/*
 * Hitches a trailer when two couplings touch and releases it when the vehicle's coupling is
 * disabled. The trigger looks for a trailer above the other coupling and asks it to attach.
 * Nothing is hitched while the replay director is active.
 */
#include "vehicle/trailer/ZELK_TrailerAttacher.h"

#include "engine/core/Layers.h"
#include "engine/physics/BoxCollider.h"
#include "replay/ZELK_ReplayDirector.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/trailer/ZELK_TrailerController.h"

ZELK_TrailerController* ZELK_TrailerAttacher::Trailer() { return Host().FindAbove<ZELK_TrailerController>(); }

// The vehicle's side acts. It holds one trailer, and keeps it when another one refuses.
void ZELK_TrailerAttacher::OnTriggerBegin(engine::Collider& other) {
    ZELK_TrailerAttacher* const coupling = other.Host().Get<ZELK_TrailerAttacher>();
    ZELK_TrailerController* const trailer = coupling ? coupling->Trailer() : nullptr;
    ZELK_CarController* const car = CarController();
    if (!trailer || !car || attachedTrailer || ZELK_ReplayDirector::IsActive()) return;
    trailer->AttachTrailer(car);
    // AttachTrailer returns nothing, so whether it accepted shows only in the trailer's
    // carController.
    if (trailer->carController == car) attachedTrailer = trailer;
}

void ZELK_TrailerAttacher::OnDisable() {
    if (attachedTrailer) attachedTrailer->DetachTrailer();
    attachedTrailer = nullptr;
    ZELK_Component::OnDisable();
}

void ZELK_TrailerAttacher::SetUpForAuthoring() {
    // A negative result means there is no such layer, and the object keeps its own.
    if (const int unseen = engine::Layers::Find("Ignore Raycast"); unseen >= 0) Host().layer = unseen;
    trigger = Host().Get<engine::BoxCollider>();
    if (!trigger) trigger = &Host().Add<engine::BoxCollider>();
    trigger->trigger = true;
    // The coupling is a vehicle's if a car controller sits above it; its box is then narrower and
    // taller than a trailer's.
    trigger->size = Host().FindAbove<ZELK_CarController>() ? engine::Vector3(0.2f, 0.75f, 0.1f) : engine::Vector3(1, 0.5f, 0.1f);
}
