/*
 * Gives access to the parts of one vehicle: modules, differentials, wheels, axles by role, and a
 * marker at its centre. Modules are looked up when first asked for and kept in slots, which
 * registering modules may also fill directly. Differentials and wheel colliders are collected from
 * the tree and kept, while the axle lists are rebuilt from the axle manager at every call.
 * Accessors that return a pointer can return null, so callers have to check.
 */
#include "vehicle/car/ZELK_MainComponent.h"

#include <limits>

#include "damage/ZELK_Damage.h"
#include "damage/ZELK_DamageMechanics.h"
#include "damage/softbody/ZELK_DeformationSolver.h"
#include "effects/audio/ZELK_Audio.h"
#include "effects/lights/ZELK_Lights.h"
#include "effects/particles/ZELK_Particles.h"
#include "effects/rig/ZELK_Lod.h"
#include "engine/core/Layers.h"
#include "engine/physics/RigidBody.h"
#include "ui/customization/IZELK_UpgradeComponent.h"
#include "ui/customization/ZELK_Customizer.h"
#include "vehicle/car/ZELK_AeroDynamics.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/car/ZELK_GetBounds.h"
#include "vehicle/car/ZELK_Modules.h"
#include "vehicle/car/ZELK_OtherAddons.h"
#include "vehicle/control/ZELK_Input.h"
#include "vehicle/control/ZELK_Stability.h"
#include "vehicle/drivetrain/ZELK_Axle.h"
#include "vehicle/drivetrain/ZELK_Axles.h"
#include "vehicle/drivetrain/ZELK_Clutch.h"
#include "vehicle/drivetrain/ZELK_Differential.h"
#include "vehicle/drivetrain/ZELK_Engine.h"
#include "vehicle/drivetrain/ZELK_Gearbox.h"
#include "vehicle/settings/ZELK_Settings.h"
#include "wheels/ZELK_WheelCollider.h"
#include "wheels/ZELK_WheelSolver.h"

using engine::Inactive;
using engine::Ref;
using engine::SceneObject;

namespace {

// The root is asked first and then its children in order, so a module found from the root wins
// over one deeper in a child.
template <class Module>
Module* FindOnTwoLevels(const SceneObject& root) {
    if (Module* module = root.FindInChildren<Module>()) return module;
    for (SceneObject* child : root.Children())
        if (Module* module = child->FindInChildren<Module>()) return module;
    return nullptr;
}

}

template <class Module>
Module* ZELK_MainComponent::ResolveModule(ZELK_ModuleSlot<Module>& slot) {
    // The search runs as a callback of the slot. It looks under the vehicle first and turns to the
    // modules manager's object only when nothing was found there.
    return slot.Resolve([this] {
        Module* const module = FindOnTwoLevels<Module>(Host());
        const ZELK_Modules* const modules = module ? nullptr : ModulesManager();
        return modules ? FindOnTwoLevels<Module>(modules->Host()) : module;
    });
}

ZELK_CarController* ZELK_MainComponent::CarController() {
    // A failed lookup is not remembered, so a controller added later is still found.
    if (!_carController) _carController = Host().Get<ZELK_CarController>();
    return _carController.get();
}

engine::RigidBody* ZELK_MainComponent::Rigid() {
    if (!_rigid) _rigid = Host().Get<engine::RigidBody>();
    return _rigid.get();
}

ZELK_WheelSolver* ZELK_MainComponent::WheelSolver() {
    // The solver is expected on the vehicle's own object, so that is tried before the general
    // search.
    if (!_wheelSolver) _wheelSolver = Host().Get<ZELK_WheelSolver>();
    return ResolveModule(_wheelSolver);
}

ZELK_Modules* ZELK_MainComponent::ModulesManager() {
    // Must not go through ResolveModule, which itself calls this function and would recurse
    // without end.
    if (!_modulesManager) _modulesManager = Host().FindInChildren<ZELK_Modules>();
    return _modulesManager.get();
}

ZELK_Input* ZELK_MainComponent::Inputs() { return ResolveModule(_inputs); }
ZELK_Engine* ZELK_MainComponent::Engine() { return ResolveModule(_engine); }
ZELK_Clutch* ZELK_MainComponent::Clutch() { return ResolveModule(_clutch); }
ZELK_Gearbox* ZELK_MainComponent::Gearbox() { return ResolveModule(_gearbox); }
ZELK_Axles* ZELK_MainComponent::AxleManager() { return ResolveModule(_axles); }
ZELK_AeroDynamics* ZELK_MainComponent::AeroDynamics() { return ResolveModule(_aero); }
ZELK_Stability* ZELK_MainComponent::Stability() { return ResolveModule(_stability); }
ZELK_Audio* ZELK_MainComponent::Audio() { return ResolveModule(_audio); }
ZELK_Lights* ZELK_MainComponent::Lights() { return ResolveModule(_lights); }
ZELK_Particles* ZELK_MainComponent::Particles() { return ResolveModule(_particles); }
ZELK_Damage* ZELK_MainComponent::Damage() { return ResolveModule(_damage); }
ZELK_DamageMechanics* ZELK_MainComponent::DamageMechanics() { return ResolveModule(_damageMechanics); }
ZELK_DeformationSolver* ZELK_MainComponent::DeformationSolver() { return ResolveModule(_deformationSolver); }
ZELK_Customizer* ZELK_MainComponent::Customizer() { return ResolveModule(_customizer); }
ZELK_Lod* ZELK_MainComponent::LOD() { return ResolveModule(_LOD); }
ZELK_OtherAddons* ZELK_MainComponent::OtherAddonsManager() { return ResolveModule(_otherAddons); }

