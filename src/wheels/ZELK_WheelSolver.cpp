/*
 * Carries one car's wheels into the flat arrays that the simulation works on, and its results back
 * to the wheel objects. Connect collects the wheels from the axles and registers the car; Bind is
 * told where the car's block begins, and from then on wheel i lives at firstWheel + i in each
 * array. Before the simulation, Gather takes over changed geometry, mass and settings and writes
 * the state of the body and the requests of the wheels. After it, Apply publishes contact, slip
 * and forces on the colliders, but pushes no body itself.
 */
#include "wheels/ZELK_WheelSolver.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <string>
#include <utility>

#include "engine/core/Log.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/physics/RigidBody.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/control/ZELK_Input.h"
#include "vehicle/drivetrain/ZELK_Axle.h"
#include "wheels/ZELK_SprungMass.h"
#include "wheels/ZELK_WheelCollider.h"
#include "wheels/ZELK_WheelConversion.h"
#include "wheels/ZELK_WheelSolverWorld.h"

using namespace engine;

namespace {

// The integrator steps no more wheels than this, and SolveSprungMass sizes its arrays by it.
// Connect turns away a car that has more.
constexpr int kMaxWheels = ZELK_WheelIntegrator::MaxWheels;
constexpr float kMaxMass = 1e7f;  // kg; more would overflow the solver's numbers

// The bodies' own solver takes a mass that is no number for one kilogram, too.
float MassOf(const RigidBody& body) { return Finite(body.mass) ? std::min(body.mass, kMaxMass) : 1; }

// The scale in the world, without working out where the object is
Vector3 ScaleOf(const SceneObject& object) {
    // Scales are multiplied component by component, and rotations between the levels are ignored.
    return object.Parent() ? ScaleOf(*object.Parent()) * object.LocalScale() : object.LocalScale();
}

// In the axes of the car, but in metres of the world, since the scales of all parents are
// multiplied in.
struct PoseOnCar {
    Vector3 position;  // m
    Quaternion rotation;
};

// From the local poses, so that the result has the same bits wherever the car is.
PoseOnCar PoseOn(const SceneObject& car, const SceneObject& object) {
    if (&object == &car) return {};
    const SceneObject* const parent = object.Parent();
    // The top was reached without meeting the car, so the object does not hang below it. Only then
    // are world poses compared, whose rounding does depend on where the car is.
    if (!parent)
        return {glm::inverse(car.Rotation()) * (object.Position() - car.Position()), glm::inverse(car.Rotation()) * object.Rotation()};
    const PoseOnCar above = PoseOn(car, *parent);
    // The parent's scale stretches the offset but not the offset's direction: a parent 1 m from
    // the car with scale 2 and a child at local 0.5 along the same axis give 1 + 2 * 0.5 = 2 m.
    return {above.position + above.rotation * (ScaleOf(*parent) * object.LocalPosition()), above.rotation * object.LocalRotation()};
}

// Stored wheel data count from version 1 on.
float SprungMassOverride(const ZELK_WheelCollider& wheel) { return wheel.wheelDataVersion > 0 ? wheel.wheelData.sprungMassOverride : 0; }

Collider* ContactCollider(const ZELK_WheelArrays& world, int wheel) {
    const ZELK_ContactResult& contact = world.contacts[wheel];
    if (!contact.grounded) return nullptr;
    // A negative sample number means that the fallback result holds the contact; otherwise the
    // number counts within this wheel's own samples, not within the whole array.
    return contact.winningSample < 0 ? world.fallbackResults[wheel].collider
                                     : world.SamplesOf(world.hits, wheel)[contact.winningSample].collider;
}

// rad/s of a wheel that rolls with its car. One that began at rest would brake it.
float RollingSpin(const ZELK_WheelSolverSlot& car, const ZELK_WheelSolverConstants& wheel) {
    // At 20 m/s and a radius of 0.5 m this is 40 rad/s. The car's turning is left out, so wheels
    // of the same radius and direction all start alike.
    return FiniteOrZero(glm::dot(car.body.velocity, car.rotation * wheel.localForward) / wheel.radius);
}

// The aligned wheel as a rotation in the frame of its object
Quaternion AlignmentInWheel(Quaternion bodyRotation, const ZELK_WheelSolverConstants& wheel, const ZELK_WheelStepInput& in) {
    const Vector3 up = bodyRotation * wheel.localAxis, forward = bodyRotation * wheel.localForward, right = glm::cross(up, forward);
    // The three axes are at right angles and of length 1, so dot products with them undo the
    // wheel's base rotation.
    const auto local = [&](Vector3 v) { return Vector3(glm::dot(v, right), glm::dot(v, up), glm::dot(v, forward)); };
    // The columns are where the x, y and z axes end up. The middle one is forward cross right,
    // which is up in this order; swapped, the matrix would mirror and be no rotation.
    return glm::quat_cast(glm::mat3(local(in.wheelRight), local(glm::cross(in.wheelForward, in.wheelRight)), local(in.wheelForward)));
}

}

