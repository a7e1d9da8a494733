// The dashboard and the seated driver, in the vehicles that have them.
#include <gtest/gtest.h>

#include "content/shape/Cockpit.h"
#include "content/shape/Figure.h"
#include "content/vehicles/VehicleSpec.h"
#include "effects/lights/ZELK_Lights.h"
#include "effects/rig/ZELK_SeatedDriver.h"
#include "effects/rig/ZELK_Visual_Dashboard.h"
#include "engine/core/World.h"
#include "engine/math/Rotation.h"
#include "engine/physics/Collision.h"
#include "engine/physics/RigidBody.h"
#include "engine/render/Visual.h"
#include "engine/ui/Text.h"
#include "tests/support/TestWorld.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/drivetrain/ZELK_Gearbox.h"

using namespace engine;
using Hand = ZELK_Regrip::Hand;

namespace {

// The references are taken once, at construction, the figure first because the dashboard is
// reached through it. Nothing is checked, so the vehicle must have both.
struct Cabin : TestDriver {
    ZELK_SeatedDriver& figure = *car.Host().FindBelow<ZELK_SeatedDriver>();
    ZELK_Visual_Dashboard& dashboard = *figure.dashboard;

    explicit Cabin(const content::VehicleSpec& spec = content::Sedan(), float x = 0) : TestDriver(spec, {x, spec.originHeight, 0}) {}

    // m between what a hand holds and the middle of the rim
    float OffTheRim(const SceneObject& hand) const {
        // In the wheel's own frame z is its axis, so the distance from the rim has a part within
        // the plane and one along the axis. A grasp 3 mm outside the radius and 4 mm off the plane
        // is 5 mm away.
        const Vector3 held = dashboard.steeringWheel->PointToLocal(hand.PointToWorld(content::figure::kGrasp));
        return std::hypot(std::hypot(held.x, held.y) - content::cockpit::kWheelRadius, held.z);
    }
    // The worse of the two, so a small value means that both hands hold the rim.
    float OffTheRim() const { return std::max(OffTheRim(*figure.leftHand), OffTheRim(*figure.rightHand)); }

    // Degrees against the seat: forward, to the right, and of roll to the left
    Vector3 Tilt(const SceneObject& bone) const {
        // Taken relative to the seat mount, so that the car's own attitude drops out. Wrapping
        // turns 355 into -5, which lets the tests compare small leans of either sign.
        const Vector3 euler = ToEuler(glm::inverse(figure.seatMount->Rotation()) * bone.Rotation());
        return {Wrap180(euler.x), Wrap180(euler.y), Wrap180(euler.z)};
    }
};

}

TEST(Dashboard, ShowsSpeedsAndLightsUpWithTheLowBeams) {
    TestWorld world;
    Cabin cabin;
    ZELK_Visual_Dashboard::RPMDial& dial = cabin.dashboard.speedDial;
    dial.text = &World::Create("Speed").Add<Text>();
    const Light& light = *cabin.dashboard.interiorLights[0].lightSource;
    cabin.inputs->throttleInput = 1;
    world.RunSeconds(3);
    EXPECT_EQ(light.intensity, 0);
    cabin.car.Lights()->lowBeamHeadlights = true;
    world.Run(1);

    EXPECT_GT(light.intensity, 0);
    EXPECT_EQ(dial.text->Value(), std::to_string(RoundToInt(cabin.Speed())));
    // A positive turn about z runs counterclockwise here, hence the minus sign.
    const auto clockwise = [](const ZELK_Visual_Dashboard::RPMDial& one) { return -Wrap180(ToEuler(one.dial->LocalRotation()).z); };
    // The needle sweeps 250 degrees, centred on the middle of the scale: standing gives -125, 70
    // gives -62.5 and 140 gives 0. The rev counter follows the same rule over 8000.
    EXPECT_NEAR(clockwise(dial), 250 * (cabin.Speed() / 280 - 0.5f), 0.1f);
    EXPECT_NEAR(clockwise(cabin.dashboard.rPMDial), 250 * (cabin.car.engineRPM / 8000 - 0.5f), 0.1f);
}

