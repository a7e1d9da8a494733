/*
 * Checks a single island: how it welds a mesh into particles and constraints, takes an impact,
 * solves, keeps a dent, falls asleep and is repaired. The fixture holds one mesh visual and the
 * authored points of the mesh last built, and its helpers build an island, hit it, step it until
 * it sleeps and read its shape back. PlainSolver repeats the solve in simple scalar form, as a
 * reference for the island's own step. Islands are stepped by hand here, so no vehicle or solver
 * component is involved.
 */
#include <gtest/gtest.h>

#include <numeric>
#include <set>
#include <utility>

#include "damage/softbody/ZELK_DeformationIsland.h"
#include "engine/core/Application.h"
#include "engine/core/World.h"
#include "engine/math/Rotation.h"
#include "engine/render/MeshVisual.h"
#include "tests/damage/CrashCar.h"

using namespace engine;

namespace {

using Island = ZELK_DeformationIsland;
using Points = std::vector<Vector3>;

constexpr float kStep = 0.02f;  // s
constexpr int kMiddle = 220;    // the vertex in the middle of the panel
// The substeps stay at their default. At 0.02 s a step, settleTime is 25 steps and maxAwakeTime is
// 150.
constexpr Island::SolveParams kSteel{.deltaTime = kStep,
                                     .iterations = 6,
                                     .velocityDamping = 0.94f,
                                     .anchorCompliance = 0.002f,
                                     .stretchCompliance = 1e-6f,
                                     .bendCompliance = 1e-4f,
                                     .plasticYield = 0.002f,
                                     .plasticRate = 0.9f,
                                     .maximumDamage = 0.75f,
                                     .sleepVelocity = 0.001f,
                                     .settleTime = 0.5f,
                                     .maxAwakeTime = 3};

struct DeformationIsland : testing::Test {
    Application app{{.simulatedClock = true}};
    MeshVisual& visual = World::Create("Panel").Add<MeshVisual>();
    Points authored;

    // Authored and current points are the same, so the island starts without a dent. The points
    // are also stored in the fixture, which means that a later Build replaces what a test compares
    // against.
    std::shared_ptr<Island> Build(const Points& points, const std::vector<std::uint32_t>& indices, Island::BuildParams params = {}) {
        visual.mesh = std::make_shared<Mesh>();
        visual.mesh->SetPositions(authored = points);
        visual.mesh->SetTriangles(indices);
        return Island::Build(&visual, authored, authored, params);
    }

    std::shared_ptr<Island> BuildPanel(Island::BuildParams params = {}) {
        const auto panel = MakePanel();
        return Build({panel->Positions().begin(), panel->Positions().end()}, {panel->Triangles().begin(), panel->Triangles().end()},
                     params);
    }

    // The last argument turns the speed into a distance between the present and the previous
    // position, so it has to be the length of one solver step.
    static bool Hit(Island& island, float speed = 5) { return island.InjectImpact(CrashCar::kNose, -kForward, 0.6f, speed, kStep); }

    // Counts the steps until Step returns false. The limit of 1000 steps, or 20 s, ends the loop
    // for an island that never sleeps.
    static float SecondsToSleep(Island& island, const Island::SolveParams& params = kSteel) {
        int steps = 0;
        while (steps < 1000 && island.Step(params)) ++steps;
        return static_cast<float>(steps) * kStep;
    }

    static Points Shape(Island& island) {
        // Sized by vertices and not by particles, since a welded or decimated island still writes
        // every vertex.
        Points shape(island.vertexCount);
        EXPECT_TRUE(island.WriteBack(shape));
        return shape;
    }
};

// The step as a textbook writes it, one constraint after the other.
struct PlainSolver {
    const Island& island;
    // Copies the state at the moment of construction, so this has to be made after the impact and
    // before the first step. Only the pairs and batches are read from the island later on.
    Points x = island.particlePositions, previous = island.particlePreviousPositions, anchors = island.particleAnchors;
    std::vector<float> rest = island.constraintRestLengths;

