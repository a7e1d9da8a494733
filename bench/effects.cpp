// What the effects cost: the same sedans in the same slides, with their lamps, shadows, smoke, marks, blur, lean and driver, and without.
// All times are processor time; "us" is the difference for each frame.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <ctime>
#include <vector>

#include "content/Content.h"
#include "content/scenes/SceneKit.h"
#include "content/settings/DayNight.h"
#include "content/vehicles/VehicleBuilder.h"
#include "damage/tire/ZELK_TireDeformation.h"
#include "effects/audio/ZELK_Audio.h"
#include "effects/lights/ZELK_Lights.h"
#include "effects/particles/ZELK_Exhausts.h"
#include "effects/particles/ZELK_FakeShadow.h"
#include "effects/particles/ZELK_Particles.h"
#include "effects/particles/ZELK_SkidmarksManager.h"
#include "effects/rig/ZELK_BodyTilt.h"
#include "effects/rig/ZELK_Caliper.h"
#include "effects/rig/ZELK_SeatedDriver.h"
#include "effects/rig/ZELK_Visual_Dashboard.h"
#include "effects/rig/ZELK_WheelBlur.h"
#include "engine/core/Allocations.h"
#include "engine/core/Application.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/math/Rotation.h"
#include "engine/player/Player.h"
#include "engine/render/Camera.h"
#include "engine/render/DrawList.h"
#include "engine/render/Graphics.h"
#include "engine/render/ParticleSystem.h"
#include "engine/render/Texture.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/control/ZELK_Input.h"
#include "vehicle/control/ZELK_Stability.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;

namespace {

// The best of a few means, in microseconds.
double Cost(clockid_t clock, int runs, const auto& work) {
    // Seconds and nanoseconds are joined into microseconds: 2 s and 500,000 ns give 2,000,500.
    const auto now = [clock] {
        timespec time;
        clock_gettime(clock, &time);
        return static_cast<double>(time.tv_sec) * 1e6 + static_cast<double>(time.tv_nsec) / 1e3;
    };
    // Work runs 8 * runs times in all, so 50 runs make 400 calls. The lowest of the eight means is
    // kept, because interruptions only add time. 1e30 lies above any real mean, so the first one
    // always replaces it.
    double best = 1e30;
    for (int mean = 0; mean < 8; ++mean) {
        const double begin = now();
        for (int run = 0; run < runs; ++run) work();
        best = std::min(best, (now() - begin) / runs);
    }
    return best;
}

// Modules are named at the call, and the fold at the end goes through them from left to right.
template <class... Modules>
void Remove(const SceneObject& vehicle) {
    // The null pointer only carries the type into the lambda and is not read. Each pass searches
    // anew, so the found object must be gone at once: with a delayed removal the search would find
    // it again and never end. The whole host object goes, with all that hangs on it, not just the
    // module.
    const auto removeAll = [&]<class Module>(Module*) {
        while (auto* module = vehicle.FindBelow<Module>(Inactive::Include)) World::DestroyNow(&module->Host());
    };
    (removeAll(static_cast<Modules*>(nullptr)), ...);
}

// Sedans that spin their rear wheels at full lock, in rows of four, from so far ahead of the camera on.
class Doughnuts {
public:
    Doughnuts(int count, float distance, bool effects) {
        // One frame lasts one step, so both variants cover the same simulated time in the same
        // number of frames.
        Time::frameLength = Time::stepLength;
        SceneObject& scene = World::Create("Scene");
        camera = &scene.AddChild("Camera").Add<Camera>();
        camera->isMain = true;
        camera->Host().SetPosition({0, 2.5f, 0});
        scene.AddChild("Scene Manager").Add<ZELK_SceneManager>();
        content::DayNight::AddTo(scene, content::DayNight::kAfternoon);
        content::SceneKit::AddBlock(scene, {0, -0.5f, 0}, {2000, 1, 2000});

        // The plan is a pattern: whatever is changed on it before Instantiate below is carried
        // into every copy. It is not in cars itself, so RunFrame gives it no inputs.
        ZELK_CarController& plan = content::BuildVehicle(content::Sedan());
        plan.ineffectiveBehavior = true;
        Remove<ZELK_Audio, ZELK_TireDeformation>(plan.Host());  // they cost more than what is measured, and would drown it
        if (!effects) {
            Remove<ZELK_Lights, ZELK_FakeShadow, ZELK_Particles, ZELK_Exhausts, ZELK_WheelBlur, ZELK_BodyTilt, ZELK_SeatedDriver,
                   ZELK_Visual_Dashboard, ZELK_Caliper>(plan.Host());
            // Marks are switched off by a flag, because the wheel colliders themselves must stay
            // for the car to drive.
            plan.Host().Each<ZELK_WheelCollider>([](ZELK_WheelCollider& wheel) { wheel.drawSkid = false; }, Inactive::Include);
        }
        // Whole-number division picks the row and the remainder the column: car 5 stands at x = 1
        // * 13 - 22 = -9 and z = distance + 13.
        for (int i = 0; i < count; ++i) cars.push_back(&World::Instantiate(plan, Vector3(i % 4 * 13 - 22, 0.5f, distance + i / 4 * 13)));
        *inputs = {.throttleInput = 1, .steerInput = 1};
        // The slides run for 750 frames first, so that smoke and marks have built up when
        // measuring starts.
        for (int frame = 0; frame < 750; ++frame) RunFrame();
    }