TEST(Dashboard, TurnsItsWheelPastAHalfTurnAtALimitedSpeedOrDirectlyOrNotAtAll) {
    TestWorld world;
    Cabin cabin;
    ZELK_Visual_Dashboard& dashboard = cabin.dashboard;
    dashboard.steeringWheelMaxSpeed = 100;
    cabin.inputs->steerInput = 1;
    world.RunSeconds(1);
    // The wheel is still on its way, held back by the limit of 100 degrees a second. Two seconds
    // later it has caught up with six times the steer angle.
    EXPECT_NEAR(dashboard.steeringWheelAngle, 90, 10);
    world.RunSeconds(2);
    EXPECT_NEAR(dashboard.steeringWheelAngle, 6 * cabin.car.steerAngle, 1);
    // Holds because the wheel has passed a half turn: 240, say, wraps to -120.
    EXPECT_NEAR(dashboard.GetSteeringWheelWrappedAngle(), dashboard.steeringWheelAngle - 360, 0.1f);

    dashboard.continuousSteeringWheel = false;
    dashboard.steeringAngleMultiplier = 3;
    world.RunSeconds(1);
    EXPECT_NEAR(dashboard.GetSteeringWheelWrappedAngle(), 3 * cabin.car.steerAngle, 1);
    // A dot product above 0.8 means that the top of the wheel points within about 37 degrees of
    // the car's right.
    EXPECT_GT(glm::dot(dashboard.steeringWheel->Up(), cabin.car.Host().Right()), 0.8f);
    // The turn of the hand against its grip is how far it has slid on the rim. It goes with the
    // wheel for gripSweep degrees and lags by the rest.
    const Quaternion slid = glm::inverse(cabin.figure.leftWheelGrip->Rotation()) * cabin.figure.leftHand->Rotation();
    EXPECT_NEAR(AngleBetween(slid, {}), 3 * cabin.car.steerAngle - cabin.figure.gripSweep, 1);  // the hands stay behind

    dashboard.steeringWheelDrivenByRig = true;
    dashboard.ReportRigSteeringAngle(400, 0.1f);
    world.Run(1);
    // The reported angle replaces the one from the car's steering within a single frame, and 400
    // wraps to 40.
    EXPECT_EQ(dashboard.GetSteeringWheelWrappedAngle(), 40);
}

TEST(Dashboard, AndDriverGoOnWithAnotherWheelAndRememberTheRestOfTheFirst) {
    TestWorld world;
    Cabin cabin;
    SceneObject &first = *cabin.dashboard.steeringWheel, &second = first.Parent()->AddChild("Other Wheel");
    // Read before the wheel has ever turned. The swap below happens while it is turned, so the
    // dashboard has to remember this pose and not the one in which it left the wheel.
    const Quaternion rest = first.LocalRotation();
    second.SetLocalPosition(first.LocalPosition() - kForward * 0.05f);
    cabin.inputs->steerInput = 0.4f;
    world.RunSeconds(1);

    cabin.inputs->steerInput = 0;
    for (SceneObject* wheel : {&second, &first}) {
        cabin.dashboard.steeringWheel = wheel;
        world.RunSeconds(2);
        // The second wheel was created without a rotation, so its rest is the identity, while the
        // first must return to the pose it was authored with.
        EXPECT_LT(AngleBetween(wheel->LocalRotation(), wheel == &first ? rest : Quaternion()), 0.5f);
        EXPECT_LT(cabin.OffTheRim(), 0.002f);
    }
    cabin.dashboard.steeringWheel = &second;
    // The second wheel is in use by now, so the hands must find their hold again without the grips
    // of the first.
    World::Destroy(&first);  // and the grips with it
    world.Run(3);
    EXPECT_LT(cabin.OffTheRim(), 0.002f);
}

