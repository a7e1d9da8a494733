// The workshop: a sheet at the right edge with a page for each manager of the player's vehicle.

#include <algorithm>
#include <functional>
#include <utility>

#include "content/panels/DrivingPanels.h"
#include "content/panels/SettingsSheet.h"
#include "content/workshop/Catalog.h"
#include "content/workshop/WorkshopView.h"
#include "engine/core/Preferences.h"
#include "engine/core/Screen.h"
#include "engine/core/Strings.h"
#include "engine/core/Time.h"
#include "engine/input/Input.h"
#include "engine/ui/LayoutHints.h"
#include "engine/ui/Stack.h"
#include "featurelab/ZELK_UI_FeatureSettings.h"
#include "input/touch/ZELK_UI_MobileLayoutManager.h"
#include "ui/ZELK_UI_PageFader.h"
#include "ui/customization/Managers.h"
#include "ui/customization/ZELK_ChangableWheels.h"
#include "ui/customization/ZELK_UI_CustomizationSliders.h"
#include "ui/customization/ZELK_UI_Customizer.h"
#include "ui/hud/ZELK_UI_ModernDashboard.h"
#include "vehicle/ZELK_SceneManager.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;
using namespace content;
using namespace content::kit;
using Dashboard = ZELK_UI_ModernDashboard;
using Loadout = ZELK_CustomizationLoadout;
using Pages = ZELK_UI_Customizer;
using Setting = ZELK_UI_CustomizationSlider::CustomizationClass;

namespace {

// Builds the workshop's page once and wires it, after which events and components keep it running.
// A button's click goes to the widget on its own object, which acts on the player's vehicle;
// nothing flows back to the button, so a Mark reads the state in force each frame and shows or
// hides the underline. Sliders work through their widgets in the same way. AddWorkshop puts the
// helpers on the root, so they act while the workshop is open, and creates view and Pages before
// the header and the tabs that are wired to them.
constexpr float kWidth = 600, kHeight = 740;
constexpr float kTight = 8;                       // between cells
constexpr float kInside = kWidth - 2 * kPadding;  // of the sheet
constexpr float kOnPage = kInside - 20;           // beside the scroll bar
// Stands for nothing fitted. Loops below start here and step on to entry 0 of a list, so it has to
// be -1.
constexpr int kStock = Loadout::kStock;

// Where the camera looks: heading against the vehicle's, and pitch
constexpr Vector2 kFromFront{215, 6}, kFromRear{-35, 8}, kFromLeft{105, 3}, kFromRight{255, 3}, kOntoNose{200, 16}, kOntoRoof{-55, 20};

// Shows the sign on its button while that is the one in force.
class Mark : public Component {
public:
    Ref<SceneObject> sign;
    std::function<bool()> holds;

    // Runs on the button, not on the sign: a hidden sign would get no more frames and could never
    // show itself again.
    void OnLateFrame() override { sign->SetActive(holds()); }
};

void Underline(Button& button, std::function<bool()> holds) {
    auto& mark = button.Host().Add<Mark>();
    mark.holds = std::move(holds);
    Element& line = Element::On(Plate(button.Host(), "Chosen", kAccent, 2));
    // With both anchors at the bottom the plate shrinks to a strip, 4 high by the offsets below
    // and kept clear of the rounded corners.
    line.anchorMax.y = 0;
    line.SetOffsets({kRadius, 0}, {-kRadius, 4});
    mark.sign = &line.Host();
}

// Asks for the player's customizer at every call instead of keeping it, since the player may
// change vehicles. Without one, no button is underlined.
void UnderlineWhile(Button& button, std::function<bool(const Loadout&)> holds) {
    Underline(button, [holds = std::move(holds)] {
        ZELK_Customizer* const customizer = Pages::PlayerCustomizer();
        return customizer && holds(customizer->GetLoadout());
    });
}

// Divides what the gaps leave: five columns in a width of 500 get (500 - 4 * 8) / 5 = 93.6 each.
// columns must be at least 1.
SceneObject& Tiles(SceneObject& parent, std::string name, int columns, float width = kOnPage) {
    const auto count = static_cast<float>(columns);
    return Cells(parent, std::move(name), columns, {(width - (count - 1) * kTight) / count, kControl}, kTight);
}

// A button that operates a widget on its own object.
template <class Widget>
Widget& AddWidget(Button& button, void (Widget::*click)()) {
    auto& widget = button.Host().Add<Widget>();
    button.clicked.Wire(widget, click);
    return widget;
}

Button& AddSample(SceneObject& parent, std::string_view name, Color color, Sign sign = Sign::Disc) {
    Button& button = AddButton(parent, name, {.sign = sign});
    // Relies on AddButton naming the sign's object "Icon"; the colour goes to that image alone,
    // not to the button.
    button.Host().FindChild("Icon")->Get<Image>()->color = color;
    return button;
}

// Points a wheel button at its style in the size that the player's vehicle has.
class WheelSizer : public Component {
public:
    int style = 0;

