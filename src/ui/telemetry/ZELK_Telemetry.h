#pragma once

#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "engine/core/Transient.h"
#include "vehicle/base/ZELK_GenericComponent.h"

namespace engine {
class Text;
}
class ZELK_CarController;
class ZELK_WheelCollider;

// The numbers of the player's vehicle as lines of text. Every label may be missing.
class ZELK_Telemetry : public ZELK_GenericComponent {
public:
    using Label = engine::Ref<engine::Text>;
    struct WheelInfo {
        Label wheelName, RPM_Wheel, Torque_Wheel, Brake_Wheel, Force_Wheel, Angle_Wheel, Sideways_Wheel, Forward_Wheel, GroundHit_Wheel;
    };

    engine::Ref<ZELK_CarController> carController;
    std::vector<WheelInfo> wheelInfos;  // the first four are filled
    Label ABS, ESP, TCS, wheelSpeed, physicalSpeed, engineRPM, gear, finalTorque, controllable;
    Label throttle_P, steer_P, brake_P, handbrake_P, clutch_P;  // as asked for
    Label throttle_V, steer_V, brake_V, handbrake_V, clutch_V;  // as applied

    void SetNumber(const Label& label, float value, std::string_view prefix, std::string_view format);  // only when it is news

    void OnFrame() override;

private:
    struct Number {
        float value = 0;
        std::string format, text;
        std::size_t prefixLength = 0;
    };

    void ShowWheel(const WheelInfo& info, ZELK_WheelCollider& wheel);
    void ShowAids(ZELK_CarController& car);
    void ShowDrivetrain(ZELK_CarController& car);
    void ShowInputs(const ZELK_CarController& car);
    void SetWords(const Label& label, std::string_view prefix, std::string_view words);

    engine::Transient<std::unordered_map<const engine::Text*, Number>> displayedNumbers;
    std::string line;  // keeps its storage
};
