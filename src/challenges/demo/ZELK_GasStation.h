#pragma once

#include <vector>

#include "vehicle/base/ZELK_GenericComponent.h"

class ZELK_CarController;

// On a trigger: fills the tank of each vehicle inside.
class ZELK_GasStation : public ZELK_GenericComponent {
public:
    float refillSpeed = 1;  // litres/s

    void OnTriggerStay(engine::Collider& other) override;

private:
    // A vehicle has several colliders, and is served once a step.
    std::vector<engine::Ref<ZELK_CarController>> served;
    double lastRefillTime = -1;  // s, of that step
};
