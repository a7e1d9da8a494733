// Where everything in the panel lies. A wide panel has its rail left of the list, a compact one above it; in a narrow list
// the controls go below their names. Only the stacking of rows and cards is left to the engine.
#include <algorithm>
#include <cmath>

#include "engine/core/Screen.h"
#include "engine/ui/Button.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Element.h"
#include "engine/ui/FadeGroup.h"
#include "engine/ui/Layout.h"
#include "engine/ui/LayoutHints.h"
#include "engine/ui/ScrollArea.h"
#include "engine/ui/Slider.h"
#include "engine/ui/Text.h"
#include "engine/ui/TextField.h"
#include "engine/ui/Toggle.h"
#include "featurelab/panel/ZELK_FeatureLabUI.h"
#include "featurelab/panel/ZELK_FeatureLabUIFactory.h"
#include "ui/Widgets.h"
#include "ui/ZELK_UIFonts.h"
#include "ui/ZELK_UIManager.h"

using namespace engine;
using LabUI = ZELK_FeatureLabUI;
using UI = ZELK_FeatureLabUIFactory;

namespace {

constexpr float kMargin = 24, kGap = 8;
constexpr float kControlHeight = 48, kSmallButton = 44;
// The second limit counts within the compact layout alone: there the rail has two columns below
// 420 and three from 420 up.
constexpr float kCompactBelow = 760, kTwoColumnsBelow = 420;  // width of the panel
constexpr float kStackedBelow = 440;                          // width of a row's content
// LayoutFooter counts from the lower edge: its rule lies 92 above it, and the buttons reach from
// 70 to 22 above it. Both must fit in this height.
constexpr float kFooterHeight = 104;

// The width is kept at 1 or more so that a very narrow panel never asks for a measure at zero or
// less. Rounding up keeps a fraction of a unit from cutting the last line.
float TextHeight(const Text& text, float width) { return std::ceil(text.PreferredSize(std::max(width, 1.0f)).y); }

// Of something that grows when its text wraps
float HeightFor(const Text& text, float width, float least) { return std::max(least, TextHeight(text, width) + kGap); }

// Works for widgets and Elements alike, because RectOf goes through the host object.
void Place(const Component& widget, float x, float y, float width, float height) { UI::Place(UI::RectOf(widget), x, y, width, height); }

// The path must exist, since the result of the search is used unchecked. A slash steps down one
// level, as in "Header/Title".
Element& Child(const Element& parent, std::string_view path) { return Element::On(*parent.Host().FindChild(path)); }

// The controls of a row. Each gives its height.

float LayoutToggle(const Toggle& pill, float width) {
    // Flush with the right edge and centred in height: (48 - 26) / 2 leaves 11 above and below.
    Place(pill, width - UI::kPillSize.x, (kControlHeight - UI::kPillSize.y) / 2, UI::kPillSize.x, UI::kPillSize.y);
    return kControlHeight;
}

// At a width of 300 the value takes 168 to 300 and the slider 0 to 156, with 12 between them.
// Below 192 the slider stops shrinking at 48. A value that wraps makes both taller.
float LayoutSlider(const Slider& slider, const Text& value, float width) {
    constexpr float kValueWidth = 132, kBeforeValue = 12, kShortest = 48;
    const float height = HeightFor(value, kValueWidth, kControlHeight);
    Place(value, width - kValueWidth, 0, kValueWidth, height);
    Place(slider, 0, 0, std::max(kShortest, width - kValueWidth - kBeforeValue), height);
    return height;
}

// Each arrow and its gap take 52, so at a width of 300 the value gets 196, starting at 52. If it
// wraps, the arrows keep their height and stay centred: at a height of 70 they start at 11.
float LayoutEnum(const Element& ctrl, const Text& value, float width) {
    constexpr float kBeside = kSmallButton + kGap;
    const float height = HeightFor(value, width - 2 * kBeside, kControlHeight), top = (height - kControlHeight) / 2;
    Place(Child(ctrl, "Prev"), 0, top, kSmallButton, kControlHeight);
    Place(Child(ctrl, "Next"), width - kSmallButton, top, kSmallButton, kControlHeight);
    Place(value, kBeside, 0, width - 2 * kBeside, height);
    return height;
}

// The status stands above the button. A missing or empty one takes no room, so the button moves to
// the top. A status 17 high puts the button at 25, while its own box stays 17 high without the
// gap.
float LayoutAction(const Button& run, const Text* status, float width) {
    const float statusHeight = status && !status->Value().empty() ? TextHeight(*status, width) + kGap : 0;
    const float buttonHeight = HeightFor(UI::LabelOf(run), width - kMargin, kControlHeight);
    if (status) Place(*status, 0, 0, width, std::max(0.0f, statusHeight - kGap));
    Place(run, 0, statusHeight, width, buttonHeight);
    return statusHeight + buttonHeight;
}

float LayoutReadout(const Text& value, float width) {
    const float height = HeightFor(value, width, kControlHeight);
    Place(value, 0, 0, width, height);
    return height;
}

}

