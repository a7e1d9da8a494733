// What lies on the pages: texts, rows, grids and sections.
#include <algorithm>

#include "engine/core/Screen.h"
#include "engine/ui/Button.h"
#include "engine/ui/Dropdown.h"
#include "engine/ui/Grid.h"
#include "engine/ui/Layout.h"
#include "engine/ui/LayoutHints.h"
#include "engine/ui/ScrollArea.h"
#include "engine/ui/Slider.h"
#include "engine/ui/Stack.h"
#include "engine/ui/Toggle.h"
#include "featurelab/ZELK_UI_FeatureControl.h"
#include "ui/Widgets.h"
#include "ui/settings/SheetParts.h"
#include "ui/settings/ZELK_UI_SettingsLayout.h"

using namespace engine;
using namespace sheet_parts;
using namespace widgets;
using Sheet = ZELK_UI_SettingsLayout;

namespace {

// Styles and sizes what lies on the pages, then fits the scroll area to the selected one.
// ApplyPageLayout runs in a fixed order: texts first, because the heights of rows and grids are
// measured from their fonts, then rows, grids and sections, and last the selected page as a whole.
// Heights are mostly handed on through LayoutHints, which the rebuild of the page turns into
// positions. The phoneLandscape flag and pageTop must be settled before, as they decide spacing
// and where the page begins.
constexpr float GridColumnGap = 24, GridRowGap = 8;
constexpr float kNarrowBelow = 520;  // width of the body under which values go below their labels
constexpr float kLeastLabelHeight = 52, kListItemHeight = 48;

bool OneOf(std::string_view name, std::initializer_list<std::string_view> names) { return std::ranges::find(names, name) != names.end(); }

LayoutHints* HintsOf(const Component* part) { return part ? part->Host().Get<LayoutHints>() : nullptr; }

// Minimum and preferred height are set alike, so that a layout has no range to choose from. An
// object without hints is left as it is.
void SetHeight(const SceneObject& object, float height) {
    if (auto* hints = object.Get<LayoutHints>()) hints->min.y = hints->preferred.y = height;
}

bool InReadout(const SceneObject& text) { return text.Parent()->FindChild("ReadoutBackground"); }

// The search starts at the button itself and goes up through all its parents, so a button nested
// deeper in the value counts as well.
bool OnButtonInValue(const SceneObject& text) {
    const Button* button = text.FindAbove<Button>();
    for (const SceneObject* above = button ? &button->Host() : nullptr; above; above = above->Parent())
        if (above->name == "Value") return true;
    return false;
}

// A single word needs no button across the whole page.
bool HasShortButton(const ZELK_UI_FeatureControl* feature) {
    // Both must hold: the control is really a button, and its feature is one of these four.
    return feature && dynamic_cast<const Button*>(feature->control.get()) &&
           OneOf(feature->featureId, {"damage-repair", "wheels-deflate", "wheels-inflate", "fuel-refill"});
}

// Gives the height of the highest: buttons grow with labels that wrap.
float FitControls(Element& value, float width, float controlHeight) {
    Stack* stack = value.Host().Get<Stack>();
    // Without a horizontal stack nothing is fitted here; LayOutRow places the value itself at the
    // given height.
    if (!stack || !stack->horizontal) return controlHeight;
    stack->spacing = 12;
    for (const SceneObject* child : value.Host().Children()) SetHeight(*child, controlHeight);
    Sheet::Place(&value, 0, 0, width, controlHeight);
    // Buttons get their widths from the stack, so it has to be rebuilt before the labels are
    // measured below.
    Layout::Rebuild(value);

    float highest = controlHeight;
    value.Host().Each<Button>(
        [&](Button& button) {
            const Text* label = TextOf(&button);
            const float labelWidth = ElementOf(label) ? ElementOf(label)->Size().x : 0;
            // A label without a real width has no place yet, and wrapping to it would give an
            // absurd height.
            if (labelWidth <= 1) return;
            const float height = label->PreferredSize(labelWidth).y > controlHeight ? HeightAt(*label, labelWidth, 8) : controlHeight;
            SetHeight(button.Host(), height);
            highest = std::max(highest, height);
        },
        Inactive::Include);
    return highest;
}

void FitFeature(ZELK_UI_FeatureControl& feature, const SceneObject& value, float width, float rowHeight) {
    // The availability text lies just under the row, so its top is the row's height.
    Sheet::Place(ElementOf(feature.availabilityLabel.get()), 0, rowHeight, width, 32);
    const bool slides = dynamic_cast<const Slider*>(feature.control.get());
    if (LayoutHints* hints = HintsOf(feature.valueLabel.get())) {
        hints->min.x = hints->preferred.x = 132;
        // Beside a slider the value label keeps its 132 units and the slider takes the rest;
        // without one the label itself stretches.
        hints->flexible.x = slides ? 0 : 1;
    }
    if (feature.valueLabel && !value.FindChild("ReadoutBackground")) feature.valueLabel->style.align = kMiddleRight;
    if (LayoutHints* hints = slides ? HintsOf(feature.control.get()) : nullptr) {
        hints->min.x = 48;
        hints->flexible.x = 1;
    }
    feature.RefreshRowHeight();
}

// The gaps can use up a very small width, so a cell keeps at least one unit.
float GridCellWidth(float width, int columns) { return std::max(1.0f, CellWidth(width, columns, GridColumnGap)); }

// Fewer columns rather than labels that wrap; higher cells where they still do.
void FitToLabels(Grid& grid, float width) {
    // Visits each label with two numbers from its anchors: its width is the cell's width times the
    // span, plus the offset.
    const auto eachLabel = [&](auto visit) {
        for (const SceneObject* cell : grid.Host().Children())
            if (const Text* label = Child<Text>(*cell, "Label")) {
                const Element& place = *ElementOf(label);
                visit(*label, place.anchorMax.x - place.anchorMin.x, place.sizeDelta.x);
            }
    };
    float widest = 0;
    bool allStretch = true;
    eachLabel([&](const Text& label, float span, float offset) {
        // Turns that formula round to find the cell a label needs: a text of 150 with span 1 and
        // offset -20 needs 150 + 4 + 20 = 174. With span 0 the label has a fixed width, which no
        // wider cell can help.
        if (span > 0) widest = std::max(widest, (std::ceil(label.PreferredSize().x) + 4 - offset) / span);
        else allStretch = false;
    });
    // The columns set before are the upper limit. At a width of 700 and a widest cell of 340, 724
    // / 364 is below 2, so one column remains.
    grid.columns = std::clamp(static_cast<int>((width + GridColumnGap) / (widest + GridColumnGap)), 1, grid.columns);
    grid.cell.x = GridCellWidth(width, grid.columns);
    if (allStretch && widest <= grid.cell.x) return;
    eachLabel([&](const Text& label, float span, float offset) {
        // A grid has one cell size, so the label that wraps highest decides the height of all
        // cells.
        grid.cell.y = std::max(grid.cell.y, HeightAt(label, std::max(grid.cell.x * span + offset, 1.0f), 4));
    });
}

}

