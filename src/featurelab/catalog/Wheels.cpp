/*
 * Adds the wheel and tire entries to the catalog. BuildWheels derives three tables from the one it
 * gets, each with its own condition, and binds their entries to members of the wheels or of the
 * tire module. Most wheel settings go through ready-made bindings, which read and write a member
 * directly. Spring and damper need more, because each lives in two places: kRate joins a getter, a
 * setter that writes both, and a note that can put both back for every wheel.
 */
#include <string>
#include <vector>

#include "damage/tire/ZELK_TireDeformation.h"
#include "featurelab/catalog/Bindings.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;

namespace catalog {

namespace {

using Wheel = ZELK_WheelCollider;

// The order matters: front() may be asked for only once HasAny has shown that the list is not
// empty. The second half then turns down a list whose first slot holds no wheel, since GetFirst
// reads the rates from there.
bool HasFirstWheel(Context ctx) { return HasAny<Wheel>(ctx) && All<Wheel>(ctx).front(); }

// A rate of the suspension is written twice: as it acts, and as the base that the next preset multiplies.

void SetSpring(Wheel& wheel, float spring) { wheel.SetSuspensionForces(spring, wheel.SuspensionDamper()); }
void SetDamper(Wheel& wheel, float damper) { wheel.SetSuspensionForces(wheel.SuspensionSpring(), damper); }

// base is the member that keeps the base rate, rate the getter of the acting one, and write the
// function that sets it. If the base were left out, the next preset would multiply the old value
// and the slider's setting would be lost.
template <auto base, auto rate, auto write>
void SetRate(Context ctx, float value) {
    SetEach<base>(ctx, value);
    SetEach<rate, write>(ctx, value);
}

// Must run before SetRate, as it records what the wheels have at that moment. The slider gives all
// wheels one value, while they may have started with different ones: with springs of 40000 in
// front and 50000 behind, a change to 60000 can be undone only from a note for each wheel.
template <auto base, auto rate, auto write>
PutBack NoteRate(Context ctx) {
    struct Noted {
        Ref<Wheel> wheel;
        float baseRate, actingRate;
    };
    std::vector<Noted> wheels;
    Each<Wheel>(ctx, [&](Wheel& wheel) { wheels.push_back({&wheel, wheel.*base, (wheel.*rate)()}); });
    // Captures the list by value, because the local one is gone by the time the returned function
    // is called.
    return [wheels] {
        for (const auto& [wheel, baseRate, actingRate] : wheels) {
            // A wheel may have been destroyed between the note and the putting back. Its Ref is
            // then empty, and the others are still restored.
            if (!wheel) continue;
            (*wheel).*base = baseRate;
            // Goes through the same write function as the slider, so the other rate stays as it is
            // at this time: putting back the spring does not undo a later change of the damper.
            write(*wheel, actingRate);
        }
    };
}

// The fourth member, getDefault, is not given and so stays null.
template <auto base, auto rate, auto write>
constexpr Binding<float> kRate{GetFirst<rate>, SetRate<base, rate, write>, NoteRate<base, rate, write>};

// Values outside 0 to 1 are pulled to the nearer end, so 1.2 becomes 1.
void SetRestPosition(Wheel& wheel, float position) { wheel.SetSuspensionTargetPosition(Clamp01(position)); }

void Deflate(Context ctx) {
    Each<Wheel>(ctx, [](Wheel& wheel) { wheel.Deflate(); });
}

void Inflate(Context ctx) {
    Each<Wheel>(ctx, [](Wheel& wheel) { wheel.Inflate(); });
}

// Counts afresh at each call. One flat wheel of four gives "1/4 flat", and a vehicle without
// wheels "0/0 flat".
std::string FlatCount(Context ctx) {
    int flat = 0, all = 0;
    Each<Wheel>(ctx, [&](const Wheel& wheel) {
        flat += wheel.deflated;
        ++all;
    });
    return ToText(flat) + "/" + ToText(all) + " flat";
}

}

void BuildWheels(const Table& table) {
    // Stricter than the table for the other wheel entries, because the suspension sliders show the
    // first wheel's value.
    const Table suspension =
        table.Needing(HasFirstWheel, "Needs at least one ZELK_WheelCollider, with a valid first wheel in the vehicle array.");
    const Table wheels = table.Needing(HasAny<Wheel>, "Needs at least one ZELK_WheelCollider.");
    const Table deformation = table.Needing(Has<ZELK_TireDeformation>, "This vehicle has no Tire Deformation module.");

    // clang-format off
    suspension.Slider("wheels-suspension-spring", "Suspension Spring", {10000, 150000, "N/m", "0"},
        kRate<&Wheel::BaseSuspensionSpring, &Wheel::SuspensionSpring, SetSpring>,
        "Stiffness of the suspension springs on all wheels. Higher = firmer, sportier ride that resists body roll; lower = softer with "
        "more body movement.");
    suspension.Slider("wheels-suspension-damper", "Suspension Damper", {500, 10000, "N·s/m", "0"},
        kRate<&Wheel::BaseSuspensionDamper, &Wheel::SuspensionDamper, SetDamper>,
        "How quickly suspension bounce settles. Higher = tight, controlled rebound after bumps; lower = floaty, boat-like body motion.");
    suspension.Slider("wheels-suspension-distance", "Suspension Travel", {0.05f, 0.5f, "m", "0.00"},
        kOnEach<&Wheel::SuspensionDistance, &Wheel::SetSuspensionDistance>,
        "How far each wheel's suspension can travel, in meters. Longer soaks up big bumps like an off-roader; shorter feels low and "
        "stiff like a race car.");
    suspension.Slider("wheels-suspension-target-pos", "Suspension Rest Position", {0, 1, "", "0.00"},
        kOnEach<&Wheel::SuspensionTargetPosition, SetRestPosition>,
        "Sets the suspension rest position. 0 = fully extended. 1 = fully compressed. Lower values raise the body.");

    // Reason changes the text alone; the condition stays the table's HasAny<Wheel>.
    wheels.Slider("wheels-grip", "Tire Grip", {0, 2, "x", "0.00"}, kOnEach<&Wheel::grip>,
        "Tire grip multiplier for all wheels. 1 = normal, below 1 slides like ice, up to 2 = glued to the road.")
        .Reason("Needs at least one ZELK_WheelCollider. The custom solver uses the grip multiplier each physics step.");
    wheels.Slider("wheels-camber", "Wheel Camber", {-10, 10, "°", "0.0"}, kOnEach<&Wheel::camber>,
        "Tilts the wheels inward or outward, in degrees. With Physical alignment on, camber also affects the custom solver. Otherwise, "
        "camber changes appearance only.");
    wheels.Action("wheels-deflate", "Deflate Tires", {Deflate, FlatCount},
        "Pops all tires: wheels shrink and lose grip, making the car wobble and slide. Use Inflate Tires to undo.")
        .Reason("Needs at least one ZELK_WheelCollider. Deflate() skips wheels whose IsLive state is false and wheels that are already "
                "deflated.");
    wheels.Action("wheels-inflate", "Inflate Tires", {Inflate, FlatCount},
        "Re-inflates any flat tires, restoring normal wheel size and grip.")
        .Reason("Needs at least one ZELK_WheelCollider. Inflate() no-ops on detached (disabled) wheels and on wheels that are not "
                "deflated.");
    deformation.Toggle("wheels-deformation", "Tire Deformation", kEnabled<ZELK_TireDeformation>,
        "Changes the visible tire shape under load. This affects the tire mesh only.");
    deformation.Slider("wheels-visual-pressure", "Visual Tire Pressure", {0.4f, 4, "bar", "F1"}, kField<&ZELK_TireDeformation::pressureBar>,
        "Changes visual tire compression. Grip and suspension forces keep their own settings.");
    wheels.Toggle("wheels-draw-skid", "Skidmarks", kOnEach<&Wheel::drawSkid>,
        "Leave black rubber skidmarks on the road when tires slip. Turn off for a clean track.")
        .Reason("Needs at least one ZELK_WheelCollider. This is the ONLY skidmark switch — ZELK_SkidmarksManager has no global on/off "
                "API (only CleanSkidmarks()).");
    // clang-format on
}

}
