// The effects of a vehicle are made once, and then started and stopped by their emission switch.
#pragma once

#include "engine/render/ParticleSystem.h"

// Plays a system that should emit, and lets one that should not run out, without their children. A system with a stop action is
// never stopped: that would disable or destroy it.
inline void SyncPlayState(engine::ParticleSystem* system, bool emitting) {
    if (!system) return;
    if (emitting) system->Play(false);
    else if (system->stopAction == engine::ParticleSystem::StopAction::None) system->Stop(false);
}

// Sets the emission switch, and the play state to match.
inline void SwitchEmission(engine::ParticleSystem* system, bool emitting) {
    if (system) system->emission = emitting;
    SyncPlayState(system, emitting);
}
