/*
 * Checks the timing rules of a drag race on bare numbers, then plays whole races in the scene. The
 * first tests feed DragRaceRun positions and step lengths and compare its state and times with
 * values worked out by hand. The fixture's tests drive a car: Launch brings it from the start
 * lights to racing, and Race steers and shifts to the end. They also cover a false start, leaving
 * the lane, and handing the car's own settings back.
 */
#include <gtest/gtest.h>

#include "challenges/drag_racing/DragRaceHUD.h"
#include "challenges/drag_racing/DragRaceLights.h"
#include "engine/physics/RigidBody.h"
#include "engine/render/Visual.h"
#include "engine/ui/Text.h"
#include "tests/support/LayoutCheck.h"
#include "tests/support/TestPlayer.h"
#include "vehicle/ZELK.h"
#include "vehicle/control/ZELK_Stability.h"

using namespace engine;
using namespace QuorvanGames::Wendmoor::DragRacing;
using State = DragRaceState;

namespace {

// 100 m; staged at 1 s, so green comes at 4 s.
DragRaceRun Staged() {
    // The limits show in the cases below: 2.5 m to the side, 1.2 m behind the line, and 3 s from
    // staging to green. Advance takes distance, sideways offset, speed and the length of the step.
    DragRaceRun run(100, 2.5, 1.2, 3);
    run.Advance(-0.5, 0, 0.25, 1);
    return run;
}

TEST(DragRaceRun, TimesBothLinesBetweenTheSteps) {
    DragRaceRun run = Staged();
    run.Advance(-0.5, 0, 0, 3);
    EXPECT_EQ(run.State(), State::Green);
    // The car goes from -0.5 to 1.5 in one second and so meets the start line after 0.25 s, at
    // 4.25 s. From 90 to 130 it reaches 100 after a quarter of the step, at 9.25 s, which makes 5
    // s elapsed. The speed there is 30 + 0.25 × 20 = 35 m/s. The step that follows is far outside
    // the lane, but the run is over by then.
    run.Advance(1.5, 0, 4, 1);
    run.Advance(90, 0, 30, 4);
    run.Advance(130, 0, 50, 1);
    run.Advance(180, 9, 50, 1);
    EXPECT_EQ(run.State(), State::Finished);
    EXPECT_DOUBLE_EQ(run.ReactionSeconds(), 0.25);
    EXPECT_DOUBLE_EQ(run.ElapsedSeconds(), 5);
    EXPECT_DOUBLE_EQ(run.FinishSpeedKph(), 35 * 3.6);
}

TEST(DragRaceRun, JudgesTheStart) {
    const struct {
        const char* what;
        double distance, lateral, step;
        State expected;
    } cases[]{{"crosses at green", 0.5, 0, 6, State::Racing},
              {"a moment before, though the step ends after it", 0.5, 0, 5.999, State::FalseStart},
              {"backs out", -1.3, 0, 1, State::Staging},
              {"passes beside the lane", 0.5, 2.6, 1, State::Staging}};
    for (const auto& start : cases) {
        DragRaceRun run = Staged();
        run.Advance(start.distance, start.lateral, 1, start.step);
        EXPECT_EQ(run.State(), start.expected) << start.what;
    }
    DragRaceRun rolling(100, 2.5, 1.2, 3);
    rolling.Advance(-0.5, 0, 0.26, 1);
    EXPECT_EQ(rolling.State(), State::Staging);
}

struct DragRace : testing::Test {
    TestPlayer player{"Drag Race"};
    DragRaceChallenge& race = TestPlayer::Find<DragRaceChallenge>();
    ZELK_CarController& car = TestPlayer::Car();

    // A failed ASSERT_TRUE leaves this method but not the test that called it.
    void Launch() {
        player.Hold({.handbrake = true}, 0.2f);
        ASSERT_TRUE(player.Until([&] { return race.State() == State::Racing; }, [] { return TestPlayer::Keys{.throttle = true}; }, 6));
    }

