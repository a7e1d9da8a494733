#pragma once

#include "engine/core/Component.h"

// The driver in the seat.
class ZELK_SeatedDriver : public engine::Component {
public:
    engine::Ref<engine::SceneObject> seatMount, upperChest, head, leftHand, rightHand;  // each optional

    void HideFpsHead() {}
    void RestoreFpsHead() {}
};
