#include <gtest/gtest.h>

#include "challenges/timed_stage/TimedStageChallenge.h"
#include "content/scenery/RoadLine.h"
#include "content/scenes/challenges/TimedStage.h"
#include "engine/math/Rotation.h"
#include "engine/physics/RigidBody.h"
#include "tests/support/TestPlayer.h"
#include "vehicle/ZELK.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/car/ZELK_OtherAddons.h"
#include "vehicle/drivetrain/ZELK_FuelTank.h"

using namespace engine;
using namespace QuorvanGames::Wendmoor::TimedStage;

namespace {

GateSegment Through(double from, double to, double x = 0, double y = 0) { return {x, y, from, x, y, to, 4, 3}; }

TEST(TimedStageRun, TimesInsideOfAStepAndCountsOnlyTrueCrossings) {
    TimedStageRun run;
    run.Arm();
    const GateSegment finish = Through(-3, 1);
    for (const GateSegment& start : {Through(1, -1), Through(0, 1), Through(-1, 1, 4.1), Through(-1, 1, 0, -3.1)})
        run.Step(0.02, 4, 20, std::array{start, finish});
    const std::array both{Through(-1, 3), finish};
    run.Step(0.02, 40, 20, both);
    EXPECT_EQ(run.State(), StageState::Waiting);
    EXPECT_TRUE(run.Step(0.02, 4, 20, both));
    EXPECT_DOUBLE_EQ(run.ElapsedSeconds(), 0.01);

    run.Arm();
    EXPECT_FALSE(run.Step(0.02, 4, 20, std::array{both[1], both[0]}));
    EXPECT_DOUBLE_EQ(run.ElapsedSeconds(), 0.005);
}

struct TimedStage : testing::Test {
    TestPlayer player{"Timed Stage"};
    TimedStageChallenge& stage = TestPlayer::Find<TimedStageChallenge>();
    const content::RoadLine& road = content::TimedStageRoad();

    bool DriveUntil(const std::function<bool()>& reached) {
        const auto drive = [&] {
            const float along = road.NearestTo(player.seen.position);
            const float bend = std::max(std::abs(road.At(along + 15).bend), std::abs(road.At(along + 40).bend));
            return player.Towards(road.At(along + 20).position, bend > 1 / 120.0f ? 50 : 72);
        };
        return player.Until(reached, drive);
    }

    void DriveThrough(const TimedStageGate& gate) {
        const content::RoadLine::RoadSample before = road.At(road.NearestTo(gate.Host().Position()) - 6);
        ZELK::Transport(&player.Car(), before.position + kUp * 0.7f, Facing(before.forward), true);
        player.Hold({.throttle = true}, 3);
    }
};

TEST_F(TimedStage, IsWonThenLostByAMissedGate) {
    EXPECT_TRUE(player.Reads("CROSS THE START LINE") && player.Reads("00:00.000"));
    ASSERT_TRUE(DriveUntil([&] { return stage.State() == StageState::Finished; })) << player.Screen();
    player.Hold({}, 0.5f);
    EXPECT_TRUE(player.Reads("Timed stage complete.") && player.Reads("01:")) << player.Screen();
    RecordProperty("seconds", std::to_string(stage.ElapsedSeconds()));

    player.Retry();
    EXPECT_EQ(stage.State(), StageState::Waiting);
    ASSERT_TRUE(DriveUntil([&] { return stage.CheckpointsPassed() == 1; }));
    DriveThrough(*stage.checkpoints[2]);
    player.Hold({}, 3);
    EXPECT_TRUE(player.Reads("Missed a gate")) << player.Screen();
    DriveThrough(*stage.finishGate);
    EXPECT_TRUE(player.Reads("NEXT: CHECKPOINT 2")) << player.Screen();

    player.PlayReplay();
    const float stopped = stage.ElapsedSeconds();
    player.Hold({}, 1);
    EXPECT_EQ(stage.ElapsedSeconds(), stopped);
    EXPECT_EQ(TestWorld::log, std::vector<std::string>());
}

TEST_F(TimedStage, AReplayOpenedInTheVeryStepThroughAGateDoesNotLoseIt) {
    const RigidBody& body = *player.Car().Rigid();
    ASSERT_TRUE(DriveUntil([&] { return stage.startGate->Host().PointToLocal(body.Position()).z > 0; }));
    player.PlayReplay();
    player.world.Run(5);
    EXPECT_EQ(stage.State(), StageState::Waiting);
    player.user.Tap("escape");
    player.Step({});
    EXPECT_EQ(stage.State(), StageState::Running);
}

// Beside the road the car meets the slanted end of a rail; at a barrier it does not get on.
TEST_F(TimedStage, ARailLeadsBackAndWhoIsStuckIsToldToRetry) {
    const auto place = [&](float along, float beside, float turn) {
        const content::RoadLine::RoadSample at = road.At(along);
        ZELK::Transport(&player.Car(), at.position + at.right * beside + kUp * 0.7f, TurnAbout(kUp, turn) * Facing(at.forward), true);
        player.Hold({}, 0.3f);
    };
    constexpr float kBeforeRail = 840, kAlongIt = 870, kRail = 6.4f;  // m along the road, and from its middle
    place(kBeforeRail, -8.5f, 0);
    player.Car().Rigid()->SetVelocity(player.Car().Host().Forward() * 14.0f);
    player.Until([&] { return road.NearestTo(player.seen.position) > kAlongIt; }, [] { return TestPlayer::Keys{.throttle = true}; }, 15);
    const content::RoadLine::RoadSample there = road.At(road.NearestTo(player.seen.position));
    EXPECT_LT(std::abs(glm::dot(player.seen.position - there.position, there.right)), kRail);

    place(40, 5, 90);
    player.Hold({.throttle = true}, 8);
    EXPECT_FALSE(player.Reads("Backspace to retry"));
    player.Hold({.throttle = true}, 4);
    EXPECT_TRUE(player.Reads("Press Backspace to retry")) << player.Screen();
}

TEST_F(TimedStage, WhoSwitchedTheEngineOffIsToldHowToStartItUnlessTheTankIsEmpty) {
    player.user.Tap("i");
    player.Hold({.throttle = true}, 4);
    EXPECT_TRUE(player.Reads("The engine is off. Press I")) << player.Screen();
    player.user.Tap("i");
    player.Step({});
    EXPECT_FALSE(player.Reads("The engine is off.")) << "another press would stop it again";

    TestPlayer::Car().Addon(&ZELK_OtherAddons::FuelTank)->fuelTankCapacity = 0;
    player.Hold({.throttle = true}, 12);
    EXPECT_TRUE(player.Reads("Press Backspace to retry")) << player.Screen();

    player.Retry();
    player.Hold({.throttle = true}, 4);
    player.user.Tap("i");
    player.Hold({.throttle = true}, 4);
    EXPECT_TRUE(player.Reads("The engine is off.")) << "not before it has rolled out";
}

TEST_F(TimedStage, WarnsOnceOfAGateThatIsUsedTwice) {
    stage.checkpoints[1] = stage.startGate;
    player.Retry();
    player.Retry();
    EXPECT_EQ(TestWorld::Logged("Gate 'Start' is assigned more than once."), 1);
    EXPECT_TRUE(player.Reads("ASSIGN A VEHICLE AND GATES"));
}

}
