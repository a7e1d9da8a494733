/*
 * Spawns a demo vehicle, drives it by script and lets one test routine at a time work on it. Start
 * hands the run to Supervise, which keeps testRunning true until the run returns or is cut off;
 * Stop, OnDisable and an exception lead to EndEarly, which gives the vehicle back. The driving
 * helpers write to the vehicle's input module, and the reading helpers turn its body's state into
 * km/h and degrees. ResetVehicle, Speed and the other helpers that use vehicle unchecked need one
 * to be present, which WhileVehicleLasts ensures for a running test.
 */
#include "selfcheck/driving/ZELK_DrivingBench.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <utility>

#include "engine/core/Finally.h"
#include "engine/core/World.h"
#include "engine/physics/RigidBody.h"
#include "selfcheck/ZELK_BenchText.h"
#include "selfcheck/driving/ZELK_BenchPanel.h"
#include "vehicle/ZELK.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/control/ZELK_Input.h"
#include "vehicle/control/ZELK_Stability.h"
#include "vehicle/drivetrain/ZELK_Axle.h"
#include "vehicle/settings/ZELK_DemoVehicles.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;
using namespace ZELK_BenchText;

namespace {

constexpr float kSpawnHeight = 0.5f;  // m above the spawn point
constexpr double kSettleTime = 0.5;   // s on its wheels before a test begins

std::span<const Ref<ZELK_CarController>> DemoVehicles() {
    // A missing registry gives an empty span, so callers need to test only for emptiness.
    const auto registry = ZELK_DemoVehicles::Instance();
    return registry ? std::span(registry->vehicles) : std::span<Ref<ZELK_CarController>>();
}

}

// The vehicle

void ZELK_DrivingBench::OnCreate() {
    if (SceneObject* const found = World::FindObject("ZELK_SpawnPoint")) spawnPoint = found;
}

// Without a spawn point this is one kUp from the world's origin; SpawnVehicle and ResetVehicle add
// their own height to it.
Vector3 ZELK_DrivingBench::SpawnPosition() const { return spawnPoint ? spawnPoint->Position() : kUp; }

Quaternion ZELK_DrivingBench::SpawnRotation() const { return spawnPoint ? spawnPoint->Rotation() : Quaternion(); }

void ZELK_DrivingBench::SpawnVehicle() {
    const std::span templates = DemoVehicles();
    // This must come before the clamp, whose upper bound would be -1 for an empty list. With three
    // templates an index of 7 becomes 2.
    if (templates.empty()) return;
    selectedVehicleIndex = std::clamp(selectedVehicleIndex, 0, static_cast<int>(templates.size()) - 1);

    // The local Ref keeps hold of the old car, since activePlayerVehicle need not name it any more
    // once the car is deregistered.
    if (const Ref<ZELK_CarController> previous = ZELKSceneManager().activePlayerVehicle) {
        ZELK::DeRegisterPlayerVehicle();
        World::Destroy(&previous->Host());
    }
    vehicle =
        ZELK::SpawnKWEP(templates[selectedVehicleIndex].get(), SpawnPosition() + kUp * kSpawnHeight, SpawnRotation(), true, true, true);
    // The hook runs even if nothing was spawned, so an override has to check vehicle itself.
    OnVehicleSpawned();
}

std::string ZELK_DrivingBench::SelectedVehicleName(std::string missing) const {
    const std::span templates = DemoVehicles();
    const bool present = selectedVehicleIndex >= 0 && selectedVehicleIndex < std::ssize(templates) && templates[selectedVehicleIndex];
    return present ? templates[selectedVehicleIndex]->Host().name : missing;
}

// Runs

void ZELK_DrivingBench::Start(Routine run) { activeTestCoroutine = StartRoutine(Supervise(std::move(run))); }

// A run also ends with an exception, with its vehicle, and with the object that the bench is on.
Routine ZELK_DrivingBench::Supervise(Routine run) {
    testRunning = true;
    // Runs when the coroutine's frame is destroyed, be it by an exception or because the routine
    // is dropped while it waits. After a normal return testRunning is already false and this does
    // nothing.
    const Finally end{[this] {
        if (testRunning) EndEarly();
    }};
    co_await std::move(run);
    // A run that returns normally gets no GiveBack from here, so it must have undone its own
    // changes. Clearing testRunning comes last because that is what disarms the cleanup above.
    if (!vehicle) testStatus = kVehicleLost;
    testRunning = false;
}

