/*
 * Moves its object to the position and rotation of the pose with the given index; a bad index or
 * empty entry brings a warning and leaves the object in place.
 */
#include "challenges/vehicle_inspection/VehicleInspectionCamera.h"

#include "challenges/SetUpWarning.h"

void QuorvanGames::Wendmoor::VehicleInspection::VehicleInspectionCamera::ShowView(int index) {
    if (index < 0 || index >= std::ssize(views) || !views[index])
        return WarnOfSetUp("Vehicle Inspection Camera", *this,
                           "Views has no pose at element " + std::to_string(index) + ". Assign a pose for each view button.");
    Host().SetPosition(views[index]->Position());
    Host().SetRotation(views[index]->Rotation());
}
