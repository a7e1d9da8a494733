// All around the page: header, navigation, actions and footer.
#include <algorithm>

#include "engine/ui/Button.h"
#include "engine/ui/ScrollArea.h"
#include "ui/settings/SheetParts.h"

using namespace engine;
using namespace sheet_parts;
using namespace widgets;
using Sheet = ZELK_UI_SettingsLayout;

namespace {

// DecideMode counts with these before it picks the phone layout, and the kPhone design and
// ApplyPhoneActions place with them afterwards. Both sides have to use the same numbers, or the
// rail could be judged to fit and then overlap the actions.
constexpr float PhoneNavigationTop = 42, PhoneNavigationGap = 4, PhoneCategoryHeight = 44, PhoneShortcutHeight = 48;
constexpr int PhoneShortcutColumns = 3;
constexpr float PhoneResumeHeight = 48, PhoneActionHeight = 44, PhoneActionGap = 8, PhoneActionsBottom = 12;
// Tabs that would leave the page less than the first height scroll along with it. The other two
// limit the scale in DecideMode, so that the sheet has at least 320 by 360 units to work with.
constexpr float MinimumPageViewportHeight = 100, MinimumCompactSafeWidth = 320, MinimumCompactSafeHeight = 360;

constexpr Vector2 kFullSheet{1200, 760};
constexpr float kAroundSheet = 48;           // that a screen must have to spare for the full one
constexpr float kUprightHeight = 960;        // of the sheet, at most, on a screen that is higher than wide
constexpr float kLowScreen = 560;            // height up to which a wide one is taken for a phone on its side
constexpr float kLeastBesideRail = 180;      // height for header, page and footer
constexpr float kStackedBelow = 760;         // width of the sheet under which the footer goes below the actions
constexpr float kStackedFooterHeight = 148;  // of both
constexpr float kCategoryHeight = 52;

// RailHeight predicts with this and ApplyNavigation places with it. Both set the label's
// typography first, because the height of wrapped text depends on it. A missing label gets the
// plain height, which is also the least.
float GetNavigationButtonHeight(const Text* label, float width) {
    return label ? std::max(kCategoryHeight, HeightAt(*label, width, 12)) : kCategoryHeight;
}

// A width of 419 gives 2 columns, 420 gives 3 and 920 gives 5. The callers lower the result
// further when there are fewer buttons than columns.
int TabColumns(float sheetWidth) { return sheetWidth < 420 ? 2 : sheetWidth < 920 ? 3 : 5; }

void StackIconOnLabel(const SceneObject& button, Text* label, Vector2 size) {
    Element* icon = Child(button, "Icon");
    // The same icon may have been hidden by PlaceIconAndLabel while the navigation was shown as
    // tabs, so it is switched on again here.
    ShowHost(Ref(icon), true);
    Sheet::Place(icon, (size.x - 20) / 2, 5, 20, 20);
    if (!label) return;
    SetTypography(label, 13, Style::Normal, kCentre);
    // The label stays on one line and shrinks, down to size 10, where a narrow cell can't hold it.
    label->style.wrap = false;
    label->style.autoSize = true;
    label->style.minSize = 10;
    // The icon covers 5 to 25 from the top. In a cell 48 high the label gets the 23 units below
    // it, and without an icon the whole cell.
    const float top = icon ? 25 : 0;
    Sheet::Place(ElementOf(label), 0, top, size.x, size.y - top);
}

}

// All measures of one layout. What a layout doesn't name is as on a desktop.
struct Sheet::Design {
    float railWidth = 280;  // of a navigation beside the page; 0: it lies above, as tabs
    float headerHeight = 76, footerHeight = 84;
    float titleSize = 30, closeTop = 16;
    Edges aroundPage{16, 8, 24, 12};
    float controlHeight = 44;  // on the page

