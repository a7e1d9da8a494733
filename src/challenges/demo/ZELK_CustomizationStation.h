#pragma once

#include "challenges/demo/ZELK_EntryZone.h"

// On a trigger: opens the customization panel when the player enters.
class ZELK_CustomizationStation : public ZELK_EntryZone {
private:
    void OnEntry(ZELK_CarController& car) override;
};
