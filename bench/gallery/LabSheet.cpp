// The feature lab, docked and opened from the settings, on a desktop, a laptop and a phone with a notch; and its categories.
#include "Gallery.h"
#include "content/scenes/FeatureLab.h"
#include "engine/core/Screen.h"
#include "engine/core/World.h"
#include "engine/render/Graphics.h"
#include "engine/ui/Button.h"
#include "engine/ui/Element.h"
#include "engine/ui/ScrollArea.h"
#include "engine/ui/TextField.h"
#include "featurelab/ZELK_UI_FeatureSettings.h"
#include "featurelab/panel/ZELK_FeatureLabUI.h"
#include "ui/hud/ZELK_UI_ModernDashboard.h"
#include "ui/settings/ZELK_UI_SettingsLayout.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;

namespace {

// Works the feature lab by clicking its own buttons, and photographs the panel after each step. A
// Session starts the scene, finds the lab and the dashboard in it, and waits until they have
// settled; the two functions below then script it. The order of the members matters: the sheet
// sets the screen's size before the studio starts the program, and the references are looked up in
// the running scene.
struct Session {
    gallery::Sheet sheet;
    gallery::Studio studio{content::kFeatureLab};
    ZELK_FeatureLabUI& ui = *World::Find<ZELK_FeatureLabUI>();
    ZELK_UI_ModernDashboard& dashboard = *World::Find<ZELK_UI_ModernDashboard>();

    Session(const std::string& name, int width, int height) : sheet(name, 2, width, height) {
        Graphics::SetQuality(0);
        dashboard.ZELKSettings().mobileControllerEnabled = Screen::mobile;
        World::FindObject("Caption")->SetActive(false);
        studio.RunSeconds(3);
    }

    // Paths start below the panel and must name an existing button: Unfold("abs") clicks
    // Panel/List/Viewport/Content/Row_abs/Head.
    void Click(const std::string& path) const { ui.Host().FindChild("Panel/" + path)->Get<Button>()->Click(); }
    void Choose(const std::string& category) const { Click("Rail/Viewport/Content/Cat_" + category); }
    void Unfold(const std::string& id) const { Click("List/Viewport/Content/Row_" + id + "/Head"); }

    // The wait lets the last click take effect before the picture; no label is given.
    void Add() {
        studio.RunSeconds(0.4f);
        sheet.Add(studio, "");
    }
};

void PhotographLab(const std::string& name, int width, int height) {
    Session lab(name, width, height);
    lab.Unfold("abs");
    lab.ui.ShowToast("All features reset");
    lab.Add();
    // The second picture shows the lab with its panel hidden, as does the way into the settings
    // that follows.
    lab.ui.SetPanelVisible(false);
    lab.Add();

    lab.dashboard.ToggleSettings();
    auto& layout = *World::Find<ZELK_UI_SettingsLayout>();
    // The last card, whatever their number; the cast comes before the subtraction, which is
    // therefore signed.
    layout.SelectCategory(static_cast<int>(layout.cards.size()) - 1);
    lab.Add();
    // Same page again, scrolled to another place.
    layout.viewport->Host().Get<ScrollArea>()->Set(0);
    lab.Add();

    lab.dashboard.featureSettings->OpenFeatureLab();
    lab.Add();
    // The text goes in before the row is unfolded, so the picture shows the filtered list with
    // that row open.
    lab.ui.Host().FindBelow<TextField>()->Set("trailer");
    lab.Unfold("trailer-detach");
    lab.Add();
}

void PhotographCategories() {
    Session lab("lab-categories", 1280, 720);
    lab.dashboard.featureSettings->OpenFeatureLab();
    // The labels double as object names: each needs a button in the rail called Cat_ plus the
    // label.
    for (const char* category : ZELK_FeatureLabUI::CategoryLabels) {
        lab.Choose(category);
        lab.Add();
    }
}

const gallery::Entry desktop{"lab", [] { PhotographLab("lab", 1920, 1080); }};
const gallery::Entry laptop{"lab-laptop", [] { PhotographLab("lab-laptop", 1280, 720); }};
const gallery::Entry phone{"lab-phone", [] { gallery::OnPhone(&PhotographLab, "lab-phone"); }};
const gallery::Entry categories{"lab-categories", &PhotographCategories};

}