    // Runs whenever the page opens, so a change of vehicle is noticed. With no customizer or no
    // wheels the button keeps the index it had, at first kStock.
    void OnEnable() override {
        ZELK_Customizer* const customizer = Pages::PlayerCustomizer();
        if (!customizer || customizer->CarController()->AllWheelColliders().empty()) return;
        const float radius = customizer->CarController()->AllWheelColliders().front()->FittedRadius();
        Host().Get<ZELK_UI_Wheel>()->wheelIndex = catalog::WheelSetIndex(style, radius);
        ZELK_Services::ZELKChangableWheels();  // the sets are built now, so that no click waits for them
    }
};

// The rates that suit a sedan would not carry a truck: the slider's range grows with the stock value.
class RateRange : public Component {
public:
    static constexpr int kExecutionOrder = -1;  // before the slider takes its value

    Vector2 range;
    float sedan = 1;  // the stock value for which that range holds

    void OnEnable() override {
        const auto* const manager = Pages::Player(&ZELK_Customizer::CustomizationManager);
        if (!manager || !manager->customizationDataDefault.initialized) return;
        // Measured against the default data, not the present ones, so the range does not creep as
        // the slider moves. Springs hold 15000 to 90000 for a stock value of 32000; a truck with
        // 128000 gets a scale of 4 and so 60000 to 360000.
        const float scale = Host().Get<ZELK_UI_CustomizationSlider>()->ValueIn(manager->customizationDataDefault) / sedan;
        Host().Get<Slider>()->SetRange(scale * range.x, scale * range.y);
    }
};

// Writes a hundred times a slider's value: centimetres or per cent.
class Hundredths : public Component {
public:
    Ref<Text> label;

    // Read each frame, so that a value set by something other than a drag shows up too.
    void OnLateFrame() override { label->Set(ToText(RoundToInt(100 * Host().Get<Slider>()->Value()))); }
};

// Makes the widgets of the open page look at the vehicle again.
class Reopener : public Component {
public:
    Ref<SceneObject> pages;

    // Hides the parent of all pages and leaves each page's own state alone, so Open brings back
    // the same page and its widgets go through OnEnable again.
    void Close() { pages->SetActive(false); }
    void Open() { pages->SetActive(true); }
};

// Asks back by the words of its button, and takes only the very next press for a yes, unless that was a double click.
class SecondPress : public Component {
public:
    std::string_view words, question;
    Ref<Text> label;
    WiredEvent<> confirmed;

