/*
 * Picks the vehicles and loose bodies to record, copies their state into the ring buffer frame by
 * frame, and trims its own notes when frames are discarded. RefreshParticipants ranks the vehicles
 * by distance and fills the slots; RefreshProps then searches around those slots, so it needs them
 * up to date. For a frame, SampleEarly must run first: it writes the pose and sets Present, and
 * SampleLate adds inputs, drivetrain and lamps to rows marked so. A slot or prop number is the
 * common index of the participant, its state entry and its place in the buffer.
 */
#include "replay/ZELK_ReplayCapture.h"

#include <algorithm>

#include "camera/ZELK_Camera.h"
#include "damage/ZELK_DetachablePart.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/physics/RigidBody.h"
#include "replay/ZELK_ReplayDirector.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/drivetrain/ZELK_Engine.h"
#include "vehicle/drivetrain/ZELK_Gearbox.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;

namespace {

using Flags = ZELK_ReplayVehicleFlags;

// An inactive vehicle, or one without a rigid body, is not ranked and so loses its slot when the
// slots are next assigned. SampleEarly relies on this test before it dereferences Rigid().
bool IsRecordable(ZELK_CarController* car) { return car && car->ActiveAndEnabled() && car->Rigid(); }

// A part that is still fitted carries the component too, so its presence alone does not mark a
// loose part.
bool IsBrokenPart(const RigidBody& body) {
    const auto* const part = body.Host().Get<ZELK_DetachablePart>();
    return part && part->Broken();
}

}

// The four lists get their size here and keep it, so slot and prop numbers stay valid indices for
// the life of the object.
ZELK_ReplayCapture::ZELK_ReplayCapture(ZELK_ReplayDirector& director, ZELK_ReplayBuffer& buffer)
    : director(director),
      buffer(buffer),
      slots(buffer.MaxVehicles()),
      slotStates(slots.size()),
      props(buffer.MaxProps()),
      propStates(props.size()) {
    ZELK_Events::OnZELKCollisionEnter.Add(*this, &ZELK_ReplayCapture::OnCollision);
    ZELK_Damage::BeforeRepair.Add(*this, &ZELK_ReplayCapture::OnRepair);
    ZELK_Events::OnZELKPartDetached.Add(*this, &ZELK_ReplayCapture::OnPartDetached);
}

// The removals mirror the constructor's Add calls; until they have run, impacts, repairs and lost
// parts still reach this object.
void ZELK_ReplayCapture::Dispose() {
    ZELK_Events::OnZELKCollisionEnter.Remove(*this, &ZELK_ReplayCapture::OnCollision);
    ZELK_Damage::BeforeRepair.Remove(*this, &ZELK_ReplayCapture::OnRepair);
    ZELK_Events::OnZELKPartDetached.Remove(*this, &ZELK_ReplayCapture::OnPartDetached);
    snapshots.clear();
}

// Vehicles

// The nearest vehicles, kept in order by insertion sort. Of equally near ones, the earlier stays ahead.
class ZELK_ReplayCapture::Ranking {
public:
    int Count() const { return count; }
    ZELK_CarController& At(int rank) const { return *entries[rank].car; }

    int RankOf(const ZELK_CarController* car) const {  // Count(): it has none
        int rank = 0;
        while (rank < count && entries[rank].car != car) ++rank;
        return rank;
    }

    void Insert(ZELK_CarController& car, float distance) {
        // The player is inserted first and met again in allVehicles; the duplicate is dropped
        // here. A full ranking takes a newcomer just when it is strictly nearer than the last
        // entry. The count is tested first, because the last array element is unset until the
        // ranking is full.
        if (RankOf(&car) < count || (count == CANDIDATE_CAPACITY && !(distance < entries.back().distance))) return;
        count = std::min(count + 1, CANDIDATE_CAPACITY);
        // A full ranking overwrites its last entry; otherwise the list has just grown by one. With
        // distances 4, 9, 25 and a new 9, the 25 moves back, the equal 9 stays, and the newcomer
        // lands at rank 2.
        int rank = count - 1;
        for (; rank > 0 && entries[rank - 1].distance > distance; --rank) entries[rank] = entries[rank - 1];
        entries[rank] = {&car, distance};
    }

private:
    struct Entry {
        ZELK_CarController* car;
        float distance;
    };
    std::array<Entry, CANDIDATE_CAPACITY> entries;
    int count = 0;
};

