/*
 * Builds the controls of the panels and turns input paths into names to be read. Each Add function
 * starts from AddControl, which settles plate, height, navigation and tints, then adds words,
 * signs and moving parts and hands these to the engine's control. Afterwards two components work
 * late in the frame: KeyHint keeps the cap on a button in step with the device in use, and Switch
 * shows the state of a toggle. A parent must already stand below its Menu when a control is added,
 * because navigation is decided at that moment.
 */
#include <optional>
#include <utility>

#include "content/panels/PanelKit.h"
#include "engine/core/Strings.h"
#include "engine/input/Input.h"
#include "engine/ui/Hotkey.h"
#include "engine/ui/LayoutHints.h"
#include "engine/ui/Stack.h"

using namespace engine;

namespace content::kit {

namespace {

constexpr float kInner = 18;  // from the edge of a control to its words
constexpr float kSignSize = 28;
constexpr float kCapHeight = 28, kCapPadding = 8;
constexpr Type kCapType{18, kInk, true, false, 0.5f};

using Name = std::pair<std::string_view, std::string_view>;
constexpr Name kKeyNames[] = {{"escape", "Esc"},  {"backspace", "Bksp"}, {"leftArrow", "←"},    {"rightArrow", "→"},
                              {"upArrow", "↑"},   {"downArrow", "↓"},    {"leftBracket", "["},  {"rightBracket", "]"},
                              {"comma", ","},     {"period", "."},       {"minus", "−"},        {"equals", "="},
                              {"pageUp", "PgUp"}, {"pageDown", "PgDn"},  {"leftShift", "Shift"}};
constexpr Name kPadNames[] = {{"buttonSouth", "A"},     {"buttonEast", "B"},       {"buttonWest", "X"},   {"buttonNorth", "Y"},
                              {"leftShoulder", "LB"},   {"rightShoulder", "RB"},   {"leftTrigger", "LT"}, {"rightTrigger", "RT"},
                              {"leftStickPress", "LS"}, {"rightStickPress", "RS"}, {"dpad/left", "←"},    {"dpad/right", "→"},
                              {"dpad/up", "↑"},         {"dpad/down", "↓"}};
constexpr Name kSigns[] = {{",", "comma"}, {".", "period"}, {";", "semicolon"}, {":", "colon"}, {"'", "apostrophe"}};  // in a sentence

std::string Capitalised(std::string_view word) { return word.empty() ? "" : Upper(word.substr(0, 1)) + std::string(word.substr(1)); }

// A path that the table lacks is shown as itself with a capital: "space" gives "Space". An empty
// path stays empty.
std::string NameIn(std::span<const Name> names, std::string_view path) {
    for (const Name& name : names)
        if (name.first == path) return std::string(name.second);
    return Capitalised(path);
}

// Sets the text too, as the width is measured from it. A name 12 wide gives the least, 28; one 30
// wide gives 30 + 2 x 8 = 46. No name gives 0, by which KeyHint knows that the cap must go.
float CapWidth(Text& label, std::string_view name) {
    label.Set(name);
    return name.empty() ? 0 : std::max(label.PreferredSize().x + 2 * kCapPadding, kCapHeight);
}

// Shows on a button what presses it on the device at hand, and nothing to fingers.
class KeyHint : public Component {
public:
    std::string key, pad;  // the latter's name
    Ref<Element> cap;
    Ref<Text> name;
    Ref<Element> words;  // of the button; they make room for the cap

