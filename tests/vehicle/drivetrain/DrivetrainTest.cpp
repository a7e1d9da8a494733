// The drivetrain as a whole, and the numbers that each of its modules must give.
#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "engine/core/World.h"
#include "engine/physics/RigidBody.h"
#include "tests/support/SmallCar.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/car/ZELK_OtherAddons.h"
#include "vehicle/drivetrain/ZELK_FuelTank.h"
#include "vehicle/drivetrain/ZELK_Limiter.h"
#include "vehicle/drivetrain/ZELK_Nos.h"

using namespace engine;

namespace {

// A car that has settled on its wheels. Its modules are then stepped one by one, with speeds as the case wants them.
struct Bench : TestWorld, SmallCar {
    // TestWorld stands first among the bases, so the world exists before SmallCar puts a car into
    // it.
    Bench() { Run(50); }

    // Turns revolutions per minute into radians per second, so 60 becomes 6.28. The values hold
    // for modules stepped by hand, as long as the wheels do not publish their own again.
    void SetWheelRpm(float left, float right) {
        const auto [leftWheel, rightWheel] = Rear().Wheels();
        leftWheel->published.omega = left * 2 * std::numbers::pi_v<float> / 60;
        rightWheel->published.omega = right * 2 * std::numbers::pi_v<float> / 60;
    }
    // So that the engine would turn that fast in the gear.
    void SetWheelsForEngineRpm(float rpm) {
        // Goes backwards through final drive and gear: 4000 rpm in first gear are 4000 / 4.40 /
        // 4.35 = 209 rpm at the wheels. The gear must have a ratio other than 0.
        const float wheels = rpm / Differential().finalDriveRatio / std::abs(Gearbox().CurrentGearRatio());
        SetWheelRpm(wheels, wheels);
    }
};

}

// Drives the full chain in both directions, up through the gears and back to idle in first. Gears
// are counted from 0, so 3 is the fourth. The wheels may differ from the car by 10 km/h, which
// leaves room for slip.
TEST(Drivetrain, TakesTheCarToAHundredAndBackToRest) {
    TestWorld world;
    SmallCar driver;
    driver.inputs->throttleInput = 1;
    world.RunSeconds(12);
    EXPECT_GT(driver.car.speed, 100);
    EXPECT_GE(driver.car.currentGear, 3);
    EXPECT_NEAR(driver.car.wheelRPM2Speed, driver.car.speed, 10);
    EXPECT_LT(driver.car.engineRPM, driver.car.maxEngineRPM);

    *driver.inputs = {.brakeInput = 1};
    world.RunSeconds(6);
    EXPECT_NEAR(driver.car.speed, 0, 0.5f);
    EXPECT_EQ(driver.car.currentGear, 0);
    EXPECT_TRUE(driver.car.engineRunning);
    // The engine must fall back to idle and not stall when the car is braked to rest in gear.
    EXPECT_NEAR(driver.car.engineRPM, driver.car.minEngineRPM, 100);
}

// Torque made in a step must reach the wheels in that same step. If one module ran before the one
// that feeds it, the rear axle would still show 0 after the second step.
TEST(Drivetrain, CarriesTorqueToTheWheelsInOneStep) {
    Bench bench;
    // An input of 0 means fully closed, so the clutch takes nothing away from the product below.
    bench.Clutch().OverrideInput(0);
    // The request lasts for one step, so the first step gives no torque and the next one is the
    // first with any.
    bench.Engine().SetTorqueMultiplier(0);
    bench.inputs->throttleInput = 1;
    bench.Run(1);  // the frame in which the wish reaches the car
    ASSERT_EQ(bench.Rear().producedMotorTorqueNM_Left, 0);

    bench.Run(1);
    const float torque = bench.Engine().producedTorqueAsNM;
    ASSERT_GT(torque, 10);
    const float atAxle = torque * bench.Gearbox().gearRatios[0] * bench.Differential().finalDriveRatio;
    EXPECT_NEAR(bench.Rear().producedMotorTorqueNM_Left + bench.Rear().producedMotorTorqueNM_Right, atAxle, 0.01f);
    EXPECT_EQ(bench.Front().producedMotorTorqueNM_Left, 0);
}

