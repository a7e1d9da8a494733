/*
 * Checks the moving parts that are only for show: suspension links, leaf springs and levers,
 * calipers, wheel blur, the body shell and the leaning body. Most tests drive a car until the
 * parts have moved, then compare their pose with the wheels or with the car's motion. Others spoil
 * or remove a part and expect a message and a rig that turns itself off. The last one drives the
 * same route with and without the effects and expects the car to end up in the same place.
 */
#include <gtest/gtest.h>

#include "content/vehicles/VehicleBuilder.h"
#include "effects/particles/ZELK_Exhausts.h"
#include "effects/particles/ZELK_Particles.h"
#include "effects/rig/ZELK_BodyShellToggle.h"
#include "effects/rig/ZELK_BodyTilt.h"
#include "effects/rig/ZELK_Caliper.h"
#include "effects/rig/ZELK_MechanicalVisualRig.h"
#include "effects/rig/ZELK_WheelBlur.h"
#include "engine/core/World.h"
#include "engine/math/Rotation.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/RigidBody.h"
#include "engine/render/MeshVisual.h"
#include "engine/render/SkinVisual.h"
#include "tests/camera/CameraWorld.h"
#include "tests/support/SmallCar.h"

using namespace engine;
using Rig = ZELK_MechanicalVisualRig;

TEST(MechanicalRig, KeepsItsPartsJoinedOverAStep) {
    TestWorld world;
    TestDriver driver(content::OffRoader(), {20, 0.65f, 20});
    Rig& rig = *driver.car.Host().Get<Rig>();
    world.Run(2);
    // The box is 0.3 high around y = 0, so its top stands at 0.15 and pushes one wheel up. Without
    // that bump the leaf spring and the lever might hardly move.
    TestWorld::AddBox({20.8f, 0, 18.65f}, {0.6f, 0.3f, 0.8f});  // below the right rear wheel
    driver.inputs->steerInput = driver.inputs->handbrakeInput = 1;
    world.RunSeconds(2);

    ASSERT_TRUE(rig.PoseValid());
    for (const Rig::Link& link : rig.links) {
        // A link's part starts at its origin and points along its forward axis, so its far end
        // lies restLength ahead.
        const Vector3 tip = link.part->PointToWorld(kForward * link.restLength);
        EXPECT_LT(AngleBetween(link.part->Forward(), link.end->Position() - link.start->Position()), 0.1f) << link.part->name;
        // Only links that fit their length have to reach the end point; the others need only point
        // at it.
        EXPECT_TRUE(!link.fitLength || glm::distance(tip, link.end->Position()) < 1e-3f) << link.part->name;
    }
    const Rig::LeafBinding& leaf = rig.leaves.back();
    // Measured in the renderer's own space, so that the height and lean of the car do not count.
    const float rise = leaf.renderer->Host().PointToLocal(leaf.center->Position()).y - leaf.restCenter.y;
    EXPECT_GT(rise, 0.01f);
    // The weight is 100 times the rise: 0.05 up gives a weight of 5.
    EXPECT_NEAR(leaf.renderer->ShapeWeight(leaf.shapes[1]), 100 * rise, 1e-2f);
    EXPECT_GT(rig.levers.back().CurrentAngle(), 2);

    // Taking an upright away while the rig runs must turn the rig off, and three further steps
    // must not repeat the message.
    World::DestroyNow(rig.wheels[0].upright.get());
    world.Run(3);
    EXPECT_FALSE(rig.PoseValid() || rig.Enabled());
    EXPECT_EQ(world.Logged("Mechanical visual rig: A wheel model or visual upright was removed."), 1);
}

