// The slow motion around a crash: only the automatic shot makes it, once in a pass, and it gets along with everything else that has a
// say in the time scale.

#include <cmath>

#include "camera/ZELK_PhotoMode.h"
#include "engine/render/Camera.h"
#include "selfcheck/replay/ZELK_ReplayGates_Camera.h"

using namespace engine;

namespace ZELK_ReplayBench {

namespace {

// The text lists the ways to fail, so it reads as the reverse of the conditions that
// GradeSlowMotion joins. A change to those conditions belongs here too.
constexpr Gate kSlowMo{"replay-camera-crash-slowmo",
                       "Auto does not slow down 1.5 s ahead of an impact and cut to it, from a place that sees its vehicle; it does not "
                       "give focus, shot and speed back 1 s after it; a hand-picked shot slows down; or an impact never slows again."};
constexpr Gate kComposition{"replay-camera-slowmo-composition",
                            "A pause does not stop time or loses the slow motion; the director writes the time scale during photo mode, or "
                            "not after it; a low speed or a rewind does not end the slow motion; or one impact slows twice."};

// The impact count is appended to this text, so it has to end in "impacts=". The text below
// carries its 0 itself, because it is reported for that count alone.
constexpr const char* kNoReplay =
    "no replay active for the slow-mo sub-section (unexpected — the parent section should already be replaying): impacts=";
constexpr const char* kNoImpact =
    "NOT PROVOKED — no timeline impact in the window (the drop box / wall provocation did not land one): impacts=0";

// The bench's own figures: it would not notice a change in the director's.
constexpr float kLeadSeconds = 1.5f, kTailSeconds = 1;
// Compared within 0.01 degrees in GradeSlowMotion.
constexpr float kImpactFieldOfView = 30;  // degrees

// A wait that runs out does not report anything by itself. The pass goes on, and the flags it
// recorded make the gate fail.
constexpr float kTriggerTimeout = 6, kPassTimeout = 8, kEndTimeout = 15;  // s

// The tolerance is absolute: for an expected 0.5, a scale of 0.50005 passes and 0.5002 does not.
bool SameScale(float scale, float expected) { return std::abs(scale - expected) <= 1e-4f; }

// Passes over the first impact of the timeline, each of which notes what it sees
class SlowMoTrial {
public:
    SlowMoTrial(ZELK_ReplayProbe& probe, ZELK_Camera& camera, int secondSlot)
        : probe(probe), director(probe.director), camera(&camera), secondSlot(secondSlot) {}

    // The order matters, as a pass starts from what the one before it left. EnterSlowMotion leaves
    // the slow motion running, Pause and TakePhotos have to find it still on, and ChangeSpeed is
    // what ends it. The passes after that move the playhead back before they expect another one.
    // Both grades come last, from the recorded values, so a failed pass does not keep the later
    // ones from running.
    Routine Run() {
        co_await PassHandPicked();
        co_await EnterSlowMotion();
        co_await Pause();
        co_await TakePhotos();
        co_await ChangeSpeed();
        co_await Rewind();
        co_await PassToTheEnd();
        co_await SeekBackHandPicked();
        GradeSlowMotion();
        GradeComposition();
    }

private:
    struct View {
        int focus = -1;
        Shot shot = Shot::Auto;
    };

    View Shown() const { return {director->FocusSlot(), director->ActiveShot()}; }
    bool Slowed() const { return director->IsCrashSlowMoActive(); }
    // The time scale is looked at as well as the director's flag, so a changed scale counts even
    // when the director reports no slow motion.
    bool OffSpeed() const { return Slowed() || Time::scale != 1; }
    // Turns false on a pause too, so a loop over it also ends when the replay stops before the
    // given time.
    bool PlayingBefore(float seconds) const { return director->TimelinePosition() < seconds && !director->IsPaused(); }
    // Gives -1 when the first impact has no event in the buffer. It runs while the members are
    // being initialised, so a playback must exist before a trial is made.
    int ImpactSlot() const {
        const int event = director->Playback()->ImpactEventIndex(0);
        return event < 0 ? -1 : director->Buffer()->EventAt(event).slot;
    }

    // With the other vehicle in focus, so that the slow motion has to change it, and to change it back
    Routine Approach(View& lastBefore) {
        PlayFrom(*director, t0 - kBeforeSlowMotion);
        co_await NextFrame();
        FocusOn(*director, secondSlot);
        lastBefore = Shown();
        // Three things end this loop: the slow motion, a pause and the timeout. The callers ask
        // Slowed() again afterwards to tell them apart.
        for (const Timer timer; !Slowed() && !director->IsPaused() && timer.Elapsed() < kTriggerTimeout;) {
            // Taken before the wait, so when the slow motion begins during that frame, lastBefore
            // still holds the view from ahead of it. That is the view the director has to give
            // back.
            lastBefore = Shown();
            co_await NextFrame();
        }
    }

