// What a wheel makes of the wishes of drivetrain and aids, and of the ground below it.
#include <gtest/gtest.h>

#include <memory>
#include <utility>

#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/physics/Terrain.h"
#include "engine/physics/TerrainCollider.h"
#include "engine/render/MeshVisual.h"
#include "tests/support/TestWorld.h"
#include "vehicle/settings/ZELK_GroundMaterials.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;

namespace {

// Puts a complete sedan into a running world and checks what its wheels hand to the solver. A test
// makes its requests through the wheel's methods or fields, lets the world run, and then reads the
// solver values, the ground index or the slip; steering and repair are read back at once. Wheels
// are picked by index, 0 for the front left and 1 for the front right. The ground materials are
// shared through one instance, so a test that alters them has to put them back.
ZELK_WheelCollider& Wheel(TestDriver& driver, int index) { return *driver.car.AllWheelColliders()[index]; }

}

TEST(WheelCollider, HandsOnWhatIsLeftOfTheStepsTorques) {
    TestWorld world;
    TestDriver driver(content::Sedan());
    // Lets the car settle before the first torque is measured.
    world.RunSeconds(2);
    ZELK_WheelCollider& front = Wheel(driver, 0);  // nothing else drives it

    struct Case {
        float motor, tractionCut, brake, brakeCut, drive, braked;
    };
    // A cut removes its share: 100 * (1 - 0.25) = 75 and 100 * (1 - 0.4) = 60. The traction cut
    // spares reverse torque, so -100 stays whole even with a cut of 1. Small torques vanish: a
    // brake of 4.9 and a motor torque of 0.9 become 0, while a brake of 5 passes.
    for (const Case& c : {Case{100, 0, 4.9f, 0, 100, 0},
                          {100, 0.25f, 5, 0, 75, 5},
                          {100, 1, 100, 0.4f, 0, 60},
                          {-100, 1, 0, 0, -100, 0},
                          {0.9f, 0, 0, 0, 0, 0}}) {
        front.AddMotorTorque(c.motor);
        front.AddBrakeTorque(c.brake);
        front.CutTractionTCS(c.tractionCut);
        front.CutBrakeABS(c.brakeCut);
        world.Run(1);
        EXPECT_FLOAT_EQ(front.solverDrive, c.drive);
        EXPECT_FLOAT_EQ(front.solverBrake, c.braked);
        // The step uses up the requests. Otherwise the torques of one case would add to those of
        // the next.
        EXPECT_EQ(front.motorTorque, 0);
    }

    // A wheel that isn't live drops the request at once, before any step.
    front.SetIsLive(false);
    front.AddBrakeTorque(100);
    EXPECT_EQ(front.brakeTorque, 0);
}

TEST(WheelCollider, SteersTheInnerWheelFurtherAndNeverTheOtherWay) {
    TestWorld world;
    TestDriver driver(content::Sedan());
    world.Run(1);
    ZELK_WheelCollider &left = Wheel(driver, 0), &right = Wheel(driver, 1);
    // Positive angles steer to the right, which makes the right wheel the inner one. The large
    // angles check that the outer wheel doesn't swing past straight ahead.
    for (const float angle : {10.0f, 37.0f, 80.0f}) {
        left.ApplySteering(angle);
        right.ApplySteering(angle);
        EXPECT_GT(right.solverSteerDeg, left.solverSteerDeg);
        EXPECT_GT(left.solverSteerDeg, 0);
        const float inner = right.solverSteerDeg;
        left.ApplySteering(-angle);
        // In a turn to the left the left wheel is the inner one and must mirror what the right
        // wheel did.
        EXPECT_FLOAT_EQ(left.solverSteerDeg, -inner);
    }
    left.damageSteerBias = 3;
    left.ApplySteering(0);
    EXPECT_EQ(left.solverSteerDeg, 3);
}

TEST(WheelCollider, IsSeenAgainAfterARepairAlsoWhenItWasLostBeforeItsStart) {
    TestWorld world;
    TestDriver driver(content::Sedan());
    ZELK_WheelCollider& wheel = Wheel(driver, 0);
    // Detached before the first step has run, so the wheel is already lost when it starts.
    wheel.DetachWheel();
    world.Run(1);
    EXPECT_FALSE(wheel.wheelModel->ActiveInTree());
    wheel.OnRepair();
    EXPECT_TRUE(wheel.wheelModel->FindBelow<MeshVisual>());
}

