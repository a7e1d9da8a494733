// AI drivers on a closed road, 1 km long: two straights and two bends of 80 m radius to the right.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>

#include "content/settings/Layers.h"
#include "content/vehicles/VehicleBuilder.h"
#include "engine/core/World.h"
#include "engine/math/Rotation.h"
#include "engine/navigation/NavigationArea.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/Collision.h"
#include "engine/physics/RigidBody.h"
#include "tests/support/TestWorld.h"
#include "vehicle/ai/ZELK_AI.h"
#include "vehicle/ai/ZELK_AIBrakeZone.h"
#include "vehicle/ai/ZELK_AIDynamicObstacleAvoidance.h"
#include "vehicle/ai/ZELK_AIWaypointsContainer.h"
#include "vehicle/ai/ZELK_Waypoint.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/car/ZELK_OtherAddons.h"
#include "vehicle/control/ZELK_Input.h"
#include "vehicle/drivetrain/ZELK_Axle.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;
using Behaviour = ZELK_AI::BehaviourType;

namespace {

constexpr float kRadius = 80, kStraight = 250;  // m
// 78 km/h are 21.7 m/s; squared and divided by the radius of 80 m, that is 5.9 m/s², or 0.6 g.
constexpr float kBendSpeed = 78;                // km/h, 0.6 g
// Half a lap is one straight and one bend, 250 m + 251.3 m, so the whole road is about 1003 m
// long.
constexpr float kHalf = kStraight + std::numbers::pi_v<float> * kRadius;

struct RoadPose {
    Vector3 position;
    float heading;  // degrees
};

// Works out the first half of the lap and gets the second by mirroring it through the origin and
// turning the heading by 180 degrees. At 0 m the road is at (-80, 0, -125), heading 0; at 680 m
// the rest is 178.7 m, which gives (-80, 0, 53.7) and, mirrored, (80, 0, -53.7), heading 180.
RoadPose OnRoad(float along) {
    along = std::fmod(along, 2 * kHalf);
    const float rest = along < kHalf ? along : along - kHalf, angle = std::max(0.0f, rest - kStraight) / kRadius;
    const Vector3 position(-kRadius * std::cos(angle), 0, std::min(rest, kStraight) - kStraight / 2 + kRadius * std::sin(angle));
    return along < kHalf ? RoadPose{position, glm::degrees(angle)} : RoadPose{-position, glm::degrees(angle) + 180};
}

// Distance from the middle of the road, to either side. Along the straights beyond is 0 and only x
// counts: x = -78 gives 2 m. Past their ends it is measured from the centre of the bend: (0, 0,
// 200) lies 75 m from it, so 5 m off the road.
float BesideRoad(Vector3 position) {
    const float beyond = std::max(0.0f, std::abs(position.z) - kStraight / 2);
    return std::abs(std::hypot(position.x, beyond) - kRadius);
}

class Drivers : public testing::Test {
protected:
    Drivers() {
        touches = 0;
        SceneObject& ground = World::Create("Navigation");
        // The area is filled in while its object is inactive, so that it comes to life with its
        // ground and bounds already set.
        ground.SetActive(false);
        auto& area = ground.Add<NavigationArea>();
        // Covers x up to 150 m and z up to 250 m to each side. The road needs 80 m and 205 m,
        // which leaves room to swerve.
        area.ground.boxes = {{.center = {0, -0.5f, 0}, .size = {300, 1, 500}}};
        area.bounds = {{}, {150, 5, 250}};
        ground.SetActive(true);

        SceneObject& path = World::Create("Path");
        // One waypoint every 20 m, so its index is the way divided by 20. The last, number 50 at
        // 1000 m, is less than 3 m short of the first.
        for (float along = 0; along < 2 * kHalf; along += 20) {
            // The marks start 10 m ahead of the bend, so the waypoint at 240 m already has the
            // bend's speed. A target speed of 0 on the straights sets no limit.
            const bool inBend = std::fmod(along, kHalf) > kStraight - 10;
            path.AddChild("Waypoint").Add<ZELK_Waypoint>().targetSpeed = inBend ? kBendSpeed : 0;
            path.Children().back()->SetPosition(OnRoad(along).position + kUp);
        }
        waypoints = &path.Add<ZELK_AIWaypointsContainer>();
        ZELK_Events::OnZELKCollisionEnter.Add(&CountTouch);
    }
    ~Drivers() { ZELK_Events::OnZELKCollisionEnter.Remove(&CountTouch); }