// Advances the test by hand, one stretch between two waits at a time, and checks the vehicle
// before each stretch. When the vehicle is gone the loop ends, and the half-finished test is
// destroyed with this frame, so the destructors of its locals still run.
Routine ZELK_DrivingBench::WhileVehicleLasts(Routine test) {
    while (vehicle && test.Advance()) co_await test.Pending();
}

void ZELK_DrivingBench::Stop() {
    // The routine is stopped first, so that it cannot override the inputs again after they have
    // been released.
    activeTestCoroutine.Stop();
    EndEarly();
}

void ZELK_DrivingBench::EndEarly() {
    GiveBack();
    testStatus = "Stopped";
    testRunning = false;
}

void ZELK_DrivingBench::OnDisable() {
    // Without the check, disabling an idle bench would replace the status of its last run with
    // "Stopped".
    if (testRunning) Stop();
}

bool ZELK_DrivingBench::RequireStability() {
    if (!Stability()) testStatus = "Vehicle has no Stability component";
    return Stability() != nullptr;
}

// Driving

void ZELK_DrivingBench::ResetVehicle() {
    // Moving the car does not take away its motion, so both velocities are cleared as well;
    // otherwise a test would begin with the speed and spin of the one before. The car then drops
    // from resetHeight, and ResetAndSettle gives it time to land.
    vehicle->Host().SetPosition(SpawnPosition() + kUp * resetHeight);
    vehicle->Host().SetRotation(SpawnRotation());
    vehicle->Rigid()->SetVelocity({});
    vehicle->Rigid()->SetAngularVelocity({});
    ReleaseInputs();
}

Routine ZELK_DrivingBench::ResetAndSettle(std::string status) {
    testStatus = std::move(status);
    ResetVehicle();
    co_await Seconds(kSettleTime);
}

void ZELK_DrivingBench::OverrideInputs(float throttle, float brake, float steer, float handbrake) {
    ZELK_Input* const driver = Inputs();
    if (!driver) return;
    // Only a bench with rawInputs touches this flag, here and in ReleaseInputs; for other benches
    // it stays as it was.
    if (rawInputs) driver->overrideExternalInputs = true;
    Shared<ZELK_Inputs> record;
    *record = {.throttleInput = throttle, .brakeInput = brake, .steerInput = steer, .handbrakeInput = handbrake};
    driver->OverrideInputs(record);
}

void ZELK_DrivingBench::ReleaseInputs() {
    ZELK_Input* const driver = Inputs();
    if (!driver) return;
    if (rawInputs) driver->overrideExternalInputs = false;
    driver->DisableOverrideInputs();
}

// Gives up after the timeout without telling the caller, who goes on at whatever speed was
// reached: AccelerateTo(65, 15) ends at the first frame with 65 km/h, or after 15 s. The inputs
// are set once and stay in force afterwards.
Routine ZELK_DrivingBench::AccelerateTo(float kmh, float timeoutSeconds) {
    OverrideInputs(1, 0, 0, 0);
    for (const Window runUp(timeoutSeconds); Speed() < kmh && runUp.Open();) co_await NextFrame();
}

// Reading the vehicle

float ZELK_DrivingBench::Speed() const { return vehicle->absoluteSpeed(); }

// The body turns in rad/s, so -1.5 becomes about -86 deg/s.
float ZELK_DrivingBench::YawRate() const { return glm::degrees(vehicle->Rigid()->AngularVelocity().y); }

float ZELK_DrivingBench::DriftAngle() const {
    constexpr float kAtRest = 0.1f;  // (m/s)^2
    const Vector3 velocity = vehicle->Rigid()->Velocity(), forward = vehicle->Host().Forward();
    // Below about 0.32 m/s, the root of 0.1, the direction of the velocity means little and the
    // angle counts as 0.
    if (glm::dot(velocity, velocity) <= kAtRest) return 0;
    const float angle = AngleBetween(forward, velocity);
    // The angle between two vectors has no sign, so the vertical part of the cross product
    // supplies it. With the nose along (0, 0, 1) and a velocity of (1, 0, 1) it is 1, which gives
    // +45 degrees.
    return glm::cross(forward, velocity).y < 0 ? -angle : angle;
}

Vector3 ZELK_DrivingBench::LocalVelocity() const { return vehicle->Host().DirectionToLocal(vehicle->Rigid()->Velocity()); }

ZELK_Input* ZELK_DrivingBench::Inputs() const { return vehicle ? vehicle->Inputs() : nullptr; }

ZELK_Stability* ZELK_DrivingBench::Stability() const { return vehicle ? vehicle->Stability() : nullptr; }

