#include <gtest/gtest.h>

#include "engine/core/Application.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/render/Graphics.h"
#include "engine/render/ParticleSystem.h"

using namespace engine;

namespace {

struct Particles : testing::Test {
    Application app{{.simulatedClock = true, .draw = &Graphics::DrawFrame}};
    ParticleSystem& sparks = World::Create("Sparks").Add<ParticleSystem>();

    Particles() {
        Time::frameLength = 0.1f;
        sparks.looping = false;
        sparks.duration = 0.2f;
        sparks.rate = 0;
        sparks.burst = 5;
        sparks.lifetime = 0.5f;
    }
    ~Particles() override { Time::frameLength = 0, Time::scale = 1; }

    int FramesUntilDone() {
        int frames = 0;
        while (sparks.Playing() && frames < 100) app.RunFrame(), ++frames;
        return frames;
    }
};

}

TEST_F(Particles, ABurstEndsByItselfAndCanPlayAgain) {
    EXPECT_FALSE(sparks.Playing());  // a new system is stopped
    for (int i = 0; i < 3; ++i) {
        sparks.Play();
        EXPECT_TRUE(sparks.Emitting());
        EXPECT_NEAR(FramesUntilDone(), 6, 1);  // born in the first frame, gone half a second later
        EXPECT_FALSE(sparks.Emitting());
    }
}

TEST_F(Particles, StandStillWithTheClock) {
    sparks.Play();
    app.RunFrame();
    Time::scale = 0;
    EXPECT_EQ(FramesUntilDone(), 100);
}

TEST_F(Particles, SwitchAndStopLeaveTheLivingAlone) {
    sparks.emission = false;
    sparks.Play();
    EXPECT_TRUE(sparks.Emitting());   // the clock runs, the switch does not matter
    EXPECT_LE(FramesUntilDone(), 3);  // and nothing was born

    sparks.emission = true;
    sparks.looping = true;
    sparks.Play();
    app.RunFrame();
    sparks.Stop();
    EXPECT_FALSE(sparks.Emitting());
    EXPECT_TRUE(sparks.Playing());
    EXPECT_NEAR(FramesUntilDone(), 5, 1);

    sparks.Emit(1);  // in any state
    EXPECT_TRUE(sparks.Playing());
}

TEST_F(Particles, DoTheirStopActionWhenAllIsOver) {
    sparks.stopAction = ParticleSystem::StopAction::Disable;
    sparks.Play();
    FramesUntilDone();
    EXPECT_FALSE(sparks.Host().Active());

    sparks.Host().SetActive(true);
    sparks.stopAction = ParticleSystem::StopAction::Destroy;
    const Ref<ParticleSystem> ref = &sparks;
    sparks.Play();
    for (int i = 0; i < 10; ++i) app.RunFrame();
    EXPECT_FALSE(ref);
}