    // Puts a new car with an AI on the road, half a metre up so that it does not start inside the
    // ground. The behaviour is set on the instance before its first frame.
    static ZELK_AI& Start(Behaviour behaviour, RoadPose place) {
        content::VehicleSpec spec = content::Sedan();
        spec.ai = true;
        const ZELK_CarController& model = content::BuildVehicle(spec);
        ZELK_CarController& car = World::Instantiate(model, place.position + kUp * 0.5f, FromEuler({0, place.heading, 0}));
        car.OtherAddonsManager()->AI()->behaviour = behaviour;
        return *car.OtherAddonsManager()->AI();
    }
    static Vector3 PositionOf(ZELK_AI& driver) { return driver.CarController()->Host().Position(); }
    static float Distance(ZELK_AI& a, ZELK_AI& b) { return glm::distance(PositionOf(a), PositionOf(b)); }

    // Ground and walls have no rigid body, so they come with a null body and do not count as a
    // touch.
    static void CountTouch(ZELK_CarController&, const Collision& collision) { touches += collision.body != nullptr; }

    TestWorld world;
    ZELK_AIWaypointsContainer* waypoints;
    inline static int touches;  // of cars with each other
};

}

// Both behaviours drive one after the other in the same car, so the second takes over at full
// speed. More than 1300 m each is over a lap, which brings both bends into each run.
TEST_F(Drivers, KeepToTheRoadWhetherTheyRaceOrFollowIt) {
    ZELK_AI& driver = Start(Behaviour::RaceWaypoints, OnRoad(10));
    float way[2]{}, widest = 0;
    for (int run = 0; run < 2; ++run) {
        for (int step = 0; step < 3000; ++step) {
            world.Run(1);
            // The speed is in km/h, hence the 3.6 to get metres out of it.
            way[run] += driver.CarController()->speed / 3.6f * TestWorld::kStep;
            widest = std::max(widest, BesideRoad(PositionOf(driver)));
        }
        driver.behaviour = Behaviour::FollowWaypoints;
    }
    EXPECT_LT(widest, 1.5f);
    EXPECT_GT(std::min(way[0], way[1]), 1300);
    EXPECT_TRUE(TestWorld::log.empty()) << TestWorld::log.front();
}

// A look-ahead of 1e9 m would be about a million laps of this road. The search for the point to
// steer at has to end all the same, and the car has to get going.
TEST_F(Drivers, MayLookAheadWithoutEnd) {
    ZELK_AI& driver = Start(Behaviour::RaceWaypoints, OnRoad(10));
    driver.raceLookAhead = kNoLimit;
    driver.minLookAhead = 1e9f;
    world.RunSeconds(5);
    EXPECT_GT(driver.CarController()->speed, 30);
}