    // Plays from before the lead time to 0.3 s past the impact, so the whole stretch in which Auto
    // would slow down is watched under Chase. One slowed frame is enough to set manualSlowed for
    // good.
    Routine PassHandPicked() {
        director->SetPlaybackSpeed(1);
        director->SelectShot(Shot::Chase);
        PlayFrom(*director, t0 - kBeforeSlowMotion);
        for (const Timer timer; PlayingBefore(t0 + 0.3f) && timer.Elapsed() < kPassTimeout;) {
            manualSlowed |= OffSpeed();
            co_await NextFrame();
        }
    }

    Routine EnterSlowMotion() {
        director->SelectShot(Shot::Auto);
        co_await Approach(before);
        triggered = Slowed();
        // Read in the frame that triggered. The view, the scale and the camera are read one frame
        // later, when the playhead has moved on.
        triggerPosition = director->TimelinePosition();
        co_await NextFrame();

        during = Shown();
        scaleDuring = Time::scale;
        underRig = camera->cameraMode == CameraMode::REPLAY && HangsOnRig(*camera, *director);
        // Without an actual camera fovDuring stays at -1, which cannot match the expected 30
        // degrees, so the gate fails instead of passing on an untested position.
        if (camera->actualCamera) {
            fovDuring = camera->actualCamera->fieldOfView;
            impactCameraPosition = camera->actualCamera->Host().Position();
        }
        impactCameraInside = IsInsideGeometry(impactCameraPosition);
        // The focus should by now have moved to the vehicle of the impact, so this tests the
        // sightline to that one. GradeSlowMotion checks the focus slot separately.
        impactCameraHidden = director->FocusVehicle() && IsHiddenFrom(*director->FocusVehicle(), impactCameraPosition);
    }

    Routine Pause() {
        director->SetPaused(true);
        // Read at once and again two frames later: the first shows that the pause takes effect
        // immediately, the second that the slow motion does not write its own scale over the 0
        // afterwards.
        pausedScale = Time::scale;
        slowKeptWhilePaused = Slowed();
        co_await ZELK_Probe::WaitFrames(2);
        pausedScaleLater = Time::scale;
        director->SetPaused(false);
        resumedScale = Time::scale;
    }

    Routine TakePhotos() {
        ZELK_Undo undo;
        const Ref<ZELK_PhotoMode> photo = &FindOrAddPhotoMode("ZELK_ReplayProbe_PhotoModeCamera", undo);
        photo->EnterPhotoMode();
        photoEntered = ZELK_PhotoMode::IsActive();
        co_await ZELK_Probe::WaitFrames(3);
        photoScaleHeld = Time::scale;
        // Ends unpaused, which outside photo mode would bring the slow scale back. Here the scale
        // has to stay at 0, since photo mode holds it.
        director->SetPaused(true);
        director->SetPaused(false);
        photoScaleAfterPauseCalls = Time::scale;
        photo->ExitPhotoMode();
        co_await ZELK_Probe::WaitFrames(2);
        afterPhotoScale = Time::scale;
        slowAfterPhoto = Slowed();

        // This time photo mode finds a scale of 0, and leaves that behind.
        director->SetPaused(true);
        photo->EnterPhotoMode();
        co_await NextFrame();
        // The director resumes while photo mode is still up, so it may not write the scale yet.
        // After the exit it has to replace the 0 with the slow scale, or time would stand still in
        // a replay that is not paused.
        director->SetPaused(false);
        photo->ExitPhotoMode();
        co_await ZELK_Probe::WaitFrames(2);
        afterPausedPhotoScale = Time::scale;
    }

    Routine ChangeSpeed() {
        director->SetPlaybackSpeed(0.5f);
        halfSpeedScale = Time::scale;
        co_await ZELK_Probe::WaitFrames(2);
        // The director and its camera director are both asked, so a slow motion that ended in just
        // one of them still counts as going on.
        slowAfterHalf = Slowed() || director->CameraDirector()->IsCrashSlowMo();
        director->SetPlaybackSpeed(1);
        // The playhead has not been moved back, so this is still the same approach to the same
        // impact. Returning to speed 1 must not start a second slow motion for it.
        co_await ZELK_Probe::WaitFrames(3);
        backToOneScale = Time::scale;
        sameImpactRetriggered = Slowed();
    }

