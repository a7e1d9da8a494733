#include "engine/ui/TextField.h"

#include <SDL.h>

#include <algorithm>

#include "engine/ui/Text.h"

namespace engine {

namespace {

bool Continues(char byte) { return (byte & 0xC0) == 0x80; }  // a character of several bytes

std::size_t Before(const std::string& text, std::size_t place) {
    while (place > 0 && Continues(text[--place])) {
    }
    return place;
}

std::size_t After(const std::string& text, std::size_t place) {
    while (place < text.size() && Continues(text[++place])) {
    }
    return place;
}

void ShowPhoneKeyboard(bool shown) {
    if (!SDL_WasInit(SDL_INIT_VIDEO) || !SDL_HasScreenKeyboardSupport()) return;
    shown ? SDL_StartTextInput() : SDL_StopTextInput();
}

}

void TextField::Set(std::string_view newValue) {
    if (value == newValue) return;
    SetSilently(newValue);
    changed.Raise(value);
}

void TextField::SetSilently(std::string_view newValue) {
    value = newValue;
    *caret = value.size();
    Show();
}

void TextField::Show() {
    if (placeholder) placeholder->SetEnabled(value.empty());
    if (!text) return;
    text->style.tags = false;  // what the player types is never hidden
    text->style.wrap = false;
    text->Set(value);
    const auto characters =
        std::count_if(value.begin(), value.begin() + static_cast<std::ptrdiff_t>(*caret), [](char byte) { return !Continues(byte); });
    text->ShowCaret(*focused ? static_cast<int>(characters) : -1);
}

void TextField::Replace(std::size_t begin, std::size_t end, std::string_view with) {
    if (begin == end && with.empty()) return;
    value.replace(begin, end - begin, with);
    *caret = begin + with.size();
    Show();
    changed.Raise(value);
}

void TextField::Type(std::string_view typed) {
    if (!*focused) return;
    std::string line(typed);
    std::erase_if(line, [](char byte) { return static_cast<unsigned char>(byte) < ' '; });
    Replace(*caret, *caret, line);
}

void TextField::Press(std::string_view key) {
    if (!*focused) return;
    if (key == "enter" || key == "numpadEnter" || key == "escape") return EndEditing();
    if (key == "backspace") return Replace(Before(value, *caret), *caret, {});
    if (key == "delete") return Replace(*caret, After(value, *caret), {});
    if (key == "leftArrow") *caret = Before(value, *caret);
    else if (key == "rightArrow") *caret = After(value, *caret);
    else if (key == "home") *caret = 0;
    else if (key == "end") *caret = value.size();
    else return;
    Show();
}

void TextField::BeginEditing() {
    if (*focused || !ActiveAndEnabled() || !CanInteract()) return;
    *focused = true;
    *caret = value.size();
    Show();
    ShowPhoneKeyboard(true);
}

void TextField::EndEditing() {
    if (!*focused) return;
    *focused = false;
    Show();
    ShowPhoneKeyboard(false);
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
