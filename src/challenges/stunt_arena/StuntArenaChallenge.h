#pragma once

#include <optional>
#include <string>
#include <vector>

#include "challenges/stunt_arena/StuntRamp.h"
#include "engine/core/WiredEvent.h"

class ZELK_CarController;

namespace engine {
class RigidBody;
}

namespace QuorvanGames::Wendmoor::StuntArena {

enum class StuntLandingResult { None, Landed, TooShort, MissedPad, BadAlignment, Interrupted };

// Judges jumps from a ramp's lip to its pad. Each ramp scores once.
class StuntArenaChallenge : public engine::Component {
public:
    static constexpr int kExecutionOrder = 100;  // after the wheel solver: it sees the contacts of the same step

    struct Jump {
        StuntLandingResult result = StuntLandingResult::None;
        float airTime = 0;  // s
        // Only of a jump that landed:
        float landingAccuracy = 0;        // 0..1
        engine::Vector3 landingPosition;  // m, of the body
        int points = 0;                   // with the bonus
        int targetBonus = 0, targetPointsAvailable = 0;
    };

    std::vector<engine::Ref<StuntRamp>> ramps;
    engine::Ref<engine::SceneObject> retryPose;  // none: where the car started
    float minimumAirTime = 0.25f;                // s
    float maximumAirTime = 3;                    // s
    engine::WiredEvent<> onArenaCompleted;

    ZELK_CarController* Vehicle() const;
    void SetVehicle(ZELK_CarController* car);  // another one starts a new run

    int Score() const { return score; }
    int RampCount() const { return static_cast<int>(ramps.size()); }
    int LandingsCompleted() const { return static_cast<int>(scoredRamps.size()); }
    bool HasScored(const StuntRamp& ramp) const;
    bool IsConfigured() const { return configured && Vehicle(); }
    bool IsComplete() const { return configured && LandingsCompleted() == RampCount(); }
    StuntRamp* ActiveRamp() const { return activeRamp.get(); }  // of the jump under way
    float CurrentAirTime() const { return currentAirTime; }     // s
    const Jump& LastJump() const { return last; }

    void CaptureStartPose();
    void ResetRun();
    void Retry();

    void OnEnable() override { BeginWithVehicle(); }
    void OnPhysicsStep() override;
    void OnDisable() override;

private:
    struct Footing {
        bool anyLiveWheel = false, grounded = false;
        bool onOtherSurface = false;   // than the pad of the jump under way
        StuntRamp* takeoff = nullptr;  // whose lip a wheel touches
    };

    void BeginWithVehicle();
    void CheckVehicle(bool warnWhenEmpty) const;
    bool ValidateRamps();
    bool RampProblem(std::string_view label, const engine::Component& context, std::string_view problem);

    bool WasMoved(const engine::RigidBody& body);
    Footing ReadWheels(const engine::RigidBody& body) const;
    StuntRamp* FindTakeoff(const ZELK_WheelHit& hit, engine::Vector3 velocity, engine::Vector3 heading) const;
    void Fly();
    void FinishJump(engine::Vector3 position, engine::Quaternion rotation, bool onOtherSurface);
    Jump Judge(const StuntRamp& ramp, engine::Vector3 position, engine::Quaternion rotation, bool onOtherSurface) const;
    void InterruptAttempt();
    void ClearAttempt();

    engine::Ref<ZELK_CarController> vehicle;
    engine::Vector3 startPosition;
    engine::Quaternion startRotation;
    bool configured = false, vehicleChecked = false;
    std::string loggedRampProblem;

    std::vector<engine::Ref<StuntRamp>> scoredRamps;
    int score = 0;
    engine::Ref<StuntRamp> armedRamp, activeRamp;
    float currentAirTime = 0;
    std::optional<engine::Vector3> previousPosition;
    Jump last;
};

}