void ZELK_ReplayCapture::RefreshParticipants() {
    const ZELK_SceneManager* const scene = director.CachedSceneManager();
    // Without a player or a camera there is no centre to measure from, and the slots stay as they
    // are.
    if (!scene || (!scene->activePlayerVehicle && !scene->activePlayerCamera)) return;
    ZELK_CarController* const player = scene->activePlayerVehicle.get();
    const Vector3 center = (player ? player->Host() : scene->activePlayerCamera->Host()).Position();

    Ranking ranking;
    // Distance 0 and the first turn give the player rank 0, even if another vehicle stands at the
    // same point.
    if (IsRecordable(player)) ranking.Insert(*player, 0);
    for (const Ref<ZELK_CarController>& car : scene->allVehicles)
        if (IsRecordable(car.get())) ranking.Insert(*car, SquaredDistance(car->Host().Position(), center));

    // Hysteresis: a vehicle joins among the nearest, and leaves only some ranks further out.
    const int slotCount = buffer.MaxVehicles();
    // With 8 slots and 20 ranked vehicles, kept is 12: rank 11 keeps its slot, rank 12 loses it.
    // With 5 ranked, kept is 5, which is also what RankOf returns for a vehicle without a rank, so
    // its slot is freed too.
    const int kept = std::min(ranking.Count(), slotCount + KEEP_RANK_MARGIN);
    for (int slot = 0; slot < slotCount; ++slot)
        if (ranking.RankOf(slots[slot].get()) >= kept) SetSlot(slot, nullptr, -1);

    // The vehicles kept by the margin can hold all slots, so room for the player must be made
    // before the loop below looks for free ones.
    if (IsRecordable(player)) MakeRoomFor(*player, ranking);
    // Goes by rank, so that the nearest get the free slots first. A vehicle that keeps its slot by
    // the margin can make a nearer one wait.
    for (int rank = 0; rank < std::min(ranking.Count(), slotCount) && FreeSlot() >= 0; ++rank)
        if (SlotOf(&ranking.At(rank)) < 0) SetSlot(FreeSlot(), &ranking.At(rank), buffer.NextFrame());
}

// Empties the slot whose vehicle ranks furthest back. The margin has been applied by then, so the
// vehicles still in slots have a rank to compare.
void ZELK_ReplayCapture::MakeRoomFor(const ZELK_CarController& player, const Ranking& ranking) {
    if (SlotOf(&player) >= 0 || FreeSlot() >= 0) return;
    const auto worst = std::ranges::max_element(slots, {}, [&](const Ref<ZELK_CarController>& car) { return ranking.RankOf(car.get()); });
    SetSlot(static_cast<int>(worst - slots.begin()), nullptr, -1);
}

int ZELK_ReplayCapture::SlotOf(const ZELK_CarController* car) const {
    // Free slots hold null, so a search for null would find one; the test of car turns that into
    // -1.
    const auto found = std::find(slots.begin(), slots.end(), car);
    return car && found != slots.end() ? static_cast<int>(found - slots.begin()) : -1;
}

int ZELK_ReplayCapture::FreeSlot() const {
    const auto found = std::find(slots.begin(), slots.end(), nullptr);
    return found != slots.end() ? static_cast<int>(found - slots.begin()) : -1;
}

// Replaces the whole state, so that a new vehicle does not inherit the last position, repair or
// dent of the one before it, and its first sample is not taken for a teleport.
void ZELK_ReplayCapture::SetSlot(int slot, ZELK_CarController* car, std::int64_t firstFrame) {
    slots[slot] = car;
    slotStates[slot] = {.firstFrame = car ? firstFrame : -1};
}

