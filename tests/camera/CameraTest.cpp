// The player's camera: choosing a view, following the car, what disturbs the picture.
#include <cmath>

#include "camera/ZELK_CinematicCamera.h"
#include "camera/ZELK_FixedCamera.h"
#include "camera/ZELK_HoodCamera.h"
#include "camera/ZELK_WheelCamera.h"
#include "effects/particles/ZELK_Exhaust.h"
#include "engine/audio/LowPassFilter.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/Cube.h"
#include "engine/physics/Physics.h"
#include "engine/ui/PointerEvent.h"
#include "input/ZELK_InputManager.h"
#include "tests/camera/CameraWorld.h"
#include "vehicle/car/ZELK_OtherAddons.h"
#include "vehicle/trailer/ZELK_TrailerAttacher.h"
#include "vehicle/trailer/ZELK_TrailerController.h"

using namespace engine;

namespace {

struct ViewChoice : CameraWorld {};
struct ChaseView : CameraWorld {};
struct OtherViews : CameraWorld {};
struct Shakes : CameraWorld {
    // Measures shake only where the view rests its pivot at the origin, as the chase view does;
    // the top view rests it topCameraDistance back.
    float Shift() const { return glm::length(rig.pivot->LocalPosition()); }
};

}

TEST_F(ViewChoice, GoesRoundWhatVehicleAndSceneOffer) {
    // Asks for the next view and runs a frame, again and again, until the chase view comes round.
    // The cap of 9 lets a round that misses it fail the comparison instead of looping forever.
    const auto views = [this] {
        std::vector<CameraMode> seen;
        do {
            ZELK_InputManager::ChangeCamera();
            world.Run(1);
            seen.push_back(rig.cameraMode);
        } while (seen.back() != CameraMode::TPS && seen.size() < 9);
        return seen;
    };
    using enum ZELK_Camera::CameraMode;
    EXPECT_EQ(views(), (std::vector{FPS, WHEEL, FIXED, CINEMATIC, TPS}));

    // These flags put TOP in and take WHEEL out, and destroying its camera takes FIXED out, so the
    // order of the rest shows too.
    rig.useTopCameraMode = true;
    rig.useWheelCameraMode = false;
    World::DestroyNow(&World::Find<ZELK_FixedCamera>()->Host());
    EXPECT_EQ(views(), (std::vector{FPS, CINEMATIC, TOP, TPS}));

    rig.ChangeCamera(TOP);  // chosen directly, it does not count in the round
    rig.ChangeCamera();
    EXPECT_EQ(rig.cameraMode, FPS);
}

TEST_F(ViewChoice, RefusesWhatCannotBeShown) {
    World::DestroyNow(car.Host().FindBelow<ZELK_HoodCamera>());
    World::DestroyNow(World::Find<ZELK_CinematicCamera>());
    // Two of these modes have just lost their camera; the other two are refused although nothing
    // of theirs was removed. The four refusals together leave 4 messages and the chase view.
    for (const CameraMode mode : {CameraMode::FPS, CameraMode::CINEMATIC, CameraMode::CRASH, CameraMode::REPLAY}) {
        rig.ChangeCamera(mode);
        EXPECT_EQ(rig.cameraMode, CameraMode::TPS);
    }
    EXPECT_EQ(TestWorld::log.size(), 4u);
    EXPECT_EQ(TestWorld::Logged("no Hood Camera"), 1);
}

TEST_F(ViewChoice, FallsBackWhenItsPlaceVanishes) {
    rig.ChangeCamera();
    world.Run(2);
    ASSERT_EQ(rig.cameraMode, CameraMode::FPS);
    World::DestroyNow(&car.Host().FindBelow<ZELK_HoodCamera>()->Host());
    world.Run(2);
    EXPECT_EQ(rig.cameraMode, CameraMode::TPS);
    EXPECT_EQ(rig.cameraSwitchCount, 0);
    EXPECT_GT(CarInPicture().z, 4);
}

