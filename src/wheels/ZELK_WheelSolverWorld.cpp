/*
 * Moves the wheels of all registered cars together, once per physics step. Each step gathers the
 * cars into shared arrays, casts all wheel sweeps in one batch, solves contacts, springs and tyres
 * car by car, and only then pushes the bodies and hands the results back. A car owns one unbroken
 * range of wheels in the arrays, and slots[i] belongs to vehicles[i]. Joining or leaving only
 * marks the layout dirty; the next step rebuilds it before anything reads these ranges.
 */
#include "wheels/ZELK_WheelSolverWorld.h"

#include <algorithm>
#include <cassert>
#include <cmath>

#include "engine/core/AtStart.h"
#include "engine/core/Stopwatch.h"
#include "engine/core/Time.h"
#include "engine/physics/RigidBody.h"
#include "wheels/ZELK_WheelSolver.h"

using namespace engine;

namespace {

const AtStart reset{&ZELK_WheelSolverWorld::Clear};

// Resize and Bytes both go through this list, so an array with one entry per wheel has to be named
// here or it keeps its old size. The template accepts const and mutable arrays alike.
template <class Arrays, class Visit>
void EachArrayOfWheels(Arrays& all, Visit visit) {
    const auto each = [&visit](auto&... arrays) { (visit(arrays), ...); };
    each(all.constants, all.contactSettings, all.settingsCache, all.suspension, all.derived, all.tires, all.states, all.requests,
         all.frames, all.fallbackResults, all.fallbackHits, all.contacts, all.axial, all.inputs, all.outputs);
}

// Kept apart from the list above because these hold samplesPerWheel entries for each wheel.
template <class Arrays, class Visit>
void EachArrayOfSamples(Arrays& all, Visit visit) {
    visit(all.samples), visit(all.hits), visit(all.validatedSamples);
}

// Where the spring pushes the car. On one that leans, a part of the push points along the wheel's heading, where no tyre holds against it:
// the wheel's guides take that up, or the car would roll away. On rocks and steps it stays, and helps the car over.
Vector3 SpringPush(Vector3 axis, const ZELK_ContactResult& contact) {
    constexpr float kLeaning = 0.9816f, kClimbing = 0.9703f;  // cosines of 11 and 14 degrees between suspension and road
    // The share taken up by the guides: all of it up to 11 degrees, fading to none at 14, and none
    // where the contact is not fit for a tyre.
    const float guided = contact.tireCapable ? Fraction(kClimbing, kLeaning, contact.cosTheta) : 0;
    return axis - contact.longitudinal * (guided * glm::dot(axis, contact.longitudinal));
}

}

// Every entry goes back to its default, so whoever needs the old states must save them first, as
// EnsureBuilt does. Zero samples per wheel makes FitSamples size the sample arrays again.
void ZELK_WheelArrays::Resize(std::size_t count) {
    EachArrayOfWheels(*this, [count](auto& array) { array.assign(count, {}); });
    samplesPerWheel = 0;
}

// All wheels get as much room as the one with the most samples: two wheels with 5 and 9 samples
// take 18 entries. While the maximum stays the same, nothing is allocated.
void ZELK_WheelArrays::FitSamples() {
    int most = 0;
    for (const ZELK_WheelSettingsCache& cache : settingsCache) most = std::max(most, cache.sampleCount);
    if (most == samplesPerWheel) return;
    samplesPerWheel = most;
    EachArrayOfSamples(*this, [this](auto& array) { array.assign(settingsCache.size() * samplesPerWheel, {}); });
}

std::size_t ZELK_WheelArrays::Bytes() const {
    std::size_t bytes = 0;
    const auto add = [&bytes](const auto& array) { bytes += std::span(array).size_bytes(); };
    EachArrayOfWheels(*this, add);
    EachArrayOfSamples(*this, add);
    return bytes;
}

std::size_t ZELK_WheelSolverWorld::AllocatedNativeBytes() { return std::span(slots).size_bytes() + wheels.Bytes(); }

