// Winch, trailer, minibus and inspection, each played in its scene.
#include <gtest/gtest.h>

#include "camera/ZELK_Camera.h"
#include "challenges/minibus_route/MinibusSampleBoarding.h"
#include "challenges/trailer_delivery/TrailerDeliveryChallenge.h"
#include "challenges/vehicle_inspection/VehicleInspectionHinge.h"
#include "challenges/winch_recovery/WinchRecoveryChallenge.h"
#include "engine/core/Scenes.h"
#include "engine/core/Strings.h"
#include "engine/core/Time.h"
#include "engine/physics/RigidBody.h"
#include "engine/ui/CanvasInput.h"
#include "engine/ui/Element.h"
#include "input/touch/ZELK_MobileInputs.h"
#include "input/touch/ZELK_UI_MobileLayoutManager.h"
#include "replay/ZELK_ReplayDirector.h"
#include "tests/support/LayoutCheck.h"
#include "tests/support/TestPlayer.h"
#include "vehicle/ZELK.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/settings/ZELK_Settings.h"
#include "vehicle/trailer/ZELK_TrailerController.h"

using namespace engine;
using namespace QuorvanGames::Wendmoor;
using Keys = TestPlayer::Keys;
using Means = Input::Means;

namespace {

// One of the winch's four commands, by a device.
class WinchHand {
public:
    WinchHand(TestWorld& world, Means means) : user(means, [&world] { world.Run(1); }) {}

    void Spool(float direction) {  // 0 lets go
        const bool held = direction != 0;
        if (user.means == Means::Keys) {
            user.Hold("j", direction > 0);
            user.Hold("u", direction < 0);
        } else if (user.means == Means::Gamepad) {
            user.Hold("buttonSouth", held);
            user.Hold("buttonEast", held);
            Input::Device("Gamepad")->Set("leftStick", Vector2(0, direction));
        } else {
            if (held) {
                const Element& button = *TestUser::Find(direction > 0 ? "PAY OUT" : "REEL IN")->Get<Element>();
                finger = button.ToScreen({button.Area().x + 20, button.Area().y + 20});
            }
            user.Point(finger, held);
        }
    }
    void Attach() {
        if (user.means == Means::Touch) user.Press("ATTACH");
        else user.Tap(user.means == Means::Keys ? "g" : "buttonEast");
    }

private:
    TestUser user;
    Vector2 finger;
};

float Heading(Vector3 forward) { return glm::degrees(std::atan2(forward.x, forward.z)); }

}

TEST(WinchCable, BendsRoundFixedBoxesOnly) {
    TestWorld world;
    WinchRecovery::RecoveryCablePath path;
    SceneObject& wall = TestWorld::AddBox({0.5f, 5, 0}, {3, 10, 1});
    world.Run(1);
    ASSERT_TRUE(path.Solve({0, 1, -4}, {0, 1, 4}));
    ASSERT_EQ(path.Count(), 4);
    EXPECT_NEAR(path[1].x, -1.05f, 1e-3f);
    EXPECT_NEAR(path.Length(), 2 * std::hypot(1.05f, 3.45f) + 1.1f, 1e-3f);
    EXPECT_FALSE(path.Solve({0, 1, -4}, {0, 1, 0})) << "its end is enclosed";

    wall.Add<RigidBody>();
    world.Run(1);
    ASSERT_TRUE(path.Solve({0, 1, -4}, {0, 1, 4}));
    EXPECT_EQ(path.Count(), 2);
}

TEST(Winch, RecoversTheSledByEachDeviceButOnlyOnTheHook) {
    TestPlayer player("Winch");
    auto& recovery = player.Find<WinchRecovery::WinchRecoveryChallenge>();
    for (const Means means : {Means::Keys, Means::Gamepad, Means::Touch}) {
        SCOPED_TRACE(static_cast<int>(means));
        WinchHand hand(player.world, means);
        hand.Attach();
        player.world.RunSeconds(0.2f);
        EXPECT_TRUE(player.Reads("ATTACH found no load in reach")) << player.Screen();
        hand.Spool(1);
        float seconds = player.world.RunUntil([&] { return player.Reads("Hook in reach"); }, 20);
        hand.Spool(0);
        hand.Attach();
        ASSERT_TRUE(recovery.IsHooked()) << player.Screen();
        hand.Spool(-1);
        seconds += player.world.RunUntil([&] { return player.Reads("TASK COMPLETE"); }, 20);
        hand.Spool(0);
        ASSERT_TRUE(recovery.IsComplete()) << player.Screen();
        RecordProperty("seconds", RoundToInt(seconds));
        RecordProperty("peak", RoundToInt(recovery.PeakTension()));

        player.Retry();
        EXPECT_FALSE(recovery.IsComplete() || recovery.IsHooked());
        EXPECT_NEAR(recovery.CableMeters() + recovery.LoadTravelMeters(), 0, 0.01f);
    }
    recovery.load->SetPosition({0, 0.6f, -7});
    player.Hold({}, 1);
    EXPECT_FALSE(recovery.IsComplete());
    EXPECT_TRUE(TestWorld::log.empty()) << TestWorld::log.front();
}

