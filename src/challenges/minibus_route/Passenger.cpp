/*
 * Places and animates one figure from what the caller passes in each frame. Wait, Sit and Travel
 * each work out a place, hand it to Show, which moves Actor, and have Pose sample a clip on the
 * model below it. Progress along the way is not stored but follows from the elapsed time. The one
 * state carried between frames is the seated flag, which Sit sets and Pose clears.
 */
#include "challenges/minibus_route/Passenger.h"

#include "engine/animation/AnimationClip.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/math/Rotation.h"

using namespace engine;

namespace QuorvanGames::Wendmoor::MinibusRoute {

namespace {

constexpr float kCurbHeight = 0.215f;  // m in the world
constexpr float kSeenWithin = 55;      // m of the bus

// The way in, in metres in the frame of the bus: round its corner, behind it, to the doors and onto its floor.
constexpr float kCornerX = 1.42f, kBehindZ = -3.55f, kDoorZ = -3.23f;
constexpr Vector3 kInside{0, -0.133f, -2.06f};

}

// The parameter style has been moved from by the time model is made, so the member is read through
// this. That needs Actor and style declared before model. Index 0 gets lane -0.14 and no idle
// offset, index 1 gets 0.14 and 0.31 s.
Passenger::Passenger(SceneObject& parent, std::string name, PassengerStyle style, int index)
    : Actor(&parent.AddChild(std::move(name))),
      style(std::move(style)),
      model(&World::Instantiate(*this->style.model, Actor.get())),
      lane(index % 2 ? 0.14f : -0.14f),
      idleOffset(0.31f * static_cast<float>(index)) {
    model->SetLocalScale(Vector3(this->style.scale));
}

// Those who wait and those who have arrived line up in opposite directions along the bay: for
// index 2, z is -3.34 waiting and 1.69 arrived.
Vector3 Passenger::CurbPoint(const SceneObject& bay, int index, bool arrived) {
    const auto place = static_cast<float>(index);
    return AtHeight(bay.PointToWorld(arrived ? Vector3(4.18f, 0, 0.15f + 0.77f * place) : Vector3(3.76f, 0, -1.9f - 0.72f * place)),
                    kCurbHeight);
}

Vector3 Passenger::RoadPoint(const SceneObject& vehicle, float x, float z) { return AtHeight(vehicle.PointToWorld({x, 0, z}), RoadHeight); }

void Passenger::Hide() {
    if (Actor) Actor->SetActive(false);
}

void Passenger::Wait(Vector3 point, Quaternion rotation, Vector3 vehiclePosition) {
    if (glm::distance(point, vehiclePosition) > kSeenWithin) return Hide();
    Show(point, rotation);
    Loop(*style.idle, Time::Now() + idleOffset);
}

void Passenger::Sit(const SceneObject& vehicle, Vector3 seat) {
    Show(vehicle.PointToWorld(seat), vehicle.Rotation());
    // Pose clears the flag, so it is set only afterwards. The place is still renewed in each call,
    // as the bus may move.
    if (!seated) Pose(*style.seated, style.seated->Length());
    seated = true;
}

// Getting off is boarding run backwards.
void Passenger::Travel(const SceneObject& vehicle, const SceneObject& bay, Vector3 curbPoint, float elapsed, bool exiting) {
    constexpr float kLookAhead = 0.24f, kLeastLook = 0.01f;  // m
    // Exiting, elapsed 0 gives 3.3 s, which is inside the bus; 0.8 s gives 2.5, at the doors; 3.3
    // s gives 0, at the kerb.
    const float time = exiting ? WalkTime + StepTime - elapsed : elapsed;
    const Vector3 door = RoadPoint(vehicle, lane, kDoorZ);
    if (time >= WalkTime) return StepThroughDoors(vehicle, door, (time - WalkTime) / StepTime);

    const Vector3 foot = AtHeight(curbPoint - bay.Right() * (exiting ? 1.05f : 0.62f), RoadHeight);
    const Vector3 path[]{curbPoint, foot, RoadPoint(vehicle, kCornerX, kBehindZ), RoadPoint(vehicle, lane, kBehindZ), door};
    float length = 0;
    for (std::size_t i = 1; i < std::size(path); ++i) length += glm::distance(path[i - 1], path[i]);

    // The walk takes WalkTime whatever its length, so a longer path is walked faster.
    const float walked = time / WalkTime * length;
    const Vector3 place = PointAlong(path, walked);
    // Exiting, the way ahead lies at smaller distances along the path. Close to the kerb the look
    // shrinks to nothing, and the rotation of the vehicle stands in for a direction without
    // length.
    const Vector3 look = AtHeight(PointAlong(path, std::max(walked + (exiting ? -kLookAhead : kLookAhead), 0.0f)) - place, 0);
    Show(place, glm::length(look) > kLeastLook ? Facing(look) : vehicle.Rotation());
    // Elapsed and not time, so that the legs walk forwards even when the path is run backwards.
    Loop(*style.walk, elapsed);
}

void Passenger::StepThroughDoors(const SceneObject& vehicle, Vector3 door, float progress) {
    const Vector3 inside = vehicle.PointToWorld(kInside + kRight * lane);
    Show(AtHeight(Mix(door, inside, progress), Mix(RoadHeight, inside.y, SmoothStep(progress))), vehicle.Rotation());
    Pose(*style.step, progress * style.step->Length());
}

void Passenger::Show(Vector3 position, Quaternion rotation) {
    Actor->SetActive(true);
    Actor->SetPosition(position);
    Actor->SetRotation(rotation);
}

void Passenger::Pose(const AnimationClip& clip, float time) {
    seated = false;
    clip.Sample(*model, time);
}

void Passenger::Loop(const AnimationClip& clip, double time) {
    // A remainder by a length of zero would be no number, so an empty clip is sampled at 0.
    Pose(clip, clip.Length() > 0 ? static_cast<float>(std::fmod(time, clip.Length())) : 0);
}

}
