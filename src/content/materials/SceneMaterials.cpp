#include "content/materials/SceneMaterials.h"

#include <vector>

#include "content/materials/HardGround.glsl.h"
#include "content/materials/Materials.h"
#include "content/materials/Road.glsl.h"
#include "content/materials/Scenery.glsl.h"
#include "content/materials/SurfaceShaders.h"
#include "engine/render/Material.h"
#include "engine/render/Shader.h"

using engine::Color;
using engine::Material;
using engine::Shader;
namespace SurfaceShaders = content::SurfaceShaders;

namespace {

std::shared_ptr<Material> Make(const std::shared_ptr<const Shader>& shader, Color color) {
    auto material = std::make_shared<Material>(shader);
    material->Set("_BaseColor", color);
    return material;
}

// Meadows, and all that is loose: one shader, since each takes a while to be made.
std::shared_ptr<const Shader> Soft() {
    static const auto shader = std::make_shared<const Shader>(SurfaceShaders::Grass());
    return shader;
}

Shader Hard() {
    Shader hard = SurfaceShaders::Asphalt();
    hard.name = "Hard ground";
    hard.properties.emplace_back("_Wet", Color{0});
    hard.surface += glsl::kHardGround;
    return hard;
}

Shader PaintedRoad() {
    Shader road = SurfaceShaders::Asphalt();
    road.name = "Road";
    road.surface += glsl::kRoad;
    return road;
}

}

std::shared_ptr<Material> content::SceneMaterials::Road() {
    static const auto material = Make(std::make_shared<const Shader>(PaintedRoad()), {0.345f, 0.35f, 0.36f, 1});
    return material;
}

std::shared_ptr<Material> content::SceneMaterials::Of(Ground ground) {
    static const auto materials = [] {
        const auto hard = std::make_shared<const Shader>(Hard());
        // By Ground
        std::vector made{Make(hard, {0.42f, 0.42f, 0.42f, 1}),   Make(Soft(), {0.58f, 0.55f, 0.50f, 1}),
                         Make(Soft(), {0.33f, 0.43f, 0.21f, 1}), Make(Soft(), {0.80f, 0.70f, 0.48f, 1}),
                         Make(hard, {0.27f, 0.28f, 0.30f, 1}),   Make(hard, {0.80f, 0.88f, 0.93f, 1}),
                         Make(hard, {0.55f, 0.52f, 0.48f, 1})};
        for (const Ground wet : {Ground::Wet, Ground::Ice}) made[static_cast<std::size_t>(wet)]->Set("_Wet", 1);
        return made;
    }();
    return materials.at(static_cast<std::size_t>(ground));
}

std::shared_ptr<Material> content::SceneMaterials::Land() {
    static const auto material = Make(Soft(), Color(1));
    return material;
}

std::shared_ptr<Material> content::SceneMaterials::Steel() {
    static const auto material = Plain({0.66f, 0.68f, 0.70f, 1}, 0.5f, 0.7f);
    return material;
}

std::shared_ptr<Material> content::SceneMaterials::VertexColored() {
    static const auto material = [] {
        Shader things = Shader::Plain();
        things.name = "Things";
        things.surface += glsl::kScenery;
        return Make(std::make_shared<const Shader>(std::move(things)), Color(1));
    }();
    return material;
}
