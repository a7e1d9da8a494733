/*
 * Collects the movable controls directly under a container, places each by the normalized position
 * of its pivot, and lets the player drag them in an edit mode. OnCreate has to run before OnStart,
 * since it captures the authored placements that LoadLayout puts back before it applies remembered
 * ones. CommitDrag notes places in memory for the present screen shape, and EndEdit writes them to
 * Preferences. OnFrame lays the controls out again when the container's size changes. Edit mode
 * suspends the driving inputs and holds the player's vehicle until EndEdit, which OnDisable calls
 * too.
 */
#include "input/touch/ZELK_UI_MobileLayoutManager.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "engine/core/Log.h"
#include "engine/core/Preferences.h"
#include "engine/core/SceneObject.h"
#include "engine/core/Screen.h"
#include "engine/math/Scalar.h"
#include "engine/ui/Element.h"
#include "engine/ui/PointerTrigger.h"
#include "input/touch/ZELK_MobileInputs.h"
#include "input/touch/ZELK_UIController.h"
#include "input/touch/ZELK_UI_DraggableControl.h"
#include "input/touch/ZELK_UI_Joystick.h"
#include "input/touch/ZELK_UI_SteeringWheelController.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/car/ZELK_CarController.h"

using engine::Element;
using engine::Log;
using engine::Preferences;
using engine::Rectangle;
using engine::SceneObject;
using engine::Vector2;

namespace {

// The keys of places on a lying screen and on an upright one begin so. Where the one has room, controls overlap on the other.
const std::string prefPrefix = "ZELK_MobileLayout_", uprightPrefix = prefPrefix + "Upright_";
const std::string shapesKey = prefPrefix + "Shapes";  // older builds saved one layout for both, and not this

// A square screen counts as lying.
const std::string& Prefix() { return engine::Screen::height > engine::Screen::width ? uprightPrefix : prefPrefix; }
std::string VersionKey(const std::string& prefix) { return prefix + "Version"; }
std::string KeyX(const std::string& prefix, const std::string& control) { return prefix + control + "_x"; }
std::string KeyY(const std::string& prefix, const std::string& control) { return prefix + control + "_y"; }

std::optional<Vector2> SavedPlace(const std::string& prefix, const std::string& control) {
    const std::string x = KeyX(prefix, control), y = KeyY(prefix, control);
    // Half a place counts as none, and the control then stays where it was made.
    if (!Preferences::Has(x) || !Preferences::Has(y)) return std::nullopt;
    return Vector2(Preferences::Float(x), Preferences::Float(y));
}

// The layout holds for this run in any case, and the editor has to close.
void SaveOrWarn() {
    try {
        Preferences::Save();
    } catch (const engine::PreferencesError& error) {
        Log::Warning(std::string("ZELK: the places of the mobile controls could not be saved: ") + error.what());
    }
}

bool IsMovableControl(const SceneObject& object) {
    // CollectControls dereferences the Element unchecked, so it is required here.
    return object.Get<Element>() &&
           (object.Get<ZELK_UIController>() || object.Get<ZELK_UI_Joystick>() || object.Get<ZELK_UI_SteeringWheelController>());
}

ZELK_UI_MobileLayoutManager::Placement Capture(const Element& element) {
    return {element.anchorMin, element.anchorMax, element.position, element.pivot, element.sizeDelta};
}

void Restore(Element* element, const ZELK_UI_MobileLayoutManager::Placement& placement) {
    // Callers pass the get() of a reference unchecked, hence the test.
    if (!element) return;
    element->anchorMin = placement.anchorMin;
    element->anchorMax = placement.anchorMax;
    element->position = placement.anchoredPosition;
    element->pivot = placement.pivot;
    element->sizeDelta = placement.sizeDelta;
}

}

void ZELK_UI_MobileLayoutManager::OnCreate() {
    FindContainer();
    if (!controlsContainer) {
        Log::Warning("ZELK: '" + Host().name +
                     "' has no controls container assigned and none could be found. Mobile control layout editing is disabled.");
        return;
    }
    CollectControls();
    if (editorOverlay) editorOverlay->SetActive(false);
}

