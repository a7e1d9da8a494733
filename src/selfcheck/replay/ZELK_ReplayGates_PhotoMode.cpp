// Photo mode on top of a paused replay notes a time scale of 0. The replay's stop has to end it first, or the game stays frozen.

#include "camera/ZELK_PhotoMode.h"
#include "engine/audio/Audio.h"
#include "engine/core/World.h"
#include "selfcheck/replay/ZELK_ReplayFixtures.h"
#include "selfcheck/replay/ZELK_ReplayGates.h"

using namespace engine;

namespace ZELK_ReplayBench {

namespace {

// Judged by comparing two snapshots of the clocks, taken before the replay and after its stop,
// together with whether photo mode has really ended.
constexpr Gate kTimeScale{"replay-photomode-timescale",
                          "The stop restores the time scale while photo mode still owns it, so that photo mode's later exit freezes the "
                          "game; or pausing writes the time scale during photo mode; or the listener's pause flag is not put back."};
constexpr Gate kInactiveHost{"replay-photomode-inactive-host",
                             "The stop looks for photo mode only on active objects. It stays on, and its later exit freezes the game "
                             "with the time scale of the paused replay."};

// What a replay and photo mode hand to each other
struct Clocks {
    // Compares both members exactly, with no tolerance for the float, so a restored time scale
    // must be the same value and not merely a close one.
    bool operator==(const Clocks&) const = default;

    // The initialisers read the globals at construction, so the place where a Clocks is declared
    // decides which moment it records.
    float timeScale = Time::scale;
    bool audioPaused = Audio::paused;
};

// Registers both globals with the undo, then returns a snapshot of them: the empty braces run the
// member initialisers. Call it before anything changes the clocks, or the changed values become
// the reference.
Clocks KeepClocks(ZELK_Undo& undo) {
    undo.Keep(Time::scale);
    undo.Keep(Audio::paused);
    return {};
}

// The exit is registered before photo mode is entered, so the undo can already end it whatever
// happens next. The lambda tests its Ref because the component may be gone by then. Pausing has to
// come before entering, since the case under test is photo mode that starts on a stopped clock.
void EnterOverPausedReplay(ZELK_ReplayDirector& director, Ref<ZELK_PhotoMode> photo, ZELK_Undo& undo) {
    undo.Add([photo] {
        if (photo) photo->ExitPhotoMode();
    });
    director.SetPaused(true);
    photo->EnterPhotoMode();
}

}

// Runs pause, photo mode and stop in that order and leaves photo mode on when the stop comes, so
// that ending it is up to StopReplay. A replay that did not start still reaches the check and
// fails there with its result printed.
Routine RunPhotoModeTimeScaleGate(ZELK_ReplayProbe& probe) {
    if (!ReadyToReplay(probe)) co_return probe.Check(kTimeScale, false, "no director, or a replay is still active");
    co_await probe.WaitGameSeconds(kPlayableSeconds);
    ZELK_Undo undo;
    const Clocks before = KeepClocks(undo);
    // Must be asked before FindOrAddPhotoMode, after which a photo mode exists in either case. It
    // goes into the report and does not affect the verdict.
    const bool hostCreated = !World::Find<ZELK_PhotoMode>(Inactive::Include);
    const Ref<ZELK_PhotoMode> photo = &FindOrAddPhotoMode("ZELK_ReplayProbe_PhotoMode", undo);

    const Result result = StartReplay(probe, undo);
    const bool started = result == Result::Started;
    bool entered = false;
    // Stays at -1 in the report when the replay did not start and no sample was taken.
    float scaleInPhoto = -1;
    if (started) {
        EnterOverPausedReplay(*probe.director, photo, undo);
        entered = ZELK_PhotoMode::IsActive();
        co_await NextFrame();
        scaleInPhoto = Time::scale;
        probe.director->StopReplay();
    }
    // Taken before undo.Restore(), which puts the kept values back and ends photo mode. Read after
    // it, the clocks would match even if the stop had left the time scale at 0 instead of 1.
    const Clocks after;
    const bool stillActive = ZELK_PhotoMode::IsActive();
    undo.Restore();

    probe.Check(kTimeScale, started && entered && !stillActive && after == before, "result=", result, " photoEntered=", entered,
                " timeScaleBefore=", before.timeScale, " inPhotoWhilePaused=", scaleInPhoto, " afterStopReplay=", after.timeScale,
                " photoActiveAfterStop=", stillActive, " audioPauseBefore=", before.audioPaused, " afterStop=", after.audioPaused,
                " photoHostCreatedByProbe=", hostCreated);
}

// Same course as the gate above, but the photo mode host is switched off between entering and the
// stop, so a search limited to active objects would miss it.
Routine RunPhotoModeInactiveHostGate(ZELK_ReplayProbe& probe) {
    if (!ReadyToReplay(probe) || ZELK_PhotoMode::IsActive())
        co_return probe.Check(kInactiveHost, false, "no director, or a replay / photo mode is still active");
    co_await probe.WaitGameSeconds(kPlayableSeconds);
    ZELK_Undo undo;
    const Clocks before = KeepClocks(undo);
    // Uses a host of its own, handed to the undo, so that switching it off leaves other photo mode
    // objects in the world alone.
    const Ref<ZELK_PhotoMode> photo = &undo.Own(World::Create("ZELK_ReplayProbe_PhotoModeInactive")).Add<ZELK_PhotoMode>();

    const Result result = StartReplay(probe, undo);
    const bool started = result == Result::Started;
    bool entered = false, hostInactive = false;
    if (started) {
        EnterOverPausedReplay(*probe.director, photo, undo);
        // Asks both the static state and this component, which proves that the mode now active is
        // the one on the host about to be switched off.
        entered = ZELK_PhotoMode::IsActive() && photo->InPhotoMode();
        photo->Host().SetActive(false);
        hostInactive = !photo->Host().ActiveInTree();
        co_await NextFrame();
        probe.director->StopReplay();
    }
    const Clocks after;
    // A host that no longer exists counts as having left photo mode. Both values are read before
    // the undo, whose own exit call would hide a mode left on.
    const bool stillActive = ZELK_PhotoMode::IsActive(), hostStillIn = photo && photo->InPhotoMode();
    undo.Restore();

    probe.Check(kInactiveHost, started && entered && hostInactive && !stillActive && !hostStillIn && after == before, "result=", result,
                " photoEntered=", entered, " hostInactive=", hostInactive, " timeScaleBefore=", before.timeScale,
                " afterStopReplay=", after.timeScale, " photoIsActiveAfterStop=", stillActive, " hostStillInPhotoMode=", hostStillIn,
                " audioPauseBefore=", before.audioPaused, " afterStop=", after.audioPaused);
}

}
