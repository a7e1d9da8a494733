#include "engine/ui/TextField.h"

#include "engine/ui/Text.h"

namespace engine {

void TextField::Set(std::string_view newValue) {
    if (value == newValue) return;
    SetSilently(newValue);
    changed.Raise(value);
}

void TextField::SetSilently(std::string_view newValue) {
    value = newValue;
    editor->Place(value.size());
    Show();
}

void TextField::Show() {
    if (placeholder) placeholder->SetEnabled(value.empty());
    if (!text) return;
    text->style.tags = false;  // what the player types is never hidden
    text->style.wrap = false;
    text->Set(value);
    text->ShowCaret(*focused ? LineEditor::CharactersBefore(value, editor->caret) : -1);
}

void TextField::ShowEdited(bool changedValue) {
    Show();
    if (changedValue) changed.Raise(value);
}

void TextField::Type(std::string_view typed) {
    if (*focused) ShowEdited(editor->Type(value, typed));
}

void TextField::Press(std::string_view key) {
    if (!*focused) return;
    if (key == "enter" || key == "numpadEnter" || key == "escape") return EndEditing();
    ShowEdited(editor->Press(value, key));
}

void TextField::BeginEditing() {
    if (*focused || !ActiveAndEnabled() || !CanInteract()) return;
    *focused = true;
    editor->Place(value.size());
    Show();
}

void TextField::EndEditing() {
    if (!*focused) return;
    *focused = false;
    Show();
}

void TextField::OnStart() { Show(); }
void TextField::OnSelect() { BeginEditing(); }
void TextField::OnDeselect() { EndEditing(); }

void TextField::OnDisable() {
    Control::OnDisable();
    EndEditing();
}

void TextField::OnPointerClick(PointerEvent& event) {
    if (Answers(event)) BeginEditing();
}

}
