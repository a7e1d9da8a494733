// The equal-power blend: its laws on the probe's own numbers, then the vehicle's module on a seeded ladder of reference speeds.
#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <span>

#include "engine/audio/AudioSource.h"
#include "selfcheck/ZELK_Undo.h"
#include "selfcheck/audio/ZELK_AudioProbe.h"
#include "vehicle/control/ZELK_Input.h"
#include "vehicle/drivetrain/ZELK_Engine.h"

using namespace engine;
using namespace ZELK_BenchText;
using BlendMode = ZELK_Audio::EngineBlendMode;

namespace {

using Layer = ZELK_Audio::EngineSound;
using Layers = ZELK_Audio::EngineLayers;

// The pure checks sweep these speeds directly and SeededReference hands them to the vehicle's
// layers, so both judge one ladder. They must rise strictly, because a pair is an element and its
// right neighbour.
constexpr std::array<float, 4> SeedReferenceRPMs{727, 2005, 4025, 6036};
// Multiples of 25 are exact in a float at these speeds, so a sweep from 25 to 9000 takes exactly
// 360 samples. The check texts spell the step out and must change with it.
constexpr float kStepRPM = 25;
constexpr float kTolerance = 0.02f;  // of power and of pitch, as a share

std::string SeedsText() {
    std::string text;
    for (const float seed : SeedReferenceRPMs) text += Join(text.empty() ? "" : "/", F0(seed));
    return text;
}

struct Range {
    float from, to;  // rpm
};

// Without an engine, 750 to 7000 is swept. If the maximum is not above the minimum, the window
// becomes 1000 rpm wide: 900 and 800 give 900 to 1900, so the sweep is not empty.
Range EngineWindow(const ZELK_Engine* engine) {
    if (!engine) return {750, 7000};
    return {engine->minEngineRPM, engine->minEngineRPM < engine->maxEngineRPM ? engine->maxEngineRPM : engine->minEngineRPM + 1000};
}

// The two layers that sound at an engine speed
struct Pair {
    bool Overlaps() const { return gainLo > 0.1f && gainHi > 0.1f; }

    float rpm = 0;
    int lower = 0;  // into the references
    float gainLo = 0, gainHi = 0;
};

// Upwards with one held index, so that the hysteresis acts as in an engine that revs up.
std::vector<Pair> Sweep(std::span<const float> refs, Range range) {
    std::vector<Pair> pairs;
    int held = 0;
    for (float rpm = range.from; rpm <= range.to; rpm += kStepRPM) {
        // There must be at least two references, or the bounds of the clamp cross, which
        // std::clamp does not allow. The clamp keeps lower + 1 a valid index: with four references
        // lower stays within 0 to 2.
        Pair pair{rpm, std::clamp(ZELK_Audio::PickPair(rpm, refs, held), 0, static_cast<int>(refs.size()) - 2)};
        ZELK_Audio::PairWeights(rpm, refs[pair.lower], refs[pair.lower + 1], pair.gainLo, pair.gainHi);
        pairs.push_back(pair);
    }
    return pairs;
}

// The largest of some errors, and where it was. One that is no number is worse than all.
struct Worst {
    bool Take(float candidate, float where) {
        ++samples;
        // A NaN candidate fails the first comparison and so is stored, and once stored it blocks
        // all later values. The errors 0.01, NaN, 0.5 thus end as NaN, and a test of error <
        // tolerance then fails. A rejected value still counts as a sample.
        if (candidate <= error || std::isnan(error)) return false;
        error = candidate;
        at = where;
        return true;
    }

