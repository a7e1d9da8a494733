#pragma once

#include "vehicle/base/ZELK_Component.h"

// The exhaust pipes.
class ZELK_Exhausts : public ZELK_Component {};
