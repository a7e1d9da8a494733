/*
 * Answers the life-cycle and collision callbacks of a vehicle, passes contacts on to damage,
 * particles and audio, and decides whether it takes inputs. Enabling raises the spawn event,
 * queues the behaviour preset and clears the driving state; starting adds a missing wheel solver
 * and checks the torque links. SetCanControl, HoldControl and ReleaseControl share canControl,
 * controlHolds and controlWhenFree, and must be used together for holds to nest. A vehicle may
 * lack modules, so calls to them sit behind null tests.
 */
#include "vehicle/car/ZELK_CarController.h"

#include "camera/ZELK_Camera.h"
#include "damage/ZELK_Damage.h"
#include "effects/audio/ZELK_Audio.h"
#include "effects/particles/ZELK_Particles.h"
#include "engine/core/Log.h"
#include "engine/core/Time.h"
#include "engine/physics/Collision.h"
#include "engine/physics/RigidBody.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/ai/ZELK_AI.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/car/ZELK_OtherAddons.h"
#include "vehicle/drivetrain/ZELK_Axle.h"
#include "vehicle/drivetrain/ZELK_Axles.h"
#include "vehicle/drivetrain/ZELK_Clutch.h"
#include "vehicle/drivetrain/ZELK_Differential.h"
#include "vehicle/drivetrain/ZELK_Engine.h"
#include "vehicle/drivetrain/ZELK_Gearbox.h"
#include "vehicle/settings/ZELK_Settings.h"
#include "vehicle/trailer/ZELK_TrailerAttacher.h"
#include "vehicle/trailer/ZELK_TrailerController.h"
#include "wheels/ZELK_WheelSolver.h"

using engine::Collision;
using engine::Log;
using engine::Ref;
using engine::Vector3;

void ZELK_CarController::OnEnable() {
    // The static request is used up by the first vehicle enabled after it. This comes before the
    // spawn event, so that its listeners already see neverAutoRegister.
    if (pendingNeverAutoRegister) {
        neverAutoRegister = true;
        pendingNeverAutoRegister = false;
    }
    if (ZELK_Damage* damage = Damage()) damage->ResetSpawnProtection();

    if (HasAI()) ZELK_Events::Event_OnZELKAISpawned(*this);
    else ZELK_Events::Event_OnZELKSpawned(*this);

    ZELK_Events::OnBehaviorChanged.Add(*this, &ZELK_CarController::CheckBehavior);
    // This only queues the preset for the next physics step, so the resets below are done before
    // it is applied.
    CheckBehavior();
    ResetVehicle();
    ZELK_WheelSolver::ResetWheels(this);
}

void ZELK_CarController::OnDisable() {
    if (HasAI()) ZELK_Events::Event_OnZELKAIDestroyed(*this);
    else ZELK_Events::Event_OnZELKDestroyed(*this);

    ZELK_Events::OnBehaviorChanged.Remove(*this, &ZELK_CarController::CheckBehavior);
}

// If only this component goes, its modules have no vehicle to work for.
void ZELK_CarController::OnDestroy() {
    // Modules on inactive objects are included, or they would start working without a vehicle once
    // their object is activated.
    Host().Each<ZELK_Component>([](ZELK_Component& module) { module.SetEnabled(false); }, engine::Inactive::Include);
}

void ZELK_CarController::OnStart() {
    if (!WheelSolver()) Host().Add<ZELK_WheelSolver>();

    const ZELK_Settings& settings = ZELKSettings();
    if (settings.applyMaxAngularVelocity && Rigid()) Rigid()->maxAngularSpeed = settings.maxAngularVelocity;

    CheckTorqueChainWiring();
}

// Assigns only the ZELK_VehicleState part of this object. Inputs, lights and engine state go back
// to their defaults, while the controller's own settings and control holds stay.
void ZELK_CarController::ResetVehicle() { static_cast<ZELK_VehicleState&>(*this) = {}; }

bool ZELK_CarController::HasAI() { return Addon(&ZELK_OtherAddons::AI) != nullptr; }