    void Substep(const Island::SolveParams& params) {
        // With two substeps of a 0.02 s step, h is 0.01 and k is 10000, which turns a stretch
        // compliance of 1e-6 into an alpha of 0.01.
        const float h = params.deltaTime / static_cast<float>(params.substeps), k = 1 / (h * h);
        // The velocity is kept only as the difference of two positions. Both old values are read
        // before either is overwritten: exchange returns the old position, which becomes the
        // previous one.
        for (std::size_t i = 0; i < x.size(); ++i) previous[i] = std::exchange(x[i], x[i] + (x[i] - previous[i]) * params.velocityDamping);

        // The multipliers start from zero in each substep and add up over its iterations, so that
        // the stiffness does not depend on the number of iterations.
        std::vector<float> anchorLambdas(x.size()), lambdas(rest.size());
        for (int iteration = 0; iteration < params.iterations; ++iteration) {
            for (std::size_t i = 0; i < x.size(); ++i) {
                const float alpha = k * params.anchorCompliance, d = glm::distance(x[i], anchors[i]);
                // A particle on its anchor has no direction to be pulled in, and the division by d
                // below would fail.
                if (d < 1e-9f) continue;
                // The anchor does not move, so the divisor holds one weight; between two particles
                // it holds two.
                const float change = (-d - alpha * anchorLambdas[i]) / (1 + alpha);
                anchorLambdas[i] += change;
                x[i] += change * (x[i] - anchors[i]) / d;
            }
            // All batches are solved for stretch before any is solved for bending. Within a batch
            // the stretch constraints come first: with 6 of them among 10, n from 0 to 5 belongs
            // to the first pass and 6 to 9 to the second.
            for (const bool bend : {false, true})
                for (int batch = 0; batch < island.batchCount; ++batch)
                    for (int n = 0; n < island.batchCounts[batch]; ++n)
                        if ((n >= island.batchStretchCounts[batch]) == bend)
                            Project(island.batchStarts[batch] + n, k * (bend ? params.bendCompliance : params.stretchCompliance), lambdas);
        }
        Yield(params.plasticYield, params.plasticRate);
    }

    void Project(int j, float alpha, std::vector<float>& lambdas) {
        Vector3 &a = x[island.constraintPairs[j].particleA], &b = x[island.constraintPairs[j].particleB];
        // A pair that is 0.01 too long, with alpha 0.01, gets a first change of -0.01 / 2.01, or
        // about -0.005, and each end moves by that much towards the other.
        const float d = glm::distance(a, b), change = (-(d - rest[j]) - alpha * lambdas[j]) / (2 + alpha);
        const Vector3 direction = (a - b) / d;
        lambdas[j] += change;
        a += change * direction;
        b -= change * direction;
    }

