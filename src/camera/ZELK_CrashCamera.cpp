/*
 * Turns a hard impact of the player's vehicle into a slow-motion orbit around the point that was
 * hit. A collision passes EvaluateImpact, which weighs it, and BeginSequence, which finds a view,
 * switches the player camera to its crash mode and slows time. From then on OnLateFrame moves the
 * shot or ends it. The anchor is kept in the vehicle's frame and travels with it. The sequence is
 * timed by the unscaled clock, because it slows the scaled one itself. Time eases back after the
 * end, so OnLateFrame has to go on running until that is done.
 */
#include "camera/ZELK_CrashCamera.h"

#include <algorithm>
#include <cmath>

#include "camera/ZELK_PhotoMode.h"
#include "camera/ZELK_ShotScoring.h"
#include "damage/softbody/ZELK_DeformationSolver.h"
#include "engine/audio/AudioMixer.h"
#include "engine/core/Time.h"
#include "engine/math/Rotation.h"
#include "engine/physics/Collision.h"
#include "engine/physics/RigidBody.h"
#include "replay/ZELK_ReplayDirector.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/control/ZELK_Input.h"
#include "vehicle/settings/ZELK_Settings.h"

using engine::Time;
using engine::Vector3;

namespace {

constexpr const char* MIXER_PITCH_PARAM = "ZELK_Pitch";

// Null without settings or a mixer; the shot then runs without a change of pitch.
engine::AudioMixer* Mixer() {
    const auto settings = ZELK_Settings::Instance();
    return settings && settings->audioMixer ? &settings->audioMixer->Mixer() : nullptr;
}

}

void ZELK_CrashCamera::OnEnable() {
    ZELK_Events::OnZELKCollision.Add(*this, &ZELK_CrashCamera::ZELK_Events_OnZELKCollision);
    ZELK_Events::OnZELKDestroyed.Add(*this, &ZELK_CrashCamera::ZELK_Events_OnZELKDestroyed);
    ZELK_Events::OnZELKAIDestroyed.Add(*this, &ZELK_CrashCamera::ZELK_Events_OnZELKDestroyed);
}

void ZELK_CrashCamera::OnDisable() {
    ZELK_Events::OnZELKCollision.Remove(*this, &ZELK_CrashCamera::ZELK_Events_OnZELKCollision);
    ZELK_Events::OnZELKDestroyed.Remove(*this, &ZELK_CrashCamera::ZELK_Events_OnZELKDestroyed);
    ZELK_Events::OnZELKAIDestroyed.Remove(*this, &ZELK_CrashCamera::ZELK_Events_OnZELKDestroyed);
    // Disabled, the component gets no more frames in which to ease time back, so it is restored at
    // once.
    EndSequenceImmediate();
}

void ZELK_CrashCamera::OnLateFrame() {
    // Must come before RecoverTime, which would overwrite a time scale that other code has set and
    // so hide the change.
    if (ReleaseTimeIfChanged()) EndSequence();
    if (recovering) RecoverTime();
    if (!inSequence) return;

    if (const char* reason = ExitReason()) {
        lastExitReason = reason;
        EndSequence();
    } else {
        UpdateShot();
    }
}

void ZELK_CrashCamera::ZELK_Events_OnZELKCollision(ZELK_CarController& zelk, const engine::Collision& collision) {
    if (!autoTrigger || collision.contacts.empty()) return;
    const engine::Contact& contact = collision.contacts.front();
    // The point lies where the other's surface was. One that came on in this step would hide it from all sides.
    constexpr float kProud = 0.02f;  // m
    // A body coming on at 20 m/s in a step of 0.02 s moved 0.4 m, so the point is lifted by 0.42
    // m. One that moves away counts as 0.
    const float cameOn = collision.body ? glm::dot(collision.body->VelocityAt(contact.point), contact.normal) * Time::Delta() : 0;
    const Vector3 seen = contact.point + contact.normal * (std::max(cameOn, 0.0f) + kProud);
    EvaluateImpact(&zelk, glm::length(collision.impulse), seen, contact.normal);
}

// While listeners can still be told whose shot it was
void ZELK_CrashCamera::ZELK_Events_OnZELKDestroyed(ZELK_CarController& zelk) {
    if (subject != &zelk) return;
    lastExitReason = "preempted";
    EndSequence();
}

