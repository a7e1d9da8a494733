/*
 * Jumps the ramps of the stunt arena with a simulated driver and checks how a jump is judged,
 * scored and reported. TakeOff steers along a ramp's line until the car is in the air, Jump waits
 * for the verdict, and Lap strings the jumps together and returns the score. The tests that follow
 * vary the speed, the limits of a ramp or the place of the car, and then read the last jump, the
 * score or the screen. Precision and bonus are also checked directly, without driving.
 */
#include <gtest/gtest.h>

#include "challenges/stunt_arena/StuntArenaChallenge.h"
#include "engine/math/Rotation.h"
#include "engine/physics/RigidBody.h"
#include "tests/support/TestPlayer.h"
#include "vehicle/ZELK.h"

using namespace engine;
using namespace QuorvanGames::Wendmoor::StuntArena;
using enum StuntLandingResult;

namespace {

struct StuntArena : testing::Test {
    TestPlayer player{"Stunt Arena"};
    StuntArenaChallenge& arena = TestPlayer::Find<StuntArenaChallenge>();

    // He steers in taps, the more the further he is off the ramp's line, or will be.
    bool TakeOff(const StuntRamp& ramp, float speed) {
        const Vector3 lip = ramp.Host().Position(), way = ramp.landingPad->Host().Forward();
        int step = 0, tap = 0;  // steps to the right
        const auto drive = [&] {
            const TestPlayer::Sight& seen = player.seen;
            // The offset from the ramp's line as it will be in 1.8 s at the present velocity,
            // positive to the right.
            const float off = glm::dot(seen.position + seen.velocity * 1.8f - lip, glm::cross(kUp, way));  // m, soon
            // Decides anew every 15 steps. With an offset of 2 m and no yaw, -2.6 rounds to -3:
            // three steps of steering to the left, then twelve straight.
            if (step++ % 15 == 0) tap = RoundToInt(-1.3f * off - 0.25f * seen.yawRate);
            const int steer = (tap > 0) - (tap < 0);
            // Works the tap off by one step towards zero, in either direction.
            tap -= steer;
            return TestPlayer::Keys{.throttle = seen.speed < speed, .steer = steer};
        };
        return player.Until([&] { return arena.CurrentAirTime() > 0.1f; }, drive, 15);
    }

    void Jump(const StuntRamp& ramp, float speed) {
        // A failed assertion leaves Jump but not the test that called it, so the caller goes on
        // with its next line.
        ASSERT_TRUE(TakeOff(ramp, speed));
        // The ramp stays active until the jump has been judged, so the result can be read from
        // here on.
        player.Until([&] { return !arena.ActiveRamp(); }, [] { return TestPlayer::Keys{}; });
        player.Hold({}, 0.5f);
    }

