#pragma once

#include "vehicle/base/ZELK_GenericComponent.h"

// On a trigger: repairs each vehicle that enters.
class ZELK_RepairStation : public ZELK_GenericComponent {
public:
    void OnTriggerBegin(engine::Collider& other) override;
};
