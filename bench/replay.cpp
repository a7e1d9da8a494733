// What the replay costs on one core, with eight cars and 32 props, and how well its automatic camera films a lap.
#include <functional>

#include "Meter.h"
#include "camera/ZELK_ShotScoring.h"
#include "content/Content.h"
#include "content/scenes/FreeDrive.h"
#include "content/scenes/SceneKit.h"
#include "content/vehicles/Driver.h"
#include "damage/ZELK_Damage.h"
#include "damage/tire/ZELK_TireDeformation.h"
#include "engine/core/Application.h"
#include "engine/core/Screen.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/physics/RigidBody.h"
#include "engine/render/Camera.h"
#include "replay/ZELK_ReplayPlayback.h"
#include "replay/camera/ZELK_ReplayCameraDirector.h"
#include "replay/clip/ZELK_ReplayClipIO.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/control/ZELK_Input.h"

using namespace engine;
using namespace content;

namespace {

constexpr float kStep = 0.02f;  // s
constexpr int kCars = 8, kProps = 32, kRounds = 6;
constexpr double kMB = 1 << 20;

// Each frame is one physics step, and `steps` times it.
class Run {
public:
    // The application's hooks use the meter, which is therefore declared first; the scene needs
    // the application's world and comes after it.
    Meter steps;
    Application app{{.simulatedClock = true,
                     .beginStep = [this] { steps.Begin(), Physics::BeginStep(); },
                     .simulate = [this] { Physics::Simulate(), steps.End(); },
                     .showFrame = &Physics::ShowFrame}};
    SceneObject& scene = World::Create("Scene");

    explicit Run(const std::function<void(SceneObject&)>& build) {
        Time::frameLength = Time::stepLength = kStep;
        // The scene stays inactive while it is built and while the tyre modules are switched off,
        // so that none of them is at work in between. Because of that, the search must include
        // inactive objects.
        scene.SetActive(false);
        build(scene);
        scene.Each<ZELK_TireDeformation>([](ZELK_TireDeformation& tyres) { tyres.SetEnabled(false); }, Inactive::Include);
        scene.SetActive(true);
        Seconds(0.1f);
    }
    // Frame length is a global that outlives the run.
    ~Run() { Time::frameLength = 0; }