    // The navigation
    float top = 12, side = 12, gap = 8;
    // With growsWithLabels this is the least height, and a row becomes as high as its tallest
    // label needs. Without it the row keeps exactly this height, which is what lets
    // PhoneRailHeight count instead of measure.
    float categoryHeight = kCategoryHeight;
    bool growsWithLabels = false;
    // The icon ends at 12 + 24 = 36, so a label beside it has to start further right than that.
    // Tabs hide the icon and can start at 8.
    float labelSize = 20, labelLeft = 44, labelRight = 8;

    // Its shortcuts
    int shortcutColumns = 1;
    float shortcutHeight = 48, shortcutSide = 12;
    // The first replaces the gap after the last category. The second is measured upwards from the
    // top of the shortcuts, so it should stay smaller than the first. The third counts only if
    // there are shortcuts.
    float aboveShortcuts = 20, aboveDivider = 10, belowShortcuts = 0;

    // Because the width is 0 here, ApplyCategoryLayout can add it to the left edge of the page
    // without asking for the kind of layout.
    bool HasTabs() const { return railWidth == 0; }

    // Declared here and defined below the struct, since a type is incomplete inside its own body
    // and can't have constexpr objects of itself there.
    static const Design kDesktop, kRail, kTabs, kPhone;
};

constexpr Sheet::Design Sheet::Design::kDesktop{};

// A small window, or a tablet
constexpr Sheet::Design Sheet::Design::kRail{
    .headerHeight = 88, .footerHeight = 92, .controlHeight = 48, .growsWithLabels = true, .shortcutHeight = 56};

// A phone that is held upright, or one with more categories than its height can take
constexpr Sheet::Design Sheet::Design::kTabs{.railWidth = 0,
                                             .footerHeight = 92,
                                             .aroundPage = {12, 0, 12, 12},
                                             .controlHeight = 48,
                                             .top = 0,
                                             .side = 0,
                                             .growsWithLabels = true,
                                             .labelSize = 18,
                                             .labelLeft = 8,
                                             .shortcutColumns = 3,
                                             .shortcutHeight = 56,
                                             .shortcutSide = 0,
                                             .belowShortcuts = 16};

// A phone on its side: the title stands over the rail, and the actions below it
constexpr Sheet::Design Sheet::Design::kPhone{.railWidth = 240,
                                              .headerHeight = 0,
                                              .footerHeight = 0,
                                              .titleSize = 22,
                                              .closeTop = 4,
                                              .aroundPage = {0, 48, 0, 0},
                                              .controlHeight = 48,
                                              .top = PhoneNavigationTop,
                                              .gap = PhoneNavigationGap,
                                              .categoryHeight = PhoneCategoryHeight,
                                              .labelSize = 17,
                                              .labelLeft = 40,
                                              .labelRight = 4,
                                              .shortcutColumns = PhoneShortcutColumns,
                                              .shortcutHeight = PhoneShortcutHeight,
                                              .shortcutSide = 4,
                                              .aboveShortcuts = 8,
                                              .aboveDivider = 4};

// Choosing one

int Sheet::ShortcutCount() const { return shortcuts ? static_cast<int>(shortcuts->Host().Children().size()) : 0; }

// Resume has a full row, and the others stand in pairs under it, with a gap above each row. Resume
// and two others make 48 + 52 = 100. Without resume the first row needs no gap, so two others make
// 52 - 8 = 44, and no action at all makes 0. The subtraction expects resume to be in the list of
// actions too.
float Sheet::GetPhoneActionsHeight() const {
    const int others = static_cast<int>(actions.size()) - (resumeAction ? 1 : 0);
    const float rest = static_cast<float>(RowsOf(others, 2)) * (PhoneActionHeight + PhoneActionGap);
    return resumeAction ? PhoneResumeHeight + rest : std::max(rest - PhoneActionGap, 0.0f);
}

