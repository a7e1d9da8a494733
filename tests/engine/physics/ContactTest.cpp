/*
 * Cars and crates run into walls, gates and one another, and where reports matter a component
 * notes what it was told. A PhysicsLoop comes first, then the objects, then a fixed number of
 * steps of 0.02 s, after which counts, impulses and positions are read. The cases cover when and
 * how strongly a contact is first reported, which switches let bodies pass, what triggers tell,
 * handlers that destroy, and bodies fast enough to jump over an obstacle.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "engine/physics/Collision.h"
#include "tests/engine/physics/PhysicsLoop.h"

using namespace engine;

namespace {

// Blow, normal and time are overwritten at each begin, so they belong to the first contact as long
// as begun is 1.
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
    // The cabin has a collider but no body of its own, so it counts as part of the car while
    // events still name it apart.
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
        // At 14 m/s a step covers 0.28 m, and 40 starts 0.007 m apart span just that. So the car
        // meets the wall at 40 different points within a step, and the report must not depend on
        // which.
        RigidBody& car = AddCar({0, 0, 0.007f * static_cast<float>(i)}, {0, 0, 14});
        loop.Steps(60);
        const Listener& told = *car.Host().Get<Listener>();
        EXPECT_EQ(told.begun, 1) << i;
        // The car brings 14 * 1500 = 21000 along z and the wall must take nearly all of it in the
        // first report. The sign is negative because the car is pushed back.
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
    // Two equal masses closing at 18 m/s need an impulse of 18 * 1500 / 2 = 13500 to reach a
    // common speed; nine tenths of it must be there.
    EXPECT_GT(glm::length(one.blow), 18 * 1500 / 2 * 0.9f);
}

TEST(Contacts, IgnoredPairsPassEvenWhileTheyOverlap) {
    PhysicsLoop loop;
    RigidBody& one = AddCar({0, 0, 0}, {});
    RigidBody& other = AddCar({0, 0, 3.9f}, {});
    const auto setIgnored = [&](bool ignored) {
        // Ignoring works by pairs of colliders, and each car has two, so four pairs have to be
        // set. The check below asks with the pair swapped.
        one.Host().Each<Collider>(
            [&](Collider& a) { other.Host().Each<Collider>([&](Collider& b) { Physics::SetIgnored(a, b, ignored); }); });
    };
    setIgnored(true);
    EXPECT_TRUE(Physics::Ignored(*other.Host().Get<Collider>(), *one.Host().Get<Collider>()));
    loop.Steps(20);
    EXPECT_LT(glm::length(one.Position()), 0.001f);

    setIgnored(false);
    loop.Steps(1);
    // The cars are 4.2 m long and 3.9 m apart, so they overlap by 0.3 m and one step must push
    // them. Once ignored again they must stop at once, with no speed left over from the push.
    EXPECT_GT(std::max(glm::length(one.Position()), glm::length(other.Position() - Vector3{0, 0, 3.9f})), 0.05f);
    const Vector3 apart = one.Position();
    setIgnored(true);
    loop.Steps(1);
    EXPECT_LT(glm::length(one.Position() - apart), 0.001f);
}

TEST(Contacts, LayersAndSwitchesKeepBodiesApart) {
    enum class By { Nothing, Layers, Excluded, Switch };
    for (const By by : {By::Nothing, By::Layers, By::Excluded, By::Switch}) {
        PhysicsLoop loop;
        BoxCollider& ground = AddBox("Ground", {0, -0.5f, 0}, {10, 1, 10});
        RigidBody& crate = AddBody("Crate", {0, 0.6f, 0}, Vector3(1), 20);
        crate.Host().layer = 9;
        if (by == By::Layers) Physics::SetLayersIgnored(9, 0, true);
        if (by == By::Excluded) ground.excludedLayers = 1 << 9;
        if (by == By::Switch) crate.collides = false;
        loop.Steps(50);
        EXPECT_EQ(crate.Position().y < 0, by != By::Nothing);
        Hit hit;
        // The ray still finds the ground in all four cases: these switches govern contacts, not
        // queries.
        EXPECT_TRUE(Physics::RayCast({{3, 1, 3}, -kUp}, 2, kAllLayers, hit));
        Physics::SetLayersIgnored(9, 0, false);
    }
}

TEST(Contacts, TriggersTellOfEachColliderOfOtherBodies) {
    PhysicsLoop loop;
    BoxCollider& gate = AddBox("Gate", {0, 0, 5}, {6, 6, 0.5f});
    gate.trigger = true;
    const Listener& told = gate.Host().Add<Listener>();
    AddBox("Wall", {0, 0, 5}, Vector3(1));  // both are fixed: nothing to tell
    RigidBody& car = AddCar({0, 1.5f, 0}, {0, 0, 10});
    Physics::SetIgnored(gate, *car.Host().Get<Collider>(), true);  // does not matter here
    // 26 steps of 0.2 m bring the car to z = 5.2. Its hull reached the gate at 2.65 and the cabin
    // at 3.95, and neither has left yet.
    loop.Steps(26);
    EXPECT_EQ(told.triggered, (std::vector<std::string>{"begin Car", "begin Cabin"}));
    car.Host().FindChild("Cabin")->Get<Collider>()->SetEnabled(false);
    loop.Steps(1);
    EXPECT_EQ(told.triggered.back(), "end Cabin");
    World::DestroyNow(&car.Host());
    loop.Steps(1);
    // Destroying the car adds no end event for its hull, so the count stays at three.
    EXPECT_EQ(told.triggered.size(), 3u);
    EXPECT_EQ(told.begun, 0);
}

TEST(Contacts, HandlersMayDestroyTheOther) {
    class Breaker : public Component {
    public:
        void OnCollisionBegin(const Collision& collision) override { World::DestroyNow(&collision.other); }
    };
    PhysicsLoop loop;
    AddBox("Ground", {0, -0.5f, 0}, {10, 1, 10});
    // Kept as Ref because the handler destroys bodies during the steps; a Ref can be asked
    // afterwards whether its body still exists.
    Ref<RigidBody> lower = &AddBody("Lower", {0, 0.5f, 0}, Vector3(1), 20), upper = &AddBody("Upper", {0, 2, 0}, Vector3(1), 20);
    upper->Host().Add<Breaker>();
    loop.Steps(100);
    EXPECT_FALSE(lower);
    EXPECT_FALSE(World::FindObject("Ground"));
    EXPECT_LT(upper->Position().y, -1);
}

TEST(Contacts, AContinuousBodyIsHeldUpOnlyByWhatCanStopIt) {
    enum class Met { Wall, IgnoredWall, Trigger, Can };
    for (const Met met : {Met::Wall, Met::IgnoredWall, Met::Trigger, Met::Can}) {
        PhysicsLoop loop;
        RigidBody& car = AddCar({}, {0, 0, 250});  // more than its length in a step
        car.continuous = true;
        BoxCollider& obstacle = AddBox("Obstacle", {0, 0, 7.5f}, {1, 1, 0.1f});
        obstacle.trigger = met == Met::Trigger;
        if (met == Met::IgnoredWall) obstacle.excludedLayers = kAllLayers;
        if (met == Met::Can) obstacle.Host().Add<RigidBody>().mass = 0.1f;
        loop.Steps(4);
        // The wall's face is at 7.45 and half the car is 2.1, which gives 5.35. In the other cases
        // four steps of 5 m lead to 20, though the light can still reports a contact.
        EXPECT_NEAR(car.Position().z, met == Met::Wall ? 5.35f : 20, 0.1f) << static_cast<int>(met);
        EXPECT_EQ(car.Host().Get<Listener>()->begun, met == Met::Wall || met == Met::Can);
    }
}
