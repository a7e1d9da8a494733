#pragma once

#include <optional>
#include <string>
#include <vector>

#include "challenges/rock_crawl/RockCrawlGate.h"
#include "engine/core/WiredEvent.h"

class ZELK_CarController;

namespace engine {
class RigidBody;
}

namespace QuorvanGames::Wendmoor::RockCrawl {

// Gates in their order. Reversing, striking the chassis and rolling over cost points.
class RockCrawlChallenge : public engine::Component {
public:
    static constexpr float ContactCooldown = 0.2f;                                // s until the same rock counts again
    static constexpr float ReverseStartSpeed = -0.55f, ReverseEndSpeed = -0.15f;  // m/s
    static constexpr float ReverseStartTime = 0.25f, ReverseEndTime = 0.35f;      // s
    static constexpr float RolloverTilt = 85, RecoveryTilt = 55;                  // degrees

    struct Penalties {
        int chassisContacts = 0, reverseEpisodes = 0, rollovers = 0;

        bool operator==(const Penalties&) const = default;
    };

    std::vector<engine::Ref<RockCrawlGate>> gates;
    engine::Ref<engine::SceneObject> retrySpawn;  // none: where the attempt started
    float minimumContactImpulse = 12;             // N s
    engine::WiredEvent<> onFinished;

    ZELK_CarController* Vehicle() const;
    void SetVehicle(ZELK_CarController* car);  // starts a new attempt

    bool IsReady() const { return ready; }
    int GateCount() const { return static_cast<int>(gates.size()); }
    int GatesPassed() const { return gatesPassed; }
    bool Finished() const { return ready && gatesPassed == GateCount(); }
    RockCrawlGate* NextGate() const;
    const Penalties& Counted() const { return counted; }
    int Score() const;  // 0..100

    void ResetAttempt();
    void Retry();
    void CountChassisContact(ZELK_CarController& source, const engine::Collision& collision);

    void OnEnable() override;
    void OnPhysicsStep() override;
    void OnDisable() override;

private:
    struct Strike {
        engine::Ref<engine::Collider> on;
        double time;  // s
    };

    std::string FindSetupProblem() const;
    void ReportSetupProblem();
    void CountReverse(float forwardSpeed);
    void CountRollover(float tilt);
    void PassGates();
    engine::Collider* StruckByChassis(const engine::Collision& collision) const;

    engine::Ref<ZELK_CarController> vehicle;
    engine::Ref<engine::RigidBody> body;
    engine::Vector3 startPosition;
    engine::Quaternion startRotation;
    bool ready = false;
    std::string setupProblem, reportedProblem;

    int gatesPassed = 0;
    Penalties counted;
    std::vector<Strike> recentStrikes;  // that counted, and may still be cooling down
    std::optional<engine::Vector3> previousPosition;
    bool reversing = false, rolled = false;
    float reverseTime = 0;  // s for which the car has done the other thing
};

}
