/*
 * Drives simulated vehicles in a test world while a director records them, then starts a replay
 * and compares the live objects with what was recorded or noted beforehand. Playback poses the
 * same cars, bodies and camera that the simulation uses, so results are read from those and not
 * from copies. A start is refused until enough time has been recorded since the last stop.
 * StopReplay goes back to the moment at which the replay was started, while ResumeFromReplay
 * drives on from the frame shown and drops what came after it.
 */
#include <gtest/gtest.h>

#include <filesystem>

#include "content/scenery/DriversPath.h"
#include "content/scenery/RoadLine.h"
#include "content/scenes/Cameras.h"
#include "content/scenes/SceneKit.h"
#include "content/vehicles/Driver.h"
#include "content/vehicles/Trailer.h"
#include "content/vehicles/Vehicles.h"
#include "damage/ZELK_Damage.h"
#include "damage/ZELK_DamageMechanics.h"
#include "damage/ZELK_DetachablePart.h"
#include "effects/audio/ZELK_Audio.h"
#include "effects/lights/ZELK_Lights.h"
#include "engine/core/Files.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Joint.h"
#include "engine/physics/Physics.h"
#include "engine/physics/RigidBody.h"
#include "engine/render/Camera.h"
#include "engine/render/MeshVisual.h"
#include "engine/render/ParticleSystem.h"
#include "replay/ZELK_ReplayPlayback.h"
#include "replay/camera/ZELK_ReplayCameraDirector.h"
#include "replay/clip/ZELK_ReplayClipIO.h"
#include "tests/support/TestWorld.h"
#include "vehicle/ZELK.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/car/ZELK_GetBounds.h"
#include "vehicle/car/ZELK_OtherAddons.h"
#include "vehicle/control/ZELK_Input.h"
#include "vehicle/control/ZELK_Stability.h"
#include "vehicle/drivetrain/ZELK_Axle.h"
#include "vehicle/drivetrain/ZELK_Clutch.h"
#include "vehicle/drivetrain/ZELK_Engine.h"
#include "vehicle/drivetrain/ZELK_Gearbox.h"
#include "vehicle/drivetrain/ZELK_Nos.h"
#include "vehicle/recorder/ZELK_Records.h"
#include "vehicle/settings/ZELK_DemoVehicles.h"
#include "vehicle/trailer/ZELK_TrailerController.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;
using Result = ZELK_ReplayStartResult;
using Shot = ZELK_ReplayDirector::ReplayShot;

namespace {

// The player's sedan pulls away under the eyes of a director.
struct Replay : testing::Test {
    TestWorld world;
    ZELK_ReplayDirector& director = World::Create("Director").Add<ZELK_ReplayDirector>();
    TestDriver driver{content::Sedan()};
    RigidBody& body = *driver.car.Rigid();

    Replay() {
        content::AddCameras(World::Create("Cameras"));
        ZELK_SceneManager::Instance().RegisterPlayer(&driver.car);
        // Full throttle stays on until a test changes it, so running the world is enough to drive
        // the car along +z.
        driver.inputs->throttleInput = 1;
    }

    // The wall's near face is at z = 44.5 and it reaches from x = -10 to 10, so the whole front
    // hits it. The time after the first damage lets the dents finish growing and records something
    // beyond the impact.
    void CrashIntoAWall() {
        TestWorld::AddBox({0, 1, 45}, {20, 2, 1});
        world.RunUntil([&] { return Damage() > 0; }, 10);
        driver.inputs->throttleInput = 0;
        world.RunSeconds(1.5f);
    }
    float Damage() const { return driver.car.Damage()->GetOverallDamageRatio(); }
    // Compares the authored vertices with the deformed ones, so it measures the shape of the mesh
    // whatever the damage ratio says.
    float Dents(float side) const {  // m, summed up over the vertices left (-1) or right (1) of the middle
        const ZELK_Damage& damage = *driver.car.Damage();
        float sum = 0;
        for (std::size_t mesh = 0; mesh < damage.meshFilters.size(); ++mesh)
            for (std::size_t i = 0; i < damage.originalMeshData[mesh].meshVerts.size(); ++i) {
                const Vector3 authored = damage.originalMeshData[mesh].meshVerts[i];
                // Each mesh has its own space, so the side is judged in that of the car. The
                // authored vertex decides, which keeps a vertex on its side however far it is
                // pushed in.
                const Vector3 place = driver.car.Host().PointToLocal(damage.meshFilters[mesh]->Host().PointToWorld(authored));
                // With side = -1 a vertex at x = -0.4 gives 0.4 and counts, while one at x = 0.03
                // counts for neither side. The distance itself is taken in the mesh's own space.
                if (place.x * side > 0.05f) sum += glm::distance(authored, damage.damagedMeshData[mesh].meshVerts[i]);
            }
        return sum;
    }
    int Particles() const {
        int count = 0;
        driver.car.Host().Each<ParticleSystem>([&](const ParticleSystem& system) { count += system.Count(); });
        return count;
    }
    // Looks up the frame that playback stands at, so it needs a running replay. Index 0 is the
    // sedan in the tests that use it.
    Vector3 RecordedPosition() const { return director.Buffer()->Vehicle(director.Playback()->Frame(), 0).position; }
};

// The base constructor registers the sedan first, so the van, registered after it, is the vehicle
// that the camera circles. At x = 30 it stands clear of the sedan's way.
struct OrbitOfAVan : Replay {
    TestDriver van{content::Minibus(), {30, 0.8f, 0}};

    OrbitOfAVan() { ZELK_SceneManager::Instance().RegisterPlayer(&van.car); }

    void Begin() {
        // A failed ASSERT leaves only Begin, not the test that called it.
        ASSERT_EQ(director.StartReplay(), Result::Started);
        director.SelectShot(Shot::Orbit);
    }
    void ComeNear() {  // so that it has to go over the front and the back
        // The 1000 is far more than the range allows, so the view ends at its lower limit whatever
        // it was before. The second call then raises it by a known amount from there.
        director.OrbitInput({0, 1000}, -20);
        director.OrbitInput({0, -33}, 0);
    }
    // Taken relative to the van, so that the van's own travel does not count as movement of the
    // camera.
    Vector3 Offset() const { return ZELK_SceneManager::Instance().activePlayerCamera->actualCamera->Host().Position() - van.Position(); }
};

}

