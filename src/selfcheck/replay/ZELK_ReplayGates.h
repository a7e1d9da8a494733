// The families of gates, in the order of a full run. A family is one source; its state is a record or the locals of its routines.
#pragma once

#include <array>

#include "selfcheck/replay/ZELK_ReplayProbe.h"

namespace ZELK_ReplayBench {

ZELK_ReplayProbe::Gates RunRecordingGates, RunPlaybackGates, RunOverlapGate, RunDamageBaseGate;
ZELK_ReplayProbe::Gates RunFixRoundGates, RunPhotoModeTimeScaleGate, RunPhotoModeInactiveHostGate, RunRound3Gates;
ZELK_ReplayProbe::Gates RunClipGates;
ZELK_ReplayProbe::Gates RunCameraGates, RunCameraPausedScrubGate, RunUIGates;
ZELK_ReplayProbe::Gates RunTask12Gates;

inline constexpr std::array kFullRun{
    &RunRecordingGates,         // it advances, and allocates nothing
    &RunPlaybackGates,          // a drive again, forwards and backwards
    &RunOverlapGate,            // replayed vehicles leave each other alone
    &RunDamageBaseGate,         // no dent before its crash
    &RunFixRoundGates,          // moments at which a replay easily goes wrong
    &RunClipGates,              // saved, loaded, corrupted, played
    &RunCameraGates,            // shots, cuts and slow motion
    &RunCameraPausedScrubGate,  // the camera follows while time stands
    &RunUIGates,                // the panel
    &RunTask12Gates,            // the world's state around a replay
    &RunRound3Gates,            // what a replay leaves behind
};

}
