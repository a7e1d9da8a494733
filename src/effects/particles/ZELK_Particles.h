#pragma once

#include "engine/math/Vector.h"
#include "vehicle/base/ZELK_Component.h"

namespace engine {
struct Collision;
}

// Sparks where a vehicle hits and scrapes.
class ZELK_Particles : public ZELK_Component {
public:
    void OnCollision(const engine::Collision&) {}
    void OnCollisionRaw(engine::Vector3 /*worldPoint*/, float /*impulseMagnitude*/, float /*relativeVelocity*/, bool /*passedFilter*/) {}
    void ContactStay(const engine::Collision&) {}
    void ContactExit(const engine::Collision&) {}
};
