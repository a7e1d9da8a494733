#pragma once

#include "challenges/demo/ZELK_EntryZone.h"

// On a trigger: repairs each vehicle that enters.
class ZELK_RepairStation : public ZELK_EntryZone {
private:
    void OnEntry(ZELK_CarController& car) override;
};
