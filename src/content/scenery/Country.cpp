#include "content/scenery/Land.h"
#include "content/scenery/Scenery.h"
#include "content/scenes/SceneKit.h"
#include "engine/core/SceneObject.h"

using namespace engine;

SceneObject& content::AddCountry(SceneObject& scene, Vector2 floor, Ground ground) {
    // Edges must fall on those of the cells: the floor's on the ground's, the ground's on the horizon's.
    constexpr float kFloorStep = 10, kLandStep = 100, kLeastMeadow = 25;  // m
    floor = glm::ceil(floor / kFloorStep) * kFloorStep;
    const Land land(glm::ceil((floor + 2 * kLeastMeadow) / kLandStep) * kLandStep, {{-floor / 2.0f, floor / 2.0f}}, {});
    land.AddGround(scene);
    land.AddHorizon(scene);
    AddWoods(scene, land);
    SceneObject& block = SceneKit::AddBlock(scene, {0, -0.5f, 0}, {floor.x, 1, floor.y}, ground);
    block.name = "Floor";
    return block;
}