// Five categories, three shortcuts and the 100 of actions from above need 42 + 5 * 48 + 52 + 8 +
// 100 + 12 = 454. One gap after the categories and one after the shortcuts are counted although
// ApplyNavigation doesn't use them, which leaves 8 units to spare.
float Sheet::PhoneRailHeight() const {
    const Design& phone = Design::kPhone;
    return phone.top + static_cast<float>(categoryButtons.size()) * (phone.categoryHeight + phone.gap) +
           static_cast<float>(RowsOf(ShortcutCount(), phone.shortcutColumns)) * (phone.shortcutHeight + phone.gap) + phone.aboveShortcuts +
           GetPhoneActionsHeight() + PhoneActionsBottom;
}

// Foretells what ApplyNavigation would use with the rail design, so a change to the placing there
// belongs here too. Six categories of 52 and four shortcuts give 12 + 40 + 20 + 256 + 312 = 640.
// On the way it sets the typography of the labels, which ApplyNavigation sets again for the design
// that is chosen.
float Sheet::RailHeight() {
    const Design& rail = Design::kRail;
    const int categories = static_cast<int>(categoryButtons.size());
    float height = rail.top + static_cast<float>(std::max(0, categories - 1)) * rail.gap + rail.aboveShortcuts +
                   static_cast<float>(ShortcutCount()) * (rail.shortcutHeight + rail.gap);
    for (int i = 0; i < categories; ++i) {
        Text* label = TextOf(categoryButtons[i].get());
        // The selected category is measured in bold, as it will be shown, since bold text can wrap
        // onto more lines.
        SetTypography(label, rail.labelSize, i == selectedCategory ? Style::Bold : Style::Normal);
        height += GetNavigationButtonHeight(label, rail.railWidth - 2 * rail.side - rail.labelLeft - rail.labelRight);
    }
    return height;
}

// Tries the full sheet, then the phone on its side, and at last decides between rail and tabs.
// Besides returning the mode it sets phoneLandscape, which the methods that place the parts read,
// so it has to run before them.
Sheet::Mode Sheet::DecideMode() {
    const Vector2 safe{appliedSafeArea.width, appliedSafeArea.height};
    // The density is lowered where it would leave too little room: a safe area of 640 by 1136 at
    // density 2.5 gets scale 2, and so a room of 320 by 568.
    const float scale = std::min({last.density, safe.x / MinimumCompactSafeWidth, safe.y / MinimumCompactSafeHeight});
    const Vector2 room = safe / scale;
    // Both measures of the screen must reach 1248 by 808, as the full sheet is shown without a
    // scale of its own.
    const bool full = glm::all(glm::greaterThanEqual(glm::min(room, safe / last.scale), kFullSheet + kAroundSheet));
    const bool lowAndWide = !full && room.y <= kLowScreen && room.x > room.y;
    // Set before the first return, so that it also goes back to false for the other layouts. A
    // low, wide screen whose rail doesn't fit ends up with scrolling tabs below.
    phoneLandscape = lowAndWide && room.y >= PhoneRailHeight();
    if (full) return {.design = Design::kDesktop, .size = kFullSheet};
    if (phoneLandscape) return {.design = Design::kPhone, .size = room, .scale = scale / last.scale};

    // The sheet leaves 24 units of the room free in both directions and is at most 1200 wide. On
    // an upright screen it may be 960 high, otherwise 760.
    const Vector2 size = glm::min(room - 24.0f, Vector2{kFullSheet.x, safe.y > safe.x ? kUprightHeight : kFullSheet.y});
    // RailHeight comes last because it measures text, which is skipped when one of the cheaper
    // tests has already chosen tabs.
    const bool stacked = size.x < kStackedBelow, tabs = lowAndWide || stacked || size.y < RailHeight() + kLeastBesideRail;
    return {.design = tabs ? Design::kTabs : Design::kRail,
            .size = size,
            .scale = scale / last.scale,
            .tabsScroll = lowAndWide,
            .stacked = stacked};
}

// Laying it out