    float error = 0, at = -1;
    // With no samples the error stays 0 and looks perfect, so checks whose samples may all be
    // excluded also demand a count above 0.
    int samples = 0;
};

// Its pitch is not clamped at that speed.
bool IsWithinProportionalWindow(const Layer& layer, float rpm) {
    constexpr float kMinPitch = 0.05f, kMaxPitch = 3;
    if (layer.referenceRPM <= 0) return false;
    const float lower = std::max(layer.minRPM / layer.referenceRPM, kMinPitch);
    // A layer without an upper speed is limited by the pitch cap alone. With reference 2000,
    // minRPM 500 and maxRPM 5000 the pitch may lie from 0.25 to 2.5, so 5500 rpm, a pitch of 2.75,
    // counts as clamped.
    const float upper = layer.maxRPM > 0 ? std::min(layer.maxRPM / layer.referenceRPM, kMaxPitch) : kMaxPitch;
    const float pitch = rpm / layer.referenceRPM;
    return lower <= pitch && pitch <= upper;
}

// The engine speed that it sounds like
float HeardRPM(const Layer& layer, float rpm) { return ZELK_Audio::EvaluateProportionalPitch(&layer, rpm) * layer.referenceRPM; }

// The sweep's clear overlaps of two layers: how far their notes are apart, unless one of them is clamped.
struct Unison {
    Unison(std::span<const Layer> ladder, Range range) {
        std::vector<float> refs;
        // Kept in the ladder's order, so that pair.lower indexes both the references and the
        // layers. The ladder must be sorted by reference already.
        for (const Layer& layer : ladder) refs.push_back(layer.referenceRPM);
        for (const Pair& pair : Sweep(refs, range)) {
            if (!pair.Overlaps()) continue;
            const Layer &a = ladder[pair.lower], &b = ladder[pair.lower + 1];
            // A clamped layer cannot follow the engine, so it is only counted. Unclamped, the
            // references 800 and 2000 at 1400 rpm call for pitches 1.75 and 0.7, and both then
            // sound like 1400.
            if (!IsWithinProportionalWindow(a, pair.rpm) || !IsWithinProportionalWindow(b, pair.rpm)) ++clamped;
            else worst.Take(std::abs(HeardRPM(a, pair.rpm) - HeardRPM(b, pair.rpm)) / pair.rpm, pair.rpm);
        }
    }

    Worst worst;
    int clamped = 0;
};

// Gives the k-th layer that is there reference(k), and tells whether the module then blends at equal power.
bool EngagesWith(ZELK_Audio& audio, float (*reference)(int k)) {
    // Counts the layers that exist, not the slots: with slot 1 empty, slots 0 and 2 receive
    // reference(0) and reference(1). The new references stay in place after the call.
    int k = 0;
    for (std::optional<Layer>& layer : audio.engineSounds)
        if (layer) layer->referenceRPM = reference(k++);
    audio.ReloadBlendMode();
    return audio.ProportionalBlendActive();
}

// Beyond the table each further layer lies 2000 rpm higher, so a longer ladder still rises: index
// 5 gives 6036 + 2 * 2000 = 10036.
float SeededReference(int k) {
    constexpr int kLast = SeedReferenceRPMs.size() - 1;
    return k <= kLast ? SeedReferenceRPMs[k] : SeedReferenceRPMs[kLast] + static_cast<float>(k - kLast) * 2000;
}

void KeepBlendConfig(ZELK_Undo& undo, ZELK_Audio& audio) {
    // The snapshot is held by value, and the module may be gone when the undo runs. Of the layers
    // only the references are put back, as the checks here change nothing else in them.
    undo.Add([kept = Ref(&audio), mode = audio.engineBlendMode, before = audio.engineSounds] {
        if (!kept) return;
        kept->engineBlendMode = mode;
        Layers& layers = kept->engineSounds;
        for (std::size_t i = 0; i < std::min(layers.size(), before.size()); ++i)
            if (layers[i] && before[i]) layers[i]->referenceRPM = before[i]->referenceRPM;
        // Last, so that the module resolves its mode from the restored values.
        kept->ReloadBlendMode();
    });
}

}

Routine ZELK_AudioProbe::RunEqualPowerBlend() {
    RunBlendPowerFlat();
    RunLoadCrossfadeNoDip();
    RunBlendNoGap();

    const auto layerCount = static_cast<int>(std::ranges::count_if(audio->engineSounds, &std::optional<Layer>::has_value));
    if (layerCount < 2) {
        Skip("audio-equalpower-section-skipped", "Vehicle has ", layerCount,
             " non-null engine layer(s); the pairwise crossfade needs at least 2. The three pure-maths assertions above are unaffected.");
        co_return RunVoiceCount();
    }

    ZELK_Undo undo;
    // Registered before RunBlendGate changes anything. That check goes first because the ladder it
    // leaves behind is what the next ones and the voice count work on; the undo lives as long as
    // the routine, so the ladder lasts through the wait.
    KeepBlendConfig(undo, *audio);
    RunBlendGate(layerCount);
    RunPitchTracksRPM();
    RunLayerUnison();

    StartEngine();
    Hold(*input, {.throttleInput = 0.5f});
    co_await WaitReal(1);
    RunVoiceCount();
}

// The laws

