/*
 * Measures stereo sound held as interleaved floats, left before right, and writes it out as WAV or
 * PNG. Level and balance come from the mean square of a stretch of samples. The measures by
 * frequency go through PowerSpectrum, which windows 8192 frames about a moment, passes them to
 * Transform and returns the power in bins of 5.86 Hz. Powers are summed as they are and turned
 * into decibels afterwards.
 */
#include "Recording.h"

#include <png.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <complex>
#include <cstdint>
#include <fstream>
#include <numbers>
#include <numeric>
#include <stdexcept>

#include "engine/math/Scalar.h"

using namespace engine;

namespace {

constexpr float kTurn = 2 * std::numbers::pi_v<float>;

// The small addend keeps the logarithm finite: silence reads -120 dB.
float Decibels(double power) { return static_cast<float>(10 * std::log10(power + 1e-12)); }

// Of power: the A curve of IEC 61672.
double EarWeight(double frequency) {
    const double f2 = frequency * frequency;
    const double gain = 1.2589 * 12194.0 * 12194 * f2 * f2 /
                        ((f2 + 20.6 * 20.6) * std::sqrt((f2 + 107.7 * 107.7) * (f2 + 737.9 * 737.9)) * (f2 + 12194.0 * 12194));
    // The curve above is a gain for amplitude, and power goes with its square.
    return gain * gain;
}

// Side 0 is left, 1 is right. The end is cut to what was recorded but the start is not, so the
// stretch must begin at 0 or later and hold at least one recorded frame to divide by.
double MeanPower(const std::vector<float>& samples, int side, float from, float to) {
    const int first = RoundToInt(from * Recording::kRate),
              end = std::min(RoundToInt(to * Recording::kRate), static_cast<int>(samples.size() / 2));
    double energy = 0;
    for (int i = first; i < end; ++i) energy += samples[2 * i + side] * samples[2 * i + side];
    return energy / (end - first);
}

// The fast Fourier transform of radix 2 (Cooley and Tukey 1965), in place.
void Transform(std::vector<std::complex<float>>& x) {
    const std::size_t n = x.size();
    // Puts x, whose size must be a power of two, into bit-reversed order. The counter reversed
    // carries from the highest bit down: for n = 8 it runs 4, 2, 6, 1, 5, 3, 7. The test i <
    // reversed keeps a pair from being swapped back.
    for (std::size_t i = 1, reversed = 0; i < n; ++i) {
        std::size_t bit = n / 2;
        for (; reversed & bit; bit /= 2) reversed ^= bit;
        reversed ^= bit;
        if (i < reversed) std::swap(x[i], x[reversed]);
    }
    for (std::size_t half = 1; half < n; half *= 2)
        for (std::size_t k = 0; k < half; ++k) {
            const std::complex<float> twiddle = std::polar(1.0f, -kTurn * static_cast<float>(k) / static_cast<float>(2 * half));
            for (std::size_t i = k; i < n; i += 2 * half) {
                const std::complex<float> odd = x[i + half] * twiddle;
                // Has to come before the next line, as it needs the old x[i].
                x[i + half] = x[i] - odd;
                x[i] += odd;
            }
        }
}

// From black over violet and orange to a pale yellow.
std::array<png_byte, 3> Heat(float share) {
    constexpr float kStops[][3] = {{0, 0, 4}, {66, 10, 104}, {170, 45, 90}, {243, 120, 25}, {252, 255, 164}};
    const float place = Clamp01(share) * 4;
    // A full share gives place 4, which has no stop above it; held at 3, it mixes the last two
    // stops with a weight of 1.
    const int below = std::min(static_cast<int>(place), 3);
    std::array<png_byte, 3> color;
    for (int i = 0; i < 3; ++i)
        color[i] = static_cast<png_byte>(Mix(kStops[below][i], kStops[below + 1][i], place - static_cast<float>(below)));
    return color;
}

}

float Recording::Length() const { return static_cast<float>(samples.size()) / (2 * kRate); }

float Recording::Level(float from, float to) const {
    // The powers are averaged before the logarithm: a full-scale sine reads about -3 dB on both
    // sides, about -6 on one alone.
    return Decibels((MeanPower(samples, 0, from, to) + MeanPower(samples, 1, from, to)) / 2);
}

