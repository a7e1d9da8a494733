#pragma once

#include <memory>
#include <vector>

#include "content/shape/BodySurface.h"

namespace engine {
class Mesh;
}

namespace content {

// The whole body, with a submesh for each BodyPart.
std::shared_ptr<engine::Mesh> BuildBodyMesh(const BodySpec& spec, std::vector<BodySurface::Arch> arches, float originHeight);

}
