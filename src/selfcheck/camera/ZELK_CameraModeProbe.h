#pragma once

#include <string>
#include <vector>

#include "camera/ZELK_Camera.h"
#include "selfcheck/ZELK_Probe.h"

// Checks one rule of the player's camera: in each mode its pivot comes to rest where that mode wants it, with and without collision
// effects, and returns there after a shake.
class ZELK_CameraModeProbe : public ZELK_Probe {
public:
    struct CaseResult {
        std::string cameraMode;
        bool collisionEffects = false;
        engine::Vector3 expectedBase, settledPivotLocalPos;  // m
        float settledError = 0;                              // m
        float postShakeError = -1;                           // m, -1: it was not shaken
        bool pass = false;
        std::string note;

        ENGINE_FIELDS(cameraMode, collisionEffects, expectedBase, settledPivotLocalPos, settledError, postShakeError, pass, note)
    };
    struct ProbeReport {
        std::string vehicleName;
        std::vector<CaseResult> cases;
        bool allPass = false;

        ENGINE_FIELDS(vehicleName, cases, allPass)
    };

    float settleSeconds = 2;          // s of real time after a change of mode or effects
    float shakeDecaySeconds = 4;      // s of real time after a shake
    float positionTolerance = 0.25f;  // m

private:
    using CameraMode = ZELK_Camera::CameraMode;

    engine::Routine RunAllRoutine() override;
    engine::Routine RunCases(std::vector<CaseResult>& cases);
    engine::Routine RunCase(CameraMode mode, bool effects, CaseResult& result);
    void Grade(CaseResult& result);
    std::vector<CameraMode> Modes() const;                // that the vehicle has
    engine::Vector3 ExpectedBase(CameraMode mode) const;  // m, of the pivot in the rig

    engine::Ref<ZELK_Camera> cam;
};
