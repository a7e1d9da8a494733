/*
 * Sets up and measures the scenes that replay checks run in: it drives the probe's vehicle, puts
 * walls, boxes and second vehicles in its way, starts replays and reads recorded frames and events
 * back. The longer waits are coroutines in two layers: an inner one steps physics until its
 * condition holds, and an outer one hands it to the probe's RunSteps with a time limit. Running
 * out of time is therefore a normal outcome, to be read from the result. Changes that must not
 * outlast a check are registered with a ZELK_Undo, and controls are held by a Driver until it is
 * destroyed.
 */
#include "selfcheck/replay/ZELK_ReplayFixtures.h"

#include <algorithm>
#include <cmath>

#include "camera/ZELK_PhotoMode.h"
#include "damage/ZELK_Damage.h"
#include "damage/ZELK_DetachablePart.h"
#include "engine/core/World.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/Cube.h"
#include "engine/physics/MeshCollider.h"
#include "engine/render/Mesh.h"
#include "replay/clip/ZELK_ReplayClip.h"
#include "vehicle/ZELK.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/drivetrain/ZELK_Differential.h"
#include "vehicle/drivetrain/ZELK_Gearbox.h"
#include "vehicle/settings/ZELK_DemoVehicles.h"
#include "vehicle/settings/ZELK_PrototypeContent.h"

using namespace engine;