// A second differential for the front axle is wired on the plan, so the gearbox has two receivers.
// The copy must have the same links among its own modules, and each receiver gets half.
TEST(Drivetrain, SharesTorqueBetweenDifferentials) {
    TestWorld world;
    ZELK_CarController& plan = SmallCar::Plan();
    auto& front = plan.Host().AddChild("Front Differential").Add<ZELK_Differential>();
    front.connectedAxle = plan.AxleManager()->Axles()[0];
    plan.Gearbox()->outputEvent.Wire(front, &ZELK_Differential::ReceiveOutput);
    SmallCar driver(plan);
    driver.inputs->throttleInput = 1;
    world.Run(60);
    const auto& differentials = driver.car.Differentials();
    ASSERT_EQ(differentials.size(), 2u);
    EXPECT_GT(differentials[0]->receivedTorqueAsNM, 0);
    for (const auto& differential : differentials)
        EXPECT_FLOAT_EQ(differential->receivedTorqueAsNM, driver.Gearbox().producedTorqueAsNM / 2);

    // One off: the other gets everything, and the axle is free.
    differentials[1]->SetEnabled(false);
    world.Run(1);
    EXPECT_FLOAT_EQ(differentials[0]->receivedTorqueAsNM, driver.Gearbox().producedTorqueAsNM);
    EXPECT_FALSE(driver.Front().isPower);
    EXPECT_TRUE(driver.Rear().isPower);
}

// Each case cuts one link on the plan before the car is copied from it, which is why the messages
// name the clone. The first case cuts nothing and must stay silent.
TEST(Drivetrain, NamesMissingLinksAtTheStart) {
    const struct {
        void (*cut)(ZELK_CarController&);
        const char* named;
    } cases[] = {
        {[](ZELK_CarController&) {}, nullptr},
        {[](ZELK_CarController& car) { car.Engine()->outputEvent = {}; }, "Engine→Clutch torque link is not wired on 'Small Car(Clone)'"},
        {[](ZELK_CarController& car) { car.Clutch()->outputEvent = {}; }, "Clutch→Gearbox torque link is not wired on 'Small Car(Clone)'"},
        {[](ZELK_CarController& car) { car.Gearbox()->outputEvent = {}; }, "not wired on 'Small Car(Clone)' for 'Differential'"},
    };
    for (const auto& [cut, named] : cases) {
        TestWorld world;
        ZELK_CarController& plan = SmallCar::Plan();
        cut(plan);
        SmallCar driver(plan);
        driver.inputs->throttleInput = 1;
        world.Run(50);
        // Fifty steps have run by now, so a count of 1 also shows that the message is not repeated
        // with each step.
        EXPECT_EQ(TestWorld::Logged("torque link"), named ? 1 : 0);
        if (named) {
            EXPECT_EQ(TestWorld::Logged(named), 1) << named;
            EXPECT_EQ(driver.Rear().producedMotorTorqueNM_Left, 0) << named;
        }
        // A broken link ends the flow of torque behind it, but the engine itself goes on running.
        EXPECT_GT(driver.Engine().producedTorqueAsNM, 0);
    }
}

TEST(Engine, AsksForIdleFuelBelowIdle) {
    Bench bench;
    bench.car.throttleInput_P = 0;
    // The idle share falls in a straight line from 675 to 825 rpm, 75 on each side of the idle
    // speed. At 750 it is (825 - 750) / 150 = 0.5, and outside it stays at 1 or 0.
    for (const auto& [rpm, idle] : {std::pair{600.0f, 1.0f}, {675, 1}, {750, 0.5f}, {825, 0}, {900, 0}}) {
        // Set again for each pair, because the step changes the speed of the engine.
        bench.Engine().engineRPM = rpm;
        bench.Engine().OnPhysicsStep();
        EXPECT_NEAR(bench.Engine().idleInput, idle, 1e-4f) << rpm;
    }
}

// The three speeds are idle at 750, peak torque at 4000 and the limit at 7000. The other keys lie
// between them: 750 + 0.55 * 3250 = 2537.5 and 4000 + 0.45 * 3000 = 5350. The curve is a share of
// the full torque, so it is 1 at the peak.
TEST(Engine, MakesItsCurveFromThreeSpeeds) {
    Bench bench;
    std::vector<float> speeds;
    for (const Curve::Key& key : bench.Engine().NMCurve.keys) speeds.push_back(key.x);
    EXPECT_EQ(speeds, (std::vector<float>{750, 2537.5f, 4000, 5350, 7000}));
    EXPECT_EQ(bench.Engine().NMCurve.At(4000), 1);

    bench.Engine().autoCreateNMCurve = false;  // drawn by hand, it stays as it is
    bench.Engine().NMCurve = {{{0, 1}, {8000, 1}}};
    // The hand-drawn curve has two keys, so five of them afterwards would mean that it was
    // overwritten.
    bench.Engine().CheckAndCreateNMCurve();
    EXPECT_EQ(bench.Engine().NMCurve.keys.size(), 2u);
}

// In neutral nothing holds the engine back. The limiter must cut in again and again, yet not in
// more than half of the 200 steps, and keep the speed within 5 % of 7000.
TEST(Engine, LimiterHoldsTheRedLineInNeutral) {
    Bench bench;
    bench.Gearbox().forceToNGear = true;
    bench.inputs->throttleInput = 1;
    bench.RunSeconds(3);
    int cuts = 0;
    for (int i = 0; i < 200; ++i) {
        bench.Run(1);
        cuts += bench.Engine().cutFuel;
        EXPECT_NEAR(bench.Engine().engineRPM, 7000, 350);
    }
    EXPECT_GT(cuts, 20);
    EXPECT_LT(cuts, 100);
}

