/*
 * Builds sounds as whole buffers of samples: sources fill a signal, then filters, level changes
 * and operators shape it, mostly on copies. The clip makers end in MakeClip, which stores the
 * recipe in a callback; when that runs, the recipe gets the sample count and a finishing step sets
 * the loudness. To close the circle, filters warm up on the end of their input, AddImpulse wraps
 * its index and Tone rounds its number of turns. AddMode does not wrap but stops at the last
 * sample. Signals that are added or multiplied must have equal counts.
 */
#include "content/sound/Signal.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <complex>
#include <numbers>
#include <numeric>
#include <utility>

#include "engine/audio/AudioClip.h"
#include "engine/math/Scalar.h"

using namespace engine;
using content::Signal;

namespace {

constexpr double kTurn = 2 * std::numbers::pi;
constexpr double kButterworth = std::numbers::sqrt2 / 2;  // q
constexpr double kNoDenormals = 1e-20;                    // added to a filter's input: a state that dies away would get slow
constexpr double kTimeConstants = 14;                     // after which a decay is below a millionth

// Rounds because 0.9f lies just below 0.9, and truncation would give 28799 samples instead of
// 28800.
int CountOf(double seconds) { return static_cast<int>(std::lround(seconds * Signal::kRate)); }

// Runs a filter round the circle. It starts so far before the first sample that it has forgotten its start by then.
Signal RoundTheCircle(const Signal& input, double timeConstant, auto step) {
    const int count = input.Count();
    // The warm-up ends on the last sample, just before sample 0. With 4 samples and 6 steps it
    // reads 2, 3, 0, 1, 2, 3, so it may be longer than the signal. The state inside step carries
    // over into the loop below.
    for (int i = CountOf(kTimeConstants * timeConstant); i > 0; --i) step(input.samples[count - 1 - (i - 1) % count] + kNoDenormals);
    Signal output(count);
    for (int i = 0; i < count; ++i) output.samples[i] = static_cast<float>(step(input.samples[i] + kNoDenormals));
    return output;
}

content::Clip MakeClip(std::string name, float length, content::Recipe recipe, Signal (*finish)(Signal)) {
    const int count = CountOf(length);
    // The callback holds its own copy of the recipe, as it may run long after the caller has
    // returned.
    return std::make_shared<AudioClip>(std::move(name), Signal::kRate, count, [=] { return finish(recipe(count)).samples; });
}

Signal FinishLoop(Signal loop) {
    constexpr float kLevel = 0.2f, kCeiling = 0.65f;
    // The first levelling puts the ceiling at 3.25 times the level for every loop; the second
    // restores what clipping took away.
    loop = loop.AtLevel(kLevel).SoftClipped(kCeiling).AtLevel(kLevel);
    const float gain = std::min(1.0f, 1 / loop.Peak());  // the hardest idle would be cut off by a fiftieth
    return std::move(loop) * gain;
}

Signal FinishOneShot(Signal shot) {
    constexpr float kPeak = 0.7f;  // -3 dB
    constexpr float kFadeIn = 0.0005f, kFadeOutShare = 0.15f;
    for (int i = 0; i < shot.Count(); ++i) {
        const float time = static_cast<float>(i) / Signal::kRate;
        // The fade-in takes 16 samples and the fade-out the last 15%, from 0.085 s in a clip of
        // 0.1 s. Both rely on SmoothStep staying at 1 for arguments above 1.
        shot.samples[i] *= SmoothStep(time / kFadeIn) * SmoothStep((1 - time / shot.Length()) / kFadeOutShare);
    }
    // Measured after the fades, since they may have lowered the highest sample.
    const float gain = kPeak / shot.Peak();
    return std::move(shot) * gain;
}

}

float content::Dice::Between(float low, float high) {
    std::uint64_t bits = state += 0x9e3779b97f4a7c15;
    bits = (bits ^ bits >> 30) * 0xbf58476d1ce4e5b9;
    bits = (bits ^ bits >> 27) * 0x94d049bb133111eb;
    // The top 24 bits, which a float holds exactly, become a share from 0 up to just under 1.
    // Between -1 and 1, a draw of 0 gives -1 and one of 0x800000 gives 0.
    return low + (high - low) * static_cast<float>(static_cast<int>((bits ^ bits >> 31) >> 40)) * 0x1p-24f;
}

// Sources

Signal Signal::Noise(int count, int seed) {
    // Equal seeds give equal samples, so layers that should sound independent need different
    // seeds.
    Dice dice(seed);
    Signal noise(count);
    for (float& sample : noise.samples) sample = dice.Between(-1, 1);
    return noise;
}

// Without its slowest swings, which would tell the ear how long a loop is.
Signal Signal::Wander(int count, float frequency, int seed) {
    return Noise(count, seed).LowPass(frequency).HighPass(frequency / 2).AtLevel(1);
}

