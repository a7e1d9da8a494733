// When the panel is seen, and which of its rows.
#include "featurelab/panel/ZELK_FeatureLabUI.h"

#include <utility>

#include "camera/ZELK_PhotoMode.h"
#include "engine/core/Strings.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/ui/Button.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/CanvasInput.h"
#include "engine/ui/Element.h"
#include "engine/ui/FadeGroup.h"
#include "engine/ui/Layout.h"
#include "engine/ui/ScrollArea.h"
#include "engine/ui/TextField.h"
#include "featurelab/ZELK_FeatureLab.h"
#include "featurelab/ZELK_UI_FeatureSettings.h"
#include "featurelab/panel/ZELK_FeatureLabUIFactory.h"
#include "input/ZELK_InputManager.h"
#include "ui/Widgets.h"
#include "ui/ZELK_UIManager.h"

using namespace engine;
using namespace widgets;
using LabUI = ZELK_FeatureLabUI;
using UI = ZELK_FeatureLabUIFactory;

namespace {

// Hides through the alpha and leaves the object active. A group with alpha 0 would still swallow
// clicks, so blocking the pointer is switched along with it.
void Reveal(const Ref<FadeGroup>& group, bool shown) {
    if (!group) return;
    group->alpha = shown ? 1 : 0;
    group->blocksPointer = shown;
}

// The query has to be in lower case already, as ApplyFilter makes it. Name and description are
// lowered to meet it, while the id is compared as it stands.
bool Matches(const ZELK_FeatureLabEntry& entry, std::string_view query) {
    const auto holds = [&](const std::string& text) { return text.find(query) != std::string::npos; };
    return holds(Lower(entry.name)) || holds(entry.id) || holds(Lower(entry.description));
}

}

void LabUI::OnStart() {
    lab = Host().Get<ZELK_FeatureLab>();
    canvas = Host().FindAbove<Canvas>();
    if (!lab || lab != ZELK_FeatureLab::Instance()) return;  // a second lab is on its way out
    if (!World::Find<CanvasInput>()) World::Create("EventSystem").Add<CanvasInput>();

    BuildChrome();
    // Room for all rows is taken up front, because expanded points into this vector and a
    // reallocation would leave such pointers dangling.
    rows.reserve(lab->Entries().size());
    for (const auto& entry : lab->Entries()) BuildRow(*entry);
    ApplyTypography();
    RefreshLayout(true);

    lab->OnRebound.Add(*this, &LabUI::RefreshAll);
    lab->OnTick.Add(*this, &LabUI::RefreshAll);  // nobody tells of a vehicle that is simply destroyed
    ZELK_InputManager::OnFeatureLab.Add(*this, &LabUI::TogglePanel);

    // Comes after the building: it colours the rail buttons and filters the rows, and for that
    // uses the search field, the footer and the list.
    SelectCategory(ZELK_FeatureLabCategory::Assists);
    SetPanelVisible(startOpen);
    RefreshAll();
}

// The input event belongs to no lab, so this handler has to go even when the lab is already gone.
// That is why it is removed before the check.
void LabUI::OnDestroy() {
    ZELK_InputManager::OnFeatureLab.Remove(*this, &LabUI::TogglePanel);
    if (!lab) return;
    lab->OnRebound.Remove(*this, &LabUI::RefreshAll);
    lab->OnTick.Remove(*this, &LabUI::RefreshAll);
}

// Works out the visibility anew every frame. Photo mode thus hides the panel without touching
// panelVisible, and it returns by itself afterwards.
void LabUI::OnFrame() {
    const bool hidden = ZELK_PhotoMode::IsActiveOrReplay();
    const bool shown = panelVisible && !hidden;
    Reveal(panelGroup, shown);
    ShowHost(featuresButton, !hidden && !panelVisible && !settingsOwner);
    Reveal(menuBackground, shown && settingsOwner);
    RefreshLayout(false);
}

// Showing only sets the flag, and the next OnFrame does the rest. Hiding takes effect at once.
void LabUI::SetPanelVisible(bool visible) {
    panelVisible = visible;
    if (visible) return;
    Reveal(panelGroup, false);
    Reveal(menuBackground, false);
    if (search && search->Focused()) LeaveSearch();  // else the driving keys would go on typing
}

