// The replay's panel for a desktop and for a phone, and its places in the settings.
#include "content/panels/Advice.h"
#include "content/panels/DrivingPanels.h"
#include "content/panels/SettingsSheet.h"
#include "engine/core/Screen.h"
#include "engine/core/Strings.h"
#include "engine/input/Input.h"
#include "engine/ui/FadeGroup.h"
#include "engine/ui/Hotkey.h"
#include "engine/ui/LayoutHints.h"
#include "engine/ui/Stack.h"
#include "replay/panel/ZELK_UI_ReplayPanel.h"
#include "ui/ZELK_UI_PageFader.h"
#include "ui/hud/ZELK_UI_ModernDashboard.h"

using namespace engine;
using namespace content;
using namespace content::kit;
using Panel = ZELK_UI_ReplayPanel;
using Controls = Panel::Controls;

namespace {

// What a gamepad needs beyond the panel's own operations. Its sticks and shoulders fly the free camera.
class PadHelp : public Component {
public:
    // Set by AddReplayPanel right after this component is added. Both methods use it without a
    // check, so it must be in place before the first frame.
    Ref<Panel> panel;

    // The search starts one past the selected shot, wraps round the end of SHOT_ORDER and takes
    // the first shot that is available. In an order of four with index 2 selected it tries 3, 0, 1
    // and then 2.
    void SelectNextShot() {
        const ZELK_ReplayDirector* const director = ZELK_ReplayDirector::Current();
        if (!director) return;
        constexpr int kCount = Panel::SHOT_ORDER.size();
        const auto selected = std::ranges::find(Panel::SHOT_ORDER, director->SelectedShot()) - Panel::SHOT_ORDER.begin();
        // The bound includes kCount itself, so the selected shot is tried last and is chosen again
        // if no other is available. If none is available at all, the panel is left as it is.
        for (int step = 1; step <= kCount; ++step)
            if (const int index = static_cast<int>(selected + step) % kCount; director->IsShotAvailable(Panel::SHOT_ORDER[index]))
                return panel->SelectShotIndex(index);
    }

    // Any press on a gamepad brings the panel back, since there is no pointer movement to do it.
    // While a menu is on top the press belongs to that menu and is not counted.
    void OnFrame() override {
        const bool pressed = Input::LastUsed() == Input::Means::Gamepad && !Input::Presses().empty();
        if (pressed && panel->IsShown() && !Menu::Top()) panel->Reveal();
    }
};

// A replay opens at its end, where Play has nothing to play.
Advice WhatToDo() {
    // Positions are compared with some slack, as the timeline may stop just short of its length.
    // In a replay of 30 s, 29.96 counts as the end and 29.9 does not.
    constexpr float kAtEnd = 0.05f;  // s
    const ZELK_ReplayDirector* const director = ZELK_ReplayDirector::Current();
    if (!director || !ZELK_ReplayDirector::IsActive()) return {};
    // Tested before the pause, so the free camera's help stays up while the replay plays, too.
    if (director->ActiveShot() == Panel::Shot::Free)
        return {.keys = "{W} {A} {S} {D}: fly  ·  {Q}, {E}: down, up  ·  Shift: faster  ·  Drag to look around",
                .gamepad = "Left stick: fly  ·  LB, RB: down, up  ·  Right stick: look around",
                .touch = "Drag to look around"};
    // Empty advice is the usual answer: rewinding is only suggested to someone who stands paused
    // at the end.
    if (!director->IsPaused() || director->TimelinePosition() < director->TimelineLength() - kAtEnd) return {};
    if (!director->CanResume()) return {.keys = "Hold ← to rewind", .gamepad = "Hold LT to rewind", .touch = "Drag the timeline back"};
    return {.keys = "Hold ← to rewind  ·  Resume drives on from the moment shown",
            .gamepad = "Hold LT to rewind  ·  Resume drives on from the moment shown",
            .touch = "Drag the timeline back  ·  Resume drives on from there"};
}

// The panel reads the keys of these buttons itself: they only show them.
Button& OnlyShowKey(Button& button) {
    // The Hotkey is taken without a check, so the button must have been made with keys. With its
    // key cleared it no longer answers a press that the panel handles as well, which would
    // otherwise act twice.
    button.Host().Get<Hotkey>()->key.clear();
    return button;
}

// The layouts are built while the panel's root is switched off, so inactive objects have to be
// searched, too.
Text* WordsOf(const Button& button) { return button.Host().FindBelow<Text>(Inactive::Include); }

void KeepWidth(const Button& button, float width) { Fix(button.Host(), {width, kControl}); }

// An empty part that takes the width left over. One of them pushes its neighbours to the two ends;
// the pair in the desktop bar keeps the shots between transport and focus.
void AddGap(SceneObject& row) { Grow(Group(row, "Gap")); }

// On an upright phone a part of a row stands in a line of its own.
void FoldUpright(SceneObject& part, SceneObject& line) {
    // Parent and place are noted at the time of this call, so the part must already stand where it
    // belongs on a phone held sideways. Parts added behind it later do not change its place.
    OnTurn(part, [row = Ref(part.Parent()), place = part.SiblingIndex(), line = Ref(&line)](SceneObject& turned, bool upright) {
        turned.SetParent(upright ? line.get() : row.get(), Keep::LocalPose);
        // The place counts among the children of the new parent, so it can only be set after the
        // part has moved back. It returns the timeline to its spot before the shots button.
        if (!upright) turned.SetSiblingIndex(place);
        line->SetActive(upright);
    });
}

// From one side of its parent to the other
Element& Span(SceneObject& object, Vector2 edge, float height, float margin, float fromEdge) {
    // Once the anchors below reach from 0 to 1, the width is measured against the parent's, so it
    // is negative here. With a margin of 20 in a parent 1000 wide, -40 leaves 960.
    Element& element = Pin(object, edge, {-2 * margin, height}, {0, fromEdge});
    element.anchorMin.x = 0;
    element.anchorMax.x = 1;
    return element;
}

// Builds one layout and notes its controls in the panel's set for that layout, while the clicks of
// both layouts go to the same panel. Build is meant to run once for each builder, because AddShots
// appends to shotButtons and a second run would list every shot twice.
class LayoutBuilder {
public:
    LayoutBuilder(Panel& panel, PadHelp& help, bool phone)
        : panel(panel), help(help), phone(phone), controls(phone ? panel.mobile : panel.desktop), margin(phone ? kGap : kMargin) {}

