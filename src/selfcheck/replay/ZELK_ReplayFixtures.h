// What the families of gates arrange their scenes with.
#pragma once

#include <bit>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "engine/core/Log.h"
#include "engine/core/SceneObject.h"
#include "engine/physics/Collider.h"
#include "engine/physics/RigidBody.h"
#include "input/ZELK_Inputs.h"
#include "replay/ZELK_ReplayDirector.h"
#include "replay/ZELK_ReplayPlayback.h"
#include "selfcheck/ZELK_Undo.h"
#include "selfcheck/replay/ZELK_ReplayProbe.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/control/ZELK_Input.h"

class ZELK_DetachablePart;
class ZELK_PhotoMode;

namespace ZELK_ReplayBench {

using namespace ZELK_BenchText;
using Gate = ZELK_ReplayProbe::Gate;
using Timer = ZELK_Probe::Timer;
using Result = ZELK_ReplayStartResult;
using Shot = ZELK_ReplayDirector::ReplayShot;
using Colliders = std::vector<engine::Ref<engine::Collider>>;

constexpr float kCentimetres = 100;       // in a metre
constexpr float kPlayableSeconds = 1.5f;  // of recording after a cut: enough for a replay

struct GameTimer {
    float Elapsed() const { return static_cast<float>(engine::Time::Now() - start); }  // s

    double start = engine::Time::Now();  // s
};

// Owns handlers of events: as a local of a routine, it takes them along however the routine ends.
struct Listener : engine::Object {};

inline bool ReadyToReplay(const ZELK_ReplayProbe& probe) { return probe.director && !ZELK_ReplayDirector::IsActive(); }
inline bool Playing(const ZELK_ReplayDirector& director) { return ZELK_ReplayDirector::IsActive() && !director.IsPaused(); }
engine::Routine StepFor(float gameSeconds);                                    // unbounded: for the probe's RunSteps
engine::Routine WaitLiveSteps(ZELK_ReplayProbe& probe, Gate gate, int steps);  // goes on within the last of them
engine::Routine WaitReplaySteps(ZELK_ReplayProbe& probe, Gate gate, int steps, const char* waitingFor);

inline std::int32_t FloatBits(float value) { return std::bit_cast<std::int32_t>(value); }  // for comparisons bit by bit

engine::Routine LeadIn(ZELK_ReplayProbe& probe);  // the first section of a short run: something to replay gets recorded

// Driving

// Has the controls of the probe's vehicle for as long as it lives. What it sets stays set.
class Driver {
public:
    static constexpr int kPhases = 5;
    static int DrivePhase(float seconds);  // of the script

    explicit Driver(ZELK_ReplayProbe& probe) : handle(probe.car->Inputs()->AcquireControl(&probe)) {}
    Driver(const Driver&) = delete;
    ~Driver() { ReleaseControl(); }

    void Set(const ZELK_Inputs& inputs);
    void SetDrive(float seconds);  // the script: away, a bend, a handbrake turn, a stop, and on again
    void SetHold() { Set({.brakeInput = 1, .handbrakeInput = 1}); }
    void ReleaseControl() { handle.Release(); }

private:
    ZELK_Input::ControlHandle handle;
    engine::Shared<ZELK_Inputs> driveInputs;
};

engine::Routine Settle(ZELK_ReplayProbe& probe, Driver& driver);  // holds the vehicle until it stands
engine::Routine HoldFor(ZELK_ReplayProbe& probe, float seconds);  // of game time; then it gives the controls back

// Across the vehicle's way, its middle that many metres ahead of the vehicle's and above it
engine::SceneObject& BuildWallAhead(const ZELK_CarController& vehicle, std::string name, engine::Vector3 size, float distance,
                                    float lift = 1.5f);

// A drive into a wall that is built ahead, until a damaging impact is recorded
struct WallImpact {
    static constexpr float WALL_DISTANCE = 30;  // m
    static constexpr float WALL_TARGET_KMH = 40;

    engine::Routine Drive(ZELK_ReplayProbe& probe, std::int64_t fromFrame, ZELK_Undo& wallOwner);
    bool EventFound() const { return eventFrame >= 0; }

    std::int64_t eventFrame = -1;
    int snapshotId = -1;
    bool snapshotFound = false;              // the capture holds the damage from before it
    float speedAtImpact = 0, peakSpeed = 0;  // km/h
    engine::Ref<engine::SceneObject> wall;   // a further drive replaces it
};

// Adds the vehicle's live collisions to the count for as long as it lives.
struct ImpactCounter : engine::Object {
    ImpactCounter(const ZELK_CarController& counted, int& count);
};

// The restore stops what these two start.
Result PlayClip(ZELK_ReplayProbe& probe, const ZELK_ReplayClip& clip, ZELK_Undo& undo);
Result StartReplay(ZELK_ReplayProbe& probe, ZELK_Undo& undo);
void StopAtRestore(engine::Ref<ZELK_ReplayDirector> director, ZELK_Undo& undo);  // for a replay that is started in another way

void SeekToFrame(ZELK_ReplayDirector& director, std::int64_t frame);
int PropIndex(const ZELK_ReplayCapture& capture, const engine::RigidBody* body);                             // -1: it is not listed
int SlotOf(const ZELK_ReplayProbe& probe, const engine::Ref<ZELK_CarController>& car);                       // -1: gone, or not recorded
int VehicleIndex(const ZELK_ReplayClip& clip, const ZELK_CarController& vehicle);                            // by its name; -1: not in it
std::vector<ZELK_ReplayEvent> ImpactsOf(const ZELK_ReplayBuffer& buffer, int slot, std::int64_t fromFrame);  // the oldest first

// The probe's vehicle in the first physics step after a replay was stopped
struct RestoreSample {
    engine::Routine Take(ZELK_ReplayProbe& probe, ZELK_ReplayProbe::Pose expected, float atMost);  // s of real time

