/*
 * Notes the live state of the scene before a replay, holds it still meanwhile and puts it back
 * afterwards. Capture fills the records of vehicles, their detachable parts and other loose
 * bodies; the later steps work from these, and Restore empties them at its end. Vehicles with a
 * slot in the capture are participants: they stay movable, with inputs locked and AI off, while
 * the other vehicles and the loose bodies become kinematic. Restore leaves the vehicles and bodies
 * in its Kept argument where the replay shows them, and returns the others. Gear and engine speed
 * stay overridden until TickPendingRelease lets go.
 */
#include "replay/ZELK_ReplayWorldState.h"

#include <algorithm>

#include "damage/ZELK_DetachablePart.h"
#include "damage/softbody/ZELK_DeformationSolver.h"
#include "effects/particles/ZELK_Particles.h"
#include "engine/core/Finally.h"
#include "engine/core/Lifecycle.h"
#include "engine/core/Log.h"
#include "engine/core/World.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Joint.h"
#include "engine/physics/Physics.h"
#include "engine/physics/RigidBody.h"
#include "replay/ZELK_ReplayCapture.h"
#include "replay/ZELK_ReplayDirector.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/ai/ZELK_AI.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/control/ZELK_Input.h"
#include "vehicle/drivetrain/ZELK_Engine.h"
#include "vehicle/trailer/ZELK_TrailerController.h"
#include "wheels/ZELK_WheelCollider.h"
#include "wheels/ZELK_WheelSolver.h"

using namespace engine;

namespace {

// A null reference is never found, even if the list has null entries, so a vehicle that no longer
// exists does not count as kept.
template <class T>
bool Holds(const std::vector<Ref<T>>& list, const Ref<T>& wanted) {
    return wanted && std::find(list.begin(), list.end(), wanted) != list.end();
}

// Takes just the colliders that are active now and can push something. Those that are switched on
// later need another RefreshIsolation.
void GatherColliders(const SceneObject& root, std::vector<Ref<Collider>>& into) {
    root.Each<Collider>([&](Collider& collider) {
        if (collider.ActiveAndEnabled() && !collider.trigger) into.push_back(&collider);
    });
}

}

// The fields must stay in the order of the struct. The velocities are noted before Freeze makes
// bodies kinematic, and the three flags are what the body gets back at the end.
ZELK_ReplayWorldState::BodyRecord ZELK_ReplayWorldState::BodyRecord::Of(RigidBody& body) {
    return {&body,          body.Position(), body.Rotation(),  body.Velocity(), body.AngularVelocity(),
            body.kinematic, body.collides,   body.interpolated};
}

// Moves the scene object alone. Like RestoreBody, it expects the caller to have checked that the
// body still exists.
void ZELK_ReplayWorldState::BodyRecord::RestoreObject() const {
    rigid->Host().SetPosition(position);
    rigid->Host().SetRotation(rotation);
}

// Writes straight into the physics body, with the velocities, so that the noted pose is not
// rounded on its way through the object.
void ZELK_ReplayWorldState::BodyRecord::RestoreBody() const {
    rigid->SetPosition(position);
    rigid->SetRotation(rotation);
    rigid->SetVelocity(velocity);
    rigid->SetAngularVelocity(angularVelocity);
}

// Taking note

void ZELK_ReplayWorldState::Capture(const ZELK_ReplayCapture& capture) {
    vehicles.clear();
    bodies.clear();
    parts.clear();

    // The order of these passes matters. A vehicle in both lists is taken once, since AddVehicle
    // skips bodies that are already noted; parts need the finished vehicles, and loose bodies are
    // whatever neither of the two has claimed.
    if (const ZELK_SceneManager* const scene = director.CachedSceneManager())
        for (const Ref<ZELK_CarController>& car : scene->allVehicles) AddVehicle(car.get(), capture);
    for (const Ref<ZELK_CarController>& car : capture.Slots()) AddVehicle(car.get(), capture);
    for (const VehicleRecord& record : vehicles)
        if (record.participant) AddParts(*record.car);
    World::Each<RigidBody>([this](RigidBody& body) { AddLooseBody(body); });
    captured = true;
}

