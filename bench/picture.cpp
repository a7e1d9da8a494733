// The processor's share of a picture: everything but the drawing itself.

#include <benchmark/benchmark.h>

#include "engine/core/Application.h"
#include "engine/core/World.h"
#include "engine/render/Camera.h"
#include "engine/render/DrawList.h"
#include "engine/render/Graphics.h"
#include "engine/render/Light.h"
#include "engine/render/MeshVisual.h"
#include "engine/render/Shader.h"

using namespace engine;

static void CollectTwoThousandVisuals(benchmark::State& state) {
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
        object.SetPosition({i % 40 - 20, i / 40 % 10 - 5, 30 + i / 400});  // all in view
        auto& visual = object.Add<MeshVisual>();
        visual.mesh = Mesh::Cube();
        visual.materials = {materials[i % materials.size()]};
    }

    DrawList list;
    for (auto _ : state) list.Collect(camera.Viewpoint(), Graphics::Qualities().back());
    state.counters["drawn"] = list.Cost().draws;
}
BENCHMARK(CollectTwoThousandVisuals)->Unit(benchmark::kMillisecond);

BENCHMARK_MAIN();