    // The parts of the top row stand in the order of the calls: tag, gap, focus on a phone, then
    // the ways out. A desktop has its focus at the end of the bar instead.
    SceneObject& Build(SceneObject& parent) {
        SceneObject& root = SafeArea(parent, phone ? "Phone" : "Desktop");
        SceneObject& top = Span(Row(root, "Top"), kTop, kControl, margin, margin).Host();
        AddTag(top);
        AddGap(top);
        SceneObject* const focus = phone ? &Row(top, "Focus") : nullptr;
        if (focus) AddFocus(*focus, Look::Glass);
        AddWaysOut(top);
        AddAdviceLine(root, &WhatToDo);
        if (focus) {
            // The second line starts one control and one gap below the top row, and the advice one
            // more of each below that. If kGap were 12 and kControl 56, they would start at 80 and
            // 148.
            const float below = margin + kControl + kGap;
            FoldUpright(*focus, Span(Row(root, "Second Line"), kTop, kControl, margin, below).Host());
            PinUpright(*root.FindChild("Advice"), kTop, {0, below + kControl + kGap});
        }
        if (phone) AddPhoneBar(root);
        else AddDesktopBar(root);
        return root;
    }

private:
    // Height is the room for the rows alone; the padding is added to the plate and taken off again
    // by the inset. What comes back is the inner column, so the plate itself is its parent.
    SceneObject& AddBar(SceneObject& root, float height, Edges padding) {
        SceneObject& bar =
            Span(Plate(root, "Bar", kGlass, 1.5f * kRadius), kBottom, height + padding.top + padding.bottom, margin, margin).Host();
        bar.Get<Image>()->catchesPointer = true;  // a press beside a button does not turn the camera
        return Inset(Column(bar, "Lines", 0), padding).Host();
    }

    void AddDesktopBar(SceneObject& root) {
        SceneObject& lines = AddBar(root, 2 * kControl, {.left = kPadding, .top = kGap, .right = kPadding, .bottom = kPadding + 4});
        AddTimeline(Row(lines, "Time"));
        SceneObject& row = Row(lines, "Buttons");
        AddTransport(row);
        AddGap(row);
        AddShots(row);
        AddGap(row);
        AddFocus(row, Look::Plain);
    }