namespace ZELK_ReplayBench {

namespace {

// TopOf starts from this height, so a vehicle whose colliders are low or missing still gets a
// usable top.
constexpr float kLowestTop = 1.5f;               // m above a vehicle's origin
constexpr Vector3 kBoxSize{0.8f, 0.5f, 0.8f};    // m
constexpr float kBoxMass = 3000;                 // kg
constexpr float kBoxAhead = 1.2f, kBoxFall = 4;  // m
constexpr float kStandingKmh = 1;
constexpr float kSettleTimeout = 8, kSlotTimeout = 8;    // s
constexpr Vector3 kWallSize{14, 4, 1};                   // m
// RunUp's own loop ends at the first; the second is the limit that Drive gives to RunSteps, for a
// game that runs slower than real time.
constexpr float kRunUpSeconds = 10, kRunUpTimeout = 40;  // of game time, of real time

Routine UntilStanding(ZELK_ReplayProbe& probe) {
    while (probe.car->absoluteSpeed() > kStandingKmh) co_await NextPhysicsStep();
}

// Impacts with a negative snapshotId are passed over here, though ImpactsOf keeps them. RunUp
// copies what it needs from the result before its next wait, so the pointer is not held while the
// recording goes on.
const ZELK_ReplayEvent* FirstDamagingImpact(const ZELK_ReplayBuffer& buffer, int slot, std::int64_t fromFrame) {
    for (int i = 0; i < buffer.EventCount(); ++i)
        if (const ZELK_ReplayEvent& event = buffer.EventAt(i); event.slot == slot && event.frame >= fromFrame && event.snapshotId >= 0)
            return &event;
    return nullptr;
}

Routine RunUp(ZELK_ReplayProbe& probe, Driver& driver, std::int64_t fromFrame, WallImpact& impact) {
    const int slot = SlotOf(probe, probe.car);
    co_await ZELK_Probe::WaitSteps(2);
    // Without an impact the loop ends after ten seconds of game time and eventFrame stays -1,
    // which is how the caller learns of it.
    for (const GameTimer timer; !impact.EventFound() && timer.Elapsed() < kRunUpSeconds;) {
        // Read before the step: the step that brings the impact also takes speed away, so a
        // reading after it would be too low for speedAtImpact.
        const float speed = probe.car->absoluteSpeed();
        impact.peakSpeed = std::max(impact.peakSpeed, speed);
        // Full throttle below the target, none from it on: 39 km/h gives 1, 40 km/h gives 0. The
        // vehicle then coasts instead of braking.
        driver.Set({.throttleInput = speed < WallImpact::WALL_TARGET_KMH ? 1.f : 0.f});
        co_await NextPhysicsStep();
        if (const ZELK_ReplayEvent* event = FirstDamagingImpact(*probe.director->Buffer(), slot, fromFrame)) {
            impact.eventFrame = event->frame;
            impact.snapshotId = event->snapshotId;
            impact.snapshotFound = probe.director->Capture()->GetSnapshot(event->snapshotId) != nullptr;
            impact.speedAtImpact = speed;
        }
    }
}

// Both conditions must hold: a slot found after 0.5 s with a minimum of 2 s still steps on to 2 s.
// There is no limit in here; UntilSlotted supplies it.
Routine StepUntilSlotted(ZELK_ReplayProbe& probe, Ref<ZELK_CarController> other, float minimumSeconds) {
    for (const GameTimer timer; SlotOf(probe, other) < 0 || timer.Elapsed() < minimumSeconds;) co_await NextPhysicsStep();
}

// The corners of its own box where it has one, else of its bounds in the world
std::array<Vector3, 8> WorldCorners(const Collider& collider) {
    const auto* box = dynamic_cast<const BoxCollider*>(&collider);
    const auto* shaped = dynamic_cast<const MeshCollider*>(&collider);
    // True where the corners are worked out in the collider's own space. A mesh collider without a
    // mesh has no bounds of its own and falls back to those in the world.
    const bool local = box || (shaped && shaped->mesh);
    const Bounds bounds = local && !box ? shaped->mesh->bounds : collider.WorldBounds();
    const Vector3 center = box ? box->center : bounds.Center(), size = box ? box->size : bounds.Half() * 2.f;
    std::array<Vector3, 8> corners;
    for (int i = 0; i < 8; ++i) {
        // The three low bits of i choose the side on x, y and z. For i = 5, bits 0 and 2 are set,
        // which gives (+0.5, -0.5, +0.5) times the size.
        const Vector3 corner = center + size * Vector3{i & 1 ? 0.5f : -0.5f, i & 2 ? 0.5f : -0.5f, i & 4 ? 0.5f : -0.5f};
        // Bounds in the world are there already; transforming them as well would apply the
        // object's pose twice.
        corners[i] = local ? collider.Host().PointToWorld(corner) : corner;
    }
    return corners;
}

}

Routine StepFor(float gameSeconds) {
    for (const GameTimer timer; timer.Elapsed() < gameSeconds;) co_await NextPhysicsStep();
}

Routine WaitLiveSteps(ZELK_ReplayProbe& probe, Gate gate, int steps) { return WaitReplaySteps(probe, gate, steps, "a live physics step"); }

// The routine keeps the pointer to the text, not a copy, so the text must live until the last step
// has been waited for. A string literal does.
Routine WaitReplaySteps(ZELK_ReplayProbe& probe, Gate gate, int steps, const char* waitingFor) {
    for (int i = 0; i < steps; ++i) co_await probe.WaitForReplayStep(gate, waitingFor);
}

Routine LeadIn(ZELK_ReplayProbe& probe) { return probe.WaitGameSeconds(kPlayableSeconds); }

// Driving

void Driver::Set(const ZELK_Inputs& inputs) {
    *driveInputs = inputs;
    // The assignment above replaces the whole struct, so an input the caller leaves out returns to
    // its default and does not linger from the phase before.
    handle.Set(driveInputs);
}

// Counts the ends that are at or before the given time, so an end belongs to the next phase: 3.9 s
// gives 0, 4 s gives 1, 6.5 s gives 2. From 9 s on it stays at 4. The ends must stay sorted and
// one fewer than the phases.
int Driver::DrivePhase(float seconds) {
    constexpr std::array<float, kPhases - 1> kEnds{4, 6, 7, 9};  // s
    return static_cast<int>(std::ranges::upper_bound(kEnds, seconds) - kEnds.begin());
}

void Driver::SetDrive(float seconds) {
    // One entry for each phase, in the order of DrivePhase's ends. At 6.5 s, for example, entry 2
    // applies: steering fully to one side with the handbrake on.
    static const std::array<ZELK_Inputs, kPhases> kScript{{{.throttleInput = 1},
                                                           {.throttleInput = 1, .steerInput = 1},
                                                           {.steerInput = -1, .handbrakeInput = 1},
                                                           {.brakeInput = 1},
                                                           {.throttleInput = 0.6f, .steerInput = 0.4f}}};
    Set(kScript[DrivePhase(seconds)]);
}

// The driver belongs to the caller, so the brakes stay on after this returns, unlike in HoldFor,
// whose own driver lets go at its end.
Routine Settle(ZELK_ReplayProbe& probe, Driver& driver) {
    driver.SetHold();
    co_await probe.RunSteps(UntilStanding(probe), kSettleTimeout);
}

Routine HoldFor(ZELK_ReplayProbe& probe, float seconds) {
    Driver driver(probe);
    driver.SetHold();
    co_await probe.WaitGameSeconds(seconds);
}

SceneObject& BuildWallAhead(const ZELK_CarController& vehicle, std::string name, Vector3 size, float distance, float lift) {
    // Forward is flattened first, so a vehicle that is pitched on a slope neither tilts the wall
    // nor has it placed higher or lower.
    const Vector3 ahead = NormalizedOrZero(ProjectOntoPlane(vehicle.Host().Forward(), kUp));
    SceneObject& wall = MakeCube(World::Create(std::move(name)));
    wall.SetLocalScale(size);
    // The lift goes to the middle of the wall: at 4 m high and the default lift of 1.5 m, it
    // reaches from 0.5 m below the vehicle's position to 3.5 m above it.
    wall.SetPosition(vehicle.Host().Position() + ahead * distance + kUp * lift);
    wall.SetRotation(Facing(ahead));
    return wall;
}

// The reset keeps only the wall, so that the one from an earlier drive can still be removed below.
// An old eventFrame left in place would make EventFound true and end the run-up before it began.
Routine WallImpact::Drive(ZELK_ReplayProbe& probe, std::int64_t fromFrame, ZELK_Undo& wallOwner) {
    *this = {.wall = wall};
    Driver driver(probe);
    driver.SetHold();
    co_await probe.WaitGameSeconds(1);
    World::Destroy(wall);
    // Built only after the second of braking, because the distance is measured from where the
    // vehicle is now.
    wall = &wallOwner.Own(BuildWallAhead(*probe.car, "ZELK_ReplayProbe_ImpactWall", kWallSize, WALL_DISTANCE));
    co_await probe.RunSteps(RunUp(probe, driver, fromFrame, *this), kRunUpTimeout);
    driver.SetHold();
    co_await probe.WaitGameSeconds(1);
}

// The stop is registered before the start, so it is in place whatever the start returns.
Result PlayClip(ZELK_ReplayProbe& probe, const ZELK_ReplayClip& clip, ZELK_Undo& undo) {
    StopAtRestore(probe.director, undo);
    return probe.director->PlayClip(clip);
}

// Holds references to both arguments, so the vehicle and the count must outlive it. Vehicles are
// told apart by address, and the comparison adds 1 or 0; the count is never reset here.
ImpactCounter::ImpactCounter(const ZELK_CarController& counted, int& count) {
    ZELK_Events::OnZELKCollisionEnter.Add(*this, [&](ZELK_CarController& vehicle, const Collision&) { count += &vehicle == &counted; });
}

Result StartReplay(ZELK_ReplayProbe& probe, ZELK_Undo& undo) {
    StopAtRestore(probe.director, undo);
    return probe.director->StartReplay();
}

void StopAtRestore(Ref<ZELK_ReplayDirector> director, ZELK_Undo& undo) {
    // Keeps a Ref and tests it when the restore runs, as the director may be gone by then.
    undo.Add([director] {
        if (director) director->StopReplay();
    });
}

// The playback converts the frame to seconds, so this is for a director that has one.
void SeekToFrame(ZELK_ReplayDirector& director, std::int64_t frame) { director.Seek(director.Playback()->SecondsAt(frame)); }

int PropIndex(const ZELK_ReplayCapture& capture, const RigidBody* body) {
    const auto props = capture.Props();
    const auto found = std::find(props.begin(), props.end(), body);
    // The test of body comes first, so null gives -1 even if the list holds an empty entry.
    return body && found != props.end() ? static_cast<int>(found - props.begin()) : -1;
}

int SlotOf(const ZELK_ReplayProbe& probe, const Ref<ZELK_CarController>& car) { return probe.director->Capture()->SlotOf(car.get()); }

// The first match wins: two vehicles of the same name get the same index.
int VehicleIndex(const ZELK_ReplayClip& clip, const ZELK_CarController& vehicle) {
    const auto found = std::ranges::find(clip.vehicleNames, NameOf(&vehicle));
    return found == clip.vehicleNames.end() ? -1 : static_cast<int>(found - clip.vehicleNames.begin());
}

std::vector<ZELK_ReplayEvent> ImpactsOf(const ZELK_ReplayBuffer& buffer, int slot, std::int64_t fromFrame) {
    std::vector<ZELK_ReplayEvent> impacts;
    for (int i = 0; i < buffer.EventCount(); ++i)
        if (const ZELK_ReplayEvent& event = buffer.EventAt(i); event.slot == slot && event.frame >= fromFrame) impacts.push_back(event);
    return impacts;
}

Routine RestoreSample::Take(ZELK_ReplayProbe& probe, ZELK_ReplayProbe::Pose expected, float atMost) {
    *this = {};
    ZELK_Undo undo;
    // The hook refers to this object and to the routine's parameters, so it must not outlast the
    // routine. It is set through an undo that is a local here.
    undo.Set(probe, &ZELK_ReplayProbe::stepHook, [&] {
        // Only the first step that finds the vehicle with a body is sampled; later calls leave the
        // values alone.
        if (sampled || !probe.car || !probe.car->Rigid()) return;
        RigidBody& body = *probe.car->Rigid();
        *this = {true, body.Position(), body.Velocity(), body.AngularVelocity(), body.Rotation(), GearOf(*probe.car)};
        // The state has been read by now, and must be, since this overwrites the pose. The body is
        // left at the expected pose afterwards.
        body.SetPosition(expected.position);
        body.SetRotation(expected.rotation);
        apiRoundTrip = {body.Position(), body.Rotation()};
    });
    // On a timeout sampled stays false and the other fields keep their defaults, so check it
    // before comparing anything.
    for (const Timer timer; !sampled && timer.Elapsed() < atMost;) co_await NextFrame();
}

// Objects

SceneObject& Tracked(SceneObject& object, ZELK_Undo& undo) {
    // The object may have been destroyed sooner, so a Ref is kept, and DestroyTracked accepts
    // null.
    undo.Add([kept = Ref(&object)] { DestroyTracked(kept.get()); });
    return object;
}

void DestroyTracked(SceneObject* object) {
    if (!object) return;
    // This is what takes the object out of the game at once; the destruction alone would leave it
    // there until the end of the frame.
    object->SetActive(false);
    World::Destroy(object);
}

ZELK_PhotoMode& FindOrAddPhotoMode(std::string hostName, ZELK_Undo& undo) {
    auto* const photo = World::Find<ZELK_PhotoMode>(Inactive::Include);
    // Only a host created here is tracked. A photo mode that was found stays in the scene after
    // the restore.
    return photo ? *photo : Tracked(World::Create(std::move(hostName)), undo).Add<ZELK_PhotoMode>();
}

// A second vehicle

ZELK_CarController* SecondCarTemplate(const ZELK_ReplayProbe& probe) {
    // Falls back in steps: this demo vehicle, then the first prototype, then the probe's own
    // vehicle.
    ZELK_CarController* const sedan = FindDemoVehicle("Sedan");
    return sedan ? sedan : PrototypeTemplate(probe);
}

ZELK_CarController* SpawnAt(ZELK_ReplayProbe& probe, const ZELK_CarController* model, Vector3 position, ZELK_Undo& undo) {
    ZELK_CarController* const spawned = ZELK::SpawnKWEP(model, position, probe.car->Host().Rotation(), false, false, true);
    if (spawned) Tracked(spawned->Host(), undo);
    return spawned;
}

ZELK_CarController* SpawnBeside(ZELK_ReplayProbe& probe, const ZELK_CarController* model, float metresToTheRight, ZELK_Undo& undo) {
    const SceneObject& player = probe.car->Host();
    // A negative distance puts it on the left. The small lift lets it drop onto its wheels instead
    // of starting in the ground.
    return SpawnAt(probe, model, player.Position() + player.Right() * metresToTheRight + kUp * kSpawnLift, undo);
}

Routine UntilSlotted(ZELK_ReplayProbe& probe, Ref<ZELK_CarController> other, float minimumSeconds) {
    return probe.RunSteps(StepUntilSlotted(probe, other, minimumSeconds), kSlotTimeout);
}

// Vehicles

std::vector<Ref<ZELK_CarController>> AllVehicles() {
    // The caller gets a copy of the list, so it can spawn or destroy vehicles while going through
    // it.
    const auto* manager = World::Find<ZELK_SceneManager>();
    return manager ? manager->allVehicles : std::vector<Ref<ZELK_CarController>>();
}

ZELK_CarController* PlayerVehicle() {
    const auto* manager = World::Find<ZELK_SceneManager>();
    return manager ? manager->activePlayerVehicle.get() : nullptr;
}

ZELK_CarController* PrototypeTemplate(const ZELK_ReplayProbe& probe) {
    const auto content = ZELK_PrototypeContent::Instance();
    return content && !content->vehicles.empty() && content->vehicles.front() ? content->vehicles.front().get() : probe.car.get();
}

ZELK_CarController* FindDemoVehicle(std::string_view name) {
    if (const auto demo = ZELK_DemoVehicles::Instance())
        for (const auto& vehicle : demo->vehicles)
            if (vehicle && NameOf(vehicle.get()) == name) return vehicle.get();
    return nullptr;
}

// The velocities are cleared, or the body would carry its old motion on from the new place. The
// pose goes to both the body and its object, so that readers of either find the same place.
void PlaceBody(RigidBody& body, Vector3 position, Quaternion rotation) {
    body.SetVelocity({});
    body.SetAngularVelocity({});
    body.SetPosition(position);
    body.SetRotation(rotation);
    body.Host().SetPosition(position);
    body.Host().SetRotation(rotation);
}

void PlaceBody(ZELK_CarController& vehicle, Vector3 position, Quaternion rotation) { PlaceBody(*vehicle.Rigid(), position, rotation); }

void PlaceBody(ZELK_CarController& vehicle, const ZELK_ReplayProbe::Pose& pose) { PlaceBody(vehicle, pose.position, pose.rotation); }

ZELK_ReplayProbe::Pose PoseOf(ZELK_CarController& vehicle) { return {vehicle.Rigid()->Position(), vehicle.Rigid()->Rotation()}; }

// Takes in inactive and disabled colliders too, where FirstBodyCollider wants an enabled one.
// Triggers are left out by both.
Colliders GatherBodyColliders(const ZELK_CarController& vehicle) {
    Colliders found;
    const auto gather = [&found](Collider& collider) {
        if (!collider.trigger) found.emplace_back(&collider);
    };
    vehicle.Host().Each<Collider>(gather, Inactive::Include);
    return found;
}

Collider* FirstBodyCollider(const SceneObject& root) {
    Collider* first = nullptr;
    root.Each<Collider>([&first](Collider& collider) {
        if (!first && collider.Enabled() && !collider.trigger) first = &collider;
    });
    return first;
}

float TopOf(const ZELK_CarController& vehicle) {
    // With the origin at 0.4 m the search starts at 1.9 m: a collider that reaches 1.7 m changes
    // nothing, one that reaches 2.1 m raises the result.
    float top = vehicle.Host().Position().y + kLowestTop;
    vehicle.Host().Each<Collider>([&top](const Collider& collider) {
        const Bounds bounds = collider.WorldBounds();
        if (!collider.trigger) top = std::max(top, bounds.Center().y + bounds.Half().y);
    });
    return top;
}

SceneObject& SpawnDropBox(const ZELK_CarController& vehicle, ZELK_Undo& owner) {
    Vector3 position = vehicle.Host().Position() + vehicle.Host().Forward() * kBoxAhead;
    // Replaces the height that came from the forward direction. A top of 1.9 m puts the middle of
    // the box at 5.9 m and its underside at 5.65 m.
    position.y = TopOf(vehicle) + kBoxFall;
    SceneObject& box = owner.Own(MakeCube(World::Create("ZELK_ReplayProbe_DropBox")));
    box.SetLocalScale(kBoxSize);
    box.SetPosition(position);
    box.Add<RigidBody>().mass = kBoxMass;
    return box;
}

ZELK_DetachablePart* FirstDetachablePart(const ZELK_CarController& car) {
    ZELK_DetachablePart* first = nullptr;
    const auto consider = [&first](ZELK_DetachablePart& part) {
        // Inactive parts are searched as well, but a part counts only if it is enabled, marked
        // detachable and has a body on its own object.
        if (!first && part.Enabled() && part.isDetachable && part.Host().Get<RigidBody>()) first = &part;
    };
    car.Host().Each<ZELK_DetachablePart>(consider, Inactive::Include);
    return first;
}

// Measured along the vehicle's own x axis, so its heading does not matter for boxes and meshes:
// corners at -0.9 and 0.8 give 0.9. Other shapes come with bounds aligned to the world, which can
// read too wide on a turned vehicle. References that have gone null are skipped, and with nothing
// to measure the answer is 1.
float HalfWidth(const ZELK_CarController& vehicle, const Colliders& colliders) {
    float widest = 0;
    for (const auto& collider : colliders)
        if (collider)
            for (const Vector3& corner : WorldCorners(*collider))
                widest = std::max(widest, std::abs(vehicle.Host().PointToLocal(corner).x));
    return widest > 0 ? widest : 1;
}

// Without a gearbox the answer is 0, which cannot be told from a current gear of 0.
int GearOf(ZELK_CarController& vehicle) { return vehicle.Gearbox() ? vehicle.Gearbox()->currentGear : 0; }

std::vector<float> CopyZones(ZELK_CarController& vehicle) {
    if (!vehicle.Damage()) return {};
    return {vehicle.Damage()->zoneHealth.begin(), vehicle.Damage()->zoneHealth.end()};
}

std::optional<float> DriftFrom(const ZELK_ReplayBuffer& buffer, std::int64_t frame, int slot, Vector3 position) {
    // The order matters: the slot and the frame are checked before the recording is read with
    // them.
    if (slot < 0 || !buffer.Contains(frame) || !buffer.Vehicle(frame, slot).Present()) return std::nullopt;
    return glm::distance(position, buffer.Vehicle(frame, slot).position) * kCentimetres;
}

// Opposite signs count in full: (0, 0, 0, 1) against (0, 0, 0, -1) gives 2, although both are the
// same rotation.
float ComponentError(Quaternion a, Quaternion b) {
    return std::max({std::abs(a.x - b.x), std::abs(a.y - b.y), std::abs(a.z - b.z), std::abs(a.w - b.w)});
}

// Texts

std::string DescribeDrivetrain(const ZELK_CarController& vehicle) {
    const auto* differential = vehicle.Host().FindBelow<ZELK_Differential>(Inactive::Include);
    return differential ? Join(differential->differentialType, "/", NameOf(differential)) : "unknown";
}

std::string NameOf(const Component* component, const char* absent) { return component ? component->Host().name : absent; }

std::string RefusedStart(const ZELK_ReplayProbe& probe, Result result) {
    return Join("StartReplay=", result, " '", probe.director->LastStartMessage(), "'");
}

std::string Zones(const std::vector<float>& zones) {
    std::string text;
    // The comma goes before each value but the first, so an empty list becomes a bare pair of
    // brackets.
    for (const float health : zones) text += (text.empty() ? "" : ",") + F3(health);
    return "[" + text + "]";
}

std::string V3(Vector3 v) { return Join("(", Exact(v.x), ",", Exact(v.y), ",", Exact(v.z), ")"); }

}
