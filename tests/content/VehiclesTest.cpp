// Every vehicle that the program offers: complete, at rest where it was built to rest, and as fast as it should be.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "content/vehicles/VehicleBuilder.h"
#include "engine/core/World.h"
#include "engine/math/Rotation.h"
#include "engine/physics/RigidBody.h"
#include "engine/render/MeshVisual.h"
#include "tests/support/TestWorld.h"
#include "vehicle/ai/ZELK_AI.h"
#include "vehicle/car/ZELK_OtherAddons.h"
#include "vehicle/drivetrain/ZELK_Axle.h"
#include "vehicle/settings/ZELK_DemoVehicles.h"
#include "vehicle/settings/ZELK_PrototypeContent.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;

TEST(Vehicles, StandInTheRegistriesInTheOrderOfTheMenus) {
    TestWorld world;
    std::vector<std::string> names;
    for (const auto& vehicle : ZELK_DemoVehicles::Instance()->vehicles)
        names.push_back(ZELK_DemoVehicles::GetDisplayName(vehicle->Host().name));
    EXPECT_EQ(names, (std::vector<std::string>{"Sedan", "Minibus", "Sports Coupe", "Compact SUV", "Recovery Truck 6x6", "Police Car"}));
    // Both registries have to begin with the same vehicle, so that the first choice means the same
    // in either.
    EXPECT_EQ(ZELK_PrototypeContent::Instance()->vehicles.front(), ZELK_DemoVehicles::Instance()->vehicles.front());
}

TEST(Vehicles, AreCompleteAndRest) {
    for (const content::VehicleModel& model : content::kVehicles) {
        const content::VehicleSpec spec = model.spec();
        TestWorld world;
        // Starts 5 cm above its resting height, so the car has to drop and settle by itself
        // instead of being placed at the right answer.
        TestDriver driver(spec, {20, spec.originHeight + 0.05f, 0});
        ZELK_CarController& car = driver.car;
        world.RunSeconds(3);

        EXPECT_TRUE(TestWorld::log.empty()) << spec.name << ": " << TestWorld::log.front();
        EXPECT_NEAR(driver.Position().y, spec.originHeight, 0.005f) << spec.name;
        // The right height alone could be a moment in a bounce; hardly any speed shows that the
        // car really rests.
        EXPECT_LT(glm::length(car.Rigid()->Velocity()), 0.005f) << spec.name;
        // Two wheels to an axle, so a spec with three axles must give six.
        EXPECT_EQ(car.AllWheelColliders().size(), 2 * spec.axles.size());
        EXPECT_FALSE(car.PoweredAxles().empty()) << spec.name;
        // The origin has to lie between the axles, with the front one ahead of it and the rear one
        // behind.
        EXPECT_GT(car.FrontAxle()->leftWheelCollider->Host().LocalPosition().z, 0);
        EXPECT_LT(car.RearAxle()->leftWheelCollider->Host().LocalPosition().z, 0);
        EXPECT_TRUE(car.Engine() && car.Clutch() && car.Gearbox() && car.Inputs() && car.Stability() && car.AeroDynamics());
        ZELK_OtherAddons* const addons = car.OtherAddonsManager();
        EXPECT_TRUE(addons->Nos() && addons->FuelTank() && addons->Limiter() && addons->ExteriorCameras());
        // A vehicle that is offered to the player must not come with a driver of its own.
        EXPECT_FALSE(addons->AI());
    }
}

TEST(Vehicles, AreAsFastAsTheyShouldBe) {
    const struct {
        content::VehicleSpec spec;
        float speed, seconds, top;  // km/h, s to that speed, km/h
    } cases[] = {
        {content::Coupe(), 100, 7.2f, 229},
        {content::OffRoader(), 100, 9.9f, 180},
        {content::Minibus(), 60, 6.5f, 148},
        {content::RecoveryTruck(), 60, 10.2f, 110},
    };
    for (const auto& [spec, speed, seconds, top] : cases) {
        TestWorld world;
        // Starts far back on the road, since more than a minute at full throttle takes the coupe
        // over 4 km.
        TestDriver driver(spec, {20, spec.originHeight, -2900});
        world.RunSeconds(1);
        driver.inputs->throttleInput = 1;
        // The leeway grows with the time: 5 percent of 7.2 s is 0.36 s for the coupe, of 10.2 s
        // about half a second for the truck.
        EXPECT_NEAR(world.RunUntil([&, speed = speed] { return driver.Speed() >= speed; }), seconds, 0.05f * seconds) << spec.name;
        world.RunSeconds(70);
        // The top speed has 3 percent of leeway, about 7 km/h for the coupe.
        EXPECT_NEAR(driver.Speed(), top, 0.03f * top) << spec.name;
    }
}

