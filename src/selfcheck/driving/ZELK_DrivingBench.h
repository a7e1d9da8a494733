#pragma once

#include <array>
#include <string>

#include "engine/core/Ref.h"
#include "engine/core/Routine.h"
#include "engine/core/Time.h"
#include "engine/math/Vector.h"
#include "vehicle/base/ZELK_GenericComponent.h"

class ZELK_BenchPanel;
class ZELK_CarController;
class ZELK_Input;
class ZELK_Stability;
class ZELK_WheelCollider;

// What the three driving benches share: a demo vehicle on a spawn point, a script at its controls, and one run at a time that
// gives the vehicle back however it ends.
class ZELK_DrivingBench : public ZELK_GenericComponent {
public:
    enum WheelSlot : int { FL, FR, RL, RR };
    static constexpr std::array kWheelSlots{FL, FR, RL, RR};
    template <class T>
    using PerWheel = std::array<T, 4>;

    int selectedVehicleIndex = 0;                 // into the demo vehicles
    engine::Ref<ZELK_CarController> vehicle;      // that the bench spawned
    engine::Ref<engine::SceneObject> spawnPoint;  // "ZELK_SpawnPoint", where the scene has one
    bool testRunning = false;
    std::string testStatus = "Idle";
    bool freeDriveMode = false;  // the player drives between the tests

    void SpawnVehicle();  // in place of the player's vehicle

    void OnCreate() override;
    void OnStart() override { SpawnVehicle(); }
    void OnDisable() override;

protected:
    // A span of game time that begins now: for (const Window window(3); window.Open(); co_await NextPhysicsStep()) ...
    struct Window {
        explicit Window(double seconds) : end(start + seconds) {}
        bool Open() const { return engine::Time::Now() < end; }
        float Elapsed() const { return static_cast<float>(engine::Time::Now() - start); }  // s

        double start = engine::Time::Now(), end;  // s
    };

    // Of the result that a test gets when it loses its vehicle
    static constexpr const char* kVehicleLost = "Test vehicle was destroyed";
    static constexpr const char* kVehicleLostDetail = "The test could not be finished. Spawn a vehicle and start it again.";

    // Runs
    void Start(engine::Routine run);
    void Stop();
    engine::Routine WhileVehicleLasts(engine::Routine test);  // so a test never sees its vehicle absent
    bool RequireStability();                                  // false: the status says that it is missing
    virtual void OnVehicleSpawned() {}
    virtual void GiveBack() { ReleaseInputs(); }  // what a run that ends early has changed

    // Driving
    virtual void ResetVehicle();
    engine::Routine ResetAndSettle(std::string status);
    void OverrideInputs(float throttle, float brake, float steer, float handbrake);  // steer -1 left .. 1 right
    void ReleaseInputs();
    engine::Routine AccelerateTo(float kmh, float timeoutSeconds);  // leaves the throttle down

    // Reading the vehicle. Angles and rates are positive to the right.
    float Speed() const;                           // km/h
    float YawRate() const;                         // deg/s about the world's vertical
    float DriftAngle() const;                      // degrees from the nose to the velocity
    engine::Vector3 LocalVelocity() const;         // m/s
    ZELK_Input* Inputs() const;                    // null: no vehicle, or it has none
    ZELK_Stability* Stability() const;             // likewise
    PerWheel<ZELK_WheelCollider*> Wheels() const;  // of the axles that the aids work on; null: missing
    std::string SelectedVehicleName(std::string missing) const;

    // Pieces of the panels
    bool DrawVehicleSelector(ZELK_BenchPanel& panel);  // false: there is nothing to choose from
    void DrawFreeDriveButton(ZELK_BenchPanel& panel, float height);
    void DrawStatus(ZELK_BenchPanel& panel) const;
    void DrawAidLamps(ZELK_BenchPanel& panel) const;
    void DrawWheelTable(ZELK_BenchPanel& panel) const;

    float resetHeight = 0.5f;  // m above the spawn point
    bool rawInputs = false;    // the script steers past the input module's curve and limits
    engine::Vector2 resultsScroll;

private:
    engine::Routine Supervise(engine::Routine run);
    void EndEarly();
    engine::Vector3 SpawnPosition() const;
    engine::Quaternion SpawnRotation() const;

    engine::RoutineHandle activeTestCoroutine;
};
