// The sedan on real ground: standing, climbing, landing, sliding, crashing, and losing wheels.
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <limits>
#include <memory>

#include "content/vehicles/VehicleBuilder.h"
#include "engine/core/World.h"
#include "engine/math/Rotation.h"
#include "engine/physics/MeshCollider.h"
#include "engine/physics/RigidBody.h"
#include "engine/render/Mesh.h"
#include "tests/support/TestWorld.h"
#include "vehicle/drivetrain/ZELK_Axle.h"
#include "wheels/ZELK_WheelCollider.h"
#include "wheels/ZELK_WheelSolver.h"
#include "wheels/ZELK_WheelSolverWorld.h"

using namespace engine;

namespace {

constexpr float kWeight = 1500 * 9.81f;  // N

// A sedan with other wheels: front left, front right, rear left, rear right.
struct Car : TestDriver {
    // The base class is built before the members, so `car` exists when this reference is bound.
    RigidBody& body = *car.Rigid();
    std::array<Ref<ZELK_WheelCollider>, 4> wheels;

    // `change` is applied to the template before the driver gets it, so the altered settings hold
    // from the first step on.
    explicit Car(Vector3 position, const std::function<void(ZELK_WheelCollider&)>& change = {}) : TestDriver(Template(change), position) {
        std::ranges::copy(car.AllWheelColliders(), wheels.begin());
    }
    static const ZELK_CarController& Template(const std::function<void(ZELK_WheelCollider&)>& change) {
        content::VehicleSpec spec = content::Sedan();
        spec.downForce = 0;  // the wheels carry the weight and nothing else
        ZELK_CarController& car = content::BuildVehicle(spec);
        // An empty std::function throws when called, hence the test. Inactive colliders are
        // included so that the change does not depend on whether the built vehicle is active.
        if (change) car.Host().Each<ZELK_WheelCollider>(change, Inactive::Include);
        return car;
    }

    int GroundedWheels() const {
        return static_cast<int>(std::ranges::count_if(wheels, [](const auto& wheel) { return wheel->IsGrounded(); }));
    }
    float SuspensionForce() const {  // N
        float force = 0;
        for (const auto& wheel : wheels) force += wheel->SuspensionForceN();
        return force;
    }
    float Tilt() const { return AngleBetween(car.Host().Up(), kUp); }  // degrees

    // The order matters: the wheels are reset after the body has its speed, so that they take up
    // the matching spin. With their old spin they would skid and brake the car. The pressed clutch
    // keeps the engine from dragging on them, and it stays pressed until a test changes it.
    void Launch(float speed) {  // m/s, out of gear
        inputs->clutchInput = 1;
        body.SetVelocity({0, 0, speed});
        for (const auto& wheel : wheels) wheel->ResetWheelState();
    }
};

std::vector<content::VehicleSpec> Vehicles() {
    std::vector<content::VehicleSpec> specs;
    for (const content::VehicleModel& model : content::kVehicles) specs.push_back(model.spec());
    return specs;
}

// A road mesh with quads of that size, at heights above the ground.
void AddRoad(float length, float cell, const std::function<float(float, float)>& height) {
    constexpr float kHalfWidth = 15;
    // Both counts round down, so the road can end a little short: with cells of 0.7 m, 42 of them
    // reach from -15 to 14.4 m across.
    const int across = static_cast<int>(2 * kHalfWidth / cell), along = static_cast<int>(length / cell);
    std::vector<Vector3> positions;
    std::vector<std::uint32_t> corners;
    for (int k = 0; k <= along; ++k)
        for (int i = 0; i <= across; ++i) {
            const float x = static_cast<float>(i) * cell - kHalfWidth, z = static_cast<float>(k) * cell - 10;
            positions.emplace_back(x, height(x, z), z);
            // The last column and the last row have points but start no quad, as their neighbours
            // do not exist.
            if (i == across || k == along) continue;
            // Points lie row by row, `across + 1` to a row, so b is the next one in x and c the
            // next one in z. Both triangles are wound alike, with (c - a) x (b - a) pointing up.
            const std::uint32_t a = k * (across + 1) + i, b = a + 1, c = a + across + 1;
            corners.insert(corners.end(), {a, c, b, b, c, c + 1});
        }
    auto mesh = std::make_shared<Mesh>();
    mesh->SetPositions(positions);
    mesh->SetTriangles(corners);
    auto& road = World::Create("Road").Add<MeshCollider>();
    road.mesh = mesh;
    road.material = content::MaterialOf(content::Ground::Asphalt);
}

}

