// How a solver comes by its islands: a few in each physics step, from blueprints that workers make. When the background fails, the
// main thread does it all; when the meshes are exchanged under a build, it starts again.

#include <algorithm>
#include <future>
#include <stop_token>
#include <utility>

#include "damage/ZELK_Damage.h"
#include "damage/softbody/ZELK_DeformationSolver.h"
#include "engine/core/Log.h"
#include "engine/core/Strings.h"
#include "engine/core/Tasks.h"
#include "engine/render/MeshVisual.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/settings/ZELK_Settings.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;

namespace {

using AsyncBlueprintResult = std::optional<ZELK_DeformationIsland::IslandBlueprint>;

constexpr int kMaxAsyncWorkers = 4;

// One queue entry handed to a worker. The mesh is remembered beside its visual because the visual
// can be given another mesh while the task runs.
struct AsyncBlueprintWork {
    Ref<MeshVisual> meshFilter;
    std::shared_ptr<Mesh> sourceMesh;  // which it showed at the dispatch
    std::future<AsyncBlueprintResult> task;

    // Three conditions: the visual still exists, the damage module still lists that same one at
    // this index, and it still shows the mesh the blueprint was made from. A blueprint for a
    // replaced mesh would map particles to the wrong vertices.
    bool IsStillOf(const Ref<MeshVisual>& listed) const { return meshFilter && meshFilter == listed && meshFilter->mesh == sourceMesh; }
};

// Changes with every dent, repair and load.
struct SeedState {
    int meshDataRevision, damageStamp;
    bool repaired, deformed, repairPending;

    static SeedState Of(const ZELK_Damage& damage) {
        return {damage.meshDataRevision, damage.damageStamp, damage.repaired, damage.deformed, damage.repairPending};
    }
    bool operator==(const SeedState&) const = default;
};

// Created on first use and shared by all solvers, so the worker limit holds across vehicles and
// not for each build.
TaskGate& AsyncWorkerGate() {
    static TaskGate gate(ZELK_DeformationSolver::AsyncIslandWorkerCapacity());
    return gate;
}

// Accepts a visual only if its mesh has vertices that can be read. Anything under a wheel model is
// left out, so wheels never become soft body islands.
bool IsEligible(const MeshVisual* filter, ZELK_CarController& car) {
    if (!filter || !filter->mesh || !filter->mesh->readable || filter->mesh->Positions().empty()) return false;
    return std::ranges::none_of(car.AllWheelColliders(), [filter](const Ref<ZELK_WheelCollider>& wheel) {
        return wheel && wheel->wheelModel && filter->Host().Inside(*wheel->wheelModel);
    });
}

}

// The results of its tasks can only be read through it, so those of an abandoned build never reach the next.
struct ZELK_DeformationSolver::IslandBuild {
    // Fixed once the build starts; ineligible meshes are missing from it, so a position in the
    // queue is not a mesh index.
    std::vector<int> buildQueue;  // indices into the damage module's mesh lists
    int buildCursor = 0;          // entries that are finished
    // Kept apart from the solver's islands until the whole queue is finished, so a half-built set
    // is never published.
    Islands buildResults;
    Island::BuildParams activeBuildParams;
    SeedState seed;

    bool activeBuildAsync = false;
    std::vector<AsyncBlueprintWork> asyncBlueprintWork;  // by entry of the queue
    std::stop_source asyncBuildCancellation;

    // Runs when the last owner lets go, so clearing the build pointer is enough to tell
    // outstanding tasks to stop.
    ~IslandBuild() { asyncBuildCancellation.request_stop(); }

    int Remaining() const { return static_cast<int>(buildQueue.size()) - buildCursor; }
    int NextMesh() const { return buildQueue[buildCursor]; }
};

// Advances the build by one step: starts one if none is running, takes what is ready or builds
// directly, and publishes once the queue is used up. Either branch may abort, hence the second
// look at BuildInProgress before publishing.
void ZELK_DeformationSolver::ContinueBuild(const ZELK_Damage& damage) {
    if (!BuildInProgress()) StartBuild(damage);
    if (!BuildInProgress()) return;

    if (AsyncBuildActive()) PollAsyncBuild(damage);
    else AdvanceSyncBuild(damage);
    // An empty queue has nothing remaining from the outset, so a vehicle without eligible meshes
    // publishes an empty set in the same step.
    if (BuildInProgress() && (*build)->Remaining() == 0) PublishBuild(damage);
}

bool ZELK_DeformationSolver::HasMeshData(const ZELK_Damage& damage, int index) {
    const std::size_t meshes = damage.meshFilters.size();
    // Comparing with cmp_less makes a negative index fail instead of wrapping to a huge unsigned
    // value. With the default index 0, empty lists fail too.
    return std::cmp_less(index, meshes) && damage.originalMeshData.size() == meshes && damage.damagedMeshData.size() == meshes;
}