// Vehicles that take no part are noted too, as they have to be frozen and released; they just get
// no damage snapshot and no parts.
void ZELK_ReplayWorldState::AddVehicle(ZELK_CarController* car, const ZELK_ReplayCapture& capture) {
    if (!car || !car->Rigid() || IsVehicleBody(*car->Rigid())) return;
    VehicleRecord& record = vehicles.emplace_back();
    record.car = car;
    record.body = BodyRecord::Of(*car->Rigid());
    record.participant = capture.SlotOf(car) >= 0;
    record.canControl = car->CanControlWhenFree();
    record.externalControl = car->externalControl;
    record.contactGate = car->replaySuppressLiveContacts;
    // The last value is the number of debris pieces that the wheel has now. RemoveNewDebris later
    // cuts the list back to it.
    for (const Ref<ZELK_WheelCollider>& wheel : car->AllWheelColliders())
        if (wheel) record.wheels.push_back({wheel, wheel->drawSkid, wheel->IsLive(), wheel->PruneDetachedDebris()});

    if (const ZELK_Damage* const damage = car->Damage()) {
        record.damageFilter = damage->damageFilter;
        record.repaired = damage->repaired;
        // A repair that waits and one that runs are noted as the same thing, because
        // RestoreLiveVehicleState can only start it again.
        record.repairing = damage->repairNow || damage->repairPending;
        // Transient vehicles go without a snapshot. Restore then leaves their damage alone, and
        // LiveDamage returns null for them.
        if (record.participant && !Holds(transientVehicles, record.car)) record.damageSnapshot = ZELK_DamageData::CaptureSnapshot(car);
    }
    if (const ZELK_Input* const input = car->Inputs())
        *record.inputs = {input->throttleInput,  input->brakeInput,  input->steerInput,
                          input->handbrakeInput, input->clutchInput, input->nosInput};
    record.modules = ZELK_ReplayModuleState::Of(*car);
    record.gearOverride = car->Gearbox() && car->Gearbox()->overrideGear;
    record.rpmOverride = car->Engine() && car->Engine()->overrideEngineRPM;
    NoteAddons(record, *car);
}

void ZELK_ReplayWorldState::NoteAddons(VehicleRecord& record, ZELK_CarController& car) {
    // Found even while inactive. Without an AI or a level-of-detail component the reference stays
    // null, and the later steps skip it.
    if ((record.ai = car.Host().FindBelow<ZELK_AI>(Inactive::Include))) {
        record.aiEnabled = record.ai->Enabled();
        record.aiStop = record.ai->stopNow;
        record.aiScriptReverse = record.ai->ScriptReverse();
        record.aiWaypointIndex = record.ai->currentWaypointIndex;
    }
    if ((record.lod = car.Host().FindBelow<ZELK_Lod>(Inactive::Include))) {
        record.lodForce = record.lod->forceToFirstLevel;
        record.effects = record.lod->Switches();
    }
}

// A part that broke off no longer hangs below its vehicle, but the damage module still lists it.
void ZELK_ReplayWorldState::AddParts(ZELK_CarController& owner) {
    // The same part can come from the damage module's list and from the hierarchy below, but must
    // have one record only.
    const auto add = [&](ZELK_DetachablePart& part) {
        if (std::ranges::any_of(parts, [&](const PartRecord& record) { return record.part == &part; })) return;
        // A part without a body gets an empty body record. The loops that move parts or set their
        // flags test for that null.
        parts.push_back({&part, &owner, part.Rigid() ? BodyRecord::Of(*part.Rigid()) : BodyRecord(), part.Broken(), part.Host().Active()});
    };
    if (const ZELK_Damage* const damage = owner.Damage())
        for (const Ref<ZELK_DetachablePart>& part : damage->parts)
            if (part) add(*part);
    owner.Host().Each<ZELK_DetachablePart>(add, Inactive::Include);
}

