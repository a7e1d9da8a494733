#pragma once

#include <memory>
#include <string>

// The paths of the demo's scenes, an asset of this name.
class ZELK_DemoScenes {
public:
    std::string path_demo_protototype, path_city_AIO, path_demo_City, path_demo_CarSelection, path_demo_APIBlank, path_demo_BlankMobile,
        path_demo_Damage, path_demo_Customization, path_demo_OverrideInputs, path_demo_Transport, path_demo_CityWithTraffic,
        path_demo_CityWithAI, path_demo_StabilityTest, path_demo_FeatureLab, path_demo_Replay;

    static std::shared_ptr<ZELK_DemoScenes> Instance();  // null: the program has none
};
