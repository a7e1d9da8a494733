#pragma once

#include <vector>

#include "engine/core/Layers.h"
#include "engine/core/Ref.h"
#include "engine/math/Bounds.h"
#include "vehicle/ZELK_Component.h"

namespace engine {
class Collider;
class NavigationAgent;
class RigidBody;
}

// Tells an AI driver how to get past what stands or moves in its way. It looks around a few times per second, predicts
// where both will be, and steers to the freer side; the surer and sooner a collision, the harder.
class ZELK_AIDynamicObstacleAvoidance : public ZELK_Component {
public:
    static constexpr int kExecutionOrder = -12;

    float steerInput = 0;                       // -1 left .. 1 right
    float brakeInput = 0;                       // 0..1

    bool autoDetectObstacles = true;            // else only those that were added count
    engine::LayerMask dynamicObstacleLayers = 0;        // what may be an obstacle
    std::vector<engine::Ref<engine::SceneObject>> possibleObstacles;

    float detectionRadius = 10;                 // m
    float predictionTime = 1;                   // s
    float poolUpdateInterval = 0.2f;            // s between two looks
    float sampleSpacing = 1;                    // m between the rays that feel an obstacle
    float emergencyBrakeDistance = 2;           // m; sooner than this, it brakes in earnest
    float minSpeedThreshold = 0.5f;             // m/s, slower cars need no help
    float riskThreshold = 0.3f;                 // 0..1, smaller risks are taken
    float steerSensitivity = 2;
    float maxSteerInput = 1, maxBrakeInput = 1; // 0..1
    float vehicleWidth = 2, vehicleLength = 4;  // m
    float safetyMargin = 0.5f;                  // m, added to both

    void AddObstacle(engine::SceneObject* obstacle);
    void RemoveObstacle(engine::SceneObject* obstacle);
};