// Bodies that are kinematic already need no freezing, and are left out so that Restore does not
// touch them. Bodies below a participant belong to its playback, whereas those below a vehicle
// that takes no part are noted here and frozen with the rest.
void ZELK_ReplayWorldState::AddLooseBody(RigidBody& body) {
    if (body.kinematic || IsVehicleBody(body) || IsParticipantPart(&body) || IsParticipant(body.Host().FindAbove<ZELK_CarController>()))
        return;
    bodies.push_back(BodyRecord::Of(body));
}

bool ZELK_ReplayWorldState::IsVehicleBody(const RigidBody& body) const {
    return std::ranges::any_of(vehicles, [&](const VehicleRecord& record) { return record.body.rigid == &body; });
}

bool ZELK_ReplayWorldState::IsParticipant(const ZELK_CarController* car) const {
    return car && std::ranges::any_of(vehicles, [&](const VehicleRecord& record) { return record.participant && record.car == car; });
}

bool ZELK_ReplayWorldState::IsParticipantPart(const RigidBody* body) const {
    return body && std::ranges::any_of(parts, [&](const PartRecord& record) { return record.body.rigid == body; });
}

// Lists what Freeze has brought to a stop: vehicles without a slot and loose bodies. Vehicles that
// were kinematic before are left out, since the replay did not stop them.
void ZELK_ReplayWorldState::CopyFrozenBodies(std::vector<Ref<RigidBody>>& into) const {
    into.clear();
    for (const VehicleRecord& record : vehicles)
        if (!record.participant && !record.body.kinematic && record.body.rigid) into.push_back(record.body.rigid);
    for (const BodyRecord& record : bodies)
        if (record.rigid) into.push_back(record.rigid);
}

// AddVehicle reads this list, so it has to be set before Capture to have an effect there.
void ZELK_ReplayWorldState::SetTransientVehicles(std::span<const Ref<ZELK_CarController>> cars) {
    transientVehicles.assign(cars.begin(), cars.end());
}

// Frozen

void ZELK_ReplayWorldState::Freeze(const ZELK_ReplayCapture& capture) {
    // Needs the records of Capture. Vehicles and bodies that have gone since then are skipped.
    for (VehicleRecord& record : vehicles)
        if (record.car) FreezeVehicle(record, *record.car);
    for (const BodyRecord& record : bodies)
        if (record.rigid) record.rigid->kinematic = true;
    for (ZELK_TrailerController* const trailer : TowedTrailers()) ZELK_TrailerController::JointRestrictions::Reset(*trailer->Joint());
    HoldSkidmarksOff();
    ignoredPairs.clear();
    RefreshIsolation(capture);
}

// Their joints are free meanwhile: a frozen trailer would hold its vehicle back.
std::vector<ZELK_TrailerController*> ZELK_ReplayWorldState::TowedTrailers() const {
    std::vector<ZELK_TrailerController*> towed;
    // Searches the noted loose bodies, so a trailer that was kinematic at capture is left as it
    // is. Restore must call this before it clears that list.
    for (const BodyRecord& record : bodies) {
        auto* const trailer = record.rigid ? record.rigid->Host().Get<ZELK_TrailerController>() : nullptr;
        if (trailer && trailer->Joint() && trailer->Joint()->Connected()) towed.push_back(trailer);
    }
    return towed;
}

void ZELK_ReplayWorldState::FreezeVehicle(VehicleRecord& record, ZELK_CarController& car) {
    car.replaySuppressLiveContacts = true;
    // With an empty filter, contacts during the replay add no damage of their own. RestoreSwitches
    // puts the noted filter back.
    if (ZELK_Damage* const damage = car.Damage()) damage->damageFilter = 0;
    // A participant must not become kinematic, as playback moves it by pose and velocity. The
    // others stop here, and since their inputs are never locked, HandBackInputs passes them over.
    if (!record.participant) {
        record.body.rigid->kinematic = true;
        return;
    }
    if (record.ai) record.ai->SetEnabled(false);
    if (record.lod) record.lod->forceToFirstLevel = true;
    if (ZELK_Input* const input = car.Inputs()) {
        input->BeginReplayLock();
        record.locked = true;
    }
}

