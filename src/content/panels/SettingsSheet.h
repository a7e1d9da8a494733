// Adding to the settings of a driving canvas, while its scene is being built:
//
//     SceneObject& page = sheet::AddPage(dashboard, "Replay", Sign::Film, "Watch the last minute again.");
//     sheet::AddSection(page, "Recording");
//     kit::AddToggle(sheet::AddRow(page, "Instant replay")).changed.Wire(...);
//
// ZELK_UI_SettingsLayout gives everything its size and its type. A desktop has room for six pages and three shortcuts.
#pragma once

#include "content/panels/PanelKit.h"

class ZELK_UI_ModernDashboard;

namespace content::sheet {

using engine::SceneObject;

SceneObject& AddPage(ZELK_UI_ModernDashboard& dashboard, std::string name, Sign sign, std::string_view description);
SceneObject* FindPage(ZELK_UI_ModernDashboard& dashboard, std::string_view name);                    // "Display", "Driving", "Features"
engine::Button& AddShortcut(ZELK_UI_ModernDashboard& dashboard, std::string_view words, Sign sign);  // leads out of the settings
engine::Button& AddAction(ZELK_UI_ModernDashboard& dashboard, std::string_view words, std::string name);  // beside Restart and Quit

SceneObject& AddSection(SceneObject& page, std::string_view title);
SceneObject& AddRow(SceneObject& page, std::string_view label);  // gives its "Value", for the controls of the kit
engine::Text& AddHint(SceneObject& page, std::string_view words);

}