void ZELK_UI_MobileLayoutManager::FindContainer() {
    // An assigned container wins over the touch canvas.
    if (controlsContainer) return;
    const ZELK_MobileInputs* touch = ZELK_MobileInputs::Instance();
    if (touch && touch->mobileCanvas) controlsContainer = touch->mobileCanvas->Get<Element>();
}

void ZELK_UI_MobileLayoutManager::CollectControls() {
    const SceneObject& container = controlsContainer->Host();
    controls.clear();
    for (SceneObject* child : container.Children()) {
        if (!IsMovableControl(*child)) continue;
        // The first child of a name is kept. Later ones stay out of controls, so neither layout
        // nor edit mode touches them.
        if (std::ranges::find(controls, child->name, &ControlEntry::id) != controls.end()) {
            Log::Warning("ZELK: two mobile controls under '" + container.name + "' are both named '" + child->name +
                         "'. Layout is stored per name, so they would share one saved position. Rename one of them.");
            continue;
        }
        Element& element = *child->Get<Element>();
        // Taken before any layout is applied, so factory holds the authored placement.
        controls.push_back({.rect = &element, .id = child->name, .factory = Capture(element)});
    }
    if (controls.empty())
        Log::Warning("ZELK: '" + Host().name + "' found no movable mobile controls under '" + container.name +
                     "'. Movable controls must be direct children carrying ZELK_UIController, ZELK_UI_Joystick, or "
                     "ZELK_UI_SteeringWheelController.");
}

void ZELK_UI_MobileLayoutManager::OnStart() {
    if (!controlsContainer) return;
    // Has to come before LoadLayout, because it may move saved places to the keys of the other
    // shape.
    AssignOldLayout();
    LoadLayout();
    // Keeps the first OnFrame from loading the same layout again.
    lastContainerSize = controlsContainer->Size();
}

void ZELK_UI_MobileLayoutManager::OnFrame() {
    if (!controlsContainer) return;
    if (editing && ZELKSceneManager().activePlayerVehicle != editedVehicle) {
        // FreezeVehicle overwrites editedVehicle, so the former vehicle must be released first or
        // it would stay held.
        ReleaseVehicle();
        FreezeVehicle();
    }

    const Vector2 size = controlsContainer->Size();
    if (engine::NearlyEqual(size, lastContainerSize)) return;
    lastContainerSize = size;
    // A turned screen arrives here as well: LoadLayout asks for the prefix anew and takes the
    // places of the new shape.
    LoadLayout();
}

void ZELK_UI_MobileLayoutManager::OnDisable() { EndEdit(); }

// Places

bool ZELK_UI_MobileLayoutManager::ContainerIsMeasurable() const {
    // Places are shares of the container's size and mean nothing without one. Callers then leave
    // the controls and what is saved alone.
    return controlsContainer && controlsContainer->Size().x > 0 && controlsContainer->Size().y > 0;
}

Vector2 ZELK_UI_MobileLayoutManager::NormalizedPoint(Vector2 point) const {
    const Rectangle area = controlsContainer->Area();
    // With an area from x = -400 and 800 wide, point 200 gives (200 + 400) / 800 = 0.75. An axis
    // without extent yields the middle instead of a division by zero.
    return {area.width > 0 ? (point.x - area.x) / area.width : 0.5f, area.height > 0 ? (point.y - area.y) / area.height : 0.5f};
}

Vector2 ZELK_UI_MobileLayoutManager::GetNormalized(const Element& control) const {
    return controlsContainer ? NormalizedPoint(control.LocalPosition()) : Vector2(0.5f);
}

Vector2 ZELK_UI_MobileLayoutManager::ClampNormalized(const Element& control, Vector2 place) const {
    return ClampNormalized(control, place, controlsContainer->Size());
}

// A control that does not fit is centred between its two limits.
Vector2 ZELK_UI_MobileLayoutManager::ClampNormalized(const Element& control, Vector2 place, Vector2 container) const {
    // A mirrored control has a negative scale, but its size must stay positive for the limits
    // below.
    const Vector2 size = control.Size() * glm::abs(Vector2(control.Host().LocalScale()));
    for (int axis = 0; axis < 2; ++axis) {
        if (container[axis] <= 0) continue;
        // The pivot divides the size between the two sides. A control 100 wide with pivot 0.5 and
        // padding 12 in a container of 800 gets low = 62 / 800 = 0.0775 and high = 0.9225. Low
        // exceeds high once the control and both paddings need more than the container has.
        const float low = (size[axis] * control.pivot[axis] + edgePadding) / container[axis];
        const float high = 1 - (size[axis] * (1 - control.pivot[axis]) + edgePadding) / container[axis];
        place[axis] = low > high ? (low + high) / 2 : engine::Clamp(place[axis], low, high);
    }
    return place;
}