TEST_F(Replay, ShowsTheDriveAndLeavesTheWorldAsItWas) {
    world.RunSeconds(0.9f);
    EXPECT_EQ(director.StartReplay(), Result::BufferTooShort);
    driver.inputs->steerInput = 0.1f;
    world.RunSeconds(5);
    // Noted directly before the start, since this is the moment that StopReplay has to bring back.
    const Vector3 position = body.Position(), velocity = body.Velocity();
    const int gear = driver.car.currentGear;

    ASSERT_EQ(director.StartReplay(), Result::Started);
    // A replay opened at the current moment begins paused, which is why SetPaused(false) follows
    // the seek.
    EXPECT_EQ(Time::scale, 0);
    director.Seek(1);
    director.SetPaused(false);
    world.RunSeconds(2);
    // Sought to 1 s and played for 2 s at normal speed, which makes 3 s.
    EXPECT_NEAR(director.TimelinePosition(), 3, 0.05f);
    // The body is moved by its velocity during the step, so it ends one step of travel past the
    // recorded place.
    EXPECT_LT(glm::distance(body.Position(), RecordedPosition() + body.Velocity() * TestWorld::kStep), 0.01f);

    director.SetRewinding(true);
    world.RunSeconds(4);
    // Rewinding 4 s from 3 s runs into the start of the timeline, where the replay has to pause
    // and leave rewind by itself.
    EXPECT_TRUE(director.IsPaused() && !director.IsRewinding());
    EXPECT_EQ(director.TimelinePosition(), 0);

    director.StopReplay();
    // Compared exactly, because the stop puts back saved values and does not compute them anew.
    EXPECT_EQ(body.Position(), position);
    EXPECT_EQ(body.Velocity(), velocity);
    world.RunSeconds(0.2f);
    EXPECT_EQ(driver.car.currentGear, gear);
    EXPECT_NEAR(glm::length(body.Velocity()), glm::length(velocity), 0.5f);
    EXPECT_EQ(director.StartReplay(), Result::BufferTooShort);  // not across the stop
    EXPECT_EQ(TestWorld::log, std::vector<std::string>());
}

TEST_F(Replay, GivesBackAllThatItFound) {
    // Brings the car into as many unusual states as possible, so that a value which the replay
    // resets to its default, or leaves as it was shown, differs from the one noted.
    CrashIntoAWall();
    ZELK_CarController& car = driver.car;
    ZELK_DetachablePart& bumper = *car.Damage()->parts.front();
    bumper.RestoreState(0, true);
    car.Damage()->zoneHealth.fill(1);
    car.DamageMechanics()->fireToEngineDeathTime = 1;
    ZELK_WheelCollider& wheel = *car.AllWheelColliders().back();
    wheel.Deflate(60);
    // The short time from fire to engine death set above keeps this wait brief.
    world.RunUntil([&] { return !car.Engine()->engineRunning; });
    auto& nitrous = *car.Host().FindBelow<ZELK_Nos>();
    nitrous.amount = 0.4f;
    nitrous.timer = 1.2f;
    car.Stability()->TCS = false;
    car.Lights()->highBeamHeadlights = car.Lights()->indicatorsAll = true;
    car.Audio()->SetEnabled(false);
    driver.inputs->steerInput = 1;
    car.Gearbox()->lastTimeShifted = 5;
    world.RunSeconds(0.5f);

    // Switches and conditions that hold still while the world runs, so they can be compared again
    // a second after the stop.
    const auto state = [&] {
        const ZELK_Stability& aids = *car.Stability();
        const ZELK_Lights& lamps = *car.Lights();
        return std::tuple(aids.ABS, aids.TCS, aids.ESP, car.Audio()->Enabled(), wheel.deflated, body.interpolated,
                          car.Engine()->engineRunning, car.DamageMechanics()->IsOnFire(), bumper.Broken(), bumper.Host().Active(),
                          lamps.lowBeamHeadlights, lamps.highBeamHeadlights, lamps.indicatorsAll);
    };
    const auto before = state();
    // Quantities that change with each step, such as heat, timers and the steering angle. They are
    // compared directly after the stop, before the world has run again.
    const auto used = [&] {
        return std::tuple(car.DamageMechanics()->EngineHeat01(), nitrous.amount, nitrous.timer, wheel.totalWheelTemp, wheel.deflationT,
                          wheel.Radius(), car.FrontAxle()->steerAngle, car.Clutch()->clutchInputRaw, car.Gearbox()->lastTimeShifted);
    };
    const auto usedBefore = used();
    const Vector3 lies = bumper.Host().Position();
    // Makes sure that the noted values are not the ordinary ones, as the comparisons below would
    // otherwise pass without proving anything.
    ASSERT_TRUE(body.interpolated && car.DamageMechanics()->IsOnFire() && car.DamageMechanics()->EngineHeat01() > 0 &&
                bumper.Host().Active() && car.FrontAxle()->steerAngle > 10);

    ASSERT_EQ(director.StartReplay(), Result::Started);
    director.Seek(1);
    director.SetPaused(false);
    world.RunSeconds(1.5f);
    // The timeline is now near 2.5 s, before the engine died and the tyre was deflated. The car
    // therefore differs from its present state, and the stop has something to give back.
    EXPECT_TRUE(car.Engine()->engineRunning && !wheel.deflated);
    director.SetRewinding(true);
    world.RunSeconds(0.5f);
    director.StopReplay();  // with the button still held
    EXPECT_EQ(used(), usedBefore);
    EXPECT_EQ(body.PendingForce(TestWorld::kStep), Vector3());  // a tyre that goes flat gives the vehicle a push
    EXPECT_LT(glm::distance(bumper.Host().Position(), lies), 0.001f);

    // Some switches could be right at the stop and still be overturned by the first steps of the
    // simulation, hence the second look after a while.
    world.RunSeconds(1);
    EXPECT_EQ(state(), before);
    EXPECT_LT(glm::distance(bumper.Host().Position(), lies), 0.1f);

    world.RunSeconds(3.5f);
    ASSERT_TRUE(bumper.Host().Active());  // its time began anew with the stop
    ASSERT_EQ(director.StartReplay(), Result::Started);
    EXPECT_TRUE(bumper.Host().Active());
}

