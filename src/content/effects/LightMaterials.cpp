/*
 * Registers the shaders of light cones, light splashes and fake shadows by name, and gives
 * ZELK_Settings its materials for cones, pools and shadows. Both functions take the names from the
 * same constants, so registration and use stay in step when a name changes.
 */
#include "content/effects/LightMaterials.h"

#include "content/effects/FakeShadow.glsl.h"
#include "content/effects/LightCone.glsl.h"
#include "content/effects/LightSplash.glsl.h"
#include "effects/lights/ZELK_LightCones.h"
#include "effects/particles/ZELK_FakeShadow.h"
#include "engine/core/Assets.h"
#include "engine/render/Shader.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;

namespace {

void AddShader(const Shader& shader) {
    // Captured by value: the shaders passed in are temporaries, gone after the call, while the
    // lambda may run later.
    Assets::Add<Shader>(shader.name, [shader](Shader& asset) { asset = shader; });
}

}

void content::AddLightShaders() {
    // Serves the pool on the road as well as the cone in the air.
    AddShader({.name = ZELK_LightCones::ShaderName,
               .blend = Shader::Blend::Add,
               .lit = false,
               .bothSides = true,
               .onGround = true,
               .properties = {{"_TintColor", Color{1}}, {"_Intensity", Color{1}}, {"_EdgeSoftness", Color{0}}},
               .surface = glsl::kLightCone});
    AddShader({.name = ZELK_LightCones::DecalShaderName,
               .blend = Shader::Blend::Add,
               .lit = false,
               .properties = {{"_Intensity", Color{1}}},
               .textures = {"Base_Map"},
               .surface = glsl::kLightSplash});
    // Fades instead of adding, since added colour can only brighten and a shadow has to darken.
    AddShader({.name = ZELK_FakeShadow::ShaderName,
               .blend = Shader::Blend::Fade,
               .lit = false,
               .onGround = true,
               .order = -100,  // below all else that lies on the road
               .properties = {{"_Intensity", Color{1}}},
               .surface = glsl::kFakeShadow});
}

// There is no template for pools as decals: the flat pool needs no second pass over the road.
void content::SetLightMaterials(ZELK_Settings& settings) {
    settings.lightConeMaterial = ZELK_SharedVisuals::NewMaterial("Light Cone", ZELK_LightCones::ShaderName);
    // The cone's shader, but a material of its own, so that the two can hold different values.
    settings.lightPoolMaterial = ZELK_SharedVisuals::NewMaterial("Light Pool", ZELK_LightCones::ShaderName);
    settings.fakeShadowMaterial = ZELK_SharedVisuals::NewMaterial("Fake Shadow", ZELK_FakeShadow::ShaderName);
}