TEST(WheelSolver, CarRestsAtItsTargetPositionWithEverySpring) {
    TestWorld world;
    for (int i = 0; const float spring : {12000.0f, 32000.0f, 120000.0f}) {
        // The cars stand at x = 5, 10 and 15, clear of each other in the one world they share.
        Car car({5 * static_cast<float>(++i), 0.6f, 1}, [&](ZELK_WheelCollider& wheel) { wheel.wheelSettings.spring = spring; });
        world.RunSeconds(10);
        // The rest position must not depend on the stiffness. A quarter of the weight, 3679 N,
        // would squeeze a plain spring of 12000 N/m by 0.31 m and one of 120000 N/m by 0.03 m.
        for (const auto& wheel : car.wheels) EXPECT_NEAR(wheel->SuspensionTravel01(), 0.4f, 0.01f);
        EXPECT_NEAR(car.SuspensionForce(), kWeight, 30);
        EXPECT_LT(glm::length(car.body.Velocity()), 1e-3f);
    }
}

TEST(WheelSolver, ParkedCarNeitherCreepsNorTrembles) {
    for (const float slope : {0.0f, 4.0f}) {
        TestWorld world;
        const Quaternion tilt = TurnAbout(kRight, -slope);
        TestWorld::AddBox({0, 5, 0}, {50, 1, 50}, tilt);
        // The top of the box is at 5.5 m in its middle. The sine adds what the slope rises over a
        // metre, 0.07 m at 4 degrees, so the car starts just above the surface.
        Car car({1, 6 + std::sin(glm::radians(slope)), 0});
        car.inputs->handbrakeInput = 1;
        world.RunSeconds(5);

        const Vector3 start = car.Position();
        float fastest = 0;
        // Speed is looked at after every single step, since a car that trembles on the spot would
        // pass a comparison of start and end alone.
        for (int i = 0; i < 3000; ++i) {
            world.Run(1);
            fastest = std::max(fastest, glm::length(car.body.Velocity()));
        }
        EXPECT_LT(glm::distance(car.Position(), start), 0.003f) << slope;
        EXPECT_LT(fastest, 0.002f) << slope;
    }
}

TEST(WheelSolver, ParkedCarHoldsAgainstAPush) {
    TestWorld world;
    Car car({1, 0.45f, 1});
    car.inputs->handbrakeInput = 1;
    world.RunSeconds(2);
    const Vector3 start = car.Position();
    for (int i = 0; i < 1500; ++i) {
        // 4000 N is 0.27 of the car's weight. The push is given anew before each step, so it lasts
        // for the whole run.
        car.body.AddForce({0, 0, 4000});
        world.Run(1);
    }
    EXPECT_LT(glm::distance(car.Position(), start), 0.05f);
}

TEST(WheelSolver, AFastCarThatIsSetDownAtRestStaysThere) {
    TestWorld world;
    Car car({1, 0.45f, 1});
    world.RunSeconds(1);
    car.Launch(30);
    world.Run(10);
    const Vector3 place{20, car.Position().y, -20};
    // No ResetWheelState here: the wheels have been rolling at 30 m/s, and the solver itself has
    // to notice that the car was moved and stopped. Spin that was left over would carry it away
    // from `place`. Keeping the height avoids a drop.
    car.car.Host().SetPosition(place);
    car.body.SetVelocity({});
    car.body.SetAngularVelocity({});
    world.RunSeconds(2);
    EXPECT_LT(glm::distance(car.Position(), place), 0.2f);
}

