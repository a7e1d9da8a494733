// Flat tyres, lost wheels and their repair.

#include <cmath>

#include "damage/ZELK_Damage.h"
#include "damage/tire/ZELK_TireDeformation.h"
#include "engine/core/Layers.h"
#include "engine/core/Random.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/math/Rotation.h"
#include "engine/physics/MeshCollider.h"
#include "engine/physics/RigidBody.h"
#include "engine/physics/SphereCollider.h"
#include "engine/render/MeshVisual.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/car/ZELK_GetBounds.h"
#include "vehicle/drivetrain/ZELK_Axles.h"
#include "vehicle/settings/ZELK_Settings.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;

namespace {

// A wheel that comes off goes on as it went.
void SetRolling(RigidBody& loose, ZELK_WheelCollider& wheel) {
    loose.mass = wheel.WheelMass();
    loose.interpolated = true;
    ZELK_CarController* car = wheel.CarController();
    if (car && car->Rigid()) loose.TravelWith(*car->Rigid());

    // The alignment rotation leaves the spin out, so its right axis is the wheel's axle in the
    // world; times omega in rad/s it gives the spin as a vector.
    const Vector3 spin = wheel.GetAlignmentRotation() * kRight * wheel.published.omega;
    // The limit is raised to the spin before the spin is set, or it could hold a fast wheel back.
    loose.maxAngularSpeed = std::max(loose.maxAngularSpeed, glm::length(spin));
    loose.SetAngularVelocity(spin);
}

}

// A slow leak sets deflated at its very start, so a blow to a wheel that is still leaking changes
// nothing here.
void ZELK_WheelCollider::Deflate() {
    if (!IsLive() || deflated) return;
    BeginDeflation(1);
    ZELK_CarController* car = CarController();
    if (RigidBody* body = car ? car->Rigid() : nullptr)
        body->AddForceAt(Host().Right() * (Random::Between(-25, 25)), Host().Position(), ForceKind::Acceleration);
}

void ZELK_WheelCollider::Deflate(float seconds) {
    if (!IsLive() || deflated) return;
    // LoseAir only advances with a leakDuration above zero, so zero or less becomes a burst.
    if (seconds <= 0) return Deflate();
    BeginDeflation(0);
    leakDuration = seconds;
}

void ZELK_WheelCollider::BeginDeflation(float progress) {
    deflated = true;
    // Noted once, before SetDeflation shrinks the radius; taken again from a tyre half flat, the
    // small radius would pass for the full one.
    if (defRadius == -1) defRadius = Radius();
    SetDeflation(progress);
    ZELK_CarController* car = CarController();
    if (!car) return;
    car->OnWheelDeflated();
    if (ZELK_Damage* damage = car->Damage()) damage->MarkDamaged();
}

// Works from defRadius, not from the present radius, so repeated calls do not add up: 0.35 m with
// a multiplier of 0.8 and a progress of 0.5 gives 0.315 m.
void ZELK_WheelCollider::SetDeflation(float progress) {
    deflationT = Clamp01(progress);
    SetRadius(Mix(defRadius, defRadius * deflatedRadiusMultiplier, deflationT));
}

// Each call adds its share of the leak: 0.02 s of a leak of 10 s adds 0.002. A burst tyre is at 1
// already and stays there.
void ZELK_WheelCollider::LoseAir() {
    if (deflated && deflationT < 1 && leakDuration > 0 && IsLive()) SetDeflation(deflationT + Time::Delta() / leakDuration);
}

// The wheel keeps the size that it was given since.
void ZELK_WheelCollider::RestoreState(const ZELK_WheelCondition& noted) {
    // Must be read before the condition is overwritten, as it depends on deflated. defRadius is
    // not part of the condition, so SetFittedRadius brings it into line with the restored state.
    const float fitted = FittedRadius();
    const bool resized = deflated != noted.deflated || deflationT != noted.deflationT;
    static_cast<ZELK_WheelCondition&>(*this) = noted;
    if (resized) SetFittedRadius(fitted);
}

