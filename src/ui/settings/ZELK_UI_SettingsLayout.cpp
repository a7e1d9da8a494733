// Finding the parts, measuring the screen, choosing a page.
#include "ui/settings/ZELK_UI_SettingsLayout.h"

#include <algorithm>

#include "engine/core/Log.h"
#include "engine/core/Screen.h"
#include "engine/ui/Button.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/CanvasInput.h"
#include "engine/ui/Dropdown.h"
#include "engine/ui/Grid.h"
#include "engine/ui/Layout.h"
#include "engine/ui/ScrollArea.h"
#include "ui/settings/SheetParts.h"

using namespace engine;
using namespace sheet_parts;
using namespace widgets;
using Sheet = ZELK_UI_SettingsLayout;

namespace {

// Measures the screen, decides when the sheet must be laid out again, and switches pages. OnCreate
// checks the wiring and collects the parts once, OnEnable selects a page and forces a pass, and
// OnLateFrame makes another only when one is pending or the measures have changed. RefreshLayout
// stores those measures in last and appliedSafeArea before it hands over to the category or the
// legacy layout, since both read them. A set-up fault disables the component before any part is
// collected.
Rectangle UsableArea(Vector2 screen) {
    const Rectangle safe = Screen::SafeArea();
    // An empty safe area counts as none, so the whole screen is used; one that reaches past the
    // screen is cut to it below.
    if (safe.width <= 0 || safe.height <= 0) return {0, 0, screen.x, screen.y};
    const Vector2 min = glm::max(Vector2{safe.x, safe.y}, Vector2{}),
                  max = glm::min(Vector2{safe.x + safe.width, safe.y + safe.height}, screen);
    return {min.x, min.y, max.x - min.x, max.y - min.y};
}

// The shorter side counts 480 units on a phone and up to 800 on a tablet.
float MobileDensity(Rectangle safe) {
    const float side = std::min(safe.width, safe.height);
    // A side of 1080 pixels at 480 dpi is 1080 / 3 = 360, raised to 480, which gives a density of
    // 2.25. At 320 dpi, 1600 pixels are 800 units and give 2. Without a dpi the phone's 480 is
    // taken.
    const float reference = Screen::dpi <= 0 ? 480 : Clamp(side / (Screen::dpi / 160), 480, 800);
    return std::max(1.0f, side / reference);
}

}

// The pivot goes to the upper left corner first, so that x and y mean that corner. Null is
// skipped, so callers can pass the result of a lookup that found nothing.
void Sheet::Place(Element* element, float x, float y, float width, float height) {
    if (!element) return;
    element->pivot = {0, 1};
    element->Place(x, y, width, height);
}

void Sheet::OnCreate() {
    sheet = &Element::On(Host());
    canvas = sheet->RootCanvas();
    if (const std::string_view fault = FindSetUpFault(); !fault.empty()) {
        Log::Warning("ZELK settings layout: " + std::string(fault));
        return SetEnabled(false);
    }
    // An empty slot gives way to the first filled one: with cards {none, A}, 0 becomes 1.
    // FindSetUpFault has already made sure that there is one, so the index stays in range.
    if (!SelectedPage()) selectedCategory = static_cast<int>(std::ranges::find_if(cards, &Part::get) - cards.begin());
    CollectParts();
}

// Gives the first fault, or an empty text when there is none. It also fills in scroll and, if it
// was not assigned, navigation, so it has to run before CollectParts and the layouts.
std::string_view Sheet::FindSetUpFault() {
    if (!canvas || !header || !viewport || !content || !actionBar || !footer || cards.empty())
        return "Assign the Canvas, Header, Viewport, Content, Cards, Action Bar and Footer.";
    if (canvas->inWorld) return "Use a screen-space Canvas on the primary display.";
    scroll = viewport->Host().Get<ScrollArea>();
    if (!scroll || scroll->content != content) return "Assign the scroll area on Viewport, and set its content to the layout's Content.";
    if (std::ranges::none_of(cards, &Part::get)) return "Assign at least one settings page or legacy card.";

    // The legacy hierarchy is recognised only when both the bar and the footer are direct children
    // of the content; then a missing navigation is no fault.
    const bool legacy = actionBar->Host().Parent() == &content->Host() && footer->Host().Parent() == &content->Host();
    if (!navigation && !legacy) navigation = Child(Host(), "CategoryNavigation");
    if (!navigation && !legacy) return "Assign category navigation, or use the legacy hierarchy with Action Bar and Footer under Content.";
    return {};
}

