#pragma once

#include "engine/ui/Dropdown.h"

// A dropdown whose open list only pointers can reach.
class ZELK_UI_Dropdown : public engine::Dropdown {
protected:
    engine::SceneObject& CreateDropdownList(engine::SceneObject& source) override;
    engine::SceneObject& CreateBlocker(engine::Canvas& root) override;

private:
    engine::Ref<engine::SceneObject> pendingList;
};
