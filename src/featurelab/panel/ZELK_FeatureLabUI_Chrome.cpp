// Builds all around the rows. What lies inside the panel gets its place from the layout.
#include "engine/ui/Button.h"
#include "engine/ui/Element.h"
#include "engine/ui/FadeGroup.h"
#include "engine/ui/Image.h"
#include "engine/ui/LayoutHints.h"
#include "engine/ui/ScrollArea.h"
#include "engine/ui/Text.h"
#include "engine/ui/TextField.h"
#include "featurelab/ZELK_FeatureLab.h"
#include "featurelab/panel/ZELK_FeatureLabUI.h"
#include "featurelab/panel/ZELK_FeatureLabUIFactory.h"

using namespace engine;
using LabUI = ZELK_FeatureLabUI;
using UI = ZELK_FeatureLabUIFactory;

namespace {

// Anchors are fractions of the parent with y counting up from the bottom, so offsets from the
// upper right corner are negative in both directions.
constexpr Vector2 kUpperRight{1, 1}, kMiddleRight{1, 0.5f}, kBottom{0.5f, 0};

// Starts at alpha 0 and lets the pointer through, so a group nobody can see does not swallow
// clicks meant for what lies below it.
FadeGroup& AddUnseenGroup(const Image& image) {
    auto& group = image.Host().Add<FadeGroup>();
    group.alpha = 0;
    group.blocksPointer = false;
    return group;
}

}

// `panel` must be set before the builders from BuildHeader to BuildEmptyState run, as they hang
// their objects below it. Many of the names given here are also keys: the layout looks up
// "Header/Close", "ResetAll" and the rules by path and uses the result unchecked, so rename them
// in both places.
void LabUI::BuildChrome() {
    Image& backdrop = UI::Panel("MenuBackground", Host(), {0, 0, 0, 0.65f});
    UI::Fill(UI::RectOf(backdrop));
    menuBackground = &AddUnseenGroup(backdrop);

    Image& plate = UI::Panel("Panel", Host(), {0.1f, 0.12f, 0.13f, 0.98f});
    panel = &UI::RectOf(plate);
    panelGroup = &AddUnseenGroup(plate);

    BuildHeader();
    for (const char* rule : {"HeaderRule", "NavigationRule", "FooterRule"})
        UI::Panel(rule, plate.Host(), {0.35f, 0.4f, 0.45f, 0.5f}).catchesPointer = false;
    BuildSearch();
    BuildRail();
    BuildList();
    BuildFooter();
    BuildEmptyState();
    BuildOutsidePanel();
}

void LabUI::BuildHeader() {
    SceneObject& header = UI::Panel("Header", panel->Host(), {0, 0, 0, 0.25f}).Host();
    UI::Text("Title", header, "Feature Lab", 32, UI::Accent, UI::Align::Left, UI::Style::Bold);
    UI::TextButton("Close", header, "X", UI::kWell, UI::TextMain, UI::kBodyType).clicked.Wire(*this, &LabUI::SetPanelVisible, false);
}

// The text area ends 56 short of the field's right edge. The clear button has its centre 26 from
// that edge and is 44 wide, so it covers 4 to 48 and leaves a gap of 8 to the text.
void LabUI::BuildSearch() {
    constexpr float kRoomForClear = 56;
    search = &UI::Field("Search", panel->Host(), "Search all features...");
    search->changed.Wire(*this, &LabUI::ApplyFilter);
    Element& area = Element::On(*search->Host().FindChild("Text Area"));
    area.SetOffsets(area.OffsetMin(), {-kRoomForClear, area.OffsetMax().y});

    searchClear = &UI::TextButton("Clear", search->Host(), "X", UI::kWell, UI::TextDim, UI::kBodyType);
    searchClear->clicked.Wire(*this, &LabUI::ClearSearch);
    UI::Pin(UI::RectOf(*searchClear), kMiddleRight, {-26, 0}, {44, 44});
    searchClear->Host().SetActive(false);
}

