// How a vehicle and its modules find each other, come and go, and are copied.
#include <gtest/gtest.h>

#include "engine/core/Allocations.h"
#include "engine/core/World.h"
#include "engine/physics/Collision.h"
#include "tests/support/SmallCar.h"
#include "vehicle/ai/ZELK_AI.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/car/ZELK_Modules.h"
#include "vehicle/control/ZELK_Stability.h"
#include "vehicle/drivetrain/ZELK_Nos.h"
#include "vehicle/settings/ZELK_RuntimeSettings.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;

// Each case builds a chain of children below the car and puts an engine on the last one. On the
// template the car looks two levels down, or two levels below a direct child that holds
// ZELK_Modules. So A/B/C is out of reach, while the group with A/B, just as deep, is found.
TEST(Vehicle, FindsModulesOnTwoLevelsAndInItsGroup) {
    const struct {
        std::vector<const char*> path;
        bool found;
    } cases[] = {
        {{"A"}, true},
        {{"A", "B"}, true},
        {{"A", "B", "C"}, false},
        {{ZELK_Modules::DefaultName, "A", "B"}, true},
        {{ZELK_Modules::DefaultName, "A", "B", "C"}, false},
    };
    for (const auto& [path, found] : cases) {
        TestWorld world;
        SceneObject* object = &World::CreateTemplate("Vehicle");
        auto& car = object->Add<ZELK_CarController>();
        // object moves down with each round, so after the loop it is the deepest child and the
        // engine below lands at the end of the path.
        for (const char* name : path) {
            object = &object->AddChild(name);
            if (name == ZELK_Modules::DefaultName) object->Add<ZELK_Modules>();
        }
        object->Add<ZELK_Engine>();
        EXPECT_EQ(car.Engine() != nullptr, found) << path.size();
        // In the scene each module finds its vehicle, however deep it sits.
        EXPECT_TRUE(World::Instantiate(car).Engine()) << path.size();
    }
}

// Two different reasons to switch off are compared. A module without a car above it logs one
// message naming its object. One that has a car but lacks the parent it belongs under turns itself
// off without a word.
TEST(Vehicle, ModulesWithoutTheirPlaceSwitchThemselvesOff) {
    TestWorld world;
    EXPECT_FALSE(World::Create("Loose").Add<ZELK_Clutch>().Enabled());
    EXPECT_EQ(TestWorld::Logged("Couldn't find ZELK_CarController in parent, this component named Loose is disabled!"), 1);

    // The message checked above contains "component" too, so the log must be emptied before the
    // count of that word further down can be 0.
    TestWorld::log.clear();
    SceneObject& root = World::Create("Vehicle");
    auto& car = root.Add<ZELK_CarController>();
    EXPECT_FALSE(root.AddChild("Nitrous").Add<ZELK_Nos>().Enabled());
    EXPECT_FALSE(root.AddChild("Axle").Add<ZELK_Axle>().Enabled());
    // An axle that switched itself off must not count as an axle of the car either.
    EXPECT_EQ(car.FrontAxle(), nullptr);
    EXPECT_EQ(TestWorld::Logged("component"), 0);
}

// Full throttle stays on from here to the end of the test, so whether torque reaches the wheels
// depends on the gearbox alone.
TEST(Vehicle, ModulesComeAndGoWhileItDrives) {
    TestWorld world;
    SmallCar driver;
    driver.inputs->throttleInput = 1;
    world.RunSeconds(4);
    // Stops the test here if the car never got going, as a reset to first gear would prove nothing
    // on a car at rest.
    ASSERT_GT(driver.car.speed, 30);

    // Off and on: from rest, in first gear.
    ZELK_Gearbox& gearbox = driver.Gearbox();
    // No step runs between this call and the two checks, so the reset has to happen inside
    // SetEnabled itself.
    gearbox.SetEnabled(false);
    EXPECT_EQ(gearbox.currentGear, 0);
    EXPECT_EQ(gearbox.producedTorqueAsNM, 0);
    gearbox.SetEnabled(true);
    world.RunSeconds(1);
    EXPECT_GT(gearbox.producedTorqueAsNM, 0);

    // Gone: the engine no longer drives, and nobody minds.
    World::DestroyNow(&gearbox.Host());
    // The car is asked anew because the reference gearbox dangles once its object is destroyed.
    EXPECT_EQ(driver.car.Gearbox(), nullptr);
    world.RunSeconds(1);
    EXPECT_EQ(driver.Rear().producedMotorTorqueNM_Left, 0);
    EXPECT_GT(driver.Engine().producedTorqueAsNM, 0);

    // A new one, wired by hand.
    auto& spare = driver.car.Host().AddChild("Spare").Add<ZELK_Gearbox>();
    // The old gearbox was the end of one link and the start of the next, so both must be made
    // again: clutch to spare, spare to differential. With either one missing no torque would
    // arrive at the rear wheels.
    driver.Clutch().outputEvent.Wire(spare, &ZELK_Gearbox::ReceiveOutput);
    spare.outputEvent.Wire(driver.Differential(), &ZELK_Differential::ReceiveOutput);
    EXPECT_EQ(driver.car.Gearbox(), &spare);
    world.RunSeconds(1);
    EXPECT_GT(driver.Rear().producedMotorTorqueNM_Left, 0);
}

