#include "engine/ui/FontFace.h"

#include <ft2build.h>
#include FT_FREETYPE_H

#include <map>
#include <stdexcept>

#include "engine/core/Log.h"
#include "engine/ui/Font.h"
#include "engine/ui/PackagedFonts.h"

namespace engine {

void FontFace::Closer::operator()(FT_FaceRec_* face) const { FT_Done_FreeType(face->glyph->library); }

// Each has a library of its own, because one library serves only one thread.
FontFace::Opened FontFace::Open(const std::string& file, bool bold) {
    FT_Library library = nullptr;
    FT_Face face = nullptr;
    if (FT_Init_FreeType(&library)) throw std::runtime_error("The font library does not start");
    const auto packaged = PackagedFont(bold);
    const FT_Error error = file.empty() ? FT_New_Memory_Face(library, reinterpret_cast<const FT_Byte*>(packaged.data()),
                                                             static_cast<FT_Long>(packaged.size()), 0, &face)
                                        : FT_New_Face(library, file.c_str(), 0, &face);
    if (!error && FT_IS_SCALABLE(face)) return Opened(face);
    FT_Done_FreeType(library);
    throw std::runtime_error("Font \"" + file + "\" cannot be read");
}

FontFace::FontFace(std::string file, bool bold, Opened opened) : file(std::move(file)), bold(bold), face(std::move(opened)) {
    const float unit = 1.0f / face->units_per_EM;
    ascent = face->ascender * unit;
    lineHeight = (face->ascender - face->descender) * unit;
}

FontFace& FontFace::Of(const Font* font, bool bold) {
    static FontFace packaged[]{{{}, false, Open({}, false)}, {{}, true, Open({}, true)}};
    if (!font) return packaged[bold];
    const std::string& file = bold && !font->bold.empty() ? font->bold.native() : font->regular.native();
    if (file.empty()) return packaged[bold];

    static std::map<std::string, std::unique_ptr<FontFace>> opened;
    const auto [known, isNew] = opened.try_emplace(file);
    if (isNew) {
        try {
            known->second.reset(new FontFace(file, bold, Open(file, bold)));
        } catch (const std::exception& error) {
            Log::Error(error.what() + std::string(": the packaged one takes its place."));
        }
    }
    return known->second ? *known->second : packaged[bold];
}

FontFace::Character FontFace::Load(char32_t code) const {
    const FT_UInt glyph = FT_Get_Char_Index(face.get(), code);
    if (FT_Load_Glyph(face.get(), glyph, FT_LOAD_NO_SCALE)) return {glyph};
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
