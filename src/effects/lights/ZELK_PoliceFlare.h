#pragma once

#include "engine/core/Component.h"

namespace engine {
class Light;
}

// Describes the glare of one spotlight of a police light bar, for whatever draws it.
class ZELK_PoliceFlare : public engine::Component {
public:
    engine::Ref<engine::Light> source;  // gives colour and direction, and tells whether it is on
    float brightness = 0.7f;            // along the spotlight's axis; from the side and from behind there is none
};
