/*
 * Checks how raw inputs turn into what the car acts on, and whose inputs count when several
 * sources compete. FloatingCar builds a car without gravity or wheels, and its Drive sets the
 * speed anew before each step. The driving cases write into a shared record, run some steps and
 * read the result from the input component. The control cases pass records through handles, a
 * replay lock or an override, and check which one holds once its giver is replaced, destroyed or
 * done.
 */
#include <gtest/gtest.h>

#include "engine/core/World.h"
#include "engine/physics/Physics.h"
#include "engine/physics/RigidBody.h"
#include "tests/support/TestWorld.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/control/ZELK_Input.h"
#include "vehicle/drivetrain/ZELK_Gearbox.h"

using engine::SceneObject;
using engine::Shared;
using engine::World;

namespace {

// A car without wheels that floats at the speed it is given.
struct FloatingCar {
    // The object stays inactive while its parts are added, so they start together when all of them
    // are there. Gravity is global to the process, which is why the destructor puts it back for
    // later tests.
    FloatingCar() {
        engine::Physics::gravity = {};
        root.SetActive(false);
        root.Add<engine::RigidBody>();
        car = &root.Add<ZELK_CarController>();
        car->ineffectiveBehavior = true;
        input = &root.AddChild("Inputs").Add<ZELK_Input>();
        gearbox = &root.AddChild("Gearbox").Add<ZELK_Gearbox>();
        root.SetActive(true);
        input->OverrideInputs(record);
    }
    ~FloatingCar() { engine::Physics::gravity = {0, -9.81f, 0}; }

    // Sets the speed before every step, so forces acting within a step cannot add up. 50 km/h
    // becomes 13.9 m/s along z.
    void Drive(float kmh, int frames = 3) {
        for (; frames > 0; --frames) {
            car->Rigid()->SetVelocity({0, 0, kmh / 3.6f});
            world.Run(1);
        }
    }

    // Must stay above root: members are initialized in this order, and World::Create needs a
    // world.
    TestWorld world;
    SceneObject& root = World::Create("Car");
    ZELK_CarController* car = nullptr;
    ZELK_Input* input = nullptr;
    ZELK_Gearbox* gearbox = nullptr;
    Shared<ZELK_Inputs> record;
};

}

TEST(VehicleInput, DeadZonesKeepTheFullRange) {
    // What lies beyond the dead zone is stretched to the full range: (0.525 - 0.05) / 0.95 = 0.5.
    // The sign is kept.
    for (const auto& [raw, result] : {std::pair(0.05f, 0.0f), {0.04f, 0.0f}, {0.525f, 0.5f}, {1.0f, 1.0f}, {-1.0f, -1.0f}})
        EXPECT_NEAR(ZELK_Input::ApplyDeadzone(raw, 0.05f), result, 1e-6f) << raw;
}

// Steering falls by 0.008 per km/h. That line would reach -1 at 250 km/h, so a floor of 0.15 takes
// over.
TEST(VehicleInput, SteersLessAtSpeed) {
    FloatingCar test;
    test.record->steerInput = 1;
    for (const auto& [kmh, steer] : {std::pair(0.0f, 1.0f), {50.0f, 0.6f}, {100.0f, 0.2f}, {250.0f, 0.15f}}) {
        test.Drive(kmh);
        EXPECT_NEAR(test.input->steerInput, steer, 0.01f) << kmh;
    }
}

TEST(VehicleInput, TheBrakeHeldAtRestDrivesBackwards) {
    FloatingCar test;
    test.record->brakeInput = 1;
    // Sixty steps leave time for the shift into reverse. After it the pedals are swapped, and the
    // brake pedal works as throttle.
    test.Drive(0, 60);
    EXPECT_TRUE(test.gearbox->IsInReverseGear());
    EXPECT_EQ(test.input->throttleInput, 1);
    EXPECT_EQ(test.input->brakeInput, 0);

    // The car must already roll backwards when the pedal is let go. It then keeps reverse at 5
    // km/h and leaves it at 2.
    test.Drive(-5);
    test.record->brakeInput = 0;
    test.Drive(-5, 60);
    EXPECT_TRUE(test.gearbox->IsInReverseGear());
    test.Drive(-2, 60);
    EXPECT_FALSE(test.gearbox->IsInReverseGear());
}

TEST(VehicleInput, CruiseControlEndsWithTheBrake) {
    FloatingCar test;
    test.input->SetCruiseControl(true, 80);
    test.Drive(78);
    // The record's throttle is 0, so this half throttle comes from cruise control alone, for the
    // missing 2 km/h.
    EXPECT_NEAR(test.input->throttleInput, 0.5f, 0.02f);
    test.record->brakeInput = 0.1f;
    test.Drive(78);
    EXPECT_FALSE(test.input->cruiseControl);
}

