// All around the page: header, navigation, actions and footer.
#include <algorithm>

#include "engine/ui/Button.h"
#include "engine/ui/ScrollArea.h"
#include "ui/settings/SheetParts.h"
#include "ui/settings/ZELK_UI_SettingsLayout.h"

using namespace engine;
using namespace sheet_parts;
using namespace widgets;
using Sheet = ZELK_UI_SettingsLayout;

namespace {

constexpr float PhoneNavigationTop = 42, PhoneNavigationGap = 4, PhoneCategoryHeight = 44, PhoneShortcutHeight = 48;
constexpr int PhoneShortcutColumns = 3;
constexpr float PhoneResumeHeight = 48, PhoneActionHeight = 44, PhoneActionGap = 8, PhoneActionsBottom = 12;
constexpr float MinimumPageViewportHeight = 100, MinimumCompactSafeWidth = 320, MinimumCompactSafeHeight = 360;

constexpr Vector2 kFullSheet{1200, 760};
constexpr float kAroundSheet = 48;    // that a screen must have to spare for the full one
constexpr float kStackedBelow = 760;  // width of the sheet under which the footer goes below the actions
constexpr float kCategoryHeight = 52, kGap = 8, kIconSize = 24;

float GetNavigationButtonHeight(const Text* label, float width) {
    return label ? std::max(kCategoryHeight, HeightAt(*label, width, 12)) : kCategoryHeight;
}

// Of the cell in a grid that fills row by row
Vector2 CornerOf(int index, int columns, Vector2 cell, Vector2 gap) { return Vector2(index % columns, index / columns) * (cell + gap); }

void PlaceCell(Element* element, int index, int columns, Vector2 cell, Vector2 gap, float top = 0) {
    const Vector2 corner = CornerOf(index, columns, cell, gap);
    Sheet::Place(element, corner.x, top + corner.y, cell.x, cell.y);
}

void PlaceIconAndLabel(const SceneObject& button, Text* label, bool withIcon, float labelX, float labelWidth, float height) {
    Element* icon = Child(button, "Icon");
    ShowHost(Ref(icon), withIcon);
    Sheet::Place(icon, 12, (height - kIconSize) / 2, kIconSize, kIconSize);
    Sheet::Place(ElementOf(label), labelX, 0, std::max(labelWidth, 1.0f), height);
}

void StackIconOnLabel(const SceneObject& button, Text* label, Vector2 size) {
    Element* icon = Child(button, "Icon");
    ShowHost(Ref(icon), true);
    Sheet::Place(icon, (size.x - 20) / 2, 5, 20, 20);
    if (!label) return;
    SetTypography(label, 13, Style::Normal, kCentre);
    label->style.wrap = false;
    label->style.autoSize = true;
    label->style.minSize = 10;
    const float top = icon ? 25 : 0;
    Sheet::Place(ElementOf(label), 0, top, size.x, size.y - top);
}

}

int Sheet::ShortcutCount() const { return shortcuts ? static_cast<int>(shortcuts->Host().Children().size()) : 0; }

float Sheet::GetPhoneActionsHeight() const {
    const int others = static_cast<int>(actions.size()) - (resumeAction ? 1 : 0);
    const float rest = static_cast<float>(RowsOf(others, 2)) * (PhoneActionHeight + PhoneActionGap);
    return resumeAction ? PhoneResumeHeight + rest : std::max(rest - PhoneActionGap, 0.0f);
}

float Sheet::RailHeight() {
    const int categories = static_cast<int>(categoryButtons.size());
    float height = static_cast<float>(ShortcutCount() * 64 + std::max(0, categories - 1) * 8 + 32);
    for (int i = 0; i < categories; ++i) {
        Text* label = TextOf(categoryButtons[i].get());
        SetTypography(label, 20, i == selectedCategory ? Style::Bold : Style::Normal);
        height += GetNavigationButtonHeight(label, 204);
    }
    return height;
}

