#pragma once

#include "challenges/demo/ZELK_EntryZone.h"

// On a trigger: takes a vehicle that enters to the scene's ZELK_CustomizationDemo.
class ZELK_CustomizationTrigger : public ZELK_EntryZone {
public:
    engine::Ref<engine::SceneObject> trigger;  // what is seen of the zone; hidden until the vehicle has driven away

    void OnFrame() override;

private:
    void OnEntry(ZELK_CarController& car) override;

    engine::Ref<ZELK_CarController> vehicle;
};