TEST(VehicleInput, AMissingRecordKeepsTheLastValues) {
    FloatingCar test;
    test.record->throttleInput = 1;
    test.Drive(30);
    test.input->OverrideInputs(nullptr);
    test.Drive(0, 30);  // auto-reverse and pedal swap have nothing to read
    EXPECT_EQ(test.input->throttleInput, 1);
}

// Asking again as the same owner is silent, but it still makes the older handle invalid. A change
// of owner is logged once, and only the newest handle can set a record.
TEST(VehicleControl, OnlyTheLatestOwnerDrives) {
    FloatingCar test;
    SceneObject& a = World::Create("A");
    SceneObject& b = World::Create("B");

    ZELK_Input::ControlHandle first = test.input->AcquireControl(&a);
    ZELK_Input::ControlHandle renewed = test.input->AcquireControl(&a);
    EXPECT_FALSE(first.IsValid());
    EXPECT_EQ(TestWorld::Logged("ZELK_Input: "), 0);

    ZELK_Input::ControlHandle second = test.input->AcquireControl(&b);
    EXPECT_EQ(TestWorld::Logged("ZELK_Input: control of 'Car' passed from 'A (engine.SceneObject)' to 'B (engine.SceneObject)'. "
                                "The previous handle is now invalid."),
              1);
    EXPECT_FALSE(renewed.Set({}));
    EXPECT_TRUE(second.Set(test.record));
    EXPECT_TRUE(test.input->overrideExternalInputs);

    second.Release();
    EXPECT_FALSE(test.input->IsControlled());
    EXPECT_FALSE(test.input->overridePlayerInputs);
    EXPECT_FALSE(test.input->overrideExternalInputs);
}

TEST(VehicleControl, AnOwnersRecordOutlastsPresetsAndLocks) {
    FloatingCar test;
    test.record->throttleInput = 1;
    // The handle is a temporary and gone at once, so control must not end with its handle.
    test.input->AcquireControl(test.input).Set(test.record);
    test.input->ResetInputs();  // as a preset does
    test.Drive(0);
    EXPECT_EQ(test.input->throttleInput, 1);
    for (const bool state : {false, true}) {
        test.car->SetCanControl(state);
        test.Drive(0);
    }
    EXPECT_EQ(test.input->throttleInput, 1);
}

TEST(VehicleControl, WhoLetsGoLeavesNoPedalPressed) {
    FloatingCar test;
    // Another car is the player's, so no player inputs replace the record once it is gone, and the
    // old throttle has to be cleared.
    ZELK_SceneManager::Instance().RegisterPlayer(&World::Create("Player's").Add<ZELK_CarController>());
    test.record->throttleInput = 1;
    test.Drive(0);
    EXPECT_EQ(test.input->throttleInput, 1);
    test.input->DisableOverrideInputs();
    test.Drive(0);
    EXPECT_EQ(test.input->throttleInput, 0);
}

TEST(VehicleControl, IsTakenBackFromAnOwnerThatWasDestroyed) {
    FloatingCar test;
    SceneObject& owner = World::Create("Script");
    const ZELK_Input::ControlHandle handle = test.input->AcquireControl(&owner);
    World::DestroyNow(&owner);
    // The loss is noticed only in the next step, so until then the car still counts as controlled.
    EXPECT_TRUE(test.input->IsControlled());
    test.Drive(0, 1);
    EXPECT_FALSE(handle.IsValid());
    EXPECT_FALSE(test.input->overridePlayerInputs);
    EXPECT_EQ(TestWorld::Logged("ZELK_Input: "), 1);
}

TEST(VehicleControl, WhatOthersWriteDuringAReplayHoldsAfterIt) {
    FloatingCar test;
    Shared<ZELK_Inputs> replayed, later;
    replayed->throttleInput = 0.03f;  // below the dead zone, which does not apply

    test.input->BeginReplayLock();
    test.input->SetReplayInputs(replayed);
    // Read without a step between, since replay inputs apply at once.
    EXPECT_EQ(test.input->throttleInput, 0.03f);
    test.input->OverrideInputs(later);
    test.Drive(0);
    EXPECT_EQ(test.input->inputs, replayed);

    // The record given during the lock was kept aside and moves in now.
    test.input->EndReplayLock();
    EXPECT_EQ(test.input->inputs, later);
    EXPECT_TRUE(test.input->overridePlayerInputs);
    EXPECT_FALSE(test.input->overrideExternalInputs);
}