Sheet::Mode Sheet::DecideMode() {
    const Vector2 safe{appliedSafeArea.width, appliedSafeArea.height};
    const float scale = std::min({last.density, safe.x / MinimumCompactSafeWidth, safe.y / MinimumCompactSafeHeight});
    const Vector2 room = safe / scale;
    const bool compact = glm::any(glm::lessThan(glm::min(room, safe / last.scale), kFullSheet + kAroundSheet));

    const bool lowAndWide = compact && room.y <= 560 && room.x > room.y;
    const float needed = PhoneNavigationTop + static_cast<float>(categoryButtons.size()) * (PhoneCategoryHeight + PhoneNavigationGap) +
                         static_cast<float>(RowsOf(ShortcutCount(), PhoneShortcutColumns)) * (PhoneShortcutHeight + PhoneNavigationGap) +
                         PhoneActionGap + GetPhoneActionsHeight() + PhoneActionsBottom;
    phoneLandscape = lowAndWide && room.y >= needed;
    if (!compact) return {.size = kFullSheet};
    if (phoneLandscape) return {.size = room, .scale = scale / last.scale, .railWidth = 240, .compact = true};

    const Vector2 size = glm::min(room - 24.0f, Vector2{kFullSheet.x, safe.y > safe.x ? 960 : kFullSheet.y});
    const bool tabs = lowAndWide || size.x < kStackedBelow || size.y < RailHeight() + 180;
    return {.size = size, .scale = scale / last.scale, .compact = true, .tabs = tabs, .tabsScroll = lowAndWide};
}

void Sheet::ApplyCategoryLayout() {
    const bool wasPhone = phoneLandscape;
    Mode mode = DecideMode();
    const bool phone = phoneLandscape;
    const Vector2 size = mode.size;
    PlaceSheet(size, mode.scale);

    const float headerHeight = phone ? 0 : mode.compact && !mode.tabs ? 88 : 76;
    const float footerHeight = phone ? 0 : size.x < kStackedBelow ? 148 : mode.compact ? 92 : 84;
    const float bodyHeight = size.y - headerHeight - footerHeight;
    ApplyHeader(mode, headerHeight);

    const float navigationWidth = mode.tabs ? size.x - 24 : mode.railWidth;
    const float used = ApplyNavigation(mode, navigationWidth), navigationHeight = mode.tabs ? used : bodyHeight;
    mode.tabsScroll |= mode.tabs && bodyHeight - navigationHeight - 12 < MinimumPageViewportHeight;
    MoveNavigation(mode.tabsScroll);
    Place(navigation.get(), mode.tabs && !mode.tabsScroll ? 12 : 0, mode.tabsScroll ? 0 : headerHeight, navigationWidth, navigationHeight);
    pageTop = mode.tabsScroll ? navigationHeight : 0;

    const float x = phone ? mode.railWidth : mode.tabs ? 12 : mode.railWidth + 16;
    const float y = phone ? 48 : headerHeight + (mode.tabsScroll ? 0 : mode.tabs ? navigationHeight : 8);
    const float width = std::max(size.x - x - (phone ? 0 : mode.tabs ? 12 : 24), 1.0f);
    const float height = std::max(size.y - y - footerHeight - (phone ? 0 : 12), 1.0f);
    Place(viewport.get(), x, y, width, height);

    ApplyPageLayout(width, mode.compact ? 48 : 44);
    ApplySessionActions(mode, footerHeight);
    SizeDropdownTemplates(phone ? size.y * 0.6f : Clamp(height - 20, 100, 280), phone != wasPhone);
}

void Sheet::ApplyHeader(const Mode& mode, float height) {
    Place(header.get(), 0, 0, mode.size.x, height);
    Show(header->Host().FindChild("HeaderRule"), !phoneLandscape);
    Place(closeButton.get(), mode.size.x - 68, phoneLandscape ? 4 : 16, 44, 44);
    SetTypography(TextOf(closeButton.get()), 24, Style::Bold);
    if (!title) return;

    SceneObject& parent = phoneLandscape ? navigation->Host() : header->Host();
    if (title->Host().Parent() != &parent) title->Host().SetParent(&parent, Keep::LocalPose);
    if (phoneLandscape) Place(title.get(), 12, 4, mode.railWidth - 24, 32);
    else Place(title.get(), 24, 0, mode.size.x - 120, height);
    SetTypography(TextOf(title.get()), phoneLandscape ? 22 : 30, Style::BoldCapitals, kMiddleLeft);
    Paint(Ref(TextOf(title.get())), accentColor);
}

void Sheet::MoveNavigation(bool intoContent) {
    SceneObject& object = navigation->Host();
    SceneObject* parent = intoContent ? &content->Host() : navigationParent.get();
    if (object.Parent() == parent) return;
    object.SetParent(parent, Keep::LocalPose);
    object.SetSiblingIndex(intoContent ? 0 : navigationSiblingIndex);
}

