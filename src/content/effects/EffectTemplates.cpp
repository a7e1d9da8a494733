// What a vehicle gives off: sparks, the smoke and fire of a wreck, what flies when something breaks, exhaust, and blurred wheels.

#include "content/effects/EffectTemplates.h"

#include <cmath>
#include <numbers>

#include "content/effects/EffectMaterials.h"
#include "content/effects/Emitter.h"
#include "content/settings/Layers.h"
#include "content/shape/MeshBuilder.h"
#include "effects/particles/ZELK_Exhaust.h"
#include "engine/core/World.h"
#include "engine/render/DetailLevels.h"
#include "engine/render/Flare.h"
#include "engine/render/Light.h"
#include "engine/render/MeshVisual.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;
using namespace content;

namespace {

constexpr float kBurstClock = 0.12f;  // s; while it runs, the same burst cannot be played again

// AddEmitter also puts the object on the vehicle layer and lets its particles know the ground
// below and the speed of the body that carries them.
SceneObject* Effect(const char* name, const ParticleSettings& settings) {
    return &AddEmitter(World::CreateTemplate(name), settings).Host();
}

// Glowing steel, which cools from yellow to red.
ParticleSettings Sparks(float rate, Vector3 direction, float spread, float speed) {
    // The base of all sparks here. It returns a copy, so a caller can change fields without
    // touching other effects. In the gradient the value comes first and the time second: alpha
    // stays 1 until 0.6 of the life and falls to 0 at its end.
    return {.rate = rate,
            .capacity = 200,
            .direction = direction,
            .spread = spread,
            .radius = 0.04f,
            .startSpeed = speed,
            .inheritedVelocity = 0.7f,
            .startSize = 0.032f,
            .lifetime = 0.6f,
            .variation = 0.7f,
            .gravity = 1,
            .drag = 1.4f,
            .bounce = 0.45f,
            .growth = 0.6f,
            .stretch = 0.022f,
            .colorOverLife = {.colors = {{{1, 0.8f, 0.42f, 1}, 0}, {{1, 0.52f, 0.13f, 1}, 0.4f}, {{0.9f, 0.2f, 0.03f, 1}, 1}},
                              .alphas = {{1, 0.6f}, {0, 1}}},
            .material = SparkMaterial()};
}

SceneObject* ImpactSparks() {
    ParticleSettings sparks = Sparks(12, kUp, 100, 9);
    // Plays once for the length of the burst clock. Nearly all sparks come from the burst of 36,
    // since a rate of 12 adds only about 1.4 in 0.12 s.
    sparks.looping = false;
    sparks.duration = kBurstClock;
    sparks.burst = 36;
    sparks.radius = 0.2f;
    sparks.lifetime = 0.7f;
    return Effect("Impact Sparks", sparks);
}

SceneObject* RimSparks() {
    // At 200 per second and 0.4 s of life, about 80 sparks are alive at once, well within the
    // capacity of 200.
    ParticleSettings sparks = Sparks(200, {0, 0.3f, -1}, 28, 5);
    sparks.startsOnGround = true;
    sparks.lifetime = 0.4f;
    return Effect("Rim Sparks", sparks);
}

SceneObject* EngineSmoke() {
    // Negative gravity lets the smoke rise. Growth is the final size over the first, so a puff
    // goes from 0.5 m to 2.1 m. It fades in over the first 8% of its life, about 0.24 s, which
    // hides its sudden start.
    return Effect("Engine Smoke", {.rate = 1,
                                   .direction = kUp,
                                   .spread = 22,
                                   .radius = 0.25f,
                                   .startSpeed = 1.3f,
                                   .inheritedVelocity = 0.45f,
                                   .startSize = 0.5f,
                                   .lifetime = 3,
                                   .variation = 0.35f,
                                   .gravity = -0.17f,
                                   .drag = 1.1f,
                                   .growth = 4.2f,
                                   .spin = 40,
                                   .continuous = true,
                                   .colorOverLife = {.alphas = {{0, 0}, {1, 0.08f}, {0.6f, 0.45f}, {0, 1}}},
                                   .material = SmokeMaterial()});
}

// Flames, and embers that they carry up.
SceneObject* EngineFire() {
    // Growth below 1 makes the flames taper: 0.75 m shrinks to 0.45 m while they turn from orange
    // to dark red and fade.
    SceneObject* const fire =
        Effect("Engine Fire",
               {.rate = 70,
                .direction = kUp,
                .spread = 10,
                .radius = 0.36f,
                .startSpeed = 0.7f,
                .inheritedVelocity = 0.9f,
                .startSize = 0.75f,
                .lifetime = 0.75f,
                .variation = 0.5f,
                .gravity = -0.42f,
                .drag = 0.9f,
                .growth = 0.6f,
                .spin = 150,
                .colorOverLife = {.colors = {{{1, 0.56f, 0.13f, 1}, 0}, {{1, 0.36f, 0.05f, 1}, 0.4f}, {{0.75f, 0.13f, 0.02f, 1}, 1}},
                                  .alphas = {{0, 0}, {1, 0.15f}, {0.75f, 0.5f}, {0, 1}}},
                .material = FlameMaterial()});
    // Embers start as sparks but get negative gravity, so they rise instead of falling, and they
    // outlive the flames, with 1.6 s against 0.75 s.
    ParticleSettings embers = Sparks(14, kUp, 35, 2.5f);
    embers.radius = 0.3f;
    embers.lifetime = 1.6f;
    embers.gravity = -0.3f;
    // A child of the fire, so the one pointer returned stands for both systems.
    AddEmitter(fire->AddChild("Embers"), embers);
    return fire;
}

// Pieces that fly to all sides and come to lie on the road.
ParticleSettings Fragments(int count, float size, float speed, StartColor color) {
    // With a rate of 0, all pieces come from the burst. They live about 1.5 s while the clock runs
    // only 0.12 s, so new bursts can start while old pieces still fly. The capacity holds three:
    // for 26 pieces, 78.
    return {.looping = false,
            .duration = kBurstClock,
            .rate = 0,
            .burst = count,
            .capacity = 3 * count,
            .direction = kUp,
            .spread = 85,
            .radius = 0.15f,
            .startSpeed = speed,
            .inheritedVelocity = 0.8f,
            .startSize = size,
            .lifetime = 1.5f,
            .variation = 0.6f,
            .startColor = std::move(color),
            .gravity = 1,
            .drag = 0.5f,
            .bounce = 0.35f,
            .spin = 700,
            .colorOverLife = Lasting(),
            .material = GritMaterial()};
}

// A single burst with room for three, like Fragments. Strong drag brakes the puffs soon after they
// shoot out, and from then on they mostly swell, from 0.45 m to 1.35 m, while they dissolve.
ParticleSettings Puff(int count, float speed, Color color) {
    return {.looping = false,
            .duration = kBurstClock,
            .rate = 0,
            .burst = count,
            .capacity = 3 * count,
            .direction = kUp,
            .spread = 120,
            .radius = 0.15f,
            .startSpeed = speed,
            .inheritedVelocity = 0.6f,
            .startSize = 0.45f,
            .lifetime = 0.8f,
            .variation = 0.4f,
            .startColor = {.max = color},
            .drag = 5,
            .growth = 3,
            .spin = 90,
            .colorOverLife = Dissolving(),
            .material = SmokeMaterial()};
}

SceneObject* Blowout() {
    // The pale cloud sits on the root and the dark scraps of rubber on a child, since one system
    // has only one material.
    SceneObject* const burst = Effect("Blowout", Puff(12, 6, {0.85f, 0.84f, 0.82f, 0.55f}));
    AddEmitter(burst->AddChild("Rubber"), Fragments(14, 0.08f, 5, Between({0.08f, 0.08f, 0.08f, 1}, {0.17f, 0.17f, 0.17f, 1})));
    return burst;
}

SceneObject* Debris() {
    // The other way round from a blowout: the pieces lead on the root, and five faint puffs of
    // dust follow on the child.
    SceneObject* const burst = Effect("Debris", Fragments(26, 0.08f, 5, Between({0.07f, 0.07f, 0.08f, 1}, {0.45f, 0.45f, 0.47f, 1})));
    AddEmitter(burst->AddChild("Dust"), Puff(5, 3, {0.6f, 0.58f, 0.55f, 0.3f}));
    return burst;
}

SceneObject* GlassShards() {
    // The second colour lies above 1, so some shards come out brighter than plain white and seem
    // to glint.
    return Effect("Glass Shards", Fragments(40, 0.04f, 4, Between({0.6f, 0.72f, 0.76f, 0.7f}, {1.3f, 1.3f, 1.3f, 1})));
}

// The whole tip: smoke on its root, and below it the flame with its light and flare.
SceneObject* ExhaustTip() {
    // Rate, speed and size are left out here, as the exhaust component below has a range for each.
    // The capacity suits its upper end: 30 per second for 0.9 s makes about 27 puffs alive, of 40
    // allowed.
    SceneObject* const root = Effect("Exhaust", {.capacity = 40,
                                                 .spread = 14,
                                                 .radius = 0.015f,
                                                 .inheritedVelocity = 0.5f,
                                                 .lifetime = 0.9f,
                                                 .variation = 0.4f,
                                                 .startColor = {.max = {0.82f, 0.84f, 0.88f, 0.2f}},
                                                 .gravity = -0.1f,
                                                 .drag = 2.5f,
                                                 .growth = 4.5f,
                                                 .spin = 80,
                                                 .continuous = true,
                                                 .colorOverLife = Dissolving(),
                                                 .material = SmokeMaterial()});
    auto& tip = root->Add<ZELK_Exhaust>();
    tip.minEmission = 9, tip.maxEmission = 30;
    tip.minSize = 0.08f, tip.maxSize = 0.15f;
    tip.minSpeed = 0.7f, tip.maxSpeed = 3;
    tip.flameColor = {1, 0.42f, 0.08f, 1};
    tip.boostFlameColor = {0.2f, 0.38f, 1, 1};
    tip.flameLightRange = 2;
    tip.flameLightIntensityMultiplier = 1.6f;
    tip.flareBrightness = 0.8f;
    tip.backfireShakeIntensity = 0.08f;
    tip.nosIgnitionShakeIntensity = 0.12f;

    // The exhaust component reaches the flame through this pointer. At 7 m/s for 0.085 s a
    // particle gets about 0.6 m far, which sets the length of the flame. About 41 are alive at 480
    // per second, so 60 leaves room for those that live longer.
    tip.flame = &AddEmitter(root->AddChild("Flame"), {.rate = 480,
                                                      .capacity = 60,
                                                      .spread = 4,
                                                      .radius = 0.01f,
                                                      .startSpeed = 7,
                                                      .inheritedVelocity = 1,
                                                      .startSize = 0.1f,
                                                      .lifetime = 0.085f,
                                                      .variation = 0.45f,
                                                      .growth = 2.2f,
                                                      .spin = 500,
                                                      .colorOverLife = {.alphas = {{1, 0.3f}, {0, 1}}},
                                                      .material = FlameMaterial()});
    // Hangs below the flame's object, so it moves with it, a quarter of a metre along its z axis.
    // The light starts at intensity 0, so a new exhaust does not glow.
    SceneObject& glow = tip.flame->Host().AddChild("Light");
    glow.SetLocalPosition({0, 0, 0.25f});
    glow.Add<Light>().intensity = 0;
    glow.Add<Flare>().size = 0.12f;
    return root;
}

// Its middle stands out a little, so that the light sweeps over it as over a rim.
SceneObject* WheelBlur() {
    constexpr int kSegments = 24;
    constexpr float kDome = 0.35f;  // m
    MeshBuilder disc;
    // A point on the rim, at the height where the blur floats. Segment 0 lies on the z axis and
    // segment 6, a quarter turn on, at x = 5.5. Segment 24 comes round to segment 0 and closes the
    // disc.
    const auto edge = [](int segment) {
        const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(segment) / kSegments;
        return Vector3(kBlurDiscRadius * std::sin(angle), kBlurDiscHeight, kBlurDiscRadius * std::cos(angle));
    };
    // A flat cone of 24 triangles that meet in the raised middle, at 2.3 + 0.35 = 2.65 m. The
    // order of the corners decides which way a face looks, so keep it.
    for (int segment = 0; segment < kSegments; ++segment)
        disc.Triangle(0, kUp * (kBlurDiscHeight + kDome), edge(segment), edge(segment + 1));

    SceneObject& pivot = World::CreateTemplate("Wheel Blur");
    // The disc is a child, so that it can be scaled while the pivot keeps its own scale.
    auto& visual = pivot.AddChild("Disc").Add<MeshVisual>();
    visual.Host().layer = kVehicleLayer;
    // A first size until the module sets its own: 5.5 m becomes a radius of 0.33 m, and the rim
    // floats about 0.14 m out from the pivot.
    visual.Host().SetLocalScale(Vector3(0.06f));
    visual.mesh = disc.Finish();
    // The radius before scaling, in the measure of the mesh. It must be the same constant that
    // edge uses, or the pattern would not fit the disc.
    visual.materials = {WheelBlurMaterial(kBlurDiscRadius)};
    visual.castsShadow = false;
    visual.batched = true;
    pivot.Add<DetailLevels>().levels = {{.height = 0.03f, .visuals = {&visual}}};  // a smaller wheel shows no spokes
    return &pivot;
}

}

// Each call creates new templates and overwrites the pointers in settings. What tyres throw up and
// the marks they leave are not set here, because they depend on the ground; BuildGroundParticles
// and BuildSkidmarks make those.
void content::AddEffectTemplates(ZELK_Settings& settings) {
    settings.contactParticles = ImpactSparks();
    // A scrape at 10 m/s gives 110 sparks per second, which at 0.6 s of life means about 66 alive.
    // The capacity of 200 is reached at about 30 m/s.
    settings.scratchParticles = Effect("Scrape Sparks", Sparks(11, kUp, 70, 2.8f));  // its rate counts for each m/s of the scrape
    settings.wheelSparkleParticles = RimSparks();
    settings.damageSmokeParticles = EngineSmoke();
    settings.damageFireParticles = EngineFire();
    settings.blowoutParticles = Blowout();
    settings.detachDebrisParticles = Debris();
    settings.glassShardParticles = GlassShards();
    settings.exhaustGas = ExhaustTip();
    settings.wheelBlur = WheelBlur();
}
