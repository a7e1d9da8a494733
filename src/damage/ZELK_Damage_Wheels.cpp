// What an impact does to the wheels, detachable parts and lamps near it.

#include <algorithm>
#include <cmath>

#include "damage/ZELK_Damage.h"
#include "damage/ZELK_DetachablePart.h"
#include "effects/lights/ZELK_Light.h"
#include "engine/core/Time.h"
#include "engine/math/Rotation.h"
#include "engine/physics/Collider.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/car/ZELK_CarController.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;

namespace {

// A scaled impulse of 3 moves the wheel 0.1 m, and that push turns it 3 degrees.
constexpr float kImpulsePerMetre = 30;  // scaled, that pushes a wheel
constexpr float kTiltPerMetre = 30;     // degrees that a pushed wheel is turned
constexpr float kMaxTilt = 20;          // degrees
constexpr float kWobbleShare = 0.35f;   // of the tilt, by which a bent wheel sways as it rolls

// The share of an impact that arrives: all of it at the contact, half of it at the radius.
float Falloff(float distanceSqr, float radius) { return distanceSqr > 0 ? 1 - 0.5f * std::min(distanceSqr / (radius * radius), 1.0f) : 1; }

// A quaternion shorter than 0.01 counts as not stored, and the getters below then fall back to
// another rotation.
bool IsRotation(Quaternion q) { return glm::dot(q, q) > 1e-4f; }

// A push from ahead or behind steers the wheel, mirrored between left and right; one from the side changes its camber.
Quaternion Tilted(Quaternion undamaged, Quaternion present, Vector3 push, bool left) {
    // Measured in the frame of the undamaged wheel. A push of 0.1 m along z steers a left wheel by
    // 3 degrees and a right one by -3.
    const Vector3 degrees = glm::inverse(undamaged) * push * kTiltPerMetre;
    const Quaternion tilt = FromEuler({0, left ? degrees.z : -degrees.z, degrees.x});

    Vector3 axis;
    float angle = 0;
    // The tilt so far and the new one are joined before the limit applies, so that repeated hits
    // cannot add up past it: 18 degrees and 5 more about the same axis give 20. Wrap180 makes 350
    // degrees a turn of -10, which would otherwise be cut to 20.
    AxisAngle(glm::inverse(undamaged) * present * tilt, axis, angle);
    return glm::normalize(undamaged * TurnAbout(axis, Clamp(Wrap180(angle), -kMaxTilt, kMaxTilt)));
}

}

// Wheels

void ZELK_Damage::CheckWheelData() {
    originalWheelData.clear();
    // A missing wheel still gets an entry, because the index in AllWheelColliders is also the
    // index in both data lists. The present poses are taken as undamaged, so this has to run
    // before damage moves a wheel.
    for (const Ref<ZELK_WheelCollider>& wheel : CarController()->AllWheelColliders())
        originalWheelData.push_back(wheel ? OriginalWheelPos{wheel->Host().LocalPosition(), wheel->Host().LocalRotation()}
                                          : OriginalWheelPos{});
    damagedWheelData = originalWheelData;
}

void ZELK_Damage::DamageWheel(float impulse) {
    ZELK_CarController& car = *CarController();
    if (originalWheelData.empty()) CheckWheelData();

    // Zero if the contact lies exactly at the origin of the car; the wheels are then not
    // displaced.
    const Vector3 towardOrigin = -NormalizedOrZero(contactPointWorld - car.Host().Position());
    const std::vector<Ref<ZELK_WheelCollider>>& all = car.AllWheelColliders();
    for (const Ref<ZELK_WheelCollider>& wheel : wheels) {
        if (!wheel || !wheel->Host().Active()) continue;
        // The data follows the order of AllWheelColliders, not that of the list walked here, so
        // the index has to be looked up.
        const auto index = static_cast<int>(std::find(all.begin(), all.end(), wheel) - all.begin());
        if (index >= std::ssize(all) || index >= std::ssize(originalWheelData)) continue;

        const float distanceSqr = SquaredDistance(wheel->ClosestPointOnWheelBounds(contactPointWorld), contactPointWorld);
        // The strict limit also keeps a radius of zero from reaching any wheel.
        if (distanceSqr >= wheelDamageRadius * wheelDamageRadius) continue;
        // With a multiplier of 1, an impulse of 6 at the wheel itself gives 0.2 m; at half the
        // radius 0.875 of that is left, 0.175 m.
        const float amount = wheelDamageMultiplier * impulse / kImpulsePerMetre * Falloff(distanceSqr, wheelDamageRadius);
        PushWheel(*wheel, index, towardOrigin * amount);
    }
}

