/*
 * Fills the catalog with the rows for engine sound, exhaust flames, wheel blur, skidmarks and the
 * ground under the wheels. BuildAudioVfx derives tables that each carry a requirement, then adds
 * rows that use the shared bindings where those are enough. The functions before it serve the
 * rest: engine volume moves a whole set of layers and notes them for putting back, the blend
 * regime is worked out from several facts, and the ground's name is looked up in shared materials.
 * Only the noted volumes outlive a call, held inside the function that puts them back.
 */
#include <algorithm>
#include <cstddef>
#include <string>

#include "effects/audio/ZELK_Audio.h"
#include "effects/particles/ZELK_Exhaust.h"
#include "effects/rig/ZELK_WheelBlur.h"
#include "engine/physics/PhysicsMaterial.h"
#include "featurelab/catalog/Bindings.h"
#include "vehicle/ZELK.h"
#include "vehicle/settings/ZELK_GroundMaterials.h"
#include "vehicle/settings/ZELK_RuntimeSettings.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;

namespace catalog {

namespace {

// Hands out the component's own list by reference, so a change made through it reaches the
// vehicle's layers and not a copy.
ZELK_Audio::EngineLayers& Layers(Context ctx) { return The<ZELK_Audio>(ctx).engineSounds; }
bool HasLayers(Context ctx) { return !Layers(ctx).empty(); }
// An entry of the list can itself be empty, so a list with entries does not yet mean a usable
// first layer. The size has to be tested before front() is called.
bool HasFirstLayer(Context ctx) { return HasLayers(ctx) && Layers(ctx).front(); }

// The first layer's volume stands for the whole engine on the slider. Call this only when
// HasFirstLayer holds, as at(0) and value() both count on a layer being there.
float EngineVolume(Context ctx) { return Layers(ctx).at(0).value().maxVolume; }

// The other layers keep their ratio to the first, as long as that has a volume to compare with.
void SetEngineVolume(Context ctx, float volume) {
    // Below this a ratio would mean dividing by zero or nearly so.
    constexpr float kSilent = 0.001f;
    if (!HasFirstLayer(ctx)) return;
    // Copied before the loop, because its first pass overwrites the very volume that the other
    // layers are measured against.
    const float first = EngineVolume(ctx);
    // With volumes 0.5 and 0.25, setting 0.8 gives 0.8 / 0.5 * 0.5 = 0.8 and 0.8 / 0.5 * 0.25 =
    // 0.4. A layer louder than the first can hit the clamp: 0.8 beside 0.5 would become 1.6 at
    // full volume and ends at 1. From silence there is no ratio, so each layer takes the new
    // volume itself.
    for (auto& layer : Layers(ctx))
        if (layer) layer->maxVolume = first < kSilent ? volume : Clamp01(volume / first * layer->maxVolume);
}

// Setting the first layer's old volume again would not bring the others back once a clamp or a
// silent spell has changed their ratio, so each volume is noted. The returned function owns its
// copy of the numbers.
PutBack NoteLayerVolumes(Context ctx) {
    std::vector<float> volumes;
    // An empty entry is noted as 0 just to keep the positions in step with the layers.
    for (const auto& layer : Layers(ctx)) volumes.push_back(layer ? layer->maxVolume : 0);
    return [audio = Ref(&The<ZELK_Audio>(ctx)), volumes] {
        ZELK_Audio::EngineLayers& layers = audio->engineSounds;
        // The list may have changed length since the note, so only positions found in both are
        // written. Entries that are empty by now are passed over.
        for (std::size_t i = 0; i < std::min(layers.size(), volumes.size()); ++i)
            if (layers[i]) layers[i]->maxVolume = volumes[i];
    };
}

// The layer's index in engineSounds travels with its RPM, because sorting by RPM would otherwise
// lose which layer is meant.
struct Recording {
    float rpm;
    std::size_t layer;
};

// Of recordings in ascending order
std::string WhyNotEqualPower(const std::vector<Recording>& recordings) {
    std::string refs;
    // Builds one text for all outcomes, such as "refs 1000 / 3000 / 6000".
    for (const Recording& recording : recordings) refs += (refs.empty() ? "refs " : " / ") + ToText(recording.rpm, "0");

    const Recording* previous = nullptr;
    for (const Recording& recording : recordings) {
        // Tested before the comparison, so two layers at 0 are reported as lacking a reference and
        // not as sharing one.
        if (recording.rpm <= 1) return "layer " + ToText(recording.layer) + " has no reference RPM (" + refs + ")";
        // Comparing neighbours is enough, since the ascending order puts equal values side by
        // side.
        if (previous && previous->rpm == recording.rpm)
            return "layers " + ToText(previous->layer) + " and " + ToText(recording.layer) + " share reference RPM " +
                   ToText(recording.rpm, "0") + " (" + refs + ")";
        previous = &recording;
    }
    // Neither cause was found, so the bare list is left for the reader to judge.
    return refs;
}

// The order of the tests matters: what is actually running is asked before what was selected, and
// a fallback is named only when Equal Power is not active and the mode is not Legacy.
std::string DescribeBlendRegime(Context ctx) {
    const ZELK_Audio& audio = The<ZELK_Audio>(ctx);
    std::vector<Recording> recordings;
    // Empty entries are skipped, but the index stays that of the full list, so the message names
    // the layer's real position.
    for (std::size_t i = 0; i < audio.engineSounds.size(); ++i)
        if (audio.engineSounds[i]) recordings.push_back({audio.engineSounds[i]->referenceRPM, i});

    // HasLayers asks only for a list with entries, so this still happens when all of them are
    // empty.
    if (recordings.empty()) return "Legacy — this vehicle has no engine layers";
    if (audio.ProportionalBlendActive()) return "Equal Power ACTIVE";
    if (audio.engineBlendMode == ZELK_Audio::EngineBlendMode::Legacy) return "Legacy (selected)";
    // Stable, so layers of equal RPM stay in index order. RPMs of 3000, 1000 and 3000 sort to
    // layers 1, 0, 2 and give "layers 0 and 2 share reference RPM 3000 (refs 1000 / 3000 / 3000)".
    std::ranges::stable_sort(recordings, {}, &Recording::rpm);
    return "Legacy FALLBACK — " + WhyNotEqualPower(recordings);
}

// Both figures are fractions turned into whole percents: a load of 0.42 reads "Load 42%".
std::string EngineLoad(Context ctx) {
    ZELK_Audio& audio = The<ZELK_Audio>(ctx);
    return "Load " + ToText(audio.CurrentEngineLoad() * 100, "0") + "%  ·  Overrun " + ToText(audio.EngineOverrun01() * 100, "0") + "%";
}

// The context is there only to fit the shape of an action; the call names no vehicle.
void CleanSkidmarks(Context) { ZELK::CleanSkidmarks(); }

// The pointer is tested before the list behind it. GroundSurface relies on the promise that a true
// result means at least one entry.
bool HasGround(Context ctx) {
    const ZELK_GroundMaterials* const grounds = ZELK_RuntimeSettings::ZELKGroundMaterialsInstance();
    return HasAny<ZELK_WheelCollider>(ctx) && grounds && !grounds->frictions.empty();
}

// Judges by the first wheel collider alone, so wheels on different ground still give one name.
std::string GroundSurface(Context ctx) {
    const int index = First<ZELK_WheelCollider>(ctx).groundIndex;
    if (HasGround(ctx)) {
        const auto& grounds = ZELK_RuntimeSettings::ZELKGroundMaterialsInstance()->frictions;
        // The clamp guards the lookup: with three entries, -1 picks entry 0 and 7 picks entry 2.
        // It needs a list that isn't empty, or its upper limit would be -1, below the lower one.
        if (const auto& material = grounds[std::clamp(index, 0, static_cast<int>(grounds.size()) - 1)].groundMaterial)
            return material->name;
    }
    // Reached without a ground list or when the entry has no material, and shows the index as the
    // wheel gave it, unclamped.
    return "Surface " + ToText(index);
}

}

void BuildAudioVfx(const Table& table) {
    const Table audio = table.Needing(Has<ZELK_Audio>, "ZELK_Audio is an optional child component; null on audio-less vehicles.");
    // Asks for less than the volume row does: the first entry may be empty here, which
    // DescribeBlendRegime copes with by skipping it.
    const Table layers = table.Needing(HasLayers, "Same optional ZELK_Audio / engineSounds chain as the blend law selector.");
    // HasAny, because a vehicle can have several exhausts and one is enough for these rows.
    const Table exhausts =
        table.Needing(HasAny<ZELK_Exhaust>, "Same exhaust-enumeration chain as the flames toggle; empty on exhaust-less vehicles.");
    const Table blur = table.Needing(
        Has<ZELK_WheelBlur>, "ZELK_WheelBlur is an optional addon resolved lazily via OtherAddonsManager; null when the vehicle has none.");

    // clang-format off
    table.Slider("audio-engine-volume", "Engine Volume", {0, 1, "", "0.00"}, {EngineVolume, SetEngineVolume, NoteLayerVolumes},
        "How loud the engine sounds. Slide to zero to silence the motor while keeping every other vehicle sound playing. Other engine "
        "sound layers scale proportionally.")
        .Needs(HasFirstLayer,
               "ZELK_Audio is an optional child component, null when absent, and its engine sound layers can be empty on custom vehicles.");
    audio.Toggle("audio-vehicle-sound", "Vehicle Sound", kEnabled<ZELK_Audio>,
        "Master switch for this vehicle's sounds. Off silences engine, wind, brake and crash audio; on restores everything exactly as it "
        "was.");
    // Set stores the mode first and then calls ReloadBlendMode, so the reload sees the new value.
    // The labels' positions are the stored numbers.
    layers.Enum("audio-engine-blend-mode", "Engine Blend Law", {"Legacy", "Equal Power"},
        kField<&ZELK_Audio::engineBlendMode, &ZELK_Audio::ReloadBlendMode>,
        "How the engine sound layers mix together. Legacy fades each layer on its own curve — the classic ZELK sound. Equal Power "
        "crossfades neighbouring layers in step, so they stay in tune with each other and the overall loudness stops dipping between "
        "them. Equal Power only engages on a vehicle whose layers carry recorded reference RPMs — check the Blend Regime row underneath.")
        .Reason("ZELK_Audio is an optional child component, and its engine sound layers can be empty on custom vehicles.")
        .Hint("Hold a steady mid-range rev and switch — the layer detune is easiest to hear there.");
    layers.Readout("audio-blend-regime", "Blend Regime", DescribeBlendRegime,
        "Which blending law the engine is REALLY using, and why. Equal Power falls back to Legacy without warning unless every layer "
        "carries its own recorded reference RPM and those values strictly increase. This row is how you tell 'switched on' apart from "
        "'actually running'.");
    audio.Enum("audio-load-source", "Engine Load Source", {"Throttle Pedal", "Engine Torque"}, kField<&ZELK_Audio::engineLoadSource>,
        "What the engine's on-load / off-load sound blend listens to. Throttle Pedal is the classic behaviour — simply how far the pedal "
        "is down. Engine Torque uses what the engine is actually producing, so labouring up a hill sounds loaded even at part throttle, "
        "and coasting sounds properly off-power.")
        .Hint("Lug a high gear up a slope, then coast back down the same slope.");
    audio.Slider("audio-load-blend", "Load Blend", {0, 1, "", "0.00"}, kField<&ZELK_Audio::engineLoadBlend>,
        "How much of the Engine Torque load source is mixed in. 0 falls all the way back to the raw pedal, 1 is pure torque. Does "
        "nothing while Engine Load Source is set to Throttle Pedal.");
    audio.Readout("audio-engine-load", "Engine Load", EngineLoad,
        "Live readout of the load the engine layers are blending on right now, and how hard the engine is braking on a closed throttle. "
        "Switch the load source above and watch how differently the two react to lugging and coasting.");
    audio.Slider("audio-pitch-randomness", "One-Shot Pitch Spread", {0, 0.3f, "", "0.00"}, kField<&ZELK_Audio::pitchRandomness>,
        "Nudges the pitch of crash and gear-change sounds a little each time they play, so repeated bumps and shifts stop sounding like "
        "the same recording on loop. 0 is the classic fixed pitch.")
        .Hint("Shift up and down repeatedly, or scrape along a wall.");
    audio.Slider("audio-effect-smoothing", "Effect Volume Smoothing", {0, 80, "", "0"}, kField<&ZELK_Audio::effectVolumeSmoothing>,
        "How the looping effect sounds — turbo, reverse whine, brake squeal, flat tire, nitro, wind — change volume. 0 snaps instantly, "
        "the classic behaviour. Above 0 they fade instead, and the number is the fade RATE: small values are slow and gentle, 25 is "
        "roughly a 40 ms fade.")
        .Hint("Stab the throttle on a turbocharged vehicle, or lift off at speed for the wind loop.");

    // Shows the first exhaust's value and writes the new one to all. The binding also notes each
    // exhaust's own value, so putting back does not leave them all alike.
    exhausts.Toggle("fx-exhaust-flames", "Exhaust Flames", kOnEach<&ZELK_Exhaust::flameOnCutOff>,
        "Pops flames from the exhaust when you lift off the throttle at high revs. Flames are red normally and blend to blue while nitro "
        "is boosting.")
        .Reason("Exhausts live under the optional add-ons manager and are collected once, when their own manager is created; a vehicle "
                "without exhausts has no such manager, or an empty one.");
    exhausts.Slider("fx-backfire-min-rpm", "Backfire Min RPM", {1000, 8000, "RPM", "0"}, kOnEach<&ZELK_Exhaust::backfireMinRPM>,
        "The engine speed where lift-off flames start appearing. Lower it to get pops from gentler revs; raise it so only hard redline "
        "lifts spit fire.");
    exhausts.Slider("fx-backfire-max-rpm", "Backfire Max RPM", {1000, 9000, "RPM", "0"}, kOnEach<&ZELK_Exhaust::backfireMaxRPM>,
        "The engine speed where lift-off flames stop. Raise it toward redline so flames keep popping all the way to the limiter.");
    // Made from the bare table, as the action reaches for no module of the vehicle.
    table.Action("fx-clean-skidmarks", "Clean Skidmarks", {CleanSkidmarks},
        "Instantly erases every tire mark drawn on the road. Handy after a burnout session to start over with clean asphalt.");
    // Switches the component itself on and off, not a field in it, so its settings stay as they
    // are.
    blur.Toggle("fx-wheel-blur", "Wheel Blur", kEnabled<ZELK_WheelBlur>,
        "Shows a soft motion-blur disc over the wheels once they spin fast. Turn off for crisp wheel rims at any speed.");
    blur.Slider("fx-wheel-blur-speed", "Wheel Blur Spin Speed", {0, 5, "", "0.00"}, kField<&ZELK_WheelBlur::rotationSpeed>,
        "How fast the blur texture spins compared to the real wheel. Higher looks more frantic; zero keeps the blur disc static.")
        .Reason("Same optional ZELK_WheelBlur addon as the blur toggle.");
    table.Readout("fx-ground-surface", "Ground Surface", GroundSurface,
        "Live readout of what the tires are rolling on right now — asphalt, grass, sand and so on. Drive across different terrain to "
        "watch it change.")
        .Needs(HasGround,
               "Needs at least one ZELK_WheelCollider and the ground-materials runtime clone with a non-empty frictions array; either "
               "can be absent on malformed setups.");
    // clang-format on
}

}
