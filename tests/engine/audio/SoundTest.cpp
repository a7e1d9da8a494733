// Sound without a sound card: voices live by the engine's clock, and the mix can be measured.

#include <gtest/gtest.h>

#include <chrono>
#include <cmath>
#include <cstdlib>
#include <functional>
#include <limits>
#include <numbers>
#include <thread>
#include <utility>

#include "engine/audio/Audio.h"
#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioListener.h"
#include "engine/audio/AudioMixer.h"
#include "engine/audio/AudioSource.h"
#include "engine/audio/HighPassFilter.h"
#include "engine/audio/LowPassFilter.h"
#include "engine/core/Allocations.h"
#include "engine/core/Application.h"
#include "engine/core/Log.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"

using namespace engine;

namespace {

constexpr int kRate = 44100;
constexpr int kMixRate = 22050;

// With a whole number of waves, such as one second at 400 Hz, the end meets the beginning and a
// loop has no seam.
std::shared_ptr<AudioClip> Tone(float seconds, float pitch) {
    std::vector<float> samples(static_cast<std::size_t>(seconds * kRate));
    for (std::size_t i = 0; i < samples.size(); ++i)
        samples[i] = 0.5f * std::sin(2 * std::numbers::pi_v<float> * pitch * static_cast<float>(i) / kRate);
    return std::make_shared<AudioClip>("Tone", kRate, std::move(samples));
}

class Sound : public testing::Test {
public:
    Sound() {
        Time::frameLength = 0.02f;
        // Without a card, so each frame mixes its own share of sound and leaves it in LastMix.
        Audio::Start(false);
        ears.Add<AudioListener>();
    }
    // Runs before the members are destroyed, so sound has stopped while the application and its
    // objects still exist.
    ~Sound() override { Audio::Stop(); }

    AudioSource& AddSource(std::shared_ptr<AudioClip> clip, Vector3 place = {}) {
        SceneObject& object = World::Create("Source");
        object.SetPosition(place);
        auto& source = object.Add<AudioSource>();
        source.SetClip(std::move(clip));
        return source;
    }
    void Run(float seconds) {
        // Rounded, because 0.3 / 0.02 in floats need not be exactly 15.
        for (int frame = 0; frame < std::lround(seconds / Time::frameLength); ++frame) application.RunFrame();
    }
    // Until it ends, by the engine's unscaled clock.
    float LengthOf(const AudioSource& source) {
        // Gives up after 5 seconds, so a voice that does not end fails a test rather than hanging
        // it. The result is a whole number of frames.
        const double start = Time::UnscaledNow();
        while (source.Playing() && Time::UnscaledNow() < start + 5) application.RunFrame();
        return static_cast<float>(Time::UnscaledNow() - start);
    }

    Application application{{.simulatedClock = true, .mixSound = &Audio::MixFrame}};
    SceneObject& ears = World::Create("Ears");
};

// What arrives in the left and the right ear: level and pitch.
struct Heard {
    float left = 0, right = 0;  // root mean square
    float pitch = 0;            // Hz, of the louder side

    // Runs fifteen frames of the application in all, so sources move on by 0.3 seconds with each
    // measurement.
    explicit Heard(Application& application) {
        for (int frame = 0; frame < 5; ++frame) application.RunFrame();  // past all fades
        float before = 0;
        int rises = 0, count = 0;
        for (int frame = 0; frame < 10; ++frame) {
            application.RunFrame();
            const auto mix = Audio::LastMix();
            // Left and right samples alternate, and count is the number of pairs.
            for (std::size_t i = 0; i < mix.size(); i += 2, ++count) {
                left += mix[i] * mix[i];
                right += mix[i + 1] * mix[i + 1];
                const float both = mix[i] + mix[i + 1];
                // One rise through zero is one wave. At 400 Hz the 0.2 seconds hold 80 of them, 80
                // * 22050 / 4410 = 400. One rise more or less changes the result by 5 Hz, hence
                // the tolerance of 10 in the tests.
                rises += before <= 0 && both > 0;
                before = both;
            }
        }
        left = std::sqrt(left / count);
        right = std::sqrt(right / count);
        pitch = static_cast<float>(rises * kMixRate) / static_cast<float>(count);
    }
    float Level() const { return std::hypot(left, right); }
};

// Half the level gives about -6. Level 0 would give minus infinity, so the tests compare silence
// with 0 directly.
float Decibels(float level, float reference) { return 20 * std::log10(level / reference); }

}

