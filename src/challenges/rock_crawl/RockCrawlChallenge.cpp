/*
 * Judges one car's attempt at a row of gates. Physics steps count reversing and rollovers and pass
 * the gates in order, while collision events count chassis contacts. ResetAttempt clears the
 * counts and decides whether the set-up is ready; a new vehicle, enabling and Retry all go through
 * it. Nothing is counted while the set-up has a problem, during a replay, or once the last gate is
 * passed.
 */
#include "challenges/rock_crawl/RockCrawlChallenge.h"

#include <algorithm>

#include "challenges/SetUpWarning.h"
#include "engine/core/Time.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Collision.h"
#include "engine/physics/RigidBody.h"
#include "vehicle/ZELK.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/car/ZELK_CarController.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;

namespace QuorvanGames::Wendmoor::RockCrawl {

ZELK_CarController* RockCrawlChallenge::Vehicle() const { return vehicle.get(); }

RockCrawlGate* RockCrawlChallenge::NextGate() const { return ready && gatesPassed < GateCount() ? gates[gatesPassed].get() : nullptr; }

// Two reverse episodes, three contacts and one rollover leave 100 - 10 - 24 - 30 = 36. Four
// rollovers alone would give -20, which is held at 0.
int RockCrawlChallenge::Score() const {
    constexpr int kClean = 100, kPerReverse = 5, kPerContact = 8, kPerRollover = 30;
    return std::max(
        0, kClean - kPerReverse * counted.reverseEpisodes - kPerContact * counted.chassisContacts - kPerRollover * counted.rollovers);
}

// Setting up

void RockCrawlChallenge::SetVehicle(ZELK_CarController* car) {
    vehicle = car;
    ResetAttempt();
}

void RockCrawlChallenge::OnEnable() {
    constexpr int kStrikesAtOnce = 16;
    recentStrikes.reserve(kStrikesAtOnce);
    ResetAttempt();
    ZELK_Events::OnZELKCollisionEnter.Add(*this, &RockCrawlChallenge::CountChassisContact);
}

void RockCrawlChallenge::OnDisable() { ZELK_Events::OnZELKCollisionEnter.Remove(*this, &RockCrawlChallenge::CountChassisContact); }

// The body is fetched before the set-up is checked, because the check reads it. Without a previous
// position the next step has no way to judge, so being put somewhere passes no gate. The start
// pose is taken only when the set-up is ready.
void RockCrawlChallenge::ResetAttempt() {
    gatesPassed = 0;
    counted = {};
    recentStrikes.clear();
    previousPosition.reset();
    reversing = rolled = false;
    reverseTime = 0;

    body = vehicle ? vehicle->Rigid() : nullptr;
    setupProblem = FindSetupProblem();
    ready = setupProblem.empty();
    if (!ready) return;
    startPosition = body->Position();
    startRotation = body->Rotation();
}

void RockCrawlChallenge::Retry() {
    if (ZELK::IsReplayActive() || !ready) return;
    const Vector3 position = retrySpawn ? retrySpawn->Position() : startPosition;
    const Quaternion rotation = retrySpawn ? retrySpawn->Rotation() : startRotation;
    ZELK::Transport(vehicle.get(), position, rotation, true);
    ResetAttempt();
    // ResetAttempt has just taken the start from the body. Writing the intended pose over it keeps
    // the start the same through repeated retries.
    startPosition = position;
    startRotation = rotation;
}

std::string RockCrawlChallenge::FindSetupProblem() const {
    if (!vehicle) return "Vehicle is not assigned. Drag the ZELK vehicle from the Hierarchy.";
    if (!vehicle->Host().InScene()) return std::string(kTemplateVehicle);
    if (!body) return "Vehicle has no rigid body. Assign a complete ZELK vehicle.";
    if (gates.empty()) return "Gates is empty. Add the Rock Crawl Gate objects in driving order.";
    for (auto at = gates.begin(); at != gates.end(); ++at) {
        const std::string number = std::to_string(at - gates.begin());
        if (!*at) return "Gates element " + number + " is empty. Assign a Rock Crawl Gate or remove the element.";
        // Only earlier elements are searched, so of the gates A, B, A the third is reported as a
        // repeat of element 0.
        if (const auto same = std::find(gates.begin(), at, at->get()); same != at)
            return "Gates elements " + std::to_string(same - gates.begin()) + " and " + number + " are the same gate '" +
                   (*at)->Host().name + "'. Assign each gate once.";
    }
    return {};
}

// Runs in each step but warns only when the text changes. A solved problem stores an empty text,
// so the same one is reported again if it returns.
void RockCrawlChallenge::ReportSetupProblem() {
    if (setupProblem == reportedProblem) return;
    reportedProblem = setupProblem;
    if (!setupProblem.empty()) WarnOfSetUp("Rock Crawl Challenge", *this, setupProblem);
}

// Judging

void RockCrawlChallenge::OnPhysicsStep() {
    ReportSetupProblem();
    if (!ready || Finished() || !vehicle || !body) return;
    if (ZELK::IsReplayActive()) {
        reverseTime = 0;
        return;
    }
    CountReverse(glm::dot(body->Velocity(), body->Rotation() * kForward));
    CountRollover(AngleBetween(body->Rotation() * kUp, kUp));
    // Gates come last, so a penalty in the step that passes the final gate still counts.
    PassGates();
}

// With hysteresis in speed and time, so that stop-and-go is one episode. Rolling back in a forward gear is none.
void RockCrawlChallenge::CountReverse(float forwardSpeed) {
    const bool inReverse = vehicle->direction < 0;
    // "Changing" means that the car does the opposite of the current state. Rolling at -0.6 m/s in
    // reverse for 0.25 s opens an episode. A halt of 0.2 s is short of 0.35 s, so going on
    // backwards clears the time and stays in the same episode.
    const bool changing = reversing ? forwardSpeed >= ReverseEndSpeed || !inReverse : forwardSpeed <= ReverseStartSpeed && inReverse;
    reverseTime = changing ? reverseTime + Time::Delta() : 0;
    if (reverseTime < (reversing ? ReverseEndTime : ReverseStartTime)) return;
    reverseTime = 0;
    reversing = !reversing;
    if (reversing) ++counted.reverseEpisodes;
}

// Tilts of 90, 70 and 88 degrees in turn are one rollover, as the car has to come down to 55
// before another can count.
void RockCrawlChallenge::CountRollover(float tilt) {
    if (tilt >= RolloverTilt && !rolled) {
        rolled = true;
        ++counted.rollovers;
    } else if (tilt <= RecoveryTilt) {
        rolled = false;
    }
}

void RockCrawlChallenge::PassGates() {
    constexpr float kSlack = 0.5f, kSteps = 3;  // m, and steps at its speed: a longer way was not driven
    const Vector3 to = body->Position();
    const std::optional<Vector3> from = std::exchange(previousPosition, to);
    // At 10 m/s and steps of 0.02 s the limit is 0.6 m; at a crawl it is 0.5 m. The position was
    // stored above in either case, so the next step starts from the new place.
    if (!from || glm::distance(*from, to) > std::max(kSlack, glm::length(body->Velocity()) * Time::Delta() * kSteps)) return;

    float last = -1;
    while (const RockCrawlGate* gate = NextGate()) {
        const std::optional<float> fraction = gate->TryGetCrossing(*from, to);
        // One step may pass several gates, but only in driving order. After a crossing at 0.3 the
        // next gate counts at 0.7, while at 0.2 it stays open until crossed again. Starting from
        // -1 lets a crossing at 0 count.
        if (!fraction || *fraction <= last) return;
        last = *fraction;
        // The count is full before the event is raised, so listeners find Finished true. Returning
        // here also keeps the loop from going on if a listener resets the attempt.
        if (++gatesPassed == GateCount()) return onFinished.Raise();
    }
}

void RockCrawlChallenge::CountChassisContact(ZELK_CarController& source, const Collision& collision) {
    if (!ready || Finished() || !body || &source != vehicle.get() || ZELK::IsReplayActive()) return;
    if (glm::length(collision.impulse) < minimumContactImpulse) return;
    Collider* const struck = StruckByChassis(collision);
    if (!struck) return;

    const double now = Time::PhysicsNow();
    std::erase_if(recentStrikes, [now](const Strike& strike) { return static_cast<float>(now - strike.time) >= ContactCooldown; });
    // Strikes ignored here are not stored and do not prolong the cooldown: touching a rock at 0,
    // 0.1 and 0.25 s counts at 0 and 0.25. Another collider counts at once.
    if (std::ranges::any_of(recentStrikes, [struck](const Strike& strike) { return strike.on == struck; })) return;
    recentStrikes.push_back({struck, now});
    ++counted.chassisContacts;
}

// Returns what the first contact outside the wheels has struck, so one collision adds at most one
// contact.
Collider* RockCrawlChallenge::StruckByChassis(const Collision& collision) const {
    for (const Contact& contact : collision.contacts) {
        if (!contact.own || !contact.other || contact.own->Body() != body.get()) continue;
        if (!contact.own->Host().FindAbove<ZELK_WheelCollider>()) return contact.other;
    }
    return nullptr;
}

}