void ZELK_WheelSolver::OnEnable() {
    ZELK_Component::OnEnable();
    Connect();
}

void ZELK_WheelSolver::OnDisable() {
    ZELK_WheelSolverWorld::Unregister(*this);
    ZELK_Component::OnDisable();
}

void ZELK_WheelSolver::OnPhysicsStep() { ZELK_WheelSolverWorld::StepFixed(); }

void ZELK_WheelSolver::Connect() {
    ZELK_CarController* car = CarController();
    // Nothing is registered here and the component stays enabled, unlike with a wrong number of
    // wheels below.
    if (!car || !car->Rigid()) return;
    body = car->Rigid();
    // -1 means that the car has no place in the arrays until Bind gives it one.
    firstWheel = -1;
    hasPreviousSample = false;

    wheels.clear();
    // Left and right of an axle are added one after the other, which AntiRoll relies on to find
    // the partner of a wheel.
    car->Host().Each<ZELK_Axle>([&](ZELK_Axle& axle) {
        for (const Ref<ZELK_WheelCollider>& wheel : {axle.leftWheelCollider, axle.rightWheelCollider})
            if (wheel) wheels.push_back({.collider = wheel, .axle = &axle});
    });
    if (wheels.empty() || wheels.size() > kMaxWheels) {
        Log::Error("[ZELK_WheelSolver] " + car->Host().name + ": requires 1 to " + std::to_string(kMaxWheels) + " wheels.");
        wheels.clear();
        SetEnabled(false);
        return;
    }
    // The first wheel's layer decides for all wheels of the car.
    layerMask = Physics::TouchedLayers(wheels.front().collider->Host().layer);
    // Comes last because Bind works on the finished list of wheels.
    ZELK_WheelSolverWorld::Register(*this);
}

bool ZELK_WheelSolver::HasDestroyedWheel() const {
    return std::ranges::any_of(wheels, [](const Wheel& wheel) { return !wheel.collider; });
}

// Gather and Apply use the body, the controller and the colliders without testing them, so this
// has to be false before they run.
bool ZELK_WheelSolver::HasLostPart() { return !body || !CarController() || HasDestroyedWheel(); }

void ZELK_WheelSolver::Bind(int newFirstWheel, ZELK_WheelArrays& world) {
    firstWheel = newFirstWheel;
    for (Wheel& wheel : wheels) {
        ZELK_WheelCollider& collider = *wheel.collider;
        // Only a wheel that was not driven before starts anew. One that is bound again without
        // Unbind in between keeps its state.
        if (!collider.solverDriven) collider.ResetWheelState();
        collider.solverDriven = true;
        ReadGeometry(wheel);
    }
    // The order matters: the shares of the mass need the scales that ReadGeometry stored, and
    // ConvertWheel needs the shares.
    SolveSprungMass();
    for (int i = 0; i < WheelCount(); ++i) ConvertWheel(world, i);
    WarnOfOldData();
}

void ZELK_WheelSolver::WarnOfOldData() {
    const bool old = std::ranges::any_of(wheels, [](const Wheel& wheel) { return wheel.collider->wheelDataVersion <= 0; });
    // The flag is touched only when old data was found, so wheels that turn out old at a later
    // Bind still get their one warning.
    if (!old || std::exchange(warnedOfOldData, true)) return;
    Log::Warning("[ZELK_WheelSolver] " + CarController()->Host().name +
                 ": wheel data version 0, converted in memory (runtime fallback). Give its wheels a wheelData to save the data.");
}