    int Lap(float speed) {
        constexpr Vector3 kFarBend[]{{-26, 0, 85}, {-18, 0, 103}, {0, 0, 111}, {18, 0, 103}, {26, 0, 85}};
        for (const Ref<StuntRamp>& ramp : arena.ramps) {
            // The third ramp is approached from the far end, and the bend has to be driven before
            // its line can be picked up.
            if (ramp == arena.ramps[2]) player.Follow(kFarBend, 42, 8, 30);
            Jump(*ramp, speed);
        }
        return arena.Score();
    }
};

TEST_F(StuntArena, IsWonInOneLapAndTheRightSpeedScoresHalfAsMuchAgain) {
    int completions = 0;
    arena.onArenaCompleted.Add(arena, [&] { ++completions; });
    EXPECT_TRUE(player.Reads("Score  0     Landings  0/4\nDrive toward the first ramp"));

    const int careful = Lap(61);
    EXPECT_TRUE(player.Reads("Stunt arena complete.") && player.Reads("+400 target")) << player.Screen();
    EXPECT_EQ(completions, 1);

    player.Retry();
    EXPECT_EQ(arena.Score(), 0);
    const int careless = Lap(52);  // it may end in a crash
    // Compares whole numbers without division: a careless 800 would need a careful 1200.
    EXPECT_GE(2 * careful, 3 * careless);

    player.Retry();
    const StuntRamp& last = *arena.ramps.back();
    const SceneObject& pad = last.landingPad->Host();
    // Sets the car down 62 m before the middle of the pad and facing along it, which leaves room
    // for the run-up to the last ramp.
    ZELK::Transport(&player.Car(), pad.Position() - pad.Forward() * 62.0f + kUp, pad.Rotation(), true);
    Jump(last, 52);
    EXPECT_TRUE(player.Reads("Target missed")) << player.Screen();
    EXPECT_EQ(TestWorld::log, std::vector<std::string>());
}

TEST_F(StuntArena, SaysWhyAJumpDidNotCount) {
    StuntRamp& first = *arena.ramps[0];
    // Starts every case with a retry, but the limits changed below stay in force from one case to
    // the next.
    const auto expect = [&](float speed, std::string_view words) {
        player.Retry();
        Jump(first, speed);
        EXPECT_TRUE(player.Reads(words)) << player.Screen();
        EXPECT_EQ(arena.Score(), 0);
    };
    expect(38, "Land on the marked pad");
    first.maxTilt = 0.01f;
    expect(60, "Land upright and straight");
    // The tilt limit of 0.01 still holds here, yet the message is about air time, so that must be
    // judged before the tilt.
    arena.minimumAirTime = 2;
    expect(60, "Jump too short");
    // With the maximum at 0.5 s the flight is broken off before the car gets to land.
    arena.minimumAirTime = arena.maximumAirTime = 0.5f;
    expect(60, "Jump interrupted");
}

TEST_F(StuntArena, ARampScoresOnceAndNotForACarThatWasPutOnItsPad) {
    const StuntRamp& first = *arena.ramps[0];
    const auto backToTheStart = [&] {
        ZELK::Transport(&player.Car(), arena.retryPose->Position(), {}, true);
        player.Hold({}, 1);
    };
    ASSERT_TRUE(TakeOff(first, 60));
    // Moves the car from the air straight onto the pad. It stands where a good jump would end, but
    // the jump has to count as interrupted.
    ZELK::Transport(&player.Car(), first.landingPad->Host().Position() + kUp, {}, true);
    player.Hold({}, 1);
    EXPECT_EQ(arena.LastJump().result, Interrupted);

    backToTheStart();
    Jump(first, 60);
    const StuntArenaChallenge::Jump jump = arena.LastJump();
    // Air time and accuracy are rounded separately: 1.52 s and 0.804 would give 152 + 80 = 232. No
    // target bonus is part of this sum.
    EXPECT_EQ(arena.Score(), RoundToInt(100 * jump.airTime) + RoundToInt(100 * jump.landingAccuracy));

    backToTheStart();
    // Drives over the same ramp a second time, aiming 99 m past it. Neither the score nor the
    // number of landings may change.
    player.Until([&] { return player.seen.position.z > 0; }, [&] { return player.Towards(first.Host().Position() + kForward * 99.0f, 60); },
                 15);
    EXPECT_EQ(arena.Score(), jump.points);
    EXPECT_EQ(arena.LandingsCompleted(), 1);
}

TEST_F(StuntArena, AReplayBreaksOffAJumpAndRetryMendsAWreck) {
    ASSERT_TRUE(TakeOff(*arena.ramps[0], 60));
    player.user.Tap("p");
    ASSERT_TRUE(ZELK::IsReplayActive());
    player.Hold({}, 0.2f);
    // Called while the replay is still open; the jump must remain interrupted after the replay is
    // left.
    arena.Retry();
    player.user.Tap("escape");
    player.Hold({}, 2);
    EXPECT_EQ(arena.LastJump().result, Interrupted);

    // Dropped upside down from 15 m, to damage the car. The assertion below makes sure there is
    // something for the retry to mend.
    ZELK::Transport(&player.Car(), {0, 15, 0}, TurnAbout(kForward, 180), true);
    player.Hold({}, 3);
    ASSERT_FALSE(ZELK::IsRepaired(&player.Car()));
    player.Retry();
    EXPECT_LT(glm::distance(player.seen.position, arena.retryPose->Position()), 0.2f);
    Jump(*arena.ramps[0], 60);
    EXPECT_EQ(arena.LastJump().result, Landed);
    EXPECT_TRUE(ZELK::IsRepaired(&player.Car()));
}

TEST_F(StuntArena, MeasuresLandingsInThePadsFrame) {
    StuntRamp& ramp = *arena.ramps[3];  // it faces backwards
    const Vector3 center = ramp.landingPad->Host().Position();
    // The 5 m of height do not matter, as the precision is measured in the plane of the pad.
    EXPECT_NEAR(ramp.TryGetLandingPrecision(center + Vector3(1, 5, 3.5f)).value(), 0.5f, 1e-4f);
    EXPECT_FALSE(ramp.TryGetLandingPrecision(center + kRight * 4.1f));
    // The ramp faces backwards, so 180 degrees is perfect and 17.5 off it gives 0.75. The unturned
    // car below points the opposite way and gets no value.
    EXPECT_NEAR(ramp.TryGetAlignmentPrecision(TurnAbout(kUp, 180 + 17.5f)).value(), 0.75f, 1e-3f);
    EXPECT_FALSE(ramp.TryGetAlignmentPrecision({}));

    ramp.bonusPoints = 5000;
    // The 5000 points are capped at 1000. The target reaches at least 1.9 m to the side but not
    // 2.1.
    EXPECT_EQ(ramp.GetTargetBonus(center + Vector3(1.9f, 0, 2.9f)), 1000);
    EXPECT_EQ(ramp.GetTargetBonus(center + Vector3(2.1f, 0, 0)), 0);
}

TEST_F(StuntArena, WarnsOnceOfEachProblemWithItsRamps) {
    arena.ramps[2] = arena.ramps[0];
    arena.ResetRun();
    // Checks the same ramps a second time, which must not repeat the message.
    player.Retry();
    EXPECT_EQ(TestWorld::Logged("Ramps element 2 repeats '1 Cones'"), 1);
    EXPECT_TRUE(player.Reads("Check the ramp setup in the Console"));

    // A different problem gets its own message, although the arena has already warned about the
    // repeated ramp.
    arena.ramps[1]->landingPad = nullptr;
    arena.ResetRun();
    EXPECT_EQ(TestWorld::Logged("Stunt Ramp on '2 Pool': Landing Pad is not assigned."), 1);
}

}