// Only for participants, whose wheels go on turning in the replay. RestoreSwitches gives each
// wheel its own setting back.
void ZELK_ReplayWorldState::HoldSkidmarksOff() {
    for (const VehicleRecord& record : vehicles)
        for (const WheelRecord& noted : record.wheels)
            if (record.participant && noted.wheel) noted.wheel->drawSkid = false;
}

// Keeps participants from pushing each other or the props, since all of them follow recorded
// poses. It can be called again when colliders have changed: pairs that are already ignored are
// passed over, so none is listed twice.
void ZELK_ReplayWorldState::RefreshIsolation(const ZELK_ReplayCapture& capture) {
    if (!captured) return;
    std::vector<Colliders> groups;
    for (const VehicleRecord& record : vehicles) {
        if (!record.participant || !record.car) continue;
        Colliders& group = groups.emplace_back();
        GatherColliders(record.car->Host(), group);
        // Parts that have left the hierarchy of their vehicle still belong to its group. Those
        // inside it came with the vehicle's own colliders, and would be gathered twice.
        for (const PartRecord& noted : parts)
            if (noted.part && noted.owner == record.car && !noted.part->Host().Inside(record.car->Host()))
                GatherColliders(noted.part->Host(), group);
    }
    // A part of a participant may be a prop as well. It stays in its vehicle's group alone, or it
    // would be set to ignore its own vehicle.
    Colliders props;
    for (const Ref<RigidBody>& body : capture.Props())
        if (body && !IsParticipantPart(body.get())) GatherColliders(body->Host(), props);

    // Each two groups meet once: of three vehicles, 0 with 1 and 2, then 1 with 2. Props are
    // paired with every vehicle but not with each other.
    for (std::size_t i = 0; i < groups.size(); ++i) {
        for (std::size_t j = i + 1; j < groups.size(); ++j) IgnorePairs(groups[i], groups[j]);
        IgnorePairs(groups[i], props);
    }
}

void ZELK_ReplayWorldState::IgnorePairs(const Colliders& a, const Colliders& b) {
    for (const Ref<Collider>& x : a) {
        for (const Ref<Collider>& y : b) {
            // A pair that was ignored before the replay is not put on the list, so EndIsolation
            // will not make it collide.
            if (x == y || Physics::Ignored(*x, *y)) continue;
            Physics::SetIgnored(*x, *y, true);
            ignoredPairs.emplace_back(x, y);
        }
    }
}

// Covers the parts of kept vehicles as well. In Restore it runs after the damage, so that the
// noted flags outlast what repairing and breaking did to them.
void ZELK_ReplayWorldState::RestorePartKinematics() {
    for (const PartRecord& record : parts)
        if (record.body.rigid) record.body.rigid->kinematic = record.body.kinematic;
}

// Null if the vehicle is unknown or has no snapshot. The snapshot belongs to the record, so the
// pointer must not be held beyond the next Capture or Restore.
const ZELK_DamageData::ZELK_DamageSnapshot* ZELK_ReplayWorldState::LiveDamage(const ZELK_CarController* car) const {
    const auto record = std::ranges::find_if(vehicles, [&](const VehicleRecord& noted) { return noted.car == car; });
    return record != vehicles.end() ? record->damageSnapshot.get() : nullptr;
}

void ZELK_ReplayWorldState::InstantRepair(ZELK_CarController& car) {
    ZELK_Damage* const damage = car.Damage();
    if (!damage) return;

    // Panels that spring back would leave the repair unfinished, and a fire burning.
    ZELK_DeformationSolver* const solver = car.DeformationSolver();
    const bool wasInstant = solver && std::exchange(solver->instantRepair, true);
    // Runs on every way out, so that a listener that throws leaves neither the request for a
    // repair nor the instant mode switched on.
    const Finally handBack{[&] {
        damage->repairNow = false;
        if (solver) solver->instantRepair = wasInstant;
    }};
    damage->repairNow = true;
    damage->CheckRepairRaw();
    if (solver) solver->SnapToAuthored();
}

