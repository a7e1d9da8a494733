// How loud and how high each layer of the engine sounds at an engine speed and a load.
#include <numbers>

#include "effects/audio/ZELK_Audio.h"
#include "engine/math/Scalar.h"

using namespace engine;

// Legacy

int ZELK_Audio::HighestLayerIndex(const EngineLayers& layers) {
    int highest = -1;
    for (int i = 0; i < std::ssize(layers); ++i)
        if (layers[i] && (highest < 0 || layers[i]->maxRPM > layers[highest]->maxRPM)) highest = i;
    return highest;
}

// A parabola over the layer's window. The highest layer has nobody to hand over to, and stays at its top.
float ZELK_Audio::EvaluateLayerGain(const EngineSound* layer, float rpm, bool isHighest) {
    if (!layer || !(rpm >= layer->minRPM)) return 0;
    if (rpm > layer->maxRPM) return isHighest ? layer->maxVolume : 0;
    const float t = Fraction(layer->minRPM, layer->maxRPM, rpm), fromMiddle = 2 * t - 1;
    return (isHighest && t >= 0.5f ? 1 : 1 - fromMiddle * fromMiddle) * layer->maxVolume;
}

float ZELK_Audio::EvaluateLayerPitch(const EngineSound* layer, float rpm) {
    if (!layer) return 0;
    return rpm > layer->maxRPM ? layer->maxPitch : Mix(layer->minPitch, layer->maxPitch, Fraction(layer->minRPM, layer->maxRPM, rpm));
}

// EqualPower

// With hysteresis, so that an engine that dwells on a reference speed does not start and stop voices all the time.
int ZELK_Audio::PickPair(float rpm, std::span<const float> refs, int& held) {
    constexpr float kUpAbove = 1.02f, kDownBelow = 0.98f;  // times the reference speed
    const int lastPair = std::max(static_cast<int>(refs.size()) - 2, 0);
    held = std::clamp(held, 0, lastPair);
    while (held < lastPair && refs[held + 1] * kUpAbove < rpm) ++held;
    while (held > 0 && rpm < refs[held] * kDownBelow) --held;
    return held;
}

// A constant-power crossfade over the logarithm of the speed, which is what the ear takes for pitch.
void ZELK_Audio::PairWeights(float rpm, float refLo, float refHi, float& gLo, float& gHi) {
    const float low = std::max(refLo, 1.0f), high = std::max(refHi, low * 1.0001f);
    const float t = Clamp01(std::log(std::max(rpm, 1.0f) / low) / std::log(high / low));
    const float angle = t * std::numbers::pi_v<float> / 2;
    gLo = std::cos(angle);
    gHi = std::sin(angle);
}

void ZELK_Audio::LoadWeights(float load, float& wOn, float& wOff) {
    wOn = std::sqrt(Clamp01(load));
    wOff = std::sqrt(1 - Clamp01(load));
}

float ZELK_Audio::ResolveReferenceRPM(const EngineSound* layer, bool off) {
    if (!layer) return 0;
    return off && layer->referenceRPMOff > 0 ? layer->referenceRPMOff : layer->referenceRPM;
}

float ZELK_Audio::EvaluateProportionalPitch(const EngineSound* layer, float rpm, bool off) {
    constexpr float kMinPitch = 0.05f, kMaxPitch = 3;
    const float reference = ResolveReferenceRPM(layer, off);
    if (reference <= 0) return EvaluateLayerPitch(layer, rpm);
    const float lowest = layer->minRPM > 0 ? Clamp(layer->minRPM / reference, kMinPitch, kMaxPitch) : kMinPitch;
    const float highest = layer->maxRPM > 0 ? Clamp(layer->maxRPM / reference, kMinPitch, kMaxPitch) : kMaxPitch;
    return Clamp(rpm / reference, lowest, std::max(highest, lowest));
}

// Equal musical intervals from a little above idle to a little below the red line.
std::array<float, 6> ZELK_Audio::ComputeStudioLadderAnchors(float idleRPM, float maxRPM) {
    constexpr float kMinIdle = 300, kMinAnchor = 400;  // rpm
    constexpr float kAboveIdle = 1.05f;
    constexpr float kMaxFirstShare = 0.45f, kLastShare = 0.935f;  // of the red line
    constexpr float kMinSpan = 1.6f;                              // last anchor over first

    const float idle = std::max(idleRPM, kMinIdle), top = std::max(maxRPM, 2 * idle);
    const float first = idle * kAboveIdle < kMinAnchor ? kMinAnchor : std::min(idle * kAboveIdle, kMaxFirstShare * top);
    const float last = std::max(kMinSpan * first, kLastShare * top);
    const float ratio = std::pow(last / first, 0.2f);

    std::array<float, 6> anchors;
    for (std::size_t k = 0; k < anchors.size(); ++k) anchors[k] = std::nearbyint(first * std::pow(ratio, static_cast<float>(k)));
    return anchors;
}