// A second registration of the same car does nothing. Only the address is stored, so a car has to
// unregister before it is destroyed.
void ZELK_WheelSolverWorld::Register(ZELK_WheelSolver& vehicle) {
    if (std::ranges::find(vehicles, &vehicle) != vehicles.end()) return;
    vehicles.push_back(&vehicle);
    dirty = true;
}

// The car is unbound at once, while the other cars keep their ranges until the next rebuild. The
// last car to leave frees all arrays.
void ZELK_WheelSolverWorld::Unregister(ZELK_WheelSolver& vehicle) {
    if (std::erase(vehicles, &vehicle) == 0) return;
    vehicle.Unbind();
    dirty = true;
    if (vehicles.empty()) DisposeAll();
}

void ZELK_WheelSolverWorld::Clear() {
    for (ZELK_WheelSolver* vehicle : vehicles) vehicle->Unbind();
    vehicles.clear();
    DisposeAll();
    dirty = false;
    // NaN equals no time, not even itself, so the next step is claimed whatever its time.
    lastFixedTime = std::numeric_limits<double>::quiet_NaN();
    StepCount = 0;
    LastStageMilliseconds = {};
}

void ZELK_WheelSolverWorld::DisposeAll() {
    // Assigning a new vector gives the memory back; clear() would keep the capacity.
    slots = std::vector<ZELK_WheelSolverSlot>();
    wheels = {};
}

// The order matters: each stage reads what the earlier ones left in the arrays. Cars that lost a
// part are dealt with before EnsureBuilt, since they change the layout.
void ZELK_WheelSolverWorld::StepFixed() {
    if (!ClaimStep(Time::PhysicsNow())) return;
    ReRegisterCarsThatLostAPart();
    // Checked after the re-registration, which may leave no car at all.
    if (vehicles.empty()) return;
    EnsureBuilt();

    const float deltaTime = Time::Delta();
    // Five time marks enclose four stages: gathering and building sweeps, casting and validating,
    // solving, applying and publishing.
    std::array<std::int64_t, 5> marks{Stopwatch::Ticks()};
    GatherCars(deltaTime);
    // Waits for Bind and Gather, which are handed the arrays to write, and comes before
    // BuildSweeps, which writes into the sample ranges fitted here.
    wheels.FitSamples();
    BuildSweeps();
    marks[1] = Stopwatch::Ticks();
    Physics::SphereCastBatch(wheels.samples, wheels.hits);
    LimitEdgeSlopes(deltaTime);
    ValidateContacts();
    FindRayFallbacks();
    marks[2] = Stopwatch::Ticks();
    SolveCars(deltaTime);
    marks[3] = Stopwatch::Ticks();
    // Bodies are pushed only when every car is solved, so all cars are computed from the body
    // values gathered at the start of the step.
    ApplyImpulses();
    PushObstacles(deltaTime);
    Publish();
    marks[4] = Stopwatch::Ticks();

    for (int i = 0; i < 4; ++i) LastStageMilliseconds[i] = static_cast<double>(marks[i + 1] - marks[i]) * 1000 / Stopwatch::kTicksPerSecond;
    ++StepCount;
}

// The first car of a physics step moves them all; the others find it done.
bool ZELK_WheelSolverWorld::ClaimStep(double time) {
    if (time == lastFixedTime) return false;
    lastFixedTime = time;
    return true;
}

void ZELK_WheelSolverWorld::ReRegisterCarsThatLostAPart() {
    // Spares the usual step the copy of the list made below.
    if (std::ranges::none_of(vehicles, &ZELK_WheelSolver::HasLostPart)) return;
    // Loops over a copy, because Unregister erases from the list and Connect can add to it.
    for (ZELK_WheelSolver* vehicle : std::vector(vehicles)) {
        if (!vehicle->HasLostPart()) continue;
        // Has to come before Connect: Register ignores a car that is still listed, and the layout
        // would not be rebuilt.
        Unregister(*vehicle);
        vehicle->Connect();
    }
}