bool ZELK_ReplayWorldState::RestoreDamage(ZELK_CarController& car, const ZELK_DamageData::ZELK_DamageSnapshot& snapshot) {
    // The snapshot is laid over a repaired vehicle, so the result does not depend on the damage it
    // had. If the snapshot is then refused, the repair has been done all the same; callers must
    // not take false for an unchanged vehicle.
    InstantRepair(car);
    return ZELK_DamageData::RestoreSnapshot(&car, &snapshot, true);
}

// Back to life

// Repairs call listeners, and one that throws must not keep the rest of the world frozen.
void ZELK_ReplayWorldState::Restore(const Kept& kept) {
    // Without a capture there is nothing to put back, and a second call does nothing.
    if (!captured) return;
    const ZELK_QuietDamage quiet;
    const auto returns = [&](const VehicleRecord& record) { return record.car && !Holds(kept.cars, record.car); };

    EndIsolation();
    // All damage comes first: the repair in it clears repairNow and starts the engine, which
    // RestoreLiveVehicleState then sets as noted. Each vehicle has its own guard, so a failure
    // costs just that step of that vehicle.
    for (const VehicleRecord& record : vehicles)
        if (returns(record) && record.damageSnapshot) CallGuarded([&] { RestoreDamage(*record.car, *record.damageSnapshot); });
    for (const VehicleRecord& record : vehicles)
        if (returns(record)) CallGuarded([&] { RestoreLiveVehicleState(record); });
        else if (record.car) RemoveDebrisOfRefittedWheels(record);
    RestorePartKinematics();

    // Behind the damage, whose repair starts the engine.
    pendingRelease.clear();
    for (VehicleRecord& record : vehicles) {
        if (!record.car) continue;
        HandBackDrivetrain(record);
        HandBackInputs(record, !returns(record));
    }
    releaseStepsRemaining = 1;

    RestoreObjects(kept);
    // The objects have just been moved. Physics has to take over their poses before RestoreBodies
    // writes the exact ones, or these would be overwritten by the rounded ones.
    Physics::Synchronize();
    RestoreBodies(kept);
    // Only now do trailer and vehicle stand where they belong; a joint limited earlier would have
    // pulled at poses that do not fit together. It must also come before the lists are cleared.
    for (ZELK_TrailerController* const trailer : TowedTrailers()) trailer->jointRestrictions.Set(*trailer->Joint());

    vehicles.clear();
    bodies.clear();
    parts.clear();
    captured = false;
}

// A gear change that the replay has cut off is finished with the release. The next recording begins one step earlier, and must know
// of it.
void ZELK_ReplayWorldState::HandBackDrivetrain(VehicleRecord& record) {
    // Holds the gear and the engine speed that the vehicle has at this moment: the noted ones if
    // it went back, else those of the frame shown. So it must follow RestoreLiveVehicleState.
    ZELK_CarController& car = *record.car;
    pendingRelease.push_back({record.car, record.gearOverride, record.rpmOverride});
    if (ZELK_Gearbox* const gearbox = car.Gearbox()) {
        // Read before the override and written back after it, so that the override cannot end the
        // shift unnoticed. ReleaseOverrides finishes it.
        const bool midShift = gearbox->shiftingNow;
        gearbox->OverrideGear(gearbox->currentGear, gearbox->gearInput, gearbox->currentGearState.gearState);
        pendingRelease.back().midShift = gearbox->shiftingNow = midShift;
    }
    if (ZELK_Engine* const motor = car.Engine()) {
        motor->replayCutFuel = false;
        motor->OverrideRPM(motor->engineRPM);
    }
    car.replaySuppressLiveContacts = record.contactGate;
}

