// That the probes pass is seen by running their scenes. Here: what they leave behind when a run does not go as planned.
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>

#include "camera/ZELK_CrashCamera.h"
#include "camera/ZELK_PhotoMode.h"
#include "content/scenes/SceneKit.h"
#include "damage/ZELK_Damage.h"
#include "engine/audio/Audio.h"
#include "engine/audio/AudioMixer.h"
#include "engine/core/Files.h"
#include "engine/core/World.h"
#include "selfcheck/audio/ZELK_AudioProbe.h"
#include "selfcheck/audio/ZELK_TimeScaleProbe.h"
#include "selfcheck/camera/ZELK_CameraModeProbe.h"
#include "selfcheck/camera/ZELK_CrashCamProbe.h"
#include "tests/support/TestWorld.h"
#include "vehicle/control/ZELK_Input.h"
#include "vehicle/drivetrain/ZELK_Engine.h"

using namespace engine;
using ZELK_BenchText::Join;

namespace {

SceneObject& MakeScene() {
    SceneObject& scene = World::Create("Scene");
    content::SceneKit::AddServices(scene);
    return scene;
}

// Counts what lies directly in a folder whose path ends in Probe, at whatever depth below the data
// folder. The folder itself is not counted unless its parent's path ends that way too. Callers
// compare two counts, so reports from earlier runs do no harm.
int Reports() {
    const auto isReport = [](const std::filesystem::path& file) { return file.parent_path().string().ends_with("Probe"); };
    return static_cast<int>(std::ranges::count_if(std::filesystem::recursive_directory_iterator(Files::DataFolder()), isReport));
}

// A game in which nothing is as a probe would set it, so that one that puts back a default is found out.
struct Game {
    Game() {
        world.RunSeconds(1);
        Time::scale = 0.9f;
        Time::targetFrameRate = 45;
        camera.ChangeCamera(ZELK_Camera::CameraMode::WHEEL);
        crashCamera.maximumDuration = 2.5f;
        car.KillEngine();
        world.Run(2);
    }

    // All that has to be put back, as one text with a line for each topic, so that a failed
    // comparison shows at once which part was left changed. It reads the car, so it must not be
    // called once the car is destroyed.
    std::string State() {
        const ZELK_Audio& audio = *car.Audio();
        float pitch = 0;
        ZELK_Audio::PackageMixer()->GetParameter("ZELK_Pitch", pitch);
        return Join("time ", Time::scale, " ", Time::stepLength, " ", Time::targetFrameRate, " ", Time::verticalSync,                    //
                    "\ncamera ", camera.cameraMode, " ", camera.enableCollisionEffects, " ", ZELK_PhotoMode::IsActive(),                 //
                    "\ncrash camera ", crashCamera.Enabled(), " ", ZELK_CrashCamera::OwnsTimeNow(), " ", crashCamera.autoTrigger, " ",   //
                    crashCamera.minimumDuration, " ", crashCamera.maximumDuration, " ", crashCamera.cancelOnInput,                       //
                    "\nsound ", Audio::paused, " ", pitch, " ", audio.engineBlendMode, " ", audio.ProportionalBlendActive(), " ",        //
                    audio.engineSounds[0]->referenceRPM, " ", audio.engineLoadSource, " ", audio.engineLoadBlend,                        //
                    "\ninputs ", car.Inputs()->overridePlayerInputs, " ", car.Inputs()->throttleInput, " ", car.Inputs()->autoReverse,   //
                    "\nengine ", car.Engine()->engineRunning, " ", car.Engine()->turboCharged, " ", car.Engine()->engineBraking,         //
                    "\ngearbox ", car.Gearbox()->forceToNGear, " ", car.Gearbox()->overrideGear, " ", car.Gearbox()->IsInReverseGear(),  //
                    "\ndamage ", car.Damage()->Enabled(), "\nbox ", World::FindObject("CrashCamProbeBox") != nullptr);
    }

    // The order of these members matters. The world has to exist before anything is created in it,
    // and the two cameras are looked up by reference, so the scene with its services must be there
    // first. The constructor body changes their settings after that.
    TestWorld world;
    SceneObject& scene = MakeScene();
    ZELK_CarController& car = content::SceneKit::AddVehicle(scene, content::kSedan, {}, kForward);
    ZELK_Camera& camera = *World::Find<ZELK_Camera>();
    ZELK_CrashCamera& crashCamera = *World::Find<ZELK_CrashCamera>();
};

using Moment = bool (*)(Game&);

// At each of the moments, a run is started a second time and then disabled.
template <class Probe>
void ExpectAllBackWhenCutShort(std::initializer_list<Moment> moments) {
    constexpr float kLongestRun = 100;  // s
    Game game;
    auto& probe = game.scene.AddChild("Probe").Add<Probe>();
    const std::string before = game.State();
    const int reports = Reports();

    // One game and one probe serve all the moments, so each run starts from what the one before
    // put back.
    for (const Moment& moment : moments) {
        SCOPED_TRACE(&moment - moments.begin());
        probe.SetEnabled(true);
        probe.RunAll();
        game.world.RunUntil([&] { return moment(game); }, kLongestRun);
        // If the run ends before its moment comes, the wait goes on to its limit and this fails.
        // Otherwise the probe would be disabled while idle, and the state below would match
        // without proving anything.
        ASSERT_TRUE(probe.Running());
        // The state is already changed here. A second start that saved it afresh would later put
        // back the probe's own settings instead of the game's.
        probe.RunAll();
        probe.SetEnabled(false);
        game.world.RunSeconds(1);

        EXPECT_EQ(game.State(), before);
        EXPECT_FALSE(probe.finished);
        // A run that was cut short has no result to give, so no report may have been added.
        EXPECT_EQ(Reports(), reports);
    }
    EXPECT_EQ(TestWorld::exceptions, 0);
}

}

