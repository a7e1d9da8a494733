/*
 * Replaces the player's vehicle with one from the registry, at once or behind a loading overlay.
 * RequestSpawn picks the route: the overlay is used for a vehicle that is not ready in the pool,
 * if the indicator is on and the host active. Both routes end in SpawnNow, which reads the old
 * vehicle's motion, checks the index, retires the old vehicle and brings out the new one. PreWarm
 * fills the pool beforehand; it shares its flags and overlay with the spawn routine, and
 * RequestSpawn refuses while either flag is set.
 */
#include "challenges/demo/ZELK_Demo.h"

#include <utility>

#include "challenges/demo/WarmUp.h"
#include "damage/ZELK_Damage.h"
#include "engine/core/Application.h"
#include "engine/core/Finally.h"
#include "engine/core/Scenes.h"
#include "engine/core/Strings.h"
#include "engine/core/World.h"
#include "engine/math/Rotation.h"
#include "engine/physics/RigidBody.h"
#include "ui/Widgets.h"
#include "ui/customization/ZELK_Customizer.h"
#include "vehicle/ZELK.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/settings/ZELK_DemoVehicles.h"

using namespace engine;
using namespace widgets;

namespace {

constexpr float kDrop = 0.75f;        // m from which a new vehicle falls into the old one's place
constexpr float kWarmUpHeight = 500;  // m, out of sight

// An empty span stands for a missing registry, so callers handle it like an empty one.
std::span<const Ref<ZELK_CarController>> Registry() {
    const auto registry = ZELK_DemoVehicles::Instance();
    return registry ? registry->vehicles : std::span<const Ref<ZELK_CarController>>();
}

struct Motion {
    ZELK_Demo::Pose pose;
    Vector3 velocity, spin;
};

// Level, and a little above the player's vehicle; without one, above the camera.
Motion MotionOfPlayer(ZELK_SceneManager& scene) {
    Motion motion;
    if (ZELK_CarController* player = scene.activePlayerVehicle.get()) {
        motion.pose = {player->Host().Position(), player->Host().Rotation()};
        if (const RigidBody* body = player->Rigid()) {
            motion.velocity = body->Velocity();
            motion.spin = body->AngularVelocity();
        }
    }
    // A position within 0.00001 m of the world's origin counts as no vehicle found, and the
    // camera's pose takes over.
    if (glm::dot(motion.pose.position, motion.pose.position) < 1e-10f && scene.activePlayerCamera)
        motion.pose = {scene.activePlayerCamera->Host().Position(), scene.activePlayerCamera->Host().Rotation()};
    // Pitch and roll are dropped and the yaw stays, so a car lying on its roof is replaced by one
    // on its wheels. From a height of 2 m the new one starts at 2.75 m.
    motion.pose = {motion.pose.position + kUp * kDrop, TurnAbout(kUp, ToEuler(motion.pose.rotation).y)};
    return motion;
}

}

float ZELK_Demo::WarmUpProgress() const { return warm_up::Progress(warmUpDone, warmUpTotal); }
void ZELK_Demo::RestartScene() { Scenes::Load(Scenes::ActivePath()); }
void ZELK_Demo::Quit() { Application::Quit(); }

void ZELK_Demo::OnStart() {
    if (useVehiclePool && preWarmVehiclesOnStart) StartRoutine(PreWarm());
}

void ZELK_Demo::OnDisable() {
    // A stopped routine never reaches its own last lines, so the overlay is hidden and the flags
    // are cleared here. Otherwise RequestSpawn would refuse for good once the component is enabled
    // again.
    StopRoutines();
    Show(loadingOverlay, false);
    spawnInProgress = warmingUp = false;
}

// The overlay is created as an object of its own, not below the host, so it has to be destroyed
// separately.
void ZELK_Demo::OnDestroy() { World::Destroy(loadingOverlay.get()); }

// Spawning

bool ZELK_Demo::RequestSpawn(std::optional<int> activityVehicleIndex, std::optional<Pose> activityPose, const Action& beforeSpawn,
                             Orbit openingOrbit, Action afterSpawn) {
    // Tested before beforeSpawn is called, so a refused request changes nothing.
    if (warmingUp || spawnInProgress) return false;
    if (beforeSpawn) beforeSpawn();
    const Request request{activityVehicleIndex, activityPose, openingOrbit};
    if (!IsReadyInPool(activityVehicleIndex.value_or(selectedVehicleIndex)) && showLoadingIndicator && Host().ActiveInTree())
        StartRoutine(SpawnBehindOverlay(request, std::move(afterSpawn)));
    else if (SpawnNow(request) && afterSpawn) afterSpawn();
    // True means that the request was accepted, not that a vehicle came out: a bad index is found
    // only later, in SpawnNow.
    return true;
}

