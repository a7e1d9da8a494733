#pragma once

#include "engine/math/Vector.h"
#include "vehicle/base/ZELK_Component.h"

namespace engine {
struct Collision;
}

// Sparks where a vehicle hits and scrapes.
class ZELK_Particles : public ZELK_Component {
public:
    inline static int DamageVFXSuppression = 0;  // above 0, what breaks makes no debris

    void OnCollision(const engine::Collision&) {}
    void OnCollisionRaw(engine::Vector3 /*worldPoint*/, float /*impulseMagnitude*/, float /*relativeVelocity*/, bool /*passedFilter*/) {}
    void ContactStay(const engine::Collision&) {}
    void ContactExit(const engine::Collision&) {}
};
