/*
 * Builds the drivetrain page for the gearbox, clutch, differentials and boost. Several rows bind a
 * field directly; others need functions because a write has a side effect or its outcome has to be
 * checked. The final drive ratio competes with the engine's automatic gearing, so SetFinalDrive
 * clears a flag on the engine and NoteGearing remembers that flag for putting back. The shift
 * actions share one template, which finds out from the gearbox's state whether the shift has
 * begun. The readouts change nothing and turn live state into a short text.
 */
#include <algorithm>
#include <functional>
#include <stdexcept>
#include <string>

#include "featurelab/catalog/Bindings.h"
#include "vehicle/drivetrain/ZELK_Axle.h"
#include "vehicle/drivetrain/ZELK_Clutch.h"
#include "vehicle/drivetrain/ZELK_Differential.h"
#include "vehicle/drivetrain/ZELK_Engine.h"
#include "vehicle/drivetrain/ZELK_Gearbox.h"
#include "vehicle/drivetrain/ZELK_Nos.h"

using namespace engine;

namespace catalog {

namespace {

// With auto gearing on, the engine would work the ratio out anew.
void SetFinalDrive(Context ctx, float ratio) {
    // The flag belongs to the engine and the ratio to the differentials, so one row touches two
    // components. A vehicle without an engine still gets its ratio. The flag is cleared first, so
    // a hand-set ratio does not stand beside automatic gearing. The Max Speed row of the engine
    // page needs this flag and is held back once it is off.
    if (ZELK_Engine* engine = Find<ZELK_Engine>(ctx)) engine->autoCalculateDifferentialRatio = false;
    SetEach<&ZELK_Differential::finalDriveRatio>(ctx, ratio);
}

// Has to be called before SetFinalDrive, because it reads the flag that SetFinalDrive clears. If
// gearing was automatic and the slider turned that off, running the returned function turns it on
// again.
PutBack NoteGearing(Context ctx) {
    const Ref<ZELK_Engine> engine = Find<ZELK_Engine>(ctx);
    const bool automatic = engine && engine->autoCalculateDifferentialRatio;
    // Both are captured by value, so the function keeps the setting as it was at this moment,
    // whatever happens to the engine's flag in between.
    return [engine, automatic] {
        // With no engine on the vehicle there was no flag to note and there is none to put back.
        if (!engine) return;
        engine->autoCalculateDifferentialRatio = automatic;
        engine->KeepFinalDrives();  // else a top speed that was put back, too, would gear the car for a flat tyre
    };
}

std::string DriveType(Context ctx) {
    // An axle that is missing counts as not powered.
    const auto powered = [](const ZELK_Axle* axle) { return axle && axle->isPower; };
    const bool rear = powered(ctx.V()->RearAxle());
    if (powered(ctx.V()->FrontAxle())) return rear ? "AWD" : "FWD";
    if (rear) return "RWD";
    // Reached when neither the front nor the rear axle is driven. If only the middle one of three
    // axles is powered the text is "Custom"; with no powered axle it is "None".
    return ctx.V()->PoweredAxles().empty() ? "None" : "Custom";
}

std::string Gear(Context ctx) {
    const ZELK_Gearbox& gearbox = The<ZELK_Gearbox>(ctx);
    switch (gearbox.currentGearState.gearState) {
        case ZELK_Gearbox::GearState::Park: return "P";
        case ZELK_Gearbox::GearState::Neutral: return "N";
        case ZELK_Gearbox::GearState::InReverseGear: return "R";
        // currentGear counts from 0, so first gear is stored as 0 and shown as "1". The dots
        // replace the number in this branch alone: park, neutral and reverse keep their letter
        // even while shiftingNow is set.
        default: return gearbox.shiftingNow ? "..." : ToText(gearbox.currentGear + 1);
    }
}

std::string ShiftStatus(Context ctx) { return The<ZELK_Gearbox>(ctx).shiftingNow ? "SHIFTING" : "READY"; }

std::string ReverseStatus(Context ctx) {
    const ZELK_Gearbox& gearbox = The<ZELK_Gearbox>(ctx);
    // Reverse comes before the speed test, so a car that is backing up fast is not told that it is
    // too fast.
    if (gearbox.IsInReverseGear()) return "IN REVERSE";
    // The limit is the gearbox's own, and a speed exactly at it still reads "READY".
    return ctx.V()->speed > gearbox.maxSpeedToShiftReverse ? "TOO FAST" : "READY";
}

// The gearbox ignores what it does not allow, and the panel would say "done".
template <auto shift>
void Shift(Context ctx) {
    ZELK_Gearbox& gearbox = The<ZELK_Gearbox>(ctx);
    // Has to be ruled out first. After the call shiftingNow is the sign that this shift has begun,
    // and one left over from an earlier shift would look the same.
    if (gearbox.shiftingNow) throw std::runtime_error("It is still shifting.");
    // Calls the member function given as the template argument, so one body serves up, down and
    // reverse.
    std::invoke(shift, gearbox);
    if (gearbox.shiftingNow) return;
    const bool upwards = shift == &ZELK_Gearbox::ShiftUp;
    // Speed is named as the reason only for a shift that does not go up. Above the limit a refused
    // ShiftDown or ShiftReverse gives "Slow down first.", while a refused ShiftUp gives "Not from
    // this gear." at whatever speed.
    throw std::runtime_error(!upwards && ctx.V()->speed > gearbox.maxSpeedToShiftReverse ? "Slow down first." : "Not from this gear.");
}

std::string NosLeft(Context ctx) {
    constexpr float kShortestCharge = 0.01f;  // s
    const ZELK_Nos& nos = The<ZELK_Nos>(ctx);
    // The share of a full charge that is left: a timer of 1.5 s out of 3 s gives 0.5. The floor
    // under the divisor keeps a durationTime of 0 from causing a division by zero.
    return ToText(nos.timer / std::max(nos.durationTime, kShortestCharge));
}

}

void BuildDrivetrain(const Table& table) {
    const Table gearbox = table.Needing(Has<ZELK_Gearbox>, "Vehicle has no gearbox component.");
    const Table differentials = table.Needing(HasAny<ZELK_Differential>, "Vehicle has no differential component.");

    // clang-format off
    gearbox.Enum("drivetrain-transmission-type", "Transmission Type", {"Manual", "Automatic", "Automatic (D/N/R/P)"},
        kField<&ZELK_Gearbox::transmissionType>,
        "How gears change: Manual (you shift), Automatic (shifts itself), or Automatic with a D/N/R/P selector like a real automatic car.");
    gearbox.Slider("drivetrain-shift-up-rpm", "Shift-Up RPM", {3000, 8000, "RPM"}, kField<&ZELK_Gearbox::shiftUpRPM>,
        "Engine speed where the automatic gearbox shifts to the next gear. Higher = revvier, sportier shifts; lower = relaxed early "
        "shifts.");
    gearbox.Slider("drivetrain-shift-down-rpm", "Shift-Down RPM", {1000, 5000, "RPM"}, kField<&ZELK_Gearbox::shiftDownRPM>,
        "Engine speed where the automatic gearbox drops a gear. Higher = eager downshifts when slowing; lower = holds the current gear "
        "longer.");
    gearbox.Slider("drivetrain-shift-threshold", "Shift Threshold", {0.1f, 0.9f, "×"}, kField<&ZELK_Gearbox::shiftThreshold>,
        "How much of each gear's speed range is used before shifting up. Higher = holds gears longer for a sportier feel; lower = "
        "short-shifts early.");
    gearbox.Slider("drivetrain-shift-time", "Shift Time", {0, 1.5f, "s"}, kField<&ZELK_Gearbox::shiftingTime>,
        "How long a gear change takes. Lower = instant race-style shifts; higher = slow, deliberate shifts with a torque gap.");
    table.Slider("drivetrain-clutch-inertia", "Clutch Inertia", {0, 0.9f, "×"}, kField<&ZELK_Clutch::clutchInertia>,
        "How quickly the automatic clutch engages and releases. Lower = snappy, aggressive engagement; higher = smooth and gradual.")
        .Needs(Has<ZELK_Clutch>, "Vehicle has no clutch component.");

    differentials.Enum("drivetrain-differential-type", "Differential Type", {"Open", "Limited Slip", "Fully Locked", "Direct"},
        kOnEach<&ZELK_Differential::differentialType>,
        "How engine power splits between left and right wheels. Open = easy cruising, Limited = balanced grip, Locked/Direct = both "
        "wheels spin together (drifty).");
    // GetFirst lets one differential speak for all of them, which holds once SetFinalDrive has
    // given them the same ratio. NoteGearing goes along because putting back the ratio alone would
    // leave automatic gearing off.
    differentials.Slider("drivetrain-final-drive-ratio", "Final Drive Ratio", {2, 6, ":1"},
        {GetFirst<&ZELK_Differential::finalDriveRatio>, SetFinalDrive, NoteGearing},
        "Overall gearing multiplier. Higher = quicker acceleration but lower top speed; lower = taller gearing for a higher top speed.");
    table.Readout("drivetrain-drive-type", "Drive Type", DriveType,
        "Which wheels are powered right now: front (FWD), rear (RWD), or all (AWD). Read live from the vehicle's drivetrain.")
        .Needs(Has<ZELK_Axles>, "Vehicle has no axle manager.");

    gearbox.Readout("drivetrain-gear-readout", "Current Gear", Gear,
        "The gear the vehicle is in right now: P, R, N, or the forward gear number. Shows '...' while a shift is in progress.");
    gearbox.Action("drivetrain-shift-up-action", "Shift Up", {Shift<&ZELK_Gearbox::ShiftUp>, ShiftStatus},
        "Shift to the next gear. Works in any transmission mode; from reverse it goes to 1st.");
    gearbox.Action("drivetrain-shift-down-action", "Shift Down", {Shift<&ZELK_Gearbox::ShiftDown>, ShiftStatus},
        "Drop one gear. At 1st gear this tries reverse instead, which only works near standstill.");
    // Has a status of its own, since speed can stand in the way of reverse as well as a shift in
    // progress.
    gearbox.Action("drivetrain-shift-reverse-action", "Shift to Reverse", {Shift<&ZELK_Gearbox::ShiftReverse>, ReverseStatus},
        "Put the gearbox in reverse. Quietly refused while still rolling forward faster than about 20 km/h — slow down first.");
    table.Readout("drivetrain-nos-amount", "NOS Remaining", NosLeft,
        "How much nitrous boost is left, as a share of a full tank. Refills on its own after a short pause when boost is not being used.")
        .Needs(Has<ZELK_Nos>, "Vehicle has no NOS addon.");
    // clang-format on
}

}