Signal Signal::Over(int count, const std::function<float(float)>& value) {
    Signal signal(count);
    for (int i = 0; i < count; ++i) signal.samples[i] = value(static_cast<float>(i) / kRate);
    return signal;
}

// One grain somewhere in each equal share of the time: as irregular as chance, but without clusters that would mark the loop.
Signal Signal::Grains(int count, float perSecond, float decay, int seed) {
    Dice dice(seed);
    Signal impulses(count);
    // At 90 per second, 0.18 s would hold 16.2 grains and gets 16, each in its own share of 11.25
    // ms. Dividing by the rounded number below makes the shares fill the circle exactly.
    const int grains = RoundToInt(perSecond * impulses.Length());
    for (int i = 0; i < grains; ++i) {
        const float time = (static_cast<float>(i) + dice.Between(0, 1)) * impulses.Length() / static_cast<float>(grains);
        impulses.AddImpulse(time, dice.Between(0.3f, 1));
    }
    return impulses.Decaying(decay);
}

// The frequency is stretched a little, so that the circle holds a whole number of periods.
Signal Signal::Tone(const Signal& frequency, std::initializer_list<float> partials) {
    const double sum = std::accumulate(frequency.samples.begin(), frequency.samples.end(), 0.0);
    // A steady 25 Hz over 0.5 s makes 12.5 turns, which round to 13, so it sounds at 26 Hz. Less
    // than half a turn in all rounds to 0 and gives silence.
    const double turnsPerHertz = std::round(sum / kRate) / sum;
    Signal tone(frequency.Count());
    double turns = 0;
    for (int i = 0; i < tone.Count(); ++i) {
        // Whole turns are dropped while still in double, so the angle stays as precise at the end
        // of a long signal as at its start.
        const auto angle = static_cast<float>(kTurn * (turns - std::floor(turns)));
        const float twiceCosine = 2 * std::cos(angle);
        float below = 0, sine = std::sin(angle);
        for (const float amplitude : partials) {  // the sines of the multiples by Chebyshev's recurrence
            tone.samples[i] += amplitude * sine;
            // The next sine is twice the cosine times this one, less the one before. For 30
            // degrees that gives 0.5, 0.866 and 1, the sines of 30, 60 and 90.
            below = std::exchange(sine, twiceCosine * sine - below);
        }
        turns += frequency.samples[i] * turnsPerHertz;
    }
    return tone;
}

// Shared between two samples, so that its time is not rounded.
void Signal::AddImpulse(float time, float strength) {
    // One extra length keeps the position positive for times down to minus one length; the modulo
    // takes it off again. On a circle of 4 samples, position 4.25 gives 0.75 of the strength to
    // sample 0 and 0.25 to sample 1.
    const double position = (static_cast<double>(time) + Length()) * kRate;
    const int before = static_cast<int>(position);
    const auto share = static_cast<float>(position - before);
    samples[before % Count()] += strength * (1 - share);
    samples[(before + 1) % Count()] += strength * share;
}

void Signal::AddMode(float time, float frequency, float decay, float amplitude) {
    // One multiplication per sample both turns the phasor and shrinks it. It starts on the real
    // axis, so its imaginary part, the sound, starts at 0 without a click.
    const std::complex<double> step = std::exp(std::complex<double>(-1 / decay, kTurn * frequency) / static_cast<double>(kRate));
    std::complex<double> phasor = amplitude;
    // The time must not be negative, as it becomes an index. A mode with a decay of 0.025 s would
    // last 0.35 s and is cut at the end of a shorter signal.
    const int first = CountOf(time), end = std::min(first + CountOf(kTimeConstants * decay), Count());
    for (int i = first; i < end; ++i, phasor *= step) samples[i] += static_cast<float>(phasor.imag());
}

// Filters

// The second-order sections of Bristow-Johnson's "Audio EQ Cookbook", which differ only in their numerators.
struct Signal::Biquad {
    // The order matters: timeConstant is computed from alpha, so alpha must be declared first.
    double cosine, alpha, timeConstant;
    double b0 = 0, b1 = 0, b2 = 0;

    // The frequency must lie between 0 and half of kRate, where the sine is positive. The time
    // constant sets the length of the warm-up: a high-pass at 1.5 Hz has about 0.15 s and so runs
    // in for 2.1 s. It fits a q of 0.5 or more; below that, one pole lingers longer.
    Biquad(double frequency, double q)
        : cosine(std::cos(kTurn * frequency / kRate)),
          alpha(std::sin(kTurn * frequency / kRate) / (2 * q)),
          timeConstant(1 / (alpha * kRate)) {}
};

