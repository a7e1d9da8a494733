/*
 * Pairs one shared shader per kind of surface with a new material on each call, so a caller can
 * change the colour or numbers of its material without touching another.
 */
#include "content/Materials.h"

#include <utility>

#include "engine/render/Material.h"
#include "engine/render/Surfaces.h"

using engine::Color;
using engine::Material;

namespace {

// One shader for all materials of a kind, so that pictures switch between few of them.
template <engine::Shader (*Make)()> std::shared_ptr<Material> New() {
    // A static of a template belongs to one instantiation, so each Make function has its own
    // shader, made on first use.
    static const auto shader = std::make_shared<const engine::Shader>(Make());
    return std::make_shared<Material>(shader);
}

// Hands back the material it was given, so that it can wrap New in a single expression.
std::shared_ptr<Material> Colored(std::shared_ptr<Material> material, Color color) {
    material->Set("_BaseColor", color);
    return material;
}

}

std::shared_ptr<Material> content::Paint(Color color) { return Colored(New<&engine::Surfaces::Paint>(), color); }

std::shared_ptr<Material> content::Plain(Color color, float roughness, float metal) {
    auto material = Colored(New<&engine::Surfaces::Plain>(), color);
    material->Set("_Roughness", roughness);
    material->Set("_Metal", metal);
    return material;
}

std::shared_ptr<Material> content::Glass() { return Colored(New<&engine::Surfaces::Glass>(), {0.03f, 0.04f, 0.045f, 0.62f}); }

std::shared_ptr<Material> content::Lens(Color color) { return Colored(New<&engine::Surfaces::Lens>(), color); }

std::shared_ptr<Material> content::Rubber(float radius, float width) {
    // Takes no colour, unlike the other kinds: the tyre's material is set by its measures alone.
    auto material = New<&engine::Surfaces::Tyre>();
    material->Set("_Radius", radius);
    material->Set("_Width", width);
    return material;
}
