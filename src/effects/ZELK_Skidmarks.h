#pragma once

#include "vehicle/ZELK_GenericComponent.h"

// The skidmarks on one kind of ground.
class ZELK_Skidmarks : public ZELK_GenericComponent {};
