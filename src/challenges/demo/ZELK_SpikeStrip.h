#pragma once

#include "vehicle/base/ZELK_GenericComponent.h"

namespace engine {
class BoxCollider;
}

// Punctures each wheel whose centre comes into the box collider of its object.
class ZELK_SpikeStrip : public ZELK_GenericComponent {
public:
    void OnCreate() override;
    void OnTriggerStay(engine::Collider& other) override;

private:
    engine::Ref<engine::BoxCollider> col;
};
