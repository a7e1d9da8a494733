// Watching a replay leaves no trace on the live vehicle; and small rules of the window, the wheels and the drag surface that are
// easily lost.

#include <algorithm>
#include <cmath>

#include "damage/ZELK_Damage.h"
#include "effects/lights/ZELK_Lights.h"
#include "engine/core/World.h"
#include "engine/ui/CanvasInput.h"
#include "engine/ui/PointerEvent.h"
#include "replay/panel/ZELK_UI_ReplaySurfaces.h"
#include "selfcheck/replay/ZELK_ReplayFixtures.h"
#include "selfcheck/replay/ZELK_ReplayGates.h"
#include "vehicle/ZELK.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/drivetrain/ZELK_Engine.h"
#include "vehicle/drivetrain/ZELK_FuelTank.h"
#include "vehicle/drivetrain/ZELK_Nos.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;

namespace ZELK_ReplayBench {

namespace {

using Patience = ZELK_Probe::Patience;

constexpr const char* kNotReady = "no director / car, or a replay is still active";
constexpr const char* kSetupHint = "Load ZELK_Scene_Blank_Prototype or spawn a vehicle first.";

// A vehicle may lack either.
struct Tanks {
    struct Levels {
        float fuel = 0, nos = 0;  // litres, 0..1
    };
    struct Latches {
        bool fuel = false, nos = false;  // the event of running empty has been raised
    };

    // Inactive components are found too, so a switched-off tank is not taken for a missing one.
    explicit Tanks(const ZELK_CarController& car)
        : fuel(car.Host().FindBelow<ZELK_FuelTank>(Inactive::Include)), nos(car.Host().FindBelow<ZELK_Nos>(Inactive::Include)) {}
    // Despite its name, fuelTankCapacity is what is left in the tank: DrainLive sets it to a last
    // drop and waits for it to reach 0. A missing tank reads as 0 before and after, and so
    // compares as unchanged.
    Levels ReadLevels() const { return {fuel ? fuel->fuelTankCapacity : 0, nos ? nos->amount : 0}; }
    Latches ReadLatches() const { return {fuel && fuel->_fuelEmptyFired, nos && nos->_nosEmptyFired}; }
    // Sets both latches alike, to true as if both had run empty, or to false so that the next
    // depletion can raise its event.
    void SetLatches(bool fired) const {
        if (fuel) fuel->_fuelEmptyFired = fired;
        if (nos) nos->_nosEmptyFired = fired;
    }