// Texts wrap and keep their size, in the font of the menu that owns the panel.
void LabUI::ApplyTypography() {
    // The first text found in the owner's settings serves as the font sample, even an inactive
    // one, as that menu may be hidden just now. Without a sample the common text font is used.
    const Text* sample = settingsOwner && settingsOwner->settings ? settingsOwner->settings->FindBelow<Text>(Inactive::Include) : nullptr;
    // The least size is divided by the canvas scale to give canvas units, so a scale of 2 halves
    // it. Mobile screens set no lower limit here.
    const float least = Screen::mobile ? 0 : widgets::kLeastType / canvas->ScaleFactor();
    const std::shared_ptr<const Font> font = sample ? sample->style.font : ZELK_UIFonts::TextFont();
    // Starts from maxSize, which stays untouched here, instead of the current size. Text enlarged
    // for a small scale can therefore shrink again when the scale grows.
    const auto enlarge = [least](TextStyle& style) { style.size = std::max(style.maxSize, least); };
    // The toast lies outside the panel, so the walk below does not reach it.
    enlarge(toast->style);
    panel->Host().Each<Text>(
        [&](Text& text) {
            TextStyle& style = text.style;
            if (font) style.font = font;
            enlarge(style);
            style.autoSize = false;
            style.wrap = true;
            style.margins = {};
        },
        Inactive::Include);
    // RefreshLayout compares these two with the current values and comes back here when either
    // differs.
    typographyOwner = settingsOwner;
    typographyScale = canvas->ScaleFactor();
}

// The order matters. Fonts come first because heights are measured from the text. The header
// returns where the body starts, and the body must place the list before LayoutRow reads its
// width. The rebuild comes last, to stack the rows by the heights they have just been given.
void LabUI::RefreshLayout(bool force) {
    if (!canvas || !panel || !listContent) return;
    if (typographyOwner != settingsOwner || typographyScale != canvas->ScaleFactor()) {
        ApplyTypography();
        force = true;
    }
    PlacePanel();
    const Vector2 size = panel->Size(), change = size - lastPanelSize;
    // The panel is placed on every call, since it can move without changing size. The costly rest
    // is skipped unless its size changed by about 0.00001 units or more, or the caller forces it.
    if (!force && glm::dot(change, change) < 1e-10f) return;
    lastPanelSize = size;

    const bool compact = size.x < kCompactBelow;
    LayoutBody(size, LayoutHeader(size.x, compact), compact);
    LayoutFooter(size);
    for (Row& row : rows) LayoutRow(row);
    Layout::Rebuild(*listContent);
}

