// What the player's vehicle gets more than others, and far ones less.
#include <gtest/gtest.h>

#include "content/settings/Layers.h"
#include "effects/audio/ZELK_Audio.h"
#include "effects/particles/ZELK_Exhaust.h"
#include "effects/particles/ZELK_Particles.h"
#include "effects/rig/ZELK_Lod.h"
#include "effects/rig/ZELK_RainbowEmission.h"
#include "engine/render/DetailLevels.h"
#include "engine/render/Graphics.h"
#include "engine/render/Probe.h"
#include "tests/effects/LitCar.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;

TEST(Lod, SwitchesEffectsOffByDistanceAndBackToWhatWasAuthored) {
    TestWorld world;
    SceneObject& camera = LitCar::AddCamera();
    ZELK_CarController& plan = SmallCar::Plan();
    plan.Host().AddChild("Audio").Add<ZELK_Audio>();
    plan.Host().AddChild("Particles").Add<ZELK_Particles>();
    // Authored as switched off, so it must stay off at each level, the nearest included: the
    // component may only restore what it found.
    plan.Host().AddChild("Exhaust").Add<ZELK_Exhaust>().SetEnabled(false);
    plan.Host().AddChild("LOD").Add<ZELK_Lod>();
    SmallCar small(plan);
    ZELK_Lod& lod = *small.car.LOD();
    // Skids, wheel alignment and particles run at level 0 alone, audio at levels 0 and 1.
    const auto expect = [&](float distance, int level) {
        camera.SetPosition({distance, 0, 0});
        world.Run(2);
        const ZELK_WheelCollider& wheel = *small.Front().leftWheelCollider;
        EXPECT_EQ(lod.currentLODLevel, level) << distance;
        for (const bool on : {wheel.alignWheels, wheel.drawSkid, small.car.Particles()->Enabled()}) EXPECT_EQ(on, level == 0) << distance;
        EXPECT_EQ(small.car.Audio()->Enabled(), level < 2) << distance;
        EXPECT_FALSE(small.car.Host().FindBelow<ZELK_Exhaust>()->Enabled());
    };
    expect(70, 1);
    expect(63, 0);
    expect(80, 2);
    expect(97, 3);
    // With both flags set the first level wins, even at 200. The latest level alone then holds as
    // close as 1.
    lod.forceToFirstLevel = lod.forceToLatestLevel = true;
    expect(200, 0);
    lod.forceToFirstLevel = false;
    expect(1, 3);
    lod.SetEnabled(false);
    // A disabled component leaves the car at full detail, however far away it is.
    expect(200, 0);
}

TEST(Lod, KeepsThePlayersMeshesFinestAlsoThoseThatComeOnLater) {
    TestWorld world;
    ZELK_SceneManager& manager = ZELK_Services::ZELKSceneManager();
    ZELK_CarController& plan = SmallCar::Plan();
    // Switched off while the car registers as the player's, so the manager's car gains a mesh
    // group only later, and the next frame must still force it.
    plan.Host().Add<DetailLevels>().SetEnabled(false);
    plan.Host().AddChild("LOD").Add<ZELK_Lod>();
    SmallCar small(plan);
    auto& group = *small.car.Host().Get<DetailLevels>();
    manager.RegisterPlayer(&small.car);
    world.Run(3);
    group.SetEnabled(true);
    world.Run(1);
    EXPECT_EQ(group.forced, 0);
    manager.DeRegisterPlayer();
    world.Run(1);
    // -1 means that no level is forced, and 0 is the finest.
    EXPECT_EQ(group.forced, -1);
}

TEST(RealtimeReflections, AProbeFollowsThePlayerWhileSettingsAndQualityAllowIt) {
    TestWorld world;
    SmallCar small;
    ZELK_Services::ZELKSceneManager().RegisterPlayer(&small.car);
    ZELK_Settings& settings = ZELK_Services::ZELKSettings();
    // The quality level is global and would leak into other tests, so it is put back at the end.
    const int quality = Graphics::QualityIndex();
    Graphics::SetQuality(1);
    world.Run(2);
    EXPECT_EQ(World::Find<Probe>(), nullptr);

    settings.realtimeReflections = true;
    // The size goes to the nearest power of two, upwards from the middle, and stays within 64 and
    // 512: 96 lies halfway between 64 and 128 and gives 128, 90 gives 64, and 2000 is cut to 512.
    for (const auto& [asked, given] : {std::pair{96, 128}, {90, 64}, {20, 64}, {2000, 512}}) {
        settings.reflectionResolution = asked;
        Probe::DrawAll(false);
        world.RunSeconds(0.3f);
        EXPECT_EQ(World::Find<Probe>()->resolution, given);
    }
    const Probe& probe = *World::Find<Probe>();
    EXPECT_LT(glm::distance(probe.Host().Position(), small.Position() + kUp), 0.05f);
    // The shift binds tighter than the &, so this tests the single bit of the vehicles' layer: the
    // car must not appear in its own reflection.
    EXPECT_FALSE(probe.layers >> content::kVehicleLayer & 1);

    Graphics::SetQuality(0);
    world.Run(5);
    EXPECT_EQ(World::Find<Probe>(), nullptr);
    // Five frames without probes, but one message.
    EXPECT_EQ(world.Logged("require Realtime Reflection Probes"), 1);
    Graphics::SetQuality(quality);
}

TEST(RainbowEmission, TurnsTheHueOfItsTargetOrSaysThatThereIsNone) {
    TestWorld world;
    auto& plane = World::Create("Plane").Add<MeshVisual>();
    plane.materials = {Material::Plain()};
    // Keeps its default target name, which leads it to the plane.
    World::Create("Rainbow").Add<ZELK_RainbowEmission>();
    World::Create("Lost").Add<ZELK_RainbowEmission>().targetName = "Nothing";
    world.RunSeconds(2);
    // Cyan lies halfway round the hue circle from red.
    EXPECT_LT(glm::distance(plane.materials[0]->GetColor("_EmissionColor"), Color(0, 1, 1, 1)), 0.05f);
    EXPECT_EQ(world.Logged("ZELK_RainbowEmission: "), 1);
}