    Ref<ZELK_FuelTank> fuel;
    Ref<ZELK_Nos> nos;
};

// Lights, fuel, nitrous and the repaired flag: playback writes them, so the exit has to put them back.

constexpr Gate kFidelity{"replay-restore-world-state",
                         "Playback writes something that the world state does not hold: lights stay as replayed, watching spends fuel or "
                         "recharges the nitrous, or restoring the damage clears the repaired flag. Not provoked: the recording had the "
                         "same lights, fuel and nitrous as the live vehicle."};

// Serves for litres of fuel and for the nitrous share alike.
constexpr float kSameLevel = 0.0001f;
constexpr float kIdleFuel = 0.05f;  // litres that may burn while the levels settle

struct Fidelity {
    Ref<ZELK_Lights> lights;
    Tanks tanks;
    // Taken at three moments: before the replay, directly after its end, and half a second of game
    // time later.
    Tanks::Levels before{}, after{}, settled{};
    // If this stays false, a correct restore and no restore at all look the same.
    bool perturbed = false;  // the replay changed any of it
    bool lightsBack = false, repairedAfter = false;
};

// Called after the recording time and shortly before the replay, so that the earlier frames of the
// window can differ from the live state. Only then does playback have something to overwrite.
void SetLiveState(const Fidelity& state) {
    if (ZELK_Lights* const lights = state.lights.get()) {
        lights->lowBeamHeadlights = lights->indicatorsLeft = true;
        lights->highBeamHeadlights = lights->indicatorsRight = lights->indicatorsAll = false;
    }
    if (state.tanks.fuel) state.tanks.fuel->fuelTankFillAmount = 0.5f;
    if (state.tanks.nos) state.tanks.nos->amount = 0.5f;
}

// Leaves out the high beam and the hazard flag, which the check after the exit adds for itself.
bool SignalsLeftOnLowBeam(const ZELK_Lights& lights) {
    return lights.lowBeamHeadlights && lights.indicatorsLeft && !lights.indicatorsRight;
}

// Lets playback write for a while, notes whether it changed anything, seeks once and leaves. The
// seek makes the exit follow a jump as well as plain playback.
Routine WatchAndLeave(ZELK_ReplayProbe& probe, Fidelity& state) {
    const Ref<ZELK_Lights> lights = state.lights;
    co_await probe.WaitGameSeconds(0.5f, kFidelity);
    const Tanks::Levels replayed = state.tanks.ReadLevels();
    // Compared with the live state from before the start. Any one difference in lights, nitrous or
    // fuel is enough.
    state.perturbed = (lights && !SignalsLeftOnLowBeam(*lights)) || std::abs(replayed.nos - state.before.nos) > kSameLevel ||
                      std::abs(replayed.fuel - state.before.fuel) > kSameLevel;
    probe.director->Seek(0.2f);
    co_await probe.WaitGameSeconds(0.5f, kFidelity);
    probe.director->StopReplay();

    // Read straight after StopReplay() without a wait, so that no live frame can burn fuel or
    // refill the nitrous in between.
    state.after = state.tanks.ReadLevels();
    state.repairedAfter = ZELK::IsRepaired(probe.car.get());
    state.lightsBack = !lights || (SignalsLeftOnLowBeam(*lights) && !lights->highBeamHeadlights && !lights->indicatorsAll);
    co_await probe.WaitGameSeconds(0.5f);
    state.settled = state.tanks.ReadLevels();
}

// The fuel is judged twice. Right after the exit it must match. Half a second later it may have
// dropped by less than 0.05 litres, but must not have risen: from 30 litres, 29.98 passes, while
// 29.9 and 30.5 fail. The nitrous is judged at the exit alone.
bool LevelsBack(const Fidelity& state) {
    const float burnt = state.before.fuel - state.settled.fuel;
    return std::abs(state.after.fuel - state.before.fuel) < kSameLevel && burnt >= -kSameLevel && burnt < kIdleFuel &&
           std::abs(state.after.nos - state.before.nos) < kSameLevel;
}

std::string Describe(const Fidelity& state) {
    // The pointer to a member picks fuel or nitrous, so that one function can print all three
    // readings of either.
    const auto level = [&state](float Tanks::Levels::*of) {
        return Join(F4(state.after.*of), " (before ", F4(state.before.*of), ", settled ", F4(state.settled.*of), ")");
    };
    const ZELK_Lights* const lights = state.lights.get();
    return Join("lights ",
                lights ? Join("low=", lights->lowBeamHeadlights, " high=", lights->highBeamHeadlights, " indL=", lights->indicatorsLeft,
                              " indR=", lights->indicatorsRight, " indAll=", lights->indicatorsAll)
                       : "absent",
                " | fuel ", state.tanks.fuel ? level(&Tanks::Levels::fuel) : "absent", " | nos ",
                state.tanks.nos ? level(&Tanks::Levels::nos) : "absent");
}

// Repairs the car, records it, changes its live state and watches a replay. The repair comes first
// because the gate also asks whether the repaired flag survives the exit.
Routine RunRestoreFidelityGate(ZELK_ReplayProbe& probe) {
    if (!ReadyToReplay(probe) || !probe.car) co_return probe.Check(kFidelity, false, kNotReady);
    ZELK::Repair(probe.car.get());
    Patience repair(8);
    while (repair.While(!ZELK::IsRepaired(probe.car.get()))) co_await NextFrame();
    Fidelity state{probe.car->Lights(), Tanks(*probe.car)};
    co_await probe.WaitGameSeconds(kPlayableSeconds);
    SetLiveState(state);
    // Read back after the setting and not assumed, so that the comparison uses the same units as
    // the later readings.
    state.before = state.tanks.ReadLevels();
    const bool repairedBefore = ZELK::IsRepaired(probe.car.get());
    const bool hasSnapshot = probe.director->HasDamageSnapshotFor(probe.car.get());

    ZELK_Undo undo;
    const Result result = StartReplay(probe, undo);
    const bool started = result == Result::Started;
    if (started) co_await WatchAndLeave(probe, state);

    const std::string detail =
        Join("result=", result, " ", Describe(state), " | repaired before=", repairedBefore, " after=", state.repairedAfter,
             " repairWait=", F1(repair.waited), "s | damageSnapshotInWindow=", hasSnapshot, " perturbedDuringReplay=", state.perturbed);
    // A replay that started but changed nothing proves nothing and is reported as not provoked.
    // One that did not start goes to the check and fails. The repaired flag is demanded after the
    // exit only if it was set before.
    if (started && !state.perturbed)
        probe.CheckNotProvoked(kFidelity, "NOT PROVOKED (replay moved no lights/fuel/NOS in this window): ", detail);
    else probe.Check(kFidelity, started && state.lightsBack && LevelsBack(state) && (state.repairedAfter || !repairedBefore), detail);
}

// Wheels that come off

constexpr Gate kDetachedWheel{"replay-restore-detached-wheel",
                              "The repair at the exit puts a lost wheel back on, and nothing that is restored says that it was off."};
constexpr Gate kDebris{"replay-wheel-debris-pruned", "A wheel's list of debris keeps the entries of destroyed clones, and grows for ever."};

// Returns null unless there is a car with a damage component and at least one wheel. KnockOff
// relies on this, as it uses the damage component without asking again.
ZELK_WheelCollider* WheelToKnockOff(const ZELK_ReplayProbe& probe) {
    if (!probe.car || !probe.car->Damage() || probe.car->AllWheelColliders().empty()) return nullptr;
    return probe.car->AllWheelColliders().front().get();
}

// Holds both references by value and tests them when the undo runs, because the car or the wheel
// may be gone by then.
void RefitLater(Ref<ZELK_CarController> car, Ref<ZELK_WheelCollider> wheel, ZELK_Undo& undo) {
    undo.Add([car, wheel] {
        if (car) ZELK::Repair(car.get());
        if (wheel) wheel->OnRepair();
    });
}

// Waits for a frame after the detaching, so that callers read the wheel and its debris in their
// new state. The wheel is passed by value, so the routine keeps its own reference across the wait.
Routine KnockOff(ZELK_ReplayProbe& probe, Ref<ZELK_WheelCollider> wheel) {
    probe.car->Damage()->DetachWheel(wheel.get());
    co_await NextFrame();
}

// Takes a wheel off, records, replays and looks whether it is still off. It must be off before as
// well: a wheel that did not come loose would say nothing about the exit.
Routine RunRestoreDetachedWheelGate(ZELK_ReplayProbe& probe) {
    const Ref<ZELK_WheelCollider> wheel = WheelToKnockOff(probe);
    if (!ReadyToReplay(probe) || !wheel)
        co_return probe.Check(kDetachedWheel, false, "no director / car / damage component / wheels, or a replay is still active");
    ZELK_Undo undo;
    // Registered before the wheel is taken off, so that the car is refitted by whichever way the
    // gate is left.
    RefitLater(probe.car, wheel, undo);
    co_await KnockOff(probe, wheel);
    const bool offBefore = wheel && !wheel->IsLive();
    co_await probe.WaitGameSeconds(kPlayableSeconds);

    const Result result = StartReplay(probe, undo);
    if (result == Result::Started) {
        co_await probe.WaitGameSeconds(0.6f, kDetachedWheel);
        probe.director->StopReplay();
        // Gives the exit a frame to finish, so that a wheel put back by it would be seen.
        co_await NextFrame();
    }

    const bool offAfter = wheel && !wheel->IsLive();
    probe.Check(kDetachedWheel, result == Result::Started && offBefore && offAfter, "result=", result, " wheel '", NameOf(wheel.get()),
                "' detachedBeforeReplay=", offBefore, " detachedAfterReplay=", offAfter);
    // Restored by hand and not left to the end of the scope, so that a frame can pass before the
    // next gate looks at the car.
    undo.Restore();
    co_await NextFrame();
}

// Counts the entries whose object has been destroyed too, which is what the pruning gate needs.
int DebrisCount(const ZELK_WheelCollider& wheel) { return static_cast<int>(wheel.detachedDebris.size()); }

// Remembers the length of the list now and later removes from the back until it has that length
// again: with 1 entry now and 3 then, the last 2 are destroyed. Older debris stays. This relies on
// new entries being added at the back.
void ClearNewDebrisLater(Ref<ZELK_WheelCollider> wheel, ZELK_Undo& undo) {
    if (!wheel) return;
    undo.Add([wheel, before = DebrisCount(*wheel)] {
        for (; wheel && DebrisCount(*wheel) > before; wheel->detachedDebris.pop_back()) World::Destroy(wheel->detachedDebris.back());
    });
}

// Knocks the same wheel off twice and destroys the first clone in between. Starting from an empty
// list, pruning leaves 1 live entry at the end. Without it there would be 2, one of them null.
Routine RunWheelDebrisPrunedGate(ZELK_ReplayProbe& probe) {
    const Ref<ZELK_WheelCollider> wheel = WheelToKnockOff(probe);
    if (!wheel || ZELK_ReplayDirector::IsActive())
        co_return probe.Check(kDebris, false, "no car / damage / wheels, or a replay is still active");
    const int before = DebrisCount(*wheel);
    ZELK_Undo undo;
    RefitLater(probe.car, wheel, undo);
    ClearNewDebrisLater(wheel, undo);

    co_await KnockOff(probe, wheel);
    const int afterFirst = DebrisCount(*wheel);
    // Done only if the list has grown, so that older debris is not destroyed by mistake and an
    // empty list is not read.
    if (afterFirst > before) World::Destroy(wheel->detachedDebris.back());
    // Time for the destruction to take effect, after which the entry in the list compares equal to
    // null.
    co_await ZELK_Probe::WaitFrames(2);
    // The wheel has to be back on before it can be knocked off a second time.
    wheel->OnRepair();
    co_await NextFrame();
    co_await KnockOff(probe, wheel);

    const int total = DebrisCount(*wheel);
    const int empty = static_cast<int>(std::count(wheel->detachedDebris.begin(), wheel->detachedDebris.end(), nullptr));
    const int live = total - empty;
    probe.Check(kDebris, afterFirst == before + 1 && empty == 0 && live > 0, "debris count before=", before,
                " afterFirstDetach=", afterFirst, " afterDestroy+repair+detach: total=", total, " live=", live, " null=", empty,
                " (want null=0)");
    undo.Restore();
    co_await NextFrame();
}

// The drag surface, on its own and with made-up pointers

constexpr Gate kMouseIgnored{"replay-drag-pinch-mouse-ignored",
                             "Mouse buttons take the slots of fingers: left and right together arm a pinch, and dragging zooms."};
constexpr Gate kTouchTracked{"replay-drag-pinch-touch-tracked", "Two fingers no longer arm a pinch, so a touch screen cannot zoom."};
constexpr Gate kLostRelease{"replay-drag-pinch-recovers-lost-release",
                            "The surface never asks whether its pointers still exist: after a lost release it ignores each new touch "
                            "until it is disabled."};

// Mouse buttons have negative ids, while the gates below use ids from 0 upwards for fingers.
constexpr int kLeftButton = -1, kRightButton = -2;
// The first two lie 300 - 100 = 200 pixels apart, so a pinch between them has a distance above 0,
// which is how the gate recognises it.
constexpr Vector2 kLeftSpot{100, 200}, kRightSpot{300, 200}, kUpperSpot{200, 400};  // pixels

ZELK_UI_ReplayDragSurface& AddDragSurface(const char* name, ZELK_Undo& undo) {
    return undo.Own(World::Create(name)).Add<ZELK_UI_ReplayDragSurface>();
}

PointerEvent MakePointer(int id, Vector2 position) {
    PointerEvent event;
    event.id = id;
    event.position = position;
    return event;
}

// Calls the handler directly, so neither a real device nor the event system takes part.
void PointerDown(ZELK_UI_ReplayDragSurface& surface, int id, Vector2 position) {
    PointerEvent event = MakePointer(id, position);
    surface.OnPointerDown(event);
}

// The release names the pointer by its id; its position is left at zero.
void PointerUp(ZELK_UI_ReplayDragSurface& surface, int id) {
    PointerEvent event = MakePointer(id, {});
    surface.OnPointerUp(event);
}

// Tries two mouse buttons and then two fingers on the same surface and at the same spots. Only the
// ids differ, so a different outcome must come from them.
Routine RunDragSurfacePinchGate(ZELK_ReplayProbe& probe) {
    ZELK_Undo undo;
    ZELK_UI_ReplayDragSurface& surface = AddDragSurface("ZELK_ReplayProbe_DragSurface", undo);
    PointerDown(surface, kLeftButton, kLeftSpot);
    PointerDown(surface, kRightButton, kRightSpot);
    probe.Check(kMouseIgnored, !(surface.pinchDistance > 0) && !surface.hasB, "after left+right mouse down: hasB=", surface.hasB,
                " pinchDistance=", surface.pinchDistance, " (expected no pinch armed)");
    // Both buttons are released, so that the fingers find the surface as it was at the start.
    PointerUp(surface, kLeftButton);
    PointerUp(surface, kRightButton);

    PointerDown(surface, 0, kLeftSpot);
    PointerDown(surface, 1, kRightSpot);
    probe.Check(kTouchTracked, surface.hasA && surface.hasB && surface.pinchDistance > 0,
                "after two-finger down (ids 0,1): hasA=", surface.hasA, " hasB=", surface.hasB, " pinchDistance=", surface.pinchDistance,
                " (expected a pinch armed)");
    // There is nothing to wait for here. The statement makes the function a coroutine, so that it
    // can be awaited like the other gates.
    co_return;
}

// Puts two fingers down, sends no release for them and adds a third. The first two exist only as
// made-up events, so a surface that asks after them finds them gone and can give a slot to the
// newcomer.
Routine RunDragSurfacePinchRecoveryGate(ZELK_ReplayProbe& probe) {
    ZELK_Undo undo;
    ZELK_UI_ReplayDragSurface& surface = AddDragSurface("ZELK_ReplayProbe_DragSurfaceRecovery", undo);
    PointerDown(surface, 0, kLeftSpot);
    PointerDown(surface, 1, kRightSpot);
    const bool armed = surface.hasA && surface.hasB;

    PointerDown(surface, 2, kUpperSpot);
    // Either slot will do; which of the two lost fingers is replaced does not matter.
    const bool takenIn = (surface.hasA && surface.pointerA == 2) || (surface.hasB && surface.pointerB == 2);
    probe.Check(kLostRelease, armed && takenIn, "armedWith(0,1)=", armed, " afterThirdTouch(2): hasA=", surface.hasA,
                " pointerA=", surface.pointerA, " hasB=", surface.hasB, " pointerB=", surface.pointerB,
                " (want a slot holding 2) eventSystem=", CanvasInput::Current() != nullptr);
    co_return;
}

// A tank that runs empty in a replay can do so again live, and is heard of again.

constexpr Gate kLatches{"replay-restore-empty-latches",
                        "The exit restores fuel and nitrous but not their latches, so the next real depletion raises no event. Not "
                        "provoked: the live drain did not empty the tank in time."};

// What came of emptying the tank live. The gate needs to tell a tank that did not run empty from
// one that did so without an event.
struct LiveDrain {
    bool drained = false;
    int events = 0;
    float seconds = 0;
    bool engineFlagForced = false;
};

bool EngineRuns(ZELK_CarController& car) { return car.Engine() && car.Engine()->engineRunning; }

// Tries the regular start first and waits up to 2.5 s of scaled time. After that the flag is set
// in any case, and forced becomes true only if it was still off.
Routine MakeEngineRun(Ref<ZELK_Engine> motor, bool& forced) {
    if (!motor || motor->engineRunning) co_return;
    motor->StartEngine();
    for (Patience ignition(2.5f, Patience::Scaled); ignition.While(!motor->engineRunning);) co_await NextFrame();
    forced = !std::exchange(motor->engineRunning, true);
}

// Leaves a last drop in the tank, lets the engine burn it and counts the events. The references
// passed in must outlive the waits, which holds because the gate awaits this routine.
Routine DrainLive(ZELK_ReplayProbe& probe, Ref<ZELK_FuelTank> tank, bool engineWasRunning, LiveDrain& drain) {
    constexpr float kLastDrop = 0.0001f;               // litres
    constexpr float kDrainSeconds = 4, kTimeout = 20;  // of game time, of real time
    const Ref<ZELK_Engine> motor = probe.car->Engine();
    co_await probe.RunSteps(MakeEngineRun(motor, drain.engineFlagForced), kTimeout);

    ZELK_Undo undo;
    // Runs when this routine ends. The engine is started again only if it ran before the gate, so
    // a car that stood with its engine off is not left running on purpose.
    undo.Add([tank, motor, engineWasRunning] {
        if (tank) tank->Refill();
        if (motor && engineWasRunning && !motor->engineRunning) motor->StartEngine();
    });
    Listener listener;
    // Other vehicles may run empty as well, so only events of the probe's own car are added.
    ZELK_Events::OnZELKFuelEmpty.Add(listener, [&](ZELK_CarController& vehicle) { drain.events += probe.car == &vehicle; });
    tank->fuelTankCapacity = kLastDrop;
    Patience wait(kDrainSeconds, Patience::Scaled);
    // Ends with the first event, after 4 s of game time or after 20 s on the second timer. That
    // last limit matters when game time is slowed or stands still.
    for (const Timer timer; wait.While(drain.events == 0 && timer.Elapsed() < kTimeout);) co_await NextFrame();
    drain.seconds = wait.waited;
    // An event is proof enough even if the level no longer reads 0 when it is looked at.
    drain.drained = tank->fuelTankCapacity <= 0 || drain.events > 0;
}

// Sets both latches during the replay, leaves it and then empties the tank for real. A cleared
// latch alone would not prove that the event can be raised again, so the fuel side has to deliver
// one. The nitrous is judged by its latch alone.
Routine RunRestoreEmptyLatchesGate(ZELK_ReplayProbe& probe) {
    if (!ReadyToReplay(probe) || !probe.car) co_return probe.Check(kLatches, false, kNotReady);
    const Tanks tanks(*probe.car);
    if (!tanks.fuel && !tanks.nos) co_return probe.CheckNotProvoked(kLatches, "vehicle has neither ZELK_FuelTank nor ZELK_Nos");
    const float fuelBefore = tanks.ReadLevels().fuel;
    const bool engineWasRunning = EngineRuns(*probe.car);
    // The live state that the exit has to bring back: neither event raised.
    tanks.SetLatches(false);
    if (tanks.nos) tanks.nos->timer = 0.02f * tanks.nos->durationTime;
    co_await probe.WaitGameSeconds(kPlayableSeconds);

    ZELK_Undo undo;
    if (const Result result = StartReplay(probe, undo); result != Result::Started)
        co_return probe.CheckNotProvoked(kLatches, RefusedStart(probe, result));
    co_await probe.WaitGameSeconds(0.3f, kLatches);
    // Read before the next line overwrites them, to report whether playback had set them on its
    // own.
    const Tanks::Latches replayed = tanks.ReadLatches();
    tanks.SetLatches(true);  // as if both had run empty in the replay
    // This gate makes no StopReplay() call of its own: restoring the undo that was given to
    // StartReplay() is its way out. The latches are read right after it.
    undo.Restore();
    const Tanks::Latches afterExit = tanks.ReadLatches();
    LiveDrain drain;
    if (tanks.fuel) co_await DrainLive(probe, tanks.fuel, engineWasRunning, drain);

    const std::string fuel = Join("latchAfterExit=", afterExit.fuel, " flippedNaturallyDuringReplay=", replayed.fuel,
                                  " liveRefireEvents=", drain.events, " (drained in ", F2(drain.seconds),
                                  " s, engineRunning=", EngineRuns(*probe.car), " engineFlagForced=", drain.engineFlagForced, ")");
    const std::string nos =
        Join("latchAfterExit=", afterExit.nos, " flippedNaturallyDuringReplay=", replayed.nos, " amount=", F3(tanks.ReadLevels().nos));
    const std::string detail =
        Join("fuel ", tanks.fuel ? fuel : "absent", " | nos ", tanks.nos ? nos : "absent", " | fuelBefore=", F3(fuelBefore), " L");
    // A tank that was not emptied says nothing about the event. One that was emptied without an
    // event is a failure, which is what a latch left set would produce.
    if (tanks.fuel && !drain.drained) probe.CheckNotProvoked(kLatches, "NOT PROVOKED (the live drain never emptied the tank): ", detail);
    else probe.Check(kLatches, (!tanks.fuel || drain.events > 0) && !afterExit.fuel && !afterExit.nos, detail);
}

// Where the window begins

constexpr Gate kBaseBound{"replay-snapshot-base-no-cross-slot-trim",
                          "A snapshot is judged by the start of the window, which all vehicles share, and not by the oldest frame held; "
                          "or one that has expired or is gone is accepted."};
constexpr Gate kRestart{"replay-window-floors-on-player-restart",
                        "The window begins before the player's recording does, so the replay opens with the vehicle parked 10 km down. "
                        "The floor is the player's slot alone: a vehicle that has just joined must not cut the window short. It is found "
                        "after the participants are refreshed: a vehicle that was just spawned has no slot before."};

// Asks the rule directly with fixed numbers and needs no recording. A snapshot from frame 105 lies
// before the window's start at 111, yet after the oldest frame 1, and is usable. One from 50 is
// older than the oldest frame 90 and is not. The one from 120 has not expired, but no longer
// exists.
Routine RunSnapshotBaseBoundGate(ZELK_ReplayProbe& probe) {
    const bool beforeWindow = ZELK_ReplayPlayback::SnapshotUsableAsBase(true, 105, 0, 111, 1);
    const bool expired = ZELK_ReplayPlayback::SnapshotUsableAsBase(true, 50, 0, 100, 90);
    const bool evicted = ZELK_ReplayPlayback::SnapshotUsableAsBase(false, 120, 0, 100, 90);
    probe.Check(kBaseBound, beforeWindow && !expired && !evicted,
                "reconstructible-pre-window(created=105,window=111,oldest=1)=", beforeWindow,
                " (want True) | expired-impact(created=50,oldest=90)=", expired, " (want False) | evicted(exists=false)=", evicted,
                " (want False)");
    co_return;
}

// Gives -1 without a slot. That is below every recorded frame, so a slot gained later counts as a
// restart.
std::int64_t FirstFrameOfPlayer(const ZELK_ReplayProbe& probe) {
    const int slot = SlotOf(probe, probe.car);
    return slot >= 0 ? probe.director->Capture()->SlotFirstFrame(slot) : -1;
}

// Transports the player far up, which restarts its recording, and then checks that the replay
// begins no earlier than that restart. The car must be present in the first frame and must not be
// posed at the parking depth.
Routine RunPlayerRestartWindowGate(ZELK_ReplayProbe& probe) {
    // A car lifted by 400 m is still hundreds of metres above its old place at the restart, while
    // a parked one would read about -10000. The limit of -1000 lies well clear of both.
    constexpr float kLift = 400, kParkedBelow = -1000;  // m
    if (!ReadyToReplay(probe) || !probe.car || !probe.car->Rigid()) co_return probe.Check(kRestart, false, kNotReady);
    const ZELK_ReplayProbe::Pose home = PoseOf(*probe.car);
    const std::int64_t firstBefore = FirstFrameOfPlayer(probe);
    ZELK_Undo undo;
    undo.Add([car = probe.car, home] {
        if (car) ZELK::Transport(car.get(), home.position, home.rotation, true);
    });
    ZELK::Transport(probe.car.get(), home.position + kUp * kLift, home.rotation, true);
    // Records for 2 s after the jump, so that the shortened window still has frames to play.
    co_await probe.WaitGameSeconds(2);
    const int slot = SlotOf(probe, probe.car);
    const std::int64_t restart = FirstFrameOfPlayer(probe), oldest = probe.director->Buffer()->OldestFrame();
    // The restart must be later than the oldest frame held. With an oldest frame of 200 and a
    // restart at 900, a window that ignores the restart could begin too early and be caught; with
    // both at 200 there would be nothing to catch.
    const bool armed = slot >= 0 && restart > oldest && restart > firstBefore;

    const Result result = probe.director->StartReplay();
    const bool started = result == Result::Started;
    // The window's start, the presence and the height are all read before StopReplay(), because
    // the exit brings the live pose back.
    const std::int64_t windowStart = started ? probe.director->Playback()->WindowStart() : -1;
    const bool present = started && probe.director->Playback()->IsSlotPresent(slot, windowStart);
    const float depth = started ? probe.car->Rigid()->Position().y - home.position.y : 0;
    // The replay ends and a frame passes before the undo transports the car home, so that it is
    // the live car that is moved.
    probe.director->StopReplay();
    co_await NextFrame();
    undo.Restore();
    co_await NextFrame();

    probe.Check(kRestart, present && armed && started && windowStart >= restart && depth > kParkedBelow, "ARMING: playerSlot=", slot,
                " restarted at frame ", restart, " (was ", firstBefore, ", buffer oldest ", oldest, ") armed=", armed, " | result=", result,
                " WindowStart=", windowStart, " (must be >= ", restart, ") | player slot present on the window's first frame=", present,
                " | player y minus its pre-replay y at the window start=", F2(depth), " m (parked would read about -10000)");
}

}

Routine RunRound3Gates(ZELK_ReplayProbe& probe) {
    co_await RunRestoreFidelityGate(probe);
    // Lives until all the gates below are done, so the loose wheel is still lying there when the
    // debris is counted. That gate therefore compares with the number it finds and not with zero.
    ZELK_Undo undo;
    ClearNewDebrisLater(WheelToKnockOff(probe), undo);  // the next gate leaves a loose wheel lying
    co_await RunRestoreDetachedWheelGate(probe);
    co_await RunDragSurfacePinchGate(probe);
    co_await RunSnapshotBaseBoundGate(probe);
    co_await RunDragSurfacePinchRecoveryGate(probe);
    co_await RunWheelDebrisPrunedGate(probe);
    co_await RunRestoreEmptyLatchesGate(probe);
    co_await RunPlayerRestartWindowGate(probe);
}

}

using namespace ZELK_ReplayBench;

void ZELK_ReplayProbe::RunRound3Only() {
    Start(Run({&RunDragSurfacePinchRecoveryGate, &RunWheelDebrisPrunedGate, &RunRestoreEmptyLatchesGate}, kSetupHint));
}

void ZELK_ReplayProbe::RunPlayerRestartWindowOnly() {
    // Run by itself, the gate has no earlier ones to fill the buffer, so 2 s are recorded first.
    // They also give the player a first stretch that the restart can cut off.
    const Section record = [](ZELK_ReplayProbe& probe) { return probe.WaitGameSeconds(2); };
    Start(Run({record, &RunPlayerRestartWindowGate}, kSetupHint));
}
