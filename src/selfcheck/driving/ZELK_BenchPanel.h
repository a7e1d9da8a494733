#pragma once

#include <memory>
#include <optional>
#include <string_view>

#include "engine/ui/Panels.h"

// One pass over the panels of a driving bench, in the diagnostic skin: the styles, and the controls that all three show.
class ZELK_BenchPanel {
public:
    struct FontSizes {  // pixels
        float title = 16, header = 13, label = 11, smallLabel = 10;
        std::optional<float> emphasis;  // of pass, fail and active; none: the skin's
    };

    ZELK_BenchPanel(engine::Panels& ui, const FontSizes& sizes);

    engine::Panels& ui;
    engine::PanelStyle title, header, pass, fail, active, label, smallLabel;

    static engine::PanelStyle Style(float size, bool bold, engine::Vector3 color);
    void Title(std::string_view text, float spaceAbove);
    bool Button(std::string_view text, float height = 0, bool enabled = true);  // as wide as its box
    void Lamp(std::string_view caption, bool on, float width);
    void Result(bool passed, std::string_view test, std::string_view summary, std::string_view detail);

private:
    std::shared_ptr<const engine::PanelSkin> skin;
    engine::Panels::Scope skinInUse;
};
