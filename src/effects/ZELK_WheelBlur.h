#pragma once

#include "vehicle/ZELK_Component.h"

// Blurs the wheels at speed.
class ZELK_WheelBlur : public ZELK_Component {};