Vector2 ZELK_UI_MobileLayoutManager::AnchorForNormalized(Vector2 place) {
    // Each axis is split into thirds: 0.2 hangs on the left or bottom edge, 0.5 on the middle, 0.9
    // on the right or top edge.
    const auto anchor = [](float x) { return x < 1 / 3.0f ? 0 : x > 2 / 3.0f ? 1 : 0.5f; };
    return {anchor(place.x), anchor(place.y)};
}

// A control keeps its distance to the nearest edge when the screen grows.
void ZELK_UI_MobileLayoutManager::ApplyNormalized(Element& control, Vector2 place) {
    // Tells the next LoadLayout that the authored placements have to be restored first.
    arranged = true;
    place = ClampNormalized(control, place);
    const Vector2 anchor = AnchorForNormalized(place);
    // The size is read before the anchors meet in one point, so a control stretched between two
    // anchors keeps the size it has now.
    control.sizeDelta = control.Size();
    control.anchorMin = control.anchorMax = anchor;
    // The offset is in units from the anchor. Place 0.9 in a container of 800 gives anchor 1 and
    // -80, which is still 80 from the right edge when the container grows to 1000.
    control.position = controlsContainer->Size() * (place - anchor);
}

void ZELK_UI_MobileLayoutManager::DragTo(Element& control, Vector2 point) {
    if (!ContainerIsMeasurable()) return;
    arranged = true;
    const Vector2 place = ClampNormalized(control, NormalizedPoint(point));
    // Anchors stay as they are during a drag, so the offset counts from the pivot's share of the
    // way between them. With anchors 0 and 1, pivot 0.5 and a container of 800, place 0.75 gives
    // 800 * (0.75 - 0.5) = 200.
    control.position = controlsContainer->Size() * (place - (control.anchorMin + control.pivot * (control.anchorMax - control.anchorMin)));
}

void ZELK_UI_MobileLayoutManager::CommitDrag(Element& control) {
    if (!ContainerIsMeasurable()) return;
    // Reads back where DragTo left the control and hangs it on the anchor nearest to its new
    // place.
    ApplyNormalized(control, GetNormalized(control));
    NoteLayout();
}

// What is remembered

void ZELK_UI_MobileLayoutManager::SaveLayout() {
    NoteLayout();
    SaveNoted();
}

void ZELK_UI_MobileLayoutManager::NoteLayout() {
    if (!ContainerIsMeasurable()) return;
    // Notes each control that still exists, not just the one that moved, under the shape the
    // screen has now.
    for (ControlEntry& control : controls)
        if (const Element* element = control.rect.get()) control.noted[Prefix()] = GetNormalized(*element);
}

void ZELK_UI_MobileLayoutManager::SaveNoted() {
    // The exchange empties the notes, so they are written once and LoadLayout reads Preferences
    // from then on.
    for (ControlEntry& control : controls)
        for (const auto& [prefix, place] : std::exchange(control.noted, {})) {
            Preferences::SetFloat(KeyX(prefix, control.id), place.x);
            Preferences::SetFloat(KeyY(prefix, control.id), place.y);
            // Written only along with a place, so a shape without notes gets no version from here.
            Preferences::SetInt(VersionKey(prefix), LayoutVersion);
            // Marks the places as kept apart by shape, which makes AssignOldLayout leave them
            // alone.
            Preferences::SetInt(shapesKey, 1);
        }
    // Runs even with nothing noted, so that removals made just before are saved too.
    SaveOrWarn();
}

