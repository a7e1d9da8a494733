// The trackside cameras: each planned position really sees the vehicle, and where none does, another shot stands in.

#include <algorithm>

#include "engine/core/World.h"
#include "engine/physics/Cube.h"
#include "selfcheck/replay/ZELK_ReplayGates_Camera.h"

using namespace engine;

namespace ZELK_ReplayBench {

namespace {

using TvSegment = ZELK_ReplayCameraDirector::TvSegment;

// Like the other gates, this names the failures. Handover::Right holds the conditions that it
// turns around.
constexpr Gate kHandover{"replay-camera-tv-handover",
                         "TV shows a stretch without a position from another stretch's camera; a hand-picked TV does not stand in with "
                         "Chase and come back; Auto keeps TV on a stretch without a view; or the shell did not empty the stretch."};

// Both ends belong to the stretch: 100..160 covers frame 160 as well.
bool Covers(const TvSegment& segment, std::int64_t frame) { return frame >= segment.startFrame && frame <= segment.endFrame; }

// What the bench finds when it tests the plan's positions again
struct PlanFindings {
    // Adds to the totals as it describes, so a segment must be passed once, or its sightlines and
    // samples count twice.
    std::string Test(const TvSegment& segment, const ZELK_ReplayDirector& director) {  // gives its description
        const std::string stretch = Join(segment.startFrame, "..", segment.endFrame);
        // A stretch without a position is a valid outcome of the plan. It is described but adds to
        // none of the totals.
        if (!segment.valid) return stretch + " NO POSITION";
        const std::string place = Join(stretch, " anchor ", segment.anchorFrame, " pos ", PositionText(segment.position, F1));

        const ZELK_ReplayPlayback& playback = *director.Playback();
        // This has to come before the lookup below, which reads the vehicle at the anchor frame
        // and so needs that frame in the buffer. A segment that fails here is counted as out of
        // the window and is not tested for anything else.
        if (segment.startFrame < playback.WindowStart() || segment.endFrame > playback.WindowEnd() ||
            !Covers(segment, segment.anchorFrame) || !director.Buffer()->Contains(segment.anchorFrame)) {
            ++outOfWindow;
            return place;
        }
        // Aims at the vehicle where it was recorded in the anchor frame, raised to the look
        // height, and not at where it is now.
        const Vector3 aim = director.Buffer()->Vehicle(segment.anchorFrame, director.FocusSlot()).position + kUp * CAMERA_LOOK_HEIGHT;
        const ZELK_CarController* subject = director.FocusVehicle();
        const float distance = glm::distance(segment.position, aim);
        // Tested in both directions, so a sightline blocked in just one of them counts as hidden.
        // The segment adds 1 at most, however many of the tests fail.
        hidden += IsSightlineBlocked(segment.position, aim, subject) || IsSightlineBlocked(aim, segment.position, subject);
        inside += IsInsideGeometry(segment.position);
        clearSightlines += segment.clearSightlines;
        samples += segment.samples;
        nearest = std::min(nearest, distance);
        farthest = std::max(farthest, distance);
        lowestScore = std::min(lowestScore, segment.score);
        return Join(place, " dist ", F1(distance), " score ", F2(segment.score), " clear ", segment.clearSightlines, "/", segment.samples);
    }