TEST_F(Replay, ShowsWhatWasRecorded) {
    ZELK_CarController& car = driver.car;
    // The right edge is at x = -10.6 + 10 = -0.6, so the car, which drives along x = 0, meets it
    // with its left part only. The uneven dents make it possible to tell the sides apart.
    TestWorld::AddBox({-10.6f, 1, 45}, {20, 2, 1});  // in the way of the left front corner
    car.Lights()->highBeamHeadlights = car.Lights()->indicatorsAll = true;
    std::vector<float> steering, dents;  // by frame
    const double start = Time::Now();
    // Goes on while repaired is true and until there are 400 steering entries, whichever takes
    // longer.
    for (const bool* const damaged = &car.Damage()->repaired; *damaged || steering.size() < 400; world.Run(1)) {
        // Changes every 25 entries, so that playback which is out of step with the recording shows
        // a wrong value.
        driver.inputs->steerInput = steering.size() % 50 < 25 ? 0.02f : 0;
        // One entry longer than the buffer: with 7 frames recorded, steering[7] takes the input
        // with which the next frame will begin. While the count stands still, as in slow motion,
        // resize keeps the value already there.
        steering.resize(director.Buffer()->Count() + 1, car.steerInput_P);
        dents.resize(director.Buffer()->Count());
        // Overwritten until the next frame is recorded, so each entry ends with the last shape
        // seen during its frame.
        if (!dents.empty()) dents.back() = Dents(-1);
    }
    EXPECT_NEAR(director.RecordedSeconds(), Time::Now() - start, 0.05f);  // also through the slow motion of the crash
    const float left = Dents(-1), right = Dents(1);
    ASSERT_GT(left, 2 * right);

    const auto expectDents = [&](const char* way) {
        EXPECT_NEAR(Dents(-1), left, 0.05f * left) << way;
        // The tolerance comes from the left side here too, because a share of the small right sum
        // would be too strict.
        EXPECT_NEAR(Dents(1), right, 0.05f * left) << way;
    };
    ASSERT_EQ(director.StartReplay(), Result::Started);
    // Opened without a seek, the replay shows the moment of the start, with the crash behind it.
    expectDents("opened");
    const float before = director.ImpactTime(0) - 1, after = director.ImpactTime(0) + 1;
    director.Seek(before);
    EXPECT_EQ(Dents(-1), 0);
    director.Seek(after);
    expectDents("sought forward");
    // Reaches the same moment from the far end, since the dents must not depend on the direction
    // from which a frame is approached.
    director.Seek(director.TimelineLength());
    director.Seek(after);
    expectDents("sought back");
    const std::int64_t impact = director.Buffer()->EventAt(0).frame;
    // Dents grow over several frames. From the frame before the impact to the ninth after it, the
    // shape must match the one seen live at that frame.
    for (std::int64_t frame = impact - 1; frame < impact + 10; ++frame) {
        // SeekTo takes a frame number, while the director's Seek takes seconds on the timeline.
        director.Playback()->SeekTo(frame);
        EXPECT_NEAR(Dents(-1), dents[frame], 0.05f * left) << "growing" << frame - impact;
    }
    director.Seek(before);
    director.SetPaused(false);
    // Playback started a second, or 50 frames, before the impact, so 40 steps stay ahead of it.
    for (int step = 0; step < 40; ++step) {
        world.Run(1);
        EXPECT_EQ(car.steerInput_P, steering[director.Playback()->Frame()]);
    }
    EXPECT_TRUE(car.highBeamLights && car.indicatorsAllLights && !car.lowBeamLights);
    world.RunUntil([&] { return director.TimelinePosition() >= after; });
    expectDents("played");
    director.SetRewinding(true);
    // Goes back from about 1 s to about 0.8 s after the impact, where the dents are already
    // complete.
    world.RunSeconds(0.2f);
    director.SetRewinding(false);
    expectDents("rewound");
    director.SetPlaybackSpeed(2);
    EXPECT_EQ(Time::scale, 2);

    // The shots are also tried while paused, when time stands still and the camera has to find its
    // place nevertheless.
    for (const bool paused : {false, true}) {
        director.SetPaused(paused);
        for (const Shot shot : {Shot::TV, Shot::Chase, Shot::Orbit, Shot::Impact, Shot::Top, Shot::Cinematic}) {
            director.SelectShot(shot);
            world.Run(3);
            const SceneObject& camera = Camera::Main()->Host();
            EXPECT_LT(AngleBetween(camera.Forward(), body.Position() - camera.Position()), 20) << static_cast<int>(shot) << paused;
            EXPECT_LT(glm::distance(camera.Position(), body.Position()), 60) << static_cast<int>(shot) << paused;
        }
    }
}

TEST_F(Replay, DentsGoAndComeWithTheTimeline) {
    CrashIntoAWall();
    const float damage = Damage();
    ASSERT_EQ(director.StartReplay(), Result::Started);
    ASSERT_GE(director.ImpactCount(), 1);
    EXPECT_NEAR(Damage(), damage, 1e-4f);

    director.Seek(director.ImpactTime(0) - 0.5f);
    // Half a second before the impact the car must be whole, although the present car is damaged.
    EXPECT_EQ(Damage(), 0);
    director.SetPaused(false);
    // Playback pauses by itself at the end of the timeline.
    world.RunUntil([&] { return director.IsPaused(); });
    EXPECT_NEAR(Damage(), damage, 1e-4f);

    director.SetRewinding(true);
    world.RunUntil([&] { return director.TimelinePosition() < director.ImpactTime(0) - 0.1f; });
    // The rewind has passed the impact but not reached the start, so it must still be running.
    EXPECT_TRUE(director.IsRewinding() && Damage() == 0);
    EXPECT_GT(Particles(), 0);
    director.Seek(0);
    // A jump clears the particles, which belonged to the moment that was left.
    EXPECT_EQ(Particles(), 0);
    director.StopReplay();
    // Exact, unlike the comparisons above: the stop restores the saved damage, while playback
    // builds it up again.
    EXPECT_EQ(Damage(), damage);
}

