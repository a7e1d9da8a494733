/*
 * Drives cars in a small test world and checks when their particles start, how strong they get and
 * when they stop. The tests reach the effects in two ways: through the driver's inputs and world
 * steps, or by calling the collision and frame handlers directly with chosen numbers. Most of them
 * share a fixture that puts a sedan on the ground and lets half a second pass first. The last one
 * builds its own car instead, to see what happens with templates that hold no particle system.
 */
#include <gtest/gtest.h>

#include "damage/ZELK_Damage.h"
#include "effects/particles/ZELK_Particles.h"
#include "effects/particles/ZELK_Skidmarks.h"
#include "effects/particles/ZELK_SkidmarksManager.h"
#include "effects/particles/ZELK_WheelSlipParticles.h"
#include "engine/core/World.h"
#include "engine/physics/Collision.h"
#include "engine/render/Light.h"
#include "engine/render/MeshVisual.h"
#include "engine/render/ParticleSystem.h"
#include "tests/support/SmallCar.h"
#include "vehicle/base/ZELK_Events.h"

using namespace engine;

namespace {

// The order of the members matters: the driver needs the world, and particles is looked up in the
// driver's car. They are destroyed in reverse, so the car goes before its world.
struct VehicleParticles : testing::Test {
    TestWorld world;
    TestDriver driver{content::Sedan(), {20, 0.5f, 20}};
    ZELK_Particles& particles = *driver.car.Host().FindBelow<ZELK_Particles>();

    VehicleParticles() { world.RunSeconds(0.5f); }

    ZELK_WheelCollider& Wheel(int index) { return *driver.car.AllWheelColliders()[index]; }
    // Entry 0 of a wheel is the one that smokes on this ground; entry 1 is for gravel.
    ParticleSystem& TyreSmoke(int wheel) { return *particles.wheelParticles[wheel].allWheelParticles[0]->WheelParticles(); }
};

}

TEST_F(VehicleParticles, OnlyASlideLeavesSmokeAndMarks) {
    const ZELK_Skidmarks& marks = *ZELK_SkidmarksManager::Instance().skidmarks[0];
    driver.inputs->throttleInput = 0.4f;
    world.RunSeconds(5);
    driver.inputs->steerInput = 0.15f;
    world.RunSeconds(1);
    // Six seconds of gentle driving have left nothing, so the marks and smoke counted further down
    // come from the handbrake slide alone.
    EXPECT_EQ(marks.NumMarks(), 0);
    EXPECT_FALSE(TyreSmoke(2).Playing());

    *driver.inputs = {.handbrakeInput = 1};
    world.RunSeconds(1);
    EXPECT_GT(marks.NumMarks(), 20);
    EXPECT_GT(TyreSmoke(2).Count(), 3);
    EXPECT_FALSE(particles.wheelParticles[2].allWheelParticles[1]->WheelParticles()->Playing());  // no gravel here

    particles.SetEnabled(false);
    // Gives the puffs already in the air time to end after the component is switched off.
    world.RunSeconds(3);
    EXPECT_FALSE(TyreSmoke(2).Playing());
    EXPECT_TRUE(world.log.empty());
}

TEST_F(VehicleParticles, AHotTyreSmouldersWithoutFadingItsOwnColour) {
    const ZELK_WheelSlipParticles& slip = *particles.wheelParticles[0].allWheelParticles[0];
    // The alpha is read before the first hot frame, so that the expected value below starts from
    // the untouched colour.
    const float authored = TyreSmoke(0).startColor.max.a, heat = 101.0f / 105;
    // Three frames show whether the fading adds up. If each frame scaled the current colour
    // instead of the authored one, the multiplier would end up cubed.
    for (int frame = 0; frame < 3; ++frame) {
        // Set again before each call, and OnFrame() is called by hand, so that no world step cools
        // the tyre in between.
        Wheel(0).totalWheelTemp = 121;
        particles.OnFrame();
    }
    // The expected rate lies 0.4 * 0.5 * 101 / 105, or about 0.19, of the way from the smallest to
    // the largest.
    EXPECT_NEAR(TyreSmoke(0).rate, Mix(slip.minEmissionRate, slip.maxEmissionRate, 0.4f * 0.5f * heat), 1e-3f);
    EXPECT_NEAR(TyreSmoke(0).startColor.max.a, authored * Mix(slip.coldSmokeAlphaMultiplier, 1, heat), 1e-5f);

    Wheel(0).totalWheelTemp = 117;
    particles.OnFrame();
    EXPECT_FALSE(TyreSmoke(0).Emitting());
}