TEST(WheelSolver, ClimbsALowKerbAndStopsAtAHighOne) {
    for (const float kerb : {0.1f, 0.2f, 0.3f}) {  // the nose passes above the second one
        TestWorld world;
        TestWorld::AddBox({0, kerb / 2, 20}, {100, kerb, 20});  // from 10 m on
        Car car({1, 0.5f, 1});
        car.inputs->throttleInput = 0.4f;
        float tilt = 0;
        for (int i = 0; i < 300; ++i) {
            world.Run(1);
            tilt = std::max(tilt, car.Tilt());
        }
        EXPECT_LT(tilt, 10) << kerb;
        if (kerb < 0.15f) EXPECT_GT(car.Position().z, 13);
        else EXPECT_LT(car.Position().z, 10 - 1.375f) << kerb;
        // The lowest kerb is climbed, and at the highest the nose hits before the tyre does.
        // Between them the tyre itself stops the car, and that alone counts as a wall.
        EXPECT_EQ(car.wheels[0]->IsWallContact(), kerb == 0.2f);
    }
}

TEST(WheelSolver, LandsSoftlyAfterADrop) {
    TestWorld world;
    Car car({1, 2.5f, 1});
    // Falling the 2 m to ride height takes about 0.65 s, so the car has touched down by now and
    // `highest` below measures the rebound, not the drop.
    world.RunSeconds(0.8f);
    float highest = 0, lowest = 9;
    for (int i = 0; i < 250; ++i) {
        world.Run(1);
        highest = std::max(highest, car.Position().y);
        lowest = std::min(lowest, car.Position().y);
    }
    EXPECT_LT(highest, 0.8f);
    EXPECT_GT(lowest, 0.2f);
    EXPECT_LT(car.Tilt(), 1);
    EXPECT_EQ(car.GroundedWheels(), 4);
}

TEST(WheelSolver, DoesNotFeelSeamsBetweenTriangles) {
    TestWorld world;
    AddRoad(400, 0.7f, [](float, float) { return 1.0f; });
    Car car({1, 1.45f, 1});
    world.RunSeconds(3);
    car.Launch(30);
    world.RunSeconds(2);
    // `least` starts at the full weight and not at a huge value, so a load that stays above the
    // weight counts as a deviation too. The spread may reach 147 N.
    float least = kWeight, most = 0;
    for (int i = 0; i < 250; ++i) {
        world.Run(1);
        least = std::min(least, car.SuspensionForce());
        most = std::max(most, car.SuspensionForce());
    }
    EXPECT_LT(most - least, 0.01f * kWeight);
}

TEST(WheelSolver, KeepsTheRoadAtHighSpeedOverARoughMesh) {
    TestWorld world;
    AddRoad(600, 1, [](float x, float z) { return 1 + 0.03f * std::sin(x * 1.7f) * std::sin(z * 0.6f) + 0.01f * std::sin(z * 2.9f); });
    Car car({1, 1.5f, 1});
    world.RunSeconds(3);
    car.Launch(200 / 3.6f);
    int grounded = 0, steps = 0;
    // The road ends at 590 m, so the car is still on it at 500. The cap on steps ends the loop if
    // the car never gets there, and the last check then fails.
    for (; car.Position().z < 500 && steps < 1000; ++steps) {
        world.Run(1);
        grounded += car.GroundedWheels();
    }
    // `grounded` gains up to 4 per step, so this asks for nine tenths of all wheel contacts.
    EXPECT_GT(grounded, 0.9f * 4 * static_cast<float>(steps));
    EXPECT_LT(car.Tilt(), 5);
    EXPECT_LT(steps, 600);
}

