// The synthesiser behind all clips. A signal lies on a circle: what runs over its end comes in at its start, and filters find their
// state there. So a loop has no seam to hide. Nothing here is shared, since clips are made on any thread.
#pragma once

#include <cstdint>
#include <functional>
#include <initializer_list>
#include <memory>
#include <string>
#include <vector>

namespace engine {
class AudioClip;
}

namespace content {

using Clip = std::shared_ptr<engine::AudioClip>;

// Random numbers that are the same on every machine: SplitMix64 (Steele, Lea and Flood 2014).
class Dice {
public:
    explicit Dice(std::uint64_t seed) : state(seed) {}
    float Between(float low, float high);
    float Spread(float share) { return Between(1 - share, 1 + share); }  // a factor about 1

private:
    std::uint64_t state;
};

// Times are in s, frequencies in Hz, levels are root mean squares.
class Signal {
public:
    static constexpr int kRate = 32000;  // Hz

    std::vector<float> samples;

    explicit Signal(int count, float value = 0) : samples(count, value) {}
    static Signal Noise(int count, int seed);                                            // white
    static Signal Wander(int count, float frequency, int seed);                          // slow noise at level 1
    static Signal Over(int count, const std::function<float(float time)>& value);        // of a function that changes slowly
    static Signal Grains(int count, float perSecond, float decay, int seed);             // an envelope of random bursts
    static Signal Tone(const Signal& frequency, std::initializer_list<float> partials);  // amplitudes from the fundamental up

    int Count() const { return static_cast<int>(samples.size()); }
    float Length() const { return static_cast<float>(Count()) / kRate; }
    float Level() const, Peak() const;

    void AddImpulse(float time, float strength);
    void AddMode(float time, float frequency, float decay, float amplitude);  // a struck resonance; decay: to 1/e

    Signal Decaying(float decay) const;  // each impulse becomes an exponential decay from its height
    Signal LowPass(float frequency) const;
    Signal HighPass(float frequency) const;
    Signal BandPass(float frequency, float q) const;  // gain 1 at the frequency
    Signal AtLevel(float level) const;                // and without offset
    Signal SoftClipped(float ceiling) const;

    Signal& operator+=(const Signal& other);
    friend Signal operator+(Signal a, const Signal& b) { return std::move(a += b); }
    friend Signal operator*(Signal a, const Signal& b);
    friend Signal operator+(Signal a, float offset);
    friend Signal operator*(Signal a, float gain);

private:
    struct Biquad;
    Signal Filtered(const Biquad& filter) const;
};

// A clip is made by its recipe when it is first heard. All loops have about the same level, and all one-shots the same peak: how loud a
// sound is in the mix is up to whoever plays it.
using Recipe = std::function<Signal(int count)>;
Clip MakeLoop(std::string name, float length, Recipe recipe);
Clip MakeOneShot(std::string name, float length, Recipe recipe);
std::vector<Clip> MakeTakes(const std::string& name, int takes, float length, Signal (*recipe)(int count, int take));  // of a one-shot

float AttackDecay(float time, float attack, float decay);  // 0..1: an envelope that begins at time 0

}