TEST(Regrip, SendsTheHandsBackInTurnAndLandsThemWhenTheWheelReverses) {
    ZELK_Regrip regrip;
    float sweep = 0;
    const auto turn = [&](int degrees) {  // at 100 degrees a second
        // One degree for each update of 0.01 s, so the wheel's angle and the speed passed along
        // with it agree.
        for (int i = 0; i < std::abs(degrees); ++i) regrip.Update(sweep += degrees > 0 ? 1 : -1, 100, false, 0.01f);
    };
    turn(12 + 22);  // to the limit of the left hand, and half of its flight
    EXPECT_FLOAT_EQ(regrip.Of(Hand::Left).release, 1);
    // The hand leaves the rim at 12 and lands 76 further back, at -64. Halfway it is at -26, which
    // is 34 - 60.
    EXPECT_NEAR(regrip.Of(Hand::Left).arc, 12 + 22 - 60, 0.01f);
    // The right hand still holds on, so its arc is the whole sweep of the wheel.
    EXPECT_EQ(regrip.Of(Hand::Right).arc, 34);
    turn(23);
    EXPECT_NEAR(regrip.Of(Hand::Left).arc, 12 - 76, 1.01f);
    turn(30);
    EXPECT_EQ(regrip.Of(Hand::Left).release, 0);
    // One hand flies at a time: the right one has let go only after the left is back on the rim.
    EXPECT_GT(regrip.Of(Hand::Right).release, 0.9f);

    const float arc = regrip.Of(Hand::Right).arc;
    turn(-11);
    // Turning back ends the flight early. Of the 11 degrees, 10 show up in the arc, since after
    // landing the hand goes with the rim again.
    EXPECT_EQ(regrip.Of(Hand::Right).release, 0);
    EXPECT_NEAR(regrip.Of(Hand::Right).arc, arc - 10, 0.01f);

    turn(-RoundToInt(sweep));
    // The wheel now stands still at the centre for 1.5 s, which must bring both hands back to
    // exactly 0.
    for (int i = 0; i < 150; ++i) regrip.Update(0, 0, false, 0.01f);
    for (const Hand hand : {Hand::Left, Hand::Right}) EXPECT_EQ(regrip.Of(hand).arc, 0);
}

TEST(SeatedDriver, KeepsAHandOnTheRimFromLockToLockWhateverTheRakeOfTheWheel) {
    for (const content::VehicleSpec& spec : {content::Coupe(), content::Minibus()}) {
        TestWorld world;
        Cabin cabin(spec);
        float farthest = 0;
        for (const float steer : {1.0f, -1.0f, 0.0f}) {
            cabin.inputs->steerInput = steer;
            for (int step = 0; step < 100; ++step) {
                world.Run(1);
                // The nearer hand is checked in each frame, since the other may be in flight. An
                // assertion ends the test at the first miss instead of repeating it for hundreds
                // of frames.
                ASSERT_LT(std::min(cabin.OffTheRim(*cabin.figure.leftHand), cabin.OffTheRim(*cabin.figure.rightHand)), 0.002f) << spec.name;
                farthest = std::max(farthest, cabin.OffTheRim());
            }
            EXPECT_LT(cabin.OffTheRim(), 0.002f) << spec.name;
        }
        // The greatest distance seen is the height of a hand's flight, which also proves that the
        // hands did let go on the way.
        EXPECT_NEAR(farthest, cabin.figure.regripClearance, 0.003f) << spec.name;
    }
}

TEST(SeatedDriver, MovesTheLeverThroughItsGateWithTheHandOnTheKnob) {
    TestWorld world;
    Cabin cabin;
    ZELK_Gearbox& gearbox = *cabin.car.Gearbox();
    ZELK_SeatedDriver& figure = cabin.figure;
    const auto expectLever = [&](Vector3 euler) { EXPECT_LT(AngleBetween(figure.shifterPivot->LocalRotation(), FromEuler(euler)), 0.2f); };
    world.RunSeconds(1.5f);
    expectLever({-12, 0, 0});  // an automatic shows no gear
    gearbox.transmissionType = ZELK_Gearbox::TransmissionType::Manual;
    world.RunSeconds(1);
    expectLever({12, 0, 12});

    gearbox.ShiftUp();
    world.RunSeconds(0.2f);
    // For the first 0.2 s the lever stays where it was, because the hand is still on its way to
    // the knob.
    expectLever({12, 0, 12});
    world.RunSeconds(0.1f);
    // Between {12, 0, 12} and {-12, 0, 12} the lever passes close to upright, with the right hand
    // on the knob and the left one on the rim.
    EXPECT_LT(AngleBetween(figure.shifterPivot->LocalRotation(), {}), 7);
    EXPECT_LT(glm::distance(figure.rightHand->Position(), figure.shiftGrip->Position()), 0.002f);
    EXPECT_LT(cabin.OffTheRim(*figure.leftHand), 0.002f);
    world.RunSeconds(0.42f);
    expectLever({-12, 0, 12});
    EXPECT_LT(cabin.OffTheRim(), 0.002f);

    gearbox.ShiftToGear(-1);
    world.RunSeconds(1);
    expectLever({-12, 0, -17.4f});
    EXPECT_NEAR(cabin.Tilt(*figure.upperChest).y, 13.2f, 0.3f);
    // In reverse the driver looks back over the right shoulder: the chest turns a little and the
    // head does the rest.
    EXPECT_NEAR(cabin.Tilt(*figure.head).y, 110, 0.3f);

    figure.SetEnabled(false);
    // Switching the figure off puts lever and head back within the call, as no frame runs here.
    expectLever({});
    EXPECT_NEAR(cabin.Tilt(*figure.head).y, 0, 0.01f);
}

