// The ESP bench's vehicle, its samples and their export. The rest: ZELK_ESPDetailedTest_Courses.cpp, _Grading.cpp and _Panel.cpp.

#include "selfcheck/driving/ZELK_ESPDetailedTest.h"

#include <algorithm>
#include <cmath>

#include "damage/ZELK_Damage.h"
#include "damage/ZELK_DetachablePart.h"
#include "engine/core/Log.h"
#include "selfcheck/ZELK_BenchReport.h"
#include "selfcheck/ZELK_BenchText.h"
#include "vehicle/ZELK.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/control/ZELK_Input.h"
#include "vehicle/drivetrain/ZELK_Axle.h"
#include "vehicle/drivetrain/ZELK_Axles.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;
using namespace ZELK_BenchText;

ZELK_ESPDetailedTest::ZELK_ESPDetailedTest() {
    // These belong to the base class, so they can be set only in the body and not in an
    // initialiser list.
    resetHeight = 0.8f;
    rawInputs = true;
}

void ZELK_ESPDetailedTest::OnCreate() {
    // The base looks up the spawn point, so this override has to call it. The graphs are made here
    // because OnPhysicsStep uses them without a check.
    ZELK_DrivingBench::OnCreate();
    graphs->emplace(graphCapacity);
}

void ZELK_ESPDetailedTest::OnPhysicsStep() {
    // Feeds the graphs outside the tests too, and leaves the samples of the latest test alone. A
    // stability module implies a vehicle, which TakeSample needs.
    if (Stability()) (*graphs)->PushGraphSample(TakeSample());
}

// The vehicle

void ZELK_ESPDetailedTest::OnVehicleSpawned() {
    // What was saved belongs to the previous vehicle and must not be written to the new one.
    savedSettings.reset();
    if (vehicle) DisableVehicleDamage();
}

void ZELK_ESPDetailedTest::DisableVehicleDamage() {
    const SceneObject& root = vehicle->Host();
    // Damage is switched off before the repair, and on inactive objects too, so that a knock in
    // one test does not change how the car drives in the next.
    if (auto* const damage = root.FindBelow<ZELK_Damage>(Inactive::Include)) damage->SetEnabled(false);
    root.Each<ZELK_DetachablePart>([](ZELK_DetachablePart& part) { part.SetEnabled(false); }, Inactive::Include);
    ZELK::Repair(vehicle.get());
}

void ZELK_ESPDetailedTest::ResetVehicle() {
    ZELK_DrivingBench::ResetVehicle();
    if (!vehicle->AxleManager()) return;
    for (const Ref<ZELK_Axle>& axle : vehicle->AxleManager()->Axles()) {
        if (!axle) continue;
        // Clears the torques that the wheels still hold from before the reset, so the car does not
        // settle under the last test's brake or drive.
        for (ZELK_WheelCollider* const wheel : axle->Wheels())
            if (wheel) wheel->solverBrake = wheel->solverDrive = 0;
    }
}

// Dereferencing through a Ref turns a missing module into an exception, which ends the run by way
// of Supervise.
ZELK_Stability& ZELK_ESPDetailedTest::Esp() const { return *Ref<ZELK_Stability>(Stability()); }

bool ZELK_ESPDetailedTest::FrontPowered() const { return vehicle && vehicle->FrontAxle() && vehicle->FrontAxle()->isPower; }

bool ZELK_ESPDetailedTest::RearPowered() const { return vehicle && vehicle->RearAxle() && vehicle->RearAxle()->isPower; }

void ZELK_ESPDetailedTest::SaveStabilitySettings() {
    const ZELK_Stability* const esp = Stability();
    // A set already saved is kept, because a second save could take a test's values for the
    // user's. A course that changes another field of the module needs that field added here, in
    // RestoreStabilitySettings and in StabilitySettings.
    if (savedSettings || !esp) return;
    savedSettings = {esp->espMode, esp->preserveSpeedFactor, esp->ESPIntensity, esp->espDeadband, esp->espDeactivationDeadband};
}

void ZELK_ESPDetailedTest::RestoreStabilitySettings() {
    ZELK_Stability* const esp = Stability();
    if (!savedSettings || !esp) return;
    esp->espMode = savedSettings->espMode;
    esp->preserveSpeedFactor = savedSettings->preserveSpeedFactor;
    esp->ESPIntensity = savedSettings->ESPIntensity;
    esp->espDeadband = savedSettings->espDeadband;
    esp->espDeactivationDeadband = savedSettings->espDeactivationDeadband;
    // Emptying the store makes a second restore do nothing, so GiveBack may run more than once,
    // and lets the next test save afresh.
    savedSettings.reset();
}

void ZELK_ESPDetailedTest::GiveBack() {
    ReleaseInputs();
    RestoreStabilitySettings();
}

