// Things that are struck or burst, by modal synthesis: a short noise for the blow, and decaying tones for what rings after it.
#include "content/sound/ImpactSounds.h"

#include <cmath>

#include "engine/math/Scalar.h"

using namespace engine;
using content::Dice;
using content::Signal;

namespace {

Signal Decay(int count, float decay) {
    return Signal::Over(count, [decay](float time) { return std::exp(-time / decay); });
}

// Noise about a frequency that begins at level 1 and dies away.
Signal Burst(int count, float frequency, float decay, int seed) {
    return Signal::Noise(count, seed).BandPass(frequency, 0.7f).AtLevel(1) * Decay(count, decay);
}

Signal GearChange(int count, int take) {
    Dice dice(take);
    Signal clunk = Burst(count, 2500, 0.003f, take) * 0.4f;
    clunk.AddMode(0, 180 * dice.Spread(0.12f), 0.025f, 1);
    clunk.AddMode(0, 900 * dice.Spread(0.12f), 0.012f, 0.6f);
    clunk.AddMode(0.03f * dice.Spread(0.3f), 520, 0.012f, 0.5f);  // the dogs meet
    return clunk;
}

// The blow, the panels that ring and crumple, and then bits that fall.
Signal Crash(int count, int take) {
    constexpr int kModes = 10, kBits = 22;
    constexpr float kLowest = 90, kHighest = 3500;       // Hz
    constexpr float kLongest = 0.2f, kShortest = 0.03f;  // s, their decays
    Dice dice(100 + take);

    Signal crash = Burst(count, 160, 0.09f, 110 + take) + Burst(count, 1400, 0.05f, 120 + take) * 0.9f;
    crash += Burst(count, 900, 0.2f, 130 + take) * Signal::Grains(count, 70, 0.007f, 140 + take) * 1.6f;
    for (int i = 0; i < kModes; ++i) {
        const float height = static_cast<float>(i) / (kModes - 1);
        const float frequency = kLowest * std::pow(kHighest / kLowest, height) * dice.Spread(0.15f);
        crash.AddMode(dice.Between(0, 0.02f), frequency, kLongest * std::pow(kShortest / kLongest, height), Mix(0.6f, 0.3f, height));
    }
    for (int i = 0; i < kBits; ++i) {
        const float time = dice.Between(0.12f, 0.75f), frequency = dice.Between(2500, 7500);
        crash.AddMode(time, frequency, dice.Between(0.003f, 0.015f), 0.35f * (0.9f - time));
    }
    return crash.SoftClipped(1.5f);
}

Signal ExhaustPop(int count, int take) {
    Signal pop =
        Burst(count, 700, 0.03f, 200 + take) * 2 + Burst(count, 2200, 0.06f, 210 + take) * Signal::Grains(count, 90, 0.002f, 220 + take);
    pop.AddMode(0, 70 * Dice(take).Spread(0.15f), 0.035f, 1);
    return pop.SoftClipped(1.5f);
}

// Escaping air that falls from 3 kHz to 900 Hz while the valve flutters: a narrow noise, moved up there by a falling tone.
Signal BlowOff(int count, int take) {
    const Signal falling = Signal::Tone(Decay(count, 0.18f) * 2100 + 900, {1});
    const Signal air = (falling * Signal::Noise(count, 300 + take).LowPass(450)).AtLevel(1) + Burst(count, 5000, 0.15f, 310 + take) * 0.7f;
    const Signal flutter = Signal::Tone(Signal(count, 25), {0.25f * static_cast<float>(take)}) + 1;
    return (air * flutter * Signal::Over(count, [](float time) { return content::AttackDecay(time, 0.008f, 0.17f); })).SoftClipped(2);
}

}

std::vector<content::Clip> content::MakeGearChanges() { return MakeTakes("Gear", 3, 0.1f, &GearChange); }
std::vector<content::Clip> content::MakeCrashes() { return MakeTakes("Crash", 4, 0.9f, &Crash); }
std::vector<content::Clip> content::MakeExhaustPops() { return MakeTakes("Exhaust_Pop", 3, 0.18f, &ExhaustPop); }
std::vector<content::Clip> content::MakeBlowOffs() { return MakeTakes("Blow_Off", 2, 0.5f, &BlowOff); }

content::Clip content::MakeIndicatorTick() {
    return MakeOneShot("Indicator", 0.05f, [](int count) {
        Signal tick = Burst(count, 4000, 0.001f, 400) * 0.3f;
        tick.AddMode(0, 1900, 0.004f, 1);
        tick.AddMode(0, 750, 0.007f, 0.5f);
        return tick;
    });
}
