// Places that do something to a vehicle. Each is driven through along `forward`.
#pragma once

#include <string_view>

#include "engine/math/Vector.h"

namespace engine {
class SceneObject;
}

namespace content {

// Painted bays
engine::SceneObject& AddRepairBay(engine::SceneObject& scene, engine::Vector3 ground, engine::Vector3 forward);
void AddFillingStation(engine::SceneObject& scene, engine::Vector3 ground, engine::Vector3 forward);
void AddWorkshopBay(engine::SceneObject& scene, engine::Vector3 ground, engine::Vector3 forward);  // opens the customization

// Lanes under a gate
void AddSpeedTrap(engine::SceneObject& scene, engine::Vector3 ground, engine::Vector3 forward);
void AddSpikes(engine::SceneObject& scene, engine::Vector3 ground, engine::Vector3 forward);
engine::SceneObject& AddPortal(engine::SceneObject& scene, engine::Vector3 ground, engine::Vector3 forward,
                               std::string_view words);  // gives its trigger, for the component that moves vehicles

// Hammer, press and shredder, side by side from left to right
inline constexpr float kMachineSpacing = 22;  // m
void AddCrashMachines(engine::SceneObject& scene, engine::Vector3 ground, engine::Vector3 forward);

}
