#pragma once

#include "vehicle/base/ZELK_GenericComponent.h"

// On a trigger: moves each vehicle that enters elsewhere, if wanted at its speed and heading.
class ZELK_TransportOnTrigger : public ZELK_GenericComponent {
public:
    engine::Ref<engine::SceneObject> transportToHere;  // the pose of the vehicle's origin
    bool resetVelocity = true, resetRotation = true;

    void OnTriggerBegin(engine::Collider& other) override;
};