void Sheet::ApplyCategoryLayout() {
    // Kept before DecideMode overwrites it, to tell the dropdowns at the end whether the phone
    // layout was entered or left.
    const bool wasPhone = phoneLandscape;
    Mode mode = DecideMode();
    const Design& design = mode.design;
    const Edges& around = design.aroundPage;
    const Vector2 size = mode.size;
    PlaceSheet(size, mode.scale);
    ApplyHeader(mode);

    const bool tabs = design.HasTabs();
    const float footerHeight = mode.stacked ? kStackedFooterHeight : design.footerHeight;
    const float bodyHeight = size.y - design.headerHeight - footerHeight;
    const float navigationWidth = tabs ? size.x - around.left - around.right : design.railWidth;
    // The buttons are placed before their container, because the height they use decides whether
    // the tabs may stay fixed and how high the container gets.
    const float used = ApplyNavigation(mode, navigationWidth);
    // With a sheet 500 high, the header of 76 and the footer of 92 leave a body of 332. Tabs that
    // use 230 and an edge of 12 leave 90 for the page, less than 100, so the tabs scroll.
    mode.tabsScroll |= tabs && bodyHeight - used - around.bottom < MinimumPageViewportHeight;
    MoveNavigation(mode.tabsScroll);
    // The parent is settled by now, and the position is meant within it: the start of the content,
    // the strip under the header, or the left side of the body. On a phone header and footer are 0
    // high, so the rail spans the whole sheet.
    if (mode.tabsScroll) Place(navigation.get(), 0, 0, navigationWidth, used);
    else if (tabs) Place(navigation.get(), around.left, design.headerHeight, navigationWidth, used);
    else Place(navigation.get(), 0, design.headerHeight, navigationWidth, bodyHeight);
    // What the tabs take from the start of the scrolled content. It has to be known before
    // ApplyPageLayout.
    pageTop = mode.tabsScroll ? used : 0;

    const float x = design.railWidth + around.left;
    // Tabs push the viewport down only while they are fixed; scrolling ones lie inside it.
    const float y = design.headerHeight + (tabs && !mode.tabsScroll ? used : 0) + around.top;
    const float width = std::max(size.x - x - around.right, 1.0f), height = std::max(size.y - y - footerHeight - around.bottom, 1.0f);
    Place(viewport.get(), x, y, width, height);

    ApplyPageLayout(width, design.controlHeight);
    ApplySessionActions(mode, footerHeight);
    // On a phone a list may cover 60 percent of the sheet. Elsewhere it stays 20 below the page
    // height, within 100 to 280: a page of 200 gives 180, one of 580 gives 280.
    SizeDropdownTemplates(phoneLandscape ? size.y * 0.6f : Clamp(height - 20, 100, 280), phoneLandscape != wasPhone);
}

void Sheet::ApplyHeader(const Mode& mode) {
    const Design& design = mode.design;
    Place(header.get(), 0, 0, mode.size.x, design.headerHeight);
    Show(header->Host().FindChild("HeaderRule"), !phoneLandscape);
    Place(closeButton.get(), mode.size.x - 68, design.closeTop, 44, 44);
    SetTypography(TextOf(closeButton.get()), 24, Style::Bold);
    if (!title) return;

    // A phone has no header strip, so the title moves to the top of the rail, where it ends at 36,
    // above the first category at 42. In the header it ends 28 units before the close button.
    SceneObject& parent = phoneLandscape ? navigation->Host() : header->Host();
    if (title->Host().Parent() != &parent) title->Host().SetParent(&parent, Keep::LocalPose);
    if (phoneLandscape) Place(title.get(), 12, 4, design.railWidth - 24, 32);
    else Place(title.get(), 24, 0, mode.size.x - 120, design.headerHeight);
    SetTypography(TextOf(title.get()), design.titleSize, Style::BoldCapitals, kMiddleLeft);
    Paint(Ref(TextOf(title.get())), accentColor);
}