// Does nothing while the damage module's vertices do not fit its meshes.
void ZELK_DeformationSolver::StartBuild(const ZELK_Damage& damage) {
    if (!HasMeshData(damage)) return;
    std::vector<int> queue;
    for (int index = 0; index < std::ssize(damage.meshFilters); ++index) {
        const MeshVisual* const filter = damage.meshFilters[index].get();
        if (!IsEligible(filter, *CarController())) continue;
        const std::size_t vertices = filter->mesh->Positions().size();
        if (damage.originalMeshData[index].meshVerts.size() != vertices || damage.damagedMeshData[index].meshVerts.size() != vertices)
            return;
        queue.push_back(index);
    }

    // Comes after all the checks, so an early return above leaves the present islands untouched.
    DisposeIslands();
    IslandBuild& started = *(*build = std::make_shared<IslandBuild>());
    started.buildQueue = std::move(queue);
    started.activeBuildParams = CurrentBuildParams();
    // Taken in the same call that dispatches the vertex data; PublishBuild compares it with the
    // state at the end.
    started.seed = SeedState::Of(damage);
    if (asyncIslandBuild && AsyncIslandBuildSupported()) DispatchAsyncBuild(damage);
}

void ZELK_DeformationSolver::DispatchAsyncBuild(const ZELK_Damage& damage) {
    IslandBuild& running = **build;
    running.activeBuildAsync = true;
    try {
        for (const int index : running.buildQueue) {
            MeshVisual* const filter = damage.meshFilters[index].get();
            // Prefetch runs here, on the calling thread, since it reads the visual; the task
            // receives only the prefetched input.
            auto work = [input = Island::Prefetch(filter, damage.originalMeshData[index].meshVerts, damage.damagedMeshData[index].meshVerts,
                                                  running.activeBuildParams)] { return Island::BuildBlueprint(input); };
            // One entry per queue position, in the same order, which lets PollAsyncBuild index
            // this list with the build cursor.
            running.asyncBlueprintWork.push_back(
                {filter, filter->mesh, Tasks::Start(AsyncWorkerGate(), running.asyncBuildCancellation.get_token(), std::move(work))});
        }
    } catch (const std::exception& error) {
        FallBackToSyncBuild("dispatch or main-thread mesh prefetch failed", &error);
    }
}

// With 5 entries remaining, a setting of 2 gives 2 and a setting of 0 gives 5; with 1 remaining, a
// setting of 2 gives 1.
int ZELK_DeformationSolver::IslandsWanted() const {
    const int remaining = (*build)->Remaining();
    return islandsPerBuildStep > 0 ? std::min(islandsPerBuildStep, remaining) : remaining;
}

void ZELK_DeformationSolver::AdvanceSyncBuild(const ZELK_Damage& damage) {
    const IslandBuild& running = **build;
    // The budget may grant fewer slots than wanted, or none, in which case the cursor stays and
    // the next step tries again. RecordIsland moves the cursor, so NextMesh differs on each pass.
    for (int granted = ZELK_DeformationBudget::TryClaimBuildSlots(IslandsWanted()); granted > 0; --granted) {
        const int index = running.NextMesh();
        if (!HasMeshData(damage, index)) return AbortBuild();
        RecordIsland(Island::Build(damage.meshFilters[index].get(), damage.originalMeshData[index].meshVerts,
                                   damage.damagedMeshData[index].meshVerts, running.activeBuildParams));
    }
}

// Blueprints are taken in the order of the queue: one that is not ready holds back those behind it.
void ZELK_DeformationSolver::PollAsyncBuild(const ZELK_Damage& damage) {
    IslandBuild& running = **build;
    // Counts finished tasks from the cursor on, without waiting. If the first and third are done
    // but the second is not, ready is 1. Only that many slots are claimed, so none are spent on
    // unfinished work.
    int ready = 0;
    while (ready < IslandsWanted() && Tasks::Ready(running.asyncBlueprintWork[running.buildCursor + ready].task)) ++ready;

    for (int granted = ZELK_DeformationBudget::TryClaimBuildSlots(ready); granted > 0; --granted) {
        const int index = running.NextMesh();
        AsyncBlueprintWork& work = running.asyncBlueprintWork[running.buildCursor];
        if (!HasMeshData(damage, index) || !work.IsStillOf(damage.meshFilters[index])) return AbortBuild();

        AsyncBlueprintResult blueprint;
        try {
            // Does not block, as the task was found ready above. An exception thrown in the worker
            // surfaces here. future_error is itself a std::exception, so its handler has to stand
            // first.
            blueprint = work.task.get();
        } catch (const std::future_error&) {
            return FallBackToSyncBuild("a blueprint task was canceled or became stale", nullptr);
        } catch (const std::exception& error) {
            return FallBackToSyncBuild("background topology construction failed", &error);
        }
        RecordIsland(Island::FinalizeBuild(work.meshFilter.get(), std::move(blueprint)));
    }
}

