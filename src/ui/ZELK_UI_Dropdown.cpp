/*
 * Remembers the new list until the blocker is created, then turns off navigation on its toggles,
 * inactive ones included, and forgets it.
 */
#include "ui/ZELK_UI_Dropdown.h"

#include "engine/ui/Toggle.h"

using namespace engine;

SceneObject& ZELK_UI_Dropdown::CreateDropdownList(SceneObject& source) {
    pendingList = &Dropdown::CreateDropdownList(source);
    return *pendingList;
}

SceneObject& ZELK_UI_Dropdown::CreateBlocker(Canvas& root) {
    if (pendingList) pendingList->Each<Toggle>([](Toggle& item) { item.navigation = Navigation::None; }, Inactive::Include);
    pendingList = nullptr;
    return Dropdown::CreateBlocker(root);
}
