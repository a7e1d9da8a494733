#pragma once

#include "challenges/demo/ZELK_EntryZone.h"

// On a trigger: moves each vehicle that enters elsewhere, if wanted at its speed and heading.
class ZELK_TransportOnTrigger : public ZELK_EntryZone {
public:
    engine::Ref<engine::SceneObject> transportToHere;  // the pose of the vehicle's origin
    bool resetVelocity = true, resetRotation = true;

private:
    void OnEntry(ZELK_CarController& car) override;
};
