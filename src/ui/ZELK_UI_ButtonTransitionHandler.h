#pragma once

#include <vector>

#include "engine/core/Component.h"

namespace engine {
class Control;
class Text;
}
class ZELK_UI_ButtonTransition;

// Eases one control for the ZELK_UI_ButtonTransition of its canvas, which adds it.
class ZELK_UI_ButtonTransitionHandler : public engine::Component {
public:
    void Initialize(ZELK_UI_ButtonTransition& newOwner, engine::Control& newSelectable);
    void ResampleLabelColors();  // after somebody else has recoloured the labels
    void WatchInteractable();
    bool Tick(float deltaTime);  // true: still moving
    void ForceSettle();          // as if nothing had touched it
    void SnapToCurrentState();

    void OnEnable() override;
    void OnDisable() override;
    void OnPointerEnter(engine::PointerEvent&) override;
    void OnPointerExit(engine::PointerEvent&) override;
    void OnPointerDown(engine::PointerEvent& event) override;
    void OnPointerUp(engine::PointerEvent& event) override;
    void OnPointerClick(engine::PointerEvent& event) override;
    void OnSelect() override;
    void OnDeselect() override;

private:
    struct Label {
        engine::Ref<engine::Text> text;
        engine::Color base, current;
    };

    void CollectLabels();
    void Evaluate();
    bool Interactable() const;
    bool Settled() const;
    engine::Color ResolveLabelColor(engine::Color base) const;
    void Apply();

    engine::Ref<ZELK_UI_ButtonTransition> owner;
    engine::Ref<engine::Control> selectable;
    engine::Vector3 baseScale{1};
    std::vector<Label> labels;
    float currentMultiplier = 1, targetMultiplier = 1;  // of the scale
    bool hovering = false, pressing = false, selected = false;
    bool lastInteractable = true;
    bool registered = false;  // among the owner's moving ones
};