    // The first click asks, a later one confirms. After a click at 10.0 s, one at 10.3 is dropped
    // without renewing since, so the question stays and one at 10.6 counts. Unscaled time keeps
    // this working while the game's time is stopped.
    void OnClick() {
        constexpr double kDoubleClick = 0.5;  // s
        if (!asked) return Ask(true);
        if (Time::UnscaledNow() - since < kDoubleClick) return;
        Ask(false);
        confirmed.Raise();
    }
    // Marks the coming press as one on this button, so that OnFrame does not take it for a press
    // elsewhere.
    void OnPointerDown(PointerEvent&) override { pressed = true; }
    void OnEnable() override { Ask(false); }
    void OnFrame() override {
        const auto isButton = [](const InputControl* control) { return control->layout == "Button" || control->layout == "Key"; };
        const bool other = std::ranges::any_of(Input::Presses(), isButton);  // a moving mouse is among them
        // The exchange stands first so that it runs every frame. Behind other it would be skipped
        // in frames without a press, and an old flag could then excuse a press somewhere else.
        if (!std::exchange(pressed, false) && other) Ask(false);
    }

private:
    void Ask(bool now) {
        asked = now;
        since = Time::UnscaledNow();
        label->Set(asked ? question : words);
    }

    bool asked = false, pressed = false;
    double since = 0;  // s, unscaled
};

// Nobody drives meanwhile. Springs push along the body's own axis, so even a standing vehicle with one end raised would roll away,
// as if on a slope.
class Chocks : public ZELK_UIComponent {
public:
    static constexpr int kExecutionOrder = -1;  // before the wheels

    void OnPhysicsStep() override {
        constexpr float kWalkingPace = 6, kBrake = 700, kHold = 1500;  // km/h, N m; a moving vehicle keeps its grip
        // Looked up at each step, since the active vehicle can change while the workshop is open.
        ZELK_CarController* const car = ZELKSceneManager().activePlayerVehicle.get();
        if (!car) return;
        // At 20 km/h each wheel gets 700 N m, at 6 km/h or less 1500. The speed is absolute, so
        // rolling backwards counts alike.
        for (const Ref<ZELK_WheelCollider>& wheel : car->AllWheelColliders())
            if (wheel) wheel->AddHandbrakeTorque(car->absoluteSpeed() > kWalkingPace ? kBrake : kHold);
    }
};

// A vehicle may roll into the bay while its driver is in another menu, which would lie above this one.
class TakesOver : public Component {
public:
    Ref<Dashboard> dashboard;

    void OnEnable() override {
        // Runs at each opening. Only the feature lab is asked whether it is open; the other calls
        // are made in any case.
        if (dashboard->featureSettings->IsFeatureLabOpen()) dashboard->featureSettings->CloseFeatureLab();
        dashboard->CloseSettings();
        ZELK_UI_PageFader::Close(dashboard->rebindInputs.get());
        dashboard->Host().Get<ZELK_UI_MobileLayoutManager>()->ExitEditMode();
    }
};

// Who works for an hour must not lose it to a flat battery.
class Ledger : public Component {
public:
    static constexpr int kExecutionOrder = 1;  // after the sliders have stored what they held back

