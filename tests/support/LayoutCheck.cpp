/*
 * Walks the screen canvases and gathers what is wrong with their layout, one line of text per
 * fault. LayoutFaults sends every element the walk shows through a single Inspection, whose Visit
 * picks the checks that fit a text or a control. The list of controls is shared by all canvases,
 * so overlaps between two of them are found too. TestScreen writes the global screen values that
 * these checks and the content read, so it has to be set before anything is built. Checks in
 * millimetres need a dpi above 0.
 */
#include "tests/support/LayoutCheck.h"

#include <algorithm>
#include <vector>

#include "engine/core/Screen.h"
#include "engine/core/Strings.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/CanvasWalk.h"
#include "engine/ui/Control.h"
#include "engine/ui/Element.h"
#include "engine/ui/Menu.h"
#include "engine/ui/Text.h"

using namespace engine;

namespace {

constexpr float kSlack = 1.5f;  // pixels or units

// Zero or less for an area without extent, which the checks read as nothing to see.
float Narrowest(const Edges& edges) { return std::min(edges.right - edges.left, edges.top - edges.bottom); }

class Inspection {
public:
    Inspection(float leastTouch, float leastType) : leastTouch(leastTouch), leastType(leastType) {}

    std::string faults;

    void Visit(const Element& element, const Showing& showing) {
        const SceneObject& object = element.Host();
        const Placement& placement = showing.placement;
        if (showing.alpha <= 0 || Menu::Covers(object)) return;
        const Edges bounds = placement.Bounds(placement.Corner(), placement.Corner() + placement.size);
        // What is left after clipping. The safe area and overlaps are judged by this part, but the
        // size to touch by the whole bounds, so a button half scrolled away is not reported as too
        // small.
        const Edges seen = Common(bounds, showing.clip);
        if (const Text* text = element.Beside().text; text && text->Enabled() && !text->Value().empty()) {
            CheckText(*text, placement);
            CheckSafe(object, seen);
        }
        // The exception goes by name: a control on an object called otherwise is checked like the
        // rest.
        if (const Control* control = element.Beside().control; control && control->Enabled() && object.name != "Blocker") {
            if (Screen::dpi > 0 && Millimetres(Narrowest(bounds)) < leastTouch)
                Report(object, "is " + ToText(Millimetres(Narrowest(bounds)), "F2") + " mm to touch");
            CheckSafe(object, seen);
            CheckOverlaps(object, seen);
        }
    }

private:
    // An inch has 25.4 mm: at 440 dpi, 95 pixels are 5.48 mm and just miss a limit of 5.5. Callers
    // have to look at the dpi before they use the result, as it may be 0.
    static float Millimetres(float pixels) { return pixels / Screen::dpi * 25.4f; }

    void Report(const SceneObject& object, const std::string& fault) { faults += object.Path() + " " + fault + "\n"; }

    void CheckText(const Text& text, const Placement& placement) {
        const TextStyle& style = text.style;
        const Vector2 room = placement.size - Vector2{style.margins.left + style.margins.right, style.margins.top + style.margins.bottom};
        Vector2 needed = text.PreferredSize(room.x);
        float size = style.size;
        if (style.autoSize) {
            // The preferred size is taken as that of the largest type and scaled down. Type of at
            // most 30 that needs 200 x 20 in a room of 100 x 20 shrinks to 15 and fits; with a
            // least size of 20 it still needs 133 and is reported.
            size = Clamp(style.maxSize * std::min(room.x / needed.x, room.y / needed.y), style.minSize, style.maxSize);
            needed *= size / style.maxSize;
        }
        if (needed.x > room.x + kSlack || needed.y > room.y + kSlack)
            Report(text.Host(), "\"" + text.Value() + "\" needs " + ToText(needed.x, "F0") + " x " + ToText(needed.y, "F0") + " but has " +
                                    ToText(room.x, "F0") + " x " + ToText(room.y, "F0"));
        // The length of the placement's y axis turns the type's units into pixels.
        const float height = Millimetres(size * glm::length(placement.y));
        if (Screen::dpi > 0 && height < leastType) Report(text.Host(), "has type of " + ToText(height, "F2") + " mm");
    }

    void CheckSafe(const SceneObject& object, const Edges& seen) {
        const Rectangle safe = Screen::SafeArea();
        // The largest of the four overhangs decides; a control clipped away entirely has none.
        if (Narrowest(seen) > 0 && std::max({safe.x - seen.left, safe.y - seen.bottom, seen.right - safe.x - safe.width,
                                             seen.top - safe.y - safe.height}) > kSlack)
            Report(object, "leaves the safe area");
    }

    void CheckOverlaps(const SceneObject& object, const Edges& seen) {
        constexpr float kSwell = 0.015f;  // of a control under the pointer
        // Each control is compared with those visited before it, so a pair is told once. One that
        // lies inside another in the hierarchy may cover it. Between widths of 200 and 400 pixels,
        // 1.5 + 0.015 * 200 = 4.5 pixels of overlap are allowed.
        for (const Placed& other : controls)
            if (!object.Inside(*other.object) && Narrowest(Common(seen, other.seen)) >
                                                     kSlack + kSwell * std::min(seen.right - seen.left, other.seen.right - other.seen.left))
                Report(object, "overlaps " + other.object->Path());
        controls.push_back({&object, seen});
    }

    struct Placed {
        const SceneObject* object;
        Edges seen;
    };
    const float leastTouch, leastType;  // mm
    std::vector<Placed> controls;
};

}

void TestScreen::Set(const Size& size) {
    Screen::width = size.width;
    Screen::height = size.height;
    Screen::dpi = size.dpi;
    // A dpi of 0 stands for a desktop, which also turns the millimetre checks off.
    Screen::mobile = size.dpi > 0;
    Screen::covered = size.covered;
}

std::string LayoutFaults(float leastTouch, float leastType) {
    Inspection inspection(leastTouch, leastType);
    for (const Canvas* canvas : CanvasWalk::Roots())
        if (!canvas->inWorld)
            CanvasWalk::Walk(*canvas, [&](const Element& element, const Showing& showing) { inspection.Visit(element, showing); });
    return inspection.faults;
}