TEST(Engine, GetsNoFuelWhileTheWheelsOverturnIt) {
    Bench bench;
    bench.Clutch().OverrideInput(0);
    bench.car.throttleInput_P = 1;
    // Just above the limit of 7000, though only at the wheels. With the clutch closed they would
    // drag the engine along, so the fuel is cut even at full throttle.
    bench.SetWheelsForEngineRpm(7100);
    bench.Engine().OnPhysicsStep();
    EXPECT_TRUE(bench.Engine().cutFuel);
    EXPECT_EQ(bench.Engine().fuelInput, 0);

    bench.SetWheelsForEngineRpm(4000);
    // One step below the limit is enough to give all the fuel back.
    bench.Engine().OnPhysicsStep();
    EXPECT_FALSE(bench.Engine().cutFuel);
    EXPECT_EQ(bench.Engine().fuelInput, 1);
}

// Multipliers and fuel limits are requests for the next step only, so whoever wants them to last
// must ask again before each step.
TEST(Engine, RequestsHoldForOneStep) {
    Bench bench;
    bench.Clutch().OverrideInput(0);
    bench.car.throttleInput_P = 1;
    ZELK_Engine& engine = bench.Engine();
    // Both speeds are set, and the wheels to match, so that nothing pulls the engine away from its
    // torque peak during the step.
    engine.engineRPM = engine.wantedEngineRPMRaw = 4000;
    bench.SetWheelsForEngineRpm(4000);
    engine.OnPhysicsStep();
    const float torque = engine.producedTorqueAsNM;
    ASSERT_NEAR(torque, 200, 2);

    engine.Multiply(1.5f);
    engine.LimitFuel(0.5f);
    // The lower limit wins whatever the order: 1.5 * 0.5 = 0.75 of the torque. If the later one
    // counted, it would be 1.2.
    engine.LimitFuel(0.8f);
    engine.OnPhysicsStep();
    EXPECT_NEAR(engine.producedTorqueAsNM, torque * 0.75f, 2);
    engine.OnPhysicsStep();
    EXPECT_NEAR(engine.producedTorqueAsNM, torque, 2);

    engine.Multiply(50);
    engine.OnPhysicsStep();
    // A multiplier of 50 is held at 1.8, which gives 360 N m.
    EXPECT_FLOAT_EQ(engine.producedTorqueAsNM, 1.8f * 200);
}

// Without throttle at 7000 rpm the engine holds the car back, and it does so on the driven wheels
// only.
TEST(Engine, BrakesThroughItsWheels) {
    Bench bench;
    bench.Clutch().OverrideInput(0);
    bench.car.throttleInput_P = 0;
    ZELK_Engine& engine = bench.Engine();
    engine.engineRPM = engine.wantedEngineRPMRaw = 7000;
    engine.engineVelocity = 0;
    bench.SetWheelsForEngineRpm(7000);
    // Clears what earlier steps left on the wheels, so that only this step is measured.
    for (ZELK_WheelCollider* wheel : bench.Rear().Wheels()) wheel->engineBrakeTorqueNm = 0;
    engine.OnPhysicsStep();
    // 15 % of 200 N m through first gear and final drive, half of it on each side.
    const float each = 0.15f * 200 * 4.35f * bench.Differential().finalDriveRatio / 2;
    for (ZELK_WheelCollider* wheel : bench.Rear().Wheels()) EXPECT_NEAR(wheel->engineBrakeTorqueNm, each, 0.02f * each);
    for (ZELK_WheelCollider* wheel : bench.Front().Wheels()) EXPECT_EQ(wheel->engineBrakeTorqueNm, 0);
}

// The final drive is chosen so that the last gear reaches the top speed at the engine's limit. A
// lower top speed therefore needs a larger ratio: 4.40 * 240 / 200 = 5.28.
TEST(Engine, FinalDriveFollowsFromTheTopSpeed) {
    Bench bench;
    ZELK_Engine& engine = bench.Engine();
    EXPECT_NEAR(bench.Differential().finalDriveRatio, 4.40f, 0.005f);
    EXPECT_NEAR(bench.car.maximumSpeed, 240, 0.1f);

    engine.maximumSpeed = 200;
    bench.Run(1);
    EXPECT_NEAR(bench.Differential().finalDriveRatio, 4.40f * 240 / 200, 0.005f);

    // Without wheels there is nothing to go by: the ratio stays.
    for (ZELK_WheelCollider* wheel : bench.Rear().Wheels()) wheel->SetIsLive(false);
    // With wheels this would double the ratio to 10.56.
    engine.maximumSpeed = 100;
    bench.Run(1);
    EXPECT_NEAR(bench.Differential().finalDriveRatio, 5.28f, 0.01f);
    for (ZELK_WheelCollider* wheel : bench.Rear().Wheels()) wheel->SetIsLive(true);

    // Works the other way round, from ratio to speed, and so replaces the 100 written above with
    // the 200 that belongs to 5.28.
    engine.RetrieveMaximumSpeed();
    EXPECT_NEAR(engine.maximumSpeed, 200, 0.1f);
    // A last gear with ratio 0 has no top speed and would lead to a division by zero, so the old
    // value stays.
    bench.Gearbox().gearRatios.back() = 0;
    engine.RetrieveMaximumSpeed();
    EXPECT_NEAR(engine.maximumSpeed, 200, 0.1f);
}

