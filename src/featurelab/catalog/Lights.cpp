/*
 * Builds two pages, one for the vehicle's lamps and one for the fake headlight beams. The lamp
 * rows read and write ZELK_Lights, and the breakable toggle goes down to the single lamps in its
 * list. The beam rows work on ZELK_LightCones, which a vehicle may not have at first: ShowCones
 * creates it when the beams are first switched on, and the other beam rows depend on it. Switching
 * the beams off only disables the component, so it is there for the next time.
 */
#include <algorithm>
#include <cmath>
#include <string>

#include "effects/lights/ZELK_Light.h"
#include "effects/lights/ZELK_LightConeBudget.h"
#include "effects/lights/ZELK_Lights.h"
#include "featurelab/catalog/Bindings.h"

using namespace engine;

namespace catalog {

namespace {

using Cones = ZELK_LightCones;

// Like a stalk: one position switches the other two off.
template <auto position>
void SetIndicator(Context ctx, bool on) {
    ZELK_Lights& lights = The<ZELK_Lights>(ctx);
    // Switching on clears all three, the chosen one included, and the next line sets that one
    // again. With the left signal on, turning on the hazards leaves left and right false and all
    // true. Switching off skips this step and clears its own flag alone, so it cannot cancel
    // another position.
    if (on) lights.indicatorsLeft = lights.indicatorsRight = lights.indicatorsAll = false;
    lights.*position = on;
}

// Reader and writer come from the same template argument, so a row cannot show one position and
// set another.
template <auto position>
constexpr Binding<bool> kIndicator{Get<position>, SetIndicator<position>};

std::string RearLamps(Context ctx) {
    // Returns a std::string and not a literal, because + cannot join two literals.
    const auto word = [](bool lit) { return std::string(lit ? "ON" : "off"); };
    const ZELK_Lights& lights = The<ZELK_Lights>(ctx);
    return "Brake: " + word(lights.brakeLights) + "   Reverse: " + word(lights.reverseLights);
}

// A lights manager with an empty list is not enough for the breakable row, which would have no
// lamp to write to.
bool HasLamps(Context ctx) { return !The<ZELK_Lights>(ctx).lights.empty(); }

bool AnyBreakable(Context ctx) {
    // One toggle stands for the whole list, and a single breakable lamp is enough for "on".
    // SetBreakable gives all lamps the same value: if one lamp of four is breakable, switching off
    // and on again leaves all four breakable. Both functions pass over null entries.
    return std::ranges::any_of(The<ZELK_Lights>(ctx).lights, [](const Ref<ZELK_Light>& lamp) { return lamp && lamp->isBreakable; });
}

void SetBreakable(Context ctx, bool breakable) {
    for (const Ref<ZELK_Light>& lamp : The<ZELK_Lights>(ctx).lights)
        if (lamp) lamp->isBreakable = breakable;
}

// Presence alone does not count: cones that were switched off stay on the vehicle and read as not
// shown.
bool ConesShown(Context ctx) { return Has<Cones>(ctx) && The<Cones>(ctx).Enabled(); }

void ShowCones(Context ctx, bool shown) {
    Cones* cones = Find<Cones>(ctx);
    // Creates the component only when the beams are wanted, so switching them off on a vehicle
    // that has none adds nothing.
    if (!cones && shown) cones = Cones::GetOrCreate(ctx.V().get());
    // Still null when "off" was asked for and there was no component, and then there is nothing to
    // do.
    if (cones) cones->SetEnabled(shown);
}

std::string ConeStatus(Context ctx) {
    const Cones* const cones = Find<Cones>(ctx);
    if (!cones) return "not present";
    // Names the way the road pool is drawn, but the text uses it only while the pool is visible
    // and says "hidden" otherwise.
    const char* const presenter = cones->UsingDecalPool() ? "decal" : "flat quad";
    // Asked of the class and not of this vehicle's cones, since the budget covers the whole scene.
    // An infinite distance cuts nothing off, so the text below says "inactive" instead of printing
    // it.
    const float cutoff = ZELK_LightConeBudget::CutoffDistance();
    // With two of four beams drawing, a visible decal pool and a cutoff of 45, this gives "Beams:
    // 2/4   Pool: decal   Budget: 45 m".
    return "Beams: " + ToText(cones->ActiveConeCount()) + "/" + ToText(cones->ConeCount()) +
           "   Pool: " + (cones->GroundPoolVisible() ? presenter : "hidden") +
           "   Budget: " + (std::isinf(cutoff) ? "inactive" : ToText(cutoff, "F0") + " m");
}

}

void BuildLights(const Table& table) {
    const Table lights = table.Needing(Has<ZELK_Lights>, "Lights manager is optional; null when the vehicle has no ZELK_Lights component.");
    constexpr const char* kWithIndicators = "Any demo vehicle with indicator lights.";

    // clang-format off
    lights.Toggle("lights-low-beam", "Low Beam Headlights", kField<&ZELK_Lights::lowBeamHeadlights>,
        "Turns the headlights on or off. Drive into the tunnel with these on to see the beams light up the road.")
        .Reason("The lights manager is an optional add-on; the vehicle's Lights accessor looks it up among the children and is null when "
                "there is none.");
    lights.Toggle("lights-high-beam", "High Beam Headlights", kField<&ZELK_Lights::highBeamHeadlights>,
        "Switches the brighter long-range beams on or off. Best seen at night or inside the tunnel.");
    lights.Toggle("lights-indicator-left", "Left Turn Signal", kIndicator<&ZELK_Lights::indicatorsLeft>,
        "Blinks the left turn signals once per second. Turning it on switches off the right signal and hazards, like a real car stalk.")
        .Hint(kWithIndicators);
    lights.Toggle("lights-indicator-right", "Right Turn Signal", kIndicator<&ZELK_Lights::indicatorsRight>,
        "Blinks the right turn signals once per second. Turning it on switches off the left signal and hazards.")
        .Hint(kWithIndicators);
    lights.Toggle("lights-hazards", "Hazard Lights", kIndicator<&ZELK_Lights::indicatorsAll>,
        "Flashes all turn signals on both sides at once, like pressing the red triangle button. Turning it on cancels any single-side "
        "signal.")
        .Hint(kWithIndicators);
    lights.Readout("lights-brake-reverse-status", "Brake / Reverse Lamps", RearLamps,
        "Shows whether the brake and reverse lights are currently lit. These follow the pedals and gearbox automatically and cannot be "
        "forced on.");
    table.Toggle("lights-breakable", "Breakable Lights", {AnyBreakable, SetBreakable},
        "When on, lights can shatter in hard crashes and stay dark until the car is repaired. Turn off to make every light crash-proof.")
        .Needs(HasLamps,
               "Needs the lights manager and at least one registered ZELK_Light. Lamps add themselves to its list when they register "
               "with the vehicle; destroyed ones are pruned every frame.");
    // clang-format on
}

void BuildLightCones(const Table& table) {
    // Meant for the rows that work on beams already there. The toggle below stays on the plain
    // table because it is the one that creates the component; under this condition it could not be
    // switched on for the first time.
    const Table cones = table.Needing(Has<Cones>, "Needs ZELK_LightCones on the vehicle.");

    // clang-format off
    table.Toggle("lightcones-enabled", "Fake Headlight Beams", {ConesShown, ShowCones},
        "Draws visible beams from the headlights plus a pool of light on the road, as cheap geometry instead of real lights. Turn the "
        "low beams on first, and try it at night or in the tunnel.")
        .Hint("Any vehicle with headlights. The component is added automatically the first time this is switched on.");
    cones.Slider("lightcones-cone-intensity", "Beam Brightness", {0, 4, "", "0.00"}, kIfPresent<&Cones::coneIntensity>,
        "How bright the cones of light are. These are additive, so high values blow out to white — the shipped default is deliberately "
        "low.")
        .Reason("Needs ZELK_LightCones on the vehicle; switch 'Fake Headlight Beams' on first and it is added automatically.");
    cones.Toggle("lightcones-ground-pool", "Road Light Pool", kIfPresent<&Cones::groundPoolEnabled>,
        "Draws the lit patch of road ahead of the car. This is what actually sells 'headlights on' — with it off, the beams alone tend "
        "to read as fog.");
    cones.Slider("lightcones-pool-intensity", "Road Pool Brightness", {0, 4, "", "0.00"}, kIfPresent<&Cones::poolIntensity>,
        "How bright the pool of light on the road is, on top of the headlight's own brightness.");
    cones.Slider("lightcones-front-fade", "Head-On Damping", {0, 1, "", "0.00"}, kIfPresent<&Cones::frontFade>,
        "Dims a beam when you look straight into it from in front, which is where additive geometry blows out worst. 1 means no damping "
        "— swing the camera round to the nose to see the difference.");
    // Bound to a getter and a setter instead of a field, since the vehicle's real lamps have to be
    // switched too. IsBuilt asks for more than presence: a component that ShowCones has just added
    // may not have built its beams yet.
    table.Toggle("lightcones-trim-real-lights", "Switch Off Real Headlights",
        kIfPresent<&Cones::RealHeadlightsTrimmed, &Cones::SetRealHeadlightsDisabled>,
        "Turns the vehicle's actual headlight lights off and lets the fake beams do all the work. The lamp lenses keep glowing, and each "
        "lamp switched off frees a realtime light. Turn it back off to restore them.")
        .Needs(Get<&Cones::IsBuilt>,
               "Needs ZELK_LightCones present AND built — the beams are built lazily on the first frame the vehicle resolves.");
    cones.Readout("lightcones-status", "Beam Status", ConeStatus,
        "Shows how many beams are drawing, which road-pool presenter is running, and the scene-wide beam budget.");
    // clang-format on
}

}
