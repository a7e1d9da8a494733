#pragma once

// The damage module of a vehicle. An impact costs one of four zones its health and is handed on to the body's meshes, the wheels,
// the detachable parts and the lamps near it. The module keeps the undamaged state beside the damaged one, for repair and saving.
//
// All damage derives from the scaled impulse: N s divided by kImpulseUnit, at most kMaxImpulse.

#include <array>
#include <future>
#include <memory>
#include <optional>
#include <stop_token>
#include <string>
#include <vector>

#include "damage/ZELK_DamageZone.h"
#include "engine/core/Event.h"
#include "engine/core/Fields.h"
#include "engine/core/Layers.h"
#include "engine/core/Transient.h"
#include "engine/math/Bounds.h"
#include "vehicle/base/ZELK_Component.h"

namespace engine {
struct Collision;
class Mesh;
class MeshVisual;
class SkinVisual;
}

class ZELK_DetachablePart;
class ZELK_Light;
class ZELK_Octree;
class ZELK_SkinnedVertexDamage;
class ZELK_WheelCollider;

class ZELK_Damage : public ZELK_Component {
public:
    static constexpr int ImpactFlagDamageFilter = 1, ImpactFlagParticleFilter = 2;  // the filters that a recorded impact passed
    static constexpr float kImpulseUnit = 7500;                                     // N s
    static constexpr float kMaxImpulse = 10;                                        // scaled
    static constexpr float kFullHealth = 100;

    enum class DeformationDirectionMode {
        Legacy,     // toward the vehicle's origin
        Corrected,  // along the contact normal
    };
    enum class WheelDamageMode {
        Mechanical,  // the wheel itself moves: it pulls, leaks and comes off
        VisualOnly,  // only its model is bent
    };
    enum class RepairRoute {
        None,
        LegacySameFrame,   // without the soft body
        InstantSnap,       // the soft body is set to repair at once
        SettledClean,      // the panels sprang back
        SettledShortSnap,  // they came to rest short of their shape, and were put there
        BackstopSnap,      // they still moved at the time limit, and were put there
        Preempted,         // new damage cancelled the repair
    };

    struct OriginalMeshVerts {
        std::vector<engine::Vector3> meshVerts;  // m, in the frame of the mesh

        bool operator==(const OriginalMeshVerts&) const = default;
        ENGINE_FIELDS(meshVerts)
    };
    struct OriginalWheelPos {
        engine::Vector3 wheelPosition;  // m, in the frame of the object above the wheel
        engine::Quaternion wheelRotation;

        bool operator==(const OriginalWheelPos&) const = default;
        ENGINE_FIELDS(wheelPosition, wheelRotation)
    };

    // All damage of one vehicle, as saves and snapshots hold it. Each list is in the order of the module's own.
    struct DamageData {
        static constexpr int kVersion = 1;

        struct SkinnedMeshState {
            std::string rendererPath;  // below the vehicle
            std::vector<engine::Vector3> originalVertices, vertices, normals;

            ENGINE_FIELDS(rendererPath, originalVertices, vertices, normals)
        };
        struct PartState {
            float strength = 0;
            bool broken = false;

            ENGINE_FIELDS(strength, broken)
        };

        std::vector<OriginalMeshVerts> originalMeshData, damagedMeshData;
        std::optional<std::vector<SkinnedMeshState>> skinnedMeshData;  // none fits any vehicle
        std::vector<OriginalWheelPos> originalWheelData, damagedWheelData;
        std::vector<bool> lightData;  // broken
        int dataVersion = 0;          // 0: the members below do not count
        std::vector<float> zoneHealth;
        std::vector<PartState> partData;
        std::vector<bool> wheelDeflated, wheelDetached;

        void Initialize(ZELK_Damage& damageComponent);  // takes a copy of its state

        ENGINE_FIELDS(originalMeshData, damagedMeshData, skinnedMeshData, originalWheelData, damagedWheelData, lightData, dataVersion,
                      zoneHealth, partData, wheelDeflated, wheelDetached)
    };

    inline static engine::Event<ZELK_CarController&> BeforeRepair;  // all damage is still there

    // What can be damaged, and by what