TEST_F(ViewChoice, ANewVehicleNeedsNoCinematicCamera) {
    World::DestroyNow(&World::Find<ZELK_CinematicCamera>()->Host());
    const TestDriver other(content::Coupe(), {5, 1, 50});
    world.Run(3);
    EXPECT_EQ(rig.cameraTarget.playerVehicle, &other.car);
    EXPECT_EQ(TestWorld::exceptions, 0);
}

TEST_F(ViewChoice, GivesTheRigAwayAndTakesItBack) {
    const Vector3 before = rig.Host().Position();
    // Keeps place and mode. What is then changed from outside, and the second suspension that sees
    // those changed values, must not replace what the first one kept.
    rig.SuspendControl();
    rig.Host().SetPosition({50, 50, 50});
    rig.cameraMode = CameraMode::TOP;
    world.Run(5);
    rig.SuspendControl();  // keeps what it knows
    EXPECT_EQ(rig.Host().Position(), Vector3(50, 50, 50));
    rig.ResumeControl(true);
    EXPECT_EQ(rig.Host().Position(), before);
    EXPECT_EQ(rig.cameraMode, CameraMode::TPS);
    EXPECT_TRUE(rig.ActiveAndEnabled());
}

TEST_F(ChaseView, FramesEveryVehicle) {
    using namespace content;
    for (const VehicleModel& model : kVehicles) {
        const VehicleSpec spec = model.spec();
        const TestDriver other(spec, {5, 1, 50});
        world.RunSeconds(3);
        ASSERT_EQ(rig.cameraTarget.playerVehicle, &other.car);
        // Multiplying by side folds both rear corners into one check: each must lie 130 to 370
        // pixels out from the middle, so the left one at x 590 to 830 and the right one at 1090 to
        // 1330.
        for (const float side : {-1.0f, 1.0f}) {
            const Vector3 corner =
                rig.actualCamera->ToScreen(other.car.Host().PointToWorld({side * spec.body.halfWidth, 0, spec.body.rear}));
            EXPECT_GT(corner.y, 0) << spec.name;  // pixels of 1920 by 1080
            EXPECT_NEAR(side * (corner.x - 960), 250, 120) << spec.name;
        }
        World::DestroyNow(&other.car.Host());
    }
}

TEST_F(ChaseView, FramesACarThatLiesSteeplyAsOneOnTheRoad) {
    const float height = rig.SettledTPSHeight();
    // Nose down, nose up and turned, and on its roof: the height must come out within 5 cm of the
    // level car's, however the box around the tilted car may grow.
    for (const Vector3& angles : {Vector3(50, 0, 0), Vector3(-30, 90, 0), Vector3(0, 0, 180)}) {
        car.Host().SetRotation(FromEuler(angles));
        rig.SetTarget(&car);  // as after photo mode and replays
        EXPECT_NEAR(rig.SettledTPSHeight(), height, 0.05f);
    }
    manager.Transport(Vector3(5, 40, 5), FromEuler({50, 0, 0}));
    world.Run(5);
    rig.SetTarget(&car);
    world.Run(1);
    // Looking along the nose would give a y of about -0.77, the sine of 50 degrees; 0.3 allows
    // some 17 degrees.
    EXPECT_LT(std::abs(Eye().Forward().y), 0.3f);  // not at the ground below its nose
}

