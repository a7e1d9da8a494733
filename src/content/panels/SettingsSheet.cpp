/*
 * Builds the frame of the settings sheet and offers the functions that put pages, shortcuts,
 * actions and rows into it. AddSettingsSheet has to run first: it stores the root in the dashboard
 * and puts a layout component on the plate. AddPage, FindPage, AddShortcut and AddAction find that
 * layout again through the dashboard. The code here makes the parts and hands them to the layout,
 * which places them; that is why some stacks are switched off.
 */
#include "content/panels/SettingsSheet.h"

#include "content/panels/DrivingPanels.h"
#include "engine/core/Preferences.h"
#include "engine/ui/LayoutHints.h"
#include "engine/ui/ScrollArea.h"
#include "engine/ui/Stack.h"
#include "ui/ZELK_UI_CreditsText.h"
#include "ui/hud/ZELK_UI_ModernDashboard.h"
#include "ui/settings/ZELK_UI_SettingsLayout.h"
#include "vehicle/ZELK_SceneManager.h"

using namespace engine;
using namespace content::kit;
using Dashboard = ZELK_UI_ModernDashboard;

namespace {

// Settings are written when the page is switched off and not at each change, so dragging a slider
// does not save at every step.
class SavesWhenClosed : public Component {
public:
    void OnDisable() override {
        ZELK_SceneManager::SaveRebinds();
        Preferences::Save();
    }
};

// The sheet may be closed when something is added, so inactive objects are searched as well. There
// is no check for a missing layout.
ZELK_UI_SettingsLayout& LayoutOf(const Dashboard& dashboard) {
    return *dashboard.settings->FindBelow<ZELK_UI_SettingsLayout>(Inactive::Include);
}

void AddHeader(Dashboard& dashboard, ZELK_UI_SettingsLayout& layout) {
    SceneObject& header = Group(layout.Host(), "Header");
    layout.header = &Element::On(header);
    Label(header, "Settings", kTitle, "Title");
    Element& rule = Inset(Rule(header, "HeaderRule"), {kMargin, -1, kMargin, 0});
    // Both vertical anchors now lie on the header's lower edge. With the inset's -1 at the top and
    // 0 at the bottom, the rule is a line one unit high along that edge.
    rule.anchorMax.y = 0;
    Button& close = AddButton(header, "×", {.look = Look::Quiet, .name = "HeaderCloseButton"});
    close.clicked.Wire(dashboard, &Dashboard::CloseSettings);
}

void AddViewport(ZELK_UI_SettingsLayout& layout) {
    SceneObject& content = ScrollList(layout.Host(), "Viewport");
    content.Get<Stack>()->SetEnabled(false);  // the layout places the pages
    content.Get<LayoutHints>()->SetEnabled(false);
    layout.content = &Element::On(content);
    // ScrollList returns the inner part that moves; its parent is the window it is seen through.
    layout.viewport = &Element::On(*content.Parent());
}

void AddActions(Dashboard& dashboard, ZELK_UI_SettingsLayout& layout) {
    Rule(layout.Host(), "FooterRule");
    SceneObject& footer = Label(layout.Host(), "", kSmall, "Footer").Host();
    footer.Add<ZELK_UI_CreditsText>();
    layout.footer = &Element::On(footer);

    // Must be set before the AddAction calls below, which look the bar up through the layout.
    layout.actionBar = &Element::On(Group(layout.Host(), "ActionBar"));
    Button& resume = AddButton(layout.actionBar->Host(), "Resume", {.look = Look::Primary, .name = "CloseButton"});
    resume.clicked.Wire(dashboard, &Dashboard::CloseSettings);
    Bind(resume.Host(), kBack);
    // A second binding beside the one for going back, so the gamepad's start button closes the
    // sheet, too.
    Bind(resume.Host(), {.pad = "start"});
    content::sheet::AddAction(dashboard, "Restart", "RestartButton").clicked.Wire(dashboard, &Dashboard::RestartScene);
    content::sheet::AddAction(dashboard, "Quit", "QuitButton").clicked.Wire(dashboard, &Dashboard::QuitGame);
}

}

