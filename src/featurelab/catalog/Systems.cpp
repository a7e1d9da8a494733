/*
 * Adds the rows for photo mode, recorder, telemetry, trailer, teleports, time, touch controls,
 * engine, settings, soft-body budget and scene replay. Small functions of a Context wrap the
 * static calls of other classes: conditions say when a row applies, status functions give its
 * text, and actions do the work. Several rows share state, above all the time scale, which photo
 * mode, replay and the crash camera claim before the slider does. Play and StartReplay throw a
 * runtime_error to tell the user why nothing started.
 */
#include <algorithm>
#include <stdexcept>
#include <string>

#include "camera/ZELK_PhotoMode.h"
#include "damage/softbody/ZELK_DeformationBudget.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/input/Input.h"
#include "featurelab/ZELK_FeatureLab.h"
#include "featurelab/catalog/Bindings.h"
#include "ui/telemetry/ZELK_Telemetry.h"
#include "vehicle/ZELK.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/recorder/ZELK_Recorder.h"
#include "vehicle/settings/ZELK_Settings.h"
#include "vehicle/trailer/ZELK_TrailerController.h"

using namespace engine;

namespace catalog {

namespace {

using Budget = ZELK_DeformationBudget;
using Director = ZELK_ReplayDirector;
using RecorderMode = ZELK_Recorder::RecorderMode;

// Adapts a static function without parameters to the signature that an action needs. A return
// value would be dropped, which is why StartReplay has a function of its own.
template <auto function>
void Run(Context) {
    function();
}

// Photo mode

bool InPhotoMode(Context) { return ZELK_PhotoMode::IsActive(); }
bool OutsidePhotoMode(Context ctx) { return !InPhotoMode(ctx); }
std::string PhotoStatus(Context ctx) { return InPhotoMode(ctx) ? "Active" : "Off"; }

// The vehicle's own recorder

bool RecorderIs(Context ctx, RecorderMode mode) { return Has<ZELK_Recorder>(ctx) && The<ZELK_Recorder>(ctx).mode == mode; }
// False without a recorder as well, since RecorderIs checks for one before it reads the mode. In
// Neutral both comparisons fail.
bool RecorderRuns(Context ctx) { return RecorderIs(ctx, RecorderMode::Record) || RecorderIs(ctx, RecorderMode::Play); }
// "Idle" covers three cases: no recorder, a neutral one, and one that is playing. PlayStatus does
// the same for a recorder that is recording.
std::string RecordStatus(Context ctx) { return RecorderIs(ctx, RecorderMode::Record) ? "Recording" : "Idle"; }
std::string PlayStatus(Context ctx) { return RecorderIs(ctx, RecorderMode::Play) ? "Replaying" : "Idle"; }
// One call both starts and stops, so what a press does depends on the mode at that moment.
void Record(Context ctx) { ZELK::StartStopRecord(ctx.V().get()); }

// Refuses the two cases in which there is nothing to play, with a text for the user. While a
// replay is running neither check for a recording in progress nor one for a missing clip stops the
// call, so a second press reaches the same toggle and ends the playback.
void Play(Context ctx) {
    const ZELK_Recorder& recorder = The<ZELK_Recorder>(ctx);
    // Tested before the clip, so that a user in the middle of a first recording is told to stop
    // it, and not to record a drive.
    if (recorder.mode == RecorderMode::Record) throw std::runtime_error("Stop the recording first.");
    if (!recorder.recorded) throw std::runtime_error("Record a drive first.");
    ZELK::StartStopReplay(ctx.V().get());
}

// Recording and playback end by different calls. In Record mode the toggle is used, which stops
// because a recording is running; in the other modes the plain stop is.
void StopRecorder(Context ctx) {
    if (RecorderIs(ctx, RecorderMode::Record)) Record(ctx);  // the plain stop would not save the clip
    else ZELK::StopRecordReplay(ctx.V().get());
}

// Telemetry

ZELK_Telemetry* Telemetry() { return World::Find<ZELK_Telemetry>(Inactive::Include); }
// Either source will do: a template to create a panel from, or a panel that exists already.
// Switched-off panels count, because Telemetry searches inactive objects too; otherwise a hidden
// panel would seem to be gone.
bool CanShowTelemetry(Context ctx) { return ctx.S().ZELKTelemetry || Telemetry(); }
// A panel may exist and be hidden, so its host must be active as well.
bool TelemetryShown(Context) { return Telemetry() && Telemetry()->Host().Active(); }

void ShowTelemetry(Context ctx, bool shown) {
    // A panel is created just when it is to be shown and there is none. Hiding without a panel
    // creates nothing, and showing again reuses the hidden one, so repeated switching does not
    // pile up copies.
    if (shown && !Telemetry() && ctx.S().ZELKTelemetry) World::Instantiate(*ctx.S().ZELKTelemetry, Vector3{});
    // Searches afresh, so this also reaches a panel created by the line above. With neither panel
    // nor template it does nothing.
    if (Telemetry()) Telemetry()->Host().SetActive(shown);
}

// Trailer and places

void DetachTrailer(Context ctx) {
    // Uses Find and not The, so a trailer that has come off between drawing the button and
    // pressing it leads to no error.
    if (ZELK_TrailerController* trailer = Find<ZELK_TrailerController>(ctx)) trailer->DetachTrailer();
}

std::string TrailerStatus(Context ctx) { return Has<ZELK_TrailerController>(ctx) ? "Attached" : "None"; }

// The anchor is a pointer to a member of ZELK_FeatureLab, so one template serves the spawn point
// and the trailer spot. False when there is no instance or when its anchor is not set.
template <auto anchor>
bool HasAnchor(Context) {
    return ZELK_FeatureLab::Instance() && ZELK_FeatureLab::Instance()->*anchor;
}

template <auto anchor>
void TransportTo(Context ctx) {
    // Asked again at the press, because the anchor is dereferenced next and may have gone since
    // the row was last shown.
    if (!HasAnchor<anchor>(ctx)) return;
    const SceneObject& place = *(ZELK_FeatureLab::Instance()->*anchor);
    // Passes the rotation along with the position, so the car also faces the way the marker does.
    ZELK::Transport(ctx.V().get(), place.Position(), place.Rotation());
}

// Time

constexpr float kSlowestTime = 0.05f;

// Both must be off, as each sets the time scale for itself. The row uses this as its condition and
// SetTimeScale asks again before it writes.
bool TimeIsFree(Context ctx) { return OutsidePhotoMode(ctx) && !Director::IsActive(); }
float TimeScale(Context) { return Time::scale; }

// The slow motion at the end of a crash shot must not become the speed that a reset goes back to.
float UsualTimeScale(Context) { return ZELK_CrashCamera::OwnsTimeNow() ? 1 : Time::scale; }

// Writes nothing while photo mode, a replay or a crash shot is under way. The crash camera is
// tested here and not in TimeIsFree, so the row stays in place during a crash shot while its
// writes are dropped. The clamp keeps the game from stopping: 0.01 becomes 0.05, and 2 becomes 1.
void SetTimeScale(Context ctx, float scale) {
    if (TimeIsFree(ctx) && !ZELK_CrashCamera::IsActive()) Time::scale = std::clamp(scale, kSlowestTime, 1.0f);
}

// Settings and engine

void SetTouchScheme(Context, int scheme) { ZELK::SetMobileController(static_cast<ZELK_Settings::MobileController>(scheme)); }

// Reads the state from the vehicle itself, so the toggle also follows an engine that was started
// or stopped elsewhere.
bool EngineRuns(Context ctx) { return ctx.V()->engineRunning; }
void SetEngine(Context ctx, bool running) { ZELK::SetEngine(ctx.V().get(), running); }

// In place, so that all who hold the run-time copy see it.
void FactoryReset(Context ctx) {
    // May be null, in which case the defaults of a newly constructed ZELK_Settings are used
    // instead.
    const auto shipped = ZELK_Settings::Instance();
    // Overwrites the whole object, so the touch controls and the selected preset go back too,
    // along with other settings changed through this panel.
    ctx.S() = shipped ? *shipped : ZELK_Settings();
    // Raised after the copy, so that listeners read the restored values and not the old ones.
    ZELK_Events::Event_OnBehaviorChanged();
}

// The budget of the soft bodies

bool BudgetOn(Context) { return Budget::IsEnabled(); }
// Sets an override, while BudgetOn reads the resulting state. The same split holds for the
// milliseconds, where the getter gives the effective budget, so the rows show what is in force.
void SetBudgetOn(Context, bool on) { Budget::SetEnabledOverride(on); }
float BudgetMs(Context) { return Budget::EffectiveBudgetMs(); }
void SetBudgetMs(Context, float milliseconds) { Budget::SetBudgetOverride(milliseconds); }

std::string BudgetStatus(Context) {
    // Leaves early, since the measured numbers say nothing while the budget is off.
    if (!Budget::IsEnabled()) return "disabled";
    // With 1.25 ms measured, a budget of 4 ms and 3 of 5 registered bodies in the full tier, this
    // reads "1.25 / 4.0 ms", then "3 of 5 at full quality". The warning depends on the flag and
    // not on the two numbers, so 4.50 against 4.0 shows none as long as something can still be
    // demoted.
    return ToText(Budget::lastMeasuredSolveMs, "F2") + " / " + ToText(Budget::EffectiveBudgetMs(), "F1") + " ms   ·   " +
           ToText(Budget::TierCount(Budget::Tier::Full)) + " of " + ToText(Budget::RegisteredCount()) + " at full quality" +
           (Budget::overBudgetWithNothingToDemote ? "   ·   OVER BUDGET" : "");
}

// The replay of the whole scene

bool InReplay(Context) { return Director::IsActive(); }
bool CanStartReplay(Context ctx) { return Has<Director>(ctx) && !InReplay(ctx); }
// The order matters: outside a replay the second half is not reached, so a scene without a
// director gives false here and The does not throw.
bool CanResume(Context ctx) { return InReplay(ctx) && The<Director>(ctx).CanResume(); }
// Handles the missing director itself, so its row can stay on the plain table and say so.
std::string ReplayStatus(Context ctx) { return Has<Director>(ctx) ? AsText<&Director::State>(ctx) : "No Director"; }

// The director keeps a refusal to itself, and the panel would say "done".
void StartReplay(Context ctx) {
    using Result = ZELK_ReplayStartResult;
    // The result must be looked at, because a refusal comes back as a value and not as an
    // exception.
    const Result result = ZELK::StartReplay();
    if (result == Result::BufferTooShort) throw std::runtime_error("Drive for at least one second first.");  // fits into a toast
    // Other refusals use the director's own text. If there is no director at all, The throws
    // MissingObject before a message can be read.
    if (result != Result::Started) throw std::runtime_error(The<Director>(ctx).LastStartMessage());
}

}

// Rows appear in groups that follow the helpers above. Most carry their own condition, and several
// of those conditions also protect the functions behind the row, so a changed condition needs a
// look at what its getter and action take for granted.
void BuildSystems(const Table& table) {
    // For the rows that edit fields of the director. Starting, stopping and resuming depend on
    // more than its presence and have conditions of their own.
    const Table director =
        table.Needing(Has<Director>, "The setting lives on the scene's ZELK_ReplayDirector instance; hidden without one.");

    // clang-format off
    table.Action("photo-enter", "Enter Photo Mode", {Run<ZELK::EnterPhotoMode>, PhotoStatus},
        "Pause the action and fly a free camera around your car to line up the perfect shot. The regular driving UI hides while photo "
        "mode is on.")
        .Needs(OutsidePhotoMode,
               "Photo mode is a no-op while already active, and EnterPhotoMode warn-aborts when no active player vehicle exists.");
    table.Action("photo-capture", "Capture Photo", {Run<ZELK::CapturePhoto>},
        "Save a high-resolution screenshot of the current photo-mode view. Photos are written to the game's data folder.")
        .Needs(InPhotoMode,
               "Capture only makes sense from the photo camera; outside photo mode it would shoot the normal gameplay view with HUD.");
    table.Action("photo-exit", "Exit Photo Mode", {Run<ZELK::ExitPhotoMode>},
        "Leave photo mode and resume driving. Game speed and audio return to exactly how they were before.")
        .Needs(InPhotoMode, "Nothing to exit when photo mode is not active.");

    table.Action("recorder-record", "Record Drive", {Record, RecordStatus},
        "Start recording your driving; press again to stop and save the clip. Saved clips can be replayed as a ghost of your run.")
        .Needs(Has<ZELK_Recorder>,
               "Requires the Recorder addon under OtherAddons; the facade warn-and-noops without it, so hide the button instead.");
    table.Action("recorder-replay", "Replay Last Clip", {Play, PlayStatus},
        "Play back the last recorded clip; press again to stop. The car drives itself from your recorded inputs and control returns when "
        "the replay ends.")
        .Needs(Has<ZELK_Recorder>, "Requires the Recorder addon under OtherAddons (facade warn-and-noops without it).");
    // Offered in both running modes, since StopRecorder picks the right way to end each.
    table.Action("recorder-stop", "Stop Record / Replay", {StopRecorder},
        "Stops and saves the current recording, or stops playback and returns control to you.")
        .Needs(RecorderRuns, "Only useful while the recorder is actually in Record or Play; also requires the Recorder addon.");
    table.Readout("recorder-mode", "Recorder State", AsText<&ZELK_Recorder::mode>,
        "Shows what the recorder is doing right now: Neutral (idle), Record, or Play.")
        .Needs(Has<ZELK_Recorder>,
               "The lamp reads ZELK_Recorder.mode, which only exists when the Recorder addon is present on the vehicle.");
    table.Toggle("telemetry-toggle", "Telemetry Panel", {TelemetryShown, ShowTelemetry},
        "Show or hide the on-screen telemetry panel with live wheel, engine, and input numbers. Handy for seeing how your tweaks change "
        "the physics.")
        .Needs(CanShowTelemetry,
               "Needs the telemetry template on the run-time settings, to create a panel, or a panel that the scene manager created at "
               "the scene's start because useTelemetry was on.");

    table.Action("trailer-detach", "Detach Trailer", {DetachTrailer, TrailerStatus},
        "Unhook the trailer currently attached to your vehicle. To hook it back up, just reverse slowly into the trailer's coupling.")
        .Needs(Has<ZELK_TrailerController>,
               "ConnectedTrailer is null unless a trailer is trigger-attached right now; there is no attach API, so the button only "
               "appears while towing.");
    table.Action("teleport-trailer", "Teleport To Trailer", {TransportTo<&ZELK_FeatureLab::trailerAnchor>},
        "Instantly move your vehicle to the trailer parking spot so you can try towing. The car arrives stopped, lined up with the "
        "marker.")
        .Needs(HasAnchor<&ZELK_FeatureLab::trailerAnchor>,
               "Requires the scene-authored trailerAnchor Transform serialized on the Feature Lab manager; hidden when the scene has no "
               "trailer area.");
    table.Action("respawn", "Respawn Vehicle", {TransportTo<&ZELK_FeatureLab::spawnAnchor>},
        "Teleport your vehicle back to the starting point and stop it there. Useful if you get stuck or flip over.")
        .Needs(HasAnchor<&ZELK_FeatureLab::spawnAnchor>,
               "Requires the scene-authored spawnAnchor Transform serialized on the Feature Lab manager.");
    // The lower end of the range is the same constant that SetTimeScale clamps to, so slider and
    // setter cannot drift apart. The separate getDefault gives a reset its target: during a crash
    // shot that owns the time it is 1, while the slider goes on showing the real scale.
    table.Slider("time-scale", "Slow Motion", {kSlowestTime, 1, "x"}, {.get = TimeScale, .set = SetTimeScale, .getDefault = UsualTimeScale},
        "Slow the whole game down for a closer look at the physics. 1 is normal speed; lower values are slow motion.")
        .Needs(TimeIsFree,
               "Photo mode and replay own the time scale while they are active (photo mode sets 0 and restores its stored value on "
               "exit); the slider must not fight them.");

    table.Toggle("mobile-enabled", "Touch Controls", kField<&ZELK_Settings::mobileControllerEnabled>,
        "Switch between keyboard/gamepad input and on-screen touch controls. The touch UI appears as soon as this is on.");
    // The position of a label is cast straight to MobileController, so this list must keep the
    // order and number of that enum's values.
    table.Enum("mobile-scheme", "Touch Control Style", {"Touch Screen", "Gyro / Tilt", "Steering Wheel", "Joystick"},
        {Get<&ZELK_Settings::mobileController>, SetTouchScheme},
        "Choose how the touch controls steer the car: buttons, phone tilt, an on-screen wheel, or a joystick.")
        .Needs(Get<&ZELK_Settings::mobileControllerEnabled>,
               "The scheme only has a visible effect while touch controls are enabled; hiding it avoids a dead dropdown.");
    table.Toggle("engine-running", "Engine", {EngineRuns, SetEngine},
        "Start or stop the engine. With the engine off the car ignores the throttle but still steers and brakes.")
        .Needs(Has<ZELK_Engine>,
               "SetEngine routes to Engine.engineRunning; without an ZELK_Engine the facade warn-and-noops, so hide the toggle.");
    table.Action("factory-reset", "Reset All Settings", {FactoryReset},
        "Restore shared ZELK settings to their shipped values and re-apply behavior presets. Your car's position and damage stay as they "
        "are.");

    table.Toggle("systems-deformation-budget", "Deformation Budget", {BudgetOn, SetBudgetOn},
        "Caps the total cost of soft-body deformation across every vehicle in the scene. Over budget, lower-priority vehicles soften and "
        "then fall back to classic denting. Your vehicle is never degraded.");
    // Needs the budget to be on, because the limit has no use otherwise. The status row below
    // stays, and then reads "disabled".
    table.Slider("systems-deformation-budget-ms", "Deformation Budget (ms)", {0.25f, 20, "ms"}, {BudgetMs, SetBudgetMs},
        "Milliseconds per physics step allowed for soft-body deformation across all vehicles combined. Lower it to see vehicles degrade; "
        "raise it for full quality everywhere.")
        .Needs(BudgetOn, "Needs the Deformation Budget enabled.");
    table.Readout("systems-deformation-budget-status", "Budget Status", BudgetStatus,
        "Live scene-wide deformation load and how many vehicles are currently degraded.");

    // The text is put together here because it names the key. The label is therefore the one in
    // force when the table is built, and the temporary string behind c_str() lives until the end
    // of this statement.
    table.Action("replay-start", "Start Replay", {StartReplay},
        ("Jump back into the last few seconds and watch them again through an automatic TV-style camera. Press Stop Replay (or Esc, or "
         "the " + std::string(Input::KeyLabel("p")) + " key) to return to driving.").c_str())
        .Needs(CanStartReplay,
               "Needs an ZELK_ReplayDirector in the scene and no replay already running (StartReplay would otherwise refuse with "
               "AlreadyActive).");
    table.Action("replay-stop", "Stop Replay", {Run<ZELK::StopReplay>},
        "End the running replay and hand control back immediately.")
        .Needs(InReplay, "StopReplay is a silent no-op without a running replay; hide the button instead.");
    director.Toggle("replay-slowmo-crashes", "Slow-mo on Crashes", kIfPresent<&Director::slowMoOnCrashes>,
        "While the automatic camera director is running a replay, ease into slow motion around big impacts and cut to the crash.");
    // CanResume is asked live, so the row goes away as soon as the director no longer allows it.
    table.Action("replay-resume", "Resume From Replay", {Run<ZELK::ResumeFromReplay>},
        "Drive on from the replay's current moment (the flashback): rewind first, then resume. Every car keeps the replayed pose, speed "
        "and damage, and the recording after that moment is discarded.")
        .Needs(CanResume,
               "Needs a running replay the director allows resuming from: Allow Resume on, the Max Resumes budget not spent, and not a "
               "saved clip.");
    director.Toggle("replay-open-at-current-moment", "Open At Current Moment", kIfPresent<&Director::openAtCurrentMoment>,
        "Open the replay paused at the current moment so you rewind from where you are (the flashback flow). Off opens it playing from "
        "the start of the window.");
    table.Readout("replay-status", "Replay Status", ReplayStatus,
        "Shows what the Replay Director is doing right now: Recording, Replaying, or No Director if the scene has none.");
    // clang-format on
}

}
