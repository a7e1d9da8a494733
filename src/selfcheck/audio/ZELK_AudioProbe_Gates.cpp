// Two checks that need no vehicle: the legacy blend has not changed by a bit, and the default layers blend at equal power.
#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>

#include "engine/audio/AudioClip.h"
#include "engine/core/World.h"
#include "selfcheck/ZELK_Undo.h"
#include "selfcheck/audio/ZELK_AudioProbe.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;
using namespace ZELK_BenchText;

namespace {

using Layer = ZELK_Audio::EngineSound;
using Layers = ZELK_Audio::EngineLayers;

// A frozen copy of the legacy blend. It shares no code with the module, so that every change there shows.

const Layer* LegacyReferenceHighest(const Layers& layers) {
    // The strict comparison lets the first of several equal maxima win. Empty slots are passed
    // over, and null comes back when there is no layer at all.
    const Layer* highest = nullptr;
    for (const std::optional<Layer>& layer : layers)
        if (layer && (!highest || layer->maxRPM > highest->maxRPM)) highest = &*layer;
    return highest;
}

// Runs from 0 at minRPM to 1 at maxRPM and beyond these outside the band: 4250 rpm in 2000 to 6500
// gives 0.5. An empty band yields 0 and avoids a division by zero.
float PlaceInBand(const Layer& layer, float rpm) {
    return layer.minRPM == layer.maxRPM ? 0 : (rpm - layer.minRPM) / (layer.maxRPM - layer.minRPM);
}

float LegacyReferenceGain(const Layer& layer, float rpm, bool isHighest) {
    if (rpm >= layer.minRPM && rpm <= layer.maxRPM) {
        const float t = PlaceInBand(layer, rpm);
        // A parabola that is 0 at both edges and 1 in the middle: t = 0.25 gives 1 - 0.25 = 0.75,
        // times a volume of 0.8 is 0.6. The highest layer stays at full volume from the middle on.
        // The result is compared bit by bit, so even a reordering of this arithmetic can matter.
        return (isHighest && t >= 0.5f ? 1 : 1 - (2 * t - 1) * (2 * t - 1)) * layer.maxVolume;
    }
    // Above its band only the highest layer goes on sounding, so that the engine does not fall
    // silent at the top.
    return rpm > layer.maxRPM && isHighest ? layer.maxVolume : 0;
}

float LegacyReferencePitch(const Layer& layer, float rpm) {
    // Handled first, so that a layer with an empty band also reaches maxPitch above it; at or
    // below the band it has minPitch.
    if (rpm > layer.maxRPM) return layer.maxPitch;
    return layer.minPitch + (layer.maxPitch - layer.minPitch) * std::clamp(PlaceInBand(layer, rpm), 0.0f, 1.0f);
}

// The comparison

bool BitEquals(float a, float b) {
    // Two NaNs count as equal whatever their bits. Otherwise the bits decide, so 0 and -0 differ
    // although == would call them equal.
    return (std::isnan(a) && std::isnan(b)) || std::bit_cast<std::int32_t>(a) == std::bit_cast<std::int32_t>(b);
}

std::string Describe(const Layer* layer) {
    if (!layer) return "null";
    return Join("rpm[", layer->minRPM, ",", layer->maxRPM, "] pitch[", layer->minPitch, ",", layer->maxPitch, "] vol=", layer->maxVolume);
}

Layer MakeLayer(float minRPM, float maxRPM, float minPitch, float maxPitch, float maxVolume) {
    return {.minPitch = minPitch, .maxPitch = maxPitch, .minRPM = minRPM, .maxRPM = maxRPM, .maxVolume = maxVolume};
}

// Takes any index, including the -1 that HighestLayerIndex gives when there is no layer, and
// answers null for a bad index or an empty slot.
const Layer* LayerAt(const Layers& layers, int index) {
    return index >= 0 && index < std::ssize(layers) && layers[index] ? &*layers[index] : nullptr;
}

struct LegacyComparison {
    static constexpr float kTopRPM = 9000, kStepRPM = 25;