// In the content it becomes the first child. On the way back it regains its remembered parent and
// place among the siblings. Nothing is touched if it is already where it should be, so repeated
// layouts don't reorder anything.
void Sheet::MoveNavigation(bool intoContent) {
    SceneObject& object = navigation->Host();
    SceneObject* parent = intoContent ? &content->Host() : navigationParent.get();
    if (object.Parent() == parent) return;
    object.SetParent(parent, Keep::LocalPose);
    object.SetSiblingIndex(intoContent ? 0 : navigationSiblingIndex);
}

// Returns how far down the navigation reaches, counted from its own top edge. Rows are filled from
// left to right; a rail is the case with one column.
float Sheet::ApplyNavigation(const Mode& mode, float width) {
    const Design& design = mode.design;
    const int count = static_cast<int>(categoryButtons.size());
    // Four categories on a sheet 1000 wide get 4 columns, not 5. The inner max keeps the upper
    // limit at 1 for an empty list, as clamp requires it not to lie under the lower one.
    const int columns = design.HasTabs() ? std::clamp(TabColumns(mode.size.x), 1, std::max(count, 1)) : 1;
    const float buttonWidth = CellWidth(width - 2 * design.side, columns, design.gap);

    float y = design.top;
    for (int first = 0; first < count; first += columns) {
        const int end = std::min(first + columns, count);
        float height = design.categoryHeight;
        // The whole row is measured before its first button is placed, because its buttons share
        // the height of the tallest label.
        for (int i = first; i < end; ++i) {
            Text* label = TextOf(categoryButtons[i].get());
            SetTypography(label, design.labelSize, i == selectedCategory ? Style::Bold : Style::Normal, kMiddleLeft);
            if (label) label->style.wrap = !phoneLandscape;
            if (design.growsWithLabels)
                height = std::max(height, GetNavigationButtonHeight(label, buttonWidth - design.labelLeft - design.labelRight));
        }
        for (int i = first; i < end; ++i) {
            const Button* button = categoryButtons[i].get();
            // A missing button leaves its cell blank, and the others keep their places.
            if (!button) continue;
            Place(ElementOf(button), design.side + static_cast<float>(i - first) * (buttonWidth + design.gap), y, buttonWidth, height);
            PlaceIconAndLabel(button->Host(), design, {buttonWidth, height});
        }
        y += height + design.gap;
    }
    // y already holds a gap after the last row, which is exchanged for the wider space above the
    // shortcuts. Five categories on a phone give y = 282, so the shortcuts start at 282 - 4 + 8 =
    // 286.
    return ShortcutCount() == 0 ? y : ApplyShortcuts(mode, width, y - design.gap + design.aboveShortcuts) + design.belowShortcuts;
}

// Returns the lower edge of the shortcuts. It needs at least one of them, which ApplyNavigation
// checks, or tabs would be divided into 0 columns.
float Sheet::ApplyShortcuts(const Mode& mode, float width, float top) {
    const Design& design = mode.design;
    const int count = ShortcutCount();
    // As tabs, two shortcuts share the full width in two columns. A phone keeps its three even
    // when fewer are there.
    const int columns = design.HasTabs() ? std::min({design.shortcutColumns, TabColumns(mode.size.x), count}) : design.shortcutColumns;
    const float inner = width - 2 * design.shortcutSide;
    const Vector2 cell{CellWidth(inner, columns, design.gap), design.shortcutHeight};
    const float height = (cell.y + design.gap) * static_cast<float>(RowsOf(count, columns)) - design.gap;
    Place(shortcuts.get(), design.shortcutSide, top, inner, height);
    Place(Child(*shortcuts->Host().Parent(), "ShortcutsDivider"), design.shortcutSide, top - design.aboveDivider, inner, 1);

    for (int i = 0; i < count; ++i) {
        const SceneObject& button = *shortcuts->Host().Children()[i];
        Text* label = button.FindBelow<Text>(Inactive::Include);
        PlaceCell(button.Get<Element>(), i, columns, cell, design.gap);
        if (phoneLandscape) {
            StackIconOnLabel(button, label, cell);
        } else {
            SetTypography(label, design.labelSize, Style::Normal, kMiddleLeft);
            PlaceIconAndLabel(button, design, cell);
        }
    }
    return top + height;
}