    void OnLateFrame() override {
        // KeyName is asked anew in each frame of keyboard use, since its answer depends on the
        // player's keyboard; the pad's name was settled in AddHint. The layout is touched just
        // when the name differs from the one shown.
        const Input::Means means = Input::LastUsed();
        const std::string now = means == Input::Means::Touch ? "" : means == Input::Means::Gamepad ? pad : KeyName(key);
        if (shown == now) return;
        shown = now;
        const float width = CapWidth(*name, now);
        cap->Host().SetActive(width > 0);
        cap->sizeDelta.x = width;
        if (!words) return;
        // A cap 28 wide takes 46 from the right: 12 of margin, the cap and 6 of air. Without a cap
        // the words get back the 9 that AddButton gave them.
        const float beside = width > 0 ? width + kInner : kInner / 2;
        words->SetOffsets(words->OffsetMin(), {-beside, 0});
        // The type may have grown since the button was measured.
        float& least = Host().Get<LayoutHints>()->min.x;
        // This least width only grows, so the button does not shrink when the cap vanishes. Words
        // 100 wide that begin at 9, with 46 beside them, ask for 155.
        least = std::max(least, words->OffsetMin().x + words->Host().Get<Text>()->PreferredSize().x + beside);
    }

private:
    // Holds nothing before the first frame, so that even an empty name counts as a change and the
    // cap is hidden for fingers.
    std::optional<std::string> shown;
};

// Gives the width that it needs beside the words.
float AddHint(SceneObject& button, Keys keys, Text* words, bool onAccent) {
    auto& hint = button.Add<KeyHint>();
    hint.key = keys.key;
    hint.pad = PadName(keys.pad);
    SceneObject& cap = Plate(button, "Key", onAccent ? Color{0, 0, 0, 0.55f} : Color{0.3f, 0.33f, 0.38f, 1}, 6);
    // Beside words the cap stands inside the button, at its right. Without words it hangs from the
    // lower edge: 14 of its 22 units are below the button and 8 overlap it.
    hint.cap = words ? &Pin(cap, kRight, Vector2{kCapHeight}, {kGap, 0}) : &Pin(cap, kBottom, {kCapHeight, 22}, {0, -14});
    hint.name = &Label(cap, "", kCapType, "Name");
    hint.name->style.wrap = false;
    if (words) hint.words = &Element::On(words->Host());
    // Takes the wider of both names, so that a change of device needs no more room. Measuring
    // leaves one of them in the cap until KeyHint first runs.
    return std::max(CapWidth(*hint.name, KeyName(hint.key)), CapWidth(*hint.name, hint.pad)) + kCapPadding;
}

template <class Kind>
Kind& AddControl(SceneObject& parent, std::string name, Color color) {
    SceneObject& object = Plate(parent, std::move(name), color);
    // A Plate lets pointers through, so without this the control would miss mouse and fingers.
    object.Get<Image>()->catchesPointer = true;
    Fix(object, {-1, kControl});
    auto& control = object.Add<Kind>();
    if (!parent.FindAbove<Menu>()) control.navigation = Control::Navigation::None;
    constexpr Color kLit{1.35f, 1.35f, 1.35f, 1};
    control.tints = {.highlighted = kLit, .pressed = {0.8f, 0.8f, 0.8f, 1}, .selected = kLit, .disabled = {1, 1, 1, 0.45f}};
    return control;
}

// The plate appears only when it is touched.
void Quieten(Control& control) { control.tints.normal.a = control.tints.disabled.a = 0; }

Text& AddWords(SceneObject& control, std::string_view words, Type type, float left, float right) {
    Text& label = Label(control, words, type);
    label.style.wrap = false;
    Inset(label.Host(), {left, 0, right, 0});
    return label;
}

Element& AddListTemplate(SceneObject& dropdown) {
    constexpr float kEdge = 6, kVisibleItems = 4.5f;
    constexpr Color kList{0.12f, 0.135f, 0.17f, 1};
    SceneObject& frame = Plate(dropdown, "Template", kList);
    frame.SetActive(false);
    Element& list = Element::On(frame);
    // Plate made it fill the dropdown. With both vertical anchors on the lower edge and the pivot
    // at its own top, it hangs below instead, 6 units away and 4.5 x 64 = 288 high.
    list.anchorMax.y = 0;
    list.pivot.y = 1;
    list.position.y = -kEdge;
    list.sizeDelta.y = kVisibleItems * kControl;

    SceneObject& items = ScrollList(frame, "Viewport");
    items.Get<Stack>()->SetEnabled(false);  // the dropdown places them
    items.Get<LayoutHints>()->SetEnabled(false);
    Element::On(items).sizeDelta.y = kControl + 2 * kEdge;

    auto& item = AddControl<Toggle>(items, "Item", kRaised);
    // Overrides the choice of AddControl, so that keys can move through the items even where the
    // dropdown has no Menu above it.
    item.navigation = Control::Navigation::Automatic;
    Quieten(item);
    Element& place = Element::On(item.Host());
    place.anchorMin.y = place.pivot.y = 1;
    place.position.y = -kEdge;
    place.sizeDelta = {-2 * kEdge, kControl};
    // The item is 6 narrower on each side than what holds it, so its words begin 6 + 12 = 18 from
    // that edge, as far in as the dropdown's caption.
    AddWords(item.Host(), "", kBody, kInner - kEdge, kInner + kSignSize);
    item.check = &Icon(item.Host(), Sign::Check, kSignSize, kAccent);
    Pin(item.check->Host(), kRight, Vector2{22}, {kGap, 0});
    return list;
}

// Shows the picture of a switch that is on while its toggle is.
class Switch : public Component {
public:
    Ref<Toggle> toggle;
    Ref<SceneObject> on;

