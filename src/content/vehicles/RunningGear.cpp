/*
 * Builds the visible chassis, suspension and drive of an off-roader from simple shapes and
 * registers the moving pieces with a ZELK_MechanicalVisualRig. Free functions make the meshes, and
 * Assembly places them: first the uprights at the wheels, then markers on whatever carries a
 * joint, then links that span from marker to marker. Everything is measured in the rest pose, so
 * wheels and wheel models must be in place before AddRunningGear is called. The fixed pieces show
 * in both levels of detail, the moving ones in the near level alone.
 */
#include "content/vehicles/RunningGear.h"

#include <cmath>
#include <numbers>

#include "content/materials/Materials.h"
#include "content/shape/MeshBuilder.h"
#include "content/vehicles/VehicleSpec.h"
#include "effects/particles/ZELK_ExhaustVibration.h"
#include "effects/rig/ZELK_MechanicalVisualRig.h"
#include "engine/core/SceneObject.h"
#include "engine/math/Rotation.h"
#include "engine/render/DetailLevels.h"
#include "engine/render/MeshVisual.h"
#include "engine/render/SkinVisual.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;
using content::MeshBuilder;

namespace {

// The parts of the meshes. They become colours of vertices, so that each piece is one draw.
enum Finish { kBlack, kSteel, kAlloy, kRed, kYellow };
// The entries follow the order of Finish, whose values number the parts of a mesh. A new finish
// needs its colour at the same place.
constexpr Color kColors[]{
    {0.2f, 0.2f, 0.22f, 1}, {0.45f, 0.46f, 0.48f, 1}, {0.78f, 0.78f, 0.8f, 1}, {0.8f, 0.13f, 0.07f, 1}, {0.95f, 0.7f, 0.06f, 1}};

// Places in metres, in the vehicle's frame: for the right side, and z from the axle that they belong to.
constexpr float kRail = 0.4f;
constexpr Vector3 kLowerPivot{0.3f, -0.26f, 0}, kUpperPivot{0.42f, -0.05f, 0}, kRackEnd{0.33f, -0.16f, 0.17f};
constexpr Vector3 kSpringTower{0.47f, 0.27f, -0.1f}, kSpringSeat{0.58f, -0.28f, -0.1f};
constexpr Vector3 kFrontDifferential{0.14f, -0.19f, 0};
constexpr Vector3 kLeafEye{0.52f, -0.14f, 0.6f}, kLeafSeat{0.52f, -0.27f, 0}, kShacklePivot{0.52f, 0.02f, -0.55f};
// Distance from the shackle's pivot down to the end of the leaf spring. At rest that end is at a
// height of 0.02 - 0.12 = -0.1 m.
constexpr float kShackle = 0.12f;
constexpr Vector3 kDamperTop{0.33f, 0.17f, 0.2f}, kDamperFoot{0.6f, -0.27f, 0.1f};
constexpr Vector3 kTransferCase{0, -0.2f, 0};  // z from the origin

std::shared_ptr<Mesh> InOneDraw(const MeshBuilder& shape) {
    std::vector<MeshBuilder::Look> looks;
    for (const Color& color : kColors) looks.push_back({.color = color});
    return shape.Finish(50, looks);
}

void Pipe(MeshBuilder& mesh, Finish finish, float radius, std::initializer_list<Vector3> line) { mesh.Tube(finish, line, radius); }

// The pieces that reach from one marker to another lie along z, from 0 to their length.

MeshBuilder Rod(Finish finish, float radius, float length) {
    MeshBuilder mesh;
    Pipe(mesh, finish, radius, {{}, kForward * length});
    // A joint at the start of the rod, a little thicker than the rod itself: for the tie rod's
    // radius of 0.012 it measures 0.049 m.
    mesh.Pebble(kBlack, {}, Vector3(2 * radius + 0.025f), 1);
    return mesh;
}

MeshBuilder Wishbone(float length) {
    MeshBuilder mesh;
    // One arm, which Mirror doubles: two feet 0.16 m to either side of the pivot that meet at the
    // outer joint. Chassis puts its brackets at the same 0.16 m, so change both together.
    Pipe(mesh, kRed, 0.019f, {{0.16f, 0, 0}, {0.12f, 0, 0.45f * length}, kForward * length});
    Pipe(mesh, kBlack, 0.03f, {{0.12f, 0, 0}, {0.2f, 0, 0}});
    mesh.Mirror();
    return mesh;
}

MeshBuilder Coil(float length) {
    constexpr int kTurns = 8, kStepsPerTurn = 10;
    constexpr float kRadius = 0.055f;  // m
    std::vector<Vector3> helix;
    for (int step = 0; step <= kTurns * kStepsPerTurn; ++step) {
        const float turns = static_cast<float>(step) / kStepsPerTurn, angle = 2 * std::numbers::pi_v<float> * turns;
        // The wire winds from 6 to 90 percent of the length. Between tower and seat, which are
        // 0.56 m apart at rest, that is from 0.03 to 0.5 m, with 0.06 m from turn to turn.
        helix.emplace_back(kRadius * std::cos(angle), kRadius * std::sin(angle), length * Mix(0.06f, 0.9f, turns / kTurns));
    }
    MeshBuilder mesh;
    mesh.Tube(kYellow, helix, 0.01f, 5);
    return mesh;
}

MeshBuilder LiveAxle(float length) {
    MeshBuilder mesh;
    Pipe(mesh, kSteel, 0.045f, {{}, kForward * length});
    mesh.Pebble(kSteel, kForward * (length / 2), {0.32f, 0.25f, 0.27f}, 0.9f);
    return mesh;
}

// A pack of leaves, each shorter than the one above, along the parabola through three points. Its blend shapes are the Lagrange
// polynomials of the second and the third point: whatever they do, it stays a parabola through all three.
std::shared_ptr<Mesh> LeafSpring(Vector3 eye, Vector3 center, Vector3 end) {
    constexpr int kLeaves = 4, kSteps = 10;
    constexpr float kHalfWidth = 0.035f, kThickness = 0.013f;  // m
    // The share is 1 at t = 0.5 and 0 at both ends, while endShare is 1 at t = 1 and 0 at the
    // other two points. The eye gets the rest: at t = 0.25 the shares are 0.75 for the center,
    // -0.125 for the end and 0.375 for the eye.
    const auto centerShare = [](float t) { return 4 * t * (1 - t); };
    const auto endShare = [](float t) { return t * (2 * t - 1); };

    MeshBuilder pack;
    for (int leaf = 0; leaf < kLeaves; ++leaf) {
        const auto point = [&](int column, int row) {
            // Five columns go around four corners: column 0 and column 4 both give corner 0, which
            // closes the leaf's cross-section.
            constexpr Vector2 kCorners[]{{-kHalfWidth, 0}, {-kHalfWidth, -kThickness}, {kHalfWidth, -kThickness}, {kHalfWidth, 0}};
            // Each leaf loses 0.11 at both ends against the one above. The top one covers t from 0
            // to 1, the fourth from 0.33 to 0.67.
            const float t = Mix(0.11f * leaf, 1 - 0.11f * leaf, static_cast<float>(row) / kSteps);
            const Vector3 across(kCorners[(4 - column) % 4] - Vector2(0, leaf * kThickness), 0);
            return eye + (center - eye) * centerShare(t) + (end - eye) * endShare(t) + across;
        };
        pack.Grid(4, kSteps, point, [](int, int) { return kRed; });
    }

    const std::shared_ptr<Mesh> mesh = InOneDraw(pack);
    // The first three shapes move the center along x, y and z, those after them the end. Names and
    // order come from the rig's own table, so a change there has to be matched here.
    for (int shape = 0; shape < std::ssize(ZELK_MechanicalVisualRig::LeafShapes); ++shape) {
        BlendShape::Frame metre;
        for (const Vector3& vertex : mesh->Positions()) {
            // Finished vertices no longer carry their t, so it is read back from z, which runs
            // almost evenly along the spring. The seat, at 0 between 0.6 and -0.55, gives 0.52 for
            // 0.5, where the center's share is still 0.998. Width and thickness lie in x and y and
            // do not disturb this.
            const float t = Fraction(eye.z, end.z, vertex.z);
            // The offset is for one metre of movement along a single axis; the other two
            // components stay 0.
            metre.offsets.emplace_back(0)[shape % 3] = shape < 3 ? centerShare(t) : endShare(t);
        }
        mesh->shapes.push_back({std::string(ZELK_MechanicalVisualRig::LeafShapes[shape]), {metre}});
    }
    return mesh;
}

// All that does not move: rails that rise over the axles, what the suspension hangs on, and the drive.
MeshBuilder Chassis(float frontZ, float rearZ) {
    const Vector3 front = kForward * frontZ, rear = kForward * rearZ;
    // Moves a place sideways onto the rail and keeps its z, so that a bracket runs straight across
    // from the rail to what it holds.
    const auto onRail = [](Vector3 place, float height) { return Vector3(kRail, height, place.z); };
    MeshBuilder mesh;
    Pipe(mesh, kBlack, 0.048f,
         {{kRail, -0.05f, frontZ + 0.62f},
          {kRail, -0.05f, frontZ - 0.35f},
          {kRail, -0.17f, frontZ - 0.65f},
          {kRail, -0.17f, rearZ + 0.7f},
          {kRail, 0.04f, rearZ + 0.3f},
          {kRail, 0.04f, rearZ - 0.66f}});
    // Cross members. Each is drawn from the middle to the right rail, and Mirror adds the other
    // half.
    for (const Vector3& end :
         {Vector3(kRail, -0.05f, frontZ + 0.58f), {kRail, -0.17f, 0.4f}, {kRail, -0.17f, -0.5f}, {kRail, 0.04f, rearZ - 0.62f}})
        Pipe(mesh, kBlack, 0.035f, {{0, end.y, end.z}, end});
    for (const float z : {-0.16f, 0.16f}) {
        const Vector3 pivot = front + kLowerPivot + kForward * z;
        Pipe(mesh, kBlack, 0.028f, {{0, pivot.y, pivot.z}, pivot, onRail(pivot, -0.05f)});
        Pipe(mesh, kBlack, 0.022f, {onRail(front + kSpringTower + kForward * z, -0.05f), front + kSpringTower});
    }
    // The pins end 0.05 m beyond the middle of the leaves, whose half width is 0.035 m, and so
    // show on the outside.
    Pipe(mesh, kBlack, 0.03f, {onRail(rear + kLeafEye, -0.12f), rear + kLeafEye + kRight * 0.05f});
    Pipe(mesh, kBlack, 0.025f, {onRail(rear + kShacklePivot, 0.04f), rear + kShacklePivot + kRight * 0.05f});
    // Multiplying by (0, 1, 1) moves the place to the middle of the vehicle, so that the two
    // mirrored halves meet as one bar between the dampers. The steering rack below does the same.
    Pipe(mesh, kBlack, 0.025f, {onRail(rear + kDamperTop, 0.04f), rear + kDamperTop, rear + kDamperTop * Vector3(0, 1, 1)});
    Pipe(mesh, kSteel, 0.024f, {front + kRackEnd * Vector3(0, 1, 1), front + kRackEnd});
    // Everything before this was modelled for the right side and is doubled here. What follows
    // lies in or near the middle and must stay after this call, or it would appear twice.
    mesh.Mirror();

    mesh.Box(kSteel, front + Vector3(0, 0.1f, 0), {0.38f, 0.36f, 0.62f}, 0.04f);  // engine, valve cover, radiator
    mesh.Box(kRed, front + Vector3(0, 0.32f, 0), {0.26f, 0.09f, 0.56f}, 0.03f);
    mesh.Box(kBlack, front + Vector3(0, 0.15f, 0.5f), {0.56f, 0.34f, 0.04f});
    for (const float y : {-0.03f, 0.33f}) mesh.Box(kAlloy, front + Vector3(0, y, 0.5f), {0.6f, 0.05f, 0.07f}, 0.015f);
    mesh.Pebble(kAlloy, front + Vector3(0, -0.06f, -0.52f), {0.32f, 0.3f, 0.7f}, 0.7f);  // gearbox
    Pipe(mesh, kAlloy, 0.07f, {front + Vector3(0, -0.12f, -0.7f), kTransferCase + kForward * 0.2f});
    mesh.Box(kAlloy, kTransferCase + kForward * 0.14f, {0.3f, 0.16f, 0.24f}, 0.04f);
    Pipe(mesh, kSteel, 0.025f, {kTransferCase + Vector3(-0.1f, -0.03f, 0.2f), front + kUp * (kFrontDifferential.y - 0.02f)});
    mesh.Pebble(kSteel, front + kUp * kFrontDifferential.y, {0.28f, 0.2f, 0.24f}, 0.8f);
    mesh.Box(kBlack, rear + Vector3(0, 0, -0.4f), {0.62f, 0.17f, 0.34f}, 0.05f);  // tank
    return mesh;
}

// The mouth is expected in the vehicle's frame, not as a height above the road. Four short pipes
// leave the engine and meet at one point, where the long pipe begins; it dips below the frame,
// rises over the rear axle and turns out to the mouth.
MeshBuilder ExhaustSystem(float frontZ, float rearZ, Vector3 mouth) {
    constexpr float kX = 0.25f;  // m, between propeller shaft and rail
    MeshBuilder mesh;
    for (const float z : {-0.21f, -0.07f, 0.07f, 0.21f})
        Pipe(mesh, kAlloy, 0.02f, {{0.18f, 0.2f, frontZ + z}, {0.27f, 0.17f, frontZ + z}, {kX, 0, frontZ - 0.3f}});
    Pipe(mesh, kAlloy, 0.03f,
         {{kX, 0, frontZ - 0.3f},
          {kX, -0.23f, frontZ - 0.65f},
          {kX, -0.23f, rearZ + 0.6f},
          {kX, 0.05f, rearZ + 0.2f},
          {kX, 0.05f, rearZ - 0.08f},
          {0.36f, mouth.y, rearZ - 0.3f},
          {0.38f, mouth.y, mouth.z + 0.3f},
          mouth + kForward * 0.15f,
          mouth});
    mesh.Pebble(kAlloy, {kX, -0.23f, -0.3f}, {0.19f, 0.13f, 0.6f}, 0.45f);  // silencer
    // A black disc, 2 mm deep and narrower than the pipe, makes its end look hollow.
    Pipe(mesh, kBlack, 0.023f, {mouth, mouth - kForward * 0.002f});
    return mesh;
}

// Hangs the pieces into the rig. The template stands at the world's origin, so places in the vehicle are places in the world.
class Assembly {
public:
    // Sets up two levels of detail, the near one first. AddVisual puts each piece into the first,
    // and AddFixed adds its own to the last as well, so this has to happen before any piece is
    // added.
    explicit Assembly(SceneObject& root) : rig(root.Add<ZELK_MechanicalVisualRig>()), gear(root.AddChild("Running Gear")) {
        constexpr float kSeenFrom = 0.3f;  // of the picture's height, for the whole chassis
        rig.visualRoot = &gear;
        gear.Add<DetailLevels>().levels = {{.height = kSeenFrom}, {}};
    }

