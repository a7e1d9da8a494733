#pragma once

// The last stretch of driving: a ring buffer with one row for each recorded physics step, and a second one of impacts.
// Frame numbers grow for ever; a frame lies in the row of its number modulo the capacity. Only the constructor allocates.

#include <cassert>
#include <cstdint>
#include <vector>

#include "replay/ZELK_ReplayFrames.h"

class ZELK_ReplayBuffer {
public:
    // A step that is not positive becomes the length of the physics step.
    ZELK_ReplayBuffer(int capacityFrames, int maxVehicles, int maxWheelsPerVehicle, int maxProps, int maxEvents, float stepSeconds);

    int CapacityFrames() const { return capacity; }
    int MaxVehicles() const { return maxVehicles; }
    int MaxWheelsPerVehicle() const { return maxWheels; }
    int MaxProps() const { return maxProps; }
    int MaxEvents() const { return static_cast<int>(events.size()); }
    float StepSeconds() const { return stepSeconds; }
    float Seconds(std::int64_t frames) const { return stepSeconds * static_cast<float>(frames); }
    std::int64_t ApproximateBytes() const;

    // Rows. Only frames that are held can be asked for.

    int Count() const { return count; }
    std::int64_t NextFrame() const { return nextFrame; }
    std::int64_t NewestFrame() const { return count > 0 ? nextFrame - 1 : -1; }
    std::int64_t OldestFrame() const { return count > 0 ? nextFrame - count : 0; }
    bool Contains(std::int64_t frame) const { return frame >= nextFrame - count && frame < nextFrame; }

    std::int64_t BeginFrame();  // opens the next row, with nothing present in it

    ZELK_ReplayVehicleFrame& Vehicle(std::int64_t frame, int slot) { return vehicleFrames[Cell(frame, slot)]; }
    const ZELK_ReplayVehicleFrame& Vehicle(std::int64_t frame, int slot) const { return vehicleFrames[Cell(frame, slot)]; }
    ZELK_ReplayWheelFrame& Wheel(std::int64_t frame, int slot, int wheel) { return wheelFrames[WheelCell(frame, slot, wheel)]; }
    const ZELK_ReplayWheelFrame& Wheel(std::int64_t frame, int slot, int wheel) const { return wheelFrames[WheelCell(frame, slot, wheel)]; }
    ZELK_ReplayPropFrame& Prop(std::int64_t frame, int prop) { return propFrames[PropCell(frame, prop)]; }
    const ZELK_ReplayPropFrame& Prop(std::int64_t frame, int prop) const { return propFrames[PropCell(frame, prop)]; }

    // A prop at a share of the way from one frame to the next. Only those from first to last count: before them, it stands as in the first.
    ZELK_ReplayPropFrame PropBetween(std::int64_t frame, float blend, int prop, std::int64_t first, std::int64_t last) const;

    // A cut is a frame that does not continue the one before it.

    void MarkCut(std::int64_t frame);  // a held one, or one to come
    bool IsCut(std::int64_t frame) const { return Contains(frame) && cutFlags[Row(frame)]; }
    std::int64_t LastCut(std::int64_t from, std::int64_t to) const;  // from, when there is none behind it

    // Impacts, the oldest first

    int EventCount() const { return eventCount; }
    const ZELK_ReplayEvent& EventAt(int i) const {
        assert(i >= 0 && i < eventCount);
        return events[(eventHead + i) % events.size()];
    }
    void AddEvent(const ZELK_ReplayEvent& event);  // when there is no room, the oldest goes

    void Clear();  // the numbering goes on, with a cut
    void TruncateAfter(std::int64_t frame);

private:
    std::size_t Row(std::int64_t frame) const {
        assert(Contains(frame));
        return static_cast<std::size_t>(frame) % capacity;
    }
    std::size_t Cell(std::int64_t frame, int slot) const {
        assert(slot >= 0 && slot < maxVehicles);
        return Row(frame) * maxVehicles + slot;
    }
    std::size_t WheelCell(std::int64_t frame, int slot, int wheel) const {
        assert(wheel >= 0 && wheel < maxWheels);
        return Cell(frame, slot) * maxWheels + wheel;
    }
    std::size_t PropCell(std::int64_t frame, int prop) const {
        assert(prop >= 0 && prop < maxProps);
        return Row(frame) * maxProps + prop;
    }
    void DropOldestEvent();

    int capacity, maxVehicles, maxWheels, maxProps;
    float stepSeconds;

    std::vector<ZELK_ReplayVehicleFrame> vehicleFrames;  // [row][slot]
    std::vector<ZELK_ReplayWheelFrame> wheelFrames;      // [row][slot][wheel]
    std::vector<ZELK_ReplayPropFrame> propFrames;        // [row][prop]
    std::vector<bool> cutFlags;                          // [row]
    std::vector<ZELK_ReplayEvent> events;

    std::int64_t nextFrame = 0;
    int count = 0;  // rows held
    int eventHead = 0, eventCount = 0;
    std::int64_t pendingCutFrame = -1;  // the first frame to come that is a cut; -1: none
};
