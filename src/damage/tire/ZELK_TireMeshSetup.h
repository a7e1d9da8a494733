// Finds out, once, what is rubber in the meshes of a wheel, how many tyres it has, and how far its rigid rim reaches.
#pragma once

#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "engine/math/Vector.h"

namespace engine {
class Material;
class MeshVisual;
class SceneObject;
}

class ZELK_TireMeshSetup {
public:
    struct MeshProfile {
        engine::MeshVisual* filter = nullptr;
        bool deform = false;  // some of it is rubber

        // By vertex
        std::vector<engine::Vector3> rest;  // m, in the frame of the mesh
        std::vector<float> weights;         // 1: rubber, 0: rigid
        std::vector<float> centers;         // wheel radii along the axle, to the middle of its tyre
    };

    struct WheelProfile {
        std::vector<MeshProfile> meshes;  // in the order of the filters
        float beadRatio = 0;              // of the radius; all within it is rigid
        int tireCount = 0;
    };

    // The axle is the model's right axis; radius in m. Throws, naming the wheel or the mesh, when the wheel cannot be deformed.
    static WheelProfile Build(const engine::SceneObject* model, std::span<engine::MeshVisual* const> filters, float radius,
                              std::span<const std::shared_ptr<engine::Material>> rubberMaterials, bool useMaterialNames);

    static bool IsRubber(const engine::Material* material);  // by its name
    static bool HasRubberName(std::string_view name);
};
