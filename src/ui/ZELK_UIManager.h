#pragma once

#include "ui/ZELK_UIComponent.h"

// The interface over the driving scene.
class ZELK_UIManager : public ZELK_UIComponent {
public:
    bool IsMenuOpen() const { return false; }
};
