#pragma once

#include "vehicle/base/ZELK_GenericComponent.h"

// On a trigger: drags at each vehicle inside, the more the faster it is.
class ZELK_SpeedLimiter : public ZELK_GenericComponent {
public:
    void OnTriggerStay(engine::Collider& other) override;
};
