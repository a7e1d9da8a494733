/*
 * Builds the damage page: collision damage, repair and fuel, then zone health and its mechanical
 * effects, then the soft body with its test dents. ZELK_Damage is the hub. Its flags say what is
 * wanted, Switch creates the Mechanics and Solver modules below it on demand, and both test paths,
 * DamageFront and InjectPanelTestImpact, end by calling MarkDamaged on it. BuildDamage sorts the
 * rows under tables with different conditions. A function that fetches a component with The and
 * makes no check of its own relies on the condition of its row.
 */
#include <algorithm>
#include <stdexcept>
#include <string>

#include "damage/ZELK_Damage.h"
#include "damage/ZELK_DamageMechanics.h"
#include "damage/softbody/ZELK_DeformationSolver.h"
#include "engine/math/Bounds.h"
#include "engine/render/MeshVisual.h"
#include "engine/render/SkinVisual.h"
#include "featurelab/catalog/Bindings.h"
#include "vehicle/ZELK.h"
#include "vehicle/drivetrain/ZELK_FuelTank.h"

using namespace engine;

namespace catalog {

namespace {

using Mechanics = ZELK_DamageMechanics;
using Solver = ZELK_DeformationSolver;
using Zone = ZELK_DamageZone;

// Takes a fraction and returns a whole number without a sign: 0.756 gives "76". Callers add "%" or
// "/100" where they want it.
std::string Percent(float fraction) { return ToText(RoundToInt(fraction * 100)); }

// A module that is switched off would never answer the request.
void Repair(Context ctx) {
    // Asks for active and enabled together, so a module that is enabled on an inactive object is
    // refused as well.
    if (!The<ZELK_Damage>(ctx).ActiveAndEnabled()) throw std::runtime_error("Switch Collision Damage on first.");
    ZELK::Repair(ctx.V().get());
}

// Shows the module's own flag and does not look at the health of the zones.
std::string RepairStatus(Context ctx) { return The<ZELK_Damage>(ctx).repaired ? "Intact" : "Damaged"; }

void Refuel(Context ctx) { The<ZELK_FuelTank>(ctx).Refill(); }

std::string FuelLevel(Context ctx) {
    const ZELK_FuelTank& tank = The<ZELK_FuelTank>(ctx);
    return ToText(tank.fuelTankCapacity, "F1") + " L (" + Percent(tank.fuelTankFillAmount) + "%)";
}

// Fixed text with no vehicle state behind it, so the context is unnamed and the row can hang on
// the plain table.
std::string AboutStations(Context) {
    return "Drive into the marked zones in the demo scene: GAS STATIONS refuel the tank over time, REPAIR STATIONS fix all damage "
           "instantly, and CUSTOMIZATION STATIONS open the mod shop.";
}

std::string AboutSpikeStrips(Context) {
    return "Spike strips puncture any tire that rolls over them — the wheel deflates and loses grip. Re-inflate with the Inflate Tires "
           "control in the Wheels category, or press Repair Vehicle (repair also re-inflates all tires).";
}

// Zones and what follows from them

std::string Health(Context ctx, Zone zone) { return Percent(The<ZELK_Damage>(ctx).GetZoneHealth(zone)); }

// Right is written "Rt" because "R" is already the rear. Healths of 1, 0.5, 0.75 and 1 read "F 100
// R 50  L 75  Rt 100".
std::string ZoneHealth(Context ctx) {
    return "F " + Health(ctx, Zone::Front) + "  R " + Health(ctx, Zone::Rear) + "  L " + Health(ctx, Zone::Left) + "  Rt " +
           Health(ctx, Zone::Right);
}

std::string FrontHealth(Context ctx) { return "Front " + Health(ctx, Zone::Front) + "/100"; }

void DamageFront(Context ctx) {
    constexpr float kLoss = 25;
    ZELK_Damage& damage = The<ZELK_Damage>(ctx);
    // A reference, so that the clamped result lands in the module's array. The zone's number is
    // its index there, so the array has to keep the order of the enum.
    float& health = damage.zoneHealth[static_cast<int>(Zone::Front)];
    // The array holds points up to kFullHealth, not the fraction that GetZoneHealth hands out. A
    // front at 90 drops to 65, and one at 10 stops at 0 instead of going to -15, so the button can
    // be pressed again and again.
    health = std::clamp(health - kLoss, 0.0f, ZELK_Damage::kFullHealth);
    // The points were taken without a collision, so the module has to be told.
    damage.MarkDamaged();
}

// Mechanics and soft body are added below the damage module when they are first wanted, and stay.
template <class Module, auto wanted>
void Switch(Context ctx, bool on) {
    // Without a damage module there is nothing to carry the flag or to hang the child on, so the
    // call does nothing.
    ZELK_Damage* const damage = Find<ZELK_Damage>(ctx);
    if (!damage) return;
    // Written before the module is added, so that a module which looks at the flag while it
    // initializes finds the new value.
    damage->*wanted = on;
    // Creates only on the way on. Switching off a module that was never there adds nothing, and a
    // second switch-on finds the first module instead of adding another. The child object is named
    // after the module's type, and Initialize gets the vehicle before the module is enabled below.
    if (on && !Has<Module>(ctx))
        damage->Host().AddChild(std::string(TypeName(typeid(Module)))).template Add<Module>().Initialize(ctx.V().get());
    // Looks the module up afresh, so one just added and one from an earlier switch take the same
    // path. Off disables the module but does not remove it.
    if (Module* module = Find<Module>(ctx)) module->SetEnabled(on);
}

bool MechanicsOn(Context ctx) {
    // On means that the wanted flag, the child module and its enabled state all agree. Each Has
    // stands before the The it guards and && stops at the first false, so the order matters. A
    // flag that is set while the child does not exist yet reads as off, and switching on then
    // creates the child.
    return Has<ZELK_Damage>(ctx) && The<ZELK_Damage>(ctx).mechanicalDamage && Has<Mechanics>(ctx) && The<Mechanics>(ctx).Enabled();
}

std::string FireStatus(Context ctx) {
    // May be null: the row asks only for ZELK_Damage, while the mechanics module may not have been
    // added yet.
    const Mechanics* const mechanics = Find<Mechanics>(ctx);
    if (!mechanics) return "— (turn Damage Mechanics on)";
    // Fire is tested first, so the heat shows only while nothing burns. An intensity of 0.4 reads
    // "BURNING 40%", and a heat of 0.4 without fire reads "Not burning (heat 40%)".
    if (mechanics->IsOnFire()) return "BURNING " + Percent(mechanics->FireIntensity01()) + "%";
    return "Not burning (heat " + Percent(mechanics->EngineHeat01()) + "%)";
}

// The soft body

bool SoftBodyOn(Context ctx) { return Has<Solver>(ctx) && The<Solver>(ctx).ActiveAndEnabled(); }
// SoftBodyOn stands first, so the damage module is read only once a running solver has been found.
bool CanDent(Context ctx) { return SoftBodyOn(ctx) && The<ZELK_Damage>(ctx).meshDeformation; }

void SetStiffness(Context ctx, int preset) {
    using Preset = Solver::BodyStiffnessPreset;
    // The index from the list is cast to the solver's enum and clamped, so 7 would become Custom
    // and not a preset that does not exist. The labels have to keep the enum's order, with Soft
    // first and Custom last. With no solver the call does nothing.
    if (Solver* solver = Find<Solver>(ctx))
        solver->ApplyStiffnessPreset(std::clamp(static_cast<Preset>(preset), Preset::Soft, Preset::Custom));
}

// The middle of one face of the box around the vehicle's meshes. The direction is one of the vehicle's own axes.
Vector3 GetVehicleSurfacePoint(const SceneObject& vehicle, Vector3 localDirection) {
    // The box is measured in the vehicle's own space, so its faces stay square to the car when the
    // car stands at an angle in the world.
    const Matrix4 toVehicle = vehicle.WorldToLocal();
    Bounds box;
    // The product reads from right to left: a mesh's box goes from its own space to the world, and
    // from there into the vehicle's.
    const auto include = [&](const Visual& visual) { box.Include(visual.LocalBounds().Transformed(toVehicle * visual.BoundsToWorld())); };
    vehicle.Each<MeshVisual>(include);
    vehicle.Each<SkinVisual>(include);
    // The half size is multiplied axis by axis, so a unit axis picks out one face. With a centre
    // of (0, 0.7, 0), a half size of (1, 0.7, 2.2) and a direction of (1, 0, 0) the point is (1,
    // 0.7, 0), which is then turned into world space.
    return vehicle.PointToWorld(box.Center() + box.Half() * localDirection);
}

void InjectPanelTestImpact(ZELK_CarController& vehicle, Vector3 localDirection) {
    constexpr float kMediumImpulse = 2;
    // Both are needed below: the solver takes the impact, and the damage module has to hear of it.
    if (!vehicle.DeformationSolver() || !vehicle.Damage()) return;
    const Vector3 point = GetVehicleSurfacePoint(vehicle.Host(), localDirection);
    // localDirection points out of the car, and the minus turns the push inwards. For the front,
    // the impact lands on the middle of the front face and drives towards the rear. The direction
    // is turned into world space to match the point.
    vehicle.DeformationSolver()->InjectImpact(point, -vehicle.Host().DirectionToWorld(localDirection), kMediumImpulse);
    vehicle.Damage()->MarkDamaged();
}

// The four buttons differ only in the axis; rear and left are the negatives of forward and right.
void DentFront(Context ctx) { InjectPanelTestImpact(*ctx.V(), kForward); }
void DentRear(Context ctx) { InjectPanelTestImpact(*ctx.V(), -kForward); }
void DentLeft(Context ctx) { InjectPanelTestImpact(*ctx.V(), -kRight); }
void DentRight(Context ctx) { InjectPanelTestImpact(*ctx.V(), kRight); }

std::string DentStatus(Context ctx) {
    const Solver& solver = The<Solver>(ctx);
    // Before the islands are built a count would say nothing about settled panels, so the text
    // says that they are still being built.
    return solver.IslandsBuilt() ? ToText(solver.AwakeIslandCount()) + " moving" : "building";
}

std::string SoftBodyState(Context ctx) {
    const Solver& solver = The<Solver>(ctx);
    if (!solver.IslandsBuilt()) return "building...";
    // Adds up the particles of all islands, moving or at rest, so the total does not fall as
    // panels settle. With 3 of 12 islands awake and 40 particles in each, the text is "3/12
    // moving, 480 pts".
    int points = 0;
    for (int island = 0; island < solver.IslandCount(); ++island) points += solver.GetIslandStats(island).particleCount;
    return ToText(solver.AwakeIslandCount()) + "/" + ToText(solver.IslandCount()) + " moving, " + ToText(points) + " pts";
}

}

void BuildDamage(const Table& table) {
    const Table damage = table.Needing(Has<ZELK_Damage>, "Vehicle has no ZELK_Damage component (optional add-on).");
    // Fuel hangs on its own component, so its rows do not depend on ZELK_Damage.
    const Table tank = table.Needing(Has<ZELK_FuelTank>, "Vehicle has no Fuel Tank add-on (ZELK_OtherAddons > ZELK_FuelTank).");
    // The condition is the value of the flag itself, so a damage module that does not track zones
    // is not enough for these rows.
    const Table zones = table.Needing(Get<&ZELK_Damage::trackZoneHealth>, "Needs ZELK_Damage with Track Zone Health.");
    const Table dents = table.Needing(CanDent, "Needs Soft-Body Deformation on, and Mesh Deformation enabled on ZELK_Damage.");
    constexpr const char* kSoftBodyFirst = "Turn Soft-Body Deformation on first.";

    // clang-format off
    damage.Toggle("damage-enabled", "Collision Damage", kEnabled<ZELK_Damage>,
        "Master switch for crash damage. Off stops new dents, wheel and light damage; it does not smooth out dents you already have — "
        "use Repair Vehicle for that.");
    damage.Slider("damage-deformation-multiplier", "Deformation Strength", {0, 10, "x", "F1"}, kField<&ZELK_Damage::deformationMultiplier>,
        "How strongly crashes dent the bodywork. 1 = subtle dents, 10 = full-strength deformation, 0 = no denting at all. Only affects "
        "new impacts.");
    damage.Action("damage-repair", "Repair Vehicle", {Repair, RepairStatus},
        "Fixes everything in one click: body dents, broken lights, detached parts, and flat tires all return to factory condition.")
        .Reason("Repair routes through ZELK_Damage; vehicle has no damage component.");
    tank.Action("fuel-refill", "Refuel Tank", {Refuel},
        "Fills the fuel tank back to 100% instantly. The engine burns fuel while running and shuts off when the tank runs dry.");
    tank.Readout("fuel-level", "Fuel Level", FuelLevel,
        "Fuel left in the tank, shown in liters and percent. It drains faster at high revs and full throttle.");
    table.Readout("world-stations", "Demo World Stations", AboutStations,
        "Where to find the drive-in stations in the demo world and what each one does.");
    table.Readout("world-spike-strip", "Spike Strips & Flat Tires", AboutSpikeStrips,
        "What spike strips do to your tires and how to recover from a flat.");

    zones.Readout("damage-zone-health", "Zone Health", ZoneHealth,
        "Structural health of the four damage zones. Crashing the front lowers Front; mechanical consequences (power loss, fire) need "
        "the Damage Mechanics component.");
    // Reader and writer are a pair: MechanicsOn checks the same flag and the same module that this
    // Switch sets. Change one and the other has to follow.
    damage.Toggle("damage-mechanics-enabled", "Damage Mechanics", {MechanicsOn, Switch<Mechanics, &ZELK_Damage::mechanicalDamage>},
        "Mechanical consequences of damage: engine power loss + overheating, steering pull from bent wheels, slow tire leaks, and fire. "
        "Off = purely cosmetic damage.")
        .Reason("Vehicle has no ZELK_Damage component.");
    damage.Readout("damage-fire-status", "Fire Status", FireStatus,
        "Whether the vehicle is burning. A fire kills the engine after a countdown unless you repair in time.")
        .Reason("Needs ZELK_Damage.");
    zones.Action("damage-front-zone-test", "Damage Front Zone (Test)", {DamageFront, FrontHealth, "Damage Front −25"},
        "Knocks 25 points off the front zone's health so you can watch power loss, smoke stages, and fire without crashing. Repair "
        "Vehicle restores it.");

    // The same Switch with another module and flag. SoftBodyOn looks at the solver alone and not
    // at softBodyDeformation, so the toggle shows whether the solver is running.
    damage.Toggle("damage-deformation-solver", "Soft-Body Deformation", {SoftBodyOn, Switch<Solver, &ZELK_Damage::softBodyDeformation>},
        "Panels flex, wobble and settle into a permanent dent instead of being pushed straight in. Off falls back to the classic "
        "per-vertex denting, which is cheaper.")
        .Reason("Needs ZELK_Damage — the solver takes its mesh list, deformation radius and repair requests from it.");
    // Has is enough here, so the preset can be changed on a solver that exists but is switched
    // off. The state readout further down asks for a running one.
    table.Enum("damage-deformation-stiffness", "Body Stiffness", {"Soft", "Standard", "Stiff", "Custom"},
        {Get<&Solver::stiffnessPreset>, SetStiffness},
        "How rigid the bodywork feels. Soft dents deeply and wobbles, Stiff resists and springs back hard. Custom leaves hand-tuned "
        "values alone.")
        .Needs(Has<Solver>, kSoftBodyFirst);
    dents.Action("damage-deformation-impact-front", "Dent Front Panel (Test)", {DentFront, DentStatus, "Dent Front Panel"},
        "Fires a medium test impact straight into the front bodywork so you can watch the panel flex and keep the dent. Repair Vehicle "
        "pulls it back out.");
    dents.Action("damage-deformation-impact-rear", "Dent Rear Panel (Test)", {DentRear, DentStatus, "Dent Rear Panel"},
        "Fires a medium test impact into the rear bodywork — the rear-end equivalent of the front panel test. Repair Vehicle pulls it "
        "back out.");
    dents.Action("damage-deformation-impact-left", "Dent Left Panel (Test)", {DentLeft, DentStatus, "Dent Left Panel"},
        "Fires a medium test impact into the left flank so you can watch a side panel flex and keep the dent. Repair Vehicle pulls it "
        "back out.");
    dents.Action("damage-deformation-impact-right", "Dent Right Panel (Test)", {DentRight, DentStatus, "Dent Right Panel"},
        "Fires a medium test impact into the right flank so you can watch a side panel flex and keep the dent. Repair Vehicle pulls it "
        "back out.");
    table.Readout("damage-deformation-state", "Soft-Body State", SoftBodyState,
        "How many body panels are still moving, out of how many the solver built, and how many simulated points they carry. 0 moving = "
        "everything has settled and the solver costs nothing.")
        .Needs(SoftBodyOn, kSoftBodyFirst);
    // clang-format on
}

}