    int hidden = 0, outOfWindow = 0, inside = 0;  // segments
    int clearSightlines = 0, samples = 0;
    // Starts at the limit so that the first distance replaces it. When no segment is tested it
    // stays there, which is why EvaluateTvPlan prints "n/a" if no position is usable.
    float nearest = kNoLimit, farthest = 0;  // m
    float lowestScore = kNoLimit;
};

std::string Describe(const ZELK_ReplayCameraDirector::TvStatistics& search) {
    return Join(" candidatesEvaluated=", search.candidatesEvaluated, " planMs=", F2(static_cast<float>(search.planMilliseconds)),
                " (columnsWithoutGround=", search.noGroundColumns, " rejected: path ", search.rejectedPath, " / insideGeometry ",
                search.rejectedInside, " / carHiddenAtMidFrame ", search.rejectedAnchor, "; scored candidates' sample sightlines blocked ",
                search.sightlinesBlocked, "/", search.sightlinesTested, ")");
}

// Four walls and a roof: no trackside camera sees into it.
SceneObject& BuildShell(const ZELK_ReplayVehicleFrame& around) {
    struct Slab {
        Vector3 position, size;  // m
    };
    // The pieces overlap so that no gap is left. The walls are 6 m high around y = 2, from -1 to
    // 5, and the roof spans 4.75 to 5.25. The walls reach out to 4.75 m, which is also half their
    // length of 9.5 m, so the corners close. Starting 1 m below the vehicle's position keeps the
    // bottom edge from leaving a slit on slightly uneven ground.
    constexpr Slab kSlabs[] = {{{4.5f, 2, 0}, {0.5f, 6, 9.5f}},
                               {{-4.5f, 2, 0}, {0.5f, 6, 9.5f}},
                               {{0, 2, 4.5f}, {9.5f, 6, 0.5f}},
                               {{0, 2, -4.5f}, {9.5f, 6, 0.5f}},
                               {{0, 5, 0}, {9.5f, 0.5f, 9.5f}}};
    SceneObject& shell = World::Create("ZELK_ReplayProbe_TvShell");
    shell.SetPosition(around.position);
    // Uses the vehicle's heading alone. Its forward direction is flattened first, so a vehicle on
    // a slope or in a roll does not tilt the shell.
    shell.SetRotation(Facing(NormalizedOrZero(ProjectOntoPlane(around.rotation * kForward, kUp))));
    for (const Slab& slab : kSlabs) {
        SceneObject& cube = MakeCube(shell.AddChild("Cube"));
        cube.SetLocalPosition(slab.position);
        cube.SetLocalScale(slab.size);
    }
    return shell;
}

// Between the stretch in the shell, which has no position, and the next one that has
struct Handover {
    // Takes the first stretch with a position that starts after the held frame. With 60..119
    // empty, 120..179 usable and a held frame of 90, heldEmpty becomes true and laterIndex is 1.
    // If no stretch covers the held frame, heldEmpty stays false and the handover is not provoked.
    void FindStretches(const ZELK_ReplayDirector& director, std::int64_t heldFrame) {
        const std::span<const TvSegment> segments = director.CameraDirector()->DebugTvSegments();
        heldTime = director.Playback()->SecondsAt(heldFrame);
        for (int index = 0; index < std::ssize(segments); ++index) {
            const TvSegment& segment = segments[index];
            if (Covers(segment, heldFrame)) heldEmpty = !segment.valid;
            if (laterIndex >= 0 || !segment.valid || segment.startFrame <= heldFrame) continue;
            laterIndex = index;
            // The anchor frame is the one for which PlanFindings tests the sightline, so the later
            // seek lands where the position should have a view.
            laterTime = director.Playback()->SecondsAt(segment.anchorFrame);
        }
    }
    bool Provoked() const { return heldEmpty && laterIndex >= 0; }

    // Takes its references by value, as a routine outlives the expression that starts it, and they
    // have to last across the waits.
    Routine TryHandPicked(Ref<ZELK_ReplayDirector> director, Ref<ZELK_Camera> camera) {
        const auto shown = [&] { return View{director->ActiveShot(), camera ? camera->cameraMode : CameraMode::TPS}; };
        director->SetPaused(true);
        director->Seek(heldTime);
        director->SelectShot(Shot::TV);
        co_await ZELK_Probe::WaitFrames(2);
        overEmpty = shown();
        selectedOverEmpty = director->SelectedShot();
        director->Seek(laterTime);
        co_await ZELK_Probe::WaitFrames(2);
        overLater = shown();
    }

    // The later stretch is played in a loop until the automatic cycle comes round to TV.
    Routine TryAuto(Ref<ZELK_ReplayDirector> director, ZELK_Undo& undo) {
        constexpr float kBefore = 0.5f, kAfter = 1.5f, kTimeout = 8;  // s
        // A crash near the later stretch would otherwise bring in its own shot and slow the
        // playback, and so disturb the wait for TV. The undo puts the setting back.
        undo.Set(*director, &ZELK_ReplayDirector::slowMoOnCrashes, false);
        director->SetPlaybackSpeed(1);
        director->SelectShot(Shot::Auto);
        PlayFrom(*director, laterTime - kBefore);
        for (const Timer timer; director->ActiveShot() != Shot::TV && timer.Elapsed() < kTimeout;) {
            // One round lasts 2 s at speed 1, from 0.5 s before the anchor to 1.5 s after it, so
            // the timeout leaves room for about four. A pause also starts a new round, since
            // playback would otherwise stand still until the timeout.
            if (director->IsPaused() || director->TimelinePosition() > laterTime + kAfter) PlayFrom(*director, laterTime - kBefore);
            co_await NextFrame();
        }
        // Has to be read before the seek, which is meant to make Auto leave TV.
        autoReachedTv = director->ActiveShot() == Shot::TV;
        director->SetPaused(true);
        director->Seek(heldTime);
        co_await ZELK_Probe::WaitFrames(2);
        autoOverEmpty = director->ActiveShot();
    }

    bool Right() const {
        const bool standsIn = overEmpty.shot == Shot::Chase && overEmpty.mode == CameraMode::TPS && selectedOverEmpty == Shot::TV;
        const bool comesBack = overLater.shot == Shot::TV && overLater.mode == CameraMode::REPLAY;
        return Provoked() && standsIn && comesBack && autoReachedTv && autoOverEmpty != Shot::TV;
    }

    struct View {
        Shot shot = Shot::Auto;
        CameraMode mode = CameraMode::TPS;
    };