void LabUI::BuildRail() {
    constexpr Vector2 kLabelInset{12, 0};
    categoryScroll = &UI::Scroll("Rail", panel->Host());
    navigationContent = categoryScroll->content;
    // LayoutRail computes the height of the content and writes it itself; a fitted height would
    // compete with that.
    navigationContent->Host().Get<LayoutHints>()->fitHeight = false;

    for (const char* label : CategoryLabels) {
        // The number of buttons so far is the category, so the first label stands for value 0.
        // CategoryLabels must keep the order of the enum.
        const auto category = static_cast<ZELK_FeatureLabCategory>(railButtons.size());
        Button& button =
            UI::TextButton(std::string("Cat_") + label, navigationContent->Host(), label, UI::RowBg, UI::TextDim, UI::kBodyType);
        UI::LabelOf(button).style.align.x = 0;
        // Takes 12 off both sides. LayoutRail subtracts the same 24 when it measures the label, so
        // change the two together.
        UI::RectOf(UI::LabelOf(button)).SetOffsets(kLabelInset, -kLabelInset);
        button.clicked.Add(*this, [this, category] {
            // Silently, so that clearing the text does not run ApplyFilter for the old category
            // just before the new one is selected.
            search->SetSilently("");
            SelectCategory(category);
        });
        railButtons.push_back(&button);
    }
}

void LabUI::BuildList() {
    featureScroll = &UI::Scroll("List", panel->Host());
    listContent = featureScroll->content;
    // The padding of 12 on both sides is half of the 48 that LayoutRow subtracts from the list's
    // width; the rows' own inset is the other half.
    UI::VLayout(*listContent, 8, 12, true);
}

void LabUI::BuildFooter() {
    SceneObject& parent = panel->Host();
    UI::TextButton("ResetCategory", parent, "Reset Category", UI::RowBg, UI::TextMain, UI::kBodyType).clicked.Add(*this, [this] {
        // The category is read at the click, not when the button is built, so the button follows
        // the rail.
        lab->ResetCategory(currentCategory);
        ShowToast("Category reset");
    });
    UI::TextButton("ResetAll", parent, "Reset All", UI::AccentAt(0.18f), UI::Accent, UI::kBodyType).clicked.Add(*this, [this] {
        lab->ResetAll();
        ShowToast("All features reset");
    });
    footerCount = &UI::Text("Count", parent, "", UI::kSmallType, UI::TextDim, UI::Align::Right);
}

void LabUI::BuildEmptyState() {
    // LayoutBody gives this veil the same rectangle as the list, which it covers when shown.
    Image& veil = UI::Panel("EmptyState", panel->Host(), {0, 0, 0, 0.5f});
    emptyState = &AddUnseenGroup(veil);
    UI::Fill(UI::RectOf(
        UI::Text("Text", veil.Host(), "Spawn a vehicle to begin", UI::kBodyType, UI::TextMain, UI::Align::Centre, UI::Style::Bold)));
}

// These hang on the host instead of the panel, so they do not fade with it and RefreshLayout does
// not move them: the places set here are final.
void LabUI::BuildOutsidePanel() {
    featuresButton = &UI::TextButton("FeaturesButton", Host(), "Features", UI::PanelBg, UI::Accent, UI::kBodyType);
    featuresButton->clicked.Wire(*this, &LabUI::SetPanelVisible, true);
    UI::Pin(UI::RectOf(*featuresButton), kUpperRight, {-92, -36}, {150, 40});

    Image& plate = UI::Panel("Toast", Host(), UI::PanelBg);
    UI::Pin(UI::RectOf(plate), kBottom, {0, 48}, {420, 44});
    AddUnseenGroup(plate);  // never catches pointers: the gear buttons lie below it
    toast = &UI::Text("Text", plate.Host(), "", UI::kSmallType, UI::TextMain, UI::Align::Centre);
    UI::Fill(UI::RectOf(*toast));

    // An empty frame. The vehicle selector waits until it exists and then builds its bar inside.
    selectorBarRoot = &UI::Rect("SelectorBar", Host());
    UI::Pin(*selectorBarRoot, kBottom, {0, 110}, {900, 96});
}