bool ZELK_CrashCamera::EvaluateImpact(ZELK_CarController* zelk, float impulseMagnitude, Vector3 worldPoint, Vector3 worldNormal) {
    if (!zelk || ZELKSceneManager().activePlayerVehicle != zelk) return false;
    if (inSequence || ZELK_PhotoMode::IsActiveOrReplay()) return false;
    const engine::RigidBody* const body = zelk->Rigid();
    if (!body || body->mass <= 0) return false;

    // Impulse over mass is the change of speed: 12000 N s on 1500 kg make 8 m/s. The value is kept
    // even when it is too small for a shot.
    lastDeltaV = impulseMagnitude / body->mass;
    if (lastDeltaV < minimumDeltaV || Time::UnscaledNow() - lastTriggerUnscaled < retriggerCooldown) return false;
    if (!BeginSequence(zelk, worldPoint, worldNormal)) return false;
    // Written only once a shot has begun, so an impact without a free view doesn't use up the
    // cooldown.
    lastTriggerUnscaled = Time::UnscaledNow();
    return true;
}

bool ZELK_CrashCamera::BeginSequence(ZELK_CarController* crashSubject, Vector3 worldPoint, Vector3 worldNormal) {
    ZELK_Camera* const camera = ZELKSceneManager().activePlayerCamera.get();
    if (inSequence || ZELK_ReplayDirector::IsActive() || !crashSubject || !camera || !camera->useCrashCameraMode) return false;
    if (!ActiveAndEnabled()) return false;  // nobody would give time back
    if (!engine::RigidBody::CanStandAt(worldPoint, {})) return false;

    // Set before the shot is chosen, because SelectShot and PlaceShot both read the subject and
    // the anchor. If no view is found the subject is cleared again, and neither camera nor time
    // has been touched yet.
    subject = crashSubject;
    localAnchorPoint = subject->Host().PointToLocal(worldPoint);
    localAnchorNormal = subject->Host().DirectionToLocal(worldNormal);
    Vector3 position;
    if (!SelectShot(worldPoint, worldNormal, position)) {
        subject = nullptr;
        return false;
    }
    PlaceShot(position);
    sequenceStartUnscaled = Time::UnscaledNow();

    previousCameraMode = camera->cameraMode;
    camera->cameraMode = ZELK_Camera::CameraMode::CRASH;
    camera->ResetCamera();
    SlowTime();
    LowerPitch();
    // Controls held at this moment don't cancel the shot; see NewlyPressed.
    heldAtStart = HeldControls();

    // Set before the event, so that a listener already finds the sequence running and can't start
    // a second one.
    inSequence = active = true;
    ZELK_Events::Event_OnZELKCrashCamStarted(*crashSubject, worldPoint);
    return true;
}

// Does nothing without a sequence, so it may be called on suspicion, as OnLateFrame and OnDisable
// do.
void ZELK_CrashCamera::EndSequence() {
    if (!inSequence) return;
    if (ZELK_Camera* camera = ZELKSceneManager().activePlayerCamera.get()) {
        camera->cameraMode = previousCameraMode;
        camera->ResetCamera();
    }
    // Kept for the event, which is raised last, when the camera mode has been handed back and the
    // sequence is closed.
    ZELK_CarController* const former = subject.get();
    subject = nullptr;
    RestoreTime();
    ClearPitch();
    inSequence = active = false;
    if (former) ZELK_Events::Event_OnZELKCrashCamEnded(*former);
}

void ZELK_CrashCamera::EndSequenceImmediate() {
    EndSequence();
    // EndSequence only starts the easing of time; this finishes it.
    ForceRestoreTimeImmediate();
}

// The shot

Vector3 ZELK_CrashCamera::AnchorPoint() const { return subject ? subject->Host().PointToWorld(localAnchorPoint) : Host().Position(); }

Vector3 ZELK_CrashCamera::AnchorNormal() const { return subject ? subject->Host().DirectionToWorld(localAnchorNormal) : engine::kForward; }

const engine::SceneObject* ZELK_CrashCamera::SubjectRoot() const { return subject ? &subject->Host() : nullptr; }

bool ZELK_CrashCamera::SelectShot(Vector3 anchor, Vector3 normal, Vector3& position) {
    const Vector3 carCentre = subject ? subject->Host().Position() : anchor;
    return ZELK_ShotScoring::SelectImpactShot(anchor, normal, carCentre, shotDistance, occlusionMask, SubjectRoot(), sightlineBuffer,
                                              position);
}

