#pragma once

#include <memory>
#include <vector>

#include "engine/core/AtStart.h"
#include "engine/math/Vector.h"
#include "vehicle/base/ZELK_Singleton.h"
#include "vehicle/settings/ZELK_MobileController.h"

namespace engine {
class Camera;
class Collider;
struct PhysicsMaterial;
class RigidBody;
class Terrain;
struct TerrainData;
}

class ZELK_Camera;
class ZELK_CarController;
class ZELK_UIManager;

// Knows all vehicles of the scene, and which vehicle, camera and interface are the player's.
class ZELK_SceneManager : public ZELK_Singleton<ZELK_SceneManager> {
public:
    static constexpr int kExecutionOrder = -50;

    // The ground of a terrain, for the wheels
    struct Terrains {
        engine::Ref<engine::Terrain> terrain;
        std::shared_ptr<engine::TerrainData> mTerrainData;         // with the paint
        std::shared_ptr<engine::PhysicsMaterial> terrainCollider;  // null: no collider, or one without material
        engine::Ref<engine::Collider> colliderComponent;
    };

    bool registerLastVehicleAsPlayer = true;    // vehicles become the player's when they come
    bool disableUIWhenNoPlayerVehicle = false;  // for the interface

    engine::Ref<ZELK_CarController> activePlayerVehicle;
    engine::Ref<ZELK_Camera> activePlayerCamera;
    engine::Ref<ZELK_UIManager> activePlayerCanvas;
    engine::Ref<engine::Camera> activeMainCamera;              // whose picture is shown
    std::vector<engine::Ref<ZELK_CarController>> allVehicles;  // in the order in which they came

    // The events of a change of the player's vehicle come with the next frame.
    void RegisterPlayer(ZELK_CarController* playerVehicle);
    void RegisterPlayer(ZELK_CarController* playerVehicle, bool isControllable);
    void RegisterPlayer(ZELK_CarController* playerVehicle, bool isControllable, bool engineState);
    void DeRegisterPlayer();

    void SetBehavior(int behaviorIndex);  // a preset for all vehicles
    void ClearBehavior();                 // they keep what they have, but drift no more
    void SetMobileController(ZELK_MobileController mobileController);
    void ChangeCamera();

    // Puts a vehicle elsewhere, with its trailer and without a trace of the way between.
    void Transport(engine::Vector3 position, engine::Quaternion rotation);  // the player's
    void Transport(ZELK_CarController* vehicle, engine::Vector3 position, engine::Quaternion rotation, bool resetVelocity = true);
    static void TeleportRigidbody(engine::RigidBody* body, engine::Vector3 position, engine::Quaternion rotation, bool resetVelocity);

    const Terrains* GetTerrain(engine::Collider* groundCollider);  // null: no terrain, or not gathered yet
    bool terrainsInitialized = false;

    static void SaveRebinds();  // if the settings want them kept

    static bool CanUseMultithreading();  // background tasks are possible and wanted
    static void ResetMultithreading() { multithreadingSupported = false; }

    void OnCreate() override;
    void OnStart() override;
    void OnFrame() override;
    void OnPause(bool paused) override;
    void OnDisable() override;
    void OnDestroy() override;

private:
    void ZELK_Events_OnZELKSpawned(ZELK_CarController& car);
    void ZELK_Events_OnZELKAISpawned(ZELK_CarController& car);
    void ZELK_Events_OnZELKDestroyed(ZELK_CarController& car);  // also of those with an AI
    void ZELK_Events_OnZELKCameraSpawned(ZELK_Camera& cam);
    void ZELK_Events_OnZELKUISpawned(ZELK_UIManager& ui);
    void ZELK_Events_OnZELKUIDestroyed(ZELK_UIManager& ui);

    bool Enlist(ZELK_CarController& car);  // false: it was known
    void FindVehicles();
    void Watch(ZELK_CarController* vehicle);  // the player's camera, unless a replay has it
    engine::Routine GatherTerrains();

    inline static bool multithreadingSupported = false;
    inline static const engine::AtStart resetAtStart{&ResetMultithreading};

    engine::Ref<ZELK_CarController> lastActivePlayerVehicle;  // of the frame before
    bool playerVehicleAnnounced = false;                      // the last change told of a vehicle, which may be destroyed by now
    std::vector<Terrains> terrains;
};