    std::string saveName;                                               // the preference is this and "_DamageData"
    std::vector<engine::Ref<engine::MeshVisual>> meshFilters;           // the body; from the start on each shows a mesh of its own
    std::vector<engine::Ref<engine::SkinVisual>> skinnedMeshRenderers;  // bodies with blend shapes
    std::vector<engine::Ref<ZELK_Light>> lights;
    std::vector<engine::Ref<ZELK_DetachablePart>> parts;
    std::vector<engine::Ref<ZELK_WheelCollider>> wheels;
    bool automaticInstallation = true;                    // the five lists are collected at the start
    bool processInactiveGameobjects = false;              // from inactive objects, too
    engine::LayerMask damageFilter = engine::kAllLayers;  // of the objects whose hits count
    float spawnProtectionDuration = 1;                    // s without collision damage after a spawn; 0: none
    float minimumCollisionImpulse = 0.5f;                 // scaled; less does nothing
    float maximumDamage = 0.75f;                          // m that a vertex can move, and a wheel until it comes off; 0: no limit
    float minimumVertDistanceForDamagedMesh = 0.002f;     // m; nearer than this, a vertex or wheel is back in place

    // Dents

    bool meshDeformation = true;
    bool skinnedMeshDeformation = false;  // read at the start
    bool softBodyDeformation = false;     // the start adds a ZELK_DeformationSolver
    float deformationRadius = 0.75f;      // m around the hit
    float deformationMultiplier = 1;      // of the depth
    DeformationDirectionMode deformationDirectionMode = DeformationDirectionMode::Legacy;
    bool recalculateNormals = true;
    bool preserveAuthoredNormals = true;  // where the mesh is not dented
    float normalDeformBlendRange = 0.1f;  // m of displacement from the authored to the recomputed normal
    bool weldSeamNormals = true;          // both sides of a smooth seam keep one normal
    bool recalculateBounds = true;

    // Wheels, lamps, parts and zones

    bool wheelDamage = true;
    WheelDamageMode wheelDamageMode = WheelDamageMode::VisualOnly;
    float wheelDamageRadius = 2;  // m from the hit to the wheel
    float wheelDamageMultiplier = 1;
    bool wheelDetachment = true;
    float spawnDetachGrace = 1;  // s after a spawn in which no wheel comes off
    bool lightDamage = true;
    float lightDamageRadius = 0.75f;  // m
    float lightDamageMultiplier = 1;
    bool partDamage = true;
    float partDamageRadius = 1;  // m
    float partDamageMultiplier = 1;
    bool trackZoneHealth = true;
    float zoneDamageMultiplier = 3;  // health per unit of scaled impulse
    bool mechanicalDamage = false;   // the start adds a ZELK_DamageMechanics

    // State

    std::array<float, 4> zoneHealth{kFullHealth, kFullHealth, kFullHealth, kFullHealth};  // 0..100, by ZELK_DamageZone
    std::vector<OriginalMeshVerts> originalMeshData, damagedMeshData;                     // by meshFilters
    int meshDataRevision = 0;                                           // grows whenever these two are replaced as a whole
    std::vector<OriginalWheelPos> originalWheelData, damagedWheelData;  // by the vehicle's AllWheelColliders()
    DamageData damageData;                                              // as last saved
    engine::Vector3 contactPointWorld, contactNormalWorld;              // of the last impact
    double spawnTime = -999;                                            // s, game time
    bool deformingNow = false;                                          // an impact waits for the next frame to be shown
    bool deformed = false;                                              // it has been shown
    bool repairNow = false;                                             // request; new impacts withdraw it
    bool repaired = true;                                               // nothing was damaged since the last repair
    bool repairPending = false;                                         // the panels are springing back
    int damageStamp = 0;                                                // counts all damage
    RepairRoute lastRepairRoute = RepairRoute::None;
    float lastRepairSeconds = 0;  // s, unscaled

    // Impacts

    void OnCollision(const engine::Collision& collision);
    void ApplyImpact(engine::Vector3 worldPoint, engine::Vector3 worldNormal, float rawImpulseMagnitude, bool bypassFilter,
                     int otherLayer);  // N s
    void DetachWheel(ZELK_WheelCollider* wheelCollider);
    void MarkDamaged();     // also cancels a repair that is under way
    void CheckDamageRaw();  // shows what is waiting, now instead of in the next frame
    void CheckDamage() { CheckDamageRaw(); }
    void ResetSpawnProtection();
    bool IsSpawnProtected() const;
    float MinimumCollisionImpulse() const { return minimumCollisionImpulse; }
    float GetZoneHealth(ZELK_DamageZone zone) const;   // 0..1
    float GetOverallDamageRatio() const;               // 0..1, 1: every zone is wrecked
    float GetWheelDamageOffset(int wheelIndex) const;  // m

    // Repair

    void CheckRepairRaw();  // answers repairNow, now instead of in the next frame
    void CheckRepair() { CheckRepairRaw(); }
    bool RepairPending() const { return repairPending; }
    int DamageStamp() const { return damageStamp; }
    RepairRoute LastRepairRoute() const { return lastRepairRoute; }
    float LastRepairSeconds() const { return lastRepairSeconds; }

