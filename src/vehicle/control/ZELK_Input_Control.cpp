// Who drives a vehicle: the player, a script that overrides the inputs, an owner that holds control, or a replay.

#include "engine/core/Log.h"
#include "engine/core/Strings.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/control/ZELK_Input.h"
#include "vehicle/settings/ZELK_Settings.h"

using engine::Log;
using engine::Shared;

std::string ZELK_Input::VehicleName() { return CarController() ? CarController()->Host().name : Host().name; }

// Scripts without ownership

void ZELK_Input::OverrideInputs(Shared<ZELK_Inputs> overridedInputs) {
    // ForgetOwner outdates the old handle and restores the bypass flag from before the control, so
    // the script's record does not inherit the owner's bypass.
    if (controlled) {
        Log::Warning("ZELK_Input: control of '" + VehicleName() + "' was taken from '" + controlOwnerName +
                     "' by a direct OverrideInputs() call. That handle is now invalid; check ControlHandle.IsValid if the previous "
                     "owner still expects to be driving.");
        ForgetOwner();
    }
    WriteOverridePlayerInputs(true);
    WriteInputs(overridedInputs);
}

// Leaves the record as it is; the next frame replaces it with the player's or clears it.
void ZELK_Input::DisableOverrideInputs() {
    if (controlled) ForgetOwner();
    WriteOverridePlayerInputs(false);
}

// Owners

ZELK_Input::ControlHandle ZELK_Input::AcquireControl(engine::Object* owner, bool bypassInputProcessing) {
    // A null owner is refused because an empty controlOwner on a controlled car is the sign of a
    // destroyed owner.
    if (!owner) {
        Log::Warning("ZELK_Input.AcquireControl: owner cannot be null. Pass 'this' so a second claimant can be reported.");
        return {};
    }
    // Saved only when the car was free. On a change of owners the flag may already hold the former
    // owner's bypass, and restoring that would leave the aids off for good. During a replay the
    // live flag is forced on, so the shadow has the real value.
    if (!controlled) overrideExternalInputsBeforeControl = replayLocked ? shadowOverrideExternalInputs : overrideExternalInputs;
    else if (controlOwner != owner)
        Log::Warning("ZELK_Input: control of '" + VehicleName() + "' passed from '" + controlOwnerName + "' to '" + engine::ToText(*owner) +
                     "'. The previous handle is now invalid.");

    controlOwner = owner;
    controlOwnerName = engine::ToText(*owner);
    controlled = true;
    // Counts up even when the same owner asks again, so only the newest handle is valid: after a
    // second call, a handle with generation 1 no longer matches 2.
    ++controlGeneration;
    WriteOverridePlayerInputs(true);
    if (bypassInputProcessing) WriteOverrideExternalInputs(true);

    ControlHandle handle;
    handle.input = this;
    handle.generation = controlGeneration;
    return handle;
}

void ZELK_Input::ForgetOwner() {
    controlOwner = nullptr;
    controlled = false;
    ++controlGeneration;
    WriteOverrideExternalInputs(overrideExternalInputsBeforeControl);
}

void ZELK_Input::ReleaseControl(int generation) {
    // A handle from an earlier ownership must not release the car from its present owner.
    if (!controlled || generation != controlGeneration) return;
    ForgetOwner();
    WriteOverridePlayerInputs(false);
}

void ZELK_Input::ReleaseOfDestroyedOwner() {
    // The reference turns empty when its object is destroyed, while the flag stays set; the two
    // together tell this case from a free car.
    if (!controlled || controlOwner) return;
    Log::Warning("ZELK_Input: control owner of '" + VehicleName() +
                 "' was destroyed while still holding the vehicle. Releasing it back to normal input handling.");
    ReleaseControl(controlGeneration);
}

bool ZELK_Input::ControlHandle::IsValid() const { return input && input->controlled && input->controlGeneration == generation; }

engine::Object* ZELK_Input::ControlHandle::Owner() const { return input ? input->ControlOwner() : nullptr; }

bool ZELK_Input::ControlHandle::Set(Shared<ZELK_Inputs> newInputs) {
    if (!IsValid()) return false;
    // Set again with each record, since the flag is public and the player's inputs would otherwise
    // replace the record in the next frame.
    input->WriteOverridePlayerInputs(true);
    input->WriteInputs(newInputs);
    return true;
}

void ZELK_Input::ControlHandle::Release() {
    if (IsValid()) input->ReleaseControl(generation);
}

// Replays

void ZELK_Input::BeginReplayLock() {
    // A second call would store the replay's own inputs and flags as the state to return to.
    if (replayLocked) return;
    shadowInputs = inputs;
    shadowOverridePlayerInputs = overridePlayerInputs;
    shadowOverrideExternalInputs = overrideExternalInputs;
    replayLocked = true;
    // With both set, OnFrame neither fetches the player's inputs nor runs the driving aids over
    // the replayed ones.
    overridePlayerInputs = overrideExternalInputs = true;
    replayLockDeferredWriteLogged = false;
}

void ZELK_Input::SetReplayInputs(Shared<ZELK_Inputs> replayInputs) {
    if (!replayLocked) return;
    inputs = replayInputs;
    ApplyDeadzones();  // there are none during a replay: the values hold at once, not from the next frame on
}

// What comes back is the shadow state, including anything written during the replay, so the last
// write wins. The processed values follow when the next frame applies the dead zones.
void ZELK_Input::EndReplayLock() {
    if (!replayLocked) return;
    replayLocked = false;
    inputs = shadowInputs;
    overridePlayerInputs = shadowOverridePlayerInputs;
    overrideExternalInputs = shadowOverrideExternalInputs;
}

// The target depends on the lock: a write during a replay lands in the shadow and takes effect in
// EndReplayLock.
void ZELK_Input::WriteInputs(Shared<ZELK_Inputs> record) {
    NoteDeferredWrite();
    (replayLocked ? shadowInputs : inputs) = record;
}

void ZELK_Input::WriteOverridePlayerInputs(bool state) {
    NoteDeferredWrite();
    (replayLocked ? shadowOverridePlayerInputs : overridePlayerInputs) = state;
}

void ZELK_Input::WriteOverrideExternalInputs(bool state) {
    NoteDeferredWrite();
    (replayLocked ? shadowOverrideExternalInputs : overrideExternalInputs) = state;
}

void ZELK_Input::NoteDeferredWrite() {
    if (!replayLocked || replayLockDeferredWriteLogged) return;
    // Set before the log setting is checked, so there is at most one message per replay;
    // BeginReplayLock arms it again.
    replayLockDeferredWriteLogged = true;
    const auto settings = ZELK_Settings::Instance();
    if (settings && settings->verboseLog)
        Log::Info("ZELK_Input: '" + VehicleName() +
                  "' is locked by a replay; input writes from other scripts are deferred until the replay ends.");
}
