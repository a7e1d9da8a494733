/*
 * Finds a vehicle's optional modules when they are asked for. Each accessor passes its own slot to
 * Resolve, which hands the slot a search below the vehicle's host object.
 */
#include "vehicle/car/ZELK_OtherAddons.h"

#include "camera/ZELK_Exterior_Cameras.h"
#include "effects/particles/ZELK_Exhausts.h"
#include "effects/rig/ZELK_BodyTilt.h"
#include "effects/rig/ZELK_Visual_Dashboard.h"
#include "effects/rig/ZELK_WheelBlur.h"
#include "vehicle/ai/ZELK_AI.h"
#include "vehicle/drivetrain/ZELK_FuelTank.h"
#include "vehicle/drivetrain/ZELK_Limiter.h"
#include "vehicle/drivetrain/ZELK_Nos.h"
#include "vehicle/recorder/ZELK_Recorder.h"
#include "vehicle/trailer/ZELK_TrailerAttacher.h"

// Stays in this file because its callers are all below. The header only forward-declares the
// modules, and the includes above supply their full types for the search.
template <class Module>
Module* ZELK_OtherAddons::Resolve(ZELK_ModuleSlot<Module>& slot) {
    // The search goes in as a callable, not as a finished result, so the slot decides whether and
    // when it runs.
    return slot.Resolve([this] { return Host().FindInChildren<Module>(); });
}

ZELK_Nos* ZELK_OtherAddons::Nos() { return Resolve(nos); }
ZELK_Visual_Dashboard* ZELK_OtherAddons::Dashboard() { return Resolve(dashboard); }
ZELK_Exterior_Cameras* ZELK_OtherAddons::ExteriorCameras() { return Resolve(exteriorCameras); }
ZELK_Exhausts* ZELK_OtherAddons::Exhausts() { return Resolve(exhausts); }
ZELK_AI* ZELK_OtherAddons::AI() { return Resolve(ai); }
ZELK_Recorder* ZELK_OtherAddons::Recorder() { return Resolve(recorder); }
ZELK_TrailerAttacher* ZELK_OtherAddons::TrailAttacher() { return Resolve(trailAttacher); }
ZELK_Limiter* ZELK_OtherAddons::Limiter() { return Resolve(limiter); }
ZELK_WheelBlur* ZELK_OtherAddons::WheelBlur() { return Resolve(wheelBlur); }
ZELK_FuelTank* ZELK_OtherAddons::FuelTank() { return Resolve(fuelTank); }
ZELK_BodyTilt* ZELK_OtherAddons::BodyTilt() { return Resolve(bodyTilt); }
