// Crashes in slow motion, photos, and the mathematics behind them.
#include <array>
#include <cmath>
#include <cstdio>
#include <filesystem>
#include <fstream>

#include "camera/ZELK_CrashCamera.h"
#include "camera/ZELK_HoodMotion.h"
#include "camera/ZELK_PhotoMode.h"
#include "camera/ZELK_ShotScoring.h"
#include "damage/softbody/ZELK_DeformationSolver.h"
#include "engine/audio/Audio.h"
#include "engine/core/Files.h"
#include "engine/core/Screen.h"
#include "engine/input/Input.h"
#include "engine/render/Graphics.h"
#include "tests/camera/CameraWorld.h"
#include "vehicle/ZELK.h"

using namespace engine;

namespace {

struct CrashShot : CameraWorld {
    ZELK_CrashCamera& crash = ZELK_CrashCamera::Instance();

    CrashShot() {
        Time::scale = 0.9f;  // no round numbers: they must come back bit for bit
        Time::stepLength = 0.0123f;
    }
    bool Begin() { return crash.BeginSequence(&car, car.Host().PointToWorld({0, 0, 2.4f}), -car.Host().Forward()); }
    // Turns the change of speed into the impulse that EvaluateImpact takes: 12 m/s on 1500 kg is
    // 18000 N s.
    bool Impact(float deltaV) {
        return crash.EvaluateImpact(&car, deltaV * car.Rigid()->mass, car.Host().PointToWorld({0, 0, 2.4f}), -car.Host().Forward());
    }
};

struct PhotoMode : CameraWorld {
    ZELK_PhotoMode& photos = ZELK_PhotoMode::Instance();
};

struct ShotScoring : testing::Test {
    TestWorld world;
    std::array<Hit, 32> hits;
    Vector3 position;
    // The subject is at (0, 1, 0) and 5 m is the distance wanted. A frame runs first, so that
    // boxes just added are in place.
    bool Select(Vector3 normal = {}) {
        world.Run(1);
        return ZELK_ShotScoring::SelectImpactShot({0, 1, 0}, normal, {0, 1, -2}, 5, kAllLayers, nullptr, hits, position);
    }
};

}

TEST_F(CrashShot, SlowsTimeAndGivesItBackExactly) {
    car.DeformationSolver()->InjectImpact(car.Host().PointToWorld({0, 0, 2.4f}), -car.Host().Forward(), 2);  // undented, it ends early
    ASSERT_TRUE(Begin());
    EXPECT_EQ(Time::scale, 0.9f * 0.25f);
    // Scale and step shrink by the same factor, to 0.225 and 0.003075, so the number of physics
    // steps per real second stays as it was, about 73.
    EXPECT_EQ(Time::stepLength, 0.0123f * 0.25f);
    world.Run(5);
    EXPECT_EQ(rig.cameraMode, CameraMode::CRASH);
    EXPECT_LT(glm::distance(Eye().Position(), crash.Host().Position()), 0.2f);

    world.RunSeconds(3);  // frames count real time
    EXPECT_EQ(crash.LastExitReason(), "duration");
    EXPECT_EQ(rig.cameraMode, CameraMode::TPS);
    EXPECT_EQ(Time::stepLength, 0.0123f);
    // The step is back at once, the scale climbs back over some moments and must land on exactly
    // 0.9.
    EXPECT_LT(Time::scale, 0.9f);
    world.RunSeconds(0.8f);
    EXPECT_EQ(Time::scale, 0.9f);
    EXPECT_FALSE(ZELK_CrashCamera::OwnsTimeNow());
}

TEST_F(CrashShot, SlowsShortStepsToNoneThatIsRefused) {
    Time::stepLength = 0.001f;
    crash.slowMotionScale = 0.05f;
    ASSERT_TRUE(Begin());
    world.Run(5);
    EXPECT_LT(Time::stepLength, 0.001f);
}