    void Yield(float yield, float rate) {
        for (std::size_t i = 0; i < x.size(); ++i) {
            const float d = glm::distance(x[i], anchors[i]);
            // Within the yield distance the particle is stopped, as equal positions mean no
            // velocity. Beyond it the anchor follows: at d = 0.012, yield 0.002 and rate 0.9 it
            // moves by 0.009 and leaves 0.003.
            if (d <= yield) previous[i] = x[i];
            else anchors[i] += (x[i] - anchors[i]) / d * (d - yield) * rate;
        }
        for (std::size_t j = 0; j < rest.size(); ++j) {
            const float error = glm::distance(x[island.constraintPairs[j].particleA], x[island.constraintPairs[j].particleB]) - rest[j];
            // The same rule for lengths. The sign lets a compressed constraint become shorter and
            // a stretched one longer.
            if (std::abs(error) > yield) rest[j] += glm::sign(error) * (std::abs(error) - yield) * rate;
        }
    }
};

// The quad has four sides and a diagonal, which makes 5 stretch constraints, and one bend
// constraint across the diagonal. Where the gap is not welded the triangles share no edge, so 3 +
// 3 edges remain and no bend. A third triangle on an edge adds its two free edges but no second
// bend constraint, and a triangle with a bad index adds nothing.
TEST_F(DeformationIsland, WeldsVerticesAndTakesItsConstraintsFromTheTriangles) {
    const Vector3 a{0, 0, 0}, b{1, 0, 0}, c{0, 1, 0}, d{1, 1, 0}, fin{0.5f, 0.5f, 1}, epsilon{1e-4f, 0, 0};
    const struct {
        const char* what;
        Points points;
        std::vector<std::uint32_t> indices;
        int particles, stretch, bend;
    } cases[] = {
        {"quad", {a, b, c, d}, {0, 1, 2, 2, 1, 3}, 4, 5, 1},
        {"seam across a cell border", {a, b, c, d, c - 0.5f * epsilon, b}, {0, 1, 2, 4, 5, 3}, 4, 5, 1},
        {"gap of 1.5 epsilon", {a, b, c, d, c - 1.5f * epsilon}, {0, 1, 2, 4, 1, 3}, 5, 6, 0},
        {"third triangle on an edge", {a, b, c, d, fin}, {0, 1, 2, 2, 1, 3, 1, 2, 4}, 5, 7, 1},
        {"collapsed triangle", {a, a, b}, {0, 1, 2}, 2, 1, 0},
        {"index out of range", {a, b, c}, {0, 1, 3}, 3, 0, 0},
    };
    for (const auto& one : cases) {
        const auto island = Build(one.points, one.indices);
        const int stretch = std::reduce(island->batchStretchCounts.begin(), island->batchStretchCounts.end());
        EXPECT_EQ(island->particleCount, one.particles) << one.what;
        EXPECT_EQ(stretch, one.stretch) << one.what;
        EXPECT_EQ(island->constraintCount - stretch, one.bend) << one.what;
    }
}

TEST_F(DeformationIsland, NoTwoConstraintsOfABatchShareAParticle) {
    // A fan of a hundred triangles needs more colours than one word has bits.
    Points points{{0, 0, 0}};
    std::vector<std::uint32_t> indices;
    for (std::uint32_t i = 0; i < 100; ++i) {
        points.push_back(TurnAbout(kUp, 3.6f * static_cast<float>(i)) * kForward);
        // The remainder closes the fan: for i = 99 the last corner is point 1 again. All hundred
        // spokes meet in point 0, so each needs a batch of its own.
        indices.insert(indices.end(), {0, i + 1, (i + 1) % 100 + 1});
    }
    for (const auto& island : {Build(points, indices), BuildPanel()}) {
        int next = 0;
        for (int batch = 0; batch < island->batchCount; ++batch) {
            ASSERT_EQ(island->batchStarts[batch], next);
            std::set<int> particles;
            for (int n = 0; n < island->batchCounts[batch]; ++n, ++next)
                particles.insert({island->constraintPairs[next].particleA, island->constraintPairs[next].particleB});
            // The set drops repeated particles, so it reaches two for each constraint only if no
            // particle occurs twice.
            EXPECT_EQ(std::ssize(particles), 2 * island->batchCounts[batch]);
        }
        EXPECT_EQ(next, island->constraintCount);
    }
}

TEST_F(DeformationIsland, DecimatesToTheFinestGridWithinTheCapAndKeepsEveryVertexInPlace) {
    EXPECT_EQ(BuildPanel({.maxParticlesPerMesh = 441})->particleCount, 441);
    const auto island = BuildPanel({.maxParticlesPerMesh = 110});
    // A grid of 10 by 10 fits under 110, while 11 by 11 would already need 121.
    EXPECT_EQ(island->particleCount, 100);
    EXPECT_EQ(Shape(*island), authored);
}

TEST_F(DeformationIsland, RefusesUnusableMeshesAndCountsItsMemory) {
    const auto island = BuildPanel();
    // Current positions that do not match the mesh in number give no island, and neither does a
    // mesh that cannot be read.
    EXPECT_FALSE(Island::Build(&visual, authored, std::span(authored).first(10), {}));
    visual.mesh->readable = false;
    EXPECT_FALSE(Island::Build(&visual, authored, authored, {}));

    // Particles and vertices both number 441 here, as nothing is welded or left out.
    EXPECT_EQ(island->estimatedBytes, 96 * 441 + 28 * 441 + 20 * island->constraintCount + 12 * island->batchCount + 8 * 512 + 8);
    island->Dispose();
    EXPECT_EQ(island->estimatedBytes, 0);
    EXPECT_FALSE(Hit(*island) || island->Step(kSteel) || island->SnapToAuthored() || island->WriteBack(authored));
}

TEST_F(DeformationIsland, AnImpactGivesVelocityWithASmoothFalloffInTheFrameOfTheMesh) {
    const auto island = BuildPanel();
    SceneObject& panel = visual.Host();
    panel.SetPosition({50, 0, 0});
    panel.SetRotation(TurnAbout(kUp, 90));
    // The panel has moved away from the nose, so an impact given in world coordinates misses it
    // and must not wake it.
    EXPECT_FALSE(Hit(*island) || island->awake);

    ASSERT_TRUE(island->InjectImpact(panel.PointToWorld(CrashCar::kNose), -3.0f * panel.Forward(), 0.4f, 5, kStep));
    for (int i = 0; i < island->particleCount; ++i) {
        const Vector3 velocity = (island->particlePositions[i] - island->particlePreviousPositions[i]) / kStep;
        // Halfway out, at 0.2 of the 0.4 radius, the smooth step gives 0.5 and so 2.5 of the speed
        // of 5. The direction was passed with length 3, which must not make the impact faster.
        const float expected = 5 * SmoothStep(1 - glm::distance(authored[i], CrashCar::kNose) / 0.4f);
        ASSERT_LT(glm::distance(velocity, -kForward * expected), 1e-3f) << i;
    }
}

TEST_F(DeformationIsland, ASecondImpactFindsTheParticlesWhereTheFirstLeftThem) {
    const auto island = BuildPanel();
    island->InjectImpact(CrashCar::kNose, -kForward, 0.6f, 20, kStep);
    // This weak tap comes before any step and must not take away the speed of the first impact.
    island->InjectImpact(CrashCar::kNose, -kForward, 0.05f, 0.01f, kStep);
    SecondsToSleep(*island);
    ASSERT_GT(island->MaxDisplacementFromAuthored(), 0.2f);
    // A radius of 0.05 around the displaced particle is enough only if the search uses present
    // positions and not the authored ones.
    EXPECT_TRUE(island->InjectImpact(island->particlePositions[kMiddle], -kForward, 0.05f, 1, kStep));
}

TEST_F(DeformationIsland, FourConstraintsAtATimeGiveTheBitsOfThePlainFormula) {
    Island::SolveParams params = kSteel;
    params.substeps = 2;
    const auto island = BuildPanel();
    // Velocities are stored as the distance covered in one substep, hence half a step. The
    // slanted, off-centre push keeps the motion from being symmetrical.
    island->InjectImpact(CrashCar::kNose + Vector3(0.03f, 0.2f, 0), {0.3f, 0.1f, -1}, 0.7f, 6, kStep / 2);
    PlainSolver plain{*island};
    // 15 steps are 0.3 s, less than settleTime, so the island cannot fall asleep. The plain solver
    // knows neither sleep nor the damage limit and would differ once either took effect.
    for (int step = 0; step < 15; ++step) {
        ASSERT_TRUE(island->Step(params));
        plain.Substep(params);
        plain.Substep(params);
    }
    // Compared without tolerance: a change in the order of constraints or in the rounding of the
    // fast path is enough to fail here.
    EXPECT_TRUE(island->particlePositions == plain.x);
    EXPECT_TRUE(island->particleAnchors == plain.anchors);
    EXPECT_TRUE(island->constraintRestLengths == plain.rest);
}

TEST_F(DeformationIsland, ADentStaysUpToTheDamageLimitAndSpringsBackWithoutPlasticity) {
    const struct {
        float plasticRate, maximumDamage, least, most;
    } cases[] = {{0.9f, 0.75f, 0.08f, 0.4f}, {0.9f, 0.05f, 0.04f, 0.05001f}, {0, 0.75f, 0, 0.001f}};
    for (const auto& one : cases) {
        Island::SolveParams params = kSteel;
        params.plasticRate = one.plasticRate;
        params.maximumDamage = one.maximumDamage;
        const auto island = BuildPanel();
        Hit(*island);
        // Under 2.9 s the island has settled by itself and was not stopped by the 3 s timeout.
        EXPECT_LT(SecondsToSleep(*island, params), 2.9f);
        const float depth = std::abs(Shape(*island)[kMiddle].z - authored[kMiddle].z);
        EXPECT_TRUE(depth >= one.least && depth <= one.most) << depth;
    }
}

TEST_F(DeformationIsland, OneThatNeverSettlesIsPutToSleepUnlessTheTimeoutIsSuspended) {
    Island::SolveParams params = kSteel;
    // No speed counts as below zero, so even a panel that nobody hit stays awake until the
    // timeout.
    params.sleepVelocity = 0;
    const auto island = BuildPanel({.maxParticlesPerMesh = 64});
    island->Wake();
    EXPECT_NEAR(SecondsToSleep(*island, params), 3, 0.03f);
    params.suspendAwakeTimeout = true;
    island->Wake();
    EXPECT_GT(SecondsToSleep(*island, params), 10);
}

TEST_F(DeformationIsland, AParticleThatIsNoNumberStartsAgainAtItsAuthoredPosition) {
    const auto island = BuildPanel();
    // One such value would spread to the neighbours through their shared constraints, so it has to
    // be replaced before it reaches the mesh.
    island->particlePositions[kMiddle].x = NAN;
    island->Wake();
    island->Step(kSteel);
    EXPECT_EQ(Shape(*island), authored);
    EXPECT_EQ(island->maxVelocity, 0);
}

TEST_F(DeformationIsland, ARepairThatIsBegunTwiceAndUndoneLeavesTheDentAsItWas) {
    const auto island = BuildPanel();
    Hit(*island);
    SecondsToSleep(*island);
    const Island dented = *island;
    for (int twice = 0; twice < 2; ++twice) {
        // The second call finds a panel that is already partly straightened. It must keep the
        // snapshot of the first, or the undo would return to a smaller dent.
        island->BeginRepair();
        island->Step(kSteel);
    }
    EXPECT_LT(island->MaxDisplacementFromAuthored(), dented.MaxDisplacementFromAuthored());

    EXPECT_TRUE(island->RestoreRepairSnapshot());
    // The snapshot is used up by the first restore, so a second one reports false.
    EXPECT_FALSE(island->RestoreRepairSnapshot() || island->awake);
    EXPECT_TRUE(island->particlePositions == dented.particlePositions && island->particleAnchors == dented.particleAnchors);
    EXPECT_TRUE(island->constraintRestLengths == dented.constraintRestLengths);

    island->Freeze();
    EXPECT_FALSE(Hit(*island) || island->SnapToAuthored());
    island->Unfreeze();
    EXPECT_TRUE(island->SnapToAuthored());
    EXPECT_EQ(Shape(*island), authored);
}

TEST_F(DeformationIsland, RestsInADentedShapeThatItIsBuiltInOrBoundTo) {
    const auto rebound = BuildPanel();
    Points dented = authored;
    dented[kMiddle].z -= 0.2f;
    EXPECT_FALSE(rebound->RebindToLoadedState(authored, std::span(dented).first(10)));
    EXPECT_TRUE(rebound->RebindToLoadedState(authored, dented));
    for (const auto& island : {rebound, Island::Build(&visual, authored, dented, {})}) {
        island->Wake();
        SecondsToSleep(*island);
        // Exact equality holds only if anchors and rest lengths were taken from the dented shape;
        // otherwise the panel would move when woken. The authored shape is still remembered, as
        // the dent of 0.2 lies between the two limits below.
        EXPECT_EQ(Shape(*island), dented);
        EXPECT_TRUE(island->IsWithinAuthored(0.21f) && !island->IsWithinAuthored(0.19f));
    }
}

}
