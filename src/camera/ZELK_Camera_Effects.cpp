// What happens to the picture in every mode: shakes, what would hide the vehicle, muffled sound, the driver's head.
#include <array>

#include "camera/ZELK_Camera.h"
#include "effects/rig/ZELK_SeatedDriver.h"
#include "engine/audio/LowPassFilter.h"
#include "engine/core/Layers.h"
#include "engine/core/Random.h"
#include "engine/core/Time.h"
#include "engine/math/Noise.h"
#include "engine/math/Rotation.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Collision.h"
#include "engine/physics/Physics.h"
#include "engine/render/Camera.h"
#include "vehicle/settings/ZELK_Settings.h"

using engine::Clamp01;
using engine::Random;
using engine::Time;
using engine::Vector3;

// Shakes

namespace {

// An impulse below the first shakes nothing; strength then grows in proportion up to the second,
// where it stays at 1.
constexpr float kSmallestBlow = 500, kFullBlow = 20000;  // N s
constexpr float kMaxShakeIntensity = 100;                // 1 is a full blow; more than this is a slip of the caller

// How much of a shake a mode shows, and how stiff the camera sits there.
struct Firmness {
    // The first pair scales the springs, the second only what is shown of them. A mode with zeros
    // for the second pair, such as REPLAY, therefore keeps its springs running while the pivot
    // rests at its base.
    float stiffness = 1, damping = 1, translation = 1, rotation = 1;
};

Firmness FirmnessOf(ZELK_Camera::CameraMode mode) {
    using enum ZELK_Camera::CameraMode;
    switch (mode) {
        case FPS: return {1.4f, 1.2f, 0.15f, 1.8f};
        case WHEEL: return {2.5f, 1.5f, 0.05f, 0.4f};
        case FIXED:
        case CINEMATIC:
        case TOP: return {1, 1, 0.1f, 0.2f};
        case REPLAY: return {1, 1, 0, 0};
        case TPS:
        case TRUCKTRAILER:
        case CRASH: return {};
    }
    return {};
}

// Moves noise of 0.5 to 0 and doubles the swing, so 0.75 gives 0.5 and 0.25 gives -0.5: the rumble
// pushes both ways.
float Rumble(float x, float y) { return 2 * (engine::Noise(x, y) - 0.5f); }

}

// Implicit, so that stiff springs stay calm in long frames.
void ZELK_Camera::Spring::Step(float stiffness, float damping, float dt) {
    // Solves for the velocity at the end of the step, so the divisor grows with stiffness and dt.
    // With value 1, velocity 0, stiffness 100, damping 10 and dt 0.1 the velocity is -10 / 3 =
    // -3.33, and the value goes to 0.67 instead of shooting past zero. The value must be moved
    // with this new velocity, not the old one.
    velocity = (velocity - value * (stiffness * dt)) / (1 + damping * dt + stiffness * dt * dt);
    value += velocity * dt;
}

void ZELK_Camera::ZELK_Events_OnZELKCollision(ZELK_CarController& zelk, const engine::Collision& collision) {
    if (cameraTarget.playerVehicle != &zelk || !enableCollisionEffects || collisionCooldown > 0) return;
    if (cameraMode == CameraMode::FIXED || cameraMode == CameraMode::CINEMATIC) return;
    const float impulse = glm::length(collision.impulse);
    // NaN passes the first comparison, so the second test has to stop it. Together they also keep
    // the division by the impulse below away from zero.
    if (impulse < kSmallestBlow || !engine::Finite(impulse)) return;

    // MovePivot counts this down. Until it reaches zero further contacts of the same crash are
    // ignored, so that they don't pile up on the springs.
    collisionCooldown = 0.4f;
    // 5000 N s give 0.25, which adds 0.375 to the rumble below.
    const float strength = Clamp01(impulse / kFullBlow);
    // Local to the rig, because the springs move the pivot in its local frame.
    const Vector3 blow = Host().DirectionToLocal(collision.impulse / impulse) * strength;
    // The blow changes the velocity and not the value, so the picture swings out from where it is
    // instead of jumping.
    collisionPos.velocity += blow * (20 * collisionTranslationMultiplier);
    collisionRot.velocity += Vector3(200 * blow.z, 96 * blow.x, -240 * blow.x) * collisionRotationMultiplier;
    collisionRumble = Clamp01(collisionRumble + 1.5f * strength);
}