TEST_F(CrashShot, KeepsItsBaselineWhenOneFollowsAnother) {
    ASSERT_TRUE(Begin());
    world.Run(5);
    crash.EndSequence();
    world.Run(5);
    ASSERT_TRUE(crash.IsRecoveringTime());
    ASSERT_TRUE(Begin());
    // Begun while the scale is still climbing, the second shot must keep the 0.9 from before the
    // first. Capturing the value on the way would leave the game slower after each crash.
    EXPECT_EQ(crash.CapturedTimeScale(), 0.9f);
    crash.EndSequenceImmediate();
    EXPECT_EQ(Time::scale, 0.9f);
    EXPECT_EQ(Time::stepLength, 0.0123f);
}

TEST_F(CrashShot, LeavesTimeToWhoeverTakesIt) {
    // Somebody else stops time during the shot, with or without a step length of his own. The
    // camera must then let go: the foreign scale stays, and the step goes back to 0.0123 only if
    // nobody else has set it.
    for (const bool stepToo : {false, true}) {
        ASSERT_TRUE(Begin());
        Time::scale = 0;
        if (stepToo) Time::stepLength = 0.01f;
        world.Run(1);
        EXPECT_FALSE(ZELK_CrashCamera::IsActive());
        EXPECT_FALSE(ZELK_CrashCamera::OwnsTimeNow());
        world.RunSeconds(1);
        EXPECT_EQ(Time::scale, 0);
        EXPECT_EQ(Time::stepLength, stepToo ? 0.01f : 0.0123f);
        Time::scale = 0.9f;
    }
}

TEST_F(CrashShot, BeginsWithHardImpactsOfThePlayerOnly) {
    // The limit lies between 11.9 and 12.1 m/s. A refused impact is still recorded as the last
    // one.
    EXPECT_FALSE(Impact(11.9f));
    EXPECT_NEAR(crash.LastDeltaV(), 11.9f, 0.01f);
    EXPECT_TRUE(Impact(12.1f));
    crash.EndSequenceImmediate();
    // The pause after a shot ends between 4.8 and 5.1 s.
    world.RunSeconds(4.8f);
    EXPECT_FALSE(Impact(20));
    world.RunSeconds(0.3f);
    EXPECT_TRUE(Impact(20));
    crash.EndSequenceImmediate();

    // Without this the refusal below could come from the pause and would say nothing about the
    // missing player.
    crash.ResetCooldownForTesting();
    manager.activePlayerVehicle = nullptr;
    EXPECT_FALSE(Impact(20));
}

TEST_F(CrashShot, EndsWhenTheDriverActsAnewAndGivesTheViewBack) {
    crash.cancelOnInput = true;
    rig.ChangeCamera(CameraMode::FPS);
    for (float ZELK_Inputs::*const control :
         {&ZELK_Inputs::throttleInput, &ZELK_Inputs::brakeInput, &ZELK_Inputs::steerInput, &ZELK_Inputs::handbrakeInput}) {
        crash.ResetCooldownForTesting();
        (*driver.inputs).*control = 1;
        world.Run(5);
        ASSERT_TRUE(Begin());
        world.Run(20);
        EXPECT_TRUE(crash.InSequence());  // still the foot of before
        (*driver.inputs).*control = 0;
        world.Run(20);
        (*driver.inputs).*control = 1;
        world.Run(20);
        EXPECT_EQ(crash.LastExitReason(), "input");
        EXPECT_EQ(rig.cameraMode, CameraMode::FPS);
        (*driver.inputs).*control = 0;
        crash.EndSequenceImmediate();
        world.RunSeconds(1);
    }
}