    // Sits on the root, so it saves when the workshop closes, not when a page changes or Reopener
    // hides the pages.
    void OnDisable() override { Preferences::Save(); }
};

void AddCaption(SceneObject& page, std::string_view words) {
    Text& caption = Label(page, words, kCaption);
    if (caption.Host().SiblingIndex() > 0) caption.style.margins.top = kGap;
}

SceneObject& AddLine(SceneObject& page, std::string_view label) {
    SceneObject& line = Row(page, std::string(label), kTight);
    // One fixed width for all labels lets the sliders of neighbouring lines start at the same
    // place; -1 leaves the height to the row.
    Fix(Label(line, label).Host(), {72, -1});
    return line;
}

ZELK_ColorPickerBySliders& AddPicker(SceneObject& page, std::string name, ZELK_ColorPickerBySliders::ColorType type) {
    // Has to come before the next line, which moves name away.
    AddCaption(page, name);
    SceneObject& group = Column(page, std::move(name), 0);
    const auto add = [&](const char* channel, Color color) {
        Slider& slider = AddSlider(AddLine(group, channel), 0, 1, channel);
        slider.fill->Host().Get<Image>()->color = color;
        return &slider;
    };
    auto& picker = group.Add<ZELK_ColorPickerBySliders>();
    picker.colorType = type;
    picker.redSlider = add("Red", kBad);
    picker.greenSlider = add("Green", kGood);
    picker.blueSlider = add("Blue", kCool);
    return picker;
}

void FillPaints(SceneObject& page) {
    using Picked = ZELK_UI_Color::PickedColor;
    SceneObject& swatches = Tiles(page, "Swatches", 5);
    auto& picker = AddPicker(page, "Own mixture", ZELK_ColorPickerBySliders::ColorType::Paint);
    for (const Picked picked : {Picked::Red, Picked::Orange, Picked::Green, Picked::Cyan, Picked::Blue, Picked::Magenta, Picked::Pink,
                                Picked::White, Picked::Black}) {
        const Color color = ZELK_UI_Color::ColorOf(picked);
        Button& button = AddButton(swatches, "", {.name = ToText(picked) + " Paint"});
        // Forces the sample to full opacity, whatever alpha the paint has.
        Inset(Plate(button.Host(), "Sample", {Vector3(color), 1}, kRadius / 2), {kRadius, kRadius, kRadius, kRadius});
        AddWidget(button, &ZELK_UI_Color::OnClick)._pickedColor = picked;
        // Wired after OnClick, so the sliders read the colour that the click has just put on the
        // vehicle.
        button.clicked.Wire(picker, &ZELK_ColorPickerBySliders::ShowVehicleColor);
        // An exact comparison: a mixture that is only close to a swatch leaves all swatches
        // without a line.
        UnderlineWhile(button, [color](const Loadout& loadout) { return loadout.paint == color; });
    }
}

void FillWheels(SceneObject& page) {
    SceneObject& grid = Tiles(page, "Sets", 2);
    const auto add = [](Button& button) {
        ZELK_UI_Wheel& wheel = AddWidget(button, &ZELK_UI_Wheel::OnClick);
        wheel.wheelIndex = kStock;
        // Holds the widget, not its index, because WheelSizer changes that index whenever the page
        // opens. A copy taken here would stay at kStock for each style.
        UnderlineWhile(button, [&wheel](const Loadout& loadout) { return loadout.wheel == wheel.wheelIndex; });
    };
    add(AddSample(grid, "Stock wheels", kMuted, Sign::Ring));
    int style = 0;
    for (const catalog::WheelStyle& set : catalog::kWheelStyles) {
        // Lifts dark colours so that the ring stands out from the button: the black set's 0.14,
        // 0.14, 0.15 becomes 0.3 throughout, while channels above 0.3 stay as they are.
        Button& button = AddSample(grid, set.name, glm::max(set.color, Color{0.3f}), Sign::Ring);
        add(button);
        button.Host().Add<WheelSizer>().style = style++;
    }
    AddPicker(page, "Tyre smoke", ZELK_ColorPickerBySliders::ColorType::WheelSmoke);
}

void FillSuspension(SceneObject& page) {
    struct Pair {
        std::string_view name, unit;
        Setting front;
        Vector2 range;
        // Zero means that the range is the same for all vehicles, and no RateRange is added.
        float sedan = 0;  // see RateRange
    };
    constexpr Pair kPairs[] = {{"Ride height", "%", Setting::SuspensionTargets_Front, {0, 0.9f}},  // at 1 the wheels barely touch the road
                               {"Travel", "cm", Setting::SuspensionDistances_Front, {0.05f, 0.4f}},
                               {"Springs", "N/m", Setting::SuspensionSprings_Front, {15000, 90000}, 32000},
                               {"Dampers", "N s/m", Setting::SuspensionDampers_Front, {1000, 8000}, 2800},
                               {"Camber", "degrees", Setting::Cambers_Front, {-8, 8}}};
    for (const Pair& pair : kPairs) {
        SceneObject& group = Column(page, std::string(pair.name), 0);
        Readout(group, pair.name, pair.unit, kSmall);
        for (const int rear : {0, 1}) {
            SceneObject& line = AddLine(group, rear ? "Rear" : "Front");
            Slider& slider = AddSlider(line, pair.range.x, pair.range.y, std::string(pair.name) + " " + line.name);
            auto& widget = slider.Host().Add<ZELK_UI_CustomizationSlider>();
            // Counts on each rear setting following its front one directly in the enum.
            widget.customizationClass = static_cast<Setting>(static_cast<int>(pair.front) + rear);
            slider.changed.Wire(widget, &ZELK_UI_CustomizationSlider::OnSlider);

            slider.wholeNumbers = pair.front == Setting::Cambers_Front;
            // A range that ends at 1 or below is a share or in metres and is shown times 100: 0.9
            // as 90 %, 0.4 m as 40 cm. Others are written by the widget itself. The units in
            // kPairs must fit this choice.
            if (pair.range.y <= 1) slider.Host().Add<Hundredths>().label = &ValueLabel(line, "", 84);
            else widget.sliderValue = &ValueLabel(line, "", 84);
            if (pair.sedan == 0) continue;
            // Has to share the object with slider and widget, as it looks up both there.
            auto& range = slider.Host().Add<RateRange>();
            range.range = pair.range;
            range.sedan = pair.sedan;
        }
    }
}

void FillUpgrades(SceneObject& page) {
    using Class = ZELK_UI_Upgrade::UpgradeClass;
    page.Get<Stack>()->spacing = 2 * kGap;
    for (const Class track : {Class::Engine, Class::Brake, Class::Handling, Class::Speed}) {
        SceneObject& line = Row(page, ToText(track));
        Fix(line, {-1, kControl});
        SceneObject& facts = Group(line, "Facts");
        Grow(facts);
        // The widget lives on the plus button but writes to the texts and bars beside it, which
        // are handed to it below.
        ZELK_UI_Upgrade& upgrade =
            AddWidget(AddButton(line, "", {.sign = Sign::Plus, .name = "More " + line.name}), &ZELK_UI_Upgrade::OnClick);
        upgrade.upgradeClass = track;

        SceneObject& words = Inset(Row(facts, "Words"), {.bottom = 24}).Host();
        Fix(Label(words, line.name, kStrong).Host(), {110, -1});
        upgrade.levelText = &Label(words, "", kStrong.In(kAccent), "Level");
        upgrade.statText = &Label(words, "", kBody.Right().In(kMuted), "Figures");
        Grow(upgrade.statText->Host());

        // The pale fill comes first and the solid one last, on the same bar, so the level reached
        // covers the preview and only the next step shows beyond it.
        upgrade.previewFill = &Bar(facts, "Levels", {Vector3(kAccent), 0.3f});
        SceneObject& bar = *upgrade.previewFill->Host().Parent();
        Element::On(*bar.Parent()).anchorMax.y = 0.4f;
        upgrade.levelSlider = &bar.Add<Slider>();
        upgrade.levelSlider->tinted = false;
        upgrade.levelSlider->navigation = Control::Navigation::None;
        upgrade.levelSlider->SetEnabled(false);  // it only shows
        upgrade.levelSlider->fill = &Element::On(Plate(bar, "Reached", kAccent, 5));
    }
}

// For widgets that fit one of a list by its index, which is kept in that field.
template <class Widget>
void AddFittings(SceneObject& page, std::initializer_list<std::string_view> names, void (Widget::*click)(), int Loadout::*field) {
    SceneObject& grid = Tiles(page, "Fittings", static_cast<int>(names.size()));
    // The first name stands for nothing fitted, the following ones for 0, 1 and so on. Names must
    // therefore keep the order of the manager's list: "Lip" gets 0 and "Wing" 1, as in
    // catalog::Spoiler.
    int index = kStock;
    for (const std::string_view name : names) {
        Button& button = AddButton(grid, name);
        AddWidget(button, click).index = index;
        UnderlineWhile(button, [field, index](const Loadout& loadout) { return loadout.*field == index; });
        ++index;
    }
}

// For widgets that carry a material; "None" comes first.
template <class Widget>
void AddProjections(SceneObject& page, std::span<const catalog::Projection> projections, int (*chosen)(const Widget&, const Loadout&)) {
    SceneObject& grid = Tiles(page, "Choices", 3);
    // The round at kStock must never index projections, so both choices below test for it first.
    for (int index = kStock; index < std::ssize(projections); ++index) {
        Button& button = index == kStock ? AddButton(grid, "None") : AddSample(grid, projections[index].name, projections[index].color);
        Widget& widget = AddWidget(button, &Widget::Upgrade);
        widget.material = index == kStock ? catalog::Nothing() : projections[index].material;
        UnderlineWhile(button, [&widget, chosen, index](const Loadout& loadout) { return chosen(widget, loadout) == index; });
    }
}

void FillDecals(SceneObject& page, WorkshopView& view) {
    struct Place {
        std::string_view name;
        Vector2 view;
    };
    // The place in this list is the location itself, so the order must match that of the indices
    // read below; the roof is the one called Back there.
    constexpr Place kPlaces[] = {{"Front", kOntoNose}, {"Roof", kOntoRoof}, {"Left", kFromLeft}, {"Right", kFromRight}};
    AddCaption(page, "Place");
    SceneObject& places = Tiles(page, "Places", 4);
    AddCaption(page, "Pattern");
    AddProjections<ZELK_UI_Decal>(page, catalog::Decals(), [](const ZELK_UI_Decal& decal, const Loadout& loadout) {
        return std::array{loadout.decalIndexFront, loadout.decalIndexBack, loadout.decalIndexLeft, loadout.decalIndexRight}.at(
            decal.location);
    });

    // One pattern button answers for all when the chosen place is asked. The patterns must exist
    // by now, which is why the place buttons, though shown above, are filled last. The page is
    // still inactive, hence Include.
    const ZELK_UI_Decal& anyDecal = *page.FindBelow<ZELK_UI_Decal>(Inactive::Include);
    for (int location = 0; location < std::ssize(kPlaces); ++location) {
        Button& button = AddButton(places, kPlaces[location].name);
        AddWidget(button, &ZELK_UI_DecalSetLocation::Upgrade).location = location;
        button.clicked.Wire(view, &WorkshopView::TurnTo, kPlaces[location].view);
        Underline(button, [&anyDecal, location] { return anyDecal.location == location; });
    }
}

void FillLights(SceneObject& page) {
    AddCaption(page, "Neon");
    // The loadout holds a single neon index, so unlike with decals the widget need not be asked
    // for a place.
    AddProjections<ZELK_UI_Neon>(page, catalog::Neons(), [](const ZELK_UI_Neon&, const Loadout& loadout) { return loadout.neonIndex; });
    AddPicker(page, "Headlights", ZELK_ColorPickerBySliders::ColorType::Headlights);
}

void AddHeader(Dashboard& dashboard, SceneObject& header, SceneObject& pages) {
    Grow(Label(header, "Workshop", kTitle.Sized(30), "Title").Host(), 100);

    auto& reopener = header.Add<Reopener>();
    reopener.pages = &pages;
    constexpr std::string_view kReset = "Reset all", kQuestion = "Really reset?";
    Button& button = AddButton(header, kQuestion, {.name = std::string(kReset)});  // the longer words: it has room for both
    auto& reset = AddWidget(button, &SecondPress::OnClick);
    reset.words = kReset;
    reset.question = kQuestion;
    reset.label = button.Host().FindBelow<Text>(Inactive::Include);
    reset.confirmed.Wire(reopener, &Reopener::Close);  // first, or a save that is pending would follow the deletion
    reset.confirmed.Wire(button.Host().Add<ZELK_UI_DeleteCustomization>(), &ZELK_UI_DeleteCustomization::OnClick);
    reset.confirmed.Wire(reopener, &Reopener::Open);

    Button& done = AddButton(header, "Done", {.look = Look::Primary, .keys = kBack});
    done.clicked.Wire(dashboard, &Dashboard::CloseCustomization);
    Bind(done.Host(), {.pad = "start"});
}

void AddPages(Pages& ui, SceneObject& tabs, SceneObject& pages, WorkshopView& view) {
    // Makes a tab and its page, stores both in the fields of ui and returns the column to be
    // filled. The order of the calls below is that of the tabs: eight of them, in two rows of
    // four.
    const auto add = [&](std::string name, Ref<SceneObject>& page, Ref<Button>& tab, Vector2 angles) -> SceneObject& {
        tab = &AddButton(tabs, name, {.look = Look::Quiet});
        SceneObject& column = ScrollList(pages, name + " Page");
        // The list returns the column that scrolls; its parent is what gets shown and hidden, so
        // that the scrolling frame goes with it.
        page = column.Parent();
        page->SetActive(false);
        tab->clicked.Wire(ui, &Pages::OpenCustomizationPanel, page.get());
        tab->clicked.Wire(view, &WorkshopView::TurnTo, angles);
        tab->Host().FindBelow<Text>(Inactive::Include)->style.size = 20;
        Underline(*tab, [page] { return page->Active(); });
        return column;
    };
    FillPaints(add("Paint", ui.paints, ui.paintsButton, kFromFront));
    FillWheels(add("Wheels", ui.wheels, ui.wheelsButton, kFromRight));
    FillSuspension(add("Suspension", ui.customization, ui.customizationButton, kFromLeft));
    FillUpgrades(add("Upgrades", ui.upgrades, ui.upgradesButton, kFromFront));
    AddFittings(add("Spoiler", ui.spoilers, ui.spoilersButton, kFromRear), {"No spoiler", "Lip", "Wing"}, &ZELK_UI_Spoiler::OnClick,
                &Loadout::spoiler);
    AddFittings(add("Siren", ui.sirens, ui.sirensButton, kFromFront), {"No siren", "Light bar"}, &ZELK_UI_Siren::Upgrade, &Loadout::siren);
    FillDecals(add("Decals", ui.decals, ui.decalsButton, kOntoNose), view);
    FillLights(add("Lights", ui.neons, ui.neonsButton, kFromFront));
    // All pages were made inactive. A click, instead of just showing the page, also runs what is
    // wired to the tab and turns the view.
    ui.paintsButton->Click();
}

}

