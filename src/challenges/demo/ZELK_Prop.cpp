/*
 * Sets up a loose object so that wheel colliders ignore it and it rests until disturbed, then
 * removes it some time after a hard blow.
 */
#include "challenges/demo/ZELK_Prop.h"

#include "engine/core/World.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Collision.h"
#include "engine/physics/RigidBody.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;

void ZELK_Prop::OnCreate() {
    const int wheels = Layers::Find(ZELKSettings().ZELKWheelColliderLayer);
    // A negative layer cannot be used as a shift, so without a wheel layer nothing is excluded.
    if (wheels < 0) return;
    Host().Each<Collider>([wheels](Collider& collider) { collider.excludedLayers |= LayerMask{1} << wheels; }, Inactive::Include);
}

void ZELK_Prop::OnEnable() {
    const ZELK_Settings& settings = ZELKSettings();
    const int layer = settings.setLayers && !settings.ZELKPropLayer.empty() ? Layers::Find(settings.ZELKPropLayer) : -1;
    if (layer >= 0) Host().layer = layer;
    if (RigidBody* body = Host().Get<RigidBody>()) body->Sleep();
}

void ZELK_Prop::OnCollisionBegin(const Collision& collision) {
    constexpr float kHardBlow = 100;  // N s
    // An impulse of 100 N s changes the speed of a 50 kg prop by 2 m/s.
    if (destroyAfterCollision > 0 && glm::length(collision.impulse) >= kHardBlow) World::Destroy(&Host(), destroyAfterCollision);
}