TEST_F(Replay, ARepairBelongsToTheRecording) {
    CrashIntoAWall();
    // Waits until the slow motion of the crash is over, so that the three frames below run at full
    // speed.
    world.RunUntil([] { return Time::scale == 1; });
    driver.car.Damage()->repairNow = true;
    world.Run(3);
    // Taken while the metal is still moving back, so the replay has to show a half-finished repair
    // and not only its end.
    const float springingBack = Dents(-1);
    const std::int64_t frame = director.Buffer()->NewestFrame();
    world.RunSeconds(2);
    ASSERT_EQ(director.StartReplay(), Result::Started);
    EXPECT_EQ(Damage(), 0);
    director.Playback()->SeekTo(frame);
    EXPECT_NEAR(Dents(-1), springingBack, 0.01f * springingBack);

    director.Seek(director.ImpactTime(0) + 0.2f);
    EXPECT_GT(Damage(), 0);
    director.SetPaused(false);
    // Plays over the repair up to the end, which must leave the car whole without a seek.
    world.RunUntil([&] { return director.IsPaused(); });
    EXPECT_EQ(Damage(), 0);

    director.Seek(director.ImpactTime(0) + 0.2f);
    director.StopReplay();
    // No term can be negative, so a sum of 0 means that damage and dents are gone on both sides.
    // The stop came from a dented moment and has to bring back the repaired car.
    EXPECT_EQ(Damage() + Dents(-1) + Dents(1), 0);
}

TEST_F(Replay, ARepairEndsTheDentsThatACrashWasStillMaking) {
    TestWorld::AddBox({0, 1, 45}, {20, 2, 1});
    world.RunUntil([&] { return Damage() > 0; }, 10);
    driver.inputs->throttleInput = 0;
    const std::int64_t crash = director.Buffer()->NewestFrame();
    // Lets only a few frames pass, so that the repair begins while the crash is still pushing the
    // vertices in.
    world.RunUntil([&] { return director.Buffer()->NewestFrame() > crash + 1; });
    driver.car.Damage()->repairNow = true;
    world.RunUntil([&] { return Dents(-1) + Dents(1) == 0; }, 1);
    const std::int64_t whole = director.Buffer()->NewestFrame();
    // Makes sure that the car was whole before the growth of the crash dents would have run out in
    // playback. Otherwise the two would not overlap and the check below would prove nothing.
    ASSERT_LT(whole, crash + ZELK_ReplayPlayback::kGrowingFrames);
    world.RunSeconds(2);

    ASSERT_EQ(director.StartReplay(), Result::Started);
    director.Playback()->SeekTo(whole + 1);
    EXPECT_EQ(Dents(-1) + Dents(1), 0);
}

// Also when the vehicle has left them behind long ago.
TEST_F(Replay, LooseThingsStandWhereTheyStoodAndVanishWhenTheyDid) {
    RigidBody& balloon = TestWorld::AddBox({5, 0.5f, 0}, Vector3(1)).Add<RigidBody>();
    // Without gravity it rises steadily, which gives a place and a velocity that are known at each
    // moment.
    balloon.useGravity = false;
    balloon.SetVelocity(kUp);
    // Stands in the car's way but is still untouched after 2 s, so a seek to that time has to
    // bring it back to rest at its first place.
    RigidBody& crate = TestWorld::AddBox({0, 0.4f, 80}, Vector3(0.8f)).Add<RigidBody>();
    crate.mass = 15;
    ZELK_DetachablePart& bumper = *driver.car.Damage()->parts.front();
    bumper.deactiveAfterSeconds = 1;
    TestWorld::AddBox({0, 1, 110}, {80, 2, 1});
    world.RunSeconds(2);
    const Vector3 rises = balloon.Position();
    world.RunUntil([&] { return Damage() > 0.1f; }, 10);
    bumper.RestoreState(0, true);
    ZELK_WheelCollider& wheel = *driver.car.AllWheelColliders().back();
    driver.car.Damage()->DetachWheel(&wheel);
    const std::int64_t lost = director.Buffer()->NewestFrame();
    world.RunSeconds(3);
    // Three seconds are more than the one after which the bumper is deactivated, so by now both
    // parts are gone from the live world.
    ASSERT_FALSE(bumper.Host().Active() || wheel.IsLive());

    ASSERT_EQ(director.StartReplay(), Result::Started);
    // The bumper vanishes 1 s, or 50 frames, after it broke off: at 25 frames it must be seen, at
    // 100 it must not.
    for (const auto& [after, seen] : {std::pair{25, true}, {100, false}}) {
        director.Playback()->SeekTo(lost + after);
        EXPECT_EQ(bumper.Host().Active(), seen) << after;
    }
    director.Seek(2);
    EXPECT_LT(glm::distance(balloon.Position(), rises), 0.03f);
    EXPECT_LT(glm::distance(crate.Position(), {0, 0.4f, 80}), 0.03f);  // nobody was near it yet

    director.ResumeFromReplay();
    // Resuming hands the bodies back to the simulation with the velocities of the frame shown: the
    // balloon rises on and the crate lies still.
    EXPECT_LT(glm::distance(balloon.Velocity(), kUp), 0.01f);
    EXPECT_EQ(crate.Velocity(), Vector3());
    world.Run(1);
    // The resumed moment is earlier than the loss of the wheel, so it is on the car again and no
    // loose copy may be left over.
    EXPECT_TRUE(wheel.IsLive() && wheel.PruneDetachedDebris() == 0);
}

TEST_F(Replay, ARepairThatIsStillToComeAfterResumingIsForgotten) {
    ZELK_DetachablePart& bumper = *driver.car.Damage()->parts.front();
    bumper.deactiveAfterSeconds = 60;
    world.RunSeconds(1);
    bumper.RestoreState(0, true);
    // A repair passes over a vehicle that counts as whole, and breaking off the bumper this way
    // does not make a dent.
    driver.car.Damage()->MarkDamaged();
    world.RunSeconds(1);
    driver.car.Damage()->repairNow = true;
    world.RunSeconds(1);
    ASSERT_FALSE(bumper.Broken());

    ASSERT_EQ(director.StartReplay(), Result::Started);
    // The bumper broke off at 1 s and was repaired at 2 s, so at 1.5 s it is loose and the repair
    // still lies ahead. Resuming here has to drop that repair.
    director.Seek(1.5f);
    ASSERT_TRUE(director.ResumeFromReplay());
    EXPECT_EQ(bumper.Rigid()->Velocity(), Vector3());  // it lies there since
    // Moves it to a place that the old recording does not know. If the dropped repair were applied
    // again, the bumper would be back on the car and not lying here.
    bumper.Rigid()->SetPosition({9, 1, 0});
    world.RunSeconds(2);
    const Vector3 lies = bumper.Host().Position();
    ASSERT_EQ(director.StartReplay(), Result::Started);
    world.Run(1);
    EXPECT_TRUE(bumper.Broken());
    EXPECT_LT(glm::distance(bumper.Host().Position(), lies), 0.1f);
}

