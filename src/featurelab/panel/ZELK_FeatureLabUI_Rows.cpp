// A row: how it is built, how it reads its entry, and how it writes to it.
#include <algorithm>
#include <exception>

#include "engine/core/Strings.h"
#include "engine/ui/Button.h"
#include "engine/ui/Element.h"
#include "engine/ui/FadeGroup.h"
#include "engine/ui/LayoutHints.h"
#include "engine/ui/Slider.h"
#include "engine/ui/Stack.h"
#include "engine/ui/Toggle.h"
#include "featurelab/ZELK_FeatureLab.h"
#include "featurelab/panel/ZELK_FeatureLabUI.h"
#include "featurelab/panel/ZELK_FeatureLabUIFactory.h"
#include "ui/Widgets.h"

using namespace engine;
using namespace widgets;
using LabUI = ZELK_FeatureLabUI;
using UI = ZELK_FeatureLabUIFactory;

namespace {

constexpr float kSpacing = 8, kInset = 12;
constexpr float kUnavailableAlpha = 0.45f;
constexpr Color kReasonColor{1, 0.6f, 0.3f, 1};
constexpr std::size_t kLongestReadout = 24;  // characters that stand in the head; more go to the card

Text& AddValueLabel(SceneObject& ctrl) { return UI::Text("Value", ctrl, "", UI::kBodyType, UI::TextMain, UI::Align::Right); }

Text& AtLeast(float height, Text& text) {
    text.Host().Add<LayoutHints>().min.y = height;
    return text;
}

// An empty text hides its label, so it takes no room in the card. The label itself must exist.
void ShowIfAny(const Ref<Text>& label, std::string_view words) {
    label->Set(words);
    ShowHost(label, !words.empty());
}

std::string BindingError(const std::exception& error) { return std::string("binding error: ") + error.what(); }

}

// Writing

template <class Change>
void LabUI::Apply(Change change) {
    // Without a vehicle the change is dropped without a message. Setters of toggles, sliders and
    // enums run through here, so a standard exception from one ends as a toast instead of leaving
    // the click handler.
    if (!lab->HasVehicle()) return;
    try {
        change(lab->Context());
    } catch (const std::exception& error) {
        ShowToast(BindingError(error));  // on the card, the next refresh would wipe it
    }
}

void LabUI::CycleEnum(Row& row, const ZELK_FeatureLabEnum& entry, int dir) {
    const int count = static_cast<int>(entry.labels.size());
    // Adding count keeps the remainder from going negative: with 4 labels, a step back from 0
    // gives (0 - 1 + 4) % 4 = 3, and a step on from 3 gives 0. The entry needs at least one label.
    Apply([&](const auto& ctx) { entry.set(ctx, (entry.get(ctx) + dir + count) % count); });
    RefreshRow(row);
}

// Does not use Apply, because success is reported too, and just when invoke has returned normally.
// The row is refreshed even after a failure, since the action may have changed its status before
// it threw.
void LabUI::RunAction(Row& row, const ZELK_FeatureLabAction& entry) {
    if (!lab->HasVehicle()) return;
    try {
        entry.invoke(lab->Context());
        ShowToast(entry.name + " — done");
    } catch (const std::exception& error) {
        ShowToast(entry.name + " failed: " + error.what());
    }
    RefreshRow(row);
}

void LabUI::ResetRow(Row& row) {
    // An entry without a default leaves the row as it is; there is nothing new to read.
    if (!lab->ResetEntry(*row.entry)) return ShowToast(row.entry->name + " has no default to go back to");
    ShowToast(row.entry->name + " reset");
    RefreshRow(row);
}

// Reading

void LabUI::RefreshRow(Row& row) {
    // An unavailable entry is dimmed and its controls are locked. The head's fold button is
    // outside ctrlGroup, so the card still opens and shows the reason.
    const bool available = row.entry->IsAvailable(lab->Context());
    row.group->alpha = available ? 1 : kUnavailableAlpha;
    row.ctrlGroup->interactable = row.cardReset->interactable = available;
    try {
        // Getters are not called for an unavailable entry; its widgets keep what they showed last.
        // A getter that throws puts its error where the reason stands, and the next good read
        // clears it.
        if (available) LoadWidgets(row);
        ShowIfAny(row.cardReason, available ? std::string_view() : row.entry->availabilityReason);
    } catch (const std::exception& error) {
        ShowIfAny(row.cardReason, BindingError(error));
    }
    // New text may wrap differently, so the row's height is worked out again.
    LayoutRow(row);
}