bool ZELK_Demo::TrySpawnActivity(const ZELK_CarController* vehicle, const SceneObject* spawnPoint, const Action& beforeSpawn,
                                 Orbit openingOrbit, Action afterSpawn) {
    const auto registry = Registry();
    const auto entry = std::ranges::find(registry, vehicle, &Ref<ZELK_CarController>::get);
    // A null vehicle could match an empty registry entry in the search, so it is turned away by a
    // test of its own.
    if (!vehicle || !spawnPoint || entry == registry.end()) return false;
    return RequestSpawn(static_cast<int>(entry - registry.begin()), Pose{spawnPoint->Position(), spawnPoint->Rotation()}, beforeSpawn,
                        openingOrbit, std::move(afterSpawn));
}

bool ZELK_Demo::IsReadyInPool(int index) const {
    if (!useVehiclePool || pooledVehicles.empty()) return false;
    // Clamped like the selection in ResolveIndex: with five pooled vehicles, index 7 asks about
    // slot 4.
    const Ref<ZELK_CarController>& car = pooledVehicles[std::clamp(index, 0, static_cast<int>(pooledVehicles.size()) - 1)];
    if (!car) return false;
    const ZELK_DeformationSolver* const solver = warm_up::SolverOf(*car);
    // A car without a solver has nothing to build and counts as ready.
    return !solver || solver->IslandsBuilt();
}

// Grows but never shrinks, so a slot keeps the index of its registry entry and no pooled car is
// dropped.
void ZELK_Demo::GrowPool(std::size_t size) { pooledVehicles.resize(std::max(size, pooledVehicles.size())); }

ZELK_CarController* ZELK_Demo::SpawnNow(const Request& request) {
    ZELK_SceneManager& scene = ZELKSceneManager();
    if (scene.activePlayerCamera) scene.activePlayerCamera->cameraMode = cameraMode;
    // Read before RetirePlayer, which may destroy the vehicle that the motion comes from. A
    // requested pose is used as given, without the drop or any velocity.
    const Motion motion = request.pose ? Motion{*request.pose} : MotionOfPlayer(scene);
    const std::optional<int> index = ResolveIndex(request.index);
    // Nothing has been retired yet, so after a bad index the player keeps the current vehicle.
    if (!index) return nullptr;

    RetirePlayer();
    ZELK_CarController* const car = BringOut(*index, motion.pose);
    if (!car) return nullptr;
    if (motion.velocity != Vector3() && car->Rigid()) {
        car->Rigid()->SetVelocity(motion.velocity);
        car->Rigid()->SetAngularVelocity(motion.spin);
    }
    if (isNight) warm_up::SwitchOnLowBeams(*car);
    if (request.orbit && scene.activePlayerCamera) scene.activePlayerCamera->ApplyActivityOpeningOrbit(car, *request.orbit);
    return car;
}

std::optional<int> ZELK_Demo::ResolveIndex(std::optional<int> activityIndex) {
    const auto registry = Registry();
    const int count = static_cast<int>(registry.size());
    if (count == 0) {
        Log::Error("ZELK_DemoVehicles registry was not found or is empty. Assign a vehicle template in the registry before spawning.");
        return {};
    }
    // Only the stored selection is clamped. With five entries a selection of 9 becomes 4, while an
    // activity's index of 9 fails the range test below.
    if (!activityIndex) selectedVehicleIndex = std::clamp(selectedVehicleIndex, 0, count - 1);
    const int index = activityIndex.value_or(selectedVehicleIndex);
    if (index >= 0 && index < count && registry[index]) return index;
    Log::Error("The selected ZELK_DemoVehicles entry has no vehicle template.");
    return {};
}

void ZELK_Demo::RetirePlayer() {
    ZELK_CarController* const player = ZELKSceneManager().activePlayerVehicle.get();
    if (!player) return;
    ZELK::DeRegisterPlayerVehicle();
    // Pooled vehicles are only switched off. If the player asks for the pooled vehicle already
    // being driven, it is switched off here and BringOut switches the same one on again.
    if (std::ranges::count(pooledVehicles, player, &Ref<ZELK_CarController>::get)) return player->Host().SetActive(false);
    if (auto* customizer = player->Host().FindBelow<ZELK_Customizer>(Inactive::Include)) {
        customizer->ReleaseSaveKey();
        DropOutdatedDouble(*customizer);
    }
    World::Destroy(&player->Host());
}

// The scene's own vehicle has a double in the pool, which read the loadout when the scene began.
void ZELK_Demo::DropOutdatedDouble(const ZELK_Customizer& own) {
    for (Ref<ZELK_CarController>& pooled : pooledVehicles) {
        const ZELK_Customizer* const customizer = pooled ? pooled->Customizer() : nullptr;
        // A double counts as outdated when it shares the save file but its loadout differs as
        // text. Its slot is emptied too, so BringOut spawns that vehicle afresh.
        if (customizer && customizer->saveFileName == own.saveFileName && customizer->loadout.ToJson() != own.loadout.ToJson())
            World::Destroy(&std::exchange(pooled, nullptr)->Host());
    }
}