void LabUI::PlacePanel() {
    constexpr float kDockedWidth = 480, kDockedMargin = 16;
    constexpr Vector2 kLargest{1120, 740}, kLargestUpright{1120, 960};
    constexpr float kPhoneUnits = 600;  // along the shorter side of its screen
    // Without an owner the panel docks at the left, from 16 to 496, and spans the canvas height
    // less 16 at both ends. The scale goes back to 1 because an earlier owner may have left
    // another.
    if (!settingsOwner) {
        panel->Host().SetLocalScale(Vector3{1});
        return UI::SetAnchors(*panel, {0, 0}, {0, 1}, Vector2{kDockedMargin}, {kDockedMargin + kDockedWidth, -kDockedMargin});
    }

    const Rectangle safe = Screen::SafeArea();
    const Vector2 screen(Screen::width, Screen::height), room{safe.width, safe.height}, centre = Vector2{safe.x, safe.y} + room / 2.0f;
    const float canvasScale = canvas->ScaleFactor();
    // Pixels per unit of the panel. On a phone 1080 pixels across its shorter side this is 1080 /
    // 600 = 1.8; elsewhere the panel follows the canvas.
    const float scale = Screen::mobile ? std::max(1.0f, std::min(screen.x, screen.y) / kPhoneUnits) : canvasScale;
    // The canvas already applies its own scale, so the panel carries just the ratio: 1.8 on a
    // canvas at 1.2 gives 1.5.
    panel->Host().SetLocalScale(Vector3{scale / canvasScale});
    // The position is in canvas units but the size is in the panel's own, hence the two divisors.
    // A safe area of 2400 x 1080 at scale 1.8 leaves about 1309 x 576, which the upper limit cuts
    // to 1120 x 576.
    UI::Pin(*panel, Vector2{0.5f}, (centre - screen / 2.0f) / canvasScale,
            glm::min(room / scale - kMargin, room.y > room.x ? kLargestUpright : kLargest));
}

// Returns the y at which the body starts: 88 + 56 + 32 = 176 when wide, 164 when compact. The
// title stops 20 short of the close button.
float LabUI::LayoutHeader(float width, bool compact) {
    constexpr float kSearchHeight = 56, kAround = 16;
    const float height = compact ? 76 : 88, inner = width - 2 * kMargin, closeX = width - kMargin - kSmallButton;
    Place(Child(*panel, "Header"), 0, 0, width, height);
    Place(Child(*panel, "Header/Title"), kMargin, 0, closeX - kSmallButton, height);
    Place(Child(*panel, "Header/Close"), closeX, kAround, kSmallButton, kSmallButton);
    Place(Child(*panel, "HeaderRule"), kMargin, height, inner, 1);
    Place(*search, kMargin, height + kAround, inner, kSearchHeight);
    return height + kSearchHeight + 2 * kAround;
}

void LabUI::LayoutBody(Vector2 size, float top, bool compact) {
    constexpr float kWideRail = 240, kCompactRailShare = 0.3f;
    const float bottom = size.y - kFooterHeight;
    const float railWidth = compact ? size.x - 2 * kMargin : kWideRail;
    // The rail is laid out before its height is chosen, because wrapped labels decide how high its
    // content is. A compact rail then gets at most 30% of the panel's height and scrolls beyond
    // that.
    const float railContent = LayoutRail(railWidth, !compact ? 1 : size.x < kTwoColumnsBelow ? 2 : 3, compact);
    const float railHeight = compact ? std::min(railContent, kCompactRailShare * size.y) : bottom - top;
    Place(*categoryScroll, kMargin, top, railWidth, railHeight);
    categoryScroll->vertical = railContent > railHeight;

    // The wide list starts at 240 + 48 = 288 and the rule at 276, midway between rail and list. In
    // a compact panel a gap of 16 lies below the rail, with the rule in its middle.
    const Vector2 corner = compact ? Vector2{kMargin, top + railHeight + 2 * kGap} : Vector2{railWidth + 2 * kMargin, top};
    const Vector2 list{size.x - corner.x - kMargin, std::max(bottom - corner.y, 1.0f)};
    Place(*featureScroll, corner.x, corner.y, list.x, list.y);
    Place(*emptyState, corner.x, corner.y, list.x, list.y);

    const Element& rule = Child(*panel, "NavigationRule");
    if (compact) Place(rule, kMargin, corner.y - kGap, railWidth, 1);
    else Place(rule, corner.x - kMargin / 2, top, 1, list.y);
}

