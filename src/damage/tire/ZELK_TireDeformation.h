// Flattens the tyres of a vehicle where they touch the ground, and bulges their sidewalls. It is only seen: it rewrites copies of the
// wheel meshes in each frame, on the graphics device or on the processor, and leaves grip and suspension alone.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "damage/tire/ZELK_TireDeformationMath.h"
#include "damage/tire/ZELK_TireGpuMesh.h"
#include "damage/tire/ZELK_TireMeshSetup.h"
#include "engine/core/Component.h"
#include "engine/core/Ref.h"

class ZELK_CarController;
class ZELK_WheelCollider;

class ZELK_TireDeformation : public engine::Component {
public:
    static constexpr int kExecutionOrder = 100;  // after all that poses the wheels

    // What the shape of a mesh depends on.
    struct ShapeKey {
        engine::Vector3 normal;  // of the ground, for the frame of the mesh: a vertex v lies plane + normal · v above it
        float plane = 0, compression = 0, radius = 0;  // m
        float bulge = 0;

        bool Matches(const ShapeKey& other) const;
    };

    struct TireMesh {
        engine::Ref<engine::MeshVisual> filter;
        std::shared_ptr<engine::Mesh> source, clone;  // as authored, and as shown
        std::vector<engine::Vector3> rest;            // these three from its profile
        std::vector<float> weights, centers;
        std::vector<engine::Vector3> vertices;  // on the processor
        std::shared_ptr<ZELK_TireGpuMesh> gpu;  // on the graphics device
        std::optional<ShapeKey> cached;         // of the shape that is shown; none at rest

        bool IsShown() const;
    };

    struct WheelVisual {
        engine::Ref<ZELK_WheelCollider> wheel;
        std::vector<TireMesh> meshes;
        float compression = 0;  // m, eased
        float beadRatio = 0;    // of the radius; all within it is rigid
        int tireCount = 0;      // they share the load
    };

    bool useGpu = true;  // where the device can; read at the start
    std::shared_ptr<engine::ComputeShader> deformationShader;
    std::vector<std::shared_ptr<engine::Material>> rubberMaterials;          // none: rubber is told by its name
    std::vector<std::shared_ptr<engine::Material>> detectedRubberMaterials;  // while they equal those, names count as well
    float pressureBar = 2.2f;                                                // 0.4..4
    float nominalPressureBar = 2.2f;                                         // at least 0.4
    float tireStiffness = 200000;                                            // N/m, at the nominal pressure
    float maximumCompression = 0.12f;                                        // 0.01..0.15, of the radius
    float sidewallBulge = 1;                                                 // 0..2, against the flattening
    float response = 15;                                                     // 1/s at which the flattening follows the load, at least 1

    std::vector<WheelVisual> wheels;
    bool gpuActive = false;

    void PrepareDetachedWheel(engine::SceneObject* detachedWheel);  // a copy of a wheel model gets its round tyre back
    void RefreshWheelModels();                                      // after they were exchanged
    void LogMeasurements() const;

    void OnCreate() override { ReleaseWheelMeshes(); }  // the copy of a running vehicle shows those of the original
    void OnStart() override;
    void OnLateFrame() override;
    void OnDisable() override;
    void OnDestroy() override { ReleaseWheelMeshes(); }

private:
    using Stance = ZELK_TireDeformationMath::Stance;

    void BuildWheelMeshes();
    void BuildWheels(ZELK_CarController& car);
    TireMesh ShowCopy(ZELK_TireMeshSetup::MeshProfile profile) const;
    void SendToDevice(TireMesh& tire) const;
    void RenewLostMeshes();
    bool UsesRubberMaterialNames() const;
    void ReleaseWheelMeshes();

    void DeformWheel(WheelVisual& visual, float easing) const;

    bool rebuildPending = false;
};
