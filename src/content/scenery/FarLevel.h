#pragma once

#include <memory>

namespace engine {
class Mesh;
class MeshVisual;
}

namespace content {

// Lets a simpler mesh stand in for a visual from about so many metres beyond its edge. Several go from near to far.
void AddFarLevel(engine::MeshVisual& near, std::shared_ptr<engine::Mesh> mesh, float distance);

}