    void Seconds(float seconds) {
        // Rounded, because a quotient such as 0.1 / 0.02 need not come out as exactly 5 in floats.
        // Anything under half a step runs no frame.
        for (int frames = RoundToInt(seconds / kStep); frames > 0; --frames) app.RunFrame();
    }
    // All cars share one set of inputs. What the caller does not name goes back to its default, so
    // pulling the handbrake also lets go of the throttle.
    void Pedals(ZELK_Inputs pedals) {
        *inputs = pedals;
        scene.Each<ZELK_Input>([this](ZELK_Input& input) { input.OverrideInputs(inputs); });
    }
    void TimeSteps() {
        // Twelve rounds of one second, with 50 steps in each.
        for (int round = 0; round < 2 * kRounds; ++round) steps.BeginRound(), Seconds(1), steps.EndRound();
    }

private:
    Shared<ZELK_Inputs> inputs;
};

ZELK_ReplayDirector& Director() { return *ZELK_ReplayDirector::Current(); }

// Sedans abreast, with crates between their lanes.
void BuildPlain(SceneObject& scene) {
    SceneKit::AddServices(scene);
    SceneKit::AddBlock(scene, {0, -0.5f, 0}, {6000, 1, 6000});
    // Lanes are 6 m apart from x = 10, and the crates stand 3 m beside them in four rows. Crate 9
    // is at x = 19, z = 3. Its centre is at 0.4 m, half its height, so it rests on the ground.
    for (int i = 0; i < kCars; ++i) SceneKit::AddVehicle(scene, kSedan, Vector3(10 + 6 * i, 0, 0), kForward);
    for (int i = 0; i < kProps; ++i)
        SceneKit::AddBlock(scene, Vector3(13 + 6 * (i % kCars), 0.4f, 3 * (i / kCars)), Vector3(0.8f)).Add<RigidBody>();
}

// A minute, in the middle of which all run into a wall.
void DriveAndCrash(Run& run) {
    run.Seconds(25);
    run.Pedals({.throttleInput = 1});
    run.Seconds(3);
    const Vector3 place = ZELK_SceneManager::Instance().activePlayerVehicle->Host().Position();
    // The wall stands 12 m ahead of the player and reaches from x = -10 to 70, across all lanes
    // from 10 to 52.
    SceneObject& wall = SceneKit::AddBlock(run.scene, {30, 1, place.z + 12}, {80, 2, 1});
    run.Seconds(2);
    run.Pedals({.handbrakeInput = 1});
    // Taken away so that the cars are not held by it, and the next call finds the way free.
    World::Destroy(&wall);
    // The times add up to 25 + 3 + 2 + 30 = 60 s. The handbrake stays on until the pedals are next
    // set.
    run.Seconds(30);
}

// Runs the work in six rounds of one call each. What it uses up is put back by `before`, which
// runs ahead of the clock and is not counted.
double BestMs(
    const std::function<void()>& work, const std::function<void()>& before = [] {}) {
    Meter meter;
    for (int round = 0; round < kRounds; ++round) {
        before();
        meter.BeginRound(), meter.Begin();
        work();
        meter.End(), meter.EndRound();
    }
    return meter.meanMs;
}

void Recording(benchmark::State& state) {
    constexpr int kFrames = 3000;
    Run run(BuildPlain);
    run.Seconds(2);
    const auto microseconds = [&](int props) {
        // Room for 3000 frames of 0.02 s, which is one minute. The same buffer takes all six
        // rounds, so from the second on it has already been filled once.
        ZELK_ReplayBuffer buffer(kFrames, kCars, ZELK_ReplayDirector::MaxWheelsPerVehicle, props, 1, kStep);
        ZELK_ReplayCapture capture(Director(), buffer);
        capture.RefreshParticipants();
        capture.RefreshProps();
        // From milliseconds for the whole batch to microseconds for a frame: 6 ms becomes 6 * 1000
        // / 3000 = 2.
        return BestMs([&] {
                   for (int i = 0; i < kFrames; ++i) {
                       const std::int64_t frame = buffer.BeginFrame();
                       capture.SampleEarly(frame);
                       capture.SampleLate(frame);
                   }
               }) *
               1000 / kFrames;
    };
    for (auto _ : state) {
        // Measured without props and then with all 32, so that the difference is the cost of the
        // props alone.
        const double cars = microseconds(0), all = microseconds(kProps);
        state.SetIterationTime(all / 1e6);
        state.counters["us/car"] = cars / kCars;
        state.counters["us for props"] = all - cars;
    }
}

void ReplayedStep(benchmark::State& state) {
    Run run(BuildPlain);
    for (auto _ : state) {
        run.Pedals({.throttleInput = 0.2f});
        run.Seconds(3);
        run.TimeSteps();
        // Takes the live figures away and leaves an empty meter, so the replay is not averaged
        // with them.
        const Meter live = std::exchange(run.steps, {});
        Director().StartReplay();
        // Skips the three seconds that ran before the live timing.
        Director().Seek(3);
        Director().SetPaused(false);
        run.TimeSteps();
        run.steps.Report(state);
        state.counters["of a live step"] = run.steps.meanMs / live.meanMs;
        state.counters["bytes allocated live"] = static_cast<double>(live.allocated);
    }
}

// A stop cuts the recording, so each start but the last is ended by a resume from the newest frame.
void Operations(benchmark::State& state) {
    Run run(BuildPlain);
    ZELK_ReplayDirector& director = Director();
    // Both ways last 60 s, so the dented and the undented recording are equally long.
    if (state.range(0)) DriveAndCrash(run);
    else run.Seconds(60);

    for (auto _ : state) {
        // The last round leaves a replay open, which the readings and seeks that follow depend on.
        state.counters["start ms"] = BestMs([&] { director.StartReplay(); }, [&] { director.ResumeFromReplay(); });
        state.counters["impacts"] = director.ImpactCount();
        state.counters["window s"] = director.TimelineLength();
        // Each round is first put at the far end, or the second seek would have no way to go.
        state.counters["seek back ms"] = BestMs([&] { director.Seek(0); }, [&] { director.Seek(60); });
        state.counters["seek ahead ms"] = BestMs([&] { director.Seek(60); }, [&] { director.Seek(0); });

        std::string path, error;
        std::unique_ptr<ZELK_ReplayClip> clip;
        // The old file is deleted before each save and not after it, so the last one is still
        // there to be loaded.
        state.counters["save ms"] = BestMs([&] { director.SaveClip("Bench", path, error); }, [&] { ZELK_ReplayClipIO::Delete(path); });
        state.counters["load ms"] = BestMs([&] { ZELK_ReplayClipIO::Load(path, clip, error); });
        state.counters["MB"] = static_cast<double>(director.Buffer()->ApproximateBytes() + director.Capture()->SnapshotBytes()) / kMB;

        // The first round stops the replay that is already open. Later ones find none, and drive
        // 55 live frames first so that there is something new to replay.
        const double stop =
            BestMs([&] { director.StopReplay(); }, [&] { run.Seconds(director.IsReplaying() ? 0 : 1.1f), director.StartReplay(); });
        state.counters["stop ms"] = stop;
        state.SetIterationTime(stop / 1000);
    }
}

void Minutes(benchmark::State& state) {
    Run run(BuildPlain);
    std::int64_t afterTwo = 0;
    for (auto _ : state) {
        for (int minute = 1; minute <= state.range(0); ++minute) {
            DriveAndCrash(run);
            Director().StartReplay();
            // DriveAndCrash puts up the wall after 25 + 3 = 28 s, so the three seconds played from
            // here are meant to show the impact.
            Director().Seek(28);
            Director().SetPaused(false);
            run.Seconds(3);
            Director().StopReplay();
            run.scene.Each<ZELK_Damage>([](ZELK_Damage& damage) { damage.repairNow = true; });
            run.Seconds(2);
            // What is made only once is made by now, and growth counts from here. With fewer than
            // two minutes this stays 0 and the counter shows all memory in use.
            if (minute == 2) afterTwo = Allocations::InUse();
        }
        // No time is measured here; the results are the two counters.
        state.SetIterationTime(1e-6);
    }
    state.counters["MB grown"] = static_cast<double>(Allocations::InUse() - afterTwo) / kMB;
    state.counters["MB of snapshots"] = static_cast<double>(Director().Capture()->SnapshotBytes()) / kMB;
}

bool IsInThePicture(const ZELK_CarController& car) {
    const Camera& camera = *Camera::Main();
    // Aims a little above the car's origin. The point must lie ahead of the camera and be
    // unchanged by clamping to the screen: an x of -5 would become 0 and so counts as outside. The
    // sightline is tested last, only for points that pass.
    const Vector3 look = car.Host().Position() + kUp * 0.3f, pixel = camera.ToScreen(look);
    std::array<Hit, 32> hits;
    bool throughCar = false;
    return pixel.z > 0 && Vector2(pixel) == glm::clamp(Vector2(pixel), Vector2(0), Vector2(Screen::width, Screen::height)) &&
           !ZELK_ShotScoring::IsSightlineBlocked(look, camera.Host().Position(), kAllLayers, &car.Host(), hits, throughCar);
}

// The time is that of the plan for the trackside cameras, for one minute.
void FilmedLap(benchmark::State& state) {
    Run run(BuildFreeDrive);
    ZELK_ReplayDirector& director = Director();
    ZELK_CarController& car = *ZELK_SceneManager::Instance().activePlayerVehicle;
    AddDriver(car);
    ZELK_SceneManager::Instance().RegisterPlayer(&car);
    director.openAtCurrentMoment = false;
    int frames = 0, seen = 0, slowFrames = 0, moved = 0;
    for (auto _ : state) {
        for (int minute = 0; minute < 2; ++minute) {
            run.Seconds(60);
            director.StartReplay();
            // The replay runs until the director pauses it at the end. The test gives 0 or 1, so
            // the sum counts the frames that show the car.
            for (; !director.IsPaused(); ++frames) run.Seconds(kStep), seen += IsInThePicture(*director.FocusVehicle());

            director.Seek(10);
            // At this speed a frame of 0.02 s moves the replay on by only 0.005 s. A car that
            // jumped from one recorded pose to the next would stand still in many frames, which
            // the count of moves brings to light.
            director.SetPlaybackSpeed(0.25f);
            director.SetPaused(false);
            run.Seconds(0.5f);
            for (int i = 0; i < 500; ++i, ++slowFrames) {
                const Vector3 before = car.Host().Position();
                run.Seconds(kStep);
                moved += car.Host().Position() != before;
            }
            ZELK_ReplayCameraDirector& cameras = *director.CameraDirector();
            // Begin makes the plan and is timed; End clears it before each round. This needs the
            // replay, so it comes before the stop.
            state.SetIterationTime(BestMs([&] { cameras.Begin(); }, [&] { cameras.End(); }) / 1000);
            director.StopReplay();
        }
    }
    state.counters["% in the picture"] = 100.0 * seen / frames;
    state.counters["% moving at 0.25x"] = 100.0 * moved / slowFrames;
}

BENCHMARK(Recording)->Apply(Once);
BENCHMARK(ReplayedStep)->Apply(Once);
BENCHMARK(Operations)->ArgName("dented")->Arg(0)->Arg(1)->Apply(Once);
BENCHMARK(FilmedLap)->Apply(Once);
BENCHMARK(Minutes)->Arg(60)->Apply(Once);

}

int main(int argc, char** argv) {
    KeepToOneCore();
    content::RegisterContent();
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
