// What the workshop offers for every vehicle. Loadouts name these things by their place: add new ones at the end.
#pragma once

#include <memory>
#include <span>
#include <string_view>

#include "engine/math/Vector.h"

namespace engine {
class Material;
}
class ZELK_Settings;

namespace content::catalog {

struct Projection {
    std::string_view name;
    engine::Color color;  // for its button
    std::shared_ptr<engine::Material> material;
};
std::span<const Projection> Decals();
std::span<const Projection> Neons();
const std::shared_ptr<engine::Material>& Nothing();  // takes no draw

struct WheelStyle {
    std::string_view name;
    engine::Color color;
    float roughness, metal;
    float rim;  // share of the radius
    int spokes;
    float dish;  // m
};
inline constexpr WheelStyle kWheelStyles[] = {{"Gold mesh", {0.85f, 0.63f, 0.22f, 1}, 0.28f, 1, 0.76f, 14, 0.035f},
                                              {"Black star", {0.14f, 0.14f, 0.15f, 1}, 0.25f, 0.3f, 0.78f, 5, 0.05f},
                                              {"White rally", {0.92f, 0.92f, 0.9f, 1}, 0.45f, 0, 0.66f, 8, 0.01f}};

// A wheel set brings its radius along, so each style comes in the sizes of all vehicles.
int WheelSetIndex(int style, float radius);  // into ZELK_ChangableWheels, of the size nearest to that many metres

enum Spoiler { kLip, kWing };

void AddAssets();  // the wheel sets, and the templates of the managers
void SetDefaultMaterials(ZELK_Settings& settings);

}