void ZELK_AudioProbe::RunBlendPowerFlat() {
    // Gains of 0.6 and 0.8 give exactly 1, while a linear 0.5 and 0.5 would give 0.707 and an
    // error of 0.293. The range runs past both ends of the seeds, where an outer layer has to
    // carry the full power.
    Worst worst;
    for (const Pair& pair : Sweep(SeedReferenceRPMs, {25, 9000}))
        worst.Take(std::abs(std::sqrt(pair.gainLo * pair.gainLo + pair.gainHi * pair.gainHi) - 1), pair.rpm);

    Check("audio-blend-power-flat", worst.error < kTolerance, worst.samples, " rpm samples 25..9000 step 25 over refs ", SeedsText(),
          ": worst |sqrt(gLo^2 + gHi^2) - 1| = ", E3(worst.error), " at ", F0(worst.at), " RPM (tolerance 0.02).");
}

void ZELK_AudioProbe::RunLoadCrossfadeNoDip() {
    constexpr float kHalfPower = 0.70710677f, kRounding = 1e-6f;
    Worst worst;
    float wOn = 0, wOff = 0;
    for (int i = 0; i <= 20; ++i) {
        const float load = static_cast<float>(i) * 0.05f;
        ZELK_Audio::LoadWeights(load, wOn, wOff);
        worst.Take(std::abs(wOn * wOn + wOff * wOff - 1), load);
    }
    // Asked again because the loop leaves the weights of full load behind. Constant power alone
    // would accept 0.6 and 0.8 at half load; the anchor also wants both weights at 0.7071.
    ZELK_Audio::LoadWeights(0.5f, wOn, wOff);
    const float anchorDeviation = std::max(std::abs(wOn - kHalfPower), std::abs(wOff - kHalfPower));

    Check("audio-load-crossfade-no-dip", anchorDeviation < kRounding && worst.error < kRounding, worst.samples,
          " load samples 0..1 step 0.05 through ZELK_Audio.LoadWeights: worst |wOn^2 + wOff^2 - 1| = ", E3(worst.error), " at load ",
          F2(worst.at), " (tolerance 1e-6). Half-load anchor: wOn=", F6(wOn), " wOff=", F6(wOff), " vs sqrt(0.5)=", F6(kHalfPower),
          ", worst deviation ", E3(anchorDeviation), " (a linear split would read 0.500000 here).");
}

void ZELK_AudioProbe::RunBlendNoGap() {
    const Range window = EngineWindow(carEngine.get());
    const std::vector<Pair> pairs = Sweep(SeedReferenceRPMs, window);
    float lowest = std::numeric_limits<float>::max(), at = -1;
    for (const Pair& pair : pairs) {
        if (pair.gainLo + pair.gainHi >= lowest) continue;
        lowest = pair.gainLo + pair.gainHi;
        at = pair.rpm;
    }

    Check("audio-blend-no-gap", lowest > 0, pairs.size(), " rpm samples across the engine window ", F0(window.from), "..", F0(window.to),
          " step 25 (alive = 1): lowest total pair gain = ", F4(lowest), " at ", F0(at), " RPM. Must be > 0.");
}

// The vehicle's module

void ZELK_AudioProbe::RunBlendGate(int layerCount) {
    // Must be set before EngagesWith, which reloads the module. The ladders to be rejected come
    // first and the good one last, as its references have to remain.
    audio->engineBlendMode = BlendMode::EqualPower;
    const bool engagedAllZero = EngagesWith(*audio, [](int) { return 0.0f; });
    const bool engagedFirstOnly = EngagesWith(*audio, [](int k) { return k == 0 ? 2500.0f : 0.0f; });
    Check("audio-blend-gate-rejects-invalid-refs", !engagedAllZero && !engagedFirstOnly,
          "EqualPower requested with all referenceRPM = 0 -> engaged=", engagedAllZero,
          "; with only the first layer authored -> engaged=", engagedFirstOnly,
          ". Both must be false, i.e. the component falls back to Legacy. This is the state every shipped vehicle would be in if a user "
          "flipped the mode without authoring refs.");

    const bool accepted = EngagesWith(*audio, &SeededReference);
    Check("audio-blend-gate-accepts-valid-refs", accepted, "ResolveBlendMode ", accepted ? "accepted" : "REJECTED",
          " a strictly increasing ", layerCount, "-layer ladder seeded from ", SeedsText(),
          ". If this is false the voice budget below measures the LEGACY path.");
}

