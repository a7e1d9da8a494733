#pragma once

#include "vehicle/ZELK_Component.h"
#include "vehicle/ZELK_Settings.h"

// Drives a vehicle without a player.
class ZELK_AI : public ZELK_Component {
public:
    static constexpr int kExecutionOrder = -11;

    bool stopNow = false, reverseNow = false;   // requests

    void Stop() { stopNow = true; }
    void Resume() { stopNow = false; }

    // A preset that came while the AI drives: it holds once the AI is switched off.
    void ApplyBehaviorToSavedDefaults(const ZELK_Settings::BehaviorType&) {}
};
