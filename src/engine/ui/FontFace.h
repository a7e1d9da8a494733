#pragma once

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>

struct FT_FaceRec_;

namespace engine {

struct Font;

// One face of a font. All lengths are shares of the font size, from the outlines: the same on every device and at any size.
class FontFace {
public:
    static FontFace& Of(const Font* font, bool bold);  // none: the packaged font

    struct Character {
        unsigned glyph = 0;
        float advance = 0;
    };
    Character Find(char32_t code);
    float Ascent() const { return ascent; }  // of a line, above the baseline
    float LineHeight() const { return lineHeight; }

    FT_FaceRec_* Outlines() const { return face.get(); }  // for the main thread

    // The font file opened once more, for another thread.
    struct Closer {
        void operator()(FT_FaceRec_* face) const;
    };
    using Opened = std::unique_ptr<FT_FaceRec_, Closer>;
    Opened Open() const { return Open(file, bold); }

private:
    FontFace(std::string file, bool bold, Opened opened);
    static Opened Open(const std::string& file, bool bold);  // no file: the packaged font
    Character Load(char32_t code) const;

    std::string file;
    bool bold;
    Opened face;
    float ascent, lineHeight;
    std::array<std::optional<Character>, 128> usual;
    std::unordered_map<char32_t, Character> others;
};

}
