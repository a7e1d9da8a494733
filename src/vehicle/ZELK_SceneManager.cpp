/*
 * Follows the spawn and destroy events of vehicles, cameras and interfaces, and derives from them
 * what belongs to the player. OnCreate subscribes before OnStart searches for what was there
 * already, and both ways meet in Enlist, RegisterPlayer and Watch. RegisterPlayer records a
 * vehicle at once, while OnFrame tells the listeners by comparing it with the vehicle of the frame
 * before. Terrains are gathered by a routine after a physics step, and GetTerrain answers null
 * until that is done. Transport moves a vehicle and its trailer as one piece.
 */
#include "vehicle/ZELK_SceneManager.h"

#include <algorithm>
#include <utility>

#include "camera/ZELK_Camera.h"
#include "effects/audio/ZELK_AudioTimeScale.h"
#include "effects/rig/ZELK_RealtimeReflections.h"
#include "engine/core/Log.h"
#include "engine/core/Tasks.h"
#include "engine/core/Time.h"
#include "engine/physics/Collider.h"
#include "engine/physics/RigidBody.h"
#include "engine/physics/Terrain.h"
#include "engine/physics/TerrainCollider.h"
#include "engine/render/Camera.h"
#include "input/rebinding/ZELK_RebindSaveLoad.h"
#include "replay/ZELK_ReplayDirector.h"
#include "ui/ZELK_UIManager.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/settings/ZELK_Settings.h"
#include "vehicle/trailer/ZELK_TrailerController.h"
#include "wheels/ZELK_WheelCollider.h"
#include "wheels/ZELK_WheelSolver.h"

using engine::Quaternion;
using engine::Ref;
using engine::Terrain;
using engine::Vector3;
using engine::World;

// Mirrored by OnDestroy: a handler added here needs its removal there. Vehicles with an AI have
// events of their own, but their destruction shares the handler of the others, since leaving the
// list is the same for both.
void ZELK_SceneManager::OnCreate() {
    ZELK_Events::OnZELKCameraSpawned.Add(*this, &ZELK_SceneManager::ZELK_Events_OnZELKCameraSpawned);
    ZELK_Events::OnZELKSpawned.Add(*this, &ZELK_SceneManager::ZELK_Events_OnZELKSpawned);
    ZELK_Events::OnZELKAISpawned.Add(*this, &ZELK_SceneManager::ZELK_Events_OnZELKAISpawned);
    ZELK_Events::OnZELKUISpawned.Add(*this, &ZELK_SceneManager::ZELK_Events_OnZELKUISpawned);
    ZELK_Events::OnZELKUIDestroyed.Add(*this, &ZELK_SceneManager::ZELK_Events_OnZELKUIDestroyed);
    ZELK_Events::OnZELKDestroyed.Add(*this, &ZELK_SceneManager::ZELK_Events_OnZELKDestroyed);
    ZELK_Events::OnZELKAIDestroyed.Add(*this, &ZELK_SceneManager::ZELK_Events_OnZELKDestroyed);

    const ZELK_Settings& settings = ZELKSettings();
    if (settings.useTelemetry && settings.ZELKTelemetry) World::Instantiate(*settings.ZELKTelemetry, Vector3{});
    // These helpers sit on the manager's own object and are added only where they are missing, so
    // one placed there by hand is kept.
    if (settings.audioFollowsTimeScale && !Host().Get<ZELK_AudioTimeScale>()) Host().Add<ZELK_AudioTimeScale>();
    if (!Host().Get<ZELK_RealtimeReflections>()) Host().Add<ZELK_RealtimeReflections>();
    if (settings.overrideFixedTimeStep) engine::Time::stepLength = settings.fixedTimeStep;
    if (settings.overrideFPS) engine::Time::targetFrameRate = settings.maxFPS;
    if (settings.autoSaveLoadInputRebind) ZELK_RebindSaveLoad::Load();
}

