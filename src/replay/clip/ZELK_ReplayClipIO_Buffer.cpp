// From the live buffer to a clip, and from a clip to a buffer that can be played.

#include <algorithm>

#include "engine/core/Date.h"
#include "engine/core/Scenes.h"
#include "engine/physics/RigidBody.h"
#include "replay/ZELK_ReplayCapture.h"
#include "replay/clip/ZELK_ReplayClipIO.h"
#include "vehicle/car/ZELK_CarController.h"

using namespace engine;

namespace {

constexpr int kWheels = ZELK_ReplayClip::WheelsPerVehicle;

// Copies the frames from start to end.
struct Cutter {
    const ZELK_ReplayBuffer& buffer;
    const ZELK_ReplayCapture& capture;
    // Both ends are included: 100 to 109 are 10 frames.
    std::int64_t start, end;
    ZELK_ReplayClip& clip;
    // Filled by ListVehicles, which the other steps depend on: vehicle v of the clip comes from
    // buffer slot slots[v].
    std::vector<int> slots;  // by the clip's vehicles

    // Rows of a slot before its SlotFirstFrame are left out, even if they are marked present.
    std::int64_t From(int slot) const { return std::max(start, capture.SlotFirstFrame(slot)); }

    // Narrows each slot to the frames between its first and last present row; gaps in between
    // remain. With a cut from 100 to 200 and a vehicle present from 125 to 190, the clip stores 25
    // and 90. A slot without a car or without a present row is passed over.
    void ListVehicles() {
        for (int slot = 0; slot < buffer.MaxVehicles(); ++slot) {
            ZELK_CarController* const car = capture.Slots()[slot].get();
            std::int64_t first = From(slot), last = end;
            while (first <= last && !buffer.Vehicle(first, slot).Present()) ++first;
            while (first <= last && !buffer.Vehicle(last, slot).Present()) --last;
            if (!car || first > last) continue;

            slots.push_back(slot);
            clip.vehicleNames.push_back(car->Host().name);
            // CopyVehicles copies this many wheels, so the count must fit both the buffer's row
            // and the clip's. 10 colliders in a buffer of 12 wheels still give 8.
            clip.vehicleWheelCounts.push_back(
                std::min({static_cast<int>(car->AllWheelColliders().size()), buffer.MaxWheelsPerVehicle(), kWheels}));
            clip.vehicleFirstFrame.push_back(static_cast<std::int32_t>(first - start));
            clip.vehicleLastFrame.push_back(static_cast<std::int32_t>(last - start));
        }
    }

    // Needs the frame count and the slots. Rows are made with default values first, and frames in
    // which a vehicle is absent keep them.
    void CopyVehicles() {
        clip.vehicleFrames.resize(clip.frameCount * slots.size());
        clip.wheelFrames.resize(clip.vehicleFrames.size() * kWheels);
        for (std::int64_t frame = start; frame <= end; ++frame) {
            for (int v = 0; v < clip.VehicleCount(); ++v) {
                if (frame < From(slots[v]) || !buffer.Vehicle(frame, slots[v]).Present()) continue;
                const std::size_t cell = clip.Cell(frame - start, v);
                clip.vehicleFrames[cell] = buffer.Vehicle(frame, slots[v]);
                // Relies on the wheels of one vehicle lying side by side in the buffer.
                std::copy_n(&buffer.Wheel(frame, slots[v], 0), clip.vehicleWheelCounts[v], &clip.wheelFrames[cell * kWheels]);
            }
        }
    }

    // Paths and frames go through the same list of props, so column p of propFrames belongs to
    // propPaths[p]. Pushing frame by frame yields the [frame][prop] order.
    void CopyProps() {
        std::vector<int> props;
        for (int prop = 0; prop < buffer.MaxProps(); ++prop) {
            if (!capture.Props()[prop]) continue;
            props.push_back(prop);
            clip.propPaths.push_back(ZELK_ReplayClipIO::HierarchyPath(capture.Props()[prop]->Host()));
        }
        clip.propFrames.reserve(clip.frameCount * props.size());
        for (std::int64_t frame = start; frame <= end; ++frame)
            for (const int prop : props)
                clip.propFrames.push_back(buffer.PropBetween(frame, 0, prop, std::max(start, capture.PropFirstFrame(prop)), end));
    }

