// What moves in the cabin: steering wheel, needles, gear lever, and the figure that works them.

#include <cmath>

#include "content/materials/Materials.h"
#include "content/shape/Cockpit.h"
#include "content/shape/Figure.h"
#include "content/shape/Interior.h"
#include "content/vehicles/VehicleBuilder.h"
#include "content/vehicles/VehicleLooks.h"
#include "content/vehicles/VehicleSpec.h"
#include "effects/rig/ZELK_SeatedDriver.h"
#include "effects/rig/ZELK_Visual_Dashboard.h"
#include "engine/math/Rotation.h"
#include "engine/render/DetailLevels.h"
#include "engine/render/MeshVisual.h"
#include "engine/render/SkinVisual.h"
#include "vehicle/car/ZELK_OtherAddons.h"
#include "vehicle/drivetrain/ZELK_Gearbox.h"

using namespace content;
using namespace engine;

namespace {

constexpr Vector3 kSeatMount{0, -0.82f, -0.15f};  // m from the eyes
constexpr float kGripAngle = 64;                  // degrees from the top of the wheel: ten to two
constexpr float kInstrumentsSeenFrom = 0.05f;     // of the picture's height: about 8 m

// Its numerals reach the first one beyond the highest value.
cockpit::Scale ScaleUpTo(float highest, int step, float redFrom = kNoLimit) {
    // The division is cut to a whole number before 1 is added: 230 in steps of 40 gives 5 + 1 = 6,
    // a scale up to 240. An exact multiple still gets one more, so 240 leads to 280 and the needle
    // never reaches the end of the scale at the highest value.
    return {step, static_cast<int>(highest / static_cast<float>(step)) + 1, redFrom};
}

SceneObject& AddAt(SceneObject& parent, std::string name, Vector3 position, Quaternion rotation = {}) {
    SceneObject& object = parent.AddChild(std::move(name));
    object.SetLocalPosition(position);
    object.SetLocalRotation(rotation);
    return object;
}

// The wrist of a hand that is turned so, and closed round that place.
SceneObject& AddGrip(SceneObject& parent, std::string name, Vector3 held, Quaternion hand) {
    // kGrasp is where the hand holds, seen from the wrist. Turned with the hand and taken off the
    // held place, it gives the wrist: if it were 0.1 m straight ahead, an unturned hand would have
    // its wrist 0.1 m behind the thing it holds.
    return AddAt(parent, std::move(name), held - hand * figure::kGrasp, hand);
}

// The back of the hand faces outward, and the fingers point a little outward and up, as the forearm does.
SceneObject& AddWheelGrip(SceneObject& wheel, std::string name, float side) {
    // side is -1 for left and 1 for right, and mirrors both this turn and the outward tilt below.
    // At 64 degrees the hand holds the rim 0.90 of the radius to the side and 0.44 above the hub.
    const Quaternion round = TurnAbout(-kForward, side * kGripAngle);
    return AddGrip(wheel, std::move(name), round * kUp * cockpit::kWheelRadius, round * FromEuler({-28, -side * 12, 0}));
}

// Hangs the moving parts of the cabin on one object at the driver's eyes and ties them to the
// dashboard and driver components that move them. What it shows goes into one of two lists: near
// is the first detail level of the body itself, and close becomes a level of the cockpit's own.
class CockpitFitter {
public:
    // The body needs a DetailLevels with at least one level, and the root its ZELK_OtherAddons.
    // near refers straight into the body's level, so those levels mustn't be replaced or added to
    // while the fitter lives.
    CockpitFitter(SceneObject& root, const VehicleSpec& spec, SceneObject& body)
        : root(root),
          spec(spec),
          near(body.Get<DetailLevels>()->levels.front().visuals),
          origin(AddAt(body, "Cockpit", spec.Eye())),
          dashboard(root.FindBelow<ZELK_OtherAddons>()->Host().AddChild("Dashboard").Add<ZELK_Visual_Dashboard>()),
          driver(origin.AddChild("Driver").Add<ZELK_SeatedDriver>()) {}