TEST_F(Sound, IsHeardAtItsPitchOnItsSide) {
    AudioSource& source = AddSource(Tone(1, 400), {3, 0, 0});
    source.loop = true;
    // Nothing has been played yet, and the mix is exactly zero, not just quiet.
    EXPECT_EQ(Heard(application).Level(), 0);

    source.Play();
    const Heard right{application};
    EXPECT_GT(right.right, 0.05f);
    EXPECT_GT(right.right, 3 * right.left);
    EXPECT_LT(right.right, 10 * right.left);  // the other ear is not deaf
    EXPECT_NEAR(right.pitch, 400, 10);

    source.Host().SetPosition({-3, 0, 0});
    source.pitch = 1.5f;
    const Heard left{application};
    EXPECT_GT(left.left, 3 * left.right);
    EXPECT_NEAR(left.pitch, 600, 10);

    // The source is now as wide as it is far away, so the listener stands at its edge and hears it
    // on both sides.
    source.radius = 3;
    const Heard around{application};
    EXPECT_LT(around.left, 2 * around.right);

    // A flat source ignores where it is, although it still stands to the left.
    source.spatial = false;
    const Heard flat{application};
    EXPECT_NEAR(flat.left, flat.right, 1e-4f);

    source.spatial = true;
    // Without a listener the mix is empty, but the voice lives on.
    ears.SetActive(false);
    EXPECT_EQ(Heard(application).Level(), 0);  // nobody listens
    EXPECT_TRUE(source.Playing());
}

TEST_F(Sound, LastsAsLongAsItsClipAndPitchSay) {
    AudioSource& source = AddSource(Tone(0.5f, 400));
    source.Play();
    EXPECT_TRUE(source.Playing());
    // 0.5 seconds are 25 frames, and the tolerance admits 25 or 26, as the end is noticed at a
    // frame.
    EXPECT_NEAR(LengthOf(source), 0.51f, 0.015f);
    source.pitch = 2;
    source.Play();
    // At double pitch 12.5 frames are needed, so the voice ends in the thirteenth, after 0.26
    // seconds.
    EXPECT_NEAR(LengthOf(source), 0.26f, 0.015f);
    source.pitch = 1;
    Time::scale = 0.25f;  // of no concern to sound
    source.Play();
    EXPECT_NEAR(LengthOf(source), 0.51f, 0.015f);
}

TEST_F(Sound, StandsStillWhilePaused) {
    AudioSource& source = AddSource(Tone(0.5f, 400));
    source.Play();
    Run(0.2f);
    Audio::paused = true;
    const int position = source.SamplePosition();
    EXPECT_NEAR(position, 0.2f * kRate, 100);
    // Started during the pause, this one counts as playing at once but has to wait at its first
    // sample.
    AudioSource& late = AddSource(Tone(0.5f, 400));
    late.Play();
    // Twenty times the length of the clip, so a voice that ran on unseen would be over.
    Run(10);
    EXPECT_TRUE(source.Playing() && late.Playing());
    EXPECT_EQ(source.SamplePosition(), position);
    EXPECT_EQ(late.SamplePosition(), 0);
    Audio::paused = false;
    // 0.3 seconds of the first clip were left. The second starts from its beginning now and has
    // 0.2 to go when the first ends.
    EXPECT_NEAR(LengthOf(source), 0.31f, 0.015f);
    EXPECT_TRUE(late.Playing());
}

