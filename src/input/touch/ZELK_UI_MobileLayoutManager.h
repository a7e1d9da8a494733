#pragma once

#include <map>
#include <string>
#include <vector>

#include "engine/core/Component.h"
#include "engine/math/Vector.h"
#include "vehicle/base/ZELK_UIComponent.h"

class ZELK_CarController;
class ZELK_UI_DraggableControl;

namespace engine {
class Element;
}

// Lets the player move the touch controls, keeps them on the screen at any size, and remembers their places, those of a lying
// and of an upright screen apart.
// A place is that of the control's pivot in the container: 0 left, bottom .. 1 right, top.
class ZELK_UI_MobileLayoutManager : public ZELK_UIComponent {
public:
    static constexpr int LayoutVersion = 1;  // saved layouts of another version are dropped

    struct Placement {
        engine::Vector2 anchorMin, anchorMax, anchoredPosition, pivot, sizeDelta;
    };

    engine::Ref<engine::Element> controlsContainer;  // parent of the controls; none: the touch canvas
    engine::Ref<engine::SceneObject> editorOverlay;  // shown only while editing
    std::vector<engine::Ref<engine::SceneObject>> hideWhileEditing;
    float edgePadding = 12;  // units between a control and the container's edge

    inline static bool IsAnyEditing = false;
    bool IsEditing() const { return editing; }

    // For buttons
    void EnterEditMode();
    void ExitEditMode() { EndEdit(); }
    void ToggleEditMode();
    void CancelEditMode();   // puts back what was moved
    void RestoreDefaults();  // this and the next three: for the shape that the screen has now
    void ClearSaved();
    void SaveLayout();
    void LoadLayout();

    // For the draggers. Points are in the container's own frame.
    void DragTo(engine::Element& control, engine::Vector2 point);
    void CommitDrag(engine::Element& control);

    engine::Vector2 GetNormalized(const engine::Element& control) const;
    void ApplyNormalized(engine::Element& control, engine::Vector2 place);
    engine::Vector2 ClampNormalized(const engine::Element& control, engine::Vector2 place) const;
    static engine::Vector2 AnchorForNormalized(engine::Vector2 place);

    void OnCreate() override;
    void OnStart() override;
    void OnFrame() override;
    void OnDisable() override;

private:
    struct ControlEntry {
        engine::Ref<engine::Element> rect;
        std::string id;                                // its object's name, the key of its saved place
        Placement factory;                             // as authored
        std::map<std::string, engine::Vector2> noted;  // places that are saved when edit mode ends, by the prefix of their keys
        bool activeAtEntry = false;
    };
    struct HiddenObject {
        engine::Ref<engine::SceneObject> object;
        bool wasActive = false;
    };

    void FindContainer();
    void CollectControls();
    bool ContainerIsMeasurable() const;
    engine::Vector2 NormalizedPoint(engine::Vector2 point) const;
    engine::Vector2 ClampNormalized(const engine::Element& control, engine::Vector2 place, engine::Vector2 container) const;
    void NoteLayout();
    void SaveNoted();
    void AssignOldLayout();
    void RemoveSaved(const std::string& prefix);
    void LetGoOfControls();
    void EndEdit();
    void FreezeVehicle();
    void ReleaseVehicle();
    void MakeDraggable(engine::Element& control);
    void Suspend(engine::Component* component);

    std::vector<ControlEntry> controls;
    bool editing = false;
    bool arranged = false;              // not all controls stand where they were made
    engine::Vector2 lastContainerSize;  // units

    engine::Ref<ZELK_CarController> editedVehicle;  // stands still while the player edits
    std::vector<engine::Ref<engine::Component>> suspended;
    std::vector<engine::Ref<ZELK_UI_DraggableControl>> draggers;
    std::vector<HiddenObject> hidden;
};
