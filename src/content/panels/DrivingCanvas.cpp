/*
 * Builds the interface of driving on one canvas and decides when parts of it may show.
 * AddDrivingCanvas creates the dashboard first and hands it to the builders of the parts, which
 * store in it what it must reach. The components poll DrivingNow or LabIsDocked each late frame,
 * so a panel follows a menu, a replay or the lab without being told.
 */
#include "content/panels/DrivingCanvas.h"

#include "camera/ZELK_PhotoMode.h"
#include "content/panels/DrivingPanels.h"
#include "content/panels/PanelKit.h"
#include "content/panels/TouchControls.h"
#include "engine/ui/FadeGroup.h"
#include "featurelab/ZELK_FeatureLab.h"
#include "featurelab/panel/ZELK_FeatureLabUI.h"
#include "input/touch/ZELK_MobileInputs.h"
#include "input/touch/ZELK_UI_MobileLayoutManager.h"
#include "ui/hud/ZELK_UI_ModernDashboard.h"

using namespace engine;

namespace {

// A scene without a UI manager has no menu that could be open, and so counts as driving unless one
// of the other states holds.
bool DrivingNow() {
    const ZELK_UIManager* canvas = ZELK_UIManager::Instance();
    return !(canvas && canvas->IsMenuOpen()) && !ZELK_PhotoMode::IsActiveOrReplay() && !ZELK_UI_MobileLayoutManager::IsAnyEditing;
}

// It sits on the canvas, since on the panel it would switch itself off and could not bring the
// panel back.
class DrivingOnly : public Component {
public:
    Ref<SceneObject> panel;

    void OnLateFrame() override { panel->SetActive(DrivingNow()); }
};

// Only the alpha changes, so this one can sit on the panel itself.
class SeenOnlyDriving : public Component {
public:
    void OnLateFrame() override { Host().Get<FadeGroup>()->alpha = DrivingNow() ? 1 : 0; }
};

class YieldsToLab : public Component {
public:
    Ref<SceneObject> corner;

    void OnLateFrame() override { corner->SetActive(!content::LabIsDocked()); }
};

}

ZELK_UI_ModernDashboard& content::AddDrivingCanvas(SceneObject& scene) {
    AddViewDrag(scene);
    SceneObject& canvas = kit::AddCanvas(scene, "Driving Canvas", kDrivingCanvasOrder);
    canvas.SetActive(false);  // until its components have all their parts
    auto& dashboard = canvas.Add<ZELK_UI_ModernDashboard>();

    AddTouchControls(canvas);
    // The touch controls must stand by now, as this reads the ZELK_MobileInputs on the canvas.
    dashboard.mobileControllers = canvas.Get<ZELK_MobileInputs>()->mobileCanvas;
    SceneObject& hud = kit::SafeArea(canvas, "HUD");
    dashboard.hudRoots = {&hud};
    AddInstruments(dashboard, hud);
    AddHudButtons(dashboard, hud);
    AddDriverPicture(canvas);
    AddWinchPanel(dashboard, hud);
    AddDamageDisplay(canvas);

    // AddFeaturePage reads dashboard.settings and AddMessages the ZELK_UI_PhotoMode on this
    // object, so both must follow the steps that supply them.
    AddSettingsSheet(dashboard);
    AddRebinding(dashboard);
    AddPhotoPanel(dashboard);
    AddSettingsPages(dashboard);
    AddFeaturePage(dashboard);
    AddReplayPanel(dashboard);
    AddWorkshop(dashboard);
    AddMessages(dashboard, hud);
    canvas.SetActive(true);
    return dashboard;
}

SceneObject& content::WhileDriving(SceneObject& canvas, std::string name) {
    SceneObject& panel = kit::SafeArea(canvas, std::move(name));
    canvas.Add<DrivingOnly>().panel = &panel;
    return panel;
}

SceneObject& content::SeenWhileDriving(SceneObject& canvas, std::string name) {
    SceneObject& panel = kit::SafeArea(canvas, std::move(name));
    panel.Add<FadeGroup>();
    panel.Add<SeenOnlyDriving>();
    return panel;
}

bool content::LabIsDocked() {
    const ZELK_FeatureLab* lab = ZELK_FeatureLab::Instance();
    const ZELK_FeatureLabUI* panel = lab ? lab->Host().Get<ZELK_FeatureLabUI>() : nullptr;
    return panel && panel->IsPanelVisible();
}

SceneObject& content::HomeCorner(SceneObject& screen) {
    SceneObject& corner = kit::Group(screen, "Corner");
    screen.Add<YieldsToLab>().corner = &corner;
    return corner;
}