void ZELK_AudioProbe::RunPitchTracksRPM() {
    constexpr float kSamplesPerWindow = 64;
    Worst worst;
    int worstLayer = -1, windows = 0, clamped = 0;
    for (int j = 0; j < std::ssize(audio->engineSounds); ++j) {
        const std::optional<Layer>& layer = audio->engineSounds[j];
        if (!layer || layer->referenceRPM <= 0) continue;
        // At least 1 rpm, because the error is divided by the speed. A window from 1 to 6401 gets
        // 64 steps of 100 rpm; one from 1 to 1001 would get steps of 15.6, which are raised to 25.
        const float from = std::max(layer->minRPM, 1.0f), step = std::max((layer->maxRPM - from) / kSamplesPerWindow, kStepRPM);
        if (layer->maxRPM <= from) continue;
        ++windows;
        for (float rpm = from; rpm <= layer->maxRPM; rpm += step) {
            // The layer is noted only when Take reports a new worst, so that it matches the speed
            // in worst.at.
            if (!IsWithinProportionalWindow(*layer, rpm)) ++clamped;
            else if (worst.Take(std::abs(HeardRPM(*layer, rpm) - rpm) / rpm, rpm)) worstLayer = j;
        }
    }

    Check("audio-pitch-tracks-rpm", worst.error < kTolerance && worst.samples > 0, worst.samples, " unclamped samples across ", windows,
          " layer window(s) (", clamped, " excluded as clamped): worst |pitch * referenceRPM - rpm| / rpm = ", E3(worst.error), " at ",
          F0(worst.at), " RPM on layer ", worstLayer, " (tolerance 0.02).",
          worst.samples > 0 ? "" : " FAIL: every sample was clamped, so nothing was actually tested.");
}

// On a ladder of its own, since the windows of a vehicle's layers may clamp all overlaps.
void ZELK_AudioProbe::RunLayerUnison() {
    std::vector<Layer> ladder;
    // Neighbours are a factor of 2.5 apart and each window ends at three times its reference. At
    // 2000 rpm the 800 layer needs pitch 2.5, below its limit of 3, so it is not clamped before
    // the next layer reaches its own reference.
    for (const float reference : {800.0f, 2000.0f, 5000.0f, 12500.0f})
        ladder.push_back({.minPitch = 0.8f, .maxPitch = 1.2f, .minRPM = 0, .maxRPM = 3 * reference, .referenceRPM = reference});
    const Unison unison(ladder, {100, 12000});

    const Worst& worst = unison.worst;
    Check(
        "audio-layer-unison", worst.error < kTolerance && worst.samples > 0, worst.samples,
        " rpm samples across 100..12000 step 25 on a self-contained 800/2000/5000/12500 ladder, where both pair members exceed gain 0.1 (",
        unison.clamped, " excluded as clamped): worst |pitchA * refA - pitchB * refB| / rpm = ", E3(worst.error), " at ", F0(worst.at),
        " RPM (tolerance 0.02).",
        worst.samples > 0 ? "" : " FAIL: no unclamped two-layer overlap was found, so nothing was actually tested.",
        " Live vehicle for reference: ", CountLiveUnisonOverlap(), ".");
}

std::string ZELK_AudioProbe::CountLiveUnisonOverlap() const {
    // Only informs the text of the unison check and decides nothing. The layers are copies, so the
    // sort below leaves the vehicle's own order alone.
    std::vector<Layer> ladder;
    for (const std::optional<Layer>& layer : audio->engineSounds)
        if (layer && layer->referenceRPM > 0) ladder.push_back(*layer);
    if (ladder.size() < 2) return Join("only ", ladder.size(), " layer(s) carry a reference");

    std::ranges::sort(ladder, {}, &Layer::referenceRPM);
    const Unison unison(ladder, EngineWindow(carEngine.get()));
    return Join(unison.worst.samples + unison.clamped, " two-layer overlap samples under the probe's test ladder, ", unison.clamped,
                " of them window-clamped");
}

void ZELK_AudioProbe::RunVoiceCount() {
    constexpr int kBudget = 4;  // two layers, each under load and coasting
    const std::vector<AudioSource*> sources = EngineSources();
    const auto playing = std::ranges::count_if(sources, &AudioSource::Playing);
    const std::string summary = Join("layers=", audio->engineSounds.size(), " sources=", sources.size(), " playing=", playing);

    // The budget binds at equal power only. On the legacy path more voices are expected, so the
    // count is reported as skipped, not as failed.
    if (audio->engineBlendMode == BlendMode::EqualPower)
        Check("audio-voice-count", playing <= kBudget, "Equal-power path via 'engineBlendMode' = EqualPower: playing=", playing,
              " (budget <= 4) ", summary);
    else
        Skip("audio-voice-count-legacy-skipped", "Blend-mode field 'engineBlendMode' reads '", audio->engineBlendMode,
             "', not EqualPower, so this vehicle runs the legacy path where all 2xN engine sources play by design. ", summary,
             " — the <= 4 budget arms only on the equal-power path.");
}
