/*
 * Moves a door towards open or closed in each late frame, by whether the finished car is near.
 * openFraction is the one measure of the stroke: it picks the point in the clip, and the collider
 * is then fitted to where the clip has put the rail. Lamp and motor sound start when the direction
 * changes, and the motion ends at the target or when the component is disabled.
 */
#include "challenges/rock_crawl/QuarryServiceShutter.h"

#include <utility>

#include "challenges/SetUpWarning.h"
#include "engine/animation/AnimationClip.h"
#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioSource.h"
#include "engine/core/Time.h"
#include "engine/physics/BoxCollider.h"
#include "engine/render/Light.h"
#include "engine/render/Visual.h"
#include "vehicle/ZELK.h"
#include "vehicle/car/ZELK_CarController.h"

using namespace engine;

namespace QuorvanGames::Wendmoor::DemoSamples {

void QuarryServiceShutter::OnCreate() {
    SetWarning(false);
    if (!challenge || !shutterModel || !openingClip) {
        WarnOfSetUp("Quarry Service Shutter", *this, "assign Challenge, Shutter Model and Opening Clip.");
        return SetEnabled(false);
    }
    // The closed pose has to be sampled before the rail is measured, since FitCollider counts the
    // lift from that height.
    openingClip->Sample(*shutterModel, 0);
    if (!shutterCollider || !liftRail) return;
    closedColliderCenter = shutterCollider->center;
    closedColliderSize = shutterCollider->size;
    closedRailHeight = RailHeight();
}

// The fraction is kept but the direction is cleared, so a stroke broken off here starts its
// effects again when it goes on.
void QuarryServiceShutter::OnDisable() {
    if (motorSound) motorSound->Stop();
    EndMotion();
}

void QuarryServiceShutter::OnLateFrame() {
    if (motorSound && motorSound->Playing()) motorSound->pitch = MotorPitch();
    openRequested = FinishedCarIsNear();
    const float target = openRequested ? 1 : 0, before = openFraction;
    // In a replay it follows the car that is shown. The true one may have been left right below it.
    const bool afterReplay = std::exchange(inReplay, ZELK::IsReplayActive()) && !inReplay;
    // afterReplay holds for one frame: exchange returns the old flag while inReplay already has
    // the new one. Otherwise a frame of 0.03 s moves a stroke of 1.5 s by 0.02.
    openFraction = afterReplay ? target : StepTo(openFraction, target, Time::Delta() / travelSeconds);
    if (openFraction == before) return;

    if (const int direction = openFraction > before ? 1 : -1; direction != motionDirection) StartMotionEffects(direction);
    openingClip->Sample(*shutterModel, openFraction * openingClip->Length());
    FitCollider();
    if (openFraction == target) EndMotion();
}

// openRequested still holds the last answer here. With the default distances a car at 3.8 m keeps
// an open door open, but does not open a closed one. Height is left out.
bool QuarryServiceShutter::FinishedCarIsNear() const {
    if (!challenge || !challenge->ActiveAndEnabled() || !challenge->Finished() || !challenge->Vehicle()) return false;
    const Vector3 way = challenge->Vehicle()->Host().Position() - Host().Position();
    return std::hypot(way.x, way.z) <= (openRequested ? closeDistance : openDistance);
}

// A stroke that turns back midway takes up its sound at the matching point.
void QuarryServiceShutter::StartMotionEffects(int direction) {
    motionDirection = direction;
    SetWarning(true);
    if (!motorSound) return;
    motorSound->Stop();
    const std::shared_ptr<AudioClip>& sound = direction > 0 ? openingSound : closingSound;
    if (!sound) return;
    const float progress = direction > 0 ? openFraction : 1 - openFraction;
    // Turning to close at 0.4 open gives a progress of 0.6, so 0.9 s into the sound.
    const int sample = RoundToInt(progress * SoundStrokeSeconds * static_cast<float>(sound->sampleRate));
    motorSound->SetClip(sound);
    motorSound->pitch = MotorPitch();
    motorSound->SetSamplePosition(std::min(sound->sampleCount - 1, sample));
    motorSound->Play();
}

// The sound is left to run out; only OnDisable cuts it off.
void QuarryServiceShutter::EndMotion() {
    motionDirection = 0;
    SetWarning(false);
}

float QuarryServiceShutter::MotorPitch() const {
    constexpr float kHighest = 3;
    // A stroke of 3 s gives pitch 0.5, which stretches the 1.5 s of sound to match.
    return std::min(kHighest, SoundStrokeSeconds / travelSeconds * Time::scale);
}

float QuarryServiceShutter::RailHeight() const { return shutterCollider->Host().PointToLocal(liftRail->Position()).y; }

// The box shrinks from below; its top stays.
void QuarryServiceShutter::FitCollider() {
    constexpr float kThinnest = 0.01f;  // m
    if (!shutterCollider || !liftRail) return;
    // With a closed height of 3 and a lift of 1, the box is 2 high and its centre rises by 0.5, so
    // the top stays 1.5 above the closed centre. The lower limit keeps the height positive when
    // the rail has risen by all of it.
    const float height = std::max(kThinnest, closedColliderSize.y - (RailHeight() - closedRailHeight));
    shutterCollider->size = {closedColliderSize.x, height, closedColliderSize.z};
    shutterCollider->center = closedColliderCenter + kUp * (closedColliderSize.y - height) / 2.0f;
}

void QuarryServiceShutter::SetWarning(bool active) {
    static const Property EmissionColorId{"_EmissionColor"};
    constexpr float kGlow = 2.6f;
    if (!warningLamp) return;
    warningLamp->SetEnabled(active);
    if (warningLens) warningLens->overrides.Set(EmissionColorId, active ? warningLamp->color * kGlow : Color(0, 0, 0, 1));
}

}
