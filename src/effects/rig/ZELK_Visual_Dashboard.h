#pragma once

#include "vehicle/base/ZELK_Component.h"

// The instruments in the cabin.
class ZELK_Visual_Dashboard : public ZELK_Component {};