    bool sampled = false;
    engine::Vector3 position, velocity, angularVelocity;
    engine::Quaternion rotation;
    int gear = 0;
    ZELK_ReplayProbe::Pose apiRoundTrip;  // the expected pose, written into the body and read back: the engine's own rounding
};

// Objects. A tracked one lives until the restore, and leaves the game in that very moment, not at the end of the frame.

engine::SceneObject& Tracked(engine::SceneObject& object, ZELK_Undo& undo);
void DestroyTracked(engine::SceneObject* object);                           // sooner
ZELK_PhotoMode& FindOrAddPhotoMode(std::string hostName, ZELK_Undo& undo);  // an inactive one serves, too

// A second vehicle: tracked, with the heading of the probe's, its engine running and nobody at the wheel. Null: the spawn failed.

constexpr float kSpawnLift = 0.3f;  // m

ZELK_CarController* SecondCarTemplate(const ZELK_ReplayProbe& probe);
ZELK_CarController* SpawnAt(ZELK_ReplayProbe& probe, const ZELK_CarController* model, engine::Vector3 position, ZELK_Undo& undo);
ZELK_CarController* SpawnBeside(ZELK_ReplayProbe& probe, const ZELK_CarController* model, float metresToTheRight, ZELK_Undo& undo);
engine::Routine UntilSlotted(ZELK_ReplayProbe& probe, engine::Ref<ZELK_CarController> other, float minimumSeconds);  // may run out

// Vehicles

std::vector<engine::Ref<ZELK_CarController>> AllVehicles();  // that are registered
ZELK_CarController* PlayerVehicle();
ZELK_CarController* PrototypeTemplate(const ZELK_ReplayProbe& probe);  // else the probe's own vehicle
ZELK_CarController* FindDemoVehicle(std::string_view name);
void PlaceBody(engine::RigidBody& body, engine::Vector3 position, engine::Quaternion rotation);
void PlaceBody(ZELK_CarController& vehicle, engine::Vector3 position, engine::Quaternion rotation);  // at rest
void PlaceBody(ZELK_CarController& vehicle, const ZELK_ReplayProbe::Pose& pose);
ZELK_ReplayProbe::Pose PoseOf(ZELK_CarController& vehicle);  // of its body
Colliders GatherBodyColliders(const ZELK_CarController& vehicle);
engine::Collider* FirstBodyCollider(const engine::SceneObject& root);                    // that is in use
float HalfWidth(const ZELK_CarController& vehicle, const Colliders& colliders);          // m
float TopOf(const ZELK_CarController& vehicle);                                          // m, world
engine::SceneObject& SpawnDropBox(const ZELK_CarController& vehicle, ZELK_Undo& owner);  // three tonnes, above its bonnet
int GearOf(ZELK_CarController& vehicle);
std::vector<float> CopyZones(ZELK_CarController& vehicle);  // their health; none without a damage module

constexpr const char* kVehicleWithParts = "Sedan";                        // among the demo vehicles
constexpr float kBreakingBlow = 100000;                                   // far beyond any part's strength
ZELK_DetachablePart* FirstDetachablePart(const ZELK_CarController& car);  // that is enabled and has a body

// How far a replayed body is from where the recording has it in that frame, in cm. None: not recorded.
std::optional<float> DriftFrom(const ZELK_ReplayBuffer& buffer, std::int64_t frame, int slot, engine::Vector3 position);
float ComponentError(engine::Quaternion a, engine::Quaternion b);  // the largest of the four; q and -q differ

// Of a check with several findings: all must hold, and their texts are joined by bars.
struct Verdict {
    template <class... Pieces>
    void Add(bool holds, const Pieces&... pieces) {
        pass &= holds;
        detail += Join(detail.empty() ? "" : " | ", pieces...);
    }

    bool pass = true;
    std::string detail;
};

// Texts

template <class... Pieces>
void Say(const Pieces&... pieces) {
    engine::Log::Info(Join("ZELK_ReplayProbe: ", pieces...));
}

std::string DescribeDrivetrain(const ZELK_CarController& vehicle);
std::string NameOf(const engine::Component* component, const char* absent = "null");
std::string RefusedStart(const ZELK_ReplayProbe& probe, Result result);  // with the director's reason
std::string Zones(const std::vector<float>& zones);
std::string V3(engine::Vector3 v);
inline std::string Megabytes(std::int64_t bytes) { return F2(static_cast<float>(bytes) / (1 << 20)); }

}
