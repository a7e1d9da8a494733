#pragma once

#include <vector>

#include "engine/core/Ref.h"
#include "vehicle/base/ZELK_UIComponent.h"

class ZELK_UI_RebindInput;

// Puts all controls of a list back to their defaults.
class ZELK_UI_RebindInputReset : public ZELK_UIComponent {
public:
    std::vector<engine::Ref<ZELK_UI_RebindInput>> rebindInputs;

    void OnClick();
};
