// The lab's panel, on the lab's object below a canvas. It builds itself when it starts:
//
//     Feature Lab               X
//     [ Search all features... ]
//     rail of categories
//     list: a row for each entry, whose head folds out a card with its help
//     Reset Category   Reset All   25 / 169
//
// On its own it is docked to the left edge, and one drives on. While a settings menu owns it, it stands in the middle.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "featurelab/ZELK_FeatureLabEntry.h"
#include "vehicle/base/ZELK_UIComponent.h"

namespace engine {
class Button;
class Canvas;
class Element;
class FadeGroup;
class ScrollArea;
class Slider;
class Text;
class TextField;
class Toggle;
}
class ZELK_FeatureLab;
class ZELK_UIManager;

class ZELK_FeatureLabUI : public ZELK_UIComponent {
public:
    static constexpr const auto& CategoryLabels = kFeatureLabCategoryLabels;

    bool startOpen = true;
    engine::Ref<ZELK_UIManager> settingsOwner;  // the settings menu that opened it; none: docked

    engine::Element* SelectorBarRoot() const { return selectorBarRoot.get(); }  // for the bar of vehicles; null before the start

    bool IsPanelVisible() const { return panelVisible; }  // stays true while photo mode or a replay hides it
    void SetPanelVisible(bool visible);
    void TogglePanel();
    void ShowToast(std::string_view message);

    void RefreshAll();
    void RefreshVisible();           // the rows that the filter lets through
    void RefreshLayout(bool force);  // else only when its size, its scale or its owner has changed

    void OnStart() override;
    void OnFrame() override;
    void OnDestroy() override;

private:
    // What a row's kind has no use for stays empty.
    struct Row {
        const ZELK_FeatureLabEntry* entry = nullptr;
        engine::Ref<engine::SceneObject> root;
        engine::Ref<engine::Element> head, ctrl;  // the line that is always seen, and the controls in it
        engine::Ref<engine::Text> nameLabel;
        engine::Ref<engine::FadeGroup> group, ctrlGroup;
        engine::Ref<engine::Button> cardReset;
        engine::Ref<engine::Text> valueLabel, statusLabel;
        engine::Ref<engine::Slider> slider;
        engine::Ref<engine::Toggle> toggle;
        engine::Ref<engine::Text> enumLabel;
        engine::Ref<engine::SceneObject> card;
        engine::Ref<engine::Text> cardReason, cardReadout;
    };

    // Around the rows
    void BuildChrome();
    void BuildHeader();
    void BuildSearch();
    void BuildRail();
    void BuildList();
    void BuildFooter();
    void BuildEmptyState();
    void BuildOutsidePanel();
    engine::Routine ToastRoutine(std::string message);

    // Which rows are shown
    void SelectCategory(ZELK_FeatureLabCategory category);
    void ApplyFilter();
    void ClearSearch();
    void LeaveSearch();
    void ToggleCard(Row& row);
    void CloseCard();

    // Rows
    void BuildRow(const ZELK_FeatureLabEntry& entry);
    void BuildToggle(Row& row, const ZELK_FeatureLabToggle& entry);
    void BuildSlider(Row& row, const ZELK_FeatureLabSlider& entry);
    void BuildEnum(Row& row, const ZELK_FeatureLabEnum& entry);
    void BuildAction(Row& row, const ZELK_FeatureLabAction& entry);
    void BuildCard(Row& row);
    void RefreshRow(Row& row);
    void LoadWidgets(Row& row) const;
    static void UpdateSliderLabel(Row& row, const ZELK_FeatureLabSlider& entry, float value);
    static void ShowReadout(Row& row, const std::string& text);
    template <class Change>
    void Apply(Change change);
    void CycleEnum(Row& row, const ZELK_FeatureLabEnum& entry, int dir);
    void RunAction(Row& row, const ZELK_FeatureLabAction& entry);
    void ResetRow(Row& row);

    // Layout, in canvas units from the panel's upper left
    void ApplyTypography();
    void PlacePanel();
    float LayoutHeader(float width, bool compact);  // gives the top of what follows
    void LayoutBody(engine::Vector2 size, float top, bool compact);
    float LayoutRail(float width, int columns, bool compact);  // gives the height of its content
    void LayoutFooter(engine::Vector2 size);
    void LayoutRow(Row& row) const;
    static float LayoutControls(Row& row, float width);  // gives their height

    engine::Ref<engine::Canvas> canvas;
    engine::Ref<ZELK_FeatureLab> lab;

    engine::Ref<engine::FadeGroup> menuBackground, panelGroup, emptyState;
    engine::Ref<engine::Element> panel, listContent, navigationContent, selectorBarRoot;
    engine::Ref<engine::ScrollArea> featureScroll, categoryScroll;
    engine::Ref<engine::TextField> search;
    engine::Ref<engine::Button> searchClear, featuresButton;
    engine::Ref<engine::Text> footerCount, toast;
    std::vector<engine::Ref<engine::Button>> railButtons;  // by category
    std::vector<Row> rows;                                 // in the catalog's order; they never move

    bool panelVisible = false;
    ZELK_FeatureLabCategory currentCategory = ZELK_FeatureLabCategory::Assists;
    Row* expanded = nullptr;  // whose card is open
    engine::RoutineHandle toastRoutine;
    engine::Vector2 lastPanelSize;
    engine::Ref<ZELK_UIManager> typographyOwner;
    float typographyScale = 0;  // of the canvas
};