    float heldTime = 0, laterTime = 0;  // s on the timeline
    bool heldEmpty = false;
    int laterIndex = -1;
    View overEmpty, overLater;
    // The second value starts as TV, the one answer that Right rejects, so it cannot pass before
    // TryAuto has measured it.
    Shot selectedOverEmpty = Shot::Auto, autoOverEmpty = Shot::TV;
    bool autoReachedTv = false;
};

}

// Needs a running playback. Stretches without a position do not fail the plan as long as at least
// one has a position, but a single hidden, misplaced or out-of-window position does.
bool EvaluateTvPlan(const ZELK_ReplayDirector& director, std::string& detail) {
    constexpr int kDescribed = 8;  // segments
    const ZELK_ReplayCameraDirector& cameraDirector = *director.CameraDirector();
    const int planned = cameraDirector.DebugTvPlannedSegments(), usable = cameraDirector.DebugTvSegmentCount();
    PlanFindings found;
    std::string segments;
    // All planned segments are tested, but just the first 8 are described, which keeps a long plan
    // from flooding the message. The totals still cover the rest.
    for (int index = 0; index < planned; ++index) {
        const std::string description = found.Test(cameraDirector.DebugTvSegments()[index], director);
        if (index < kDescribed) segments += Join(" [", index, "] ", description);
    }
    detail =
        Join("focusSlot=", director.FocusSlot(), " segmentsPlanned=", planned, " withPosition=", usable,
             Describe(cameraDirector.DebugTvStatistics()), " midFrameSightlineBlocked=", found.hidden, " outOfWindow=", found.outOfWindow,
             " insideGeometry=", found.inside, " distance ", usable > 0 ? Join(F1(found.nearest), "..", F1(found.farthest)) : "n/a",
             " m, minScore ", usable > 0 ? F2(found.lowestScore) : "n/a", " clearSightlines ", found.clearSightlines, "/", found.samples,
             " | window ", director.Playback()->WindowStart(), "..", director.Playback()->WindowEnd(), " |", segments);
    return usable > 0 && found.hidden == 0 && found.outOfWindow == 0 && found.inside == 0;
}

// The first stretch that covers the frame decides. A frame outside all of them gives false, the
// same as one in a stretch without a position.
bool TvCoversPlayhead(const ZELK_ReplayDirector& director) {
    for (const TvSegment& segment : director.CameraDirector()->DebugTvSegments())
        if (Covers(segment, director.Playback()->Frame())) return segment.valid;
    return false;
}

Routine RunCameraTvHandoverGate(ZELK_ReplayProbe& probe, const CameraDrive& drive) {
    constexpr float kHeldSeconds = 1.5f;  // into the clip
    if (!ReadyToReplay(probe) || !drive.cameraClip)
        co_return probe.Check(kHandover, false, "no director, a replay still active, or no clip");
    const ZELK_ReplayClip& clip = *drive.cameraClip;
    const int player = VehicleIndex(clip, *probe.car);
    if (player < 0) co_return probe.Check(kHandover, false, "the player car is not in the camera clip");
    // Counts from the first frame in which the player's vehicle is recorded: with steps of 0.02 s
    // and a first frame of 30 this is 30 + 75 = 105. In a clip of 100 frames it is held to 99, the
    // last one.
    const int heldFrame = std::min(clip.vehicleFirstFrame[player] + RoundToInt(kHeldSeconds / clip.fixedDeltaTime), clip.frameCount - 1);
    const ZELK_ReplayVehicleFrame& held = clip.vehicleFrames[clip.Cell(heldFrame, player)];

    ZELK_Undo undo;
    undo.Own(BuildShell(held));
    // The shell has to stand before PlayClip, because the plan is read straight after it and must
    // have been made with the walls in place.
    co_await WaitLiveSteps(probe, kHandover, 1);
    const Result result = PlayClip(probe, clip, undo);
    Handover seen;
    if (result == Result::Started) seen.FindStretches(*probe.director, heldFrame);
    // If the clip did not start, or the plan has no suitable pair of stretches, the trials are
    // skipped. Right then returns false, so the gate fails and does not pass untested.
    if (seen.Provoked()) {
        co_await seen.TryHandPicked(probe.director, PlayerCamera());
        co_await seen.TryAuto(probe.director, undo);
    }
    // Takes the shell away and puts the changed settings back before the result is reported, with
    // a frame for that to take effect before anything else runs.
    undo.Restore();
    co_await NextFrame();

    probe.Check(kHandover, seen.Right(), "PlayClip=", result, " shell around the held pose at ", PositionText(held.position, F1),
                " | plan: stretch at ", F2(seen.heldTime), " s has a position=", !seen.heldEmpty, " next stretch with one=#",
                seen.laterIndex, " (anchor ", F2(seen.laterTime),
                " s) | hand-picked TV: over the empty stretch active=", seen.overEmpty.shot, " mode=", seen.overEmpty.mode,
                " selected=", seen.selectedOverEmpty, "; over the next stretch active=", seen.overLater.shot, " mode=", seen.overLater.mode,
                " | Auto: reached TV=", seen.autoReachedTv, " after moving into the empty stretch (paused) active=", seen.autoOverEmpty);
}

}
