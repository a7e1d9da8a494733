/*
 * Loads example scenes from a menu that outlives them, showing a loading panel meanwhile.
 * LoadScene switches the panels for the requested scene at once and starts WaitForScene. The panel
 * is hidden by the scene-change event, or by that routine if no change came.
 */
#include "challenges/demo/ZELK_DemoAIO.h"

#include "engine/core/Log.h"
#include "engine/core/World.h"
#include "engine/ui/Button.h"
#include "ui/Widgets.h"
#include "vehicle/settings/ZELK_DemoScenes.h"

using namespace engine;
using widgets::Show;

namespace {

void MarkAsMissing(const ZELK_DemoAIO::Objects& buttons, const Ref<SceneObject>& info) {
    for (const Ref<SceneObject>& object : buttons)
        if (Button* button = object ? object->Get<Button>() : nullptr) button->interactable = false;
    Show(info, true);
}

}

void ZELK_DemoAIO::OnCreate() {
    // A second one, as when its scene is loaded again, destroys its own object, and the first
    // stays in charge.
    if (instance) return World::Destroy(&Host());
    instance = this;
    World::KeepAcrossScenes(Host());
}

void ZELK_DemoAIO::OnStart() {
    Scenes::changed.Add(*this, &ZELK_DemoAIO::HideLoading);
    MarkAsMissing(networkButtons, networkInfo);
    MarkAsMissing(sharedAssetsButtons, sharedAssetsInfo);
    MarkAsMissing(cityTrafficButtons, cityTrafficInfo);
}

void ZELK_DemoAIO::HideLoading() { Show(loading, false); }

void ZELK_DemoAIO::LoadScene(const std::string& scene) {
    auto load = Scenes::Load(scene);
    if (!load) return Log::Warning("ZELK_DemoAIO: there is no scene '" + scene + "'. Correct its path in the ZELK_DemoScenes registry.");
    Show(loading, true);
    ShowPanelsFor(scene);
    StartRoutine(WaitForScene(std::move(load)));
}

// A scene that cannot be built leaves the old one in place, and nobody is told of a change.
Routine ZELK_DemoAIO::WaitForScene(std::shared_ptr<const SceneLoad> load) {
    while (!load->done) co_await NextFrame();
    // A panel already hidden means that the change was announced, so there is nothing to undo.
    if (!widgets::Seen(loading)) co_return;
    HideLoading();
    // LoadScene had set the panels for the scene that failed; this sets them for the one still
    // active.
    ShowPanelsFor(Scenes::ActivePath());
}

void ZELK_DemoAIO::ShowPanelsFor(std::string_view scene) {
    const auto registry = ZELK_DemoScenes::Instance();
    const bool menu = registry && scene == registry->path_city_AIO;
    Show(content, menu);
    Show(credits, menu);
    Show(back, !menu);
}