void ZELK_Camera::TriggerCollisionShake(float intensity) {
    // Written as a negated comparison so that NaN is refused too.
    if (!pivot || !(std::abs(intensity) <= kMaxShakeIntensity)) return;
    const Vector3 push = Vector3(0, 0.2f, -1) * intensity;
    if (!enableCollisionEffects) {
        // With the effects off no spring runs, so the displacement is set directly and ReturnPivot
        // lets it fade.
        collisionPos.value = push * 0.5f;
        collisionRot.value = {5 * intensity, Random::Between(-2, 2) * intensity, 0};
        return;
    }
    collisionPos.velocity += push * 1.5f;
    collisionRot.velocity += Vector3(15, Random::Between(-8, 8), 0) * intensity;
    collisionRumble = Clamp01(collisionRumble + 0.2f * intensity);
    collisionFOVKick = Clamp01(collisionFOVKick + 0.15f * intensity);
}

void ZELK_Camera::MovePivot() {
    // The cap keeps the blend factors in ReturnPivot, 5 * dt and 10 * dt, at 1 or below, where
    // they can't overshoot. At a dt of zero the pivot keeps its pose.
    const float dt = std::min(Time::Delta(), 0.1f);
    if (!pivot || dt <= 0) return;
    if (!enableCollisionEffects) return ReturnPivot(dt);

    const Firmness mode = FirmnessOf(cameraMode);
    const float stiffness = collisionSpringStiffness * mode.stiffness, damping = collisionSpringDamping * mode.damping;
    collisionPos.Step(stiffness, damping, dt);
    collisionRot.Step(stiffness, damping, dt);
    // A full rumble dies away in 0.25 s, a full kick of the field of view in about 0.29 s.
    collisionRumble = std::max(collisionRumble - 4 * dt, 0.0f);
    collisionFOVKick = std::max(collisionFOVKick - 3.5f * dt, 0.0f);
    collisionCooldown = std::max(collisionCooldown - dt, 0.0f);

    Vector3 offset = collisionPos.value * collisionTranslationMultiplier;
    Vector3 angles = collisionRot.value * collisionRotationMultiplier;
    if (collisionRumble > 0) {
        const float rumble = collisionRumble * collisionRumbleIntensity;
        // Two layers: a fast one and one that is slower but twice as wide. The constants added in
        // the calls give the axes different samples, so that they don't all move alike.
        const float a = 35 * static_cast<float>(Time::Now()), b = 15 * static_cast<float>(Time::Now());
        offset += rumble * 0.015f * Vector3(Rumble(a, 0), Rumble(0, a), Rumble(a, a));
        offset += rumble * 0.03f * Vector3(Rumble(b + 5, 0), Rumble(0, b + 15), Rumble(b + 25, b + 25));
        angles += rumble * 1.5f * Vector3(Rumble(a + 50, 0), Rumble(0, a + 60), Rumble(a + 70, a + 80));
    }
    // Built from the base position in each frame rather than from the current one, so shakes never
    // add up to a drift.
    pivot->SetLocalPosition(pivotBaseLocalPosition + offset * mode.translation);
    pivot->SetLocalRotation(engine::FromEuler(angles * mode.rotation));

    const bool chases = cameraMode == CameraMode::TPS || cameraMode == CameraMode::TRUCKTRAILER;
    const bool shaken = glm::length(offset) > 0.01f;
    // Has to follow the placing above, because the sweep goes to where the shaken pivot now is.
    // The test uses the offset before the mode scales it, which is the same thing here: both
    // chasing modes have a translation of 1.
    if (Vector3 place; chases && shaken && FindOcclusion(*pivot, place)) pivot->SetPosition(place);  // not into a wall
}

void ZELK_Camera::ReturnPivot(float dt) {
    // The displacement fades to zero and the pivot follows it with a blend of its own, which
    // softens the jump that TriggerCollisionShake makes.
    collisionPos.value = engine::Mix(collisionPos.value, Vector3(), 5 * dt);
    collisionRot.value = engine::Mix(collisionRot.value, Vector3(), 5 * dt);
    pivot->SetLocalPosition(engine::Mix(pivot->LocalPosition(), pivotBaseLocalPosition + collisionPos.value, 10 * dt));
    pivot->SetLocalRotation(engine::Mix(pivot->LocalRotation(), engine::FromEuler(collisionRot.value), 10 * dt));
}

// What hides the vehicle

