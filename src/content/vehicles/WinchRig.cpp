// The working parts of the recovery truck. Places are metres in its frame.
#include "content/vehicles/WinchRig.h"

#include "challenges/winch_recovery/WinchRecoveryEquipment.h"
#include "content/materials/Materials.h"
#include "content/shape/MeshBuilder.h"
#include "content/sound/LoopSounds.h"
#include "content/vehicles/VehicleLooks.h"
#include "engine/math/Rotation.h"
#include "engine/render/DetailLevels.h"
#include "engine/render/LineVisual.h"
#include "engine/render/Mesh.h"
#include "engine/render/MeshVisual.h"

using namespace engine;
using content::MeshBuilder;
using Equipment = QuorvanGames::Wendmoor::WinchRecovery::WinchRecoveryEquipment;

namespace {

constexpr Color kBlack{0.04f, 0.04f, 0.045f, 1}, kSteel{0.7f, 0.72f, 0.74f, 1}, kRed{0.7f, 0.06f, 0.04f, 1}, kRope{0.16f, 0.16f, 0.17f, 1};
constexpr Vector3 kBasePin{0, 0.62f, -1.45f}, kBoomPin{0, 1.39f, -2.61f}, kCableExit{0, 2.2f, -4.4f};
// A half turn about the vertical, so local +Z of the boom hinge, the underlift and the drum points
// to the rear of the truck.
const Quaternion kBackward = Facing(-kForward);  // hinges face the rear, so that a negative angle lifts

// Position and rotation are given in the truck's frame, not the parent's, so places on the turning
// hinge can use the same constants as places on the body.
SceneObject& AddPose(SceneObject& parent, std::string name, Vector3 position, Quaternion rotation = {}) {
    SceneObject& pose = parent.AddChild(std::move(name));
    pose.SetPosition(position);
    pose.SetRotation(rotation);
    return pose;
}

// With the near body only.
MeshVisual& Show(SceneObject& object, std::shared_ptr<Mesh> mesh, Color color) {
    auto& visual = object.Add<MeshVisual>();
    visual.mesh = std::move(mesh);
    visual.materials = {content::Plain(color, 0.4f, 0.5f)};
    // The object must already hang below a DetailLevels that has at least one level, because the
    // first level is taken without a test.
    object.FindAbove<DetailLevels>()->levels.front().visuals.emplace_back(&visual);
    return visual;
}

// The ram's local -X axis runs from one pin towards the other, but the tube is 1.05 m long
// whatever their distance. The barrel and the rod start at opposite pins, here about 1.39 m apart,
// so they overlap by about 0.71 m. Beyond 2.1 m a gap would show between them.
SceneObject& AddRam(SceneObject& parent, std::string name, Vector3 from, Vector3 to, float radius, Color color) {
    constexpr float kLength = 1.05f;
    SceneObject& ram = AddPose(parent, std::move(name), from, TurnFromTo(-kRight, to - from));
    MeshBuilder mesh;
    mesh.Tube(0, std::array{Vector3(), -kRight * kLength}, radius, 12);
    Show(ram, mesh.Finish(), color);
    return ram;
}

// The hinge takes the arm's own place before the arm is hung on it, so turning the hinge swings
// the arm about that point. Boom pin, rod, cable exit and guide go with the hinge, while base pin
// and barrel stay with the body.
void AddBoom(Equipment& rig, SceneObject& body, SceneObject& arm) {
    SceneObject& hinge = AddPose(body, "Boom Hinge", arm.Position(), kBackward);
    arm.SetParent(&hinge);
    rig.boom = &hinge;
    rig.basePin = &AddPose(body, "Base Pin", kBasePin);
    rig.boomPin = &AddPose(hinge, "Boom Pin", kBoomPin);
    rig.barrel = &AddRam(body, "Barrel", kBasePin, kBoomPin, 0.1f, kBlack);
    rig.rod = &AddRam(hinge, "Rod", kBoomPin, kBasePin, 0.055f, kSteel);
    rig.boomCableExit = &AddPose(hinge, "Cable Exit", kCableExit);
    rig.boomCableGuide = &AddPose(hinge, "Cable Guide", {0, 1.88f, -2.1f});
    MeshBuilder post;
    post.Box(0, {0, -0.13f, 0}, {0.14f, 0.4f, 0.2f}, 0.04f);
    Show(*rig.boomCableGuide, post.Finish(), kBlack);
}

// The beam starts at the hinge and reaches 0.9 m to the rear, with a crossbar near its end and two
// forks whose tips lie 1.17 m from the hinge, at about z = -4.67.
void AddUnderlift(Equipment& rig, SceneObject& body) {
    rig.underlift = &AddPose(body, "Underlift", {0, -0.1f, -3.5f}, kBackward);
    MeshBuilder mesh;
    mesh.Box(0, {0, 0, 0.45f}, {0.24f, 0.14f, 0.9f}, 0.02f);
    mesh.Box(0, {0, 0, 0.85f}, {1.5f, 0.12f, 0.14f}, 0.02f);
    for (const float x : {-0.7f, 0.7f}) mesh.Box(0, {x, 0, 1.02f}, {0.08f, 0.08f, 0.3f}, 0.02f);
    Show(*rig.underlift, mesh.Finish(), kRed);
}

// Ribs on its cheeks show that it turns.
void AddDrum(Equipment& rig, SceneObject& body) {
    rig.drum = &AddPose(body, "Drum", {0, 1.62f, -0.25f}, kBackward);
    MeshBuilder mesh;
    mesh.Tube(0, std::array{-0.4f * kRight, 0.4f * kRight}, Equipment::DrumRadius, 16);
    for (const float x : {-0.4f, 0.4f}) {
        mesh.Tube(0, std::array{x * kRight, 1.1f * x * kRight}, 0.32f, 16);
        // The rib's centre is at 0.46 m and it is 0.06 m thick, so it begins just inside the
        // cheek, which ends at 0.44 m, and stands out 0.05 m.
        mesh.Box(0, 1.15f * x * kRight, {0.06f, 0.6f, 0.08f});
    }
    Show(*rig.drum, mesh.Finish(), kRope);
}

void AddCableAndHook(Equipment& rig, SceneObject& body) {
    SceneObject& cable = body.AddChild("Cable");
    rig.cable = &cable.Add<LineVisual>();
    rig.cable->SetEnabled(false);
    // The mesh is empty, so this visual draws nothing until the mesh is given a shape.
    rig.cableMesh = &Show(cable, std::make_shared<Mesh>(), kRope);

    constexpr Vector3 kHook[]{{0, 0, 0.1f}, {0, 0.07f, 0.02f}, {0, 0.08f, -0.06f}, {0, 0, -0.12f}, {0, -0.08f, -0.07f}, {0, -0.09f, 0.01f}};
    MeshBuilder mesh;
    mesh.Tube(0, kHook, 0.03f);
    mesh.Pebble(0, {0, 0, 0.17f}, {0.16f, 0.16f, 0.2f}, 0.8f);
    // Local +Z points up here, which puts the weight above the hook's curve. The pose is a child
    // of the boom, 0.55 m below the cable exit, so it follows the boom as it turns.
    SceneObject& parked = AddPose(*rig.boom, "Parked Hook", kCableExit - 0.55f * kUp, Facing(kUp, kForward));
    rig.cableHook = &Show(parked.AddChild("Hook"), mesh.Finish(), kRed);
}

}

// AddBoom has to come before AddCableAndHook, which hangs the parked hook on rig.boom. Both
// looks.body and looks.boom must be set, as they are dereferenced at once.
void content::AddWinchRig(SceneObject& root, const VehicleLooks& looks) {
    auto& rig = root.Add<Equipment>();
    AddBoom(rig, *looks.body, *looks.boom);
    AddUnderlift(rig, *looks.body);
    AddDrum(rig, *looks.body);
    AddCableAndHook(rig, *looks.body);
    rig.CableStart = &AddPose(root, "Cable Start", {0, 0.1f, -4.1f});
    rig.hydraulicLoop = MakeHydraulicPump();
    rig.winchLoop = MakeWinchMotor();
}
