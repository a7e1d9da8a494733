// The lab's scene, or another one, and somebody in front of it.
#pragma once

#include <string>

#include "content/scenes/FeatureLab.h"
#include "engine/core/Scenes.h"
#include "engine/core/Screen.h"
#include "engine/core/World.h"
#include "engine/ui/Text.h"
#include "featurelab/ZELK_UI_FeatureSettings.h"
#include "featurelab/panel/ZELK_FeatureLabUI.h"
#include "tests/support/TestPlayer.h"
#include "ui/hud/ZELK_UI_ModernDashboard.h"
#include "vehicle/settings/ZELK_Settings.h"

// Builds on TestWorld, whose frames both users step through Run, so a press takes effect before
// the call returns.
struct LabScene : TestWorld {
    explicit LabScene(TestUser::Means means = TestUser::Means::Mouse, const char* scene = content::kFeatureLab)
        : user(means, [this] { Run(1); }) {
        ZELK_Services::ZELKSettings().mobileControllerEnabled = engine::Screen::mobile;  // the asset has seen only the first screen
        // Loading goes on over frames, so they have to be run until it is done; the extra second
        // lets the scene settle before a test looks at it.
        for (const auto load = engine::Scenes::Load(scene); !load->done;) Run(1);
        RunSeconds(1);
    }

    // Asked for anew on each call, because a test may swap the vehicle. A kept reference would
    // point to the old car.
    static ZELK_CarController& Car() { return TestPlayer::Car(); }
    static ZELK_FeatureLabUI& Ui() { return TestPlayer::Find<ZELK_FeatureLabUI>(); }
    static ZELK_UI_ModernDashboard& Dashboard() { return TestPlayer::Find<ZELK_UI_ModernDashboard>(); }
    static ZELK_UI_FeatureSettings& Page() { return *Dashboard().featureSettings; }

    // The path must exist, as the child is used unchecked.
    static engine::SceneObject& Part(const std::string& path) { return *Ui().Host().FindChild(path); }
    // Row("abs/Card") looks up "Panel/List/Viewport/Content/Row_abs/Card".
    static engine::SceneObject& Row(const std::string& path) { return Part("Panel/List/Viewport/Content/Row_" + path); }
    static const std::string& Words(const engine::SceneObject& label) { return label.Get<engine::Text>()->Value(); }
    static const std::string& Toast() { return Words(Part("Toast/Text")); }

    TestUser user;
    // Separate from the first user, so that keys can be held while the mouse or a finger presses
    // something.
    TestUser keyboard{TestUser::Means::Keys, [this] { Run(1); }};
};
