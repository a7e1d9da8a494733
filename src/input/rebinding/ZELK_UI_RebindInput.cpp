/*
 * Asks the player for a new control and keeps the row's text in step with the binding.
 * StartInteractiveRebind picks the binding, or the first part of a composite; Ask disables the
 * action and starts a Rebinding, whose callbacks store the path or note a conflict. OnAnswer then
 * finishes, or goes through AskAgain to repeat the question or move on to the next part. All rows
 * share one static reference to the row that is asking, so a new question first cancels the open
 * one. Finish undoes what Ask has set up.
 */
#include "input/rebinding/ZELK_UI_RebindInput.h"

#include <utility>

#include "engine/core/Log.h"
#include "engine/input/InputActions.h"
#include "engine/input/Rebinding.h"
#include "engine/ui/Text.h"
#include "input/ZELK_InputActions.h"
#include "input/rebinding/ZELK_BindingRules.h"

using engine::InputAction;
using engine::InputActions;
using engine::InputBinding;
using engine::Rebinding;

namespace {

using Kind = InputBinding::Kind;

constexpr std::string_view kGamepad = "<Gamepad>";

// Accepts an index one past the last binding, so callers can step from part to part until the
// answer is no.
bool IsPart(const InputAction& action, int binding) {
    return binding < std::ssize(action.Bindings()) && action.Bindings()[binding].kind == Kind::Part;
}

bool IsHead(const InputBinding& binding) { return binding.kind == Kind::AxisHead || binding.kind == Kind::VectorHead; }

}

void ZELK_UI_RebindInput::OnEnable() {
    InputActions::bindingsChanged.Add(*this, &ZELK_UI_RebindInput::OnBindingsChanged);
    UpdateActionLabel();
    UpdateBindingDisplay();
}

void ZELK_UI_RebindInput::OnDisable() {
    InputActions::bindingsChanged.Remove(*this, &ZELK_UI_RebindInput::OnBindingsChanged);
    // Otherwise an action that Ask has switched off would stay off after the row is hidden.
    CancelInteractiveRebind();
}

InputAction* ZELK_UI_RebindInput::FindAction() const {
    const auto asset = ZELK_InputActions::Instance();
    return asset && asset->inputActions ? asset->inputActions->Find(action) : nullptr;
}

ZELK_UI_RebindInput::Target ZELK_UI_RebindInput::FindBinding() const {
    InputAction* found = FindAction();
    if (!found || bindingId.empty()) return {};
    const InputBinding* wanted = found->Map().Owner().FindBinding(bindingId);
    // Compares addresses because FindBinding searches the whole asset: an id that belongs to
    // another action matches nothing here. The index is what the override calls need.
    for (int i = 0; i < std::ssize(found->Bindings()); ++i)
        if (&found->Bindings()[i] == wanted) return {found, i};
    return {};
}

ZELK_UI_RebindInput::Target ZELK_UI_RebindInput::Resolve() const {
    const Target target = FindBinding();
    // Silent when the action itself is missing or no id is set; only an id that does not fit the
    // action is logged.
    if (!target && FindAction() && !bindingId.empty())
        engine::Log::Error("Cannot find binding with ID '" + bindingId + "' on '" + action + "'");
    return target;
}

// What the row shows

void ZELK_UI_RebindInput::UpdateActionLabel() {
    if (!actionLabel) return;
    const InputAction* found = FindAction();
    actionLabel->Set(!displayName.empty() ? displayName : found ? found->title : "");
}

void ZELK_UI_RebindInput::UpdateBindingDisplay() {
    if (*question && !rebindPrompt) return;  // the text of the binding shows the prompt
    std::string text, deviceLayout, controlPath;
    if (const Target target = FindBinding()) text = target.action->DisplayText(target.binding, &deviceLayout, &controlPath);
    if (bindingText) bindingText->Set(text);
    // Raised even when no binding is found, then with three empty texts, so listeners don't keep
    // showing the old control.
    updateBindingUIEvent.Raise(*this, text, deviceLayout, controlPath);
}

void ZELK_UI_RebindInput::OnBindingsChanged(const InputActions&, const InputAction* changed) {
    // A null action means that the change is not tied to one action, so the row refreshes in any
    // case.
    if (!changed || changed == FindAction()) UpdateBindingDisplay();
}

void ZELK_UI_RebindInput::ResetToDefault() {
    const Target target = Resolve();
    if (!target) return;
    // The overrides of a composite sit on its parts. For a head at 2 with parts at 3 to 6, this
    // clears 3, 4, 5 and 6 and stops at 7.
    if (IsHead(target.action->Bindings()[target.binding]))
        for (int part = target.binding + 1; IsPart(*target.action, part); ++part) target.action->ClearOverride(part);
    else target.action->ClearOverride(target.binding);
    UpdateBindingDisplay();
}

// Asking the player

void ZELK_UI_RebindInput::StartInteractiveRebind() {
    const Target target = Resolve();
    if (!target) return;
    if (!IsHead(target.action->Bindings()[target.binding])) Ask(target, false, {});
    else if (IsPart(*target.action, target.binding + 1)) Ask({target.action, target.binding + 1}, true, {});
}

