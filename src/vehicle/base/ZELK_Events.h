#pragma once

#include <string>

#include "engine/core/AtStart.h"
#include "engine/core/Event.h"
#include "engine/math/Vector.h"

namespace engine {
struct Collision;
}

enum class ZELK_DamageZone;
class ZELK_Camera;
class ZELK_CarController;
class ZELK_DetachablePart;
class ZELK_Light;
class ZELK_UIManager;
class ZELK_WheelCollider;

// The notices that the parts of the system give each other, and their hosts. Whoever listens removes itself when it goes.
class ZELK_Events {
public:
    inline static engine::Event<> BeforeSceneTimeOverride;  // somebody is about to take over the time scale

    inline static engine::Event<ZELK_CarController&> OnZELKSpawned;    // a vehicle without an AI came
    inline static engine::Event<ZELK_CarController&> OnZELKDestroyed;  // and went, or was switched off
    inline static engine::Event<ZELK_CarController&> OnZELKAISpawned;  // the same two for vehicles with an AI
    inline static engine::Event<ZELK_CarController&> OnZELKAIDestroyed;
    inline static engine::Event<ZELK_CarController&, const engine::Collision&>
        OnZELKCollisionEnter;  // once for each contact, before the next one
    inline static engine::Event<ZELK_CarController&, const engine::Collision&> OnZELKCollision;  // in each step of a contact
    inline static engine::Event<ZELK_CarController&, float> OnZELKImpact;                        // a blow, N s; with a pause between two
    inline static engine::Event<ZELK_CarController&> OnZELKDamaged;
    inline static engine::Event<ZELK_CarController&, ZELK_DamageZone, float> OnZELKZoneDamaged;  // health left, 0..1
    inline static engine::Event<ZELK_CarController&, ZELK_DetachablePart&> OnZELKPartDetached;
    inline static engine::Event<ZELK_CarController&, ZELK_WheelCollider&> OnZELKWheelDetached;
    inline static engine::Event<ZELK_CarController&, ZELK_Light&> OnZELKLightBroken;
    inline static engine::Event<ZELK_CarController&> OnZELKCaughtFire;
    inline static engine::Event<ZELK_CarController&> OnZELKRepaired;
    inline static engine::Event<ZELK_CarController&> OnZELKFuelEmpty;
    inline static engine::Event<ZELK_CarController&> OnZELKNosEmpty;
    inline static engine::Event<> OnVehicleChanged;                              // the player has another vehicle, or none
    inline static engine::Event<ZELK_CarController*> OnVehicleChangedToVehicle;  // right after it; null: none
    inline static engine::Event<> OnBehaviorChanged;                             // another preset holds, or none
    inline static engine::Event<ZELK_Camera&> OnZELKCameraSpawned;
    inline static engine::Event<ZELK_CarController&, engine::Vector3> OnZELKCrashCamStarted;
    inline static engine::Event<ZELK_CarController&> OnZELKCrashCamEnded;
    inline static engine::Event<> OnZELKReplayStarted;
    inline static engine::Event<> OnZELKReplayEnded;    // also when live driving resumes
    inline static engine::Event<> OnZELKReplayResumed;  // live driving goes on from the replay
    inline static engine::Event<ZELK_UIManager&> OnZELKUISpawned;
    inline static engine::Event<ZELK_UIManager&> OnZELKUIDestroyed;
    inline static engine::Event<const std::string&> OnZELKUIInformer;  // a short message for the player
    inline static engine::Event<bool> OnZELKDayNightChanged;