// Only a dented vehicle is repaired on the way through a replay, and a repair refits its wheels.
TEST_F(Replay, AWheelThatWasLostStaysOffThroughTheRepairsOfAReplay) {
    CrashIntoAWall();
    ZELK_WheelCollider& wheel = *driver.car.AllWheelColliders().front();
    // Taken off after the crash, so going back to the start passes through a repair of the dents,
    // and the stop must take the wheel off again.
    driver.car.Damage()->DetachWheel(&wheel);
    world.RunSeconds(0.5f);
    ASSERT_FALSE(wheel.IsLive());

    ASSERT_EQ(director.StartReplay(), Result::Started);
    director.Seek(0);
    director.StopReplay();
    EXPECT_FALSE(wheel.IsLive());
    // Exactly one loose wheel is left: the replay has neither removed it nor made a second.
    EXPECT_EQ(wheel.PruneDetachedDebris(), 1);
}

TEST_F(Replay, TheAutomaticCameraSlowsDownForACrashAndIsGivenBack) {
    CrashIntoAWall();
    ZELK_Camera& camera = *ZELK_SceneManager::Instance().activePlayerCamera;
    // The replay then opens earlier on the timeline and plays at once, without a call of
    // SetPaused.
    director.openAtCurrentMoment = false;
    ASSERT_EQ(director.StartReplay(), Result::Started);
    EXPECT_EQ(director.ActiveShot(), Shot::Chase);

    world.RunUntil([&] { return director.TimelinePosition() >= director.ImpactTime(0); });
    EXPECT_EQ(director.ActiveShot(), Shot::Impact);
    EXPECT_EQ(Time::scale, director.crashSlowMoScale);
    EXPECT_LT(camera.Host().Position().z, 44.5f);           // on this side of the wall
    EXPECT_GT(std::abs(camera.Host().Position().x), 1.9f);  // and not where the car has come along
    EXPECT_LT(AngleBetween(camera.Host().Forward(), body.Position() - camera.Host().Position()), 20);

    director.SelectShot(Shot::TV);
    // One frame lets the chosen shot take over, which also ends the slow motion of the automatic
    // camera.
    world.Run(1);
    EXPECT_EQ(director.ActiveShot(), Shot::TV);
    EXPECT_EQ(Time::scale, 1);

    director.StopReplay();
    // Both the mode and the parent have to be given back, or the player's camera would stay on the
    // director's rig.
    EXPECT_EQ(camera.cameraMode, ZELK_Camera::CameraMode::TPS);
    EXPECT_NE(camera.Host().Parent(), director.CameraRig());
}

TEST_F(Replay, TheAutomaticCameraFollowsACarThatDrivesOnAfterAnImpact) {
    world.RunSeconds(6);
    RigidBody& crate = TestWorld::AddBox(body.Position() + Vector3(4, 0.5f, 0), Vector3(1)).Add<RigidBody>();
    crate.mass = 300;
    // It shares the car's velocity except for 15 m/s sideways, so seen from the car it comes
    // straight at its side from 4 m away and hits within about a quarter of a second.
    crate.SetVelocity(body.Velocity() - Vector3(15, 0, 0));  // into its side
    world.RunSeconds(3);
    director.openAtCurrentMoment = false;
    ASSERT_EQ(director.StartReplay(), Result::Started);
    ASSERT_GT(director.ImpactCount(), 0);
    const Camera& camera = *ZELK_SceneManager::Instance().activePlayerCamera->actualCamera;
    int unseen = 0, longest = 0;  // frames on end
    while (director.TimelinePosition() < director.ImpactTime(0) + 2) {
        world.Run(1);
        // Counts frames in a row in which the car is more than 35 degrees off the view, starting
        // again at 0 when it comes back. Short losses, as at a cut, are allowed, but not a camera
        // that stays behind.
        unseen = AngleBetween(camera.Host().Forward(), body.Position() - camera.Host().Position()) > 35 ? unseen + 1 : 0;
        longest = std::max(longest, unseen);
    }
    EXPECT_LT(longest, 15);
}

TEST_F(Replay, FilmsATruckFromOutside) {
    for (const float x : {27.0f, 33.0f}) TestWorld::AddBox({x, 2, 20}, {0.4f, 4, 60});  // an alley, which leaves the camera no place aside
    TestWorld::AddBox({30, 2, 40}, {6, 4, 1});
    TestDriver truck(content::RecoveryTruck(), {30, 0.8f, 5});
    ZELK_SceneManager::Instance().RegisterPlayer(&truck.car);
    truck.inputs->throttleInput = 1;
    world.RunUntil([&] { return truck.car.Damage()->GetOverallDamageRatio() > 0; }, 15);
    truck.inputs->throttleInput = 0;
    world.RunSeconds(2);

    const Camera& camera = *ZELK_SceneManager::Instance().activePlayerCamera->actualCamera;
    int within = 0;  // frames
    // Advances one frame and counts it if the camera touches a collider that has a body. The walls
    // have none, so this tells being inside a vehicle from being close to a wall.
    const auto watch = [&] {
        world.Run(1);
        std::array<Collider*, 8> touched;
        const int count = Physics::OverlapSphere(camera.Host().Position(), 0.1f, kAllLayers, touched);
        // Only the first count entries were filled in, so the search must end there.
        within += std::any_of(touched.begin(), touched.begin() + count, [](const Collider* part) { return part->Body(); });
    };
    director.openAtCurrentMoment = false;
    ASSERT_EQ(director.StartReplay(), Result::Started);
    while (!director.IsPaused()) watch();
    EXPECT_LT(within, 25);

    director.SelectShot(Shot::Orbit);
    director.OrbitInput({0, 1000}, -20);    // as low and as near as it goes
    std::array<float, 2> lowest{100, 100};  // m, in each of two rounds
    // A round takes 1500 frames: frame 1499 still goes to lowest[0] and frame 1500 to lowest[1].
    for (int frame = 0; frame < 3000; ++frame) {
        watch();
        lowest[frame / 1500] = std::min(lowest[frame / 1500], camera.Host().Position().y);
    }
    // The count was not reset after the automatic shots, so the limit holds for both parts
    // together.
    EXPECT_LT(within, 25);
    EXPECT_NEAR(lowest[0], lowest[1], 0.05f);  // it came down again

    within = 0;
    // Five inputs of -16 in frames 0 to 4 and five of 16 in frames 25 to 29 cancel out, so the
    // tilt does not drift from one second to the next.
    for (int frame = 0; frame < 1500; ++frame) {  // the viewer tilts it up and, half a second later, down again
        if (frame % 50 < 5) director.OrbitInput({0, -16}, 0);
        if (frame % 50 >= 25 && frame % 50 < 30) director.OrbitInput({0, 16}, 0);
        watch();
    }
    EXPECT_LT(within, 10);
}