void Sheet::ApplyPageLayout(float bodyWidth, float controlHeight) {
    // The page's padding on both sides, 2 x 24 or 2 x 20. It must match the edges in LayOutPage,
    // or the rows would not fill the page or would run past it.
    const float width = std::max(1.0f, bodyWidth - (phoneLandscape ? 48 : 40));
    StyleTexts(width);
    for (const Ref<SceneObject>& row : rows)
        if (row) LayOutRow(*row, width, bodyWidth < kNarrowBelow, controlHeight);
    for (const Ref<Grid>& grid : grids)
        if (grid) LayOutGrid(*grid, width, bodyWidth, controlHeight);
    for (const Part& page : cards)
        if (page) LayOutPage(page->Host(), width);

    Element* page = SelectedPage();
    if (!page) return;
    // Only the widths are new here: both heights are kept until SetPageHeight knows the real one.
    Place(content.get(), 0, 0, bodyWidth, content->sizeDelta.y);
    Place(page, 0, pageTop, bodyWidth, page->sizeDelta.y);
    if (const Text* description = Child<Text>(page->Host(), "Description"))
        SetHeight(description->Host(), HeightAt(*description, width, 8));
    // The hints set above take effect with this rebuild, so the preferred height is read only
    // after it.
    Layout::Rebuild(*page);
    // A full pass returns to the top, which is why SelectCategory scrolls after it and not before.
    SetPageHeight(*page, Layout::PreferredSize(*page).y, true);
}

