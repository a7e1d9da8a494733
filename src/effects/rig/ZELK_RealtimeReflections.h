#pragma once

#include "vehicle/base/ZELK_GenericComponent.h"

// Keeps a reflection probe on the player's vehicle while the settings want it.
class ZELK_RealtimeReflections : public ZELK_GenericComponent {};
