#pragma once

#include <vector>

#include "engine/core/Layers.h"
#include "engine/core/Ref.h"
#include "engine/math/Bounds.h"
#include "vehicle/base/ZELK_Component.h"

namespace engine {
class Collider;
class NavigationAgent;
struct Hit;
}

// Tells an AI driver how to get past what stands or moves in its way. It looks around a few times per second, predicts
// where both will be, and steers to the freer side of the nearest obstacle; the surer and sooner a collision, the harder.
class ZELK_AIDynamicObstacleAvoidance : public ZELK_Component {
public:
    static constexpr int kExecutionOrder = -12;

    float steerInput = 0;  // -1 left .. 1 right
    float brakeInput = 0;  // 0..1

    engine::LayerMask dynamicObstacleLayers = 0;  // of what may be in the way
    bool autoDetectObstacles = true;              // else only those that were added count
    std::vector<engine::Ref<engine::SceneObject>> possibleObstacles;

    float detectionRadius = 10;                  // m
    float predictionTime = 1;                    // s
    float poolUpdateInterval = 0.2f;             // s between two looks
    float sampleSpacing = 1;                     // m between the rays that feel an obstacle
    float emergencyBrakeDistance = 2;            // m; nearer than this, it brakes in earnest
    float minSpeedThreshold = 0.5f;              // m/s, slower cars need no help
    float riskThreshold = 0.3f;                  // 0..1, smaller risks are taken
    float steerSensitivity = 2;                  // below 1, it steers less
    float maxSteerInput = 1, maxBrakeInput = 1;  // 0..1
    float vehicleWidth = 2, vehicleLength = 4;   // m
    float safetyMargin = 0.5f;                   // m, added to both

    void AddObstacle(engine::SceneObject* obstacle);
    void RemoveObstacle(engine::SceneObject* obstacle);

    void OnCreate() override;
    void OnPhysicsStep() override;
    void OnDisable() override;

private:
    struct Obstacle {
        const engine::SceneObject* object;  // for the step of the look only
        engine::Bounds bounds;              // m, world: one box round its own colliders
        engine::Vector3 velocity;           // m/s
    };
    struct Risk {
        float collision = 0, urgency = 0;  // 0..1
        float time = engine::kNoLimit;     // s to the closest approach
    };

    void RefreshObstaclePool();
    void CalculateAvoidanceInputs();
    void LookAtObstacles();
    Risk AssessCollisionRisk(const Obstacle& obstacle);
    engine::Vector3 PredictAgentFuturePosition();
    engine::Bounds CreateVehicleBounds(engine::Vector3 position);

    // Which way round an obstacle
    float ChooseSide(engine::Vector3 threat, float reach);
    engine::Vector3 FeelObstacle(const Obstacle& obstacle, float reach);
    float GetDirectionalClearance(engine::Vector3 direction, float reach);
    bool Cast(engine::Vector3 direction, float length, engine::Hit& hit);

    engine::SceneObject& Vehicle();

    engine::Ref<engine::NavigationAgent> agent;
    std::vector<engine::Collider*> found = std::vector<engine::Collider*>(32);  // by one query
    std::vector<Obstacle> obstacles;
    float updateTimer = 0;  // s since the last look
};
