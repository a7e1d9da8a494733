// What a crash can do to a vehicle: the panels that dent, the parts that come loose, and the drive that suffers.

#include "content/settings/Grounds.h"
#include "content/vehicles/VehicleBuilder.h"
#include "content/vehicles/VehicleLooks.h"
#include "content/vehicles/VehicleSpec.h"
#include "damage/ZELK_Damage.h"
#include "damage/ZELK_DetachablePart.h"
#include "damage/softbody/ZELK_DeformationSolver.h"
#include "effects/lights/ZELK_Light.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/Physics.h"
#include "engine/physics/RigidBody.h"
#include "engine/render/MeshVisual.h"
#include "engine/render/SkinVisual.h"
#include "vehicle/car/ZELK_CarController.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;

namespace {

using content::Hinge;
using content::VehicleLooks;
using content::VehicleSpec;
using PartType = ZELK_DetachablePart::DetachablePartType;

constexpr float kSedanMass = 1500;      // kg
constexpr float kLeastFrailty = 0.45f;  // the module caps an impact, so that a stronger truck would hardly dent at any speed
constexpr float kHarmlessSpeed = 3.3f;  // m/s against a wall that leave no mark: a little more than a nose takes off the drop
constexpr float kLidLiftSpeed = 22;     // m/s at which the wind lifts a loose bonnet or boot lid

PartType TypeOf(Hinge::Kind kind) {
    switch (kind) {
        case Hinge::Kind::Hood: return PartType::Hood;
        case Hinge::Kind::Trunk: return PartType::Trunk;
        case Hinge::Kind::Door: return PartType::Door;
        case Hinge::Kind::FrontBumper: return PartType::Bumper_F;
        case Hinge::Kind::RearBumper: return PartType::Bumper_R;
        default: return PartType::Other;
    }
}

void SetHinge(Joint& joint, const Hinge& hinge) {
    ZELK_Joint::LockPart(joint);
    joint.angularX = Joint::Motion::Limited;
    joint.lowX = hinge.low;
    joint.highX = hinge.high;
    joint.axis = hinge.axis;
}

// N m per m/s about the hinge, against the lid's weight.
Vector3 WindOnLid(const VehicleLooks::Part& lid, float mass) {
    const Vector3 weightTorque = glm::cross(lid.box.Center(), mass * Physics::gravity);
    return -lid.hinge.axis * glm::dot(weightTorque, lid.hinge.axis) / kLidLiftSpeed;
}

ZELK_DetachablePart& HangOnHinge(const VehicleLooks::Part& looks) {
    auto& box = looks.object->AddChild("Collider").Add<BoxCollider>();
    box.center = looks.box.Center();
    box.size = 2.0f * looks.box.Half();
    box.material = content::HullMaterial();

    auto& part = looks.object->Add<ZELK_DetachablePart>();
    part.SetUpForAuthoring();
    part.partType = TypeOf(looks.hinge.kind);
    part.COM->SetLocalPosition(box.center);
    SetHinge(*part.Joint(), looks.hinge);

    // The vehicle gets a copy of the box. Counted as solid, that would add a seventh to its inertia until the part comes loose.
    part.Rigid()->SetInertia(part.Rigid()->Inertia());
    box.massless = true;

    if (part.partType == PartType::Hood || part.partType == PartType::Trunk)
        part.addTorqueAfterLoose = WindOnLid(looks, part.Rigid()->mass);
    return part;
}

// By hand: left to itself, the module would also dent the steering wheel, the needles, the driver and the spare wheel.
void ListWhatBreaks(ZELK_Damage& damage, const SceneObject& root, const VehicleLooks& looks) {
    damage.automaticInstallation = false;
    damage.meshFilters.assign(looks.panels.begin(), looks.panels.end());
    if (looks.skinnedBonnet) damage.skinnedMeshRenderers = {looks.skinnedBonnet};
    for (const VehicleLooks::Part& part : looks.parts) damage.parts.emplace_back(&HangOnHinge(part));
    root.Each<ZELK_Light>([&](ZELK_Light& lamp) { damage.lights.emplace_back(&lamp); }, Inactive::Include);
    root.Each<ZELK_WheelCollider>([&](ZELK_WheelCollider& wheel) { damage.wheels.emplace_back(&wheel); }, Inactive::Include);
}

// A wall at 60 km/h loosens a sedan's bumper; at 100 km/h it tears the bumper off and leaves the engine smoking. The module counts
// N s, of which the same mishap brings a heavy vehicle more: so that is built stronger.
void SetToughness(ZELK_Damage& damage, const VehicleSpec& spec) {
    const float frailty = Clamp(kSedanMass / spec.mass, kLeastFrailty, 1);
    damage.minimumCollisionImpulse = spec.mass * kHarmlessSpeed / ZELK_Damage::kImpulseUnit;
    damage.deformationMultiplier = frailty;
    damage.wheelDamageMultiplier = 2 * frailty;              // the sixth hard hit on a corner costs its wheel
    damage.deformationRadius = 1.25f * spec.body.halfWidth;  // a wall folds the whole nose, and the bonnet with it
    damage.zoneDamageMultiplier = 6 * frailty;
    damage.partDamageMultiplier = 2.6f * frailty;
    damage.lightDamageMultiplier = 2 * frailty;
}

}

void content::AddDamage(SceneObject& root, const VehicleSpec& spec, const VehicleLooks& looks) {
    auto& damage = root.AddChild("Damage").Add<ZELK_Damage>();
    damage.SetUpForAuthoring();
    ListWhatBreaks(damage, root, looks);
    SetToughness(damage, spec);
    damage.softBodyDeformation = damage.mechanicalDamage = true;
    // The damage module would add it at its start; a warm-up looks for it before that.
    root.AddChild("ZELK_DeformationSolver").Add<ZELK_DeformationSolver>();
    damage.skinnedMeshDeformation = looks.skinnedBonnet != nullptr;
    damage.wheelDamageMode = ZELK_Damage::WheelDamageMode::Mechanical;
}
