#pragma once

#include <string>

#include "replay/ZELK_ReplayStartResult.h"
#include "vehicle/base/ZELK_GenericComponent.h"

class ZELK_ReplayClip;

// Records the scene and shows it again.
class ZELK_ReplayDirector : public ZELK_GenericComponent {
public:
    static bool IsActive() { return false; }                   // a replay is being shown
    static ZELK_ReplayDirector* Current() { return nullptr; }  // null: the scene has none

    bool rewinding = false;  // the replay runs backward

    engine::SceneObject* CameraRig() { return nullptr; }
    ZELK_ReplayStartResult StartReplay() { return ZELK_ReplayStartResult::Failed; }
    void StopReplay() {}
    bool ResumeFromReplay() { return false; }  // live driving goes on from the frame shown
    bool CanResume() const { return false; }
    bool SaveClip(const std::string& /*clipName*/, std::string& /*path*/, std::string& error) {
        error = "There is nothing to save.";
        return false;
    }
    ZELK_ReplayStartResult PlayClip(const ZELK_ReplayClip&) { return ZELK_ReplayStartResult::Failed; }
};