TEST_F(OrbitOfAVan, DoesNotJumpInAndOutAtAWall) {
    // The near face is at x = 31.4, only 1.4 m from the middle of the van, so on this side the
    // camera has to come closer or go above.
    TestWorld::AddBox({31.6f, 1.3f, 0}, {0.4f, 2.6f, 60});
    world.RunSeconds(1.5f);
    Begin();
    int jumps = 0;
    for (int frame = 0; frame < 1500; ++frame) {  // a whole round
        const Vector3 before = Offset();
        world.Run(1);
        // More than 1 m within one frame cannot be the steady orbit. A few such cuts are allowed
        // in a round.
        jumps += glm::distance(Offset(), before) > 1;
    }
    EXPECT_LE(jumps, 5);
}

TEST_F(OrbitOfAVan, IsNotCaughtUnderALowRoof) {
    const Bounds body = ZELK_GetBounds::GetVehicleBounds(van.car.Host());
    world.RunSeconds(1.5f);
    // Built after the van has settled on its springs. The slab is 0.2 m thick, so its underside is
    // 0.5 m above the top of the van.
    TestWorld::AddBox({30, van.Position().y + body.Center().y + body.Half().y + 0.6f, 0}, {14, 0.2f, 20});
    Begin();
    ComeNear();
    int high = 0;
    for (int frame = 0; frame < 1500; ++frame) {
        world.Run(1);
        // More than 2 m above the van's position counts as high. This may be so for less than a
        // third of the round.
        high += Offset().y > 2;
    }
    EXPECT_LT(high, 500);
}

TEST_F(OrbitOfAVan, DoesNotTrembleAtSpeed) {
    van.inputs->throttleInput = 1;
    world.RunSeconds(20);
    director.openAtCurrentMoment = false;
    Begin();
    ComeNear();
    // A physics step of 0.02 s spans 2.88 of these frames, so trembling between the steps becomes
    // visible.
    Time::frameLength = 1 / 144.0f;  // most frames lie between two physics steps
    int turns = 0;
    float climbed = 0;  // m, the last time
    while (!director.IsPaused()) {
        const float before = Offset().y;
        world.Run(1);
        const float climb = Offset().y - before;
        // Changes below a millimetre are passed over without touching climbed, so a pause between
        // two movements does not hide a turn.
        if (std::abs(climb) < 0.001f) continue;
        // A climb of 0.02 followed by one of -0.01 gives a negative product and counts as a turn.
        // The first climb is multiplied by 0 and does not.
        turns += climb * climbed < 0;
        climbed = climb;
    }
    EXPECT_LT(turns, 10);
}

TEST_F(Replay, TheChaseViewLooksTheWayThatTheCarWent) {
    ZELK_Camera& camera = *ZELK_SceneManager::Instance().activePlayerCamera;
    // A value above 0.9 means less than about 26 degrees between the two directions.
    const auto looksAhead = [&] { return glm::dot(camera.Host().Forward(), driver.car.Host().Forward()) > 0.9f; };
    for (const bool drift : {false, true}) {
        for (const Ref<ZELK_WheelCollider>& wheel : driver.car.AllWheelColliders()) wheel->driftMode = drift;
        world.RunSeconds(5);
        ASSERT_EQ(director.StartReplay(), Result::Started);
        director.SelectShot(Shot::Chase);
        // In rewind the car moves backwards on the screen. A camera that followed this movement
        // would turn round, while one that follows the recorded drive keeps looking ahead.
        director.SetRewinding(true);
        for (int frame = 0; frame < 100; ++frame) {
            world.Run(1);
            EXPECT_TRUE(looksAhead()) << frame;
        }
        director.StopReplay();
    }
}

TEST_F(Replay, OpensOnThisSideOfAWallBehindTheCar) {
    // The car has to stay at the start, as the wall's near face at z = -3.8 is only close enough
    // from there.
    driver.inputs->throttleInput = 0;
    TestWorld::AddBox({0, 2, -4}, {20, 4, 0.4f});
    world.RunSeconds(3);
    ASSERT_EQ(director.StartReplay(), Result::Started);
    // The first frame is checked, since a camera that needs time to come in front of the wall
    // would still open behind it.
    world.Run(1);
    EXPECT_GT(ZELK_SceneManager::Instance().activePlayerCamera->Host().Position().z, -3.8f);
}

TEST_F(Replay, ResumingKeepsVehiclesAndPropsWhereTheFrameShowsThem) {
    RigidBody& crate = TestWorld::AddBox({5, 0.5f, 0}, Vector3(1)).Add<RigidBody>();
    crate.useGravity = false;
    crate.SetVelocity(kUp);
    const RigidBody& bumper = *driver.car.Damage()->parts.front()->Rigid();
    // The bumper's place as seen from the car, with the car's rotation taken out, so that it can
    // be compared after the car has moved.
    const auto hangs = [&] { return glm::inverse(body.Rotation()) * (bumper.Position() - body.Position()); };
    const Vector3 hung = hangs();
    CrashIntoAWall();
    ASSERT_EQ(director.StartReplay(), Result::Started);

    director.Playback()->SeekTo(140);
    director.SetPaused(false);
    world.Run(12);
    // Taken just before resuming, as the simulation must take over exactly what is on the screen.
    const Vector3 position = RecordedPosition(), cratePosition = crate.Position();
    ASSERT_TRUE(director.ResumeFromReplay());
    EXPECT_EQ(body.Position(), position);
    EXPECT_EQ(crate.Position(), cratePosition);
    EXPECT_LT(glm::distance(hangs(), hung), 0.01f);
    EXPECT_FALSE(crate.kinematic);
    // The frame shown lies before the crash, so the car that drives on must be whole.
    EXPECT_EQ(Damage(), 0);

    world.Run(10);
    EXPECT_GT(driver.Speed(), 25);
    // Ten new steps are enough for a start, because the frames before a resume stay in the
    // recording. After a stop they would not.
    ASSERT_EQ(director.StartReplay(), Result::Started);
    // The recording had already gone past the crash. That it now ends at 160, without an impact,
    // shows that the rest was dropped and the new frames joined on.
    EXPECT_EQ(director.Playback()->WindowEnd(), 160);
    EXPECT_EQ(director.ImpactCount(), 0);
}