TEST_F(ChaseView, HoldsTheCarStillInThePicture) {
    Time::frameLength = 1.0f / 60;  // frames and physics steps drift past each other
    rig.TPSShake = false;
    driver.car.Host().Each<ZELK_Exhaust>([](ZELK_Exhaust& tip) { tip.triggerCameraShake = false; });
    driver.inputs->throttleInput = 1;
    Vector3 place = CarInPicture(), movement;
    float roughest = 0;  // m per frame, from one frame to the next
    for (int frame = 0; frame < 60 * 45; ++frame) {
        if (frame > 60 * 30) driver.inputs->steerInput = std::sin(static_cast<float>(frame) / 60) * 0.1f;
        world.Run(1);
        const Vector3 next = CarInPicture() - place;
        // Compares two successive movements, so a steady drift while the car gains speed costs
        // nothing: 3 mm in each frame gives 0, 3 mm in one frame alone gives 3 mm and fails. Frame
        // 0 has no movement before it.
        if (frame > 0) roughest = std::max(roughest, glm::length(next - movement));
        movement = next;
        place += next;
    }
    // Proves that the car was fast; a standing one would pass the next check without effort.
    EXPECT_GT(driver.Speed(), 190);
    EXPECT_LT(roughest, 0.002f);
}

TEST_F(ChaseView, ComesAlongWhenTheCarIsPutElsewhere) {
    for (const CameraMode mode : {CameraMode::TPS, CameraMode::TOP}) {
        rig.ChangeCamera(mode);
        world.RunSeconds(1);
        const Vector3 before = CarInPicture();
        // The chase view turns with the car, the top view is tried without a turn. CarInPicture is
        // in the eye's axes, so it stays the same if the rig moves and turns along.
        const float turn = mode == CameraMode::TPS ? 150.0f : 0.0f;
        manager.Transport(car.Host().Position() + Vector3(300, 0, 100), FromEuler({0, turn, 0}) * car.Host().Rotation());
        for (int frame = 0; frame < 5; ++frame) {
            world.Run(1);
            EXPECT_LT(glm::distance(CarInPicture(), before), 0.05f);
        }
    }
}

TEST_F(ChaseView, StaysOnThisSideOfWalls) {
    // Its near face is at z 0.7 + 0.2 = 0.9 and the car at z 5. The near plane's distance comes on
    // top below, or the picture would cut into the wall.
    TestWorld::AddBox({5, 2, 0.7f}, {20, 4, 0.4f});  // right behind the car
    for (const float heading : {0.0f, 20.0f, -45.0f}) {
        rig.SeedTPSOrbit(10, heading);
        world.Run(20);
        EXPECT_GT(Eye().Position().z, 0.9f + rig.actualCamera->nearPlane) << heading;
        Hit(20000);  // would push it through
        for (int frame = 0; frame < 30; ++frame) {
            world.Run(1);
            EXPECT_GT(Eye().Position().z, 0.9f + rig.actualCamera->nearPlane) << heading;
        }
    }
    rig.SeedTPSOrbit(-15, 180);  // from below the road
    world.Run(20);
    EXPECT_GT(Eye().Position().y, rig.actualCamera->nearPlane);
}

TEST_F(ChaseView, TurnsAtOnceWhenThePlayerLooksBack) {
    for (const ZELK_Camera::TPSMode method : {ZELK_Camera::TPSMode::TPS2, ZELK_Camera::TPSMode::TPS1}) {
        rig.tPSMode = method;
        ZELK_InputManager::LookBackCamera(true);
        world.Run(1);
        // One frame must do: 0.9 leaves 26 degrees around straight back, so a smooth swing would
        // still be on its way.
        EXPECT_LT(Eye().Forward().z, -0.9f);
        ZELK_InputManager::LookBackCamera(false);
        world.Run(1);
        EXPECT_GT(Eye().Forward().z, 0.9f);
    }
    rig.tPSMode = ZELK_Camera::TPSMode::TPS2;
    ZELK_InputManager::LookBackCamera(true);
    manager.Transport(Vector3(0, 40, 0), FromEuler({40, 0, 0}));  // off a ramp: no other view than a moment before
    world.Run(2);
    EXPECT_LT(AngleBetween(Eye().Forward(), -car.Host().Forward()), 15);
}

