#pragma once

#include "engine/render/ParticleSystem.h"

namespace content {

// Gives an object a particle system that knows the ground below it and the body that carries it.
engine::ParticleSystem& AddEmitter(engine::SceneObject& object, const engine::ParticleSettings& settings);

engine::StartColor Between(engine::Color first, engine::Color second);  // each particle takes a colour between the two
engine::Gradient Dissolving();                                          // over the life of a puff: there at once, and thinner as it spreads
engine::Gradient Lasting();  // over the life of something solid: whole until shortly before its end

}