    void AddPhoneBar(SceneObject& root) {
        constexpr float kPopupButton = 190;
        SceneObject& lines = AddBar(root, kControl, {kGap, kGap, kGap, kGap});
        // The line for the timeline is made first so that it lies above the buttons. It stays
        // empty until the phone is upright.
        SceneObject &above = Row(lines, "Time"), &row = Row(lines, "Buttons");
        AddTransport(row);
        SceneObject& time = Row(row, "Time");
        Grow(time);
        AddTimeline(time);
        FoldUpright(time, above);
        // The sideways height is noted once and each turn sets the height from it. Adding to the
        // current height instead would let the bar grow with repeated turns.
        OnTurn(*lines.Parent(), [height = Element::On(*lines.Parent()).sizeDelta.y](SceneObject& bar, bool upright) {
            Element::On(bar).sizeDelta.y = height + (upright ? kControl : 0);
        });
        controls.shotPopupButton = &AddButton(row, "CINEMATIC", {.sign = Sign::Film, .keys = {.pad = "dpad/up"}, .name = "Shots"});
        controls.shotPopupButton->clicked.Wire(panel, &Panel::ToggleShotPopup);
        controls.shotPopupLabel = WordsOf(*controls.shotPopupButton);
        // The button keeps a fixed width, so a long shot name is shrunk to fit, and a short one
        // grows no larger than kStrong.
        controls.shotPopupLabel->style.autoSize = true;
        controls.shotPopupLabel->style.maxSize = kStrong.size;
        KeepWidth(*controls.shotPopupButton, kPopupButton);
        controls.shotPopupButton->Host().Get<LayoutHints>()->flexible.x = 0.001f;  // only for what the timeline leaves when it has gone

        // The bar's top edge is at margin + kControl + 2 * kGap, so the card floats half a gap
        // above it. Upright, the bar is one kControl taller and the card moves up by as much. Its
        // width leaves the buttons inside as wide as the one that opens it.
        SceneObject& popup = Card(root, "Shot Popup", kLowerRight, kPopupButton + 2 * kGap, {margin, margin + kControl + 2.5f * kGap});
        PinUpright(popup, kLowerRight, {margin, margin + 2 * kControl + 2.5f * kGap});
        popup.Get<Stack>()->padding = {kGap, kGap, kGap, kGap};
        popup.Get<Stack>()->spacing = kGap / 3;
        popup.Get<Image>()->catchesPointer = true;
        popup.SetActive(false);
        controls.shotPopupRoot = &popup;
        AddShots(popup);
    }

    // Its plate is as long as its words.
    void AddTag(SceneObject& row) {
        SceneObject& plate = Plate(row, "Tag");
        auto& stack = plate.Add<Stack>();
        stack.horizontal = stack.stretchHeight = true;
        stack.spacing = kGap;
        stack.padding = {.left = kPadding, .right = kPadding};
        Icon(plate, Sign::Disc, 14, kBad);
        controls.tagLabel = &Label(plate, "REPLAY", kStrong.Sized(20));
        controls.tagLabel->style.wrap = controls.tagLabel->style.tags = false;
    }

    void AddWaysOut(SceneObject& row) {
        // Gives each of these buttons its operation and stops it from stretching, so that the gap
        // in the row gets the spare width.
        const auto add = [&](std::string_view words, const ButtonSpec& spec, void (Panel::*operation)()) -> Button& {
            Button& button = AddButton(row, words, spec);
            button.clicked.Wire(panel, operation);
            button.Host().Get<LayoutHints>()->flexible.x = 0;
            return button;
        };
        // Unlike Resume and Exit, this button keeps its working hotkey, so the key presses it
        // directly.
        controls.saveButton = &add(phone ? "" : "SAVE", {Look::Glass, Sign::Save, {"v", "select"}, "Save"}, &Panel::SaveReplay);
        controls.resumeButton =
            &OnlyShowKey(add("RESUME (0)", {Look::Primary, Sign::None, {"enter", "start"}, "Resume"}, &Panel::ResumeReplay));
        controls.resumeLabel = WordsOf(*controls.resumeButton);
        controls.exitButton = &OnlyShowKey(add(phone ? "" : "EXIT", {Look::Glass, Sign::Close, kBack, "Exit"}, &Panel::ExitReplay));
    }

