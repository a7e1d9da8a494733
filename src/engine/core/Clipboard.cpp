#include "engine/core/Clipboard.h"

#include <SDL.h>

namespace engine {

namespace {

std::string kept;

}

void SetClipboard(std::string_view text) {
    kept = text;
    if (SDL_WasInit(SDL_INIT_VIDEO)) SDL_SetClipboardText(kept.c_str());
}

const std::string& ClipboardText() { return kept; }

}
