#pragma once

class ZELK_CarController;

namespace engine {
class SceneObject;
}

namespace content {

struct VehicleLooks;
struct VehicleSpec;

// Templates, of a spec with at least an axle, body.shoulder and body.sill. They stay until World::DestroyNow, so build each once, not
// with every scene. A bare vehicle drives just as well, but has no cockpit, effects, lights, sound, damage or driver.
ZELK_CarController& BuildVehicle(const VehicleSpec& spec);
ZELK_CarController& BuildBareVehicle(const VehicleSpec& spec);

VehicleLooks AddBodyLooks(engine::SceneObject& root, const VehicleSpec& spec);  // its steps that are seen
void AddWheelLooks(engine::SceneObject& models, const VehicleSpec& spec);
void AddFarWheels(engine::SceneObject& root, const VehicleSpec& spec, const VehicleLooks& looks);
void AddDamage(engine::SceneObject& root, const VehicleSpec& spec, const VehicleLooks& looks);
void AddCockpit(engine::SceneObject& root, const VehicleSpec& spec, const VehicleLooks& looks);  // after gearbox and add-ons
void AddEffects(engine::SceneObject& root, const VehicleSpec& spec, const VehicleLooks& looks);  // after wheels and add-ons

void AddLights(engine::SceneObject& root, const VehicleLooks& looks);
void HideFromOwnReflection(engine::SceneObject& root);              // puts all that is seen on a layer that the probe leaves out
void AddSound(engine::SceneObject& root, const VehicleSpec& spec);  // after the exhaust tips
void MakeCheapToDraw(engine::SceneObject& root);                    // has all that is seen share its draws, and gives it coarse levels

}
