// What a frame asks of a phone, at the quality that it starts with. Draws and triangles are the most of any frame, shadows and
// interface included. The time is the mean frame of the dearest second, on one core: all but drawing, mixing and the soft bodies.
// Flattening the tyres, which a phone leaves to its graphics device, has a column of its own.
//
//     bench_picture --benchmark_counters_tabular=true

#include <benchmark/benchmark.h>

#include <algorithm>

#include "Meter.h"
#include "challenges/destruction_derby/DerbyMatch.h"
#include "content/Content.h"
#include "content/scenery/RoadLine.h"
#include "content/scenes/FreeDrive.h"
#include "content/scenes/SceneKit.h"
#include "content/scenes/challenges/TimedStage.h"
#include "content/vehicles/Driver.h"
#include "damage/softbody/ZELK_DeformationSolver.h"
#include "damage/tire/ZELK_TireDeformation.h"
#include "effects/lights/ZELK_Lights.h"
#include "engine/core/Scenes.h"
#include "engine/core/Screen.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/math/Rotation.h"
#include "engine/player/Player.h"
#include "engine/render/Camera.h"
#include "engine/render/DrawList.h"
#include "engine/render/Graphics.h"
#include "engine/render/Light.h"
#include "engine/render/MeshVisual.h"
#include "engine/render/Shader.h"
#include "vehicle/ZELK.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/ai/ZELK_AI.h"
#include "vehicle/car/ZELK_CarController.h"

using namespace engine;
using QuorvanGames::Wendmoor::DestructionDerby::DerbyMatch;

namespace {

constexpr int kFramesPerSecond = 50;

const std::vector<Ref<ZELK_CarController>>& Cars() { return ZELK_SceneManager::Instance().allVehicles; }
ZELK_CarController* PlayersCar() { return ZELK_SceneManager::Instance().activePlayerVehicle.get(); }

// A clock runs from the one of its kind before a module's hook to the one behind it.
double solvingMs = 0, flatteningMs = 0;

// The side is -1 or 1 and serves twice: it puts the clock just before or just after the solver,
// and it is the sign of the time that is added. Readings of 100 ms before and 103 ms after add
// -100 + 103 = 3 ms. Both sides must be in the scene, or the sum is meaningless.
template <int kSide>
struct SolverClock : Component {
    static constexpr int kExecutionOrder = ZELK_DeformationSolver::kExecutionOrder + kSide;
    void OnPhysicsStep() override { solvingMs += kSide * ProcessorMs(); }
};

template <int kSide>
struct TyreClock : Component {
    static constexpr int kExecutionOrder = ZELK_TireDeformation::kExecutionOrder + kSide;
    void OnLateFrame() override { flatteningMs += kSide * ProcessorMs(); }
};

Loop WithoutMixing() {
    Loop loop = Player::HeadlessLoop();
    loop.mixSound = nullptr;
    return loop;
}

// A phone flattens tyres by kernels, and so draws each near wheel by itself.
void MoveTyresToTheDevice() {
    for (const Ref<ZELK_CarController>& car : Cars())
        car->Host().Each<ZELK_TireDeformation>([](const ZELK_TireDeformation& deformation) {
            // The buffer that is returned is dropped; the call is made only for its effect on the
            // tyre's mesh.
            for (const auto& wheel : deformation.wheels)
                for (const auto& tyre : wheel.meshes) tyre.clone->VertexBuffer();
        });
}

DrawCost CostOf(const View& view, DrawList& list) {
    list.Collect(view, Graphics::Qualities()[Graphics::kPhoneQuality]);
    return list.Cost();
}

// A scene as a phone would run it. The constructor loads it and lets it settle, Run plays seconds
// of it and keeps the worst figures, and Report hands those over. Frames run by the constructor or
// by Settle are not noted. The clocks write to globals, which Run clears for each second.
class Phone {
public:
    explicit Phone(const std::string& scene) {
        Screen::mobile = true;
        Screen::width = 2400;
        Screen::height = 1080;
        Screen::dpi = 440;
        Graphics::Start(Graphics::Pictures::OnRequest);  // without a device there is no interface, and no coarse level
        Time::frameLength = 1.0f / kFramesPerSecond;
        // Loading goes on only while frames run, so frames are run until it is done.
        for (const auto load = Scenes::Load(scene); !load->done;) app.RunFrame();

        SceneObject& census = World::Create("Census");
        census.Add<SolverClock<-1>>();
        census.Add<SolverClock<1>>();
        census.Add<TyreClock<-1>>();
        census.Add<TyreClock<1>>();
        // Called for each camera that is about to render. Camera costs add up over the frame,
        // while the overlay's is set anew and so counts once, however many cameras there are.
        Camera::beforeRender.Add(census, [this](const Camera& camera) {
            cameras = cameras + CostOf(camera.Viewpoint(), camera.target ? aside : ahead);
            overlay = Graphics::OverlayCost();
        });
        Settle();
    }