TEST_F(Replay, LoosePanelsAreNotFlungAboutWhenItEnds) {
    const std::vector<Ref<ZELK_DetachablePart>>& panels = driver.car.Damage()->parts;
    // Puts the panels at the point where they hang loose but are not yet broken off, so they can
    // swing on their joints.
    for (const Ref<ZELK_DetachablePart>& panel : panels) panel->RestoreState(static_cast<float>(panel->loosePoint), false);
    for (const bool resumes : {false, true}) {
        world.RunSeconds(5);
        ASSERT_EQ(director.StartReplay(), Result::Started);
        // In rewind the bodies move backwards, and a leftover of that movement would throw the
        // panels about once the simulation goes on.
        director.SetRewinding(true);
        world.RunSeconds(1);
        if (resumes) EXPECT_TRUE(director.ResumeFromReplay());
        else director.StopReplay();
        world.Run(2);
        // Measured against the car's own turning, so that a panel which merely turns with the car
        // passes.
        for (const Ref<ZELK_DetachablePart>& panel : panels)
            EXPECT_LT(glm::length(panel->Rigid()->AngularVelocity() - body.AngularVelocity()), 5) << panel->Host().name << resumes;
    }
}

TEST_F(Replay, ATrailerIsOnItsHitchInTheFirstAndTheLastFrame) {
    ZELK_TrailerController& trailer = World::Instantiate(content::BuildTrailer(), {0, 0.5f, -4.9f});
    const Joint& hitch = *trailer.Joint();
    trailer.Joint()->Connect(&body);
    // The second round records anew after a stop, so its first frame is one that was reached
    // through a replay.
    for (int round = 0; round < 2; ++round) {
        world.Run(101);
        ASSERT_EQ(director.StartReplay(), Result::Started);
        for (const float time : {0.0f, director.TimelineLength()}) {
            director.Seek(time);
            // Both anchors name the same point of the hitch, one in the trailer's space and one in
            // the car's, so in the world they must meet.
            EXPECT_LT(glm::distance(trailer.Host().PointToWorld(hitch.anchor), driver.car.Host().PointToWorld(hitch.connectedAnchor)),
                      0.05f);
            EXPECT_FALSE(trailer.Rigid()->interpolated);  // it would be seen on its way
        }
        director.StopReplay();
    }
}

TEST_F(Replay, ResumingInAnyFrameOfAGearChangeDrivesOn) {
    world.RunUntil([&] { return driver.car.shiftingNow && driver.Speed() > 20; });
    const std::int64_t shift = director.Buffer()->NewestFrame();
    // Goes from the latest frame, shift + 15, down to shift - 3. Each resume drops what came after
    // its frame, so the other way round the later frames of the gear change would be gone.
    for (std::int64_t frame = shift + 15; frame >= shift - 3; frame -= 3) {
        world.RunSeconds(4);
        ASSERT_EQ(director.StartReplay(), Result::Started);
        director.Playback()->SeekTo(frame);
        // Copied before the resume, which changes the buffer and the car.
        const ZELK_ReplayVehicleFrame shown = director.Buffer()->Vehicle(frame, 0);
        director.ResumeFromReplay();
        EXPECT_EQ(driver.car.Gearbox()->currentGear, shown.gear);
        world.RunSeconds(1.5f);
        // A gearbox left halfway through the change would give no drive, so the car has to gain
        // clearly on the speed shown.
        EXPECT_GT(glm::length(body.Velocity()), glm::length(shown.velocity) + 2) << frame - shift;
    }
}

TEST_F(Replay, ResumingInTheFirstStepAfterOneThatCutOffAGearChangeDrivesOn) {
    world.RunUntil([&] { return driver.car.shiftingNow && driver.Speed() > 20; });
    ASSERT_EQ(director.StartReplay(), Result::Started);
    // The stop falls into the gear change and begins a new recording, so time 0 below is the first
    // step after the cut.
    director.StopReplay();
    world.RunSeconds(3);
    ASSERT_EQ(director.StartReplay(), Result::Started);
    director.Seek(0);
    ASSERT_TRUE(director.ResumeFromReplay());
    const float speed = driver.Speed();
    world.RunSeconds(1.5f);
    EXPECT_GT(driver.Speed(), speed + 7);
}

TEST_F(Replay, ARivalThatWasBackingUpFindsItsFirstGear) {
    constexpr Vector3 kCorners[] = {{-50, 0, -50}, {-50, 0, 200}, {-250, 0, 200}, {-250, 0, -50}};
    SceneObject& scene = World::Create("Rivals");
    // Kept inactive until the path, the vehicle and its driver are there, so that they start
    // together.
    scene.SetActive(false);
    content::AddDriversPath(scene, content::RoadLine(kCorners), 12);
    ZELK_CarController& rival = content::SceneKit::AddVehicle(scene, content::kCoupe, {-50, 0, 0}, kForward);
    content::AddDriver(rival);
    scene.SetActive(true);
    // Blocks the way 12 m ahead so that the driver has to back out. It is removed once the car
    // reverses, which leaves the road free for the rest.
    SceneObject& wall = TestWorld::AddBox({-50, 1, 12}, {6, 2, 1});
    world.RunUntil([&] { return rival.speed < -2; }, 10);
    World::Destroy(&wall);
    ASSERT_EQ(director.StartReplay(), Result::Started);
    // Shows the rival as it stood at the start, then the stop puts it back into reverse, from
    // where it has to find a forward gear again.
    director.Seek(0);
    director.StopReplay();
    world.RunSeconds(4);
    EXPECT_GT(rival.speed, 20);
}

