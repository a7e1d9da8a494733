// The gates of the replay's camera, which are too many for one source. RunCameraGates calls them.
#pragma once

#include "replay/camera/ZELK_ReplayCameraDirector.h"
#include "selfcheck/replay/ZELK_ReplayCameraFixtures.h"

namespace ZELK_ReplayBench {

// ZELK_ReplayGates_CameraTv.cpp
bool EvaluateTvPlan(const ZELK_ReplayDirector& director, std::string& detail);  // of the vehicle in focus
bool TvCoversPlayhead(const ZELK_ReplayDirector& director);
engine::Routine RunCameraTvHandoverGate(ZELK_ReplayProbe& probe, const CameraDrive& drive);

// ZELK_ReplayGates_CameraSlowMo.cpp: within a running replay, which it leaves paused under the automatic shot
engine::Routine RunCameraSlowMoGates(ZELK_ReplayProbe& probe, ZELK_Camera& camera, int secondSlot);

// ZELK_ReplayGates_CameraOwners.cpp
engine::Routine RunCameraNoCrashHijackGate(ZELK_ReplayProbe& probe, const CameraDrive& drive);
engine::Routine RunCameraFollowsNewPlayerGate(ZELK_ReplayProbe& probe, const CameraDrive& drive);
engine::Routine RunCameraTeardownGate(ZELK_ReplayProbe& probe);

}
