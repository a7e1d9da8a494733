/*
 * Swaps the textures of the images below this object for those of the chosen theme. ApplyTheme
 * first puts back the remembered defaults and then calls Swap, which finds a pair by the texture
 * an image holds at that moment; without the first step, a change between two themes would find no
 * originals.
 */
#include "ui/hud/ZELK_UI_ThemeApplier.h"

#include <algorithm>

#include "engine/core/Preferences.h"
#include "engine/ui/Dropdown.h"
#include "engine/ui/Image.h"

using namespace engine;

constexpr std::string_view kThemeKey = "ZELK_ModernUITheme";

void ZELK_UI_ThemeApplier::OnEnable() {
    activeTheme = Preferences::Int(kThemeKey, activeTheme);
    ApplyTheme();
}

void ZELK_UI_ThemeApplier::SetTheme(int themeIndex) {
    // The upper bound is the size itself, because 0 is the default look.
    activeTheme = std::clamp(themeIndex, 0, static_cast<int>(themes.size()));
    Preferences::SetInt(kThemeKey, activeTheme);
    ApplyTheme();
}

void ZELK_UI_ThemeApplier::ApplyTheme() {
    for (const DefaultSprite& known : defaultSprites)
        if (known.image) known.image->texture = known.sprite;
    // A stored number beyond the list ends up with the defaults.
    if (const ZELK_UI_Theme* theme = activeTheme > 0 && activeTheme <= std::ssize(themes) ? themes[activeTheme - 1].get() : nullptr)
        Host().Each<Image>([&](Image& image) { Swap(image, *theme); }, Inactive::Include);
    if (themeDropdown) themeDropdown->SetSilently(activeTheme);
}

void ZELK_UI_ThemeApplier::Swap(Image& image, const ZELK_UI_Theme& theme) {
    const auto pair = std::ranges::find_if(theme.spritePairs, [&](const ZELK_UI_Theme::SpritePair& candidate) {
        return candidate.original && candidate.themed && candidate.original == image.texture;
    });
    if (pair == theme.spritePairs.end()) return;
    // Noted before the first change, and once per image.
    if (std::ranges::none_of(defaultSprites, [&](const DefaultSprite& known) { return known.image == &image; }))
        defaultSprites.push_back({&image, image.texture});
    image.texture = pair->themed;
}
