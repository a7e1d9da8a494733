// The mixer of all vehicles: categories, the way into a host's mixer, and the time scale.
#include "effects/audio/ZELK_AudioTimeScale.h"
#include "engine/audio/AudioMixer.h"
#include "engine/core/Finally.h"
#include "tests/effects/audio/SoundWorld.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;
using Category = ZELK_AudioCategory;

namespace {

struct Mixer : SoundWorld {
    // One object shared by all tests, so whoever changes it must put it back.
    ZELK_Settings& settings = *ZELK_Settings::Instance();

    static float Parameter(const char* name) {
        float value = 0;
        EXPECT_TRUE(ZELK_Audio::PackageMixer()->GetParameter(name, value));
        return value;
    }
};

}

TEST_F(Mixer, ACategoryHasItsOwnVolume) {
    Listen();
    const float full = Level(1);
    // Half the amplitude is 20 * log10(0.5), about -6 dB. The whole level falls by that much, so
    // at idle these two categories carry nearly all of the sound.
    EXPECT_TRUE(ZELK_Audio::SetCategoryVolume(Category::Engine, 0.5f));
    EXPECT_TRUE(ZELK_Audio::SetCategoryVolume(Category::Exhaust, 0.5f));
    EXPECT_NEAR(Level(1), full - 6, 1);
    ZELK_Audio::ClearCategoryVolume(Category::Engine);
    ZELK_Audio::ClearCategoryVolume(Category::Exhaust);
    EXPECT_NEAR(Level(1), full, 1);
    // A value outside the enumeration is refused by the return value alone, without a message.
    EXPECT_FALSE(ZELK_Audio::SetCategoryVolume(static_cast<Category>(7), 1));
    EXPECT_TRUE(TestWorld::log.empty());
}

TEST_F(Mixer, AMissingGroupIsReplacedByTheNextRelatedOne) {
    const ZELK_Audio::Group fire = std::exchange(settings.exhaustFireAudioGroup, nullptr), exhaust = settings.exhaustAudioGroup;
    // Restores the shared settings on every way out of the test. The groups are removed one after
    // another to walk down the chain from exhaust fire to exhaust to engine.
    const Finally restore([&] { settings.exhaustFireAudioGroup = fire, settings.exhaustAudioGroup = exhaust; });
    EXPECT_EQ(audio.GroupFor(Category::ExhaustFire), exhaust);
    settings.exhaustAudioGroup = nullptr;
    EXPECT_EQ(audio.GroupFor(Category::ExhaustFire), settings.engineAudioGroup);
    // A group given by the caller wins over the category's own.
    EXPECT_EQ(ZELK_Audio::GroupFor(fire, Category::Tires), fire);
    EXPECT_EQ(ZELK_Audio::GroupFor(nullptr, Category::Tires), nullptr);

    // The exhaust group is still missing here. Asking twice may write one message at most, so a
    // call in every frame would not flood the log.
    for (int i = 0; i < 2; ++i) EXPECT_FALSE(ZELK_Audio::SetCategoryVolume(Category::Exhaust, 1));
    EXPECT_LE(TestWorld::Logged("the Exhaust group"), 1);
}

TEST_F(Mixer, GoesIntoAHostsMixerAndBackButNeverIntoItself) {
    const auto host = std::make_shared<AudioMixer>();
    const auto first = host->AddGroup(), second = host->AddGroup();
    // A second bus replaces the first without a clear in between.
    EXPECT_TRUE(ZELK_Audio::SetOutputBus(first) && ZELK_Audio::SetOutputBus(second));
    // This group belongs to the package's own mixer, so the sound would run in a circle. The
    // refusal leaves the bus chosen before in place.
    EXPECT_FALSE(ZELK_Audio::SetOutputBus(settings.tiresAudioGroup));
    EXPECT_EQ(ZELK_Audio::OutputBus(), second);
    ZELK_Audio::ClearOutputBus();
    EXPECT_EQ(ZELK_Audio::OutputBus(), nullptr);
}

TEST_F(Mixer, FollowsTheTimeScale) {
    Listen();
    const float before = Level(0.5f);
    // Pitch is the square root of the time scale, held between 0.5 and 1.5: 0.1 would give 0.316
    // and gets 0.5. Volume is -6 * (1 - scale) dB below normal speed, so 0.25 gives -4.5, and 0
    // above it.
    const struct {
        float scale, pitch, volume;
    } cases[] = {{0.25f, 0.5f, -4.5f}, {0.1f, 0.5f, -5.4f}, {2, 1.4142f, 0}, {10, 1.5f, 0}, {1, 1, 0}};
    for (const auto& expected : cases) {
        Time::scale = expected.scale;
        // Measuring also runs the frames in which the new scale reaches the mixer, so it has to
        // come before the parameters are read.
        EXPECT_GT(Level(0.1f), -50);
        EXPECT_NEAR(Parameter(ZELK_AudioTimeScale::PITCH_PARAM), expected.pitch, 1e-3f);
        EXPECT_NEAR(Parameter(ZELK_AudioTimeScale::VOLUME_PARAM), expected.volume, 1e-3f);
    }
    Time::scale = 0;
    world.Run(2);
    EXPECT_LT(Level(0.1f), kSilence);
    // The way back leads through slow motion, and neither its pitch nor its volume may stick.
    Time::scale = 0.25f;
    world.Run(5);
    Time::scale = 1;
    world.RunSeconds(1);
    EXPECT_NEAR(Level(0.5f), before, 1);
}

TEST_F(Mixer, LeavesAPauseToWhoeverBeganIt) {
    Audio::paused = true;
    // Time stops and then runs again, the moment at which a pause of the mixer's own would be
    // lifted.
    for (const float scale : {0.0f, 1.0f}) {
        Time::scale = scale;
        world.Run(2);
        EXPECT_TRUE(Audio::paused);
    }
}