void ZELK_WheelSolver::Unbind() {
    firstWheel = -1;
    // Without a previous sample, the first step after binding again cannot count as a teleport,
    // however far the car went meanwhile.
    hasPreviousSample = false;
    for (Wheel& wheel : wheels)
        if (wheel.collider) wheel.collider->solverDriven = false;
}

void ZELK_WheelSolver::ResetAllWheels() {
    for (Wheel& wheel : wheels)
        if (wheel.collider) wheel.collider->ResetWheelState();
}

void ZELK_WheelSolver::ResetWheels(ZELK_CarController* car) {
    if (ZELK_WheelSolver* solver = car ? car->WheelSolver() : nullptr) solver->ResetAllWheels();
}

void ZELK_WheelSolver::Gather(ZELK_WheelSolverSlot& slot, ZELK_WheelArrays& world, float deltaTime, float gravity) {
    assert(firstWheel == slot.firstWheel && firstWheel + WheelCount() <= std::ssize(world.states));
    DetectTeleport(deltaTime);
    // Has to precede GatherBody, which takes the inertia from springsFor. GatherBody in turn
    // precedes the wheels, whose steering limit and rolling spin read the velocity in the slot.
    TakeOverChanges(world, deltaTime, gravity);
    GatherBody(slot, deltaTime);

    const ZELK_Input* input = CarController()->Inputs();
    slot.substeps = ZELK_WheelIntegrator::MinSubsteps;
    for (int i = 0; i < WheelCount(); ++i) {
        GatherWheel(slot, world, i, input && input->steeringLimiter ? input : nullptr);
        const int t = firstWheel + i;
        const ZELK_WheelRequest& request = world.requests[t];
        // The car takes the most that any wheel needs. For example, 300 kg under 10 m/s2 with
        // friction 1, slip stiffness 20, radius 0.3 m, inertia 1 kg m2 and sigma 0.1 m swing at
        // about 329 rad/s; in a step of 0.02 s that is 6.6 rad, or 8 substeps of at most 0.85 rad.
        slot.substeps = std::max(
            slot.substeps,
            ZELK_WheelIntegrator::ResolveSubsteps(deltaTime, std::max(request.muLongitudinal, request.muLateral),
                                                  wheels[i].sprungMass * gravity, ZELK_Tire::SlipStiffness(world.tires[t].longitudinal),
                                                  world.constants[t].radius, world.constants[t].inertia, world.tires[t].sigmaLongitudinal));
    }
}

void ZELK_WheelSolver::DetectTeleport(float deltaTime) {
    const Vector3 position = body->Position(), velocity = body->Velocity();
    if (hasPreviousSample && ZELK_WheelSolverMath::IsTeleport(lastPosition, lastVelocity, position, velocity, deltaTime)) {
        ResetAllWheels();
        ++teleportResets;
    }
    // Stored after a teleport as well, so that the new place becomes the reference and one jump
    // counts once.
    lastPosition = position;
    lastVelocity = velocity;
    hasPreviousSample = true;
}

// Most steps change nothing here. The centre of mass may move all the time, which costs no more than new shares of the mass.
void ZELK_WheelSolver::TakeOverChanges(ZELK_WheelArrays& world, float deltaTime, float gravity) {
    const MassProperties mass = ReadMass();
    // A new mass converts all wheels again, as their springs are derived from it. A new centre or
    // inertia only shares the mass out anew.
    const bool massChanged = mass.mass != springsFor.mass;
    bool sharesChanged = !(mass == springsFor);
    for (int i = 0; i < WheelCount(); ++i) {
        Wheel& wheel = wheels[i];
        // ReadGeometry stores what it reads, so a second call in the same step would report no
        // movement.
        const bool moved = ReadGeometry(wheel);
        // What suspension and contact remember belongs to the old place of the wheel. Spin and
        // slip carry on.
        if (moved) world.states[firstWheel + i].suspension = {}, world.states[firstWheel + i].contact = {};
        wheel.changed = moved || massChanged || wheel.collider->settingsRevision != wheel.revision;
        sharesChanged |= wheel.changed;
    }
    if (sharesChanged) SolveSprungMass();

    bool stale = sharesChanged || derivedForStep != deltaTime || derivedForGravity != gravity;
    for (int i = 0; i < WheelCount(); ++i) {
        const int t = firstWheel + i;
        if (wheels[i].changed) ConvertWheel(world, i);
        // Read in each step, because the axle's force can change without a new settings revision
        // of the wheel.
        const float antiRoll = AntiRoll(i, world.constants[t].travel);
        stale |= antiRoll != world.constants[t].antiRoll;
        world.constants[t].antiRoll = antiRoll;
        world.constants[t].sprungMass = world.suspension[t].sprungMass = wheels[i].sprungMass;
        world.suspension[t].angularMass = angularMass;
        // In a pure roll one wheel rises as far as the other sinks. 1 cm each way is a difference
        // of 2 cm, so a bar that answers the difference feels twice as stiff to each wheel.
        world.suspension[t].rollStiffnessExtra = 2 * antiRoll;
    }
    if (!stale) return;
    for (int t = firstWheel; t < firstWheel + WheelCount(); ++t)
        world.derived[t] = ZELK_Suspension::Derive(world.suspension[t], deltaTime, gravity);
    derivedForStep = deltaTime;
    derivedForGravity = gravity;
}