TEST_F(Replay, AListenerThatThrowsCannotLeaveTheWorldFrozen) {
    CrashIntoAWall();
    const Vector3 position = body.Position();
    ASSERT_EQ(director.StartReplay(), Result::Started);
    // Added only after the start, so that it throws while the stop repairs the car and not before.
    ZELK_Events::OnZELKRepaired.Add(director, [](ZELK_CarController&) { throw std::runtime_error("listener"); });

    director.StopReplay();
    // The exception is caught and counted once, and the stop still has to finish: time runs, the
    // inputs are free and the car is back in its place.
    EXPECT_EQ(TestWorld::exceptions, 1);
    EXPECT_FALSE(ZELK_ReplayDirector::IsActive() || driver.car.Inputs()->ReplayLocked());
    EXPECT_EQ(Time::scale, 1);
    EXPECT_EQ(body.Position(), position);
}

TEST_F(Replay, AListenerThatStopsOrRestartsItMeanwhileComesTooLate) {
    CrashIntoAWall();
    std::string error;
    const std::unique_ptr<ZELK_ReplayClip> clip = director.CaptureClip("Crash", error);
    ASSERT_EQ(ZELK::PlayReplayClip(*clip), Result::Started);
    int repairs = 0, ends = 0;
    // Raised while the replay is ending, so this call of StopReplay comes in the middle of another
    // one and must not begin a second ending.
    ZELK_Damage::BeforeRepair.Add(director, [&](ZELK_CarController&) {
        ++repairs;
        director.StopReplay();
    });
    ZELK_Events::OnZELKReplayEnded.Add(director, [&] {
        ++ends;
        // Asks for a new replay from within the ending of the old one, which must be refused, as
        // the checks below find none running.
        director.StartReplay();
    });
    // Switching the director off has to end the replay as a stop does.
    director.SetEnabled(false);
    EXPECT_GT(repairs, 0);
    EXPECT_EQ(ends, 1);
    EXPECT_FALSE(ZELK_ReplayDirector::IsActive() || body.kinematic);
}

TEST_F(Replay, EndsWhenTheDamageThatItShowsMakesAListenerStopIt) {
    CrashIntoAWall();
    // The clip has to begin before the crash, so that playing it applies the damage and raises the
    // event.
    director.openAtCurrentMoment = false;
    std::string error;
    const std::unique_ptr<ZELK_ReplayClip> clip = director.CaptureClip("Crash", error);
    ASSERT_EQ(ZELK::PlayReplayClip(*clip), Result::Started);
    bool waited = false;  // for the playback, whose work this is
    ZELK_Events::OnZELKDamaged.Add(director, [&](ZELK_CarController&) {
        ZELK::StopReplay();
        // Read directly after the stop was asked for: the replay is still active then, because
        // playback finishes its own step before it ends.
        waited |= ZELK_ReplayDirector::IsActive();
    });
    // RunUntil gives back the time it took, so a result of 20 would mean that the replay never
    // ended.
    EXPECT_LT(world.RunUntil([] { return !ZELK_ReplayDirector::IsActive(); }, 20), 20);
    EXPECT_TRUE(waited && !body.kinematic);
    EXPECT_EQ(TestWorld::exceptions, 0);
}

TEST_F(Replay, AClipPlaysOnAVehicleOfItsOwnThatLeavesWithIt) {
    world.RunSeconds(3);
    std::string error;
    const std::unique_ptr<ZELK_ReplayClip> clip = director.CaptureClip("Away", error);
    ASSERT_TRUE(clip) << error;
    clip->vehicleNames = {content::Coupe().name};
    // The clip names a vehicle for which the director has been given no prefab yet, so it cannot
    // be shown.
    EXPECT_EQ(ZELK::PlayReplayClip(*clip), Result::Failed);

    director.clipVehiclePrefabs = ZELK_DemoVehicles::Instance()->vehicles;
    director.openAtCurrentMoment = false;
    // Each frame of the clip now lasts two physics steps, so 101 steps lead to frame 50.
    clip->fixedDeltaTime *= 2;
    ASSERT_EQ(ZELK::PlayReplayClip(*clip), Result::Started) << director.LastStartMessage();
    const Ref<ZELK_CarController> coupe = director.FocusVehicle();
    ASSERT_NE(coupe, &driver.car);
    // The player's own car is held still while the clip plays on a vehicle made for it.
    EXPECT_TRUE(body.kinematic);
    world.Run(101);
    EXPECT_EQ(director.Playback()->Frame(), 50);
    EXPECT_FALSE(director.CanResume());

    director.StopReplay();
    // Destroying takes effect with the next frame, after which the reference to the coupe tests as
    // false.
    world.Run(1);
    EXPECT_FALSE(coupe || body.kinematic);
}

TEST_F(Replay, TheInputRecorderRepeatsADriveAndKeepsOlderFiles) {
    auto& recorder = driver.car.OtherAddonsManager()->Host().AddChild("Recorder").Add<ZELK_Recorder>();
    // An unreadable file in the folder where recordings are saved. It must be neither overwritten
    // by the new recording nor loaded with it.
    const std::filesystem::path older = Files::DataFolder() / "Replays" / ("0_" + driver.car.Host().name + ".json");
    Files::WriteText(older, "cut off");
    world.RunSeconds(1);

    recorder.Record();
    driver.inputs->steerInput = 0.2f;
    world.RunSeconds(3);
    EXPECT_EQ(director.StartReplay(), Result::LegacyRecorderBusy);
    // The same call starts a recording and, the second time, ends and saves it. Between the two
    // the director refuses to start.
    recorder.Record();
    const Vector3 end = body.Position();
    EXPECT_EQ(Files::ReadText(older), "cut off");

    const std::vector<ZELK_Recorder::RecordedClip> saved = ZELK_RecordIO::LoadAll();
    ASSERT_EQ(saved.size(), 1);
    recorder.Play(saved[0]);
    world.RunUntil([&] { return recorder.mode == ZELK_Recorder::RecorderMode::Neutral; });
    EXPECT_LT(glm::distance(body.Position(), end), 0.5f);
    // The recorder sets the gears while it plays, so it has to hand the gearbox back at the end.
    EXPECT_FALSE(driver.car.Gearbox()->overrideGear);
}