void ZELK_WheelCollider::Inflate() {
    if (!IsLive() || !deflated) return;
    deflated = false;
    deflationT = leakDuration = 0;
    if (defRadius != -1) SetRadius(defRadius);
    defRadius = -1;
    if (ZELK_CarController* car = CarController()) car->OnWheelInflated();
}

float ZELK_WheelCollider::FittedRadius() const { return deflated && defRadius != -1 ? defRadius : Radius(); }

void ZELK_WheelCollider::SetFittedRadius(float radius) {
    defRadius = deflated ? radius : -1;
    if (deflated) SetDeflation(deflationT);
    else SetRadius(radius);
}

void ZELK_WheelCollider::DetachWheel() {
    if (!IsLive() || !wheelModel || !wheelModel->Active()) return;

    SceneObject& debris = World::Instantiate(*wheelModel, wheelModel->Position(), wheelModel->Rotation());
    debris.SetLocalScale(wheelModel->WorldScale());
    debris.SetActive(true);
    if (ZELK_TireDeformation* tires = FindTireDeformation()) tires->PrepareDetachedWheel(&debris);
    AddDebrisShape(debris);
    SetRolling(debris.Add<RigidBody>(), *this);
    PruneDetachedDebris();
    detachedDebris.emplace_back(&debris);

    // Only now, as SetRolling still needed the wheel's spin for the copy. The model is hidden, not
    // destroyed, so that OnRepair can show it again.
    SetIsLive(false);
    wheelModel->SetActive(false);
    ResetWheelState();
}

// The hull lies on the mesh that it is made of, so that the loose wheel rolls as it looks.
void ZELK_WheelCollider::AddDebrisShape(SceneObject& debris) const {
    const MeshVisual* biggest = ZELK_GetBounds::GetBiggestMesh(debris);
    SceneObject& shape = (biggest ? biggest->Host() : debris).AddChild("MeshCollider");
    if (const int layer = Layers::Find(ZELKSettings().ZELKDetachablePartLayer); layer >= 0) shape.layer = layer;
    if (biggest) {
        auto& hull = shape.Add<MeshCollider>();
        hull.convex = true;
        hull.mesh = biggest->mesh;
    } else {
        // Without a mesh a ball stands in; on a flat tyre it has the shrunken radius.
        shape.Add<SphereCollider>().radius = Radius();
    }
}

ZELK_TireDeformation* ZELK_WheelCollider::FindTireDeformation() {
    ZELK_CarController* car = CarController();
    if (!car) return nullptr;
    return car->AxleManager() ? car->AxleManager()->TireDeformation() : car->Host().Get<ZELK_TireDeformation>();
}

void ZELK_WheelCollider::OnRepair() {
    if (IsLive()) return;
    // Comes first because Inflate ignores a wheel that is not live. A flat tyre still on the car
    // is not inflated here, since the method has returned by then.
    SetIsLive(true);
    ResetWheelState();
    if (wheelModel) wheelModel->SetActive(true);
    Inflate();
}

int ZELK_WheelCollider::PruneDetachedDebris() {
    std::erase(detachedDebris, nullptr);
    return static_cast<int>(detachedDebris.size());
}

Quaternion ZELK_WheelCollider::ApplyDamageWobble(Quaternion rotation) const {
    // A w near 1 or -1 means no turn worth applying; the threshold is at about 0.16 degrees.
    if (std::abs(visualDamageRotation.w) <= 0.999999f) {
        const Quaternion parent = Host().Parent() ? Host().Parent()->Rotation() : Quaternion();
        // The damage is given in the parent's frame; set between the parent's rotation and its
        // inverse, it becomes a turn in the world.
        rotation = parent * visualDamageRotation * glm::inverse(parent) * rotation;
    }
    // One sway per turn of the wheel: the full damageWobble at a wheelRotation of 90 degrees, none
    // at 180, the full angle the other way at 270.
    if (damageWobble > 0) rotation = TurnAbout(Host().Forward(), damageWobble * std::sin(glm::radians(wheelRotation))) * rotation;
    return rotation;
}
