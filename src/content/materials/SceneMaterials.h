#pragma once

#include <memory>

#include "content/settings/Grounds.h"

namespace engine {
class Material;
}

// Materials of the scenes, each shared by all that look so: what shares one is drawn without a change between.
namespace content::SceneMaterials {

std::shared_ptr<engine::Material> Road();  // with its lines; texture coordinates are metres: from the middle, and along
std::shared_ptr<engine::Material> Of(content::Ground ground);
std::shared_ptr<engine::Material> Land();           // in the colours of the corners
std::shared_ptr<engine::Material> Steel();          // galvanised
std::shared_ptr<engine::Material> VertexColored();  // in the colours of the corners; their alpha is a Pattern
std::shared_ptr<engine::Material> Foliage();        // the same for patterns of what grows

}
