#pragma once

#include "vehicle/ZELK_Component.h"

// The exhaust pipes.
class ZELK_Exhausts : public ZELK_Component {};