TEST(SeatedDriver, LeansOutOfBendsAndForwardUnderBraking) {
    TestWorld world;
    Cabin cabin;
    const SceneObject& chest = *cabin.figure.upperChest;
    world.RunSeconds(1);
    // Each body of the car gets the same speed, so that none is dragged along by the others at the
    // start.
    cabin.car.Host().Each<RigidBody>([](RigidBody& body) { body.SetVelocity(kForward * 13.0f); });
    cabin.inputs->steerInput = 0.6f;
    world.RunSeconds(1.2f);
    EXPECT_NEAR(cabin.Tilt(chest).z, 7, 1);  // out of a right bend

    cabin.inputs->steerInput = 0;
    cabin.inputs->brakeInput = 1;
    world.RunSeconds(0.6f);
    EXPECT_GT(cabin.Tilt(chest).x, 6);
}

TEST(SeatedDriver, SwaysAgainstABlowToItsOwnCarWhoseDirectionIsKnown) {
    TestWorld world;
    Cabin hit, other(content::Sedan(), 10);
    world.RunSeconds(1);
    // An impulse of five times the mass changes the car's speed by 5 m/s.
    const float impulse = 5 * hit.car.Rigid()->mass;
    const Contact contact{.normal = -kForward};
    // The collision event brings the direction and names the car it belongs to; the impact event
    // brings only the strength. The other car's impact comes in between, so a direction must be
    // kept for its own car and not be used by the next impact of another.
    ZELK_Events::Event_OnZELKCollisionEnter(hit.car, {{&contact, 1}, kForward * impulse, {}, other.car.Host()});  // of either sign
    ZELK_Events::Event_OnZELKImpact(other.car, impulse);
    ZELK_Events::Event_OnZELKImpact(hit.car, impulse);
    world.RunSeconds(0.14f);
    EXPECT_GT(hit.Tilt(*hit.figure.upperChest).x, 10);
    EXPECT_GT(hit.Tilt(*hit.figure.head).x, 20);
    EXPECT_LT(glm::length(other.Tilt(*other.figure.upperChest)), 2);  // it only shakes
}

TEST(SeatedDriver, ShowsAgainOnlyWhatItHidFromItsOwnEyesAndBearsMissingPieces) {
    TestWorld world;
    Cabin cabin;
    ZELK_SeatedDriver& figure = cabin.figure;
    Visual &head = *figure.fpsHeadRenderers[0], &body = *figure.Host().FindBelow<Visual>();
    const auto materials = body.materials;
    figure.fpsFaceRenderer = &body;
    // Slot -1 can name no material and must be passed over; slot 0 is the one whose change is
    // checked.
    figure.fpsFaceMaterialSlots = {0, 7, -1};
    figure.fpsInvisibleMaterial = Material::Plain();
    for (const bool hiddenBefore : {false, true}) {
        head.hidden = hiddenBefore;
        // The second call finds everything hidden already and must not take that for the state to
        // restore.
        for (int twice = 0; twice < 2; ++twice) figure.HideFpsHead();
        EXPECT_TRUE(head.hidden);
        EXPECT_EQ(body.materials[0], figure.fpsInvisibleMaterial);
        figure.RestoreFpsHead();
        EXPECT_EQ(head.hidden, hiddenBefore);
        EXPECT_EQ(body.materials, materials);
    }

    cabin.inputs->brakeInput = cabin.inputs->steerInput = 1;  // into reverse
    // The list is filled before the loop starts, so the pointers are read while the dashboard
    // still exists. Ten frames after each loss give the remaining parts time to stumble over it,
    // and the empty log shows that they did not.
    for (SceneObject* piece : {figure.head.get(), figure.leftHand.get(), figure.shifterPivot.get(), cabin.dashboard.speedDial.dial.get(),
                               cabin.dashboard.steeringWheel.get(), &cabin.dashboard.Host(), figure.upperChest.get()}) {
        World::Destroy(piece);
        world.Run(10);
    }
    EXPECT_TRUE(TestWorld::log.empty());
}
