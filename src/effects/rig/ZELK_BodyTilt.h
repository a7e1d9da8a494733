#pragma once

#include "vehicle/base/ZELK_Component.h"

// Leans the body in corners.
class ZELK_BodyTilt : public ZELK_Component {};
