#pragma once

#include "engine/core/Ref.h"
#include "vehicle/base/ZELK_GenericComponent.h"

namespace engine {
class BoxCollider;
}

class ZELK_AI;

// An area in which AI drivers slow down: a box trigger on the same object.
class ZELK_AIBrakeZone : public ZELK_GenericComponent {
public:
    engine::Ref<engine::BoxCollider> trigger;  // found when the zone is created
    float targetSpeed = 50;                    // km/h

    void OnCreate() override;
    void OnTriggerStay(engine::Collider& other) override;
    void OnTriggerEnd(engine::Collider& other) override;
};