    // Until the soft bodies are built
    void Settle() {
        for (int frame = 0; frame < 3 * kFramesPerSecond; ++frame) app.RunFrame();
        // This reaches only the cars that exist now, so Settle has to be called again when a car
        // has been added.
        MoveTyresToTheDevice();
    }

    void Run(int seconds) {
        while (seconds-- > 0) {
            // Cleared for each second, since the sums are taken off that second's time below.
            solvingMs = flatteningMs = 0;
            const double begin = ProcessorMs();
            for (int frame = 0; frame < kFramesPerSecond; ++frame) RunFrame();
            // If a second of frames took 600 ms, of which 80 went to solving and 20 to flattening,
            // the mean frame is (600 - 80 - 20) / 50 = 10 ms.
            dearestMs = std::max(dearestMs, (ProcessorMs() - begin - solvingMs - flatteningMs) / kFramesPerSecond);
            tyresMs = std::max(tyresMs, flatteningMs / kFramesPerSecond);
            // Comes after the clock has been read, so the extra views cost no frame time.
            LookAround();
        }
    }

    void Report(benchmark::State& state) const {
        // The library wants seconds.
        state.SetIterationTime(dearestMs / 1000);
        state.counters["cars"] = static_cast<double>(Cars().size());
        state.counters["draws"] = most.draws;
        state.counters["triangles"] = most.triangles;
        state.counters["tyres ms"] = tyresMs;
    }

private:
    void RunFrame() {
        // The hook adds to the camera costs, so they must start from zero in each frame.
        cameras = overlay = {};
        app.RunFrame();
        Note(cameras + overlay);
    }

    // As the player may, who drags the camera round his car
    void LookAround() {
        constexpr float kStep = 20;  // degrees
        if (!Camera::Main() || !PlayersCar()) return;
        const View view = Camera::Main()->Viewpoint();
        const Vector3 car = PlayersCar()->Host().Position();
        // Turns of 20 to 340 degrees make 17 more views. The one at 0 has been noted by the frame
        // itself.
        for (float angle = kStep; angle < 360; angle += kStep) {
            const Quaternion turn = TurnAbout(kUp, angle);
            // The eye swings about the car and the rotation turns by the same angle, so the car
            // stays where it was in the picture. The overlay is that of the last frame, as no new
            // one is run.
            Note(CostOf({car + turn * (view.eye - car), turn * view.rotation, view.projection, view.layers}, aside) + overlay);
        }
    }

    // The two maxima are kept apart, so the most draws and the most triangles may come from
    // different frames.
    void Note(DrawCost cost) { most = {std::max(most.draws, cost.draws), std::max(most.triangles, cost.triangles)}; }