// Every module registers itself here, so that all slots are filled before the first of them is enabled.
void ZELK_MainComponent::GetAllComponents() {
    // Inactive objects are included, so modules that start switched off get their car too. One
    // that implements both interfaces is introduced in both passes.
    const auto introduce = [this](auto& module) { module.Initialize(CarController()); };
    Host().Each<IZELK_Component>(introduce, Inactive::Include);
    Host().Each<IZELK_UpgradeComponent>(introduce, Inactive::Include);
}

const std::vector<Ref<ZELK_Differential>>& ZELK_MainComponent::Differentials() {
    // A flag and not a test for an empty list, since a vehicle without differentials would
    // otherwise have its tree walked at every call.
    if (!differentialsCollected) UpdateDifferentials();
    return _differentials;
}

// Rebuilds the list in place, so references handed out by Differentials() see the new content, but
// a loop running over it must not trigger this.
void ZELK_MainComponent::UpdateDifferentials() {
    _differentials.clear();
    Host().Each<ZELK_Differential>([this](ZELK_Differential& found) { _differentials.push_back(&found); }, Inactive::Include);
    differentialsCollected = true;
}

// Null entries and differentials that drive no axle are not counted, so this can be less than the
// size of the list.
int ZELK_MainComponent::ActiveDifferentials() {
    int count = 0;
    for (const Ref<ZELK_Differential>& differential : Differentials())
        if (differential && differential->DrivesAxle()) ++count;
    return count;
}

const std::vector<Ref<ZELK_WheelCollider>>& ZELK_MainComponent::AllWheelColliders() {
    // Collected once: wheels added after the first successful call are not picked up. While none
    // are found, each call searches again.
    if (_allWheelColliders.empty())
        Host().Each<ZELK_WheelCollider>([this](ZELK_WheelCollider& found) { _allWheelColliders.push_back(&found); }, Inactive::Include);
    return _allWheelColliders;
}

ZELK_Axle* ZELK_MainComponent::FrontAxle() { return OutermostAxle(1); }
ZELK_Axle* ZELK_MainComponent::RearAxle() { return OutermostAxle(-1); }

// The one furthest forward (1) or backward (-1); of two side by side the later one.
ZELK_Axle* ZELK_MainComponent::OutermostAxle(float direction) {
    ZELK_Axles* const manager = AxleManager();
    // With a single axle there is neither a front nor a rear one, so both accessors return null.
    if (!manager || manager->Axles().size() < 2) return nullptr;

    ZELK_Axle* outermost = nullptr;
    float furthest = std::numeric_limits<float>::lowest();
    for (const Ref<ZELK_Axle>& entry : manager->Axles()) {
        ZELK_Axle* const axle = entry.get();
        if (!axle) continue;
        const auto [left, right] = axle->Wheels();
        // Either wheel can stand for the axle's position; an axle with no wheel at all is passed
        // over.
        const ZELK_WheelCollider* const wheel = left ? left : right;
        if (!wheel) continue;
        // The sign lets one comparison serve both ends. With axles at z 1.4 and -1.3, direction -1
        // gives -1.4 and 1.3, so the rear one wins.
        const float z = wheel->Host().LocalPosition().z * direction;
        if (z < furthest) continue;
        furthest = z;
        outermost = axle;
    }
    return outermost;
}

std::vector<Ref<ZELK_Axle>>& ZELK_MainComponent::PoweredAxles() { return AxlesWith(&ZELK_Axle::isPower, _poweredAxles); }
std::vector<Ref<ZELK_Axle>>& ZELK_MainComponent::BrakedAxles() { return AxlesWith(&ZELK_Axle::isBrake, _brakedAxles); }
std::vector<Ref<ZELK_Axle>>& ZELK_MainComponent::SteeredAxles() { return AxlesWith(&ZELK_Axle::isSteer, _steeredAxles); }
std::vector<Ref<ZELK_Axle>>& ZELK_MainComponent::HandbrakedAxles() { return AxlesWith(&ZELK_Axle::isHandbrake, _handbrakedAxles); }

std::vector<Ref<ZELK_Axle>>& ZELK_MainComponent::AxlesWith(bool ZELK_Axle::*flag, std::vector<Ref<ZELK_Axle>>& list) {
    // Refilled at each call so that a changed flag takes effect at once. The returned reference is
    // to a member, so the next call for the same role overwrites what an earlier caller still
    // holds.
    list.clear();
    if (ZELK_Axles* manager = AxleManager())
        for (const Ref<ZELK_Axle>& axle : manager->Axles())
            if (axle && (*axle).*flag) list.push_back(axle);
    return list;
}

engine::Vector3 ZELK_MainComponent::CenterPosition() {
    // Measured only once. The marker is a child and moves along with the vehicle, but later
    // changes to its shape do not shift the centre.
    if (!_centerPosition) {
        const engine::Vector3 center = ZELK_GetBounds::GetVehicleBounds(Host()).Center();
        SceneObject& marker = Host().AddChild("_CenterPosition");
        const ZELK_Settings& settings = ZELKSettings();
        // The layer is set only when the settings ask for it and the name is known; a negative
        // index means it was not found.
        if (const int layer = engine::Layers::Find(settings.ZELKLayer); settings.setLayers && layer >= 0) marker.layer = layer;
        // The centre is already in metres, so only rotation and position are applied. Going
        // through the vehicle's scale as well would count the scale twice.
        marker.SetPosition(Host().Position() + Host().Rotation() * center);
        _centerPosition = &marker;
    }
    return _centerPosition->Position();
}