// The index must have passed ResolveIndex, because the registry entry is used here without another
// test.
ZELK_CarController* ZELK_Demo::BringOut(int index, const Pose& pose) {
    const auto spawn = [&] { return ZELK::SpawnKWEP(Registry()[index].get(), pose.position, pose.rotation, true, true, true); };
    if (!useVehiclePool) return spawn();
    // Without pre-warming the pool is still empty at the first spawn, so it needs its slots before
    // it is indexed.
    GrowPool(Registry().size());
    ZELK_CarController* const car = pooledVehicles[index].get();
    if (!car) return (pooledVehicles[index] = spawn()).get();

    // Placed while still inactive, so that it does not wake where it was put away, which may be
    // high above the scene.
    car->Host().SetPosition(pose.position);
    car->Host().SetRotation(pose.rotation);
    car->Host().SetActive(true);
    ZELK::Transport(car, pose.position, pose.rotation);
    ZELK::RegisterPlayerVehicle(car, true, true);
    if (repairOnReuse && car->Damage()) car->Damage()->repairNow = true;
    return car;
}

// Two frames, so that the overlay is on the screen before the work begins.
Routine ZELK_Demo::SpawnBehindOverlay(Request request, Action afterSpawn) {
    spawnInProgress = true;
    ShowOverlay();
    co_await NextFrame();
    co_await NextFrame();
    // Held as a Ref because frames pass before the car is used again, and it may be destroyed
    // meanwhile.
    const Ref<ZELK_CarController> car = SpawnNow(request);
    co_await WaitForDeformation(car);
    // Counted in unscaled time, so a paused game cannot hold the overlay. At 0.05 s a frame, the
    // default 0.2 s lasts about four frames.
    for (float shown = 0; shown < loadingIndicatorMinDuration; shown += Time::UnscaledDelta()) co_await NextFrame();
    Show(loadingOverlay, false);
    // Cleared before the callback, so that afterSpawn may itself request a spawn.
    spawnInProgress = false;
    if (car && afterSpawn) afterSpawn();
}

// A failed spawn arrives here as an empty reference and ends the wait at once; the overlay then
// stays only for its minimum time.
Routine ZELK_Demo::WaitForDeformation(Ref<ZELK_CarController> car) {
    if (!car) co_return;
    const warm_up::Build build(*car, loadingIndicatorTimeout);
    while (build.WorthWaiting()) co_await NextFrame();
    if (build.Unfinished())
        Log::Warning("ZELK_Demo: deformation initialization for '" + car->Host().name + "' did not finish within " +
                     ToText(build.Timeout(), "F1") +
                     " seconds. Closing the loading indicator; the solver can continue initializing in the background.");
}

// Warming up

Routine ZELK_Demo::PreWarm() {
    if (Registry().empty()) co_return;
    warmUpDone = 0;
    warmUpTotal = static_cast<int>(Registry().size());
    warmingUp = spawnInProgress = true;
    if (showLoadingIndicator) ShowOverlay();
    co_await NextFrame();
    co_await NextFrame();

    GrowPool(warmUpTotal);
    const Vector3 position = WarmUpPosition();
    for (int i = 0; i < warmUpTotal; ++i) {
        const ZELK_CarController* const source = Registry()[i].get();
        // A slot that is already filled keeps its vehicle, which is still warmed up below.
        if (source && !pooledVehicles[i]) pooledVehicles[i] = ZELK::SpawnKWEP(source, position, {}, false, false, false);
        if (!source || !pooledVehicles[i]) {
            // Entries that give no vehicle count as done, or the progress would never reach the
            // total.
            ++warmUpDone;
            continue;
        }
        co_await WarmUp(pooledVehicles[i]);
        Write(loadingSubLabel, ToText(++warmUpDone) + " / " + ToText(warmUpTotal));
        co_await NextFrame();
    }
    warmingUp = spawnInProgress = false;
    // The label still shows the count, such as "5 / 5". Later spawns use the same overlay, so the
    // usual text is put back.
    Write(loadingSubLabel, loadingIndicatorSubText);
    Show(loadingOverlay, false);
}

Vector3 ZELK_Demo::WarmUpPosition() const {
    const ZELK_SceneManager& scene = ZELKSceneManager();
    // The first that exists of the player's vehicle, the camera and this object; from a height of
    // 10 m the vehicles warm up at 510 m.
    const SceneObject& below = scene.activePlayerVehicle  ? scene.activePlayerVehicle->Host()
                               : scene.activePlayerCamera ? scene.activePlayerCamera->Host()
                                                          : Host();
    return below.Position() + kUp * kWarmUpHeight;
}

// However it ends, the vehicle is put away: it would fall on the player.
Routine ZELK_Demo::WarmUp(Ref<ZELK_CarController> car) {
    const Finally putAway{[car] { ShowHost(car, false); }};
    if (isNight) warm_up::SwitchOnLowBeams(*car);
    warm_up::Build build(*car, warmUpTimeoutPerVehicle);
    build.Hurry();
    while (build.WorthWaiting()) co_await NextFrame();
    if (build.Unfinished())
        Log::Warning("ZELK_Demo: warm-up of '" + car->Host().name + "' timed out after " + ToText(build.Timeout(), "F1") +
                     "s. Its deformation solver had not finished building; its first selection may still wait on the overlay.");
}