TEST(CameraModeProbe, PutsAllBackWhenCutShort) {
    // Game leaves the collision effects as they are, so finding them off means that the probe has
    // begun to change things.
    ExpectAllBackWhenCutShort<ZELK_CameraModeProbe>({[](Game& game) { return !game.camera.enableCollisionEffects; }});
}

TEST(CrashCamProbe, PutsAllBackWhenCutShort) {
    // Each moment catches the run with something different to undo: the step length, the return to
    // normal time, photo mode, the box in the scene, and a throttle held during a shot.
    ExpectAllBackWhenCutShort<ZELK_CrashCamProbe>({
        [](Game&) { return Time::stepLength < 0.004f; },  // in a shot, on top of the probe's own step
        [](Game& game) { return game.crashCamera.IsRecoveringTime(); },
        [](Game&) { return ZELK_PhotoMode::IsActive(); },
        [](Game&) { return World::FindObject("CrashCamProbeBox") != nullptr; },
        [](Game& game) { return game.crashCamera.InSequence() && game.car.Inputs()->throttleInput > 0; },
    });
}

TEST(AudioProbe, PutsAllBackWhenCutShort) {
    // Each value is one that Game does not set: it leaves the time scale at 0.9 and the frame rate
    // at 45, so 0 and 25 can be told from its own.
    ExpectAllBackWhenCutShort<ZELK_AudioProbe>({
        [](Game&) { return Time::scale == 0; },
        [](Game& game) { return game.car.Audio()->engineSounds[0]->referenceRPM == 727; },
        [](Game& game) { return game.car.Gearbox()->forceToNGear; },
        [](Game&) { return Time::targetFrameRate == 25; },
    });
}

TEST(TimeScaleProbe, PutsAllBackWhenCutShort) {
    // Both conditions together cut the run in the middle of a gear change on the move, when the
    // gearbox has a shift under way.
    ExpectAllBackWhenCutShort<ZELK_TimeScaleProbe>({[](Game& game) { return game.car.Gearbox()->shiftingNow && game.car.speed > 20; }});
}

TEST(CameraAndSoundProbes, ReportNoSuccessWithoutAVehicle) {
    TestWorld world;
    SceneObject& scene = MakeScene();
    // Without a vehicle the first two do not begin and leave a message in the log, with no
    // results. The other two begin and end with a failed setup check. Neither may look like a
    // success.
    ZELK_Probe* const refusing[]{&scene.Add<ZELK_CameraModeProbe>(), &scene.Add<ZELK_TimeScaleProbe>()};
    ZELK_Probe* const failing[]{&scene.Add<ZELK_CrashCamProbe>(), &scene.Add<ZELK_AudioProbe>()};
    world.Run(2);

    World::Each<ZELK_Probe>([](ZELK_Probe& probe) { probe.RunAll(); });

    for (const ZELK_Probe* const probe : refusing) EXPECT_TRUE(probe->results.empty());
    EXPECT_EQ(TestWorld::Logged("ZELK_Camera has no player vehicle") + TestWorld::Logged("no ZELK_CarController in the scene"), 2);
    for (const ZELK_Probe* const probe : failing) {
        // This has to stop the test, since back() on an empty list is undefined.
        ASSERT_FALSE(probe->results.empty());
        EXPECT_EQ(probe->results.back().name, "setup");
        EXPECT_FALSE(probe->results.back().pass);
    }
}

TEST(AudioProbe, FailsAndGivesTimeBackWhenItsVehicleIsDestroyed) {
    Game game;
    auto& probe = game.scene.AddChild("Probe").Add<ZELK_AudioProbe>();
    probe.RunAll();
    game.world.RunUntil([] { return Time::scale == 0; });

    // From here on game.car refers to a destroyed vehicle, so State() cannot be used and the
    // checks below keep to the probe, the time and the crash camera.
    World::Destroy(&game.car.Host());
    game.world.Run(3);

    EXPECT_FALSE(probe.Running());
    EXPECT_FALSE(probe.results.back().pass);
    // The game's own 0.9, not the ordinary 1: a probe that merely reset the scale would fail here.
    EXPECT_EQ(Time::scale, 0.9f);
    EXPECT_TRUE(game.crashCamera.Enabled());
}
