// Long trials: a drive beside its twin that had no replay, operations at random, and files that are broken at random.
#include <cstring>
#include <fstream>
#include <random>

#include "camera/ZELK_Camera.h"
#include "camera/ZELK_PhotoMode.h"
#include "content/scenery/DriversPath.h"
#include "content/scenery/RoadLine.h"
#include "content/vehicles/Driver.h"
#include "content/vehicles/Trailer.h"
#include "damage/ZELK_Damage.h"
#include "damage/ZELK_DetachablePart.h"
#include "effects/particles/ZELK_Skidmarks.h"
#include "engine/audio/Audio.h"
#include "engine/core/Files.h"
#include "engine/core/Json.h"
#include "engine/core/Time.h"
#include "engine/physics/RigidBody.h"
#include "engine/render/Camera.h"
#include "replay/ZELK_ReplayPlayback.h"
#include "replay/clip/ZELK_ReplayClipIO.h"
#include "replay/panel/ZELK_UI_ReplayPanel.h"
#include "tests/ui/DrivingScreen.h"
#include "ui/ZELK_UI_PhotoMode.h"
#include "vehicle/ZELK.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/ai/ZELK_AI.h"
#include "vehicle/car/ZELK_OtherAddons.h"
#include "vehicle/control/ZELK_Input.h"
#include "vehicle/drivetrain/ZELK_Engine.h"
#include "vehicle/recorder/ZELK_Records.h"
#include "vehicle/trailer/ZELK_TrailerController.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;
using Result = ZELK_ReplayStartResult;
using Shot = ZELK_ReplayDirector::ReplayShot;