// Adds to the stored pose only; the wheel itself moves when ApplyWheelPose runs. The position
// comes first, because the check for tearing off measures it.
void ZELK_Damage::PushWheel(ZELK_WheelCollider& wheel, int index, Vector3 worldPush) {
    const SceneObject& axle = *wheel.Host().Parent();
    damagedWheelData[index].wheelPosition += axle.VectorToLocal(worldPush);

    // The offset is not held at maximumDamage. A wheel spared during spawnDetachGrace can
    // therefore still come off at a later push. A maximum of zero turns tearing off by distance.
    const bool tornOff = maximumDamage > 0 && GetWheelDamageOffset(index) > maximumDamage;
    if (tornOff && wheelDetachment && Time::Now() - spawnTime > spawnDetachGrace) DetachWheel(&wheel);

    const bool left = originalWheelData[index].wheelPosition.x < 0;
    damagedWheelData[index].wheelRotation =
        Tilted(GetOriginalWheelRotation(index), GetDamagedWheelRotation(index), axle.DirectionToLocal(worldPush), left);
}

void ZELK_Damage::DetachWheel(ZELK_WheelCollider* wheelCollider) {
    ZELK_CarController* const car = ReadyCar();
    if (!car || !wheelCollider || !wheelCollider->Enabled() || wheelDamageMode == WheelDamageMode::VisualOnly) return;
    // The event goes out only if this call really took the wheel from live to not live, so
    // detaching a wheel twice reports it once.
    const bool wasLive = wheelCollider->IsLive();
    wheelCollider->DetachWheel();
    if (wasLive && !wheelCollider->IsLive()) ZELK_Events::Event_OnZELKWheelDetached(*car, *wheelCollider);
}

// Mechanical damage moves the wheel collider itself. In the other modes it stays at its undamaged
// pose and only the visual offsets carry the damage. Each mode also resets what the other one
// writes, so that a change of mode does not show the damage twice.
void ZELK_Damage::ApplyWheelPose(int index) {
    ZELK_WheelCollider* const wheel = CarController()->AllWheelColliders()[index].get();
    if (!wheel) return;
    const Vector3 undamagedPosition = originalWheelData[index].wheelPosition, position = damagedWheelData[index].wheelPosition;
    const Quaternion undamagedRotation = GetOriginalWheelRotation(index), rotation = GetDamagedWheelRotation(index);

    const bool mechanical = wheelDamageMode == WheelDamageMode::Mechanical;
    wheel->Host().SetLocalPosition(mechanical ? position : undamagedPosition);
    wheel->Host().SetLocalRotation(mechanical ? rotation : undamagedRotation);
    wheel->visualDamageOffset = mechanical ? Vector3() : position - undamagedPosition;
    // Multiplied onto the undamaged rotation from the left, this gives the damaged one.
    wheel->visualDamageRotation = mechanical ? Quaternion() : rotation * glm::inverse(undamagedRotation);
    // At the full tilt of 20 degrees the wobble is 7.
    wheel->damageWobble = kWobbleShare * AngleBetween(undamagedRotation, rotation);
}

Quaternion ZELK_Damage::GetOriginalWheelRotation(int index) {
    const Quaternion stored = originalWheelData[index].wheelRotation;
    return IsRotation(stored) ? stored : CarController()->AllWheelColliders()[index]->Host().LocalRotation();
}

Quaternion ZELK_Damage::GetDamagedWheelRotation(int index) {
    const Quaternion stored = damagedWheelData[index].wheelRotation;
    return IsRotation(stored) ? stored : GetOriginalWheelRotation(index);
}

// Any index without data gives 0, so asking before CheckWheelData has run is allowed.
float ZELK_Damage::GetWheelDamageOffset(int wheelIndex) const {
    if (wheelIndex < 0 || wheelIndex >= std::ssize(originalWheelData) || wheelIndex >= std::ssize(damagedWheelData)) return 0;
    return glm::distance(damagedWheelData[wheelIndex].wheelPosition, originalWheelData[wheelIndex].wheelPosition);
}

// Parts and lamps decide for themselves when they give way.

void ZELK_Damage::DamagePart(float impulse) {
    for (const Ref<ZELK_DetachablePart>& part : parts) {
        if (!part || !part->Host().Active()) continue;
        // The first collider stands for the whole part; a part without one is measured from its
        // origin.
        const Collider* const shape = part->partColliders.empty() ? nullptr : part->partColliders.front().get();
        const float distanceSqr =
            shape ? shape->WorldBounds().SquaredDistance(contactPointWorld) : SquaredDistance(part->Host().Position(), contactPointWorld);
        // A contact inside the bounds has distance zero and counts even with a radius of zero,
        // since Falloff returns 1 before it would divide.
        if (distanceSqr <= partDamageRadius * partDamageRadius)
            part->OnCollision(partDamageMultiplier * impulse * Falloff(distanceSqr, partDamageRadius));
    }
}

void ZELK_Damage::DamageLight(float impulse) {
    for (const Ref<ZELK_Light>& lamp : lights) {
        if (!lamp || !lamp->Host().Active()) continue;
        const float distanceSqr = SquaredDistance(lamp->Host().Position(), contactPointWorld);
        if (distanceSqr < lightDamageRadius * lightDamageRadius)
            lamp->OnCollision(lightDamageMultiplier * impulse * Falloff(distanceSqr, lightDamageRadius));
    }
}