    Routine Rewind() {
        // Going back ahead of the lead time makes the impact count as new, so the slow motion can
        // begin again and there is one for the rewind to end.
        PlayFrom(*director, t0 - kBeforeSlowMotion);
        co_await ZELK_Probe::WaitUntil([this] { return Slowed() || director->IsPaused(); }, kTriggerTimeout);
        rewindArmed = Slowed();
        director->SetRewinding(true);
        rewindScale = Time::scale;
        slowWhileRewinding = Slowed();
        // The flag read right after SetRewinding could be correct and the scale still change
        // later, so five more frames are watched.
        for (int frame = 0; frame < 5; ++frame) {
            co_await NextFrame();
            slowWhileRewinding |= OffSpeed();
        }
        director->SetRewinding(false);
    }

    Routine PassToTheEnd() {
        co_await Approach(naturalBefore);
        naturalTriggered = Slowed();
        // Nothing interferes in this pass, so the slow motion has to end by itself. If it never
        // began, the condition holds from the start and naturalTriggered tells the difference.
        co_await ZELK_Probe::WaitUntil([this] { return !Slowed(); }, kEndTimeout);
        endPosition = director->TimelinePosition();
        co_await NextFrame();
        endScale = Time::scale;
        atEnd = Shown();
    }

    // The automatic shot returns within the lead time, so it has not seen the seek itself.
    Routine SeekBackHandPicked() {
        director->SetPaused(true);
        director->SelectShot(Shot::Chase);
        director->Seek(std::max(0.f, t0 - kBeforeSlowMotion));
        co_await ZELK_Probe::WaitFrames(2);
        director->SelectShot(Shot::Auto);
        // Already inside the lead time of 1.5 s: with t0 = 10 the lead begins at 8.5 and play
        // starts at 8.6. The slow motion therefore has to begin late, without the playhead
        // crossing the start of the lead under Auto.
        PlayFrom(*director, t0 - 1.4f);
        co_await ZELK_Probe::WaitUntil([this] { return Slowed() || !PlayingBefore(t0 + 0.2f); }, kTriggerTimeout);
        slowedAgain = Slowed();
        director->SetPaused(true);
    }

    void GradeSlowMotion() const {
        // The impact shot is not a view to go back to, so if it was already showing before, Chase
        // is expected in its place.
        const Shot expectedBack = naturalBefore.shot == Shot::Impact ? Shot::Chase : naturalBefore.shot;
        // The 0.1 s allows for a trigger slightly early: with t0 = 10, positions from 8.4 to 10
        // are accepted.
        const bool begins = triggered && !manualSlowed && triggerPosition >= t0 - kLeadSeconds - 0.1f && triggerPosition <= t0;
        const bool shows = during.shot == Shot::Impact && during.focus == impactSlot && SameScale(scaleDuring, slowScale);
        const bool sees = underRig && std::abs(fovDuring - kImpactFieldOfView) <= 0.01f && !impactCameraInside && !impactCameraHidden;
        // With t0 = 10 the slow motion may not end before 10.95, which leaves 0.05 s of slack on
        // the tail of 1 s.
        const bool ends = naturalTriggered && endPosition >= t0 + kTailSeconds - 0.05f && SameScale(endScale, 1) &&
                          atEnd.focus == naturalBefore.focus && atEnd.shot == expectedBack;
        probe.Check(kSlowMo, begins && shows && sees && ends && slowedAgain, "t0=", F2(t0), " s eventSlot=", impactSlot,
                    " secondSlot=", secondSlot, " crashSlowMoScale=", slowScale, " | manual Chase through the impact slowed=", manualSlowed,
                    " | Auto: triggered=", triggered, " at ", F2(triggerPosition), " s (window ", F2(t0 - kLeadSeconds), "..", F2(t0),
                    ") shot ", before.shot, " -> ", during.shot, " focus ", before.focus, " -> ", during.focus, " timeScale=", scaleDuring,
                    " cameraUnderRig=", underRig, " fov=", F1(fovDuring), " impactCamera ", PositionText(impactCameraPosition, F2),
                    " insideGeometry=", impactCameraInside, " hiddenFromCar=", impactCameraHidden,
                    " | natural end: triggered=", naturalTriggered, " ended at ", F2(endPosition), " s (>= ", F2(t0 + kTailSeconds),
                    ") timeScale=", endScale, " focus ", naturalBefore.focus, " -> ", atEnd.focus, " shot ", naturalBefore.shot, " -> ",
                    atEnd.shot, " (expected ", expectedBack, ") | seek back under Chase, then Auto: slowed again=", slowedAgain);
    }

