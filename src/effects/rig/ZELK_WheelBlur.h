#pragma once

#include <memory>
#include <vector>

#include "engine/math/Vector.h"
#include "vehicle/base/ZELK_Component.h"

namespace engine {
class Material;
class MeshVisual;
}

class ZELK_WheelCollider;

// Lays a disc over each wheel and tells its shader, by "_BlurIntensity", how fast the wheel spins. The discs are copies of the
// settings' template, and take the place of all children: the module needs an object of its own.
class ZELK_WheelBlur : public ZELK_Component {
public:
    static constexpr int kExecutionOrder = 6;  // after the camera

    struct Wheel {
        engine::Ref<engine::MeshVisual> blurredWheel;  // the disc, facing its own +y; its parent is the pivot
        engine::Ref<ZELK_WheelCollider> wheelCollider;
        float wheelRPM = 0;  // a fifth of the degrees that the wheel has turned
        float lastFiniteRPM = 0;
    };

    // For a wheel that differs from the others
    struct WheelOverride {
        engine::Ref<ZELK_WheelCollider> wheelCollider;
        std::shared_ptr<engine::Material> material;  // none: targetMaterial
        engine::Vector3 offset{0.1f, 0, 0};          // m
        float scale = 0.06f;                         // 0..0.2
    };

    std::vector<WheelOverride> wheelOverrides;
    std::shared_ptr<engine::Material> targetMaterial;  // none: that of the template
    engine::Vector3 offset{0.1f, 0, 0};                // m from the wheel's centre; added on the right, subtracted on the left
    float scale = 0.06f;                               // 0..0.2, of the disc's mesh
    float rotationSpeed = 0.25f;                       // 0..5; at 5 the disc turns with the wheel
    float smoothness = 20;                             // 1/s at which the blur follows the wheel's speed
    float multiplier = 1;                              // 0..1 of the blur

    std::vector<Wheel> wheelBlurRenderers;  // made at the start
    std::vector<float> blurIntensity;       // by wheel, smoothed; 1 at 2000 rpm, and more above

    void CreateRenderers();  // in place of those that it has
    void DestroyRenderers();
    void DestroyRenderersEditor();  // at once, for content
    void Toggle();                  // puts the discs on the wheels as they are shown, for a preview
    const WheelOverride* GetWheelOverride(const ZELK_WheelCollider* wheelCollider) const;  // null: none
    static float SafeAngle(float degrees);                                                 // -360..360; 0 for what is not finite

    void Reload() override;  // no blur, and no spin
    void OnStart() override;
    void OnLateFrame() override;

private:
    void FollowSpin(Wheel& wheel, float& intensity) const;
    void PoseDisc(const Wheel& wheel, engine::Vector3 center);
};
