#pragma once

#include <cstddef>
#include <string>
#include <string_view>

namespace engine {

// What typing and keys do to one line of text.
struct LineEditor {
    std::size_t caret = 0, anchor = 0;  // bytes before them; what lies between is selected

    void Place(std::size_t bytes) { caret = anchor = bytes; }
    bool Type(std::string& line, std::string_view typed);  // true when it changed the line, as the next one
    bool Press(std::string& line, std::string_view key);   // "backspace", "leftArrow"

    static std::size_t After(std::string_view line, std::size_t place);  // the next character
    static int CharactersBefore(std::string_view line, std::size_t place);

private:
    bool Replace(std::string& line, std::size_t begin, std::size_t end, std::string_view with);
};

}
