/*
 * Turns a VehicleSpec into a template: one root object with children for hull, axles, drivetrain,
 * controls and add-ons, joined by references and events. Both public builders check the spec
 * first, then run the same essential steps. The full one goes on to what is seen and heard, to
 * damage and to a driver. Steps find each other's work by searching below the root, so their order
 * counts: the drivetrain needs the axles, and the cockpit needs gearbox and add-ons. Lengths are
 * in metres from the root's origin, which lies originHeight above the road.
 */
#include "content/vehicles/VehicleBuilder.h"

#include <algorithm>
#include <stdexcept>

#include "camera/ZELK_Exterior_Cameras.h"
#include "camera/ZELK_HoodCamera.h"
#include "camera/ZELK_WheelCamera.h"
#include "content/Content.h"
#include "content/settings/Grounds.h"
#include "content/settings/Layers.h"
#include "content/tyres/Tyres.h"
#include "content/vehicles/Driver.h"
#include "content/vehicles/VehicleLooks.h"
#include "content/vehicles/VehicleSpec.h"
#include "content/vehicles/WinchRig.h"
#include "content/workshop/Customizing.h"
#include "engine/core/World.h"
#include "engine/math/Rotation.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/RigidBody.h"
#include "vehicle/car/ZELK_AeroDynamics.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/car/ZELK_OtherAddons.h"
#include "vehicle/control/ZELK_Input.h"
#include "vehicle/control/ZELK_Stability.h"
#include "vehicle/drivetrain/ZELK_Axle.h"
#include "vehicle/drivetrain/ZELK_Axles.h"
#include "vehicle/drivetrain/ZELK_Clutch.h"
#include "vehicle/drivetrain/ZELK_Differential.h"
#include "vehicle/drivetrain/ZELK_Engine.h"
#include "vehicle/drivetrain/ZELK_FuelTank.h"
#include "vehicle/drivetrain/ZELK_Gearbox.h"
#include "vehicle/drivetrain/ZELK_Limiter.h"
#include "vehicle/drivetrain/ZELK_Nos.h"
#include "vehicle/trailer/ZELK_TrailerAttacher.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;

