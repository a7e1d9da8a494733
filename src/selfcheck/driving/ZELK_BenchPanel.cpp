/*
 * Draws the styled labels, buttons and result rows of a bench panel. The constructor puts a skin
 * in use and builds the text styles once, and the drawing methods use them until the object goes
 * and gives the skin back.
 */
#include "selfcheck/driving/ZELK_BenchPanel.h"

#include "selfcheck/ZELK_BenchText.h"
#include "ui/ZELK_UIFonts.h"

using namespace engine;
using namespace ZELK_BenchText;

ZELK_BenchPanel::ZELK_BenchPanel(Panels& ui, const FontSizes& sizes)
    : ui(ui), skin(ZELK_UIFonts::DiagnosticSkin()), skinInUse(ui.UseSkin(skin ? *skin : ui.Skin())) {
    const float emphasis = sizes.emphasis.value_or(ui.Skin().label.size);
    title = Style(sizes.title, true, {1, 0.58f, 0});
    header = Style(sizes.header, true, Vector3(1));
    pass = Style(emphasis, true, {0, 1, 0});
    fail = Style(emphasis, true, {1, 0.3f, 0.3f});
    active = Style(emphasis, true, {1, 0.92156863f, 0.015686275f});
    label = Style(sizes.label, false, Vector3(0.85f));
    smallLabel = Style(sizes.smallLabel, false, Vector3(0.7f));
}

PanelStyle ZELK_BenchPanel::Style(float size, bool bold, Vector3 color) { return {size, bold, Color(color, 1)}; }

void ZELK_BenchPanel::Title(std::string_view text, float spaceAbove) {
    ui.Space(spaceAbove);
    ui.Label(text, title);
}

bool ZELK_BenchPanel::Button(std::string_view text, float height, bool enabled) {
    const auto scope = ui.Enabled(enabled);
    return ui.Button(text, -1, height);
}

void ZELK_BenchPanel::Lamp(std::string_view caption, bool on, float width) {
    ui.Label(Join(caption, on ? "ON" : "off"), on ? active : smallLabel, width);
}

void ZELK_BenchPanel::Result(bool passed, std::string_view test, std::string_view summary, std::string_view detail) {
    {
        // The row ends with this block, which puts the detail on a line of its own.
        const auto row = ui.Row();
        ui.Label(passed ? "[PASS]" : "[FAIL]", passed ? pass : fail, 50);
        ui.Label(Join(test, ": ", summary), label);
    }
    ui.Label(Join("    ", detail), smallLabel);
}
