#pragma once

#include "challenges/demo/ZELK_EntryZone.h"

// On a trigger: sets each vehicle that enters down elsewhere, at rest.
class ZELK_Teleporter : public ZELK_EntryZone {
public:
    engine::Ref<engine::SceneObject> spawnPoint;  // the pose of the vehicle's origin

private:
    void OnEntry(ZELK_CarController& car) override;
};