    // These are seen from any distance, and cast shadows.
    SceneObject& AddFixed(const char* name, const MeshBuilder& shape) {
        MeshVisual& visual = AddPiece(name, {}, shape);
        // Must follow AddPiece, which switches shadows off.
        visual.castsShadow = true;
        gear.Get<DetailLevels>()->levels.back().visuals.emplace_back(&visual);
        return visual.Host();
    }

    // Joints on the upright follow the wheel, while markers on the gear stay with the body, and
    // each link spans one of each. The offsets are for the right side: the lower joint lies 0.07 m
    // inward of the hub, which is -0.07 on the right and 0.07 on the left.
    void AddFrontCorner(ZELK_WheelCollider& wheel) {
        const Corner at(wheel);
        SceneObject& upright = AddUpright(wheel, at.side);
        const auto joint = [&](Vector3 fromHub) -> SceneObject& { return Marker(upright, upright.Position() + at.Sided(fromHub)); };
        SceneObject& lowerArm = AddLink("Lower Wishbone", Marker(gear, at(kLowerPivot)), joint({-0.07f, -0.11f, 0}), Wishbone);
        AddLink("Upper Wishbone", Marker(gear, at(kUpperPivot)), joint({-0.08f, 0.12f, 0}), Wishbone);
        AddLink("Tie Rod", Marker(gear, at(kRackEnd)), joint({-0.14f, 0, 0.15f}), [](float length) { return Rod(kAlloy, 0.012f, length); });
        AddLink("Half Shaft", Marker(gear, at(kFrontDifferential)), joint({}), [](float length) { return Rod(kSteel, 0.022f, length); });

        // The spring's foot rides on the lower wishbone, not on the upright, so the arm has to
        // exist first.
        SceneObject &tower = Marker(gear, at(kSpringTower)), &seat = Marker(lowerArm, at(kSpringSeat));
        AddLink("Coil Spring", tower, seat, Coil);
        AddDamper(tower, seat);
    }