// The camera comes before the vehicles, so that RegisterPlayer, called by FindVehicles, already
// has one to aim. A camera found here takes the path of a spawned one, which also points it at a
// vehicle registered earlier.
void ZELK_SceneManager::OnStart() {
    if (!activePlayerCamera)
        if (ZELK_Camera* camera = World::Find<ZELK_Camera>()) ZELK_Events_OnZELKCameraSpawned(*camera);
    if (!activePlayerCanvas) activePlayerCanvas = World::Find<ZELK_UIManager>();

    FindVehicles();
    StartRoutine(GatherTerrains());
    // Decided here once: if the setting is off or there is a single processor, it stays false even
    // when the setting is switched on later.
    multithreadingSupported = ZELKSettings().multithreading && engine::Tasks::ProcessorCount() > 1;
}

void ZELK_SceneManager::OnDisable() { SaveRebinds(); }

// A phone may end a paused app without another word.
void ZELK_SceneManager::OnPause(bool paused) {
    if (paused) SaveRebinds();
}

void ZELK_SceneManager::SaveRebinds() {
    if (ZELKSettings().autoSaveLoadInputRebind) ZELK_RebindSaveLoad::Save();
}

void ZELK_SceneManager::OnDestroy() {
    ZELK_Events::OnZELKCameraSpawned.Remove(*this, &ZELK_SceneManager::ZELK_Events_OnZELKCameraSpawned);
    ZELK_Events::OnZELKSpawned.Remove(*this, &ZELK_SceneManager::ZELK_Events_OnZELKSpawned);
    ZELK_Events::OnZELKAISpawned.Remove(*this, &ZELK_SceneManager::ZELK_Events_OnZELKAISpawned);
    ZELK_Events::OnZELKUISpawned.Remove(*this, &ZELK_SceneManager::ZELK_Events_OnZELKUISpawned);
    ZELK_Events::OnZELKUIDestroyed.Remove(*this, &ZELK_SceneManager::ZELK_Events_OnZELKUIDestroyed);
    ZELK_Events::OnZELKDestroyed.Remove(*this, &ZELK_SceneManager::ZELK_Events_OnZELKDestroyed);
    ZELK_Events::OnZELKAIDestroyed.Remove(*this, &ZELK_SceneManager::ZELK_Events_OnZELKDestroyed);
}

void ZELK_SceneManager::OnFrame() {
    // Also catches a vehicle written straight into activePlayerVehicle, past RegisterPlayer; the
    // camera is then aimed here. Two changes within one frame are told as one, with the later
    // vehicle.
    if (activePlayerVehicle && activePlayerVehicle != lastActivePlayerVehicle) {
        playerVehicleAnnounced = true;
        ZELK_Events::Event_OnVehicleChanged();
        ZELK_Events::Event_OnVehicleChangedToVehicle(activePlayerVehicle.get());
        if (activePlayerCamera && activePlayerCamera->cameraTarget.playerVehicle != activePlayerVehicle) Watch(activePlayerVehicle.get());
    }
    // Losing the vehicle raises no event here. playerVehicleAnnounced keeps the fact that
    // listeners were told of one, for DeRegisterPlayer.
    if (activePlayerVehicle) lastActivePlayerVehicle = activePlayerVehicle;

    if (engine::Camera* camera = engine::Camera::Main()) activeMainCamera = camera;
}

// Vehicles that came before this manager did. The last one that suits becomes the player's.
void ZELK_SceneManager::FindVehicles() {
    ZELK_CarController* candidate = nullptr;
    World::Each<ZELK_CarController>([&](ZELK_CarController& car) {
        // A car already known came through its spawn event, which has dealt with it, so it is no
        // candidate here.
        if (!car.ActiveAndEnabled() || !Enlist(car)) return;
        // Registration waits for the end of the loop, so activePlayerVehicle doesn't change
        // meanwhile and a later match replaces an earlier one: of A, B with an AI, and C, the
        // choice is C.
        if (registerLastVehicleAsPlayer && !activePlayerVehicle && !car.neverAutoRegister && !car.ActiveAI()) candidate = &car;
    });
    if (candidate) RegisterPlayer(candidate);
}

// The search keeps a car from standing in the list twice when both its event and FindVehicles
// report it.
bool ZELK_SceneManager::Enlist(ZELK_CarController& car) {
    if (std::ranges::find(allVehicles, &car) != allVehicles.end()) return false;
    allVehicles.push_back(&car);
    return true;
}