    // Reads the value itself, so a change made by code is shown as well as one made by a press.
    void OnLateFrame() override { on->SetActive(toggle->Value()); }
};

// Gives the picture of the switch when it is on, which covers the other.
SceneObject& DressAsSwitch(Control& control, std::string_view words) {
    constexpr Vector2 kSize{56, 30};
    constexpr float kRim = 4;
    SceneObject& object = control.Host();
    Quieten(control);
    if (words.empty()) {
        Fix(object, {kSize.x + 2 * kGap, -1});
    } else {
        Grow(object);
        AddWords(object, words, kBody, kSize.x + 2 * kGap, 0);
    }

    // Each thumb is 30 - 2 x 4 = 22 wide and keeps 4 from the rim, at the left in the track and at
    // the right in "On". As "On" fills the track, showing or hiding this one object flips the
    // whole switch.
    SceneObject& track = Pin(Plate(object, "Track", {0.3f, 0.33f, 0.38f, 1}, kSize.y / 2), kLeft, kSize, {kGap, 0}).Host();
    Pin(Plate(track, "OffThumb", kMuted, kSize.y), kLeft, Vector2{kSize.y - 2 * kRim}, {kRim, 0});
    SceneObject& on = Plate(track, "On", kAccent, kSize.y / 2);
    Pin(Plate(on, "OnThumb", Color{1}, kSize.y), kRight, Vector2{kSize.y - 2 * kRim}, {kRim, 0});
    return on;
}

}

std::string KeyName(std::string_view key) {
    if (const std::size_t end = key.find(' '); end != key.npos) return KeyName(key.substr(0, end)) + " " + KeyName(key.substr(end + 1));
    const std::string_view label = Input::KeyLabel(key);
    // A label of one character is taken as printed on the key. Longer ones give way to the table,
    // which has shorter forms such as "PgUp".
    return Utf16Length(label) == 1 ? std::string(label) : NameIn(kKeyNames, key);
}

std::string_view WithKeyNames(std::string_view text) {
    static std::string named;
    named.clear();
    while (true) {
        // The search for the closing brace starts at the opening one, so a stray "}" before it is
        // copied as text. If either is missing, the rest is added unchanged and the work ends.
        const std::size_t begin = text.find('{'), end = text.find('}', begin);
        if (end == text.npos) return named += text;
        const std::string_view key = text.substr(begin + 1, end - begin - 1);
        const std::string name = NameIn(kSigns, KeyName(key));
        named += text.substr(0, begin);
        // Matters for signs: where KeyName gives ",", "{W}" becomes "Comma" and "{w}" becomes
        // "comma". Other names already have their capital from NameIn.
        named += key == Capitalised(key) ? Capitalised(name) : name;
        text.remove_prefix(end + 1);
    }
}

std::string PadName(std::string_view button) { return NameIn(kPadNames, button); }

void Bind(SceneObject& object, Keys keys) {
    auto& hotkey = object.Add<Hotkey>();
    hotkey.key = keys.key;
    hotkey.pad = keys.pad;
}

Button& AddButton(SceneObject& parent, std::string_view words, const ButtonSpec& spec) {
    const bool primary = spec.look == Look::Primary, withSign = spec.sign != Sign::None;
    const Color ink = primary ? kDarkInk : kInk;
    std::string name = !spec.name.empty() ? spec.name : words.empty() ? ToText(spec.sign) : std::string(words);
    auto& button = AddControl<Button>(parent, std::move(name), primary ? kAccent : spec.look == Look::Glass ? kGlass : kRaised);
    SceneObject& object = button.Host();
    if (spec.look == Look::Quiet) Quieten(button);
    // The common tint of 1.35 would hardly show on kGlass: its red of 0.035 becomes 0.047, but
    // 0.14 with 4.
    if (spec.look == Look::Glass) button.tints.highlighted = button.tints.selected = {4, 4, 4, 1};
    if (primary) button.tints.highlighted = button.tints.selected = {1, 1.15f, 1, 1};

    float width = kControl;
    Text* label = nullptr;
    if (!words.empty()) {
        const float left = withSign ? kInner + kSignSize + kGap : kInner / 2;
        label = &AddWords(object, words, withSign ? kStrong.In(ink) : kStrong.In(ink).Centred(), left, kInner / 2);
        // Words 100 wide give 100 + 18 + 18 + 2 = 138, or 100 + 58 + 18 + 2 = 178 behind a sign,
        // which takes 18 + 28 + 12. Short words still get 64.
        width = std::max(label->PreferredSize().x + std::max(left, kInner) + kInner + 2, kControl);
    }
    if (withSign) {
        SceneObject& icon = Icon(object, spec.sign, label ? kSignSize : 32, ink).Host();
        if (label) Pin(icon, kLeft, Vector2{kSignSize}, {kInner, 0});
    }
    if (!spec.keys.key.empty() || !spec.keys.pad.empty()) {
        Bind(object, spec.keys);
        // Comes after AddWords, so that the words stay the first Text below the button. Callers
        // look for them with FindBelow, and the cap holds a Text too.
        const float hint = AddHint(object, spec.keys, label, primary);
        if (label) width += hint;
    }
    Fix(object, {width, kControl});
    if (label) object.Get<LayoutHints>()->flexible.x = 1;
    return button;
}

Slider& AddSlider(SceneObject& parent, float min, float max, std::string name) {
    constexpr float kKnob = 26;
    auto& slider = AddControl<Slider>(parent, std::move(name), kRaised);
    Quieten(slider);
    Grow(slider.Host());
    Image& fill = Bar(slider.Host(), "Bar", kAccent, 8);
    SceneObject& track = *fill.Host().Parent();
    // Bar gives the fill; its parent is the track, and the track's parent is what is inset here.
    // 26 x 0.75 = 19.5 on each side leaves room for half the knob, 13, at both ends.
    Inset(*track.Parent(), {kKnob * 0.75f, 0, kKnob * 0.75f, 0});
    slider.fill = &Element::On(fill.Host());
    slider.handle = &Pin(Picture(track, "Handle", PictureOf(Sign::Disc), kInk).Host(), kMiddle, Vector2{kKnob});
    slider.SetRange(min, max);
    return slider;
}

Toggle& AddToggle(SceneObject& parent, std::string_view words, std::string name) {
    auto& toggle = AddControl<Toggle>(parent, std::move(name), kRaised);
    auto& look = toggle.Host().Add<Switch>();
    look.toggle = &toggle;
    look.on = &DressAsSwitch(toggle, words);
    toggle.check = look.on->Get<Image>();
    return toggle;
}

// Adds no Switch component, so the caller must show and hide "on" whenever its state changes.
SwitchButton AddSwitchButton(SceneObject& parent, std::string_view words) {
    auto& button = AddControl<Button>(parent, std::string(words), kRaised);
    return {button, DressAsSwitch(button, words)};
}

Dropdown& AddDropdown(SceneObject& parent, const std::vector<std::string>& options, std::string name) {
    auto& dropdown = AddControl<Dropdown>(parent, std::move(name), kRaised);
    SceneObject& object = dropdown.Host();
    Grow(object);
    // The words stop 18 + 28 = 46 before the right edge, clear of the arrow, which takes 18 + 22 =
    // 40.
    dropdown.caption = &AddWords(object, "", kBody, kInner, kInner + kSignSize);
    Pin(Icon(object, Sign::Down, kSignSize, kMuted).Host(), kRight, Vector2{22}, {kInner, 0});
    dropdown.listTemplate = &AddListTemplate(object);
    dropdown.SetOptions(options);
    return dropdown;
}

}
