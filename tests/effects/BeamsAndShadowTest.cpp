// What a vehicle lays into the world around it: headlight beams, their pool, and its contact shadow.
#include <gtest/gtest.h>

#include "content/effects/LightMaterials.h"
#include "effects/lights/ZELK_LightConeBudget.h"
#include "engine/core/Assets.h"
#include "engine/math/Rotation.h"
#include "engine/physics/RigidBody.h"
#include "engine/render/Decal.h"
#include "tests/effects/LitCar.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;

namespace {

// The members are built in the order written, so the world exists before the camera and the car
// that live in it, and goes last.
struct Surroundings : testing::Test {
    TestWorld world;
    SceneObject& camera = LitCar::AddCamera();
    LitCar lit;

    Surroundings() { lit.Lights().lowBeamHeadlights = true; }

    static MeshVisual& Shown(std::string_view name) { return *World::FindObject(name)->Get<MeshVisual>(); }
    // A disabled mesh counts as 0, whatever its overrides still hold, so a test compares what is
    // drawn. The object must exist and carry a mesh, or the lookup fails.
    static float Intensity(std::string_view name) { return Shown(name).Enabled() ? Shown(name).overrides.GetNumber("_Intensity") : 0; }
};
using Beams = Surroundings;
using FakeShadow = Surroundings;

}

TEST_F(Beams, FadeWithDistanceAndWhenSeenHeadOn) {
    world.RunSeconds(1);
    EXPECT_EQ(lit.Cones().ConeCount(), 2);
    EXPECT_EQ(lit.Cones().ActiveConeCount(), 1);
    // x is the distance along the car's forward axis, negative behind it, and y the share of the
    // full 0.1. At -57.5 the beam must show 0.05. At 20 it shows 0.05 too, although this is nearer
    // than the 45 that still gives the whole, because the camera now looks into the beam.
    for (const Vector2& placeAndShare : {Vector2(-45, 1), {-57.5f, 0.5f}, {-71, 0}, {20, 0.5f}}) {
        camera.SetPosition(lit.car.Host().PointToWorld(kForward * placeAndShare.x));
        world.Run(1);
        EXPECT_NEAR(Intensity("LightCone"), 0.1f * placeAndShare.y, 1e-3f) << placeAndShare.x;
    }
}

TEST_F(Beams, OnlyTheNearestVehiclesDraw) {
    ZELK_LightConeBudget::SetMaxVehicles(2);
    LitCar middle(LitCar::Plan(), {10, 0.2f, 0}), far(LitCar::Plan(), {20, 0.2f, 0});
    middle.Lights().lowBeamHeadlights = far.Lights().lowBeamHeadlights = true;
    world.Run(3);
    // The camera moves 5 m in all, and the same two cars must keep their places in each of the ten
    // frames.
    for (int frame = 0; frame < 10; ++frame) {
        camera.SetPosition(camera.Position() + kRight * -0.5f);  // so that all recede
        world.Run(1);
        EXPECT_TRUE(lit.Cones().GroundPoolVisible() && middle.Cones().GroundPoolVisible());
        EXPECT_FALSE(far.Cones().GroundPoolVisible());
    }

    lit.Lights().lowBeamHeadlights = false;  // dark vehicles take no place
    world.Run(3);
    // With the first car dark, two lit ones are left for two places, so the far one gets its beam.
    EXPECT_EQ(far.Cones().ActiveConeCount(), 1);
}

TEST_F(Beams, ThePoolLiesOnTheRoadAndFadesBeforeWallsAndRampsButNotBeforeLooseThings) {
    world.RunSeconds(1);
    EXPECT_LT(glm::distance(Shown("LightPool").Host().Position(), Vector3(0, 0.05f, lit.Position().z + 10)), 0.02f);
    // Gives the pool 0.4 s to respond, then clears the road for the next case. The intensity read
    // afterwards is still that of the blocked road, since no frame has run in between.
    const auto shareWith = [&](SceneObject& obstacle) {
        world.RunSeconds(0.4f);
        World::Destroy(&obstacle);
        return Intensity("LightPool") / lit.Cones().poolIntensity;
    };
    // The box is 1 deep, so its near face stands at z = 11.75 and cuts the pool to half. With the
    // face at 4.5, in the next case, nothing is left.
    EXPECT_NEAR(shareWith(world.AddBox({0, 1, 12.25f}, {9, 2, 1})), 0.5f, 0.02f);
    EXPECT_EQ(shareWith(world.AddBox({0, 1, 5}, {9, 2, 1})), 0);
    EXPECT_EQ(shareWith(world.AddBox({0, 0, 10}, {9, 0.2f, 1}, TurnAbout(kRight, -35))), 0);
    // The same box that put the pool out above, but with a rigid body: what can be pushed away
    // must not dim it.
    EXPECT_NEAR(shareWith(world.AddBox({0, 1, 5}, {9, 2, 1}).Add<RigidBody>().Host()), 1, 0.01f);
}

