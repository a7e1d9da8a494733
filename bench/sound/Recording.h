// What was heard of a drive, and what can be measured in it.
#pragma once

#include <filesystem>
#include <vector>

struct Recording {
    static constexpr int kRate = 48000;                                      // Hz
    static constexpr int kFrameRate = 60;                                    // 1/s
    static constexpr int kWindow = 8192;                                     // samples in a spectrum
    static constexpr float kBinWidth = static_cast<float>(kRate) / kWindow;  // Hz

    std::vector<float> samples;  // left and right in turn
    std::vector<float> rpm;      // of the player's engine, for each frame

    // Times are in s from its beginning, levels in dB of full scale.
    float Length() const;
    float Level(float from, float to) const;                        // root mean square
    float Balance(float from, float to) const;                      // dB by which the right side is louder
    float Peak() const;                                             // 0..1
    float ShareAbove(float frequency, float from, float to) const;  // of the energy
    float StrongestLineNear(float frequency, float time) const;     // Hz, within a tenth of that frequency
    float RPMAt(float time) const;

    // dB by which something stands out at that time from the same drive without its sound: in the third of an octave where it does so
    // most, of those in which it is about as loud to the ear as anywhere.
    float StandsOut(const Recording& without, float time) const;

    void WriteWav(const std::filesystem::path& file) const;

    // Time runs to the right, with a mark for each second. Upward the frequency runs from 20 Hz to 16 kHz by its logarithm, with
    // marks at 100 Hz, 1 kHz and 10 kHz. The colours span 60 dB.
    void WriteSpectrogram(const std::filesystem::path& file) const;

private:
    std::vector<float> PowerSpectrum(float time) const;
};