void ZELK_WheelSolver::GatherBody(ZELK_WheelSolverSlot& slot, float deltaTime) const {
    slot.position = body->Position();
    slot.rotation = body->Rotation();
    slot.layerMask = layerMask;
    // What else pushes the car counts as gravity, so that it stands still against a winch or the wind, too.
    const float mass = MassOf(*body);
    // 2000 N on a car of 1000 kg add 2 m/s2. A car without mass gets no push instead of a division
    // by zero.
    const Vector3 pushed = mass > 0 ? body->PendingForce(deltaTime) / mass : Vector3();
    slot.body = {
        .velocity = body->Velocity(),
        .angularVelocity = body->AngularVelocity(),
        .centerOfMass = body->WorldCenterOfMass(),
        .gravity = (body->useGravity ? Physics::gravity : Vector3()) + pushed,
        .mass = mass,
        .inertiaTensor = springsFor.inertia,
        .inertiaRotation = slot.rotation,
        .maxLinearVelocity = RigidBody::kMaxSpeed,
        .maxAngularVelocity = body->maxAngularSpeed,
    };
}

void ZELK_WheelSolver::GatherWheel(const ZELK_WheelSolverSlot& slot, ZELK_WheelArrays& world, int index, const ZELK_Input* limiter) {
    const int t = firstWheel + index;
    const ZELK_WheelSolverConstants& constants = world.constants[t];
    ZELK_WheelCollider& wheel = *wheels[index].collider;

    ZELK_WheelRequest& request = world.requests[t];
    request.live = wheel.IsLive() && wheel.ActiveAndEnabled();
    // The integrator adds the forces of all wheels into one impulse, so a single NaN from one
    // wheel would spread to the whole car.
    request.drive = FiniteOrZero(wheel.solverDrive);
    request.brake = FiniteOrZero(wheel.solverBrake);
    request.muLongitudinal = FiniteOrZero(wheel.solverMuLongitudinal);
    request.muLateral = FiniteOrZero(wheel.solverMuLateral);
    request.steer = glm::radians(FiniteOrZero(wheel.solverSteerDeg));

    if (limiter && wheels[index].axle && wheels[index].axle->isSteer && wheel.IsGrounded()) {
        const Vector3 arm = slot.position + slot.rotation * constants.localWheelPosition - slot.body.centerOfMass;
        // Turned into the frame of the car, in which the wheel's axis and forward direction are
        // stored. The arm adds what the car's turning does at this wheel.
        const Vector3 velocity = glm::inverse(slot.rotation) * (slot.body.velocity + glm::cross(slot.body.angularVelocity, arm));
        request.steer =
            ZELK_WheelSolverMath::LimitSteerToPeakSlip(request.steer, glm::dot(velocity, constants.localForward),
                                                       glm::dot(velocity, glm::cross(constants.localAxis, constants.localForward)),
                                                       world.tires[t].lateral.peakSlip, 1, limiter->steeringLimiterMultiplier);
        // The collider shows the limited angle, still without toe. Toe is added to the request
        // alone, so it cannot pile up when nobody sets the angle anew.
        wheel.solverSteerDeg = glm::degrees(request.steer);
    }

    request.alignment = wheel.GetAlignmentInput();
    if (request.alignment.enabled)
        request.steer = ZELK_WheelAlignment::ToeSteer(request.steer, request.alignment.toeDeg, request.alignment.side);

    // The whole state is replaced, so the tyre no longer counts as grounded and its slips start at
    // zero when it next carries load.
    if (wheel.solverResetRequested) world.states[t] = {.omega = request.live ? RollingSpin(slot, constants) : 0};
    wheel.solverResetRequested = false;
}

