// The pictures of this folder stand in the program, since the menu cannot wait for all scenes to be built and photographed.
// "bench_gallery cards" takes them anew, into pictures/cards.
#include "content/cards/CardPictures.h"

#include "engine/core/Package.h"
#include "engine/render/Png.h"

#define CARD_PICTURE(name, file) ENGINE_PACKAGE(card_##name, file)
#include "content/cards/List.inc"
#undef CARD_PICTURE

std::shared_ptr<engine::Texture> content::CardPicture([[maybe_unused]] std::string_view sceneName) {
#define CARD_PICTURE(name, file) \
    if (sceneName == #name) return engine::TextureFromPng({card_##name, card_##name##_end});
#include "content/cards/List.inc"
    return nullptr;
}
