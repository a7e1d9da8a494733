/*
 * Runs the deformation of one tyre as compute kernels that work on the vertex buffer of the shown
 * mesh. The constructor uploads what stays fixed: the rest vertices, the triangles, and a table of
 * the triangles around a vertex. Enqueue then dispatches the kernels for vertices, triangle frames
 * and vertex frames in that order, as each step builds on the one before; Restore needs a single
 * kernel. The shader's settings are shared, so they are written again ahead of the dispatches.
 */
#include "damage/tire/ZELK_TireGpuMesh.h"

#include <algorithm>
#include <stdexcept>
#include <utility>
#include <vector>

#include "engine/render/ComputeShader.h"
#include "engine/render/Mesh.h"

using namespace engine;

namespace {

// Dispatch counts groups by it, so it has to agree with the group size that the kernels declare.
constexpr int kGroupSize = 128;                                                            // threads
// Three vectors of three floats, 36 bytes.
constexpr int kFrameBytes = 9 * sizeof(float);                                             // of a triangle
// Position and normal take 12 bytes each and the tangent 16, which fills the 40 exactly. A change
// to the vertex layout has to be repeated here.
constexpr int kStride = 40, kPositionOffset = 0, kNormalOffset = 12, kTangentOffset = 24;  // bytes, in Mesh::VertexBuffer

// 3 + 3 + 4 + 2 + 2 floats make the 14 words. A new field or padding stops the build here instead
// of shifting what the kernels read.
static_assert(sizeof(ZELK_TireGpuMesh::RestVertex) == 56, "the kernels read it as 14 words");

// Of all submeshes, as far as their corners exist.
std::vector<std::uint32_t> AllTriangles(const Mesh& mesh) {
    std::vector<std::uint32_t> indices;
    for (int submesh = 0; submesh < mesh.SubmeshCount(); ++submesh)
        for (auto corners = mesh.Triangles(submesh); corners.size() >= 3; corners = corners.subspan(3))
            if (std::ranges::max(corners.first(3)) < mesh.Positions().size())
                indices.insert(indices.end(), corners.begin(), corners.begin() + 3);
    return indices;
}

template <class T>
ComputeBuffer Upload(const std::vector<T>& values) {
    ComputeBuffer buffer(static_cast<int>(values.size()), sizeof(T));
    buffer.Write(std::as_bytes(std::span(values)));
    return buffer;
}

}

// Members are initialised in the order of their declaration, so `mesh` and `shader` have to stay
// declared ahead of the count and the kernels that are read from them. The parameters are empty by
// then, having been moved from.
ZELK_TireGpuMesh::ZELK_TireGpuMesh(std::shared_ptr<Mesh> shown, const Mesh& source, std::shared_ptr<ComputeShader> kernels,
                                   std::span<const float> weights, std::span<const float> centers)
    : mesh(std::move(shown)),
      shader(std::move(kernels)),
      count(static_cast<int>(mesh->Positions().size())),
      deformKernel(shader->FindKernel("DeformVertices")),
      frameKernel(shader->FindKernel("TriangleFrames")),
      normalKernel(shader->FindKernel("VertexFrames")),
      restoreKernel(shader->FindKernel("RestoreVertices")) {
    UploadRest(source, weights, centers);
    BuildAdjacency(source);
    mesh->bounds = source.bounds;
    mesh->bounds.Grow(glm::length(mesh->bounds.Half()));  // nobody learns the deformed shape, and it must never be culled
}

void ZELK_TireGpuMesh::UploadRest(const Mesh& source, std::span<const float> weights, std::span<const float> centers) {
    if (std::ssize(source.Normals()) != count || std::ssize(source.Tangents()) != count || std::ssize(source.Uvs()) != count)
        throw std::runtime_error("Tire compute requires normals, tangents and UV0: " + mesh->name);

    std::vector<RestVertex> rest;
    for (int i = 0; i < count; ++i)
        rest.push_back({source.Positions()[i], source.Normals()[i], source.Tangents()[i], source.Uvs()[i], {weights[i], centers[i]}});
    restBuffer = Upload(rest);
}