    void Fit() {
        AddSteeringWheel();
        AddInstruments();
        AddLever();
        AddLight();
        AddFigure();
        // Has to stay last, as it copies the list: a visual put into close afterwards would belong
        // to no level.
        origin.Add<DetailLevels>().levels = {{kInstrumentsSeenFrom, close}};
    }

private:
    // Every visible part passes through here, so they share one material and cast no shadow. The
    // caller picks the list, and with it the distance from which the part is seen.
    template <class Kind = MeshVisual>
    Kind& Show(SceneObject& object, std::shared_ptr<Mesh> mesh, std::vector<Ref<Visual>>& level) {
        auto& visual = object.Add<Kind>();
        visual.mesh = std::move(mesh);
        visual.materials = {material};
        visual.castsShadow = false;
        level.emplace_back(&visual);
        return visual;
    }

    void AddSteeringWheel() {
        SceneObject& wheel = AddAt(origin, "Steering Wheel", cockpit::kWheelHub, TurnAbout(kRight, spec.body.cockpit.wheelRake));
        Show(wheel, cockpit::BuildSteeringWheel(), near);
        // The grips below are children of this same object, so they go round with the wheel and
        // the hands can follow them.
        dashboard.steeringWheel = &wheel;
        dashboard.continuousSteeringWheel = true;
        dashboard.steeringAngleMultiplier = 6;  // so far that the hands change their grip
        dashboard.steeringWheelMaxSpeed = 420;
        driver.dashboard = &dashboard;
        driver.wheelGripSource = &wheel;
        driver.leftWheelGrip = &AddWheelGrip(wheel, "Left Grip", -1);
        driver.rightWheelGrip = &AddWheelGrip(wheel, "Right Grip", 1);
    }

    // The scales are chosen first and the needles are geared to them, so that pointer and numerals
    // agree for any engine.
    void AddInstruments() {
        // The dial counts in thousands. A red line of 6500 becomes 6.5, and with the half added
        // below the scale runs to 8. A red line of 6900 also gets 8, where 7 would leave hardly
        // any red to see.
        const float redLine = spec.engine.redLineRPM / 1000, topSpeed = spec.engine.topSpeed;
        const cockpit::Scale engineSpeed = ScaleUpTo(redLine + 0.5f, 1, redLine), roadSpeed = ScaleUpTo(topSpeed, topSpeed > 150 ? 40 : 20);
        SceneObject& instruments = AddAt(origin, "Instruments", cockpit::kDials, TurnAbout(kRight, cockpit::kDialPitch));
        Show(instruments, cockpit::BuildInstruments(engineSpeed, roadSpeed), close);

        const std::shared_ptr<Mesh> needle = cockpit::BuildNeedle();
        // end is the reading at full sweep, in the units that the dashboard feeds the dial: rpm
        // for the first, hence the factor of 1000, and those of topSpeed for the second.
        const auto addNeedle = [&](ZELK_Visual_Dashboard::RPMDial& dial, const char* name, float side, int end) {
            // Zero lies half the sweep from the middle, so that the middle of the scale comes out
            // at the middle of the dial.
            dial.dial = &AddAt(instruments, name, kRight * (side * cockpit::kDialOffset), TurnAbout(kForward, cockpit::kDialSweep / 2));
            dial.multiplier = cockpit::kDialSweep / static_cast<float>(end);
            Show(*dial.dial, needle, close);
        };
        addNeedle(dashboard.rPMDial, "RPM Needle", -1, 1000 * engineSpeed.End());
        addNeedle(dashboard.speedDial, "Speed Needle", 1, roadSpeed.End());
    }

    // The grip is a child of the lever, 6 mm beyond its end, so the hand goes along when the lever
    // tilts. The gearbox must exist by now.
    void AddLever() {
        SceneObject& lever = AddAt(origin, "Gear Lever", cockpit::kLeverPivot);
        Show(lever, cockpit::BuildLever(), close);
        driver.gearbox = root.FindBelow<ZELK_Gearbox>();
        driver.shifterPivot = &lever;
        driver.shiftGrip = &AddGrip(lever, "Shift Grip", kUp * (cockpit::kLeverLength + 0.006f), FromEuler({5, 5, -15}));
    }

