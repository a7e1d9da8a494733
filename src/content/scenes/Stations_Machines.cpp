// Hammer, press and shredder: a frame that stands, and a body on a joint.
#include "challenges/demo/CrashMachines.h"
#include "content/scenery/Course.h"
#include "content/scenes/Stations.h"
#include "content/settings/Grounds.h"
#include "content/settings/Layers.h"
#include "engine/core/SceneObject.h"
#include "engine/math/Rotation.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/Joint.h"
#include "engine/physics/RigidBody.h"

using namespace engine;
using content::Course;
using Motion = Joint::Motion;

namespace {

// The moving part of a machine. Its origin is its hinge point, and all its motions are locked until one is set free.
class Mover {
public:
    // A machine is made in this order: construct at the hinge, add shapes in the hinge's frame,
    // free one motion of the joint, then call Finish.
    Mover(SceneObject& scene, std::string name, Vector3 hinge, Vector3 forward, float mass)
        : object(scene.AddChild(std::move(name))), body(object.Add<RigidBody>()), joint(object.Add<Joint>()) {
        object.SetPosition(hinge);
        object.SetRotation(Facing(forward));
        body.mass = mass;
        body.interpolated = true;
        // The hammer and the shredder release `angularX`, the press releases `y`. What stays
        // locked holds the body in its frame against the blows of cars.
        joint.x = joint.y = joint.z = joint.angularX = joint.angularY = joint.angularZ = Motion::Locked;
        look.StandAt({});
    }

    // Draws a box and gives it a collider of the same shape. Parts added through `look` directly
    // get no collider, so cars pass through them.
    void Block(Vector3 center, Vector3 size, Color color, Quaternion turn = {}) {
        // The turn is about the hinge and also carries `center` round it, just as the child's
        // rotation does for the collider. It stays set for later calls on `look`, so draw unturned
        // parts before a turned Block.
        look.StandAt({}, turn);
        look.Box(center, size, color);
        auto& box = object.AddChild("Block").Add<BoxCollider>();
        box.Host().SetLocalRotation(turn);
        box.Host().layer = content::kPropLayer;  // else the chase camera flees from it into the car
        box.center = center;
        box.size = size;
        box.material = content::HullMaterial();
    }

    // Call it once, after the last shape, as it hands the collected look over to the object. The
    // machine is returned for its own settings.
    template <class Machine>
    Machine& Finish() {
        look.Finish(object);
        auto& machine = object.Add<Machine>();
        machine.hingePoint = &object.AddChild("Hinge Point");
        return machine;
    }

