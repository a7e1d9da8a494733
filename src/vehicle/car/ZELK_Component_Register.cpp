// How a module finds its car and takes its slot there: the one part of the base class that must know every kind of module.

#include <algorithm>

#include "camera/ZELK_Exterior_Cameras.h"
#include "damage/ZELK_Damage.h"
#include "damage/ZELK_DamageMechanics.h"
#include "damage/softbody/ZELK_DeformationSolver.h"
#include "effects/audio/ZELK_Audio.h"
#include "effects/lights/ZELK_Light.h"
#include "effects/lights/ZELK_Lights.h"
#include "effects/particles/ZELK_Exhausts.h"
#include "effects/particles/ZELK_Particles.h"
#include "effects/rig/ZELK_BodyTilt.h"
#include "effects/rig/ZELK_Lod.h"
#include "effects/rig/ZELK_Visual_Dashboard.h"
#include "effects/rig/ZELK_WheelBlur.h"
#include "engine/core/Log.h"
#include "engine/core/Strings.h"
#include "ui/customization/ZELK_Customizer.h"
#include "vehicle/ai/ZELK_AI.h"
#include "vehicle/base/ZELK_Component.h"
#include "vehicle/car/ZELK_AeroDynamics.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/car/ZELK_Modules.h"
#include "vehicle/car/ZELK_OtherAddons.h"
#include "vehicle/control/ZELK_Input.h"
#include "vehicle/control/ZELK_Stability.h"
#include "vehicle/drivetrain/ZELK_Axle.h"
#include "vehicle/drivetrain/ZELK_Axles.h"
#include "vehicle/drivetrain/ZELK_Clutch.h"
#include "vehicle/drivetrain/ZELK_Differential.h"
#include "vehicle/drivetrain/ZELK_Engine.h"
#include "vehicle/drivetrain/ZELK_FuelTank.h"
#include "vehicle/drivetrain/ZELK_Gearbox.h"
#include "vehicle/drivetrain/ZELK_Limiter.h"
#include "vehicle/drivetrain/ZELK_Nos.h"
#include "vehicle/recorder/ZELK_Recorder.h"
#include "vehicle/trailer/ZELK_TrailerAttacher.h"
#include "wheels/ZELK_WheelSolver.h"

using engine::Log;
using engine::Ref;

// Finding a car also registers the module with it, so calling this has side effects. When there is
// no car it returns null quietly, without the error and the switching off that Register(nullptr)
// brings.
ZELK_CarController* ZELK_Component::FindCarController() {
    ZELK_CarController* const car = Host().FindAbove<ZELK_CarController>();
    if (car) Register(car);
    return car;
}

// Tries the kinds in three rounds: slots on the car itself, slots on the add-on manager, then
// kinds a car can have several of. The first match ends the search. A module of no known kind just
// remembers its car.
void ZELK_Component::Register(ZELK_CarController* car) {
    if (!car) {
        Log::Error("This component named " + engine::ToText(*this) +
                   " is missing ZELK_CarController on parent. Be sure this component is a child object of the ZELK_CarController!");
        // Leaves before _carController is touched, so a module that had a car keeps that
        // reference, though it is now disabled.
        SetEnabled(false);
        return;
    }
    _carController = car;

    // Of two modules of one kind the vehicle uses the one that came last.
    const auto module = [this]<class Module>(Ref<Module>& slot) {
        // The slot's type decides which kind is tested, and the cast answers at run time. A failed
        // cast must leave the slot alone, since it may hold another module.
        Module* const self = dynamic_cast<Module*>(this);
        if (self) slot = self;
        return self != nullptr;
    };
    // The || chain stops at the first kind that fits, so a class derived from two of these kinds
    // would fill only the earlier slot. A new kind of single module needs its entry here.
    if (module(car->_engine) || module(car->_clutch) || module(car->_gearbox) || module(car->_axles) || module(car->_wheelSolver) ||
        module(car->_aero) || module(car->_audio) || module(car->_inputs) || module(car->_lights) || module(car->_stability) ||
        module(car->_damage) || module(car->_damageMechanics) || module(car->_deformationSolver) || module(car->_particles) ||
        module(car->_customizer) || module(car->_LOD) || module(car->_modulesManager) || module(car->_otherAddons))
        return;

    // Takes a pointer to member instead of the slot itself, because the slots live in a manager
    // the car may lack.
    const auto addon = [this, car]<class Module>(ZELK_ModuleSlot<Module> ZELK_OtherAddons::*slot) {
        Module* const self = dynamic_cast<Module*>(this);
        if (!self) return false;
        // With no manager to hold it the add-on is switched off, yet the lambda still returns
        // true: its kind is known and no later test should run.
        if (ZELK_OtherAddons* manager = car->OtherAddonsManager()) manager->*slot = self;
        else SetEnabled(false);
        return true;
    };
    if (addon(&ZELK_OtherAddons::recorder) || addon(&ZELK_OtherAddons::exhausts) || addon(&ZELK_OtherAddons::limiter) ||
        addon(&ZELK_OtherAddons::nos) || addon(&ZELK_OtherAddons::trailAttacher) || addon(&ZELK_OtherAddons::dashboard) ||
        addon(&ZELK_OtherAddons::exteriorCameras) || addon(&ZELK_OtherAddons::ai) || addon(&ZELK_OtherAddons::wheelBlur) ||
        addon(&ZELK_OtherAddons::fuelTank) || addon(&ZELK_OtherAddons::bodyTilt))
        return;

    if (dynamic_cast<ZELK_Differential*>(this)) {
        // The car collects its whole list anew instead of appending this one, so registering twice
        // leaves no duplicate.
        car->UpdateDifferentials();
    } else if (auto* axle = dynamic_cast<ZELK_Axle*>(this)) {
        // An axle with no manager to join is switched off. A light without a lights module, below,
        // stays enabled and is just not registered.
        if (ZELK_Axles* manager = car->AxleManager()) manager->Add(*axle);
        else SetEnabled(false);
    } else if (auto* light = dynamic_cast<ZELK_Light*>(this)) {
        if (ZELK_Lights* lights = car->Lights()) lights->RegisterLight(*light);
    }
}
