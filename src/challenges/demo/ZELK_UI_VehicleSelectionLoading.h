/*
 * Declares a component that shows a warm-up's progress and raises an event when it completes.
 */
#pragma once

#include <string>

#include "engine/core/WiredEvent.h"
#include "vehicle/base/ZELK_GenericComponent.h"

namespace engine {
class Image;
class Text;
}
class ZELK_CarSelectionExample;

// Covers the showroom while its vehicles are warmed up.
class ZELK_UI_VehicleSelectionLoading : public ZELK_GenericComponent {
public:
    engine::Ref<ZELK_CarSelectionExample> carSelection;  // none: the scene's
    engine::Ref<engine::SceneObject> loadingPanel;
    engine::Ref<engine::Image> progressFill;
    engine::Ref<engine::Text> progressLabel;
    // The first "{0}" becomes the rounded percentage. Without one, the text is shown as it stands.
    std::string labelFormat = "Preparing vehicles...  {0}%";
    // Raised from Finish, which listens only while this component is enabled.
    engine::WiredEvent<> onLoadingFinished;

    void OnEnable() override;
    void OnFrame() override;
    void OnDisable() override;

private:
    void Finish();
};