void Sheet::StyleTexts(float width) {
    for (const Label& label : texts) {
        Text* text = label.text.get();
        // A heading needs no style, as LayOutPage hides it.
        if (!text || text->Host().name == "Heading") continue;
        const SceneObject& object = text->Host();
        if (OneOf(object.name, {"Description", "Hint", "Availability", "ReplayStatus"})) {
            SetTypography(text, Legible(14), Style::Normal, kMiddleLeft);
            text->color = {0.67f, 0.72f, 0.77f, 1};
            // Measured after the typography is set, because the font decides where the hint wraps.
            if (object.name == "Hint") SetHeight(object, HeightAt(*text, width, 8));
        } else if (InReadout(object)) {
            SetTypography(text, 19, Style::Bold);
            text->style.margins.left = text->style.margins.right = 10;
        } else {
            // A plain label gets 21 units, or 19 on a phone on its side; one on a button in a
            // value gets 19 or 17.
            SetTypography(text, 17.0f + (OnButtonInValue(object) ? 0 : 2) + (phoneLandscape ? 0 : 2), Style::Normal);
        }
    }
}

void Sheet::LayOutRow(SceneObject& row, float width, bool narrow, float controlHeight) {
    Element *label = Child(row, "Label"), *value = Child(row, "Value");
    if (!label || !value) return;
    auto* feature = row.Get<ZELK_UI_FeatureControl>();
    // Side by side, a width of 680 gives the label 258.4 and starts the value at 282.4. The clamp
    // keeps the label between 220 and 280.
    const float labelWidth = narrow ? width : Clamp(0.38f * width, 220, 280), valueX = narrow ? 0 : labelWidth + 24;
    const bool shortened = HasShortButton(feature) && !phoneLandscape && !Screen::mobile;
    // A short button is at most 248 wide, and only on a desktop; elsewhere it takes the full width
    // of the value.
    const float valueWidth = std::min(width - valueX, shortened ? 248 : kNoLimit);

    Text* words = TextOf(label);
    if (words) words->style.align = kMiddleLeft;
    const float labelHeight = std::max(kLeastLabelHeight, words ? HeightAt(*words, labelWidth, 4) : 0);
    const float valueHeight = FitControls(*value, valueWidth, controlHeight);
    // Stacked, a label of 52 over a value of 48 makes 108. Side by side the higher one counts, and
    // the value is centred: beside a label of 70 it starts at 11.
    const float height = narrow ? labelHeight + 8 + valueHeight : std::max(labelHeight, valueHeight);

    Place(label, 0, 0, labelWidth, narrow ? labelHeight : height);
    Place(value, valueX, narrow ? labelHeight + 8 : (height - valueHeight) / 2, valueWidth, valueHeight);
    SetHeight(row, height);
    if (feature) FitFeature(*feature, value->Host(), width, height);
}

void Sheet::LayOutGrid(Grid& grid, float width, float bodyWidth, float controlHeight) {
    const bool assists = grid.Host().name == "Assists";
    grid.columns = assists ? (phoneLandscape && bodyWidth >= 720 ? 3 : 2) : bodyWidth < kNarrowBelow ? 1 : 2;
    grid.spacing = {GridColumnGap, GridRowGap};
    grid.cell = {GridCellWidth(width, grid.columns), controlHeight};
    // The columns and cell set above are its starting point: it can only reduce the columns and
    // raise the height.
    if (assists) FitToLabels(grid, width);
    const int lines = RowsOf(static_cast<int>(grid.Host().Children().size()), grid.columns);
    // No gap follows the last line: three lines of 48 take 3 x 56 - 8 = 160. An empty grid would
    // come to -8, hence the lower limit of 0.
    SetHeight(grid.Host(), std::max(0.0f, (grid.cell.y + GridRowGap) * static_cast<float>(lines) - GridRowGap));
}

