/*
 * Checks the sizes and places that stacks, grids and scroll areas give their children.
 * Layout::Rebuild does the work at once, so most checks need no frame. Sizes flow up from the
 * texts and hints to the parent, and the width that a parent hands down decides in turn how a text
 * wraps and how high it gets.
 */
#include "engine/ui/ClipBox.h"
#include "engine/ui/Grid.h"
#include "engine/ui/Layout.h"
#include "engine/ui/LayoutHints.h"
#include "engine/ui/ScrollArea.h"
#include "engine/ui/Stack.h"
#include "tests/engine/ui/Screen.h"

using namespace engine;

struct Layouts : Interface {};

TEST_F(Layouts, ACardGrowsWithItsTextAndTheScrollBarShrinks) {
    Element& window = Add(canvas, "Window", 0, 0, 300, 100);
    auto& area = window.Host().Add<ScrollArea>();
    Element& list = Add(window.Host(), "List", 0, 0, 300, 10);
    // Held by its upper left corner, the list grows downwards, and its position.y is the distance
    // scrolled.
    list.pivot = {0, 1};
    list.position = {0, 0};
    list.Host().Add<Stack>().padding = {10, 10, 10, 10};
    list.Host().Add<LayoutHints>().fitHeight = true;
    Element& bar = Add(window.Host(), "Bar", 290, 0, 10, 100);
    area.viewport = &window;
    area.content = &list;
    area.barHandle = &bar;

    Element& card = Add(list.Host(), "Card", 0, 0, 50, 50);
    card.Host().Add<Stack>().spacing = 5;
    card.Host().Add<LayoutHints>().flexible.x = 1;
    Text& text = Add(card.Host(), "Text", 0, 0, 50, 50).Host().Add<Text>();
    // Inactive, so it may add neither its 5000 nor the spacing of 5; otherwise the card would not
    // be exactly three lines high below.
    Add(card.Host(), "Hidden", 0, 0, 50, 5000).Host().SetActive(false);
    text.Set("Short");
    Layout::Rebuild(list);
    const float line = card.Size().y;
    // The window's 300 less 10 of padding on both sides.
    EXPECT_EQ(card.Size().x, 280);
    EXPECT_EQ(bar.anchorMin.y, 0);

    text.Set("This text is so long that it needs three lines, although its card is as wide as the list");
    Layout::Rebuild(list);
    EXPECT_NEAR(card.Size().y, 3 * line, 0.01f);
    EXPECT_NEAR(list.Size().y, 3 * line + 20, 0.01f);

    text.Set(text.Value() + text.Value());
    Layout::Rebuild(list);
    // The handle covers the visible share of the list: 100 of its whole height.
    EXPECT_NEAR(bar.anchorMax.y - bar.anchorMin.y, 100 / list.Size().y, 0.001f);
    EXPECT_EQ(area.Value(), 1);
    // 1 is the top and 0 the bottom, where all but the last 100 is scrolled past.
    area.Set(0);
    EXPECT_NEAR(list.position.y, list.Size().y - 100, 0.01f);
    text.Set("Short");
    Layout::Rebuild(list);
    EXPECT_EQ(list.position.y, 0);  // what fits rests at the top
}

TEST_F(Layouts, ARowSharesItsWidth) {
    Element& row = Add(canvas, "Row", 0, 0, 400, 50);
    auto& stack = row.Host().Add<Stack>();
    stack.horizontal = true;
    stack.spacing = 10;
    const auto add = [&](float min, float preferred, float flexible) -> Element& {
        Element& element = Add(row.Host(), "Part", 0, 0, 1, 1);
        auto& hints = element.Host().Add<LayoutHints>();
        hints.min = Vector2{min};
        hints.preferred = Vector2{preferred};
        hints.flexible = {flexible, -1};
        return element;
    };
    Element &a = add(20, 100, -1), &b = add(40, 60, 1), &c = add(0, 20, 3);
    app.RunFrame();
    EXPECT_EQ(a.Size(), Vector2(100, 50));
    EXPECT_EQ(b.Size().x, 110);  // 200 are left: a quarter
    // c begins after 100 + 10 + 110 + 10 = 230, and the row's left edge is at -200 from its
    // center.
    EXPECT_EQ(c.LocalPosition().x - c.Size().x / 2, 30);

    // Without the gaps 120 are left. The minimums take 60 and the preferred sizes ask for 120
    // more, so each part gets half of its wish: a has 20 + 40, b 40 + 10 and c 0 + 10.
    row.sizeDelta.x = 140;  // half of what they would like beyond their minimum
    Layout::Rebuild(row);
    EXPECT_EQ(a.Size().x, 60);
    EXPECT_EQ(b.Size().x, 50);
    EXPECT_EQ(c.Size().x, 10);

    // The stack now leaves widths alone and only places the parts: b starts at 33 + 10, and half
    // of its 50 leads to its center.
    stack.controlWidth = false;
    a.sizeDelta.x = 33;
    Layout::Rebuild(row);
    EXPECT_EQ(a.Size().x, 33);
    EXPECT_EQ(b.position.x, 43 + 25);
}

TEST_F(Layouts, AGridFillsRowByRow) {
    Element& element = Add(canvas, "Grid", 0, 0, 400, 400);
    auto& grid = element.Host().Add<Grid>();
    grid.columns = 3;
    grid.cell = {50, 20};
    grid.spacing = {5, 2};
    Element* last = nullptr;
    for (int i = 0; i < 5; ++i) last = &Add(element.Host(), "Cell", 0, 0, 1, 1);
    Layout::Rebuild(element);
    // Five cells in three columns make two rows: 3 * 50 + 2 * 5 wide and 2 * 20 + 2 high.
    EXPECT_EQ(Layout::PreferredSize(element), Vector2(160, 42));
    EXPECT_EQ(last->Size(), Vector2(50, 20));
    // The fifth cell is the second in the second row. Its corner is at 55 and -22, its center half
    // a cell further.
    EXPECT_EQ(last->position, Vector2(55 + 25, -22 - 10));
}
