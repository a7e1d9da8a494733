#pragma once

#include <initializer_list>
#include <optional>

#include "engine/math/Vector.h"
#include "selfcheck/ZELK_Probe.h"

class ZELK_Camera;
class ZELK_CarController;
class ZELK_CrashCamera;
class ZELK_Undo;

// Holds the crash camera to its rules: what starts a shot and what ends it, where it looks from, and that camera, time and pitch
// come back exactly. It calls the crash camera directly; the vehicle never hits anything.
class ZELK_CrashCamProbe : public ZELK_Probe {
private:
    engine::Routine RunAllRoutine() override;
    bool SetUp();  // false: a failed check says why
    void CaptureState(ZELK_Undo& undo);

    engine::Routine SectionCameraMode();
    engine::Routine SectionTimeRestore();
    engine::Routine SectionTrigger();
    engine::Routine SectionFacade();
    engine::Routine SectionShotSelection();
    engine::Routine SectionCameraMotion();
    engine::Routine SectionExit();
    engine::Routine SectionAudio();
    engine::Routine SectionPhotoModeInterplay();

    // Their longer checks. An anchor is the point of the impact, in the world.
    engine::Routine SlowsTimeAndGivesItBack(engine::Vector3 anchor);
    engine::Routine RetriggersDuringRecovery(engine::Vector3 anchor);
    engine::Routine ExitsOnDuration(engine::Vector3 anchor);
    engine::Routine ExitsOnFreshInput(engine::Vector3 anchor);
    engine::Routine ExitsOnceSettled(engine::Vector3 anchor);
    engine::Routine VisitPhotoMode(float& scaleMeanwhile);

    engine::Vector3 SyntheticAnchorAhead() const;
    engine::Vector3 Normal() const;  // of an impact from ahead
    bool Begin(engine::Vector3 anchor);
    bool BeginOrFail(engine::Vector3 anchor, std::initializer_list<const char*> checks);  // these cannot be tried without a shot
    void ArrangeExit(float minimumDuration, float maximumDuration, bool cancelOnInput);   // s
    ZELK_CarController* Decoy() const;                                                    // null: there is no other vehicle

    engine::Routine WaitForExit(float atMost);  // s
    engine::Routine WaitIntoRecovery();
    engine::Routine WaitOutRecovery();
    engine::Routine WaitForTimeIdle();

    engine::Ref<ZELK_CarController> car;
    engine::Ref<ZELK_Camera> cam;
    engine::Ref<ZELK_CrashCamera> crashCam;
    std::optional<float> authoredPitch;  // of the mixer before the first shot, which might leave its own behind; none: not exposed
};
