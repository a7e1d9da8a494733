#pragma once

#include "engine/math/Vector.h"
#include "vehicle/base/ZELK_Component.h"

namespace engine {
struct Collision;
}

// Takes the blows of a vehicle.
class ZELK_Damage : public ZELK_Component {
public:
    double spawnTime = 0;               // s, when the spawn protection began
    float spawnProtectionDuration = 0;  // s without damage
    bool repairNow = false;             // request
    bool repaired = true;               // nothing was damaged since the last repair

    void ResetSpawnProtection() {}
    void OnCollision(const engine::Collision&) {}
    void ApplyImpact(engine::Vector3 /*worldPoint*/, engine::Vector3 /*worldNormal*/, float /*rawImpulseMagnitude*/, bool /*bypassFilter*/,
                     int /*otherLayer*/) {}
    void MarkDamaged() {}
};
