/*
 * Plays derby rounds in a simulated world and checks the match's figures together with what the
 * screen says. The fixture loads the scene first and then borrows the match and the player's car
 * from it. Some tests hold keys and let the cars really crash; others begin a round with StartWith
 * and deliver exact blows with Hit, so that damage, points and places can be worked out
 * beforehand. Knockouts and HUD text are read after a further step of the world.
 */
#include <gtest/gtest.h>

#include "camera/ZELK_Camera.h"
#include "challenges/destruction_derby/DerbyHUD.h"
#include "engine/audio/Audio.h"
#include "engine/core/Time.h"
#include "engine/physics/Collision.h"
#include "engine/physics/RigidBody.h"
#include "engine/ui/Text.h"
#include "tests/challenges/Rammer.h"
#include "tests/support/LayoutCheck.h"
#include "tests/support/TestPlayer.h"
#include "ui/settings/ZELK_UI_SettingsControls.h"
#include "vehicle/ZELK.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/ai/ZELK_AI.h"
#include "vehicle/base/ZELK_Events.h"

using namespace engine;
using namespace QuorvanGames::Wendmoor::DestructionDerby;

namespace {

struct Derby : testing::Test {
    TestPlayer player{"Derby"};
    DerbyMatch& match = TestPlayer::Find<DerbyMatch>();
    ZELK_CarController& you = TestPlayer::Car();

    ZELK_CarController& Rival(int index) { return *match.rivals[index]->CarController(); }

    // Fields the caller leaves out go back to their defaults, and a countdown passed in is
    // overwritten with 0. ResetRound then takes up the new settings, and one step gets the round
    // going.
    void StartWith(DerbySettings settings) {
        *match.settings = settings;
        match.settings->countdownSeconds = 0;
        match.ResetRound();
        player.Step({});
    }

