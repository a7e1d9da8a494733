#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "engine/math/Vector.h"

namespace engine {
class Mesh;
}

namespace content {

inline engine::Color Shaded(engine::Color color, float light) { return {engine::Vector3(color) * light, color.a}; }

// Collects corners with colours of their own, for the many still things that share one material.
struct ColoredMesh {
    std::vector<engine::Vector3> positions, normals;
    std::vector<engine::Color> colors;
    std::vector<engine::Vector2> uvs;  // of the first so many corners
    std::vector<std::uint32_t> triangles;

    std::shared_ptr<engine::Mesh> Finish() const;
};

}
