#pragma once

// What brings pointers to the replay's panel. The panel puts them on its widgets.

#include <optional>

#include "engine/core/Component.h"
#include "engine/core/Event.h"
#include "engine/core/SceneObject.h"
#include "engine/ui/PointerEvent.h"

namespace engine {
class Slider;
}
class ZELK_UI_ReplayPanel;

// The picture behind the widgets: a finger or the mouse turns the camera, two fingers or the wheel zoom.
class ZELK_UI_ReplayDragSurface : public engine::Component {
public:
    engine::Ref<ZELK_UI_ReplayPanel> panel;

    // The two fingers that it follows
    bool hasA = false, hasB = false;
    int pointerA = 0, pointerB = 0;
    engine::Vector2 positionA, positionB;  // pixels
    float pinchDistance = -1;              // pixels between them when last seen; -1: no pinch runs

    void OnPointerDown(engine::PointerEvent& event) override;
    void OnPointerUp(engine::PointerEvent& event) override;
    void OnDrag(engine::PointerEvent& event) override;
    void OnEndDrag(engine::PointerEvent&) override;
    void OnScroll(engine::PointerEvent& event) override;
    void OnDisable() override;

private:
    bool IsA(const engine::PointerEvent& event) const { return hasA && event.id == pointerA; }
    bool IsB(const engine::PointerEvent& event) const { return hasB && event.id == pointerB; }
    void TakeAsA(const engine::PointerEvent& event);
    void TakeAsB(const engine::PointerEvent& event);
    void ReplaceLostFinger(const engine::PointerEvent& event);
};

// Tells of a press on its object and of its end, once each. A press never outlives the object.
class ZELK_UI_ReplayScrubHandler : public engine::Component {
public:
    engine::Event<> onDown, onUp;

    bool IsPressed() const { return pressed; }
    void Release();

    void OnPointerDown(engine::PointerEvent&) override;
    void OnPointerUp(engine::PointerEvent&) override { Release(); }
    void OnDisable() override { Release(); }

private:
    bool pressed = false;
};

// A drag that begins on a marker scrubs the timeline, and is no click on the marker.
class ZELK_UI_ReplayMarkerDrag : public engine::Component {
public:
    engine::Ref<engine::Slider> timeline;

    void OnBeginDrag(engine::PointerEvent& event) override;
    void OnDrag(engine::PointerEvent& event) override;
    void OnEndDrag(engine::PointerEvent& event) override;
    void OnDisable() override;

private:
    std::optional<engine::PointerEvent> pointer;  // of the drag that runs
};

template <class Relay>
Relay& RelayOn(const engine::Component& widget) {  // the one that it has, else a new one
    Relay* const relay = widget.Host().Get<Relay>();
    return relay ? *relay : widget.Host().Add<Relay>();
}