// New ranges for all cars. The wheels of those that stay keep their memory.
void ZELK_WheelSolverWorld::EnsureBuilt() {
    if (!dirty) return;
    dirty = false;

    int count = 0;
    for (const ZELK_WheelSolver* vehicle : vehicles) count += vehicle->WheelCount();
    // Saved before Resize wipes the states; they hold the memory that contact, suspension and spin
    // carry from step to step.
    const std::vector<ZELK_WheelState> oldStates = std::move(wheels.states);
    wheels.Resize(count);
    slots.assign(vehicles.size(), {});

    int first = 0;
    for (std::size_t i = 0; i < vehicles.size(); ++i) {
        ZELK_WheelSolver& vehicle = *vehicles[i];
        slots[i].firstWheel = first;
        slots[i].wheelCount = vehicle.WheelCount();
        // Until Bind runs, FirstWheel still names the old range; a negative value means a car with
        // no states to carry over. If the first of three four-wheeled cars leaves, the second
        // one's states move from 4..7 to 0..3.
        if (vehicle.FirstWheel() >= 0) {
            assert(vehicle.FirstWheel() + vehicle.WheelCount() <= std::ssize(oldStates));
            std::copy_n(oldStates.begin() + vehicle.FirstWheel(), vehicle.WheelCount(), wheels.states.begin() + first);
        }
        // Only after the copy, since binding replaces the old first wheel that the copy reads.
        vehicle.Bind(first, wheels);
        first += vehicle.WheelCount();
    }
}

void ZELK_WheelSolverWorld::GatherCars(float deltaTime) {
    assert(slots.size() == vehicles.size());
    // Gravity is passed as a strength without direction.
    for (std::size_t i = 0; i < vehicles.size(); ++i) vehicles[i]->Gather(slots[i], wheels, deltaTime, glm::length(Physics::gravity));
}

void ZELK_WheelSolverWorld::BuildSweeps() {
    for (std::size_t i = 0; i < slots.size(); ++i) {
        const ZELK_WheelSolverSlot& car = slots[i];
        for (int t = car.firstWheel; t < car.firstWheel + car.wheelCount; ++t) {
            const ZELK_WheelSolverConstants& wheel = wheels.constants[t];
            // The constants are relative to the body, so the car's pose of this step brings
            // anchor, axis and heading into the world.
            wheels.frames[t] = ZELK_WheelContact::Frame(car.position + car.rotation * wheel.localAnchor, car.rotation * wheel.localAxis,
                                                        car.rotation * wheel.localForward, wheels.requests[t].steer);
            const std::span<SphereCast> samples = wheels.SamplesOf(wheels.samples, t);
            // A wheel that is not live still fills its samples, but with an empty layer mask. The
            // batch keeps its fixed layout and no layer matches.
            ZELK_WheelContact::BuildSamples(wheels.settingsCache[t], wheels.frames[t], wheels.requests[t].live ? car.layerMask : 0,
                                            samples);
            // Set after BuildSamples, which fills the samples. The sweeps begin at the car's own
            // wheels and would otherwise meet its body.
            for (SphereCast& sample : samples) sample.ignored = &vehicles[i]->Body();
        }
    }
}

// Wheels that are not live are left out; SolveContacts does not read their validated samples
// either.
void ZELK_WheelSolverWorld::ValidateContacts() {
    for (std::size_t t = 0; t < wheels.requests.size(); ++t)
        if (wheels.requests[t].live)
            ZELK_WheelContact::ValidateSamples(wheels.contactSettings[t], wheels.settingsCache[t], wheels.frames[t],
                                               wheels.SamplesOf(wheels.samples, t), wheels.SamplesOf(wheels.hits, t),
                                               wheels.SamplesOf(wheels.validatedSamples, t));
}

