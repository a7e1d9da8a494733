/*
 * Builds a new material at each call around a shader shared by its kind, then fills in what
 * differs, such as colour, size or livery. New supplies the material, Colored sets its base
 * colour, and the public functions put the rest on top. Properties go by name, so the strings here
 * have to match those in the shaders.
 */
#include "content/materials/Materials.h"

#include <utility>

#include "content/materials/SurfaceShaders.h"
#include "content/shape/BodySpec.h"
#include "content/shape/WheelMesh.h"
#include "engine/render/Material.h"
#include "ui/customization/ZELK_VehicleUpgrade_PaintManager.h"

using engine::Color;
using engine::Material;

namespace {

// One shader for all materials of a kind, so that pictures switch between few of them.
template <engine::Shader (*Make)()>
std::shared_ptr<Material> New() {
    // Each Make has its own instance of this template and so its own static: Make runs at the
    // first call, and later materials point to the same const shader.
    static const auto shader = std::make_shared<const engine::Shader>(Make());
    return std::make_shared<Material>(shader);
}

// Changes the material in place and returns it, so it has to be given one that nothing else uses
// yet, as New makes.
std::shared_ptr<Material> Colored(std::shared_ptr<Material> material, Color color) {
    material->Set("_BaseColor", color);
    return material;
}

}

std::shared_ptr<Material> content::Paint(Color color) { return Colored(New<&content::SurfaceShaders::Paint>(), color); }

std::shared_ptr<Material> content::Plain(Color color, float roughness, float metal) {
    auto material = Colored(New<&engine::Shader::Plain>(), color);
    material->Set("_Roughness", roughness);
    material->Set("_Metal", metal);
    return material;
}

std::shared_ptr<Material> content::Glass() { return Colored(New<&content::SurfaceShaders::Glass>(), {0.03f, 0.04f, 0.045f, 0.62f}); }

std::shared_ptr<Material> content::Cabin() { return New<&content::SurfaceShaders::Cabin>(); }

std::shared_ptr<Material> content::Lens(Color color) { return Colored(New<&content::SurfaceShaders::Lens>(), color); }

std::shared_ptr<Material> content::Rubber(float radius, float width) {
    auto material = New<&content::SurfaceShaders::Tyre>();
    material->name = "Tire_Rubber";  // by which the tyre deformation knows it
    material->Set("_Radius", radius);
    material->Set("_Width", width);
    return material;
}

std::shared_ptr<Material> content::BodyPaint(Color color, const Livery& livery) {
    auto material = Colored(New<&content::SurfaceShaders::Body>(), color);
    material->name = "Paint";
    material->Set("_RimColor", color + ZELK_VehicleUpgrade_Paint::kRimLift);  // as after a visit to the workshop
    material->Set("_LiveryFrame", livery.toTexture);
    material->Set("_LiveryColor", livery.color);
    material->Set("_LiveryFinish", livery.finish);
    material->Set("_LiningColor", FinishOf(kLining).color);
    return material;
}

// Leaves the livery frame, span and heights at the zeros that the shader starts with.
std::shared_ptr<Material> content::Glow() { return New<&content::SurfaceShaders::Glow>(); }

std::shared_ptr<Material> content::Glow(const Livery& livery, const Livery::Frame& lens) {
    auto material = Glow();
    material->Set("_LiveryFrame", livery.toTexture);
    material->Set("_LiveryColor", livery.color);
    // Color serves as four plain numbers here and in the next line: round goes in as 1 or 0, and
    // the last place is filled up with 0.
    material->Set("_Span", Color{lens.from, lens.to, lens.round ? 1 : 0, 0});
    material->Set("_Heights", Color{lens.low, lens.high, lens.lowEnd, lens.highEnd});
    return material;
}

std::vector<std::shared_ptr<Material>> content::WheelMaterials(float radius, float width) {
    // Starts as null pointers, so a part added to WheelPart has no material until it gets one
    // below.
    std::vector<std::shared_ptr<Material>> materials(kWheelPartCount);
    materials[kTyre] = Rubber(radius, width);
    materials[kRim] = Plain({0.72f, 0.73f, 0.75f, 1}, 0.3f, 1);
    materials[kRim]->name = "Rim";
    materials[kBrake] = Plain({0.05f, 0.05f, 0.05f, 1}, 0.7f);
    return materials;
}
