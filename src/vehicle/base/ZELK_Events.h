/*
 * Lets the parts of the vehicle system tell each other what happened without knowing who listens.
 * A listener attaches to one of the public events; a sender calls the static function that belongs
 * to it, which raises the event and passes its arguments on unchanged. Nothing is stored, filtered
 * or checked on the way, so ranges, null and the order of related notices are up to the sender.
 * The events are all built on one private list, through which their listeners can be dropped
 * together; the start does so, and whoever attached earlier has to attach again.
 */
#pragma once

#include <string>

#include "engine/core/AtStart.h"
#include "engine/core/Event.h"
#include "engine/math/Vector.h"

namespace engine {
// Collisions pass through here by reference only, so this declaration is enough and the physics
// headers stay out of the many files that include this one.
struct Collision;
}

// A scoped enum declared without an underlying type has int, which makes it complete enough to be
// passed by value below. Its definition must keep int, or the two declarations conflict.
enum class ZELK_DamageZone;
class ZELK_Camera;
class ZELK_CarController;
class ZELK_DetachablePart;
class ZELK_Light;
class ZELK_UIManager;
class ZELK_WheelCollider;

// The notices that the parts of the system give each other, and their hosts. Whoever listens removes itself when it goes.
// A start of the program forgets all who listened before it.
class ZELK_Events {
    // Has to stay above the events: each of them takes this list in its constructor, and static
    // members like these are initialised in the order in which they are defined. A new event joins
    // by being given the list in the same way.
    inline static engine::EventList all;

public:
    inline static engine::ListedEvent<> BeforeSceneTimeOverride{all};  // somebody is about to take over the time scale

    inline static engine::ListedEvent<ZELK_CarController&> OnZELKSpawned{all};    // a vehicle without an AI came
    inline static engine::ListedEvent<ZELK_CarController&> OnZELKDestroyed{all};  // and went, or was switched off
    // A listener that wants to know of all vehicles, with and without an AI, has to attach to both
    // pairs.
    inline static engine::ListedEvent<ZELK_CarController&> OnZELKAISpawned{all};  // the same two for vehicles with an AI
    inline static engine::ListedEvent<ZELK_CarController&> OnZELKAIDestroyed{all};
    inline static engine::ListedEvent<ZELK_CarController&, const engine::Collision&> OnZELKCollisionEnter{all};  // as a contact begins
    inline static engine::ListedEvent<ZELK_CarController&, const engine::Collision&> OnZELKCollision{all};  // in each step of a contact
    inline static engine::ListedEvent<ZELK_CarController&, float> OnZELKImpact{all};  // a blow, N s; with a pause between two
    inline static engine::ListedEvent<ZELK_CarController&> OnZELKDamaged{all};
    inline static engine::ListedEvent<ZELK_CarController&, ZELK_DamageZone, float> OnZELKZoneDamaged{all};  // health left, 0..1
    inline static engine::ListedEvent<ZELK_CarController&, ZELK_DetachablePart&> OnZELKPartDetached{all};
    inline static engine::ListedEvent<ZELK_CarController&, ZELK_WheelCollider&> OnZELKWheelDetached{all};
    inline static engine::ListedEvent<ZELK_CarController&, ZELK_Light&> OnZELKLightBroken{all};
    inline static engine::ListedEvent<ZELK_CarController&> OnZELKCaughtFire{all};
    inline static engine::ListedEvent<ZELK_CarController&> OnZELKRepaired{all};
    inline static engine::ListedEvent<ZELK_CarController&> OnZELKFuelEmpty{all};
    inline static engine::ListedEvent<ZELK_CarController&> OnZELKNosEmpty{all};
    inline static engine::ListedEvent<> OnVehicleChanged{all};                              // the player has another vehicle, or none
    // Carries a pointer where the other vehicle events carry a reference, because "none" is a
    // valid value; a handler has to test it before use.
    inline static engine::ListedEvent<ZELK_CarController*> OnVehicleChangedToVehicle{all};  // right after it; null: none
    inline static engine::ListedEvent<> OnBehaviorChanged{all};                             // another preset holds, or none
    inline static engine::ListedEvent<ZELK_Camera&> OnZELKCameraSpawned{all};
    inline static engine::ListedEvent<ZELK_CarController&, engine::Vector3> OnZELKCrashCamStarted{all};
    inline static engine::ListedEvent<ZELK_CarController&> OnZELKCrashCamEnded{all};
    inline static engine::ListedEvent<> OnZELKReplayStarted{all};
    // Going from a replay to live driving thus concerns both this event and the next; a handler
    // attached to both has to bear being called for each.
    inline static engine::ListedEvent<> OnZELKReplayEnded{all};    // also when live driving resumes
    inline static engine::ListedEvent<> OnZELKReplayResumed{all};  // live driving goes on from the replay
    inline static engine::ListedEvent<ZELK_UIManager&> OnZELKUISpawned{all};
    inline static engine::ListedEvent<ZELK_UIManager&> OnZELKUIDestroyed{all};
    inline static engine::ListedEvent<const std::string&> OnZELKUIInformer{all};  // a short message for the player
    inline static engine::ListedEvent<bool> OnZELKDayNightChanged{all};

    // Only gives notice and leaves the time scale alone: whoever holds it has to let go in its
    // handler. Call this before setting a new scale, or a holder that restores its old value would
    // overwrite the new one.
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
    // The health is not clamped here; the sender has to keep it within 0..1.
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
    // Does not raise OnVehicleChangedToVehicle along with it. The sender calls both functions,
    // this one first, to keep the order that listeners are promised.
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
    // The text may be a temporary that ends with the call, so a handler that shows it for longer
    // has to copy it.
    static void Event_OnZELKUIInformer(const std::string& text) { OnZELKUIInformer.Raise(text); }
    static void Event_OnZELKDayNightChanged(bool isNight) { OnZELKDayNightChanged.Raise(isNight); }

    static void ResetEvents() { all.Clear(); }  // nobody listens any more

private:
    // Nothing reads this object; it exists for what its construction sets up, the reset at the
    // start. Removing it as unused would let listeners outlast a start.
    inline static const engine::AtStart resetAtStart{&ResetEvents};
};
