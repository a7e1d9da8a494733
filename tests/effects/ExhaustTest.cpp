/*
 * Checks when an exhaust tip flames and smokes. The fixture runs a whole car for half a second,
 * then the tests write throttle and engine speed straight into it and step the tip alone, so no
 * simulation overwrites them. The tip remembers the throttle between calls, so a call with full
 * throttle has to come before one that releases it.
 */
#include <gtest/gtest.h>

#include "effects/particles/ZELK_Exhaust.h"
#include "engine/core/World.h"
#include "tests/support/TestWorld.h"
#include "vehicle/drivetrain/ZELK_Engine.h"

using namespace engine;

namespace {

// The test stands in for the car, and runs the frames of the tip alone.
struct Exhaust : testing::Test {
    TestWorld world;
    TestDriver driver{content::Sedan()};
    ZELK_CarController& car = driver.car;
    ZELK_Exhaust& tip = *car.Host().FindBelow<ZELK_Exhaust>();
    ParticleSystem& smoke = *tip.Host().Get<ParticleSystem>();

    Exhaust() {
        world.RunSeconds(0.5f);
        tip.backfireMinRPM = 5000, tip.backfireMaxRPM = 5500;
    }

    int FramesOfFlame(float throttle, float rpm, int frames) {
        car.throttleInput_V = throttle;
        car.engineRPM = rpm;
        int count = 0;
        while (frames-- > 0) tip.OnFrame(), count += tip.popping;
        return count;
    }
};

}

TEST_F(Exhaust, BackfiresForHalfASecondWhenReleasedInTheWindow) {
    // Both ends of the window count. Half a second is 25 frames, and the tolerance of frames / 25
    // allows one frame there but none where no flame may show.
    for (const auto& [rpm, frames] : {std::pair{4999.0f, 0}, {5000, 25}, {5500, 25}, {5501, 0}}) {
        EXPECT_EQ(FramesOfFlame(1, rpm, 2), 0);
        EXPECT_NEAR(FramesOfFlame(0, rpm, 50), frames, frames / 25) << rpm;
    }
}

TEST_F(Exhaust, RollsTheDiceOnceForEachRelease) {
    tip.backfireChance = 0.5f;
    int popped = 0;
    for (int release = 0; release < 200; ++release) {
        FramesOfFlame(1, 5200, 1);
        const int frames = FramesOfFlame(0, 5200, 10);
        // Ten frames are shorter than a pop, so a release burns through all of them or none. A
        // roll in each frame would give mixed counts.
        EXPECT_EQ(frames % 10, 0);
        popped += frames / 10;
    }
    // The standard deviation is about 7, so 40 leaves ample room for chance.
    EXPECT_NEAR(popped, 100, 40);
}

TEST_F(Exhaust, NitrousBurnsBlueForAsLongAsTheEngineRuns) {
    car.nosInput_V = 1;
    EXPECT_EQ(FramesOfFlame(1, 3000, 100), 100);
    EXPECT_LT(glm::distance(tip.flame->startColor.max, tip.boostFlameColor), 1e-5f);
    car.Engine()->engineRunning = false;
    EXPECT_EQ(FramesOfFlame(1, 0, 1), 0);
    EXPECT_FALSE(tip.flame->Emitting() || smoke.Emitting());
}

TEST_F(Exhaust, SmokesAtSpeedOnlyWhenTheEngineKnocks) {
    const Color clean = smoke.startColor.max;
    EXPECT_GT(smoke.Count(), 0);
    car.speed = 60;
    FramesOfFlame(1, 3000, 1);
    EXPECT_FALSE(smoke.Emitting());

    car.Engine()->enableKnockDetection = true;
    car.Engine()->knockFactor = 0.5f;
    FramesOfFlame(1, 3000, 20);
    EXPECT_FLOAT_EQ(smoke.rate, tip.maxEmission / 2);
    EXPECT_NEAR(smoke.startColor.max.r, clean.r * 0.54f, 1e-5f);
    tip.SetEnabled(false);
    // Disabling the tip gives the smoke its own colour back.
    EXPECT_EQ(smoke.startColor.max, clean);
}

TEST_F(Exhaust, WithoutSmokeSaysSoAndDisablesItself) {
    const auto& bare = car.Host().AddChild("Bare Tip").Add<ZELK_Exhaust>();
    world.Run(3);
    EXPECT_FALSE(bare.Enabled());
    EXPECT_EQ(world.Logged("'Bare Tip' has no particle system"), 1);
}
