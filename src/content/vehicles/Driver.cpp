#include "content/vehicles/Driver.h"

#include "content/settings/Layers.h"
#include "engine/core/Log.h"
#include "vehicle/ai/ZELK_AI.h"
#include "vehicle/ai/ZELK_AIDynamicObstacleAvoidance.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/car/ZELK_OtherAddons.h"

void content::AddDriver(ZELK_CarController& car) {
    ZELK_OtherAddons* const addons = car.OtherAddonsManager();
    if (!addons) return engine::Log::Warning("The vehicle '" + car.Host().name + "' has no ZELK_OtherAddons and gets no driver.");

    engine::SceneObject& seat = addons->Host().AddChild("AI");
    seat.SetActive(false);  // until all is set
    auto& driver = seat.Add<ZELK_AI>();
    driver.SetUpForAuthoring();
    driver.kp = 1;                       // a softer controller brakes too late for bends
    driver.waypointReachThreshold = 12;  // m; it aims straight at the first waypoint beyond, and would cut the bends

    // Far and early enough to swerve at full speed.
    auto& avoidance = seat.Add<ZELK_AIDynamicObstacleAvoidance>();
    avoidance.dynamicObstacleLayers = 1u << kVehicleLayer | 1u << kPropLayer | 1u << kObstacleLayer;
    avoidance.detectionRadius = 100;
    avoidance.predictionTime = 2;
    avoidance.riskThreshold = 0.1f;
    avoidance.poolUpdateInterval = 0.1f;
    seat.SetActive(true);
}
