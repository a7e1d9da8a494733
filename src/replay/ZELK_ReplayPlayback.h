#pragma once

// Drives the scene's real vehicles from recorded frames. In each physics step their bodies are pinned to the recorded pose and
// velocity, and their modules get the recorded inputs; so wheels, suspension, sound and smoke come about as they did live.

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "engine/core/Shared.h"
#include "input/ZELK_Inputs.h"
#include "replay/ZELK_ReplayCapture.h"

class ZELK_ReplayPlayback {
public:
    using Snapshot = ZELK_ReplayCapture::Snapshot;

    static constexpr float PARK_DEPTH = 10000;      // m below the scene, for vehicles that are absent in a frame
    static constexpr float TIMELINE_IMPULSE = 500;  // N s; harder impacts are on the timeline even if they did no damage
    static constexpr int MAX_TRIM_PASSES = 4096;
    static constexpr int kGrowingFrames = 15;   // in which the dents of an impact come about
    static constexpr int kSpringingFrames = 6;  // in which those of a repair go

    ZELK_ReplayPlayback(ZELK_ReplayDirector& director, ZELK_ReplayBuffer& buffer, ZELK_ReplayCapture& capture);

    bool rewinding = false;
    bool clipMode = false;  // the buffer holds a saved clip
    float frameScale = 1;   // recorded frames for each physics step

    // By slot: the damage of each vehicle when the clip began. A clip brings no snapshots of its own.
    std::vector<std::shared_ptr<Snapshot>> clipBaseSnapshots;

    // The window: the frames that can be shown

    float PrepareWindow(std::int64_t from, std::int64_t to);  // narrows these to what can be played; its length in seconds
    std::int64_t WindowStart() const { return windowStart; }
    std::int64_t WindowEnd() const { return windowEnd; }
    float WindowSeconds() const { return SecondsAt(windowEnd); }
    float SecondsAt(std::int64_t f) const { return buffer.Seconds(f - windowStart); }  // on the timeline
    static bool SnapshotUsableAsBase(bool exists, std::int64_t created, std::int64_t slotFirst, std::int64_t windowStart,
                                     std::int64_t oldestFrame);

    // Playing

    void Begin(bool atEnd = false);  // else at its start
    void End();
    void EarlyStep();  // before the modules: on to the next frame
    void HoldStep();   // in its place while paused
    void LateStep();   // after the drivetrain: turbo, impacts and props
    void SeekTo(std::int64_t target, bool beforeItsImpacts = false);

    std::int64_t Frame() const { return frame; }
    float CurrentBlend() const { return static_cast<float>(framePos - static_cast<double>(frame)); }  // 0..1 toward the next frame
    double FramePosition() const { return framePos; }

    // Slots and props

    int SlotCount() const { return static_cast<int>(slots.size()); }
    int FocusSlot() const { return focusSlot; }       // the player's, else the first
    ZELK_CarController* SlotVehicle(int slot) const;  // null: none, or no such slot
    bool IsSlotPresent(int slot, std::int64_t f) const;
    ZELK_ReplayPropFrame PropPose(int prop) const { return PropPose(prop, frame, CurrentBlend()); }  // in the frame shown
    void LetGo(const std::vector<engine::Ref<engine::RigidBody>>& shown) const;  // props, as fast as they were in that frame
    int AppliedImpacts(int slot) const { return InRange(slot) ? slots[slot].appliedImpacts : 0; }

    // The impacts on the timeline, the oldest first

    int ImpactCount() const { return static_cast<int>(impactIndex.size()); }
    int ImpactEventIndex(int index) const { return index >= 0 && index < ImpactCount() ? impactIndex[index] : -1; }  // in the buffer
    float ImpactTime(int index) const;                                                                               // s

private:
    struct Slot {
        engine::Ref<ZELK_CarController> car;
        engine::Ref<engine::RigidBody> rigid;
        engine::Shared<ZELK_Inputs> inputs{nullptr};
        std::int64_t first = -1;  // frame at which its unbroken recording begins
        bool parked = false, parkedWasKinematic = false;
        engine::Vector3 lastPosition;     // m, as last shown
        std::int64_t appliedThrough = 0;  // the frame whose damage the vehicle has
        int appliedImpacts = 0;

        explicit operator bool() const { return car && rigid; }
    };

    bool InRange(int slot) const { return slot >= 0 && slot < SlotCount(); }
    std::int64_t SlotStart(int slot) const { return std::max(windowStart, slots[slot].first); }
    int PlayerSlot() const;  // -1: none

    // The window
    void ResolveBaseSnapshots();
    const ZELK_ReplayEvent* FindOrphan() const;  // an impact whose snapshot is gone
    void BuildTimeline();

    // A frame
    bool Advance();  // false: the window ends here
    void Teleport(std::int64_t target);
    void ApplyFrame(float velocitySign);
    void PinBody(int slot, float velocitySign);
    void DriveModules(int slot, bool driveInputs);
    void ShowControls(int slot);
    void RestoreModules(std::int64_t f);
    void OverrideSlips(int slot, bool on);
    void ParkInterpolation(const Slot& slot);
    bool ShowOrPark(int slot);  // true: its vehicle is in this frame
    void Park(int slot);
    void Unpark(Slot& slot);
    ZELK_ReplayPropFrame PropPose(int prop, std::int64_t f, float blend) const;
    void PoseProps();
    void PoseTrailers(double place);
    void ApplyImpacts();

    // Damage
    void SyncDamage(std::int64_t target);
    bool SyncDamage(int slot, std::int64_t target);  // like the next two: true when the vehicle was changed
    bool RestoreDamage(int slot, std::int64_t target);
    bool ResumeRepair(int slot, std::int64_t target);
    std::optional<Snapshot> DamageAt(int slot, std::int64_t f) const;  // none: it was not noted
    void GrowDents();
    bool RebuildClipDamage(int slot, std::int64_t shown, std::int64_t target);
    void ReapplyDamage(int slot, std::int64_t from, std::int64_t to);
    void LetDentsGrow(int slot, std::int64_t frames) const;
    void EnsureClipBase();
    void AbandonClipBase(int slot);

    ZELK_ReplayDirector& director;
    ZELK_ReplayBuffer& buffer;
    ZELK_ReplayCapture& capture;

    std::vector<Slot> slots;
    std::vector<int> impactIndex;
    std::int64_t windowStart = 0, windowEnd = 0;
    int focusSlot = -1;
    bool prepared = false, active = false;

    std::int64_t frame = 0;  // that is shown
    double framePos = 0;     // with its fraction
    bool holdFirst = false;  // the step after a jump shows the frame that was jumped to
    float direction = 0;     // in which the simulation carries the vehicles on from that frame: 1, -1 or 0
    double trailersAt = 0;   // like framePos
    int eventCursor = 0;     // in the buffer: the impacts before it have been played
};