namespace {

// The factor multiplies a test's usual number of rounds, so at 100 Rounds(1000) gives 100000. Text
// that atoi reads as no number gives 0, and the loops then run no round at all.
int Rounds(int usual) {  // more with ZELK_TRIALS=100 in the environment
    const char* const factor = std::getenv("ZELK_TRIALS");
    return factor ? usual * std::atoi(factor) : usual;
}

int Skidmarks() {
    int marks = 0;
    World::Each<ZELK_Skidmarks>([&](const ZELK_Skidmarks& ground) { marks += ground.NumMarks(); });
    return marks;
}

// A single NaN or infinity in a body, car or wheel makes this false. A world without a main camera
// is judged by the rest.
bool AllIsFinite() {
    bool finite = Finite(Time::scale) &&
                  (!Camera::Main() || (Finite(Camera::Main()->Host().Position()) && Finite(Camera::Main()->Host().Rotation())));
    World::Each<RigidBody>([&](const RigidBody& body) {
        finite &= Finite(body.Position()) && Finite(body.Rotation()) && Finite(body.Velocity()) && Finite(body.AngularVelocity());
    });
    World::Each<ZELK_CarController>([&](ZELK_CarController& car) {
        finite &= Finite(car.speed) && Finite(car.Engine()->engineRPM) && Finite(car.Engine()->turboChargePsi) &&
                  Finite(car.Damage()->GetOverallDamageRatio());
        for (const Ref<ZELK_WheelCollider>& wheel : car.AllWheelColliders())
            finite &= Finite(wheel->Rpm()) && Finite(wheel->totalWheelTemp);
    });
    return finite;
}

// Twins

struct Drive {
    const char* name;
    float steer = 0;
    bool rivals = false, trailer = false;
};
enum class Break { None, Stop, Resume };

// The two vectors run in step, entry i of both being the same body. Entries follow the order of
// World::Each, so two outcomes can be compared by index only if both drives built the same bodies
// in the same order.
struct Outcome {
    std::vector<Vector3> positions, velocities;
    // Marks are those added after the break. A skidding wheel counts once a frame, so four wheels
    // that skid through 50 frames make 200 squeals.
    int marks = 0, squeals = 0;
};

void AddRivals() {
    SceneObject& scene = World::Create("Rivals");
    // Built while inactive and switched on at the end, so that the path and both vehicles are in
    // place when the tree becomes active.
    scene.SetActive(false);
    constexpr Vector3 kRing[] = {{-50, 0, -200}, {-50, 0, 0},     {-50, 0, 200},  {-150, 0, 350},
                                 {-300, 0, 200}, {-300, 0, -200}, {-150, 0, -350}};
    content::AddDriversPath(scene, content::RoadLine(kRing), 12);
    content::AddDriver(content::SceneKit::AddVehicle(scene, content::kCoupe, {-50, 0, 0}, kForward));
    content::AddDriver(content::SceneKit::AddVehicle(scene, content::kMinibus, {-50, 0, -30}, kForward));
    scene.SetActive(true);
}

// Leaves the replay running near the fourth second, so the caller has to stop it or resume from
// it. ASSERT_EQ returns from this function alone: if the start is refused, DriveOn still goes on.
void WatchInEveryWay(TestWorld& world, ZELK_ReplayDirector& director) {
    ASSERT_EQ(director.StartReplay(), Result::Started);
    director.Seek(1);
    director.SetPaused(false);
    world.RunSeconds(2);
    director.SetRewinding(true);
    world.RunSeconds(1);
    director.SetRewinding(false);
    director.SelectShot(Shot::Orbit);
    for (const float seconds : {9.0f, 0.0f, 4.0f}) director.Seek(seconds), world.Run(3);
}

// What the second after the break is like, at 80 km/h.
Outcome DriveOn(const Drive& drive, Break pause) {
    // Each call builds its drive from nothing in a world of its own. All up to the break is the
    // same for the twin and the trial, so what differs afterwards is put down to the replay.
    TestWorld world;
    SceneObject& scene = World::Create("Scene");
    content::SceneKit::AddServices(scene);
    TestDriver driver(drive.trailer ? content::OffRoader() : content::Sedan(), {20, 0.6f, 0});
    if (drive.trailer) World::Instantiate(content::BuildTrailer(), {20, 0.6f, -4.9f}).Joint()->Connect(driver.car.Rigid());
    if (drive.rivals) AddRivals();
    ZELK_SceneManager::Instance().RegisterPlayer(&driver.car);
    driver.inputs->throttleInput = 1;
    world.RunUntil([&] { return driver.Speed() >= 80; });
    *driver.inputs = {.throttleInput = 0.3f, .steerInput = drive.steer};
    world.RunSeconds(4);

    const auto waypoints = [] {
        std::vector<int> aimedAt;
        World::Each<ZELK_AI>([&](const ZELK_AI& rival) { aimedAt.push_back(rival.currentWaypointIndex); });
        return aimedAt;
    };
    const std::vector<int> before = waypoints();
    ZELK_ReplayDirector& director = *ZELK_ReplayDirector::Current();
    if (pause != Break::None) WatchInEveryWay(world, director);
    // Resuming takes over the moment shown, so the replay is first moved to its end, the moment
    // nearest to where the twin drives on.
    if (pause == Break::Resume) director.Seek(director.TimelineLength()), director.ResumeFromReplay();
    director.StopReplay();
    EXPECT_TRUE(waypoints() == before || pause == Break::Resume);

    // Starts at minus the marks already there, so that adding the later total leaves the new ones:
    // 40 before and 55 after give -40 + 55 = 15.
    Outcome outcome{.marks = -Skidmarks()};
    for (int step = pause == Break::Resume ? -1 : 0; step < 50; ++step) {  // the last frame lies before the last step
        world.Run(1);
        World::Each<ZELK_WheelCollider>([&](const ZELK_WheelCollider& wheel) { outcome.squeals += wheel.isSkidding; });
    }
    outcome.marks += Skidmarks();
    World::Each<RigidBody>([&](const RigidBody& body) {
        if (!body.Host().Get<ZELK_CarController>() && !body.Host().Get<ZELK_TrailerController>()) return;
        outcome.positions.push_back(body.Position());
        outcome.velocities.push_back(body.Velocity());
    });
    return outcome;
}

// A sedan that has ploughed through crates and into a wall, lost its bumper and has a flat tyre, and two that were run into.
struct Wreckage : DrivingScreen {
    ZELK_ReplayDirector& director = Find<ZELK_ReplayDirector>();
    ZELK_Camera& camera = *ZELK_SceneManager::Instance().activePlayerCamera;
    Ref<ZELK_CarController> parked = &content::SceneKit::AddVehicle(scene, content::kCoupe, {21.4f, 0, 50}, kRight);

