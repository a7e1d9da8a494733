#pragma once

#include <memory>

namespace engine {
struct Font;
struct PanelSkin;
}

// What the interface is written with. Each is an asset, loaded when it is first asked for; null: the program has none.
class ZELK_UIFonts {
public:
    static std::shared_ptr<engine::Font> TextFont();
    static std::shared_ptr<engine::Font> LegacyFont();
    static std::shared_ptr<engine::PanelSkin> DiagnosticSkin();  // of the panels of the self-check benches
};
