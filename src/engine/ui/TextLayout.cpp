#include "engine/ui/TextLayout.h"

#include <algorithm>
#include <charconv>

#include "engine/ui/FontFace.h"
#include "engine/ui/Text.h"

namespace engine {

char32_t TakeCharacter(std::string_view& text) {
    const auto lead = static_cast<unsigned char>(text.front());
    const std::size_t length = lead < 0x80 ? 1 : lead >= 0xF0 && lead < 0xF8 ? 4 : lead >= 0xE0 ? 3 : lead >= 0xC2 ? 2 : 0;
    char32_t code = length == 1 ? lead : lead & (0x7F >> length);
    std::size_t read = 1;
    for (; read < length && read < text.size() && (text[read] & 0xC0) == 0x80; ++read) code = code << 6 | (text[read] & 0x3F);
    text.remove_prefix(read);
    return read == length && lead < 0xF8 ? code : U'\uFFFD';
}

namespace {

constexpr std::string_view kOpen = "<color=#", kClose = "</color>";

// Takes a colour tag off the text. Every other "<" is what the player shall read.
bool TakeTag(std::string_view& text, std::vector<std::int32_t>& colors) {
    if (text.starts_with(kClose)) {
        text.remove_prefix(kClose.size());
        if (colors.size() > 1) colors.pop_back();
        return true;
    }
    if (!text.starts_with(kOpen) || text.size() < kOpen.size() + 7 || text[kOpen.size() + 6] != '>') return false;
    std::int32_t color = 0;
    const char* begin = text.data() + kOpen.size();
    if (*begin == '-' || std::from_chars(begin, begin + 6, color, 16).ptr != begin + 6) return false;
    colors.push_back(color);
    text.remove_prefix(kOpen.size() + 7);
    return true;
}

}

void TextLayout::Read(std::string_view text, const TextStyle& style) {
    face = &FontFace::Of(style.font.get(), style.bold);
    spacing = style.characterSpacing / 100;
    lineStep = face->LineHeight() + style.lineSpacing / 100;
    characters.clear();
    kinds.clear();

    static std::vector<std::int32_t> colors;
    colors.assign(1, -1);
    while (!text.empty()) {
        if (style.tags && text.front() == '<' && TakeTag(text, colors)) continue;
        char32_t code = TakeCharacter(text);
        if (code == '\r') continue;
        if (style.upperCase && code >= 'a' && code <= 'z') code -= 'a' - 'A';
        const FontFace::Character character = code == '\n' ? FontFace::Character{} : face->Find(code == '\t' ? ' ' : code);
        characters.push_back({character.glyph, 0, character.advance, colors.back()});
        kinds.push_back(code == '\n' ? Kind::LineFeed : code == ' ' || code == '\t' ? Kind::Blank : Kind::Letter);
    }
}

void TextLayout::BeginLine(int first) { lines.push_back({first, 0, 0}); }

// Lines break at blanks, which then belong to none of them; a word that is too long breaks anywhere.
void TextLayout::Wrap(float limit) {
    limit += 0.001f;  // a text fits into its own width, whatever the rounding
    lines.clear();
    BeginLine(0);
    float x = 0;
    int blank = -1;  // the last one of this line
    for (int i = 0; i < std::ssize(characters); ++i) {
        Line& line = lines.back();
        Character& character = characters[i];
        const float begin = line.count > 0 ? x + spacing : 0;
        const bool breaks = kinds[i] == Kind::Letter && begin + character.advance > limit && line.count > 0;
        if (breaks && blank >= 0) {
            int end = blank;
            while (end > line.first && kinds[end - 1] == Kind::Blank) --end;
            line.count = end - line.first;
            line.width = End(line, line.count);
            i = blank;
        } else if (breaks) {
            --i;
        }
        if (breaks || kinds[i] == Kind::LineFeed) {
            BeginLine(i + 1);
            blank = -1;
            continue;
        }

        if (kinds[i] == Kind::Blank) blank = i;
        character.x = begin;
        x = begin + character.advance;
        if (kinds[i] == Kind::Letter || x <= limit) line.width = x;
        ++line.count;
    }
}

Vector2 TextLayout::Size() const {
    float width = 0;
    for (const Line& line : lines) width = std::max(width, line.width);
    return {width, face->LineHeight() + lineStep * static_cast<float>(lines.size() - 1)};
}

float TextLayout::End(const Line& line, int count) const {
    count = std::min(count, line.count);
    return count > 0 ? characters[line.first + count - 1].x + characters[line.first + count - 1].advance : 0;
}

}