    void Compare(std::string_view name, const Layers& layers) {
        names += Join(sets++ > 0 ? ", " : "", name);
        const int top = ZELK_Audio::HighestLayerIndex(layers);
        const Layer* const referenceTop = LegacyReferenceHighest(layers);
        // Both pointers lead into the same container, so this compares which layer was chosen, not
        // its values: two layers with the same numbers still differ. Two nulls agree.
        if (LayerAt(layers, top) != referenceTop) {
            ++highestMismatches;
            Fail(name, ": highest layer resolved to index ", top, " (", Describe(LayerAt(layers, top)), ") but the frozen reference chose ",
                 Describe(referenceTop), " — the tie-break is a strict '>' (first wins).");
        }
        // Each side is given its own choice of the highest layer, so a wrong choice by the module
        // shows up in the gains as well.
        for (int k = 0; k < std::ssize(layers); ++k)
            if (const Layer* const layer = LayerAt(layers, k))
                Sweep(Join(name, " layer ", k, " ", Describe(layer)), *layer, k == top, layer == referenceTop);
    }

    void Sweep(const std::string& which, const Layer& layer, bool isTop, bool isReferenceTop) {
        // Both ends are included, which makes 361 speeds per layer. A speed counts as one sample
        // although gain and pitch are both compared.
        for (float rpm = 0; rpm <= kTopRPM; rpm += kStepRPM, ++samples) {
            const auto expect = [&](const char* quantity, float value, float reference, int& mismatches) {
                if (BitEquals(value, reference)) return;
                ++mismatches;
                Fail(which, " @rpm ", rpm, ": ", quantity, " ", Exact(value), " != reference ", Exact(reference));
            };
            expect("gain", ZELK_Audio::EvaluateLayerGain(&layer, rpm, isTop), LegacyReferenceGain(layer, rpm, isReferenceTop),
                   gainMismatches);
            expect("pitch", ZELK_Audio::EvaluateLayerPitch(&layer, rpm), LegacyReferencePitch(layer, rpm), pitchMismatches);
        }
    }

    template <class... Pieces>
    void Fail(const Pieces&... pieces) {
        // Keeps the first message only, while the counters go on. An empty text is also what
        // RunLegacyBitwiseGate takes as a pass, so every failure has to come through here.
        if (firstFailure.empty()) firstFailure = Join(pieces...);
    }

    int sets = 0, samples = 0;
    int gainMismatches = 0, pitchMismatches = 0, highestMismatches = 0;
    std::string names, firstFailure;
};

// The default ladder

constexpr int kDefaultLayers = 4, kRedlineLayer = 2;

constexpr const char* kWhatFailsTheLadder =
    ". WHAT FAILS THIS: a ladder whose sorted references stop being strictly increasing or drop to 0 (the resolver then falls back to "
    "Legacy and the default vehicle quietly loses the whole feature), a layer left without a throttle-on clip, a blend mode not written "
    "at the end of the method, or a maxRPM edit that moves the redline layer off index 2 and changes which layer the LEGACY path treats "
    "as the top of the range.";

struct LadderListing {
    explicit LadderListing(const Layers& layers) : allClips(layers.size() == kDefaultLayers) {
        // With another number of layers the loop below could run past the end, so the listing
        // stays empty and allClips stays false.
        if (!allClips) return;
        for (int i = 0; i < kDefaultLayers; ++i) {
            const std::optional<Layer>& layer = layers[i];
            refs += Join(i > 0 ? "/" : "", layer ? F0(layer->referenceRPM) : "-");
            clips += Join(i > 0 ? ", " : "", i, "=", !layer ? "<null layer>" : layer->audioClipOn ? layer->audioClipOn->name : "<no clip>");
            allClips = allClips && layer && layer->audioClipOn;
        }
    }

    bool allClips;
    std::string refs, clips;
};

}