// True: the wheel object has moved on its car, or was scaled.
bool ZELK_WheelSolver::ReadGeometry(Wheel& wheel) const {
    const SceneObject& object = wheel.collider->Host();
    const Vector3 position = object.LocalPosition(), scale = ScaleOf(object), scaled = scale - wheel.scale;
    const Quaternion rotation = object.LocalRotation();
    // Local position and rotation must match exactly; the scale, a product over all parents, may
    // differ by a millionth in length.
    if (position == wheel.position && rotation == wheel.rotation && glm::dot(scaled, scaled) <= 1e-12f) return false;
    wheel.position = position;
    wheel.rotation = rotation;
    wheel.scale = scale;
    return true;
}

// Where the hub is when the suspension is this far above full compression, in the frame of the wheel object
Vector3 ZELK_WheelSolver::HubInWheel(const Wheel& wheel, float height) const {
    // The centre is scaled by y alone, as elsewhere in the solver. Dividing by each axis then
    // cancels the object's own scale: 0.1 m at scale 2 becomes 0.05.
    const Vector3 hub = wheel.collider->Center() * wheel.scale.y + kUp * height;
    return {wheel.scale.x != 0 ? hub.x / wheel.scale.x : 0, wheel.scale.y != 0 ? hub.y / wheel.scale.y : 0,
            wheel.scale.z != 0 ? hub.z / wheel.scale.z : 0};
}

ZELK_WheelSolver::MassProperties ZELK_WheelSolver::ReadMass() const {
    const Vector3 inertia = body->Inertia();
    // A NaN equals nothing, not even itself, so an inertia left that way would look changed in
    // each step.
    return {MassOf(*body), body->CenterOfMass(), Finite(inertia) ? inertia : Vector3(1)};
}

void ZELK_WheelSolver::SolveSprungMass() {
    // Remembers what the shares were solved for; TakeOverChanges compares against it.
    springsFor = ReadMass();
    std::array<float, kMaxWheels> x, z, mass;
    for (int i = 0; i < WheelCount(); ++i) {
        const PoseOnCar pose = PoseOn(body->Host(), wheels[i].collider->Host());
        // From the centre of mass to the wheel's centre, in the axes of the car. Only x and z
        // count, as height does not shift the load at rest.
        const Vector3 station = pose.position + pose.rotation * (wheels[i].collider->Center() * wheels[i].scale.y) - springsFor.center;
        x[i] = station.x;
        z[i] = station.z;
    }
    const std::span stationsX(x.data(), wheels.size()), stationsZ(z.data(), wheels.size());
    ZELK_SprungMass::Solve(stationsX, stationsZ, springsFor.mass, mass);
    for (int i = 0; i < WheelCount(); ++i)
        wheels[i].sprungMass = ZELK_WheelSolverMath::SprungMassOrOverride(mass[i], SprungMassOverride(*wheels[i].collider));
    angularMass = ZELK_Suspension::AngularEffectiveMass(springsFor.inertia, {}, stationsX, stationsZ);
}

void ZELK_WheelSolver::ConvertWheel(ZELK_WheelArrays& world, int index) {
    const int t = firstWheel + index;
    Wheel& wheel = wheels[index];
    const PoseOnCar pose = PoseOn(body->Host(), wheel.collider->Host());
    const ZELK_ConvertedWheel converted =
        ZELK_WheelConversion::Convert(wheel.collider->ReadLegacyData(), wheel.collider->EffectiveWheelData(), wheel.sprungMass);

    world.constants[t] = ZELK_WheelSolverMath::ComputeConstants(converted, {}, {}, pose.position, pose.rotation, wheel.collider->Center(),
                                                                wheel.scale.y, wheel.sprungMass, AntiRoll(index, converted.contact.travel));
    world.contactSettings[t] = converted.contact;
    world.settingsCache[t].RefreshContact(converted.contact);
    world.suspension[t] = converted.suspension;
    world.tires[t] = ZELK_Tire::Bake(converted.tire);
    wheel.revision = wheel.collider->settingsRevision;
    // No step is this long, so the next TakeOverChanges derives the suspension anew, even if Bind
    // was the one that converted.
    derivedForStep = -1;
}