    // The preference

    void Save();
    void Load();
    void Delete();

    // Meshes

    bool SolverOwnsMeshes();                                 // the soft body dents and writes them
    bool IsWheelMesh(const engine::SceneObject& object);     // it is, or lies below, the model of a wheel
    void UploadMesh(int meshIndex, bool normalsDue = true);  // shows its damagedMeshData; normals and bounds as the settings say
    void RecalculateMeshNormals(engine::Mesh& mesh, int meshIndex);
    std::vector<engine::Ref<engine::SkinVisual>> CollectSkinnedMeshRenderers();

    // The vertex nearest to a point, in the frame of the mesh; zero when there is none.
    static engine::Vector3 NearestVertexRaw(const engine::SceneObject& trans, const engine::MeshVisual& mf, engine::Vector3 worldPoint);
    std::future<engine::Vector3> NearestVertex(const engine::SceneObject& trans, const engine::MeshVisual& mf, engine::Vector3 worldPoint);
    engine::Vector3 NearestVertexWithOctree(int meshIndex, engine::Vector3 meshPoint);  // of the undamaged mesh

    void SetUpForAuthoring();  // for content: the vehicle's name as saveName, unless there is one

    using ZELK_Component::Initialize;
    void Reload() override;
    void OnStart() override;
    void OnFrame() override;
    void OnDestroy() override;

private:
    friend class ZELK_DamageData;

    using SeamGroups = std::vector<std::vector<int>>;
    using SkinnedMeshStates = std::optional<std::vector<DamageData::SkinnedMeshState>>;

    ZELK_CarController* ReadyCar();  // null before the start, and without a vehicle

    // The start
    void Initialize();
    void CollectLists(ZELK_CarController& car);
    void CheckMeshData();
    void AdoptMeshData(std::vector<OriginalMeshVerts> original, std::vector<OriginalMeshVerts> damaged);
    void CheckWheelData();
    void PrepareSkinnedMeshes();
    template <class Module>
    void AddModule(ZELK_CarController& car, const char* name);

    // An impact; all impulses are scaled
    bool PassesFilter(int layer) const;
    bool DamageZone(ZELK_CarController& car, float impulse);  // true: its health changed
    bool Dispatch(ZELK_CarController& car, float impulse);    // true: there is something to show
    bool DamageSkinnedMeshes(float impulse);
    void DamageMesh(float impulse);
    void DamageWheel(float impulse);
    void PushWheel(ZELK_WheelCollider& wheel, int index, engine::Vector3 worldPush);
    void DamagePart(float impulse);
    void DamageLight(float impulse);

    // Showing it
    void BuildAllSeamNormalGroups();
    void ApplyWheelPose(int index);
    engine::Quaternion GetOriginalWheelRotation(int index);
    engine::Quaternion GetDamagedWheelRotation(int index);

    // Repair
    bool BeginSolverRepair();  // true: it goes on over the next frames
    void RepairMeshes();
    void RepairWheels(ZELK_CarController& car);
    void RepairPartsAndLights(ZELK_CarController& car);
    void PollSolverRepair();
    void PreemptRepair();
    void AbandonPendingRepair();
    void FinishRepair(RepairRoute route);

    // Saving
    SkinnedMeshStates CaptureSkinnedMeshData();
    bool MatchesSkinnedMeshData(const SkinnedMeshStates& data);
    void RestoreSkinnedMeshData(const SkinnedMeshStates& data);

    engine::Transient<bool> initialized;  // a copy of a running vehicle sets itself up anew
    engine::Transient<std::vector<std::shared_ptr<ZELK_SkinnedVertexDamage>>> skinnedVertexDamage;
    engine::Transient<std::stop_source> cancellationTokenSource;  // of NearestVertex
    int repairStamp = 0;                                          // damageStamp when the running repair began
    float repairElapsed = 0;                                      // s, unscaled
    bool pushDirtyOnly = false;                                   // only impacts changed the meshes since they were last shown

    // By meshFilters
    std::vector<bool> meshDirty;
    std::vector<engine::Bounds> originalBounds;
    std::vector<std::vector<engine::Vector3>> authoredNormals;  // empty where a mesh has not one for each vertex
    std::vector<SeamGroups> seamNormalGroups;                   // empty until they are needed
    std::vector<std::shared_ptr<ZELK_Octree>> octrees;          // made on request

    std::vector<engine::Vector3> normalArray;  // scratch, as long as the largest mesh
};
