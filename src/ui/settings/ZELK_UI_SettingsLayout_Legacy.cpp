// Without a navigation: all cards in a grid, and below them the actions and the footer.
#include <algorithm>

#include "engine/ui/ScrollArea.h"
#include "ui/settings/SheetParts.h"

using namespace engine;
using namespace sheet_parts;
using Sheet = ZELK_UI_SettingsLayout;

namespace {

// Lays all cards out in one grid, on a fixed sheet of 1600 x 900 where that fits and on a compact,
// scrolling one elsewhere. ApplyLegacyLayout sizes the sheet first, then works downwards through
// header, viewport, cards, actions and footer, since the compact form derives each top from the
// heights above it. It can run again at each change of screen, so it also puts back what the other
// form has altered, from the sizes that CollectParts stored.
constexpr Vector2 kFullSheet{1600, 900};
constexpr float kCardHeight = 604, kActionHeight = 54, kActionGap = 12, kFooterHeight = 44;

struct Measure {
    float headerHeight, margin, cardGap;
    Vector2 close;  // from the sheet's upper right corner
    Vector2 title;
    float titleSize;
};
constexpr Measure kFull{.headerHeight = 112, .margin = 32, .cardGap = 30, .close = {92, 24}, .title = {40, 24}, .titleSize = 48};
constexpr Measure kCompact{.headerHeight = 72, .margin = 12, .cardGap = 16, .close = {64, 8}, .title = {24, 8}, .titleSize = 32};

}

void Sheet::ApplyLegacyLayout() {
    phoneLandscape = false;
    const Vector2 safe{appliedSafeArea.width, appliedSafeArea.height};
    // One side that falls short is enough. A safe area of 1920 x 1080 at 1.2 pixels a unit is just
    // 1600 x 900 and stays full; at 1.25 it is 1536 wide and becomes compact.
    const bool compact = glm::any(glm::lessThan(safe / std::max(last.density, last.scale), kFullSheet));
    const Vector2 size = compact ? safe / last.density - 24.0f : kFullSheet;
    // The ratio cancels the canvas scale, so that a unit of the compact sheet covers density
    // pixels: with density 2 on a canvas of 1.5 it is 1.33.
    PlaceSheet(size, compact ? last.density / last.scale : 1);

    const Measure& design = compact ? kCompact : kFull;
    const float width = size.x - 2 * design.margin;
    Place(header.get(), 0, 0, size.x, design.headerHeight);
    Place(viewport.get(), design.margin, design.headerHeight, width, size.y - design.headerHeight - 16);
    Place(closeButton.get(), size.x - design.close.x, design.close.y, 52, 52);
    Place(title.get(), design.title.x, design.title.y, compact ? size.x - 100 : 350, compact ? 52 : 56);
    if (Text* text = TextOf(title.get())) text->style.size = design.titleSize;

    const int columns = !compact ? 3 : width >= 720 ? 2 : 1, count = static_cast<int>(cards.size());
    const Vector2 card{CellWidth(width, columns, design.cardGap), kCardHeight};
    for (int i = 0; i < count; ++i) PlaceCell(cards[i].get(), i, columns, card, design.cardGap);

    // The full form fits without scrolling: 728 + 44 for the footer is 772, just the viewport's
    // 900 - 112 - 16. A change to one of these heights needs the others checked.
    float footerTop = 728;
    if (compact) {
        // The gap after the last row is counted too and sets the bar apart: three rows put it at 3
        // x 620 = 1860.
        const float barTop = static_cast<float>(RowsOf(count, columns)) * (kCardHeight + design.cardGap);
        footerTop = barTop + PlaceActionsBelow(barTop, width) + 24;
    } else {
        Place(actionBar.get(), 0, 644, width, kActionHeight);
        for (const Action& action : actions)
            if (Element* element = action.element.get()) {
                // A compact pass may have moved the actions into cells, so their authored places
                // are restored.
                element->position = action.position;
                element->sizeDelta = action.size;
            }
    }
    Place(footer.get(), 8, footerTop, width - 16, kFooterHeight);
    Place(content.get(), 0, 0, width, footerTop + kFooterHeight);

    for (const Label& label : texts) {
        if (!label.text) continue;
        TextStyle& style = label.text->style;
        style.autoSize = compact;
        // Compact text shrinks between 16 and 22 units but is never enlarged: an authored 30
        // ranges from 16 to 22, while an authored 14 stays at 14.
        style.minSize = std::min(16.0f, label.authoredSize);
        style.size = style.maxSize = compact ? std::min(22.0f, label.authoredSize) : label.authoredSize;
    }
    // A list is 250 high unless the sheet is lower than 346: a sheet of 300 gives 204.
    SizeDropdownTemplates(compact ? Clamp(size.y - 96, 100, 250) : 250, true);
    scroll->vertical = compact;
    scroll->StopMovement();
    scroll->Set(1);
}

float Sheet::PlaceActionsBelow(float top, float width) {
    const int columns = width >= 480 ? 3 : 2, count = static_cast<int>(actions.size());
    const Vector2 cell{CellWidth(width, columns, kActionGap), kActionHeight};
    for (int i = 0; i < count; ++i) PlaceCell(actions[i].element.get(), i, columns, cell, kActionGap);
    // The gap is taken off once, since none follows the last row: seven actions in three columns
    // need 3 x 66 - 12 = 186.
    const float height = static_cast<float>(RowsOf(count, columns)) * (kActionHeight + kActionGap) - kActionGap;
    Place(actionBar.get(), 0, top, width, height);
    return height;
}
