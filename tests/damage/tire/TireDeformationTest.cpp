/*
 * Checks how tyres flatten under load, from the bare formulas to whole vehicles. The first tests
 * cover depth and vertex offsets, the next ones the analysis of a wheel mesh and the reasons for
 * refusing it. The TireDeformation tests work on a car that stands on the ground, where each wheel
 * shows a deformed clone while the authored mesh is kept as its source. The last test compares the
 * vertices written by the graphics kernels with those of the processor and demands the rest shape
 * back bit for bit.
 */
#include <gtest/gtest.h>

#include "content/materials/Materials.h"
#include "content/shape/WheelMesh.h"
#include "damage/tire/ZELK_TireDeformation.h"
#include "engine/core/Allocations.h"
#include "engine/core/World.h"
#include "engine/math/Rotation.h"
#include "engine/render/Graphics.h"
#include "engine/render/MeshVisual.h"
#include "tests/support/TestWorld.h"
#include "vehicle/drivetrain/ZELK_Axles.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;

namespace {

using Math = ZELK_TireDeformationMath;
using TireMesh = ZELK_TireDeformation::TireMesh;

// At a pressure of 2 the depth is load / 200000, so 2000 gives 0.01, and half the pressure doubles
// it. For 1000 at 0.1 the plain ratio of 20 would give 0.1, but the result of 0.025 shows that the
// ratio stops at 5. The heavy load ends at the limit of 0.04, and no pressure, a negative load or
// NAN gives no depth.
TEST(TireMath, FlatteningFollowsLoadAndPressureUpToItsLimit) {
    const struct {
        float load, pressure, depth;
    } cases[] = {{2000, 2, 0.01f}, {2000, 1, 0.02f}, {1000, 0.1f, 0.025f}, {20000, 2, 0.04f}, {2000, 0, 0}, {-1, 2, 0}, {NAN, 2, 0}};
    for (const auto& one : cases) EXPECT_NEAR(Math::Compression(one.load, one.pressure, 2, 200000, 0.04f), one.depth, 1e-7f) << one.load;
}

// The ground is at y = 0, so the tread point at 0.05 comes down by exactly that. The sidewall
// point at x = 0.3 moves to +x when its tyre is centred at 0 and to -x when it is centred at 0.6:
// the same bulge, but away from the other tyre.
TEST(TireMath, TheTreadLiesOnTheGroundAndTheSidewallBulgesAwayFromItsOwnTyre) {
    const Math::Stance stance{kUp, kRight, {}, kUp, 1, 0.1f, 1, 0.65f};
    const struct {
        const char* what;
        Vector3 point;
        float tireCenter;
        Vector3 offset;
    } cases[] = {
        {"tread just above the ground", {0, 0.05f, 0.3f}, 0, {0, -0.05f, 0}},
        {"middle of the sidewall", {0.3f, 0.15f, 0}, 0, {0.0972f, -0.05895f, 0}},
        {"the same, of the tyre beside it", {0.3f, 0.15f, 0}, 0.6f, {-0.0972f, -0.05895f, 0}},
        {"rim", {0.3f, 0.36f, 0}, 0, {}},
        {"above the band", {0.3f, 0.61f, 0.8f}, 0, {}},
    };
    for (const auto& one : cases)
        EXPECT_LT(glm::distance(Math::Deform(one.point, stance, one.tireCenter), one.point + one.offset), 1e-4f) << one.what;
}

struct TireMeshSetup : testing::Test {
    TestWorld world;
    SceneObject& model = World::Create("Model");
    MeshVisual& wheel = model.AddChild("Wheel").Add<MeshVisual>();
    std::vector<std::shared_ptr<Material>> listed;

