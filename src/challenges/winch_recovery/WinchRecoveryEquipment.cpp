/*
 * Runs the boom, the underlift and the winch of a recovery truck. Frame code turns the player's
 * commands into angles and a spool input; the physics step then changes the paid-out length,
 * solves the cable's path and pulls truck and load together when that path is longer than the
 * length. Winch and hydraulics both ask the engine for power. The rest rotations taken at creation
 * are the base of each later pose, so a failed set-up check disables the component before they are
 * read.
 */
#include "challenges/winch_recovery/WinchRecoveryEquipment.h"

#include <utility>

#include "challenges/SetUpWarning.h"
#include "effects/audio/ZELK_Audio.h"
#include "effects/audio/ZELK_AudioSource.h"
#include "engine/audio/AudioSource.h"
#include "engine/core/Strings.h"
#include "engine/core/Time.h"
#include "engine/math/Rotation.h"
#include "engine/physics/Collider.h"
#include "engine/physics/RigidBody.h"
#include "engine/render/LineVisual.h"
#include "engine/render/MeshVisual.h"
#include "vehicle/ZELK.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/drivetrain/ZELK_Engine.h"

using namespace engine;

namespace QuorvanGames::Wendmoor::WinchRecovery {

namespace {

// The turn starts from the rest rotation, not the present one, so errors do not pile up and 0
// degrees gives the rest pose again.
void Turn(SceneObject& part, Quaternion rest, float degrees) { part.SetLocalRotation(rest * TurnAbout(kRight, degrees)); }

// One half of the cylinder.
void Aim(SceneObject& part, Quaternion rest, Vector3 direction) {
    // The direction is brought into the parent's frame first, because the rest rotation and the
    // local rotation are both measured there. The part needs a parent.
    part.SetLocalRotation(TurnFromTo(rest * -kRight, part.Parent()->DirectionToLocal(direction)) * rest);
}

void FadeTo(AudioSource* source, float volume) {
    constexpr float kRate = 6;  // 1/s
    if (!source) return;
    // Unscaled time lets a fade finish while the game is paused. At 6 per second a volume of 0.52
    // takes about 0.09 s.
    source->volume = StepTo(source->volume, volume, kRate * Time::UnscaledDelta());
    if (volume > 0 && !source->Playing()) source->Play();
    else if (volume == 0 && source->volume == 0 && source->Playing()) source->Stop();
}

}

// Life

void WinchRecoveryEquipment::OnCreate() {
    if (const std::string problem = FindProblem(); !problem.empty()) {
        WarnOfSetUp("Winch Recovery Equipment", *this, problem);
        // Needed besides the part checks in IsReady: with a second winch on the vehicle every part
        // may be assigned and the set-up still fails.
        setupFailed = true;
        return SetEnabled(false);
    }
    car = Host().Get<ZELK_CarController>();
    // The order must match the fields of RestRotations. This has to happen before anything turns
    // the parts.
    rest = {boom->LocalRotation(), underlift->LocalRotation(), drum->LocalRotation(), barrel->LocalRotation(), rod->LocalRotation()};
    // Without a mesh and a first material no tube is made, and ShowCable falls back to the plain
    // line.
    if (cableMesh && !cableMesh->materials.empty() && cableMesh->materials.front()) cableTube->emplace(*cableMesh);
}

std::string WinchRecoveryEquipment::FindProblem() const {
    const Component* other = nullptr;
    Host().Each<Component>(
        [&](const Component& component) {
            // Only another winch on this same object counts, even an inactive one.
            if (&component != this && &component.Host() == &Host() && dynamic_cast<const IZELK_Winch*>(&component)) other = &component;
        },
        Inactive::Include);
    if (other)
        return "the vehicle also has " + std::string(TypeName(typeid(*other))) +
               ". Remove one of the two winch components. This winch stays disabled.";

    const std::pair<const char*, const SceneObject*> parts[]{
        {"Boom", boom.get()}, {"Underlift", underlift.get()}, {"Drum", drum.get()},       {"Barrel", barrel.get()},
        {"Rod", rod.get()},   {"Base Pin", basePin.get()},    {"Boom Pin", boomPin.get()}};
    // Gathers all the gaps into one message: without boom and rod it begins "Boom, Rod not
    // assigned".
    std::string missing;
    for (const auto& [label, part] : parts)
        if (!part) missing += (missing.empty() ? "" : ", ") + std::string(label);
    if (missing.empty()) return {};
    return missing + " not assigned. The equipment works only with the Recovery Truck 6x6 rig. Use the vehicle ZELK_RecoveryTruck6x6.";
}

bool WinchRecoveryEquipment::IsReady() const { return !setupFailed && boom && underlift && drum && barrel && rod && basePin && boomPin; }

void WinchRecoveryEquipment::OnEnable() { ListenToActions(); }

void WinchRecoveryEquipment::OnStart() {
    constexpr auto kCategory = ZELK_AudioCategory::Other;
    const ZELK_Audio* const audio = car ? car->Audio() : nullptr;
    const auto group = audio ? audio->GroupFor(kCategory) : ZELK_Audio::GroupFor(nullptr, kCategory);
    const auto addLoop = [&](SceneObject* place, const char* name, const std::shared_ptr<AudioClip>& clip) -> AudioSource* {
        if (!place || !clip) return nullptr;
        // The loop is made silent; FadeTo starts and stops it on demand. A missing clip or place
        // gives null, which the users of these sources check for.
        AudioSource& source = ZELK_AudioSource::NewAudioSource(
            *place, {.name = name, .clip = clip, .group = group, .minDistance = 4, .maxDistance = 30, .volume = 0, .loop = true});
        source.dopplerLevel = 0;
        return &source;
    };
    hydraulicSound = addLoop(basePin.get(), "Recovery Hydraulic Pump", hydraulicLoop);
    winchSound = addLoop(drum.get(), "Recovery Winch Motor", winchLoop);
}

void WinchRecoveryEquipment::OnDisable() {
    ForgetActions();
    // The paid-out length and the angles survive this, so a rig that is enabled again goes on from
    // the same pose. Only ResetForRetry clears them.
    Stop();
    for (AudioSource* source : {hydraulicSound.get(), winchSound.get()}) {
        if (!source) continue;
        source->Stop();
        source->volume = 0;
    }
    if (cable) cable->SetEnabled(false);
    if (*cableTube) (*cableTube)->Hide();
    if (cableHook) cableHook->SetEnabled(false);
}

void WinchRecoveryEquipment::OnDestroy() {
    if (*cableTube) (*cableTube)->Release();
}

void WinchRecoveryEquipment::Stop() {
    DetachLoad();
    hookPressTime.reset();
    spoolInput = uiSpoolInput = hydraulicDemand = 0;
    winchMoving = false;
}

void WinchRecoveryEquipment::ResetForRetry() {
    Stop();
    winchLength = boomAngle = underliftAngle = 0;
    lastAttachFailTime = -1;
    // The numbers above are cleared in any case, but after a failed set-up there are no recorded
    // rest rotations to put back.
    if (!IsReady()) return;
    boom->SetLocalRotation(rest.boom);
    underlift->SetLocalRotation(rest.underlift);
    drum->SetLocalRotation(rest.drum);
    // Barrel and rod are otherwise aimed only while the boom is commanded, so they must be put
    // back here too.
    barrel->SetLocalRotation(rest.barrel);
    rod->SetLocalRotation(rest.rod);
}

// The hook

RigidBody* WinchRecoveryEquipment::AttachedLoad() const { return attachedLoad.get(); }

Hit WinchRecoveryEquipment::ProbeRear() const {
    Hit hit;
    if (!CableStart) return hit;
    // The ray starts at CableStart, but the cable is measured from the outlet. Adding the distance
    // between them keeps every point the cable could reach within the ray: 5 m of cable and 1 m
    // between them give 6 m. CanAttach then measures from the outlet.
    const float reach = winchLength + glm::distance(CableStart->Position(), CableOutlet()->Position());
    return Physics::RayCast({CableStart->Position(), -Host().Forward()}, reach, RecoveryCablePath::kLayers, hit) ? hit : Hit{};
}

bool WinchRecoveryEquipment::CanAttach(const RigidBody* load, Vector3 point) const {
    if (!ActiveAndEnabled() || !car || !CableOutlet() || attachedLoad || !Finite(point)) return false;
    // A kinematic body would not answer to the cable's force, and the truck must not hook itself.
    if (!load || !load->Host().ActiveInTree() || load->kinematic || load->Host().Inside(Host())) return false;
    const float distance = glm::distance(CableOutlet()->Position(), point);
    // With 5 m paid out, a point 0.75 to 5 m away will do. The distance is straight, so a path
    // with bends can be longer and pull at once.
    return distance >= CloseDistance && distance <= winchLength;
}

bool WinchRecoveryEquipment::IsLoadInReach() const {
    // With less cable than CloseDistance no point can pass both limits of CanAttach, so the ray is
    // spared.
    if (attachedLoad || !CanUsePlayerControls() || winchLength < CloseDistance) return false;
    const Hit hit = ProbeRear();
    return hit && CanAttach(hit.collider->Body(), hit.point);
}

bool WinchRecoveryEquipment::TryAttachWinchLoad() {
    if (!CanUsePlayerControls() || attachedLoad) return false;
    if (const Hit hit = ProbeRear(); hit && TryAttachLoad(hit.collider->Body(), hit.point)) return true;
    // Only a real miss is noted for the display, not a call while the controls are barred or a
    // load is already on.
    lastAttachFailTime = Time::UnscaledNow();
    return false;
}

bool WinchRecoveryEquipment::TryAttachLoad(RigidBody* load, Vector3 worldPoint) {
    if (!CanAttach(load, worldPoint)) return false;
    attachedLoad = load;
    // Kept in the load's own frame, so the anchor moves and turns with it.
    loadAnchor = load->Host().PointToLocal(worldPoint);
    // Keeps the drawing from using an old path until Pull has solved one for this load.
    cablePathValid = false;
    lastAttachFailTime = -1;
    return true;
}

void WinchRecoveryEquipment::DetachWinchLoad() {
    // The player's way to let go, bound to the controls. Resetting and disabling call DetachLoad
    // directly, which works at any time.
    if (CanUsePlayerControls()) DetachLoad();
}

void WinchRecoveryEquipment::DetachLoad() {
    attachedLoad = nullptr;
    winchTension = 0;
    cablePathValid = false;
}

// The step

void WinchRecoveryEquipment::OnPhysicsStep() {
    // Cleared before the early returns, so the motor sound fades out during a replay.
    winchMoving = false;
    if (ZELK::IsReplayActive()) return;
    if (hydraulicDemand > 0 && CanUsePlayerControls()) RequestEnginePower(hydraulicDemand, 0);
    if (!CableOutlet()) return;
    // A load may be switched off or made kinematic while hooked; it is let go before any force is
    // worked out.
    if (!attachedLoad || !attachedLoad->Host().ActiveInTree() || attachedLoad->kinematic) DetachLoad();
    // Spool comes first, so that Pull measures the stretch against this step's length.
    Spool();
    Pull();
}

// By the tension of the step before.
void WinchRecoveryEquipment::Spool() {
    const float wanted = spoolInput + uiSpoolInput;
    // Devices and panel add up: both at 1 still give 1, and 1 against -1 stops the drum.
    const float command = wanted != 0 && CanUsePlayerControls() ? Clamp(wanted, -1, 1) : 0;
    const float speed = std::max(command >= 0 ? payOutSpeed : reelInSpeed, 0.0f);

    // At full pull only reeling in is blocked; paying out can still ease the cable.
    const bool overloaded = command < 0 && winchTension >= MaximumPull;
    if (!overloaded) {
        // An empty hook may come in all the way, a load only to CloseDistance. CanAttach asks for
        // at least that much cable, so the length does not jump on hooking.
        const float length = Clamp(winchLength + speed * command * Time::Delta(), attachedLoad ? CloseDistance : 0, CableCapacity);
        winchMoving = length != std::exchange(winchLength, length);
    }
    // A stalled winch does not move or sound, yet it still loads the engine.
    const bool stalled = overloaded && speed > 0 && winchLength > CloseDistance;
    if (stalled || winchMoving) RequestEnginePower(std::abs(command), winchTension / MaximumPull);
}

void WinchRecoveryEquipment::Pull() {
    constexpr float kDampingRatio = 0.8f;
    winchTension = 0;
    if (!attachedLoad || !car || !car->Rigid()) return;
    RigidBody &truck = *car->Rigid(), &load = *attachedLoad;
    const Vector3 outlet = CableOutlet()->Position(), anchor = load.Host().PointToWorld(loadAnchor);
    cablePathValid = cablePath.Solve(outlet, anchor);
    if (!cablePathValid || cablePath.Length() <= winchLength) return;

    // On a bent path the two ends are pulled in different directions, each towards its
    // neighbouring point. On a straight one the neighbour is the other end.
    const Vector3 onTruck = NormalizedOrZero(cablePath[1] - outlet), onLoad = NormalizedOrZero(cablePath[cablePath.Count() - 2] - anchor);
    // Positive while the ends part: a load moving away at 1 m/s from a standing truck gives 1.
    const float stretchRate = -glm::dot(onTruck, truck.VelocityAt(outlet)) - glm::dot(onLoad, load.VelocityAt(anchor));
    // The reduced mass of the pair, with a kinematic truck taken as immovable. A 2000 kg load and
    // a 6000 kg truck give 1500 kg.
    const float effectiveMass = 1 / (1 / load.mass + (truck.kinematic ? 0 : 1 / truck.mass));
    const float damper = 2 * kDampingRatio * std::sqrt(Stiffness * effectiveMass);
    // At rest, 0.1 m of stretch gives 9500 N and about 0.74 m reaches the maximum. The lower limit
    // matters when the ends close in fast: the damper would otherwise make the cable push.
    winchTension = Clamp(Stiffness * (cablePath.Length() - winchLength) + damper * stretchRate, 0, MaximumPull);

    if (!truck.kinematic) truck.AddForceAt(onTruck * winchTension, outlet);
    load.AddForceAt(onLoad * winchTension, anchor);
}

// Both 0..1.
void WinchRecoveryEquipment::RequestEnginePower(float command, float tension) const {
    constexpr float kFreeRPM = 1600, kFullPullRPM = 1900, kFreeLoad = 0.6f;
    ZELK_Engine* const motor = car ? car->Engine() : nullptr;
    if (!motor || !motor->ActiveAndEnabled()) return;
    // The command leads from idle to the working speed, which rises with tension. Command 1 at
    // half tension asks for 1750 rpm and a load of 0.8.
    motor->RequestAuxiliaryPower(Mix(motor->minEngineRPM, Mix(kFreeRPM, kFullPullRPM, tension), command),
                                 command * Mix(kFreeLoad, 1, tension));
}

// The frame

void WinchRecoveryEquipment::MoveHydraulics(const Command& command) {
    const auto move = [this](float& angle, float input, float speed, float low, float high) {
        const float next = Clamp(angle + speed * input * Time::Delta(), low, high);
        // Demand arises only if the angle changed, so pushing against a limit costs no power. Of
        // two movements the stronger counts, not their sum.
        if (next != std::exchange(angle, next)) hydraulicDemand = std::max(hydraulicDemand, std::abs(input));
    };
    if (command.boom != 0) {
        // The boom's angle runs from 0 down to -43, hence the turned sign. A full command takes
        // 2.15 s for the whole way.
        move(boomAngle, -command.boom, BoomSpeed, BoomLimit, 0);
        Turn(*boom, rest.boom, boomAngle);
        // Read after the boom has turned, so the cylinder lines up with its new position.
        const Vector3 stroke = boomPin->Position() - basePin->Position();
        Aim(*barrel, rest.barrel, stroke);
        Aim(*rod, rest.rod, -stroke);
    }
    if (command.lift != 0) {
        move(underliftAngle, command.lift, UnderliftSpeed, 0, UnderliftLimit);
        Turn(*underlift, rest.underlift, underliftAngle);
    }
}

void WinchRecoveryEquipment::OnLateFrame() {
    PlayMotionSounds();
    // Arc length over radius: 1 m of cable turns the drum by about 249 degrees. Taken from the
    // whole length, it cannot drift from the cable.
    if (drum) Turn(*drum, rest.drum, glm::degrees(winchLength / DrumRadius));
    ShowCable();
}

void WinchRecoveryEquipment::PlayMotionSounds() {
    constexpr float kPumpVolume = 0.52f, kMotorVolume = 0.48f;
    const bool running = Time::scale > 0;
    FadeTo(hydraulicSound.get(), running && hydraulicDemand > 0 ? kPumpVolume : 0);
    FadeTo(winchSound.get(), running && winchMoving ? kMotorVolume : 0);
}

}
