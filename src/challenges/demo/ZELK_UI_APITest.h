#pragma once

#include "vehicle/base/ZELK_UIComponent.h"

class ZELK_CarController;

// An example of the facade: a panel that spawns a vehicle and hands it to the player, step by step.
class ZELK_UI_APITest : public ZELK_UIComponent {
public:
    engine::Ref<ZELK_CarController> spawnableVehicle;  // a template
    engine::Ref<ZELK_CarController> spawnedVehicle;

    void SpawnKWEP();  // where the camera is
    void Register(bool state);
    void SetCanControl(bool state);
    void SetEngine(bool state);
};
