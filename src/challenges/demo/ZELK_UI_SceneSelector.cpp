/*
 * Turns a click on a menu button into a scene change: OnClick finds the path of demoScene in the
 * registry and passes it to the ZELK_DemoAIO. The enter/exit scenes are answered with a message
 * before the registry is needed. A missing registry or switcher is logged, while a scene without a
 * path is passed over silently.
 */
#include "challenges/demo/ZELK_UI_SceneSelector.h"

#include "challenges/demo/ZELK_DemoAIO.h"
#include "engine/core/Log.h"
#include "vehicle/settings/ZELK_DemoScenes.h"

using engine::Log;
using enum ZELK_UI_SceneSelector::DemoScene;

namespace {

// Null: the scene belongs to an add-on.
const std::string* PathOf(ZELK_UI_SceneSelector::DemoScene scene, const ZELK_DemoScenes& paths) {
    // The result points into paths, so the registry must outlive its use.
    switch (scene) {
        case AIO: return &paths.path_city_AIO;
        case City: return &paths.path_demo_City;
        case CitySelectVehicle: return &paths.path_demo_CarSelection;
        case Damage: return &paths.path_demo_Damage;
        case Transport: return &paths.path_demo_Transport;
        case Blank: return &paths.path_demo_BlankMobile;
        case BlankAPI: return &paths.path_demo_APIBlank;
        case BlankCustomization: return &paths.path_demo_Customization;
        case BlankOverrideInputs: return &paths.path_demo_OverrideInputs;
        case CityAI: return &paths.path_demo_CityWithAI;
        case StabilityTest: return &paths.path_demo_StabilityTest;
        case FeatureLab: return &paths.path_demo_FeatureLab;
        case Replay: return &paths.path_demo_Replay;
        // The three network scenes, CityTraffic and the four enter/exit scenes end here. A new
        // enumerator without a case would, too, and its button would do nothing.
        default: return nullptr;
    }
}

}

void ZELK_UI_SceneSelector::OnClick() {
    if (demoScene == BlankEnterExitFPS || demoScene == BlankEnterExitTPS)
        return Log::Error("Import KSV Shared Assets from the Welcome Window Addons tab first.");
    if (demoScene == CityEnterExitFPS || demoScene == CityEnterExitTPS)
        return Log::Warning("The legacy City enter/exit examples are retired. Use Blank FPS or Blank TPS.");
    // Held until the end of the method, because path points into it.
    const auto registry = ZELK_DemoScenes::Instance();
    if (!registry)
        return Log::Error(
            "ZELK_DemoScenes registry not found. Import the Demo Content package (Welcome Window > Demos) before using the scene "
            "selector.");

    const std::string* const path = PathOf(demoScene, *registry);
    if (!path) return;
    if (ZELK_DemoAIO* switcher = ZELK_DemoAIO::Instance()) switcher->LoadScene(*path);
    else Log::Warning("ZELK_UI_SceneSelector on '" + Host().name + "' found no ZELK_DemoAIO. Add one to the scene.");
}
