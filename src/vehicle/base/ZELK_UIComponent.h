#pragma once

#include "engine/core/Component.h"
#include "vehicle/base/ZELK_Services.h"

// Base of what lives on the canvas.
class ZELK_UIComponent : public engine::Component, public ZELK_Services {};
