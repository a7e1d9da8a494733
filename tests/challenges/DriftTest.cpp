/*
 * Tests drift scoring first on computed velocities and then with a car in the scene. Slide feeds
 * DriftRun fixed steps at a chosen angle, so score and combo follow from the number of steps. In
 * the fixture, Run plays a whole run with a given way of driving and returns its points, which
 * lets two styles be compared and the stored best be checked.
 */
#include <gtest/gtest.h>

#include "challenges/drift/DriftChallenge.h"
#include "engine/core/Preferences.h"
#include "tests/support/TestPlayer.h"

using namespace engine;
using namespace QuorvanGames::Wendmoor::Drift;
using enum DriftFeedback;

namespace {

// Splits the speed into a sideways and a forward part and repeats that for steps of 0.02 s. The
// last three numbers are the limits: 25 km/h, 15 degrees and 60 degrees. For instance 6.7 m/s is
// 24.1 km/h and too slow.
void Slide(DriftRun& run, float degrees, int steps = 1, float speed = 15, bool grounded = true) {
    for (int i = 0; i < steps; ++i)
        run.Step(speed * std::sin(glm::radians(degrees)), speed * std::cos(glm::radians(degrees)), grounded, 0.02f, 25, 15, 60);
}

TEST(DriftRun, ScoresByAngleAndKeepsItsComboThroughAShortBreak) {
    DriftRun run;
    run.Start(60, 100, 0.25f, 2, 2, 0.35f);
    const struct {
        float degrees, speed;
        bool grounded;
        DriftFeedback feedback;
    } misses[]{{30, 15, false, OffGround},
               {30, 6.7f, true, SpeedTooLow},
               {150, 15, true, NotMovingForward},
               {14, 15, true, AngleTooShallow},
               {-61, 15, true, AngleTooWide}};
    for (const auto& miss : misses) {
        Slide(run, miss.degrees, 1, miss.speed, miss.grounded);
        EXPECT_EQ(run.Feedback(), miss.feedback);
    }
    // 100 steps are 2 s of sliding; they bring 100 points and raise the combo to 1.25, and a slide
    // to the left counts like one to the right. A break of 17 steps, 0.34 s, is within the 0.35 s
    // allowed, while 18 steps, 0.36 s, lose the combo. The long slide between them runs into the
    // cap of 2.
    Slide(run, -30, 100);
    EXPECT_NEAR(run.Score(), 100, 0.01f);
    Slide(run, 0, 17);
    EXPECT_EQ(run.Combo(), 1.25f);
    Slide(run, 30, 500);
    EXPECT_EQ(run.Combo(), 2);
    Slide(run, 0, 18);
    EXPECT_EQ(run.Combo(), 1);
}

struct Drift : testing::Test {
    // The best score outlasts the scene, so it is removed lest it reach the next test.
    ~Drift() override { Preferences::Remove(key); }

    TestPlayer player{"Drift"};
    DriftChallenge& drift = TestPlayer::Find<DriftChallenge>();
    const std::string key = std::string(DriftChallenge::PrefsPrefix) + "DriftSquare";

    int Run(const std::function<TestPlayer::Keys()>& drive) {
        player.Retry();
        player.Hold({.throttle = true}, 5.5f);
        EXPECT_TRUE(player.Until([&] { return drift.Finished(); }, drive, 60));
        player.Hold({}, 1);
        return drift.ScorePoints();
    }

    float SeenAngle() const { return AngleBetween(player.seen.forward, player.seen.velocity); }
};

TEST_F(Drift, AHeldSlideScoresHalfAsMuchAgainAsWeavingAndIsKeptAsTheBest) {
    // A negative number in the store has to count as no best at all.
    Preferences::SetInt(key, -5);
    EXPECT_TRUE(player.Reads("Select Start Run.") && player.Reads("BEST  —")) << player.Screen();
    const int careful = Run([&] {
        // The handbrake breaks the tail loose while the angle is small, and steering stops once
        // the slide reaches 30 degrees.
        return TestPlayer::Keys{.throttle = true, .handbrake = SeenAngle() < 12 && player.seen.speed > 25, .steer = SeenAngle() < 30};
    });
    EXPECT_TRUE(player.Reads("NEW PERSONAL BEST") && player.Reads("Drift run complete.")) << player.Screen();
    EXPECT_EQ(Preferences::Int(key), careful);

    int step = 0;
    const int careless = Run([&] { return TestPlayer::Keys{.throttle = player.seen.speed < 50, .steer = step++ % 200 < 140 ? 1 : -1}; });
    EXPECT_TRUE(player.Reads("RUN COMPLETE")) << player.Screen();
    EXPECT_EQ(Preferences::Int(key), careful);
    // Whole numbers avoid rounding: the held slide must bring more than 1.5 times the points of
    // weaving.
    EXPECT_GT(2 * careful, 3 * careless);
    RecordProperty("scores", std::to_string(careful) + " and " + std::to_string(careless));
    EXPECT_EQ(TestWorld::log, std::vector<std::string>());
}

TEST_F(Drift, FullThrottleLeadsOutOfASpin) {
    player.Hold({.throttle = true}, 1.5f);
    player.Hold({.throttle = true, .steer = 1}, 2);
    player.Hold({.throttle = true}, 5);
    EXPECT_GT(player.seen.speed, 25);
}

TEST_F(Drift, GripScoresNothingAReplayStopsTheClockAndBadSettingsAreRefused) {
    player.Hold({.throttle = true}, 5.5f);
    EXPECT_TRUE(player.Reads("Press Backspace to start a run.")) << player.Screen();
    player.Retry();
    player.Hold({.throttle = true}, 4);
    // Driving straight earns nothing but uses up time. The text ends after the first digit of the
    // seconds, so that a few frames more or less don't matter.
    EXPECT_TRUE(player.Reads("Increase the slide.") && player.Reads("0 PTS   ×1   5")) << player.Screen();
    player.PlayReplay();
    const float left = drift.RemainingSeconds();
    player.Hold({}, 1);
    EXPECT_EQ(drift.RemainingSeconds(), left);

    drift.settings->maximumAngle = 90;
    drift.StartRun();
    EXPECT_FALSE(drift.IsRunning());
    EXPECT_EQ(TestWorld::Logged("Settings 'Drift Pilot Settings' has invalid values."), 1);
}

}