// The vehicle's own inputs count from the next frame on. In the steps until then it gets those of the moment from which it drives on.
void ZELK_ReplayWorldState::HandBackInputs(VehicleRecord& record, bool kept) {
    // Taking the lock mark away lets this happen once, and only for inputs that FreezeVehicle has
    // locked.
    ZELK_Input* const input = record.car->Inputs();
    if (!input || !std::exchange(record.locked, false)) return;
    // A kept vehicle drives on with the inputs that the replay gave it last; one that went back
    // gets those noted at capture.
    if (!kept) input->SetReplayInputs(record.inputs);
    input->EndReplayLock();
    if (!input->inputs) input->ResetInputs();  // nobody would ever release them
}

// Undoes exactly what IgnorePairs did. Pairs in which a collider no longer exists are dropped.
void ZELK_ReplayWorldState::EndIsolation() {
    for (const auto& [a, b] : ignoredPairs)
        if (a && b) Physics::SetIgnored(*a, *b, false);
    ignoredPairs.clear();
}

// New pieces are at the end of the list. With 2 noted and 5 there now, the last 3 are destroyed;
// with 2 or fewer nothing happens.
void ZELK_ReplayWorldState::RemoveNewDebris(const WheelRecord& noted) {
    for (auto& debris = noted.wheel->detachedDebris; std::ssize(debris) > noted.debris; debris.pop_back()) World::Destroy(debris.back());
}

// Live driving goes on from before they were lost.
void ZELK_ReplayWorldState::RemoveDebrisOfRefittedWheels(const VehicleRecord& record) {
    // Meant for wheels that were off at capture and are on in the frame shown. All their debris
    // goes, even the noted pieces, since the wheel is back on the vehicle.
    for (const WheelRecord& noted : record.wheels)
        if (noted.wheel && !noted.live && noted.wheel->IsLive())
            for (const Ref<SceneObject>& debris : std::exchange(noted.wheel->detachedDebris, {})) World::Destroy(debris);
}

void ZELK_ReplayWorldState::RestoreLiveVehicleState(const VehicleRecord& record) {
    for (const WheelRecord& noted : record.wheels) {
        ZELK_WheelCollider* const wheel = noted.wheel.get();
        if (!wheel) continue;
        RemoveNewDebris(noted);
        // The noted pieces may have been hidden by LayLostPieces while the replay showed the wheel
        // in its place.
        for (const Ref<SceneObject>& debris : wheel->detachedDebris)
            if (debris) debris->SetActive(true);
        if (noted.live && !wheel->IsLive()) wheel->OnRepair();
        else if (!noted.live && wheel->IsLive()) wheel->SetIsLive(false);
    }
    if (ZELK_Damage* const damage = record.car->Damage()) {
        if (record.repaired) damage->repaired = true;
        damage->repairNow = record.repairing;  // it begins anew, with what was left to do
    }
    record.modules.Restore(*record.car);
}

// The broken state must be as it was at capture. If a part was lying on the road then but hangs on
// the vehicle now, its noted pose would tear it off to that place; so it stays where it is.
bool ZELK_ReplayWorldState::GoesBack(const PartRecord& record, const Kept& kept) {
    return record.part && record.body.rigid && record.broken == record.part->Broken() && !Holds(kept.cars, record.owner);
}

// A part that is broken off anew would begin at its place on the vehicle.
void ZELK_ReplayWorldState::LayLostPieces(const ZELK_ReplayCapture& capture, std::int64_t frame) const {
    for (const PartRecord& record : parts) {
        if (!record.part || !record.body.rigid || !record.part->Broken()) continue;
        const ZELK_ReplayCapture::LostPart* const lost = capture.LastLoss(record.part.get(), frame);
        // This part was refitted after the loss, so its pose at capture says nothing about where
        // the piece lay. The pose noted with the loss is used, and the piece is put there at rest.
        if (lost && lost->refitted >= 0) {
            record.body.rigid->SetPosition(lost->position);
            record.body.rigid->SetRotation(lost->rotation);
            record.body.rigid->SetVelocity({});
            record.body.rigid->SetAngularVelocity({});
        } else if (record.broken) {
            // Not refitted since, or lost before any loss was noted: the piece that lay there at
            // capture is the one to be seen.
            record.body.RestoreBody();
        }
        // With a noted loss, HideVanishedParts decides on this instead.
        if (!lost) record.part->Host().SetActive(record.active);
    }
    HideVanishedParts(capture, frame);
    for (const VehicleRecord& record : vehicles)
        for (const WheelRecord& noted : record.wheels) {
            if (!record.participant || !noted.wheel) continue;
            RemoveNewDebris(noted);
            // Debris of a wheel that was off at capture is hidden while the frame shows that wheel
            // on the vehicle, or the wheel would be seen twice.
            for (const Ref<SceneObject>& debris : noted.wheel->detachedDebris)
                if (debris) debris->SetActive(noted.live || !noted.wheel->IsLive());
        }
}

