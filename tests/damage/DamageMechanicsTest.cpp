/*
 * Checks how a damaged front zone and damaged wheels change the way a car drives: torque, heat,
 * fire, steering and tyre drag. Tests write health, wheel data or settings straight into the
 * components instead of causing an impact, let the simulated world run, then read the engine, the
 * wheels or the mechanics component. Expected values therefore follow from the written numbers
 * alone.
 */
#include <gtest/gtest.h>

#include "damage/ZELK_DamageMechanics.h"
#include "engine/core/World.h"
#include "engine/physics/RigidBody.h"
#include "tests/damage/CrashCar.h"
#include "vehicle/base/ZELK_Events.h"

using namespace engine;

namespace {

// Member order matters: the car needs the world, and both references point into the car.
struct DamageMechanics : testing::Test {
    TestWorld world;
    CrashCar crash{world, Mechanical};
    ZELK_DamageMechanics& mechanics = *crash.car.DamageMechanics();
    float& engineHealth = crash.damage.zoneHealth[0];

    void Repair() {
        // Health is written directly, so no impact has marked the car, and a repair request waits
        // while the car counts as undamaged.
        crash.damage.MarkDamaged();
        crash.damage.repairNow = true;
        world.Run(1);
    }
};

}

TEST_F(DamageMechanics, AHurtEnginePullsLessAndOverheats) {
    // Both healths tested fit 0.4 + 0.006 * health: 50 gives 0.7 and 40 gives 0.64.
    engineHealth = 50;
    world.RunSeconds(1);
    EXPECT_FLOAT_EQ(crash.Engine().damageTorqueMultiplier, 0.7f);

    engineHealth = 40;
    mechanics.overheatBuildTime = 1;
    world.RunSeconds(1);
    EXPECT_NEAR(mechanics.EngineHeat01(), 0.1f, 0.02f);  // idling

    mechanics.overheatBuildTime = 0;  // at once
    world.Run(1);
    // Full heat takes a further factor of 0.7 on top of the loss from health.
    EXPECT_FLOAT_EQ(crash.Engine().damageTorqueMultiplier, 0.64f * 0.7f);

    // A stopped engine cools although health is still 40 and the build time 0: heat falls from 1
    // to 0.8 in nine seconds.
    crash.car.KillEngine();
    world.RunSeconds(9);
    EXPECT_NEAR(mechanics.EngineHeat01(), 0.8f, 0.01f);
    mechanics.SetEnabled(false);
    EXPECT_EQ(crash.Engine().damageTorqueMultiplier, 1);
}

TEST_F(DamageMechanics, AWreckedEngineBurnsDiesAndRunsAgainWhenTheFireIsOut) {
    EventCount fires(ZELK_Events::OnZELKCaughtFire);
    engineHealth = 15;
    EXPECT_NEAR(world.RunUntil([&] { return mechanics.IsOnFire(); }), 3, 0.05f);
    // RunUntil returns the seconds it ran, so these 20 count from the outbreak of the fire, not
    // from the damage.
    EXPECT_NEAR(world.RunUntil([&] { return !crash.Engine().engineRunning; }), 20, 0.05f);
    EXPECT_EQ(fires.count, 1);

    // The limit lies between 34 and 36: below it a restart does not last, above it the fire goes
    // out and the engine runs without another StartEngine.
    engineHealth = 34;
    crash.car.StartEngine();
    world.Run(2);
    EXPECT_FALSE(crash.Engine().engineRunning);
    engineHealth = 36;
    world.Run(1);
    EXPECT_FALSE(mechanics.IsOnFire());
    EXPECT_TRUE(crash.Engine().engineRunning);
}

TEST_F(DamageMechanics, ARepairStartsOnlyAnEngineThatTheFireStopped) {
    mechanics.fireIgnitionDelay = mechanics.fireToEngineDeathTime = 0;
    // The order counts, as both passes share one car: the first leaves the engine running, the
    // second leaves it off.
    for (const bool stoppedByHand : {false, true}) {
        if (stoppedByHand) crash.car.KillEngine();
        engineHealth = 0;
        world.Run(3);
        EXPECT_EQ(mechanics.FireIntensity01(), 1);
        EXPECT_FALSE(crash.Engine().engineRunning);
        Repair();
        EXPECT_FALSE(mechanics.IsOnFire());
        EXPECT_EQ(crash.Engine().engineRunning, !stoppedByHand);
    }
}

TEST_F(DamageMechanics, ADisplacedWheelSteersOffAndLeaksOnce) {
    ZELK_WheelCollider& wheel = crash.Wheel(0);
    // The direction has length 1, so the wheel sits at 0.6 of the maximum displacement. Its
    // sideways part of -0.6 gives the bias 0.6 * 3 * -0.6 = -1.08.
    crash.damage.damagedWheelData[0].wheelPosition += Vector3(-0.6f, 0, 0.8f) * 0.6f * crash.damage.maximumDamage;
    world.RunSeconds(5);
    EXPECT_NEAR(wheel.damageSteerBias, 0.6f * 3 * -0.6f, 1e-4f);
    EXPECT_NEAR(wheel.deflationT, 0.5f, 0.01f);
    EXPECT_FALSE(crash.Wheel(1).deflated);

    // The wheel is still displaced, yet a refilled tyre must not start to leak again.
    wheel.Inflate();
    world.Run(5);
    EXPECT_FALSE(wheel.deflated);

    crash.damage.wheelDamageMode = ZELK_Damage::WheelDamageMode::VisualOnly;
    world.Run(1);
    EXPECT_EQ(wheel.damageSteerBias, 0);
}

TEST_F(DamageMechanics, AFlatTyreDragsOnlyWhileItRolls) {
    crash.Wheel(0).Deflate();
    world.RunSeconds(1);
    // Subtracting the intact wheel opposite cancels the braking that both share.
    const auto extraBrake = [&] { return crash.Wheel(0).solverBrake - crash.Wheel(1).solverBrake; };
    EXPECT_NEAR(extraBrake(), 0, 2);
    crash.inputs->throttleInput = 1;
    world.RunUntil([&] { return crash.Speed() > 10; });
    EXPECT_NEAR(extraBrake(), 50, 2);
}

TEST_F(DamageMechanics, SaysOnceWhatKeepsItFromWorking) {
    crash.damage.trackZoneHealth = false;
    crash.damage.maximumDamage = 0;
    engineHealth = 50;
    world.Run(3);
    EXPECT_EQ(TestWorld::Logged("trackZoneHealth is off"), 1);
    EXPECT_EQ(TestWorld::Logged("maximumDamage is 0"), 1);

    // The fixture's engineHealth refers into this component, so nothing below may use it.
    World::DestroyNow(&crash.damage);
    world.Run(3);
    EXPECT_EQ(TestWorld::Logged("needs an ZELK_Damage component"), 1);
    EXPECT_EQ(crash.Engine().damageTorqueMultiplier, 1);
}