TEST(Engine, StartsAfterASecondAndStaysOffWhenStopped) {
    Bench bench;
    ZELK_Engine& engine = bench.Engine();
    engine.StopEngine();
    // Three seconds are enough for a stopped engine to run down to nearly 0.
    bench.RunSeconds(3);
    EXPECT_LT(engine.engineRPM, 1);
    EXPECT_EQ(engine.producedTorqueAsNM, 0);

    engine.StartEngine();
    // Still cranking after 0.9 s and running after 1.1 s, so a start takes about one second.
    bench.RunSeconds(0.9f);
    EXPECT_TRUE(engine.engineStarting);
    EXPECT_FALSE(engine.engineRunning);
    bench.RunSeconds(0.2f);
    EXPECT_TRUE(engine.engineRunning);

    // Switched off and on while it cranks, cranked again, and stopped: no earlier start may bring it up.
    engine.StopEngine();
    engine.StartEngine();
    engine.Reload();
    engine.StartEngine();
    engine.StopEngine();
    // Longer than the second a start needs, so a start left pending would show up by now.
    bench.RunSeconds(2);
    EXPECT_FALSE(engine.engineRunning);
}

// An input of 1 means open and 0 closed. Where the clutch settles depends on throttle, road speed,
// engine speed and the speed at which the wheels would turn the engine. The cases run from
// standing still to rolling too slowly for the gear.
TEST(Clutch, EngagesWithThrottleAndSpeed) {
    Bench bench;
    ZELK_Clutch& clutch = bench.Clutch();
    const struct {
        float throttle, kmh, engineRpm, wheelsTurnEngineAt;
        float settlesAt;
    } cases[] = {
        {0, 0, 750, 0, 1},                                                             // at rest
        {0.5f, 0, 1000, 0, 0.25f},                                                     // driving off, held open a little against stalling
        {0.5f, 0, 3000, 0, 0},     {0, 10, 1500, 5000, 0.5f}, {0, 20, 1500, 1200, 0},  // rolling in gear: the engine brakes
        {0, 20, 750, 375, 1},                                                          // too slow for the gear
    };
    for (const auto& [throttle, kmh, engineRpm, wheels, settlesAt] : cases) {
        bench.car.throttleInput_P = throttle;
        bench.car.speed = kmh;
        bench.car.engineRPM = engineRpm;
        bench.SetWheelsForEngineRpm(wheels);
        // The clutch moves at a limited rate, so a single step would not bring it to its place.
        for (int i = 0; i < 100; ++i) clutch.OnPhysicsStep();
        EXPECT_NEAR(clutch.clutchInput, settlesAt, 0.001f) << throttle << " " << kmh;
    }

    // 1.3 per second toward its place; in a shift at once.
    bench.car.throttleInput_P = 0;
    bench.car.speed = 0;
    // Without throttle at rest the clutch wants to open fully, so from the middle it moves upward,
    // by one step's worth.
    clutch.clutchInputRaw = 0.5f;
    clutch.OnPhysicsStep();
    EXPECT_NEAR(clutch.clutchInput, 0.5f + 1.3f * TestWorld::kStep, 1e-5f);
    bench.car.shiftingNow = true;
    // This torque must not get through, as the clutch is open from the first step of a shift.
    clutch.receivedTorqueAsNM = 100;
    clutch.OnPhysicsStep();
    EXPECT_EQ(clutch.clutchInput, 1);
    EXPECT_EQ(clutch.producedTorqueAsNM, 0);
}

