#pragma once

#include "vehicle/base/ZELK_GenericComponent.h"

class ZELK_CarController;

// On a trigger: takes a vehicle that enters to the scene's ZELK_CustomizationDemo.
class ZELK_CustomizationTrigger : public ZELK_GenericComponent {
public:
    engine::Ref<engine::SceneObject> trigger;  // what is seen of the zone; hidden until the vehicle has driven away

    void OnTriggerBegin(engine::Collider& other) override;
    void OnFrame() override;

private:
    engine::Ref<ZELK_CarController> vehicle;
};
