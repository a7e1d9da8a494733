#pragma once

#include "engine/core/Component.h"
#include "vehicle/base/ZELK_Services.h"

// Base of what lives in the scene and is no module of a vehicle: cameras, props, waypoints, scene services.
class ZELK_GenericComponent : public engine::Component, public ZELK_Services {};