TEST_F(CrashShot, ComesFromARealCrashAtAnyDistance) {
    Time::scale = 1;
    Time::stepLength = TestWorld::kStep;
    for (int i = 0; i < 8; ++i) {
        ZELK::Repair(&car);  // each crash is a first one, with no loose or lost part in the way
        manager.Transport({5, 0.5f, 5}, {});
        world.RunSeconds(1);
        // Moving the wall by 5 cm each time, 2.5 ms at 20 m/s, changes at which moment of a
        // physics step the car meets it.
        const Vector3 ahead = car.Host().Position() + Vector3(0, 0, 10 + 0.05f * static_cast<float>(i));
        SceneObject& wall = TestWorld::AddBox(ahead, {30, 4, 1});
        car.Rigid()->SetVelocity({0, 0, 20});
        EXPECT_LT(world.RunUntil([this] { return crash.InSequence(); }, 2), 1) << i;
        world.Run(2);
        EXPECT_LT(car.Host().PointToLocal(Eye().Position()).z, 2.3f);  // on the car's side of the wall
        crash.EndSequenceImmediate();
        crash.ResetCooldownForTesting();
        World::DestroyNow(&wall);
    }
}

TEST_F(CrashShot, ShowsWhoIsRammedAndEndsWithHim) {
    Time::scale = 1;
    Time::stepLength = TestWorld::kStep;
    // The car stands still, and a 4 t cube comes from its left at 35 m/s, so what starts the shot
    // is the blow that it receives.
    auto& ram = TestWorld::AddBox(car.Host().Position() - Vector3(8, -0.6f, 0), Vector3(2)).Add<RigidBody>();
    ram.mass = 4000;
    ram.SetVelocity({35, 0, 0});
    ASSERT_LT(world.RunUntil([this] { return crash.InSequence(); }, 2), 1);

    // Static, because a lambda that becomes a plain function pointer cannot capture a local. Set
    // to 0 separately, as the value outlives a run of the test.
    static int ended;
    ended = 0;
    void (*const count)(ZELK_CarController&) = [](ZELK_CarController&) { ++ended; };
    ZELK_Events::OnZELKCrashCamEnded.Add(count);
    World::DestroyNow(&car.Host());
    ZELK_Events::OnZELKCrashCamEnded.Remove(count);
    EXPECT_EQ(ended, 1);
}

TEST_F(CrashShot, CutsToANewPlaceWhenItsOwnIsTaken) {
    ASSERT_TRUE(ZELK::TriggerCrashCam());
    world.Run(2);
    const Vector3 first = Eye().Position();
    TestWorld::AddBox(first, Vector3(2));
    world.Run(2);
    ASSERT_TRUE(crash.InSequence());
    EXPECT_GT(glm::distance(Eye().Position(), first), 1.2f);
}

TEST_F(ShotScoring, LooksAgainstTheNormal) {
    ASSERT_TRUE(Select({0, 0, 1}));
    EXPECT_GT(position.z, 4);
    EXPECT_LT(std::abs(position.x), 0.01f);
    EXPECT_NEAR(glm::distance(position, Vector3(0, 1, 0)), 5, 0.01f);
}

TEST_F(ShotScoring, NeverStandsInsideAHouse) {
    TestWorld::AddBox({0, 5, 10}, {30, 10, 20});  // a line from within to its wall meets nothing
    // The subject is on the house's front face at z 0 and the normal points into the house, so the
    // favoured side is barred and the place must be on the other.
    ASSERT_TRUE(Select({0, 0, 1}));
    EXPECT_LT(position.z, -0.3f);
}

TEST_F(ShotScoring, ComesCloserUnderARoofAndGivesUpInABox) {
    // Inner faces stand 3.1 m out: 5 m does not fit sideways, half of it does.
    for (const float x : {-3.2f, 3.2f}) TestWorld::AddBox({x, 1.5f, 0}, {0.2f, 4, 6.6f});
    for (const float z : {-3.2f, 3.2f}) TestWorld::AddBox({0, 1.5f, z}, {6.6f, 4, 0.2f});
    ASSERT_TRUE(Select());
    EXPECT_NEAR(glm::distance(position, Vector3(0, 1, 0)), 2.5f, 0.01f);

    for (const float x : {-0.8f, 0.8f}) TestWorld::AddBox({x, 1, 0}, {0.2f, 3, 1.8f});
    for (const float z : {-0.8f, 0.8f}) TestWorld::AddBox({0, 1, z}, {1.8f, 3, 0.2f});
    TestWorld::AddBox({0, 2.6f, 0}, {2, 0.2f, 2});
    EXPECT_FALSE(Select());
    // The earlier call left a place in position, so this shows that a failed search clears it.
    EXPECT_EQ(position, Vector3());
}

