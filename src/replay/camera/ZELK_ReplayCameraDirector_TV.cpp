// Trackside cameras. A replay knows where the vehicle will go, so its path is cut into segments of some seconds, and each gets
// the one of 30 positions beside the path that sees most of it. A vehicle is planned when it first comes into focus.

#include <algorithm>
#include <cmath>

#include "engine/core/Stopwatch.h"
#include "engine/physics/Collider.h"
#include "replay/ZELK_ReplayPlayback.h"
#include "replay/camera/ZELK_ReplayCameraDirector.h"
#include "vehicle/car/ZELK_CarController.h"

using namespace engine;

namespace {

constexpr float TV_SEGMENT_MIN_SECONDS = 3, TV_SEGMENT_MAX_SECONDS = 7;
constexpr float TV_SAMPLE_SECONDS = 0.25f;  // between the points of the path that a camera shall see

// Where cameras may stand, in m: to the right of the vehicle and ahead of it in mid-segment, and above the ground there.
constexpr Vector2 kColumns[] = {{-6, 0}, {6, 0}, {-9, 0}, {9, 0}, {-12, 0}, {12, 0}, {-15, 0}, {15, 0}, {-6, 12}, {6, 12}};
constexpr float TV_HEIGHTS[] = {1.5f, 2.5f, 4};
constexpr float TV_GROUND_START = 20, TV_GROUND_RANGE = 40;  // m above the vehicle, and down from there
constexpr float TV_MIN_PATH_CLEARANCE = 3;                   // m, level
constexpr float TV_CAMERA_RADIUS = 0.3f;                     // m

constexpr float TV_IDEAL_DISTANCE = 10, TV_DISTANCE_WEIGHT = 0.02f;  // m; and what each metre off it costs, in points of the path
constexpr float TV_FRAMED_LENGTH = 4.5f;                             // m that fill the picture
constexpr float TV_MIN_FOV = 12, TV_MAX_FOV = 60;                    // degrees

std::int64_t Frames(float seconds, const ZELK_ReplayBuffer& buffer) { return std::max(1, RoundToInt(seconds / buffer.StepSeconds())); }

// A short tail joins the last segment.
std::size_t MostSamples(const ZELK_ReplayBuffer& buffer) {
    const float frames = (TV_SEGMENT_MAX_SECONDS + TV_SEGMENT_MIN_SECONDS) / buffer.StepSeconds();
    return static_cast<std::size_t>(std::ceil(frames / static_cast<float>(Frames(TV_SAMPLE_SECONDS, buffer)))) + 2;
}

}

// All memory is taken here, so that a change of focus takes none.
void ZELK_ReplayCameraDirector::AllocatePlan() {
    const ZELK_ReplayBuffer& buffer = *director.Buffer();
    plans.resize(buffer.MaxVehicles());
    for (TvPlan& plan : plans) {
        plan.planned = false;
        plan.segments.clear();
        plan.segments.reserve((Playback().WindowEnd() - Playback().WindowStart() + 1) / Frames(TV_SEGMENT_MIN_SECONDS, buffer) + 2);
    }
    pathSamples.reserve(MostSamples(buffer));
}

void ZELK_ReplayCameraDirector::PlanSlot(int slot) {
    TvPlan& plan = plans[slot];
    if (std::exchange(plan.planned, true)) return;
    const Stopwatch stopwatch;
    tvStatistics = {};

    const ZELK_ReplayBuffer& buffer = *director.Buffer();
    const std::int64_t last = Playback().WindowEnd();
    for (std::int64_t start = std::max(Playback().WindowStart(), director.Capture()->SlotFirstFrame(slot)); start <= last;) {
        const float seconds = Mix(TV_SEGMENT_MIN_SECONDS, TV_SEGMENT_MAX_SECONDS, HashedShare(static_cast<int>(plan.segments.size())));
        std::int64_t end = start + Frames(seconds, buffer) - 1;
        if (last - end < Frames(TV_SEGMENT_MIN_SECONDS, buffer)) end = last;
        plan.segments.push_back(PlanSegment(slot, start, end));
        start = end + 1;
    }
    tvStatistics.planMilliseconds = stopwatch.Milliseconds();
}

