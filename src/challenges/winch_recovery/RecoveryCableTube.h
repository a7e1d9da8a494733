#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "engine/core/Ref.h"
#include "engine/math/Vector.h"

namespace engine {
class LineVisual;
class Mesh;
class MeshVisual;
}

namespace QuorvanGames::Wendmoor::WinchRecovery {

// A round tube along a line. Its rings are turned by parallel transport (Bishop 1975), so that it never twists.
class RecoveryCableTube {
public:
    static constexpr int Sides = 12, RingVertices = Sides + 1;       // the first once more, for the texture's seam
    static constexpr float Radius = 0.025f, TextureRepeat = 0.157f;  // m

    explicit RecoveryCableTube(engine::MeshVisual& visual);

    void Draw(const engine::LineVisual& path);  // hides it without two distinct points
    void Hide();
    void Release();

private:
    void TakePoints(const engine::LineVisual& path);
    void BuildRings();
    void AddRing(engine::Vector3 center, engine::Vector3 normal, engine::Vector3 binormal, float along);
    void SetTopology();

    engine::Ref<engine::MeshVisual> visual;
    std::shared_ptr<engine::Mesh> mesh;
    std::size_t ringCount = 0;  // for which the triangles were listed

    std::vector<engine::Vector3> points, vertices, normals;  // in the visual's frame
    std::vector<engine::Vector4> tangents;
    std::vector<engine::Vector2> uv;
    std::vector<std::uint32_t> indices;
};

}
