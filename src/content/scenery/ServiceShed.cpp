/*
 * Builds a drive-in shed from a fixed shell and a moving shutter. The shell goes through the
 * course, while the curtain, collider, motor and lamp hang from one QuarryServiceShutter, which is
 * handed the parts, clip and sounds it works with. Both are laid out in the same local frame, with
 * the doorway at z = 0 and the inside along +z, and both are then stood on the same ground and
 * heading. One stroke time and one slat count govern the clip as well as the sounds, so the two
 * stay in step.
 */
#include "content/scenery/ServiceShed.h"

#include "challenges/rock_crawl/QuarryServiceShutter.h"
#include "content/materials/Materials.h"
#include "content/scenery/Course.h"
#include "content/settings/Grounds.h"
#include "content/sound/Signal.h"
#include "engine/animation/AnimationClip.h"
#include "engine/audio/AudioSource.h"
#include "engine/math/Rotation.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/Cube.h"
#include "engine/render/Light.h"
#include "engine/render/MeshVisual.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;
using namespace content;
using QuorvanGames::Wendmoor::DemoSamples::QuarryServiceShutter;

namespace {

constexpr Vector3 kInside{4.6f, 3.8f, 7.5f};  // m; as wide and high as the door
constexpr int kSlats = 16;
// The slats fill the doorway exactly: 3.8 m over 16 slats makes 0.2375 m each.
constexpr float kSlat = kInside.y / kSlats;  // m
constexpr float kStroke = QuarryServiceShutter::SoundStrokeSeconds;

void AddWalls(Course& course) {
    constexpr Color kCladding{0.24f, 0.40f, 0.44f, 1};
    // The outside measures follow from the doorway: 4.6 + 2 * 2.2 = 9 m wide and 3.8 + 1.8 = 5.6 m
    // high.
    constexpr float kWing = 2.2f, kLintel = 1.8f, kHigh = kInside.y + kLintel, kWide = kInside.x + 2 * kWing;  // m
    for (const float side : {-1.0f, 1.0f}) {
        course.Block({side * (kInside.x + kWing) / 2, kHigh / 2, kInside.z / 2}, {kWing, kHigh, kInside.z}, kCladding);
        for (float x = kInside.x / 2 + 0.6f; x < kWide / 2; x += 0.35f)
            course.batch.Box({side * x, kHigh / 2, 0}, {0.1f, kHigh, 0.1f}, kCladding);
        // Eight bands of 0.475 m, yellow at the bottom and then alternating. The posts span 2.25
        // to 2.55 m from the middle, so they stand 5 cm into the 4.6 m opening on either side.
        for (int i = 0; i < 8; ++i)
            course.batch.Box({side * (kInside.x / 2 + 0.1f), (static_cast<float>(i) + 0.5f) * kInside.y / 8, 0},
                             {0.3f, kInside.y / 8, 0.3f}, i % 2 ? Course::kBlack : Course::kYellow);
    }
    course.Block({0, kHigh / 2, kInside.z + 0.2f}, {kWide, kHigh, 0.4f}, kCladding);
    course.Block({0, kInside.y + kLintel / 2, kInside.z / 2}, {kInside.x, kLintel, kInside.z}, kCladding);
    course.batch.Box({0, kHigh + 0.1f, kInside.z / 2}, {kWide + 0.8f, 0.25f, kInside.z + 1.4f}, Course::kWhite);
    course.batch.Box({0, kInside.y + 0.3f, -0.1f}, {kInside.x + 0.6f, 0.6f, 0.7f}, Course::kSteel);  // the cassette
    course.Field({kInside.x, kInside.z}, Course::kConcrete, {0, kInside.z / 2}, 2);
}

// Each slat rises until it is in the cassette. The lowest is the rail.
void AddCurtain(QuarryServiceShutter& shutter) {
    SceneObject& model = shutter.Host().AddChild("Curtain");
    const auto clip = std::make_shared<AnimationClip>();
    for (int i = 0; i < kSlats; ++i) {
        SceneObject& slat = model.AddChild("Slat " + std::to_string(i));
        StaticBatch look;
        // Shapes are given about the slat's own origin, its lower edge, so that the clip can move
        // the slat by its position alone.
        look.StandAt({});
        look.Box({0, kSlat / 2, 0}, {kInside.x, kSlat - 0.04f, 0.08f}, i == 0 ? Course::kYellow : Course::kWhite);
        // Thinner than the coloured box but 4 cm taller, so it shows as a dark joint between
        // neighbouring slats.
        look.Box({0, kSlat / 2, 0}, {kInside.x, kSlat, 0.03f}, Course::kBlack);
        look.Finish(slat);
        const float share = static_cast<float>(i) / kSlats;
        // The track finds its slat by name, so the names must stay distinct and match. Way and
        // time both shrink with the share, which gives all slats the same average speed: slat 12
        // starts at 2.85 m and arrives after a quarter of the stroke, slat 0 starts at the floor
        // and takes all of it. They end with their lower edge at 3.8 m, inside the cassette, which
        // spans 3.8 to 4.4 m.
        clip->AddPosition(slat.name, {{0, kUp * kInside.y * share}, {kStroke * (1 - share), kUp * kInside.y}});
    }
    shutter.shutterModel = &model;
    shutter.liftRail = model.Children().front();
    shutter.openingClip = clip;

    // One box stands for the whole closed curtain, as the slats themselves are given only visuals
    // here.
    auto& box = shutter.Host().Add<BoxCollider>();
    box.size = {kInside.x, kInside.y, 0.15f};
    box.center = kUp * (kInside.y / 2);
    box.material = HullMaterial();
    shutter.shutterCollider = &box;
}

// A motor's hum, a click for each slat, and a knock at the stop.
Clip MakeStroke(std::string name, float hum) {
    // The 0.4 s beyond the stroke leave room for the knock, which starts just as the stroke ends.
    return MakeOneShot(std::move(name), kStroke + 0.4f, [hum](int count) {
        const Signal running =
            Signal::Over(count, [](float time) { return Fraction(0, 0.1f, time) * Fraction(kStroke + 0.1f, kStroke, time); });
        const Signal motor = Signal::Tone(Signal(count, hum), {1, 0.6f, 0.4f, 0.15f, 0.25f}).AtLevel(0.15f);
        // The envelope is applied before the clicks and the knock are added, so that it shapes
        // only motor and noise. Applied later, it would cut off the knock.
        Signal sound = (motor + Signal::Noise(count, 1).BandPass(900, 1).AtLevel(0.05f)) * running;
        // A fixed seed inside the generator: opening and closing get the same clicks and differ
        // only in their hum.
        Dice dice(5);
        // One click per slat at equal steps, the first at 0 and the last at 15/16 of the stroke,
        // which leaves the end to the knock.
        for (int slat = 0; slat < kSlats; ++slat)
            sound.AddMode(kStroke * static_cast<float>(slat) / kSlats, 1300 * dice.Spread(0.2f), 0.012f, 0.25f * dice.Spread(0.3f));
        for (const float frequency : {85.0f, 210.0f, 540.0f}) sound.AddMode(kStroke, frequency, 0.06f, 0.4f);
        return sound;
    });
}

void AddMotorAndLamp(QuarryServiceShutter& shutter) {
    // Static, so the strokes are synthesised on the first call and any further shed reuses them.
    static const Clip opening = MakeStroke("Shutter Opening", 110), closing = MakeStroke("Shutter Closing", 128);
    SceneObject& motor = shutter.Host().AddChild("Motor");
    motor.SetLocalPosition({0, kInside.y + 0.8f, -0.6f});
    shutter.motorSound = &motor.Add<AudioSource>();
    shutter.motorSound->minDistance = 6;
    shutter.motorSound->group = ZELK_Settings::Instance()->otherAudioGroup;
    shutter.openingSound = opening;
    shutter.closingSound = closing;

    constexpr Color kAmber{1, 0.55f, 0.08f, 1};
    shutter.warningLamp = &motor.Add<Light>();
    shutter.warningLamp->color = kAmber;
    shutter.warningLamp->intensity = 3;
    SceneObject& lens = MakeCube(motor.AddChild("Lens"));
    lens.SetLocalPosition({0, 0, 0.3f});
    lens.SetLocalScale({0.6f, 0.4f, 0.3f});
    shutter.warningLens = lens.Get<MeshVisual>();
    shutter.warningLens->materials = {Lens(kAmber)};
    shutter.warningLens->overrides.Set("_EMISSION", 1.0f);
}

}

void content::AddServiceShed(SceneObject& scene, Course& course, Vector3 ground, Vector3 forward,
                             QuorvanGames::Wendmoor::RockCrawl::RockCrawlChallenge& crawl) {
    AddWalls(course.At(ground, forward));
    auto& shutter = scene.AddChild("Service Shutter").Add<QuarryServiceShutter>();
    shutter.challenge = &crawl;
    shutter.openDistance = 9;  // in time for a car that rolls on, and it does not close on one that is parked inside
    shutter.closeDistance = 10;
    AddCurtain(shutter);
    AddMotorAndLamp(shutter);
    // Curtain, collider and motor are placed relative to the host, so these two calls carry them
    // all to the doorway that AddWalls has left. Ground and forward must be the same as for the
    // walls.
    shutter.Host().SetPosition(ground);
    shutter.Host().SetRotation(Facing(forward));
}
