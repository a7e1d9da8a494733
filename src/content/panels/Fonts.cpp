#include "content/panels/Fonts.h"

#include "engine/core/Assets.h"
#include "engine/ui/Font.h"
#include "engine/ui/Panels.h"

using namespace engine;

void content::AddFonts() {
    for (const char* name : {"ZELK Fonts/SairaCondensed-Regular SDF", "ZELK Fonts/SairaCondensed-Regular"})
        Assets::Add<Font>(name, [](Font&) {});  // the packaged face

    // Dark enough for small grey text in front of a bright sky.
    Assets::Add<PanelSkin>("ZELK Fonts/ZELK_Diagnostics", [](PanelSkin& skin) { skin.box = {0.03f, 0.04f, 0.06f, 0.72f}; });
}