TEST(Winch, TellsWhoDroveOffTooFarToComeBack) {
    TestPlayer player("Winch");
    RigidBody& sled = *player.Find<WinchRecovery::WinchRecoveryChallenge>().load;
    sled.SetPosition({0, 0.6f, -30});
    player.user.Hold("j", true);
    player.world.RunSeconds(19);
    EXPECT_TRUE(player.Reads("Back up to the sled")) << player.Screen();
    sled.SetPosition({0, 0.6f, -16});
    player.world.RunSeconds(0.2f);
    EXPECT_TRUE(player.Reads("Hook in reach")) << player.Screen();
}

TEST(Winch, ItsButtonsCoverNoKindOfTouchSteering) {
    using Steering = ZELK_Settings::MobileController;
    const TestScreen screen(TestScreen::kPhone);
    TestPlayer player("Winch");
    ZELK_Settings& settings = ZELK_MobileInputs::ZELKSettings();
    settings.mobileControllerEnabled = true;
    for (const Steering steering : {Steering::Joystick, Steering::SteeringWheel, Steering::Gyro, Steering::TouchScreen}) {
        settings.mobileController = steering;
        player.world.Run(3);
        SCOPED_TRACE(ToText(steering));
        EXPECT_EQ(LayoutFaults(), "");  // which does not know wheel and stick as controls
        for (const char* name : {"PAY OUT", "REEL IN", "ATTACH", "DETACH"}) {
            ASSERT_TRUE(TestUser::Find(name));
            std::vector<SceneObject*> hits;
            CanvasInput::Current()->HitsAt(TestUser::Find(name)->Get<Element>()->ToScreen({}), hits);
            for (const SceneObject* hit : hits) EXPECT_FALSE(hit->Inside(*ZELK_MobileInputs::Instance()->mobileCanvas)) << name;
        }
    }
}

TEST(Winch, LiftsItsBoomAndStallsAtItsGreatestPull) {
    TestPlayer player("Winch");
    auto& recovery = player.Find<WinchRecovery::WinchRecoveryChallenge>();
    WinchRecovery::WinchRecoveryEquipment& winch = *recovery.equipment;
    const auto work = [&](const char* key, float seconds) {
        player.user.Hold(key, true);
        player.world.RunSeconds(seconds);
        player.user.Hold(key, false);
    };
    work("period", 2.5f);
    EXPECT_GT(winch.CableOutlet()->Position().y, 4.5f);
    EXPECT_LT(AngleBetween(-winch.barrel->Right(), winch.rod->Right()), 0.5f) << "the rod stays in its barrel";
    work("comma", 2.5f);

    recovery.load->mass = 1e6f;
    player.Car().Rigid()->kinematic = true;
    work("j", 11);
    ASSERT_TRUE(winch.TryAttachWinchLoad());
    work("u", 5);
    EXPECT_EQ(winch.WinchTension(), winch.MaximumPull);
    EXPECT_GT(winch.WinchLength(), 9);
}

TEST(TrailerDelivery, CountsOnlyAnUnbrokenHoldAfterLeavingTheBay) {
    TrailerDelivery::DeliveryRun run;
    const auto hold = [&](int steps) {
        while (--steps > 0) EXPECT_FALSE(run.Step(true, true, true, true, 0.02f, 1));
        return run.Step(true, true, true, true, 0.02f, 1);
    };
    run.Start();
    EXPECT_FALSE(hold(60));
    EXPECT_EQ(run.Instruction(), TrailerDelivery::DeliveryInstruction::ExitBay);
    run.Step(true, false, true, true, 0.02f, 1);
    EXPECT_FALSE(hold(49));
    run.Step(true, true, true, false, 0.02f, 1);
    EXPECT_TRUE(hold(50));
    EXPECT_FALSE(hold(1));
}