    Wreckage() {
        world.Run(2);
        ZELK_SceneManager::Instance().RegisterPlayer(&car, true);
        for (const float z : {32.0f, 34.0f, 38.0f}) TestWorld::AddBox({20, 0.4f, z}, Vector3(0.8f)).Add<RigidBody>().mass = 15;
        TestWorld::AddBox({20, 1, 110}, {80, 2, 1});
        Shared<ZELK_Inputs> inputs;
        inputs->throttleInput = 1;
        car.Inputs()->OverrideInputs(inputs);
        world.RunSeconds(10);
        // Tyre and bumper are dealt with by hand, so that each trial has both whatever the crash
        // did. The second that follows lets the recording take them in.
        car.AllWheelColliders()[2]->Deflate();
        for (const Ref<ZELK_DetachablePart>& part : car.Damage()->parts)
            if (part->partType == ZELK_DetachablePart::DetachablePartType::Bumper_F) part->RestoreState(0, true);
        world.RunSeconds(1);
        car.Inputs()->DisableOverrideInputs();
    }

    // Each thing that a replay may take over has to be back. The parked coupe is not looked at,
    // since a trial may have destroyed it.
    void ExpectLive() const {
        EXPECT_TRUE(Time::scale == 1 && !Audio::paused && !ZELK_PhotoMode::IsActive());
        EXPECT_TRUE(camera.cameraMode == ZELK_Camera::CameraMode::TPS && camera.cameraTarget.playerVehicle == &car);
        EXPECT_TRUE(car.canControl && !car.Inputs()->ReplayLocked() && !car.Rigid()->kinematic);
        EXPECT_TRUE(dashboard.hudRoots[0]->Active());
    }
};

struct Dice {
    // The seed is fixed, so the same draws come again on the next run, and a larger ZELK_TRIALS
    // lengthens the sequence rather than starting another.
    std::mt19937 engine{20};

    std::size_t Below(std::size_t count) { return engine() % count; }
    float Share() { return static_cast<float>(Below(1001)) / 1000; }

    // Most changes of a byte leave a number ordinary, so half of them write one that is not.
    std::string Mutate(std::string bytes) {
        // Beside NaN and infinity there are numbers that go wrong later: 3e38 overflows a float
        // when doubled, 1e19 squared is 1e38 and four such squares add up to an overflow, and
        // 1e-30 squared becomes 0.
        constexpr float kOdd[] = {NAN, INFINITY, -3e38f, 3e38f, 1e19f, 1e9f, -1e5f, 1e-30f, 0};
        // bytes must be at least 300 long, or the unsigned subtraction wraps round. The spans
        // leave room for the four bytes of a float: the last start near the end is size - 300 +
        // 295 = size - 5, so the float ends at size - 2.
        const std::size_t from[] = {0, 0, bytes.size() - 300}, span[] = {bytes.size() - 4, 200, 296};  // anywhere, the tables, the impacts
        for (std::size_t left = 1 + Below(6); left > 0; --left) {
            const std::size_t region = Below(3), at = from[region] + Below(span[region]);
            if (Below(2)) bytes[at] = static_cast<char>(engine());
            else std::memcpy(&bytes[at], &kOdd[Below(std::size(kOdd))], sizeof(float));
        }
        return bytes;
    }
};

}

