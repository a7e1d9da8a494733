// What tyres sound like: sliding on each ground, over bumps, and when the air leaves or comes back.
#include "content/sound/TireSounds.h"

#include <cmath>

#include "engine/math/Scalar.h"

using namespace engine;
using content::AttackDecay;
using content::Signal;

namespace {

Signal Band(int count, float frequency, float q, int seed) {
    return Signal::Noise(count, seed).BandPass(frequency, q).BandPass(frequency, q);
}

// Tread blocks stick and slip: a few tones that waver in pitch and loudness, each by itself.
Signal Asphalt(int count) {
    Signal squeal = Band(count, 1500, 0.8f, 1).AtLevel(0.3f);
    int seed = 10;
    for (const auto& [frequency, level] : {std::pair{640.0f, 0.45f}, {905.0f, 0.8f}, {1210.0f, 0.55f}, {1780.0f, 0.3f}}) {
        const Signal tone = Signal::Tone((Signal::Wander(count, 18, ++seed) * 0.015f + 1) * frequency, {1, 0.4f, 0.2f});
        squeal += (tone * (Signal::Wander(count, 9, ++seed) * 0.25f + 1)).AtLevel(level);
    }
    return squeal;
}

// Stones that are thrown, over the crunch of those that are only pushed.
Signal Gravel(int count) {
    return (Band(count, 2000, 1, 20) * Signal::Grains(count, 60, 0.006f, 21)).AtLevel(1) +
           (Band(count, 1400, 0.7f, 22) * Signal::Grains(count, 400, 0.002f, 23)).AtLevel(0.6f);
}

Signal Grass(int count) { return Band(count, 800, 1, 30) * (Signal::Grains(count, 45, 0.03f, 31).LowPass(60) + 0.2f); }

Signal Sand(int count) { return Band(count, 4000, 1, 40) * Signal::Grains(count, 900, 0.002f, 41); }

// A steady hiss of spray above the wash of the water.
Signal Wet(int count) { return Band(count, 7500, 0.8f, 50).AtLevel(1) + Band(count, 500, 0.7f, 51).AtLevel(0.5f); }

// A thin scrape, as of a skate.
Signal Ice(int count) {
    const Signal scrape = Band(count, 2900, 9, 60).AtLevel(1) + Band(count, 5300, 11, 61).AtLevel(0.7f);
    return scrape * (Signal::Wander(count, 14, 62) * 0.25f + 1);
}

// The tyre judders over the stone and grinds its grit.
Signal Rock(int count) {
    return (Band(count, 330, 1.3f, 70) * Signal::Grains(count, 38, 0.012f, 71)).AtLevel(1) +
           (Band(count, 3000, 0.8f, 72) * Signal::Grains(count, 150, 0.001f, 73)).AtLevel(0.5f);
}

struct Skid {
    const char* name;
    Signal (*recipe)(int count);
    float volume;
    float length = 2.4f;  // s
};

// Locked wheels play in step, so on loose ground, where a slide lasts, a short loop would be heard to repeat.
constexpr float kLongSlide = 8;  // s

// By content::Ground. Four wheels may slide at once, and on the same clip.
constexpr Skid kSkids[] = {{"Asphalt", &Asphalt, 0.36f},
                           {"Gravel", &Gravel, 0.3f, kLongSlide},
                           {"Grass", &Grass, 0.26f, kLongSlide},
                           {"Sand", &Sand, 0.22f, kLongSlide},
                           {"Wet", &Wet, 0.22f},
                           {"Ice", &Ice, 0.12f},
                           {"Rock", &Rock, 0.3f}};
static_assert(std::size(kSkids) == content::kGroundCount);

}

content::SkidSound content::MakeSkidSound(Ground ground) {
    const Skid& skid = kSkids[static_cast<int>(ground)];
    return {MakeLoop(std::string("Skid_") + skid.name, skid.length, skid.recipe), skid.volume};
}

content::Clip content::MakeBump() {
    return MakeOneShot("Bump", 0.15f, [](int count) {
        Signal thud =
            Band(count, 420, 1, 80).AtLevel(0.3f) * Signal::Over(count, [](float time) { return AttackDecay(time, 0.001f, 0.015f); });
        thud.AddMode(0, 60, 0.04f, 1);
        thud.AddMode(0, 170, 0.025f, 0.5f);
        return thud;
    });
}

content::Clip content::MakeDeflation() {
    return MakeOneShot("Tire_Deflation", 1.2f, [](int count) {
        Signal bang =
            Signal::Noise(count, 81).LowPass(2500).AtLevel(1) * Signal::Over(count, [](float time) { return std::exp(-time / 0.025f); });
        bang.AddMode(0, 110, 0.05f, 1.5f);
        const Signal hiss =
            Band(count, 3500, 0.7f, 82).AtLevel(0.4f) * Signal::Over(count, [](float time) { return AttackDecay(time, 0.02f, 0.35f); });
        return (bang + hiss).SoftClipped(2);
    });
}

content::Clip content::MakeInflation() {
    return MakeOneShot("Tire_Inflation", 1, [](int count) {
        const Signal rising = Signal::Over(count, [](float time) { return SmoothStep(time); });
        const Signal hiss = Band(count, 1800, 1.5f, 83).AtLevel(0.5f) * (rising * -1 + 1) + Band(count, 4200, 1.5f, 84).AtLevel(1) * rising;
        return hiss * (Signal::Tone(Signal(count, 12), {0.4f}) + 0.6f);
    });
}

content::Clip content::MakeFlatTire() {
    return MakeLoop("Tire_Flat", 0.8f, [](int count) {
        constexpr int kSlaps = 7;
        Signal slaps(count);
        Dice dice(85);
        for (int i = 0; i < kSlaps; ++i) slaps.AddImpulse(slaps.Length() * static_cast<float>(i) / kSlaps, dice.Spread(0.15f));
        return slaps.BandPass(95, 4).AtLevel(1) + (Band(count, 550, 0.8f, 86) * slaps.Decaying(0.02f)).AtLevel(0.9f) +
               Band(count, 200, 1, 87).AtLevel(0.3f);
    });
}
