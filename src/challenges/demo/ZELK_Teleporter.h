#pragma once

#include "vehicle/base/ZELK_GenericComponent.h"

// On a trigger: sets each vehicle that enters down elsewhere, at rest.
class ZELK_Teleporter : public ZELK_GenericComponent {
public:
    engine::Ref<engine::SceneObject> spawnPoint;  // the pose of the vehicle's origin

    void OnTriggerBegin(engine::Collider& other) override;
};
