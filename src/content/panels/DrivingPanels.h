// The parts of the driving canvas, in the order in which they are built.
#pragma once

namespace engine {
class SceneObject;
}
class ZELK_UI_ModernDashboard;

namespace content {

float InstrumentsWidth();  // units; they stand in the lower right corner, on a phone in the upper right one

// On an upright phone: units from the top, below instruments and a challenge's plate, and from the bottom, above the pedals.
inline constexpr float kBelowAll = 412, kAbovePedals = 350;

void AddInstruments(ZELK_UI_ModernDashboard& dashboard, engine::SceneObject& hud);
void AddHudButtons(ZELK_UI_ModernDashboard& dashboard, engine::SceneObject& hud);
void AddDriverPicture(engine::SceneObject& canvas);
void AddWinchPanel(ZELK_UI_ModernDashboard& dashboard, engine::SceneObject& hud);
void AddDamageDisplay(engine::SceneObject& canvas);
void AddSettingsSheet(ZELK_UI_ModernDashboard& dashboard);  // without pages
void AddRebinding(ZELK_UI_ModernDashboard& dashboard);
void AddPhotoPanel(ZELK_UI_ModernDashboard& dashboard);
void AddSettingsPages(ZELK_UI_ModernDashboard& dashboard);
void AddFeaturePage(ZELK_UI_ModernDashboard& dashboard);
void AddReplayPanel(ZELK_UI_ModernDashboard& dashboard);
void AddWorkshop(ZELK_UI_ModernDashboard& dashboard);  // in content/workshop
void AddMessages(ZELK_UI_ModernDashboard& dashboard, engine::SceneObject& hud);

// What was chosen on it, keys included, must not be lost to a kill or a flat battery.
void SaveWhenClosed(engine::SceneObject& page);
void AddThemes(ZELK_UI_ModernDashboard& dashboard, engine::SceneObject& row);  // of the settings, to choose one
engine::SceneObject& BuildTelemetry();                                         // a template with a canvas of its own

}
