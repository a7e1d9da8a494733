// The default font stands in the program itself: a phone has no such files, and text must measure the same everywhere.
#include "engine/ui/PackagedFonts.h"

#include "engine/core/Package.h"

ENGINE_PACKAGE(engine_font_regular, ENGINE_FONT_REGULAR)
ENGINE_PACKAGE(engine_font_bold, ENGINE_FONT_BOLD)

namespace engine {

std::span<const std::byte> PackagedFont(bool bold) {
    return bold ? std::span(engine_font_bold, engine_font_bold_end) : std::span(engine_font_regular, engine_font_regular_end);
}

}
