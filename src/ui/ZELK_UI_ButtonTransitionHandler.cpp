/*
 * Turns pointer, selection and interactability changes into a target scale and label colours, then
 * eases towards them. Event methods only set flags and call Evaluate, which registers the handler
 * with its owner if there is anything to move. The owner then calls Tick until the handler has
 * settled. Initialize must come first, as it supplies the owner, the control and the resting scale
 * and colours.
 */
#include "ui/ZELK_UI_ButtonTransitionHandler.h"

#include <algorithm>
#include <cmath>

#include "engine/ui/Button.h"
#include "engine/ui/CanvasInput.h"
#include "engine/ui/Toggle.h"
#include "ui/Widgets.h"
#include "ui/ZELK_UI_ButtonTransition.h"

using namespace engine;
using Handler = ZELK_UI_ButtonTransitionHandler;

namespace {

// Easing alone only approaches its goal; within these distances the value is set to the goal, so
// that the handler can settle and leave the owner's list.
constexpr float kScaleSnap = 0.0005f, kColorSnap = 0.002f;
constexpr float kTimeConstant = 0.35f;  // share of the duration

bool Near(Color a, Color b) { return glm::all(glm::lessThanEqual(glm::abs(a - b), Color{kColorSnap})); }
bool Primary(const PointerEvent& event) { return event.button == PointerEvent::Button::Primary; }

}

void Handler::Initialize(ZELK_UI_ButtonTransition& newOwner, Control& newSelectable) {
    owner = &newOwner;
    selectable = &newSelectable;
    // The scale found here counts as the resting one, and later multipliers apply to it rather
    // than to the current scale.
    baseScale = Host().LocalScale();
    currentMultiplier = targetMultiplier = 1;
    lastInteractable = Interactable();
    CollectLabels();
    Evaluate();
}

// Labels of nested controls stay with their own.
void Handler::CollectLabels() {
    labels.clear();
    Host().Each<Text>(
        [this](Text& text) {
            if (selectable->target.get() != &text && selectable == text.Host().FindAbove<Control>())
                labels.push_back({&text, text.color, text.color});
        },
        Inactive::Include);
}

void Handler::ResampleLabelColors() {
    // The colour a label shows at this moment becomes its resting colour, including any tint still
    // on it.
    for (Label& label : labels)
        if (label.text) label.base = label.current = label.text->color;
}

bool Handler::Interactable() const { return selectable && selectable->CanInteract(); }

void Handler::WatchInteractable() {
    if (!ActiveAndEnabled() || !selectable || Interactable() == lastInteractable) return;
    lastInteractable = !lastInteractable;
    // A control that goes out of use forgets the pointer but keeps its selection. Once usable
    // again, it needs a new enter event to look hovered.
    if (!lastInteractable) hovering = pressing = false;
    Evaluate();
}

void Handler::Evaluate() {
    const bool answers = owner && Interactable();
    // A press outranks hover and selection: with the default settings, a control both hovered and
    // pressed goes to 0.97, not 1.02.
    targetMultiplier = answers && pressing ? owner->pressScale : answers && (hovering || selected) ? owner->hoverScale : 1;
    // One already registered needs no second entry, because Tick reads the new target anyway.
    if (!owner || registered || Settled()) return;
    registered = true;
    owner->Register(*this);
}

bool Handler::Settled() const {
    return NearlyEqual(currentMultiplier, targetMultiplier) && std::ranges::all_of(labels, [this](const Label& label) {
               return !label.text || Near(label.current, ResolveLabelColor(label.base));
           });
}

