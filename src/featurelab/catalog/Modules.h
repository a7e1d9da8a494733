// Where the bindings find each kind of module, at the moment of the call.
#pragma once

#include <vector>

#include "camera/ZELK_CrashCamera.h"
#include "effects/audio/ZELK_Audio.h"
#include "effects/lights/ZELK_LightCones.h"
#include "effects/lights/ZELK_Lights.h"
#include "effects/particles/ZELK_Exhausts.h"
#include "featurelab/catalog/Table.h"
#include "replay/ZELK_ReplayDirector.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/car/ZELK_OtherAddons.h"
#include "vehicle/drivetrain/ZELK_Axles.h"

// Turns the Context of a call into the module that a binding wants to read or change. Find gives
// one module or null through a specialisation per type; Has asks whether there is one, and The
// throws when there is none. All, HasAny, First and Each serve the kinds that a vehicle keeps in
// lists. Nothing is cached here, so a result is for the call at hand and not for keeping.
// ZELK_Exhaust is declared without its header because the list holds it through Ref.
class ZELK_Exhaust;

namespace catalog {

// Null: there is none. Without a vehicle, those of a vehicle throw.
template <class Module>
Module* Find(Context) = delete;

// clang-format off
template <> inline ZELK_CarController* Find(Context ctx)     { return ctx.V().get(); }
// The compiler works out Module from the return type, so a new kind needs just one more line like
// these. A type without one hits the deleted template and fails to compile.
template <> inline engine::RigidBody* Find(Context ctx)      { return ctx.V()->Rigid(); }
template <> inline ZELK_Input* Find(Context ctx)             { return ctx.V()->Inputs(); }
template <> inline ZELK_Stability* Find(Context ctx)         { return ctx.V()->Stability(); }
template <> inline ZELK_Engine* Find(Context ctx)            { return ctx.V()->Engine(); }
template <> inline ZELK_Clutch* Find(Context ctx)            { return ctx.V()->Clutch(); }
template <> inline ZELK_Gearbox* Find(Context ctx)           { return ctx.V()->Gearbox(); }
template <> inline ZELK_Axles* Find(Context ctx)             { return ctx.V()->AxleManager(); }
template <> inline ZELK_AeroDynamics* Find(Context ctx)      { return ctx.V()->AeroDynamics(); }
template <> inline ZELK_Audio* Find(Context ctx)             { return ctx.V()->Audio(); }
// The same call as for ZELK_Audio: one object answers for both types, and a null stays null when
// the pointer is converted.
template <> inline ZELK_AudioSounds* Find(Context ctx)       { return ctx.V()->Audio(); }
template <> inline ZELK_Lights* Find(Context ctx)            { return ctx.V()->Lights(); }
template <> inline ZELK_LampSwitches* Find(Context ctx)      { return ctx.V()->Lights(); }
// Searched for below the host at each call, switched-off objects included, so cones that are
// turned off still count as present.
template <> inline ZELK_LightCones* Find(Context ctx)        { return ctx.V()->Host().FindBelow<ZELK_LightCones>(engine::Inactive::Include); }
template <> inline ZELK_Damage* Find(Context ctx)            { return ctx.V()->Damage(); }
template <> inline ZELK_DamageMechanics* Find(Context ctx)   { return ctx.V()->DamageMechanics(); }
template <> inline ZELK_DeformationSolver* Find(Context ctx) { return ctx.V()->DeformationSolver(); }
// The member pointer tells Addon which of the add-ons to fetch.
template <> inline ZELK_Limiter* Find(Context ctx)           { return ctx.V()->Addon(&ZELK_OtherAddons::Limiter); }
template <> inline ZELK_Nos* Find(Context ctx)               { return ctx.V()->Addon(&ZELK_OtherAddons::Nos); }
template <> inline ZELK_FuelTank* Find(Context ctx)          { return ctx.V()->Addon(&ZELK_OtherAddons::FuelTank); }
template <> inline ZELK_Exhausts* Find(Context ctx)          { return ctx.V()->Addon(&ZELK_OtherAddons::Exhausts); }
template <> inline ZELK_WheelBlur* Find(Context ctx)         { return ctx.V()->Addon(&ZELK_OtherAddons::WheelBlur); }
template <> inline ZELK_Recorder* Find(Context ctx)          { return ctx.V()->Addon(&ZELK_OtherAddons::Recorder); }
template <> inline ZELK_TrailerController* Find(Context ctx) { return ctx.V()->ConnectedTrailer(); }
template <> inline ZELK_Camera* Find(Context ctx)            { return ctx.Cam().get(); }
// The address of a reference, so Has<ZELK_Settings> is true whenever the context can give
// settings.
template <> inline ZELK_Settings* Find(Context ctx)          { return &ctx.S(); }
template <> inline ZELK_CrashCamera* Find(Context)           { return &ZELK_CrashCamera::Instance(); }
template <> inline ZELK_ReplayDirector* Find(Context)        { return ZELK_ReplayDirector::Current(); }
// clang-format on

template <>
inline ZELK_TireDeformation* Find(Context ctx) {
    // Must stay below the specialisation for ZELK_Axles, which has to be declared before it is
    // used here. Without axles the answer is null, not a throw.
    ZELK_Axles* const axles = Find<ZELK_Axles>(ctx);
    return axles ? axles->TireDeformation() : nullptr;
}

template <class Module>
bool Has(Context ctx) {
    return Find<Module>(ctx) != nullptr;
}

template <class Module>
Module& The(Context ctx) {  // throws MissingObject
    // Looked up once, so the pointer tested is the pointer returned. Since typeid needs the
    // complete type, callers must include the module's header.
    Module* const module = Find<Module>(ctx);
    if (!module) engine::ThrowMissingObject(typeid(Module));
    return *module;
}

// The kinds of which a vehicle has several. A list may hold destroyed ones.
template <class Module>
using List = std::vector<engine::Ref<Module>>;

template <class Module>
const List<Module>& All(Context) = delete;

// clang-format off
template <> inline const List<ZELK_WheelCollider>& All(Context ctx) { return ctx.V()->AllWheelColliders(); }
template <> inline const List<ZELK_Differential>& All(Context ctx)  { return ctx.V()->Differentials(); }
// Goes through The, so without the exhausts add-on HasAny, First and Each throw for this kind; ask
// Has<ZELK_Exhausts> first.
template <> inline const List<ZELK_Exhaust>& All(Context ctx)       { return The<ZELK_Exhausts>(ctx).Exhaust(); }
// clang-format on

template <class Module>
bool HasAny(Context ctx) {
    // Counts entries, not live modules: a list that holds one destroyed wheel still gives true.
    return !All<Module>(ctx).empty();
}

template <class Module>
Module& First(Context ctx) {  // throws MissingObject
    // The test keeps front() away from an empty list, where calling it is undefined. Just the
    // front entry is looked at, with no search for a later live one.
    return *(HasAny<Module>(ctx) ? All<Module>(ctx).front() : nullptr);
}

template <class Module, class Visit>
void Each(Context ctx, Visit visit) {
    // Walks the vehicle's own list, not a copy, so visit must not add or remove entries.
    for (const engine::Ref<Module>& module : All<Module>(ctx))
        if (module) visit(*module);
}

}