// HasAI also counts an AI that is switched off; this one does not.
ZELK_AI* ZELK_CarController::ActiveAI() {
    ZELK_AI* const ai = Addon(&ZELK_OtherAddons::AI);
    return ai && ai->ActiveAndEnabled() ? ai : nullptr;
}

bool ZELK_CarController::IsGrounded() {
    if (ZELK_Axles* manager = AxleManager())
        for (const Ref<ZELK_Axle>& axle : manager->Axles())
            if (axle && axle->isGrounded) return true;
    return false;
}

// During a hold only the wish is stored. After two holds and SetCanControl(false), the second
// release leaves canControl false.
void ZELK_CarController::SetCanControl(bool state) {
    controlWhenFree = state;
    canControl = state && *controlHolds == 0;
}

void ZELK_CarController::HoldControl() {
    // Must come before the count goes up: with no hold yet, CanControlWhenFree reads canControl
    // itself, which may have been written directly. A nested hold gets the remembered wish back,
    // not the false set by the first.
    controlWhenFree = CanControlWhenFree();
    ++*controlHolds;
    canControl = false;
}

void ZELK_CarController::ReleaseControl() {
    // A release without a hold is ignored, so the count cannot become negative. With two holds,
    // the first release leaves one and changes nothing else.
    if (*controlHolds == 0 || --*controlHolds > 0) return;
    canControl = controlWhenFree;
}

bool ZELK_CarController::IsControllableByPlayer() {
    if (!canControl || externalControl) return false;
    const Ref<ZELK_CarController>& player = ZELKSceneManager().activePlayerVehicle;
    // As long as no player vehicle is registered, each vehicle that has control accepts the
    // player.
    return !player || player == this;
}

ZELK_TrailerController* ZELK_CarController::ConnectedTrailer() {
    const ZELK_TrailerAttacher* const hitch = Addon(&ZELK_OtherAddons::TrailAttacher);
    ZELK_TrailerController* const trailer = hitch ? hitch->attachedTrailer.get() : nullptr;
    // The hitch may still refer to a trailer that no longer counts itself as attached.
    return trailer && trailer->attached ? trailer : nullptr;
}

void ZELK_CarController::StartEngine() {
    ZELK_Engine* const engine = Engine();
    if (engine && engine->CanStartEngine()) engine->engineRunning = true;
}

void ZELK_CarController::KillEngine() {
    if (ZELK_Engine* engine = Engine()) engine->StopEngine();
}

void ZELK_CarController::SetEngine(bool state) {
    if (state) StartEngine();
    else KillEngine();
}

void ZELK_CarController::OnWheelDeflated() {
    if (ZELK_Audio* audio = Audio()) audio->DeflateWheel();
}

void ZELK_CarController::OnWheelInflated() {
    if (ZELK_Audio* audio = Audio()) audio->InflateWheel();
}

void ZELK_CarController::CheckTorqueChainWiring() {
    const std::string& name = Host().name;
    // The receiver's type selects which ReceiveOutput is looked for. A missing receiver counts as
    // not wired, so an engine without a clutch is reported, too.
    const auto wired = [](const ZELK_Event_Output& output, auto* receiver) {
        return receiver && output.Wired(*receiver, &std::remove_pointer_t<decltype(receiver)>::ReceiveOutput);
    };

    if (Engine() && !wired(Engine()->outputEvent, Clutch()))
        Log::Warning("ZELK: Engine→Clutch torque link is not wired on '" + name +
                     "'. The drivetrain will deliver no torque to the wheels. "
                     "Re-run the Setup Wizard or wire Engine.outputEvent → Clutch.ReceiveOutput.");

    if (Clutch() && !wired(Clutch()->outputEvent, Gearbox()))
        Log::Warning("ZELK: Clutch→Gearbox torque link is not wired on '" + name +
                     "'. The drivetrain will deliver no torque to the wheels. "
                     "Re-run the Setup Wizard or wire Clutch.outputEvent → Gearbox.ReceiveOutput.");

    if (!Gearbox()) return;
    if (Differentials().empty())
        Log::Warning("ZELK: Gearbox→Differential torque link is not wired on '" + name +
                     "'. Add a differential and wire Gearbox.outputEvent → Differential.ReceiveOutput.");
    // Differentials that are switched off may stay unwired without a warning.
    for (const Ref<ZELK_Differential>& differential : Differentials())
        if (differential && differential->ActiveAndEnabled() && !wired(Gearbox()->outputEvent, differential.get()))
            Log::Warning("ZELK: Gearbox→Differential torque link is not wired on '" + name + "' for '" + differential->Host().name +
                         "'. Re-run the Setup Wizard or wire Gearbox.outputEvent → Differential.ReceiveOutput.");
}