TEST_F(VehicleParticles, ImpactsSparkAndFlashByTheirStrengthUntilThePoolIsBusy) {
    // Neither of the first two hits may spark: one is just under the speed of 5 that the cases
    // below use, the other is fast enough but passes false.
    particles.OnCollisionRaw({}, 75000, 4.99f, true);
    particles.OnCollisionRaw({}, 75000, 20, false);
    EXPECT_FALSE(particles.contactSparkeList[0]->Playing());

    // Each strength is multiplied by 7500 before it is passed in. From 1.5 at strength 2 to 2.75
    // at 6 the flash rises by 0.3125 per unit; at that slope 30 would give 10.25, so its 4 shows a
    // ceiling.
    const struct {
        float strength;
        int extra;
        float flash;
    } cases[]{{0.5f, 0, 0}, {1, 3, 0}, {2, 9, 1.5f}, {6, 35, 2.75f}, {30, 60, 4}};
    for (int i = 0; const auto& [strength, extra, flash] : cases) {
        particles.OnCollisionRaw(driver.Position(), strength * 7500, 5, true);
        // Taken before the next line moves i on, so that the light and the sparks belong to the
        // same pool entry.
        const Light& light = *particles.contactLights[i];
        EXPECT_EQ(particles.contactSparkeList[i++]->Count(), extra) << strength;
        // A weak hit leaves the light off, and that counts as a flash of 0.
        EXPECT_FLOAT_EQ(light.Enabled() ? light.intensity : 0, flash) << strength;
    }
    // The five cases have used entries 0 to 4. This strong hit must not take entry 0 again, which
    // would then show sparks.
    particles.OnCollisionRaw({}, 75000, 20, true);
    EXPECT_EQ(particles.contactSparkeList[0]->Count(), 0);

    world.Run(3);
    // The light fades in a straight line over 0.15 seconds. After 0.06 of them 0.6 is left, so 4
    // has become 2.4.
    EXPECT_NEAR(particles.contactLights[4]->intensity, 4 * (1 - 0.06f / 0.15f), 1e-3f);
    world.RunSeconds(1);
    EXPECT_FALSE(particles.contactLights[4]->Enabled());
    EXPECT_FALSE(particles.contactSparkeList[4]->Playing());
}

TEST_F(VehicleParticles, AScrapeSparksAtEachContactAndGrows) {
    const Contact contacts[3]{{.point = {1, 0, 0}}, {.point = {2, 0, 0}}, {.point = {3, 0, 0}}};
    Collision scrape{.contacts = contacts, .relativeVelocity = {0, 0, 10}, .other = World::Create("Rail")};
    int steps = 0;
    for (const auto& [seconds, multiplier] : {std::pair{0.9f, 10.0f}, {2.5f, 20}, {5, 30}}) {
        // The step count carries over from row to row, so the times are totals: the second row
        // adds only the 1.6 seconds between 0.9 and 2.5.
        for (; steps < RoundToInt(seconds / TestWorld::kStep); ++steps) particles.ContactStay(scrape);
        EXPECT_NEAR(particles.scratchSparkeList[2]->rateMultiplier, multiplier, 0.01f);
    }
    // Each contact feeds its own entry, so three contacts leave the fourth one idle.
    EXPECT_FALSE(particles.scratchSparkeList[3]->Emitting());

    // With one contact left, the entries of the other two must stop while the first goes on.
    scrape.contacts = scrape.contacts.first(1);
    particles.ContactStay(scrape);
    EXPECT_TRUE(particles.scratchSparkeList[0]->Emitting());
    EXPECT_FALSE(particles.scratchSparkeList[1]->Emitting());
    particles.ContactExit(scrape);
    world.RunSeconds(0.2f);
    EXPECT_FALSE(particles.scratchSparkeList[0]->Emitting());
}

TEST_F(VehicleParticles, ScrapeSparksGrowOnAlongTheJointsOfARail) {
    // The pieces are 4.04 long but stand 4 apart, so each overlaps the next by 0.04. The car
    // slides along one wall but passes from collider to collider.
    for (int piece = 0; piece < 50; ++piece) world.AddBox({21.3f, 0.6f, 4.0f * static_cast<float>(piece)}, {0.3f, 1.2f, 4.04f});
    *driver.inputs = {.throttleInput = 0.6f, .steerInput = 0.1f};
    float growth = 0;
    for (int step = 0; step < 400; ++step) {
        world.Run(1);
        const ParticleSystem& sparks = *particles.scratchSparkeList[0];
        // Divides the speed out to leave the growth alone. In the scrape above, 10 metres per
        // second ended at a multiplier of 30, a growth of 3; starting over at each joint would
        // keep it lower.
        if (sparks.Emitting()) growth = std::max(growth, sparks.rateMultiplier * kKphPerMps / driver.Speed());
    }
    EXPECT_NEAR(growth, 3, 0.2f);
}

