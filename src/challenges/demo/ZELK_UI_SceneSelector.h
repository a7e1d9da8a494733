#pragma once

#include "vehicle/base/ZELK_UIComponent.h"

// A button of the menu of example scenes.
class ZELK_UI_SceneSelector : public ZELK_UIComponent {
public:
    // clang-format off
    enum class DemoScene {
        AIO, City, CitySelectVehicle, Damage, Transport, Blank, BlankAPI, BlankCustomization, BlankOverrideInputs,
        NetworkLobby, NetworkCity, CityEnterExitFPS, CityEnterExitTPS, BlankEnterExitFPS, BlankEnterExitTPS, CityTraffic, NetworkAlternate,
        CityAI, StabilityTest, FeatureLab, Replay
    };
    // clang-format on

    DemoScene demoScene = DemoScene::AIO;

    void OnClick();
};
