// The bodies of the vehicles: cut so that they dent well, complete in their lamps, and cheap to draw.
#include <gtest/gtest.h>

#include <algorithm>
#include <glm/gtc/matrix_transform.hpp>
#include <map>

#include "content/shape/BodyMesh.h"
#include "content/vehicles/VehicleBuilder.h"
#include "content/vehicles/VehicleLooks.h"
#include "content/vehicles/Vehicles.h"
#include "engine/core/World.h"
#include "engine/render/Decal.h"
#include "engine/render/DrawList.h"
#include "engine/render/Graphics.h"
#include "engine/render/Light.h"
#include "engine/render/MeshVisual.h"
#include "tests/support/TestWorld.h"
#include "vehicle/car/ZELK_CarController.h"

using namespace content;
using namespace engine;

namespace {

// The share of the edges of the painted skin that are longer
float ShareLongerThan(const VehicleLooks& looks, float length) {
    int edges = 0, longer = 0;
    for (const MeshVisual* panel : looks.panels) {
        const Mesh& mesh = *panel->mesh;
        const auto corners = mesh.Triangles(PanelMesh::kSolidSlot);
        for (std::size_t i = 0; i < corners.size(); ++i) {
            if (mesh.Colors()[corners[i]].a > static_cast<float>(Coating::OwnPaint)) continue;
            ++edges;
            longer += glm::distance(mesh.Positions()[corners[i]], mesh.Positions()[corners[i - i % 3 + (i + 1) % 3]]) > length;
        }
    }
    return static_cast<float>(longer) / static_cast<float>(edges);
}

int DrawsFrom(Vector3 eye) {
    DrawList list;
    list.Collect({.eye = eye, .projection = glm::perspectiveLH_NO(glm::radians(60.0f), 1.8f, 0.1f, 1000.0f)}, Graphics::Qualities().back());
    return list.Cost().draws;
}

}

TEST(VehicleBodies, HaveTheirPartsAndALensForEachLamp) {
    const struct {
        VehicleSpec spec;
        std::size_t parts;
    } cases[] = {{Sedan(), 6}, {Coupe(), 6}, {OffRoader(), 4}, {Minibus(), 6}, {RecoveryTruck(), 5}};
    TestWorld world;
    for (const auto& [spec, parts] : cases) {
        SCOPED_TRACE(spec.name);
        const VehicleLooks looks = AddBodyLooks(World::CreateTemplate(spec.name), spec);
        ASSERT_EQ(looks.parts.size(), parts);
        EXPECT_EQ(looks.panels.front()->Host().Parent()->name, "Bumper_F");

        std::map<Lamp, int> count;
        for (const VehicleLooks::Lens& lens : looks.lenses) {
            ++count[lens.lamp];
            EXPECT_FALSE(lens.visual->mesh->Triangles(lens.slot).empty());
            EXPECT_EQ(std::ranges::count(lens.visual->materials, lens.visual->materials[lens.slot]), 1);
            EXPECT_NE(lens.lamp, lens.position.x < 0 ? Lamp::IndicatorRight : Lamp::IndicatorLeft);
        }
        EXPECT_EQ(count.size(), 7u);
        for (const auto& [lamp, lenses] : count) EXPECT_EQ(lenses, 2);
    }
}

TEST(VehicleBodies, AreAsFineAsAskedFor) {
    TestWorld world;
    for (const float edge : {0.12f, 0.06f}) {
        VehicleSpec spec = Sedan();
        spec.body.longestEdge = edge;
        const VehicleLooks looks = AddBodyLooks(World::CreateTemplate(spec.name), spec);
        EXPECT_LT(ShareLongerThan(looks, 1.1f * edge), 0.02f);  // corners that moved onto an arch stretch a few
    }
}

TEST(VehicleBodies, AreMostlyInThePaintThatTheWorkshopChanges) {
    TestWorld world;
    for (const VehicleModel& model : kVehicles) {
        const VehicleSpec spec = model.spec();
        int own = 0, second = 0;
        for (const MeshVisual* panel : AddBodyLooks(World::CreateTemplate(spec.name), spec).panels)
            for (const Color& color : panel->mesh->Colors()) {
                own += color.a <= static_cast<float>(Coating::LinedPaint);
                second += color.a == static_cast<float>(Coating::OwnPaint);
            }
        EXPECT_GT(own, second) << spec.name;
    }
}

TEST(VehicleBodies, TellWhatTheyCannotBeBuiltWithout) {
    TestWorld world;
    VehicleSpec noAxle = Sedan(), noShoulder = Sedan(), noSill = Sedan();
    noAxle.axles.clear();
    noShoulder.body.shoulder = noSill.body.sill = {};
    for (const VehicleSpec& spec : {noAxle, noShoulder, noSill}) {
        EXPECT_THROW(BuildVehicle(spec), std::invalid_argument);
        EXPECT_THROW(BuildBareVehicle(spec), std::invalid_argument);
    }
}

TEST(VehicleBodies, HaveRoomForDecalsBesideAnyNumberOfAxles) {
    TestWorld world;
    for (const std::vector<float>& axles : {std::vector{1.35f}, {-1.35f}, {1.35f, -0.6f, -1.35f}, {1.5f, 1, -1, -1.5f}}) {
        VehicleSpec spec = OffRoader();  // whose running gear is seen, too
        spec.axles.resize(axles.size());
        for (std::size_t i = 0; i < axles.size(); ++i) spec.axles[i].z = axles[i];
        BuildVehicle(spec).Host().Each<Decal>([](const Decal& decal) { EXPECT_GT(decal.size.x, 0.3f); }, Inactive::Include);
    }
}

TEST(VehicleBodies, EightSedansTakeFewDrawsAndFewerFromAfar) {
    TestWorld world;
    auto& sun = World::Create("Sun").Add<Light>();
    sun.kind = Light::Kind::Sun;
    sun.shadows = true;
    ZELK_CarController& sedan = BuildVehicle(Sedan());
    for (int i = 0; i < 8; ++i) World::Instantiate(sedan, {3.0f * static_cast<float>(i - 4), 0.45f, 20}, {});
    world.Run(2);
    EXPECT_LE(DrawsFrom({0, 2, 0}), 100);
    EXPECT_LE(DrawsFrom({0, 2, -70}), 60);  // the player's stays as it is
}