TEST_F(ChaseView, ReturnsFromLookingAroundOnceTheCarDrives) {
    // The car stands, so the sideways look has to last these five seconds; throttle, not time,
    // brings the view back behind the car.
    rig.ApplyActivityOpeningOrbit(&car, {90, 20});
    world.RunSeconds(5);
    EXPECT_GT(Eye().Forward().x, 0.8f);
    driver.inputs->throttleInput = 1;
    world.RunSeconds(8);
    EXPECT_GT(Eye().Forward().z, 0.9f);
}

TEST_F(ChaseView, BeginsToLookAroundFromWhereItLooks) {
    // Looks almost straight back, z about -0.97. A drag that began from a reset heading of 0 would
    // show a z near 1 instead.
    rig.SeedTPSOrbit(10, 170);
    world.RunSeconds(1);
    rig.ResetCamera();  // with a finger on the screen
    PointerEvent drag{.delta = {10, 0}};
    rig.OnDrag(drag);
    world.Run(1);
    EXPECT_LT(Eye().Forward().z, -0.9f);
}

TEST_F(ChaseView, BeginsToLookUpAndDownFromTheSlopeThatItFollows) {
    constexpr float kSlope = 12;  // degrees, downhill
    const Quaternion slope = FromEuler({kSlope, 0, 0});
    TestWorld::AddBox({0, 20, 0}, {60, 1, 60}, slope);
    // Lifted 1.2 m along the slope's normal from the middle of a slab 1 m thick, the car's origin
    // starts 0.7 m above the surface.
    manager.Transport(Vector3(0, 20, 0) + slope * kUp * 1.2f, slope);
    driver.inputs->handbrakeInput = 1;
    world.RunSeconds(3);
    const Vector3 before = Eye().Forward();
    PointerEvent drag{.delta = {0, 10}};  // by a degree
    rig.OnDrag(drag);
    world.Run(1);
    // The drag accounts for 1 degree. Beginning from a level pitch would jump by about the 12
    // degrees of the slope.
    EXPECT_LT(AngleBetween(Eye().Forward(), before), 1.5f);
}

TEST_F(ChaseView, ShowsTheTrailerToo) {
    SceneObject& hitch = car.OtherAddonsManager()->Host().AddChild("Hitch");
    auto& trailer = World::Create("Trailer").Add<ZELK_TrailerController>();
    trailer.SetEnabled(false);  // it only has to be there
    trailer.attached = true;
    trailer.Host().SetPosition(car.Host().Position() - Vector3(0, 0, 6));
    SceneObject& box = MakeCube(trailer.Host().AddChild("Box"));
    box.SetLocalScale({2, 2, 5});
    box.layer = car.Host().layer;  // vehicles do not hide each other
    hitch.Add<ZELK_TrailerAttacher>().attachedTrailer = &trailer;

    world.RunSeconds(4);
    EXPECT_EQ(rig.cameraMode, CameraMode::TRUCKTRAILER);
    // Half of the box's 2, 2 and 5 m gives its lower right rear corner, which must stay above the
    // bottom edge of the picture and clear of its right side.
    const Vector3 rear = rig.actualCamera->ToScreen(trailer.Host().Position() + Vector3(1, -1, -2.5f));
    EXPECT_GT(rear.y, 0);
    EXPECT_LT(rear.x, 1500);

    const float height = rig.SettledTPSHeight();
    rig.cameraMode = CameraMode::TPS;  // as replays do
    rig.SetTarget(&car);
    world.Run(2);
    // Compared exactly: taking the same car and trailer as the target again must not add the
    // trailer's share a second time.
    EXPECT_EQ(rig.SettledTPSHeight(), height);

    trailer.manualSetCameraDistanceAndHeight = true;
    rig.SetTarget(&car);
    world.RunSeconds(3);
    EXPECT_EQ(rig.TPSDistance, trailer.TPSDistance);

    World::DestroyNow(&trailer.Host());
    world.RunSeconds(3);
    EXPECT_EQ(rig.cameraMode, CameraMode::TPS);
    EXPECT_NEAR(CarInPicture().z, 6.5f, 0.5f);
}