ZELK_DrivingBench::PerWheel<ZELK_WheelCollider*> ZELK_DrivingBench::Wheels() const {
    const ZELK_Stability* const aids = Stability();
    if (!aids) return {};
    const auto wheel = [](const Ref<ZELK_Axle>& axle, Ref<ZELK_WheelCollider> ZELK_Axle::*side) {
        return axle ? ((*axle).*side).get() : nullptr;
    };
    // The order must be that of WheelSlot, because callers index the array with it.
    return {wheel(aids->frontAxle, &ZELK_Axle::leftWheelCollider), wheel(aids->frontAxle, &ZELK_Axle::rightWheelCollider),
            wheel(aids->rearAxle, &ZELK_Axle::leftWheelCollider), wheel(aids->rearAxle, &ZELK_Axle::rightWheelCollider)};
}

// Pieces of the panels

bool ZELK_DrivingBench::DrawVehicleSelector(ZELK_BenchPanel& panel) {
    const int count = static_cast<int>(DemoVehicles().size());
    if (count == 0) return false;
    constexpr float kArrow = 30;
    Panels& ui = panel.ui;
    ui.Label("Vehicle", panel.header);
    const auto row = ui.Row();
    // The button is drawn first and testRunning checked after it, so the arrows stay visible
    // during a run but change nothing. Adding count - 1 steps back without a negative remainder:
    // with three vehicles, index 0 goes to (0 + 2) % 3 = 2.
    if (ui.Button("<", kArrow) && !testRunning) selectedVehicleIndex = (selectedVehicleIndex + count - 1) % count;
    ui.Label(SelectedVehicleName("---"), panel.header, -kArrow);
    if (ui.Button(">", kArrow) && !testRunning) selectedVehicleIndex = (selectedVehicleIndex + 1) % count;
    return true;
}

void ZELK_DrivingBench::DrawFreeDriveButton(ZELK_BenchPanel& panel, float height) {
    if (!panel.Button(freeDriveMode ? "Disable Free Drive" : "Enable Free Drive", height, !testRunning)) return;
    freeDriveMode = !freeDriveMode;
    // Drops an override that a script may have left behind, which would otherwise keep the player
    // from the controls.
    if (freeDriveMode) ReleaseInputs();
}

void ZELK_DrivingBench::DrawStatus(ZELK_BenchPanel& panel) const {
    panel.ui.Label("Status:", panel.header);
    panel.ui.Label(testStatus, testRunning ? panel.active : panel.label);
}

void ZELK_DrivingBench::DrawAidLamps(ZELK_BenchPanel& panel) const {
    const ZELK_Stability* const aids = Stability();
    if (!aids) return;
    const auto row = panel.ui.Row();
    panel.Lamp("ESP: ", aids->ESPEngaged, 80);
    panel.Lamp("ABS: ", aids->ABSEngaged, 80);
    panel.Lamp("TCS: ", aids->TCSEngaged, 80);
}

void ZELK_DrivingBench::DrawWheelTable(ZELK_BenchPanel& panel) const {
    constexpr float kNameColumn = 40, kColumn = 75;
    constexpr float kSliding = 0.3f, kBraking = 10;  // slip, N m
    Panels& ui = panel.ui;
    ui.Space(5);
    {
        const auto row = ui.Row();
        ui.Label("Wheel", panel.smallLabel, kNameColumn);
        for (const char* const heading : {"Fwd Slip", "Side Slip", "Brake Nm", "Motor Nm"}) ui.Label(heading, panel.smallLabel, kColumn);
    }
    const PerWheel<ZELK_WheelCollider*> wheels = Wheels();
    for (const WheelSlot slot : kWheelSlots) {
        // A missing wheel keeps its row and shows zeros, so the table does not change its height.
        ZELK_WheelCollider* const wheel = wheels[slot];
        const float brake = wheel ? wheel->AppliedBrakeTorque() : 0;
        const auto row = ui.Row();
        ui.Label(EnumName(slot), panel.label, kNameColumn);
        for (const float slip : {wheel ? wheel->ForwardSlip() : 0, wheel ? wheel->SidewaysSlip() : 0})
            ui.Label(F3(slip), std::abs(slip) > kSliding ? panel.fail : panel.label, kColumn);
        ui.Label(F0(brake), brake > kBraking ? panel.active : panel.label, kColumn);
        ui.Label(F0(wheel ? wheel->AppliedMotorTorque() : 0), panel.label, kColumn);
    }
}
