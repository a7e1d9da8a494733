#pragma once

namespace content {

void AddFonts();  // the assets of ZELK_UIFonts

}
