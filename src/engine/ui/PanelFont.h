#pragma once

#include <imgui.h>

#include <string_view>

namespace engine {

// Lends the panels the glyphs of the canvases, so that one texture serves both and every size is sharp.
class PanelFont {
public:
    PanelFont(ImFontAtlas& atlas, bool bold);

    void Prepare(std::string_view text);  // before it is measured or drawn
    float Size() const;                   // pixels
    void SetSize(float size);             // for the next PushFont or PopFont
    ImFont* Get() { return &font; }

private:
    void Add(char32_t code);
    void Begin();

    ImFontAtlas& atlas;
    ImFont font;
    bool bold;
    int glyphs = -1;  // version of their places; -1: measures only
};

}