bool ZELK_Camera::FindOcclusion(const engine::SceneObject& eye, Vector3& place) const {
    constexpr float kRadius = 0.2f;  // m; the near plane of the picture fits in

    // Sweeps from the vehicle out to the eye. On true, place holds a spot in front of the
    // obstacle; on false it is left untouched, so callers must test the result first.
    const Vector3 from = GetPlayerPosition(), way = eye.Position() - from;
    const float length = glm::length(way);
    // Closer than 1 cm there is no usable direction to divide out.
    if (!useOcclusion || length < 0.01f) return false;

    // The vehicle's own layers are taken out bit by bit: layer 3 clears the bit of value 8. A name
    // without a layer gives a negative index and must be skipped, as shifting by it is undefined.
    engine::LayerMask layers = occlusionLayerMask;
    const ZELK_Settings& settings = ZELKSettings();
    for (const std::string* name : {&settings.ZELKLayer, &settings.ZELKPropLayer, &settings.ZELKDetachablePartLayer})
        if (const int layer = engine::Layers::Find(*name); layer >= 0) layers &= ~(engine::LayerMask{1} << layer);

    std::array<engine::Hit, 16> hits;
    const engine::SphereCast sweep{.origin = from, .direction = way / length, .radius = kRadius, .length = length, .layers = layers};
    const int count = engine::Physics::SphereCastAll(sweep, hits);
    for (int i = 0; i < count; ++i) {
        // A hit at distance 0 lies at the start of the sweep, at the vehicle itself. The vehicle's
        // own colliders may be on other layers than those removed, hence the second test.
        if (hits[i].distance <= 0 || hits[i].collider->Host().Inside(cameraTarget.playerVehicle->Host())) continue;
        // One radius off the surface is where the centre of the sphere was when it touched.
        place = hits[i].point + hits[i].normal * kRadius;
        return true;
    }
    return false;
}

// Sound

void ZELK_Camera::MuffleSound() {
    constexpr float kOpen = 22000, kNearlyOpen = 21500;  // Hz

    engine::LowPassFilter* filter = interiorLowPassFilter.get();
    // Switching the option off opens and disables a filter that exists, but doesn't create one for
    // it.
    if (!useInteriorAudioMuffle || !actualCamera) {
        if (!filter || !filter->Enabled()) return;
        filter->cutoff = kOpen;
        return filter->SetEnabled(false);
    }
    if (!filter) {
        filter = actualCamera->Host().Get<engine::LowPassFilter>();
        if (!filter) filter = &actualCamera->Host().Add<engine::LowPassFilter>();
        filter->cutoff = kOpen;
        interiorLowPassFilter = filter;
    }
    const bool inside = (cameraMode == CameraMode::FPS && muffleInFPSCamera) || (cameraMode == CameraMode::WHEEL && muffleInWheelCamera);
    const float target = inside ? interiorLowPassCutoff : kOpen;
    filter->cutoff = engine::Mix(filter->cutoff, target, muffleSmoothness * Time::Delta());
    // The blend comes closer to its target by a fraction at a time, so 21500 Hz counts as arrived.
    // The cutoff then snaps fully open and the filter is switched off.
    const bool open = target == kOpen && filter->cutoff >= kNearlyOpen;
    if (open) filter->cutoff = kOpen;
    filter->SetEnabled(!open);
}

// The driver's head hides the view from the driver's eyes. It is missing in this picture only: not in mirrors and not in other
// pictures that are drawn while this one is.

void ZELK_Camera::OnBeforePicture(engine::Camera& camera) {
    if (actualCamera == &camera) {
        // Chosen anew for each picture of this camera and remembered, so that OnAfterPicture
        // restores the same driver whose head was hidden.
        driver = cameraMode == CameraMode::FPS && isRendering && cameraTarget.HoodCamera() ? cameraTarget.Driver() : nullptr;
        if (driver) driver->HideFpsHead();
    } else if (driver && picturesWithin++ == 0) {
        // The count lets pictures nest: the first one inside (0 to 1) shows the head, and
        // OnAfterPicture hides it again when the last one ends (1 to 0).
        driver->RestoreFpsHead();
    }
}

void ZELK_Camera::OnAfterPicture(engine::Camera& camera) {
    if (actualCamera == &camera) ShowDriver();
    else if (driver && --picturesWithin == 0) driver->HideFpsHead();
}

// Works without a driver too, and clears the count so that the next picture starts from zero.
void ZELK_Camera::ShowDriver() {
    if (driver) driver->RestoreFpsHead();
    driver = nullptr;
    picturesWithin = 0;
}
