#pragma once

#include <memory>

namespace engine {
struct PhysicsMaterial;
}

namespace content {

// What one can drive on, in the order of the asset "ZELK_GroundMaterials".
enum class Ground { Asphalt, Gravel, Grass, Sand, Wet, Ice, Rock };
inline constexpr int kGroundCount = static_cast<int>(Ground::Rock) + 1;

// The material that marks a collider as this ground. On a collider without one, a wheel keeps the ground that it had.
std::shared_ptr<engine::PhysicsMaterial> MaterialOf(Ground ground);
std::shared_ptr<engine::PhysicsMaterial> FieldMaterial();  // of terrains, whose paint says what it is: grass, sand, gravel
std::shared_ptr<engine::PhysicsMaterial> HullMaterial();   // of vehicle bodies

void AddGrounds();

}
