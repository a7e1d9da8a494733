#pragma once

#include "vehicle/base/ZELK_Component.h"

// Simplifies vehicles that are far away.
class ZELK_Lod : public ZELK_Component {};
