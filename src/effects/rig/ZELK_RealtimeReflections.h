#pragma once

#include "engine/core/Layers.h"
#include "vehicle/base/ZELK_GenericComponent.h"

namespace engine {
class Probe;
}

class ZELK_CarController;

// Keeps a reflection probe above the player's vehicle while the settings want it. It sits beside the scene manager.
class ZELK_RealtimeReflections : public ZELK_GenericComponent {
public:
    static const char* ConfigurationWarning();  // null: the quality level allows probes

    void OnCreate() override;
    void OnLateFrame() override;
    void OnDisable() override { ReleaseProbe(); }

private:
    ZELK_CarController* PlayerToReflect();  // null: no probe is wanted, or possible
    void Capture(ZELK_CarController& player);
    void CreateProbe();
    void ReleaseProbe();

    engine::Ref<ZELK_SceneManager> sceneManager;
    engine::Ref<engine::Probe> probe;
    engine::Ref<ZELK_CarController> lastPlayer;  // of the last capture
    int renderId = -1;                           // of the last capture; -1: none
    double nextCapture = 0;                      // s, unscaled; for the same vehicle
    bool warned = false;
    engine::LayerMask excludedLayers = 0;  // a vehicle does not mirror itself
};
