// Deforms one tyre mesh in place on the graphics device. Nothing comes back: the mesh's own arrays stay at rest.
#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "damage/tire/ZELK_TireDeformationMath.h"
#include "engine/render/ComputeBuffer.h"

namespace engine {
class ComputeShader;
class Mesh;
}

class ZELK_TireGpuMesh {
public:
    struct RestVertex {
        engine::Vector3 position, normal;
        engine::Vector4 tangent;
        engine::Vector2 uv;
        engine::Vector2 shape;  // its weight, and the middle of its tyre
    };

    // `mesh` is the shown copy of `source`; weights and centers are those of its profile. Throws when the source lacks an array.
    ZELK_TireGpuMesh(std::shared_ptr<engine::Mesh> mesh, const engine::Mesh& source, std::shared_ptr<engine::ComputeShader> shader,
                     std::span<const float> weights, std::span<const float> centers);

    bool IsLost() const { return !restBuffer; }  // with its device
    void Enqueue(const engine::Matrix4& toWorld, const engine::Matrix4& toLocal, const ZELK_TireDeformationMath::Stance& stance);
    void Restore();

private:
    void UploadRest(const engine::Mesh& source, std::span<const float> weights, std::span<const float> centers);
    void BuildAdjacency(const engine::Mesh& source);
    void Bind(int kernel);
    void Dispatch(int kernel, int threads);

    std::shared_ptr<engine::Mesh> mesh;
    std::shared_ptr<engine::ComputeShader> shader;
    int count, triangleCount = 0;
    int deformKernel, frameKernel, normalKernel, restoreKernel;

    engine::ComputeBuffer restBuffer;       // by vertex
    engine::ComputeBuffer indexBuffer;      // three for each triangle
    engine::ComputeBuffer rangeBuffer;      // by vertex: start and count of its triangles in the adjacency
    engine::ComputeBuffer adjacencyBuffer;  // triangles, grouped by vertex
    engine::ComputeBuffer frameBuffer;      // by triangle: its normal and its two texture directions
};
