/*
 * Runs a trailer-parking task on physics measurements. StartDelivery clears the old run, checks
 * the set-up and starts the DeliveryRun only if nothing is wrong. From then on each physics step
 * measures hitch, footprint, heading and speed, feeds them to the run and raises onDelivered when
 * it completes. The latest footprint and heading results stay in fields for readers such as a
 * display. Replacing the vehicle, trailer or bounds drops the run back to idle, so StartDelivery
 * has to be called again.
 */
#include "challenges/trailer_delivery/TrailerDeliveryChallenge.h"

#include "challenges/SetUpWarning.h"
#include "engine/core/Time.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/RigidBody.h"
#include "vehicle/ZELK.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/car/ZELK_OtherAddons.h"
#include "vehicle/trailer/ZELK_TrailerController.h"

using namespace engine;

namespace QuorvanGames::Wendmoor::TrailerDelivery {

ZELK_CarController* TrailerDeliveryChallenge::TowVehicle() const { return towVehicle.get(); }
ZELK_TrailerController* TrailerDeliveryChallenge::Trailer() const { return trailer.get(); }
BoxCollider* TrailerDeliveryChallenge::TrailerBounds() const { return trailerBounds.get(); }

void TrailerDeliveryChallenge::SetTowVehicle(ZELK_CarController* vehicle) {
    towVehicle = vehicle;
    ResetDelivery();
}

void TrailerDeliveryChallenge::SetTrailer(ZELK_TrailerController* towed) {
    trailer = towed;
    ResetDelivery();
}

void TrailerDeliveryChallenge::SetTrailerBounds(BoxCollider* bounds) {
    trailerBounds = bounds;
    ResetDelivery();
}

void TrailerDeliveryChallenge::OnStart() {
    if (startOnPlay) StartDelivery();
}

void TrailerDeliveryChallenge::StartDelivery() {
    // Resetting first means that a failed check leaves the run Idle instead of letting an earlier
    // one carry on.
    ResetDelivery();
    if (CheckSetUp()) run.Start();
}

void TrailerDeliveryChallenge::ResetDelivery() {
    run.Reset();
    footprintInside = false;
    headingError = 0;
}

bool TrailerDeliveryChallenge::CheckSetUp() {
    bool valid = true;
    // Notes the failure without returning, so one start reports the problems of vehicle, trailer,
    // bounds, bay and pose together.
    const auto problem = [&](std::string_view text) {
        WarnOfSetUp("Trailer Delivery Challenge", *this, text);
        valid = false;
    };

    if (!towVehicle) problem("Tow Vehicle is not assigned. Drag the ZELK tow vehicle from the Hierarchy, or set TowVehicle in code.");
    else if (!towVehicle->Host().InScene()) problem("Tow Vehicle refers to a template asset. Drag the vehicle from the scene.");
    else if (!towVehicle->Rigid()) problem("Tow Vehicle has no rigid body. Assign a ZELK car.");
    else if (!towVehicle->Addon(&ZELK_OtherAddons::TrailAttacher))
        problem(
            "Tow Vehicle has no Trailer module under ZELK_OtherAddons, so the hitch cannot be detected. Add the Trailer module in the "
            "ZELK Car Controller Inspector (Features group), then move its trigger box to the rear bumper.");

    // Looked up only here. SetTrailer makes the run idle, so the body of a previous trailer isn't
    // measured before the next check replaces it.
    trailerBody = trailer ? trailer->Host().Get<RigidBody>() : nullptr;
    if (!trailer) problem("Trailer is not assigned. Add the supplied trailer template and drag it from the scene.");
    else if (!trailer->Host().InScene()) problem("Trailer refers to a template asset. Drag the trailer from the scene.");
    else if (!trailerBody) problem("Trailer has no rigid body. Assign a ZELK trailer.");

    if (!trailerBounds) problem("Trailer Bounds is not assigned. Assign the box collider of the trailer's body.");
    else if (trailer && !trailerBounds->Host().Inside(trailer->Host()))
        problem("Trailer Bounds must belong to the assigned trailer. Assign a box collider on the trailer or one of its children.");

    if (!bay) problem("Bay is not assigned. Assign the Parking Bay trigger box.");
    if (!targetPose) problem("Target Pose is not assigned. Assign the Target Pose child of this object.");
    return valid;
}

void TrailerDeliveryChallenge::OnPhysicsStep() {
    if (!run.UnderWay() || ZELK::IsReplayActive()) return;
    // References may have emptied since the check; the measurements below dereference them, so the
    // run ends first.
    if (!towVehicle || !towVehicle->Rigid() || !trailer || !trailerBody || !trailerBounds || !bay || !targetPose) return ResetDelivery();

    const bool hitched = IsHitched();
    footprintInside = hitched && IsInsideBay();
    headingError = MeasureHeadingError();
    const bool stopped = IsStopped(*towVehicle->Rigid()) && IsStopped(*trailerBody);
    // The run is already Delivered when listeners hear of it, and since that state isn't under
    // way, later steps can't raise the event again.
    if (run.Step(hitched, footprintInside, headingError <= maximumAngle, stopped, Time::Delta(), holdDuration)) onDelivered.Raise();
}

bool TrailerDeliveryChallenge::IsHitched() const {
    // The vehicle's own record and the physics joint must agree; a trailer that is merely
    // registered, with no joint to this vehicle's body, doesn't count.
    return towVehicle->ConnectedTrailer() == trailer.get() && trailer->Joint() && trailer->Joint()->Connected() == towVehicle->Rigid();
}

bool TrailerDeliveryChallenge::IsInsideBay() const {
    const Bounds space(bay->center, bay->size / 2.0f);
    for (const float x : {-0.5f, 0.5f})
        for (const float z : {-0.5f, 0.5f}) {
            // A y of -0.5 picks the bottom face: with centre 0 and size (2, 1, 6) the corners are
            // (±1, -0.5, ±3). Each goes through world space into the bay's frame, so a turned bay
            // works, and its height counts too.
            const Vector3 corner = trailerBounds->center + trailerBounds->size * Vector3(x, -0.5f, z);
            if (!space.Contains(bay->Host().PointToLocal(trailerBounds->Host().PointToWorld(corner)))) return false;
        }
    return true;
}

float TrailerDeliveryChallenge::MeasureHeadingError() const {
    constexpr float kShortest = 0.01f;  // of a projected axis that still has a heading
    const Vector3 up = bay->Host().Up();
    const Vector3 heading = ProjectOntoPlane(trailer->Host().Forward(), up), wanted = ProjectOntoPlane(targetPose->Forward(), up);
    // An axis almost parallel to the bay's up has no usable heading. The result is then 180, the
    // worst error, which fails any smaller maximumAngle.
    return glm::length(heading) > kShortest && glm::length(wanted) > kShortest ? AngleBetween(heading, wanted) : 180;
}

bool TrailerDeliveryChallenge::IsStopped(const RigidBody& body) const {
    // Motion along the bay's up, such as bouncing on the springs, is left out. The limit is
    // converted to m/s: 1 km/h is about 0.28.
    return glm::length(ProjectOntoPlane(body.Velocity(), bay->Host().Up())) <= maximumSpeedKph / kKphPerMps;
}

}