float Recording::Balance(float from, float to) const {
    return Decibels(MeanPower(samples, 1, from, to)) - Decibels(MeanPower(samples, 0, from, to));
}

float Recording::Peak() const {
    const auto [lowest, highest] = std::ranges::minmax(samples);
    return std::max(-lowest, highest);
}

// Half a second falls on entry 30. Times past the end get the last entry, so there has to be one.
float Recording::RPMAt(float time) const { return rpm[std::min(static_cast<std::size_t>(time * kFrameRate), rpm.size() - 1)]; }

// Of both sides together, in a Hann window about that time. A full-scale sine has 1.
std::vector<float> Recording::PowerSpectrum(float time) const {
    std::vector<std::complex<float>> x(kWindow);
    // The window may reach beyond the recording, where x keeps its zeros. At time 0, first is
    // -4096 and the loop starts at 4096.
    const int first = RoundToInt(time * kRate) - kWindow / 2;
    for (int i = std::max(-first, 0); i < kWindow && 2 * (first + i) < std::ssize(samples); ++i) {
        // The weights add up to 1. A sine on both sides sums to an amplitude of 2, half of which
        // belongs to the negative frequency, so 1 is left in its bin.
        const float weight = (1 - std::cos(kTurn * static_cast<float>(i) / kWindow)) / kWindow;
        x[i] = (samples[2 * (first + i)] + samples[2 * (first + i) + 1]) * weight;
    }
    Transform(x);
    std::vector<float> power(kWindow / 2);
    for (std::size_t bin = 0; bin < power.size(); ++bin) power[bin] = std::norm(x[bin]);
    return power;
}

float Recording::ShareAbove(float frequency, float from, float to) const {
    double above = 0, all = 0;
    // The window of 0.17 s is longer than the step, so nothing between two steps is missed.
    for (float time = from; time < to; time += 0.1f) {
        const std::vector<float> power = PowerSpectrum(time);
        above += std::accumulate(power.begin() + RoundToInt(frequency / kBinWidth), power.end(), 0.0);
        all += std::accumulate(power.begin(), power.end(), 0.0);
    }
    return static_cast<float>(above / all);
}

// The top of a parabola through the strongest bin and its neighbours.
float Recording::StrongestLineNear(float frequency, float time) const {
    const std::vector<float> power = PowerSpectrum(time);
    const auto binOf = [&](float share) { return power.begin() + RoundToInt(share * frequency / kBinWidth); };
    const auto top = std::max_element(binOf(0.9f), binOf(1.1f) + 1);
    const float a = Decibels(top[-1]), b = Decibels(top[0]), c = Decibels(top[1]);
    // With -23, -20 and -21 dB the top lies -2 / (2 * -4) = 0.25 bins above the middle one. The
    // clamp holds it near when the strongest bin is only the edge of the range and the slope goes
    // on.
    return (static_cast<float>(top - power.begin()) + Clamp((a - c) / (2 * (a - 2 * b + c)), -1, 1)) * kBinWidth;
}

float Recording::StandsOut(const Recording& without, float time) const {
    constexpr float kLowest = 50, kHighest = 16000;  // Hz
    constexpr double kAboutAsLoud = 0.1;
    Recording own = *this;
    // The difference leaves what the two drives do not share, so they have to run in step, sample
    // for sample.
    for (std::size_t i = 0; i < std::min(samples.size(), without.samples.size()); ++i) own.samples[i] -= without.samples[i];
    const std::vector<float> ownPower = own.PowerSpectrum(time), restPower = without.PowerSpectrum(time);

    struct Band {
        double own = 0, rest = 0;
    };
    std::vector<Band> bands(RoundToInt(3 * std::log2(kHighest / kLowest)));
    for (std::size_t bin = 1; bin < ownPower.size(); ++bin) {
        const float frequency = static_cast<float>(bin) * kBinWidth;
        // 1000 Hz gives 3 * log2(20) = 12.97, thus band 12. Below 50 Hz the result is negative and
        // the bin is skipped.
        const int band = static_cast<int>(std::floor(3 * std::log2(frequency / kLowest)));
        if (band < 0 || band >= std::ssize(bands)) continue;
        bands[band].own += ownPower[bin] * EarWeight(frequency);
        bands[band].rest += restPower[bin] * EarWeight(frequency);
    }
    const double loudest = std::ranges::max(bands, {}, &Band::own).own;
    float most = 0;
    // Bands more than 10 dB below the loudest difference are passed over, lest a faint one win
    // against near silence. Equal powers give 3 dB; no difference at all gives 0.
    for (const auto& [event, rest] : bands)
        if (event > kAboutAsLoud * loudest) most = std::max(most, Decibels(event + rest) - Decibels(rest));
    return most;
}