// Silently: a value that is read must never be written back.
void LabUI::LoadWidgets(Row& row) const {
    const ZELK_FeatureLabContext& ctx = lab->Context();
    if (const auto* toggle = row.entry->As<ZELK_FeatureLabToggle>()) {
        row.toggle->SetSilently(toggle->get(ctx));
    } else if (const auto* slider = row.entry->As<ZELK_FeatureLabSlider>()) {
        const float value = slider->get(ctx);
        row.slider->SetSilently(value);
        // The silent set above does not reach the changed handler, so the label needs its own
        // update.
        UpdateSliderLabel(row, *slider, value);
    } else if (const auto* choice = row.entry->As<ZELK_FeatureLabEnum>()) {
        // An index outside the labels shows the nearest one: with 3 labels, 7 shows the last and
        // -1 the first.
        row.enumLabel->Set(choice->labels[std::clamp(choice->get(ctx), 0, static_cast<int>(choice->labels.size()) - 1)]);
    } else if (const auto* action = row.entry->As<ZELK_FeatureLabAction>()) {
        // The label exists just when the entry has a status function, so this test also keeps an
        // empty function from being called.
        if (row.statusLabel) row.statusLabel->Set(action->status(ctx));
    } else if (const auto* readout = row.entry->As<ZELK_FeatureLabReadout>()) {
        ShowReadout(row, readout->read(ctx));
    }
}

void LabUI::UpdateSliderLabel(Row& row, const ZELK_FeatureLabSlider& entry, float value) { row.valueLabel->Set(entry.Text(value)); }

void LabUI::ShowReadout(Row& row, const std::string& text) {
    // A text of exactly 24 still fits; 25 puts the hint in the head and the full text in the card.
    // The length is counted in UTF-16 units instead of bytes, so accented letters do not use up
    // the room faster.
    const bool fits = Utf16Length(text) <= kLongestReadout;
    row.valueLabel->Set(fits ? std::string_view(text) : "Click to read >");
    ShowIfAny(row.cardReadout, fits ? std::string_view() : text);
}

// Building

void LabUI::BuildRow(const ZELK_FeatureLabEntry& entry) {
    // The handlers below keep a reference to this row and to the entry. Both must stay at their
    // address as long as the widgets live, so `rows` must not move its elements when it grows.
    Row& row = rows.emplace_back();
    row.entry = &entry;
    row.root = &UI::Panel("Row_" + entry.id, listContent->Host(), UI::RowBg).Host();
    row.root->SetActive(false);  // until the filter lets it through
    row.group = &row.root->Add<FadeGroup>();
    UI::VLayout(Element::On(*row.root), kSpacing, 0, true).padding = {.left = kInset, .right = kInset};

    // The image is fully clear, but it gives the fold button an area to click across the whole
    // head.
    SceneObject& head = UI::Panel("Head", *row.root, Color{0}).Host();
    row.head = &Element::On(head);
    // LayoutRow writes the head's height here and expects the component to exist.
    head.Add<LayoutHints>();
    auto& fold = head.Add<Button>();
    fold.tinted = false;
    UI::NoNavigation(fold);
    fold.clicked.Add(*this, [this, &row] { ToggleCard(row); });

    row.nameLabel = &UI::Text("Name", head, entry.name, UI::kBodyType, UI::TextMain);
    row.ctrl = &UI::Rect("Ctrl", head);
    row.ctrlGroup = &row.ctrl->Host().Add<FadeGroup>();
    // The kinds here must match those in LoadWidgets and LayoutControls. What is none of the four
    // is built as a readout, with nothing but a value.
    if (const auto* toggle = entry.As<ZELK_FeatureLabToggle>()) BuildToggle(row, *toggle);
    else if (const auto* slider = entry.As<ZELK_FeatureLabSlider>()) BuildSlider(row, *slider);
    else if (const auto* choice = entry.As<ZELK_FeatureLabEnum>()) BuildEnum(row, *choice);
    else if (const auto* action = entry.As<ZELK_FeatureLabAction>()) BuildAction(row, *action);
    else row.valueLabel = &AddValueLabel(row.ctrl->Host());
    BuildCard(row);
}