TEST_F(Sound, EndsWithItsObjectAndReturnsOnlyWhenAsked) {
    AudioSource& source = AddSource(Tone(1, 400));
    source.loop = true;
    source.Play();
    Run(0.1f);
    // A copy of a playing source takes over its settings but not its voice.
    const AudioSource& copy = World::Instantiate(source);
    EXPECT_FALSE(copy.Playing());

    source.Host().SetActive(false);
    EXPECT_FALSE(source.Playing());
    // Play on an inactive object has no effect, and it is not remembered for later either.
    source.Play();
    EXPECT_FALSE(source.Playing());
    source.Host().SetActive(true);
    EXPECT_FALSE(source.Playing());

    // With this set, switching the object on starts the clip from the beginning and does not
    // resume it.
    source.playOnEnable = true;
    source.Host().SetActive(false);
    source.Host().SetActive(true);
    EXPECT_TRUE(source.Playing());
    EXPECT_EQ(source.SamplePosition(), 0);
    // Destroyed in the middle of a loop, the source must not leave its voice behind.
    World::DestroyNow(&source.Host());
    EXPECT_EQ(Heard(application).Level(), 0);
}

TEST_F(Sound, StartsWhereItIsPlaced) {
    AudioSource& source = AddSource(Tone(1, 400));
    // After one frame the position has moved by 882 samples, give or take the rounding of the
    // resampler. Stop rewinds to 0, so each case starts afresh.
    const auto expectAt = [&](int sample) {
        EXPECT_EQ(source.SamplePosition(), sample);
        application.RunFrame();
        EXPECT_NEAR(source.SamplePosition(), sample + 0.02f * kRate, 3);
        source.Stop();
        EXPECT_EQ(source.SamplePosition(), 0);
    };
    // A position set before Play is where it starts, and one set after Play moves the running
    // voice.
    source.SetSamplePosition(1000);
    source.Play();
    expectAt(1000);
    source.Play();
    source.SetSamplePosition(1000);
    expectAt(1000);
    // A position beyond the end wraps round: 10 past the last sample is sample 10.
    source.SetSamplePosition(source.Clip()->sampleCount + 10);
    source.Play();
    expectAt(10);

    source.Play();
    // Setting the clip it already has does not interrupt the source. Another clip object stops it,
    // even with the same samples.
    source.SetClip(source.Clip());
    EXPECT_TRUE(source.Playing());
    source.SetClip(Tone(1, 400));
    EXPECT_FALSE(source.Playing());
}

TEST_F(Sound, FollowsItsMixerGroups) {
    const auto mixer = std::make_shared<AudioMixer>();
    const auto main = mixer->AddGroup();
    const auto engines = mixer->AddGroup(main.get());
    // The last argument is the value that holds while none is set, and ClearParameter returns to
    // it.
    mixer->Expose("ZELK_Pitch", *main, AudioMixer::Quantity::Pitch, 1.1f);
    mixer->Expose("Engines", *engines, AudioMixer::Quantity::Volume, 0);

    AudioSource& source = AddSource(Tone(0.5f, 400));
    // The source is in the child group, and the pitch of the parent acts on it as well.
    source.group = engines;
    EXPECT_TRUE(mixer->SetParameter("ZELK_Pitch", 0.5f));
    source.Play();
    // At half pitch the 0.5 seconds take a whole one. Once the parameter is cleared, 1.1 applies
    // and 0.5 / 1.1 = 0.4545 seconds end in the 23rd frame, at 0.46.
    EXPECT_NEAR(LengthOf(source), 1.01f, 0.015f);
    mixer->ClearParameter("ZELK_Pitch");
    float value = 0;
    EXPECT_TRUE(mixer->GetParameter("ZELK_Pitch", value));
    EXPECT_EQ(value, 1.1f);
    source.Play();
    EXPECT_NEAR(LengthOf(source), 0.46f, 0.015f);

    // Names are compared with their case. A failed read leaves the variable as it was, which the
    // check for 1.1 below relies on.
    EXPECT_FALSE(mixer->SetParameter("zelk_pitch", 1));
    EXPECT_FALSE(mixer->GetParameter("Nothing", value));
    mixer->ClearParameter("Nothing");
    EXPECT_EQ(value, 1.1f);

    source.loop = true;
    source.Play();
    const float loud = Heard(application).Level();
    mixer->SetParameter("Engines", -6);
    EXPECT_NEAR(Decibels(Heard(application).Level(), loud), -6, 0.1f);
    const auto host = std::make_shared<AudioMixer>();
    // The mixer now runs through a group of another one, and the volumes of both add up in
    // decibels: -6 and -6 make -12.
    mixer->output = host->AddGroup();
    host->Expose("Host", *mixer->output, AudioMixer::Quantity::Volume, -6);
    EXPECT_NEAR(Decibels(Heard(application).Level(), loud), -12, 0.1f);
    // -80 dB is the bottom of the scale and counts as silence, not as a very small level.
    mixer->SetParameter("Engines", -80);
    EXPECT_EQ(Heard(application).Level(), 0);
    // Each mixer now leads into the other. The frame has to return all the same, and the link is
    // undone afterwards.
    host->output = engines;  // a circle ends somewhere
    application.RunFrame();
    host->output = nullptr;
}