void ZELK_ReplayCapture::OverrideSlots(std::span<const Ref<ZELK_CarController>> cars) {
    // Vehicles beyond the last slot are ignored, and slots beyond the last vehicle are emptied.
    // Their recording counts from the oldest frame, as they stand for frames that are already in
    // the buffer.
    for (int slot = 0; slot < buffer.MaxVehicles(); ++slot)
        SetSlot(slot, slot < std::ssize(cars) ? cars[slot].get() : nullptr, buffer.OldestFrame());
}

// Props

// Around the middle of the way until the next search: a fast vehicle would reach what it hits before that is recorded.
void ZELK_ReplayCapture::RefreshProps() {
    // Entries are freed first, so that the search below has room for new bodies.
    for (int prop = 0; prop < buffer.MaxProps(); ++prop)
        if (!KeepsProp(prop)) SetProp(prop, nullptr, -1);
    for (const Ref<ZELK_CarController>& car : slots) {
        if (!IsRecordable(car.get())) continue;
        // If the next search were 0.5 s away, a vehicle at 40 m/s would cover 20 m until then, and
        // the sphere would be centred 10 m ahead of it.
        const Vector3 way = car->Rigid()->Velocity() * ZELK_ReplayDirector::REFRESH_INTERVAL;
        if (!AddPropsAround(car->Host().Position() + way / 2.0f)) return;
    }
}

// A prop that all vehicles have left stays as long as the buffer still shows them near it.
bool ZELK_ReplayCapture::KeepsProp(int prop) {
    const RigidBody* const body = props[prop].get();
    PropState& state = propStates[prop];
    // A part that is no longer broken stops being a prop. isPart keeps this test away from
    // ordinary bodies, for which IsBrokenPart is false anyway.
    if (!body || !body->Host().ActiveInTree() || (state.isPart && !IsBrokenPart(*body))) return false;

    // Twice the search radius, so that a prop near the edge is not dropped and found again from
    // one refresh to the next.
    const float range = 2 * director.propRadius;
    const bool near = std::ranges::any_of(slots, [&](const Ref<ZELK_CarController>& car) {
        return car && car->ActiveAndEnabled() && SquaredDistance(car->Host().Position(), body->Position()) <= range * range;
    });
    // The mark is set once, on leaving, and cleared on return. A prop left at frame 5000 is kept
    // while the oldest frame is at most 5000, and goes when that is 5001.
    if (near) state.outOfRangeSince = -1;
    else if (state.outOfRangeSince < 0) state.outOfRangeSince = buffer.NextFrame();
    return near || state.outOfRangeSince >= buffer.OldestFrame();
}

bool ZELK_ReplayCapture::AddPropsAround(Vector3 place) {
    auto free = std::find(props.begin(), props.end(), nullptr);
    if (free == props.end()) return false;

    std::array<Collider*, OVERLAP_CAPACITY> found;
    // The call returns how many entries it filled; the rest of the array is uninitialised, hence
    // first().
    for (const Collider* collider : std::span(found).first(Physics::OverlapSphere(place, director.propRadius, kAllLayers, found))) {
        RigidBody* const body = collider->Body();
        // A body with several colliders turns up several times; once it has been added it is in
        // props and is skipped.
        if (!body || body->kinematic || std::find(props.begin(), props.end(), body) != props.end()) continue;
        const bool isPart = IsBrokenPart(*body);
        // Bodies below a vehicle in the tree belong to it. A broken part is taken even if it still
        // hangs there.
        if (!isPart && body->Host().FindAbove<ZELK_CarController>()) continue;

        const int prop = static_cast<int>(free - props.begin());
        SetProp(prop, body, buffer.NextFrame());
        // Must follow SetProp, which resets the flag.
        propStates[prop].isPart = isPart;
        // Nothing is freed during the search, so the next free entry can only lie further on.
        free = std::find(free, props.end(), nullptr);
        if (free == props.end()) return false;
    }
    return true;
}

void ZELK_ReplayCapture::SetProp(int prop, RigidBody* body, std::int64_t firstFrame) {
    props[prop] = body;
    propStates[prop] = {.firstFrame = body ? firstFrame : -1};
}

