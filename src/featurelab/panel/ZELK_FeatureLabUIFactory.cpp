/*
 * Builds the lab panel's widgets from scene objects in one shared look. Rect makes the object the
 * others start from, Panel and Text put an image or a label on it, and the control builders
 * combine these with the arranging functions. Slider, pill and scroll area get their parts first
 * and are wired to them at the end. Nothing is kept here: a builder returns a reference to a
 * component that lives on the new object.
 */
#include "featurelab/panel/ZELK_FeatureLabUIFactory.h"

#include <utility>

#include "engine/ui/Button.h"
#include "engine/ui/ClipBox.h"
#include "engine/ui/Element.h"
#include "engine/ui/Image.h"
#include "engine/ui/LayoutHints.h"
#include "engine/ui/ScrollArea.h"
#include "engine/ui/Slider.h"
#include "engine/ui/Stack.h"
#include "engine/ui/Text.h"
#include "engine/ui/TextField.h"
#include "engine/ui/Toggle.h"
#include "featurelab/panel/ZELK_FeatureLabPillVisual.h"
#include "ui/ZELK_UIFonts.h"

using namespace engine;
using UI = ZELK_FeatureLabUIFactory;

namespace {

constexpr int kInterfaceLayer = 5;

// Buttons, sliders, toggles and text fields are added through here, so that none of them is left
// with navigation switched on.
template <class Kind>
Kind& AddControl(SceneObject& object) {
    auto& control = object.Add<Kind>();
    UI::NoNavigation(control);
    return control;
}

// Hands the widget back, so that making it, stretching it over its parent and wiring it up fit in
// one expression.
template <class Widget>
Widget& Filling(Widget& widget) {
    UI::Fill(UI::RectOf(widget));
    return widget;
}

// Across the middle of its parent
SceneObject& Band(Element& rect, float height) {
    // The anchors span the full width at half the height, and the offsets reach out equally from
    // there: a height of 6 gives -3 to 3.
    UI::SetAnchors(rect, {0, 0.5f}, {1, 0.5f}, {0, -height / 2}, {0, height / 2});
    return rect.Host();
}

// On a phone a slider's handle and a pill are 2 mm high. A finger that just misses them would open the row's card.
void AddReach(SceneObject& part) {
    // Reaches 11 units past every edge of the part, so a slider handle of 18 by 24 can be hit on
    // an area of 40 by 46.
    constexpr Vector2 kAround{11};
    UI::SetAnchors(UI::RectOf(UI::Panel("Reach", part, Color{0})), Vector2{0}, Vector2{1}, -kAround, kAround);
}

}

// Arranging

Element& UI::Rect(std::string name, Parent parent) {
    SceneObject& object = parent.AddChild(std::move(name));
    object.layer = kInterfaceLayer;
    return object.Add<Element>();
}

void UI::Fill(Element& rt) { rt.Fill(); }

// Where min and max are the same point, the offsets alone give the size. Where they differ, the
// element stretches with its parent and the offsets are margins, with a negative offsetMax
// pointing inward.
void UI::SetAnchors(Element& rt, Vector2 min, Vector2 max, Vector2 offsetMin, Vector2 offsetMax) {
    rt.anchorMin = min;
    rt.anchorMax = max;
    rt.SetOffsets(offsetMin, offsetMax);
}

// A pivot of {0, 1} is the upper left corner, so elements of different sizes line up by that
// corner.
void UI::Place(Element& rect, float x, float y, float width, float height) {
    rect.pivot = {0, 1};
    rect.Place(x, y, width, height);
}

// Keeps a fixed size around a point of the parent. The pill's knob, 20 wide with its centre at -13
// from the right edge, spans -23 to -3. The pivot in the middle matters to
// ZELK_FeatureLabPillVisual, which moves the knob by setting position.x to such a centre.
void UI::Pin(Element& rect, Vector2 anchor, Vector2 centre, Vector2 size) {
    rect.pivot = Vector2{0.5f};
    SetAnchors(rect, anchor, anchor, centre - size / 2.0f, centre + size / 2.0f);
}

// Children are stretched to the stack's width, but their height is left to them unless
// childControlHeight is set.
Stack& UI::VLayout(Element& rt, float spacing, float padding, bool childControlHeight) {
    auto& stack = rt.Host().Add<Stack>();
    stack.spacing = spacing;
    stack.padding = {padding, padding, padding, padding};
    stack.stretchWidth = true;
    stack.controlHeight = childControlHeight;
    return stack;
}

// Things to look at

Image& UI::Panel(std::string name, Parent parent, Color color) {
    auto& image = Rect(std::move(name), parent).Host().Add<Image>();
    image.color = color;
    return image;
}

engine::Text& UI::Text(std::string name, Parent parent, std::string_view text, float size, Color color, Align align, Style style) {
    auto& label = Rect(std::move(name), parent).Host().Add<engine::Text>();
    label.color = color;
    label.style.font = ZELK_UIFonts::TextFont();
    // With maxSize equal to size, a label that sizes itself can shrink but not grow past the size
    // asked for.
    label.style.size = label.style.maxSize = size;
    label.style.bold = style == Style::Bold;
    label.style.align.x = align == Align::Left ? 0 : align == Align::Centre ? 0.5f : 1;
    label.Set(text);
    return label;
}

// Controls