TEST_F(Sound, FallsWithDistance) {
    AudioSource& source = AddSource(Tone(1, 400));
    source.loop = true;
    // Inside 5 the level is constant, then it falls as 5 / distance: half at 10, a quarter at 20.
    // Beyond 20 it falls no further, so at 200 it is still a quarter.
    source.minDistance = 5;
    source.maxDistance = 20;
    source.Play();
    const auto levelAt = [&](float distance) {
        source.Host().SetPosition({0, 0, distance});
        return Heard(application).Level();
    };
    const float near = levelAt(5);
    EXPECT_NEAR(levelAt(2) / near, 1, 0.01f);
    EXPECT_NEAR(levelAt(10) / near, 0.5f, 0.01f);
    EXPECT_NEAR(levelAt(20) / near, 0.25f, 0.01f);
    EXPECT_NEAR(levelAt(200) / near, 0.25f, 0.01f);
    Audio::volume = 0.5f;
    EXPECT_NEAR(levelAt(5) / near, 0.5f, 0.01f);

    // Switching sound off silences the mix but does not stop the clock of the voices: a clip of
    // one second is over after one second.
    Audio::off = true;
    EXPECT_EQ(levelAt(5), 0);
    source.loop = false;
    Run(1);
    EXPECT_FALSE(source.Playing());  // it isn't kept until sound is on again
}

TEST_F(Sound, RisesWhenItComesNearer) {
    AudioSource& source = AddSource(Tone(1, 1000), {0, 0, 100});
    source.loop = true;
    source.Play();
    Run(0.1f);
    float highest = 0;
    for (int frame = 0; frame < 50; ++frame) {
        // A tenth of the speed of sound, 0.686 units in each frame.
        source.Host().SetPosition(source.Host().Position() - Vector3{0, 0, 34.3f * Time::frameLength});
        const int before = source.SamplePosition();
        application.RunFrame();
        // The first frames are left out, until the speed is known and the pitch has followed. The
        // rate is added before the remainder is taken, because the position falls back to the
        // start when the loop of one second wraps.
        if (frame > 2)
            highest =
                std::max(highest, static_cast<float>((source.SamplePosition() - before + kRate) % kRate) / (kRate * Time::frameLength));
    }
    // Approaching at 34.3 raises the pitch by 343 / 308.7, about 1.11.
    EXPECT_NEAR(highest, 343 / (343 - 34.3f), 0.01f);

    // Taken as a movement this would be 434 units in a frame, far beyond the speed of sound. The
    // jump is ignored, and for this frame the voice keeps the raised pitch it had.
    source.Host().SetPosition({0, 0, 500});  // a cut, not a flight
    const int before = source.SamplePosition();
    application.RunFrame();
    EXPECT_NEAR((source.SamplePosition() - before + kRate) % kRate, kRate * Time::frameLength * 343 / (343 - 34.3f), 10);
}

