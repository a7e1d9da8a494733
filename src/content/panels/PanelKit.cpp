/*
 * Supplies the building blocks of the panels, from canvases and pages down to labels and lines.
 * Group makes a child that fills its parent, and builders such as Column, Label and Picture put
 * their components on it. Pin and Inset then place an object by its anchors, while Fix and Grow
 * leave hints for the Stack around it. The returned reference lets the caller change what the
 * defaults do not suit. Device differences are settled when a part is built, or by a Turner, which
 * watches for the phone being turned.
 */
#include "content/panels/PanelKit.h"

#include <optional>
#include <utility>

#include "engine/core/Screen.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/ClipBox.h"
#include "engine/ui/FadeGroup.h"
#include "engine/ui/Grid.h"
#include "engine/ui/LayoutHints.h"
#include "engine/ui/ScrollArea.h"
#include "engine/ui/Stack.h"
#include "input/touch/ZELK_UI_MobileSafeArea.h"
#include "ui/ZELK_UI_ButtonTransition.h"
#include "ui/ZELK_UI_PageFader.h"

using namespace engine;

namespace content::kit {

namespace {

constexpr Vector2 kLeastPhone{1430, 720};  // units, for what stands along the upper edge
constexpr Canvas::Reference kPhone{1440, 810, kLeastPhone};
constexpr Canvas::Reference kDesktop{1920, 1080, Vector2{1740}};  // the least for the replay's bar

// The canvas of a template is made before its screen is known. One that was given other units keeps them.
class DeviceUnits : public Component {
public:
    void OnCreate() override {
        Canvas::Reference& reference = Host().Get<Canvas>()->reference;
        // Both standard references are recognised, so running this again, for instance on a copy,
        // only chooses anew between them. A reference such as the one MenuFitter sets matches
        // neither and is left alone.
        if (reference == kPhone || reference == kDesktop) reference = Screen::mobile ? kPhone : kDesktop;
    }
};

class Turner : public Component {
public:
    std::function<void(SceneObject&, bool)> arrange;