TEST(TrailerDelivery, IsWonByALearnerWithTheKeyHeldDownButNotAskew) {
    TestPlayer player("Trailer Delivery");
    auto& delivery = player.Find<TrailerDelivery::TrailerDeliveryChallenge>();
    const SceneObject& trailer = delivery.Trailer()->Host();
    const auto hitch = [&] {
        EXPECT_TRUE(player.Until([&] { return player.Reads("fully inside"); }, [] { return Keys{.brake = true}; }, 10)) << player.Screen();
        player.Stop();
        EXPECT_TRUE(player.Reads("First follow the arrows")) << player.Screen();
    };
    const double start = Time::Now();
    hitch();
    ASSERT_TRUE(player.Follow(std::array{Vector3(0, 0, 3), Vector3(8, 0, 12), Vector3(16, 0, 12), Vector3(25, 0, 12)}, 12, 3, 40));
    player.Stop();

    // The trailer is aimed at the line, the car at an angle to the trailer, and the wheels at that angle.
    SeenLate<Vector2> eyes;
    const auto reverse = [&] {
        const Vector2 seen = eyes.Pass({trailer.Position().z - 12, Heading(trailer.Forward()) - 90});
        const float wanted = Clamp(0.8f * (Clamp(-9 * seen.x, -20, 20) - seen.y), -20, 20);
        const float error = -wanted - (Heading(player.seen.forward) - 90 - seen.y);
        return Keys{.brake = true, .steer = (error < -2) - (error > 2)};
    };
    player.Until([&] { return trailer.Position().x < -8; }, reverse, 60);
    player.Stop();
    player.Hold({.handbrake = true}, 1.5f);
    EXPECT_TRUE(player.Reads("TASK COMPLETE")) << player.Screen() << trailer.Position().x << " " << trailer.Position().z;
    EXPECT_GT(ZELK_SceneManager::Instance().activePlayerCamera->Host().Position().y, 9) << "the warehouse is in its way";
    RecordProperty("seconds", static_cast<int>(Time::Now() - start));

    player.Retry();
    player.Hold({}, 1.2f);
    EXPECT_TRUE(player.Reads("Reverse to attach"));
    hitch();
    ASSERT_TRUE(player.Follow(std::array{Vector3(0, 0, -2), Vector3(-4, 0, 6), Vector3(-9.5f, 0, 13)}, 10, 2, 40));
    player.Stop();
    player.Hold({.handbrake = true}, 2);
    EXPECT_FALSE(player.Reads("TASK COMPLETE"));
    EXPECT_TRUE(TestWorld::log.empty()) << TestWorld::log.front();
}

namespace {

// Through these points to a halt at the last. A gentle driver taps his pedals.
void DriveBus(TestPlayer& player, std::initializer_list<Vector3> points, bool gently) {
    const Vector3 *next = points.begin(), *last = points.end() - 1;
    int step = 0;
    const auto left = [&] { return glm::distance(player.seen.position + 0.2f * player.seen.velocity, *last + 0.5f * kUp); };
    const auto drive = [&] {
        if (next != last && glm::distance(player.seen.position, *next) < 7) ++next;
        const float slowing = gently ? 0.8f : 1.6f;  // m/s2
        const float limit = std::min(gently ? 24.0f : 36.0f, kKphPerMps * std::sqrt(2 * slowing * left()));
        Keys keys = player.Towards(*next, limit);
        keys.brake = player.seen.speed > std::max(limit + 2, 5.0f);
        if (gently && player.seen.speed > 4 && ++step % 24 >= 14) keys.throttle = keys.brake = false;
        return keys;
    };
    player.Until([&] { return left() < 2; }, drive, 90);
    player.Until([&] { return std::abs(player.seen.speed) < 0.3f; }, [] { return Keys{.handbrake = true}; }, 10);
}

float ServeRoute(TestPlayer& player, bool gently) {
    auto& route = player.Find<MinibusRoute::MinibusRouteChallenge>();
    const auto serve = [&](std::initializer_list<Vector3> points, float dwell) {
        DriveBus(player, points, gently);
        EXPECT_NEAR(route.DwellDuration(), dwell, 0.01f);
        const int served = route.StopsServed();
        EXPECT_TRUE(player.Until([&] { return route.StopsServed() > served; }, [] { return Keys{}; }, dwell + 0.5f))
            << player.Screen() << player.seen.position.x << " " << player.seen.position.z;
    };
    serve({{3.7f, 0, -45}}, 6.85f);
    serve({{3.2f, 0, -1}, {22, 0, -3.2f}, {40, 0, -3.7f}, {55, 0, -3.7f}}, 11.05f);
    serve({{99, 0, -3}, {102, 0, 25}, {102, 0, 97}, {75, 0, 103}, {55, 0, 103.7f}, {40, 0, 103.7f}}, 11.95f);
    player.Hold({}, 0.2f);
    EXPECT_TRUE(player.Reads("TASK COMPLETE") && player.Reads("RIDERS 9")) << player.Screen();
    return route.ComfortScore();
}

}

