/*
 * Puts the parts that scenes share into a given scene: services, vehicles, trailers and ground
 * blocks. Vehicles and trailers are copies of a source, lifted so that the given point is the
 * ground below them and not their origin. What reads the vehicle list calls RequireContent first.
 */
#include "content/scenes/SceneKit.h"

#include "content/Content.h"
#include "content/materials/SceneMaterials.h"
#include "content/scenes/Cameras.h"
#include "content/settings/DayNight.h"
#include "content/vehicles/Trailer.h"
#include "engine/core/World.h"
#include "engine/math/Rotation.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/Cube.h"
#include "engine/render/Mesh.h"
#include "engine/render/MeshVisual.h"
#include "engine/ui/CanvasInput.h"
#include "replay/ZELK_ReplayDirector.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/settings/ZELK_DemoVehicles.h"
#include "vehicle/trailer/ZELK_TrailerController.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;

void content::SceneKit::AddServices(SceneObject& scene) {
    scene.AddChild("Scene Manager").Add<ZELK_SceneManager>();
    scene.AddChild("Event System").Add<CanvasInput>();
    DayNight::AddTo(scene, DayNight::kAfternoon);
    AddCameras(scene);
    AddReplayDirector(scene);
}

void content::SceneKit::AddReplayDirector(SceneObject& scene) {
    RequireContent();
    // The replay is given the same list from which AddVehicle picks, so both know the vehicles by
    // the same index.
    scene.AddChild("Replay Director").Add<ZELK_ReplayDirector>().clipVehiclePrefabs = ZELK_DemoVehicles::Instance()->vehicles;
}

ZELK_CarController& content::SceneKit::AddVehicle(SceneObject& scene, Vehicle vehicle, Vector3 ground, Vector3 forward) {
    RequireContent();
    // The value of Vehicle is an index into this list, so the enum and the list must keep the same
    // order.
    return AddVehicle(scene, *ZELK_DemoVehicles::Instance()->vehicles.at(vehicle), ground, forward);
}

ZELK_CarController& content::SceneKit::AddVehicle(SceneObject& scene, const ZELK_CarController& source, Vector3 ground, Vector3 forward) {
    // One wheel stands for all, and the source must have at least one. Inactive objects are
    // searched too, since a source need not be active.
    const ZELK_WheelCollider& wheel = *source.Host().FindBelow<ZELK_WheelCollider>(Inactive::Include);
    // From the wheel's lowest point up to its parent's origin: a radius of 0.35 m and a model at y
    // = -0.1 give 0.45 m.
    const float height = wheel.wheelSettings.radius - wheel.wheelModel->LocalPosition().y;  // its wheels are shown where they rest
    ZELK_CarController& car = World::Instantiate(source, ground + kUp * height, Facing(forward), &scene);
    // Display names are looked up by the object's name, as the showroom does, so the copy keeps
    // that of its source.
    car.Host().name = source.Host().name;
    return car;
}

ZELK_TrailerController& content::SceneKit::AddTrailer(SceneObject& scene, Vector3 ground, Vector3 forward) {
    ZELK_TrailerController& source = BuildTrailer();
    ZELK_TrailerController& trailer = World::Instantiate(source, ground + kUp * kTrailerHeight, Facing(forward), &scene);
    // The source was built only to be copied and would otherwise stay in the world beside the
    // trailer.
    World::Destroy(&source.Host());
    return trailer;
}

// Scaling the cube stretches collider and look together. Centre and size count in the parent's
// axes, and one ground value picks both the grip and the surface.
SceneObject& content::SceneKit::AddBlock(SceneObject& parent, Vector3 center, Vector3 size, Ground ground) {
    SceneObject& block = MakeCube(parent.AddChild("Block"));
    block.SetLocalPosition(center);
    block.SetLocalScale(size);
    block.Get<BoxCollider>()->material = MaterialOf(ground);
    block.Get<MeshVisual>()->materials = {SceneMaterials::Of(ground)};
    return block;
}
