// One recipe for all engines: each firing sends a pulse of pressure through the resonances of the exhaust, with the noise of the
// rushing gas inside it. Engines differ in the number of cylinders, in how unequal these are, and in the size of their pipes.
#include "content/sound/EngineSounds.h"

#include <cmath>

#include "engine/math/Scalar.h"

using namespace engine;
using content::Clip;
using content::Dice;
using content::Signal;

namespace {

struct EngineSpec {
    const char* name;
    int cylinders;
    float unevenness;  // 0..1 by which the cylinders differ in strength: the half orders, heard as burble
    float size;        // of the pipes; divides their resonances
    float rasp;        // level of the gas noise, the pulses having 1
    float knock;       // level of a diesel's combustion noise
    float topRPM;      // about its red line
};

// clang-format off
constexpr EngineSpec kEngines[] = {  // by content::EngineKind
    {"InlineFour",  4, 0.18f, 1.0f,  0.22f, 0,     6500},
    {"FlatSix",     6, 0.25f, 0.8f,  0.28f, 0,     7400},
    {"V8",          8, 0.55f, 1.2f,  0.18f, 0,     5500},
    {"DieselFive",  5, 0.3f,  1.1f,  0.15f, 0.3f,  4600},
    {"TruckDiesel", 6, 0.2f,  1.55f, 0.15f, 0.4f,  2600},
};
// clang-format on

struct Resonance {
    float frequency, q;  // Hz at size 1
    float gainOn, gainCoasting;
};
constexpr Resonance kExhaust[] = {
    {95, 2, 0.8f, 1}, {210, 2.5f, 1, 1}, {430, 3, 1.2f, 0.8f}, {900, 3, 1.8f, 0.7f}, {2300, 2.5f, 2.5f, 0.6f}};

enum class Load { On, Coasting };

float CycleLength(float rpm) { return 120 / rpm; }  // s: two turns of a four-stroke engine

// An impulse for each firing. Every cylinder keeps a strength and a timing of its own; without them it would be a buzzer.
Signal Firings(const EngineSpec& engine, float rpm, Load load, int count) {
    constexpr float kCylinderTiming = 0.01f, kTimingScatter = 0.004f;  // of the time between two firings
    const float strengthScatter = load == Load::On ? 0.06f : 0.16f;

    Signal firings(count);
    const int cycles = RoundToInt(firings.Length() / CycleLength(rpm));
    const float interval = firings.Length() / static_cast<float>(cycles * engine.cylinders);
    Dice build(engine.cylinders), chance(RoundToInt(rpm));
    for (int cylinder = 0; cylinder < engine.cylinders; ++cylinder) {
        const float strength = build.Spread(engine.unevenness), timing = build.Between(-kCylinderTiming, kCylinderTiming);
        for (int cycle = 0; cycle < cycles; ++cycle) {
            const float turn =
                static_cast<float>(cycle * engine.cylinders + cylinder) + timing + chance.Between(-kTimingScatter, kTimingScatter);
            firings.AddImpulse(turn * interval, strength * chance.Spread(strengthScatter));
        }
    }
    return firings;
}

// The blow-down of a cylinder takes a share of the crank's turn, so it gets shorter as the engine runs faster.
Signal Pressure(const Signal& firings, float rpm, Load load) {
    constexpr float kRise = 0.0004f;  // s at 2000 rpm, as the decay
    const float decay = load == Load::On ? 0.0032f : 0.0055f, shortening = std::min(2000 / rpm, 1.0f);
    return firings.Decaying(decay * shortening).Decaying(kRise * shortening);
}

Signal GasNoise(const EngineSpec& engine, const Signal& pressure, float frequency, int seed) {
    return (Signal::Noise(pressure.Count(), seed) * pressure).BandPass(frequency / engine.size, 0.8f);
}

// The engine as heard beside the car. Most of its bass and of its firing line is left to the tailpipe: a phone could not play the
// bass, and voices that rest on one strong line would add or cancel with their phase.
Signal EngineNote(const EngineSpec& engine, const Signal& firings, float rpm, Load load) {
    constexpr float kBassBelow = 400, kBassKept = 0.2f;  // Hz, share
    constexpr float kFiringLineQ = 5, kFiringLineKept = 0.3f;
    constexpr float kKnockDecay = 0.0012f, kKnockFrequency = 2600;
    const bool on = load == Load::On;
    const int seed = RoundToInt(rpm) + on;

    const Signal pressure = Pressure(firings, rpm, load);
    Signal pipes = pressure.LowPass((on ? 1400 : 650) / engine.size) * 0.5f;
    for (const Resonance& resonance : kExhaust)
        pipes += pressure.BandPass(resonance.frequency / engine.size, resonance.q) * (on ? resonance.gainOn : resonance.gainCoasting);
    pipes += pipes.BandPass(static_cast<float>(engine.cylinders) / CycleLength(rpm), kFiringLineQ) * (kFiringLineKept - 1);

    Signal note = (pipes.HighPass(kBassBelow) + pipes * kBassKept).AtLevel(1);
    note += GasNoise(engine, pressure, on ? 1700 : 1000, seed).AtLevel(engine.rasp);
    if (engine.knock > 0) note += GasNoise(engine, firings.Decaying(kKnockDecay), kKnockFrequency, -seed).AtLevel(engine.knock);
    return note;
}

// The low orders, which the silencer lets through.
Signal TailpipeNote(const EngineSpec& engine, const Signal& firings, float rpm, Load load) {
    const Signal pressure = Pressure(firings, rpm, load);
    const Signal boom = pressure.LowPass(500 / engine.size).HighPass(40) + pressure.BandPass(330 / engine.size, 2);
    return boom.AtLevel(1) + GasNoise(engine, pressure, 600, 1).AtLevel(0.15f);
}

// Air that is gulped through the air box.
Signal IntakeNote(const EngineSpec& engine, const Signal& firings, float rpm, Load load) {
    const Signal pressure = Pressure(firings, rpm, load);
    const Signal honk = pressure.BandPass(1250 / engine.size, 2).HighPass(800 / engine.size);
    return honk.AtLevel(1) + GasNoise(engine, pressure, 2800, 2).AtLevel(0.6f);
}

// An impulse whenever another cylinder comes up, of a crank whose speed is given over the time.
Signal Strokes(const EngineSpec& engine, int count, float (*rpm)(float time)) {
    Signal strokes(count);
    Dice chance(engine.cylinders);
    float due = 0.7f;  // 0..1 of the way to the next one
    for (int i = 0; i < count; ++i) {
        due += rpm(static_cast<float>(i) / Signal::kRate) / 120 * static_cast<float>(engine.cylinders) / Signal::kRate;
        if (due < 1) continue;
        due -= 1;
        strokes.samples[i] = chance.Spread(engine.unevenness);
    }
    return strokes;
}

// The starter's whine sags at each compression. After the second that a start takes, the engine catches and flares.
Signal Start(const EngineSpec& engine, int count) {
    constexpr float kCatch = 0.92f;  // s
    const Signal compressions =
        Strokes(engine, count, [](float time) { return 300 * SmoothStep(0.4f + 4 * time); }).Decaying(0.03f).LowPass(40);
    const Signal whine =
        Signal::Tone((compressions * -0.22f + 1) * (190 / std::sqrt(engine.size)), {0.5f, 0.6f, 0.8f, 0.4f, 0.5f, 0.2f, 0.3f, 0.2f});
    const Signal puffs = (Signal::Noise(count, 3) * compressions).BandPass(500 / engine.size, 1);
    const Signal cranking = (whine * (compressions + 0.4f)).AtLevel(0.6f) + puffs.AtLevel(0.5f);

    const Signal firings = Strokes(
        engine, count, [](float time) { return time < kCatch ? 0 : 700 + 1500 * content::AttackDecay(time - kCatch, 0.1f, 0.25f); });
    const Signal flare = EngineNote(engine, firings, 1000, Load::On).AtLevel(0.8f).SoftClipped(3);
    return cranking * Signal::Over(count, [](float time) { return SmoothStep(time / 0.03f) * SmoothStep((1.05f - time) / 0.1f); }) +
           flare * Signal::Over(count, [](float time) { return SmoothStep((1.55f - time) / 0.4f); });
}

// The last compressions, ever slower, and the shake of the engine in its mounts.
Signal Stop(const EngineSpec& engine, int count) {
    const Signal strokes = Strokes(engine, count, [](float time) { return 650 * Clamp01(1 - time / 0.6f); });
    Signal shudder =
        EngineNote(engine, strokes, 600, Load::Coasting) * Signal::Over(count, [](float time) { return std::exp(-time / 0.3f); });
    shudder.AddMode(0.55f, 70 / engine.size, 0.05f, 0.8f);
    return shudder.SoftClipped(3);
}

// Whole cycles, so that each cylinder keeps its turn across the end of the loop.
Clip Loop(const EngineSpec& engine, std::string name, float rpm, Load load, Signal (*note)(const EngineSpec&, const Signal&, float, Load)) {
    constexpr float kLength = 1.6f;  // s, about
    const float length = std::round(kLength / CycleLength(rpm)) * CycleLength(rpm);
    return content::MakeLoop(std::move(name), length,
                             [=](int count) { return note(engine, Firings(engine, rpm, load, count), rpm, load); });
}

content::EngineClips MakeClips(const EngineSpec& engine) {
    const std::string name = engine.name;
    const auto layer = [&](const char* role, float rpm, float rpmCoasting) -> content::EngineClips::Layer {
        const std::string prefix = "Engine_" + name + "_" + role;
        return {Loop(engine, prefix + "_On", rpm, Load::On, &EngineNote),
                Loop(engine, prefix + "_Off", rpmCoasting, Load::Coasting, &EngineNote)};
    };
    // A stem is pitched by 0.25 to 3, which has to reach from idle to the red line.
    const float tailpipeRPM = 0.4f * engine.topRPM, intakeRPM = 0.65f * engine.topRPM;
    return {.low = layer("Low", 2000, 2000),
            .medium = layer("Med", 4000, 4000),
            .high = layer("High", 8731, 8002),
            .idle = layer("Idle", 1008, 1008),
            .tailpipe = Loop(engine, "Tailpipe_" + name, tailpipeRPM, Load::On, &TailpipeNote),
            .intake = Loop(engine, "Intake_" + name, intakeRPM, Load::On, &IntakeNote),
            .tailpipeRPM = tailpipeRPM,
            .intakeRPM = intakeRPM,
            .start = content::MakeOneShot("Start_" + name, 1.55f, [engine](int count) { return Start(engine, count); }),
            .stop = content::MakeOneShot("Stop_" + name, 0.8f, [engine](int count) { return Stop(engine, count); })};
}

}

const content::EngineClips& content::ClipsOf(EngineKind kind) {
    static const auto all = [] {
        std::vector<EngineClips> made;
        for (const EngineSpec& engine : kEngines) made.push_back(MakeClips(engine));
        return made;
    }();
    return all.at(static_cast<std::size_t>(kind));
}
