#pragma once

#include "engine/core/Component.h"
#include "ui/hud/ZELK_UI_Theme.h"

namespace engine {
class Dropdown;
class Image;
}

// Gives the images below its object the pictures of a theme, and remembers the choice.
class ZELK_UI_ThemeApplier : public engine::Component {
public:
    std::vector<std::shared_ptr<const ZELK_UI_Theme>> themes;
    int activeTheme = 0;  // 0: the default look; else counts the themes from 1
    engine::Ref<engine::Dropdown> themeDropdown;

    void SetTheme(int themeIndex);
    void ApplyTheme();

    void OnEnable() override;

private:
    struct DefaultSprite {
        engine::Ref<engine::Image> image;
        std::shared_ptr<engine::Texture> sprite;
    };

    void Swap(engine::Image& image, const ZELK_UI_Theme& theme);

    std::vector<DefaultSprite> defaultSprites;  // of every image that was ever changed
};