TEST(MechanicalRig, SaysWhatIsWronglyAuthored) {
    // Each row pairs a part of the expected message with a change that breaks one rule in an
    // otherwise good rig.
    const std::pair<const char*, void (*)(Rig&)> faults[]{
        {"Assign a separate Visual Root", [](Rig& rig) { rig.visualRoot = &rig.Host(); }},
        {"must not contain physics", [](Rig& rig) { rig.visualRoot->AddChild("Box").Add<BoxCollider>().Host().SetActive(false); }},
        {"Assign distinct added uprights", [](Rig& rig) { rig.wheels[1].upright = rig.wheels[0].upright; }},
        {"Levers need distinct", [](Rig& rig) { rig.levers[0].maximumAngle = 90; }},
        {"Links need distinct", [](Rig& rig) { rig.links[0].part = rig.wheels[2].upright; }},
        {"Author each link at Start",
         [](Rig& rig) {
             // Tips the axis by about 0.6 degrees, so even a small error has to be noticed.
             rig.links[0].localAxis = {0, 0.01f, 1};
         }},
        {"Author each link at Start", [](Rig& rig) { rig.links[0].part->SetPosition(rig.links[0].start->Position() + kUp * 0.002f); }},
        {"missing the independent CenterX shape", [](Rig& rig) { rig.leaves[0].renderer->mesh = Mesh::Cube(); }}};
    TestWorld world;
    // Built once and left as it is; the faults are put into the cars made from it.
    const ZELK_CarController& plan = content::BuildVehicle(content::OffRoader());
    for (const auto& [message, spoil] : faults) {
        // Two rows expect the same message, so without clearing the log the second would count 2.
        world.log.clear();
        SceneObject& car = World::Instantiate(plan, {20, 0.65f, 20}).Host();
        Rig& rig = *car.Get<Rig>();
        // The fault goes in before the first world step, so the rig does not run a step in good
        // order.
        spoil(rig);
        world.Run(2);
        EXPECT_EQ(world.Logged(message), 1) << message;
        EXPECT_FALSE(rig.Enabled());
        // Removed at once, because the next car is placed on the same spot.
        World::DestroyNow(&car);
    }
}

TEST(BodyShellToggle, HidesAllButTheRunningGearAndShowsOnlyWhatItHid) {
    TestWorld world;
    const TestDriver driver(content::OffRoader());
    SceneObject& car = driver.car.Host();
    const auto& roof = car.AddChild("Roof").Add<MeshVisual>();
    auto& lost = car.AddChild("Lost").Add<MeshVisual>();
    // Switched off before the shell is hidden, so it must still be off when the shell comes back.
    lost.SetEnabled(false);
    world.Run(2);

    car.Get<ZELK_BodyShellToggle>()->ToggleShell();
    EXPECT_FALSE(roof.Enabled());
    for (const SceneObject* kept :
         {car.Get<Rig>()->visualRoot.get(), driver.car.AllWheelColliders()[0]->wheelModel.get(), &car.FindBelow<ZELK_Caliper>()->Host()})
        EXPECT_TRUE(kept->FindBelow<MeshVisual>()->Enabled()) << kept->name;
    // Turning the component off has to bring the shell back without a second toggle.
    car.Get<ZELK_BodyShellToggle>()->SetEnabled(false);
    EXPECT_TRUE(roof.Enabled());
    EXPECT_FALSE(lost.Enabled());
}

TEST(WheelEffects, CaliperAndBlurFollowASteeredWheel) {
    TestWorld world;
    TestDriver driver(content::Sedan());
    *driver.inputs = {.throttleInput = 0.5f, .steerInput = 0.6f};
    world.RunSeconds(3);

    ZELK_WheelBlur& blur = *driver.car.Host().FindBelow<ZELK_WheelBlur>();
    for (const int i : {0, 1}) {
        const ZELK_WheelCollider& wheel = *blur.wheelBlurRenderers[i].wheelCollider;
        const SceneObject &disc = blur.wheelBlurRenderers[i].blurredWheel->Host(),
                          &caliper = wheel.Host().FindBelow<ZELK_Caliper>()->Host();
        const Vector3 axle = wheel.wheelModel->Right();
        // The steering must exceed the tolerance of 1 degree used below, or a caliper that ignored
        // it would pass as well.
        ASSERT_GT(wheel.solverSteerDeg, 5);
        // The disc's up axis lies along the axle, and it is mirrored on wheel 0.
        EXPECT_LT(AngleBetween(disc.Up(), i == 0 ? -axle : axle), 1);
        // The blur grows with the wheel's turning rate: 500 turns a minute give 0.25.
        EXPECT_NEAR(blur.blurIntensity[i], wheel.Rpm() / 2000, 0.005f);
        EXPECT_LT(AngleBetween(caliper.Right(), axle), 1);
        EXPECT_LT(AngleBetween(caliper.Up(), kUp), 8);  // it does not spin
        EXPECT_LT(glm::distance(caliper.Position(), wheel.wheelModel->Position()), 0.02f);
    }
}

TEST_F(CameraWorld, WheelsAreBlurredFromAfarAndSharpFromNearby) {
    driver.inputs->throttleInput = 1;
    world.RunSeconds(6);
    // The throttle stays open between the two calls, so a lower blur comes from the camera and not
    // from a slower wheel. The half second lets the value settle after the change.
    const auto blur = [&](CameraMode mode) {
        rig.ChangeCamera(mode);
        world.RunSeconds(0.5f);
        return car.Host().FindBelow<ZELK_WheelBlur>()->wheelBlurRenderers[0].blurredWheel->overrides.GetNumber("_BlurIntensity");
    };
    EXPECT_GT(blur(CameraMode::TPS), 0.3f);
    EXPECT_LT(blur(CameraMode::WHEEL), 0.1f);
}

