// The clips that are made in code.

#include "content/sound/EngineSounds.h"
#include "content/sound/LoopSounds.h"
#include "effects/audio/ZELK_AudioSource.h"
#include "tests/effects/audio/SoundWorld.h"
#include "vehicle/settings/ZELK_GroundMaterials.h"
#include "vehicle/settings/ZELK_Settings.h"

using content::EngineKind;
using Clips = ZELK_Audio::Clips;

namespace {

Clips LoopsOf(EngineKind kind) {
    const content::EngineClips& c = content::ClipsOf(kind);
    return {c.idle.on, c.idle.off, c.low.on, c.low.off, c.medium.on, c.medium.off, c.high.on, c.high.off, c.tailpipe, c.intake};
}

// The loops that do not depend on the kind of engine, with the sound of each ground added at the
// end.
Clips CommonLoops() {
    const ZELK_Settings& s = *ZELK_Settings::Instance();
    Clips loops{s.windClip,
                s.NOSClip,
                s.turboClip,
                s.reversingClip,
                s.brakeClip,
                s.wheelFlatClip,
                content::TransmissionWhine(),
                content::SuperchargerWhine()};
    for (const auto& ground : ZELK_GroundMaterials::Instance()->frictions) loops.push_back(ground.groundSound);
    return loops;
}

Clips CommonOneShots() {
    const ZELK_Settings& s = *ZELK_Settings::Instance();
    Clips shots{s.bumpClip, s.wheelDeflateClip, s.wheelInflateClip, s.indicatorClip};
    // These settings hold several takes each, and each take is added on its own so that it gets
    // tested too.
    for (const Clips& takes : {s.gearClips, s.crashClips, s.exhaustFlameClips, s.blowoutClip})
        shots.insert(shots.end(), takes.begin(), takes.end());
    return shots;
}

Clips OneShotsOf(EngineKind kind) { return {content::ClipsOf(kind).start, content::ClipsOf(kind).stop}; }

constexpr int kMargin = 200;  // samples, more than the mixer delays a sound

// One side of the mix, at the clip's own rate, until a little after its end.
std::vector<float> Heard(const ZELK_Audio::Clip& clip, bool loop) {
    TestWorld world;
    // Mixing at the clip's own rate keeps one mixed sample for each clip sample, so the clip's
    // sample count tells where its end falls.
    engine::Audio::Start(false, clip->sampleRate);
    ZELK_AudioSource::NewAudioSource(engine::World::Create("Speaker"), {.name = clip->name, .clip = clip, .loop = loop, .playNow = true});
    std::vector<float> samples;
    while (std::ssize(samples) < clip->sampleCount + kMargin) {
        world.Run(1);
        // The mix holds left and right in turn, so a step of 2 takes one side.
        for (std::size_t i = 0; i < engine::Audio::LastMix().size(); i += 2) samples.push_back(engine::Audio::LastMix()[i]);
    }
    return samples;
}

// Finds the largest jump between neighbouring samples, which is what a click looks like. The range
// must lie within the samples: Heard() returns at least kMargin beyond the clip's end, as far as
// the callers look.
float LargestStep(const std::vector<float>& samples, int from, int to) {
    float largest = 0;
    for (int i = from + 1; i < to; ++i) largest = std::max(largest, std::abs(samples[i] - samples[i - 1]));
    return largest;
}

struct MadeClips : testing::Test {
    // Making a world registers the content, which the tests need for listing clips before Heard()
    // makes a world of its own.
    MadeClips() { const TestWorld registersContent; }
};

}

TEST_F(MadeClips, LoopsHaveNoSeam) {
    for (const Clips& loops : {CommonLoops(), LoopsOf(EngineKind::DieselFive)})
        for (const auto& loop : loops) {
            const std::vector<float> samples = Heard(loop, true);
            const int seam = loop->sampleCount;
            // Skips the start, where the sound sets in after the mixer's delay.
            const float inner = LargestStep(samples, kMargin, seam);
            // Rejects a silent clip, which would have no steps to compare.
            EXPECT_GT(inner, 0) << loop->name;
            // The seam is heard up to kMargin late, hence the wide window. If the largest step
            // inside the loop is 0.1, the one there must stay below 0.12.
            EXPECT_LT(LargestStep(samples, seam - 1, seam + kMargin), 1.2f * inner) << loop->name;
        }
}

TEST_F(MadeClips, OneShotsDieAway) {
    for (const Clips& shots : {CommonOneShots(), OneShotsOf(EngineKind::V8)})
        for (const auto& shot : shots) {
            const std::vector<float> samples = Heard(shot, false);
            EXPECT_GT(std::ranges::max(samples), 0.2f) << shot->name;
            // A sound cut off while still loud would drop to silence in one large step here.
            EXPECT_LT(LargestStep(samples, shot->sampleCount - 1, shot->sampleCount + kMargin), 0.005f) << shot->name;
        }
}

TEST_F(MadeClips, AllTogetherFitInTenMegabytes) {
    std::vector<Clips> all{CommonLoops(), CommonOneShots()};
    for (const EngineKind kind :
         {EngineKind::InlineFour, EngineKind::FlatSix, EngineKind::V8, EngineKind::DieselFive, EngineKind::TruckDiesel})
        all.insert(all.end(), {LoopsOf(kind), OneShotsOf(kind)});
    int bytes = 0;
    for (const Clips& clips : all)
        for (const auto& clip : clips) bytes += 2 * clip->sampleCount;
    // Puts the total into the test report, so that its growth can be followed before the limit is
    // reached.
    RecordProperty("bytes", bytes);
    EXPECT_LT(bytes, 10'000'000);
}
