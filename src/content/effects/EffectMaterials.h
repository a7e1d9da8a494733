#pragma once

#include <memory>

#include "engine/math/Vector.h"

namespace engine {
class Material;
}

namespace content {

// For particles, which bring their colour. There is one material of each kind, so each kind is one draw.
const std::shared_ptr<engine::Material>& SmokeMaterial();  // also dust and spray
const std::shared_ptr<engine::Material>& GritMaterial();   // stones, clods, splinters
const std::shared_ptr<engine::Material>& SparkMaterial();
const std::shared_ptr<engine::Material>& FlameMaterial();

// The alpha of the colour is that of the strongest mark. Furrow 0..1: from rubber on a hard road to a rut with raised edges.
std::shared_ptr<engine::Material> SkidmarkMaterial(engine::Color color, float furrow);
std::shared_ptr<engine::Material> WheelBlurMaterial(float discRadius);  // m, of the mesh

}