namespace {

using content::AxleSpec;
using content::VehicleSpec;

// The hull boxes sit together on one child below the rigid body, so they act as a single compound
// shape. The centre of mass comes from the spec, not from the boxes, so moving a box doesn't shift
// the balance.
void AddBody(SceneObject& root, const VehicleSpec& spec) {
    auto& body = root.Add<RigidBody>();
    body.mass = spec.mass;
    body.interpolated = body.continuous = true;
    body.SetCenterOfMass(spec.centerOfMass);

    SceneObject& hull = root.AddChild("Hull");
    hull.layer = content::kVehicleLayer;
    for (const content::HullBox& part : spec.hull) {
        auto& box = hull.Add<BoxCollider>();
        box.center = part.center;
        box.size = part.size;
        box.massless = part.massless;
        box.material = content::HullMaterial();
    }
}

// The hub with the spring fully pressed. At rest it hangs as much lower as the tyre needs to touch the road.
float WheelHeight(const VehicleSpec& spec) {
    // With radius 0.35, originHeight 0.5, travel 0.2 and target 0.5 this gives 0.35 - 0.5 + 0.1 =
    // -0.05, and the hub at rest hangs 0.1 lower, at -0.15.
    return spec.wheels.radius - spec.originHeight + spec.wheels.travel * (1 - spec.wheels.target);
}

// Makes the pair of objects behind a wheel, the collider below its axle and the model below the
// common models object, and links them. The axle's host has to stay at the root's origin, or the
// place computed here would be off by its position.
ZELK_WheelCollider& AddWheel(ZELK_Axle& axle, SceneObject& models, const VehicleSpec& spec, const AxleSpec& axleSpec, bool left) {
    const Vector3 place(left ? -axleSpec.halfTrack : axleSpec.halfTrack, WheelHeight(spec), axleSpec.z);
    // Told by the side of the origin, not by the index: a middle axle ahead of the origin counts
    // as front too.
    const bool front = axleSpec.z > 0;

    // Gives FL, FR, RL and RR. Two axles behind the origin both yield RL and RR, so these names
    // don't identify a wheel on a vehicle with three axles.
    SceneObject& model = models.AddChild(std::string(front ? "F" : "R") + (left ? "L" : "R"));
    // The model stands where the wheel rests on the road, while the collider above takes the
    // height of the pressed spring. So the template looks right before any physics has run.
    model.SetLocalPosition({place.x, spec.wheels.radius - spec.originHeight, place.z});

    auto& wheel = axle.Host().AddChild(left ? "WheelCollider_L" : "WheelCollider_R").Add<ZELK_WheelCollider>();
    wheel.Host().SetLocalPosition(place);
    wheel.wheelModel = &model;
    wheel.connectedAxle = &axle;
    wheel.width = wheel.wheelData.contactPatchWidth = spec.wheels.width;
    // Measured from the first axle to the last, so spec.axles must run from front to rear. With a
    // single axle it is 0.
    wheel.wheelbase = spec.axles.front().z - spec.axles.back().z;
    wheel.trackWidth = 2 * axleSpec.halfTrack;
    wheel.wheelData.maxStepHeight = spec.wheels.maxStepHeight;
    wheel.wheelData.tire.breakawayResistance = 0.02f;  // so little that the lightest throttle moves the car

    ZELK_WheelSettings& settings = wheel.wheelSettings;
    settings.radius = spec.wheels.radius;
    settings.suspensionDistance = spec.wheels.travel;
    settings.targetPosition = spec.wheels.target;
    settings.spring = spec.wheels.spring;
    settings.damper = spec.wheels.damper;
    settings.forceAppPointDistance = 0.2f;

    // The rear holds a little longer than the front, so the car pushes outward before it turns round.
    wheel.wheelDataVersion = ZELK_WheelCollider::CurrentWheelDataVersion;
    if (!front) wheel.wheelData.tire.peakGripLateral = 1.01f;
    // The friction curves are those the wheel settings came with, as nothing above changes them; a
    // spec has no say in them.
    const ZELK_WheelFriction &f = settings.forwardFriction, &s = settings.sidewaysFriction;
    wheel.wheelData.tireSource = {f.extremumSlip, f.extremumValue, f.asymptoteSlip, f.asymptoteValue,
                                  s.extremumSlip, s.extremumValue, s.asymptoteSlip, s.asymptoteValue};
    return wheel;
}

// Axles stand at the origin: front, rear and sides are told from the places of the wheels.
void AddAxles(SceneObject& root, const VehicleSpec& spec) {
    auto& axles = root.AddChild("Axles").Add<ZELK_Axles>();
    SceneObject& models = root.AddChild("Wheel Models");
    for (std::size_t i = 0; i < spec.axles.size(); ++i) {
        const AxleSpec& axleSpec = spec.axles[i];
        // Two axles are named front and rear, and with three the second is the middle one. A
        // single axle is both first and last, and the order of the tests makes it the front.
        const char* const name = i == 0 ? "ZELK_Axle_Front" : i + 1 == spec.axles.size() ? "ZELK_Axle_Rear" : "ZELK_Axle_Middle";
        auto& axle = axles.Host().AddChild(name).Add<ZELK_Axle>();
        axle.isSteer = axleSpec.steered;
        axle.isBrake = true;
        axle.isHandbrake = axleSpec.handbraked;
        axle.antirollForce = axleSpec.antirollForce;
        axle.maxSteerAngle = spec.maxSteerAngle;
        axle.maxBrakeTorque = axleSpec.brakeTorque;
        axle.brakeMultiplier = axleSpec.brakeShare;
        // Left before right, and axle by axle: AddEffects later finds a wheel's AxleSpec by
        // counting two wheels for each axle in this order.
        axle.leftWheelCollider = &AddWheel(axle, models, spec, axleSpec, true);
        axle.rightWheelCollider = &AddWheel(axle, models, spec, axleSpec, false);
    }
    // After the loop, when the models of all axles exist.
    AddWheelLooks(models, spec);
}

// Torque travels by events: the engine's output goes to the clutch, the clutch's to the gearbox,
// and the gearbox's to the differential of each driven axle. Needs AddAxles to have run, as it
// looks the axles up below the root.
void AddDrivetrain(SceneObject& root, const VehicleSpec& spec) {
    auto& engine = root.AddChild("Engine").Add<ZELK_Engine>();
    engine.maximumTorqueAsNM = spec.engine.torque;
    engine.peakRPM = spec.engine.peakRPM;
    engine.minEngineRPM = spec.engine.idleRPM;
    engine.maxEngineRPM = spec.engine.redLineRPM;
    engine.turboCharged = spec.engine.turbo;
    engine.maximumSpeed = spec.engine.topSpeed;

    auto& clutch = root.AddChild("Clutch").Add<ZELK_Clutch>();
    clutch.clutchInertia = 0.1f;  // a slower one would hold back the torque long after each shift

    auto& gearbox = root.AddChild("Gearbox").Add<ZELK_Gearbox>();
    gearbox.gearRatios = spec.gears.ratios;
    gearbox.shiftUpRPM = spec.gears.upRPM;
    gearbox.shiftDownRPM = spec.gears.downRPM;

    engine.outputEvent.Wire(clutch, &ZELK_Clutch::ReceiveOutput);
    clutch.outputEvent.Wire(gearbox, &ZELK_Gearbox::ReceiveOutput);
    // Index i must mean the same axle here as in spec.axles, which holds as AddAxles creates them
    // in that order.
    const std::vector<Ref<ZELK_Axle>>& axles = root.FindBelow<ZELK_Axles>()->Axles();
    for (std::size_t i = 0; i < axles.size(); ++i) {
        // With two driven axles there are two differentials on the same gearbox event. With none
        // the gearbox drives nothing.
        if (!spec.axles[i].driven) continue;
        auto& differential = root.AddChild("Differential").Add<ZELK_Differential>();
        differential.connectedAxle = axles[i];
        gearbox.outputEvent.Wire(differential, &ZELK_Differential::ReceiveOutput);
    }
    // Called last, with engine, gears and differentials in place.
    engine.UpdateMaximumSpeed();
}

// Adds what stands between the player and the wheels: input, stability aids and air forces. Their
// numbers are tuned together, so a change to the grip of the tyres calls for another look at the
// ESP values.
void AddDriving(SceneObject& root, const VehicleSpec& spec) {
    auto& inputs = root.AddChild("Inputs").Add<ZELK_Input>();
    inputs.SetUpForAuthoring();
    inputs.gripSteeringMargin = 1.5f;  // the front tyres hold best a little beyond the angle of a neutral car

    // At full lock ESP asks for a little more than the front tyres hold, and pulls the car gently into the bend. The aid stops late:
    // what starts and stops in a steady corner makes the car sway.
    auto& stability = root.AddChild("Stability").Add<ZELK_Stability>();
    stability.espDeadband = 4.2f;
    stability.espDeactivationDeadband = 1.6f;
    stability.sideslipMaxAngle = 9;
    stability.sideslipMaxRate = 29;
    stability.estimatedMu = 1.38f;
    stability.understeerGradient = 0.0016f;
    stability.espPGain = 2;
    stability.steerHelperStrength = stability.tractionHelperStrength = 0.1f;

    auto& aero = root.AddChild("Aero").Add<ZELK_AeroDynamics>();
    // Its parent stands at the origin, so this point coincides with the rigid body's own centre of
    // mass.
    aero.com = &aero.Host().AddChild("COM");
    aero.com->SetLocalPosition(spec.centerOfMass);
    aero.downForce = spec.downForce;
    aero.airResistance = spec.airResistance;
}

// The object made first here is the anchor of later steps: the cockpit and the effects search for
// ZELK_OtherAddons and hang their own objects below its host.
void AddAddons(SceneObject& root, const VehicleSpec& spec) {
    SceneObject& addons = root.AddChild("OtherAddons");
    addons.Add<ZELK_OtherAddons>();
    addons.AddChild("Nos").Add<ZELK_Nos>();
    addons.AddChild("FuelTank").Add<ZELK_FuelTank>();
    addons.AddChild("Limiter").Add<ZELK_Limiter>().CreateLimits();
    // The distance of the hitch behind the origin, with 0 for none. A value of 2.3 puts it at z =
    // -2.3, level with the origin.
    if (spec.hitch > 0) {
        auto& hitch = addons.AddChild("TrailerAttacher").Add<ZELK_TrailerAttacher>();
        hitch.SetUpForAuthoring();
        hitch.Host().SetLocalPosition({0, 0, -spec.hitch});
    }

    SceneObject& cameras = addons.AddChild("ExteriorCameras");
    cameras.Add<ZELK_Exterior_Cameras>();
    SceneObject& hood = cameras.AddChild("HoodCamera").Add<ZELK_HoodCamera>().Host();
    // The hood camera looks from the driver's eyes, the same point at which the cockpit is hung.
    hood.SetLocalPosition(spec.Eye());
    hood.SetLocalRotation(FromEuler({6, 0, 0}));  // more road than sky
    SceneObject& wheel = cameras.AddChild("WheelCamera").Add<ZELK_WheelCamera>().Host();
    wheel.SetLocalPosition(spec.wheelCamera);
    wheel.SetLocalRotation(FromEuler({4, 5, 0}));  // toward the front wheel
}

// Throws std::invalid_argument with the vehicle's name and what it lacks, so a faulty spec among
// many can be found from the message alone.
void Require(bool given, const VehicleSpec& spec, const char* what) {
    if (!given) throw std::invalid_argument("The vehicle '" + spec.name + "' can't be built without " + what + ".");
}

// From all else that a spec may leave out, something can be built.
SceneObject& NewTemplate(const VehicleSpec& spec) {
    const content::BodySpec& body = spec.body;
    // One axle strictly between the ends of the body is enough, and others may lie outside. An
    // empty list fails as well, since any_of finds nothing in it.
    Require(std::ranges::any_of(spec.axles, [&](const AxleSpec& axle) { return axle.z > body.rear && axle.z < body.front; }), spec,
            "an axle between body.rear and body.front");
    Require(!body.shoulder.keys.empty(), spec, "body.shoulder, the height of its upper edge");
    Require(!body.sill.keys.empty(), spec, "body.sill, the height of its lower edge");
    // Comes after the checks, so a rejected spec leaves no half-built template in the world.
    return World::CreateTemplate(spec.name);
}

// The steps that both kinds of vehicle share. The looks are handed back because the later steps of
// the full vehicle need its body, panels and parts.
content::VehicleLooks AddEssentials(SceneObject& root, const VehicleSpec& spec) {
    root.layer = content::kVehicleLayer;
    AddBody(root, spec);
    const content::VehicleLooks looks = AddBodyLooks(root, spec);
    root.Add<ZELK_CarController>();
    AddAxles(root, spec);
    AddFarWheels(root, spec, looks);
    AddDrivetrain(root, spec);
    AddDriving(root, spec);
    AddAddons(root, spec);
    return looks;
}

}