void LabUI::BuildToggle(Row& row, const ZELK_FeatureLabToggle& entry) {
    row.toggle = &UI::Pill("Toggle", row.ctrl->Host());
    // No loop arises: the click writes the value, and the refresh reads it back with a silent set
    // that does not fire this handler again.
    row.toggle->changed.Add(*this, [this, &row, &entry](bool on) {
        Apply([&](const auto& ctx) { entry.set(ctx, on); });
        RefreshRow(row);
    });
}

void LabUI::BuildSlider(Row& row, const ZELK_FeatureLabSlider& entry) {
    row.valueLabel = &AddValueLabel(row.ctrl->Host());
    row.slider = &UI::HSlider("Slider", row.ctrl->Host());
    // The range is set before the handler is wired, so a start value pushed into the range is not
    // written to the vehicle.
    row.slider->SetRange(entry.min, entry.max);
    row.slider->changed.Add(*this, [this, &row, &entry](float value) {
        // The row is not refreshed during a drag; just the label follows. It comes after the
        // setter, so a value that was refused with an exception is not shown.
        Apply([&](const auto& ctx) {
            entry.set(ctx, value);
            UpdateSliderLabel(row, entry, value);
        });
    });
}

void LabUI::BuildEnum(Row& row, const ZELK_FeatureLabEnum& entry) {
    SceneObject& ctrl = row.ctrl->Host();
    const auto addArrow = [&](const char* name, const char* sign, int dir) {
        Button& arrow = UI::TextButton(name, ctrl, sign, UI::RowBg, UI::TextMain, UI::kBodyType);
        arrow.clicked.Add(*this, [this, &row, &entry, dir] { CycleEnum(row, entry, dir); });
    };
    // LayoutEnum finds the arrows by the names "Prev" and "Next".
    addArrow("Prev", "<", -1);
    row.enumLabel = &UI::Text("EnumValue", ctrl, "", UI::kBodyType, UI::TextMain, UI::Align::Centre, UI::Style::Bold);
    addArrow("Next", ">", 1);
}

void LabUI::BuildAction(Row& row, const ZELK_FeatureLabAction& entry) {
    SceneObject& ctrl = row.ctrl->Host();
    if (entry.status) row.statusLabel = &UI::Text("Status", ctrl, "", UI::kSmallType, UI::TextDim);
    Button& run = UI::TextButton("Run", ctrl, entry.buttonLabel, UI::AccentAt(0.18f), UI::Accent, UI::kBodyType);
    run.clicked.Add(*this, [this, &row, &entry] { RunAction(row, entry); });
}

void LabUI::BuildCard(Row& row) {
    const ZELK_FeatureLabEntry& entry = *row.entry;
    const bool readout = entry.As<ZELK_FeatureLabReadout>();
    SceneObject& card = UI::Panel("Card", *row.root, UI::CardBg).Host();
    // A folded card is inactive, so the row is as high as its head.
    card.SetActive(false);
    UI::VLayout(Element::On(card), kSpacing, kInset, true);
    row.card = &card;

    AtLeast(30, UI::Text("Desc", card, entry.description, UI::kSmallType, UI::TextDim));
    if (readout) row.cardReadout = &AtLeast(20, UI::Text("ReadoutValue", card, "", UI::kBodyType, UI::TextMain));
    // ShowReadout brings it up when a text is too long for the head.
    ShowHost(row.cardReadout, false);
    row.cardReason = &AtLeast(16, UI::Text("Reason", card, "", UI::kSmallType, kReasonColor));
    if (!entry.vehicleHint.empty())
        AtLeast(16, UI::Text("Hint", card, "BEST TRIED WITH: " + entry.vehicleHint, UI::kSmallType, UI::Accent, UI::Align::Left,
                             UI::Style::Bold));

    row.cardReset = &UI::TextButton("Reset", card, "Reset", UI::RowBg, UI::TextMain, UI::kBodyType);
    row.cardReset->Host().Add<LayoutHints>().preferred.y = 48;
    row.cardReset->clicked.Add(*this, [this, &row] { ResetRow(row); });
    // A readout has nothing to reset. Its button is built all the same, because RefreshRow sets
    // cardReset on every row.
    ShowHost(row.cardReset, !readout);
}
