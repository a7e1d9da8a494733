/*
 * Gives the audio tests a running world with one idling car, and the means to measure what it
 * sounds like. The constructor simulates a second, so a test starts with an engine already
 * turning. Levels are read from the mix of each frame, and voices are counted by walking through
 * the car's objects. A test that measures a level calls Listen first, as without a listener the
 * mix is silent.
 */
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "effects/audio/ZELK_Audio.h"
#include "engine/audio/Audio.h"
#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioListener.h"
#include "engine/audio/AudioSource.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "tests/support/TestWorld.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/drivetrain/ZELK_Engine.h"

// The player's sedan, idling.
struct SoundWorld : testing::Test {
    // Members are built in this order: the world first, then the manager and the car in it, and
    // last the references into the car.
    TestWorld world;
    ZELK_SceneManager& manager = engine::World::Create("Scene Manager").Add<ZELK_SceneManager>();
    TestDriver driver{content::Sedan()};
    ZELK_CarController& car = driver.car;
    ZELK_Audio& audio = *car.Audio();
    ZELK_Engine& motor = *car.Engine();

    SoundWorld() { world.RunSeconds(1); }

    void Listen() {  // from where the chase camera would be
        engine::SceneObject& ears = car.Host().AddChild("Ears");
        ears.SetLocalPosition({0, 2, -6});
        ears.Add<engine::AudioListener>();
    }
    // dB of full scale, root mean square over the next seconds; not a number if any sample is none
    float Level(float seconds) {
        // One frame is run for each mix that is read, so measuring moves the world on by the same
        // time.
        double energy = 0, count = 0;
        for (float time = 0; time < seconds; time += TestWorld::kStep) {
            world.Run(1);
            for (const float sample : engine::Audio::LastMix()) energy += sample * sample, ++count;
        }
        // The small addend keeps the logarithm finite: perfect silence gives -120 dB, which is
        // below kSilence.
        return static_cast<float>(10 * std::log10(energy / count + 1e-12));
    }
    int Sources(bool (*counts)(engine::AudioSource&)) const {
        int count = 0;
        // Switched-off objects are searched too.
        car.Host().Each<engine::AudioSource>([&](engine::AudioSource& source) { count += counts(source); }, engine::Inactive::Include);
        return count;
    }
    int Playing() const {
        return Sources([](engine::AudioSource& source) { return source.Playing(); });
    }

    static constexpr float kSilence = -100;  // dB
    static ZELK_Audio::Clip Hum(float seconds = 1) {
        // Each call makes a clip of its own, so two hums count as different recordings even though
        // their samples are equal.
        return std::make_shared<engine::AudioClip>("Hum", 1000, std::vector(static_cast<std::size_t>(1000 * seconds), 0.1f));
    }
};