    void AddTransport(SceneObject& row) {
        // Rewinding lasts as long as the button is held, so no click is wired here; the panel is
        // handed the button itself.
        controls.rewindButton = &OnlyShowKey(AddButton(row, "", {.sign = Sign::Rewind, .keys = {"leftArrow", "leftTrigger"}}));

        Button& play = OnlyShowKey(AddButton(row, "", {.look = Look::Primary, .sign = Sign::Play, .keys = {"space", "buttonSouth"}}));
        play.clicked.Wire(panel, &Panel::TogglePause);
        KeepWidth(play, 1.5f * kControl);
        controls.playPauseButton = &play;
        // This is the icon that AddButton made from the sign. The pause icon joins it on the same
        // button, and the panel holds both.
        controls.playIcon = play.Host().FindChild("Icon");
        controls.pauseIcon = &Icon(play.Host(), Sign::Pause, 32, kDarkInk).Host();

        controls.speedButton = &OnlyShowKey(AddButton(row, "", {.keys = {"leftBracket rightBracket", "rightTrigger"}, .name = "Speed"}));
        controls.speedButton->clicked.Wire(panel, &Panel::CycleSpeed);
        KeepWidth(*controls.speedButton, 1.5f * kControl);
        controls.speedLabel = &Label(controls.speedButton->Host(), "1x", kStrong.Centred());
    }

    // The slider runs from 0 to 1 whatever the length of the replay, so its value is a share of
    // the timeline and not a time in seconds.
    void AddTimeline(SceneObject& row) {
        constexpr float kClockWidth = 60;
        controls.timeLabel = &ValueLabel(row, "0:00", kClockWidth);
        controls.timeline = &AddSlider(row, 0, 1, "Timeline");
        controls.timeline->changed.Wire(panel, &Panel::OnTimelineValueChanged);
        controls.lengthLabel = &ValueLabel(row, "0:00", kClockWidth);
        controls.lengthLabel->color = kMuted;
        controls.lengthLabel->style.align.x = 0;

        SceneObject& handle = controls.timeline->handle->Host();
        SceneObject& markers = Group(*handle.Parent(), "Markers");
        // Taking the handle's place moves the handle one further on, so it is drawn over the
        // markers and stays visible where they meet.
        markers.SetSiblingIndex(handle.SiblingIndex());
        controls.cutMarkerTemplate = &Pin(Plate(markers, "CutMarkerTemplate", kCool, 2), kLeft, {4, 22}, {});
        // With the pivot in the middle, a marker's position is that of its centre and not of its
        // left edge.
        controls.cutMarkerTemplate->pivot.x = 0.5f;
        controls.cutMarkerTemplate->Host().SetActive(false);
        AddImpactMarker(markers);
    }

    // A pin in the timeline. Only its head is a button, so that a press on the timeline itself always scrubs.
    void AddImpactMarker(SceneObject& markers) {
        // On a desktop the press area is 26 square and its centre is 12 + 13 = 25 above the
        // timeline's middle, so its lower edge is 12 above it. The needle is 20 long and starts 16
        // below that edge: it reaches from 4 below the middle to 4 inside the head.
        const float reach = phone ? kControl : 26, head = phone ? 32 : 18, above = phone ? kControl / 3 : 12;
        Button& button = AddButton(markers, "", {.name = "ImpactMarkerTemplate"});
        SceneObject& marker = button.Host();
        marker.Get<Image>()->color = Color{0};
        marker.SetActive(false);
        controls.impactMarkerTemplate = &Pin(marker, kMiddle, Vector2{reach}, {0, above + reach / 2});
        // On a phone the press areas are a whole control wide and would soon cover each other, so
        // their width is passed on as the distance for merging. A desktop passes 0.
        controls.markerMergeDistance = phone ? reach : 0;

        Pin(Picture(marker, "Needle", nullptr, kBad).Host(), kBottom, {3, above + 8}, {0, -above - 4});
        button.target = &Picture(marker, "Head", PictureOf(Sign::Disc), kBad);
        Label(Pin(button.target->Host(), kBottom, Vector2{head}, {}).Host(), "", Type{18, kInk, true}.Centred(), "Count").style.wrap =
            false;
    }

    void AddShots(SceneObject& parent) {
        const ButtonSpec next{.sign = phone ? Sign::None : Sign::Film, .keys = {"c", "buttonNorth"}, .name = "Next Shot"};
        // Wired to the helper and not to the panel, because stepping to the next available shot is
        // done there.
        AddButton(parent, phone ? "NEXT" : "", next).clicked.Wire(help, &PadHelp::SelectNextShot);

        for (int i = 0; i < std::ssize(Panel::SHOT_ORDER); ++i) {
            const std::string name = ToText(Panel::SHOT_ORDER[i]), digit = ToText(i + 1);
            // Screen::mobile asks about the device and phone about the layout, so the two can
            // differ. On a mobile device the digit is left off the button and bound separately, so
            // an attached keyboard still works.
            Button& button = AddButton(parent, Upper(name), {.keys = {.key = Screen::mobile ? "" : digit}, .name = name});
            if (Screen::mobile) Bind(button.Host(), {.key = digit});  // its bar has no room to show them
            button.clicked.Wire(panel, &Panel::SelectShotIndex, i);
            button.target = button.Host().Get<Image>();
            if (!phone) button.Host().Get<LayoutHints>()->flexible.x = 0;
            // Kept in the order of SHOT_ORDER, so a button's index is also its shot's index. The
            // button for the next shot is left out for that reason.
            controls.shotButtons.push_back(&button);
        }
    }

