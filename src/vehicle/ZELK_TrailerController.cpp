#include "vehicle/ZELK_TrailerController.h"

#include "engine/physics/RigidBody.h"

engine::RigidBody* ZELK_TrailerController::Rigid() { return Host().Get<engine::RigidBody>(); }