TEST_F(Beams, WithATemplateThePoolIsADecalWhoseShaderCarriesWhatExceedsOne) {
    lit.Cones().decalMaterialTemplate = ZELK_SharedVisuals::NewMaterial("Splash", ZELK_LightCones::DecalShaderName);
    lit.Cones().poolIntensity = 3;
    world.RunSeconds(1);
    const Decal& decal = *World::Find<Decal>();
    EXPECT_TRUE(lit.Cones().UsingDecalPool() && lit.Cones().GroundPoolVisible());
    // The decal's own fade stops at 1, so the whole brightness of 3 has to arrive through the
    // material.
    EXPECT_EQ(decal.fade, 1);
    EXPECT_NEAR(decal.material->GetNumber("_Intensity"), 3, 0.01f);
}

TEST_F(Beams, StandInForTheRealLightsThatWereOn) {
    Light &low = *lit.Lamp(LitCar::Type::Headlight_LowBeam).LightSource(),
          &high = *lit.Lamp(LitCar::Type::Headlight_HighBeam).LightSource();
    // Off before the cones take over, so it must still be off when they hand the lights back. Only
    // the low beam may return.
    high.SetEnabled(false);
    lit.Cones().SetRealHeadlightsDisabled(true);
    world.Run(2);
    EXPECT_FALSE(low.Enabled());
    EXPECT_EQ(lit.Cones().ActiveConeCount(), 1);
    // Handing back happens within the call: no frame runs before the checks.
    lit.Cones().SetEnabled(false);
    EXPECT_TRUE(low.Enabled());
    EXPECT_FALSE(high.Enabled());
}

TEST_F(FakeShadow, LiesBelowBodyAndTyresAndFadesWithHeightAndDistance) {
    world.RunSeconds(2);
    const MeshVisual& body = Shown("FakeShadow_" + lit.car.Host().name);
    EXPECT_LT(glm::distance(body.mesh->bounds.Half(), Vector3(1.2f, 0, 2.4f)), 0.01f);
    EXPECT_NEAR(body.Host().Position().y, 0.005f, 0.001f);
    EXPECT_FLOAT_EQ(lit.Shadow().CurrentStrength(), 0.7f);
    EXPECT_EQ(lit.Shadow().VisibleSpotCount(), 4);

    camera.SetPosition({80, 0, 0});
    world.Run(1);
    EXPECT_NEAR(lit.Shadow().CurrentStrength(), 0.35f, 0.01f);

    // Back at the origin, so that from here height alone weakens the shadow.
    camera.SetPosition({});
    lit.car.Rigid()->SetVelocity({0, 10, 0});
    world.RunUntil([&] { return lit.Shadow().HeightAboveGround() > 1.65f; }, 1);
    EXPECT_NEAR(lit.Shadow().CurrentStrength(), 0.33f, 0.03f);
    world.RunSeconds(0.4f);
    EXPECT_FALSE(lit.Shadow().BodyShadowVisible());
    EXPECT_EQ(lit.Shadow().VisibleSpotCount(), 0);
}

TEST_F(FakeShadow, BendsWhereARampBeginsAndLiesFlatAgain) {
    const Quaternion slope = TurnAbout(kRight, -20);
    // The offset puts the upper near edge of the box exactly at y = 0, z = 1.9, so the slope rises
    // from the ground without a step.
    SceneObject& ramp = world.AddBox(Vector3(0, 0, 1.9f) + slope * Vector3(0, -0.1f, 1), {4, 0.2f, 2}, slope);
    world.RunSeconds(1);
    const MeshVisual& body = Shown("FakeShadow_" + lit.car.Host().name);
    for (const Vector3& vertex : body.mesh->Positions()) {
        const Vector3 point = body.Host().PointToWorld(vertex);
        // Flat up to z = 1.9, then along the slope: a vertex at z = 2.4 lies at 0.005 + 0.5 *
        // 0.364 = 0.187.
        ASSERT_NEAR(point.y, 0.005f + std::max(point.z - 1.9f, 0.0f) * std::tan(glm::radians(20.0f)), 0.003f);
    }
    World::Destroy(&ramp);
    world.RunSeconds(0.2f);
    EXPECT_EQ(body.mesh->bounds.Half().y, 0);
}

TEST_F(Surroundings, NothingStaysBehindADestroyedVehicle) {
    world.RunSeconds(1);
    World::Destroy(&lit.car.Host());
    world.Run(2);
    // The containers themselves outlive the vehicle; only their children must be gone.
    for (const char* container : {"ZELK_LightConeVisuals", "ZELK_FakeShadowVisuals"})
        EXPECT_TRUE(World::FindObject(container)->Children().empty()) << container;
    EXPECT_EQ(world.exceptions, 0);
}

TEST_F(Surroundings, MissingShadersAreToldOnceAndBeamsComeWithTheirs) {
    const auto settings = ZELK_Settings::Instance();
    settings->lightConeMaterial = settings->fakeShadowMaterial = nullptr;
    // An int takes the place of each shader under its name, and the materials in the settings are
    // cleared, so neither way leads to a shader.
    for (const char* name : {ZELK_LightCones::ShaderName, ZELK_FakeShadow::ShaderName}) Assets::Add<int>(name, [](int&) {});
    world.Run(5);
    EXPECT_EQ(world.Logged("not found - beams disabled."), 1);
    EXPECT_EQ(world.Logged("not found - shadow disabled."), 1);

    content::AddLightShaders();
    world.Run(1);
    // The beams keep looking and recover within a frame, while the shadow has switched its
    // component off and stays off.
    EXPECT_EQ(lit.Cones().ActiveConeCount(), 1);
    EXPECT_FALSE(lit.Shadow().Enabled());
}