TEST(WheelSolver, BrakesAndCornersWithTheGripOfItsTyres) {
    TestWorld world;
    Car car({1, 0.5f, 1});
    car.inputs->throttleInput = 1;
    world.RunUntil([&] { return car.Speed() >= 100; });
    car.inputs->throttleInput = 0;
    car.inputs->brakeInput = 1;
    const float start = car.Position().z;
    // The loop ends just before standstill, because a brake that is held on would make the car
    // reverse.
    world.RunUntil([&] { return car.Speed() < 0.5f; });
    // From 100 km/h, 27.8² / (2 * 41) gives 9.4 m/s², or 0.96 g.
    EXPECT_NEAR(car.Position().z - start, 41, 3);

    car.inputs->brakeInput = 0;
    car.inputs->throttleInput = 0.6f;
    world.RunUntil([&] { return car.Speed() >= 60; });
    car.inputs->steerInput = 1;
    // The car needs this time to settle into the turn before its sideways acceleration means
    // anything.
    world.RunSeconds(2);
    EXPECT_GT(car.body.AngularVelocity().y, 0);  // to the right
    EXPECT_NEAR(car.LateralG(), 0.9f, 0.15f);
}

TEST(WheelSolver, PushesACrateAndFeelsIt) {
    TestWorld world;
    // The crate is 0.78 m to the right of the car's middle, in the track of the right wheels, and
    // its near face is at z = 4.6.
    RigidBody& crate = TestWorld::AddBox({1.78f, 0.4f, 5}, {0.3f, 0.8f, 0.8f}).Add<RigidBody>();
    crate.mass = 100;
    Car car({1, 0.45f, 0});
    world.RunSeconds(1);
    car.Launch(5);
    world.RunSeconds(1);
    EXPECT_GT(crate.Position().z, 5.3f);
    // The crate has to cost the car speed. If both moved on together, 1500 kg at 5 m/s would
    // become 1600 kg at 4.7 m/s.
    EXPECT_LT(car.Speed(), 4.9f * 3.6f);
}

TEST(WheelSolver, NoSettingsMakeThePoseInfinite) {
    constexpr float kNan = std::numeric_limits<float>::quiet_NaN(), kInfinity = std::numeric_limits<float>::infinity();
    const std::function<void(ZELK_WheelCollider&)> absurd[]{
        [](auto& wheel) { wheel.wheelSettings.radius = 0; },
        [](auto& wheel) { wheel.wheelSettings.radius = kNan; },
        [](auto& wheel) { wheel.wheelSettings.suspensionDistance = 0; },
        [](auto& wheel) { wheel.wheelSettings.spring = wheel.wheelSettings.damper = 1e9f; },
        [](auto& wheel) { wheel.wheelSettings.mass = 1000; },
        [](auto& wheel) { wheel.grip = 100; },
        [](auto& wheel) {
            wheel.wheelSettings.center = {kInfinity, 0, 0};
        },
        [](auto& wheel) { wheel.wheelSettings.targetPosition = wheel.camber = kNan, wheel.toe = kInfinity; },
        [](auto& wheel) {
            wheel.wheelData.tire.peakSlipRatio = 0, wheel.wheelData.contactPatchWidth = kNan, wheel.wheelData.maxStepHeight = -1;
        },
    };
    for (const auto& change : absurd) {
        // The index of the case names it in a failure. This works because `change` is a reference
        // into the array; a copy would have an unrelated address.
        SCOPED_TRACE(&change - absurd);
        TestWorld world;
        Car car({1, 0.45f, 1}, change);
        car.inputs->throttleInput = 1;
        world.RunSeconds(3);
        car.inputs->brakeInput = car.inputs->steerInput = 1;
        world.RunSeconds(1);
        EXPECT_TRUE(Finite(car.body.Position()) && Finite(car.body.Rotation()) && Finite(car.body.Velocity()));
        // Finite is not enough: a car that was flung away would pass the check above.
        EXPECT_LT(glm::length(car.Position()), 100);
    }
}

