/*
 * Makes the materials of roads, ground, plants and other scenery once and hands the same ones to
 * all callers. Each public function keeps its result in a static, so a property set on a returned
 * material changes everything that shares it. Hard and Soft join a shader to the asphalt or the
 * meadow pattern, and Paved makes variants of the asphalt shader by putting pieces of source
 * together.
 */
#include "content/materials/SceneMaterials.h"

#include <vector>

#include "content/materials/GroundPatterns.h"
#include "content/materials/HardGround.glsl.h"
#include "content/materials/Materials.h"
#include "content/materials/Road.glsl.h"
#include "content/materials/Scenery.glsl.h"
#include "content/materials/SurfaceShaders.h"
#include "content/materials/WetGround.glsl.h"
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
std::shared_ptr<Material> Soft(Color color) {
    static const auto shader = std::make_shared<const Shader>(SurfaceShaders::Grass());
    auto material = Make(shader, color);
    // The name is the same as in Hard, but the channels differ: green holds clumps here and a tilt
    // there. Pattern and shader therefore have to change together.
    material->Set("_Pattern", content::GroundPatterns::Meadow());
    return material;
}

// Asphalt with something more; the place on it says how the pattern lies.
std::shared_ptr<const Shader> Paved(const char* name, const std::string& place, const char* more, bool matt = true) {
    Shader shader = SurfaceShaders::Asphalt();
    shader.name = name;
    shader.matt = matt;
    // The declaration goes first, so that the code after it can use place. The road's source
    // becomes "vec2 place = uv;", then the asphalt's surface, then kRoad.
    shader.surface = "vec2 place = " + place + ";" + shader.surface + more;
    return std::make_shared<const Shader>(std::move(shader));
}

std::shared_ptr<Material> Hard(const std::shared_ptr<const Shader>& shader, Color color) {
    auto material = Make(shader, color);
    material->Set("_Pattern", content::GroundPatterns::Asphalt());
    return material;
}

}

std::shared_ptr<Material> content::SceneMaterials::Road() {
    static const auto material = Hard(Paved("Road", "uv", glsl::kRoad), {0.345f, 0.35f, 0.36f, 1});
    return material;
}

std::shared_ptr<Material> content::SceneMaterials::Of(Ground ground) {
    static const auto materials = [] {
        // Made ahead of the list so that its entries can share them: the seven materials need
        // three shaders, these two and the one in Soft.
        const auto dry = Paved("Hard ground", "OnSurface()", glsl::kHardGround),
                   wet = Paved("Wet ground", "position.xz", glsl::kWetGround, false);
        return std::vector{// By Ground
                           Hard(dry, {0.42f, 0.42f, 0.42f, 1}), Soft({0.58f, 0.55f, 0.50f, 1}),      Soft({0.33f, 0.43f, 0.21f, 1}),
                           Soft({0.80f, 0.70f, 0.48f, 1}),      Hard(wet, {0.27f, 0.28f, 0.30f, 1}), Hard(wet, {0.80f, 0.88f, 0.93f, 1}),
                           Hard(dry, {0.55f, 0.52f, 0.48f, 1})};
    }();
    // The value of ground is the index, so the list has to keep the order of the enum. A value
    // past the last entry makes at() throw std::out_of_range.
    return materials.at(static_cast<std::size_t>(ground));
}

std::shared_ptr<Material> content::SceneMaterials::Land() {
    static const auto material = Soft(Color(1));
    return material;
}

std::shared_ptr<Material> content::SceneMaterials::Steel() {
    // Plain makes a new material at each call; the static turns this one into a shared one.
    static const auto material = Plain({0.66f, 0.68f, 0.70f, 1}, 0.5f, 0.7f);
    return material;
}

std::shared_ptr<Material> content::SceneMaterials::VertexColored() {
    static const auto material = [] {
        Shader things = Shader::Plain();
        things.name = "Things";
        // Appended to a copy, so materials made by content::Plain keep the plain surface.
        things.surface += glsl::kScenery;
        return Make(std::make_shared<const Shader>(std::move(things)), Color(1));
    }();
    return material;
}

std::shared_ptr<Material> content::SceneMaterials::Foliage() {
    static const auto material = [] {
        auto made = std::make_shared<Material>(std::make_shared<const Shader>(SurfaceShaders::Foliage()));
        // No base colour is set, since the foliage shader declares no properties.
        made->Set("_Leaves", GroundPatterns::Leaves());
        return made;
    }();
    return material;
}