    TireMeshSetup() {
        // The model is moved and turned so that mixing up world and model coordinates would show.
        model.SetPosition({5, 1, 0});
        model.SetRotation(TurnAbout(kUp, 30));
        wheel.mesh = content::BuildWheelMesh({.twin = true});
        wheel.materials = content::WheelMaterials(0.32f, 0.22f);
    }
    ZELK_TireMeshSetup::WheelProfile Build(bool names = true, float radius = 0.32f) {
        return ZELK_TireMeshSetup::Build(&model, std::array{&wheel}, radius, listed, names);
    }
    // The message of the exception, or an empty string if the wheel was accepted.
    std::string Refusal(bool names = true, float radius = 0.32f) {
        try {
            Build(names, radius);
        } catch (const std::exception& error) {
            return error.what();
        }
        return "";
    }
};

TEST_F(TireMeshSetup, FindsBothTyresOfATwinAndTheReachOfItsRim) {
    const auto profile = Build();
    EXPECT_EQ(profile.tireCount, 2);
    EXPECT_NEAR(profile.beadRatio, 0.722f, 0.001f);
    const auto& mesh = profile.meshes.at(0);
    const auto rubber = wheel.mesh->Triangles(content::kTyre);
    // The mesh lists one tyre after the other, so a corner a quarter of the way through belongs to
    // the first and one at three quarters to the second.
    EXPECT_NEAR(mesh.centers[rubber[rubber.size() / 4]], -0.25f, 0.01f);
    EXPECT_NEAR(mesh.centers[rubber[rubber.size() * 3 / 4]], 0.25f, 0.01f);
    // A weight of zero keeps the rim rigid, whatever the tyre around it does.
    for (const std::uint32_t corner : wheel.mesh->Triangles(content::kRim)) ASSERT_EQ(mesh.weights[corner], 0);
}

TEST_F(TireMeshSetup, SaysWhyAWheelCannotBeDeformed) {
    EXPECT_EQ(Refusal(true, 0), "A wheel model and positive radius are required.");
    // The rim reaches 0.722 of a radius of 0.32, which is about 0.231 and thus beyond a tread at
    // 0.22.
    EXPECT_EQ(Refusal(true, 0.22f), "Rigid wheel geometry reaches the tire tread under Model");
    EXPECT_TRUE(Refusal(false).starts_with("No complete rubber tire surface found under Model"));
    // With recognition by name switched off, only a listed material can mark the rubber.
    listed = {wheel.materials[content::kTyre]};
    EXPECT_EQ(Refusal(false), "");
    wheel.materials.pop_back();
    EXPECT_EQ(Refusal(), "Missing wheel material: Wheel");
    // The material is still missing too, so this also shows that readability is checked first.
    wheel.mesh->readable = false;
    EXPECT_EQ(Refusal(), "Tire deformation requires readable LOD0 wheel meshes: Wheel");
}

ZELK_TireDeformation& TiresOf(ZELK_CarController& car) { return *car.AxleManager()->TireDeformation(); }
// Compares what the wheel shows now with the authored mesh, without tolerance.
bool IsRound(const TireMesh& tire) { return std::ranges::equal(tire.filter->mesh->Positions(), tire.source->Positions()); }

struct TireDeformation : testing::Test {
    TestWorld world;
    TestDriver driver{content::Sedan()};
    ZELK_TireDeformation& tires = TiresOf(driver.car);

