#pragma once

#include <string_view>
#include <vector>

#include "engine/core/Component.h"
#include "engine/math/Rectangle.h"

namespace engine {
class Button;
class Canvas;
class Control;
class Dropdown;
class Element;
class Grid;
class ScrollArea;
class Text;
}

// Lays the settings sheet out for any screen, from a phone on its side to a desktop. It sits on the sheet, and finds the
// smaller parts by their names. Lengths are the sheet's units, from the upper left of the parent.
class ZELK_UI_SettingsLayout : public engine::Component {
public:
    using Part = engine::Ref<engine::Element>;

    Part header;              // with "Title", "HeaderCloseButton" and "HeaderRule"
    Part viewport, content;   // of a scroll area
    std::vector<Part> cards;  // the pages: "Description", "Section_...", "Row_..." with "Label" and "Value", grids
    Part actionBar;           // with "CloseButton", "RestartButton", "QuitButton" and others
    Part footer;
    Part navigation;  // none: "CategoryNavigation"; without that, all cards lie in one grid with bar and footer below them
    std::vector<engine::Ref<engine::Button>> categoryButtons;  // one for each page
    Part shortcuts;                                            // optional, in the navigation
    engine::Color accentColor{1, 0.5411765f, 0, 1};

    void SelectCategory(int index);
    void RefreshLayout(bool force);  // else only when the screen has changed

    static void Place(engine::Element* element, float x, float y, float width, float height);
    static float GetPopupOffset(float min, float max, float safeMin, float safeMax);  // that brings it inside

    void OnCreate() override;
    void OnEnable() override;
    void OnLateFrame() override;

private:
    struct Measures {
        engine::Rectangle safeArea;  // pixels
        engine::Vector2 screen;      // pixels
        float scale = -1;            // of the canvas
        float density = 0;           // pixels to a unit that suits the eye
    };
    struct Design;  // the measures of a layout
    struct Mode {
        const Design& design;
        engine::Vector2 size;     // of the sheet
        float scale = 1;          // against the canvas
        bool tabsScroll = false;  // with the page
        bool stacked = false;     // the footer lies below the actions, not beside them
    };
    struct Action {
        Part element;
        engine::Vector2 position, size;  // as authored
    };
    struct Label {
        engine::Ref<engine::Text> text;
        float authoredSize = 0;
    };

    std::string_view FindSetUpFault();
    void CollectParts();
    void ApplyCategorySelection(int index);
    static bool CanNavigate(const engine::Control* control);

    // The sheet
    Mode DecideMode();
    float RailHeight();
    float PhoneRailHeight() const;
    void ApplyCategoryLayout();
    void PlaceSheet(engine::Vector2 size, float scale);
    void ApplyHeader(const Mode& mode);
    float ApplyNavigation(const Mode& mode, float width);  // gives its height
    float ApplyShortcuts(const Mode& mode, float width, float top);
    static void PlaceIconAndLabel(const engine::SceneObject& button, const Design& design, engine::Vector2 size);
    void MoveNavigation(bool intoContent);
    void ApplySessionActions(const Mode& mode, float footerHeight);
    void ApplyPhoneActions(const Mode& mode);
    float GetPhoneActionsHeight() const;
    int ShortcutCount() const;
    void ApplyLegacyLayout();
    float PlaceActionsBelow(float top, float width);  // gives their height
    float Legible(float size) const;                  // or larger, in a small window

    // The pages
    void ApplyPageLayout(float bodyWidth, float controlHeight);
    void StyleTexts(float width);
    void LayOutRow(engine::SceneObject& row, float width, bool narrow, float controlHeight);
    void LayOutGrid(engine::Grid& grid, float width, float bodyWidth, float controlHeight);
    void LayOutPage(engine::SceneObject& page, float width);
    void LayOutSection(engine::SceneObject& section, float width, bool first);
    void SetPageHeight(engine::Element& page, float height, bool resetScroll);
    engine::Element* SelectedPage() const;
    void SizeDropdownTemplates(float height, bool closeOpen);
    void ClampDropdowns();

    Part sheet, closeButton, title, resumeAction, restartAction, quitAction;
    engine::Ref<engine::Canvas> canvas;
    engine::Ref<engine::ScrollArea> scroll;
    std::vector<Action> actions;
    std::vector<Label> texts;
    std::vector<engine::Ref<engine::Dropdown>> dropdowns;
    std::vector<engine::Ref<engine::SceneObject>> rows;
    std::vector<engine::Ref<engine::Grid>> grids;
    engine::Ref<engine::SceneObject> navigationParent;  // as authored, like the next
    int navigationSiblingIndex = 0;

    Measures last;
    engine::Rectangle appliedSafeArea;  // pixels
    float pageTop = 0;                  // height of a navigation that scrolls with the page
    int selectedCategory = 0;
    bool phoneLandscape = false, layoutPending = false;
};
