#include "engine/core/Clipboard.h"

#include <SDL.h>

#include <string>

namespace engine {

void SetClipboard(std::string_view text) {
    if (SDL_WasInit(SDL_INIT_VIDEO)) SDL_SetClipboardText(std::string(text).c_str());
}

}