    // One beam spans both hubs, so that it tilts when a single wheel rises. Pinion, damper feet
    // and spring seats are markers on it and move along.
    void AddRearAxle(ZELK_WheelCollider& left, ZELK_WheelCollider& right) {
        SceneObject &leftHub = AddUpright(left, -1), &rightHub = AddUpright(right, 1);
        SceneObject& axle = AddLink("Live Axle", leftHub, rightHub, LiveAxle);
        SceneObject& pinion = Marker(axle, (leftHub.Position() + rightHub.Position()) / 2.0f + kForward * 0.14f);
        // The shaft starts at a marker on the gear and ends at the pinion, 0.14 m ahead of the
        // axle's middle.
        AddLink("Propeller Shaft", Marker(gear, kTransferCase), pinion, [](float length) { return Rod(kAlloy, 0.032f, length); });
        for (ZELK_WheelCollider* wheel : {&left, &right}) {
            const Corner at(*wheel);
            AddDamper(Marker(gear, at(kDamperTop)), Marker(axle, at(kDamperFoot)));
            AddLeafSpring(at(kLeafEye), Marker(axle, at(kLeafSeat)), AddShackle(*wheel, at(kShacklePivot)));
        }
    }

private:
    // Turns places of the right side and of any axle into those of one wheel.
    struct Corner {
        // The side is -1 or 1 by the sign of x. For a wheel at x = -0.8 and z = 1.3, the lower
        // pivot (0.3, -0.26, 0) becomes (-0.3, -0.26, 1.3).
        explicit Corner(const ZELK_WheelCollider& wheel)
            : side(std::copysign(1.0f, wheel.Host().Position().x)), z(wheel.Host().Position().z) {}
        // Mirrors without adding the axle's z, for offsets from a hub, whose own position already
        // contains it.
        Vector3 Sided(Vector3 place) const { return place * Vector3(side, 1, 1); }
        Vector3 operator()(Vector3 place) const { return Sided(place) + kForward * z; }
        float side, z;
    };