TEST(MinibusRoute, RewardsGentleDriving) {
    TestPlayer player("Minibus");
    const double start = Time::Now();
    const float gentle = ServeRoute(player, true);
    RecordProperty("seconds", static_cast<int>(Time::Now() - start));
    player.Retry();
    const float rough = ServeRoute(player, false);
    RecordProperty("gentle", RoundToInt(gentle));
    RecordProperty("rough", RoundToInt(rough));
    EXPECT_GT(gentle, 1.5f * rough);
    EXPECT_TRUE(TestWorld::log.empty()) << TestWorld::log.front();
}

TEST(MinibusRoute, RetryBreaksOffABoardingAndNobodyBoardsBesideTheBay) {
    TestPlayer player("Minibus");
    auto& boarding = player.Find<MinibusRoute::MinibusSampleBoarding>();
    DriveBus(player, {{3.7f, 0, -45}}, true);
    player.Hold({}, 3);
    ASSERT_TRUE(player.Reads("BOARDING")) << player.Screen();
    EXPECT_FALSE(player.Car().canControl || boarding.leftDoor->Rigid());

    player.Retry();
    player.Hold({}, 1.5f);
    EXPECT_TRUE(player.Car().canControl && boarding.leftDoor->Rigid() && boarding.rightDoor->Rigid());
    DriveBus(player, {{0.5f, 0, -45}}, true);
    player.Hold({.handbrake = true}, 3);
    EXPECT_TRUE(player.Reads("NEXT STOP  Market")) << player.Screen();
    player.Hold({.throttle = true}, 1);
    EXPECT_FALSE(player.Reads("Missed a stop")) << player.Screen();
    player.Hold({.throttle = true}, 7);
    EXPECT_TRUE(player.Reads("Missed a stop")) << player.Screen();
    player.Retry();
    EXPECT_FALSE(player.Reads("Missed a stop"));
}

TEST(MinibusRoute, TheDriverGetsTheBusBackHoweverBoardingEditingAndReplayOverlap) {
    TestPlayer player("Minibus");
    player.Hold({}, 1);
    auto& editor = player.Find<ZELK_UI_MobileLayoutManager>();
    const auto& route = player.Find<MinibusRoute::MinibusRouteChallenge>();
    const SceneObject& bay = route.CurrentStop()->Host();
    for (const bool editsFirst : {true, false}) {
        if (editsFirst) editor.EnterEditMode();
        ZELK::Transport(&player.Car(), bay.Position() + kUp * 0.5f, bay.Rotation());
        player.Hold({}, 1.5f);
        EXPECT_EQ(route.State(), MinibusRoute::MinibusRouteState::Boarding);
        if (!editsFirst) editor.EnterEditMode();
        player.user.Tap("p");
        EXPECT_FALSE(ZELK::IsReplayActive()) << "nobody sees it below the editor";
        EXPECT_EQ(ZELK::StartReplay(), ZELK_ReplayStartResult::Started);
        player.Step({});
        if (editsFirst) editor.ExitEditMode();
        ZELK::StopReplay();
        player.Step({});
        EXPECT_FALSE(player.Car().canControl);
        editor.ExitEditMode();
        player.Retry();
        player.Step({});
        EXPECT_TRUE(player.Car().canControl) << editsFirst;
    }
}

TEST(Inspection, EveryDoorOpensAndLatches) {
    TestWorld world;
    for (const auto load = Scenes::Load("Scenes/Inspection"); !load->done;) world.Run(1);
    world.RunSeconds(1);
    TestUser user(Means::Keys, [&] { world.Run(1); });
    for (const bool open : {true, false}) {
        for (const char* button : {"Bonnet", "Left door", "Right door", "Boot"}) user.Press(button);
        world.RunSeconds(1.5f);
        World::Each<VehicleInspection::VehicleInspectionHinge>([&](const VehicleInspection::VehicleInspectionHinge& hinge) {
            EXPECT_GT(hinge.OpenAngle(), 40) << hinge.Host().name;
            EXPECT_NEAR(hinge.CurrentAngle(), open ? hinge.OpenAngle() : 0, 1) << hinge.Host().name;
            EXPECT_EQ(hinge.IsLatched(), !open) << hinge.Host().name;
        });
    }
    user.Press("Above");
    EXPECT_TRUE(TestWorld::log.empty()) << TestWorld::log.front();
}
