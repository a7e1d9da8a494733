/*
 * Tests dents in meshes drawn by a skin renderer that has blend shapes but no bones. The hit point
 * is given on the shaped body, while the dent is written to the base mesh underneath. Further
 * tests check that the borrowed mesh is handed back, and that dents follow a car through repair
 * and snapshot.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "damage/ZELK_DamageData.h"
#include "damage/ZELK_SkinnedVertexDamage.h"
#include "engine/core/World.h"
#include "engine/render/SkinVisual.h"
#include "tests/damage/CrashCar.h"

using namespace engine;

namespace {

constexpr int kMiddle = 220;

// The panel, with a shape that lifts all of it by 3 m.
SkinVisual& AddSkin(SceneObject& root) {
    auto& skin = root.AddChild("Skin").Add<SkinVisual>();
    skin.mesh = MakePanel();
    // The shape reaches its full 3 m at weight 100, which makes 0.03 m per unit of weight.
    skin.mesh->shapes.push_back({"Lift", {{100, std::vector(skin.mesh->Positions().size(), kUp * 3.0f)}}});
    skin.localBounds = skin.mesh->bounds;
    return skin;
}

}

TEST(SkinnedVertexDamage, DentsTheBaseWhereTheShapedBodyIsHit) {
    TestWorld world;
    // Weights outside 0 to 100 carry on in proportion: 300 lifts the panel by 9 m and -100 lowers
    // it by 3 m.
    for (const float weight : {0.0f, 100.0f, 300.0f, -100.0f}) {
        SkinVisual& skin = AddSkin(World::Create("Car"));
        skin.SetShapeWeight(0, weight);
        ZELK_SkinnedVertexDamage dents(&skin);
        const Vector3 middle = CrashCar::kNose + kUp * (0.03f * weight);
        // Three metres above the shaped middle no vertex is within the radius, so nothing is
        // dented and the result is false.
        EXPECT_FALSE(dents.Dent(middle + kUp * 3.0f, -kForward, 0.2f, 0.5f, 0, true));
        EXPECT_FALSE(dents.Dent(middle, -kForward, NAN, 0.5f, 0, true));

        // The direction is seven units long but only its heading counts; otherwise the depth would
        // be 1.4 m before the limit.
        ASSERT_TRUE(dents.Dent(middle, -kForward * 7.0f, 0.2f, 0.5f, 0.25f, true)) << weight;
        EXPECT_NEAR(skin.mesh->Positions()[kMiddle].z, 1.8f, 1e-5f);
        // Two dents of 0.2 m would make 0.4 m; the maximum of 0.25 m stops the vertex at 1.75.
        dents.Dent(middle, -kForward, 0.2f, 0.5f, 0.25f, true);
        EXPECT_NEAR(skin.mesh->Positions()[kMiddle].z, 1.75f, 1e-5f);
        EXPECT_TRUE(skin.localBounds.Contains(skin.mesh->Positions()[kMiddle]));
    }
}

TEST(SkinnedVertexDamage, TakesOnlyMeshesWithoutBonesAndGivesThemBack) {
    TestWorld world;
    SkinVisual& skin = AddSkin(World::Create("Car"));
    const auto source = skin.mesh;
    {
        // Works on its own copy of the mesh until the end of this block, when the renderer gets
        // the source back unchanged.
        ZELK_SkinnedVertexDamage dents(&skin);
        dents.Dent(CrashCar::kNose, -kForward, 0.2f, 0.5f, 0, true);
        EXPECT_EQ(dents.Capture(skin.Host().Root()).rendererPath, "/0:4:Skin.");
    }
    EXPECT_EQ(skin.mesh, source);
    EXPECT_EQ(source->Positions()[kMiddle], CrashCar::kNose);

    skin.bones = {&skin.Host()};
    EXPECT_THROW(ZELK_SkinnedVertexDamage{&skin}, std::invalid_argument);
    EXPECT_THROW(ZELK_SkinnedVertexDamage{nullptr}, std::invalid_argument);
}

TEST(SkinnedVertexDamage, IsDentedRepairedAndRestoredWithItsCar) {
    TestWorld world;
    // Runs before the car collects its meshes, so the added skin is picked up.
    CrashCar crash(world, [](ZELK_Damage& damage) {
        damage.skinnedMeshDeformation = true;
        AddSkin(damage.Host().Root());
    });
    const SkinVisual& skin = *crash.damage.skinnedMeshRenderers[0];
    crash.Hit(2);
    // Taken before the repair, so it still holds the dent that is restored below.
    const auto dented = ZELK_DamageData::CaptureSnapshot(&crash.car);

    crash.damage.repairNow = true;
    world.Run(1);
    EXPECT_TRUE(std::ranges::equal(skin.mesh->Positions(), MakePanel()->Positions()));
    EXPECT_TRUE(std::ranges::equal(skin.mesh->Normals(), MakePanel()->Normals()));

    ASSERT_TRUE(ZELK_DamageData::RestoreSnapshot(&crash.car, dented.get(), false));
    EXPECT_NEAR(skin.mesh->Positions()[kMiddle].z, 1.8f, 1e-4f);
    // A snapshot finds its renderer by path, names included, so after renaming it no longer fits
    // and is refused.
    skin.Host().name = "Other";
    EXPECT_FALSE(ZELK_DamageData::RestoreSnapshot(&crash.car, dented.get(), false));
}