    void CopyImpacts() {
        for (int i = 0; i < buffer.EventCount(); ++i) {
            ZELK_ReplayEvent event = buffer.EventAt(i);
            const auto vehicle = std::ranges::find(slots, event.slot);
            // Compares with the buffer's own frame and slot numbers, so it has to come before both
            // are rewritten. With a start of 100 and slots 2 and 5, an impact at frame 130 in slot
            // 5 becomes frame 30, vehicle 1.
            if (vehicle == slots.end() || event.frame < From(event.slot) || event.frame > end) continue;
            event.frame -= start;
            event.slot = static_cast<std::int32_t>(vehicle - slots.begin());
            // The snapshot id does not go into the clip; that there was one survives as the
            // damaging flag.
            if (std::exchange(event.snapshotId, -1) >= 0) event.filterFlags |= ZELK_ReplayClip::ImpactFlagDamaging;
            clip.events.push_back(event);
        }
    }
};

// A valid clip may still hold anything in the fields that Validate passes over, and these go into live engines and wheels.
// All that a vehicle can record stays as it is.

void Limit(float limit, auto&... values) { ((values = Finite(values) ? Clamp(values, -limit, limit) : 0), ...); }

// Lengths close to 1 are left untouched, so recorded rotations keep their exact bits. A quaternion
// (0, 0, 0, 2) has a squared length of 4 and is normalised; NaN, infinite or nearly zero ones give
// way to the last good rotation.
void MakeUnit(Quaternion& rotation, Quaternion& lastGood) {
    const float squared = glm::dot(rotation, rotation);
    if (!Finite(squared) || squared < ZELK_ReplayClip::kShortestRotationSquared) rotation = lastGood;
    else if (std::abs(squared - 1) > 0.01f) rotation = glm::normalize(rotation);
    lastGood = rotation;
}

constexpr float kMostRpm = 1e5f, kMostImpulse = 1e8f, kMostOther = 1e3f;

// An absent row leaves lastRotation as it was, so the last good rotation carries over a gap.
ZELK_ReplayVehicleFrame Playable(ZELK_ReplayVehicleFrame row, Quaternion& lastRotation) {
    if (!row.Present()) return {};
    MakeUnit(row.rotation, lastRotation);
    Limit(1, row.throttleP, row.brakeP, row.steerP, row.handbrakeP, row.clutchP, row.nosP, row.gearInputV);
    Limit(kMostRpm, row.engineRPM);
    Limit(kMostOther, row.turboPsi);
    return row;
}

ZELK_ReplayWheelFrame Playable(ZELK_ReplayWheelFrame row) {
    Limit(kMostOther, row.forwardSlip, row.sidewaysSlip);
    return row;
}

ZELK_ReplayEvent Playable(ZELK_ReplayEvent event) {
    Limit(1, event.localNormal.x, event.localNormal.y, event.localNormal.z);
    Limit(kMostOther, event.localPoint.x, event.localPoint.y, event.localPoint.z, event.relativeVelocity);
    Limit(kMostImpulse, event.localImpulse.x, event.localImpulse.y, event.localImpulse.z);
    // An id read from a file is dropped too, since a clip brings no snapshots with it.
    event.snapshotId = -1;
    return event;
}

ZELK_ReplayPropFrame Playable(ZELK_ReplayPropFrame row, Quaternion& lastRotation) {
    if (row.present) MakeUnit(row.rotation, lastRotation);
    return row;
}

}

// Gives null when the range, once clamped to what the buffer still holds, contains no vehicle.
// That covers a range wholly outside the buffer: start then lies after end and ListVehicles finds
// nothing.
std::unique_ptr<ZELK_ReplayClip> ZELK_ReplayClipIO::FromBuffer(const ZELK_ReplayBuffer& buffer, const ZELK_ReplayCapture& capture,
                                                               std::int64_t start, std::int64_t end, std::string_view name) {
    auto clip = std::make_unique<ZELK_ReplayClip>();
    Cutter cut{buffer, capture, std::max(start, buffer.OldestFrame()), std::min(end, buffer.NewestFrame()), *clip};
    cut.ListVehicles();
    if (clip->VehicleCount() == 0) return nullptr;

    clip->name = name.empty() ? "Replay" : name;
    clip->sceneName = Scenes::ActiveName();
    clip->createdUtcTicks = Date::UtcTicks();
    clip->fixedDeltaTime = buffer.StepSeconds();
    // Must be set before the copying, which sizes its arrays by it.
    clip->frameCount = static_cast<std::int32_t>(cut.end - cut.start + 1);
    cut.CopyVehicles();
    cut.CopyProps();
    cut.CopyImpacts();
    return clip;
}

ZELK_ReplayBuffer ZELK_ReplayClipIO::ToBuffer(const ZELK_ReplayClip& clip) {
    ZELK_ReplayBuffer buffer(clip.frameCount, clip.VehicleCount(), kWheels, clip.PropCount(), static_cast<int>(clip.events.size()),
                             clip.fixedDeltaTime);
    // One last good rotation for each vehicle and prop, kept across all frames.
    std::vector<Quaternion> vehicleRotations(clip.VehicleCount()), propRotations(clip.PropCount());
    // The number from BeginFrame also indexes the clip, which relies on a new buffer counting from
    // 0.
    while (buffer.Count() < clip.frameCount) {
        const std::int64_t frame = buffer.BeginFrame();
        for (int v = 0; v < clip.VehicleCount(); ++v) {
            const std::size_t cell = clip.Cell(frame, v);
            buffer.Vehicle(frame, v) = Playable(clip.vehicleFrames[cell], vehicleRotations[v]);
            for (int w = 0; w < kWheels; ++w) buffer.Wheel(frame, v, w) = Playable(clip.wheelFrames[cell * kWheels + w]);
        }
        for (int p = 0; p < clip.PropCount(); ++p)
            buffer.Prop(frame, p) = Playable(clip.propFrames[frame * clip.PropCount() + p], propRotations[p]);
    }

    std::vector<ZELK_ReplayEvent> events = clip.events;
    // Validate accepts impacts in any order, so they are put in order of frame here. The stable
    // sort keeps those of one frame as they were stored.
    std::ranges::stable_sort(events, {}, &ZELK_ReplayEvent::frame);
    for (const ZELK_ReplayEvent& event : events) buffer.AddEvent(Playable(event));
    return buffer;
}
