// Four wheels and a body without an engine around them: driving, braking, sliding and standing.
#include <gtest/gtest.h>

#include <array>
#include <cmath>

#include "wheels/ZELK_WheelData.h"
#include "wheels/ZELK_WheelIntegrator.h"
#include "wheels/ZELK_WheelSpin.h"

using namespace engine;

namespace {

// Drives the wheel integrator by hand, with a plain body in place of a physics engine. Each step
// takes the wheel inputs, the tyres and the wheel states, and returns an impulse and a turn, which
// the sledge adds to the body's velocities. The contact points and loads stay as they were set, so
// the results can be checked against simple mechanics. The wheel states carry spin and slip from
// one step to the next, which is why some tests let the car run before they measure.
constexpr float kStep = 0.02f;

// A flat car of 1500 kg whose wheels carry it evenly.
struct Sledge {
    ZELK_BodyState body{
        .gravity = {0, -9.81f, 0}, .mass = 1500, .inertiaTensor = {2290, 2410, 510}, .maxLinearVelocity = 1000, .maxAngularVelocity = 20};
    std::array<ZELK_WheelStepInput, 4> in;
    std::array<ZELK_TireParams, 4> tires;
    std::array<ZELK_WheelState, 4> states;
    std::array<ZELK_WheelStepOutput, 4> out;
    // Small steps of the wheels within one step of the body; a test varies them to show that the
    // result hardly depends on them.
    int substeps = 7;

    explicit Sledge(float speed) {
        body.velocity = kForward * speed;
        for (int i = 0; i < 4; ++i) {
            const Vector3 place((i % 2 ? 1 : -1) * 0.78f, 0, i < 2 ? 1.375f : -1.375f);
            // The contact and force points are at the height of the body's origin, and each load
            // is a fixed quarter of the weight, so braking shifts no load between the axles.
            in[i] = {.grounded = true,
                     .contactPoint = place,
                     .forcePoint = place,
                     .axis = kUp,
                     .longitudinal = kForward,
                     .lateral = kRight,
                     .suspensionForce = 375 * 9.81f,
                     .normalLoad = 375 * 9.81f,
                     .referenceLoad = 375 * 9.81f,
                     .cornerMass = 375,
                     .radius = 0.32f,
                     .inertia = 1};
            tires[i] = ZELK_Tire::Bake(ZELK_TireAuthoring::RoadCar());
            // Rolling without slip: 30 m/s gives 93.75 rad/s.
            states[i].omega = speed / 0.32f;
        }
    }

    void Run(float seconds) {
        for (int i = 0; i < seconds / kStep; ++i) {
            Vector3 impulse, turn;
            ZELK_WheelIntegrator::Step(body, in, tires, states, kStep, out, substeps, impulse, turn);
            body.velocity += impulse / body.mass + body.gravity * kStep;
            // Only yaw is applied; roll and pitch are dropped, which keeps the car flat.
            body.angularVelocity += Vector3(0, turn.y / body.inertiaTensor.y, 0);
            // The force of a tyre must stay within its friction limit on each step, whatever the
            // test does.
            for (const ZELK_WheelStepOutput& wheel : out) ASSERT_LE(wheel.coneRatio, 1);
        }
    }
};

}

TEST(WheelIntegrator, BrakesAtTheGripOfTheTyreAndHoldsTheCar) {
    for (const int substeps : {2, 7, 16}) {
        Sledge car(30);
        car.substeps = substeps;
        for (auto& wheel : car.in) wheel.brakeTorque = 1100;  // just below what locks it
        car.Run(1);
        // 1100 N m at 0.32 m is 3437.5 N per wheel, or 9.2 m/s² for the car, so about 9.2 m/s are
        // lost in the second.
        EXPECT_NEAR(30 - car.body.velocity.z, 1100 * 4 / 0.32f / 1500, 0.6f) << substeps;

        for (auto& wheel : car.in) wheel.brakeTorque = 5000;
        car.Run(0.5f);
        EXPECT_TRUE(car.out[0].locked);
        // The braking force is negative, hence the sign. A locked wheel has passed its peak and
        // holds less than about 2900 N.
        EXPECT_LT(-car.out[0].longitudinalForce, 0.75f * 1.05f * 375 * 9.81f);  // slides
        car.Run(8);
        const float speed = car.body.velocity.z;
        // Runs on after the stop to show that the brakes neither push the car back nor let it
        // creep.
        car.Run(5);
        EXPECT_NEAR(speed, 0, 1e-3f);
        EXPECT_NEAR(car.body.velocity.z, 0, 1e-4f);
    }
}