TEST_F(ChaseView, StandsStillWithTimeUnlessAskedToMove) {
    Time::scale = 0;
    world.Run(1);
    const Vector3 before = Eye().Position();
    car.Host().SetPosition(car.Host().Position() + Vector3(0, 0, 30));
    world.Run(3);
    EXPECT_EQ(Eye().Position(), before);
    rig.forceUpdateWhileFrozen = true;
    world.Run(1);
    EXPECT_NEAR(Eye().Position().z, before.z + 30, 0.1f);
}

TEST_F(OtherViews, SitOnTheVehicle) {
    rig.hoodMotion = {.enabled = true};
    rig.ChangeCamera(CameraMode::FPS);
    driver.inputs->throttleInput = 1;
    world.RunSeconds(2);
    const SceneObject& seat = rig.cameraTarget.HoodCamera()->Host();
    const float back = seat.PointToLocal(rig.Host().Position()).z;
    EXPECT_LT(back, -0.005f);  // pressed into the seat
    // The seat gives way by 3 cm at most towards the back; the extra millimetre is for rounding.
    EXPECT_GT(back, -0.031f);
    rig.ResetHoodMotion();
    EXPECT_LT(glm::distance(rig.Host().Position(), seat.Position()), 1e-4f);

    rig.ChangeCamera(CameraMode::WHEEL);
    world.Run(1);
    EXPECT_LT(glm::distance(rig.Host().Position(), rig.cameraTarget.WheelCamera()->Host().Position()), 1e-4f);
}

TEST_F(OtherViews, WaitForTheCarBesideTheRoad) {
    driver.inputs->throttleInput = 1;
    world.RunSeconds(5);
    rig.ChangeCamera(CameraMode::FIXED);
    world.Run(2);
    int moves = 0;
    for (int frame = 0; frame < 600; ++frame) {
        const Vector3 before = Eye().Position();
        world.Run(1);
        moves += glm::distance(before, Eye().Position()) > 20;
        const Vector3 seen = CarInPicture();
        const bool close = glm::length(seen) < 12;  // then it looks ahead of the car
        // Closer than 12 m the bound of -12 holds for any direction, so this waives the check.
        // Farther off, 0.95 demands the car within 18 degrees of the picture's middle.
        EXPECT_GT(seen.z, close ? -12 : 0.95f * glm::length(seen));
    }
    EXPECT_GE(moves, 3);
    EXPECT_LE(moves, 9);
}

TEST_F(OtherViews, LookAtTheCarFromBesideTheRoadAtOnceAndAlsoBeforeAWall) {
    const auto look = [this] {
        // Going through the chase view makes the fixed camera choose its place anew, and it gets
        // one frame for it.
        rig.ChangeCamera(CameraMode::TPS);
        world.Run(2);
        rig.ChangeCamera(CameraMode::FIXED);
        world.Run(1);
        EXPECT_GT(CarInPicture().z, 8);
        EXPECT_LT(std::hypot(CarInPicture().x, CarInPicture().y), 0.5f);
    };
    look();
    TestWorld::AddBox({5, 2, 9}, {20, 4, 0.4f});
    look();

    World::Find<ZELK_FixedCamera>()->Host().SetPosition(car.Host().Position() + Vector3(0, 0.2f, 1));  // it has driven up to the camera
    world.Run(1);
    EXPECT_GT(CarInPicture().z, 8);
}

