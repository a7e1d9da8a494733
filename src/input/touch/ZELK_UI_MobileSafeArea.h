#pragma once

#include "engine/core/Component.h"
#include "engine/math/Vector.h"

// Keeps its element clear of notches and system bars.
class ZELK_UI_MobileSafeArea : public engine::Component {
public:
    bool applyHorizontal = true, applyVertical = true;
    float extraPadding = 0;  // pixels

    void OnCreate() override;
    void OnEnable() override { Apply(); }
    void OnFrame() override { Apply(); }

private:
    void Apply();

    engine::Vector2 authoredOffsetMin, authoredOffsetMax;  // units from the anchors
};
