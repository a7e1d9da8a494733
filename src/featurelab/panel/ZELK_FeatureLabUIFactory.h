#pragma once

#include <string>
#include <string_view>

#include "engine/math/Vector.h"

namespace engine {
class Button;
class Control;
class Element;
class Image;
class SceneObject;
class ScrollArea;
class Slider;
class Stack;
class Text;
class TextField;
class Toggle;
}

// The lab's colours and widgets. Each builder adds one child to `parent`. One drives while the lab is open, so keys and
// gamepad never reach its controls. Lengths are canvas units.
class ZELK_FeatureLabUIFactory {
public:
    using Color = engine::Color;
    using Parent = engine::SceneObject&;
    using Vector2 = engine::Vector2;

    enum class Align { Left, Centre, Right };
    enum class Style { Normal, Bold };

    static constexpr Color Accent{1, 0.478f, 0, 1};
    static constexpr Color PanelBg{0.04f, 0.045f, 0.06f, 0.9f}, RowBg{1, 1, 1, 0.035f}, CardBg{0, 0, 0, 0.38f};
    static constexpr Color TextMain{0.92f, 0.92f, 0.95f, 1}, TextDim{0.62f, 0.64f, 0.7f, 1};
    static constexpr Color kWell{1, 1, 1, 0.06f};  // of fields, scroll bars and small buttons
    static constexpr Color AccentAt(float alpha) { return {1, 0.478f, 0, alpha}; }

    static constexpr float kBodyType = 20, kSmallType = 14;
    static constexpr Vector2 kPillSize{56, 26};
    static constexpr float kScrollGutter = 12;  // right of a scroll view's content

    // Arranging
    static engine::Element& Rect(std::string name, Parent parent);
    static void Fill(engine::Element& rt);
    static void SetAnchors(engine::Element& rt, Vector2 min, Vector2 max, Vector2 offsetMin, Vector2 offsetMax);
    static void Place(engine::Element& rect, float x, float y, float width, float height);  // from the upper left, y down
    static void Pin(engine::Element& rect, Vector2 anchor, Vector2 centre, Vector2 size);   // its centre counts from the anchor
    static engine::Stack& VLayout(engine::Element& rt, float spacing, float padding, bool childControlHeight);

    // Things to look at
    static engine::Image& Panel(std::string name, Parent parent, Color color);
    static engine::Text& Text(std::string name, Parent parent, std::string_view text, float size, Color color, Align align = Align::Left,
                              Style style = Style::Normal);

    // Controls
    static engine::Button& TextButton(std::string name, Parent parent, std::string_view label, Color bg, Color textColor,
                                      float textSize = 16);
    static engine::Slider& HSlider(std::string name, Parent parent);
    static engine::Toggle& Pill(std::string name, Parent parent);
    static engine::TextField& Field(std::string name, Parent parent, std::string_view placeholder);
    static engine::ScrollArea& Scroll(std::string name, Parent parent);  // its `content` is as high as what it holds
    static void NoNavigation(engine::Control& selectable);

    // The parts of a widget
    template <class Widget>
    static engine::Element& RectOf(const Widget& widget) {
        return *widget.Host().template Get<engine::Element>();
    }
    static engine::Text& LabelOf(const engine::Button& button);
    static void SetBackground(const engine::Button& button, Color color);
};
