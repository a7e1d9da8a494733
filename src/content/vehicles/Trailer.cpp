/*
 * Assembles a two-axle box trailer as a template, with its body, colliders, sprung wheels, prop
 * and rear lamps. BuildTrailer sets up the controller first, because the wheels take their springs
 * from its mass and are entered in its list. Heights are mostly written from the road and lowered
 * by kTrailerHeight, which turns them into places in the trailer's frame.
 */
#include "content/vehicles/Trailer.h"

#include <string>

#include "content/effects/Lamps.h"
#include "content/materials/Materials.h"
#include "content/settings/Grounds.h"
#include "content/settings/Layers.h"
#include "content/shape/MeshBuilder.h"
#include "content/shape/WheelMesh.h"
#include "content/vehicles/VehicleBuilder.h"
#include "effects/lights/ZELK_LightBox.h"
#include "effects/particles/ZELK_FakeShadow.h"
#include "engine/core/World.h"
#include "engine/math/Rotation.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/Gravity.h"
#include "engine/physics/RigidBody.h"
#include "engine/physics/SimpleWheel.h"
#include "engine/render/MeshVisual.h"
#include "vehicle/trailer/ZELK_TrailerAttacher.h"
#include "vehicle/trailer/ZELK_TrailerController.h"

using namespace engine;
using content::kTrailerHeight;

