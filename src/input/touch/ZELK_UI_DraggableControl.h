#pragma once

#include "engine/core/Component.h"
#include "engine/math/Vector.h"

class ZELK_UI_MobileLayoutManager;

// Makes a touch control follow the finger while its layout is edited.
class ZELK_UI_DraggableControl : public engine::Component {
public:
    void Initialize(ZELK_UI_MobileLayoutManager& editor);
    void LetGo();

    void OnBeginDrag(engine::PointerEvent& event) override;
    void OnDrag(engine::PointerEvent& event) override;
    void OnEndDrag(engine::PointerEvent& event) override;

private:
    bool Usable() const;
    bool Grabbed() const;
    bool FingerInContainer(const engine::PointerEvent& event, engine::Vector2& point) const;

    engine::Ref<ZELK_UI_MobileLayoutManager> manager;
    engine::Vector2 grabOffset;  // units, from the finger to the control's pivot
    engine::Vector2 grabbedIn;   // units, the container's size then
};