float Sheet::ApplyNavigation(const Mode& mode, float width) {
    const bool phone = phoneLandscape;
    const int count = static_cast<int>(categoryButtons.size());
    const int columns = mode.tabs ? std::max(std::min(mode.size.x < 420 ? 2 : mode.size.x < 920 ? 3 : 5, count), 1) : 1;
    const float buttonWidth = mode.tabs ? CellWidth(width, columns, kGap) : width - 24;
    const float labelX = mode.tabs ? 8 : phone ? 40 : 44, labelWidth = buttonWidth - (mode.tabs ? 16 : phone ? 44 : 52);
    const float gap = phone ? PhoneNavigationGap : kGap;

    float y = mode.tabs ? 0 : phone ? PhoneNavigationTop : 12;
    for (int first = 0; first < count; first += columns) {
        const int end = std::min(first + columns, count);
        float height = phone ? PhoneCategoryHeight : kCategoryHeight;
        for (int i = first; i < end; ++i) {
            Text* label = TextOf(categoryButtons[i].get());
            SetTypography(label, mode.tabs ? 18 : phone ? 17 : 20, i == selectedCategory ? Style::Bold : Style::Normal, kMiddleLeft);
            if (label) label->style.wrap = !phone;
            if (mode.compact && !phone) height = std::max(height, GetNavigationButtonHeight(label, labelWidth));
        }
        for (int i = first; i < end; ++i) {
            const Button* button = categoryButtons[i].get();
            if (!button) continue;
            Place(ElementOf(button), mode.tabs ? static_cast<float>(i - first) * (buttonWidth + kGap) : 12, y, buttonWidth, height);
            PlaceIconAndLabel(button->Host(), TextOf(button), !mode.tabs, labelX, labelWidth, height);
        }
        y += height + gap;
    }
    return ShortcutCount() == 0 ? y : ApplyShortcuts(mode, width, y - gap + (phone ? 8 : 20)) + (mode.tabs ? 16 : 0);
}

float Sheet::ApplyShortcuts(const Mode& mode, float width, float top) {
    const bool phone = phoneLandscape;
    const int count = ShortcutCount();
    const int columns = phone ? PhoneShortcutColumns : mode.tabs ? std::min(mode.size.x < 420 ? 2 : 3, count) : 1;
    const float inset = mode.tabs ? 0 : phone ? 8 : 24, gap = phone ? PhoneNavigationGap : kGap;
    const Vector2 cell{CellWidth(width - inset, columns, gap), mode.compact && !phone ? 56 : PhoneShortcutHeight};
    const float height = (cell.y + gap) * static_cast<float>(RowsOf(count, columns)) - gap;
    Place(shortcuts.get(), inset / 2, top, width - inset, height);
    Place(Child(*shortcuts->Host().Parent(), "ShortcutsDivider"), inset / 2, top - (phone ? 4 : 10), width - inset, 1);

    for (int i = 0; i < count; ++i) {
        const SceneObject& button = *shortcuts->Host().Children()[i];
        Text* label = button.FindBelow<Text>(Inactive::Include);
        PlaceCell(button.Get<Element>(), i, columns, cell, Vector2{gap});
        if (phone) {
            StackIconOnLabel(button, label, cell);
            continue;
        }
        SetTypography(label, mode.tabs ? 18 : 20, Style::Normal, kMiddleLeft);
        PlaceIconAndLabel(button, label, !mode.tabs, mode.tabs ? 8 : 44, cell.x - (mode.tabs ? 16 : 52), cell.y);
    }
    return top + height;
}

void Sheet::ApplySessionActions(const Mode& mode, float footerHeight) {
    constexpr float kHeight = 48, kBetween = 12;
    const Vector2 size = mode.size;
    const float top = size.y - footerHeight;
    Show(Host().FindChild("FooterRule"), !phoneLandscape);
    ShowHost(footer, !phoneLandscape);
    if (phoneLandscape) return ApplyPhoneActions(mode);

    const bool stacked = size.x < kStackedBelow;
    const float width = stacked ? size.x - 24 : 396;
    Place(Child(Host(), "FooterRule"), 24, top, size.x - 48, 1);
    Place(actionBar.get(), stacked ? 12 : size.x - width - 24, top + (stacked ? 12 : (footerHeight - kHeight) / 2), width, kHeight);
    const int count = static_cast<int>(actions.size());
    for (int i = 0; i < count; ++i) {
        PlaceCell(actions[i].element.get(), i, count, {CellWidth(width, count, kBetween), kHeight}, Vector2{kBetween});
        SetTypography(TextOf(actions[i].element.get()), 20, Style::Bold);
    }

    if (stacked) Place(footer.get(), 24, top + 72, size.x - 48, footerHeight - 80);
    else Place(footer.get(), 24, top + 12, size.x - width - 72, footerHeight - 24);
    if (Text* text = TextOf(footer.get())) {
        SetTypography(text, 14, Style::Normal, kMiddleLeft);
        text->color = {0.62f, 0.68f, 0.74f, 1};
        text->style.lineSpacing = 2;
    }
}