bool ZELK_CrashCamera::IsSightlineBlocked(Vector3 from, Vector3 to) {
    bool subjectCrossesLine = false;
    return ZELK_ShotScoring::IsSightlineBlocked(from, to, occlusionMask, SubjectRoot(), sightlineBuffer, subjectCrossesLine);
}

// Needs a subject. UpdateShot may call it because ExitReason has already ruled out a missing one
// in the same frame.
bool ZELK_CrashCamera::IsInTheOpen(Vector3 place) {
    return ZELK_ShotScoring::IsInTheOpen(place, subject->Host().Position(), occlusionMask, SubjectRoot(), sightlineBuffer);
}

void ZELK_CrashCamera::PlaceShot(Vector3 position) {
    // Takes the position apart into the angles and distance that UpdateShot orbits with. An offset
    // of (0, 3, 4) gives distance 5, azimuth 0 and elevation 36.9 degrees.
    const Vector3 away = position - AnchorPoint();
    shotStartDistance = glm::length(away);
    shotAzimuth = glm::degrees(std::atan2(away.x, away.z));
    // The lower bound avoids a division by zero, and the clamp stops rounding from pushing the
    // sine past 1, where asin gives NaN.
    shotElevation = glm::degrees(std::asin(engine::Clamp(away.y / std::max(shotStartDistance, 0.001f), -1, 1)));
    Host().SetPosition(position);
    Host().LookAt(AnchorPoint());
}

void ZELK_CrashCamera::UpdateShot() {
    constexpr float kClosingIn = 0.25f;  // of the distance

    shotAzimuth += orbitSpeed * Time::UnscaledDelta();
    const float elapsed = static_cast<float>(Time::UnscaledNow() - sequenceStartUnscaled);
    // Closes in quickly at first and then gently: the distance is 1 at the start, 0.8125 at half
    // time and 0.75 at the end, as a share of the starting one.
    const float left = 1 - engine::Clamp01(elapsed / std::max(maximumDuration, 0.001f));
    const float distance = shotStartDistance * (1 - kClosingIn * (1 - left * left));

    const Vector3 anchor = AnchorPoint();
    const Vector3 candidate = ZELK_ShotScoring::CandidatePosition(anchor, shotAzimuth, shotElevation, distance);
    // If the next place is blocked the camera waits where it is while the azimuth runs on, until
    // the orbit comes to a free view. A new shot is looked for only when the camera's present
    // place is no longer in the open.
    if (IsInTheOpen(candidate) && !IsSightlineBlocked(candidate, anchor)) {
        Host().SetPosition(candidate);
    } else if (Vector3 place; !IsInTheOpen(Host().Position()) && SelectShot(anchor, AnchorNormal(), place)) {
        PlaceShot(place);  // while it waited for a free view, the car has slid into it or behind something
    }
    Host().LookAt(anchor);
}

const char* ZELK_CrashCamera::ExitReason() {
    // Comes first because the tests below use the subject.
    if (!subject || ZELK_PhotoMode::IsActive()) return "preempted";
    if (ZELKSceneManager().activePlayerVehicle != subject) return "vehicle-changed";

    const double elapsed = Time::UnscaledNow() - sequenceStartUnscaled;
    // The order sets the priority: the maximum ends the shot whatever else holds, new input may
    // end it before the minimum, and settled bodywork counts only after it.
    if (elapsed >= maximumDuration) return "duration";
    if (cancelOnInput && NewlyPressed()) return "input";
    if (elapsed < minimumDuration) return nullptr;

    ZELK_DeformationSolver* const bodywork = subject->DeformationSolver();
    return bodywork && bodywork->IslandsBuilt() && bodywork->IsFullySettled() ? "settled" : nullptr;
}

ZELK_CrashCamera::Held ZELK_CrashCamera::HeldControls() const {
    constexpr float INPUT_CANCEL_THRESHOLD = 0.1f;

    const ZELK_Input* const input = subject->Inputs();
    if (!input) return {};
    // The order of the entries must not depend on the situation, since NewlyPressed compares them
    // by index with those stored at the start.
    return {input->throttleInput > INPUT_CANCEL_THRESHOLD, input->brakeInput > INPUT_CANCEL_THRESHOLD,
            std::abs(input->steerInput) > INPUT_CANCEL_THRESHOLD, input->handbrakeInput > INPUT_CANCEL_THRESHOLD};
}

