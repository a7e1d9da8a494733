#include "effects/rig/ZELK_WheelBlur.h"

#include <algorithm>
#include <cmath>

#include "camera/ZELK_Camera.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/math/Rotation.h"
#include "engine/render/Camera.h"
#include "engine/render/MeshVisual.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/car/ZELK_GetBounds.h"
#include "vehicle/settings/ZELK_Settings.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;

namespace {

constexpr float kFullBlurRpm = 2000;
constexpr float kSpinPerRpm = 6.0f / 5;                 // a fifth of the degrees per second
constexpr float kSharpWithin = 1, kBlurredFrom = 3.5f;  // m from the camera

const Property BlurIntensityID{"_BlurIntensity"};

bool IsComplete(const ZELK_WheelBlur::Wheel& wheel) { return wheel.blurredWheel && wheel.wheelCollider && wheel.wheelCollider->wheelModel; }

const SceneObject* PlayerCamera() {
    const ZELK_Camera* const rig = ZELK_Services::ZELKSceneManager().activePlayerCamera.get();
    const Camera* const camera = rig ? rig->actualCamera.get() : nullptr;
    return camera && camera->ActiveAndEnabled() ? &camera->Host() : nullptr;
}

}

void ZELK_WheelBlur::OnStart() {
    ZELK_Component::OnStart();
    CreateRenderers();
}

void ZELK_WheelBlur::CreateRenderers() {
    DestroyRenderers();
    wheelBlurRenderers.clear();
    const SceneObject* const discTemplate = ZELKSettings().wheelBlur.get();
    if (!discTemplate || !CarController()) return;

    CarController()->Host().Each<ZELK_WheelCollider>([&](ZELK_WheelCollider& wheel) {
        MeshVisual* const disc = World::Instantiate(*discTemplate, Host().Position(), Host().Rotation(), &Host()).FindBelow<MeshVisual>();
        const WheelOverride* const own = GetWheelOverride(&wheel);
        if (const auto& material = own && own->material ? own->material : targetMaterial; disc && material) disc->materials = {material};
        wheelBlurRenderers.push_back({.blurredWheel = disc, .wheelCollider = &wheel});
    });
    blurIntensity.assign(wheelBlurRenderers.size(), 0);
}

void ZELK_WheelBlur::DestroyRenderers() {
    for (SceneObject* child : Host().Children()) World::Destroy(child);
}

void ZELK_WheelBlur::DestroyRenderersEditor() {
    while (!Host().Children().empty()) World::DestroyNow(Host().Children().back());
}

const ZELK_WheelBlur::WheelOverride* ZELK_WheelBlur::GetWheelOverride(const ZELK_WheelCollider* wheelCollider) const {
    const auto found =
        std::ranges::find_if(wheelOverrides, [&](const WheelOverride& entry) { return entry.wheelCollider == wheelCollider; });
    return wheelCollider && found != wheelOverrides.end() ? &*found : nullptr;
}

float ZELK_WheelBlur::SafeAngle(float degrees) { return Finite(degrees) ? std::fmod(degrees, 360.0f) : 0; }

void ZELK_WheelBlur::OnLateFrame() {
    const SceneObject* const camera = PlayerCamera();
    for (std::size_t i = 0; i < wheelBlurRenderers.size(); ++i) {
        Wheel& wheel = wheelBlurRenderers[i];
        if (!IsComplete(wheel)) continue;
        FollowSpin(wheel, blurIntensity[i]);
        const Vector3 center = wheel.wheelCollider->wheelModel->Position();
        const float fade = camera ? Fraction(kSharpWithin, kBlurredFrom, glm::distance(camera->Position(), center)) : 1;
        wheel.blurredWheel->overrides.Set(BlurIntensityID, fade * blurIntensity[i] * Clamp01(multiplier));
        PoseDisc(wheel, center);
    }
}

void ZELK_WheelBlur::FollowSpin(Wheel& wheel, float& intensity) const {
    if (const float rpm = wheel.wheelCollider->Rpm(); Finite(rpm)) wheel.lastFiniteRPM = rpm;
    wheel.wheelRPM += wheel.lastFiniteRPM * kSpinPerRpm * Time::Delta();
    if (!Finite(wheel.wheelRPM)) wheel.wheelRPM = 0;
    intensity = Mix(FiniteOrZero(intensity), std::abs(wheel.lastFiniteRPM / kFullBlurRpm), Time::Delta() * smoothness);
}

void ZELK_WheelBlur::PoseDisc(const Wheel& wheel, Vector3 center) {
    const ZELK_WheelCollider& collider = *wheel.wheelCollider;
    const WheelOverride* const own = GetWheelOverride(&collider);
    SceneObject &disc = wheel.blurredWheel->Host(), &pivot = *disc.Parent();
    if (&pivot == &Host()) return;  // a template without a pivot

    pivot.SetPosition(center);
    const float side = pivot.LocalPosition().x > 0 ? 1 : -1;
    pivot.SetLocalPosition(pivot.LocalPosition() + side * (own ? own->offset : offset));

    const Quaternion carrier = collider.physicalAlignment
                                   ? collider.GetAlignmentRotation()
                                   : TurnAbout(CarController()->Host().Forward(), side * collider.camber) * collider.Host().Rotation() *
                                         TurnAbout(kUp, SafeAngle(collider.solverSteerDeg));
    pivot.SetRotation(collider.ApplyDamageWobble(carrier * TurnAbout(kRight, SafeAngle(wheel.wheelRPM * rotationSpeed))));

    static const Quaternion facingRight = FromEuler({0, 180, 90}), facingLeft = FromEuler({0, 0, 90});
    disc.SetLocalRotation(side > 0 ? facingRight : facingLeft);
    disc.SetLocalScale(Vector3(own ? own->scale : scale));
}

void ZELK_WheelBlur::Reload() {
    for (Wheel& wheel : wheelBlurRenderers) {
        if (!IsComplete(wheel)) continue;
        wheel.wheelRPM = 0;
        wheel.blurredWheel->overrides.Set(BlurIntensityID, 0.0f);
        PoseDisc(wheel, wheel.wheelCollider->wheelModel->Position());
    }
}

void ZELK_WheelBlur::Toggle() {
    for (const Wheel& wheel : wheelBlurRenderers)
        if (IsComplete(wheel)) PoseDisc(wheel, ZELK_GetBounds::GetBoundsCenter(*wheel.wheelCollider->wheelModel));
}
