#pragma once

#include <string>
#include <vector>

#include "engine/core/Scenes.h"
#include "vehicle/base/ZELK_GenericComponent.h"

// The menu of the example scenes, and the way back to it. It stays when the scene changes. Every reference may be empty.
class ZELK_DemoAIO : public ZELK_GenericComponent {
public:
    using Objects = std::vector<engine::Ref<engine::SceneObject>>;

    engine::Ref<engine::SceneObject> content, loading, credits, back;

    // Of add-ons, which this program does not have
    Objects networkButtons, sharedAssetsButtons, cityTrafficButtons;
    engine::Ref<engine::SceneObject> networkInfo, sharedAssetsInfo, cityTrafficInfo;

    static ZELK_DemoAIO* Instance() { return instance.get(); }  // null: the run has none
    void LoadScene(const std::string& scene);                   // by path or name

    void OnCreate() override;
    void OnStart() override;

private:
    engine::Routine WaitForScene(std::shared_ptr<const engine::SceneLoad> load);
    void ShowPanelsFor(std::string_view scene);
    void HideLoading();

    inline static engine::Ref<ZELK_DemoAIO> instance;
};