    TireDeformation() {
        tires.SetEnabled(true);
        // The car needs time to come to rest on its springs, so that each tyre carries its load
        // and is flattened.
        world.RunSeconds(2);
    }
    // Refers into the list of wheels, so it should not be held across a refresh, which makes that
    // list anew.
    const TireMesh& Tire(int wheel) { return tires.wheels.at(wheel).meshes.at(0); }
};

TEST(TireContent, EveryVehicleStandsOnFlatPatchesWithRoomForMoreLoad) {
    for (const content::VehicleModel& model : content::kVehicles) {
        const content::VehicleSpec spec = model.spec();
        TestWorld world;
        // The driver is a temporary and is gone after this line; the car lives on in the world,
        // and tires with it.
        ZELK_TireDeformation& tires = TiresOf(TestDriver(spec, {0, spec.originHeight, 0}).car);
        tires.SetEnabled(true);
        world.RunSeconds(2);
        ASSERT_EQ(tires.wheels.size(), 2 * spec.axles.size()) << spec.name;
        for (const auto& visual : tires.wheels) {
            // Allows between 1.5 and 7.5 percent of the radius, which is a visible flattening that
            // still can grow.
            EXPECT_NEAR(visual.compression / spec.wheels.radius, 0.045f, 0.03f) << spec.name;
            const TireMesh& tire = visual.meshes.at(0);
            // Counts the vertices within a tenth of a millimetre of the ground; none may lie
            // deeper than that. Six for each tyre make a patch and not just a point, and a twin
            // wheel needs twelve.
            int onGround = 0;
            for (const Vector3& vertex : tire.clone->Positions()) {
                const float height = tire.filter->Host().PointToWorld(vertex).y;
                ASSERT_GT(height, -1e-4f) << spec.name;
                onGround += height < 1e-4f;
            }
            EXPECT_GE(onGround, 6 * visual.tireCount) << spec.name;
        }
    }
}

TEST_F(TireDeformation, RewritesOnlyTyresThatChangeAndAllocatesNothing) {
    // Once the load no longer changes, a further frame must leave the mesh alone, which its
    // version number reveals.
    world.RunSeconds(3);
    const std::uint32_t version = Tire(0).clone->Version();
    tires.OnLateFrame();
    EXPECT_EQ(Tire(0).clone->Version(), version);

    tires.pressureBar = 1.5f;
    const std::int64_t allocated = Allocations::ThisThread();
    tires.OnLateFrame();
    EXPECT_EQ(Allocations::ThisThread(), allocated);
    EXPECT_NE(Tire(0).clone->Version(), version);
}

TEST_F(TireDeformation, AFlatLostOrSwitchedOffTyreIsRoundAtOnce) {
    ZELK_WheelCollider& lost = *tires.wheels.at(1).wheel;
    tires.wheels.at(0).wheel->Deflate();
    lost.DetachWheel();
    tires.OnLateFrame();
    // A single late frame has to do, without easing back. The third wheel still stands under load
    // and proves that the others were not round anyway.
    EXPECT_TRUE(IsRound(Tire(0)) && IsRound(Tire(1)) && !IsRound(Tire(2)));
    EXPECT_EQ(Tire(1).clone.use_count(), 2);  // the wheel that rolls away does not show it

    tires.SetEnabled(false);
    EXPECT_TRUE(IsRound(Tire(2)));
}

TEST_F(TireDeformation, FollowsExchangedWheelsAndGivesUpOnAllWhenOneIsUnfit) {
    // The visuals and the authored mesh are held directly, because the entries in the list are
    // replaced by the refresh.
    MeshVisual &first = *Tire(0).filter, &last = *Tire(3).filter;
    const std::shared_ptr<Mesh> authored = Tire(0).source;
    tires.RefreshWheelModels();
    last.mesh = content::BuildWheelMesh({.twin = true});
    // This visual has no mesh and would make the wheel unfit if it were not passed over as a lower
    // level of detail.
    last.Host().AddChild("LOD1 Wheel").Add<MeshVisual>();
    world.Run(1);
    EXPECT_EQ(tires.wheels.at(3).tireCount, 2);
    EXPECT_EQ(first.mesh->name, "Wheel (Tire Deformation)");

    tires.RefreshWheelModels();
    last.materials.clear();
    world.Run(2);
    EXPECT_EQ(TestWorld::Logged("Missing wheel material: Wheel"), 1);
    // One unfit wheel switches off the whole component, and the other wheels get their authored
    // meshes back. Two steps with one message show that it does not try again.
    EXPECT_TRUE(!tires.Enabled() && first.mesh == authored);
}

TEST_F(TireDeformation, WheelsCanBeExchangedWhileOneIsFlatAndOneIsLost) {
    ZELK_WheelCollider &flat = *tires.wheels.at(0).wheel, &lost = *tires.wheels.at(1).wheel;
    // Copied before the refresh, as a measure taken from wheels that are sound. The flat and the
    // lost wheel must yield the same value.
    const float beadRatio = tires.wheels.at(2).beadRatio;
    flat.Deflate();
    lost.DetachWheel();
    tires.RefreshWheelModels();
    world.Run(1);
    ASSERT_EQ(tires.wheels.size(), 4u);
    for (const auto& visual : tires.wheels) EXPECT_FLOAT_EQ(visual.beadRatio, beadRatio);

    flat.Inflate();
    lost.OnRepair();
    world.RunSeconds(2);
    // Being flattened again shows that both wheels still are tied to their tyres after the
    // exchange.
    for (int wheel = 0; wheel < 4; ++wheel) EXPECT_FALSE(IsRound(Tire(wheel))) << wheel;
}

TEST_F(TireDeformation, ACopyOfARunningCarWithoutAWheelHasRoundTyresOfItsOwn) {
    tires.wheels.at(1).wheel->DetachWheel();
    world.Run(1);
    ZELK_TireDeformation& copied = TiresOf(World::Instantiate(driver.car, {20, 1, 0}, {}));
    copied.SetEnabled(true);
    world.Run(1);
    EXPECT_EQ(TestWorld::log, std::vector<std::string>());
    ASSERT_EQ(copied.wheels.size(), 4u);
    // The running car shows deformed clones. The copy has to find the authored meshes behind them,
    // or a flattened tyre would become its rest shape.
    for (int wheel = 0; wheel < 4; ++wheel) EXPECT_EQ(copied.wheels[wheel].meshes.at(0).source, Tire(wheel).source) << wheel;
}

// The same drive by the formula, and by the kernels of one device and of two.
TEST(TireKernels, AgreeWithTheProcessorAndRestoreEveryWord) {
    // Must match the layout of the vertex buffer, as its bytes are read straight into this.
    struct Vertex {
        Vector3 position, normal;
        Vector4 tangent;
    };
    // Runs one drive with fixed inputs and hands over the vertices of the first tyre twice, under
    // load and after switching off.
    const auto drive = [](bool useGpu, bool losesDevice, auto look) {
        TestWorld world;
        Graphics::Start(Graphics::Pictures::OnRequest);
        TestDriver driver(content::Sedan(), {30, 0.5f, -20}, 40);
        ZELK_TireDeformation& tires = TiresOf(driver.car);
        tires.useGpu = useGpu;
        tires.SetEnabled(true);
        driver.inputs->throttleInput = driver.inputs->steerInput = 0.6f;
        world.RunSeconds(1.5f);
        // Starting the graphics again in the middle of the drive replaces the device, so the
        // buffers have to be set up anew within the next step.
        if (losesDevice) Graphics::Start(Graphics::Pictures::OnRequest);
        world.Run(1);
        EXPECT_EQ(tires.gpuActive, useGpu);
        const auto read = [&tire = tires.wheels.at(0).meshes.at(0)] {
            std::vector<Vertex> vertices(tire.rest.size());
            // Reads the buffer itself, since positions computed by a kernel do not have to exist
            // on the processor's side.
            tire.clone->VertexBuffer().Read(std::as_writable_bytes(std::span(vertices)));
            return vertices;
        };
        const std::vector<Vertex> loaded = read();
        tires.SetEnabled(false);
        look(loaded, read());
        EXPECT_EQ(TestWorld::log, std::vector<std::string>());
        Graphics::Start(Graphics::Pictures::Never);
    };

    std::vector<Vertex> expected, round;
    // The drive on the processor must come first, because its results are what compare measures
    // the others against.
    drive(false, false, [&](const auto& loaded, const auto& restored) { expected = loaded, round = restored; });
    const auto compare = [&](const auto& loaded, const auto& restored) {
        float moved = 0;
        for (std::size_t i = 0; i < loaded.size(); ++i) {
            ASSERT_LT(glm::distance(loaded[i].position, expected[i].position), 1e-4f) << i;
            ASSERT_LT(glm::distance(loaded[i].normal, expected[i].normal), 0.01f) << i;
            ASSERT_LT(glm::distance(loaded[i].tangent, expected[i].tangent), 0.01f) << i;
            moved = std::max(moved, glm::distance(loaded[i].position, round[i].position));
        }
        // Without this, kernels that do nothing could pass on a tyre that is hardly loaded.
        EXPECT_GT(moved, 0.01f);
        // The loaded shapes may differ a little in rounding, but the restored one is a copy and is
        // therefore compared byte by byte.
        EXPECT_TRUE(std::ranges::equal(std::as_bytes(std::span(restored)), std::as_bytes(std::span(round))));
    };
    for (const bool losesDevice : {false, true}) drive(true, losesDevice, compare);
}

}