    void GradeComposition() const {
        // A pause has to give exactly 0, while the resumed scale is compared with a tolerance.
        const bool pause = pausedScale == 0 && pausedScaleLater == 0 && slowKeptWhilePaused && SameScale(resumedScale, slowScale);
        const bool inPhoto = photoEntered && photoScaleHeld == 0 && photoScaleAfterPauseCalls == 0;
        const bool afterPhoto = SameScale(afterPhotoScale, slowScale) && slowAfterPhoto && SameScale(afterPausedPhotoScale, slowScale);
        const bool speed = SameScale(halfSpeedScale, 0.5f) && !slowAfterHalf && SameScale(backToOneScale, 1) && !sameImpactRetriggered;
        const bool rewind = rewindArmed && SameScale(rewindScale, 1) && !slowWhileRewinding;
        // Everything measured goes into the message whether the gate passes or not, so the failing
        // condition can be picked out of the report.
        probe.Check(kComposition, pause && inPhoto && afterPhoto && speed && rewind, "pause: timeScale ", pausedScale, "/",
                    pausedScaleLater, " slowKept=", slowKeptWhilePaused, " resumed=", resumedScale,
                    " | photo (playing): entered=", photoEntered, " held=", photoScaleHeld,
                    " afterSetPausedCalls=", photoScaleAfterPauseCalls, " afterExit=", afterPhotoScale, " slowKept=", slowAfterPhoto,
                    " | photo entered paused, unpaused inside, exited: ", afterPausedPhotoScale, " (expect ", slowScale,
                    ") | speed 0.5: timeScale=", halfSpeedScale, " slowAfter=", slowAfterHalf, " back to 1: timeScale=", backToOneScale,
                    " sameImpactRetriggered=", sameImpactRetriggered, " | rewind: armed=", rewindArmed, " timeScale=", rewindScale,
                    " slowWhileRewinding=", slowWhileRewinding);
    }

    ZELK_ReplayProbe& probe;
    const Ref<ZELK_ReplayDirector> director;
    const Ref<ZELK_Camera> camera;
    // Members are initialised in the order of their declaration, and this one and the two below
    // read the director, so they have to stay after it.
    const int secondSlot, impactSlot = ImpactSlot();
    const float t0 = director->ImpactTime(0);  // s on the timeline
    // Taken from the director's own setting, unlike the lead and tail times, so a different slow
    // scale does not fail the gates.
    const float slowScale = director->crashSlowMoScale;

    // Its beginning and its end
    bool manualSlowed = false, triggered = false, naturalTriggered = false, slowedAgain = false;
    float triggerPosition = 0, endPosition = 0;  // s on the timeline
    float scaleDuring = 0, endScale = 0;
    View before, during, naturalBefore, atEnd;

    // Its camera
    bool underRig = false, impactCameraInside = false, impactCameraHidden = false;
    float fovDuring = -1;  // degrees
    Vector3 impactCameraPosition;

    // The others that have a say
    float pausedScale = 0, pausedScaleLater = 0, resumedScale = 0;
    float photoScaleHeld = 0, photoScaleAfterPauseCalls = 0, afterPhotoScale = 0, afterPausedPhotoScale = 0;
    float halfSpeedScale = 0, backToOneScale = 0, rewindScale = 0;
    bool slowKeptWhilePaused = false, photoEntered = false, slowAfterPhoto = false;
    bool slowAfterHalf = false, sameImpactRetriggered = false, rewindArmed = false, slowWhileRewinding = false;
};

}

// The two early cases differ: without a replay both gates fail, while a replay without an impact
// reports them as not provoked. They also protect the trial, whose members look up the first
// impact as soon as it is made.
Routine RunCameraSlowMoGates(ZELK_ReplayProbe& probe, ZELK_Camera& camera, int secondSlot) {
    const int impacts = probe.director->ImpactCount();
    if (!probe.director->Playback() || !ZELK_ReplayDirector::IsActive()) {
        for (const Gate& gate : {kSlowMo, kComposition}) probe.Check(gate, false, kNoReplay, impacts);
    } else if (impacts == 0) {
        for (const Gate& gate : {kSlowMo, kComposition}) probe.CheckNotProvoked(gate, kNoImpact);
    } else {
        SlowMoTrial trial(probe, camera, secondSlot);
        // The trial lives in this routine until Run has finished, which its passes and their
        // lambdas rely on, as they hold its address across frames.
        co_await trial.Run();
    }
}

}
