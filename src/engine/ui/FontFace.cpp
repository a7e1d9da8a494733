#include "engine/ui/FontFace.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_MODULE_H

#include <map>
#include <string>

#include "engine/core/Log.h"
#include "engine/ui/Font.h"
#include "engine/ui/PackagedFonts.h"

namespace engine {

namespace {

FT_Library Library() {
    static const FT_Library library = [] {
        FT_Library made = nullptr;
        if (FT_Init_FreeType(&made)) throw std::runtime_error("The font library does not start");
        return made;
    }();
    return library;
}

FT_Face OpenPackaged(bool bold) {
    const auto file = PackagedFont(bold);
    FT_Face face = nullptr;
    if (FT_New_Memory_Face(Library(), reinterpret_cast<const FT_Byte*>(file.data()), static_cast<FT_Long>(file.size()), 0, &face))
        throw std::runtime_error("The packaged font is damaged");
    return face;
}

}

FontFace::FontFace(FT_FaceRec_* face) : face(face) {
    const float unit = 1.0f / face->units_per_EM;
    ascent = face->ascender * unit;
    lineHeight = (face->ascender - face->descender) * unit;
}

FontFace& FontFace::Of(const Font* font, bool bold) {
    static FontFace packaged[2]{FontFace{OpenPackaged(false)}, FontFace{OpenPackaged(true)}};
    if (!font) return packaged[bold];
    const std::filesystem::path& file = bold && !font->bold.empty() ? font->bold : font->regular;
    if (file.empty()) return packaged[bold];

    static std::map<std::string, std::unique_ptr<FontFace>, std::less<>> opened;
    const auto known = opened.find(file.native());
    if (known != opened.end()) return known->second ? *known->second : packaged[bold];
    FT_Face face = nullptr;
    if (FT_New_Face(Library(), file.c_str(), 0, &face) || !FT_IS_SCALABLE(face)) {
        Log::Error("Font \"" + file.string() + "\" cannot be read: the packaged one takes its place.");
        opened[file.native()];
        return packaged[bold];
    }
    return *(opened[file.native()] = std::unique_ptr<FontFace>(new FontFace(face)));
}

FontFace::Character FontFace::Load(char32_t code) const {
    const FT_UInt glyph = FT_Get_Char_Index(face, code);
    if (FT_Load_Glyph(face, glyph, FT_LOAD_NO_SCALE)) return {glyph};
    return {glyph, static_cast<float>(face->glyph->metrics.horiAdvance) / face->units_per_EM};
}

FontFace::Character FontFace::Find(char32_t code) {
    if (code < usual.size()) {
        if (!usual[code]) usual[code] = Load(code);
        return *usual[code];
    }
    const auto known = others.find(code);
    return known != others.end() ? known->second : others[code] = Load(code);
}

}
