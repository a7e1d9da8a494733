/*
 * Opens and shuts a vehicle part through a DrivenHinge, which is bound to the object only after
 * OnStart has checked its components and joint. SetOpen records the request and starts the swing;
 * while the request is shut, physics steps keep trying to latch the part.
 */
#include "challenges/vehicle_inspection/VehicleInspectionHinge.h"

#include "challenges/SetUpWarning.h"
#include "damage/ZELK_DetachablePart.h"
#include "engine/physics/RigidBody.h"

using namespace engine;

namespace QuorvanGames::Wendmoor::VehicleInspection {

namespace {

constexpr std::string_view kLabel = "Vehicle Inspection Hinge";

bool IsShutHinge(const Joint& joint) {
    constexpr auto kLocked = Joint::Motion::Locked;
    // Zero has to lie within the X limits: -70 to 0 includes it, 10 to 70 doesn't.
    return joint.Connected() && !joint.inWorldSpace && joint.angularX == kLocked && joint.angularY == kLocked &&
           joint.angularZ == kLocked && joint.lowX <= 0 && joint.highX >= 0 && !NearlyEqual(DrivenHinge::WiderLimit(joint), 0.0f);
}

}

void VehicleInspectionHinge::OnStart() {
    const Joint* const joint = Host().Get<Joint>();
    const RigidBody* const body = Host().Get<RigidBody>();
    if (!joint || !body || !Host().Get<ZELK_DetachablePart>())
        return WarnOfSetUp(kLabel, *this,
                           "the object needs a ZELK_DetachablePart, a Joint and a RigidBody. Put the hinge on a door, hood or trunk "
                           "part with its joint, or remove it.");
    if (body->kinematic || !IsShutHinge(*joint))
        return WarnOfSetUp(kLabel, *this,
                           "the joint needs a connected body, local joint space, locked angular X, Y and Z motions at start (the "
                           "part's lockAtStart), X limits that include zero, and a body that is not kinematic.");
    hinge = DrivenHinge(Host());
    // The sign is kept so that the part swings towards its wider side: a limit of -70 with a
    // fraction of 0.8 gives -56.
    signedOpenAngle = DrivenHinge::WiderLimit(*joint) * openingFraction;
}

void VehicleInspectionHinge::SetOpen(bool open) {
    // A request made while the hinge can't operate is dropped, not saved for later, and a repeated
    // one doesn't restart the swing.
    if (!CanOperate() || openRequested == open) return;
    openRequested = open;
    if (open) hinge.SwingTo(signedOpenAngle);
    else hinge.SwingShut();
}

void VehicleInspectionHinge::OnPhysicsStep() {
    if (!openRequested && CanOperate()) hinge.LatchIfSettled();
}

}