// A part that is broken off anew would be seen for its full time again.
void ZELK_ReplayWorldState::HideVanishedParts(const ZELK_ReplayCapture& capture, std::int64_t frame) const {
    for (const PartRecord& record : parts) {
        if (!record.part || !record.part->Broken()) continue;
        // A piece that vanished at frame 300 is shown in 299 and hidden from 300 on. A negative
        // value means that it did not vanish.
        if (const ZELK_ReplayCapture::LostPart* const lost = capture.LastLoss(record.part.get(), frame))
            record.part->Host().SetActive(lost->vanished < 0 || frame < lost->vanished);
    }
}

void ZELK_ReplayWorldState::RestoreObjects(const Kept& kept) {
    const auto restore = [this](const BodyRecord& record, bool stays) {
        if (!record.rigid) return;
        // These two are given back even to what stays, for they were changed by the replay; only
        // the pose is left alone.
        record.rigid->kinematic = record.kinematic;
        director.ParkInterpolation(record.rigid.get(), record.interpolated);
        if (!stays) record.RestoreObject();
    };
    for (const VehicleRecord& record : vehicles)
        if (record.car) restore(record.body, Holds(kept.cars, record.car));
    for (const BodyRecord& record : bodies) restore(record, Holds(kept.bodies, record.rigid));
    for (const PartRecord& record : parts)
        if (GoesBack(record, kept)) restore(record.body, false);
}

// Once more, and into the bodies: a pose that went through the objects above is no longer exact.
void ZELK_ReplayWorldState::RestoreBodies(const Kept& kept) {
    for (const VehicleRecord& record : vehicles) {
        if (!record.car || !record.body.rigid) continue;
        const bool stays = Holds(kept.cars, record.car);
        if (!stays) record.body.RestoreBody();
        // Must follow the body, as the speed is worked out from its velocity. Kept vehicles need
        // their switches back too.
        RestoreSwitches(record, stays);
    }
    for (const BodyRecord& record : bodies) {
        if (!record.rigid) continue;
        record.rigid->collides = record.collides;
        if (!Holds(kept.bodies, record.rigid)) record.RestoreBody();
    }
    for (const PartRecord& record : parts) {
        if (!GoesBack(record, kept)) continue;
        record.body.RestoreBody();
        record.part->Host().SetActive(record.active);  // else it would be seen once more for its last seconds
    }
    // Last, because the panels are measured against the final poses of their vehicles.
    HangPanelsBack(kept);
}

// Of vehicles that stay as they are shown. Playback has held only the vehicle itself: they are a step ahead, and may move another way.
void ZELK_ReplayWorldState::HangPanelsBack(const Kept& kept) {
    // An anchor is given in the body's own unscaled space, so it is scaled, turned and then moved
    // into the world.
    const auto place = [](const RigidBody& body, Vector3 anchor) {
        return body.Position() + body.Rotation() * (anchor * body.Host().WorldScale());
    };
    for (const PartRecord& record : parts) {
        // Only panels still hanging on a kept vehicle. Those of the others were put back with
        // their noted poses.
        if (!Holds(kept.cars, record.owner) || !record.part || record.part->Broken()) continue;
        const Joint* const hinge = record.part->Joint();
        if (!hinge || !record.body.rigid || !hinge->Connected()) continue;
        RigidBody& panel = *record.body.rigid;
        const RigidBody& vehicle = *hinge->Connected();
        // Shifts the panel by the gap between the two anchors and leaves its rotation alone. If
        // the vehicle's anchor is at x = 2.0 and the panel's at 2.3, the panel moves by -0.3.
        panel.SetPosition(panel.Position() + place(vehicle, hinge->connectedAnchor) - place(panel, hinge->anchor));
        // The speed of that point on the vehicle, with its spin, so that the hinge feels no jerk.
        // It needs the new position from the line above.
        panel.SetVelocity(vehicle.VelocityAt(panel.WorldCenterOfMass()));
        panel.SetAngularVelocity(vehicle.AngularVelocity());
    }
}

