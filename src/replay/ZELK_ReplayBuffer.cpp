/*
 * Keeps the newest frames and impacts in two rings that overwrite their oldest entries. BeginFrame
 * opens a row before anything can be written to it and drops impacts older than the oldest row.
 * Cuts mark where playback must not join two frames, and one for a frame still to come waits in
 * pendingCutFrame.
 */
#include "replay/ZELK_ReplayBuffer.h"

#include <algorithm>

#include "engine/core/Time.h"

// Sizes are raised to at least 1, props aside, so that no modulo is by zero.
ZELK_ReplayBuffer::ZELK_ReplayBuffer(int capacityFrames, int vehicles, int wheelsPerVehicle, int props, int maxEvents, float step)
    : capacity(std::max(1, capacityFrames)),
      maxVehicles(std::max(1, vehicles)),
      maxWheels(std::max(1, wheelsPerVehicle)),
      maxProps(std::max(0, props)),
      stepSeconds(step > 0 ? step : engine::Time::stepLength),
      vehicleFrames(static_cast<std::size_t>(capacity) * maxVehicles),
      wheelFrames(vehicleFrames.size() * maxWheels),
      propFrames(static_cast<std::size_t>(capacity) * maxProps),
      cutFlags(capacity),
      events(std::max(1, maxEvents)) {}

std::int64_t ZELK_ReplayBuffer::ApproximateBytes() const {
    const auto bytes = []<class T>(const std::vector<T>& records) { return static_cast<std::int64_t>(records.size() * sizeof(T)); };
    return bytes(vehicleFrames) + bytes(wheelFrames) + bytes(propFrames) + bytes(cutFlags) + bytes(events);
}

std::int64_t ZELK_ReplayBuffer::BeginFrame() {
    const std::int64_t frame = nextFrame++;
    // Raised before the rows are touched, because Row asserts that the frame is held.
    count = std::min(count + 1, capacity);

    // The row may still hold a frame from one round earlier.
    for (int slot = 0; slot < maxVehicles; ++slot) Vehicle(frame, slot).flags = ZELK_ReplayVehicleFlags::None;
    for (int prop = 0; prop < maxProps; ++prop) Prop(frame, prop).present = false;

    const bool cut = pendingCutFrame >= 0 && frame >= pendingCutFrame;
    cutFlags[Row(frame)] = cut;
    if (cut) pendingCutFrame = -1;

    while (eventCount > 0 && EventAt(0).frame < OldestFrame()) DropOldestEvent();
    return frame;
}

ZELK_ReplayPropFrame ZELK_ReplayBuffer::PropBetween(std::int64_t frame, float blend, int prop, std::int64_t first,
                                                    std::int64_t last) const {
    const auto recorded = [&](std::int64_t f) { return f >= first && f <= last && Contains(f) && Prop(f, prop).present; };
    // Ends after one step, since the frame is then first itself.
    if (frame < first) return PropBetween(first, 0, prop, first, last);
    if (!recorded(frame)) return {};
    // Without a recorded next frame the prop stands still instead of blending.
    return blend > 0 && recorded(frame + 1) ? Prop(frame, prop).Toward(Prop(frame + 1, prop), blend) : Prop(frame, prop);
}

void ZELK_ReplayBuffer::MarkCut(std::int64_t frame) {
    // Of several cuts to come, the earliest is kept.
    if (Contains(frame)) cutFlags[Row(frame)] = true;
    else if (frame >= nextFrame && (pendingCutFrame < 0 || frame < pendingCutFrame)) pendingCutFrame = frame;
}

std::int64_t ZELK_ReplayBuffer::LastCut(std::int64_t from, std::int64_t to) const {
    // Runs backwards, so the latest cut after from is found first.
    for (std::int64_t frame = to; frame > from; --frame)
        if (IsCut(frame)) return frame;
    return from;
}

void ZELK_ReplayBuffer::AddEvent(const ZELK_ReplayEvent& event) {
    if (eventCount == MaxEvents()) DropOldestEvent();
    // With room for 4, head 3 and 2 held, the new one goes to (3 + 2) % 4 = 1.
    events[(eventHead + eventCount++) % events.size()] = event;
}

void ZELK_ReplayBuffer::DropOldestEvent() {
    eventHead = (eventHead + 1) % MaxEvents();
    --eventCount;
}

void ZELK_ReplayBuffer::Clear() {
    count = eventHead = eventCount = 0;
    pendingCutFrame = nextFrame;
}

void ZELK_ReplayBuffer::TruncateAfter(std::int64_t frame) {
    if (count == 0 || frame >= NewestFrame()) return;
    if (frame < OldestFrame()) return Clear();

    pendingCutFrame = IsCut(frame + 1) ? frame + 1 : -1;  // the frame comes again
    // Cutting after 6 with 9 the newest drops 3 rows, and 7 comes next.
    count -= static_cast<int>(NewestFrame() - frame);
    nextFrame = frame + 1;
    while (eventCount > 0 && EventAt(eventCount - 1).frame > frame) --eventCount;
}