void ZELK_ReplayCapture::OverrideProps(std::span<const Ref<RigidBody>> bodies) {
    for (int prop = 0; prop < buffer.MaxProps(); ++prop)
        SetProp(prop, prop < std::ssize(bodies) ? bodies[prop].get() : nullptr, buffer.OldestFrame());
}

// Sampling

void ZELK_ReplayCapture::SampleEarly(std::int64_t frame) {
    // Allocated with the first sampled frame, so a capture that samples none holds none. The cast
    // comes before the product, which would otherwise be computed in int.
    if (moduleStates.empty()) moduleStates.resize(static_cast<std::size_t>(buffer.CapacityFrames()) * buffer.MaxVehicles());
    for (int slot = 0; slot < buffer.MaxVehicles(); ++slot) {
        ZELK_CarController* const car = slots[slot].get();
        if (!IsRecordable(car)) continue;

        const RigidBody& body = *car->Rigid();
        ZELK_ReplayVehicleFrame& row = buffer.Vehicle(frame, slot);
        row.position = body.Position();
        row.rotation = body.Rotation();
        row.velocity = body.Velocity();
        row.angularVelocity = body.AngularVelocity();
        row.flags = Flags::Present;

        SlotState& state = slotStates[slot];
        // A jump of more than 20 m between two samples keeps the slot but restarts its unbroken
        // recording at this frame. The first sample of a vehicle has nothing to be compared with.
        if (state.hasLastPosition && SquaredDistance(row.position, state.lastPosition) > TELEPORT_DISTANCE_SQR) state.firstFrame = frame;
        state.lastPosition = row.position;
        state.hasLastPosition = true;

        SampleWheels(frame, slot, *car);
        ModuleState(frame, slot) = ZELK_ReplayModuleState::Of(*car);
        // After an impact at frame 100 this takes growing snapshots at 101, 103 and 107; another
        // impact at 102 moves the rest to 103, 105 and 109. The initial lastDent of -8 gives a
        // difference of 8 at frame 0, so a vehicle without an impact gets none.
        if (std::ranges::count(kGrowthFrames, frame - state.lastDent)) TakeSnapshot(*car, frame, true);
    }
    // Notes the first frame in which a lost part is found switched off. A refitted part is passed
    // over, as its loss has ended.
    for (LostPart& lost : lostParts)
        if (lost.vanished < 0 && lost.refitted < 0 && lost.part && !lost.part->Host().Active()) lost.vanished = frame;
    SampleProps(frame);
}

void ZELK_ReplayCapture::SampleWheels(std::int64_t frame, int slot, ZELK_CarController& car) {
    const std::vector<Ref<ZELK_WheelCollider>>& wheels = car.AllWheelColliders();
    const int count = std::min(static_cast<int>(wheels.size()), buffer.MaxWheelsPerVehicle());
    for (int w = 0; w < count; ++w) {
        ZELK_ReplayWheelFrame& row = buffer.Wheel(frame, slot, w);
        // Cleared before the tests below, so that an empty wheel place or a wheel in the air does
        // not show the slip of an older frame.
        row = {};
        const ZELK_WheelCollider* const wheel = wheels[w].get();
        if (!wheel) continue;
        row.rpm = wheel->Rpm();
        row.temperature = wheel->totalWheelTemp;
        if (wheel->isSkidding) row.flags |= ZELK_ReplayWheelFrame::FlagSkidding;
        if (!wheel->isGrounded) continue;
        row.flags |= ZELK_ReplayWheelFrame::FlagGrounded;
        row.forwardSlip = wheel->wheelHit.forwardSlip;
        row.sidewaysSlip = wheel->wheelHit.sidewaysSlip;
    }
}

// An empty entry leaves its row untouched, while a body that is switched off is still written,
// marked as not present.
void ZELK_ReplayCapture::SampleProps(std::int64_t frame) {
    for (int prop = 0; prop < buffer.MaxProps(); ++prop)
        if (const RigidBody* const body = props[prop].get())
            buffer.Prop(frame, prop) = {body->Position(), body->Rotation(), body->Host().ActiveInTree()};
}