TEST_F(Drivers, SlowDownForZonesAndMarksAndStopAtTheEnd) {
    SceneObject& zone = World::Create("Brake Zone");
    // The zone is 60 m long and so covers the road from 100 m to 160 m. The check at 100 m catches
    // the car as it enters, still fast, and the one at 155 m shortly before it leaves.
    zone.SetPosition(OnRoad(130).position);
    zone.Add<BoxCollider>().size = {10, 6, 60};
    zone.Get<BoxCollider>()->trigger = true;
    zone.Add<ZELK_AIBrakeZone>().targetSpeed = 30;
    waypoints->waypoints[34]->targetSpeed = 40;  // at 680 m, on the second straight
    waypoints->waypoints.resize(35);             // and there the path ends

    ZELK_AI& driver = Start(Behaviour::RaceWaypoints, OnRoad(0));
    driver.stopAtEnd = true;
    // Drives on until the car is within 3 m of the place and returns its speed there. The calls
    // have to follow the order of the road, since a place already passed does not come again
    // before the path ends.
    const auto pass = [&](float along) {
        world.RunUntil([&] { return glm::distance(PositionOf(driver), OnRoad(along).position) < 3; });
        return driver.CarController()->speed;
    };
    EXPECT_GT(pass(100), 60);
    EXPECT_NEAR(pass(155), 30, 5);
    EXPECT_GT(pass(600), 60);
    EXPECT_LT(pass(670), 60);
    world.RunSeconds(20);
    EXPECT_NEAR(driver.CarController()->speed, 0, 1);
    EXPECT_LT(glm::distance(PositionOf(driver), OnRoad(680).position), driver.waypointReachThreshold);
}

TEST_F(Drivers, GetAwayFromAWall) {
    // The car stands across the road, heading -90, so it faces -x with the wall 4.5 m in front of
    // it. It cannot simply drive on to its next waypoint but has to free itself first.
    TestWorld::AddBox(OnRoad(100).position + Vector3(-5, 1, 0), {1, 2, 8});
    ZELK_AI& driver = Start(Behaviour::RaceWaypoints, {OnRoad(100).position, -90});
    EXPECT_LT(world.RunUntil([&] { return glm::distance(PositionOf(driver), OnRoad(200).position) < 5; }), 30);
}

TEST_F(Drivers, PassAParkedCar) {
    ZELK_AI& parked = Start(Behaviour::RaceWaypoints, OnRoad(200));
    // Switched off before a frame has run, so the car stays where it was put, in the middle of the
    // road.
    parked.SetEnabled(false);
    ZELK_AI& driver = Start(Behaviour::RaceWaypoints, OnRoad(10));
    EXPECT_LT(world.RunUntil([&] { return glm::distance(PositionOf(driver), OnRoad(400).position) < 5; }), 30);
    EXPECT_EQ(touches, 0);
}

TEST_F(Drivers, FollowATargetAndStopBehindIt) {
    ZELK_AI& leader = Start(Behaviour::FollowWaypoints, OnRoad(60));
    // Held back so that the follower, starting 50 m behind, is able to catch up.
    leader.maxThrottle = 0.4f;
    ZELK_AI& follower = Start(Behaviour::FollowTarget, OnRoad(10));
    follower.target = &leader.CarController()->Host();
    world.RunSeconds(40);
    EXPECT_LT(Distance(leader, follower), 40);
    leader.Stop();
    world.RunSeconds(20);
    EXPECT_NEAR(follower.CarController()->speed, 0, 1);
    EXPECT_LT(Distance(leader, follower), 16);
    EXPECT_EQ(touches, 0);
}

TEST_F(Drivers, ChaseAFleeingCarUntilTheyHitIt) {
    ZELK_AI& prey = Start(Behaviour::FollowWaypoints, OnRoad(60));
    prey.maxThrottle = 0.5f;
    ZELK_AI& hunter = Start(Behaviour::ChaseTarget, OnRoad(0));
    hunter.Host().Get<ZELK_AIDynamicObstacleAvoidance>()->SetEnabled(false);  // it would shy away from its prey, too
    hunter.target = &prey.CarController()->Host();
    EXPECT_LT(world.RunUntil([&] { return touches > 0; }), 40);
    // Measured between the origins of the cars, so even bumper to bumper they are a car's length
    // apart.
    EXPECT_LT(Distance(prey, hunter), 6);
}

