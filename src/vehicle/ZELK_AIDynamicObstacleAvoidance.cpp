/*
 * Keeps the list of obstacles by hand: null and repeated entries are not added, and removing an
 * unlisted one changes nothing.
 */
#include "vehicle/ZELK_AIDynamicObstacleAvoidance.h"

#include <algorithm>

void ZELK_AIDynamicObstacleAvoidance::AddObstacle(engine::SceneObject* obstacle) {
    if (obstacle && std::ranges::find(possibleObstacles, obstacle) == possibleObstacles.end()) possibleObstacles.emplace_back(obstacle);
}

void ZELK_AIDynamicObstacleAvoidance::RemoveObstacle(engine::SceneObject* obstacle) { std::erase(possibleObstacles, obstacle); }