ZELK_ReplayCameraDirector::TvSegment ZELK_ReplayCameraDirector::PlanSegment(int slot, std::int64_t start, std::int64_t end) {
    TvSegment segment{.startFrame = start, .endFrame = end, .anchorFrame = AnchorFrame(slot, start, end), .score = -kNoLimit};
    if (segment.anchorFrame < 0) return segment;

    const ZELK_ReplayBuffer& buffer = *director.Buffer();
    pathSamples.clear();
    for (std::int64_t frame = start; frame <= end; frame += Frames(TV_SAMPLE_SECONDS, buffer))
        if (Playback().IsSlotPresent(slot, frame)) pathSamples.push_back(buffer.Vehicle(frame, slot).position + kUp * LOOK_HEIGHT);
    segment.samples = static_cast<int>(pathSamples.size());

    constexpr float kMoving = 0.5f;  // m/s
    const ZELK_ReplayVehicleFrame& anchor = buffer.Vehicle(segment.anchorFrame, slot);
    const bool moving = std::hypot(anchor.velocity.x, anchor.velocity.z) >= kMoving;
    const Vector3 ahead = LevelDirection(moving ? anchor.velocity : anchor.rotation * kForward), right = glm::cross(kUp, ahead);

    for (const Vector2& offset : kColumns) {
        const Vector3 column = anchor.position + ahead * offset.y + right * offset.x;
        const std::optional<float> ground = FindGround(column);
        if (!ground) {
            ++tvStatistics.noGroundColumns;
            continue;
        }
        for (const float height : TV_HEIGHTS)
            ScoreCandidate(segment, {column.x, *ground + height, column.z}, anchor.position + kUp * LOOK_HEIGHT,
                           *Playback().SlotVehicle(slot));
    }
    return segment;
}

// The frame nearest to the middle in which the vehicle is present.
std::int64_t ZELK_ReplayCameraDirector::AnchorFrame(int slot, std::int64_t start, std::int64_t end) const {
    const std::int64_t middle = start + (end - start) / 2;
    for (std::int64_t away = 0; away <= end - start; ++away)
        for (const std::int64_t frame : {middle - away, middle + away})
            if (frame >= start && frame <= end && Playback().IsSlotPresent(slot, frame)) return frame;
    return -1;
}

// Fixed scenery only: no camera stands on a vehicle or a crate.
std::optional<float> ZELK_ReplayCameraDirector::FindGround(Vector3 column) {
    const Ray down{column + kUp * TV_GROUND_START, -kUp};
    for (const Hit& hit : std::span(hits).first(Physics::RayCastAll(down, TV_GROUND_RANGE, kAllLayers, hits)))
        if (!hit.collider->Body()) return hit.point.y;
    return std::nullopt;
}

void ZELK_ReplayCameraDirector::ScoreCandidate(TvSegment& segment, Vector3 position, Vector3 aim, const ZELK_CarController& subject) {
    const auto inTheWay = [&](Vector3 sample) { return std::hypot(sample.x - position.x, sample.z - position.z) < TV_MIN_PATH_CLEARANCE; };
    std::array<Collider*, 1> touched;
    ++tvStatistics.candidatesEvaluated;
    if (std::ranges::any_of(pathSamples, inTheWay)) {
        ++tvStatistics.rejectedPath;
    } else if (Physics::OverlapSphere(position, TV_CAMERA_RADIUS, kAllLayers, touched) > 0) {
        ++tvStatistics.rejectedInside;
    } else if (!Sees(aim, position, &subject)) {
        ++tvStatistics.rejectedAnchor;
    } else {
        const int clear =
            static_cast<int>(std::ranges::count_if(pathSamples, [&](Vector3 sample) { return Sees(sample, position, &subject); }));
        tvStatistics.sightlinesTested += segment.samples;
        tvStatistics.sightlinesBlocked += segment.samples - clear;

        const float score = static_cast<float>(clear) - TV_DISTANCE_WEIGHT * std::abs(glm::distance(aim, position) - TV_IDEAL_DISTANCE);
        if (!(score > segment.score)) return;
        segment.valid = true;
        segment.position = position;
        segment.score = score;
        segment.clearSightlines = clear;
    }
}

std::span<const ZELK_ReplayCameraDirector::TvSegment> ZELK_ReplayCameraDirector::DebugTvSegments() const {
    return FocusSlot() >= 0 ? std::span(plans[focusSlot].segments) : std::span<const TvSegment>();
}

int ZELK_ReplayCameraDirector::DebugTvSegmentCount() const {
    return static_cast<int>(std::ranges::count_if(DebugTvSegments(), &TvSegment::valid));
}

const ZELK_ReplayCameraDirector::TvSegment* ZELK_ReplayCameraDirector::CurrentSegment() const {
    const std::span<const TvSegment> segments = DebugTvSegments();
    const std::int64_t frame = Playback().Frame();
    const auto found = std::ranges::lower_bound(segments, frame, {}, &TvSegment::endFrame);
    return found != segments.end() && found->startFrame <= frame && found->valid ? &*found : nullptr;
}

// The camera pans and zooms, so that the vehicle keeps its size.
void ZELK_ReplayCameraDirector::UpdateTv(const ZELK_CarController& car) {
    const TvSegment* const segment = CurrentSegment();
    const Vector3 position = segment ? segment->position : director.CameraRig()->Position();
    const float distance = std::max(glm::distance(position, LookPoint(car)), 0.01f);
    PoseRig(position, LookPoint(car), Clamp(glm::degrees(2 * std::atan(TV_FRAMED_LENGTH / (2 * distance))), TV_MIN_FOV, TV_MAX_FOV));
}
