// For a person who wants to look at the replay's camera: a crash is left playing, and the automatic camera's blind moments are counted.

#include <map>
#include <utility>

#include "engine/render/Camera.h"
#include "selfcheck/replay/ZELK_ReplayCameraFixtures.h"

using namespace engine;
using namespace ZELK_ReplayBench;

namespace {

// Counts frames, and among them those in which the car was hidden.
struct Visibility {
    void Add(bool isHidden) {
        hidden += isHidden;
        ++frames;
    }
    std::string Told() const { return Join(hidden, "/", frames); }

    int hidden = 0, frames = 0;
};

Routine MeasureAutoVisibilityRoutine() {
    const Ref<ZELK_ReplayDirector> replay = ZELK_ReplayDirector::Current();
    const Ref<ZELK_Camera> camera = PlayerCamera();
    // Needs a replay that is already running; it starts none itself. The speed and the Auto shot
    // set below stay as they are afterwards.
    if (!replay || !ZELK_ReplayDirector::IsActive() || !camera || !camera->actualCamera)
        co_return Say("METRIC camera.autoVisibility = not measured (no running replay or no camera)");

    Shot last = replay->ActiveShot();
    replay->SetPlaybackSpeed(1);
    replay->SelectShot(Shot::Auto);
    PlayFrom(*replay, 0);

    std::map<Shot, Visibility> byShot;
    Visibility total;
    int cuts = 0;
    // A timeline of 12 s may take up to 46 s. The limit ends the loop if playback gets stuck,
    // while a pause or the end of the replay ends it sooner.
    const float limit = replay->TimelineLength() * 3 + 10;  // s of real time, with room for the slow motion
    for (const Timer timer; ZELK_ReplayDirector::IsActive() && !replay->IsPaused() && timer.Elapsed() < limit;) {
        // Looks once per rendered frame, at its end, when the camera has been moved for it.
        co_await EndOfFrame();
        const Shot shot = replay->ActiveShot();
        // exchange hands back the shot of the previous frame and stores the new one, so each
        // change counts once.
        cuts += shot != std::exchange(last, shot);
        // Without a focused vehicle nothing can be hidden, so such a frame enters neither count,
        // though a cut in it does.
        if (const ZELK_CarController* focus = replay->FocusVehicle()) {
            const bool hidden = IsHiddenFrom(*focus, camera->actualCamera->Host().Position());
            byShot[shot].Add(hidden);
            total.Add(hidden);
        }
    }

    std::string shots;
    for (const auto& [shot, visibility] : byShot) shots += Join(" ", shot, "=", visibility.Told());
    Say("METRIC camera.autoVisibility = timeline ", F1(replay->TimelineLength()), " s, rendered frames ", total.frames, ", cuts ", cuts,
        ", frames with the car hidden per shot (hidden/shown):", shots, " | total hidden ", total.Told());
}

}

void ZELK_ReplayProbe::PrepareCameraShowcase() { Start(PrepareCameraShowcaseRoutine()); }

void ZELK_ReplayProbe::MeasureAutoVisibility() { Start(MeasureAutoVisibilityRoutine()); }

// Lets go of the member's share only. While the preparing routine still runs, its own share keeps
// the undo alive.
void ZELK_ReplayProbe::EndCameraShowcase() { showcase.reset(); }

Routine ZELK_ReplayProbe::PrepareCameraShowcaseRoutine() {
    if (!TakeCar()) co_return Say("SHOWCASE FAILED - no player vehicle");
    // A second call without an end in between goes on with the same undo, so what the first one
    // changed is still put back.
    if (!showcase) showcase = std::make_shared<ZELK_Undo>();
    const std::shared_ptr<ZELK_Undo> undo = showcase;  // ended early, it is taken down when the drive is over
    TakeScene(*undo);
    co_await LeadIn(*this);
    CameraDrive drive;
    co_await RecordCameraDrive(*this, drive, *undo);

    // The undo is held by the member as well, so the replay goes on when this routine is over and
    // lasts until the showcase is ended.
    const ZELK_ReplayStartResult result = StartReplay(*this, *undo);
    const int impacts = director->ImpactCount();
    // The time of the first impact is asked for only when there is one.
    Say("SHOWCASE ", result == ZELK_ReplayStartResult::Started ? "READY" : Join("FAILED ", result, " ", director->LastStartMessage()),
        " impacts=", impacts, impacts > 0 ? " t0=" + F2(director->ImpactTime(0)) : "", " length=", F2(director->TimelineLength()));
}
