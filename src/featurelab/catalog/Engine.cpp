/*
 * Builds the engine page: torque, rev range, launch control, friction, inertia and the automatic
 * gearing that ties the gear ratios to a top speed. Many fields are bound directly, but the
 * redline and the gearing switch have setters, because a change to either can call for new
 * gearing. Both setters write their value first and then end in RegearIfAutomatic, which reads the
 * flag back from the engine. The same flag decides whether the Max Speed row can be used.
 */
#include <string>

#include "featurelab/catalog/Bindings.h"
#include "vehicle/drivetrain/ZELK_Engine.h"

using namespace engine;

namespace catalog {

namespace {

void RegearIfAutomatic(Context ctx) {
    ZELK_Engine& engine = The<ZELK_Engine>(ctx);
    // With automatic gearing off the call is skipped, so a final drive ratio set by hand on the
    // drivetrain page is left alone.
    if (engine.autoCalculateDifferentialRatio) engine.UpdateMaximumSpeed();
}

void SetRedLine(Context ctx, float rpm) {
    Set<&ZELK_Engine::maxEngineRPM, &ZELK_Engine::CheckAndCreateNMCurve>(ctx, rpm);
    // A gear's top speed grows with the revs it may reach. At an unchanged ratio, a redline raised
    // from 7000 to 8000 would let the car run a seventh faster, past the Max Speed it is geared
    // for. The new redline therefore has to be in place before this call.
    RegearIfAutomatic(ctx);
}

void SetAutoGearing(Context ctx, bool on) {
    // Written before the call below, which reads it. Switching on therefore regears at once, while
    // switching off leaves the present ratio as the starting point for tuning by hand.
    The<ZELK_Engine>(ctx).autoCalculateDifferentialRatio = on;
    RegearIfAutomatic(ctx);
}

}

void BuildEngine(const Table& table) {
    const Table engine = table.Needing(Has<ZELK_Engine>, "Engine sub-component may be missing (lazy null-returning property).");
    constexpr const char* kAnyVehicle = "Any ZELK vehicle.";

    // clang-format off
    engine.Slider("engine-max-torque", "Max Torque", {50, 1000, "Nm"}, kField<&ZELK_Engine::maximumTorqueAsNM>,
        "Peak pulling power of the engine in newton-meters. Higher = harder acceleration; lower makes the car feel tame.")
        .Reason("Engine is a lazy property on ZELK_MainComponent that returns null when the vehicle has no ZELK_Engine child.")
        .Hint("Any ZELK vehicle (all have an engine).");
    // Reads the field directly but writes through SetRedLine, so that the torque curve and the
    // gearing follow the slider.
    engine.Slider("engine-max-rpm", "Max Engine RPM", {5000, 10000, "RPM"}, {Get<&ZELK_Engine::maxEngineRPM>, SetRedLine},
        "The engine's redline. Higher lets each gear stretch further before the limiter kicks in and reshapes the power band toward the "
        "top end.")
        .Hint(kAnyVehicle);
    // Idle speed bears on the torque curve as well, so the curve check is named beside the field;
    // the gearing is not touched. This range ends at 1500 and that of the redline starts at 5000,
    // so the two sliders cannot cross.
    engine.Slider("engine-min-rpm", "Min Engine RPM (Idle)", {400, 1500, "RPM"},
        kField<&ZELK_Engine::minEngineRPM, &ZELK_Engine::CheckAndCreateNMCurve>,
        "Idle speed of the engine. Higher keeps the engine spinning faster at rest and fattens low-end response; lower gives a lazier "
        "idle.")
        .Hint(kAnyVehicle);
    engine.Toggle("engine-rev-limiter", "Rev Limiter", kField<&ZELK_Engine::engineRevLimiter>,
        "Cuts fuel just below the redline to protect the engine — the classic stutter at max revs. Off removes the stutter and lets revs "
        "pin at the ceiling.")
        .Hint(kAnyVehicle);
    engine.Toggle("engine-launch-control", "Launch Control", kField<&ZELK_Engine::launchControlEnabled>,
        "Holds engine revs at a launch-friendly RPM while you stand on the throttle at a standstill, for consistent hard launches. Arms "
        "automatically.");
    engine.Readout("engine-launch-armed-lamp", "Launch ARMED", AsText<&ZELK_Engine::launchControlActive>,
        "Lights while launch control is holding the revs for a launch. Stand still and hold the throttle to arm it — it engages on its "
        "own.");
    engine.Slider("engine-friction", "Engine Friction", {0, 1}, kField<&ZELK_Engine::engineFriction>,
        "How much internal drag the engine has. Higher makes revs fall faster when you lift off the throttle; lower keeps the engine "
        "spinning freely.");
    // Stops at 0.01, while friction may go down to 0, so this slider cannot give the engine an
    // inertia of zero.
    engine.Slider("engine-inertia", "Engine Inertia", {0.01f, 1}, kField<&ZELK_Engine::engineInertia>,
        "How heavy the engine's spinning parts feel. Lower = revs jump instantly with the pedal; higher = slow, truck-like rev buildup.");
    // SetFinalDrive on the drivetrain page clears the same flag, so this toggle can go off without
    // being touched here.
    engine.Toggle("engine-auto-diff-ratio", "Auto Gearing (Top Speed Match)",
        {Get<&ZELK_Engine::autoCalculateDifferentialRatio>, SetAutoGearing},
        "Automatically re-gears the car so its top speed matches the Max Speed slider. Off lets you hand-tune gearing; Max Speed then "
        "becomes a label.")
        .Hint(kAnyVehicle);
    // Hangs on the plain table with a condition of its own, because an engine alone is not enough:
    // its automatic gearing has to be on as well.
    table.Slider("engine-max-speed", "Max Speed", {80, 400, "km/h"}, kField<&ZELK_Engine::maximumSpeed>,
        "Target top speed in km/h. The car re-gears itself on the fly to top out at this value. Only active while Auto Gearing is on.")
        .Needs(Get<&ZELK_Engine::autoCalculateDifferentialRatio>,
               "Needs an engine with Auto Gearing on: without it the engine does not follow this value, so the slider would do nothing.");
    engine.Readout("engine-rev-cut-lamp", "Rev Cut", AsText<&ZELK_Engine::cutFuel>,
        "Lights whenever fuel is being cut — by the rev limiter at redline, by launch control holding revs, or by a speed limiter.");
    // clang-format on
}

}