TEST(ReplayTrial, ADriveGoesOnAsIfNothingHadHappened) {
    for (const Drive& drive : {Drive{"straight"}, Drive{"bend", 0.2f}, Drive{"rivals", 0, true}, Drive{"trailer", 0.12f, false, true}}) {
        const Outcome twin = DriveOn(drive, Break::None);
        for (const Break pause : {Break::Stop, Break::Resume}) {
            SCOPED_TRACE(std::string(drive.name) + (pause == Break::Stop ? ", stopped" : ", resumed"));
            const Outcome outcome = DriveOn(drive, pause);
            ASSERT_EQ(outcome.positions.size(), twin.positions.size());
            for (std::size_t i = 0; i < twin.positions.size(); ++i) {
                EXPECT_LT(glm::distance(outcome.velocities[i], twin.velocities[i]) * kKphPerMps, 1.5f);
                // At 80 km/h a car covers 22.2 m in a second, or 0.44 m in one of its 50 frames,
                // so 0.7 m allows a shift of about a frame and a half.
                EXPECT_LT(glm::distance(outcome.positions[i], twin.positions[i]), 0.7f);
            }
            // A break may cost marks and squeals but must not add to them. With rivals the totals
            // are not compared.
            EXPECT_TRUE(drive.rivals || (outcome.marks <= twin.marks && outcome.squeals <= twin.squeals));
        }
    }
}

TEST(ReplayTrial, AMomentShowsTheSameDamageFromEitherSide) {
    Wreckage scene;
    ZELK_ReplayDirector& director = scene.director;
    ASSERT_EQ(director.StartReplay(), Result::Started);
    ASSERT_GE(director.ImpactCount(), 3);
    // Going to the first place settles the side from which the moment is reached: from 0 the
    // impacts up to it have to be applied, from the end the later ones have to be undone.
    const auto healthAt = [&](float from, float moment) {
        director.Seek(from);
        director.Seek(moment);
        return std::pair(scene.car.Damage()->zoneHealth, scene.parked->Damage()->zoneHealth);
    };
    for (int impact = 0; impact < director.ImpactCount(); ++impact) {
        const float moment = director.ImpactTime(impact) + 0.1f;
        const auto forward = healthAt(0, moment), backward = healthAt(director.TimelineLength(), moment);
        for (std::size_t zone = 0; zone < forward.first.size(); ++zone) {
            EXPECT_NEAR(forward.first[zone], backward.first[zone], 0.01f) << moment;
            EXPECT_NEAR(forward.second[zone], backward.second[zone], 0.01f) << moment;
        }
    }
}