void ZELK_ReplayWorldState::RestoreSwitches(const VehicleRecord& record, bool kept) {
    // The speed is signed: rolling backwards at 5 m/s gives -18 km/h.
    ZELK_CarController& car = *record.car;
    // Its AI and its inputs step before it: they would read speed and gear of the moment that the replay showed.
    car.speed = glm::dot(record.body.rigid->Velocity(), record.body.rigid->Rotation() * kForward) * kKphPerMps;
    if (const ZELK_Gearbox* const gearbox = car.Gearbox()) {
        car.shiftingNow = gearbox->shiftingNow;
        car.reversingNow = gearbox->IsInReverseGear();
        car.direction = car.reversingNow ? -1 : 1;
    }
    car.SetCanControl(record.canControl);
    car.externalControl = record.externalControl;
    ZELK_WheelSolver::ResetWheels(&car);
    // From here on contacts can do damage again, so the noted damage has to be in place by now.
    if (ZELK_Damage* const damage = car.Damage()) damage->damageFilter = record.damageFilter;
    for (const WheelRecord& noted : record.wheels) {
        if (!noted.wheel) continue;
        noted.wheel->drawSkid = noted.drawSkid;
        noted.wheel->replaySlipOverride = false;
    }
    if (record.lod) {
        record.lod->forceToFirstLevel = record.lodForce;
        record.lod->RestoreSwitches(record.effects);
    }

    ZELK_AI* const ai = record.ai.get();
    if (!ai) return;
    const ZELK_AIMemory memory = *ai;  // it would begin anew
    ai->SetEnabled(record.aiEnabled);
    // Switching the AI on or off may reset what it remembers, so that share of it is copied out
    // before and written back after.
    static_cast<ZELK_AIMemory&>(*ai) = memory;
    if (!record.aiEnabled) return;
    ai->stopNow = record.aiStop;
    ai->reverseNow = record.aiScriptReverse;
    // A kept vehicle goes on toward the waypoint it has now, as it stays where it is; one that
    // went back needs the waypoint of that place.
    if (!kept) ai->currentWaypointIndex = record.aiWaypointIndex;
}

// Restore sets the count to 1, so the first call only counts down and the second releases. The
// overrides thus hold through one whole call in between.
void ZELK_ReplayWorldState::TickPendingRelease() {
    if (pendingRelease.empty()) return;
    if (releaseStepsRemaining > 0) --releaseStepsRemaining;
    else ReleaseOverrides();
}

void ZELK_ReplayWorldState::ReleaseOverrides() {
    for (const HeldDrivetrain& held : pendingRelease) {
        if (!held.car) continue;
        if (ZELK_Gearbox* const gearbox = held.car->Gearbox()) {
            // The shift is finished while the gear is still held, before the override goes.
            if (held.midShift) gearbox->FinishShift();
            // An override that was on before the replay belongs to someone else and stays on; the
            // same goes for the engine speed below.
            if (!held.gearOverride) gearbox->DisableOverride();
        }
        if (ZELK_Engine* const motor = held.car->Engine()) {
            motor->replayOverrideKeepsInputs = motor->replayCutFuel = false;
            if (!held.rpmOverride) motor->DisableOverride();
        }
    }
    // With an empty list, further ticks return at once.
    pendingRelease.clear();
    releaseStepsRemaining = 0;
}
