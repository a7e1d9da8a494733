#include "content/effects/Emitter.h"

#include "content/settings/Layers.h"
#include "engine/physics/Physics.h"
#include "engine/physics/RigidBody.h"

using namespace engine;

namespace {

ParticleSurroundings Survey(const SceneObject& emitter) {
    constexpr float kAbove = 0.2f, kBelow = 2.5f;  // m from the emitter between which ground counts; a scrape lies right on it
    constexpr LayerMask kGround = 1u << content::kDefaultLayer;
    ParticleSurroundings surroundings;
    const Vector3 position = emitter.Position();
    if (const RigidBody* carrier = emitter.FindAbove<RigidBody>()) surroundings.velocity = carrier->VelocityAt(position);

    // The wall that a spark is struck from is no ground for it.
    constexpr float kSteepest = 0.7f;  // cosine of the slope
    if (Hit hit; Physics::RayCast({position + kUp * kAbove, -kUp}, kAbove + kBelow, kGround, hit) && hit.normal.y > kSteepest)
        surroundings.ground = Plane{hit.normal, -glm::dot(hit.normal, hit.point)};
    return surroundings;
}

}

ParticleSystem& content::AddEmitter(SceneObject& object, const ParticleSettings& settings) {
    object.layer = kVehicleLayer;
    auto& system = object.Add<ParticleSystem>();
    static_cast<ParticleSettings&>(system) = settings;
    system.survey = &Survey;
    return system;
}

StartColor content::Between(Color first, Color second) { return {.mode = StartColor::Mode::TwoColors, .min = first, .max = second}; }

Gradient content::Dissolving() { return {.alphas = {{0.3f, 0}, {1, 0.05f}, {0.5f, 0.35f}, {0.17f, 0.7f}, {0, 1}}}; }

Gradient content::Lasting() { return {.alphas = {{1, 0.75f}, {0, 1}}}; }
