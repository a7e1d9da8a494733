#pragma once

#include "engine/math/Vector.h"
#include "vehicle/ZELK_Component.h"

// Centre of mass, inertia, downforce and air resistance of a vehicle.
class ZELK_AeroDynamics : public ZELK_Component {
public:
    static constexpr int kExecutionOrder = -3;

    enum class InertiaTensorMode { Multiplier, AbsoluteOverride };

    engine::Ref<engine::SceneObject> com;       // marks the centre of mass
    bool overrideInertiaTensor = false;
    InertiaTensorMode inertiaTensorMode = InertiaTensorMode::Multiplier;
    engine::Vector3 inertiaTensorScale{1};      // pitch, yaw, roll

    engine::SceneObject* COM() { return com.get(); }
    void RecomputeInertia() {}
};
