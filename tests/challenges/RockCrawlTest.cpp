/*
 * Drives the rock crawl as a player would and checks its gates, penalties, finish and shed door.
 * The fixture loads the scene and finds the challenge and the shutter, and its helpers either
 * supply keys step by step or set the car down at a chosen place. Most checks read the score or
 * the text on the screen, while gate geometry and chassis contacts are also tested by direct
 * calls. Changes made to the challenge inside a test concern that test's own scene.
 */
#include <gtest/gtest.h>

#include "challenges/rock_crawl/QuarryServiceShutter.h"
#include "content/scenes/challenges/RockCrawl.h"
#include "engine/audio/AudioSource.h"
#include "engine/math/Rotation.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/Collision.h"
#include "engine/physics/RigidBody.h"
#include "engine/render/Light.h"
#include "tests/support/TestPlayer.h"
#include "vehicle/ZELK.h"

using namespace engine;
using QuorvanGames::Wendmoor::DemoSamples::QuarryServiceShutter;
using QuorvanGames::Wendmoor::RockCrawl::RockCrawlChallenge;

namespace {

struct RockCrawl : testing::Test {
    TestPlayer player{"Rock Crawl"};
    RockCrawlChallenge& crawl = TestPlayer::Find<RockCrawlChallenge>();
    QuarryServiceShutter& shutter = TestPlayer::Find<QuarryServiceShutter>();

