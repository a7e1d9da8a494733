/*
 * Gives a trailer's rigid body and the middle of its bounds, which is measured once and then kept
 * as a child object of the trailer.
 */
#include "vehicle/ZELK_TrailerController.h"

#include "engine/physics/RigidBody.h"
#include "vehicle/ZELK_GetBounds.h"

engine::RigidBody* ZELK_TrailerController::Rigid() { return Host().Get<engine::RigidBody>(); }

engine::Vector3 ZELK_TrailerController::CenterPosition() {
    if (!_centerPosition) {
        _centerPosition = &Host().AddChild("_CenterPosition");
        _centerPosition->SetPosition(Host().Position() + Host().Rotation() * ZELK_GetBounds::GetVehicleBounds(Host()).Center());
    }
    return _centerPosition->Position();
}
