#include "ui/ZELK_UI_Dropdown.h"

#include "engine/ui/Toggle.h"

using namespace engine;

SceneObject& ZELK_UI_Dropdown::CreateList(SceneObject& source) {
    pendingList = &Dropdown::CreateList(source);
    return *pendingList;
}

SceneObject& ZELK_UI_Dropdown::CreateBlocker(Canvas& root) {
    if (pendingList) pendingList->Each<Toggle>([](Toggle& item) { item.navigation = Navigation::None; }, Inactive::Include);
    pendingList = nullptr;
    return Dropdown::CreateBlocker(root);
}
