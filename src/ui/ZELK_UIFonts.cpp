/*
 * Each call loads its asset by a fixed path and keeps no pointer here, so holding on to the result
 * is the caller's part.
 */
#include "ui/ZELK_UIFonts.h"

#include "engine/core/Assets.h"
#include "engine/ui/Font.h"
#include "engine/ui/Panels.h"

using namespace engine;

std::shared_ptr<Font> ZELK_UIFonts::TextFont() { return Assets::Load<Font>("ZELK Fonts/SairaCondensed-Regular SDF"); }
std::shared_ptr<Font> ZELK_UIFonts::LegacyFont() { return Assets::Load<Font>("ZELK Fonts/SairaCondensed-Regular"); }
std::shared_ptr<PanelSkin> ZELK_UIFonts::DiagnosticSkin() { return Assets::Load<PanelSkin>("ZELK Fonts/ZELK_Diagnostics"); }
