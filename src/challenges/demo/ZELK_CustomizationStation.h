#pragma once

#include "vehicle/base/ZELK_GenericComponent.h"

// On a trigger: opens the customization panel when the player enters.
class ZELK_CustomizationStation : public ZELK_GenericComponent {
public:
    void OnTriggerBegin(engine::Collider& other) override;
};