// A counting sort of the triangles' corners by vertex.
void ZELK_TireGpuMesh::BuildAdjacency(const Mesh& source) {
    struct Range {
        std::uint32_t start = 0, count = 0;
    };
    const std::vector<std::uint32_t> indices = AllTriangles(source);
    triangleCount = static_cast<int>(indices.size() / 3);

    std::vector<Range> ranges(count);
    for (const std::uint32_t vertex : indices) ++ranges[vertex].count;
    // Triangles 0 1 2 and 2 1 3 give the counts 1, 2, 2, 1 and so the starts 0, 1, 3, 5. The
    // adjacency becomes 0, then 0 1, then 0 1, then 1.
    std::uint32_t next = 0;
    for (Range& range : ranges) {
        range.start = next;
        // The count goes back to zero to serve as the write position in the fill below, after
        // which it has its old value again.
        next += std::exchange(range.count, 0);
    }
    std::vector<std::uint32_t> adjacency(indices.size());
    for (std::uint32_t corner = 0; corner < indices.size(); ++corner) {
        Range& range = ranges[indices[corner]];
        adjacency[range.start + range.count++] = corner / 3;
    }

    indexBuffer = Upload(indices);
    rangeBuffer = Upload(ranges);
    adjacencyBuffer = Upload(adjacency);
    // Reserved without data, as the frames are worked out on the device.
    frameBuffer = ComputeBuffer(triangleCount, kFrameBytes);
}

void ZELK_TireGpuMesh::Enqueue(const Matrix4& toWorld, const Matrix4& toLocal, const ZELK_TireDeformationMath::Stance& stance) {
    Bind(deformKernel);
    shader->Set("_ToWorld", toWorld);
    shader->Set("_ToLocal", toLocal);
    shader->Set("_ContactNormal", Vector4(stance.normal, 0));
    shader->Set("_Axle", Vector4(stance.axle, 0));
    shader->Set("_Contact", Vector4(stance.contact, 0));
    shader->Set("_Center", Vector4(stance.center, 0));
    shader->Set("_Shape", Vector4(stance.radius, stance.compression, stance.bulgeRatio, 0));
    shader->Set("_BeadRatio", stance.beadRatio);
    Dispatch(deformKernel, count);
    // Without flattening the formula leaves the points in place, so no new frames are worked out.
    if (stance.compression <= 0) return;

    Bind(frameKernel);
    shader->Set("_TriangleCount", triangleCount);
    shader->Bind(frameKernel, "_Indices", indexBuffer);
    shader->Bind(frameKernel, "_Frames", frameBuffer);
    Dispatch(frameKernel, triangleCount);

    Bind(normalKernel);
    shader->Bind(normalKernel, "_Ranges", rangeBuffer);
    shader->Bind(normalKernel, "_Adjacency", adjacencyBuffer);
    shader->Bind(normalKernel, "_Frames", frameBuffer);
    Dispatch(normalKernel, count);
}

void ZELK_TireGpuMesh::Restore() {
    // The buffers went with the device. The owner builds a new object, which starts round anyway.
    if (IsLost()) return;
    const DebugGroup group("Restore Tire GPU");
    Bind(restoreKernel);
    Dispatch(restoreKernel, count);
}

// All tyres share the shader, so each says everything anew.
void ZELK_TireGpuMesh::Bind(int kernel) {
    shader->Set("_VertexCount", count);
    shader->Set("_Stride", kStride);
    shader->Set("_PositionOffset", kPositionOffset);
    shader->Set("_NormalOffset", kNormalOffset);
    shader->Set("_TangentOffset", kTangentOffset);
    shader->Bind(kernel, "_Vertices", mesh->VertexBuffer());
    shader->Bind(kernel, "_Rest", restBuffer);
}

// Rounds up, so that the last vertices are not left out: 1000 need (1000 + 127) / 128 = 8 groups,
// which run 1024 threads. The counts set beforehand tell the kernels where the data ends.
void ZELK_TireGpuMesh::Dispatch(int kernel, int threads) { shader->Dispatch(kernel, (threads + kGroupSize - 1) / kGroupSize); }