    // He keeps to the middle of the lane, and shifts when the HUD tells him.
    void Race() {
        const float middle = (race.ActiveLane() == 0 ? race.startLine : race.secondStartLine)->Position().x;
        const Text& advice = *TestPlayer::Find<DragRaceHUD>().controls;
        SeenLate<bool> told;
        const auto drive = [&] {
            Input::Device("Keyboard")->Set("leftShift", told.Pass(advice.Value().ends_with("Shift / RB")) ? 1 : 0);
            // Steering at a point 60 m ahead in the middle of the lane brings the car back gently.
            return TestPlayer::Keys{.throttle = true, .steer = player.SteerTo({middle, 0, player.seen.position.z + 60})};
        };
        player.Until([&] { return race.State() != State::Racing; }, drive, 40);
    }
};

TEST_F(DragRace, IsWonByShiftingAndLostBesideTheLane) {
    player.Hold({.brake = true}, 6);
    EXPECT_TRUE(player.Reads("TAP SPACE TO START THE LIGHTS") && !player.Reads("Stuck?")) << player.Screen();
    Launch();
    EXPECT_FALSE(race.SelectLane(1));
    Race();
    EXPECT_TRUE(player.Reads("Drag race complete.")) << player.Screen();
    EXPECT_LT(race.ElapsedSeconds(), 15);
    EXPECT_LT(race.ReactionSeconds(), 0.8);
    EXPECT_EQ(LayoutFaults(), "");

    player.Retry();
    player.user.Tap("x");
    player.Step({});
    EXPECT_TRUE(player.Reads("LANE B"));
    Launch();
    // The first race shifted up, so this shows that Retry put the gearbox back to its lowest
    // index.
    EXPECT_EQ(car.Gearbox()->currentGear, 0);
    player.Until([&] { return race.State() != State::Racing; }, [] { return TestPlayer::Keys{.throttle = true, .steer = 1}; }, 5);
    player.Step({});
    EXPECT_TRUE(player.Reads("Out of lane. Select Retry.")) << player.Screen();
    EXPECT_EQ(TestWorld::log, std::vector<std::string>());
}

TEST_F(DragRace, AFalseStartShowsRedAndKeepsTheCarInNeutralUntilRetry) {
    const DragRaceLights& lights = *World::FindObject("Lights A")->Get<DragRaceLights>();
    player.Hold({.throttle = true}, 1.5f);
    EXPECT_EQ(lights.amberLights[1]->materials[0], lights.amber);
    EXPECT_EQ(lights.amberLights[2]->materials[0], lights.off);

    // In neutral the throttle can't move the car, so it gets a push of its own to cross the line
    // before green. The low speed after 4 s of throttle shows that it was kept in neutral.
    car.Rigid()->SetVelocity(kForward);
    player.Hold({.throttle = true}, 4);
    EXPECT_TRUE(player.Reads("False start. Select Retry.")) << player.Screen();
    EXPECT_EQ(lights.redLight->materials[0], lights.red);
    EXPECT_LT(car.speed, 4);

    player.Retry();
    Launch();
}

TEST_F(DragRace, GivesGearboxAndAidsBackAsThePresetLeftThem) {
    race.SetEnabled(false);
    // The car is switched off and on with the race disabled, so that the preset is in place before
    // the race takes over the gearbox and the aids.
    car.Host().SetActive(false);
    car.customBehaviorIndex = ZELK::GetBehaviorIndexByName("Drift");  // ABS alone
    car.Host().SetActive(true);
    race.SetEnabled(true);
    player.Hold({.throttle = true}, 0.5f);
    EXPECT_TRUE(car.Gearbox()->forceToNGear && !car.Stability()->ABS);

    race.SetVehicle(nullptr);
    player.Hold({}, 0.1f);
    EXPECT_EQ(car.Gearbox()->transmissionType, ZELK_Gearbox::TransmissionType::Automatic);
    EXPECT_FALSE(car.Gearbox()->forceToNGear);
    // ESP and TCS must stay off: the race has to restore what it found, not switch the aids on.
    EXPECT_TRUE(car.Stability()->ABS && !car.Stability()->ESP && !car.Stability()->TCS);
    EXPECT_EQ(TestWorld::Logged("Drag Race Challenge on 'Drag Race': Vehicle is not assigned."), 1);
    EXPECT_TRUE(player.Reads("SETUP NEEDED"));
}

}