    Application app{WithoutMixing()};
    // The first is for cameras that draw to the screen, the second for those with a target and for
    // the views of LookAround.
    DrawList ahead, aside;
    DrawCost cameras, overlay, most;
    double dearestMs = 0, tyresMs = 0;
};

// What happens in a scene

// The player first and the others in rows of three before him, as close as cars park, all with their lamps lit.
void LineUp(auto placeAt) {
    constexpr float kAcross = 3, kAlong = 7, kDrop = 0.7f;  // m
    int others = 0;
    for (const Ref<ZELK_CarController>& car : Cars()) {
        const bool player = car.get() == PlayersCar();
        // Rows are 7 m apart. The car with four others placed before it gets row 4 / 3 + 1 = 2, at
        // 14 m, and the middle place in it. The count goes up only in the next line, so the row
        // has to be worked out first.
        const content::RoadLine::RoadSample row = placeAt(player ? 0 : kAlong * static_cast<float>(others / 3 + 1));
        const float aside = player ? 0 : kAcross * static_cast<float>(others++ % 3 - 1);
        ZELK::Transport(car.get(), row.position + row.right * aside + kUp * kDrop, Facing(row.forward));
        if (ZELK_Lights* lights = car->Lights()) lights->lowBeamHeadlights = lights->indicatorsAll = true;
    }
}

void Gather(Phone& phone) {
    // Place and turn are copied before LineUp moves the player, so all rows are measured from
    // where he stood. Without a player the scene just runs.
    if (const ZELK_CarController* player = PlayersCar())
        LineUp([from = player->Host().Position(), turn = player->Host().Rotation()](float ahead) {
            return content::RoadLine::RoadSample{from + turn * kForward * ahead, turn * kForward, turn * kRight};
        });
    phone.Run(5);
}

void GatherAllAlong(const content::RoadLine& road, Phone& phone) {
    constexpr float kEvery = 50;  // m
    for (float along = 0; along < road.Length(); along += kEvery) {
        LineUp([&](float ahead) { return road.At(along + ahead); });
        phone.Run(1);
    }
}

void DriveALap(Phone& phone) {
    content::AddDriver(*PlayersCar());
    phone.Run(80);
    GatherAllAlong(content::FreeDriveRoad(), phone);
}

// The rivals hold nothing back, and the player stands in their way.
void Fight(Phone& phone) {
    for (const Ref<ZELK_AI>& rival : World::Find<DerbyMatch>()->rivals) rival->maxThrottle = 1;
    phone.Run(45);
    Gather(phone);
}

// More than any scene has, to show where the limit lies.
void MeetEightCars(Phone& phone) {
    // Ends only because each new vehicle joins the list of cars. The count also spaces them: the
    // second car goes to 120 m along the road, the eighth to 840 m.
    while (Cars().size() < 8) {
        const content::RoadLine::RoadSample place = content::FreeDriveRoad().At(120 * static_cast<float>(Cars().size()));
        content::AddDriver(content::SceneKit::AddVehicle(World::Create("Traffic"), content::kSedan, place.position, place.forward));
        phone.Settle();
    }
    GatherAllAlong(content::FreeDriveRoad(), phone);
}

using Play = void (*)(Phone&);

Play PlayOf(std::string_view scene) {
    if (scene == "FreeDrive" || scene == "NightDrive") return &DriveALap;
    if (scene == "FeatureLab" || scene == "ReplayDemo") return [](Phone& phone) { GatherAllAlong(content::FreeDriveRoad(), phone); };
    if (scene == "TimedStage") return [](Phone& phone) { GatherAllAlong(content::TimedStageRoad(), phone); };
    // A scene that is not named above gets the plain line-up.
    return scene == "Derby" ? &Fight : &Gather;
}

void Register(const std::string& name, const std::string& scene, Play play) {
    // Scene and play are captured by value, since the benchmark runs long after Register has
    // returned. The phone is made before the loop, so loading stays out of the figures.
    const auto run = [scene, play](benchmark::State& state) {
        Phone phone(scene);
        for (auto _ : state) {
            play(phone);
            phone.Report(state);
        }
    };
    benchmark::RegisterBenchmark(name.c_str(), run)->Apply(&Once)->Unit(benchmark::kMillisecond);
}

void CollectTwoThousandVisuals(benchmark::State& state) {
    Application app{{.simulatedClock = true}};
    auto& camera = World::Create("Camera").Add<Camera>();
    auto& sun = World::Create("Sun").Add<Light>();
    sun.kind = Light::Kind::Sun;
    sun.shadows = true;

    const auto shader = std::make_shared<Shader>();
    std::vector<std::shared_ptr<Material>> materials(100);
    for (auto& material : materials) material = std::make_shared<Material>(shader);
    for (int i = 0; i < 2000; ++i) {
        SceneObject& object = World::Create("Group").AddChild("Thing");
        // Forty across, ten high and five deep: the last, 1999, is at x = 19, y = 4, z = 34.
        object.SetPosition({i % 40 - 20, i / 40 % 10 - 5, 30 + i / 400});  // all in view
        auto& visual = object.Add<MeshVisual>();
        visual.mesh = Mesh::Cube();
        // A hundred materials go round, so each is shared by twenty cubes.
        visual.materials = {materials[i % materials.size()]};
    }

    DrawList list;
    for (auto _ : state) list.Collect(camera.Viewpoint(), Graphics::Qualities().back());
    state.counters["draws"] = list.Cost().draws;
}

}

int main(int argc, char** argv) {
    KeepToOneCore();
    benchmark::Initialize(&argc, argv);
    content::RegisterContent();
    for (const std::string& scene : Scenes::Paths()) {
        // Without a slash rfind gives npos, and adding 1 wraps it to 0, which keeps the whole
        // path.
        const std::string name = scene.substr(scene.rfind('/') + 1);
        if (!name.starts_with("Check")) Register(name, scene, PlayOf(name));
    }
    Register("EightCars", content::kFreeDrive, &MeetEightCars);
    benchmark::RegisterBenchmark("CollectTwoThousandVisuals", &CollectTwoThousandVisuals)->Unit(benchmark::kMillisecond);
    benchmark::RunSpecifiedBenchmarks();
    Graphics::Start(Graphics::Pictures::Never);
}
