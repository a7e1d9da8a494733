#pragma once

// The input recorder: notes what the driver of one vehicle does, and has the vehicle do it again. Unlike the instant replay it
// leaves the world running, so the drive is simulated anew, from the first pose and held to the recorded velocities.

#include <optional>
#include <string>
#include <vector>

#include "engine/core/Fields.h"
#include "vehicle/drivetrain/ZELK_Gearbox.h"

class ZELK_Recorder : public ZELK_Component {
public:
    static constexpr int kExecutionOrder = -11;  // before the car controller

    enum class RecorderMode { Neutral, Play, Record };

    struct VehicleInput {
        float throttleInput = 0, brakeInput = 0, steerInput = 0, handbrakeInput = 0, clutchInput = 0, nosInput = 0;
        int direction = 1, currentGear = 0;
        float gearInput = 1;  // not recorded
        ZELK_Gearbox::GearState gearState = ZELK_Gearbox::GearState::Park;
        bool NGear = false;
        bool lowBeamHeadLightsOn = false, highBeamHeadLightsOn = false;
        bool indicatorsLeft = false, indicatorsRight = false, indicatorsAll = false;

        ENGINE_FIELDS(throttleInput, brakeInput, steerInput, handbrakeInput, clutchInput, nosInput, direction, currentGear, gearInput,
                      gearState, NGear, lowBeamHeadLightsOn, highBeamHeadLightsOn, indicatorsLeft, indicatorsRight, indicatorsAll)
    };
    struct VehicleTransform {
        engine::Vector3 position;  // m
        engine::Quaternion rotation;

        ENGINE_FIELDS(position, rotation)
    };
    struct VehicleVelocity {
        engine::Vector3 velocity, angularVelocity;  // m/s, rad/s

        ENGINE_FIELDS(velocity, angularVelocity)
    };
    // Each list has one entry for each physics step.
    struct RecordedClip {
        std::string recordName = "New Record";
        std::vector<VehicleInput> inputs;
        std::vector<VehicleTransform> transforms;
        std::vector<VehicleVelocity> rigids;

        ENGINE_FIELDS(recordName, inputs, transforms, rigids)
    };

    RecorderMode mode = RecorderMode::Neutral;
    std::optional<RecordedClip> recorded;  // what Play plays

    void Record();      // begins, or ends and saves
    void SaveRecord();  // as `recorded`, in the catalogue and in a file
    void Play();        // begins, or ends; a recording under way is dropped
    void Play(const RecordedClip& clip);
    void Stop();

    void Reload() override;
    void OnPhysicsStep() override;

private:
    void RecordStep(ZELK_CarController& car);
    engine::Routine Repeat();
    void OverrideVehicle(bool state);

    RecordedClip take;  // being recorded
    engine::RoutineHandle repeating;
};
