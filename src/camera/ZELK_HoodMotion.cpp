/*
 * Sample turns the change of velocity between physics steps into an acceleration in the vehicle's
 * frame, and Step lets offset and tilt follow it smoothly in each frame. The two meet in
 * localAcceleration, so several frames can use one sample. In the air or with unusable input it
 * becomes zero, and the view glides back to rest.
 */
#include "camera/ZELK_HoodMotion.h"

#include "engine/math/Rotation.h"
#include "engine/math/Smoothing.h"
#include "engine/physics/Gravity.h"

using engine::Clamp;
using engine::Finite;
using engine::kStandardGravity;
using engine::Quaternion;
using engine::Vector3;

namespace {

constexpr float kJump = 2, kTurn = 60;  // m, degrees: more between two steps is no driving

float Limit(float setting) { return Finite(setting) && setting > 0 ? setting : 0; }

// Dropping the velocity at the limit keeps the smoothing from pressing on against it.
void ClampAxis(float& value, float& velocity, float lowest, float highest) {
    if (value >= lowest && value <= highest) return;
    value = Clamp(value, lowest, highest);
    velocity = 0;
}

}

void ZELK_HoodMotion::InvalidateSample() {
    hasSample = false;
    localAcceleration = {};
}

void ZELK_HoodMotion::Sample(Vector3 worldVelocity, Vector3 worldPosition, Quaternion worldRotation, bool grounded, float deltaTime) {
    if (!grounded || !Finite(deltaTime) || deltaTime <= 0 || !Finite(worldVelocity) || !Finite(worldPosition)) return InvalidateSample();

    if (hasSample) {
        // Only movement that the previous velocity doesn't explain counts: at 50 m/s and 0.02 s, 1
        // m is expected and subtracted. After a reset this sample has no predecessor and gives
        // zero acceleration.
        const Vector3 jump = worldPosition - previousPosition - previousVelocity * deltaTime;
        if (glm::dot(jump, jump) > kJump * kJump || engine::AngleBetween(previousRotation, worldRotation) > kTurn) Reset();
    }
    localAcceleration = hasSample ? glm::inverse(worldRotation) * ((worldVelocity - previousVelocity) / deltaTime) : Vector3();

    previousVelocity = worldVelocity;
    previousPosition = worldPosition;
    previousRotation = worldRotation;
    hasSample = true;
}

void ZELK_HoodMotion::Step(const ZELK_HoodMotionSettings& settings, float deltaTime) {
    if (!settings.enabled) return Reset();
    if (!Finite(deltaTime) || deltaTime <= 0) return;

    const float backward = Limit(settings.accelerationTravel), up = Limit(settings.accelerationPitch);
    const float forward = Limit(settings.brakingTravel), down = Limit(settings.brakingPitch);
    const float aside = Limit(settings.corneringTravel), roll = Limit(settings.corneringRoll);
    const float time = Finite(settings.responseTime) ? std::max(settings.responseTime, 0.02f) : 0.12f;

    const float ax = Clamp(localAcceleration.x / kStandardGravity, -1, 1), az = Clamp(localAcceleration.z / kStandardGravity, -1, 1);
    const bool faster = az >= 0;
    // Braking at half of 1 g makes az -0.5, which with the default settings aims at 0.02 m forward
    // and 0.75 degrees down.
    position = engine::Follow(position, {-ax * aside, 0, -az * (faster ? backward : forward)}, positionVelocity, time, deltaTime);
    eulerAngles = engine::Follow(eulerAngles, {-az * (faster ? up : down), 0, ax * roll}, rotationVelocity, time, deltaTime);

    // This also pulls the view in when a setting has become smaller since the last step.
    ClampAxis(position.x, positionVelocity.x, -aside, aside);
    ClampAxis(position.z, positionVelocity.z, -backward, forward);
    ClampAxis(eulerAngles.x, rotationVelocity.x, -up, down);
    ClampAxis(eulerAngles.z, rotationVelocity.z, -roll, roll);
}