// An axle with a single wheel has no anti-roll bar.
float ZELK_WheelSolver::AntiRoll(int index, float travel) const {
    // Swaps 0 with 1, 2 with 3 and so on. A partner beyond the last wheel or on another axle means
    // no bar.
    const int partner = index ^ 1;
    const ZELK_Axle* axle = wheels[index].axle.get();
    if (!axle || partner >= WheelCount() || !(wheels[partner].axle == axle)) return 0;
    return ZELK_WheelConversion::AntiRollStiffness(axle->antirollForce, travel);
}

void ZELK_WheelSolver::Apply(const ZELK_WheelSolverSlot& slot, const ZELK_WheelArrays& world) {
    assert(firstWheel == slot.firstWheel && firstWheel + WheelCount() <= std::ssize(world.states));
    for (int i = 0; i < WheelCount(); ++i) {
        const int t = firstWheel + i;
        const ZELK_ContactResult& contact = world.contacts[t];
        const ZELK_WheelStepInput& in = world.inputs[t];
        const ZELK_WheelStepOutput& out = world.outputs[t];
        const ZELK_WheelState& state = world.states[t];
        const ZELK_TireParams& tire = world.tires[t];
        const ZELK_WheelSolverConstants& constants = world.constants[t];
        ZELK_WheelCollider& wheel = *wheels[i].collider;

        // With 0.05 m of 0.2 m compressed, compression01 is 0.25 and the hub lies 0.15 m below its
        // place at full compression. Lateral slip is a tangent, so 0.1 becomes about 5.7 degrees.
        wheel.published = {
            .grounded = contact.grounded,
            .wallContact = contact.wallContact,
            .bottomed = contact.bottomed,
            .hub = contact.hub,
            .contactPoint = contact.point,
            .contactNormal = contact.normal,
            .forwardDir = contact.longitudinal,
            .sidewaysDir = contact.lateral,
            .hubLocal = HubInWheel(wheels[i], contact.compression - constants.travel),
            .contactCollider = ContactCollider(world, t),
            .compression01 = constants.travel > 0 ? contact.compression / constants.travel : 0,
            .suspensionForce = world.axial[t],
            .normalLoad = in.normalLoad,
            .omega = state.omega,
            .spinAngleDeg = glm::degrees(state.spinAngle),
            .slipRatio = state.slipRatio,
            .slipAngleDeg = glm::degrees(std::atan(state.slipLateral)),
            .normalizedSlip = out.normalizedSlip,
            .forwardSlipLegacy = ZELK_WheelSolverMath::LegacyForwardSlip(state.slipRatio, tire.longitudinal.peakSlip),
            .sidewaysSlipLegacy = ZELK_WheelSolverMath::LegacySidewaysSlip(state.slipLateral, tire.lateral.peakSlip),
            .longitudinalForce = out.longitudinalForce,
            .lateralForce = out.lateralForce,
            .appliedDrive = world.requests[t].drive,
            .appliedBrake = world.requests[t].brake,
            .hasAlignment = world.requests[t].alignment.enabled,
            .alignmentRotationLocal = world.requests[t].alignment.enabled ? AlignmentInWheel(slot.rotation, constants, in) : Quaternion(),
            .effectiveSlipAngleDeg = glm::degrees(std::atan(out.effectiveSlipLateral)),
        };
        // Grip before the influence of the load, which the integrator multiplies in on top through
        // its load factor.
        wheel.publishedPeakGripLongitudinal = tire.longitudinal.peakGrip * wheel.solverMuLongitudinal;
        wheel.publishedPeakGripLateral = tire.lateral.peakGrip * wheel.solverMuLateral;
        wheel.publishedPeakSlipLateral = tire.lateral.peakSlip;
    }
}