TEST(WheelCollider, TakesTheGripOfTheGroundBelow) {
    TestWorld world;
    // The top of the box lies at 0.5 + 1 / 2 = 1 m, and the car is set down above it.
    TestWorld::AddBox({0, 0.5f, 0}, {10, 1, 10}, {}, content::Ground::Ice);
    TestDriver driver(content::Sedan(), {0.5f, 1.5f, 0.5f});
    world.RunSeconds(1);
    ZELK_WheelCollider& wheel = Wheel(driver, 0);
    EXPECT_EQ(wheel.groundIndex, static_cast<int>(content::Ground::Ice));
    EXPECT_FLOAT_EQ(wheel.solverMuLateral, 0.15f);

    // An index beyond the grounds ends up as Rock instead of reading past them.
    wheel.groundIndexOverride = 99;
    world.Run(1);
    EXPECT_EQ(wheel.groundIndex, static_cast<int>(content::Ground::Rock));
    wheel.groundIndexOverride = -1;
    // The forward stiffness is assigned and the sideways peak is multiplied, so the lateral grip
    // doubles from 0.15 to 0.3.
    wheel.frictionModifier = [](ZELK_WheelCollider&, ZELK_WheelFriction& forward, ZELK_WheelFriction& sideways) {
        forward.stiffness = 0.5f;
        sideways.extremumValue *= 2;
    };
    world.Run(1);
    EXPECT_FLOAT_EQ(wheel.solverMuLongitudinal, 0.5f);
    EXPECT_FLOAT_EQ(wheel.solverMuLateral, 0.3f);

    // Without surface data the modifier works on the last ground, not on what it has made of it.
    auto& grounds = ZELK_GroundMaterials::Instance()->frictions;
    const auto kept = std::exchange(grounds, {});
    // Several steps, because a modifier fed with its own result would double the grip each time:
    // 0.3 would become 9.6 after five.
    world.Run(5);
    EXPECT_FLOAT_EQ(wheel.solverMuLateral, 0.3f);
    // The grounds belong to the shared instance, and later tests would find them empty.
    grounds = kept;
}

TEST(WheelCollider, ReadsThePaintOfATerrain) {
    TestWorld world;
    auto data = std::make_shared<TerrainData>();
    data->size = {20, 1, 20};
    data->heightsAcross = data->heightsAlong = 2;
    data->heights = {0, 0, 0, 0};
    // Two cells side by side, with the weights of both layers stored together for each cell. The
    // heavier layer decides the ground.
    data->paintWidth = 2;
    data->paintHeight = 1;
    data->paintLayers = 2;
    data->paint = {0.9f, 0.1f, 0.2f, 0.8f};  // grass to the left, gravel to the right
    SceneObject& field = World::Create("Field");
    // Centres the field of 20 m on the car, so the border between the two cells runs between its
    // left and right wheels.
    field.SetPosition({-10, 1, -10});
    field.Add<Terrain>().data = data;
    field.Add<TerrainCollider>().material = content::FieldMaterial();

    TestDriver driver(content::Sedan(), {0, 1.5f, 0});
    world.RunSeconds(1);
    EXPECT_EQ(Wheel(driver, 0).groundIndex, static_cast<int>(content::Ground::Grass));
    EXPECT_EQ(Wheel(driver, 1).groundIndex, static_cast<int>(content::Ground::Gravel));
}

TEST(WheelCollider, StopsSquealingAsSoonHoweverFewFramesThereAre) {
    for (const int stepsPerFrame : {1, 3}) {
        TestWorld world;
        TestDriver driver(content::Sedan());
        // Makes a frame span one or three physics steps, so that smoothing tied to the number of
        // frames would show.
        Time::frameLength = TestWorld::kStep * static_cast<float>(stepsPerFrame);
        ZELK_WheelCollider& wheel = *driver.car.Host().FindBelow<ZELK_WheelCollider>();
        wheel.replaySlipOverride = true;
        wheel.replayForwardSlip = 1;
        world.Run(60);
        EXPECT_NEAR(wheel.TotalSlip(), 1, 0.01f);
        wheel.replayForwardSlip = 0;
        // 12 frames of one step or 4 frames of three: the same time passes in both cases, so the
        // same slip must be left.
        world.Run(12 / stepsPerFrame);
        EXPECT_NEAR(wheel.TotalSlip(), 0.14f, 0.03f) << stepsPerFrame;
    }
}

TEST(WheelCollider, RepairsASuspensionThatCannotBe) {
    TestWorld world;
    TestDriver driver(content::Sedan());
    world.Run(1);
    ZELK_WheelCollider& wheel = Wheel(driver, 0);
    const int revision = wheel.settingsRevision;
    wheel.SetSuspensionSpring(0);
    EXPECT_EQ(wheel.SuspensionSpring(), 32000);
    // The revision has to rise with the repaired value too, since it is the sign that the settings
    // have changed.
    EXPECT_GT(wheel.settingsRevision, revision);
    wheel.wheelSettings.suspensionDistance = -1;  // straight into the record
    // Writing to the record bypasses the setter, so the bad distance is put right during the step.
    world.Run(1);
    EXPECT_FLOAT_EQ(wheel.SuspensionDistance(), 0.2f);
}
