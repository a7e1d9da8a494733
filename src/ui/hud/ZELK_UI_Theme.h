#pragma once

#include <memory>
#include <string>
#include <vector>

namespace engine {
class Texture;
}

// Another look for a canvas: pictures that take the place of others.
struct ZELK_UI_Theme {
    struct SpritePair {
        std::shared_ptr<engine::Texture> original, themed;
    };

    std::string themeName = "New Theme";
    std::vector<SpritePair> spritePairs;  // of several for one original, the first whole one counts
};