TEST(BodyTilt, LeansOutOfABendAndLeavesCollidersAndWheelsAlone) {
    TestWorld world;
    ZELK_CarController& plan = SmallCar::Plan();
    SceneObject& roof = plan.Host().AddChild("Roof");
    roof.SetLocalPosition({0, 1, 0});
    roof.SetLocalScale({2, 1, 3});
    roof.Add<BoxCollider>().size = Vector3(0.2f);
    roof.Add<BoxCollider>().size = Vector3(0.1f);
    auto& authored = plan.Host().FindChild("Addons")->AddChild("Tilt").Add<ZELK_BodyTilt>();
    // A mix of good and bad targets: the roof twice, an empty entry, a part that holds the wheels
    // and the car itself. Only the roof may lean, and only once.
    authored.tiltTargets = {&roof, nullptr, &roof, plan.Host().FindChild("Axles"), &plan.Host()};
    authored.enableBodySway = true;

    SmallCar driver(plan);
    *driver.inputs = {.throttleInput = 0.5f, .steerInput = 0.4f};
    world.RunSeconds(4);
    ZELK_BodyTilt& tilt = *driver.car.Host().FindBelow<ZELK_BodyTilt>();
    const SceneObject& root = tilt._tiltRoot();
    EXPECT_EQ(world.Logged("\"Axles\" can't lean, because it holds wheel colliders"), 1);
    EXPECT_EQ(world.Logged("it is the vehicle itself. It stays where it is."), 1);
    EXPECT_EQ(root.Children().size(), 1);
    // The colliders must not lean with the roof, so they are expected on a separate object that
    // keeps their place.
    EXPECT_FALSE(root.FindBelow<Collider>());
    const auto& copy = *tilt.Host().FindChild("Roof_Colliders")->FindBelow<BoxCollider>();
    // The roof's scale has to be kept: a size of 0.2 under a scale of 2, 1, 3 gives 0.4, 0.2, 0.6.
    EXPECT_LT(glm::distance(copy.size * copy.Host().WorldScale(), {0.4f, 0.2f, 0.6f}), 1e-4f);
    EXPECT_LT(glm::distance(driver.car.Host().PointToLocal(copy.Host().Position()), kUp), 1e-3f);

    // The lean follows the turning rate: 0.4 radians a second give 0.4 * 5 * 0.75 = 1.5 degrees.
    // Wrap180 keeps a small negative angle from reading as nearly 360.
    EXPECT_NEAR(Wrap180(ToEuler(root.LocalRotation()).z), driver.car.Rigid()->AngularVelocity().y * 5 * 0.75f, 0.25f);
    EXPECT_NEAR(root.LocalPosition().x, -std::abs(driver.LateralG()) * tilt.maxLateralSway, 0.004f);
    // The body must stand straight at once, without waiting for another step.
    tilt.SetEnabled(false);
    EXPECT_EQ(root.LocalPosition(), Vector3());
    EXPECT_EQ(root.LocalRotation(), Quaternion());
}

TEST(Effects, ChangeNoPhysics) {
    // Each call has its own world and the same inputs, so the effects are the only difference
    // between the two end positions.
    const auto slide = [](bool effects) {
        TestWorld world;
        ZELK_CarController& plan = content::BuildVehicle(content::OffRoader());
        if (!effects) {
            for (Component* module : std::initializer_list<Component*>{
                     plan.Host().FindBelow<ZELK_Particles>(Inactive::Include), plan.Host().FindBelow<ZELK_Exhausts>(Inactive::Include),
                     plan.Host().FindBelow<ZELK_WheelBlur>(Inactive::Include), plan.Host().FindBelow<ZELK_BodyTilt>(Inactive::Include)})
                World::DestroyNow(&module->Host());
            // The rig sits on the car's own object, so only the component is removed; destroying
            // its host would take the car away.
            World::DestroyNow(plan.Host().Get<Rig>());
        }
        TestDriver driver(plan, {20, 0.65f, 20});
        driver.inputs->throttleInput = 1;
        world.RunSeconds(3);
        *driver.inputs = {.steerInput = 1, .handbrakeInput = 1};
        world.RunSeconds(2);
        return driver.Position();
    };
    EXPECT_LT(glm::distance(slide(true), slide(false)), 0.01f);
}