// Each gear reaches the top speed times the last ratio over its own. First gear gives 200 * 0.85 /
// 4.35 = 39.1 km/h and the last one the full 200.
TEST(Gearbox, KnowsTheSpeedOfEachGear) {
    Bench bench;
    bench.car.maximumSpeed = 200;
    const float expected[] = {39.1f, 68.0f, 102.4f, 138.2f, 170.0f, 200.0f};
    const std::vector<float>& speeds = bench.Gearbox().TargetSpeeds();
    ASSERT_EQ(speeds.size(), std::size(expected));
    for (std::size_t gear = 0; gear < speeds.size(); ++gear) EXPECT_NEAR(speeds[gear], expected[gear], 0.05f) << gear;

    // Ratios of 0 must give a speed of 0 and not a division by zero.
    bench.Gearbox().InitGears(9);  // nine gears that nobody has given ratios
    for (float speed : bench.Gearbox().TargetSpeeds()) EXPECT_EQ(speed, 0);
    // A negative count leaves no gears at all, and the steps below must cope with the empty table.
    bench.Gearbox().InitGears(-1);
    bench.Run(2);
    EXPECT_EQ(bench.Gearbox().CurrentGearRatio(), 0);
}

// An upshift needs all of it at once: enough engine speed, wheels and car both fast enough, and a
// gear engaged. Each failing case changes one thing against the first. In second gear, which tops
// out at 68 km/h here, the speed mark lies between 54 and 55.
TEST(Gearbox, ShiftsUpWhenEngineWheelsAndCarAreFast) {
    const struct {
        float rpm, wheelsKmh, kmh;
        bool neutral, shifts;
    } cases[] = {{5600, 55, 55, false, true},
                 {5400, 55, 55, false, false},
                 {5600, 54, 55, false, false},
                 {5600, 55, 54, false, false},
                 {5600, 55, 55, true, false}};
    for (const auto& [rpm, wheelsKmh, kmh, neutral, shifts] : cases) {
        // Made anew for every case, since a shift under way would carry over into the next one.
        Bench bench;
        ZELK_Gearbox& gearbox = bench.Gearbox();
        if (neutral) gearbox.ShiftToN();
        gearbox.currentGear = 1;
        // Dates the last shift back, so that no waiting time after it can prevent this one.
        gearbox.lastTimeShifted = 0;
        bench.car.maximumSpeed = 200;
        bench.car.engineRPM = rpm;
        bench.car.wheelRPM2Speed = wheelsKmh;
        bench.car.speed = kmh;
        gearbox.OnPhysicsStep();
        EXPECT_EQ(gearbox.shiftingNow, shifts) << rpm << " " << wheelsKmh << " " << kmh << " " << neutral;
    }
}

TEST(Gearbox, ShiftsUpBelowTheRedLineWhateverItsShiftPoint) {
    TestWorld world;
    SmallCar driver;
    // This lies above the limit of 7000, so the engine can never reach it. The gearbox must still
    // shift before the limiter holds the car in first gear.
    driver.Gearbox().shiftUpRPM = 8000;
    driver.inputs->throttleInput = 1;
    world.RunSeconds(12);
    EXPECT_GE(driver.car.currentGear, 2);
    EXPECT_GT(driver.Speed(), 100);
}

// A shift takes a fixed time, during which no drive passes, and only then does the new gear count.
TEST(Gearbox, ShiftTakesItsTimeWithoutDrive) {
    Bench bench;
    ZELK_Gearbox& gearbox = bench.Gearbox();
    gearbox.transmissionType = ZELK_Gearbox::TransmissionType::Manual;
    gearbox.ShiftUp();
    gearbox.ShiftUp();  // refused: one at a time
    for (int i = 0; i < 9; ++i) {
        bench.Run(1);
        EXPECT_TRUE(gearbox.shiftingNow) << i;
        EXPECT_EQ(gearbox.gearInput, 0) << i;
    }
    // Three more steps leave some slack around the end of the shift. Gear 1 then shows that the
    // second request was dropped and not queued.
    bench.Run(3);
    EXPECT_FALSE(gearbox.shiftingNow);
    EXPECT_EQ(gearbox.currentGear, 1);
    EXPECT_EQ(gearbox.gearInput, 1);

    gearbox.ShiftToN();
    EXPECT_EQ(gearbox.currentGearState.gearState, ZELK_Gearbox::GearState::Neutral);
    // In neutral the same call goes back to the gear that was in before.
    gearbox.ShiftToN();
    EXPECT_EQ(gearbox.currentGearState.gearState, ZELK_Gearbox::GearState::InForwardGear);
    EXPECT_EQ(gearbox.currentGear, 1);
}