TEST(WheelSolver, GoesOnWithTheWheelsThatAreLeft) {
    TestWorld world;
    Car first({1, 0.45f, 1}), second({8, 0.45f, 1});
    world.RunSeconds(2);

    // Two ways to lose a wheel: here the whole object goes, so `first.wheels[1]` is not touched
    // again, while the detached collider below stays and can be repaired.
    World::Destroy(&first.wheels[1]->Host());
    second.wheels[0]->DetachWheel();
    world.RunSeconds(2);
    // A car with a missing wheel keeps its place in the solver's world.
    EXPECT_EQ(ZELK_WheelSolverWorld::Count(), 2);
    EXPECT_GT(ZELK_WheelSolverWorld::AllocatedNativeBytes(), 0u);
    EXPECT_TRUE(first.wheels[0]->IsGrounded() && first.wheels[3]->IsGrounded());

    // A lost wheel hangs where it would, not at the origin of the world, and comes back there.
    EXPECT_FALSE(second.wheels[0]->IsGrounded());
    EXPECT_LT(glm::distance(second.wheels[0]->published.hub, second.wheels[0]->Host().Position()), 0.3f);
    EXPECT_EQ(second.wheels[0]->PruneDetachedDebris(), 1);
    second.wheels[0]->OnRepair();
    world.RunSeconds(2);
    EXPECT_EQ(second.GroundedWheels(), 4);

    World::Destroy(&first.car.Host());
    World::Destroy(&second.car.Host());
    // The solver's world gets some steps to drop both cars before the counts are read. Zero bytes
    // means that the native memory went with them.
    world.RunSeconds(0.1f);
    EXPECT_EQ(ZELK_WheelSolverWorld::Count(), 0);
    EXPECT_EQ(ZELK_WheelSolverWorld::AllocatedNativeBytes(), 0u);
}

TEST(WheelSolver, ACarThatLostAWheelStandsAndDrives) {
    for (const content::VehicleSpec& spec : Vehicles())
        for (const bool front : {true, false}) {
            SCOPED_TRACE(spec.name + (front ? ", a front wheel" : ", a rear wheel"));
            TestWorld world;
            TestDriver driver(spec, {0, spec.originHeight, 0});
            world.RunSeconds(1);
            const auto& wheels = driver.car.AllWheelColliders();
            (front ? wheels.front() : wheels.back())->DetachWheel();
            world.RunSeconds(2);
            // The start is taken after 2 s, so that sagging onto the remaining wheels does not
            // count as creeping.
            const Vector3 start = driver.Position();
            world.RunSeconds(10);
            EXPECT_LT(glm::distance(driver.Position(), start), 0.3f);

            driver.inputs->throttleInput = 1;
            world.RunSeconds(3);
            EXPECT_GT(driver.Speed(), 8);
            *driver.inputs = {.brakeInput = 1};  // stops, then reverses
            // The brake has to stay on through the stop, as it is what selects reverse afterwards.
            // Speed is in km/h and negative when the car goes backwards.
            world.RunUntil([&] { return driver.Speed() < 1; });
            world.RunSeconds(3);
            EXPECT_LT(driver.Speed(), -3);
        }
}

TEST(WheelSolver, ACarWithOneEndRaisedStands) {
    for (const content::VehicleSpec& spec : Vehicles())
        for (const bool front : {true, false}) {
            TestWorld world;
            TestDriver driver(spec, {0, spec.originHeight, 0});
            for (ZELK_WheelCollider* wheel : (front ? driver.car.FrontAxle() : driver.car.RearAxle())->Wheels()) {
                // Long travel with a low target position lets this end stand higher than the other
                // one.
                wheel->SetSuspensionDistance(0.4f);
                wheel->SetSuspensionTargetPosition(0.1f);
            }
            world.RunSeconds(4);
            const Vector3 start = driver.Position();
            world.RunSeconds(5);
            // Proves that the end really was raised; otherwise the check for standing still would
            // show nothing new.
            EXPECT_GT(AngleBetween(driver.car.Host().Up(), kUp), 2);
            EXPECT_LT(glm::distance(driver.Position(), start), 0.1f) << spec.name << front;
        }
}