// Goes through each line of buttons twice: first to find the tallest label, then to place them all
// at that height. Three columns in a width of 700 give (700 - 12 - 16) / 3 = 224 per button.
float LabUI::LayoutRail(float width, int columns, bool compact) {
    const int count = static_cast<int>(railButtons.size());
    const float buttonWidth = (width - UI::kScrollGutter - kGap * static_cast<float>(columns - 1)) / static_cast<float>(columns);
    float y = 0;
    for (int first = 0; first < count; first += columns) {
        const int end = std::min(first + columns, count);
        float height = compact ? 52 : 56;
        for (int i = first; i < end; ++i) {
            Text& label = UI::LabelOf(*railButtons[i]);
            // maxSize is set along with the others because ApplyTypography derives the size from
            // it.
            label.style.size = label.style.minSize = label.style.maxSize = compact ? 18 : UI::kBodyType;
            height = HeightFor(label, buttonWidth - kMargin, height);
        }
        for (int i = first; i < end; ++i)
            Place(*railButtons[i], (buttonWidth + kGap) * static_cast<float>(i - first), y, buttonWidth, height);
        y += height + kGap;
    }
    // Takes off the gap after the last line. Two lines of 56 give 64 + 64 - 8 = 120.
    return navigationContent->sizeDelta.y = y - kGap;
}

void LabUI::LayoutFooter(Vector2 size) {
    constexpr float kCountWidth = 80, kBetween = 12, kWidestButton = 240;
    const float y = size.y - 70, inner = size.x - 2 * kMargin;
    // The buttons share what the count and two gaps leave: 164 each in a panel 480 wide. In one of
    // 1120 they would get 484 and are held at 240.
    const float buttonWidth = std::min((inner - kCountWidth - 2 * kBetween) / 2, kWidestButton);
    Place(Child(*panel, "FooterRule"), kMargin, size.y - 92, inner, 1);
    Place(Child(*panel, "ResetCategory"), kMargin, y, buttonWidth, kControlHeight);
    Place(Child(*panel, "ResetAll"), kMargin + buttonWidth + kBetween, y, buttonWidth, kControlHeight);
    Place(*footerCount, size.x - kMargin - kCountWidth, y, kCountWidth, kControlHeight);
}

// A list 800 wide leaves 752: the name gets 280, the upper limit, and the controls 448 from x 304.
// A list 400 wide leaves 352, so the controls move below the name and both take the full width.
void LabUI::LayoutRow(Row& row) const {
    constexpr float kInsets = 48, kLeastHead = 56;  // those of list and row
    const float width = std::max(1.0f, listContent->Size().x - kInsets);
    const bool stacked = width < kStackedBelow;
    const float nameWidth = stacked ? width : Clamp(0.38f * width, 220, 280), ctrlX = stacked ? 0 : nameWidth + kMargin;
    const float nameHeight = HeightFor(*row.nameLabel, nameWidth, kLeastHead), ctrlHeight = LayoutControls(row, width - ctrlX);
    const float height = stacked ? nameHeight + kGap + ctrlHeight : std::max(nameHeight, ctrlHeight);

    LayoutHints& hints = *row.head->Host().Get<LayoutHints>();
    // Minimum and preferred height are the same, so the stack neither squeezes nor shortens the
    // head.
    hints.min.y = hints.preferred.y = height;
    Place(*row.nameLabel, 0, 0, nameWidth, stacked ? nameHeight : height);
    Place(*row.ctrl, ctrlX, stacked ? nameHeight + kGap : (height - ctrlHeight) / 2, width - ctrlX, ctrlHeight);
}

// The order of the tests matters: a slider row has a valueLabel too, so it must be caught before
// the readout. A row with none of these is an action, whose "Run" button must exist.
float LabUI::LayoutControls(Row& row, float width) {
    if (row.toggle) return LayoutToggle(*row.toggle, width);
    if (row.slider) return LayoutSlider(*row.slider, *row.valueLabel, width);
    if (row.enumLabel) return LayoutEnum(*row.ctrl, *row.enumLabel, width);
    if (row.valueLabel) return LayoutReadout(*row.valueLabel, width);
    return LayoutAction(*row.ctrl->Host().FindChild("Run")->Get<Button>(), row.statusLabel.get(), width);
}
