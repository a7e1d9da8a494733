// The layers of the engine: the two blend laws, and the voices that play them.
#include <limits>

#include "engine/core/Allocations.h"
#include "tests/effects/audio/SoundWorld.h"
#include "vehicle/drivetrain/ZELK_Gearbox.h"

using namespace engine;
using Layer = ZELK_Audio::EngineSound;

namespace {

// An engine on a test stand.
struct EngineSound : SoundWorld {
    // Indices into audio.engineSounds. Idle comes last there although it turns slowest, so the
    // index says nothing about the order of speeds.
    enum { kLow, kMedium, kHigh, kIdle };

    // Neutral keeps the wheels from loading the engine, and unit volumes leave the bare blend
    // weights to be read from the sources. Each layer is dereferenced, so the sedan must come with
    // none missing.
    EngineSound() {
        car.Gearbox()->forceToNGear = true;
        audio.offLoadVolumeScale = 1;
        for (auto& layer : audio.engineSounds) layer->maxVolume = 1;
    }
    Layer& At(int index) { return *audio.engineSounds[index]; }
    // The second of simulation gives speed, load and volumes time to settle before a test reads
    // them.
    void Hold(float rpm, float throttle) {
        motor.OverrideRPM(rpm);
        driver.inputs->throttleInput = throttle;
        world.RunSeconds(1);
    }
    // The old layers are silenced while they still exist. Only then are they replaced, and the
    // blend mode is chosen anew from the new ones.
    void Replace(ZELK_Audio::EngineLayers layers) {
        audio.DisableEngineSounds();
        audio.engineSounds = std::move(layers);
        audio.ReloadBlendMode();
    }
};

}

TEST(BlendLaws, LegacyIsABellThatTheHighestLayerNeverLeaves) {
    // The expected gains lie on a parabola over the window: at 3000, half way from the middle to
    // the edge, it is 0.8 * (1 - 0.5 * 0.5) = 0.6. For the highest layer the falling side is
    // replaced by full volume. Pitch runs straight from 0.5 to 1.5 and is clamped outside.
    const Layer layer{.minPitch = 0.5f, .maxPitch = 1.5f, .minRPM = 2000, .maxRPM = 6000, .maxVolume = 0.8f};
    const struct {
        float rpm, gain, gainOfHighest, pitch;
    } cases[] = {{1000, 0, 0, 0.5f}, {3000, 0.6f, 0.6f, 0.75f}, {4000, 0.8f, 0.8f, 1}, {5000, 0.6f, 0.8f, 1.25f}, {7000, 0, 0.8f, 1.5f}};
    for (const auto& expected : cases) {
        EXPECT_FLOAT_EQ(ZELK_Audio::EvaluateLayerGain(&layer, expected.rpm, false), expected.gain);
        EXPECT_FLOAT_EQ(ZELK_Audio::EvaluateLayerGain(&layer, expected.rpm, true), expected.gainOfHighest);
        EXPECT_FLOAT_EQ(ZELK_Audio::EvaluateLayerPitch(&layer, expected.rpm), expected.pitch);
    }
    // A window of no width must give silence, not a division by zero. Missing layers are skipped
    // in the search for the highest, and of two equal ones the first wins.
    const Layer withoutWindow{.minRPM = 1500, .maxRPM = 1500};
    EXPECT_EQ(ZELK_Audio::EvaluateLayerGain(&withoutWindow, 1500, false), 0);
    EXPECT_EQ(ZELK_Audio::HighestLayerIndex({std::nullopt, withoutWindow, layer, layer}), 2);
}

TEST(BlendLaws, ThePairMovesOnlyWellPastAReference) {
    const float refs[] = {1008, 2000, 4000, 8731};
    // Carried from case to case, so their order matters: 2030 is too close to 2000 to leave pair
    // 0, 2050 moves on to pair 1, 1970 stays there and 1950 goes back. A leap to 20000 reaches the
    // last pair at once, whose lower index is 2.
    int held = 0;
    for (const auto& [rpm, lower] : {std::pair{2030.0f, 0}, {2050.0f, 1}, {1970.0f, 1}, {1950.0f, 0}, {20000.0f, 2}, {0.0f, 0}})
        EXPECT_EQ(ZELK_Audio::PickPair(rpm, refs, held), lower) << rpm;
}

TEST(BlendLaws, AnchorsAreEqualIntervals) {
    // From 840 to 6545 each anchor is about 1.508 times the one before, rounded to whole numbers.
    EXPECT_EQ(ZELK_Audio::ComputeStudioLadderAnchors(800, 7000), (std::array<float, 6>{840, 1267, 1910, 2879, 4341, 6545}));
    // Without any speeds the ladder still rises, by a factor of about 1.1, so no two anchors
    // coincide.
    EXPECT_EQ(ZELK_Audio::ComputeStudioLadderAnchors(0, 0), (std::array<float, 6>{400, 439, 483, 530, 583, 640}));
}