// Positions and font sizes are stored as authored, so this must run before the first layout
// changes them. It appends to its lists, so a second call would enter each part twice.
void Sheet::CollectParts() {
    if (navigation) {
        navigationParent = navigation->Host().Parent();
        navigationSiblingIndex = navigation->Host().SiblingIndex();
    }
    closeButton = Child(header->Host(), "HeaderCloseButton");
    title = Child(header->Host(), "Title");
    resumeAction = Child(actionBar->Host(), "CloseButton");
    restartAction = Child(actionBar->Host(), "RestartButton");
    quitAction = Child(actionBar->Host(), "QuitButton");
    for (const SceneObject* child : actionBar->Host().Children())
        if (Element* action = child->Get<Element>()) actions.push_back({action, action->position, action->sizeDelta});

    // Hidden pages are searched too, because a layout pass also styles and sizes the pages that
    // are not selected.
    content->Host().Each<Element>(
        [this](Element& element) {
            SceneObject& object = element.Host();
            if (Text* text = object.Get<Text>()) texts.push_back({text, text->style.size});
            if (Dropdown* dropdown = object.Get<Dropdown>()) dropdowns.push_back(dropdown);
            if (Grid* grid = object.Get<Grid>()) grids.push_back(grid);
            if (object.name.starts_with("Row_")) rows.push_back(&object);
        },
        Inactive::Include);
}

void Sheet::OnEnable() {
    if (!canvas || !scroll) return;
    // Without a navigation no page is hidden: the legacy grid shows the cards together.
    if (navigation) ApplyCategorySelection(selectedCategory);
    RefreshLayout(true);
    layoutPending = true;
    scroll->Set(1);
}

void Sheet::OnLateFrame() {
    if (!canvas || !scroll) return;
    // The flag is cleared as it is read, so one request forces one pass and later frames go back
    // to comparing measures.
    RefreshLayout(std::exchange(layoutPending, false));
    ClampDropdowns();

    Element* page = navigation ? SelectedPage() : nullptr;
    const float height = page ? Layout::PreferredSize(*page).y : 0;
    // Content less pageTop is the height the page has now. With content 660 and pageTop 60 that is
    // 600, so a preferred 640 is applied, while a difference up to half a unit is ignored. Passing
    // false keeps the scroll position where it can.
    if (height > 0 && std::abs(height - (content->Size().y - pageTop)) > 0.5f) SetPageHeight(*page, height, false);
}

void Sheet::RefreshLayout(bool force) {
    Measures now{.screen = Vector2(Screen::width, Screen::height), .scale = canvas->ScaleFactor()};
    if (now.screen.x <= 0 || now.screen.y <= 0 || now.scale <= 0) return;
    now.safeArea = UsableArea(now.screen);
    if (now.safeArea.width <= 0 || now.safeArea.height <= 0) return;
    // On a desktop one unit is one canvas unit; on a mobile it depends on the size and dpi of the
    // screen.
    now.density = Screen::mobile ? MobileDensity(now.safeArea) : now.scale;
    if (!force && now.safeArea == last.safeArea && now.screen == last.screen && NearlyEqual(now.scale, last.scale) &&
        NearlyEqual(now.density, last.density))
        return;

    // Stored before the size test below, so a window that is too small is not tried again each
    // frame, only once it changes.
    last = now;
    // These limits keep the compact legacy sheet positive: it loses 24 units each way, then 2 x 12
    // of margin in width and 72 + 16 of header and gap in height. A smaller window keeps its
    // previous layout.
    if (now.safeArea.width / now.density <= 48 || now.safeArea.height / now.density <= 112) return;
    appliedSafeArea = now.safeArea;
    if (navigation) ApplyCategoryLayout();
    else ApplyLegacyLayout();
}

void Sheet::PlaceSheet(Vector2 size, float scale) {
    const Vector2 centre{appliedSafeArea.x + appliedSafeArea.width / 2, appliedSafeArea.y + appliedSafeArea.height / 2};
    Host().SetLocalScale(Vector3{scale});
    sheet->sizeDelta = size;
    // The offset from the middle of the screen, in canvas units: a safe area from 100 to 2400 on a
    // screen 2400 wide has its centre at 1250, 50 pixels off, which is 25 units at scale 2.
    sheet->position = (centre - last.screen / 2.0f) / last.scale;
}

// The least size is divided by the density, so it doubles at 0.5 and halves at 2.
float Sheet::Legible(float size) const { return std::max(size, kLeastType / last.density); }

Element* Sheet::SelectedPage() const { return selectedCategory < std::ssize(cards) ? cards[selectedCategory].get() : nullptr; }