TEST(ReplayTrial, OperationsAtRandomLeaveTheWorldWhole) {
    Dice dice;
    for (int round = 0; round < Rounds(1); ++round) {
        Wreckage scene;
        ZELK_ReplayDirector& director = scene.director;
        // Checks the live world after a replay is left. If none is running there is nothing to
        // leave, and the operation does nothing.
        const auto end = [&](auto how) {
            if (!director.IsReplaying()) return;
            how();
            scene.world.Run(2);
            scene.ExpectLive();
            scene.world.RunSeconds(1.1f);
        };
        // The seek reaches past both ends: a share of 0 gives -0.1 of the timeline and a share of
        // 1 gives 1.1, so a timeline of 10 s is asked for -1 s to 11 s.
        const std::function<void()> often[] = {
            [&] { director.Seek((1.2f * dice.Share() - 0.1f) * director.TimelineLength()); },
            [&] { director.SetRewinding(!director.IsRewinding()); },
            [&] { director.SetPaused(dice.Below(3) == 0); },
            [&] { director.CyclePlaybackSpeed(); },
            [&] { director.SelectShot(static_cast<Shot>(dice.Below(9))); },
            [&] { director.FocusNext(); },
            [&] { scene.Find<ZELK_UI_PhotoMode>().TogglePhotoMode(); },
            [&] { director.OnPause(true); },
        };
        // One draw in 20 comes here, about five in 100 operations. Once the coupe has been
        // destroyed, parked is empty and a null is passed instead.
        const std::function<void()> seldom[] = {
            [&] { end([&] { director.ResumeFromReplay(); }); },
            [&] { end([&] { director.StopReplay(); }); },
            [&] { World::Destroy(scene.parked ? &scene.parked->Host() : nullptr); },
        };
        for (int operation = 0; operation < 100; ++operation) {
            SCOPED_TRACE(testing::Message() << "round " << round << ", operation " << operation);
            director.StartReplay();
            (dice.Below(20) > 0 ? often[dice.Below(std::size(often))] : seldom[dice.Below(std::size(seldom))])();
            // From 0 to 7 frames; at 0 the next operation follows within the same frame.
            scene.world.Run(static_cast<int>(dice.Below(8)));
            ASSERT_TRUE(AllIsFinite());
        }

        director.StartReplay();
        // The references to the director and the car are not used from here on, as their objects
        // may have gone with the scene. What is checked below is reached through statics.
        World::DestroyNow(&scene.scene);  // the scene is left
        scene.world.Run(2);
        if (ZELK_PhotoMode::IsActive()) ZELK_PhotoMode::Instance().ExitPhotoMode();
        EXPECT_TRUE(Time::scale == 1 && !Audio::paused && !ZELK_ReplayDirector::IsActive());
        EXPECT_EQ(TestWorld::exceptions, 0);
    }
}

TEST(ReplayTrial, AClipOfOneRunPlaysInTheNext) {
    Vector3 wreck;
    {
        Wreckage scene;
        wreck = scene.parked->Host().Position();
        ASSERT_TRUE(ZELK::SaveReplayClip("Wreckage"));
    }
    // There is no parked coupe here, so playing the clip has to make one.
    DrivingScreen scene;
    std::unique_ptr<ZELK_ReplayClip> clip;
    std::string error;
    ASSERT_TRUE(ZELK_ReplayClipIO::Load(ZELK::ListReplayClips().front(), clip, error)) << error;
    ASSERT_EQ(ZELK::PlayReplayClip(*clip), Result::Started);
    scene.world.Run(2);
    const Ref<ZELK_CarController> made = ZELK_ReplayDirector::Current()->Playback()->SlotVehicle(1);
    ASSERT_TRUE(made);
    EXPECT_LT(glm::distance(made->Host().Position(), wreck), 0.2f);
    ZELK::StopReplay();
    scene.world.Run(1);
    EXPECT_FALSE(made);
}

