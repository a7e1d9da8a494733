#pragma once

// Connects the wheels of one car to the solver that steps the wheels of all cars.

#include <vector>

#include "engine/core/Layers.h"
#include "engine/core/Ref.h"
#include "engine/math/Vector.h"
#include "engine/physics/RigidBody.h"
#include "vehicle/base/ZELK_Component.h"

class ZELK_Axle;
class ZELK_CarController;
class ZELK_Input;
class ZELK_WheelCollider;
struct ZELK_WheelArrays;
struct ZELK_WheelSolverSlot;

class ZELK_WheelSolver : public ZELK_Component {
public:
    static constexpr int kExecutionOrder = 1;  // after the wheels have summed up their torques

    void ResetAllWheels();                             // spin, slips and suspension start anew at the next step
    static void ResetWheels(ZELK_CarController* car);  // the same; a car without a solver is fine

    int TeleportResets() const { return teleportResets; }  // jumps of the car so far

    void OnEnable() override;
    void OnDisable() override;
    void OnPhysicsStep() override;

    // For the solver world
    void Connect();  // collects the wheels of the axles and joins the world
    int WheelCount() const { return static_cast<int>(wheels.size()); }
    int FirstWheel() const { return firstWheel; }  // in the world's arrays, -1: in none
    bool HasDestroyedWheel() const;
    bool HasLostPart();  // a wheel, the body or the car controller
    engine::RigidBody& Body() const { return *body; }
    void Bind(int newFirstWheel, ZELK_WheelArrays& world);
    void Unbind();
    void Gather(ZELK_WheelSolverSlot& slot, ZELK_WheelArrays& world, float deltaTime, float gravity);
    void Apply(const ZELK_WheelSolverSlot& slot, const ZELK_WheelArrays& world);

private:
    // A wheel, and what of it the solver has taken over.
    struct Wheel {
        engine::Ref<ZELK_WheelCollider> collider;
        engine::Ref<ZELK_Axle> axle;
        int revision = 0;                 // of its settings
        engine::Vector3 position, scale;  // local position, m, and world scale
        engine::Quaternion rotation;      // local
        float sprungMass = 0;             // kg
        bool changed = false;             // since the last step
    };

    // The body's share in the springs.
    struct MassProperties {
        float mass = 0;                   // kg
        engine::Vector3 center, inertia;  // m, kg m2

        bool operator==(const MassProperties&) const = default;
    };

    void WarnOfOldData();
    void DetectTeleport(float deltaTime);
    void TakeOverChanges(ZELK_WheelArrays& world, float deltaTime, float gravity);
    void GatherBody(ZELK_WheelSolverSlot& slot, float deltaTime) const;
    void GatherWheel(const ZELK_WheelSolverSlot& slot, ZELK_WheelArrays& world, int index, const ZELK_Input* limiter);
    bool ReadGeometry(Wheel& wheel) const;
    engine::Vector3 HubInWheel(const Wheel& wheel, float height) const;
    MassProperties ReadMass() const;
    void SolveSprungMass();
    void ConvertWheel(ZELK_WheelArrays& world, int index);
    float AntiRoll(int index, float travel) const;  // N/m

    engine::Ref<engine::RigidBody> body;
    std::vector<Wheel> wheels;  // left and right of each axle
    engine::LayerMask layerMask = 0;
    int firstWheel = -1;

    MassProperties springsFor;                          // what the sprung masses were solved for
    float angularMass = 0;                              // kg that roll and pitch weigh at the wheels
    float derivedForStep = -1, derivedForGravity = -1;  // s, m/s2; -1: the suspension is to be derived anew

    bool hasPreviousSample = false;
    engine::Vector3 lastPosition, lastVelocity;  // m, m/s
    int teleportResets = 0;
    bool warnedOfOldData = false;
};