    // The aids, inputs and lamps are set again before every frame, so that a change made by the
    // game during one frame does not last into the next.
    void RunFrame() {
        for (ZELK_CarController* car : cars) {
            car->Stability()->ESP = car->Stability()->TCS = false;
            car->Inputs()->OverrideInputs(inputs);
            car->Inputs()->overrideExternalInputs = true;
            // Lights is null in the variant whose lamps were removed.
            if (car->Lights()) car->Lights()->lowBeamHeadlights = true;
        }
        app.RunFrame();
    }

    // Declared first, so that it exists before the constructor's body creates the scene, and is
    // destroyed after the other members.
    Application app{Player::HeadlessLoop()};
    Camera* camera;
    std::vector<ZELK_CarController*> cars;
    Shared<ZELK_Inputs> inputs;
};

struct Figures {
    double frame, collect;  // us: all before the picture, and the list of its draws with the particles' quads
    double draws, particles, bytes;
};

// The order matters: frames are timed first, then the list is collected from the state they leave.
// The scene ends with the function, so two calls never have their cars in the world together.
Figures Measure(int count, float distance, bool effects) {
    Doughnuts scene(count, distance, effects);
    DrawList list;
    Figures figures{};
    // The counter is read before and after the timed frames. Cost runs them 8 * 50 = 400 times, so
    // 4,000,000 bytes more mean 10,000 for each frame. The 8 must match the loop in Cost.
    const std::int64_t allocated = Allocations::ThisThread();
    figures.frame = Cost(CLOCK_THREAD_CPUTIME_ID, 50, [&] { scene.RunFrame(); });
    figures.bytes = static_cast<double>(Allocations::ThisThread() - allocated) / (8 * 50);
    figures.collect = Cost(CLOCK_THREAD_CPUTIME_ID, 10, [&] { list.Collect(scene.camera->Viewpoint(), Graphics::Qualities().back()); });
    // This is the list's own Cost, not the function above, and it tells of the last Collect.
    figures.draws = list.Cost().draws;
    for (const ParticleSystem* system : ParticleSystem::All()) figures.particles += system->Count();
    return figures;
}

void Frames(benchmark::State& state, int count, float distance) {
    for (auto _ : state) {
        // The first scene is measured and gone before the second is built.
        const Figures with = Measure(count, distance, true), without = Measure(count, distance, false);
        state.counters["us"] = with.frame - without.frame;
        state.counters["us/car"] = (with.frame - without.frame) / count;
        state.counters["us to collect"] = with.collect - without.collect;
        state.counters["draws"] = with.draws - without.draws;
        // Not a difference like the others, but the count with the effects on.
        state.counters["particles"] = with.particles;
        state.counters["bytes"] = with.bytes - without.bytes;
    }
}
// One iteration is already two scenes of 750 + 400 frames each, and a second would only overwrite
// the counters. Eight cars fill two rows, at 22 and 35.
BENCHMARK_CAPTURE(Frames, EightNear, 8, 22)->Iterations(1)->Unit(benchmark::kSecond);
// Sixteen cars fill four rows, from 150 to 189.
BENCHMARK_CAPTURE(Frames, SixteenFar, 16, 150)->Iterations(1)->Unit(benchmark::kSecond);

// A burnout from the chase camera, with its smoke and marks, against the same picture without them. On the software device.
void Burnout(benchmark::State& state) {
    for (auto _ : state) {
        Graphics::Start(Graphics::Pictures::OnRequest);
        Doughnuts scene(1, 20, true);
        Camera& camera = *scene.camera;
        const SceneObject& car = scene.cars[0]->Host();
        // With its own camera switched off, the scene is drawn only by the explicit Draw below.
        camera.SetEnabled(false);
        camera.target = Texture::Target(960, 540);
        // Called twice with no frame run in between, so car and smoke stand still and both
        // pictures show the same moment. The process clock counts the work of all threads, and
        // reading the pixels back keeps the drawing inside the timed span.
        const auto picture = [&] {
            camera.Host().SetPosition(car.PointToWorld({0, 1.7f, -6.2f}));
            camera.Host().SetRotation(Facing(car.Position() + kUp * 0.5f - camera.Host().Position()));
            return Cost(CLOCK_PROCESS_CPUTIME_ID, 2, [&] { camera.Draw(), camera.target->ReadPixels(); });
        };
        const double with = picture();
        // Must follow the first measurement, since nothing brings the smoke and marks back.
        car.Each<ParticleSystem>([](ParticleSystem& system) { system.SetEnabled(false); });
        ZELK_SkidmarksManager::Instance().CleanSkidmarks();
        // A ratio of times: 30 ms with and 20 ms without give 1.5.
        state.counters["times as dear"] = with / picture();
    }
    // Set back after the scene is gone, so that later benchmarks run without pictures.
    Graphics::Start(Graphics::Pictures::Never);
}
BENCHMARK(Burnout)->Iterations(1)->Unit(benchmark::kSecond);

}

int main(int argc, char** argv) {
    // Comes before the benchmarks, which build vehicles from this content.
    content::RegisterContent();
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