    void AddFocus(SceneObject& row, Look look) {
        const float nameWidth = phone ? 170 : 220;
        controls.focusPrevButton = &AddButton(row, "", {look, Sign::Left, {"comma", "dpad/left"}, "Previous Vehicle"});
        controls.focusPrevButton->clicked.Wire(panel, &Panel::FocusPrevious);
        SceneObject& place = phone ? Plate(row, "Vehicle") : Group(row, "Vehicle");
        // A fixed width keeps the arrows still under the finger or pointer while names of
        // different length pass between them.
        Fix(place, {nameWidth + kGap, -1});
        controls.focusLabel = &Label(place, "-", kBody.Centred());
        controls.focusLabel->style.wrap = false;
        Pin(controls.focusLabel->Host(), kMiddle, {nameWidth, kControl});
        controls.focusNextButton = &AddButton(row, "", {look, Sign::Right, {"period", "dpad/right"}, "Next Vehicle"});
        controls.focusNextButton->clicked.Wire(panel, &Panel::FocusNext);
    }

    Panel& panel;
    PadHelp& help;
    const bool phone;
    Controls& controls;
    const float margin;
};

Image& AddGlass(SceneObject& parent, std::string name) {
    Image& glass = Group(parent, std::move(name)).Add<Image>();
    glass.color = Color{0};
    return glass;
}

// The sheet and its page "Display" must exist by now, as the page is looked up by name and used
// without a check.
void AddToSettings(Panel& panel, ZELK_UI_ModernDashboard& dashboard) {
    Button& shortcut = sheet::AddShortcut(dashboard, "Replay", Sign::Rewind);
    shortcut.clicked.Wire(dashboard, &ZELK_UI_ModernDashboard::CloseSettings);
    shortcut.clicked.Wire(panel, &Panel::StartReplayFromSettings);
    panel.settingsReplayButton = &shortcut.Host();

    SceneObject& page = *sheet::FindPage(dashboard, "Display");
    sheet::AddSection(page, "Replay");
    SceneObject& row = sheet::AddRow(page, "Slow motion in crashes");
    // AddRow returns the part that holds the value. Its parent is the whole row, so label and
    // dropdown can be hidden together.
    panel.settingsSlowMoRow = row.Parent();
    panel.settingsSlowMoDropdown = &AddDropdown(row, {}, "Slow Motion");  // the panel names the options
    panel.settingsSlowMoDropdown->changed.Wire(panel, &Panel::SetCrashSlowMoFromSettings);
}

}

// Comes after the settings sheet and its pages, and after the dashboard's own parts are known:
// their pointers are read here, once.
void content::AddReplayPanel(ZELK_UI_ModernDashboard& dashboard) {
    auto& panel = dashboard.Host().Add<Panel>();
    SceneObject& root = Group(dashboard.Host(), "Replay Panel");
    root.SetActive(false);
    root.SetSiblingIndex(dashboard.settings->SiblingIndex());  // below the menus
    panel.panelRoot = &root;
    panel.canvasGroup = &root.Add<FadeGroup>();
    root.Add<ZELK_UI_PageFader>();
    auto& help = root.Add<PadHelp>();
    help.panel = &panel;

    // The order of these four parts is their order in depth. The drag surface lies beneath both
    // layouts so that buttons get their presses first, and the reveal blocker lies over them.
    panel.dragSurface = &AddGlass(root, "Drag Surface");
    panel.desktopRoot = &LayoutBuilder(panel, help, false).Build(root);
    panel.mobileRoot = &LayoutBuilder(panel, help, true).Build(root);
    panel.revealBlocker = &AddGlass(root, "Reveal Blocker");
    panel.revealBlocker->Host().SetActive(false);

    // This is a copy, extended by the touch controls. Roots added to the dashboard's list later
    // are not in it.
    panel.hideWhileReplaying = dashboard.hudRoots;
    panel.hideWhileReplaying.insert(panel.hideWhileReplaying.end(), {dashboard.mobileControllers, dashboard.gearUpButton,
                                                                     dashboard.gearDownButton, dashboard.dnrpSelector});
    AddToSettings(panel, dashboard);
}