TEST(WheelIntegrator, DrivesWithTheTorqueItIsGiven) {
    Sledge car(0);
    car.in[2].driveTorque = car.in[3].driveTorque = 500;
    car.Run(3);
    // Inertia over radius squared is about 9.8 kg per wheel, 39 kg in all, which the drive has to
    // accelerate as well.
    const float wheels = 4 * 1 / (0.32f * 0.32f);  // kg that the spinning wheels add
    // The drive of 3125 N less about 177 N of rolling resistance moves 1539 kg, which gives some
    // 5.7 m/s after 3 s.
    EXPECT_NEAR(car.body.velocity.z, 3 * (1000 / 0.32f - 0.012f * 1500 * 9.81f) / (1500 + wheels), 0.2f);
    EXPECT_NEAR(car.states[0].omega * 0.32f, car.body.velocity.z, 0.05f);
}

TEST(WheelIntegrator, StandsOnASlopeWithTheBrakeAndSlidesSidewaysWithinItsGrip) {
    Sledge parked(0);
    for (auto& wheel : parked.in) wheel.brakeTorque = 2000;
    // Tilting gravity does the work of a slope, without touching the contact axes.
    parked.body.gravity = {0.3f, -9.81f, 0.7f};
    // The tyres give a little as they take up the load, so the way is counted from here.
    parked.Run(1);
    Vector3 way;
    // 3000 steps are 60 s, in which the car may creep less than 2 mm.
    for (int i = 0; i < 3000; ++i) {
        parked.Run(kStep);
        way += parked.body.velocity * kStep;
    }
    EXPECT_LT(glm::length(way), 0.002f);

    Sledge sliding(20);
    sliding.body.velocity.x = 10;
    sliding.Run(0.2f);
    // The sideways grip must lie between 0.8 and 0.96 of the weight, a loss of 1.57 to 1.88 m/s in
    // 0.2 s.
    EXPECT_LT(sliding.body.velocity.x, 10 - 0.2f * 0.8f * 9.81f);
    EXPECT_GT(sliding.body.velocity.x, 10 - 0.2f * 0.96f * 9.81f);
}

TEST(WheelIntegrator, SpinsInTheAirAndLandsWithoutOldSlip) {
    Sledge car(10);
    for (auto& wheel : car.in) wheel.grounded = false, wheel.suspensionForce = 0;
    car.in[3].driveTorque = 50;
    car.states[0].slipLateral = 1;
    car.Run(1);
    // With an inertia of 1, 50 N m add 50 rad/s in one second to the 31.25 of rolling.
    EXPECT_NEAR(car.states[3].omega, 10 / 0.32f + 50, 0.1f);
    EXPECT_LT(car.states[0].slipLateral, 0.01f);

    // Gives the wheel a large slip just before it lands; a single step on the ground must not turn
    // it into force.
    car.states[0].slipLateral = 3;
    car.in[0].grounded = true;
    car.Run(kStep);
    EXPECT_LT(std::abs(car.states[0].slipLateral), 0.01f);
}

TEST(WheelIntegrator, StaysFiniteWithAbsurdWheels) {
    for (const float value : {0.0f, -1.0f, 1e6f}) {
        Sledge car(30);
        // Each absurd value goes to a different wheel, so one run covers radius, inertia, grip and
        // torque.
        car.in[0].radius = car.in[1].inertia = car.in[2].muScaleLateral = car.in[3].driveTorque = value;
        car.in[3].cornerMass = value;
        for (int i = 0; i < 10; ++i) {
            Vector3 impulse, turn;
            ZELK_WheelIntegrator::Step(car.body, car.in, car.tires, car.states, kStep, car.out, 2, impulse, turn);
            EXPECT_TRUE(Finite(impulse) && Finite(turn)) << value;
            for (const ZELK_WheelState& state : car.states) EXPECT_TRUE(Finite(state.omega)) << value;
        }
    }
    // An input that isn't a number leads to the largest count, a zero here to the smallest.
    EXPECT_EQ(ZELK_WheelIntegrator::ResolveSubsteps(kStep, 1, 1, 1, NAN, 1, 1), 16);
    EXPECT_EQ(ZELK_WheelIntegrator::ResolveSubsteps(kStep, 0, 1, 1, 1, 1, 1), 2);
}

TEST(WheelSpin, LocksExactlyWhenTheBrakeCanStopItWithinTheSubstep) {
    // Stopping 10 rad/s with an inertia of 1 within 0.01 s takes 10 / 0.01 = 1000 N m. With 999
    // the wheel keeps 0.01 rad/s and doesn't count as locked.
    ZELK_SpinInputOf<float> wheel{.omega = 10, .inertia = 1, .radius = 0.3f, .resistCapacity = 999, .substep = 0.01f};
    EXPECT_EQ(ZELK_WheelSpin::Step(wheel).lock01, 0);
    EXPECT_NEAR(ZELK_WheelSpin::Step(wheel).omega, 0.01f, 1e-4f);
    wheel.resistCapacity = 1000;
    EXPECT_GT(ZELK_WheelSpin::Step(wheel).lock01, 0);
    EXPECT_EQ(ZELK_WheelSpin::Step(wheel).omega, 0);
}
