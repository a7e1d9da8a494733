// What the sources of ZELK_UI_SettingsLayout share. A missing part is null, and nothing is done to it.
#pragma once

#include <cmath>
#include <string_view>

#include "engine/ui/Element.h"
#include "engine/ui/Text.h"
#include "ui/Widgets.h"
#include "ui/settings/ZELK_UI_SettingsLayout.h"

namespace sheet_parts {

enum class Style { Normal, Bold, BoldCapitals };
inline constexpr engine::Vector2 kMiddleLeft{0, 0.5f}, kCentre{0.5f, 0.5f}, kMiddleRight{1, 0.5f};

template <class T = engine::Element>
T* Child(const engine::SceneObject& parent, std::string_view name) {
    // Null comes back for a missing child and for a child without the wanted component alike.
    const engine::SceneObject* child = parent.FindChild(name);
    return child ? child->Get<T>() : nullptr;
}

inline engine::Text* TextOf(const engine::Component* part) {
    return part ? part->Host().FindBelow<engine::Text>(engine::Inactive::Include) : nullptr;
}
inline engine::Element* ElementOf(const engine::Component* part) { return part ? part->Host().Get<engine::Element>() : nullptr; }

// Gaps lie only between columns: 620 wide with 3 columns and a gap of 10 gives (620 - 20) / 3 =
// 200. There must be at least one column.
inline float CellWidth(float width, int columns, float gap) {
    return (width - gap * static_cast<float>(columns - 1)) / static_cast<float>(columns);
}

inline void SetTypography(engine::Text* text, float size, Style style) {
    if (!text) return;
    // The style is replaced as a whole. Font, tags and alignment are carried over; fields not
    // named here fall back to their defaults. Equal limits leave the size no room to vary.
    text->style = {.font = text->style.font,
                   .size = size,
                   .minSize = size,
                   .maxSize = size,
                   .bold = style != Style::Normal,
                   .upperCase = style == Style::BoldCapitals,
                   .tags = text->style.tags,
                   .align = text->style.align};
}

inline void SetTypography(engine::Text* text, float size, Style style, engine::Vector2 align) {
    SetTypography(text, size, style);
    if (text) text->style.align = align;
}

// Rounded up to whole units: 40.2 with a padding of 8 gives 49.
inline float HeightAt(const engine::Text& text, float width, float padding) { return std::ceil(text.PreferredSize(width).y + padding); }

// A row begun counts in full: 7 in 3 columns take 3 rows, and 0 take none.
inline int RowsOf(int count, int columns) { return (count + columns - 1) / columns; }

// In a grid that fills row by row
inline void PlaceCell(engine::Element* element, int index, int columns, engine::Vector2 cell, float gap, float top = 0) {
    // Index 5 in 3 columns is column 2, row 1; cells of 200 by 40 with a gap of 10 put it at 420,
    // 50.
    const engine::Vector2 corner = engine::Vector2(index % columns, index / columns) * (cell + gap);
    ZELK_UI_SettingsLayout::Place(element, corner.x, top + corner.y, cell.x, cell.y);
}

inline constexpr engine::Color Rgb(float red, float green, float blue) { return {red / 255, green / 255, blue / 255, 1}; }

}