    // Keep this above `body` and `joint`: members are initialized in the order of their
    // declaration, and those two are added to this object.
    SceneObject& object;
    RigidBody& body;
    Joint& joint;
    content::StaticBatch look;
};

// A pendulum across the lane, pushed at its own frequency.
void AddHammer(SceneObject& scene, Course& course, Vector3 ground, Vector3 forward) {
    // The block hangs 5.9 m below the hinge and is 1.3 m high, so its lower face passes 7 - 5.9 -
    // 0.65 = 0.45 m above the ground.
    constexpr float kHinge = 7, kArm = 5.9f, kSpan = 15;  // m
    course.At(ground, forward).Field({kSpan, 3}, Course::kRed).HazardEdges({7, 16});
    // The gates stand 1.2 m before and behind the plane of the swing. The head reaches 0.8 m from
    // that plane and the axle 1.1 m, so both move freely between them.
    course.At(ground - forward * 1.2f, forward).Gate(kSpan, kHinge - 0.6f, "Hammer", Course::kYellow);
    course.At(ground + forward * 1.2f, -forward).Gate(kSpan, kHinge - 0.6f, "Hammer", Course::kYellow);

    Mover mover(scene, "Hammer", ground + kUp * kHinge, forward, 3000);
    mover.Block({0, -kArm, 0}, {2.2f, 1.3f, 1.5f}, Course::kBlack);
    mover.look.Box({0, -kArm, 0}, {1.3f, 1.4f, 1.6f}, Course::kRed);
    mover.look.Box({0, -kArm / 2, 0}, {0.3f, kArm, 0.3f}, Course::kSteel);
    mover.look.Box({}, {0.5f, 0.5f, 2.2f}, Course::kBlack);
    mover.body.linearDamping = 0.3f;
    // Turning about the lane's direction swings the head across the lane. At the limit of 75
    // degrees its middle is 5.9 * sin 75 = 5.7 m to the side, within the half span of 7.5 m.
    mover.joint.axis = kForward;
    mover.joint.angularX = Motion::Limited;
    mover.joint.lowX = -75;
    mover.joint.highX = 75;
    auto& hammer = mover.Finish<ZELK_CrashHammer>();
    hammer.torque = kRight;
    hammer.length = 2.4f;
    // Depends on `kArm`: a pendulum of 5.9 m swings at about 1.29 rad/s in small arcs, and slower
    // in wide ones.
    hammer.speed = 1.22f;
}

void AddPress(SceneObject& scene, Course& course, Vector3 ground, Vector3 forward) {
    constexpr Vector3 kRam{4.4f, 1, 5};                             // m
    constexpr float kLowest = 0.95f, kStroke = 2.6f, kHead = 5.2f;  // m; of its lower face, and of the frame
    course.At(ground, forward).Field({kRam.x, kRam.z}, Course::kRed).HazardEdges({7, 16});
    course.batch.Box({0, kHead + 2, 0}, {2, 3, 2}, Course::kBlack);
    course.batch.Box({0, kHead + 0.5f, 0}, {6.6f, 0.8f, kRam.z + 1}, Course::kYellow);
    for (const Vector3& way : {forward, -forward})
        course.At(ground - way * (kRam.z / 2 + 0.5f), way).Gate(6, kHead, "Press", Course::kYellow);

    // The hinge lies in the middle of the stroke, because the joint's limit counts both ways from
    // it. Here that is 0.95 + 1.3 + 0.5 = 2.75 m, and the ram's lower face moves between 0.95 and
    // 3.55 m.
    Mover mover(scene, "Press", ground + kUp * (kLowest + kStroke / 2 + kRam.y / 2), forward, 4000);
    mover.Block({}, kRam, Course::kSteel);
    mover.look.Box({}, {kRam.x + 0.1f, 0.5f, kRam.z + 0.1f}, Course::kRed);
    // Long enough for the lowest position: its top is then at 5.45 m, still above the yoke's
    // underside at 5.3 m, so no gap opens.
    mover.look.Box({0, 2, 0}, {1, 4, 1}, Course::kSteel);
    // Otherwise the ram's weight would pull it to the lower limit, against the drive.
    mover.body.useGravity = false;
    mover.joint.y = Motion::Limited;
    mover.joint.linearLimit = kStroke / 2;
    auto& press = mover.Finish<ZELK_CrashPress>();
    press.length = 12;
    press.speed = 0.9f;
}

// Two upright drums, whose teeth leave less room than a car needs and pull it through.
void AddShredder(SceneObject& scene, Course& course, Vector3 ground, Vector3 forward) {
    constexpr float kReach = 1.3f, kGap = 1.6f, kHeight = 2.4f;  // m
    constexpr int kTeeth = 4;                                    // bars through the drum
    constexpr Vector2 kDrum[]{{0, 1.3f}, {0.8f, 1.3f}, {0.8f, 1.25f}, {0.8f, -1.3f}};
    course.At(ground, forward).Field({7, 3}, Course::kRed).HazardEdges({7, 16}).Gate(8, 4.6f, "Shredder", Course::kYellow);
    for (const float side : {-1.0f, 1.0f}) {
        // The drum's middle is 1.3 + 0.8 = 2.1 m from the lane's. Teeth that reach 1.3 m leave 1.6
        // m between the two drums.
        const float x = side * (kReach + kGap / 2);
        course.batch.Box({x, 3.6f, 0}, {0.3f, 2.2f, 0.3f}, Course::kSteel);
        Mover mover(scene, side < 0 ? "Shredder, left" : "Shredder, right", ground + Facing(forward) * Vector3(x, kHeight / 2 + 0.2f, 0),
                    forward, 3000);
        // Drawn without a collider; cars touch the bars below.
        mover.look.Round(kDrum, 12, Course::kBlack, Course::kBlack);
        for (int i = 0; i < kTeeth; ++i) {
            const float share = static_cast<float>(i) / kTeeth;
            // A bar goes right through the axis and makes two teeth, so half a turn shared by four
            // is enough: 0, 45, 90 and 135 degrees. Each sits 0.6 m higher than the one before,
            // which winds them round the drum.
            mover.Block({0, (share - 0.38f) * kHeight, 0}, {2 * kReach, 0.45f, 0.35f}, i % 2 ? Course::kSteel : Course::kRed,
                        TurnAbout(kUp, 180 * share));
        }
        mover.body.useGravity = false;
        mover.joint.axis = kUp;
        mover.joint.secondaryAxis = kForward;
        mover.joint.angularX = Motion::Free;
        auto& shredder = mover.Finish<ZELK_CrashShredder>();
        // The drums turn against each other, so that their inner sides move the same way along the
        // lane.
        shredder.direction = kUp * side;
        shredder.force = 15;
    }
}

}

void content::AddCrashMachines(SceneObject& scene, Vector3 ground, Vector3 forward) {
    const Vector3 step = Facing(forward) * kRight * kMachineSpacing;
    // Shared by the three machines. Each sets its own frame with `At` before drawing, and Finish
    // comes once, after the last.
    Course course(scene);
    AddHammer(scene, course, ground - step, forward);
    AddPress(scene, course, ground, forward);
    AddShredder(scene, course, ground + step, forward);
    course.Finish();
}