// Takes a fresh car for each entry, destroys that object in full drive, and then brakes. Some
// entries are parents of others, so whole groups disappear at once, such as both axles with
// "Axles". A car passes if no exception was counted.
TEST(Vehicle, NeedsNoneOfItsModules) {
    for (const char* module : {"Engine", "Clutch", "Gearbox", "Differential", "Axles/ZELK_Axle_Front",
                               "Axles/ZELK_Axle_Rear/WheelCollider_L", "Axles/ZELK_Axle_Rear", "Axles", "Addons", "Addons/Fuel Tank"}) {
        TestWorld world;
        SmallCar driver;
        *driver.inputs = {.throttleInput = 1, .steerInput = 0.2f, .nosInput = 1};
        // These steps let the modules find and use each other first, so that the loss hits a car
        // in motion and not one still being set up.
        world.Run(60);
        SceneObject* const object = driver.car.Host().FindChild(module);
        ASSERT_TRUE(object) << module;
        World::DestroyNow(object);
        world.Run(60);
        *driver.inputs = {.brakeInput = 1, .handbrakeInput = 1};
        // The second phase covers the braking paths. The assignment above replaces the whole
        // record, so throttle, steering and nitrous fall back to their defaults.
        world.Run(60);
        // gtest evaluates the streamed text only when the check fails, so log.back() is not called
        // on an empty log as long as no exception was counted.
        EXPECT_EQ(TestWorld::exceptions, 0) << module << ": " << TestWorld::log.back();
    }
}

// The lists are read straight after the destruction, without a step between, so they may not lag
// behind. The front axle was the only steered one, hence the empty list.
TEST(Vehicle, ForgetsADestroyedAxle) {
    TestWorld world;
    SmallCar driver;
    EXPECT_EQ(driver.car.BrakedAxles().size(), 2u);
    World::DestroyNow(&driver.Front().Host());
    EXPECT_EQ(driver.car.BrakedAxles().size(), 1u);
    EXPECT_TRUE(driver.car.SteeredAxles().empty());
}

// The handler is added in the first world and the event is raised in both. A count of 2 would mean
// that the subscription outlived its world.
TEST(Events, NobodyHearsThoseOfTheNextRun) {
    static int heard = 0;
    {
        TestWorld world;
        ZELK_Events::OnBehaviorChanged.Add([] { ++heard; });
        ZELK_Events::Event_OnBehaviorChanged();
    }
    TestWorld world;
    ZELK_Events::Event_OnBehaviorChanged();
    EXPECT_EQ(heard, 1);
}

// Which axle is the front one is worked out from where the wheels sit, and worked out again after
// a wheel is lost or moved.
TEST(Vehicle, FrontAndRearAxleFollowFromTheWheels) {
    TestWorld world;
    SmallCar driver;
    ZELK_Axle &front = driver.Front(), &rear = driver.Rear();
    EXPECT_EQ(front.Host().name, "ZELK_Axle_Front");
    EXPECT_EQ(rear.Host().name, "ZELK_Axle_Rear");

    World::DestroyNow(front.leftWheelCollider);  // its right wheel tells its place
    EXPECT_EQ(driver.car.FrontAxle(), &front);
    // Puts the remaining front wheel level with the rear axle, a tie that must still yield an axle
    // for both questions and not null.
    front.rightWheelCollider->Host().SetLocalPosition(rear.leftWheelCollider->Host().LocalPosition());
    EXPECT_EQ(driver.car.FrontAxle(), &rear);  // side by side: the later one is both
    EXPECT_EQ(driver.car.RearAxle(), &rear);
}