void ZELK_AudioProbe::RunLegacyBitwiseGate() {
    // Layers 1 and 2 end at the same speed, and the band of layer 3 is empty.
    const Layers tie{MakeLayer(0, 3000, 0.6f, 1.3f, 0.7f), MakeLayer(2000, 6500, 0.8f, 1.6f, 0.85f),
                     MakeLayer(4000, 6500, 0.9f, 1.4f, 0.95f), MakeLayer(1500, 1500, 0.5f, 1.1f, 0.8f)};
    // The gaps test that the index counts slots and not layers: the highest one here is the second
    // layer, at index 3.
    const Layers sparse{std::nullopt, MakeLayer(500, 4000, 0.7f, 1.5f, 0.6f), std::nullopt, MakeLayer(3500, 7200, 0.85f, 1.35f, 0.9f)};
    ZELK_CarController* const player = ZELKSceneManager().activePlayerVehicle.get();

    LegacyComparison found;
    found.Compare("synthetic-4layer-tie", tie);
    found.Compare("sparse-with-nulls", sparse);
    // The vehicle's own layers are an extra. The two synthetic sets alone have six layers, or 6 *
    // 361 = 2166 samples.
    if (player && player->Audio()) found.Compare("vehicle-serialized", player->Audio()->engineSounds);

    const int tieWinner = ZELK_Audio::HighestLayerIndex(tie);
    if (tieWinner != 1) found.Fail("tie-break: layers 1 and 2 both peak at 6500 RPM, expected index 1 (first wins) but got ", tieWinner);
    // No slots and three empty slots must both give -1, since 0 would point at a layer that is not
    // there.
    const bool degenerateInputsOk = ZELK_Audio::HighestLayerIndex({}) == -1 && ZELK_Audio::HighestLayerIndex(Layers(3)) == -1;
    if (!degenerateInputsOk) found.Fail("HighestLayerIndex did not return -1 for null / empty / all-null input");

    const bool pass = found.firstFailure.empty();
    Check("audio-legacy-bitwise", pass, found.sets, " layer sets (", found.names, "), ", found.samples,
          " rpm samples, 0..9000 step 25, bit-exact. gainMismatches=", found.gainMismatches, " pitchMismatches=", found.pitchMismatches,
          " highestMismatches=", found.highestMismatches, " tieKeepsFirstLayer=", tieWinner == 1,
          " degenerateInputsOk=", degenerateInputsOk, pass ? "" : " | FIRST FAILURE: ", found.firstFailure);
}

void ZELK_AudioProbe::RunDefaultLadderGate() {
    constexpr const char* kCheck = "audio-default-ladder";
    // An exception becomes a failed check under the same name, so the gate reports a result in
    // that case too.
    try {
        ZELK_Undo undo;
        // Handed to the undo, whose scope is the try block, so it is released on a throw as well.
        SceneObject& host = undo.Own(World::Create("ZELK_AudioProbe_DefaultLadder"));
        host.SetActive(false);  // the module must not look for a vehicle
        auto& scratch = host.Add<ZELK_Audio>();

        scratch.ApplyDefaultEngineLayers();
        // Has to follow the authoring, because whether the blend engages depends on the references
        // just written.
        scratch.ReloadBlendMode();

        const LadderListing listing(scratch.engineSounds);
        const int highest = ZELK_Audio::HighestLayerIndex(scratch.engineSounds);
        const bool engaged = scratch.ProportionalBlendActive(), settingsPresent = ZELK_Settings::Instance() != nullptr;
        // Missing clips are forgiven when there are no settings. The size, the mode, the highest
        // layer and the engaged blend are demanded in any case.
        const bool pass = scratch.engineSounds.size() == kDefaultLayers &&
                          scratch.engineBlendMode == ZELK_Audio::EngineBlendMode::EqualPower && highest == kRedlineLayer && engaged &&
                          (listing.allClips || !settingsPresent);
        Check(kCheck, pass, "ApplyDefaultEngineLayers() on a scratch component: layers=", scratch.engineSounds.size(),
              " (want 4) mode=", scratch.engineBlendMode, " (want EqualPower) resolverEngaged=", engaged,
              " (want True) refs=", listing.refs, " highestMaxRPMLayer=", highest, " (want 2) clips[", listing.clips,
              "] settingsPresent=", settingsPresent, kWhatFailsTheLadder);
    } catch (const std::exception& error) {
        Check(kCheck, false, "Threw while authoring the default ladder: ", TypeName(typeid(error)), " ", error.what());
    }
}
