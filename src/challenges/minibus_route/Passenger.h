#pragma once

#include <memory>
#include <string>

#include "engine/core/Ref.h"
#include "engine/core/SceneObject.h"

namespace engine {
class AnimationClip;
}

namespace QuorvanGames::Wendmoor::MinibusRoute {

struct PassengerStyle {
    engine::Ref<engine::SceneObject> model;                   // a template, with its origin between the feet
    std::shared_ptr<const engine::AnimationClip> idle, walk;  // loops
    std::shared_ptr<const engine::AnimationClip> step;        // through the doors
    std::shared_ptr<const engine::AnimationClip> seated;      // ends in that pose
    float scale = 1;

    bool Ready() const { return model && idle && walk && step && seated && scale > 0; }
};

// A figure that is told in each frame where it is and what it does.
class Passenger {
public:
    static constexpr float WalkTime = 2.5f, StepTime = 0.8f;  // s between kerb and doors, and through them
    static constexpr float RoadHeight = -0.002f;              // m in the world

    Passenger(engine::SceneObject& parent, std::string name, PassengerStyle style, int index);  // in its group

    static engine::Vector3 CurbPoint(const engine::SceneObject& bay, int index, bool arrived);
    static engine::Vector3 RoadPoint(const engine::SceneObject& vehicle, float x, float z);  // m in the vehicle's frame

    void Hide();
    void Wait(engine::Vector3 point, engine::Quaternion rotation, engine::Vector3 vehiclePosition);
    void Sit(const engine::SceneObject& vehicle, engine::Vector3 seat);
    void Travel(const engine::SceneObject& vehicle, const engine::SceneObject& bay, engine::Vector3 curbPoint, float elapsed, bool exiting);

    engine::Ref<engine::SceneObject> Actor;

private:
    void StepThroughDoors(const engine::SceneObject& vehicle, engine::Vector3 door, float progress);
    void Show(engine::Vector3 position, engine::Quaternion rotation);
    void Pose(const engine::AnimationClip& clip, float time);
    void Loop(const engine::AnimationClip& clip, double time);

    PassengerStyle style;
    engine::Ref<engine::SceneObject> model;
    float lane;           // m beside the middle of the doors
    float idleOffset;     // s
    bool seated = false;  // that pose is sampled once
};

}