// Samples

ZELK_ESPSample ZELK_ESPDetailedTest::TakeSample() const {
    Sample sample{.time = static_cast<float>(Time::Now()), .speed = Speed(), .steerAngle = vehicle->steerAngle, .driftAngle = DriftAngle()};
    if (const ZELK_Input* const driver = Inputs(); driver && driver->inputs) {
        sample.throttleInput = driver->inputs->throttleInput;
        sample.brakeInput = driver->inputs->brakeInput;
    }
    const ZELK_Stability* const esp = Stability();
    // Without the module a sample still carries time, speed, steering, drift and inputs; the rest
    // keeps its defaults.
    if (!esp) return sample;

    constexpr float kCreeping = 0.5f;  // m/s, too slow for a direction
    const Vector3 velocity = LocalVelocity();
    // The absolute value of z keeps the angle within 90 degrees when the car rolls backwards: 1
    // m/s sideways gives about 5.7 degrees both at z = 10 and at z = -10, where the latter would
    // otherwise read about 174.
    sample.sideslipDeg = std::abs(velocity.z) > kCreeping ? glm::degrees(std::atan2(velocity.x, std::abs(velocity.z))) : 0;
    sample.yawActualDegS = YawRate();
    sample.yawRefDegS = esp->debugYawRefDegS;
    sample.yawErrorDegS = esp->debugYawErrorDegS;
    sample.sideslipRateDegS = esp->debugSideslipRateDegS;
    sample.activeWheelIndex = esp->debugActiveWheelIndex;
    sample.espEngaged = esp->ESPEngaged;
    sample.espIndicator = esp->ESPIndicatorEngaged;
    sample.isOversteer = esp->debugIsOversteer;
    sample.absEngaged = esp->ABSEngaged;
    sample.tcsEngaged = esp->TCSEngaged;

    const PerWheel<ZELK_WheelCollider*> wheels = Wheels();
    // Pointers in the order of WheelSlot let the loop below fill four separate fields by index.
    const PerWheel<float*> motors{&sample.frontLeftMotor, &sample.frontRightMotor, &sample.rearLeftMotor, &sample.rearRightMotor};
    for (const WheelSlot slot : kWheelSlots) {
        if (!wheels[slot]) continue;
        *motors[slot] = wheels[slot]->AppliedMotorTorque();
        sample.maxBrakeNm = std::max(sample.maxBrakeNm, wheels[slot]->AppliedBrakeTorque());
    }
    return sample;
}

void ZELK_ESPDetailedTest::ExportSamplesCSV(std::string_view label) {
    if (samples.empty()) {
        // The panel's path doubles as a message here. If writing fails further down, the path of
        // the last successful export stays.
        lastCsvPath = "(no samples)";
        return;
    }
    const auto path = ZELK_BenchReport{"ZELK_ESP_Tests", Join("zelk_esp_", label, "_"), ".csv"}.Write(BuildSamplesCsv());
    if (!path) return;
    lastCsvPath = *path;
    Log::Info(Join("[ZELK_ESPDetailedTest] Exported ", samples.size(), " samples to: ", lastCsvPath));
}

std::string ZELK_ESPDetailedTest::BuildSamplesCsv() const {
    std::string csv =
        "time,speed_kmh,yaw_actual_degS,yaw_ref_degS,yaw_error_degS,beta_deg,beta_rate_degS,max_brake_Nm,active_wheel,esp,esp_indicator,"
        "is_oversteer,abs,tcs,steer_deg,throttle,brake,drift_deg,fl_motor,fr_motor,rl_motor,rr_motor\n";
    const auto bit = [](bool flag) { return std::string(flag ? "1" : "0"); };
    for (const Sample& s : samples) {
        // clang-format off
        for (const std::string& field : {
                 // The order of these 22 fields must match the heading above, since nothing but
                 // position ties a value to its column. Each field brings a comma, and the last
                 // comma of the row is then overwritten with the line break.
                 ToText(s.time, "F4"), F2(s.speed), F3(s.yawActualDegS), F3(s.yawRefDegS), F3(s.yawErrorDegS),
                 F3(s.sideslipDeg), F3(s.sideslipRateDegS), F1(s.maxBrakeNm), ToText(s.activeWheelIndex),
                 bit(s.espEngaged), bit(s.espIndicator), bit(s.isOversteer), bit(s.absEngaged), bit(s.tcsEngaged),
                 F2(s.steerAngle), F3(s.throttleInput), F3(s.brakeInput), F3(s.driftAngle),
                 F1(s.frontLeftMotor), F1(s.frontRightMotor), F1(s.rearLeftMotor), F1(s.rearRightMotor)})
            csv += field + ',';
        // clang-format on
        csv.back() = '\n';
    }
    return csv;
}
