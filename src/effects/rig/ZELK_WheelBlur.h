#pragma once

#include "vehicle/base/ZELK_Component.h"

// Blurs the wheels at speed.
class ZELK_WheelBlur : public ZELK_Component {};