// What was held through the impact counts once it has been let go.
bool ZELK_CrashCamera::NewlyPressed() {
    const Held held = HeldControls();
    bool pressed = false;
    // Throttle held through the impact is ignored; letting go clears its mark, and the next press
    // counts. The loop doesn't stop at the first press, so the other marks are kept up to date as
    // well.
    for (int i = 0; i < kControls; ++i) {
        pressed = pressed || (held[i] && !heldAtStart[i]);
        heldAtStart[i] = heldAtStart[i] && held[i];
    }
    return pressed;
}

// Time and pitch

void ZELK_CrashCamera::WriteTimeScale(float scale) { lastWrittenTimeScale = Time::scale = scale; }

void ZELK_CrashCamera::SlowTime() {
    if (timeCaptured) return;
    // A new crash may come while time still recovers from the last one. Without this the
    // half-slowed scale would be captured as the normal one.
    if (recovering) ForceRestoreTimeImmediate();
    // Before the capture, so that the values stored are those in force once the override has been
    // released.
    ZELK_Events::ReleaseSceneTimeOverride();

    capturedTimeScale = Time::scale;
    capturedFixedDeltaTime = Time::stepLength;
    WriteTimeScale(capturedTimeScale * slowMotionScale);
    // Shortened by the same factor as time: a step of 0.02 s at a scale of 0.25 becomes 0.005 s,
    // which keeps 50 steps to a real second. The limited value is the one remembered, as
    // ReleaseTimeIfChanged compares with it.
    lastWrittenFixedDeltaTime = Time::stepLength = std::max(Time::kShortestStep, capturedFixedDeltaTime * slowMotionScale);
    timeCaptured = ownsTime = true;
}

bool ZELK_CrashCamera::ReleaseTimeIfChanged() {
    // An exact comparison is right here, because the stored number is a copy of the one written. A
    // difference means that other code has set the scale, and then that code's value stands.
    if ((!timeCaptured && !recovering) || Time::scale == lastWrittenTimeScale) return false;
    // The step goes back only if it is still the one written here. During recovery it has been
    // restored already.
    if (timeCaptured && Time::stepLength == lastWrittenFixedDeltaTime) Time::stepLength = capturedFixedDeltaTime;
    timeCaptured = recovering = ownsTime = false;
    return true;
}

void ZELK_CrashCamera::RestoreTime() {
    if (!timeCaptured || ReleaseTimeIfChanged()) return;
    timeCaptured = false;
    // The step length returns at once; only the scale is eased.
    Time::stepLength = capturedFixedDeltaTime;
    recovering = true;
    recoverStartUnscaled = Time::UnscaledNow();
    recoverFromScale = Time::scale;
    if (recoverDuration <= 0) RecoverTime();
}

void ZELK_CrashCamera::RecoverTime() {
    const float elapsed = static_cast<float>(Time::UnscaledNow() - recoverStartUnscaled);
    // From 0.25 to 1, half of the duration gives 0.625. A duration of zero or less can't get here,
    // so the division is sound.
    if (elapsed < recoverDuration) return WriteTimeScale(engine::Mix(recoverFromScale, capturedTimeScale, elapsed / recoverDuration));
    WriteTimeScale(capturedTimeScale);
    recovering = ownsTime = false;
}

void ZELK_CrashCamera::ForceRestoreTimeImmediate() {
    if (!ReleaseTimeIfChanged() && (timeCaptured || recovering)) {
        WriteTimeScale(capturedTimeScale);
        // Only before recovery has begun, since RestoreTime has otherwise put the step back and it
        // may have been changed since.
        if (timeCaptured) Time::stepLength = capturedFixedDeltaTime;
    }
    timeCaptured = recovering = ownsTime = false;
    ClearPitch();
}

void ZELK_CrashCamera::LowerPitch() {
    if (engine::NearlyEqual(crashPitch, 1)) return;
    engine::AudioMixer* const mixer = Mixer();
    // Remembers whether the mixer accepted the value, so that ClearPitch doesn't clear a parameter
    // that was never set here.
    audioApplied = mixer && mixer->SetParameter(MIXER_PITCH_PARAM, crashPitch);
}

void ZELK_CrashCamera::ClearPitch() {
    if (engine::AudioMixer* mixer = audioApplied ? Mixer() : nullptr) mixer->ClearParameter(MIXER_PITCH_PARAM);
    audioApplied = false;
}
