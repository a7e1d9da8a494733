// The families of gates, in the order of a full run. A family is one source; its state is a record or the locals of its routines.
#pragma once

#include <array>

#include "selfcheck/replay/ZELK_ReplayProbe.h"

namespace ZELK_ReplayBench {

ZELK_ReplayProbe::Gates RunRecordingGates, RunPlaybackGates, RunDamageBaseGate;
ZELK_ReplayProbe::Gates RunFixRoundGates, RunPhotoModeTimeScaleGate, RunPhotoModeInactiveHostGate, RunRound3Gates;
ZELK_ReplayProbe::Gates RunClipGates;
ZELK_ReplayProbe::Gates RunCameraGates, RunCameraPausedScrubGate, RunUIGates;
ZELK_ReplayProbe::Gates RunTask12Gates;  // the world's state around a replay

inline constexpr std::array kFullRun{
    &RunRecordingGates,
    &RunPlaybackGates,
    &RunDamageBaseGate,
    &RunFixRoundGates,  // moments at which a replay easily goes wrong
    &RunClipGates,
    &RunCameraGates,
    &RunCameraPausedScrubGate,
    &RunUIGates,
    &RunTask12Gates,
    &RunRound3Gates,  // what a replay leaves behind
};

}
