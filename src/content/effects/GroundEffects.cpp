// What a sliding tyre throws up from each ground, and the marks that it leaves there.

#include "content/effects/EffectMaterials.h"
#include "content/effects/EffectTemplates.h"
#include "content/effects/Emitter.h"
#include "effects/particles/ZELK_Skidmarks.h"
#include "effects/particles/ZELK_WheelSlipParticles.h"
#include "engine/core/World.h"
#include "engine/render/MeshVisual.h"
#include "ui/customization/ZELK_VehicleUpgrade_CustomizationManager.h"

using namespace engine;
using namespace content;

namespace {

// One of the two systems at a wheel.
struct Stream {
    ParticleSettings particles;
    float minRate, maxRate;  // particles per second: for a cold tyre, and for a hot one in a full slide
};

// The workshop gives the clouds of all grounds one start colour, so the tint and the density of each lie in its gradient.
constexpr Color kUntinted{1, 1, 1, ZELK_VehicleUpgrade_CustomizationManager::kSmokeAlpha};

Gradient Tinted(Gradient gradient, Color color) {
    gradient.colors.push_back({.color = color});
    for (Gradient::AlphaKey& key : gradient.alphas) key.alpha *= color.a / kUntinted.a;
    return gradient;
}

// Large puffs that hang in the air behind the car.
ParticleSettings Cloud(Color color, float finalSize, float lifetime) {
    constexpr float kStartSize = 0.6f;  // m
    return {.capacity = 80,
            .direction = {0, 0.55f, -1},
            .spread = 55,
            .radius = 0.12f,
            .startsOnGround = true,
            .startSpeed = 2.2f,
            .inheritedVelocity = 0.3f,
            .startSize = kStartSize,
            .lifetime = lifetime,
            .variation = 0.35f,
            .startColor = {.max = kUntinted},
            .gravity = -0.05f,
            .drag = 1.6f,
            .growth = finalSize / kStartSize,
            .spin = 35,
            .continuous = true,
            .colorOverLife = Tinted(Dissolving(), color),
            .material = SmokeMaterial()};
}

// Small and short-lived puffs that boil out of the contact patch.
ParticleSettings Wisps(Color color, float speed) {
    return {.capacity = 50,
            .direction = {0, 0.5f, -1},
            .spread = 45,
            .radius = 0.1f,
            .startsOnGround = true,
            .startSpeed = speed,
            .inheritedVelocity = 0.55f,
            .startSize = 0.3f,
            .lifetime = 0.55f,
            .variation = 0.35f,
            .startColor = {.max = color},
            .gravity = -0.15f,
            .drag = 3.5f,
            .growth = 3,
            .spin = 120,
            .continuous = true,
            .colorOverLife = Dissolving(),
            .material = SmokeMaterial()};
}

// Bits of the ground that fly in an arc.
ParticleSettings Grit(Color dark, Color light, float size, float bounce) {
    return {.capacity = 140,
            .direction = {0, 0.75f, -1},
            .spread = 32,
            .radius = 0.1f,
            .startsOnGround = true,
            .startSpeed = 6,
            .inheritedVelocity = 0.6f,
            .startSize = size,
            .lifetime = 1,
            .variation = 0.6f,
            .startColor = Between(dark, light),
            .gravity = 1,
            .drag = 0.6f,
            .bounce = bounce,
            .spin = 600,
            .colorOverLife = Lasting(),
            .material = GritMaterial()};
}

SceneObject* SlipParticles(const char* name, const Stream& main, const Stream& patch, float coldAlpha) {
    SceneObject& root = World::CreateTemplate(name);
    auto& slip = root.Add<ZELK_WheelSlipParticles>();
    slip.wheelParticles = &AddEmitter(root, main.particles);
    slip.minEmissionRate = main.minRate;
    slip.maxEmissionRate = main.maxRate;
    slip.contactPatchParticles = &AddEmitter(root.AddChild("Contact Patch"), patch.particles);
    slip.minContactEmissionRate = patch.minRate;
    slip.maxContactEmissionRate = patch.maxRate;
    slip.coldSmokeAlphaMultiplier = coldAlpha;
    return &root;
}

ZELK_Skidmarks* Skidmarks(Color color, float furrow) {
    SceneObject& root = World::CreateTemplate("Skidmarks");
    auto& visual = root.Add<MeshVisual>();
    visual.materials = {SkidmarkMaterial(color, furrow)};
    visual.castsShadow = false;
    auto& marks = root.Add<ZELK_Skidmarks>();
    marks.maxMarks = 2048;  // 200 m and more behind each of four wheels
    return &marks;
}

}

// Rubber smokes when it is hot. Loose ground flies from a cold tyre just as well.
SceneObject* content::BuildGroundParticles(Ground ground) {
    switch (ground) {
        case Ground::Asphalt:
            return SlipParticles("Tyre Smoke", {Cloud({0.95f, 0.96f, 0.98f, 0.72f}, 2.7f, 2.1f), 0, 20},
                                 {Wisps({0.97f, 0.97f, 0.98f, 0.8f}, 3), 0, 60}, 0);
        case Ground::Gravel:
            return SlipParticles("Gravel Dust", {Cloud({0.9f, 0.83f, 0.72f, 0.62f}, 3, 2.2f), 12, 16},
                                 {Grit({0.3f, 0.27f, 0.23f, 1}, {0.62f, 0.58f, 0.52f, 1}, 0.06f, 0.35f), 90, 150}, 1);
        case Ground::Grass:
            return SlipParticles("Clods", {Cloud({0.6f, 0.54f, 0.4f, 0.36f}, 1.6f, 1), 10, 16},
                                 {Grit({0.22f, 0.16f, 0.1f, 1}, {0.3f, 0.42f, 0.15f, 1}, 0.1f, 0.1f), 70, 120}, 1);
        case Ground::Sand:
            return SlipParticles("Sand", {Cloud({1, 0.93f, 0.78f, 0.7f}, 2.8f, 1.8f), 14, 18},
                                 {Grit({0.55f, 0.44f, 0.27f, 1}, {0.8f, 0.68f, 0.46f, 1}, 0.045f, 0), 140, 200}, 1);
        case Ground::Wet:
            return SlipParticles("Spray", {Cloud({0.86f, 0.9f, 0.95f, 0.26f}, 2, 0.9f), 16, 22},
                                 {Wisps({0.92f, 0.95f, 1, 0.35f}, 6), 35, 55}, 1);
        case Ground::Rock:
            return SlipParticles("Chips", {Cloud({0.86f, 0.85f, 0.82f, 0.4f}, 1.8f, 1.3f), 8, 14},
                                 {Grit({0.3f, 0.3f, 0.3f, 1}, {0.6f, 0.59f, 0.56f, 1}, 0.045f, 0.5f), 25, 60}, 0.8f);
        case Ground::Ice: return nullptr;
    }
    return nullptr;
}

ZELK_Skidmarks* content::BuildSkidmarks(Ground ground) {
    switch (ground) {
        case Ground::Asphalt: return Skidmarks({0.09f, 0.09f, 0.095f, 0.8f}, 0);
        case Ground::Gravel: return Skidmarks({0.36f, 0.32f, 0.27f, 0.55f}, 1);
        case Ground::Grass: return Skidmarks({0.27f, 0.23f, 0.12f, 0.85f}, 0.3f);
        case Ground::Sand: return Skidmarks({0.58f, 0.49f, 0.33f, 0.8f}, 1);
        default: return nullptr;
    }
}