// Contacts give the spring forces, the anti-roll bars shift them between left and right, and
// FillInputs passes the result to the integrator, so these calls cannot change places.
void ZELK_WheelSolverWorld::SolveCars(float deltaTime) {
    for (ZELK_WheelSolverSlot& car : slots) {
        assert(car.firstWheel >= 0 && car.firstWheel + car.wheelCount <= std::ssize(wheels.states));
        SolveContacts(car, deltaTime);
        SolveAntiRoll(car);
        FillInputs(car);

        // Cuts this car's range out of an array, so the integrator sees the wheels of one car
        // only.
        const auto own = [&](auto& all) { return std::span(all).subspan(car.firstWheel, car.wheelCount); };
        ZELK_WheelIntegrator::Step(car.body, own(wheels.inputs), own(wheels.tires), own(wheels.states), deltaTime, own(wheels.outputs),
                                   car.substeps, car.linearImpulse, car.angularImpulse);
        // Uses the wheel speed that Step leaves behind. At 100 rad/s and 0.02 s the angle grows by
        // 2 rad; wrapping keeps it small, as a float loses precision when it grows large.
        for (ZELK_WheelState& state : own(wheels.states))
            state.spinAngle = ZELK_WheelSolverMath::WrapSpin(state.spinAngle + state.omega * deltaTime);
    }
}

void ZELK_WheelSolverWorld::SolveContacts(const ZELK_WheelSolverSlot& car, float deltaTime) {
    for (int t = car.firstWheel; t < car.firstWheel + car.wheelCount; ++t) {
        const ZELK_ContactFrame& frame = wheels.frames[t];
        if (!wheels.requests[t].live) {
            // Without a live wheel the hub hangs at full travel below the anchor, the remaining
            // contact fields keep their defaults, and no spring force acts.
            wheels.contacts[t] = {.normal = frame.axis, .hub = frame.anchor - frame.axis * wheels.constants[t].travel};
            wheels.axial[t] = 0;
            continue;
        }
        // The wheel's contact state goes in with the samples and lives on in the states array
        // between steps.
        const ZELK_ContactResult& contact = wheels.contacts[t] = ZELK_WheelContact::ResolveValidated(
            wheels.contactSettings[t], wheels.settingsCache[t], frame, wheels.SamplesOf(wheels.validatedSamples, t),
            wheels.SamplesOf(wheels.hits, t), deltaTime, wheels.states[t].contact, wheels.fallbackHits[t]);

        // Speed of the anchor, not of the centre of mass: the turning of the body adds the cross
        // product, so roll and pitch also move the springs.
        const Vector3 velocity = car.body.velocity + glm::cross(car.body.angularVelocity, frame.anchor - car.body.centerOfMass);
        // Rates are positive while the spring is compressed. The speed towards the road is divided
        // by the cosine between suspension and road, with CosMin as the floor against a division
        // by almost zero. An upright car falling at 1 m/s onto a flat road gets 1 for both rates.
        const ZELK_SuspensionInput input{
            .grounded = contact.grounded,
            .compression = contact.compression,
            .bodyRate = -glm::dot(contact.normal, velocity) / std::max(contact.cosTheta, ZELK_WheelContact::CosMin),
            .axisRate = -glm::dot(frame.axis, velocity),
            .gravityAlongAxis = -glm::dot(frame.axis, Physics::gravity),
            .deltaTime = deltaTime,
        };
        wheels.axial[t] = ZELK_Suspension::Evaluate(wheels.suspension[t], wheels.derived[t], input, wheels.states[t].suspension).total;
    }
}

// The wheels of a car lie left, right, left, right.
void ZELK_WheelSolverWorld::SolveAntiRoll(const ZELK_WheelSolverSlot& car) {
    // Walks in pairs and stops when the right wheel would lie outside the car, so an odd last
    // wheel gets no bar.
    for (int left = car.firstWheel, right = left + 1; right < car.firstWheel + car.wheelCount; left += 2, right += 2) {
        const ZELK_ContactResult &a = wheels.contacts[left], &b = wheels.contacts[right];
        float bar;
        // The stiffness is taken from the left wheel for both. Forces are read from and written
        // back to the same two entries; the bar's own force is not used further.
        ZELK_Suspension::ApplyAntiRoll(wheels.constants[left].antiRoll, a.compression, b.compression, wheels.axial[left],
                                       wheels.axial[right], a.grounded, b.grounded, wheels.axial[left], wheels.axial[right], bar);
    }
}

