#pragma once

#include "engine/core/Component.h"

// The driver in the seat.
class ZELK_SeatedDriver : public engine::Component {
public:
    void HideFpsHead() {}
    void RestoreFpsHead() {}
};
