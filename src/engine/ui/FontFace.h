#pragma once

#include <array>
#include <memory>
#include <optional>
#include <unordered_map>

struct FT_FaceRec_;

namespace engine {

struct Font;

// One face of a font. All lengths are shares of the font size, from the outlines: the same on every device and at any size.
class FontFace {
public:
    static FontFace& Of(const Font* font, bool bold);       // none: the packaged font

    struct Character {
        unsigned glyph = 0;
        float advance = 0;
    };
    Character Find(char32_t code);
    float Ascent() const { return ascent; }                 // of a line, above the baseline
    float LineHeight() const { return lineHeight; }

private:
    friend class GlyphAtlas;

    explicit FontFace(FT_FaceRec_* face);
    Character Load(char32_t code) const;

    FT_FaceRec_* face;
    float ascent, lineHeight;
    std::array<std::optional<Character>, 128> usual;
    std::unordered_map<char32_t, Character> others;
};

}