TEST_F(Sound, PassesThroughFilters) {
    AudioSource& source = AddSource(Tone(1, 5000));
    source.loop = true;
    source.Play();
    const float open = Heard(application).Level();
    // A filter beside the listener acts on everything heard. As it comes, it leaves this tone
    // alone.
    auto& muffle = ears.Add<LowPassFilter>();
    EXPECT_NEAR(Decibels(Heard(application).Level(), open), 0, 0.1f);
    muffle.cutoff = 2200;
    // The loss grows with the square of the frequency above the cutoff: 5000 / 2200 squared is
    // about 5.2, or 14 dB.
    EXPECT_NEAR(Decibels(Heard(application).Level(), open), -14, 1);
    muffle.SetEnabled(false);
    EXPECT_NEAR(Decibels(Heard(application).Level(), open), 0, 0.1f);

    source.SetClip(Tone(1, 100));
    // The new clip has stopped the source, so it must be played again.
    source.Play();
    const float deep = Heard(application).Level();
    // On the source's own object the filter acts on that source. At 100 Hz the tone lies far below
    // the cutoff.
    source.Host().Add<HighPassFilter>().cutoff = 1000;
    EXPECT_LT(Decibels(Heard(application).Level(), deep), -12);
}

TEST_F(Sound, KeepsTwoVoicesInStep) {
    // Different clips of equal length, as the load and coasting recordings of an engine layer
    // would be.
    AudioSource &on = AddSource(Tone(1, 200)), &off = AddSource(Tone(1, 300));
    on.loop = off.loop = true;
    on.Play();
    Run(0.3f);
    off.Play();
    // Play starts at the beginning, so the second voice is moved to where the first one is by now.
    off.SetSamplePosition(on.SamplePosition());
    for (int frame = 0; frame < 500; ++frame) {
        // The pitch swings between 0.5 and 1.5 for both. Any difference in how the two add up
        // their steps would grow over the 500 frames.
        on.pitch = off.pitch = 1 + 0.5f * std::sin(0.1f * static_cast<float>(frame));
        application.RunFrame();
        ASSERT_NEAR(on.SamplePosition(), off.SamplePosition(), 1);
    }
}

TEST_F(Sound, LetsLoopsWaitWhenThereAreTooMany) {
    std::vector<AudioSource*> loops;
    const auto tone = Tone(1, 400);
    for (int i = 0; i < 300; ++i) {
        loops.push_back(&AddSource(tone));
        loops.back()->loop = true;
        // Priorities from 100 to 149, spread evenly over the loops.
        loops.back()->priority = 100 + i % 50;
        loops.back()->Play();
    }
    Run(0.1f);
    // A loop that gets no voice still reports that it is playing.
    for (const AudioSource* loop : loops) EXPECT_TRUE(loop->Playing());
    for (int i = 0; i < 100; ++i) loops[i]->Stop();
    AudioSource& crash = AddSource(Tone(0.2f, 100));
    // A lower number than any loop has, so the short sound gets a voice before them.
    crash.priority = 10;
    crash.Play();
    Run(0.1f);
    // Heard or waiting, each loop is where ten frames of playing would have brought it. The
    // tolerance is three samples for each of the ten frames.
    for (int i = 100; i < 300; ++i) EXPECT_NEAR(loops[i]->SamplePosition(), 0.2f * kRate, 3 * 10);
    EXPECT_TRUE(crash.Playing());
}

