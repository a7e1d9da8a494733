#pragma once

#include "vehicle/base/ZELK_GenericComponent.h"

// The skidmarks on one kind of ground.
class ZELK_Skidmarks : public ZELK_GenericComponent {};
