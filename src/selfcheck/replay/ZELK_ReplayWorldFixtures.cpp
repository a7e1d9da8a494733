/*
 * Supplies a second vehicle for the world-state gates and compares the world at two instants.
 * WatchedWorld settles at construction whom to watch, ReadWorld copies their state into a plain
 * value, and SameWorld lists what differs between two such values. Both readings should come from
 * the same WatchedWorld, so that they speak of the same bodies and colliders.
 */
#include "selfcheck/replay/ZELK_ReplayWorldFixtures.h"

#include "damage/ZELK_Damage.h"
#include "engine/audio/Audio.h"
#include "engine/physics/Physics.h"

using namespace engine;

namespace ZELK_ReplayBench {

namespace {

constexpr float kSamePlace = 0.0001f;  // m

}

Ref<ZELK_CarController> SpawnT12Car(ZELK_ReplayProbe& probe, const ZELK_CarController* model, Vector3 localOffset, ZELK_Undo& undo) {
    const SceneObject& player = probe.car->Host();
    Vector3 position = player.PointToWorld(localOffset);
    // Replaces the height that the offset gave: on a slope the player's tilted frame would put the
    // spawn point above or below its level.
    position.y = player.Position().y + kSpawnLift;
    return SpawnAt(probe, model, position, undo);
}

Routine WaitSlotted(ZELK_ReplayProbe& probe, Ref<ZELK_CarController> other, float minimumSeconds) {
    // A local of this routine, so the hold lasts as long as the wait does.
    Driver driver(probe);
    driver.SetHold();
    co_await UntilSlotted(probe, other, minimumSeconds);
}

// A car without an input module counts as not locked.
bool InputLocked(ZELK_CarController& car) { return car.Inputs() && car.Inputs()->ReplayLocked(); }

std::string FirstLogged(const ZELK_LogWatch& sectionLog) {
    const std::string first = sectionLog.First(kFirstLogCharacters);
    // Begins with a space because it is appended to a detail text.
    return first.empty() ? "" : " (first logged in the section: " + first + ")";
}

// Readings of the world

WatchedWorld::WatchedWorld(ZELK_CarController& car, ZELK_CarController* other, RigidBody* prop)
    : car(&car),
      other(other),
      prop(prop),
      carCollider(FirstBodyCollider(car.Host())),
      otherCollider(other ? FirstBodyCollider(other->Host()) : nullptr) {}

// Whoever is absent reads as false, zero or the origin, in each reading alike, so an absent
// vehicle or prop never shows up as a difference.
T12WorldState WatchedWorld::ReadWorld() const {
    return {.active = ZELK_ReplayDirector::IsActive(),
            .timeScale = Time::scale,
            .audioPause = Audio::paused,
            .carKinematic = car->Rigid()->kinematic,
            .otherKinematic = other && other->Rigid()->kinematic,
            .propKinematic = prop && prop->kinematic,
            .carLocked = InputLocked(*car),
            .otherLocked = other && InputLocked(*other),
            .carGate = car->replaySuppressLiveContacts,
            .otherGate = other && other->replaySuppressLiveContacts,
            .carFilter = car->Damage() ? static_cast<int>(car->Damage()->damageFilter) : 0,
            .pairIgnored = carCollider && otherCollider && Physics::Ignored(*carCollider, *otherCollider),
            .carPosition = car->Rigid()->Position(),
            .otherPosition = other ? other->Rigid()->Position() : Vector3(),
            .propPosition = prop ? prop->Position() : Vector3()};
}

bool SameWorld(const T12WorldState& x, const T12WorldState& y, std::string& diff) {
    // Fields are compared exactly and reported as first value, then second: a time scale that went
    // from 1 to 0 adds " timeScale 1->0".
    const auto compare = [&](const char* label, auto field) {
        if (x.*field != y.*field) diff += Join(" ", label, " ", x.*field, "->", y.*field);
    };
    // Positions get a tolerance of 0.1 mm, since a body put back may differ in the last digits:
    // 0.05 mm passes, 2 mm is reported.
    const auto locate = [&](const char* who, Vector3 T12WorldState::*position) {
        if (const float moved = glm::distance(x.*position, y.*position); moved > kSamePlace)
            diff += Join(" ", who, " moved ", G3(moved), "m");
    };
    // The helpers only append, and the verdict is whether the text stayed empty, so leftovers from
    // an earlier call would count as a difference.
    diff.clear();
    compare("active", &T12WorldState::active);
    compare("timeScale", &T12WorldState::timeScale);
    compare("Audio.paused", &T12WorldState::audioPause);
    compare("car.kinematic", &T12WorldState::carKinematic);
    compare("other.kinematic", &T12WorldState::otherKinematic);
    compare("prop.kinematic", &T12WorldState::propKinematic);
    compare("car.inputLock", &T12WorldState::carLocked);
    compare("other.inputLock", &T12WorldState::otherLocked);
    compare("car.contactGate", &T12WorldState::carGate);
    compare("other.contactGate", &T12WorldState::otherGate);
    compare("car.damageFilter", &T12WorldState::carFilter);
    compare("Ignored(car,other)", &T12WorldState::pairIgnored);
    locate("car", &T12WorldState::carPosition);
    locate("other", &T12WorldState::otherPosition);
    locate("prop", &T12WorldState::propPosition);
    return diff.empty();
}

}