TEST(WheelSolver, FlatTyreSinksAndComesBack) {
    TestWorld world;
    Car car({1, 0.45f, 1});
    ZELK_WheelCollider& wheel = *car.wheels[2];
    wheel.Deflate(2);
    world.RunSeconds(1);
    EXPECT_NEAR(wheel.Radius(), 0.32f * 0.9f, 0.005f);
    EXPECT_NEAR(wheel.solverMuLateral, 0.625f, 0.02f);
    // The fitted radius keeps the size of the sound tyre while the rolling radius shrinks to 0.288
    // m, which is how Inflate can restore it exactly.
    EXPECT_FLOAT_EQ(wheel.FittedRadius(), 0.32f);
    wheel.Inflate();
    world.RunSeconds(2);
    EXPECT_FLOAT_EQ(wheel.Radius(), 0.32f);
    EXPECT_FALSE(wheel.deflated);
}

TEST(WheelSolver, AWheelThatIsResetRollsWithItsCar) {
    TestWorld world;
    Car car({1, 0.45f, 1});
    world.RunSeconds(1);
    car.Launch(20);
    world.Run(1);
    for (const auto& wheel : car.wheels) EXPECT_NEAR(wheel->published.omega * wheel->Radius(), 20, 0.2f);

    // Switching the solver off and on must not leave the wheels at rest under a moving car: they
    // have to turn at 20 / 0.32 = 62.5 rad/s again after one step.
    car.car.WheelSolver()->SetEnabled(false);
    car.car.WheelSolver()->SetEnabled(true);
    world.Run(1);
    for (const auto& wheel : car.wheels) EXPECT_NEAR(wheel->published.omega * wheel->Radius(), 20, 0.2f);
}

TEST(WheelSolver, ALostWheelRollsOn) {
    TestWorld world;
    Car car({1, 0.45f, 1});
    world.RunSeconds(1);
    car.Launch(20);
    world.Run(5);
    car.wheels[0]->DetachWheel();
    // `at` throws if detaching left no debris, instead of reading past the end.
    const RigidBody& loose = *car.wheels[0]->detachedDebris.at(0)->Get<RigidBody>();
    EXPECT_EQ(loose.mass, car.wheels[0]->WheelMass());
    world.Run(2);
    EXPECT_NEAR(loose.Velocity().z, 20, 2);
    // Positive spin about x rolls towards +z, so the loose wheel has to keep both its speed and
    // the 62.5 rad/s that belong to it.
    EXPECT_NEAR(loose.AngularVelocity().x * 0.32f, 20, 3);
}

TEST(WheelSolver, AntiRollBarsKeepTheBodyMoreUpright) {
    const auto roll = [](float barForce) {
        TestWorld world;
        Car car({1, 0.45f, 1}, [=](ZELK_WheelCollider& wheel) { wheel.connectedAxle->antirollForce = barForce; });
        world.RunSeconds(1);
        car.Launch(15);
        car.inputs->steerInput = 0.3f;
        world.RunSeconds(2);
        // Roll per g, because the bars can also change how hard the car corners. Tilt alone would
        // mix up the two effects.
        return car.Tilt() / car.LateralG();
    };
    EXPECT_LT(roll(8000), 0.6f * roll(0));
}

TEST(WheelSolver, SlidesFurtherSidewaysOnSlipperyGround) {
    const auto slide = [](float grip) {
        TestWorld world;
        Car car({1, 0.45f, 1}, [=](ZELK_WheelCollider& wheel) { wheel.grip = grip; });
        world.RunSeconds(1);
        car.body.SetVelocity({5, 0, 0});
        world.RunSeconds(3);
        return car.Position().x - 1;
    };
    // Sliding distance goes with v² / (2 * grip * g), so a fifth of the grip gives about five
    // times the distance. Asking for three leaves room for what the suspension does.
    EXPECT_GT(slide(0.2f), 3 * slide(1));
}

TEST(WheelSolver, AWheelThatStartsInsideTheGroundCarriesItsCorner) {
    TestWorld world;
    // The box reaches from the ground to 0.25 m right below the front right hub, so the tyre
    // overlaps it from the start and no sweep can find it from outside.
    TestWorld::AddBox({0.78f, 0.125f, 1.375f}, {0.3f, 0.25f, 0.7f});  // within the wheel arch
    Car car({0, 0.45f, 0});
    world.Run(2);
    EXPECT_TRUE(car.wheels[1]->IsBottomed());
    EXPECT_GT(car.wheels[1]->SuspensionForceN(), kWeight / 4);
}

