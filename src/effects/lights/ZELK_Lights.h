#pragma once

#include <vector>

#include "vehicle/base/ZELK_Component.h"

class ZELK_Light;
class ZELK_LightCones;

// Switched by the player, the clock and the replay
struct ZELK_LampSwitches {
    bool lowBeamHeadlights = false;  // and the tail lamps
    bool highBeamHeadlights = false;
    bool indicatorsLeft = false, indicatorsRight = false, indicatorsAll = false;
};

// The light switches of a vehicle. Its lamps read them in each frame.
class ZELK_Lights : public ZELK_Component, public ZELK_LampSwitches {
public:
    static constexpr int kExecutionOrder = -5;  // before the lamps
    static constexpr float kBlinkPeriod = 1;    // s; indicators are lit in its first half

    std::vector<engine::Ref<ZELK_Light>> lights;

    bool highBeamWithLowBeamOnly = false;  // high beams stay dark without the low ones

    // State
    bool brakeLights = false, reverseLights = false;
    float indicatorTimer = 0;                                 // s, 0..kBlinkPeriod
    bool tailLightFound = false, highBeamLightFound = false;  // among the lamps

    // Each call makes a new list.
    std::vector<ZELK_Light*> Headlights() const;   // low and high beams
    std::vector<ZELK_Light*> Brakelights() const;  // and tail lamps
    std::vector<ZELK_Light*> Reverselights() const;
    std::vector<ZELK_Light*> Indicatorlights() const;
    ZELK_LightCones* LightCones();  // null: the vehicle has no beams

    void RegisterLight(ZELK_Light& newLight);
    void GetAllLights();  // lists anew what is below the module
    void RefreshLightFlags();
    bool NeedsLightsRebuild() const;

    // The stages of a frame
    void CheckLights();
    void Inputs();
    void IndicatorTimer();

    void Reload() override { indicatorTimer = 0; }
    void OnStart() override;
    void OnFrame() override;

private:
    void NoteKind(const ZELK_Light& lamp);

    engine::Ref<ZELK_LightCones> _lightCones;
};