void LabUI::TogglePanel() {
    // Under a settings menu, opening goes through that menu. Closing goes straight to
    // SetPanelVisible.
    if (settingsOwner && settingsOwner->featureSettings && !panelVisible) settingsOwner->featureSettings->OpenFeatureLab();
    else SetPanelVisible(!panelVisible);
}

void LabUI::RefreshAll() {
    if (!panel) return;
    Reveal(emptyState, !lab->HasVehicle());
    RefreshVisible();
}

// ApplyFilter switches the roots of filtered rows off, so they are passed over here and may be out
// of date. They catch up when ApplyFilter shows them again and calls this.
void LabUI::RefreshVisible() {
    for (Row& row : rows)
        if (row.root->Active()) RefreshRow(row);
}

// The toast

void LabUI::ShowToast(std::string_view message) {
    if (!toast) return;
    // An older toast still fading would pull down the alpha of the new one. The message is copied
    // into a string because the routine outlives this call, and the view's text may not.
    toastRoutine.Stop();
    toastRoutine = StartRoutine(ToastRoutine(std::string(message)));
}

Routine LabUI::ToastRoutine(std::string message) {
    constexpr float kStay = 2.2f, kFade = 0.5f;  // s of real time
    const Ref<FadeGroup> group = toast->Host().FindAbove<FadeGroup>();
    toast->Set(message);
    group->alpha = 1;
    co_await UnscaledSeconds(kStay);
    // The step is the frame's share of the fade: a frame of 0.1 s takes off 0.1 / 0.5 = 0.2, so
    // five such frames end it.
    while (group->alpha > 0) {
        group->alpha = StepTo(group->alpha, 0, Time::UnscaledDelta() / kFade);
        co_await NextFrame();
    }
}

// Which rows are shown

void LabUI::SelectCategory(ZELK_FeatureLabCategory category) {
    currentCategory = category;
    CloseCard();
    for (std::size_t i = 0; i < railButtons.size(); ++i)
        UI::SetBackground(*railButtons[i], i == static_cast<std::size_t>(category) ? UI::AccentAt(0.22f) : UI::RowBg);
    ApplyFilter();
}

// A search goes through all categories.
void LabUI::ApplyFilter() {
    // Blanks alone make an empty query, so the current category is listed. The clear button looks
    // at the untrimmed text and shows even then.
    const std::string query = Lower(Trim(search->Value()));
    ShowHost(searchClear, !search->Value().empty());

    int matches = 0;
    for (Row& row : rows) {
        const bool shown = query.empty() ? row.entry->category == currentCategory : Matches(*row.entry, query);
        // Closed before the row is hidden, so that expanded does not stay on a row nobody can see.
        if (!shown && expanded == &row) CloseCard();
        Show(row.root, shown);
        matches += shown;
    }
    footerCount->Set(ToText(matches) + " / " + ToText(rows.size()));

    // Has to follow the loop, as it goes by which rows are active. The layout is rebuilt before
    // the scroll position is set, because the new selection changes the content's height.
    RefreshVisible();
    Layout::Rebuild(*listContent);
    featureScroll->StopMovement();
    featureScroll->Set(1);
}

void LabUI::ClearSearch() {
    // Set silently, since the filter is applied explicitly below.
    search->SetSilently("");
    LeaveSearch();
    ApplyFilter();
}

void LabUI::LeaveSearch() {
    search->EndEditing();
    // Drops the selection only if the search field holds it, so another control keeps its own.
    if (CanvasInput* input = CanvasInput::Current(); input && input->Selected() == &search->Host()) input->Select(nullptr);
}

void LabUI::ToggleCard(Row& row) {
    // Asked before CloseCard, which clears expanded. Asked afterwards, a click on an open card
    // would open it again.
    const bool opens = expanded != &row;
    CloseCard();
    if (opens) {
        expanded = &row;
        row.card->SetActive(true);
    }
    RefreshRow(row);
}

void LabUI::CloseCard() {
    // The pointer is cleared and its old value used in one step, so a second call does nothing.
    if (expanded) std::exchange(expanded, nullptr)->card->SetActive(false);
}