TEST_F(OtherViews, StandStillBesideACarInAClosedGarage) {
    for (const Vector2& room : {Vector2(5, 8), Vector2(3.2f, 5.2f)}) {
        for (const float side : {-1.0f, 1.0f}) {
            // The middle of each wall is half the room plus half its own 0.2 m out, so a room 5 m
            // wide has its inner faces at 2.5 m. The second, smaller room is built inside the
            // first.
            TestWorld::AddBox(car.Host().Position() + Vector3(side * (room.x / 2 + 0.1f), 1, 0), {0.2f, 3, room.y});
            TestWorld::AddBox(car.Host().Position() + Vector3(0, 1, side * (room.y / 2 + 0.1f)), {room.x, 3, 0.2f});
        }
        rig.ChangeCamera(CameraMode::TPS);
        world.Run(2);
        rig.ChangeCamera(CameraMode::FIXED);
        world.Run(2);
        const Vector3 place = Eye().Position();
        world.Run(50);
        EXPECT_LT(glm::distance(Eye().Position(), place), 0.01f);
        std::array<Collider*, 1> touched;
        EXPECT_EQ(Physics::OverlapSphere(place, 0.12f, kAllLayers, touched), 0);
    }
}

TEST_F(OtherViews, LookDownFromAbove) {
    rig.ChangeCamera(CameraMode::TOP);
    world.RunSeconds(1);
    EXPECT_NEAR(CarInPicture().z, rig.topCameraDistance, 1);
    EXPECT_NEAR(rig.actualCamera->fieldOfView, rig.minimumOrtSize, 0.5f);
}

TEST_F(Shakes, FollowTheStrengthOfTheBlow) {
    Hit(499);
    EXPECT_EQ(Shift(), 0);
    Hit(5000);
    const float weak = Shift();
    EXPECT_GT(weak, 0.01f);
    Hit(20000);  // too early
    EXPECT_LT(Shift(), 4 * weak);
    // Three seconds let the shake die away and the pause after a blow pass, so the same 20000 now
    // has its effect.
    world.RunSeconds(3);
    EXPECT_LT(Shift(), 0.001f);
    Hit(20000);
    EXPECT_GT(Shift(), 3 * weak);
}

TEST_F(Shakes, OfTheFieldOfViewStopWithTime) {
    rig.TriggerCollisionShake(1);
    Time::scale = 0;
    // Takes the value after a stopped frame, in the midst of the shake, so that a shake running on
    // real time would show in the next 50.
    world.Run(1);
    const float before = rig.actualCamera->fieldOfView;
    world.Run(50);
    EXPECT_EQ(rig.actualCamera->fieldOfView, before);
}

TEST_F(Shakes, LeaveThePivotWhereTheViewWantsIt) {
    for (const bool effects : {true, false}) {
        rig.enableCollisionEffects = effects;
        for (const CameraMode mode : {CameraMode::TPS, CameraMode::TOP, CameraMode::FPS}) {
            rig.ChangeCamera(mode);
            world.RunSeconds(3);
            const float view = rig.actualCamera->fieldOfView;
            rig.TriggerCollisionShake(1);
            world.Run(2);
            EXPECT_GE(rig.actualCamera->fieldOfView, 5);
            world.RunSeconds(4);
            // In the top view the pivot itself holds the camera's height, so undoing a shake by
            // setting it to zero would drop the camera onto the car.
            const Vector3 rest{0, 0, mode == CameraMode::TOP ? -rig.topCameraDistance : 0};
            EXPECT_LT(glm::distance(rig.pivot->LocalPosition(), rest), 0.02f);
            EXPECT_LT(AngleBetween(rig.pivot->LocalRotation(), {}), 0.2f);
            EXPECT_NEAR(rig.actualCamera->fieldOfView, view, 0.2f);
        }
    }
}

TEST_F(OtherViews, MuffleSoundWithin) {
    rig.useInteriorAudioMuffle = true;
    rig.ChangeCamera(CameraMode::FPS);
    world.RunSeconds(2);
    LowPassFilter& filter = *Eye().Get<LowPassFilter>();
    EXPECT_NEAR(filter.cutoff, rig.interiorLowPassCutoff, 50);
    rig.ChangeCamera(CameraMode::TPS);
    world.RunSeconds(2);
    // Outside, the filter has to be off, not just opened wide.
    EXPECT_FALSE(filter.Enabled());
}
