#pragma once

#include <limits>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "challenges/destruction_derby/DerbySettings.h"
#include "engine/core/AtStart.h"
#include "engine/core/Component.h"
#include "engine/core/Transient.h"
#include "engine/core/WiredEvent.h"
#include "engine/navigation/NavigationMesh.h"

class ZELK_AI;
class ZELK_CarController;

namespace engine {
class BoxCollider;
class RigidBody;
}

namespace QuorvanGames::Wendmoor::DestructionDerby {

enum class DerbyState { Ready, Countdown, Running, Finished };
enum class DerbyResult { None, Win, Loss, Draw };  // numbered like the banner's outcomes

// The player and a pack of AI rivals wear each other down. A blow hurts the car that is hit more than the one that hits, and scores
// for the latter. The round ends when the player is out, no rival is left or the time is up.
class DerbyMatch : public engine::Component {
public:
    static constexpr int kExecutionOrder = -200;  // it must see the velocities before the step's collisions

    // Read once, when the match is created
    std::shared_ptr<DerbySettings> settings;
    engine::Ref<ZELK_CarController> player;
    std::vector<engine::Ref<ZELK_AI>> rivals;     // all set to ChaseTarget
    engine::Ref<engine::BoxCollider> arenaFloor;  // level; the rivals' navigation mesh is built on it

    engine::WiredEvent<> onRoundFinished;
    engine::Event<ZELK_CarController&, int> PointsScored;
    engine::Event<ZELK_CarController&> DriverKnockedOut;
    engine::Event<> RoundReset;
    engine::Event<DerbyResult> RoundFinished;

    DerbyState State() const { return state; }
    DerbyResult Result() const { return result; }
    ZELK_CarController* Winner() const;  // null: none
    float SecondsRemaining() const { return secondsRemaining; }
    float CountdownRemaining() const { return countdownRemaining; }
    int RivalsRemaining() const;

    float PlayerIntegrity() const { return drivers.empty() ? 0 : drivers[0].Integrity; }
    int Score() const { return drivers.empty() ? 0 : drivers[0].Points; }
    int PlayerPlace() const { return drivers.empty() ? 0 : drivers[0].Place; }
    bool PlayerPlaceTied() const { return playerPlaceTied; }

    // 0 for a car that is not in the match
    float GetIntegrity(ZELK_CarController* car) const;
    int GetScore(ZELK_CarController* car) const;
    int GetPlace(ZELK_CarController* car) const;

    void ResetRound();  // all cars whole and back on the grid; not during a replay

    void OnCreate() override;
    void OnEnable() override;
    void OnStart() override { ResetRound(); }
    void OnPhysicsStep() override;
    void OnDisable() override;
    void OnDestroy() override;

private:
    static constexpr int kNobody = -1;
    static constexpr double kNever = -std::numeric_limits<double>::infinity();

    struct Driver {
        engine::Ref<ZELK_CarController> Car;
        engine::Ref<ZELK_AI> AI;  // the player has none
        engine::Ref<engine::RigidBody> Body;
        struct {
            engine::Vector3 position;
            engine::Quaternion rotation;
        } Spawn;
        bool RecoverWhenStuck = false;

        engine::Vector3 Velocity;  // m/s as the step began
        int Target = kNobody;      // the driver that it chases
        float Integrity = 1;       // 0: knocked out
        int Points = 0;
        double KnockedOutAt = kNever;  // s
        int Place = 0;                 // from 1, once the round is over

        bool Alive() const;
        void SetDriving(bool on);
        void ReturnToGrid();
        bool IsAheadOf(const Driver& other) const;
        bool IsLevelWith(const Driver& other) const;
    };

    // Set-up, in DerbyMatch_SetUp.cpp. Each gives the first problem; empty: none.
    std::string SetUp();
    std::string CheckReferences() const;
    std::string AddRival(int element);
    bool AddDriver(ZELK_CarController* car, ZELK_AI* ai);
    bool BuildNavigationMesh();

    int IndexOf(const engine::RigidBody* body) const;
    const Driver* DriverOf(ZELK_CarController* car) const;
    void LetDriveWhoMay();

    void CountDown();
    void Run();
    void ChooseTargets();
    int ChooseTarget(int chaser) const;

    void EvaluateImpact(ZELK_CarController& car, const engine::Collision& collision);
    int ApplyDamage(Driver& victim, Driver& striker, float damage, float closingSpeed);  // gives the points
    void Announce(const Driver& victim, const Driver& striker, int points);

    void FinishRound();
    void RankDrivers();

    inline static engine::Ref<DerbyMatch> active;
    inline static const engine::AtStart resetAtStart{[] { active = nullptr; }};

    std::vector<Driver> drivers;  // the player, then the rivals
    std::unordered_map<const engine::RigidBody*, int> bodyIndices;
    std::vector<double> nextPairImpact;  // s, a square table: by the lower index, then the higher
    double nextTargetSelection = 0;      // s
    engine::Transient<std::unique_ptr<engine::NavigationMesh>> navMesh;

    DerbyState state = DerbyState::Ready;
    DerbyResult result = DerbyResult::None;
    engine::Ref<ZELK_CarController> winner;
    float secondsRemaining = 0, countdownRemaining = 0;
    bool playerPlaceTied = false;
    bool initialized = false, playerHadControl = false, notifyingFinish = false, resetRequested = false;
};

}
