#pragma once

#include "ui/ZELK_UIComponent.h"

// The controls of a replay.
class ZELK_UI_ReplayPanel : public ZELK_UIComponent {
public:
    bool shown = false;
};