void ZELK_CarController::OnCollisionBegin(const Collision& collision) {
    if (replaySuppressLiveContacts) {
        ++replaySuppressedContacts;
        return;
    }
    // The reference turns null once the vehicle is destroyed. From then on no member may be
    // touched, so kept is tested first in each condition below.
    const Ref<ZELK_CarController> kept = this;  // a listener may destroy it at once
    ZELK_Events::Event_OnZELKCollisionEnter(*this, collision);
    if (kept) ZELK_Events::Event_OnZELKCollision(*this, collision);

    const float impulse = glm::length(collision.impulse);
    const double now = engine::Time::Now();
    // With a cooldown of 0.5 s, strong blows at 10.0, 10.3 and 10.6 s give impacts at 10.0 and
    // 10.6. A blow that is too weak or too early does not restart the cooldown. The modules below
    // get the contact either way.
    if (kept && impulse >= impactMinImpulse && now - _lastImpactTime >= impactCooldown) {
        _lastImpactTime = now;
        ZELK_Events::Event_OnZELKImpact(*this, impulse);
    }

    if (kept && Damage()) Damage()->OnCollision(collision);
    if (kept && Particles()) Particles()->OnCollision(collision);
    if (kept && Audio()) Audio()->OnCollision(collision);
}

void ZELK_CarController::OnCollisionStay(const Collision& collision) {
    if (replaySuppressLiveContacts) {
        ++replaySuppressedContacts;
        return;
    }
    const Ref<ZELK_CarController> kept = this;
    ZELK_Events::Event_OnZELKCollision(*this, collision);
    if (kept && Particles()) Particles()->ContactStay(collision);
}

void ZELK_CarController::OnCollisionEnd(const Collision& collision) {
    // Passed on even while live contacts are suppressed, so that a contact begun before the
    // suppression still gets its end.
    if (ZELK_Particles* particles = Particles()) particles->ContactExit(collision);
}

// Goes straight to the modules without raising collision or impact events. The flags govern damage
// and sparks only; audio gets each recorded contact.
void ZELK_CarController::ApplyRecordedImpact(Vector3 worldPoint, Vector3 worldNormal, Vector3 worldImpulse, float relativeVelocity,
                                             int filterFlags) {
    constexpr float kSmallestShake = 500, kFullShake = 20000;  // N s

    const float impulse = glm::length(worldImpulse);
    if (ZELK_Damage* damage = Damage(); damage && (filterFlags & ZELK_Damage::ImpactFlagDamageFilter))
        damage->ApplyImpact(worldPoint, worldNormal, impulse, true, 0);
    if (ZELK_Particles* particles = Particles())
        particles->OnCollisionRaw(worldPoint, impulse, relativeVelocity, (filterFlags & ZELK_Damage::ImpactFlagParticleFilter) != 0);
    if (ZELK_Audio* audio = Audio()) audio->OnCollisionRaw(worldPoint, impulse);

    ZELK_Camera* const camera = ZELKSceneManager().activePlayerCamera.get();
    // The shake grows with the impulse up to 1: 400 N s gives none, 10000 gives 0.5, and 20000 or
    // more gives 1.
    if (camera && camera->cameraTarget.playerVehicle == this && impulse >= kSmallestShake)
        camera->TriggerCollisionShake(std::min(1.0f, impulse / kFullShake));
}
