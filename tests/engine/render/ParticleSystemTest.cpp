/*
 * Plays particle systems frame by frame on a simulated clock and checks when they emit, end and
 * stop. The fixture sets up a short burst, which the tests alter before they call Play. Births,
 * ageing and stop actions happen in the frames the application runs, so nothing is judged before
 * at least one has passed, apart from the states that Play, Stop and Emit change at once. Where
 * places matter, they are read from the billboards.
 */
#include <gtest/gtest.h>

#include "engine/core/Application.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/render/Billboards.h"
#include "engine/render/Graphics.h"
#include "engine/render/ParticleSystem.h"
#include "engine/render/View.h"

using namespace engine;

namespace {

struct Particles : testing::Test {
    // Comes before the system, as members are built in this order and destroyed in reverse.
    Application app{{.simulatedClock = true, .draw = &Graphics::DrawFrame}};
    ParticleSystem& sparks = World::Create("Sparks").Add<ParticleSystem>();

    Particles() {
        // With frames of 0.1 s the burst's duration takes two frames and a particle's life five.
        Time::frameLength = 0.1f;
        sparks.looping = false;
        sparks.duration = 0.2f;
        sparks.rate = 0;
        sparks.burst = 5;
        sparks.lifetime = 0.5f;
    }
    // The clock's settings are global and would carry over into other tests.
    ~Particles() override { Time::frameLength = 0, Time::scale = 1; }

    int FramesUntilDone() {
        // The limit of 100 turns a system that never ends into a number instead of a hang.
        int frames = 0;
        while (sparks.Playing() && frames < 100) app.RunFrame(), ++frames;
        return frames;
    }

    static std::vector<Billboard> Seen(const ParticleSystem& system) {
        View view;
        view.eye = {0, 0, -20};
        std::vector<Billboard> billboards;
        system.AddBillboards(view, billboards);
        return billboards;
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
    // Stop ends only the births. The burst of the frame before lives out its 0.5 s, about five
    // frames.
    EXPECT_NEAR(FramesUntilDone(), 5, 1);

    sparks.Emit(1);  // in any state
    EXPECT_TRUE(sparks.Playing());
}

TEST_F(Particles, DoTheirStopActionWhenAllIsOver) {
    sparks.stopAction = ParticleSystem::StopAction::Disable;
    sparks.Play();
    FramesUntilDone();
    EXPECT_FALSE(sparks.Host().Active());

    // Disabling switched off the whole object, so it has to be active again before the second
    // round.
    sparks.Host().SetActive(true);
    sparks.stopAction = ParticleSystem::StopAction::Destroy;
    const Ref<ParticleSystem> ref = &sparks;
    sparks.Play();
    // A fixed number of frames: FramesUntilDone would go on asking a system that has been
    // destroyed.
    for (int i = 0; i < 10; ++i) app.RunFrame();
    EXPECT_FALSE(ref);
}

TEST_F(Particles, AreBornEvenlyAlongTheWayButNotAlongATeleport) {
    sparks.looping = true;
    sparks.burst = 0;
    // 100 a second are 10 per frame. Over 3 units of way they lie 0.3 apart, just under the limit
    // of 0.31. The leap from 6 to 30 leaves none in between, only those born at its end.
    sparks.rate = 100;
    sparks.startSpeed = 0;
    sparks.Play();
    app.RunFrame();
    for (const float x : {3.0f, 6.0f, 30.0f}) {
        sparks.Host().SetPosition({x, 0, 0});
        app.RunFrame();
    }
    std::vector<float> places;
    for (const Billboard& billboard : Seen(sparks)) places.push_back(billboard.center.x);
    std::ranges::sort(places);
    ASSERT_GT(places.size(), 25);
    for (std::size_t i = 1; i < places.size(); ++i) EXPECT_TRUE(places[i] - places[i - 1] < 0.31f || places[i] > 29.9f) << places[i];
}

TEST_F(Particles, DifferBetweenCopiesAndStayAboveTheirGround) {
    sparks.direction = -kUp;
    sparks.startSpeed = 20;
    // The plane with normal up and offset 1 lies at y = -1. Falling at 20 units a second, the
    // particle would pass it within these two frames.
    sparks.survey = [](const SceneObject&) { return ParticleSurroundings{.ground = Plane{kUp, 1}}; };
    ParticleSystem& copy = World::Instantiate(sparks);
    sparks.Emit(1), copy.Emit(1);
    app.RunFrame(), app.RunFrame();
    // Same settings, different places: a copy does not repeat the chance values of its original.
    EXPECT_NE(Seen(sparks).at(0).center, Seen(copy).at(0).center);
    EXPECT_NEAR(Seen(sparks).at(0).center.y, -1, 1e-4f);
}