TEST_F(EngineSound, TwoLayersPlayOneNoteAtConstantPower) {
    // The geometric mean, about 2828, is half way between the two references as the ear hears it,
    // so each layer gets half of the power.
    const float between = std::sqrt(2000.0f * 4000);
    Hold(between, 0.5f);
    const float load = audio.CurrentEngineLoad();
    // A load near the middle keeps both the on and the off recording well audible. At 0.5 each of
    // the four voices has volume 0.5, and their squares add up to 1.
    ASSERT_NEAR(load, 0.5f, 0.1f);
    for (const int index : {kLow, kMedium}) {
        const Layer& layer = At(index);
        EXPECT_NEAR(layer.audioSourceOn->volume, std::sqrt(0.5f * load), 1e-3f);
        EXPECT_NEAR(layer.audioSourceOff->volume, std::sqrt(0.5f * (1 - load)), 1e-3f);
        // Pitch times reference is the engine's speed for both layers, so they sound the same
        // note: 1.414 for a reference of 2000, 0.707 for 4000.
        EXPECT_NEAR(layer.audioSourceOn->pitch * layer.referenceRPM, between, 1);
        EXPECT_NEAR(layer.audioSourceOn->SamplePosition(), layer.audioSourceOff->SamplePosition(), 1);
    }
    // Layers outside the pair are stopped, not just turned down.
    for (const int index : {kIdle, kHigh}) EXPECT_FALSE(At(index).audioSourceOn->Playing() || At(index).audioSourceOff->Playing());
}

TEST_F(EngineSound, ARecordingThatServesTwiceHasOneVoice) {
    const auto coasting = Hum(), both = Hum();
    // The first two layers share their coasting recording, and the third uses one recording for
    // both load and coasting.
    Replace({Layer{.audioClipOn = Hum(), .audioClipOff = coasting, .referenceRPM = 1000, .referenceRPMOff = 2000},
             Layer{.audioClipOn = Hum(), .audioClipOff = coasting, .referenceRPM = 4000, .referenceRPMOff = 2000},
             Layer{.audioClipOn = both, .audioClipOff = both, .referenceRPM = 6000}});
    // 2000 is the geometric middle of 1000 and 4000, so both layers ask for half the power of the
    // same recording. One voice carries both shares, sqrt(0.5 + 0.5) = 1, and the other stays
    // still.
    Hold(2000, 0);
    EXPECT_NEAR(At(0).audioSourceOff->volume, 1, 1e-3f);
    EXPECT_FALSE(At(1).audioSourceOff->Playing());

    // The single voice takes the on and the off share together, so it is at full volume even with
    // a closed throttle, and no second source is made.
    Hold(6000, 0);
    EXPECT_NEAR(At(2).audioSourceOn->volume, 1, 1e-3f);
    EXPECT_FALSE(At(2).audioSourceOff);

    // The partner that shared the recording disappears without a call to ReloadBlendMode. The
    // voice that is left must still play its own share.
    audio.engineSounds.resize(1);  // and nobody sorts them anew
    Hold(1000, 0);
    EXPECT_NEAR(At(0).audioSourceOff->volume, 1, 1e-3f);
}

TEST_F(EngineSound, FallsBackToLegacyWhenTheLayersCannotBeOrdered) {
    const Layer good{.audioClipOn = Hum(), .referenceRPM = 2000};
    // No layers at all, only a missing one, one without a recording, one without a reference
    // speed, and two with the same reference.
    const ZELK_Audio::EngineLayers unusable[] = {
        {}, {std::nullopt}, {good, Layer{.referenceRPM = 3000}}, {good, Layer{.audioClipOn = Hum()}}, {good, good}};
    for (const auto& layers : unusable) {
        Replace(layers);
        EXPECT_FALSE(audio.ProportionalBlendActive());
        world.Run(2);
    }
    // The last unusable set is still in place. Its layers are equal, so the first counts as the
    // highest and keeps its full volume.
    Hold(4300, 1);
    EXPECT_NEAR(At(0).audioSourceOn->volume, 1, 1e-3f);
    // A missing layer beside a usable one is skipped and does not force the legacy law.
    Replace({std::nullopt, good});
    EXPECT_TRUE(audio.ProportionalBlendActive());
    EXPECT_TRUE(TestWorld::log.empty());
}

TEST_F(EngineSound, ComesBackFromASpeedThatIsNoNumber) {
    Listen();
    const float idle = Level(1);
    for (const float rpm : {std::numeric_limits<float>::quiet_NaN(), std::numeric_limits<float>::infinity()}) {
        // The steps are then called by hand, so nothing recomputes the speed between this line and
        // the mix.
        car.engineRPM = motor.engineRPM = rpm;
        audio.OnPhysicsStep();
        audio.OnFrame();
        Audio::MixFrame();
        EXPECT_TRUE(std::ranges::all_of(Audio::LastMix(), [](float sample) { return std::isfinite(sample); }));
        // A NaN kept in any smoothed value would survive every later blend, so the level must find
        // its way back to idle once the speed is a number again.
        car.engineRPM = motor.engineRPM = motor.minEngineRPM;
        world.RunSeconds(0.2f);
        EXPECT_NEAR(Level(1), idle, 2);
    }
}

TEST_F(SoundWorld, PullsLouderThanItIdlesOrCoastsAndAllocatesNothing) {
    Listen();
    const float idle = Level(1);
    driver.inputs->throttleInput = 1;
    world.RunSeconds(2);
    const float pulling = Level(3);
    EXPECT_NEAR(pulling, -18, 4);
    EXPECT_LT(idle, pulling - 4);
    EXPECT_EQ(audio.EngineOverrun01(), 0);

    driver.inputs->throttleInput = 0;
    world.RunSeconds(1);
    EXPECT_GT(audio.EngineOverrun01(), 0);
    EXPECT_LT(Level(1), pulling - 4);

    // The steps are called directly, after seconds of running, so the count covers the audio's own
    // work and not the rest of the world's.
    const std::int64_t before = Allocations::ThisThread();
    audio.OnPhysicsStep();
    audio.OnFrame();
    EXPECT_EQ(Allocations::ThisThread(), before);
}