    // An empty child that remembers a place on its carrier. The position is in the world, so the
    // carrier must stand in its rest pose when this is called.
    static SceneObject& Marker(SceneObject& carrier, Vector3 position) {
        SceneObject& marker = carrier.AddChild("Marker");
        marker.SetPosition(position);
        return marker;
    }

    template <class Kind>
    Kind& AddVisual(const char* name, Vector3 position, std::shared_ptr<Mesh> mesh) {
        auto& visual = gear.AddChild(name).Add<Kind>();
        visual.Host().SetPosition(position);
        visual.mesh = std::move(mesh);
        visual.materials = {material};
        visual.castsShadow = false;
        // The level keeps a pointer to the visual, which belongs to its scene object.
        gear.Get<DetailLevels>()->levels.front().visuals.emplace_back(&visual);
        return visual;
    }

    MeshVisual& AddPiece(const char* name, Vector3 position, const MeshBuilder& shape) {
        return AddVisual<MeshVisual>(name, position, InOneDraw(shape));
    }

    // The shapes reach inward from the wheel's middle, hence the minus before each side. The last
    // box is the steering arm: it ends 0.08 + 0.085 = 0.165 m ahead of the hub, just past the tie
    // rod's joint at 0.15.
    SceneObject& AddUpright(ZELK_WheelCollider& wheel, float side) {
        MeshBuilder hub;
        Pipe(hub, kSteel, 0.075f, {{-0.06f * side, 0, 0}, {-0.16f * side, 0, 0}});
        hub.Box(kSteel, {-0.11f * side, 0, 0}, {0.05f, 0.28f, 0.08f}, 0.015f);
        hub.Box(kSteel, {-0.13f * side, 0, 0.08f}, {0.035f, 0.035f, 0.17f}, 0.01f);
        SceneObject& upright = AddPiece("Upright", wheel.wheelModel->Position(), hub).Host();
        rig.wheels.push_back({.wheel = &wheel, .upright = &upright});
        return upright;
    }