// The looks are dropped here, as no later step needs them.
ZELK_CarController& content::BuildBareVehicle(const VehicleSpec& spec) {
    SceneObject& root = NewTemplate(spec);
    AddEssentials(root, spec);
    return *root.Get<ZELK_CarController>();
}

ZELK_CarController& content::BuildVehicle(const VehicleSpec& spec) {
    RequireContent();
    SceneObject& root = NewTemplate(spec);
    const VehicleLooks looks = AddEssentials(root, spec);
    auto& car = *root.Get<ZELK_CarController>();
    AddTyreDeformation(root.FindBelow<ZELK_Axles>()->Host(), spec);
    AddCockpit(root, spec, looks);
    // Without a boom there is no winch to rig.
    if (looks.boom) AddWinchRig(root, looks);
    AddEffects(root, spec, looks);
    AddLights(root, looks);
    AddSound(root, spec);
    AddDamage(root, spec, looks);  // after the lamps, which it lists
    // A vehicle gets either a customizer or, further down, a driver of its own, never both.
    if (!spec.ai) AddCustomizer(car, spec, looks);
    // This and the next call work on what is already in the tree, so anything visible must be
    // added above them.
    HideFromOwnReflection(root);
    MakeCheapToDraw(root);
    if (spec.ai) AddDriver(car);
    return car;
}
