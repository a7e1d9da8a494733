#pragma once

#include "vehicle/ZELK_Singleton.h"

// Stops the game and lets the player take pictures of it.
class ZELK_PhotoMode : public ZELK_Singleton<ZELK_PhotoMode> {
public:
    static bool IsActive() { return false; }
};
