#pragma once

#include "vehicle/base/ZELK_GenericComponent.h"

// Marks a mesh that is nothing but the glowing front of lamps.
class ZELK_LightBox : public ZELK_GenericComponent {};