    TestPlayer::Keys OnTheLine(float speed) const { return player.Towards(content::CrawlLine(player.seen.position.z + 4.5f), speed); }
    bool Finish(const std::function<TestPlayer::Keys()>& drive, float atMost = 120) {
        return player.Until([&] { return crawl.Finished(); }, drive, atMost);
    }
    TestPlayer::Keys StraightAtTheGate(float speed) const {
        // The target lies 2 m behind the gate, so he still has something to steer at while he
        // crosses its plane.
        return player.Towards(crawl.NextGate()->Host().PointToWorld(kForward * 2.0f), speed);
    }
    // Drops the car from 0.7 m above the given point and gives it 0.3 s to settle before the test
    // goes on.
    void Put(Vector3 ground, Quaternion turn = {}) {
        ZELK::Transport(&player.Car(), ground + kUp * 0.7f, turn, true);
        player.Hold({}, 0.3f);
    }
};

TEST_F(RockCrawl, ACarefulLineScoresHalfAsMuchAgainAndOpensTheShed) {
    int finishes = 0;
    crawl.onFinished.Add(crawl, [&] { ++finishes; });
    EXPECT_TRUE(player.Reads("Start    0/6\nCross all 6 gates with few penalties"));

    ASSERT_TRUE(Finish([&] { return OnTheLine(6); }));
    const int careful = crawl.Score();
    const float door = shutter.Host().Position().z;
    ASSERT_TRUE(player.Until([&] { return shutter.OpenFraction() > 0.5f; }, [&] { return OnTheLine(6); }, 10));
    EXPECT_TRUE(player.Reads("Rock crawl complete.") && player.Reads("FINISHED  -  SELECT RETRY")) << player.Screen();
    EXPECT_TRUE(shutter.warningLamp->Enabled() && shutter.motorSound->Playing());
    // The collider's centre less half its height is its lower edge, which has to rise together
    // with the rail.
    EXPECT_NEAR(shutter.shutterCollider->center.y - shutter.shutterCollider->size.y / 2, shutter.liftRail->Position().y, 0.01f);
    EXPECT_TRUE(player.Until([&] { return player.seen.position.z > door + 1; }, [&] { return OnTheLine(6); }, 10));
    EXPECT_FALSE(shutter.warningLamp->Enabled());
    EXPECT_EQ(finishes, 1);

    player.Stop();
    // The car now stands beyond the door's line. The replay is run until the door is shut again,
    // and leaving it must bring back the open door without moving the car.
    const Vector3 below = player.Car().Host().Position();
    player.PlayReplay();
    player.world.RunUntil([&] { return shutter.OpenFraction() == 0; }, 5);
    player.user.Tap("escape");
    player.Hold({.handbrake = true}, 1);
    EXPECT_LT(glm::distance(player.Car().Host().Position(), below), 0.05f) << "the door struck the car that was left below it";

    int careless = careful;
    // Tries several speeds and keeps the lowest score, stopping as soon as the gap is wide enough.
    // A careful 90, for example, needs a careless 60 or less, as 180 >= 180.
    for (const float speed : {30.0f, 33.0f, 27.0f, 36.0f}) {  // now and then the rocks let him through
        player.Retry();
        Finish([&] { return StraightAtTheGate(speed); }, 30);  // his score can only fall further
        careless = std::min(careless, crawl.Score());
        if (2 * careful >= 3 * careless) break;
    }
    EXPECT_EQ(shutter.OpenFraction(), 0);
    EXPECT_GE(careful, 70);
    EXPECT_GE(2 * careful, 3 * careless);
    EXPECT_EQ(TestWorld::log, std::vector<std::string>());
}

TEST_F(RockCrawl, GatesCountOnlyInOrderAndDrivenThrough) {
    const auto driveThrough = [&](int gate) {
        const SceneObject& opening = crawl.gates[gate]->Host();
        // In the gate's own frame this is 2 m below its centre and 1 m in front, so the car starts
        // before the plane and facing through it.
        Put(opening.PointToWorld({0, -2, -1}), opening.Rotation());
        return player.Until([&] { return opening.PointToLocal(player.seen.position).z > 0.3f; }, [&] { return OnTheLine(6); }, 5);
    };
    // Starts 1 m past the first gate, so that the way to the second does not lead through the
    // first.
    Put(crawl.gates[0]->Host().PointToWorld({0, -2, 1}));
    ASSERT_TRUE(driveThrough(1));
    EXPECT_EQ(crawl.GatesPassed(), 0);
    ASSERT_TRUE(driveThrough(0));
    EXPECT_TRUE(player.Reads("The Wash    1/6\nScore")) << player.Screen();

    const auto& gate = *crawl.gates[0];
    const auto crossing = [&](Vector3 from, Vector3 to) {
        return gate.TryGetCrossing(gate.Host().PointToWorld(from), gate.Host().PointToWorld(to));
    };
    const float post = gate.width / 2;
    // The path runs from z = -1 to z = 3 and meets the plane after 1 of its 4 m, hence 0.25. It
    // passes 0.1 m inside the post; the next one passes 0.1 m outside and must not count.
    EXPECT_NEAR(crossing({post - 0.1f, 0, -1}, {post - 0.1f, 0, 3}).value(), 0.25f, 1e-4f);
    EXPECT_FALSE(crossing({post + 0.1f, 0, -1}, {post + 0.1f, 0, 1}));
    EXPECT_FALSE(crossing(kForward, -kForward));

    // A replay opened in the very step through a gate does not lose it.
    const SceneObject& wash = crawl.gates[1]->Host();
    const RigidBody& body = *player.Car().Rigid();
    Put(wash.PointToWorld({0, -2, -1}), wash.Rotation());
    // Asks the body itself and not player.seen, so the loop ends on the step in which the car gets
    // across.
    player.Until([&] { return wash.PointToLocal(body.Position()).z > 0; }, [&] { return OnTheLine(6); });
    player.PlayReplay();
    player.world.Run(5);
    EXPECT_EQ(crawl.GatesPassed(), 1);
    player.user.Tap("escape");
    // The crossing is counted on the first step after the replay, not during it.
    player.Step({});
    EXPECT_EQ(crawl.GatesPassed(), 2);

    // With two of the six gates passed, coming up to the shed must leave the door shut.
    Put(shutter.Host().Position() - kForward * 4.0f);
    EXPECT_EQ(shutter.OpenFraction(), 0);
}

TEST_F(RockCrawl, ReversingKnocksAndRolloversCostPointsOnceEach) {
    player.Until([&] { return player.seen.speed < -5; }, [] { return TestPlayer::Keys{.brake = true}; }, 5);
    player.Hold({}, 0.5f);
    player.Stop();
    EXPECT_EQ(crawl.Score(), 95);

    SceneObject &rock = TestWorld::AddBox({0, 50, 0}, Vector3(1)), &other = TestWorld::AddBox({0, 60, 0}, Vector3(1));
    Collider* chassis = nullptr;
    player.Car().Host().Each<Collider>([&](Collider& collider) {
        // Takes the first collider that belongs to the car's main body, since the contacts below
        // have to come from the chassis.
        if (!chassis && collider.Body() == player.Car().Rigid()) chassis = &collider;
    });
    const auto knock = [&](SceneObject& on, float impulse) {
        const Contact contacts[]{{.own = chassis, .other = on.Get<Collider>()}};
        crawl.CountChassisContact(player.Car(), {.contacts = contacts, .impulse = kUp * impulse, .other = on});
        return crawl.Counted().chassisContacts;
    };
    // An impulse of 11 is too weak and 13 is enough. A second knock on the same rock straight
    // afterwards is not counted, one on another object is, and after 0.24 s the first rock counts
    // again.
    EXPECT_EQ(knock(rock, 11), 0);
    EXPECT_EQ(knock(rock, 13), 1);
    EXPECT_EQ(knock(rock, 13), 1);
    EXPECT_EQ(knock(other, 13), 2);
    player.Hold({}, 0.24f);
    EXPECT_EQ(knock(rock, 13), 3);

    // Lying at 90 degrees counts once. Coming back to 60 does not end that rollover, but 50 does,
    // so five poses make two rolls.
    for (const float roll : {90.0f, 60.0f, 90.0f, 50.0f, 90.0f}) Put({0, 5, -62}, TurnAbout(kForward, roll));
    EXPECT_TRUE(player.Reads("Score 11    Contacts 3    Reverse 1    Rolls 2")) << player.Screen();

    player.Retry();
    EXPECT_EQ(crawl.Score(), 100);
    EXPECT_LT(glm::distance(player.seen.position, crawl.retrySpawn->Position()), 0.2f);
}

TEST_F(RockCrawl, StaysIdleAndWarnsOnceOfAGateGivenTwice) {
    crawl.gates[3] = crawl.gates[1];
    // The gates are checked again here. The message must appear once even though the challenge
    // goes on running for another 0.2 s.
    crawl.ResetAttempt();
    player.Hold({}, 0.2f);
    EXPECT_EQ(TestWorld::Logged("Gates elements 1 and 3 are the same gate 'The Wash'"), 1);
    EXPECT_TRUE(player.Reads("SET UP THE CHALLENGE"));
}

}