void ZELK_UI_RebindInput::Ask(Target target, bool allParts, const std::string& issue) {
    if (rebindingRow) rebindingRow->CancelInteractiveRebind();
    // Cancelling raises stopRebindEvent, and a listener may open another question there; this row
    // then gives way to it.
    if (rebindingRow || !ActiveAndEnabled()) return;

    // Must be read before the action is disabled. AskAgain calls Finish first for the same reason:
    // otherwise the next question would read false here and the action would stay off.
    actionWasEnabled = target.action->Enabled();
    target.action->SetEnabled(false);
    rebindingRow = this;
    // AskAgain passes its own copy of the text as issue, so clearing the member does not empty the
    // prompt.
    conflict.clear();

    const auto asked = std::make_shared<Rebinding>(*target.action, target.binding);
    *question = asked;
    asked->devicePath = ZELK_BindingRules::DevicePathOf(*target.action, target.binding);
    if (cancelWithEscape) asked->cancelPath = asked->devicePath == kGamepad ? "<Gamepad>/start" : "<Keyboard>/escape";
    if (ZELK_BindingRules::IsGamepadStickDirection(target.action->Bindings()[target.binding])) asked->controlLayout = "Button";
    // A refused path leaves the binding unchanged, and the text in conflict makes OnAnswer ask
    // again.
    asked->onApply = [this, target](Rebinding& rebinding, const std::string& chosen) {
        const std::string path = ZELK_BindingRules::PreserveDevicePath(chosen, rebinding.devicePath);
        conflict = ZELK_BindingRules::FindBindingConflict(*target.action, target.binding, path);
        if (conflict.empty()) target.action->OverridePath(target.binding, path);
    };
    asked->onComplete = [this, target, allParts](Rebinding&) { OnAnswer(target, allParts); };
    asked->onCancel = [this](Rebinding&) { Finish(); };

    if (rebindOverlay) rebindOverlay->SetActive(true);
    ShowPrompt(target, issue);
    startRebindEvent.Raise(*this, *asked);
    // Listeners of startRebindEvent may have cancelled this question or hidden the row, so it
    // starts only if it is still the current one.
    if (*question == asked && ActiveAndEnabled()) asked->Start();
}

void ZELK_UI_RebindInput::OnAnswer(Target target, bool allParts) {
    // The conflict comes first, so a refused part is asked again and not skipped. With parts at 3
    // to 6, accepted answers lead on to 4, 5 and 6, and after 6 the question is finished.
    if (!conflict.empty()) {
        ShowPrompt(target, conflict);
        StartRoutine(AskAgain(target, allParts, conflict));
    } else if (allParts && IsPart(*target.action, target.binding + 1)) {
        StartRoutine(AskAgain({target.action, target.binding + 1}, true, {}));
    } else {
        Finish();
    }
}

// One frame later, so that one press answers only one question.
engine::Routine ZELK_UI_RebindInput::AskAgain(Target target, bool allParts, std::string issue) {
    // Holding the old question keeps its address from being reused, so the comparison after the
    // wait is reliable. It differs if the question was cancelled or replaced in that frame.
    const std::shared_ptr<Rebinding> previous = *question;
    co_await engine::NextFrame();
    if (*question != previous) co_return;
    Finish();
    if (!rebindingRow) Ask(target, allParts, issue);
}

void ZELK_UI_RebindInput::CancelInteractiveRebind() {
    if (!*question) return;
    // A question that has not started yet, or that was answered and is waiting in AskAgain, is
    // closed directly. A running one gets to Finish through onCancel.
    if ((*question)->Progress() == Rebinding::State::Started) (*question)->Cancel();
    else Finish();
}

void ZELK_UI_RebindInput::Finish() {
    // Emptying the member first makes a second call harmless and lets UpdateBindingDisplay show
    // the binding again. The local pointer keeps the object alive for the listeners below.
    const std::shared_ptr<Rebinding> finished = std::exchange(*question, nullptr);
    if (!finished) return;
    rebindingRow = nullptr;
    if (actionWasEnabled) finished->Action().SetEnabled(true);
    if (rebindOverlay) rebindOverlay->SetActive(false);
    stopRebindEvent.Raise(*this, *finished);
    UpdateBindingDisplay();
}

void ZELK_UI_RebindInput::ShowPrompt(Target target, const std::string& issue) {
    if (!rebindPrompt) {
        // Without a prompt the binding's own text carries the message. If an overlay is there and
        // nothing went wrong, the text stays as it is.
        if (bindingText && (!issue.empty() || !rebindOverlay)) bindingText->Set(issue.empty() ? "<Waiting...>" : issue);
        return;
    }
    const std::string device = ZELK_BindingRules::DevicePathOf(*target.action, target.binding);
    const InputBinding& binding = target.action->Bindings()[target.binding];

    // With the issue "In use" on a keyboard part named "Up", the text is "In use", a line break,
    // then "Up: Press a key to try again. Esc to cancel."
    std::string prompt = issue.empty() ? "" : issue + "\n";
    if (binding.kind == Kind::Part) prompt += binding.name + ": ";
    prompt += device == "<Keyboard>" ? "Press a key" : device == kGamepad ? "Use a gamepad control" : "Use an input control";
    prompt += issue.empty() ? "." : " to try again.";
    if (cancelWithEscape) prompt += device == kGamepad ? " Start to cancel." : " Esc to cancel.";
    rebindPrompt->Set(prompt);
}
