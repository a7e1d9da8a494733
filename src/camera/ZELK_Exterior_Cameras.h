#pragma once

#include "vehicle/ZELK_Component.h"

// The places on a vehicle where a camera can sit.
class ZELK_Exterior_Cameras : public ZELK_Component {};