    // Builds the piece for the distance between the two markers at rest, turns its z axis towards
    // the end and registers it with the rig. The shape is a plain function pointer, so a lambda
    // passed here cannot capture anything.
    SceneObject& AddLink(const char* name, SceneObject& start, SceneObject& end, MeshBuilder (*shape)(float length),
                         bool fitLength = true) {
        const Vector3 span = end.Position() - start.Position();
        SceneObject& part = AddPiece(name, start.Position(), shape(glm::length(span))).Host();
        part.SetRotation(Facing(span));
        rig.links.push_back({.part = &part, .start = &start, .end = &end, .fitLength = fitLength});
        return part;
    }

    // Two parts of fixed length slide into each other, one from each end. They cover 0.6 and 0.7
    // of the length at rest, an overlap of 0.3, so no gap opens until the damper is 1.3 times as
    // long.
    void AddDamper(SceneObject& top, SceneObject& foot) {
        AddLink(
            "Damper", top, foot, [](float length) { return Rod(kAlloy, 0.03f, 0.6f * length); }, false);
        AddLink(
            "Damper Rod", foot, top, [](float length) { return Rod(kSteel, 0.013f, 0.7f * length); }, false);
    }

    // It swings back as the spring flattens. Returns its lower end.
    SceneObject& AddShackle(ZELK_WheelCollider& wheel, Vector3 pivot) {
        MeshBuilder plates;
        // The inner face of each plate is at 0.043 - 0.005 = 0.038 m, just outside the leaves'
        // half width of 0.035 m.
        plates.Box(kYellow, {0.043f, -kShackle / 2, 0}, {0.01f, kShackle + 0.05f, 0.05f}, 0.004f);
        plates.Mirror();
        SceneObject& shackle = AddPiece("Shackle", pivot, plates).Host();
        // At 170 degrees per metre, the limit of 35 degrees corresponds to 0.21 m.
        rig.levers.push_back({.part = &shackle, .wheel = &wheel, .localAxis = kRight, .degreesPerMeter = 170, .maximumAngle = 35});
        return Marker(shackle, pivot - kUp * kShackle);
    }

