/*
 * Empties the events one after another, so that a later raise reaches none of the handlers
 * attached before. The events are named one by one: one that has no line here would keep its
 * listeners through this function. The order of the lines does not matter.
 */
#include "vehicle/base/ZELK_Events.h"

void ZELK_Events::ResetEvents() {
    BeforeSceneTimeOverride.Clear();
    OnZELKSpawned.Clear();
    OnZELKDestroyed.Clear();
    OnZELKAISpawned.Clear();
    OnZELKAIDestroyed.Clear();
    OnZELKCollisionEnter.Clear();
    OnZELKCollision.Clear();
    OnZELKImpact.Clear();
    OnZELKDamaged.Clear();
    OnZELKZoneDamaged.Clear();
    OnZELKPartDetached.Clear();
    OnZELKWheelDetached.Clear();
    OnZELKLightBroken.Clear();
    OnZELKCaughtFire.Clear();
    OnZELKRepaired.Clear();
    OnZELKFuelEmpty.Clear();
    OnZELKNosEmpty.Clear();
    OnVehicleChanged.Clear();
    OnVehicleChangedToVehicle.Clear();
    OnBehaviorChanged.Clear();
    OnZELKCameraSpawned.Clear();
    OnZELKCrashCamStarted.Clear();
    OnZELKCrashCamEnded.Clear();
    OnZELKReplayStarted.Clear();
    OnZELKReplayEnded.Clear();
    OnZELKReplayResumed.Clear();
    OnZELKUISpawned.Clear();
    OnZELKUIDestroyed.Clear();
    OnZELKUIInformer.Clear();
    OnZELKDayNightChanged.Clear();
}
