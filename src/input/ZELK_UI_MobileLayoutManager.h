#pragma once

#include <string>
#include <vector>

#include "engine/core/Component.h"
#include "engine/math/Vector.h"
#include "ui/ZELK_UIComponent.h"

class ZELK_CarController;
class ZELK_UI_DraggableControl;

namespace engine {
class Element;
}

// Lets the player move the touch controls, keeps them on the screen at any size, and remembers their places.
class ZELK_UI_MobileLayoutManager : public ZELK_UIComponent {
public:
    static constexpr int LayoutVersion = 1;             // saved layouts of another version are dropped

    struct Placement {                                  // of an element within its parent
        engine::Vector2 anchorMin, anchorMax, anchoredPosition, pivot, sizeDelta;
    };

    engine::Ref<engine::Element> controlsContainer;     // parent of the controls; none: the touch canvas
    engine::Ref<engine::SceneObject> editorOverlay;     // shown only while editing
    std::vector<engine::Ref<engine::SceneObject>> hideWhileEditing;
    float edgePadding = 12;                             // units between a control and the container's edge

    inline static bool IsAnyEditing = false;
    bool IsEditing() const { return editing; }

    // For buttons.
    void EnterEditMode();
    void ExitEditMode();                                // saves
    void ToggleEditMode();
    void CancelEditMode();                              // puts back what was moved
    void RestoreDefaults();
    void ClearSaved();
    void SaveLayout();
    void LoadLayout();

    // For the draggers. Points are in the container's own frame.
    void DragTo(engine::Element& control, engine::Vector2 point);
    void CommitDrag(engine::Element& control);

    void OnCreate() override;
    void OnStart() override;
    void OnFrame() override;
    void OnDisable() override;

private:
    struct ControlEntry {
        engine::Ref<engine::Element> rect;
        std::string id;                                 // its object's name, the key of its saved place
        Placement factory;                              // as authored
    };

    std::vector<ControlEntry> controls;
    bool editing = false;
};
