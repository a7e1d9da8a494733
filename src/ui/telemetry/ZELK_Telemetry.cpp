/*
 * Shows the state of the player's active vehicle as text, refreshed each frame. OnFrame looks the
 * vehicle up anew, then passes it on for wheels, driving aids, drivetrain and inputs; without a
 * vehicle it stops, and the labels keep their last text. Words are written straight to their
 * label, while numbers go through a cache kept per label, which saves formatting a value that
 * hasn't changed.
 */
#include "ui/telemetry/ZELK_Telemetry.h"

#include <algorithm>

#include "engine/core/Strings.h"
#include "engine/physics/Collider.h"
#include "engine/ui/Text.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/control/ZELK_Stability.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;

void ZELK_Telemetry::OnFrame() {
    constexpr std::size_t kMostWheels = 4;
    carController = ZELKSceneManager().activePlayerVehicle;
    if (!carController) return;

    ZELK_CarController& car = *carController;
    const auto& wheels = car.AllWheelColliders();
    // Bounded by the wheels, the sets of labels and four, whichever is least, so both lists may
    // differ in length.
    for (std::size_t i = 0; i < std::min({wheels.size(), wheelInfos.size(), kMostWheels}); ++i)
        if (wheels[i]) ShowWheel(wheelInfos[i], *wheels[i]);
    ShowAids(car);
    ShowDrivetrain(car);
    ShowInputs(car);
}

void ZELK_Telemetry::ShowWheel(const WheelInfo& info, ZELK_WheelCollider& wheel) {
    SetWords(info.wheelName, "Name: ", wheel.Host().name);
    SetNumber(info.RPM_Wheel, wheel.Rpm(), "RPM: ", "F0");
    SetNumber(info.Torque_Wheel, wheel.AppliedMotorTorque(), "Torque: ", "F0");
    SetNumber(info.Brake_Wheel, wheel.AppliedBrakeTorque(), "Brake: ", "F0");
    SetNumber(info.Force_Wheel, wheel.bumpForce, "Force: ", "F0");
    SetNumber(info.Angle_Wheel, wheel.solverSteerDeg, "Angle: ", "F0");
    SetNumber(info.Sideways_Wheel, wheel.SidewaysSlip(), "Slip_Sd: ", "F2");
    SetNumber(info.Forward_Wheel, wheel.ForwardSlip(), "Slip_Fwd: ", "F2");
    // Without a collider the label keeps its former text. With one, but off the ground, the name
    // is left empty.
    if (const Collider* ground = wheel.wheelHit.collider.get())
        SetWords(info.GroundHit_Wheel, "Hit: ", wheel.IsGrounded() ? std::string_view(ground->Host().name) : "");
}

void ZELK_Telemetry::ShowAids(ZELK_CarController& car) {
    const ZELK_Stability* aids = car.Stability();
    // Takes the flag as a pointer to member, so that one function covers the three aids and a
    // vehicle that has none of them.
    const auto state = [aids](bool ZELK_Stability::*engaged) {
        return !aids ? "Not Equipped" : aids->*engaged ? "Engaged" : "Not Engaged";
    };
    SetWords(ABS, "ABS: ", state(&ZELK_Stability::ABSEngaged));
    SetWords(ESP, "ESP: ", state(&ZELK_Stability::ESPEngaged));
    SetWords(TCS, "TCS: ", state(&ZELK_Stability::TCSEngaged));
}

void ZELK_Telemetry::ShowDrivetrain(ZELK_CarController& car) {
    SetNumber(wheelSpeed, car.wheelRPM2Speed, "Wheel Speed Average: ", "F0");
    SetNumber(physicalSpeed, car.speed, "Speed: ", "F0");
    SetNumber(engineRPM, car.engineRPM, "Engine RPM: ", "F0");
    SetNumber(finalTorque, car.producedDifferentialTorque, "Final Torque: ", "F0");
    // The direction is tested first, so R wins over N. Gears count from 0: currentGear 2 is shown
    // as 3.
    SetWords(gear, "Gear: ", car.direction != 1 ? "R" : car.NGearNow ? "N" : std::to_string(car.currentGear + 1));
    SetWords(controllable, "Controllable: ", ToText(car.IsControllableByPlayer()));
}

void ZELK_Telemetry::ShowInputs(const ZELK_CarController& car) {
    SetNumber(throttle_P, car.throttleInput_P, "Player Throttle: ", "F2");
    SetNumber(steer_P, car.steerInput_P, "Player Steer: ", "F2");
    SetNumber(brake_P, car.brakeInput_P, "Player Brake: ", "F2");
    SetNumber(handbrake_P, car.handbrakeInput_P, "Player Handbrake: ", "F2");
    SetNumber(clutch_P, car.clutchInput_P, "Player Clutch: ", "F2");
    SetNumber(throttle_V, car.throttleInput_V, "Vehicle Throttle: ", "F2");
    SetNumber(steer_V, car.steerInput_V, "Vehicle Steer: ", "F2");
    SetNumber(brake_V, car.brakeInput_V, "Vehicle Brake: ", "F2");
    SetNumber(handbrake_V, car.handbrakeInput_V, "Vehicle Handbrake: ", "F2");
    SetNumber(clutch_V, car.clutchInput_V, "Vehicle Clutch: ", "F2");
}

void ZELK_Telemetry::SetWords(const Label& label, std::string_view prefix, std::string_view words) {
    // The shared buffer is overwritten here, so words must not point into it.
    if (label) label->Set(line.assign(prefix).append(words));
}

void ZELK_Telemetry::SetNumber(const Label& label, float value, std::string_view prefix, std::string_view format) {
    if (!label) return;
    // The first call for a label creates an entry with empty text, which counts as news below even
    // if the value is 0.
    Number& shown = (*displayedNumbers)[label.get()];
    const bool same =
        shown.value == value && shown.format == format && std::string_view(shown.text).substr(0, shown.prefixLength) == prefix;
    // Comparing with what the label holds now brings the number back if something else has written
    // to it. A NaN is unequal to itself and is therefore written again on every call.
    if (same && !shown.text.empty() && label->Value() == shown.text) return;
    shown.value = value;
    shown.format = format;
    shown.prefixLength = prefix.size();
    label->Set(shown.text.assign(prefix).append(ToText(value, format)));
}