    // The mesh is built from places in the vehicle, so the piece itself stays at the origin. The
    // rest places given to the rig must be the ones the mesh was built from, as its blend shapes
    // are offsets from them.
    void AddLeafSpring(Vector3 eye, SceneObject& center, SceneObject& end) {
        constexpr float kFlex = 0.25f;  // m
        auto& leaf = AddVisual<SkinVisual>("Leaf Spring", {}, LeafSpring(eye, center.Position(), end.Position()));
        // Blend shapes carry vertices beyond the bounds of the mesh at rest. Without the extra
        // room the spring could be culled while it is still in view.
        leaf.localBounds = Bounds(leaf.mesh->bounds.Center(), leaf.mesh->bounds.Half() + kFlex);
        rig.leaves.push_back(
            {.renderer = &leaf, .center = &center, .end = &end, .restCenter = center.Position(), .restEnd = end.Position()});
    }

    ZELK_MechanicalVisualRig& rig;
    SceneObject& gear;
    // White, as the colours come from the vertices; all pieces of one vehicle share it.
    const std::shared_ptr<Material> material = content::Plain(Color(1), 0.45f, 0.25f);
};

}

void content::AddRunningGear(SceneObject& root, const VehicleSpec& spec) {
    std::vector<ZELK_WheelCollider*> wheels;  // left before right, front before rear
    // Inactive wheels are included, since the code below picks wheels by their place in the list.
    root.Each<ZELK_WheelCollider>([&](ZELK_WheelCollider& wheel) { wheels.push_back(&wheel); }, Inactive::Include);
    const float frontZ = spec.axles.front().z, rearZ = spec.axles.back().z;

    Assembly assembly(root);
    assembly.AddFixed("Chassis", Chassis(frontZ, rearZ));
    // Each exhaust gets its own system. The origin's height is taken off the mouth's: 0.35 m with
    // an origin at 0.6 m gives -0.25 m.
    for (const ExhaustSpec& exhaust : spec.exhausts)
        assembly.AddFixed("Exhaust System", ExhaustSystem(frontZ, rearZ, exhaust.mouth - kUp * spec.originHeight))
            .Add<ZELK_ExhaustVibration>();
    // With fewer than two wheels, at() throws instead of reading past the end.
    assembly.AddFrontCorner(*wheels.at(0));
    assembly.AddFrontCorner(*wheels.at(1));
    // The last two wheels form the rear axle, so with six wheels the middle pair gets no
    // suspension.
    if (wheels.size() > 2) assembly.AddRearAxle(*wheels.end()[-2], *wheels.back());
}