Button& UI::TextButton(std::string name, Parent parent, std::string_view label, Color bg, Color textColor, float textSize) {
    constexpr float kLeastType = 8;
    // The button sits on the same object as its background image. SetBackground relies on that.
    auto& button = AddControl<Button>(Panel(std::move(name), parent, bg).Host());
    button.tints.highlighted = {1.15f, 1.15f, 1.15f, 1};
    button.tints.pressed = {0.85f, 0.85f, 0.85f, 1};

    TextStyle& style = Filling(Text("Label", button.Host(), label, textSize, textColor, Align::Centre)).style;
    // A label too long for its button gets smaller instead of breaking into two lines, down to
    // kLeastType: one asked for at 14 ends up between 8 and 14.
    style.autoSize = true;
    style.minSize = kLeastType;
    style.wrap = false;
    return button;
}

Slider& UI::HSlider(std::string name, Parent parent) {
    constexpr float kBand = 6;
    constexpr Vector2 kHandle{18, 24};
    SceneObject& root = Rect(std::move(name), parent).Host();
    Band(RectOf(Panel("Background", root, {1, 1, 1, 0.08f})), kBand);
    // The fill lies in a band of its own that is as high as the background, so the two cover the
    // same strip. The handle's band is as high as the handle.
    Image& fill = Filling(Panel("Fill", Band(Rect("Fill Area", root), kBand), Accent));
    Image& handle = Panel("Handle", Band(Rect("Handle Slide Area", root), kHandle.y), Color{1});
    Pin(RectOf(handle), {0, 0.5f}, {}, kHandle);
    AddReach(handle.Host());

    auto& slider = AddControl<Slider>(root);
    // The slider gets the elements of fill and handle, not their images, because it moves and
    // sizes them. The image goes in as target.
    slider.fill = &RectOf(fill);
    slider.handle = &RectOf(handle);
    slider.target = &handle;
    return slider;
}

Toggle& UI::Pill(std::string name, Parent parent) {
    using Visual = ZELK_FeatureLabPillVisual;
    constexpr Vector2 kKnob{20};
    Element& root = Rect(std::move(name), parent);
    root.sizeDelta = kPillSize;
    AddReach(root.Host());
    Image& track = Filling(Panel("Track", root.Host(), Visual::TrackOff));
    // Made in the "on" look whatever the toggle says. The visual corrects this in its first late
    // frame, when it jumps to the toggle's state.
    Image& knob = Panel("Knob", root.Host(), Accent);
    Pin(RectOf(knob), {1, 0.5f}, {Visual::KnobXOn, 0}, kKnob);

    auto& toggle = AddControl<Toggle>(root.Host());
    toggle.target = &track;
    // Without Bind the visual returns early every frame, and the pill would stay in the look it
    // was made with.
    root.Host().Add<Visual>().Bind(toggle, track, knob);
    return toggle;
}

TextField& UI::Field(std::string name, Parent parent, std::string_view placeholder) {
    constexpr Vector2 kInset{12, 4};
    SceneObject& root = Panel(std::move(name), parent, kWell).Host();
    Element& area = Rect("Text Area", root);
    // The inset counts on both sides: a field of 200 by 30 leaves 176 by 22 for the text. The
    // ClipBox cuts off what runs past that.
    SetAnchors(area, Vector2{0}, Vector2{1}, kInset, -kInset);
    area.Host().Add<ClipBox>();

    auto& field = AddControl<TextField>(root);
    // Placeholder and text fill the same area, so typing starts exactly where the placeholder
    // stood.
    field.placeholder = &Filling(Text("Placeholder", area.Host(), placeholder, kBodyType, TextDim));
    field.text = &Filling(Text("Text", area.Host(), "", kBodyType, TextMain));
    return field;
}

ScrollArea& UI::Scroll(std::string name, Parent parent) {
    constexpr float kBarWidth = 4;
    SceneObject& root = Rect(std::move(name), parent).Host();
    Element& viewport = RectOf(Panel("Viewport", root, {0, 0, 0, 0.01f}));  // catches drags between the rows
    // Leaves a gutter free on the right, where the bar stands, so that rows do not run under it.
    SetAnchors(viewport, Vector2{0}, Vector2{1}, {}, {-kScrollGutter, 0});
    viewport.Host().Add<ClipBox>();

    Element& content = Rect("Content", viewport.Host());
    // Held at its top edge and fitted to its children's height, the content grows downward as rows
    // are added, and the first row keeps its place.
    content.pivot = {0.5f, 1};
    SetAnchors(content, {0, 1}, {1, 1}, {}, {});
    content.Host().Add<LayoutHints>().fitHeight = true;

    Element& bar = RectOf(Panel("Scrollbar", root, kWell));
    SetAnchors(bar, {1, 0}, {1, 1}, {-kBarWidth, 0}, {});

    auto& area = root.Add<ScrollArea>();
    area.viewport = &viewport;
    area.content = &content;
    area.bar = &bar;
    area.barHandle = &RectOf(Filling(Panel("Handle", bar.Host(), {0.62f, 0.68f, 0.74f, 0.8f})));
    area.sensitivity = 25;
    return area;
}

void UI::NoNavigation(Control& selectable) { selectable.navigation = Control::Navigation::None; }

// Takes the first text found below the button and does not check for null, so the button must have
// a label, as those from TextButton do.
engine::Text& UI::LabelOf(const Button& button) { return *button.Host().FindInChildren<engine::Text>(); }
// Needs an Image on the button's own object. ZELK_FeatureLabUI marks the chosen category in the
// rail with it.
void UI::SetBackground(const Button& button, Color color) { button.Host().Get<Image>()->color = color; }