void Sheet::LayOutPage(SceneObject& page, float width) {
    Show(page.FindChild("Heading"), false);
    if (Stack* stack = page.Get<Stack>()) {
        stack->padding = phoneLandscape ? Edges{24, 14, 24, 14} : Edges{20, 12, 20, 16};
        stack->spacing = phoneLandscape ? 3 : 8;
    }
    bool first = true;
    for (SceneObject* child : page.Children()) {
        if (!child->name.starts_with("Section_")) continue;
        LayOutSection(*child, width, first);
        // A hidden section does not use up the first place, so the first one that shows goes
        // without the gap above it.
        first &= !child->Active();
    }
}

void Sheet::LayOutSection(SceneObject& section, float width, bool first) {
    const bool phone = phoneLandscape;
    // Later sections take 36 + 8 + 4 = 48 units, the first one 40, and on a phone on its side each
    // takes 23. The rule is drawn in the last unit.
    const float height = phone ? 22 : 36, gap = first || phone ? 0 : 8, whole = height + gap + (phone ? 1 : 4);
    SetHeight(section, whole);
    Show(section.FindChild("Rule"), true);
    Place(Child(section, "Rule"), 0, whole - 1, width, 1);

    Text* label = Child<Text>(section, "Label");
    if (!label) return;
    if (Element* band = Child(section, "Band")) {
        const float labelHeight = phone ? 32 : 40, middle = gap + height / 2;
        SetTypography(label, Legible(phone ? 14 : 17), Style::BoldCapitals, kMiddleLeft);
        label->color = accentColor;
        // The label's box is higher than the strip and centred on its middle, so its top may be
        // negative: the first section has 18 - 20 = -2.
        Place(ElementOf(label), 0, middle - labelHeight / 2, width, labelHeight);
        // The band starts 12 units after the text, measured in the font just set. The limit keeps
        // its width from going below zero when the text fills the line.
        const float begin = std::min(width, std::ceil(label->PreferredSize().x) + 12);
        Place(band, begin, middle - 0.5f, width - begin, 1);
    } else {
        SetTypography(label, Legible(phone ? 13 : 14), Style::BoldCapitals, kMiddleLeft);
        label->style.characterSpacing = 14;
        label->color = Rgb(141, 148, 155);
        Place(ElementOf(label), 0, gap, width, height);
    }
}

void Sheet::SetPageHeight(Element& page, float height, bool resetScroll) {
    page.sizeDelta.y = height;
    content->sizeDelta.y = pageTop + height;
    const bool overflows = content->Size().y > viewport->Size().y;
    // A page that has just become short enough goes back to the top, as it could otherwise stay
    // shifted with scrolling switched off. In other cases the position is kept unless a reset is
    // asked for.
    if (resetScroll || (!overflows && scroll->vertical)) {
        scroll->StopMovement();
        scroll->Set(1);
    }
    scroll->vertical = overflows;
}

void Sheet::SizeDropdownTemplates(float height, bool closeOpen) {
    for (const Ref<Dropdown>& dropdown : dropdowns) {
        if (!dropdown) continue;
        if (closeOpen) dropdown->Close();
        Element* list = dropdown->listTemplate.get();
        if (!list) continue;
        list->sizeDelta.y = height;
        // The first toggle below the template stands for a list item; it is found even though the
        // template may be inactive.
        Element* item = ElementOf(list->Host().FindBelow<Toggle>(Inactive::Include));
        if (!item) continue;
        item->sizeDelta.y = kListItemHeight;
        // The holder only grows to the item's height and is never made smaller.
        if (Element* holder = item->Host().Parent()->Get<Element>()) holder->sizeDelta.y = std::max(holder->sizeDelta.y, kListItemHeight);
    }
}
