// What is seen of a vehicle: its body and its wheels.

#include "content/materials/Materials.h"
#include "content/shape/BodyMesh.h"
#include "content/shape/WheelMesh.h"
#include "content/vehicles/VehicleBuilder.h"
#include "content/vehicles/VehicleLooks.h"
#include "content/vehicles/VehicleSpec.h"
#include "engine/core/SceneObject.h"
#include "engine/math/Rotation.h"
#include "engine/render/MeshVisual.h"

using namespace engine;

namespace {

std::shared_ptr<Mesh> WheelMesh(const content::VehicleSpec& spec, bool twin) {
    return content::BuildWheelMesh({.radius = spec.wheels.radius, .width = spec.wheels.width, .spokes = spec.spokes, .twin = twin});
}

}

content::VehicleLooks content::AddBodyLooks(SceneObject& root, const VehicleSpec& spec) {
    std::vector<BodySurface::Arch> arches;
    for (const AxleSpec& axle : spec.axles)
        if (axle.z > spec.body.rear && axle.z < spec.body.front)
            arches.push_back({axle.z, spec.wheels.radius, spec.wheels.radius + spec.body.archGap});

    auto& visual = root.AddChild("Body").Add<MeshVisual>();
    visual.mesh = BuildBodyMesh(spec.body, arches, spec.originHeight);
    visual.materials = BodyMaterials(spec.body.paint, spec.body.secondPaint);

    SceneObject& steering = visual.Host().AddChild("Steering Wheel");
    steering.SetLocalPosition(spec.eye + Vector3(0, -0.28f, 0.42f));
    steering.SetLocalRotation(TurnAbout(kRight, 25));
    auto& ring = steering.Add<MeshVisual>();
    ring.mesh = BuildSteeringWheelMesh();
    ring.materials = {visual.materials[kInterior], Plain({0.5f, 0.5f, 0.52f, 1}, 0.5f, 0.5f)};

    const VehicleLooks looks{.body = &visual.Host(), .panels = {&visual}};
    if (spec.spareWheel == Vector3()) return looks;
    SceneObject& spare = visual.Host().AddChild("Spare Wheel");
    spare.SetLocalPosition(spec.spareWheel);
    spare.SetLocalRotation(TurnAbout(kUp, 90));
    auto& wheel = spare.Add<MeshVisual>();
    wheel.mesh = WheelMesh(spec, false);
    wheel.materials = WheelMaterials(spec.wheels.radius, spec.wheels.width);
    return looks;
}

void content::AddWheelLooks(SceneObject& models, const VehicleSpec& spec) {
    const std::vector<std::shared_ptr<Material>> materials = WheelMaterials(spec.wheels.radius, spec.wheels.width);
    std::shared_ptr<Mesh> meshes[2];  // single and twin, each shared by all its wheels
    for (std::size_t i = 0; i < models.Children().size(); ++i) {
        SceneObject& model = *models.Children()[i];
        const bool twin = spec.axles[i / 2].twinTyres;
        std::shared_ptr<Mesh>& mesh = meshes[twin];
        if (!mesh) mesh = WheelMesh(spec, twin);

        SceneObject& wheel = model.AddChild("Wheel");
        if (model.LocalPosition().x < 0) wheel.SetLocalRotation(TurnAbout(kUp, 180));
        auto& visual = wheel.Add<MeshVisual>();
        visual.mesh = mesh;
        visual.materials = materials;
    }
}