TEST(HoodMotion, GivesWayToAccelerationsWithinItsLimits) {
    struct Case {
        Vector3 acceleration;      // g
        Vector3 position, angles;  // m, degrees
    };
    const ZELK_HoodMotionSettings settings{.enabled = true};
    // Twice the acceleration in the second case gives the same offset as the first, so the
    // movement stops at a limit. Braking has wider ones: 4 cm and 1.5 degrees against 3 cm and 1
    // degree.
    for (const Case& c : {Case{{0, 0, 1}, {0, 0, -0.03f}, {-1, 0, 0}}, Case{{0, 0, 2}, {0, 0, -0.03f}, {-1, 0, 0}},
                          Case{{0, 0, -1}, {0, 0, 0.04f}, {1.5f, 0, 0}}, Case{{0.5f, 0, 0}, {-0.01f, 0, 0}, {0, 0, 0.5f}}}) {
        ZELK_HoodMotion motion;
        const Vector3 a = c.acceleration * 9.81f;
        for (int i = 0; i < 100; ++i) {
            const float t = static_cast<float>(i) * 0.02f;
            // Velocity and place fit each other, as a jump in place would count as being put
            // elsewhere, which is what the last sample provokes with 100 m.
            motion.Sample(a * t, a * (t * t / 2), {}, true, 0.02f);
            motion.Step(settings, 0.02f);
        }
        EXPECT_LT(glm::distance(motion.Position(), c.position), 1e-4f);
        EXPECT_LT(glm::distance(motion.EulerAngles(), c.angles), 1e-2f);

        motion.Sample({}, {100, 0, 0}, {}, true, 0.02f);  // put elsewhere
        EXPECT_EQ(motion.LocalAcceleration(), Vector3());
        EXPECT_EQ(motion.Position(), Vector3());
    }
}

TEST_F(PhotoMode, StopsTheGameAndRestoresIt) {
    Time::scale = 0.7f;
    const Vector3 eye = Eye().Position();
    photos.EnterPhotoMode();
    // Entering twice must not take the stopped scale of 0 for the one to restore.
    photos.EnterPhotoMode();
    EXPECT_EQ(Time::scale, 0);
    EXPECT_TRUE(Audio::paused);
    EXPECT_FALSE(rig.Host().Active());
    world.Run(2);
    SceneObject& camera = *World::FindObject("ZELK_PhotoCamera");
    EXPECT_LT(glm::distance(camera.Position(), eye), 0.01f);

    photos.SetCameraMode(ZELK_PhotoMode::PhotoCameraMode::AutoOrbit);
    const float heading = ToEuler(camera.Rotation()).y;
    world.RunSeconds(1);
    // Turns 20 degrees per real second although time stands still. Wrap180 covers the step across
    // 180: from 170 to -170 is -340, which becomes 20.
    EXPECT_NEAR(Wrap180(ToEuler(camera.Rotation()).y - heading), 20, 0.5f);

    photos.SetCameraMode(ZELK_PhotoMode::PhotoCameraMode::FreeCam);
    photos.touchLeftStick = {0, -1};
    world.RunSeconds(20);
    EXPECT_NEAR(glm::distance(camera.Position(), car.Host().Position()), photos.freeCamMaxRadius, 0.01f);

    photos.ExitPhotoMode();
    world.Run(1);
    EXPECT_EQ(Time::scale, 0.7f);
    EXPECT_FALSE(Audio::paused);
    EXPECT_TRUE(rig.IsCameraActive());
    EXPECT_FALSE(World::FindObject("ZELK_PhotoCamera"));
}

