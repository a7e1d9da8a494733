#pragma once

#include <memory>
#include <vector>

#include "content/shape/Livery.h"
#include "engine/math/Vector.h"

namespace engine {
class Material;
}

namespace content {

// Materials for things that are built in code.
std::shared_ptr<engine::Material> Paint(engine::Color color);
std::shared_ptr<engine::Material> Plain(engine::Color color, float roughness, float metal = 0);
std::shared_ptr<engine::Material> Glass();
std::shared_ptr<engine::Material> Cabin();                            // inside of vehicles; by the colours of the vertices
std::shared_ptr<engine::Material> Lens(engine::Color color);          // of lamps
std::shared_ptr<engine::Material> Rubber(float radius, float width);  // of tyres, m

std::shared_ptr<engine::Material> BodyPaint(engine::Color color, const Livery& livery);  // for all panels of a body
std::shared_ptr<engine::Material> Glow();                                                // of a lens that is a piece of its own
std::shared_ptr<engine::Material> Glow(const Livery& livery, const Livery::Frame& lens);

std::vector<std::shared_ptr<engine::Material>> WheelMaterials(float radius, float width);  // by WheelPart

}