void Recording::WriteWav(const std::filesystem::path& file) const {
    constexpr std::uint32_t kChannels = 2, kBytesPerSample = 2, kBytesPerFrame = kChannels * kBytesPerSample;
    const auto bytes = static_cast<std::uint32_t>(samples.size() * kBytesPerSample);
    std::ofstream out(file, std::ios::binary);
    const auto put = [&out](std::uint32_t value, int size) {  // lowest byte first
        for (; size > 0; --size, value >>= 8) out.put(static_cast<char>(value));
    };
    out << "RIFF", put(36 + bytes, 4);
    out << "WAVEfmt ", put(16, 4), put(/*PCM*/ 1, 2), put(kChannels, 2);
    put(kRate, 4), put(kRate * kBytesPerFrame, 4), put(kBytesPerFrame, 2), put(8 * kBytesPerSample, 2);
    out << "data", put(bytes, 4);
    // Only the low two bytes are kept: -1 becomes -32767, written as 01 80. Samples beyond -1..1
    // would wrap around.
    for (const float sample : samples) put(static_cast<std::uint32_t>(RoundToInt(sample * 32767)), kBytesPerSample);
    // A file that could not be opened shows here too, as the stream stays failed.
    if (!out.flush()) throw std::runtime_error(file.string() + " cannot be written");
}

void Recording::WriteSpectrogram(const std::filesystem::path& file) const {
    constexpr int kWidth = 1200, kHeight = 480, kMark = 8;  // pixels
    constexpr float kLowest = 20, kHighest = 16000;         // Hz
    constexpr float kBlack = -80, kWhite = -20;             // dB
    const auto binAt = [](int y) { return kHighest * std::pow(kLowest / kHighest, static_cast<float>(y) / kHeight) / kBinWidth; };

    std::vector<std::array<png_byte, 3>> pixels(kWidth * kHeight);
    for (int x = 0; x < kWidth; ++x) {
        const std::vector<float> power = PowerSpectrum(Length() * static_cast<float>(x) / kWidth);
        for (int y = 0; y < kHeight; ++y) {
            const float bin = binAt(y + 1);
            const auto low = power.begin() + static_cast<int>(bin), high = power.begin() + static_cast<int>(binAt(y));
            // High up, a row covers many bins and shows the strongest, so that no thin line is
            // lost. Below about 400 Hz a row is narrower than a bin and mixes the two around it.
            const float level =
                high - low > 1 ? Decibels(*std::max_element(low, high)) : Mix(Decibels(low[0]), Decibels(low[1]), bin - std::floor(bin));
            pixels[y * kWidth + x] = Heat(Fraction(kBlack, kWhite, level));
        }
    }
    for (int i = 0; i < kMark; ++i) {
        for (float second = 0; second < Length(); ++second)
            pixels[(kHeight - 1 - i) * kWidth + static_cast<int>(second / Length() * kWidth)].fill(255);
        for (const float frequency : {100.0f, 1000.0f, 10000.0f})
            pixels[RoundToInt(kHeight * std::log(frequency / kHighest) / std::log(kLowest / kHighest)) * kWidth + i].fill(255);
    }
    png_image image{.version = PNG_IMAGE_VERSION, .width = kWidth, .height = kHeight, .format = PNG_FORMAT_RGB};
    if (!png_image_write_to_file(&image, file.c_str(), 0, pixels.data(), 0, nullptr))
        throw std::runtime_error(file.string() + ": " + image.message);
}