// Unlike FindVehicles, this replaces a player's vehicle that is already there: the newest car
// wins.
void ZELK_SceneManager::ZELK_Events_OnZELKSpawned(ZELK_CarController& car) {
    Enlist(car);
    if (registerLastVehicleAsPlayer && !car.neverAutoRegister) RegisterPlayer(&car);
}

void ZELK_SceneManager::ZELK_Events_OnZELKAISpawned(ZELK_CarController& car) { Enlist(car); }

// activePlayerVehicle is left alone. DeRegisterPlayer can still tell the listeners afterwards,
// because it asks the flag and not the reference.
void ZELK_SceneManager::ZELK_Events_OnZELKDestroyed(ZELK_CarController& car) { std::erase(allVehicles, &car); }

void ZELK_SceneManager::ZELK_Events_OnZELKCameraSpawned(ZELK_Camera& cam) {
    activePlayerCamera = &cam;
    if (activePlayerVehicle) Watch(activePlayerVehicle.get());
}

void ZELK_SceneManager::ZELK_Events_OnZELKUISpawned(ZELK_UIManager& ui) { activePlayerCanvas = &ui; }

void ZELK_SceneManager::ZELK_Events_OnZELKUIDestroyed(ZELK_UIManager& ui) {
    // A new interface may have taken the place before the old one goes; then the new one stays.
    if (activePlayerCanvas == &ui) activePlayerCanvas = nullptr;
}

// During a replay the player's vehicle may change, but the camera isn't turned to it.
void ZELK_SceneManager::Watch(ZELK_CarController* vehicle) {
    if (activePlayerCamera && !ZELK_ReplayDirector::IsActive()) activePlayerCamera->SetTarget(vehicle);
}

void ZELK_SceneManager::RegisterPlayer(ZELK_CarController* playerVehicle) {
    activePlayerVehicle = playerVehicle;
    Watch(playerVehicle);
}

void ZELK_SceneManager::RegisterPlayer(ZELK_CarController* playerVehicle, bool isControllable) {
    if (playerVehicle) playerVehicle->SetCanControl(isControllable);
    RegisterPlayer(playerVehicle);
}

// The overloads build on each other: engine, then control, then registration, so the vehicle has
// its wanted state before the camera turns to it. Null skips the states and clears the player's
// vehicle, but without the events that DeRegisterPlayer raises.
void ZELK_SceneManager::RegisterPlayer(ZELK_CarController* playerVehicle, bool isControllable, bool engineState) {
    if (playerVehicle) playerVehicle->SetEngine(engineState);
    RegisterPlayer(playerVehicle, isControllable);
}

void ZELK_SceneManager::DeRegisterPlayer() {
    if (activePlayerVehicle) activePlayerVehicle->SetCanControl(false);
    activePlayerVehicle = nullptr;
    // Tells of the loss at once, not with the next frame, and only once: a second call finds the
    // flag false. Clearing lastActivePlayerVehicle lets the same vehicle be announced again when
    // it returns.
    if (std::exchange(playerVehicleAnnounced, false)) {
        lastActivePlayerVehicle = nullptr;
        ZELK_Events::Event_OnVehicleChanged();
        ZELK_Events::Event_OnVehicleChangedToVehicle(nullptr);
    }
    if (activePlayerCamera) activePlayerCamera->RemoveTarget();
}

// The settings are written before the event, so that its listeners find the new preset.
void ZELK_SceneManager::SetBehavior(int behaviorIndex) {
    ZELKSettings().overrideBehavior = true;
    ZELKSettings().behaviorSelectedIndex = behaviorIndex;
    ZELK_Events::Event_OnBehaviorChanged();
}

void ZELK_SceneManager::ClearBehavior() {
    // The selected index stays as it was; the flag alone switches the preset off.
    ZELKSettings().overrideBehavior = false;
    ZELK_Events::Event_OnBehaviorChanged();
}

void ZELK_SceneManager::SetMobileController(ZELK_Settings::MobileController mobileController) {
    ZELKSettings().mobileController = mobileController;
}

void ZELK_SceneManager::ChangeCamera() {
    if (activePlayerCamera) activePlayerCamera->ChangeCamera();
}

void ZELK_SceneManager::Transport(Vector3 position, Quaternion rotation) { Transport(activePlayerVehicle.get(), position, rotation); }

