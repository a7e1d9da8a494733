#pragma once

#include "engine/core/WiredEvent.h"

// What one module of the drivetrain hands to the next.
struct ZELK_Output {
    float NM = 0;  // N m, the sign is the direction
};

// The links engine - clutch - gearbox - differentials are wired in the vehicle's template, each to the receiver's ReceiveOutput.
using ZELK_Event_Output = engine::WiredEvent<const ZELK_Output&>;
