// Casts of wheels on a long road, beside the solver library's own sweep in the same run.
#include <benchmark/benchmark.h>
#include <btBulletDynamicsCommon.h>

#include <cmath>
#include <random>
#include <vector>

#include "engine/core/World.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/MeshCollider.h"
#include "engine/physics/Physics.h"
#include "engine/render/Mesh.h"

using namespace engine;

namespace {

// Times three kinds of query on one road of triangles: batches of short sphere casts downwards,
// long single rays, and the library's sweeps of a sphere. The first two share a scene that is
// built once in the engine's physics, while the sweep puts the same triangles into a collision
// world of its own. Road::Wheels supplies the casts for all three from a fixed seed, so "per cast"
// of the batch and of the sweep can be set side by side.
constexpr int kLanes = 16, kRows = 10000;  // quads of 1 m: 320,000 triangles on 10 km
constexpr float kCell = 1;
constexpr int kFan = 7;  // spheres of one wheel

struct Road {
    std::vector<Vector3> corners;
    std::vector<std::uint32_t> indices;

    Road() {
        for (int z = 0; z <= kRows; ++z)
            for (int x = 0; x <= kLanes; ++x) {
                const float px = static_cast<float>(x) * kCell, pz = static_cast<float>(z) * kCell;
                // The road swings 30 m to either side in long bends, and its surface rises and
                // falls by at most 2 cm.
                corners.emplace_back(px + 30 * std::sin(pz * 0.005f), 0.02f * std::sin(px * 2) * std::cos(pz * 3), pz);
            }
        for (int z = 0; z < kRows; ++z)
            for (int x = 0; x < kLanes; ++x) {
                const std::uint32_t a = z * (kLanes + 1) + x, b = a + 1, c = a + kLanes + 1, d = c + 1;
                indices.insert(indices.end(), {a, c, d, a, d, b});
            }
    }
    std::vector<SphereCast> Wheels(int count) const {
        // A new generator with the same seed in each call: the same count gives the same wheels.
        std::mt19937 random{1};
        std::uniform_real_distribution<float> cell{0, kCell};
        std::vector<SphereCast> casts;
        for (int i = 0; i < count; ++i) {
            // The sphere starts with its lowest point 0.27 m above the height of the corner and
            // may sink 0.5 m, so it gets well below the surface of at most 2 cm of bumps.
            const Vector3 hub = corners[random() % corners.size()] + Vector3{cell(random), 0.6f, cell(random)};
            for (int k = 0; k < kFan; ++k)
                casts.push_back(
                    {.origin = hub + Vector3{0.03f * static_cast<float>(k), 0, 0}, .direction = -kUp, .radius = 0.33f, .length = 0.5f});
        }
        return casts;
    }
};

const Road& TheRoad() {
    // Built at the first call and then kept, so that pointers into its arrays stay good.
    static const Road road;
    return road;
}

void BuildScene() {
    static bool built = false;
    // The benchmark library calls a function several times, for each argument and to find the
    // number of iterations. Without this check each call would add another road and 600 more
    // posts.
    if (std::exchange(built, true)) return;
    auto mesh = std::make_shared<Mesh>();
    mesh->SetPositions(TheRoad().corners);
    mesh->SetTriangles(TheRoad().indices);
    World::Create("Road").Add<MeshCollider>().mesh = mesh;
    for (int i = 0; i < 600; ++i) {  // trees beside it
        auto& box = World::Create("Post").Add<BoxCollider>();
        // The left edge of the road swings out to -30 at most, so the posts stand clear of it,
        // along its first 1,557 m.
        box.Host().SetPosition({-40, 1, static_cast<float>(i) * 2.6f});
    }
    // No frame runs in these benchmarks, so the new colliders are brought into the physics by hand
    // before the first cast.
    Physics::Synchronize();
}

void WheelCasts(benchmark::State& state) {
    BuildScene();
    const auto casts = TheRoad().Wheels(static_cast<int>(state.range(0)));
    // One place for each cast, made outside the timed loop.
    std::vector<Hit> hits(casts.size());
    for (auto _ : state) Physics::SphereCastBatch(casts, hits);
    // The inverted rate is time per cast: 32 wheels are 224 casts, and a batch of 22.4 us would
    // show as 100 ns.
    state.counters["per cast"] =
        benchmark::Counter(static_cast<double>(casts.size()), benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}
BENCHMARK(WheelCasts)->Arg(32)->Arg(400);

void RayAlongTheRoad(benchmark::State& state) {
    BuildScene();
    const auto casts = TheRoad().Wheels(200);
    std::size_t next = 0;
    Hit hit;
    for (auto _ : state) {
        // Steps of kFan pick the first sphere of each wheel: 0, 7, 14 and so on up to 1393, then 0
        // again.
        const Vector3 origin = casts[next++ * kFan % casts.size()].origin;
        // Over 40 m the ray sinks by about 0.4 m from its 0.6 m, so it passes low over many
        // triangles without reaching the road.
        benchmark::DoNotOptimize(Physics::RayCast({origin, glm::normalize(Vector3{0.1f, -0.01f, 1})}, 40, kAllLayers, hit));
    }
}
BENCHMARK(RayAlongTheRoad);

void LibrarySweep(benchmark::State& state) {
    const Road& road = TheRoad();
    btIndexedMesh part;
    part.m_numTriangles = static_cast<int>(road.indices.size() / 3);
    part.m_triangleIndexBase = reinterpret_cast<const unsigned char*>(road.indices.data());
    // Three indices of four bytes.
    part.m_triangleIndexStride = 12;
    part.m_numVertices = static_cast<int>(road.corners.size());
    part.m_vertexBase = reinterpret_cast<const unsigned char*>(road.corners.data());
    part.m_vertexStride = sizeof(Vector3);
    btTriangleIndexVertexArray triangles;
    triangles.addIndexedMesh(part);
    btBvhTriangleMeshShape shape{&triangles, true};
    btDefaultCollisionConfiguration configuration;
    btCollisionDispatcher dispatcher{&configuration};
    btDbvtBroadphase broadphase;
    btCollisionWorld world{&dispatcher, &broadphase, &configuration};
    btCollisionObject object;
    object.setCollisionShape(&shape);
    world.addCollisionObject(&object);

    // The same casts as those of WheelCasts with the argument 32.
    const auto casts = road.Wheels(32);
    btSphereShape sphere{0.33f};
    for (auto _ : state)
        for (const SphereCast& cast : casts) {
            const btVector3 from{cast.origin.x, cast.origin.y, cast.origin.z}, to = from - btVector3{0, cast.length, 0};
            // Made anew for each cast, because it remembers the closest hit so far and would cut
            // the next sweep short.
            btCollisionWorld::ClosestConvexResultCallback result{from, to};
            world.convexSweepTest(&sphere, btTransform{btQuaternion::getIdentity(), from}, btTransform{btQuaternion::getIdentity(), to},
                                  result);
            benchmark::DoNotOptimize(result.m_closestHitFraction);
        }
    state.counters["per cast"] =
        benchmark::Counter(static_cast<double>(casts.size()), benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}
BENCHMARK(LibrarySweep);

}

BENCHMARK_MAIN();