TEST(Gearbox, RefusesReverseAboveTwentyKmh) {
    Bench bench;
    ZELK_Gearbox& gearbox = bench.Gearbox();
    gearbox.transmissionType = ZELK_Gearbox::TransmissionType::Manual;
    // No step of the world runs until the shift has begun, so the speeds written here stay as they
    // are.
    bench.car.speed = 25;
    gearbox.ShiftDown();
    EXPECT_FALSE(gearbox.shiftingNow);
    bench.car.speed = 15;
    gearbox.ShiftDown();
    EXPECT_TRUE(gearbox.shiftingNow);
    bench.Run(15);
    EXPECT_TRUE(gearbox.IsInReverseGear());
    // Reverse uses the ratio of first gear with the sign turned.
    EXPECT_FLOAT_EQ(gearbox.CurrentGearRatio(), -4.35f);

    gearbox.transmissionType = ZELK_Gearbox::TransmissionType::Automatic_DNRP;
    gearbox.automaticGearSelector = ZELK_Gearbox::SemiAutomaticDNRPGear::D;
    // A step in D takes the car out of reverse first, so that the check further down sees reverse
    // being engaged anew.
    gearbox.OnPhysicsStep();
    gearbox.automaticGearSelector = ZELK_Gearbox::SemiAutomaticDNRPGear::R;
    bench.car.speed = 30;
    gearbox.OnPhysicsStep();
    // Above the limit R gives neutral for the time being. Once the car is down to 20 km/h, the
    // limit itself, reverse goes in without the selector being moved again.
    EXPECT_EQ(gearbox.currentGearState.gearState, ZELK_Gearbox::GearState::Neutral);
    bench.car.speed = 20;
    gearbox.OnPhysicsStep();
    EXPECT_TRUE(gearbox.IsInReverseGear());
}

// The selector puts the gearbox in neutral for N and P. A type without a selector would have no
// way out of that neutral, so the change of type has to engage first gear.
TEST(Gearbox, LeavesTheNeutralOfASelectorThatItNoLongerHas) {
    using enum ZELK_Gearbox::TransmissionType;
    Bench bench;
    ZELK_Gearbox& gearbox = bench.Gearbox();
    for (const auto selector : {ZELK_Gearbox::SemiAutomaticDNRPGear::N, ZELK_Gearbox::SemiAutomaticDNRPGear::P})
        for (const auto type : {Automatic, Manual}) {
            gearbox.transmissionType = Automatic_DNRP;
            gearbox.automaticGearSelector = selector;
            bench.Run(1);
            EXPECT_EQ(gearbox.gearInput, 0);
            gearbox.transmissionType = type;
            bench.Run(1);
            EXPECT_EQ(gearbox.gearInput, 1);
            EXPECT_EQ(gearbox.currentGear, 0);
        }

    // The driver's own choice stays, also when it comes at once.
    gearbox.transmissionType = Automatic_DNRP;
    gearbox.automaticGearSelector = ZELK_Gearbox::SemiAutomaticDNRPGear::D;
    bench.Run(1);
    gearbox.transmissionType = Manual;
    // Called before any step has seen the new type, so this neutral could be mistaken for one left
    // by the selector. It must still hold two steps later.
    gearbox.ShiftToN();
    bench.Run(2);
    EXPECT_EQ(gearbox.gearInput, 0);
}

TEST(Gearbox, SurvivesAGearFromOutsideBeyondItsTable) {
    Bench bench;
    ZELK_Gearbox& gearbox = bench.Gearbox();
    // Far beyond the six gears. The last one is used instead, with its ratio of 0.85, and it stays
    // in as gear 5 when the override ends.
    gearbox.OverrideGear(500, 1, ZELK_Gearbox::GearState::InForwardGear);
    bench.Run(2);
    EXPECT_FLOAT_EQ(gearbox.CurrentGearRatio(), 0.85f);
    gearbox.DisableOverride();
    EXPECT_EQ(gearbox.currentGear, 5);

    gearbox.gearRatios.resize(3);  // a shorter table while a high gear is in
    // Fast enough to ask for an upshift while gear 5 already lies beyond the three that are left.
    // The last of those, at 1.66, must be used.
    bench.car.engineRPM = 6000;
    gearbox.OnPhysicsStep();
    EXPECT_FLOAT_EQ(gearbox.CurrentGearRatio(), 1.66f);
}

// While a shift runs, the gearbox suggests a throttle that brings the engine to the speed it will
// have in the next gear. From 5000 rpm in first that is 5000 * 2.5 / 4.35 = 2874.
TEST(Gearbox, HoldsTheThrottleInAShift) {
    Bench bench;
    ZELK_Gearbox& gearbox = bench.Gearbox();
    gearbox.revMatchOnShift = true;
    bench.car.throttleInput_P = 1;
    bench.car.engineRPM = 5000;
    bench.SetWheelsForEngineRpm(5000);
    gearbox.ShiftToGear(1);
    bench.SetWheelsForEngineRpm(5000);
    float throttle = 0;
    // The engine already turns faster than second gear needs, so there is nothing to catch up on.
    ASSERT_TRUE(gearbox.TryGetShiftThrottle(5000, 0, throttle));
    EXPECT_FLOAT_EQ(throttle, 0.5f);
    ASSERT_TRUE(gearbox.TryGetShiftThrottle(2000, 0, throttle));  // 874 rpm below those of the next gear
    // The gap is divided by 1000 rpm, so 874 missing give 0.874.
    EXPECT_NEAR(throttle, 0.874f, 0.001f);
}