    // A blow of that many N s, while the cars close on each other at these m/s.
    void Hit(ZELK_CarController& a, float speedOfA, ZELK_CarController& b, float speedOfB, float impulse) {
        // This points from a to b, so a positive speed brings either car closer. The speeds are
        // set and stepped before the events are sent, because the points depend on who was
        // closing.
        const Vector3 way = glm::normalize(b.Rigid()->Position() - a.Rigid()->Position());
        a.Rigid()->SetVelocity(way * speedOfA);
        b.Rigid()->SetVelocity(-way * speedOfB);
        player.Step({});
        ZELK_Events::Event_OnZELKCollisionEnter(a, {.impulse = way * impulse, .other = b.Host(), .body = b.Rigid()});
        ZELK_Events::Event_OnZELKCollisionEnter(b, {.impulse = -way * impulse, .other = a.Host(), .body = a.Rigid()});
    }
};

TEST_F(Derby, ARoundIsFoughtToItsEndAndRetryMendsEveryCar) {
    match.settings->roundSeconds = 30;
    player.Retry();
    const Vector3 grid = you.Rigid()->Position();
    player.Hold({.throttle = true}, 2.9f);
    EXPECT_LT(glm::distance(you.Rigid()->Position(), grid), 0.1f);

    ASSERT_TRUE(player.Until([&] { return match.State() == DerbyState::Finished; }, Rammer(player, match)));
    player.Step({});
    EXPECT_GT(match.Score(), 0);
    EXPECT_TRUE(player.Reads("SELECT RETRY")) << player.Screen();
    EXPECT_EQ(LayoutFaults(), "");

    player.Retry();
    EXPECT_LT(glm::distance(you.Rigid()->Position(), grid), 0.1f);
    EXPECT_FALSE(ZELK::IsCrashCamActive());
    player.world.RunUntil([&] { return match.State() == DerbyState::Running; });
    for (ZELK_CarController* car : {&you, &Rival(0), &Rival(1), &Rival(2), &Rival(3), &Rival(4)})
        EXPECT_TRUE(match.GetIntegrity(car) == 1 && car->canControl && car->engineRunning && ZELK::IsRepaired(car)) << car->Host().name;

    // Neither half a second of replay nor a ResetRound called during it may change the clock.
    const float clock = match.SecondsRemaining();
    ZELK::StartReplay();
    player.Hold({}, 0.5f);
    ASSERT_TRUE(ZELK::IsReplayActive());
    match.ResetRound();
    EXPECT_EQ(match.SecondsRemaining(), clock);
    EXPECT_EQ(TestWorld::log, std::vector<std::string>());
}

TEST_F(Derby, TheViewStaysAheadAndInsideAndWhoStandsIsToldToBackOff) {
    const SceneObject& eye = ZELK_SceneManager::Instance().activePlayerCamera->Host();
    constexpr float kWall = 35;  // m from the middle
    player.world.RunUntil([&] { return match.State() == DerbyState::Running; });
    // The car starts 4 m from the wall at its back, at z = -31, and reverses into it. The view
    // must keep facing the way the car faces, within about 45 degrees, and must not end up behind
    // the wall.
    ZELK::Transport(&you, {0, 0.5f, 4 - kWall}, {}, true);
    player.Until([&] { return you.speed < -10; }, [] { return TestPlayer::Keys{.brake = true}; }, 4);
    EXPECT_GT(glm::dot(eye.Forward(), you.Host().Forward()), 0.7f);
    player.Hold({}, 1);
    EXPECT_LT(std::abs(eye.Position().z), kWall);

    ZELK::Transport(&you, {0, 0.5f, kWall - 3}, {}, true);
    player.Hold({.throttle = true}, 5);
    EXPECT_TRUE(player.Reads("Only speed hurts")) << player.Screen();
}

TEST_F(Derby, ABlowHurtsWhoIsHitAndScoresForWhoCloses) {
    // 1399 does nothing, while 1401 costs the struck car 0.05. A car that drives into a resting
    // one takes 0.35 of that, 0.0175, and earns 100 points for a whole car's worth of damage, so
    // 0.05 gives 5. If both close, both take the full damage and both score. At 0.4 m/s there is
    // damage but no points.
    const struct {
        float yourSpeed, theirSpeed, impulse;
        float yourDamage, theirDamage;
        int yourPoints, theirPoints;
    } blows[]{{8, 0, 1399, 0, 0, 0, 0},
              {8, 0, 1401, 0.0175f, 0.05f, 5, 0},
              {0, 8, 20000, 0.65f, 0.2275f, 0, 65},
              {5, 5, 5950, 0.236f, 0.236f, 24, 24},
              {0.4f, 0, 5950, 0.236f, 0.236f, 0, 0}};
    for (const auto& blow : blows) {
        StartWith({});
        Hit(you, blow.yourSpeed, Rival(2), blow.theirSpeed, blow.impulse);
        EXPECT_NEAR(1 - match.PlayerIntegrity(), blow.yourDamage, 0.002) << blow.impulse;
        EXPECT_NEAR(1 - match.GetIntegrity(&Rival(2)), blow.theirDamage, 0.002) << blow.impulse;
        EXPECT_EQ(std::pair(match.Score(), match.GetScore(&Rival(2))), std::pair(blow.yourPoints, blow.theirPoints)) << blow.impulse;
    }
}

TEST_F(Derby, TheLastTwoGoOutTogetherAndDraw) {
    StartWith({.maximumDamage = 1, .samePairInterval = 0});
    // Rival(3) loses 0.35 by ramming Rival(2), so the last blow can take just 0.65 from it. That
    // makes 65 points, and the knockout adds 40.
    for (int i = 0; i < 4; ++i) Hit(Rival(i + 1), 8, Rival(i), 0, 20000);
    player.Step({});
    EXPECT_EQ(match.GetScore(&Rival(4)), 65 + 40);
    EXPECT_EQ(TestPlayer::Find<DerbyHUD>().knockoutFeed->Value(), "KNOCKOUT: Lemon Lou\nKNOCKOUT: Green Gus\nKNOCKOUT: Violet Vi");
    EXPECT_FALSE(Rival(0).canControl || Rival(0).engineRunning);
    EXPECT_EQ(match.rivals[4]->target, &you.Host());

    // Rival(4) has 0.65 left after its own ramming. This blow weakens it further, so that the 0.35
    // it suffers in the next one finishes it along with the player.
    Hit(you, 8, Rival(4), 0, 6000);
    player.Step({});
    match.settings->fullDamageImpulse = 0;
    Hit(you, 0, Rival(4), 8, 20000);
    player.Step({});
    EXPECT_TRUE(player.Reads("ROUND DRAW  |  PLACE #1 (TIED)  |  SELECT RETRY")) << player.Screen();
    EXPECT_EQ(match.GetPlace(&Rival(3)), 3);
}

TEST_F(Derby, WhenTimeIsUpPointsDecideAndRetryMayComeFromAListener) {
    StartWith({.roundSeconds = 1});
    Hit(Rival(0), 8, Rival(1), 0, 20000);
    Hit(Rival(2), 8, Rival(3), 0, 20000);
    // ResetRound is called here while the match is still telling its listeners, so it has to wait:
    // the old result stays readable, and the countdown of 3 set afterwards counts for the new
    // round. Rivals 0 and 2 tie at 65 points, which leaves no winner and puts the player third.
    match.onRoundFinished.Add(match, [&] {
        match.ResetRound();
        EXPECT_EQ(match.Result(), DerbyResult::Loss);
        EXPECT_EQ(match.Winner(), nullptr);
        EXPECT_EQ(match.PlayerPlace(), 3);
        match.settings->countdownSeconds = 3;
    });
    player.Hold({}, 1.1f);
    EXPECT_TRUE(player.Reads("START IN 3")) << player.Screen();
}

TEST_F(Derby, TheSettingsPauseItAndPhotoModeDoesNotKeepThePause) {
    player.user.Tap("escape");
    player.Step({});
    EXPECT_EQ(Time::scale, 0);
    // Photo mode begins and ends while the settings hold time at 0. It must hand back that 0, and
    // closing the settings must still lead to 1.
    ZELK::EnterPhotoMode();
    player.Hold({}, 0.1f);
    EXPECT_EQ(Time::scale, 0);
    ZELK::ExitPhotoMode();
    player.Step({});
    EXPECT_EQ(Time::scale, 0);
    player.user.Tap("escape");
    player.Hold({}, 1);
    EXPECT_EQ(Time::scale, 1);
}

TEST_F(Derby, OnlyThePlayersSwitchKeepsSoundOff) {
    auto& sound = player.Find<ZELK_UI_SetAudio>();
    // The pause and the player's switch are separate flags. Leaving menu and replay has to clear
    // the first and leave the second as it was set, in both directions.
    for (const bool on : {true, false, true}) {
        player.Hold({}, 1.5f);
        player.user.Tap("escape");
        player.Step({});
        EXPECT_TRUE(Audio::paused);
        sound.SetAudioEnabled(on);
        player.user.Press("Replay");
        EXPECT_TRUE(ZELK::IsReplayActive());
        player.user.Tap("space");
        player.user.Tap("escape");
        player.Hold({}, 0.1f);
        EXPECT_FALSE(ZELK::IsReplayActive());
        EXPECT_FALSE(Audio::paused);
        EXPECT_EQ(Audio::off, !on);
    }
}

TEST_F(Derby, ABadSetUpOrASecondMatchIsToldAndStaysOff) {
    // The host stays inactive while the component is added and filled, so that the checks made on
    // activation see the finished set-up. The spoiling comes last, to overrule the copied fields.
    const auto copy = [&](const std::function<void(DerbyMatch&)>& spoil) {
        SceneObject& host = World::Create("Other");
        host.SetActive(false);
        auto& other = host.Add<DerbyMatch>();
        other.settings = match.settings;
        other.player = match.player;
        other.rivals = match.rivals;
        other.arenaFloor = match.arenaFloor;
        spoil(other);
        host.SetActive(true);
        player.Step({});
        EXPECT_FALSE(other.Enabled());
    };
    copy([](DerbyMatch&) {});
    EXPECT_EQ(TestWorld::Logged("Another Derby Match ('Derby Match') is already active."), 1);
    copy([](DerbyMatch& other) { other.rivals[1] = other.rivals[0]; });
    EXPECT_EQ(TestWorld::Logged("Derby Match on 'Other': Rivals element 1 ('AI') needs its own active ZELK vehicle"), 1);
    EXPECT_FALSE(match.rivals[0]->Enabled());
}

}
