#pragma once

#include <memory>

#include "challenges/rock_crawl/RockCrawlChallenge.h"

namespace engine {
class AnimationClip;
class AudioClip;
class AudioSource;
class BoxCollider;
class Light;
class Visual;
}

namespace QuorvanGames::Wendmoor::DemoSamples {

// A roll-up door that opens for the car that has finished the rock crawl, and closes behind it.
class QuarryServiceShutter : public engine::Component {
public:
    static constexpr float SoundStrokeSeconds = 1.5f;  // that the sounds are made for

    engine::Ref<RockCrawl::RockCrawlChallenge> challenge;
    engine::Ref<engine::SceneObject> shutterModel;
    std::shared_ptr<const engine::AnimationClip> openingClip;  // from closed to open

    // Optional
    engine::Ref<engine::BoxCollider> shutterCollider;  // fits the closed shutter
    engine::Ref<engine::SceneObject> liftRail;         // at its lower edge
    engine::Ref<engine::AudioSource> motorSound;
    std::shared_ptr<engine::AudioClip> openingSound, closingSound;
    engine::Ref<engine::Light> warningLamp;
    engine::Ref<engine::Visual> warningLens;

    float openDistance = 3.25f;   // m, at least 0.1
    float closeDistance = 4.25f;  // m, at least that
    float travelSeconds = 1.5f;   // of a whole stroke, at least 0.1

    float OpenFraction() const { return openFraction; }  // 0 closed .. 1 open

    void OnCreate() override;
    void OnLateFrame() override;
    void OnDisable() override;

private:
    bool FinishedCarIsNear() const;
    void StartMotionEffects(int direction);
    void EndMotion();
    float MotorPitch() const;
    float RailHeight() const;
    void FitCollider();
    void SetWarning(bool active);

    float openFraction = 0;
    bool openRequested = false, inReplay = false;
    int motionDirection = 0;  // 1 opening, -1 closing
    engine::Vector3 closedColliderCenter, closedColliderSize;
    float closedRailHeight = 0;
};

}