void ZELK_ReplayCapture::SampleLate(std::int64_t frame) {
    for (int slot = 0; slot < buffer.MaxVehicles(); ++slot) {
        ZELK_CarController* const car = slots[slot].get();
        ZELK_ReplayVehicleFrame& row = buffer.Vehicle(frame, slot);
        if (!car || !row.Present()) continue;

        row.throttleP = car->throttleInput_P;
        row.brakeP = car->brakeInput_P;
        row.steerP = car->steerInput_P;
        row.handbrakeP = car->handbrakeInput_P;
        row.clutchP = car->clutchInput_P;
        row.nosP = car->nosInput_P;
        row.throttleV = car->throttleInput_V;
        row.brakeV = car->brakeInput_V;
        row.steerV = car->steerInput_V;
        row.handbrakeV = car->handbrakeInput_V;
        row.clutchV = car->clutchInput_V;
        row.gearInputV = car->gearInput_V;
        row.fuelV = car->fuelInput_V;
        row.nosV = car->nosInput_V;

        const ZELK_Gearbox* const gearbox = car->Gearbox();
        row.gear = static_cast<std::int8_t>(car->currentGear);
        row.gearState = gearbox ? static_cast<std::uint8_t>(gearbox->currentGearState.gearState) : 0;

        row.flags = Flags::Present;
        // A vehicle without an engine keeps these zeros.
        row.engineRPM = row.turboPsi = 0;
        if (const ZELK_Engine* const motor = car->Engine()) {
            row.engineRPM = car->engineRPM;  // as the pose, from the beginning of the step
            row.turboPsi = motor->turboChargePsi;
            row.AddIf(motor->engineRunning, Flags::EngineRunning);
            row.AddIf(motor->engineStarting, Flags::EngineStarting);
            row.AddIf(motor->turboBlowOut, Flags::TurboBlowOut);
            row.AddIf(motor->cutFuel, Flags::CutFuel);
            row.AddIf(motor->launchControlActive, Flags::LaunchControl);
        }
        row.AddIf(car->lowBeamLights, Flags::LowBeam);
        row.AddIf(car->highBeamLights, Flags::HighBeam);
        row.AddIf(car->indicatorsLeftLights, Flags::IndicatorL);
        row.AddIf(car->indicatorsRightLights, Flags::IndicatorR);
        row.AddIf(car->indicatorsAllLights, Flags::IndicatorAll);
        row.AddIf(car->canControl, Flags::CanControl);
        row.AddIf(car->externalControl, Flags::ExternalControl);
        row.AddIf(car->shiftingNow, Flags::Shifting);
    }
}

// Takes the notes back to the given frame, which itself stays.
void ZELK_ReplayCapture::TruncateAfter(std::int64_t frame) {
    std::erase_if(snapshots, [&](const SnapshotEntry& entry) { return entry.frame > frame; });
    std::erase_if(lostParts, [&](const LostPart& lost) { return lost.frame > frame; });
    // A loss before the cut survives, but what befell the part after it is undone, so the loss
    // counts as open again.
    for (LostPart& lost : lostParts) {
        if (lost.vanished > frame) lost.vanished = -1;
        if (lost.refitted > frame) lost.refitted = -1;
    }
    // With a cut after 450, an entry that began at 480 now begins at 451, the next frame to be
    // recorded. One from 300 stays, and so does the -1 of a free entry.
    for (PropState& state : propStates) state.firstFrame = std::min(state.firstFrame, frame + 1);
    for (int slot = 0; slot < buffer.MaxVehicles(); ++slot) {
        SlotState& state = slotStates[slot];
        state.firstFrame = std::min(state.firstFrame, frame + 1);
        state.lastRepair = std::min(state.lastRepair, frame);
        // The next sample is compared with the kept row and not with the place where the discarded
        // drive ended; otherwise going on from here could pass for a teleport.
        state.hasLastPosition = buffer.Contains(frame) && buffer.Vehicle(frame, slot).Present();
        if (state.hasLastPosition) state.lastPosition = buffer.Vehicle(frame, slot).position;
    }
}