void ZELK_SceneManager::Transport(ZELK_CarController* vehicle, Vector3 position, Quaternion rotation, bool resetVelocity) {
    engine::RigidBody* const body = vehicle ? vehicle->Rigid() : nullptr;
    if (!body) return;

    ZELK_TrailerController* const trailer = vehicle->ConnectedTrailer();
    engine::RigidBody* const towed = trailer ? trailer->Rigid() : nullptr;
    Vector3 offset;
    Quaternion turn;
    if (towed) {
        // The trailer's pose is taken in the vehicle's frame, and has to be read before the
        // vehicle moves. Example: vehicle at (10, 0, 0), unturned, and trailer at (10, 0, -6) give
        // the offset (0, 0, -6); sent to (100, 0, 50) without a turn, the trailer lands at (100,
        // 0, 44).
        const Quaternion toVehicle = glm::inverse(body->Rotation());
        offset = toVehicle * (towed->Position() - body->Position());
        turn = toVehicle * towed->Rotation();
    }

    if (activePlayerCamera && activePlayerCamera->cameraTarget.playerVehicle == vehicle) activePlayerCamera->ResetHoodMotion();
    TeleportRigidbody(body, position, rotation, resetVelocity);
    ZELK_WheelSolver::ResetWheels(vehicle);
    // A vehicle that keeps its velocity also keeps the drive stored in its wheels.
    if (resetVelocity)
        for (const Ref<ZELK_WheelCollider>& wheel : vehicle->AllWheelColliders())
            if (wheel) wheel->solverDrive = 0;
    if (towed) TeleportRigidbody(towed, position + rotation * offset, rotation * turn, resetVelocity);
}

// With resetVelocity false the velocity isn't turned with the body: a car turned by 90 degrees
// goes on in its old direction, now sideways.
void ZELK_SceneManager::TeleportRigidbody(engine::RigidBody* body, Vector3 position, Quaternion rotation, bool resetVelocity) {
    if (!body) return;
    body->SetPosition(position);
    body->SetRotation(rotation);
    if (!resetVelocity) return;
    body->SetVelocity({});
    body->SetAngularVelocity({});
}

namespace {

// The entry shares ownership of data and material, but merely refers to the terrain and its
// collider, which may be destroyed while it stands.
ZELK_SceneManager::Terrains Describe(Terrain& terrain) {
    engine::TerrainCollider* const collider = terrain.Host().Get<engine::TerrainCollider>();
    return {.terrain = &terrain,
            .mTerrainData = terrain.data,
            .terrainCollider = collider ? collider->material : nullptr,
            .colliderComponent = collider};
}

}

engine::Routine ZELK_SceneManager::GatherTerrains() {
    co_await engine::NextPhysicsStep();
    std::vector<Ref<Terrain>> found;
    World::Each<Terrain>([&](Terrain& terrain) { found.push_back(&terrain); });

    for (const Ref<Terrain>& terrain : found) {
        if (!terrain) continue;
        if (terrain->data) terrains.push_back(Describe(*terrain));
        else engine::Log::Error("Terrain data of the " + terrain->Host().name + " is missing! Check the terrain data...");
    }
    // Set even when no terrain was found: it says that the search is over. GetTerrain adds nothing
    // before this, so later additions don't mix with the search.
    terrainsInitialized = true;
}

// Terrains that came later are taken up when a wheel first touches them.
const ZELK_SceneManager::Terrains* ZELK_SceneManager::GetTerrain(engine::Collider* groundCollider) {
    // The result points into the vector terrains. A later call that adds or removes entries can
    // invalidate it, so use it at once and don't store it.
    if (!terrainsInitialized || !groundCollider) return nullptr;
    for (const Terrains& known : terrains)
        if (known.colliderComponent == groundCollider) return &known;

    Terrain* const terrain = groundCollider->Host().Get<Terrain>();
    if (!terrain || !terrain->data) return nullptr;
    // Entries of destroyed terrains are dropped when a new one is added, so they don't pile up as
    // terrains come and go.
    std::erase_if(terrains, [](const Terrains& known) { return !known.terrain; });
    return &terrains.emplace_back(Describe(*terrain));
}

// The setting is read again on each call, so switching it off works at once.
bool ZELK_SceneManager::CanUseMultithreading() { return multithreadingSupported && ZELKSettings().multithreading; }