namespace {

constexpr float kRadius = 0.3f, kWidth = 0.2f;      // m, of the wheels
constexpr float kHalfTrack = 0.8f;                  // m
constexpr float kAxles[]{0.14f, -0.54f};            // m before the origin; the load lies between them, so that it stands alone
// The difference of 0.1 m is what the springs have left for bumps.
constexpr float kTravel = 0.18f, kPressed = 0.08f;  // m, of the springs: in all, and by the trailer's weight

// The values number the parts of the body's mesh, and the materials in AddBody stand in the same
// order.
enum Part { kBed, kFrame, kBoards, kLampHousings, kReflectors, kPartCount };

std::shared_ptr<Mesh> BuildBodyMesh() {
    content::MeshBuilder mesh;
    const auto box = [&](Part part, Vector3 center, Vector3 size, float bevel = 0.01f, float yaw = 0) {  // heights from the road
        content::MeshBuilder piece;
        // The piece is built around the origin and turned before it is moved, so yaw turns it
        // about its own middle.
        piece.Box(part, {}, size, bevel);
        piece.Move(TurnAbout(kUp, yaw), center - Vector3(0, kTrailerHeight, 0));
        mesh.Add(piece);
    };
    box(kBoards, {0, 0.55f, -0.2f}, {1.36f, 0.04f, 2.6f});  // floor
    box(kBed, {0, 0.76f, 1.08f}, {1.36f, 0.42f, 0.04f});
    box(kBed, {0, 0.76f, -1.48f}, {1.36f, 0.42f, 0.04f});
    for (const float side : {-1.0f, 1.0f}) {
        box(kBed, {0.68f * side, 0.76f, -0.2f}, {0.04f, 0.42f, 2.6f});
        box(kFrame, {0.705f * side, 0.96f, -0.2f}, {0.05f, 0.05f, 2.64f});
        for (const float z : {1.06f, 0.2f, -0.6f, -1.46f}) box(kFrame, {0.71f * side, 0.75f, z}, {0.04f, 0.46f, 0.06f});
        box(kFrame, {0.5f * side, 0.49f, -0.2f}, {0.07f, 0.1f, 2.5f});
        // The turn of 20 degrees brings the two beams together in front. Half of 1.4 m shifts each
        // end sideways by 0.7 * sin(20) = 0.24 m, so a beam runs from x = 0.5, at the frame, to
        // 0.02 at the coupling.
        box(kFrame, {0.26f * side, 0.55f, 1.7f}, {0.06f, 0.08f, 1.4f}, 0.01f, -20 * side);  // drawbar
        box(kFrame, {0.8f * side, 0.67f, -0.2f}, {0.24f, 0.03f, 1.36f});                    // mudguards
        for (const float end : {-1.0f, 1.0f}) box(kFrame, {0.8f * side, 0.6f, -0.2f + 0.69f * end}, {0.24f, 0.16f, 0.03f});
        box(kLampHousings, {0.5f * side, 0.47f, -1.5f}, {0.4f, 0.13f, 0.05f});
        box(kReflectors, {0.71f * side, 0.5f, 0.85f}, {0.02f, 0.05f, 0.1f}, 0.004f);
    }
    box(kFrame, {0, 0.47f, -1.48f}, {1.36f, 0.1f, 0.05f});
    box(kFrame, {0, 0.6f, 2.42f}, {0.09f, 0.09f, 0.24f}, 0.03f);  // coupling
    return mesh.Finish();
}

void AddBody(SceneObject& root) {
    // The drawbar ends before the coupling, so that a vehicle can come close enough.
    for (const auto& [center, size] :
         {std::pair{Vector3(0, 0.12f, -0.2f), Vector3(1.44f, 0.5f, 2.64f)}, {Vector3(0, -0.05f, 1.65f), Vector3(0.3f, 0.1f, 1.2f)}}) {
        // The second box ends at z = 1.65 + 0.6 = 2.25, while the coupling's mesh begins at 2.42 -
        // 0.12 = 2.3.
        auto& box = root.Add<BoxCollider>();
        box.center = center;
        box.size = size;
        box.material = content::HullMaterial();
    }

    auto& visual = root.AddChild("Body").Add<MeshVisual>();
    visual.mesh = BuildBodyMesh();
    // One material for each Part, in the order of the enum.
    visual.materials = {content::Paint({0.3f, 0.32f, 0.34f, 1}), content::Plain({0.5f, 0.52f, 0.54f, 1}, 0.45f, 0.8f),
                        content::Plain({0.3f, 0.2f, 0.12f, 1}, 0.85f), content::Plain({0.03f, 0.03f, 0.03f, 1}, 0.6f),
                        content::Lens({0.9f, 0.4f, 0.04f, 1})};
}

// A row of lenses on each side, from the outside in. They shine with those of the vehicle that tows it.
void AddRearLamps(SceneObject& root) {
    using content::Lamp;
    constexpr Color kAmber{0.9f, 0.4f, 0.04f, 1}, kRed{0.6f, 0.03f, 0.02f, 1}, kClear{0.7f, 0.7f, 0.7f, 1};
    constexpr float kPitch = 0.092f;  // m from lens to lens
    auto& visual = root.AddChild("Lights").Add<MeshVisual>();
    visual.Host().Add<ZELK_LightBox>();
    visual.castsShadow = false;
    content::MeshBuilder mesh;
    std::vector<content::VehicleLooks::Lens> lenses;
    for (const auto& [side, indicator] : {std::pair{-1.0f, Lamp::IndicatorLeft}, {1.0f, Lamp::IndicatorRight}}) {
        // The lenses are centred at 0.638, 0.546, 0.454 and 0.362 m, within the housing that
        // covers 0.3 to 0.7. They stand out 15 mm behind its rear face at -1.525.
        Vector3 place{0.638f * side, 0.47f - kTrailerHeight, -1.53f};
        for (const auto& [lamp, color] : {std::pair{indicator, kAmber}, {Lamp::Brake, kRed}, {Lamp::Tail, kRed}, {Lamp::Reverse, kClear}}) {
            // The slot counts on over both sides. It numbers the part of the mesh, the material
            // and the lens alike, so the three must be added together; each lens has a slot to
            // itself and can shine alone.
            const int slot = static_cast<int>(lenses.size());
            mesh.Box(slot, place, {0.084f, 0.1f, 0.02f}, 0.006f);
            visual.materials.push_back(content::Lens(color));
            lenses.push_back({.lamp = lamp, .position = place, .visual = &visual, .slot = slot});
            place.x -= kPitch * side;
        }
    }
    visual.mesh = mesh.Finish();
    content::AddLamps(visual.Host(), lenses);
}

void AddWheels(ZELK_TrailerController& trailer) {
    // Both children must exist by now, as nothing here creates them.
    SceneObject &models = *trailer.Host().FindChild("Wheel Models"), &hubs = *trailer.Host().FindChild("Wheel Colliders");
    const auto mesh = content::BuildWheelMesh({.radius = kRadius, .width = kWidth, .spokes = 0});
    const std::vector<std::shared_ptr<Material>> materials = content::WheelMaterials(kRadius, kWidth);
    // An equal share of the weight for each of the four wheels. With 400 kg that is about 981 N,
    // so a spring that gives way by 0.08 m needs about 12260 N/m.
    const float load = trailer.Rigid()->mass * kStandardGravity / (2 * std::size(kAxles));  // N
    for (const float z : kAxles)
        for (const float side : {-1.0f, 1.0f}) {
            const std::string name = std::string(z == kAxles[0] ? "F" : "R") + (side < 0 ? "L" : "R");
            auto& wheel = hubs.AddChild(name).Add<SimpleWheel>();
            // The collider sits at the upper end of the travel, 0.3 + 0.18 - 0.08 = 0.4 m above
            // the road. Unloaded, the wheel's middle hangs at 0.22 m; the weight presses it up to
            // 0.3, its radius, so that it just stands on the road.
            wheel.Host().SetLocalPosition({side * kHalfTrack, kRadius + kTravel - kPressed - kTrailerHeight, z});
            wheel.radius = kRadius;
            wheel.travel = kTravel;
            wheel.spring = load / kPressed;
            // The factor is a time in seconds and has nothing to do with kPressed, although the
            // numbers agree.
            wheel.damper = 0.08f * wheel.spring;

            SceneObject& model = models.AddChild(name);
            model.SetLocalPosition({side * kHalfTrack, kRadius - kTrailerHeight, z});
            auto& visual = model.AddChild("Wheel").Add<MeshVisual>();
            // The shared mesh is turned around on the left so that its outer face looks outward.
            // The turn is on a child, which leaves the model that the trailer gets unturned.
            if (side < 0) visual.Host().SetLocalRotation(TurnAbout(kUp, 180));
            visual.mesh = mesh;
            visual.materials = materials;
            trailer.trailerWheels.push_back({.wheelCollider = &wheel, .wheelModel = &model});
        }
    models.Add<ZELK_FakeShadow>().lengthScale = 2;  // the wheels stand below the middle of the bed, which is twice as long
}

// A prop below the drawbar. It ends just above the road: only a trailer that is pushed down in front stands on it.
void AddLegs(ZELK_TrailerController& trailer) {
    SceneObject& legs = trailer.Host().AddChild("Legs");
    trailer.legs = &legs;
    auto& box = legs.Add<BoxCollider>();
    // The box reaches from 0.03 to 0.53 m above the road. The foot plate of the mesh ends at the
    // same 0.03 m.
    box.center = {0, 0.03f + 0.25f - kTrailerHeight, 1.9f};
    box.size = {0.1f, 0.5f, 0.1f};

    content::MeshBuilder mesh;
    mesh.Box(0, box.center, {0.05f, 0.5f, 0.05f}, 0.01f);
    mesh.Box(0, {0, 0.04f - kTrailerHeight, 1.9f}, {0.16f, 0.02f, 0.16f});
    auto& visual = legs.Add<MeshVisual>();
    visual.mesh = mesh.Finish();
    visual.materials = {content::Plain({0.5f, 0.52f, 0.54f, 1}, 0.45f, 0.8f)};
}

}

// The order matters: SetUpForAuthoring comes before the code that uses the attacher, the center of
// mass and the rigid body, and AddWheels needs the mass.
ZELK_TrailerController& content::BuildTrailer() {
    SceneObject& root = World::CreateTemplate("Trailer");
    root.layer = kVehicleLayer;
    AddBody(root);
    root.Add<Joint>();
    auto& trailer = root.Add<ZELK_TrailerController>();
    trailer.SetUpForAuthoring();
    trailer.attacher->Host().SetLocalScale(Vector3(1));
    // At z = -0.15 the center of mass lies between the axles at 0.14 and -0.54, slightly ahead of
    // their middle, so the front axle carries 0.39 / 0.68 = 57 percent. The rigid body is given
    // the same place, to keep the two in step.
    trailer.COM->SetLocalPosition({0, -0.05f, -0.15f});
    trailer.Rigid()->SetCenterOfMass(trailer.COM->LocalPosition());
    trailer.maxAngle = 68;  // where its bed would touch the vehicle
    AddWheels(trailer);
    AddLegs(trailer);
    AddRearLamps(root);
    // Comes last, when all visuals are in place.
    MakeCheapToDraw(root);
    return trailer;
}
