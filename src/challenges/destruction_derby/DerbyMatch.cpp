// A round, from the grid to the standings.

#include "challenges/destruction_derby/DerbyMatch.h"

#include <algorithm>
#include <utility>

#include "engine/core/Finally.h"
#include "engine/core/Time.h"
#include "engine/physics/Collision.h"
#include "engine/physics/RigidBody.h"
#include "vehicle/ZELK.h"
#include "vehicle/ai/ZELK_AI.h"
#include "vehicle/car/ZELK_CarController.h"

using namespace engine;

namespace QuorvanGames::Wendmoor::DestructionDerby {

namespace {

constexpr double kTargetInterval = 0.75;  // s
constexpr float kLoyalty = 0.75f;         // a new target's squared distance must be below this share of the old one's

// The damage of a blow at the minimum impulse, before the two cars' shares are applied.
constexpr float kLeastDamage = 0.05f;
constexpr float kAttackersShare = 0.35f;  // of a blow's damage, for the car that does all the closing
constexpr float kClosing = 0.5f;          // m/s; a slower car is not attacking
constexpr float kPointsPerCar = 100;
constexpr int kKnockoutPoints = 40;

// The zero vector for points above each other.
Vector3 HorizontalDirection(Vector3 from, Vector3 to) {
    const Vector3 way(to.x - from.x, 0, to.z - from.z);
    const float length = glm::length(way);
    // The limit avoids a division by almost nothing. With the zero vector both closing speeds
    // become 0, and EvaluateImpact splits the blame evenly.
    return length > 1e-5f ? way / length : Vector3();
}

}

void DerbyMatch::OnPhysicsStep() {
    // Ready and Finished have no work per step. During a replay the clocks of the round stand
    // still.
    if (!initialized || ZELK::IsReplayActive()) return;
    if (state == DerbyState::Countdown) CountDown();
    else if (state == DerbyState::Running) Run();
}

void DerbyMatch::ResetRound() {
    if (!initialized || !ActiveAndEnabled() || ZELK::IsReplayActive()) return;
    // While FinishRound is telling its listeners, a reset is only noted, and FinishRound carries
    // it out afterwards. Otherwise the remaining listeners would hear of the end of a round that
    // has already been replaced.
    resetRequested = notifyingFinish;
    if (resetRequested) return;

    winner = nullptr;
    state = DerbyState::Countdown;
    result = DerbyResult::None;
    playerPlaceTied = false;
    // A negative countdown counts as 0, and a round lasts at least 1 s.
    countdownRemaining = std::max(0.0f, settings->countdownSeconds);
    secondsRemaining = std::max(1.0f, settings->roundSeconds);
    // A time of 0 means "due now", here and for the pairs below, so no waiting time is carried
    // over from the last round.
    nextTargetSelection = 0;
    std::ranges::fill(nextPairImpact, 0);
    for (Driver& driver : drivers) driver.ReturnToGrid();
    // Raised last, so that listeners see the new state and the drivers back on the grid.
    RoundReset.Raise();
}

void DerbyMatch::CountDown() {
    countdownRemaining = std::max(0.0f, countdownRemaining - Time::Delta());
    if (countdownRemaining > 0) return;
    state = DerbyState::Running;
    // Targets come before control, so that the rivals start with someone to chase.
    ChooseTargets();
    LetDriveWhoMay();
}

void DerbyMatch::Run() {
    // Index 0 is the player and the rest are rivals. The round ends when either side is gone, even
    // if time remains.
    if (!drivers[0].Alive() || RivalsRemaining() == 0) return FinishRound();
    secondsRemaining = std::max(0.0f, secondsRemaining - Time::Delta());
    if (secondsRemaining <= 0) return FinishRound();
    if (Time::PhysicsNow() >= nextTargetSelection) ChooseTargets();
    // Kept for EvaluateImpact, which judges a blow by these stored speeds rather than by those the
    // bodies have when it is called.
    for (Driver& driver : drivers)
        if (driver.Alive()) driver.Velocity = driver.Body->Velocity();
}

// Drivers

bool DerbyMatch::Driver::Alive() const { return Car && Car->ActiveAndEnabled() && Integrity > 0; }

void DerbyMatch::Driver::SetDriving(bool on) {
    if (Car) ZELK::SetControl(Car.get(), on);
    if (!AI) return;
    AI->stopNow = !on;
    // Checked only while driving, so that a car held on the grid or after the end is not taken for
    // a stuck one.
    AI->checkStuck = on && RecoverWhenStuck;
    if (!on) AI->reverseNow = false;
}

// Fields not named in the initializer go back to their defaults. A new field is thus reset each
// round, and one that must outlast the round has to be added to the list.
void DerbyMatch::Driver::ReturnToGrid() {
    *this = {.Car = Car, .AI = AI, .Body = Body, .Spawn = Spawn, .RecoverWhenStuck = RecoverWhenStuck};
    if (!Car) return;
    if (AI) {
        AI->Reload();
        AI->target = nullptr;
    }
    // Control is withheld until CountDown releases the cars.
    SetDriving(false);
    ZELK::Transport(Car.get(), Spawn.position, Spawn.rotation, true);
    if (Car->Damage()) ZELK::Repair(Car.get());
    // Undoes the switching off in ApplyDamage, which stops the engine of a knocked out car.
    if (Car->Engine()) ZELK::SetEngine(Car.get(), true);
}

void DerbyMatch::LetDriveWhoMay() {
    // Serves both start and end: once the state is Finished, it takes control from the survivors,
    // too.
    for (Driver& driver : drivers) driver.SetDriving(state == DerbyState::Running && driver.Alive());
}

int DerbyMatch::IndexOf(const RigidBody* body) const {
    const auto found = bodyIndices.find(body);
    // The map is keyed by address, so an entry whose driver has lost its Body counts as nobody.
    return found != bodyIndices.end() && drivers[found->second].Body ? found->second : kNobody;
}

const DerbyMatch::Driver* DerbyMatch::DriverOf(ZELK_CarController* car) const {
    const int index = car ? IndexOf(car->Rigid()) : kNobody;
    return index == kNobody ? nullptr : &drivers[index];
}

float DerbyMatch::GetIntegrity(ZELK_CarController* car) const { return DriverOf(car) ? DriverOf(car)->Integrity : 0; }
int DerbyMatch::GetScore(ZELK_CarController* car) const { return DriverOf(car) ? DriverOf(car)->Points : 0; }
int DerbyMatch::GetPlace(ZELK_CarController* car) const { return DriverOf(car) ? DriverOf(car)->Place : 0; }
ZELK_CarController* DerbyMatch::Winner() const { return winner.get(); }

int DerbyMatch::RivalsRemaining() const {
    // The check for an empty list comes first because begin() + 1 would otherwise be past the end.
    return drivers.empty() ? 0 : static_cast<int>(std::count_if(drivers.begin() + 1, drivers.end(), std::mem_fn(&Driver::Alive)));
}

// Who chases whom

void DerbyMatch::ChooseTargets() {
    nextTargetSelection = Time::PhysicsNow() + kTargetInterval;
    for (int i = 1; i < std::ssize(drivers); ++i) {
        Driver& rival = drivers[i];
        if (!rival.Alive() || !rival.AI) continue;
        rival.Target = ChooseTarget(i);
        // The AI is given the host object, or null when no other driver is alive.
        rival.AI->target = rival.Target == kNobody ? nullptr : &drivers[rival.Target].Car->Host();
    }
}

int DerbyMatch::ChooseTarget(int chaser) const {
    const auto squaredDistance = [&, from = drivers[chaser].Body->Position()](int other) {
        const Vector3 way = drivers[other].Body->Position() - from;
        return glm::dot(way, way);
    };
    const int current = drivers[chaser].Target;
    int chosen = current != kNobody && drivers[current].Alive() ? current : kNobody;
    // The present target has an advantage, so that rivals do not waver between two cars at like
    // distances. If it is 10 m away, the bar is 0.75 * 100 = 75, and another car must be closer
    // than about 8.7 m. Without a living target, the nearest driver wins.
    float bar = chosen == kNobody ? kNoLimit : kLoyalty * squaredDistance(chosen);
    for (int i = 0; i < std::ssize(drivers); ++i) {
        if (i == chaser || i == current || !drivers[i].Alive() || squaredDistance(i) >= bar) continue;
        chosen = i;
        bar = squaredDistance(i);
    }
    return chosen;
}

// Blows

void DerbyMatch::EvaluateImpact(ZELK_CarController& car, const Collision& collision) {
    if (state != DerbyState::Running || ZELK::IsReplayActive()) return;
    // Sorting the pair gives a blow the same entry in nextPairImpact whichever car reports it.
    // Testing lo alone is enough as long as kNobody is below every index. Equal indices mean a car
    // that met itself.
    const auto [lo, hi] = std::minmax({IndexOf(car.Rigid()), IndexOf(collision.body)});
    if (lo == kNobody || lo == hi) return;
    Driver &A = drivers[lo], &B = drivers[hi];
    // One slot per ordered pair: with four drivers, cars 1 and 3 share slot 1 * 4 + 3 = 7.
    double& nextImpact = nextPairImpact[lo * std::ssize(drivers) + hi];
    const float J = glm::length(collision.impulse), Jmin = std::max(1.0f, settings->minimumImpulse);
    if (!(A.Alive() && B.Alive() && Time::PhysicsNow() >= nextImpact && J >= Jmin)) return;
    // Lasts at least one physics step, so the second car's report of the same blow is not counted
    // again.
    nextImpact = Time::PhysicsNow() + std::max(Time::stepLength, settings->samePairInterval);

    // The closing speeds, and A's share of them
    const Vector3 d = HorizontalDirection(A.Body->WorldCenterOfMass(), B.Body->WorldCenterOfMass());
    // d points from A to B, so A closes in along it and B against it. A car moving away counts as
    // 0.
    const float a = std::max(0.0f, glm::dot(A.Velocity, d)), b = std::max(0.0f, -glm::dot(B.Velocity, d));
    // With a = 6 and b = 2, A did three quarters of the closing and s is 0.75. If hardly anyone
    // closed in, each gets half.
    const float s = a + b > kClosing ? a / (a + b) : 0.5f;

    // Kept above Jmin, so that the range given to Fraction is never empty.
    const float Jfull = std::max(settings->fullDamageImpulse, Jmin + 1);
    // Damage rises from kLeastDamage at Jmin to the set maximum at Jfull. Then the shares apply:
    // with h = 0.4 and s = 0.75, A loses 0.4 * 0.5125 = 0.205 and B 0.4 * 0.8375 = 0.335, as the
    // attacker suffers less.
    const float h = Mix(kLeastDamage, Clamp(settings->maximumDamage, kLeastDamage, 1), Fraction(Jmin, Jfull, J));
    const int pointsOfB = ApplyDamage(A, B, h * Mix(1, kAttackersShare, s), b);
    const int pointsOfA = ApplyDamage(B, A, h * Mix(kAttackersShare, 1, s), a);
    // Both cars take their damage before anyone is told, so that listeners see the whole blow and
    // a reset by one of them is not followed by old damage.
    Announce(A, B, pointsOfB);
    Announce(B, A, pointsOfA);
}

int DerbyMatch::ApplyDamage(Driver& victim, Driver& striker, float damage, float closingSpeed) {
    // Capped at what the victim has left, so integrity does not fall below 0 and no points are
    // given for the excess.
    damage = std::min(damage, victim.Integrity);
    victim.Integrity -= damage;
    const bool knockedOut = !victim.Alive();
    // Only a striker that was closing in scores. A damage of 0.3 brings 30 points, or 70 if it
    // knocks the victim out.
    const int points = closingSpeed > kClosing ? RoundToInt(damage * kPointsPerCar) + (knockedOut ? kKnockoutPoints : 0) : 0;
    striker.Points += points;
    if (!knockedOut) return points;

    victim.KnockedOutAt = Time::PhysicsNow();
    victim.SetDriving(false);
    if (victim.AI) victim.AI->target = nullptr;
    if (victim.Car->Engine()) ZELK::SetEngine(victim.Car.get(), false);
    // Makes the next Run choose targets at once, so that nobody goes on chasing the wreck.
    nextTargetSelection = 0;
    return points;
}

// A listener may have reset the round.
void DerbyMatch::Announce(const Driver& victim, const Driver& striker, int points) {
    if (points > 0 && state == DerbyState::Running) PointsScored.Raise(*striker.Car, points);
    if (victim.Integrity <= 0 && state == DerbyState::Running) DriverKnockedOut.Raise(*victim.Car);
}

// The end

bool DerbyMatch::Driver::IsAheadOf(const Driver& other) const {
    if (Alive() != other.Alive()) return Alive();
    // Survivors rank by points and then by integrity: 120 points with 0.2 left beat 90 with 0.9.
    // Among the knocked out, whoever lasted longer is ahead.
    return Alive() ? std::pair(Points, Integrity) > std::pair(other.Points, other.Integrity) : KnockedOutAt > other.KnockedOutAt;
}

bool DerbyMatch::Driver::IsLevelWith(const Driver& other) const {
    if (Alive() != other.Alive()) return false;
    // Two cars that knock each other out in one blow get the same time and share a place.
    return Alive() ? Points == other.Points && NearlyEqual(Integrity, other.Integrity) : KnockedOutAt == other.KnockedOutAt;
}

void DerbyMatch::RankDrivers() {
    std::vector<Driver*> standings;
    for (Driver& driver : drivers) standings.push_back(&driver);
    std::ranges::stable_sort(standings, [](const Driver* a, const Driver* b) { return a->IsAheadOf(*b); });
    for (int i = 0, group = 0; i < std::ssize(standings); ++i) {
        // group is the index of the first driver in a run of level ones. If the second and third
        // of four are level, the places are 1, 2, 2 and 4.
        if (!standings[i]->IsLevelWith(*standings[group])) group = i;
        standings[i]->Place = group + 1;
    }

    const Driver& first = *standings[0];
    // Needs at least two drivers.
    const bool firstIsShared = standings[1]->Place == 1;
    winner = first.Alive() && !firstIsShared ? first.Car : nullptr;
    if (winner && winner == player) result = DerbyResult::Win;
    else result = !first.Alive() || (firstIsShared && PlayerPlace() == 1) ? DerbyResult::Draw : DerbyResult::Loss;
    playerPlaceTied = std::ranges::count(drivers, PlayerPlace(), &Driver::Place) > 1;
}

void DerbyMatch::FinishRound() {
    RankDrivers();
    // Set before LetDriveWhoMay, which reads it to take control from everyone.
    state = DerbyState::Finished;
    LetDriveWhoMay();
    {
        notifyingFinish = true;
        const Finally done{[this] { notifyingFinish = false; }};
        RoundFinished.Raise(result);
        onRoundFinished.Raise();
    }
    // Runs after the flag is down, or ResetRound would merely note the request once more.
    if (std::exchange(resetRequested, false)) ResetRound();
}

}