void ZELK_WheelSolverWorld::FillInputs(const ZELK_WheelSolverSlot& car) {
    for (int t = car.firstWheel; t < car.firstWheel + car.wheelCount; ++t) {
        const ZELK_WheelSolverConstants& wheel = wheels.constants[t];
        const ZELK_WheelRequest& request = wheels.requests[t];
        const ZELK_ContactFrame& frame = wheels.frames[t];
        ZELK_ContactResult& contact = wheels.contacts[t];
        // Starts from a new input, so nothing of the last step remains in fields that are not set
        // below.
        ZELK_WheelStepInput& in = wheels.inputs[t] = {.wheelForward = frame.forward, .wheelRight = frame.side};
        // Comes before the contact is copied into the input, because alignment works on the
        // contact as well as on both wheel directions.
        if (request.alignment.enabled) {
            in.camberRadians =
                ZELK_WheelAlignment::ApplyContact(request.alignment, contact, frame.axis, car.rotation * wheel.localForward, request.steer,
                                                  wheel.travel * wheels.suspension[t].targetPosition, in.wheelForward, in.wheelRight);
            in.camberStiffness = request.alignment.camberStiffness;
        }

        // The tyre acts only on a contact that can carry it; the spring force below is passed on
        // either way, so a wheel against a kerb can still be pushed.
        in.grounded = request.live && contact.grounded && contact.tireCapable;
        in.contactPoint = contact.point;
        in.forcePoint = contact.point + frame.axis * wheel.forceAppPointDistance;
        in.axis = SpringPush(frame.axis, contact);
        in.longitudinal = contact.longitudinal;
        in.lateral = contact.lateral;
        // A spring cannot pull, yet the anti-roll bar can bring one side below zero. The clamp
        // therefore follows SolveAntiRoll, and it is written back so that Apply sees the force
        // that was used.
        in.suspensionForce = wheels.axial[t] = std::max(0.0f, wheels.axial[t]);
        // Only the part square to the road loads the tyre: 5000 N at a cosine of 0.98 makes 4900
        // N.
        in.normalLoad = in.suspensionForce * std::max(0.0f, contact.cosTheta);
        // The weight resting on this wheel at standstill: 400 kg at 9.81 m/s2 gives 3924 N.
        in.referenceLoad = glm::length(Physics::gravity) * wheel.sprungMass;
        in.cornerMass = wheel.sprungMass;
        in.radius = wheel.radius;
        in.inertia = wheel.inertia;
        in.driveTorque = request.live ? request.drive : 0;
        in.brakeTorque = request.live ? request.brake : 0;
        in.muScaleLongitudinal = request.muLongitudinal;
        in.muScaleLateral = request.muLateral;
    }
}

// The integrator has already summed over the step, so the values go in as impulses and must not be
// multiplied by the time step again.
void ZELK_WheelSolverWorld::ApplyImpulses() {
    for (std::size_t i = 0; i < vehicles.size(); ++i) {
        assert(engine::Finite(slots[i].linearImpulse) && engine::Finite(slots[i].angularImpulse));
        vehicles[i]->Body().AddForce(slots[i].linearImpulse, ForceKind::Impulse);
        vehicles[i]->Body().AddTorque(slots[i].angularImpulse, ForceKind::Impulse);
    }
}

// Runs last, so each car reads its finished slot and wheel arrays, and its body has already
// received the impulses.
void ZELK_WheelSolverWorld::Publish() {
    for (std::size_t i = 0; i < vehicles.size(); ++i) vehicles[i]->Apply(slots[i], wheels);
}