void content::SaveWhenClosed(SceneObject& page) { page.Add<SavesWhenClosed>(); }

void content::AddSettingsSheet(Dashboard& dashboard) {
    SceneObject& root = Group(dashboard.Host(), "Settings");
    MakePage(root);
    root.Add<Image>().color = kDim;
    SaveWhenClosed(root);
    // Set before the parts are filled in, because AddActions already reaches the layout through
    // this pointer.
    dashboard.settings = &root;

    SceneObject& plate = Pin(Plate(root, "Sheet", kSheet, 1.5f * kRadius), kMiddle, {1200, 760}).Host();
    auto& layout = plate.Add<ZELK_UI_SettingsLayout>();
    layout.accentColor = kAccent;
    AddHeader(dashboard, layout);
    SceneObject& navigation = Group(plate, "CategoryNavigation");
    layout.navigation = &Element::On(navigation);
    Rule(navigation, "ShortcutsDivider");
    layout.shortcuts = &Element::On(Group(navigation, "Shortcuts"));
    AddViewport(layout);
    AddActions(dashboard, layout);
}

namespace content::sheet {

SceneObject& AddPage(Dashboard& dashboard, std::string name, Sign sign, std::string_view description) {
    ZELK_UI_SettingsLayout& layout = LayoutOf(dashboard);
    Button& button = AddButton(layout.navigation->Host(), name, {.sign = sign, .name = name + " Page"});
    button.Host().Get<Image>()->color = Color{0};
    button.target = button.Host().FindBelow<Text>(Inactive::Include);  // whose colour is the layout's; the tint only brightens it
    // First among the children, so it is drawn behind the icon and the words.
    Plate(button.Host(), "Selection").SetSiblingIndex(0);
    // The index is taken before the page joins the cards: the first page gets 0, the second 1.
    // Buttons and cards must therefore grow together, one of each for a page.
    button.clicked.Wire(layout, &ZELK_UI_SettingsLayout::SelectCategory, static_cast<int>(layout.cards.size()));
    // The first page added is where keys and gamepad start when the sheet opens.
    if (layout.cards.empty()) dashboard.settings->Get<Menu>()->first = &button;
    layout.categoryButtons.push_back(&button);

    SceneObject& page = Column(layout.content->Host(), std::move(name));
    Fix(Label(page, description, kSmall, "Description").Host(), {-1, 0});
    layout.cards.push_back(&Element::On(page));
    return page;
}

// The name is the one given to AddPage, so renaming a page means changing those who look for it,
// too.
SceneObject* FindPage(Dashboard& dashboard, std::string_view name) { return LayoutOf(dashboard).content->Host().FindChild(name); }

Button& AddShortcut(Dashboard& dashboard, std::string_view words, Sign sign) {
    return AddButton(LayoutOf(dashboard).shortcuts->Host(), words, {.sign = sign});
}

Button& AddAction(Dashboard& dashboard, std::string_view words, std::string name) {
    return AddButton(LayoutOf(dashboard).actionBar->Host(), words, {.name = std::move(name)});
}

SceneObject& AddSection(SceneObject& page, std::string_view title) {
    SceneObject& section = Group(page, "Section_" + std::string(title));
    section.Add<LayoutHints>();
    Label(section, title);
    Rule(section, "Band");
    return section;
}

// Returns the place for the control and not the row. Whoever needs the whole row, to hide it for
// instance, takes the parent.
SceneObject& AddRow(SceneObject& page, std::string_view label) {
    SceneObject& value = Field(page, label);
    value.Parent()->Get<Stack>()->SetEnabled(false);  // the layout puts the value beside its label, or below it
    value.Parent()->Add<LayoutHints>();
    return value;
}

Text& AddHint(SceneObject& page, std::string_view words) {
    Text& hint = Label(page, words, kSmall, "Hint");
    hint.Host().Add<LayoutHints>();
    return hint;
}

}