TEST_F(VehicleParticles, AHurtEngineSmokesThenBurnsUntilItIsMended) {
    const ParticleSystem &smoke = *particles.damageSmokeInstance, &fire = *particles.damageFireInstance;
    const auto hold = [&](float health, float seconds) {
        driver.car.Damage()->zoneHealth.fill(health);
        world.RunSeconds(seconds);
    };
    hold(71, 0.1f);
    EXPECT_FALSE(smoke.Playing());
    hold(35, 0.1f);
    EXPECT_NEAR(smoke.rateMultiplier, 17, 1e-3f);
    EXPECT_NEAR(smoke.startColor.max.r, 0.46f, 1e-3f);
    EXPECT_FALSE(fire.Playing());
    hold(0, 4);
    EXPECT_GT(fire.Count(), 10);
    // Only the emission is checked after mending, because old smoke may still hang in the air a
    // tenth of a second later.
    hold(100, 0.1f);
    EXPECT_FALSE(smoke.Emitting() || fire.Emitting());
}

TEST_F(VehicleParticles, AQuietRestoreHidesDebrisButNoBlowout) {
    // The counter is static and shared by all cars, so it has to be lowered again or it would
    // silence later tests too.
    ++ZELK_Particles::DamageVFXSuppression;
    ZELK_Events::OnZELKWheelDetached.Raise(driver.car, Wheel(0));
    Wheel(1).Deflate();
    world.Run(2);
    --ZELK_Particles::DamageVFXSuppression;
    EXPECT_FALSE(particles.detachDebrisInstance->Playing());
    EXPECT_TRUE(particles.blowoutInstance->Playing());

    // The same event with the counter back down does throw debris, so it was the counter that held
    // it back before.
    ZELK_Events::OnZELKWheelDetached.Raise(driver.car, Wheel(0));
    EXPECT_TRUE(particles.detachDebrisInstance->Playing());
}

TEST_F(VehicleParticles, GoWithTheirCar) {
    driver.car.Damage()->zoneHealth.fill(0);
    particles.OnCollisionRaw(driver.Position(), 75000, 20, true);
    // The wheel goes first, so the particles must get through five steps with one wheel missing
    // before the car follows.
    World::Destroy(&Wheel(0).Host());
    world.Run(5);
    World::Destroy(&driver.car.Host());
    world.Run(2);
    EXPECT_TRUE(ParticleSystem::All().empty());
    EXPECT_EQ(world.exceptions, 0);
}

TEST(ParticleTemplates, WithoutASystemAreSkippedAndSmokeIgnoresTheHeading) {
    TestWorld world;
    ZELK_CarController& plan = SmallCar::Plan();
    auto& authored = plan.Host().AddChild("Particles").Add<ZELK_Particles>();
    // One template without a particle system stands in for three kinds of sparks.
    authored.contactSparklePrefab = authored.scratchSparklePrefab = authored.wheelSparklePrefab = &World::CreateTemplate("Empty");
    authored.enableDamageSmoke = true;
    auto& body = plan.Host().AddChild("Body").Add<MeshVisual>();
    body.mesh = Mesh::Cube();
    body.Host().SetLocalScale({2, 1, 4});

    TestDriver driver(plan, {20, 0.2f, 20}, 90);
    auto& slip = World::Create("Bare").Add<ZELK_WheelSlipParticles>();
    world.Run(2);
    ZELK_Particles& particles = *driver.car.Particles();
    particles.OnCollisionRaw({}, 75000, 20, true);
    slip.Emit(true);
    slip.Emit(true, 1, 1);

    // The place is compared in local coordinates, so the car's turn of 90 degrees must not change
    // it.
    EXPECT_LT(glm::distance(particles.damageSmokeInstance->Host().LocalPosition(), {0, 0.275f, 1.2f}), 1e-3f);
    // Two steps and two calls to Emit() must give one message, not one each.
    EXPECT_EQ(world.Logged("'Bare' found no particle system"), 1);
    EXPECT_EQ(world.exceptions, 0);
}