Color Handler::ResolveLabelColor(Color base) const {
    if (!owner || !owner->tintLabels) return base;
    // Only the alpha changes: with the default factor, a label at 0.8 dims to 0.36.
    if (selectable && !Interactable()) return {Vector3(base), base.a * (owner->dimLabelsWhenDisabled ? owner->disabledLabelAlpha : 1)};
    if (!pressing && !hovering && !selected) return base;
    // The clamp keeps channels in range: 0.9 times 1.3 would be 1.17 and becomes 1. White
    // therefore gets no brighter on hover.
    if (owner->labelTintMode == ZELK_UI_ButtonTransition::LabelTintMode::Brightness)
        return {glm::clamp(Vector3(base) * (pressing ? owner->pressLabelBrightness : owner->hoverLabelBrightness), 0.0f, 1.0f), base.a};
    const Color blended =
        pressing ? Mix(base, owner->pressLabelColor, owner->pressLabelBlend) : Mix(base, owner->hoverLabelColor, owner->hoverLabelBlend);
    return {Vector3(blended), base.a};
}

bool Handler::Tick(float deltaTime) {
    // Returning false drops it from the owner's list, so the flag is cleared too and a later
    // Evaluate can register again.
    if (!owner || !ActiveAndEnabled()) return registered = false;
    // The exponential makes the pace independent of the frame rate. With a duration of 0.08 s the
    // time constant is 0.028 s: a frame of 1/60 s covers about 45% of the gap, and 0.08 s about
    // 94%. The lower bound prevents division by zero when the duration is 0.
    const float share = 1 - std::exp(-deltaTime / std::max(kTimeConstant * owner->duration, 0.0001f));
    currentMultiplier = Mix(currentMultiplier, targetMultiplier, share);
    if (std::abs(currentMultiplier - targetMultiplier) < kScaleSnap) currentMultiplier = targetMultiplier;
    for (Label& label : labels) {
        const Color goal = ResolveLabelColor(label.base);
        label.current = Mix(label.current, goal, share);
        if (Near(label.current, goal)) label.current = goal;
    }
    Apply();
    if (Settled()) registered = false;
    return registered;
}

void Handler::Apply() {
    Host().SetLocalScale(baseScale * currentMultiplier);
    for (const Label& label : labels) widgets::Paint(label.text, label.current);
}

void Handler::SnapToCurrentState() {
    if (!owner) return;
    currentMultiplier = targetMultiplier;
    for (Label& label : labels) label.current = ResolveLabelColor(label.base);
    Apply();
}

void Handler::ForceSettle() {
    // The owner's list is left untouched, so the callers remove the entry themselves.
    hovering = pressing = selected = registered = false;
    currentMultiplier = targetMultiplier = 1;
    for (Label& label : labels) label.current = label.base;
    Apply();
}

void Handler::OnEnable() {
    // Changes are not watched while disabled, so the state is read afresh and its look applied
    // without easing.
    lastInteractable = Interactable();
    SnapToCurrentState();
    Evaluate();
}

void Handler::OnDisable() {
    if (owner) owner->Unregister(*this);
    ForceSettle();
}

void Handler::OnPointerEnter(PointerEvent&) {
    hovering = true;
    Evaluate();
}

void Handler::OnPointerExit(PointerEvent&) {
    // Leaving also ends a press, so dragging off the control releases its pressed look.
    hovering = pressing = false;
    Evaluate();
}

void Handler::OnPointerDown(PointerEvent& event) {
    if (!Primary(event)) return;
    pressing = true;
    Evaluate();
}

void Handler::OnPointerUp(PointerEvent& event) {
    if (!Primary(event)) return;
    pressing = false;
    Evaluate();
}

// A key keeps the selection: it has nothing else to point with.
void Handler::OnPointerClick(PointerEvent& event) {
    if (!owner || !owner->deselectOnPointerClick || !Primary(event) || event.byKey) return;
    CanvasInput* input = CanvasInput::Current();
    if (input && input->Selected() == &Host() && (Host().Get<Button>() || Host().Get<Toggle>())) input->Select(nullptr);
}

void Handler::OnSelect() {
    selected = true;
    Evaluate();
}

void Handler::OnDeselect() {
    selected = false;
    Evaluate();
}