    // The glow of the instruments on wheel and hands
    void AddLight() {
        auto& light = AddAt(origin, "Cabin Light", {0.05f, -0.12f, 0.3f}).Add<Light>();
        light.color = {0.7f, 0.82f, 1, 1};
        // Dark in the template; the brightness of 0.35 is handed to the dashboard instead.
        light.intensity = 0;
        light.range = 0.8f;
        dashboard.interiorLights = {{&light, 0.35f, Light::Detail::Vertex}};
    }

    void AddFigure() {
        using namespace figure;
        // The driver's host moves down to the seat and the figure below it back up by the same
        // amount. The figure's origin is thus at the eyes again, from which its mesh and joints
        // are measured.
        driver.Host().SetLocalPosition(kSeatMount);
        driver.seatMount = &driver.Host();
        SceneObject& model = AddAt(driver.Host(), "Figure", -kSeatMount);

        const Color jacket = spec.body.cockpit.jacket;
        // The height of the floor as seen from the eyes: a floor at 0.35 and eyes at 1.2 give
        // -0.85.
        auto& skin = Show<SkinVisual>(model, BuildBody(jacket, CabinFloor(spec.body) - spec.body.cockpit.eye.y), near);
        skin.localBounds = skin.mesh->bounds;
        // The arms reach beyond the bounds of the mesh at rest, and without the margin the figure
        // could vanish at the edge of the picture.
        skin.localBounds.Grow(0.2f);
        std::vector<Ref<SceneObject>>& bones = skin.bones;
        const std::vector<figure::Joint> joints = Skeleton();
        // Joints are given from the figure's origin but bones from their parent, hence the
        // subtraction: -0.15 below a parent at -0.4 becomes 0.25. A parent must precede its
        // children in the list, as its bone is looked up here.
        for (const auto& [name, parent, place] : joints)
            bones.emplace_back(parent < 0 ? &AddAt(model, name, place) : &AddAt(*bones[parent], name, place - joints[parent].place));

        driver.upperChest = bones[kUpperChest];
        driver.neck = bones[kNeck];
        driver.head = bones[kHead];
        // The head is a mesh of its own, so that it can be hidden without the body.
        driver.fpsHeadRenderers = {&Show(*driver.head, BuildHead(jacket), near)};
        // Both arms list their bones in the same order, so a bone's index is the arm's first plus
        // its place in the arm.
        const auto arm = [&](int first) { return std::tie(bones[first + kUpperArm], bones[first + kForearm], bones[first + kHand]); };
        std::tie(driver.leftUpperArm, driver.leftForearm, driver.leftHand) = arm(kLeftArm);
        std::tie(driver.rightUpperArm, driver.rightForearm, driver.rightHand) = arm(kRightArm);
        const auto fingers = [&](int first) {
            // The turn, in degrees, by which one joint opens from its place in the closed hand.
            const auto opening = [&](ArmBone bone, float degrees) {
                return ZELK_SeatedDriver::FingerPose{bones[first + bone], TurnAbout(-kRight, degrees)};
            };
            return std::vector{opening(kKnuckles, 32), opening(kFingertips, 60), opening(kThumb, 15)};
        };
        driver.leftFingers = fingers(kLeftArm);
        driver.rightFingers = fingers(kRightArm);
    }

    // The order matters: members are initialized as declared, and driver is created below origin.
    SceneObject& root;
    const VehicleSpec& spec;
    std::vector<Ref<Visual>>& near;  // seen as long as the body's panels
    std::vector<Ref<Visual>> close;
    SceneObject& origin;  // at the driver's eyes
    ZELK_Visual_Dashboard& dashboard;
    ZELK_SeatedDriver& driver;
    const std::shared_ptr<Material> material = Cabin();
};

}

// The fitter is gone after this line; what it built lives on in the tree.
void content::AddCockpit(SceneObject& root, const VehicleSpec& spec, const VehicleLooks& looks) {
    CockpitFitter(root, spec, *looks.body).Fit();
}