// In a gutter all its spheres touch the steep side first, which does not carry a wheel that was pressed to a wall.
TEST(WheelSolver, AWheelAtAWallStandsOnTheGroundOfAGutter) {
    TestWorld world;
    Car car({0, 20, 0});
    // A kinematic body stays where it is, so `lowest` remains valid while boxes are put in around
    // the wheel. The two steps let the strut hang out fully, which the next line counts on.
    car.body.kinematic = true;
    world.Run(2);
    const ZELK_WheelCollider& wheel = *car.wheels[0];
    const Vector3 lowest = wheel.HubPosition() + kUp * (wheel.SuspensionDistance() - wheel.Radius());  // when fully compressed
    const auto addSide = [&](float degrees, float height) {  // m above that, where it stops the middle sphere
        const Quaternion slope = TurnAbout(kForward, degrees);
        const float radius = wheel.wheelData.contactPatchWidth / 2;
        // The middle sphere is centred `height + radius` above `lowest`. Going back from there
        // along the face's normal by `radius` gives the point of contact, and by another 0.5, half
        // the box, its centre.
        TestWorld::AddBox(lowest + kUp * (height + radius) - slope * kUp * (radius + 0.5f), {1, 1, 2}, slope);
    };

    addSide(80, 0.01f);
    world.Run(1);
    // At 80 degrees the normal's upward part is cos 80 = 0.17, too steep to carry the wheel.
    EXPECT_TRUE(wheel.IsWallContact() && !wheel.IsGrounded());

    addSide(72, 0.035f);
    // Its top is 0.02 m above `lowest`, under the 0.035 m of the side, so a wheel that comes down
    // meets the side first. The step's top is at 0.13 m and it begins 0.22 m ahead.
    TestWorld::AddBox(lowest - kUp * 0.08f, {0.4f, 0.2f, 2});                   // the ground
    TestWorld::AddBox(lowest + Vector3(0, 0.06f, 0.47f), {0.4f, 0.14f, 0.5f});  // a step ahead
    world.Run(1);
    EXPECT_TRUE(wheel.IsGrounded());
    // The new side would give cos 72 = 0.31, so a value above 0.9 shows that the wheel stands on
    // the flat ground.
    EXPECT_GT(wheel.ContactNormal().y, 0.9f);
}

TEST(WheelSolver, ACarDrivesTheSameBitForBitWhileAnotherComesAndGoes) {
    const auto drive = [](bool visited) {
        TestWorld world;
        Car car({1, 0.45f, 1});
        car.inputs->throttleInput = 1;
        car.inputs->steerInput = 0.5f;
        world.RunSeconds(1);
        // 500 m away the visitor cannot touch the car, so a difference could come only from
        // sharing the solver. It arrives and leaves in mid-drive, which changes the set of cars
        // twice.
        SceneObject* visitor = visited ? &World::Instantiate(Car::Template({}), {500, 0.45f, 0}).Host() : nullptr;
        world.RunSeconds(1);
        World::Destroy(visitor);
        world.RunSeconds(1);
        return std::pair(car.body.Position(), car.body.Velocity());
    };
    // Exact equality is meant. A tolerance would hide a change in the order of calculation, which
    // shows first in the last bits.
    EXPECT_EQ(drive(true), drive(false));
}

TEST(WheelSolver, EveryVehicleMovesOffWithALightFoot) {
    for (const content::VehicleSpec& spec : Vehicles()) {
        TestWorld world;
        TestDriver driver(spec, {0, spec.originHeight, 0});
        driver.inputs->throttleInput = 0.16f;  // just above idle, where the engine gives least
        world.RunSeconds(4);
        // In km/h: the vehicle has to move off, however slowly, and not stall or stand against its
        // own resistance.
        EXPECT_GT(driver.Speed(), 0.5f) << spec.name;
    }
}