// A torque of 100 becomes 373 N m after the final drive of 3.73, or 186.5 per side. Open moves the
// share by the difference in speed over the sum: 40 / 200 = 0.2 leaves the faster side 0.3, or
// 111.9. Limited moves it by a fifth of that, to 0.46. The other types always split evenly.
TEST(Differential, SplitsTorqueByType) {
    using enum ZELK_Differential::DifferentialType;
    const struct {
        ZELK_Differential::DifferentialType type;
        float leftRpm, rightRpm, torque;
        float left, right;  // N m
    } cases[] = {
        {Open, 100, 100, 100, 186.5f, 186.5f},      {Open, 0, 0, 100, 186.5f, 186.5f},         {Open, 120, 80, 100, 111.9f, 261.1f},
        {Open, 80, 120, 100, 261.1f, 111.9f},       {Open, -120, -80, -100, -111.9f, -261.1f}, {Limited, 120, 80, 100, 171.58f, 201.42f},
        {FullLocked, 120, 80, 100, 186.5f, 186.5f}, {Direct, 120, 80, 100, 186.5f, 186.5f},
    };
    Bench bench;
    ZELK_Differential& differential = bench.Differential();
    differential.finalDriveRatio = 3.73f;
    for (const auto& c : cases) {
        differential.differentialType = c.type;
        bench.SetWheelRpm(c.leftRpm, c.rightRpm);
        differential.ReceiveOutput({c.torque});
        differential.OnPhysicsStep();
        EXPECT_NEAR(differential.outputLeft, c.left, 0.01f) << static_cast<int>(c.type) << " " << c.leftRpm;
        EXPECT_NEAR(differential.outputRight, c.right, 0.01f) << static_cast<int>(c.type) << " " << c.leftRpm;
    }

    // Against a lost wheel, whose speed is 0, the other one keeps its half.
    differential.differentialType = Open;
    bench.Rear().leftWheelCollider->SetIsLive(false);
    // By the open rule the whole difference would go against the turning wheel and leave it
    // nothing.
    bench.SetWheelRpm(0, 100);
    differential.ReceiveOutput({100});
    differential.OnPhysicsStep();
    EXPECT_NEAR(differential.outputRight, 186.5f, 0.01f);
}

TEST(Axle, SharesItsBrakes) {
    using enum ZELK_Gearbox::SemiAutomaticDNRPGear;
    const struct {
        float brake, handbrake;
        ZELK_Gearbox::SemiAutomaticDNRPGear selector;
        float front, rear;  // N m per wheel
    } cases[] = {
        {1, 0, D, 2500, 1625}, {0.5f, 0, D, 1250, 812.5f}, {0, 0.19f, D, 0, 0},
        {0, 0.2f, D, 0, 500},  {0, 0, P, 2500, 2500},      {0, 1, P, 2500, 5000},
    };
    Bench bench;
    bench.Gearbox().transmissionType = ZELK_Gearbox::TransmissionType::Automatic_DNRP;
    for (const auto& c : cases) {
        bench.Gearbox().automaticGearSelector = c.selector;
        bench.car.brakeInput_P = c.brake;
        bench.car.handbrakeInput_P = c.handbrake;
        for (const auto& [axle, torque] : {std::pair{&bench.Front(), c.front}, {&bench.Rear(), c.rear}}) {
            // Clears the torque of the previous case, so that only this step's share is compared.
            for (ZELK_WheelCollider* wheel : axle->Wheels()) wheel->brakeTorque = 0;
            axle->OnPhysicsStep();
            for (ZELK_WheelCollider* wheel : axle->Wheels())
                EXPECT_NEAR(wheel->brakeTorque, torque, 0.01f) << c.brake << " " << c.handbrake;
        }
    }
}

TEST(Axle, SteersAndLosesItsDriveWithoutNewTorque) {
    Bench bench;
    bench.car.steerInput_P = 1;
    for (int i = 0; i < 13; ++i) bench.Front().OnPhysicsStep();
    EXPECT_NEAR(bench.Front().steerAngle, 39, 0.01f);  // 3 degrees a step
    // A full step would lead to 42 degrees, so the angle stops at its limit of 40.
    bench.Front().OnPhysicsStep();
    EXPECT_NEAR(bench.Front().steerAngle, 40, 0.01f);

    // Torque given once serves one step only. An axle that is no longer fed therefore stops
    // driving by itself.
    bench.Rear().ReceiveOutput(100, 120);
    bench.Rear().OnPhysicsStep();
    EXPECT_EQ(bench.Rear().producedMotorTorqueNM_Right, 120);
    bench.Rear().OnPhysicsStep();
    EXPECT_EQ(bench.Rear().producedMotorTorqueNM_Right, 0);
}

