/*
 * Adds the rows for aerodynamics, damping, rotation, tire force height and handling presets to a
 * table. BuildPhysicsAero joins labels and ranges to bindings, whose functions look their module
 * up again when they run, so a row is not tied to the vehicle of the moment it was built. Helpers
 * stand in where writing one field is not enough: a new center of mass or inertia scale must be
 * followed by RecomputeInertia, and the Note functions capture state that the slider's own value
 * does not cover.
 */
#include <string>

#include "engine/physics/RigidBody.h"
#include "featurelab/catalog/Bindings.h"
#include "vehicle/ZELK.h"
#include "vehicle/car/ZELK_AeroDynamics.h"
#include "vehicle/settings/ZELK_RuntimeSettings.h"
#include "vehicle/settings/ZELK_Settings.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;

namespace catalog {

namespace {

using Aero = ZELK_AeroDynamics;
using Wheel = ZELK_WheelCollider;

// The force is a template argument, so each readout gets a plain function of the context, with no
// captured state. The format leaves out decimals, which would flicker without telling more.
template <auto force>
std::string Newtons(Context ctx) {
    return ToText(Get<force>(ctx), "F0") + " N";
}

// Has is asked first because The would throw on a car without the component. Such a car has
// nothing here that competes for the damping, so the slider is free.
bool DampingIsFree(Context ctx) { return !Has<Aero>(ctx) || !The<Aero>(ctx).ignoreRigidbodyDragOnAccelerate; }

// While the throttle cuts the drag, the module remembers the damping that it found, and would write that back after a reset.
PutBack NoteDamping(Context ctx) {
    // The body is required and throws when missing, while the aerodynamics may be absent and are
    // then held as a null Ref. Both are captured now, so the undo reaches the same car even if
    // another becomes active.
    const Ref<RigidBody> body = &The<RigidBody>(ctx);
    // The damping is written last, so that it stands whatever Reload does to the body.
    return [aero = Ref<Aero>(Find<Aero>(ctx)), body, damping = body->linearDamping] {
        if (aero) aero->Reload();
        body->linearDamping = damping;
    };
}

float ComHeight(Context ctx) { return The<Aero>(ctx).COM()->LocalPosition().y; }

// Changes the height alone: with the marker at (0, 0.5, 0.1) and a height of 0.2, the offset
// becomes (0, 0.2, 0.1). The inertia is recomputed afterwards because it depends on where the
// center of mass lies.
void SetComHeight(Context ctx, float height) {
    Aero& aero = The<Aero>(ctx);
    const Vector3 marker = aero.COM()->LocalPosition();
    aero.SetCOMOffset({marker.x, height, marker.z});
    aero.RecomputeInertia();
}

// The order matters: the values 0, 1 and 2 index inertiaTensorScale as x, y and z.
enum Axis { kPitch, kYaw, kRoll };

// Writes one axis and leaves the other two as they are. The mode has to be Multiplier for the
// number to be used as a factor, and both must be set before RecomputeInertia reads them.
template <Axis axis>
void SetInertiaScale(Context ctx, float factor) {
    Aero& aero = The<Aero>(ctx);
    aero.inertiaTensorScale[axis] = factor;
    aero.inertiaTensorMode = Aero::InertiaTensorMode::Multiplier;
    aero.RecomputeInertia();
}

// SetInertiaScale switches the mode as a side effect, so putting the old factor back would still
// leave Multiplier in force. The closure holds the earlier mode and recomputes once it is back.
PutBack NoteInertiaMode(Context ctx) {
    const Ref<Aero> aero = &The<Aero>(ctx);
    return [aero, mode = aero->inertiaTensorMode] {
        aero->inertiaTensorMode = mode;
        aero->RecomputeInertia();
    };
}

template <Axis axis>
constexpr Binding<float> kInertiaScale{[](Context ctx) { return The<Aero>(ctx).inertiaTensorScale[axis]; }, SetInertiaScale<axis>,
                                       NoteInertiaMode};

// The first wheel speaks for the whole car, so the slider shows its value even if other wheels
// differ. On an empty list at(0) throws std::out_of_range; the row's HasAny condition is there to
// prevent that. A destroyed first wheel passes that condition and yields the fallback of 0.1 m.
float ForceHeight(Context ctx) {
    constexpr float kWithoutWheel = 0.1f;  // m
    const Ref<Wheel> first = All<Wheel>(ctx).at(0);
    return first ? first->ForceAppPointDistance() : kWithoutWheel;
}

constexpr Binding<float> kForceHeight{ForceHeight, SetEach<&Wheel::ForceAppPointDistance, &Wheel::SetForceAppPointDistance>};

// The handling presets, and after them "Off"

std::vector<std::string> PresetLabels() {
    std::vector<std::string> labels;
    for (const auto& preset : ZELK_RuntimeSettings::ZELKSettingsInstance().behaviorTypes) labels.push_back(preset.behaviorName);
    labels.push_back("Off");
    return labels;
}

// Doubles as the index of "Off", which comes right after the last preset. With 4 presets, 0 to 3
// select one and 4 means off.
int PresetCount(Context ctx) { return static_cast<int>(ctx.S().behaviorTypes.size()); }
bool HasPresets(Context ctx) { return PresetCount(ctx) > 0; }
// The stored index counts only while a preset is selected; otherwise the answer is the "Off"
// entry. With 4 presets and none selected, this gives 4.
int Preset(Context ctx) { return ctx.S().SelectedBehaviorType() ? ctx.S().behaviorSelectedIndex : PresetCount(ctx); }

// An index outside the presets, negative ones included, clears the behavior. With 4 presets, 2
// selects the third, while 4 fails the test and turns preset control off.
void SetPreset(Context ctx, int index) {
    if (index >= 0 && index < PresetCount(ctx)) ZELK::SetBehavior(index);
    else ZELK::ClearBehavior();
}

}

void BuildPhysicsAero(const Table& table) {
    // Rows added through this narrowed table share its condition and need not state it again.
    const Table aero = table.Needing(Has<Aero>, "Needs the aerodynamics component.");
    const Table inertia = table.Needing(Get<&Aero::overrideInertiaTensor>, "Consumed only while overrideInertiaTensor is on.");

    // clang-format off
    aero.Slider("phys-downforce", "Downforce", {0, 100}, kField<&Aero::downForce>,
        "Presses the car onto the road as speed builds. The force grows up to the vehicle's downforce limit.")
        .Reason("ZELK_AeroDynamics is an optional child component; ZELK_MainComponent.AeroDynamics returns null when absent.")
        .Hint("Per-vehicle (active player vehicle).");
    aero.Readout("phys-downforce-applied", "Applied Downforce", Newtons<&Aero::AppliedDownforceN>,
        "Shows the downward force applied in the last physics step in newtons.");
    aero.Readout("phys-air-resistance-applied", "Applied Air Resistance", Newtons<&Aero::AppliedAirResistanceN>,
        "Shows the aerodynamic drag applied in the last physics step in newtons.");
    // Sits on the plain table because the damping belongs to the body, which a car has without the
    // aerodynamics too. NoteDamping is the third part of the binding, since a write of the old
    // number alone would not clear what the module remembers.
    table.Slider("phys-air-drag", "Air Drag (Body Damping)", {0, 1},
        {Get<&RigidBody::linearDamping>, Set<&RigidBody::linearDamping>, NoteDamping},
        "Overall movement damping on the car body. Higher = the car coasts to a stop sooner and tops out at a lower speed.")
        .Needs(DampingIsFree,
               "While Cut Drag On Throttle is on, the aerodynamics component overwrites the body's damping in every physics step with "
               "its default drag times (1 - throttle); the slider would only fight it.");
    // Turning this on makes DampingIsFree false, which takes the Air Drag slider out of use.
    aero.Toggle("phys-ignore-drag-on-accel", "Cut Drag On Throttle", kField<&Aero::ignoreRigidbodyDragOnAccelerate>,
        "Fades body drag out while you hold the throttle, so acceleration feels punchier. Drag returns as you lift off the pedal.")
        .Reason("Field lives on the optional ZELK_AeroDynamics component.");

    aero.Slider("phys-com-height", "Center of Mass Height", {-0.5f, 1.5f}, {ComHeight, SetComHeight},
        "Raises or lowers the car's balance point. Lower = flatter, more stable cornering; higher = more body roll and easier rollovers.")
        .Reason("COM handling lives on ZELK_AeroDynamics; the COM property auto-creates a 'COM' child if missing, but the component "
                "itself may be absent.");
    aero.Toggle("phys-inertia-override", "Custom Rotation Inertia", kField<&Aero::overrideInertiaTensor, &Aero::RecomputeInertia>,
        "Take manual control of how easily the car rotates. On enables the pitch, yaw and roll sliders below; off returns to the physics "
        "engine's automatic inertia.")
        .Reason("Inertia tuning lives on the optional ZELK_AeroDynamics component.");
    inertia.Slider("phys-inertia-pitch", "Pitch Inertia (X)", {0.25f, 3, "x"}, kInertiaScale<kPitch>,
        "Resistance to nose-diving and squatting. Lower = livelier pitch under braking and throttle; higher = a calmer, heavier feel.")
        .Reason("inertiaTensorScale is consumed only while the override is active — slider is meaningless (inert) with the override off.");
    inertia.Slider("phys-inertia-yaw", "Yaw Inertia (Y)", {0.25f, 3, "x"}, kInertiaScale<kYaw>,
        "Resistance to turning left/right. Lower = snappier direction changes and easier spins; higher = more stable and slower to "
        "rotate.");
    inertia.Slider("phys-inertia-roll", "Roll Inertia (Z)", {0.25f, 3, "x"}, kInertiaScale<kRoll>,
        "Resistance to leaning side to side in corners. Lower = quicker, livelier body lean; higher = slower, more damped roll.");
    // The condition also guards ForceHeight, which reads entry 0 without looking at the size.
    table.Slider("phys-force-app-point", "Tire Force Height", {0, 0.25f, "m"}, kForceHeight,
        "Sets tire force height above the contact point, along the suspension axis. This changes the leverage of tire forces on the body.")
        .Needs(HasAny<Wheel>, "Needs at least one ZELK_WheelCollider; the array getter re-scans children when empty.");
    table.Slider("phys-max-angular-velocity", "Max Spin Rate", {0.5f, 20, "rad/s"}, kField<&RigidBody::maxAngularSpeed>,
        "Caps how fast the car can rotate overall. Lower stops violent spins after big hits; higher allows wilder spin-outs.");

    // The labels are fetched once, when the table is built, while Preset and SetPreset count the
    // presets at each call. The two must agree in number and order, or an entry would select
    // another preset than it names.
    table.Enum("phys-behavior-preset", "Handling Preset", PresetLabels(), {Preset, SetPreset},
        "Applies a whole handling personality (grip, helpers, suspension feel) to every car in the scene. Off stops preset control but "
        "keeps current values.")
        .Needs(HasPresets, "Needs the behaviorTypes preset array on the runtime settings clone.");
    table.Toggle("phys-lock-manual-tuning", "Lock Manual Tuning", kField<&ZELK_CarController::ineffectiveBehavior>,
        "Protects this car's slider tweaks from being overwritten when a handling preset is applied. Turn on before hand-tuning.");
    table.Readout("phys-mass", "Vehicle Mass", AsText<&RigidBody::mass>,
        "The car's total weight in kilograms. Heavier cars accelerate and stop more slowly but carry more momentum through impacts.");
    // clang-format on
}

}