TEST_F(Drivers, SteerToTheFreerSideOfWhatIsSuddenlyAhead) {
    ZELK_AI& driver = Start(Behaviour::RaceWaypoints, {{}, 0});
    // With the driver off, the avoidance is watched by itself: its steering is read, but the test
    // sets the speed. The car faces +z, so the places below are metres to its right and ahead.
    driver.SetEnabled(false);
    const auto& avoidance = *driver.Host().Get<ZELK_AIDynamicObstacleAvoidance>();
    SceneObject& box = TestWorld::AddBox({}, {1, 2, 1});
    box.layer = content::kObstacleLayer;
    const auto steeringWith = [&](Vector3 place, float speed) {
        box.SetPosition(PositionOf(driver) + place);
        driver.CarController()->Rigid()->SetVelocity({0, 0, speed});
        // One and a half intervals, so that at least one update falls after the box and the speed
        // were changed. The box is placed anew from the car each time, as the car rolls on
        // meanwhile.
        world.RunSeconds(1.5f * avoidance.poolUpdateInterval);
        return avoidance.steerInput;
    };
    // An obstacle to the right leaves more room on the left, which is negative steering; the
    // mirrored place must give the opposite sign.
    EXPECT_LT(steeringWith({0.7f, 0, 9}, 8), -0.2f);
    EXPECT_GT(steeringWith({-0.7f, 0, 9}, 8), 0.2f);
    EXPECT_GT(avoidance.brakeInput, 0);
    EXPECT_EQ(steeringWith({0.7f, 0, 9}, 0), 0);  // who stands needs no help
    EXPECT_EQ(steeringWith({9, 0, 9}, 8), 0);
    EXPECT_EQ(steeringWith({0, 0, -9}, 8), 0);

    auto& arm = box.AddChild("Arm").Add<BoxCollider>();  // high above, it makes a lamp post no wider
    arm.center = {0, 5, 0};
    arm.size = {8, 0.2f, 0.2f};
    // The box itself stands 4 m to the right, clear of the car, but its arm reaches from 0 to 8 m
    // and so over the car's way. Measured as one block with the arm, it would be in the way.
    EXPECT_EQ(steeringWith({4, 0, 9}, 8), 0);
}

TEST_F(Drivers, HoldStillWhereNoNavigationMeshIs) {
    // At x = 500 m the car still has ground under its wheels but is far outside the navigation
    // area, which ends at 150 m. The complaint must come once, not in every frame.
    ZELK_AI& driver = Start(Behaviour::RaceWaypoints, {{500, 0, 0}, 0});
    world.RunSeconds(3);
    EXPECT_NEAR(driver.CarController()->speed, 0, 0.5f);
    EXPECT_EQ(TestWorld::Logged("is not on a navigation mesh"), 1);
}

// An AI borrows the car: it changes settings for its own driving and gives them back when it is
// disabled. A preset applied in between must go into what is given back, not into the car at once.
TEST_F(Drivers, LeaveTheCarAsAPlayerExpectsIt) {
    ZELK_AI& driver = Start(Behaviour::RaceWaypoints, OnRoad(0));
    ZELK_CarController& car = *driver.CarController();
    world.RunSeconds(1);
    EXPECT_TRUE(car.externalControl);
    EXPECT_FALSE(car.Inputs()->counterSteering);
    const float quick = car.FrontAxle()->steerSpeed;

    ZELK_Settings::BehaviorType preset;  // chosen meanwhile: it waits for the player
    preset.counterSteering = true;
    // With equal bounds the steering speed comes out as exactly 3 whatever lies between them, so
    // it can be compared without tolerance afterwards.
    preset.steeringSpeedMinimum = preset.steeringSpeedMaximum = 3;
    driver.ApplyBehaviorToSavedDefaults(preset);
    EXPECT_EQ(car.FrontAxle()->steerSpeed, quick);

    driver.SetEnabled(false);
    EXPECT_FALSE(car.externalControl);
    EXPECT_FALSE(car.Inputs()->overridePlayerInputs);
    EXPECT_TRUE(car.Inputs()->counterSteering);
    EXPECT_EQ(car.FrontAxle()->steerSpeed, 3);
}