void content::AddWorkshop(Dashboard& dashboard) {
    SceneObject& root = SafeArea(dashboard.Host(), "Workshop");
    MakePage(root);
    dashboard.customization = &root;
    sheet::AddShortcut(dashboard, "Workshop", Sign::Wrench).clicked.Wire(dashboard, &Dashboard::OpenCustomization);

    SceneObject& plate = Plate(root, "Sheet", kSheet, 1.5f * kRadius);
    plate.Get<Image>()->catchesPointer = true;  // beside it, pointers turn the view
    Pin(plate, kit::kRight, {kWidth, kHeight});
    // Only on mobile does the sheet follow the way the screen is held: at the bottom when upright,
    // otherwise at the right over the full height.
    if (Screen::mobile)
        OnTurn(plate, [](SceneObject& sheet, bool upright) {
            if (upright) return void(Pin(sheet, kBottom, {kWidth, kHeight}));
            // Once the anchors span the full height, a height of -kMargin means that of the parent
            // less the margin.
            Element& place = Pin(sheet, kit::kRight, {kWidth, -kMargin});
            place.anchorMin.y = 0;
            place.anchorMax.y = 1;
        });

    SceneObject& column = Column(plate, "Column", kTight, kPadding);
    SceneObject &header = Row(column, "Header"), &tabs = Tiles(column, "Tabs", 4, kInside);
    Fix(header, {-1, kControl});
    Rule(column);
    SceneObject& pages = Column(column, "Pages");
    // Takes the height that header, tabs and rule leave over.
    pages.Add<LayoutHints>().flexible.y = 1;

    root.Add<Chocks>();
    root.Add<Ledger>();
    root.Add<TakesOver>().dashboard = &dashboard;
    auto& view = root.Add<WorkshopView>();
    view.panel = &plate;
    auto& ui = root.Add<Pages>();
    AddHeader(dashboard, header, pages);
    AddPages(ui, tabs, pages, view);
    // Only after AddPages, which sets paintsButton.
    root.Get<Menu>()->first = ui.paintsButton.get();
}