    void OnEnable() override { Arrange(); }
    void OnFrame() override { Arrange(); }
    void Arrange() {
        // The empty optional differs from both true and false, so the first call arranges in any
        // case. The test of arrange comes first: a Turner enabled before OnTurn has filled it in
        // must not note the layout as done.
        if (arrange && std::exchange(arrangedFor, Upright()) != Upright()) arrange(Host(), Upright());
    }

private:
    std::optional<bool> arrangedFor;
};

// Where a pivot at that place lies, by the margin. The standard one leaves a middle alone.
Vector2 PositionAt(Vector2 place, Vector2 margin) {
    Vector2 position;
    // An upper or right edge needs a negative offset to move inwards. With the standard margin the
    // place {1, 0.5} gives {-kMargin, 0}; another margin, say {12, 8}, does shift a middle and
    // gives {-12, 8}.
    for (const int axis : {0, 1})
        position[axis] = place[axis] == 1 ? -margin[axis] : place[axis] != 0 && margin == Vector2{kMargin} ? 0 : margin[axis];
    return position;
}

class Legible : public Component {
public:
    void OnCreate() override {
        constexpr float kLeast = 2, kInch = 25.4f;  // mm
        constexpr float kCapitals = 0.8f;           // of that
        // A screen that does not report its density gives no way to convert millimetres, so the
        // sizes stay as designed.
        if (!Screen::mobile || Screen::dpi <= 0) return;
        // Millimetres become pixels and then canvas units. At 400 dpi and a scale of 2, 2 mm are
        // 31.5 pixels or 15.7 units, and 12.6 units for capitals. Smaller texts grow to that,
        // larger ones keep their size.
        const float least = kLeast / kInch * Screen::dpi / Host().FindAbove<Canvas>()->ScaleFactor();
        // Hidden texts are included, since this pass does not come back when they are shown. Texts
        // added after it are not covered.
        Host().Each<Text>(
            [least](Text& text) { text.style.size = std::max(text.style.size, text.style.upperCase ? kCapitals * least : least); },
            Inactive::Include);
    }
};

LayoutHints& HintsOf(SceneObject& object) {
    // Pin, Fix and Grow may all touch the same object, and this keeps their hints in one
    // component.
    LayoutHints* hints = object.Get<LayoutHints>();
    return hints ? *hints : object.Add<LayoutHints>();
}

void StackUp(SceneObject& object, float spacing, float padding) {
    auto& stack = object.Add<Stack>();
    stack.spacing = spacing;
    stack.padding = {padding, padding, padding, padding};
    stack.stretchWidth = true;
}

}

// False on a desktop whatever the shape of the window, and false for a square screen.
bool Upright() { return Screen::mobile && Screen::height > Screen::width; }
float ThumbSize() { return Screen::mobile ? 84 : kControl; }

SceneObject& AddCanvas(SceneObject& parent, std::string name, int order) {
    SceneObject& object = Group(parent, std::move(name));
    auto& canvas = object.Add<Canvas>();
    canvas.order = order;
    canvas.reference = kDesktop;
    // Called by hand so that the units fit the device at once, and what is built next can rely on
    // them.
    object.Add<DeviceUnits>().OnCreate();
    object.Add<ZELK_UI_ButtonTransition>();
    return object;
}

SceneObject& Group(SceneObject& parent, std::string name) {
    SceneObject& object = parent.AddChild(std::move(name));
    object.Add<Element>().Fill();
    return object;
}

SceneObject& SafeArea(SceneObject& parent, std::string name) {
    SceneObject& object = Group(parent, std::move(name));
    object.Add<ZELK_UI_MobileSafeArea>();
    return object;
}

SceneObject& Plate(SceneObject& parent, std::string name, Color color, float radius) {
    Image& image = Picture(parent, std::move(name), PictureOf(Sign::Plate), color);
    image.border = radius;
    return image.Host();
}

SceneObject& Card(SceneObject& parent, std::string name, Vector2 place, float width, Vector2 margin) {
    SceneObject& card = Plate(parent, std::move(name), kGlass, 1.5f * kRadius);
    StackUp(card, kGap, kPadding);
    Pin(card, place, {width, 0}, margin);
    constexpr float kRoomUpright = kLeastPhone.y - 2 * kMargin;
    // Comes after Pin, because OnTurn arranges at once and would otherwise have its width
    // overwritten. A card that fits into the short side of an upright phone needs no Turner.
    if (width > kRoomUpright)
        OnTurn(card, [width](SceneObject& turned, bool upright) { Element::On(turned).sizeDelta.x = upright ? kRoomUpright : width; });
    return card;
}

void MakePage(SceneObject& root) {
    // Switched off before the components are added, so a page stays hidden until somebody
    // activates its root.
    root.SetActive(false);
    root.Add<Menu>();
    root.Add<FadeGroup>();
    root.Add<ZELK_UI_PageFader>();
}

DialogParts Dialog(SceneObject& canvas, std::string name, std::string_view title, float width) {
    SceneObject& root = Group(canvas, std::move(name));
    MakePage(root);
    // The dimming sits on the root and covers the whole canvas, while the card keeps to the safe
    // area. Callers show and hide the root and fill the card.
    root.Add<Image>().color = kDim;
    SceneObject& card = Card(SafeArea(root), "Card", kMiddle, width, {});
    card.Get<Image>()->color = kSheet;
    if (!title.empty()) Label(card, title, kTitle.Sized(30), "Title");
    return {root, card};
}

SceneObject& Column(SceneObject& parent, std::string name, float spacing, float padding) {
    SceneObject& column = Group(parent, std::move(name));
    StackUp(column, spacing, padding);
    return column;
}

SceneObject& Row(SceneObject& parent, std::string name, float spacing) {
    SceneObject& row = Group(parent, std::move(name));
    auto& stack = row.Add<Stack>();
    stack.horizontal = stack.stretchHeight = true;
    stack.spacing = spacing;
    return row;
}

SceneObject& Cells(SceneObject& parent, std::string name, int columns, Vector2 cell, float spacing) {
    SceneObject& cells = Group(parent, std::move(name));
    auto& grid = cells.Add<Grid>();
    grid.columns = columns;
    grid.cell = cell;
    grid.spacing = Vector2{spacing};
    return cells;
}

SceneObject& ScrollList(SceneObject& parent, std::string name, float height) {
    constexpr float kBarWidth = 4, kRoomForFrame = 6;  // the selection's frame must not be cut off
    SceneObject& viewport = Group(parent, std::move(name));
    // A positive height is a fixed wish; zero or less makes the list take a share of the height
    // that is left over.
    if (height > 0) HintsOf(viewport).preferred.y = height;
    else HintsOf(viewport).flexible.y = 1;
    viewport.Add<Image>().color = Color{0};
    viewport.Add<ClipBox>();

    SceneObject& column = Column(viewport, "Content", kGap * 2 / 3, kRoomForFrame);
    // Adds 2 * 4 to the 6 units of padding, so the rows end 14 units from the right edge and stay
    // clear of the bar, which is 4 wide.
    column.Get<Stack>()->padding.right += 2 * kBarWidth;
    HintsOf(column).fitHeight = true;
    Element& content = Element::On(column);
    // Hangs the content from the upper edge of the viewport, so that it grows downwards as rows
    // are added.
    content.anchorMin.y = content.pivot.y = 1;

    Element& bar = Element::On(Group(viewport, "Bar"));
    // With both anchors on the right edge, the offsets below make a strip 4 units wide that stops
    // 6 units short of either end.
    bar.anchorMin.x = 1;
    bar.SetOffsets({-kBarWidth, kRoomForFrame}, {0, -kRoomForFrame});

    auto& area = viewport.Add<ScrollArea>();
    area.viewport = &Element::On(viewport);
    area.content = &content;
    area.bar = &bar;
    area.barHandle = &Element::On(Plate(bar.Host(), "Handle", {1, 1, 1, 0.35f}));
    return column;
}

Element& Pin(SceneObject& object, Vector2 place, Vector2 size, Vector2 margin) {
    Element& element = Element::On(object);
    element.anchorMin = element.anchorMax = element.pivot = place;
    element.sizeDelta = size;
    element.position = PositionAt(place, margin);
    // A height of exactly 0 means that the contents decide, as for a Card or the column of the
    // menu.
    if (size.y == 0) HintsOf(object).fitHeight = true;
    return element;
}

void PinUpright(SceneObject& object, Vector2 place, Vector2 margin) {
    // Pin the object before calling this. Its pivot and position are remembered here for the way
    // back, and that one pivot is restored to both anchors too, so a stretched element would lose
    // its stretch.
    const Element& lying = Element::On(object);
    OnTurn(object, [from = lying.pivot, position = lying.position, place, margin](SceneObject& turned, bool upright) {
        Element& element = Element::On(turned);
        element.anchorMin = element.anchorMax = element.pivot = upright ? place : from;
        element.position = upright ? PositionAt(place, margin) : position;
    });
}

void OnTurn(SceneObject& object, std::function<void(SceneObject&, bool upright)> arrange) {
    auto& turner = object.Add<Turner>();
    turner.arrange = std::move(arrange);
    turner.Arrange();
}

Element& Inset(SceneObject& object, Edges edges) {
    Element& element = Element::On(object);
    element.Fill();
    // Offsets on the right and at the top point inwards when negative: edges of 3 all round give
    // {3, 3} and {-3, -3}.
    element.SetOffsets({edges.left, edges.bottom}, {-edges.right, -edges.top});
    return element;
}

void Fix(SceneObject& object, Vector2 size) {
    LayoutHints& hints = HintsOf(object);
    for (const int axis : {0, 1}) {
        // A negative size leaves that axis as it was, so {-1, 40} fixes only the height. Zero is a
        // real size and fixes the axis at nothing.
        if (size[axis] < 0) continue;
        hints.min[axis] = hints.preferred[axis] = size[axis];
        hints.flexible[axis] = 0;
    }
}

void Grow(SceneObject& object, float weight) {
    LayoutHints& hints = HintsOf(object);
    // With no width of its own the object depends on its weight alone, so long words cannot upset
    // the proportions of a row.
    hints.min.x = hints.preferred.x = 0;
    hints.flexible.x = weight;
}

Text& Label(SceneObject& parent, std::string_view words, Type type, std::string name) {
    auto& text = Group(parent, std::move(name)).Add<Text>();
    text.color = type.color;
    text.style.size = type.size;
    text.style.bold = type.bold;
    text.style.upperCase = type.capitals;
    text.style.characterSpacing = type.capitals ? 6 : 0;
    text.style.align.x = type.align;
    text.Set(words);
    return text;
}

void KeepLegible(SceneObject& panel) { panel.Add<Legible>(); }

Text& Readout(SceneObject& parent, std::string_view caption, std::string_view value, Type type) {
    SceneObject& line = Row(parent, std::string(caption));
    Label(line, caption, kCaption).style.wrap = false;
    Text& text = Label(line, value, type.Right(), "Value");
    text.style.wrap = false;
    Grow(text.Host());
    return text;
}

Image& Picture(SceneObject& parent, std::string name, std::shared_ptr<Texture> texture, Color color) {
    auto& image = Group(parent, std::move(name)).Add<Image>();
    image.texture = std::move(texture);
    image.color = color;
    // Keeps decoration, plates included, from taking the pointer away from the button it lies on.
    // Whoever wants it caught sets this again, as the menu's curtain does.
    image.catchesPointer = false;
    return image;
}

Image& Icon(SceneObject& parent, Sign sign, float size, Color color) {
    SceneObject* place = &parent;
    if (parent.Get<Stack>() || parent.Get<Grid>()) {  // they would stretch it
        place = &Group(parent, "Icon Place");
        Fix(*place, Vector2{size});
    }
    Image& image = Picture(*place, "Icon", PictureOf(sign), color);
    Pin(image.Host(), kMiddle, Vector2{size});
    return image;
}

Image& Bar(SceneObject& parent, std::string name, Color color, float thickness) {
    SceneObject& place = Group(parent, std::move(name));
    Fix(place, {-1, thickness});
    Grow(place);
    SceneObject& track = Plate(place, "Track", kTrack, thickness / 2);
    Element& element = Element::On(track);
    // A Row stretches its children in height. Held at the middle with a height of its own, the
    // track stays as thin as asked.
    element.anchorMin.y = element.anchorMax.y = 0.5f;
    element.sizeDelta.y = thickness;
    Image& fill = *Plate(track, "Fill", color, thickness / 2).Get<Image>();
    fill.fill = Image::Fill::Horizontal;
    // The caller gets the fill and not the track, since its filled part is what shows the value.
    return fill;
}

SceneObject& Rule(SceneObject& parent, std::string name) {
    SceneObject& rule = Picture(parent, std::move(name), nullptr, kTrack).Host();
    Fix(rule, {-1, 1});
    return rule;
}

SceneObject& Field(SceneObject& parent, std::string_view label) {
    SceneObject& row = Row(parent, "Row_" + std::string(label));
    // Weights of 2 and 3 give the label two fifths and the value three fifths of the shared width,
    // so the values of several fields line up below each other.
    Grow(Label(row, label).Host(), 2);
    SceneObject& value = Row(row, "Value");
    Grow(value, 3);
    return value;
}

Text& ValueLabel(SceneObject& field, std::string_view words, float width) {
    Text& text = Label(field, words, kStrong.Right(), "Readout");
    text.style.wrap = false;
    // A fixed width keeps the neighbours in place while the words change.
    Fix(text.Host(), {width, -1});
    return text;
}

}