void ZELK_UI_MobileLayoutManager::LoadLayout() {
    if (!ContainerIsMeasurable()) return;
    // A control without a place for this shape would otherwise keep the one of the other shape.
    // Stretched controls also get their authored anchors back before ApplyNormalized measures
    // them. The flag is lowered here and raised again by the first place applied.
    if (std::exchange(arranged, false))
        for (const ControlEntry& control : controls) Restore(control.rect.get(), control.factory);

    const std::string& prefix = Prefix();
    const bool saved = Preferences::Has(VersionKey(prefix));
    if (saved && Preferences::Int(VersionKey(prefix)) != LayoutVersion) {
        Log::Warning("ZELK: the saved places of the mobile controls are of another version. The controls are back where they were made.");
        // Drops the places of the present shape only; those of the other are checked when the
        // screen turns.
        return ClearSaved();
    }
    for (const ControlEntry& control : controls) {
        std::optional<Vector2> place;
        if (saved) place = SavedPlace(prefix, control.id);
        // A noted place is newer than the saved one and wins, so edits outlast a turn of the
        // screen before they are saved.
        if (const auto noted = control.noted.find(prefix); noted != control.noted.end()) place = noted->second;
        if (Element* element = control.rect.get(); element && place) ApplyNormalized(*element, *place);
    }
}

// A layout of an older build belongs to the shape of screen on which its controls have the most room.
void ZELK_UI_MobileLayoutManager::AssignOldLayout() {
    // Only a layout of the current version under the lying prefix, saved without the shapes mark,
    // is looked at.
    if (!ContainerIsMeasurable() || Preferences::Int(VersionKey(prefPrefix)) != LayoutVersion || Preferences::Has(shapesKey)) return;
    // The farthest that clamping to such a container would push a saved place, as a share of its
    // size; 0 when all of them fit.
    const auto lackOfRoom = [this](Vector2 container) {
        float most = 0;
        for (const ControlEntry& control : controls)
            if (const std::optional<Vector2> place = SavedPlace(prefPrefix, control.id); place && control.rect)
                most = std::max(most, glm::distance(*place, ClampNormalized(*control.rect, *place, container)));
        return most;
    };
    // The other shape is taken as this container with its sides swapped. An upright one of 450 by
    // 800 first lands in lying, and the swap below makes lying 800 by 450.
    Vector2 lying = controlsContainer->Size(), upright(lying.y, lying.x);
    if (Prefix() == uprightPrefix) std::swap(lying, upright);
    // Set before the decision, so the layout is marked also when it stays where it is. On a tie it
    // stays with the lying shape.
    Preferences::SetInt(shapesKey, 1);
    if (lackOfRoom(lying) <= lackOfRoom(upright)) return;

    // The places are read into the notes before their old keys go, and SaveNoted then writes them
    // under the upright prefix with a version.
    for (ControlEntry& control : controls)
        if (const std::optional<Vector2> place = SavedPlace(prefPrefix, control.id)) control.noted[uprightPrefix] = *place;
    RemoveSaved(prefPrefix);
    SaveNoted();
}

void ZELK_UI_MobileLayoutManager::ClearSaved() {
    // Nothing moves on the screen; only what is stored for the present shape goes.
    RemoveSaved(Prefix());
    SaveOrWarn();
}

void ZELK_UI_MobileLayoutManager::RemoveSaved(const std::string& prefix) {
    for (const ControlEntry& control : controls) {
        Preferences::Remove(KeyX(prefix, control.id));
        Preferences::Remove(KeyY(prefix, control.id));
    }
    // Without its version key LoadLayout takes the shape as not saved, whatever other keys remain.
    Preferences::Remove(VersionKey(prefix));
}

void ZELK_UI_MobileLayoutManager::RestoreDefaults() {
    for (ControlEntry& control : controls) {
        Restore(control.rect.get(), control.factory);
        // A note left here would be saved again at the end of edit mode.
        control.noted.erase(Prefix());
    }
    // The removal is saved at once, so CancelEditMode does not bring this shape's former places
    // back.
    ClearSaved();
}

// Edit mode