TEST_F(Sound, LayersShortSoundsOnASource) {
    // The source has no clip of its own: Play does nothing, and Playing stays false even while its
    // short sounds are heard.
    AudioSource& source = AddSource(nullptr);
    source.Play();
    EXPECT_FALSE(source.Playing());
    source.PlayOnce(Tone(0.2f, 400));
    source.PlayOnce(Tone(0.1f, 400), 0.5f);
    EXPECT_FALSE(source.Playing());
    Run(0.04f);
    EXPECT_GT(*std::max_element(Audio::LastMix().begin(), Audio::LastMix().end()), 0.1f);
    // By now both sounds are longer over, and nothing of them may linger.
    Run(0.3f);
    EXPECT_EQ(Heard(application).Level(), 0);
}

TEST_F(Sound, NeverOverdrives) {
    const auto tone = Tone(1, 400);
    // Twelve equal tones in phase add up to as much as 12 * 0.5 = 6, far above full scale.
    for (int i = 0; i < 12; ++i) AddSource(tone).Play();
    float peak = 0;
    for (int frame = 0; frame < 20; ++frame) {
        application.RunFrame();
        for (const float sample : Audio::LastMix()) peak = std::max(peak, std::abs(sample));
    }
    // The peak must be held at 1, but not by turning everything down so far that it no longer
    // sounds loud.
    EXPECT_GT(peak, 0.7f);
    EXPECT_LE(peak, 1);
}

// Each cut is tried at several phases of the tone: at a zero crossing even a hard one would pass.
TEST_F(Sound, NeverClicks) {
    const auto tone = Tone(1, 110);
    // At distance 5, just the minimum distance, so it starts out at full level.
    AudioSource& source = AddSource(tone, {3, 0, 4});
    source.loop = true;
    source.minDistance = 5;
    // The last sample heard, kept across frames and calls, so that a jump at the seam between two
    // mixes is measured too.
    float before = 0;
    const auto largestStep = [&](int frames) {
        float largest = 0;
        while (frames-- > 0) {
            application.RunFrame();
            const auto mix = Audio::LastMix();
            // Takes every second sample, the right ear, on which side the source stands.
            for (std::size_t i = 1; i < mix.size(); i += 2) largest = std::max(largest, std::abs(mix[i] - std::exchange(before, mix[i])));
        }
        return largest;
    };
    source.Play();
    // Lets the start fade pass, so that the next measurement holds nothing but the steepest step
    // of the tone itself.
    largestStep(5);
    const float own = largestStep(5);

    // The order matters: each cut starts from the state the one before has left, and after the
    // last everything is as it was at first, ready for the next round.
    const std::pair<const char*, std::function<void()>> cuts[] = {
        {"stop", [&] { source.Stop(); }},
        {"start", [&] { source.Play(); }},
        {"start again", [&] { source.Play(); }},
        {"jump", [&] { source.SetSamplePosition(source.SamplePosition() + 200); }},
        {"pause", [&] { Audio::paused = true; }},
        {"resume", [&] { Audio::paused = false; }},
        {"camera cut",
         [&] {
             // From 5 units away to about 57, between one frame and the next.
             ears.SetPosition({60, 0, 0});
         }},
        {"camera cut back", [&] { ears.SetPosition({}); }},
        {"switch off", [&] { source.Host().SetActive(false); }},
        {"switch on", [&] { source.Host().SetActive(true), source.Play(); }},
        {"no listener", [&] { ears.SetActive(false); }},
        {"listener", [&] { ears.SetActive(true); }},
    };
    // Another number of frames between the cuts in each round shifts the phase at which they fall.
    for (int frames = 3; frames < 8; ++frames)
        for (const auto& [name, cut] : cuts) {
            cut();
            // The step is measured over the frames after the cut. Less than twice the tone's own
            // step means that the change was faded.
            EXPECT_LT(largestStep(frames), 2 * own) << name;
        }
}

// Other parts of the program compare such numbers bit for bit.
TEST_F(Sound, LeavesTheSmallestNumbersAlone) {
    AddSource(Tone(1, 400)).Play();
    Run(0.1f);
    // A mixer may have the processor treat such numbers as zero while it works. If it left that
    // switched on for this thread, the product would be 0. The volatile keeps the compiler from
    // working it out beforehand.
    const volatile float smallest = std::numeric_limits<float>::denorm_min();
    EXPECT_NE(smallest * 2, 0);
}

