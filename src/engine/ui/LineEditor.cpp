#include "engine/ui/LineEditor.h"

#include <algorithm>

namespace engine {

namespace {

bool Continues(char byte) { return (byte & 0xC0) == 0x80; }  // a character of several bytes

std::size_t Before(std::string_view line, std::size_t place) {
    while (place > 0 && Continues(line[--place])) {
    }
    return place;
}

}

std::size_t LineEditor::After(std::string_view line, std::size_t place) {
    while (place < line.size() && ++place < line.size() && Continues(line[place])) {
    }
    return place;
}

int LineEditor::CharactersBefore(std::string_view line, std::size_t place) {
    return static_cast<int>(std::ranges::count_if(line.substr(0, place), [](char byte) { return !Continues(byte); }));
}

bool LineEditor::Replace(std::string& line, std::size_t begin, std::size_t end, std::string_view with) {
    if (begin == end && with.empty()) return false;
    line.replace(begin, end - begin, with);
    Place(begin + with.size());
    return true;
}

bool LineEditor::Type(std::string& line, std::string_view typed) {
    std::string printed(typed);
    std::erase_if(printed, [](char byte) { return static_cast<unsigned char>(byte) < ' '; });
    const auto [begin, end] = std::minmax({caret, anchor});
    return !printed.empty() && Replace(line, begin, end, printed);
}

bool LineEditor::Press(std::string& line, std::string_view key) {
    const auto [begin, end] = std::minmax({caret, anchor});
    const bool selected = begin != end;
    if (key == "backspace") return Replace(line, selected ? begin : Before(line, caret), end, {});
    if (key == "delete") return Replace(line, begin, selected ? end : After(line, caret), {});
    if (key == "leftArrow") Place(selected ? begin : Before(line, caret));
    else if (key == "rightArrow") Place(selected ? end : After(line, caret));
    else if (key == "home") Place(0);
    else if (key == "end") Place(line.size());
    return false;
}

}