// Above the limit the fuel falls to 0 within 2 km/h, and a force against the motion grows as it
// does: half of it at 101, which is 13500 N, and all 27000 N from 102 on.
TEST(Limiter, CutsTheFuelWithinTwoKmh) {
    Bench bench;
    ZELK_Limiter& limiter = *bench.car.OtherAddonsManager()->Limiter();
    limiter.limitSpeedAtGear = {100};
    bench.car.throttleInput_P = 1;
    // Gives the force a direction to work against. The speed that is compared with the limit is
    // the field set in the loop.
    bench.car.Rigid()->SetVelocity({0, 0, 28});
    for (const auto& [kmh, fuel] : {std::pair{100.0f, 1.0f}, {101, 0.5f}, {102, 0}, {150, 0}}) {
        bench.car.speed = kmh;
        // Forces of earlier rounds are still pending because the world does not step here, so only
        // the difference counts.
        const Vector3 before = bench.car.Rigid()->PendingForce(TestWorld::kStep);
        // Must come before the engine's step, which is the one that uses up the fuel limit.
        limiter.OnPhysicsStep();
        bench.Engine().OnPhysicsStep();
        EXPECT_EQ(limiter.limitingNow, kmh > 100);
        EXPECT_NEAR(bench.Engine().fuelInput, fuel, 0.001f) << kmh;
        EXPECT_NEAR((bench.car.Rigid()->PendingForce(TestWorld::kStep) - before).z, -20 * 1350 * (1 - fuel), 1) << kmh;
    }
    limiter.CreateLimits();
    // The speed is still 150 from the last round, so the fresh limits alone must end the limiting.
    limiter.OnPhysicsStep();
    EXPECT_FALSE(limiter.limitingNow);
}

// The rate is checked at both ends of the range, idling without throttle and flat out. After that
// the tank runs dry, which has to stop the engine and be told once, not in every frame.
TEST(FuelTank, BurnsByThrottleAndSpeedAndStopsTheEngineOnce) {
    Bench bench;
    ZELK_FuelTank& tank = *bench.car.OtherAddonsManager()->FuelTank();
    int told = 0;
    ZELK_Events::OnZELKFuelEmpty.Add(bench.car, [&told](ZELK_CarController&) { ++told; });

    bench.car.throttleInput_V = 0;
    bench.Engine().engineRPM = 800;
    tank.OnFrame();
    EXPECT_NEAR(tank.currentLitersPerHour, 1.137f, 0.001f);
    bench.car.throttleInput_V = 1;
    bench.Engine().engineRPM = 7000;
    tank.OnFrame();
    EXPECT_NEAR(tank.currentLitersPerHour, 25, 0.001f);

    // Even at the idle rate this lasts only about 0.03 s, so the tank is empty early in the ten
    // steps below.
    tank.fuelTankCapacity = 1e-5f;
    bench.Run(10);
    EXPECT_FALSE(bench.Engine().engineRunning);
    EXPECT_EQ(tank.fuelTankFillAmount, 0);
    EXPECT_EQ(told, 1);
    // A fill level taken as a share of this capacity would be 0 / 0, which must not end up as NaN.
    tank.fuelTankCapacityDefault = 0;  // no tank at all is an empty one
    tank.OnFrame();
    EXPECT_EQ(tank.fuelTankFillAmount, 0);
}

// Firing needs the button together with at least half the throttle. It ends by itself after 3 s
// with a single notice, even though both are still held.
TEST(Nitrous, FiresForThreeSecondsAndComesBack) {
    Bench bench;
    ZELK_Nos& nos = *bench.car.OtherAddonsManager()->Nos();
    int told = 0;
    ZELK_Events::OnZELKNosEmpty.Add(bench.car, [&told](ZELK_CarController&) { ++told; });

    *bench.inputs = {.throttleInput = 0.4f, .nosInput = 1};
    bench.RunSeconds(0.5f);
    EXPECT_FALSE(nos.nosInUse);  // not without half the throttle
    bench.inputs->throttleInput = 1;
    bench.RunSeconds(1);
    EXPECT_TRUE(nos.nosInUse);
    // Adds up to 3.2 s of firing, just past the end.
    bench.RunSeconds(2.2f);
    EXPECT_FALSE(nos.nosInUse);
    EXPECT_EQ(told, 1);

    *bench.inputs = {};
    bench.RunSeconds(3);
    // Three seconds without the button bring back little more than a third, so filling is slower
    // than firing.
    EXPECT_NEAR(nos.amount, 0.37f, 0.05f);
    // A duration of 0 would be a divisor of zero, and the amount has to come out as 0 instead.
    nos.durationTime = 0;
    nos.OnFrame();
    EXPECT_EQ(nos.amount, 0);
}