TEST_F(Sound, AllocatesNothingOnceWarm) {
    AudioSource &engine = AddSource(Tone(1, 400)), &bumps = AddSource(nullptr);
    engine.loop = true;
    // Shorter than a frame, so short sounds begin and end all the time.
    const auto bump = Tone(0.01f, 100);
    std::int64_t before = 0;
    for (int frame = 0; frame < 40; ++frame) {
        // The first half fills whatever is kept for reuse. The second repeats the same starts,
        // stops and short sounds, and these must manage with it.
        if (frame == 20) before = Allocations::ThisThread();
        if (frame % 5 == 0) engine.Playing() ? engine.Stop() : engine.Play();
        bumps.PlayOnce(bump);
        application.RunFrame();
    }
    EXPECT_EQ(Allocations::ThisThread() - before, 0);
}

TEST_F(Sound, IsMadeWhenFirstHeard) {
    // Static, because a lambda that becomes a plain function pointer cannot capture. It is reset
    // since it would keep its value if the test ran again.
    static int errors;
    errors = 0;
    void (*const count)(const std::string&, const std::string&, Log::Kind) = [](const std::string&, const std::string&, Log::Kind) {
        ++errors;
    };
    Log::written.Add(count);

    int made = 0;
    const auto clip =
        std::make_shared<AudioClip>("Made", kRate, kRate / 10, [&made] { return ++made, std::vector<float>(kRate / 10, 0.1f); });
    EXPECT_EQ(clip->LoadState(), AudioClip::State::NotLoaded);
    EXPECT_FLOAT_EQ(clip->Length(), 0.1f);
    AudioSource& source = AddSource(clip);
    // Playing at volume 0 is not a reason to make the samples. The first audible frames are.
    source.volume = 0;
    source.Play();
    application.RunFrame();
    EXPECT_EQ(made, 0);
    source.volume = 1;
    Run(0.04f);
    EXPECT_EQ(clip->LoadState(), AudioClip::State::Loaded);
    EXPECT_EQ(made, 1);

    const auto broken =
        std::make_shared<AudioClip>("Broken", kRate, 100, []() -> std::vector<float> { throw std::runtime_error("no idea"); });
    source.SetClip(broken);
    for (int attempt = 0; attempt < 2; ++attempt) {
        source.Play();
        application.RunFrame();
        EXPECT_FALSE(source.Playing());
    }
    EXPECT_EQ(broken->LoadState(), AudioClip::State::Failed);
    EXPECT_EQ(errors, 1);
    // Takes the same pointer that was added, since later tests would otherwise go on counting
    // here.
    Log::written.Remove(count);
}

TEST(SoundCard, IsFoundWhenItAppearsDuringTheGame) {
    // A driver that does not exist, so opening a card fails at first. SDL's dummy driver then
    // plays the part of a card being plugged in.
    setenv("SDL_AUDIODRIVER", "none", true);
    Application application{{.mixSound = &Audio::MixFrame}};
    Audio::Start(true);
    setenv("SDL_AUDIODRIVER", "dummy", true);
    application.RunFrame();
    // LastMix tells who does the mixing: it is filled while the frame mixes for itself, and empty
    // once a card draws the sound.
    EXPECT_FALSE(Audio::LastMix().empty());  // there is no card yet
    // Waits in real time, up to 500 * 10 ms = 5 seconds, as the search for a card need not happen
    // in every frame.
    for (int frame = 0; frame < 500 && !Audio::LastMix().empty(); ++frame) {
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
        application.RunFrame();
    }
    EXPECT_TRUE(Audio::LastMix().empty());  // the card draws
    // Sound stops before the variable is removed and before the application goes out of scope.
    Audio::Stop();
    unsetenv("SDL_AUDIODRIVER");
}