    static void ReleaseSceneTimeOverride() { BeforeSceneTimeOverride.Raise(); }
    static void Event_OnZELKSpawned(ZELK_CarController& zelk) { OnZELKSpawned.Raise(zelk); }
    static void Event_OnZELKDestroyed(ZELK_CarController& zelk) { OnZELKDestroyed.Raise(zelk); }
    static void Event_OnZELKAISpawned(ZELK_CarController& zelk) { OnZELKAISpawned.Raise(zelk); }
    static void Event_OnZELKAIDestroyed(ZELK_CarController& zelk) { OnZELKAIDestroyed.Raise(zelk); }
    static void Event_OnZELKCollisionEnter(ZELK_CarController& zelk, const engine::Collision& collision) {
        OnZELKCollisionEnter.Raise(zelk, collision);
    }
    static void Event_OnZELKCollision(ZELK_CarController& zelk, const engine::Collision& collision) {
        OnZELKCollision.Raise(zelk, collision);
    }
    static void Event_OnZELKImpact(ZELK_CarController& zelk, float impulse) { OnZELKImpact.Raise(zelk, impulse); }
    static void Event_OnZELKDamaged(ZELK_CarController& zelk) { OnZELKDamaged.Raise(zelk); }
    static void Event_OnZELKZoneDamaged(ZELK_CarController& zelk, ZELK_DamageZone zone, float health01) {
        OnZELKZoneDamaged.Raise(zelk, zone, health01);
    }
    static void Event_OnZELKPartDetached(ZELK_CarController& zelk, ZELK_DetachablePart& part) { OnZELKPartDetached.Raise(zelk, part); }
    static void Event_OnZELKWheelDetached(ZELK_CarController& zelk, ZELK_WheelCollider& wheel) { OnZELKWheelDetached.Raise(zelk, wheel); }
    static void Event_OnZELKLightBroken(ZELK_CarController& zelk, ZELK_Light& light) { OnZELKLightBroken.Raise(zelk, light); }
    static void Event_OnZELKCaughtFire(ZELK_CarController& zelk) { OnZELKCaughtFire.Raise(zelk); }
    static void Event_OnZELKRepaired(ZELK_CarController& zelk) { OnZELKRepaired.Raise(zelk); }
    static void Event_OnZELKFuelEmpty(ZELK_CarController& zelk) { OnZELKFuelEmpty.Raise(zelk); }
    static void Event_OnZELKNosEmpty(ZELK_CarController& zelk) { OnZELKNosEmpty.Raise(zelk); }
    static void Event_OnVehicleChanged() { OnVehicleChanged.Raise(); }
    static void Event_OnVehicleChangedToVehicle(ZELK_CarController* carController) { OnVehicleChangedToVehicle.Raise(carController); }
    static void Event_OnBehaviorChanged() { OnBehaviorChanged.Raise(); }
    static void Event_OnZELKCameraSpawned(ZELK_Camera& cam) { OnZELKCameraSpawned.Raise(cam); }
    static void Event_OnZELKCrashCamStarted(ZELK_CarController& zelk, engine::Vector3 impactPoint) {
        OnZELKCrashCamStarted.Raise(zelk, impactPoint);
    }
    static void Event_OnZELKCrashCamEnded(ZELK_CarController& zelk) { OnZELKCrashCamEnded.Raise(zelk); }
    static void Event_OnZELKReplayStarted() { OnZELKReplayStarted.Raise(); }
    static void Event_OnZELKReplayEnded() { OnZELKReplayEnded.Raise(); }
    static void Event_OnZELKReplayResumed() { OnZELKReplayResumed.Raise(); }
    static void Event_OnZELKUISpawned(ZELK_UIManager& UI) { OnZELKUISpawned.Raise(UI); }
    static void Event_OnZELKUIDestroyed(ZELK_UIManager& UI) { OnZELKUIDestroyed.Raise(UI); }
    static void Event_OnZELKUIInformer(const std::string& text) { OnZELKUIInformer.Raise(text); }
    static void Event_OnZELKDayNightChanged(bool isNight) { OnZELKDayNightChanged.Raise(isNight); }

    static void ResetEvents();  // nobody listens any more

private:
    inline static const engine::AtStart resetAtStart{&ResetEvents};
};