// Two cars are made from one plan and only the first is changed. Whatever the second or the plan
// then shows of those changes would be shared state.
TEST(Vehicle, CopiesShareNothing) {
    TestWorld world;
    ZELK_CarController& plan = SmallCar::Plan();
    // The second car is set 5 units to the side so that the two do not overlap.
    SmallCar first(plan), second(plan, {5, 0.2f, 0});
    first.inputs->throttleInput = 1;
    first.Gearbox().gearRatios[0] = 3;
    first.Engine().NMCurve.keys.clear();
    // With automatic creation left on, the emptied curve could be filled again, and the engine
    // would pull after all.
    first.Engine().autoCreateNMCurve = false;
    world.RunSeconds(2);
    EXPECT_EQ(first.Engine().producedTorqueAsNM, 0);
    EXPECT_EQ(second.Gearbox().gearRatios[0], 4.35f);
    EXPECT_EQ(second.Engine().NMCurve.keys.size(), 5u);

    // The first car has had full throttle since the start. If it still stands after the second has
    // driven off, neither curve nor torque links are shared.
    second.inputs->throttleInput = 1;
    world.RunSeconds(2);
    EXPECT_GT(second.car.speed, 15);
    EXPECT_NEAR(first.car.speed, 0, 1);
    EXPECT_EQ(first.Differential().receivedTorqueAsNM, 0);
    EXPECT_EQ(plan.speed, 0);
}

// The first 100 steps let buffers grow to their working size, and the next 100 must then not
// allocate at all. The count covers this thread only, so the work of other threads does not
// disturb it.
TEST(Vehicle, StepsWithoutAllocating) {
    TestWorld world;
    SmallCar driver;
    // In manual mode nobody asks for a gear, so no shift falls into the measured steps.
    driver.Gearbox().transmissionType = ZELK_Gearbox::TransmissionType::Manual;
    driver.inputs->throttleInput = 0.3f;
    world.Run(100);
    const std::int64_t before = Allocations::ThisThread();
    world.Run(100);
    EXPECT_EQ(Allocations::ThisThread(), before);
}

TEST(Vehicle, GathersWhatItsModulesApplied) {
    TestWorld world;
    SmallCar driver;
    driver.Gearbox().transmissionType = ZELK_Gearbox::TransmissionType::Automatic_DNRP;
    *driver.inputs = {.brakeInput = 1, .steerInput = -1, .handbrakeInput = 0.6f};
    world.RunSeconds(1);
    // The front axle applies the full pedal and the rear one 0.65 of it, and the car reports the
    // mean of both, 0.825.
    EXPECT_FLOAT_EQ(driver.car.brakeInput_V, (1 + 0.65f) / 2);
    EXPECT_FLOAT_EQ(driver.car.steerInput_V, -1);
    EXPECT_FLOAT_EQ(driver.car.steerAngle, -40);
    EXPECT_NEAR(driver.car.handbrakeInput_V, 0.58f, 0.01f);  // less the dead zone

    // With the lever let go below, the expected 0.5 can only come from the selector in P, scaled
    // by this multiplier.
    driver.Rear().handbrakeMultiplier = 0.5f;
    driver.inputs->handbrakeInput = 0;
    driver.Gearbox().automaticGearSelector = ZELK_Gearbox::SemiAutomaticDNRPGear::P;
    world.Run(2);
    EXPECT_FLOAT_EQ(driver.car.handbrakeInput_V, 0.5f);

    // The record still asks for full brake and full left steering, so the zeros below show that it
    // is no longer heard.
    driver.car.canControl = false;  // holds its handbrake, unless told otherwise
    world.Run(2);
    EXPECT_EQ(driver.car.handbrakeInput_P, 1);
    EXPECT_EQ(driver.car.brakeInput_P, 0);
    EXPECT_EQ(driver.car.steerInput_P, 0);
}

// Holds are counted, and the count must not drop below zero. Were the first release to leave -1,
// two holds would give 1 and one release 0, and the car would be free too early.
TEST(Vehicle, ComesBackToItsDriverWhenTheLastLetsGoWhoHeldIt) {
    TestWorld world;
    // The driver is a temporary that is gone after this statement. Its car is a reference to an
    // object that lives on in the world.
    ZELK_CarController& car = TestDriver(content::Sedan()).car;
    car.ReleaseControl();  // nobody holds it
    car.HoldControl();
    car.HoldControl();
    car.ReleaseControl();
    EXPECT_FALSE(car.canControl);
    car.ReleaseControl();
    EXPECT_TRUE(car.canControl);
}

namespace {

// Writes down the notices of one car in the order they arrive. The handlers keep a pointer to this
// object, so it must stay where it is while events can be raised.
struct Heard {
    std::vector<std::string> notices;