TEST(ReplayTrial, ABrokenClipIsRefusedOrPlaysAndLeavesTheWorldWhole) {
    Wreckage scene;
    ZELK_ReplayDirector& director = scene.director;
    const std::int64_t crash = director.Buffer()->EventAt(director.Buffer()->EventCount() / 2).frame;
    // Both ends are included: a crash at frame 500 gives frames 494 to 505, twelve in all. At a
    // step of 0.1 s they span 11 x 0.1 = 1.1 s.
    ZELK_ReplayClip small = *ZELK_ReplayClipIO::FromBuffer(*director.Buffer(), *director.Capture(), crash - 6, crash + 5, "Small");
    small.fixedDeltaTime = 0.1f;  // a second in twelve frames
    std::string path, error;
    ASSERT_TRUE(ZELK_ReplayClipIO::Save(&small, path, error)) << error;
    const std::string good = Files::ReadText(path);

    // With both off, a clip is expected to run through and pause within the 3 s allowed below.
    director.openAtCurrentMoment = director.slowMoOnCrashes = false;
    const Vector3 position = scene.car.Rigid()->Position();
    const float speed = glm::length(scene.car.Rigid()->Velocity());  // m/s; the wreck may still roll
    const auto health = scene.car.Damage()->zoneHealth;
    Dice dice;
    // Without this count the test would pass even if every file were refused.
    int played = 0;
    for (int file = 0; file < Rounds(1000); ++file) {
        SCOPED_TRACE(file);
        std::ofstream(path, std::ios::binary) << dice.Mutate(good);
        std::unique_ptr<ZELK_ReplayClip> clip;
        const bool loaded = ZELK_ReplayClipIO::Load(path, clip, error);
        // The string is shared by all files, so a successful Load has to leave it empty even after
        // one that failed.
        ASSERT_EQ(loaded, error.empty());
        // Of 1000 files, the 63 numbered 0, 16 and so on up to 992 are played, provided they load.
        if (!clip || file % 16 > 0) continue;  // playing is what takes time
        if (director.PlayClip(*clip) != Result::Started) {
            ASSERT_NE(director.LastStartMessage(), "");
            continue;
        }
        ++played;
        scene.world.RunUntil([&] { return director.IsPaused(); }, 3);
        ASSERT_TRUE(director.IsPaused() && AllIsFinite());
        director.StopReplay();
        // Compared exactly, not within a tolerance: the world is not run between the stop and this
        // line, so the car has to be back at the very numbers read before the loop.
        ASSERT_EQ(scene.car.Rigid()->Position(), position);
        ASSERT_EQ(scene.car.Damage()->zoneHealth, health);
    }
    scene.world.RunSeconds(1);
    scene.ExpectLive();
    EXPECT_TRUE(played > 0 && AllIsFinite() && TestWorld::exceptions == 0);
    // In the second just run the wreck may roll as far as its speed takes it, with 2 m to spare:
    // at 3 m/s it must stay within 5 m.
    EXPECT_LT(glm::distance(scene.car.Rigid()->Position(), position), speed + 2);
}

TEST(ReplayTrial, ABrokenRecordIsSkippedOrPlays) {
    TestWorld world;
    TestDriver driver(content::Sedan());
    auto& recorder = driver.car.OtherAddonsManager()->Host().AddChild("Recorder").Add<ZELK_Recorder>();
    const std::string good = Json::Write(ZELK_Recorder::RecordedClip{"Small", {{}, {}}, {{{0, 0.5f, 0}, {}}}, {{}, {}}});
    Dice dice;
    for (int file = 0; file < Rounds(300); ++file) {
        // Some numbers are too large for what reads them: 1e999 does not fit a double, nor
        // 99999999999 a 32-bit integer. The others are of the wrong type, or break the syntax as
        // the lone bracket does.
        constexpr const char* kOdd[] = {"3e38", "-1e19", "1e999", "99999999999", "-7", "null", "[", "\"x\""};
        std::string text = good;
        // Looks from a random place for a value that begins with 0 and replaces it up to the next
        // comma or brace: with the colon at 10 and the comma at 14, the three characters of 0.5
        // go. If none follows that place, the change is left out.
        for (int change = 0; change < 2; ++change)
            if (const std::size_t at = text.find(":0", dice.Below(text.size())); at != text.npos)
                text.replace(at + 1, text.find_first_of(",}", at) - at - 1, kOdd[dice.Below(std::size(kOdd))]);
        // One text in four also has its bytes changed and is cut at a random length, which may be
        // 0.
        const auto clip =
            Json::Read<ZELK_Recorder::RecordedClip>(dice.Below(4) > 0 ? text : dice.Mutate(text).substr(0, dice.Below(text.size())));
        if (!clip) continue;
        recorder.Play(*clip);
        world.Run(4);
        // However odd its numbers, a record that could be read has to be over within the four
        // frames.
        ASSERT_TRUE(recorder.mode == ZELK_Recorder::RecorderMode::Neutral && AllIsFinite()) << text;
    }
}