// A heavy and a tall one must not fall over when the driver swerves.
TEST(Vehicles, SwerveWithoutFallingOver) {
    for (const content::VehicleModel& model : content::kVehicles) {
        const content::VehicleSpec spec = model.spec();
        TestWorld world;
        TestDriver driver(spec, {20, spec.originHeight, 0});
        driver.inputs->throttleInput = 1;
        world.RunUntil([&] { return driver.Speed() >= 80; });
        float roll = 0;
        // Full lock from side to side, 0.9 s each way, so that each swing adds to the lean left by
        // the one before. The throttle stays open throughout.
        for (const float steer : {-1.0f, 1.0f, -1.0f, 0.0f}) {
            driver.inputs->steerInput = steer;
            // Keeps the largest lean of the whole manoeuvre. The angle is wrapped so that a lean
            // of 1 degree to the other side does not read as 359.
            world.RunUntil([&] { return roll = std::max(roll, std::abs(Wrap180(ToEuler(driver.car.Host().Rotation()).z))), false; }, 0.9f);
        }
        EXPECT_LT(roll, 8) << spec.name;
        // A car that spun to a halt would also have stayed upright, so it must still be moving
        // well.
        EXPECT_GT(driver.Speed(), 40) << spec.name;
    }
}

// Wheels do not collide sideways, so a post could get between wheel and bumper.
TEST(Vehicles, GetAwayFromAPostThatTheySlidInto) {
    for (const content::VehicleSpec& spec :
         {content::Sedan(), content::Coupe(), content::OffRoader(), content::Minibus(), content::RecoveryTruck()}) {
        TestWorld world;
        TestDriver driver(spec, {0, spec.originHeight, 0});
        // A post 12 cm thick, beside the front axle on the right, where it can slip in next to the
        // wheel.
        TestWorld::AddBox({1.4f, 1, spec.axles.front().z}, {0.12f, 3, 0.12f});
        // Thrown sideways at the post at 7 m/s, with the handbrake holding the wheels for two
        // seconds.
        driver.car.Rigid()->SetVelocity({7, 0, 0});
        driver.inputs->handbrakeInput = 1;
        world.RunSeconds(2);
        driver.inputs->handbrakeInput = 0;

        const Vector3 caught = driver.Position();
        const auto away = [&] { return glm::distance(driver.Position(), caught) > 4; };
        driver.inputs->throttleInput = 1;
        // Driving off forwards is enough. A result below the limit of 4 s means that the car got
        // away; at the limit it is still caught and has to try backwards.
        if (world.RunUntil(away, 4) < 4) continue;
        driver.inputs->throttleInput = 0;
        // The brake pedal drives a standing car backwards.
        driver.inputs->brakeInput = 1;
        EXPECT_LT(world.RunUntil(away, 6), 6) << spec.name;
    }
}

TEST(Vehicles, HaveBodiesThatAPhoneCanDraw) {
    TestWorld world;
    for (const auto& vehicle : ZELK_DemoVehicles::Instance()->vehicles) {
        std::size_t triangles = 0;
        Bounds bounds;
        vehicle->Host().Each<MeshVisual>(
            [&](const MeshVisual& visual) {
                // Three indices make one triangle, summed over all parts of all meshes, inactive
                // ones included.
                for (int part = 0; part < visual.mesh->SubmeshCount(); ++part) triangles += visual.mesh->Triangles(part).size() / 3;
                // A failed ASSERT leaves only this lambda, so the rest of this mesh is skipped and
                // the next one is still checked.
                for (const Vector3& normal : visual.mesh->Normals()) ASSERT_NEAR(glm::length(normal), 1, 0.01f) << vehicle->Host().name;
                bounds.Include(visual.WorldBounds());
            },
            Inactive::Include);
        EXPECT_LT(triangles, 56000u) << vehicle->Host().name;
        // Checks that the visible body sits in the middle of the car, within 10 cm.
        EXPECT_LT(std::abs(bounds.Center().x), 0.1f) << vehicle->Host().name;
    }
}
