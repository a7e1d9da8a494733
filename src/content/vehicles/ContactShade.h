#pragma once

#include <vector>

#include "engine/core/Component.h"
#include "engine/core/Ref.h"

class ZELK_WheelCollider;

namespace engine {
class SceneObject;
}

namespace content {

struct VehicleSpec;

// Little light from the sky reaches the ground below a vehicle, least of all beside its tyres. This soft shade lies where the
// wheels stand, and goes when they leave the ground.
class ContactShade : public engine::Component {
public:
    static constexpr int kExecutionOrder = 100;  // after the wheels

    static void AddTo(engine::SceneObject& root, const VehicleSpec& spec);

    void OnLateFrame() override;

private:
    std::vector<engine::Ref<ZELK_WheelCollider>> wheels;  // left and right of the first axle, then of the last
    float strength = 0;                                   // 0..1
};

}