void ZELK_UI_MobileLayoutManager::EnterEditMode() {
    if (editing || !controlsContainer || controls.empty()) return;
    if (!ActiveAndEnabled())
        return Log::Warning("ZELK: cannot open the mobile control layout editor while '" + Host().name + "' is inactive or disabled.");

    editing = IsAnyEditing = true;
    controlsContainer->Host().SetActive(true);
    FreezeVehicle();

    ZELK_MobileInputs* touch = ZELK_MobileInputs::Instance();
    if (touch) {
        // Cleared before it is suspended, so that an input held at this moment does not stay on.
        touch->ClearInputs();
        Suspend(touch);
    }
    for (ControlEntry& control : controls) {
        Element* element = control.rect.get();
        if (!element) continue;
        // Recorded before the control is switched on, for EndEdit to put back.
        control.activeAtEntry = element->Host().Active();
        element->Host().SetActive(true);
        MakeDraggable(*element);
    }
    // Has to follow the loop, which switches the controls on and would override what this call
    // shows or hides.
    if (touch) touch->ShowSteeringControls();

    for (const engine::Ref<SceneObject>& object : hideWhileEditing)
        if (object) {
            // The earlier state is kept so that an object already hidden stays hidden after
            // editing.
            hidden.push_back({object, object->Active()});
            object->SetActive(false);
        }
    if (editorOverlay) editorOverlay->SetActive(true);
}

void ZELK_UI_MobileLayoutManager::ToggleEditMode() { editing ? ExitEditMode() : EnterEditMode(); }

void ZELK_UI_MobileLayoutManager::CancelEditMode() {
    if (!editing) return;
    // Comes before the notes are cleared, so a drag that ends here leaves none behind. EndEdit
    // then finds nothing to write.
    LetGoOfControls();
    for (ControlEntry& control : controls) control.noted.clear();
    LoadLayout();
    EndEdit();
}

// A finger may still hold one when the editor closes.
void ZELK_UI_MobileLayoutManager::LetGoOfControls() {
    for (const auto& dragger : draggers)
        if (dragger) dragger->LetGo();
}

void ZELK_UI_MobileLayoutManager::EndEdit() {
    // OnDisable calls this outside edit mode too, and nothing may be restored then.
    if (!editing) return;
    // Comes before SaveNoted, so that a place noted as a finger lets go is saved with the rest.
    LetGoOfControls();
    editing = IsAnyEditing = false;
    SaveNoted();

    // The draggers stay on their objects and in the list for the next time, unlike the suspended
    // and hidden entries.
    for (const auto& dragger : draggers)
        if (dragger) dragger->SetEnabled(false);
    for (const auto& component : suspended)
        if (component) component->SetEnabled(true);
    suspended.clear();

    for (const ControlEntry& control : controls)
        if (control.rect) control.rect->Host().SetActive(control.activeAtEntry);
    for (const HiddenObject& other : hidden)
        if (other.object) other.object->SetActive(other.wasActive);
    hidden.clear();
    if (editorOverlay) editorOverlay->SetActive(false);
    ReleaseVehicle();
}

void ZELK_UI_MobileLayoutManager::FreezeVehicle() {
    // Remembered because the player may change vehicles, and the release must go to the one that
    // was held.
    editedVehicle = ZELKSceneManager().activePlayerVehicle;
    if (editedVehicle) editedVehicle->HoldControl();
}

void ZELK_UI_MobileLayoutManager::ReleaseVehicle() {
    if (editedVehicle) editedVehicle->ReleaseControl();
    editedVehicle = nullptr;
}

// The control no longer answers to fingers as it does while driving, only to drags.
void ZELK_UI_MobileLayoutManager::MakeDraggable(Element& control) {
    SceneObject& object = control.Host();
    Suspend(object.Get<ZELK_UIController>());
    Suspend(object.Get<ZELK_UI_Joystick>());
    Suspend(object.Get<ZELK_UI_SteeringWheelController>());
    Suspend(object.Get<engine::PointerTrigger>());

    ZELK_UI_DraggableControl* dragger = object.Get<ZELK_UI_DraggableControl>();
    // Added on the first edit and reused later, which is why the list is searched before it is
    // added there.
    if (!dragger) dragger = &object.Add<ZELK_UI_DraggableControl>();
    dragger->Initialize(*this);
    dragger->SetEnabled(true);
    if (std::find(draggers.begin(), draggers.end(), dragger) == draggers.end()) draggers.push_back(dragger);
}

void ZELK_UI_MobileLayoutManager::Suspend(engine::Component* component) {
    // A component that was already disabled is not listed, so EndEdit does not switch it on.
    if (!component || !component->Enabled()) return;
    component->SetEnabled(false);
    suspended.push_back(component);
}