Signal Signal::Filtered(const Biquad& filter) const {
    const double a0 = 1 + filter.alpha, a1 = -2 * filter.cosine / a0, a2 = (1 - filter.alpha) / a0;
    const double b0 = filter.b0 / a0, b1 = filter.b1 / a0, b2 = filter.b2 / a0;
    return RoundTheCircle(*this, filter.timeConstant, [=, x1 = 0.0, x2 = 0.0, y1 = 0.0, y2 = 0.0](double x) mutable {
        const double y = b0 * x + b1 * x1 + b2 * x2 - a2 * y2 - a1 * y1;
        x2 = std::exchange(x1, x);
        y2 = std::exchange(y1, y);
        return y;
    });
}

Signal Signal::LowPass(float frequency) const {
    Biquad filter(frequency, kButterworth);
    // These numerators give gain 1 at 0 Hz.
    filter.b1 = 1 - filter.cosine;
    filter.b0 = filter.b2 = filter.b1 / 2;
    return Filtered(filter);
}

Signal Signal::HighPass(float frequency) const {
    Biquad filter(frequency, kButterworth);
    // The mirror image of the low-pass: gain 1 at half of kRate and none at 0 Hz, so an offset is
    // removed.
    filter.b1 = -1 - filter.cosine;
    filter.b0 = filter.b2 = -filter.b1 / 2;
    return Filtered(filter);
}

Signal Signal::BandPass(float frequency, float q) const {
    Biquad filter(frequency, q);
    filter.b0 = filter.alpha;
    filter.b2 = -filter.alpha;
    return Filtered(filter);
}

Signal Signal::Decaying(float decay) const {
    // The factor per sample: a decay of 0.002 s is 64 samples, so each keeps about 0.984 of the
    // last. Overlapping decays add up and may pass 1.
    const double kept = std::exp(-1.0 / (decay * kRate));
    return RoundTheCircle(*this, decay, [kept, y = 0.0](double x) mutable { return y = x + kept * y; });
}

// Levels

float Signal::Level() const {
    double energy = 0;
    for (const double sample : samples) energy += sample * sample;
    return static_cast<float>(std::sqrt(energy / Count()));
}

float Signal::Peak() const {
    float peak = 0;
    for (const float sample : samples) peak = std::max(peak, std::abs(sample));
    return peak;
}

Signal Signal::AtLevel(float level) const {
    // The mean goes first, or it would count towards the level. Samples 1 and 3 become -1 and 1,
    // and for level 2 then -2 and 2. The signal must not be constant, since the gain divides by
    // what is left.
    Signal centered = *this + static_cast<float>(-std::accumulate(samples.begin(), samples.end(), 0.0) / Count());
    const float gain = level / centered.Level();
    return std::move(centered) * gain;
}

Signal Signal::SoftClipped(float ceiling) const {
    Signal clipped = *this;
    // Quiet samples pass almost unchanged and loud ones approach the ceiling: at 1.5, a sample of
    // 0.15 stays near 0.149, while 1.5 becomes 1.06.
    for (float& sample : clipped.samples) sample /= std::sqrt(1 + sample * sample / (ceiling * ceiling));
    return clipped;
}

Signal& Signal::operator+=(const Signal& other) {
    assert(other.Count() == Count());
    for (int i = 0; i < Count(); ++i) samples[i] += other.samples[i];
    return *this;
}

namespace content {

// The left operand is taken by value, so a temporary gives its buffer to the result and a chain of
// operators need not copy it.
Signal operator*(Signal a, const Signal& b) {
    assert(a.Count() == b.Count());
    for (int i = 0; i < a.Count(); ++i) a.samples[i] *= b.samples[i];
    return a;
}

Signal operator+(Signal a, float offset) {
    for (float& sample : a.samples) sample += offset;
    return a;
}

Signal operator*(Signal a, float gain) {
    for (float& sample : a.samples) sample *= gain;
    return a;
}

// Clips

Clip MakeLoop(std::string name, float length, Recipe recipe) { return MakeClip(std::move(name), length, std::move(recipe), &FinishLoop); }
Clip MakeOneShot(std::string name, float length, Recipe recipe) {
    return MakeClip(std::move(name), length, std::move(recipe), &FinishOneShot);
}

std::vector<Clip> MakeTakes(const std::string& name, int takes, float length, Signal (*recipe)(int count, int take)) {
    std::vector<Clip> clips;
    // Takes count from 1, and recipes use the number in their seeds and even as a strength, so
    // starting elsewhere would change the sounds.
    for (int take = 1; take <= takes; ++take)
        clips.push_back(MakeOneShot(name + "_" + std::to_string(take), length, [=](int count) { return recipe(count, take); }));
    return clips;
}

// Before time 0 the formula would go negative, hence the test. The decay already runs during the
// attack, so the top stays below 1: with 0.02 and 0.35 s it is about 0.8, after 0.058 s.
float AttackDecay(float time, float attack, float decay) { return time < 0 ? 0 : (1 - std::exp(-time / attack)) * std::exp(-time / decay); }

}