// At the foot of the rail: resume across it, the others in two columns below.
void Sheet::ApplyPhoneActions(const Mode& mode) {
    const float width = mode.railWidth - 24, height = GetPhoneActionsHeight();
    Place(actionBar.get(), 12, mode.size.y - height - PhoneActionsBottom, width, height);
    Place(resumeAction.get(), 0, 0, width, PhoneResumeHeight);
    SetTypography(TextOf(resumeAction.get()), 20, Style::Bold);

    int slot = 0;
    const auto add = [&](const Part& action) {
        if (!action) return;
        PlaceCell(action.get(), slot++, 2, {CellWidth(width, 2, PhoneActionGap), PhoneActionHeight}, Vector2{PhoneActionGap},
                  resumeAction ? PhoneResumeHeight + PhoneActionGap : 0);
        SetTypography(TextOf(action.get()), 17, Style::Bold);
    };
    add(restartAction);
    add(quitAction);
    for (const Action& action : actions)
        if (action.element != resumeAction && action.element != restartAction && action.element != quitAction) add(action.element);
}

// Without a navigation: all cards in a grid, and below them the actions and the footer.
void Sheet::ApplyLegacyLayout() {
    constexpr Vector2 kFull{1600, 900};
    constexpr float kCardHeight = 604, kActionHeight = 54, kActionGap = 12, kFooterHeight = 44;
    phoneLandscape = false;
    const Vector2 safe{appliedSafeArea.width, appliedSafeArea.height};
    const bool compact = glm::any(glm::lessThan(safe / std::max(last.density, last.scale), kFull));
    const Vector2 size = compact ? safe / last.density - 24.0f : kFull;
    PlaceSheet(size, compact ? last.density / last.scale : 1);

    const float headerHeight = compact ? 72 : 112, margin = compact ? 12 : 32, width = size.x - 2 * margin;
    Place(header.get(), 0, 0, size.x, headerHeight);
    Place(viewport.get(), margin, headerHeight, width, size.y - headerHeight - 16);
    Place(closeButton.get(), size.x - (compact ? 64 : 92), compact ? 8 : 24, 52, 52);
    if (compact) Place(title.get(), 24, 8, size.x - 100, 52);
    else Place(title.get(), 40, 24, 350, 56);
    if (Text* text = TextOf(title.get())) text->style.size = compact ? 32 : 48;

    const int columns = !compact ? 3 : width >= 720 ? 2 : 1, cardCount = static_cast<int>(cards.size());
    const float gap = compact ? 16 : 30;
    for (int i = 0; i < cardCount; ++i) PlaceCell(cards[i].get(), i, columns, {CellWidth(width, columns, gap), kCardHeight}, Vector2{gap});

    const int actionColumns = width >= 480 ? 3 : 2, actionCount = static_cast<int>(actions.size());
    for (int i = 0; i < actionCount; ++i) {
        Element* action = actions[i].element.get();
        if (compact) {
            PlaceCell(action, i, actionColumns, {CellWidth(width, actionColumns, kActionGap), kActionHeight}, Vector2{kActionGap});
        } else if (action) {
            action->position = actions[i].position;
            action->sizeDelta = actions[i].size;
        }
    }
    const float barTop = compact ? static_cast<float>(RowsOf(cardCount, columns)) * (kCardHeight + gap) : 644;
    const float barHeight =
        compact ? static_cast<float>(RowsOf(actionCount, actionColumns)) * (kActionHeight + kActionGap) - kActionGap : kActionHeight;
    const float footerTop = compact ? barTop + barHeight + 24 : 728;
    Place(actionBar.get(), 0, barTop, width, barHeight);
    Place(footer.get(), 8, footerTop, width - 16, kFooterHeight);
    Place(content.get(), 0, 0, width, footerTop + kFooterHeight);

    for (const Label& label : texts) {
        if (!label.text) continue;
        TextStyle& style = label.text->style;
        style.autoSize = compact;
        style.minSize = std::min(16.0f, label.authoredSize);
        style.size = style.maxSize = compact ? std::min(22.0f, label.authoredSize) : label.authoredSize;
    }
    SizeDropdownTemplates(compact ? Clamp(size.y - 96, 100, 250) : 250, true);
    scroll->vertical = compact;
    scroll->StopMovement();
    scroll->Set(1);
}