    explicit Heard(ZELK_CarController& car) {
        ZELK_Events::OnZELKCollisionEnter.Add(car, [this](ZELK_CarController&, const Collision&) { notices.push_back("enter"); });
        ZELK_Events::OnZELKCollision.Add(car, [this](ZELK_CarController&, const Collision&) { notices.push_back("contact"); });
        ZELK_Events::OnZELKImpact.Add(car, [this](ZELK_CarController&, float) { notices.push_back("impact"); });
    }
};

}

// Collisions are handed to the car directly, so each list holds just what one hit caused. An
// impact needs a strong enough impulse, 500 but not 0.5, and some time since the last one.
TEST(Vehicle, TellsOfCollisionsInOrder) {
    TestWorld world;
    SmallCar driver;
    world.Run(50);
    Heard heard(driver.car);
    const auto hit = [&](float impulse) {
        // Also drops what real contacts may have reported while the world ran between two hits.
        heard.notices.clear();
        const Collision collision{.impulse = {0, 0, impulse}, .other = driver.car.Host()};
        driver.car.OnCollisionBegin(collision);
        return heard.notices;
    };
    using Notices = std::vector<std::string>;
    EXPECT_EQ(hit(0.5f), (Notices{"enter", "contact"}));
    EXPECT_EQ(hit(500), (Notices{"enter", "contact", "impact"}));
    world.RunSeconds(0.4f);
    EXPECT_EQ(hit(500), (Notices{"enter", "contact"}));
    // Now 0.6 s have passed since the last reported impact. The hit at 0.4 s must not have
    // restarted the wait, or only 0.2 s would count here.
    world.RunSeconds(0.2f);
    EXPECT_EQ(hit(500), (Notices{"enter", "contact", "impact"}));

    // During a replay a live contact is swallowed without any notice, but it is still counted.
    driver.car.replaySuppressLiveContacts = true;
    EXPECT_EQ(hit(500), Notices{});
    EXPECT_EQ(driver.car.replaySuppressedContacts, 1);
}

// The preset is chosen before the car is made, and the car then shows what was taken over, what
// was only limited and what stayed its own.
TEST(Vehicle, TakesAPresetWithoutLosingItsOwnTuning) {
    TestWorld world;
    ZELK_Settings& settings = ZELK_RuntimeSettings::ZELKSettingsInstance();
    settings.behaviorTypes = {{}, {}};
    settings.behaviorTypes[1] = {.behaviorName = "Race",
                                 .TCS = false,
                                 .differentialType = ZELK_Differential::DifferentialType::FullLocked,
                                 .suspensionSpringMultiplier = 1.5f,
                                 .gearShiftingDelayMaximum = 0.18f,
                                 .forwardExtremumValue_F = 1.7f};
    settings.behaviorSelectedIndex = 1;

    ZELK_CarController& plan = SmallCar::Plan();
    plan.ineffectiveBehavior = false;
    plan.Host().AddChild("Aids").Add<ZELK_Stability>().steerHelperStrength = 0.4f;
    SmallCar driver(plan);
    world.Run(3);
    EXPECT_FALSE(driver.car.Stability()->TCS);
    EXPECT_EQ(driver.car.Stability()->steerHelperStrength, 0.4f);  // lies within the preset's range
    EXPECT_EQ(driver.Gearbox().shiftingTime, 0.18f);
    EXPECT_EQ(driver.Differential().differentialType, ZELK_Differential::DifferentialType::FullLocked);
    EXPECT_EQ(driver.Front().leftWheelCollider->ForwardFriction().extremumValue, 1.7f);
    // Race gives a value for the front only, so 1.7 must not turn up at the rear.
    EXPECT_EQ(driver.Rear().leftWheelCollider->ForwardFriction().extremumValue, 0.95f);
    // That is 1.5 times a spring of 50000.
    EXPECT_EQ(driver.Rear().leftWheelCollider->SuspensionSpring(), 75000);

    // Its own preset; one that does not exist counts as none of its own.
    driver.car.useCustomBehavior = true;
    // Two presets exist, so 0 is a valid choice, while 7 and -1 lie outside and lead back to the
    // shared index 1, "Race".
    for (const auto& [index, name] : {std::pair{0, "New Behavior"}, {7, "Race"}, {-1, "Race"}}) {
        driver.car.customBehaviorIndex = index;
        EXPECT_EQ(driver.car.GetVehicleBehaviorType()->behaviorName, name) << index;
    }
    // The index is still -1 from the last round, so once the shared preset is withdrawn as well,
    // none is left.
    settings.overrideBehavior = false;
    EXPECT_EQ(driver.car.GetVehicleBehaviorType(), nullptr);
}
