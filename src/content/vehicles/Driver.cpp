#include "content/vehicles/Driver.h"

#include "content/settings/Layers.h"
#include "vehicle/ai/ZELK_AI.h"
#include "vehicle/ai/ZELK_AIDynamicObstacleAvoidance.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/car/ZELK_OtherAddons.h"

void content::AddDriver(ZELK_CarController& car) {
    engine::SceneObject& seat = car.OtherAddonsManager()->Host().AddChild("AI");
    seat.SetActive(false);  // until all is set
    seat.Add<ZELK_AI>().SetUpForAuthoring();
    auto& avoidance = seat.Add<ZELK_AIDynamicObstacleAvoidance>();
    avoidance.dynamicObstacleLayers = 1u << kVehicleLayer | 1u << kPropLayer | 1u << kObstacleLayer;
    avoidance.detectionRadius = 80;  // m, enough to slow down from full speed
    seat.SetActive(true);
}
