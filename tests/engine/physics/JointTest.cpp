/*
 * Joints are tried on two rigs: a van with a hinged door, and a trailer on sprung wheels that
 * stands alone or hangs on a truck. A PhysicsLoop has to exist before either is built. The tests
 * then set drive targets, poses or forces, run steps, and compare angles, speeds and distances
 * with what the joint should allow. The wheels are tested along the way, by standing height and by
 * holding on a slope.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "engine/math/Rotation.h"
#include "engine/math/Scalar.h"
#include "engine/physics/Joint.h"
#include "engine/physics/SimpleWheel.h"
#include "tests/engine/physics/PhysicsLoop.h"

using namespace engine;
using Motion = Joint::Motion;

namespace {

// A door of 10 kg on the left side of a van that is not pushed by it, hinged about x so that its angle is the joint's.
struct Van {
    // The order of these members matters: the door is made as a child of the body, and the hinge
    // is added to the door.
    RigidBody& body = AddBody("Van", {0, 1, 0}, {2, 2, 5}, 2500);
    RigidBody& door = MakeDoor(body);
    Joint& hinge = door.Host().Add<Joint>();

    Van() {
        body.useGravity = false;
        hinge.axis = kUp;
        hinge.secondaryAxis = kForward;
        // Half a metre ahead of the door's middle is its front edge, so the door swings about z =
        // 1.5 on the van.
        hinge.anchor = {0, 0, 0.5f};
        hinge.x = hinge.y = hinge.z = hinge.angularY = hinge.angularZ = Motion::Locked;
        hinge.angularX = Motion::Limited;
        hinge.lowX = -70;
        hinge.driveX = {8000, 650, 1e9f};
        hinge.pushesConnected = false;
        hinge.Connect(&body);
    }

    static RigidBody& MakeDoor(RigidBody& van) {
        SceneObject& object = van.Host().AddChild("Door");
        // The van's side is at x = -1 and the door is 0.06 thick, which leaves 2 cm between them.
        object.SetLocalPosition({-1.05f, 0, 1});
        object.Add<BoxCollider>().size = {0.06f, 1.4f, 1};
        auto& door = object.Add<RigidBody>();
        door.mass = 10;
        return door;
    }
    // The door's turn as seen from the van, wrapped so that a reading of 304 degrees comes out as
    // -56.
    float Angle() const { return Wrap180(ToEuler(glm::conjugate(body.Rotation()) * door.Rotation()).y); }
};

// Three tonnes on two axles; its drawbar reaches 3.5 m forward.
RigidBody& AddTrailer(Vector3 position, Quaternion rotation, float brakeTorque) {
    RigidBody& trailer = AddBody("Trailer", position, {2.2f, 0.6f, 5}, 3000, rotation);
    trailer.SetCenterOfMass({0, -0.2f, 0});
    for (const float x : {-1.0f, 1.0f})
        for (const float z : {-0.6f, 0.6f}) {
            SceneObject& hub = trailer.Host().AddChild("Wheel");
            hub.SetLocalPosition({x, -0.2f, z});
            hub.Add<SimpleWheel>().brakeTorque = brakeTorque;
        }
    return trailer;
}

}

TEST(Joints, DriveOpensAndShutsADoor) {
    // Standing and at 55 m/s the door must behave alike; damping is taken off the van below so
    // that it does not slow down.
    for (const float speed : {0.0f, 55.0f}) {
        PhysicsLoop loop;
        Van van;
        van.body.SetVelocity({0, 0, speed});
        van.door.SetVelocity({0, 0, speed});
        van.body.linearDamping = van.body.angularDamping = 0;
        loop.Steps(5);
        EXPECT_NEAR(van.Angle(), 0, 0.1f);

        van.hinge.target = TurnAbout(kRight, -56);  // the joint's x is the hinge
        loop.Steps(30);
        EXPECT_NEAR(van.Angle(), -56, 0.5f);
        van.hinge.target = {};
        loop.Steps(30);
        EXPECT_NEAR(van.Angle(), 0, 0.5f);
        EXPECT_LT(glm::length(van.door.AngularVelocity()), 0.2f);
        EXPECT_LT(glm::length(van.body.AngularVelocity()), 0.005f);
    }
}

TEST(Joints, AWrenchedDoorSwingsBackNoFasterThanItMayTurn) {
    PhysicsLoop loop;
    // Must come after the loop, whose constructor sets both lengths to 0.02.
    Time::frameLength = Time::stepLength = 0.001f;
    Van van;
    van.door.SetRotation(FromEuler({120, 0, 0}));
    // Puts the hinge point of the turned door back on its place at the van, so that just the
    // rotation is wrong, and about an axis that is locked.
    van.door.SetPosition(van.body.Host().PointToWorld({-1.05f, 0, 1.5f}) - van.door.Rotation() * van.hinge.anchor);
    float fastest = 0;
    for (int i = 0; i < 300; ++i) {
        loop.Steps(1);
        fastest = std::max(fastest, glm::length(van.door.Velocity()));
    }
    EXPECT_LT(fastest, 1.2f * van.door.maxAngularSpeed * 0.5f);  // its middle is half a metre from the hinge
    EXPECT_LT(glm::length(van.door.Velocity()), 1);
}

TEST(Joints, LockedPartMovesAsOneWithItsHolder) {
    PhysicsLoop loop;
    Van van;
    van.hinge.angularX = Motion::Locked;
    van.body.SetVelocity({0, 0, 60});
    const Vector3 place = van.door.Position() - van.body.Position();
    loop.Steps(20);
    EXPECT_EQ(van.door.Velocity(), van.body.Velocity());
    EXPECT_TRUE(NearlyEqual(van.door.Position() - van.body.Position(), place));

    van.body.SetPosition({0, -10000, 0});
    loop.Steps(1);
    // Near 10000 a float has steps of about 0.001, so the distance cannot be held more closely
    // than this.
    EXPECT_NEAR(glm::length(van.door.Position() - van.body.Position() - place), 0, 2e-3f);

    // Let go, it flies on as it was carried.
    van.hinge.SetEnabled(false);
    van.door.useGravity = false;
    loop.Steps(1);
    // The jump of 10000 m must not count as speed: the door keeps the 60 m/s of the van and gains
    // nothing along y.
    EXPECT_NEAR(van.door.Velocity().z, 60, 0.1f);
    EXPECT_NEAR(van.door.Velocity().y, 0, 1e-3f);
}

TEST(Joints, TrailerStandsAsHighAsItsSpringsSay) {
    PhysicsLoop loop;
    AddBox("Ground", {0, -0.5f, 0}, {50, 1, 50});
    RigidBody& trailer = AddTrailer({0, 0.9f, 0}, {}, 5000);
    loop.Steps(250);
    // The hubs sit 0.2 below the middle and the wheels reach 0.8 further. Each of the four carries
    // 3000 * 9.81 / 4 = 7357.5 N, which presses its spring in by 0.123 m, so the trailer rests at
    // about 0.877.
    EXPECT_NEAR(trailer.Position().y, 0.2f + 0.8f - 3000 * 9.81f / 4 / 60000, 0.002f);
}

TEST(Joints, ParkedTrailerHoldsOnASlope) {
    PhysicsLoop loop;
    const Quaternion slope = FromEuler({15, 0, 0});
    AddBox("Slope", slope * Vector3{0, -0.5f, 0}, {50, 1, 50}, slope);
    RigidBody& trailer = AddTrailer(slope * Vector3{0, 0.85f, 0}, slope, 5000);
    loop.Steps(250);  // until the springs are calm
    const Vector3 parked = trailer.Position();
    loop.Steps(750);
    EXPECT_LT(glm::length(trailer.Position() - parked), 0.01f);
}

TEST(Joints, HitchedTrailerFollowsThroughFullBraking) {
    for (const float mass : {1000.0f, 20000.0f}) {
        PhysicsLoop loop;
        AddBox("Ground", {0, -0.5f, 0}, {50, 1, 1000});
        RigidBody& truck = AddBody("Truck", {0, 0.8f, 5.5f}, {2.2f, 1, 5}, 8000);
        // The truck has no wheels; held at its height and kept from tipping, it slides along as a
        // plain puller.
        truck.frozenPosition.y = truck.frozenRotation.x = truck.frozenRotation.z = true;
        RigidBody& trailer = AddTrailer({0, 0.8f, 0}, {}, 0);
        trailer.mass = mass;
        trailer.Host().Each<SimpleWheel>([&](SimpleWheel& wheel) {
            // Springs grow with the mass, so both trailers sink by the same 9.81 / 4 / 20 = 0.123
            // m.
            wheel.spring = mass * 20;
            wheel.damper = mass * 2;
        });
        auto& hitch = trailer.Host().Add<Joint>();
        hitch.anchor = {0, 0, 3};
        hitch.x = hitch.y = hitch.z = Motion::Locked;
        hitch.Connect(&truck);

        float gap = 0;
        for (int i = 0; i < 400; ++i) {
            const float speed = truck.Velocity().z;
            // Sixty steps to settle, then a pull of 3 m/s² up to about 11 m/s, then braking at 8
            // m/s². The force counts both masses, and it ends below 0.2 m/s so that the truck is
            // not driven backwards.
            if (i > 60) truck.AddForce({0, 0, i < 250 ? 3 * (truck.mass + mass) : speed > 0.2f ? -8 * (truck.mass + mass) : 0});
            loop.Steps(1);
            gap = std::max(gap, glm::length(trailer.Host().PointToWorld(hitch.anchor) - truck.Host().PointToWorld(hitch.connectedAnchor)));
        }
        EXPECT_LT(gap, 0.005f) << mass;
        EXPECT_LT(glm::length(truck.Velocity()), 1) << mass;
        EXPECT_GT(truck.Position().z, 30) << mass;
    }
}