TEST_F(PhotoMode, EndsACrashShotAndLeavesWithItsVehicle) {
    ASSERT_TRUE(ZELK_CrashCamera::Instance().BeginSequence(&car, car.Host().PointToWorld({0, 0, 2.4f}), -car.Host().Forward()));
    photos.EnterPhotoMode();
    EXPECT_FALSE(ZELK_CrashCamera::OwnsTimeNow());
    World::DestroyNow(&car.Host());
    world.Run(1);
    EXPECT_FALSE(ZELK_PhotoMode::IsActive());
    // Photo mode began within slow motion, so a return to the scale at that moment would give 0.25
    // instead of 1.
    EXPECT_EQ(Time::scale, 1);
}

TEST_F(PhotoMode, LikeTheCrashCameraLeavesTimeAloneWhileDisabled) {
    photos.SetEnabled(false);
    ZELK_CrashCamera::Instance().SetEnabled(false);
    EXPECT_FALSE(ZELK::TriggerCrashCam());
    ZELK::EnterPhotoMode();
    EXPECT_EQ(Time::scale, 1);
}

TEST_F(PhotoMode, AndTheRigIgnoreValuesThatMakeNoSense) {
    InputDevice& mouse = Input::AddDevice("Mouse");
    // The two large values are finite, but near the end of float's range, about 3.4e38, so
    // doubling or squaring them overflows.
    for (const float value : {std::nanf(""), 3e38f, -3e38f}) {
        rig.TriggerCollisionShake(value);
        rig.SeedTPSOrbit(value, value);
        mouse.Set("scroll", Vector2(value));
        world.Run(2);
        photos.SetFieldOfView(value);
        EXPECT_TRUE(Finite(photos.fieldOfView) && Finite(Eye().Rotation()));
        EXPECT_LT(glm::length(CarInPicture()), 20);
    }
    photos.SetCameraMode(static_cast<ZELK_PhotoMode::PhotoCameraMode>(3));
    EXPECT_STREQ(photos.CurrentModeName(), "Orbit");
}

TEST_F(PhotoMode, WritesEachPhotoAtTwiceTheScreensSize) {
    Graphics::Start(Graphics::Pictures::OnRequest);
    if (!Graphics::HasDevice()) GTEST_SKIP() << "no graphics device";
    const int width = std::exchange(Screen::width, 320), height = std::exchange(Screen::height, 180);
    const auto draw = [&] {
        world.Run(1);
        Graphics::DrawFrame();
        Graphics::FinishCaptures();
    };
    // Two requests before one frame is drawn: both files have to be written, under different
    // names.
    const std::string first = photos.CapturePhoto(), second = photos.CapturePhoto();
    draw();
    const std::string third = photos.CapturePhoto();
    draw();
    for (const std::string& path : {first, second, third}) {
        std::ifstream file(path, std::ios::binary);
        unsigned char head[24]{};
        file.read(reinterpret_cast<char*>(head), sizeof head);
        EXPECT_EQ(std::string(head + 1, head + 4), "PNG") << path;
        // A PNG holds its width in bytes 16 to 19 and its height in 20 to 23, highest byte first;
        // the lower two do for sizes below 65536. 640 reads as 2 and 128. A missing file leaves
        // zeros and fails.
        EXPECT_EQ(head[18] << 8 | head[19], 640);
        EXPECT_EQ(head[22] << 8 | head[23], 360);
    }
    EXPECT_NE(first, second);
    EXPECT_NE(second, third);

    const std::filesystem::path folder = Files::DataFolder() / "Photos";
    std::filesystem::remove_all(folder);
    // A plain file in the folder's place makes the write fail; the path must then show up in the
    // log. It is removed below, so that later photos find the name free.
    std::ofstream(folder) << "no folder";
    const std::string lost = photos.CapturePhoto();
    draw();
    EXPECT_EQ(TestWorld::Logged(lost), 1);
    std::filesystem::remove(folder);
    Screen::width = width;
    Screen::height = height;
    Graphics::Start(Graphics::Pictures::Never);
}
