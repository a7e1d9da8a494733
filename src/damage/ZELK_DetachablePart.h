#pragma once

#include "vehicle/base/ZELK_Component.h"

// A part of the body that can break off.
class ZELK_DetachablePart : public ZELK_Component {};
