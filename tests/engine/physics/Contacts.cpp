/*
 * Cars without gravity run into a wall and into each other, and a component on each notes the
 * first impulse, its normal and its time. The objects are made after the PhysicsLoop, which then
 * runs enough steps for the impact to be over before the notes are read. What is tested is that an
 * impact is told once, with its full strength, and alike to both sides.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "engine/physics/Collision.h"
#include "tests/engine/physics/PhysicsLoop.h"

using namespace engine;

namespace {

class Listener : public Component {
public:
    int begun = 0, stayed = 0, ended = 0;
    Vector3 blow, normal;
    double firstTime = 0;
    std::vector<std::string> triggered;

    void OnCollisionBegin(const Collision& collision) override {
        ++begun;
        blow = collision.impulse;
        normal = collision.contacts[0].normal;
        firstTime = Time::Now();
    }
    void OnCollisionStay(const Collision&) override { ++stayed; }
    void OnCollisionEnd(const Collision&) override { ++ended; }
    void OnTriggerBegin(Collider& other) override { triggered.push_back("begin " + other.Host().name); }
    void OnTriggerEnd(Collider& other) override { triggered.push_back("end " + other.Host().name); }
};

// 1500 kg in three boxes, on a floor without friction.
RigidBody& AddCar(Vector3 position, Vector3 velocity) {
    RigidBody& car = AddBody("Car", position, {1.8f, 0.6f, 4.2f}, 1500);
    car.Host().AddChild("Cabin").Add<BoxCollider>().size = {1.6f, 0.5f, 2};
    car.Host().FindChild("Cabin")->SetLocalPosition({0, 0.5f, -0.2f});
    car.useGravity = false;
    car.SetVelocity(velocity);
    car.Host().Add<Listener>();
    return car;
}

}

TEST(Contacts, FirstStepCarriesTheWholeBlow) {
    for (int i = 0; i < 40; ++i) {
        PhysicsLoop loop;
        AddBox("Wall", {0, 0, 10}, {10, 4, 1});
        // Forty starts, 0.007 m apart, cover the 0.28 m the car travels in a step, so the impact
        // falls at different moments within it.
        RigidBody& car = AddCar({0, 0, 0.007f * static_cast<float>(i)}, {0, 0, 14});
        loop.Steps(60);
        const Listener& told = *car.Host().Get<Listener>();
        EXPECT_EQ(told.begun, 1) << i;
        EXPECT_LE(told.blow.z, -13.9f * 1500) << i;
        EXPECT_LT(told.normal.z, -0.99f) << i;
        EXPECT_LT(std::abs(car.Velocity().z), 0.2f) << i;
    }
}

TEST(Contacts, TwoCarsHearOfOneBlow) {
    PhysicsLoop loop;
    const Listener& one = *AddCar({0, 0, 0}, {0, 0, 10}).Host().Get<Listener>();
    const Listener& other = *AddCar({0.3f, 0, 8}, {0, 0, -8}).Host().Get<Listener>();
    loop.Steps(40);
    EXPECT_EQ(one.begun, 1);
    EXPECT_EQ(one.firstTime, other.firstTime);
    EXPECT_EQ(one.blow, -other.blow);
    // The expected impulse is the closing speed of 10 + 8 times half of one mass, 13500, less a
    // tenth.
    EXPECT_GT(glm::length(one.blow), 18 * 1500 / 2 * 0.9f);
}
