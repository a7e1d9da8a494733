/*
 * Fills the catalog with the rows of the driving assists: switches and strengths that write into
 * the vehicle's ZELK_Stability and ZELK_Input, and readouts of the current state. BuildAssists
 * derives two tables that carry a required component, and a row made through one of them shares
 * that requirement. Bindings built from a member's address carry most values. Two functions cover
 * what such a binding can't: SetSpinDamping also touches the rigid body, and Authority turns the
 * handbrake input into a figure. Neither keeps state of its own; both go through the context to
 * the vehicle.
 */
#include <string>

#include "engine/physics/RigidBody.h"
#include "featurelab/catalog/Bindings.h"
#include "vehicle/control/ZELK_Input.h"
#include "vehicle/control/ZELK_Stability.h"
#include "vehicle/drivetrain/ZELK_Limiter.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;

namespace catalog {

namespace {

// The helper writes the body's damping in each step, and would leave its last value behind.
void SetSpinDamping(Context ctx, bool on) {
    constexpr float kDampingWithoutPreset = 0.1f;  // 1/s
    // The flag is written on both paths. Switching on ends after it, as the helper itself supplies
    // the damping from then on; only switching off has to give the body a value.
    The<ZELK_Stability>(ctx).angularDragHelper = on;
    if (on) return;
    // Asked for at the moment of switching off, so the damping follows the preset the vehicle has
    // by then. The pointer can be null, and then the constant above applies.
    const ZELK_Settings::BehaviorType* const preset = ctx.V()->GetVehicleBehaviorType();
    // The value comes from the preset and not from a note of the earlier one, so a damping that
    // other code had set before the helper ran does not come back.
    The<RigidBody>(ctx).angularDamping = preset ? preset->angularDrag : kDampingWithoutPreset;
}

// Falls as the handbrake rises: an input of 0.3 gives 0.7, and 1 gives 0. The clamp keeps the
// figure within 0 to 1 if the input leaves that range.
std::string Authority(Context ctx) { return ToText(Clamp01(1 - ctx.V()->handbrakeInput_V)); }

}

// Each row pairs an id and a label with access to live data. The ids are plain strings, so the
// compiler won't notice a duplicate or a changed one.
void BuildAssists(const Table& table) {
    // The condition is handed over as a function and not called here, so it can be tested against
    // the vehicle of a later context. The bindings depend on it: they reach the component through
    // The, whose result is used as a reference and can't stand for an absent one.
    const Table stability = table.Needing(Has<ZELK_Stability>, "Requires the optional ZELK_Stability component.");
    const Table input = table.Needing(Has<ZELK_Input>, "Requires the optional ZELK_Input component.");

    // clang-format off
    stability.Toggle("abs", "ABS", kField<&ZELK_Stability::ABS>,
        "Anti-lock braking. Stops the wheels locking up under hard braking so you keep steering control. Off = wheels can lock and skid.")
        .Reason("ZELK_Stability is an optional child component; the vehicle's Stability accessor looks it up among the children and "
                "returns null when it is absent.");
    // The strength can be set whether or not the switch above is on, because neither binding looks
    // at the other's field.
    stability.Slider("abs-intensity", "ABS Strength", {0, 1}, kField<&ZELK_Stability::ABSIntensity>,
        "How strongly the anti-lock system releases the brakes when a wheel starts to lock. 0 = barely helps, 1 = full assist.");
    stability.Toggle("esp", "Stability Control (ESP)", kField<&ZELK_Stability::ESP>,
        "Electronic stability. Brakes individual wheels to stop the car spinning out or plowing wide in corners.");
    stability.Slider("esp-intensity", "ESP Strength", {0, 1}, kField<&ZELK_Stability::ESPIntensity>,
        "How hard stability control fights a slide. Low = subtle nudges, high = firm corrections. Also scales the engine power cut in "
        "Normal mode.");
    // The position of a label is the number stored: Get casts the enumerator to int and Set casts
    // the index back. "Normal" is 0 and "Sport" is 1, so the labels have to keep to the values of
    // espMode's enumerators.
    stability.Enum("esp-mode", "ESP Mode", {"Normal", "Sport"}, kField<&ZELK_Stability::espMode>,
        "Normal cuts engine power during corrections. Sport keeps power on and only brakes wheels, letting the car slide a little more "
        "before help arrives.");
    stability.Slider("esp-preserve-speed", "ESP Speed Preservation", {0, 1}, kField<&ZELK_Stability::preserveSpeedFactor>,
        "How much speed the car keeps while stability control brakes. 0 = realistic (corrections slow you down), 1 = arcade (no speed "
        "loss).");
    stability.Toggle("tcs", "Traction Control (TCS)", kField<&ZELK_Stability::TCS>,
        "Cuts power when the driven wheels spin up under throttle, keeping launches and corner exits clean.");
    stability.Slider("tcs-intensity", "TCS Strength", {0, 1}, kField<&ZELK_Stability::TCSIntensity>,
        "How aggressively traction control trims power when the wheels spin. Higher = cleaner grip, lower = more wheelspin allowed.");
    stability.Toggle("steering-helper", "Steering Helper", kField<&ZELK_Stability::steeringHelper>,
        "Gently steers the car back into line when the rear starts to slide — like an invisible co-driver on the wheel.");
    stability.Slider("steering-helper-strength", "Steering Helper Strength", {0, 1}, kField<&ZELK_Stability::steerHelperStrength>,
        "How much the steering helper corrects your line. Higher = more stable but less lively feel.");
    stability.Toggle("traction-helper", "Traction Helper", kField<&ZELK_Stability::tractionHelper>,
        "Stiffens the front tires' side grip when the car leans hard, reducing wobble and fishtailing at speed.");
    stability.Slider("traction-helper-strength", "Traction Helper Strength", {0, 1}, kField<&ZELK_Stability::tractionHelperStrength>,
        "How much extra front-tire side grip the helper adds under load. Higher = calmer and more planted at speed.");
    // Reading is the plain field, but writing goes through SetSpinDamping. With kField here the
    // switch would change the flag alone, and the body would keep the damping the helper wrote
    // last.
    stability.Toggle("angular-drag-helper", "Spin Damping Helper", {Get<&ZELK_Stability::angularDragHelper>, SetSpinDamping},
        "Damps fast rotation as speed rises so the car resists sudden spins. Turning it off restores normal rotation damping.")
        .Reason("Requires the optional ZELK_Stability component; the vehicle's body is always there.");
    stability.Slider("angular-drag-helper-strength", "Spin Damping Strength", {0, 1}, kField<&ZELK_Stability::angularDragHelperStrength>,
        "How much rotation damping is added as speed rises. Higher = harder to spin the car out.");

    // Rows made through input ask for ZELK_Input alone, so a missing ZELK_Stability does not rule
    // them out.
    input.Toggle("counter-steering", "Auto Counter-Steer", kField<&ZELK_Input::counterSteering>,
        "Automatically steers slightly against a slide for you, making drifts easier to hold and recover.")
        .Reason("ZELK_Input is an optional child component; ZELK_MainComponent.Inputs returns null when absent.");
    input.Slider("counter-steer-factor", "Counter-Steer Amount", {0, 1}, kField<&ZELK_Input::counterSteerFactor>,
        "How much automatic opposite-lock is applied during a slide. 0 = none, 1 = strong correction.");
    input.Toggle("steering-limiter", "Steering Limiter", kField<&ZELK_Input::steeringLimiter>,
        "Limits how far you can steer at speed so the front tires don't scrub and tuck. Starts at 14.4 km/h and acts in full from 28.8 "
        "km/h.");
    input.Toggle("cruise-control", "Cruise Control", kField<&ZELK_Input::cruiseControl>,
        "Holds your chosen speed with automatic throttle. Cancels itself the moment you press the brake.");
    // The slider's value is stored as it stands, without conversion, so the field is read and
    // written in the unit shown.
    input.Slider("cruise-target-speed", "Cruise Target Speed", {10, 240, "km/h"}, kField<&ZELK_Input::cruiseTargetSpeed>,
        "The speed cruise control tries to hold. It only adds throttle — above target it simply coasts back down.");
    input.Toggle("hill-start-assist", "Hill-Start Assist", kField<&ZELK_Input::hillStartAssist>,
        "Holds the brakes for you when stopped on a slope, releasing as you step on the throttle. Works in forward gears.");
    input.Readout("hill-hold-lamp", "Hill Hold Active", AsText<&ZELK_Input::hillHoldActive>,
        "Lights up while hill-start assist is actively holding the car on a slope.");
    // Made from the bare table, because neither derived table asks about ZELK_Limiter; Needs
    // attaches the condition to this one row.
    table.Readout("speed-limiter-status", "Speed Limiter Active", AsText<&ZELK_Limiter::limitingNow>,
        "Shows when the per-gear speed limiter is actively holding the car below its cap for the current gear.")
        .Needs(Has<ZELK_Limiter>,
               "ZELK_Limiter is an optional addon reached only via ZELK_OtherAddons — no Limiter accessor exists on the controller "
               "itself; both links can be null.");
    input.Toggle("auto-reverse", "Auto Reverse", kField<&ZELK_Input::autoReverse>,
        "With an automatic gearbox, holding the brake at a stop shifts into reverse, and pressing forward again shifts back out.");
    input.Toggle("inverse-throttle-on-reverse", "Swap Pedals In Reverse", kField<&ZELK_Input::inverseThrottleBrakeOnReverse>,
        "While reversing, swaps the pedals so throttle means go faster backwards and brake slows you down. Automatic gearbox only.");
    stability.Readout("assist-authority", "Assist Authority", Authority,
        "How much authority the driving assists have right now. Pulling the handbrake fades ABS, ESP, TCS and helpers toward zero — by "
        "design.")
        .Reason("The factor only shapes behavior when ZELK_Stability exists; the source field handbrakeInput_V lives on the controller "
                "and is always present.");
    // clang-format on
}

}