void Sheet::SelectCategory(int index) {
    if (!Enabled() || !scroll || !navigation || index < 0 || index >= std::ssize(cards) || !cards[index]) return;
    ApplyCategorySelection(index);
    RefreshLayout(true);
    // Scrolls a navigation that lies above the page out of view; 1 is the top. With pageTop 100
    // and 400 units hidden it sets 0.75. This follows RefreshLayout, which sets both heights anew.
    if (const float hidden = content->Size().y - viewport->Size().y; pageTop > 0 && hidden > 0) scroll->Set(1 - Clamp01(pageTop / hidden));
}

bool Sheet::CanNavigate(const Control* control) { return control && control->Reachable(); }

// The index must name a filled card, because the card is read below without a check;
// SelectCategory tests this and OnCreate settles the first one.
void Sheet::ApplyCategorySelection(int index) {
    CanvasInput* input = CanvasInput::Current();
    const Ref<SceneObject> selected = input ? input->Selected() : nullptr;
    // Found out before the pages are switched, while the old page is still shown. Without an input
    // this is false, and the method returns before it uses input again.
    const bool wasInContent = selected && selected->Inside(content->Host());

    selectedCategory = index;
    for (int i = 0; i < std::ssize(cards); ++i) ShowHost(cards[i], i == index);
    for (int i = 0; i < std::ssize(categoryButtons); ++i) {
        if (!categoryButtons[i]) continue;
        const SceneObject& button = categoryButtons[i]->Host();
        if (Text* label = TextOf(categoryButtons[i].get())) {
            label->style.bold = i == index;
            label->color = i == index ? Rgb(255, 181, 99) : Rgb(195, 200, 205);
        }
        Show(button.FindChild("Selection"), i == index);
        Paint(Ref(Child<Drawable>(button, "Selection")), {Vector3(accentColor), 0.14f});
        Paint(Ref(Child<Drawable>(button, "Icon")), i == index ? accentColor : Color{0.64f, 0.69f, 0.75f, 1});
    }

    // A selection on the page that went would lead nowhere.
    if (!wasInContent || Seen(selected) || input->Selected() != selected.get()) return;
    // The category's own button is preferred, then the first control on the new page that can be
    // reached. If there is neither, the selection is cleared.
    Control* next =
        index < std::ssize(categoryButtons) && CanNavigate(categoryButtons[index].get()) ? categoryButtons[index].get() : nullptr;
    cards[index]->Host().Each<Control>([&](Control& control) {
        if (!next && CanNavigate(&control)) next = &control;
    });
    input->Select(next ? &next->Host() : nullptr);
}

// In a safe range of 0 to 100, a popup from -10 to 90 moves by 10, one from 50 to 120 by -20, and
// one from 10 to 50 stays. One that is too long, from 10 to 130, moves by -10: its lower end is
// aligned and the rest hangs over.
float Sheet::GetPopupOffset(float min, float max, float safeMin, float safeMax) {
    const float inward = safeMin - min, back = safeMax - max;
    return inward > 0 || inward > back ? inward : std::min(back, 0.0f);
}

void Sheet::ClampDropdowns() {
    for (const Ref<Dropdown>& dropdown : dropdowns) {
        Element* list = dropdown && dropdown->Opened() ? Child(dropdown->Host(), "Dropdown List") : nullptr;
        if (!list) continue;
        if (phoneLandscape) {  // it stands on the sheet's lower edge, where thumbs are
            const Vector2 room = sheet->Size(), size = list->Size();
            // Adding the difference to the wanted size works whatever the anchors contribute. On a
            // sheet of 900 x 400 a list of 300 x 300 becomes 560 x 240, a change of +260 and -60.
            list->sizeDelta += Vector2{std::min(room.x - 32, 560.0f), std::min(size.y, room.y * 0.6f)} - size;
            const auto foot = [](const Element& element) {
                const Rectangle area = element.Area();
                return element.ToScreen({area.x + area.width / 2, area.y});
            };
            list->MoveOnScreen(foot(*sheet) - foot(*list));
            continue;
        }
        const Rectangle area = list->Area(), &safe = appliedSafeArea;
        // Compared in screen pixels, because the safe area is in pixels while the list's own area
        // is not.
        const Vector2 min = list->ToScreen({area.x, area.y}), max = list->ToScreen({area.x + area.width, area.y + area.height});
        list->MoveOnScreen(
            {GetPopupOffset(min.x, max.x, safe.x, safe.x + safe.width), GetPopupOffset(min.y, max.y, safe.y, safe.y + safe.height)});
    }
}