// Turns the running build into a synchronous one over the same queue, parameters and seed. Islands
// already finished are dropped and the cursor returns to 0: failing at entry 3 of 5 builds all 5
// again, from the next step on. Clearing the work list invalidates references to its entries, so
// callers return at once.
void ZELK_DeformationSolver::FallBackToSyncBuild(std::string_view reason, const std::exception* error) {
    IslandBuild& running = **build;
    running.asyncBuildCancellation.request_stop();
    running.asyncBlueprintWork.clear();
    running.activeBuildAsync = false;
    running.buildResults.clear();
    running.buildCursor = 0;

    // exchange yields the old flag while setting it, so a solver warns only the first time.
    if (std::exchange(warnedAsyncBuildFallback, true)) return;
    const std::string detail = error ? " (" + std::string(TypeName(typeid(*error))) + ": " + error->what() + ")" : "";
    Log::Warning("ZELK_DeformationSolver on '" + Host().name + "' could not continue its async island build because " +
                 std::string(reason) + detail + ". This spawn will use the synchronous incremental fallback.");
}

// Finishes the entry at the cursor. An unusable mesh has given no island.
void ZELK_DeformationSolver::RecordIsland(std::shared_ptr<Island> island) {
    IslandBuild& running = **build;
    // The cursor moves before the null check; otherwise an unusable mesh would be tried forever
    // and the build would never finish.
    const int index = running.buildQueue[running.buildCursor++];
    if (!island) return;
    island->meshDataIndex = index;
    if (ZELKSettings().verboseLog)
        Log::Info("ZELK_DeformationSolver built island '" + island->meshFilter->Host().name + "': " + ToText(island->vertexCount) +
                  " verts -> " + ToText(island->particleCount) + " particles, " + ToText(island->constraintCount) + " constraints in " +
                  ToText(island->batchCount) + " batches.");
    running.buildResults.push_back(std::move(island));
}

// The islands take over what has happened to the meshes since the build began.
void ZELK_DeformationSolver::PublishBuild(const ZELK_Damage& damage) {
    // Taking the build out first ends it on every path, including the early return, while the
    // local pointer keeps its results alive.
    const std::shared_ptr<IslandBuild> finished = std::exchange(*build, nullptr);
    // If damageStamp was 7 at the start and is 8 now, each island is rebound to the current
    // vertices. One failure discards the whole set before any of it is published.
    if (finished->seed != SeedState::Of(damage))
        for (const auto& island : finished->buildResults)
            if (!HasMeshData(damage, island->meshDataIndex) || !Rebind(*island, damage)) return;

    *islands = std::move(finished->buildResults);
    // Room for every island being awake at once, so filling the list during a solve need not
    // allocate.
    pendingIslands->reserve(islands->size());
    built = true;
    // The parameters the build started with, not the current ones, which may have been changed
    // meanwhile.
    builtParams = finished->activeBuildParams;
    ResolveImpactRadius(damage);
    if (ZELKSettings().verboseLog)
        Log::Info(OnVehicle() + "built " + ToText(IslandCount()) + " island(s), impact radius " + ToText(resolvedImpactRadius, "F3") +
                  " m.");
}

std::int64_t ZELK_DeformationSolver::EstimatedIslandBytes() const {
    std::int64_t bytes = 0;
    // During a build this counts the islands finished so far, not blueprints still with the
    // workers.
    for (const auto& island : BuildInProgress() ? (*build)->buildResults : *islands) bytes += island->estimatedBytes;
    return bytes;
}

bool ZELK_DeformationSolver::AsyncBuildActive() const { return BuildInProgress() && (*build)->activeBuildAsync; }
int ZELK_DeformationSolver::BuildCompletedCount() const { return BuildInProgress() ? (*build)->buildCursor : 0; }
int ZELK_DeformationSolver::BuildTotalCount() const { return BuildInProgress() ? static_cast<int>((*build)->buildQueue.size()) : 0; }
bool ZELK_DeformationSolver::AsyncIslandBuildSupported() { return Tasks::ProcessorCount() > 1; }
// Half the processors, within 1 to 4: 2 give 1, 6 give 3, and 16 give 4 instead of 8. The lower
// bound matters for a single processor, where the division yields 0.
int ZELK_DeformationSolver::AsyncIslandWorkerCapacity() { return std::clamp(Tasks::ProcessorCount() / 2, 1, kMaxAsyncWorkers); }