void Sheet::PlaceIconAndLabel(const SceneObject& button, const Design& design, Vector2 size) {
    constexpr float kIconSize = 24;
    Element* icon = Child(button, "Icon");
    ShowHost(Ref(icon), !design.HasTabs());
    Place(icon, 12, (size.y - kIconSize) / 2, kIconSize, kIconSize);
    const float width = std::max(size.x - design.labelLeft - design.labelRight, 1.0f);
    Place(ElementOf(button.FindBelow<Text>(Inactive::Include)), design.labelLeft, 0, width, size.y);
}

// Places the buttons and the text of the footer, or hands over to ApplyPhoneActions, whose layout
// has neither footer text nor rule.
void Sheet::ApplySessionActions(const Mode& mode, float footerHeight) {
    constexpr float kHeight = 48, kBetween = 12, kSideBySideWidth = 396;
    Show(Host().FindChild("FooterRule"), !phoneLandscape);
    ShowHost(footer, !phoneLandscape);
    if (phoneLandscape) return ApplyPhoneActions(mode);

    const Vector2 size = mode.size;
    const float top = size.y - footerHeight, width = mode.stacked ? size.x - 24 : kSideBySideWidth;
    Place(Child(Host(), "FooterRule"), 24, top, size.x - 48, 1);
    // Of the 148 units the buttons cover 12 to 60 and the text 72 to 140. Side by side on a sheet
    // 1200 wide, the text ends at 756 and the buttons start at 780.
    if (mode.stacked) {
        Place(actionBar.get(), 12, top + 12, width, kHeight);
        Place(footer.get(), 24, top + 72, size.x - 48, footerHeight - 80);
    } else {
        Place(actionBar.get(), size.x - width - 24, top + (footerHeight - kHeight) / 2, width, kHeight);
        Place(footer.get(), 24, top + 12, size.x - width - 72, footerHeight - 24);
    }

    const int count = static_cast<int>(actions.size());
    for (int i = 0; i < count; ++i) {
        PlaceCell(actions[i].element.get(), i, count, {CellWidth(width, count, kBetween), kHeight}, kBetween);
        SetTypography(TextOf(actions[i].element.get()), 20, Style::Bold);
    }
    if (Text* text = TextOf(footer.get())) {
        SetTypography(text, Legible(14), Style::Normal, kMiddleLeft);
        text->color = {0.62f, 0.68f, 0.74f, 1};
        text->style.lineSpacing = 2;
    }
}

// At the foot of the rail: resume across it, the others in two columns below.
void Sheet::ApplyPhoneActions(const Mode& mode) {
    // The same height that PhoneRailHeight reserved, so the bar ends 12 above the lower edge
    // without reaching the shortcuts.
    const float width = mode.design.railWidth - 24, height = GetPhoneActionsHeight();
    Place(actionBar.get(), 12, mode.size.y - height - PhoneActionsBottom, width, height);
    Place(resumeAction.get(), 0, 0, width, PhoneResumeHeight);
    SetTypography(TextOf(resumeAction.get()), 20, Style::Bold);

    // Advances only for actions that exist, so a missing one leaves no hole. With resume, the
    // first pair starts at 48 + 8 = 56.
    int slot = 0;
    const auto add = [&](const Part& action) {
        if (!action) return;
        PlaceCell(action.get(), slot++, 2, {CellWidth(width, 2, PhoneActionGap), PhoneActionHeight}, PhoneActionGap,
                  resumeAction ? PhoneResumeHeight + PhoneActionGap : 0);
        SetTypography(TextOf(action.get()), 17, Style::Bold);
    };
    add(restartAction);
    add(quitAction);
    // The three named actions have their places already; without this test they would be placed a
    // second time in a later cell.
    for (const Action& action : actions)
        if (action.element != resumeAction && action.element != restartAction && action.element != quitAction) add(action.element);
}
