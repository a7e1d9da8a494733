// Steady sounds of air and gears.
#include "content/sound/LoopSounds.h"

using content::Signal;

namespace {

constexpr float kLength = 1.2f;  // s

// A tone that is not quite steady, in the narrow noise that goes with it.
Signal Whine(int count, float frequency, std::initializer_list<float> partials, float noise, int seed) {
    constexpr float kWaver = 0.002f, kFlicker = 0.1f;  // shares of its pitch and its loudness
    const Signal tone = Signal::Tone((Signal::Wander(count, 25, seed) * kWaver + 1) * frequency, partials);
    return (tone * (Signal::Wander(count, 30, seed + 1) * kFlicker + 1)).AtLevel(1) +
           Signal::Noise(count, seed + 2).BandPass(frequency, 6).AtLevel(noise);
}

}

// About as much in each octave up to 700 Hz, with gusts, under a faint hiss.
content::Clip content::MakeWind() {
    return MakeLoop("Wind", 4, [](int count) {
        const Signal white = Signal::Noise(count, 1);
        const Signal rumble =
            white.BandPass(110, 0.7f).AtLevel(1) + white.BandPass(300, 0.7f).AtLevel(1) + white.BandPass(700, 0.7f).AtLevel(1);
        return (rumble.LowPass(1100) + white.BandPass(2500, 0.5f).AtLevel(0.35f)) * (Signal::Wander(count, 3, 2) * 0.12f + 1);
    });
}

content::Clip content::MakeNitrousHiss() {
    return MakeLoop("Nitrous", kLength, [](int count) { return Signal::Noise(count, 10).HighPass(2500).LowPass(8000); });
}

content::Clip content::MakeTurboWhistle() {
    return MakeLoop("Turbo", kLength, [](int count) { return Whine(count, 3200, {1, 0.12f}, 0.6f, 20); });
}

content::Clip content::MakeReverseWhine() {
    return MakeLoop("Reverse", kLength, [](int count) { return Whine(count, 620, {1, 0.5f, 0.3f, 0.12f}, 0.2f, 30); });
}

content::Clip content::MakeBrakeSqueal() {
    return MakeLoop("Brake", kLength, [](int count) {
        return Whine(count, 2280, {1}, 0.3f, 40) + Whine(count, 2345, {1}, 0.3f, 50) * 0.6f +
               Signal::Noise(count, 60).BandPass(1200, 0.7f).AtLevel(1.2f);
    });
}

content::Clip content::MakeHydraulicPump() {
    return MakeLoop("Pump", kLength, [](int count) { return Whine(count, 140, {1, 0.7f, 0.8f, 0.4f, 0.3f}, 0.4f, 90); });
}

// The hum of a motor, and the teeth of its gears.
content::Clip content::MakeWinchMotor() {
    return MakeLoop("Winch", kLength, [](int count) {
        return Whine(count, 95, {1, 0.6f, 0.4f}, 0.3f, 100) + Whine(count, 760, {1, 0.3f}, 0.8f, 110) * 0.35f;
    });
}

content::Clip content::TransmissionWhine() {
    static const Clip clip = MakeLoop("Transmission", kLength, [](int count) { return Whine(count, 1050, {1, 0.3f, 0.1f}, 0.7f, 70); });
    return clip;
}

// Two rotors of four lobes, geared up by 2.2.
content::Clip content::SuperchargerWhine() {
    static const Clip clip = MakeLoop("Supercharger", kLength, [](int count) {
        return Whine(count, 4000 / 60.0f * 2.2f * 8, {1, 0.6f, 0.3f}, 0.25f, 80);
    });
    return clip;
}
