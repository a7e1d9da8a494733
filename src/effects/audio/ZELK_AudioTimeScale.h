#pragma once

#include "vehicle/base/ZELK_GenericComponent.h"

// Lets pitch and volume follow the time scale.
class ZELK_AudioTimeScale : public ZELK_GenericComponent {};
