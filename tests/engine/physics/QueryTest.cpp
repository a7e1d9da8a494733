/*
 * Ray, sphere, box and overlap queries are checked against distances worked out by other means: by
 * search in double precision, by hand, or by asking the same thing one by one. Helpers build
 * meshes and repeatable sets of random casts. Objects added after the PhysicsLoop become visible
 * to queries through Physics::Synchronize or a step. Besides exact hits, the tests cover filters
 * and order of results, moved parents, damaged meshes, NaN input, use from several threads, and
 * that warm queries allocate no memory.
 */
#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <cstring>
#include <random>
#include <thread>

#include "engine/core/Allocations.h"
#include "engine/math/Rotation.h"
#include "engine/physics/CapsuleCollider.h"
#include "engine/physics/MeshCollider.h"
#include "engine/physics/SphereCollider.h"
#include "engine/physics/Terrain.h"
#include "engine/physics/TerrainCollider.h"
#include "engine/render/Mesh.h"
#include "tests/engine/physics/PhysicsLoop.h"

using namespace engine;

namespace {

using Wide = glm::dvec3;

std::shared_ptr<Mesh> MakeMesh(std::vector<Vector3> corners, std::vector<std::uint32_t> indices) {
    auto mesh = std::make_shared<Mesh>();
    mesh->SetPositions(corners);
    mesh->SetTriangles(indices);
    return mesh;
}

// A wavy square of cells 0.3 m wide, with heights between -0.1 and 0.1. Corners are stored row by
// row, cells + 1 to a row.
std::shared_ptr<Mesh> Bumps(int cells) {
    std::vector<Vector3> corners;
    std::vector<std::uint32_t> indices;
    for (int z = 0; z <= cells; ++z)
        for (int x = 0; x <= cells; ++x) {
            const float px = static_cast<float>(x) * 0.3f, pz = static_cast<float>(z) * 0.3f;
            corners.emplace_back(px, 0.1f * std::sin(px * 3) * std::cos(pz * 2), pz);
        }
    for (int z = 0; z < cells; ++z)
        for (int x = 0; x < cells; ++x) {
            // Corners a and b lie on the near row, c and d behind them. Both triangles are wound
            // to face up, and cell n owns the faces 2n and 2n + 1, so a face number halved gives
            // its cell.
            const std::uint32_t a = z * (cells + 1) + x, b = a + 1, c = a + cells + 1, d = c + 1;
            indices.insert(indices.end(), {a, c, d, a, d, b});
        }
    return MakeMesh(std::move(corners), std::move(indices));
}

// Distance from a point to a solid, in double precision; below 0 inside where that is easy to say.
double Gap(const Collider& collider, Wide point) {
    const SceneObject& host = collider.Host();
    // Brings the point into the solid's own frame, so that the shapes below are centred and lie
    // along the axes. Scale is not considered.
    const Wide local = glm::conjugate(glm::dquat(host.Rotation())) * (point - Wide(host.Position()));
    if (const auto* box = dynamic_cast<const BoxCollider*>(&collider)) {
        // Negative where the point is within the box along that axis. Outside, the positive parts
        // make the distance; inside, the largest of the three is the way to the nearest face, with
        // a minus sign.
        const Wide beyond = glm::abs(local) - Wide(box->size) * 0.5;
        return glm::length(glm::max(beyond, Wide(0))) + std::min(std::max({beyond.x, beyond.y, beyond.z}), 0.0);
    }
    if (const auto* sphere = dynamic_cast<const SphereCollider*>(&collider)) return glm::length(local) - sphere->radius;
    const auto& capsule = dynamic_cast<const CapsuleCollider&>(collider);
    Wide nearest(0);
    // Half the length of the core line: the round ends take one radius each from the height. The
    // nearest point on that line then turns the capsule into a sphere.
    const double half = capsule.height / 2 - capsule.radius;
    nearest[capsule.axis] = std::clamp(local[capsule.axis], -half, half);
    return glm::length(local - nearest) - capsule.radius;
}

std::vector<SphereCast> RandomCasts(int count, float size, std::uint32_t seed) {
    // A fixed seed gives the same casts on each run, so a failure can be repeated.
    std::mt19937 random{seed};
    std::uniform_real_distribution<float> across{-size, size};
    const auto point = [&] { return Vector3{across(random), across(random), across(random)}; };
    std::vector<SphereCast> casts;
    for (int i = 0; i < count; ++i) {
        // Aims lie in a space 0.3 times as wide as that of the origins, so that many casts go
        // towards the middle. Radii run from 0, a plain ray, to 0.32, and long casts alternate
        // with short ones that may end before the solid.
        const Vector3 origin = point(), aim = point() * 0.3f;
        casts.push_back({.origin = origin,
                         .direction = glm::normalize(aim - origin),
                         .radius = 0.04f * static_cast<float>(i % 9),
                         .length = i % 2 ? 0.8f : 6.0f});
    }
    return casts;
}

}

TEST(Queries, CastsAgainstSolidsAreExact) {
    PhysicsLoop loop;
    const Quaternion turned = FromEuler({20, 50, 70});
    BoxCollider& box = AddBox("Box", {}, {1, 0.5f, 2}, turned);
    std::vector<Collider*> solids{&box};
    auto& sphere = World::Create("Sphere").Add<SphereCollider>();
    sphere.radius = 0.7f;
    solids.push_back(&sphere);
    auto& capsule = World::Create("Capsule").Add<CapsuleCollider>();
    capsule.axis = 2;
    capsule.Host().SetRotation(turned);
    solids.push_back(&capsule);

    for (Collider* solid : solids) {
        // One solid at a time: a hit on a neighbour would be mistaken for a wrong distance.
        for (Collider* other : solids) other->SetEnabled(other == solid);
        Physics::Synchronize();
        int hits = 0;
        for (const SphereCast& cast : RandomCasts(6000, 2.5f, 3)) {
            // The room left between the moving sphere and the solid after t metres; it is 0 at the
            // touch and negative beyond.
            const auto gap = [&](double t) { return Gap(*solid, Wide(cast.origin) + Wide(cast.direction) * t) - cast.radius; };
            if (gap(0) < 1e-4) continue;  // starts inside
            // The gap is convex on the way.
            double low = 0, high = cast.length;
            // Finds the closest approach. Each round drops the third that cannot hold the lowest
            // point, so 100 rounds shrink even 6 m to less than a double can tell apart.
            for (int k = 0; k < 100; ++k) {
                const double a = low + (high - low) / 3, b = high - (high - low) / 3;
                if (gap(a) < gap(b)) high = b;
                else low = a;
            }
            std::array<Hit, 4> found;
            const int count = Physics::SphereCastAll(cast, found);
            // So near to a bare touch, rounding alone decides between hit and miss, and either
            // answer is right.
            if (std::abs(gap(low)) < 1e-5) continue;  // only just brushes it
            ASSERT_EQ(count, gap(low) < 0 ? 1 : 0) << solid->Host().name;
            if (count == 0) continue;
            double free = 0, touching = low;
            // The first touch lies between the start, which is free, and the closest approach,
            // which overlaps. Halving 60 times closes in on it: the middle becomes the new free
            // end if there is room left, else the new touching end.
            for (int k = 0; k < 60; ++k) (gap((free + touching) / 2) > 0 ? free : touching) = (free + touching) / 2;
            ASSERT_NEAR(found[0].distance, touching, 1e-4) << solid->Host().name;
            EXPECT_NEAR(Gap(*solid, found[0].point), 0, 1e-4);
            ++hits;
        }
        // Guards against a test that skips nearly all of its casts and so proves nothing.
        EXPECT_GT(hits, 500);
    }
}

TEST(Queries, BatchAndThreadsGiveTheSameBits) {
    PhysicsLoop loop;
    auto& ground = World::Create("Ground").Add<MeshCollider>();
    ground.mesh = Bumps(40);
    ground.Host().SetPosition({-7.5f, -1.5f, 3.5f});
    ground.Host().SetRotation(FromEuler({-10, 70, 5}));
    for (int i = 0; i < 60; ++i)
        AddBox("Box", {static_cast<float>(i % 8) - 4, 0.3f * static_cast<float>(i % 5), static_cast<float>(i) / 8 - 4}, Vector3(0.5f));
    auto& stone = World::Create("Stone").Add<MeshCollider>();
    stone.mesh = Bumps(3);
    stone.convex = true;
    Physics::Synchronize();

    std::vector<SphereCast> casts;
    for (const SphereCast& fan : RandomCasts(400, 4, 5))  // like wheels: seven spheres side by side
        for (int i = 0; i < 7; ++i) {
            // Neighbours 0.1 m apart overlap in the space they sweep, which gives the batch work
            // that it could share among them.
            casts.push_back(fan);
            casts.back().origin.x += 0.1f * static_cast<float>(i);
        }
    std::vector<Hit> alone(casts.size()), batch(casts.size());
    // One cast and room for one hit, so the nearest hit is what stays.
    for (std::size_t i = 0; i < casts.size(); ++i) Physics::SphereCastAll(casts[i], {&alone[i], 1});  // shares nothing
    Physics::SphereCastBatch(casts, batch);
    // Compares raw bytes, so the smallest difference in a distance counts, and so would padding
    // inside Hit.
    EXPECT_EQ(std::memcmp(alone.data(), batch.data(), batch.size() * sizeof(Hit)), 0);

    std::array<std::vector<Hit>, 8> results;
    std::vector<std::jthread> threads;
    for (auto& result : results)
        threads.emplace_back([&] {
            // Each thread writes to a vector of its own; what the threads share is the list of
            // casts and the physics world, and both are just read from here on.
            result.resize(casts.size());
            for (int k = 0; k < 20; ++k) Physics::SphereCastBatch(casts, result);
        });
    // Destroying a jthread waits for it to end, so the results are complete before they are read.
    threads.clear();
    for (const auto& result : results) EXPECT_EQ(std::memcmp(result.data(), batch.data(), batch.size() * sizeof(Hit)), 0);
}

TEST(Queries, WheelBesideAWallFindsTheRoad) {
    PhysicsLoop loop;
    auto& road = World::Create("Road").Add<MeshCollider>();
    // A road with a wall along its right side, in one mesh.
    road.mesh = MakeMesh({{-5, 0, -9}, {-5, 0, 9}, {1, 0, 9}, {1, 0, -9}, {1, 2, 9}, {1, 2, -9}}, {0, 1, 2, 0, 2, 3, 3, 2, 4, 3, 4, 5});
    Physics::Synchronize();

    // The first sphere is 0.25 m from the wall with a radius of 0.3, so it is 0.05 m inside the
    // wall from the start. That must not hide the road below, which it meets after 0.6 - 0.3 = 0.3
    // m.
    std::array<SphereCast, 2> casts{SphereCast{.origin = {0.75f, 0.6f, 0}, .direction = -kUp, .radius = 0.3f, .length = 1},
                                    SphereCast{.origin = {0, 0.1f, 0}, .direction = -kUp, .radius = 0.3f, .length = 1}};
    std::array<Hit, 2> hits;
    Physics::SphereCastBatch(casts, hits);
    EXPECT_NEAR(hits[0].distance, 0.3f, 1e-5f);
    EXPECT_TRUE(NearlyEqual(hits[0].normal, kUp));
    // Faces 0 and 1 are the road, 2 and 3 the wall.
    EXPECT_LT(hits[0].face, 2);
    EXPECT_EQ(hits[1].distance, 0);  // it starts in the road
    EXPECT_TRUE(hits[1] && NearlyEqual(hits[1].normal, kUp));
}

TEST(Queries, FollowTheirRules) {
    PhysicsLoop loop;
    AddBox("Near", {0, 0, 2}, Vector3(1));
    AddBox("Far", {0, 0, 5}, Vector3(1)).Host().layer = 4;
    // Nearest of the three on the ray, yet absent from the results below, because it is a trigger.
    AddBox("Gate", {0, 0, 1}, Vector3(0.5f)).trigger = true;
    Physics::Synchronize();
    const Ray ray{{0, 0, 0}, kForward};
    const auto names = [](std::span<const Hit> hits, int count) {
        std::string text;
        for (const Hit& hit : hits.first(count)) text += hit.collider->Host().name + " ";
        return text;
    };
    std::array<Hit, 8> hits;
    EXPECT_EQ(names(hits, Physics::RayCastAll(ray, 10, kAllLayers, hits)), "Near Far ");
    EXPECT_EQ(names(hits, Physics::RayCastAll(ray, 10, 1 << 4, hits)), "Far ");
    EXPECT_EQ(names(hits, Physics::RayCastAll(ray, 10, 0, hits)), "");
    // With room for a single hit, the nearest is kept.
    EXPECT_EQ(names(hits, Physics::RayCastAll(ray, 10, kAllLayers, std::span(hits).first(1))), "Near ");
    // The face is at z = 1.5. A ray that goes in by half a millimetre still counts as free, one
    // that goes in by 2 mm does not.
    EXPECT_FALSE(Physics::RayCast(ray, 1.5005f, kAllLayers, hits[0]));  // a sight line to the surface is free
    EXPECT_TRUE(Physics::RayCast(ray, 1.502f, kAllLayers, hits[0]));
    EXPECT_FALSE(Physics::RayCast({{0, 0, 2}, kForward}, 1, kAllLayers, hits[0]));  // from inside

    const int count = Physics::BoxCastAll(
        {.center = {0.9f, 0, 0}, .half = Vector3(0.5f), .rotation = FromEuler({0, 45, 0}), .direction = kForward, .length = 10}, hits);
    EXPECT_EQ(names(hits, count), "Near Far ");
    // Turned by 45 degrees the box has its front edge sqrt(0.5) = 0.707 ahead of its middle, and
    // the front falls back by as much as one goes sideways. The side of Near is 0.4 from the
    // middle, so the reach there is 0.307, and 1.5 - 0.307 = 1.193 remains.
    EXPECT_NEAR(hits[0].distance, 2 - 0.5f - (std::sqrt(0.5f) - 0.4f), 1e-4f);
    EXPECT_LT(glm::dot(hits[0].normal, kForward), 0);

    std::array<Collider*, 8> found;
    // The sphere's middle is 1 m from both boxes, so 1.01 meets the two and 0.9 meets neither.
    // Unlike a ray, an overlap also finds a box it lies wholly inside.
    EXPECT_EQ(Physics::OverlapSphere({0, 0, 3.5f}, 1.01f, kAllLayers, found), 2);
    EXPECT_EQ(found[0]->Host().name, "Near");
    EXPECT_EQ(Physics::OverlapSphere({0, 0, 3.5f}, 0.9f, kAllLayers, found), 0);
    EXPECT_EQ(Physics::OverlapSphere({0, 0, 2}, 0.1f, kAllLayers, found), 1);
}

TEST(Queries, FindWhatStandsStillWhereItWasPutLast) {
    PhysicsLoop loop;
    BoxCollider& box = AddBox("Box", {}, Vector3(1));
    SceneObject &shelf = World::Create("Shelf"), &house = World::Create("House");
    // Height of the topmost surface above the origin after one more frame, or -1 if the ray meets
    // nothing.
    const auto top = [&] {  // as the next frame sees it
        loop.Steps(1);
        Hit hit;
        return Physics::RayCast({{0, 50, 0}, -kUp}, 100, kAllLayers, hit) ? hit.point.y : -1;
    };
    loop.Steps(3);
    EXPECT_NEAR(top(), 0.5f, 1e-4f);
    box.Host().SetParent(&shelf);
    shelf.SetPosition({0, 2, 0});
    EXPECT_NEAR(top(), 2.5f, 1e-4f);
    shelf.SetParent(&house);
    // Steps in between let the box come to rest again, so that the next move is made on something
    // that has stood still, and by a parent two levels up.
    loop.Steps(3);
    house.SetPosition({0, 5, 0});
    // House 5, shelf 2 and half the box 0.5 add up to 7.5. With a height of 3 the last part
    // becomes 1.5.
    EXPECT_NEAR(top(), 7.5f, 1e-4f);
    box.size.y = 3;
    EXPECT_NEAR(top(), 8.5f, 1e-4f);
    // With no step to carry the change over, the frame itself must bring the moved box to the
    // queries: 1 + 2 + 1.5 = 4.5.
    Time::scale = 0;  // frames without a step
    house.SetPosition({0, 1, 0});
    EXPECT_NEAR(top(), 4.5f, 1e-4f);
}

TEST(Queries, TellTheJointsOfARailFromItsEdges) {
    PhysicsLoop loop;
    // The two pieces share the stretch from z = 1.95 to 2.05, so the front end of the second lies
    // within the first and nothing can really strike it there.
    BoxCollider& first = AddBox("First", {0, 0.4f, 0}, {0.2f, 0.8f, 4.1f});
    BoxCollider& second = AddBox("Second", {0, 0.4f, 4}, {0.2f, 0.8f, 4.1f});
    Physics::Synchronize();
    const auto buried = [](BoxCollider& box, Vector3 point, Vector3 normal) {
        Hit hit;
        hit.collider = &box;
        hit.point = point;
        hit.normal = glm::normalize(normal);
        return Physics::Buried(hit);
    };
    EXPECT_TRUE(buried(second, {0.05f, 0.4f, 1.95f}, {0, 0, -1}));
    // At the edge of that hidden end a normal may lean to the side by up to 45 degrees and still
    // belongs to the joint. A normal that points almost wholly sideways belongs to the open side.
    for (const float lean : {0.3f, 0.6f, 1.0f}) EXPECT_TRUE(buried(second, {0.1f, 0.4f, 1.95f}, {lean, 0, -1})) << lean;
    EXPECT_FALSE(buried(second, {0.1f, 0.4f, 1.95f}, {1, 0, -0.05f}));  // the side
    EXPECT_FALSE(buried(second, {0.1f, 0.8f, 1.95f}, {1, 1, 0}));
    EXPECT_FALSE(buried(first, {0.1f, 0.4f, -2.05f}, {0.6f, 0, -1}));  // where the rail begins
}

TEST(Queries, TerrainIsGround) {
    PhysicsLoop loop;
    auto data = std::make_shared<TerrainData>();
    data->size = {20, 0, 20};
    data->heightsAcross = data->heightsAlong = 3;
    // Three rows along z, 10 m apart, rising by 1 each. At z = 5 that makes 0.5, although size.y
    // is 0, so heights are taken as they are and not scaled by it.
    data->heights = {0, 0, 0, 1, 1, 1, 2, 2, 2};
    SceneObject& object = World::Create("Terrain");
    object.Add<Terrain>().data = data;
    object.Add<TerrainCollider>();
    RigidBody& crate = AddBody("Crate", {5, 3, 10}, Vector3(1), 20);
    loop.Steps(100);
    Hit hit;
    ASSERT_TRUE(Physics::RayCast({{12, 5, 5}, -kUp}, 9, kAllLayers, hit));
    EXPECT_NEAR(hit.point.y, 0.5f, 1e-5f);
    EXPECT_GT(crate.Position().y, 1);
}

TEST(Queries, FindWhatIsLeftOfABrokenMesh) {
    PhysicsLoop loop;
    constexpr int kSide = 9;
    const auto bumps = Bumps(kSide);
    std::vector<Vector3> corners(bumps->Positions().begin(), bumps->Positions().end());
    // Spoils the whole first row of ten corners and eight of the second. The cells beyond are
    // untouched and must still be found and carry the crate.
    for (int i = 0; i < 2 * kSide; ++i) corners[i] = Vector3(i % 2 ? NAN : INFINITY);
    bumps->SetPositions(corners);
    auto& ground = World::Create("Ground").Add<MeshCollider>();
    ground.mesh = bumps;
    RigidBody& crate = AddBody("Crate", {1.5f, 1, 1.8f}, Vector3(0.3f), 20);
    loop.Steps(50);
    Hit hit;
    ASSERT_TRUE(Physics::RayCast({{2.6f, 5, 2.5f}, -kUp}, 9, kAllLayers, hit));
    // The ray comes down at x = 2.6 and z = 2.5, in column 8 of row 8. The face number must still
    // count the broken triangles before it, or callers would look up the wrong one.
    EXPECT_EQ(hit.face / 2, 8 * kSide + 8);
    EXPECT_GT(crate.Position().y, -0.1f);
}

TEST(Queries, AllocateNothingOnceWarm) {
    PhysicsLoop loop;
    AddBox("Ground", {0, -0.5f, 0}, {100, 1, 100});
    RigidBody& crate = AddBody("Crate", {0, 0.5f, 0}, Vector3(1), 20);
    loop.Steps(10);
    const auto casts = RandomCasts(2000, 3, 7);
    std::vector<Hit> hits(casts.size());
    std::array<Collider*, 8> found;
    // This first call may grow whatever buffers the batch needs; counting starts after it.
    Physics::SphereCastBatch(casts, hits);
    const std::int64_t before = Allocations::ThisThread();
    Physics::SphereCastBatch(casts, hits);
    for (const SphereCast& cast : casts) {
        Physics::OverlapSphere(cast.origin, cast.radius, kAllLayers, found);
        Physics::BoxCastAll({.center = cast.origin, .half = Vector3(0.1f), .direction = cast.direction, .length = 1}, hits);
        // Moving the crate between queries makes the next one take in a new pose, which must cost
        // no memory either.
        crate.SetPosition({0, 0.5f, cast.radius});
    }
    EXPECT_EQ(Allocations::ThisThread() - before, 0);
}

TEST(Queries, CastsPassThroughTheIgnoredBody) {
    PhysicsLoop loop;
    AddBox("Ground", {0, -0.5f, 0}, {100, 1, 100});
    const RigidBody& crate = AddBody("Crate", {0, 0.5f, 0}, Vector3(1), 20);
    Physics::Synchronize();
    std::array<Hit, 2> hits;
    const SphereCast sphere{.origin = {0, 3, 0}, .direction = -kUp, .radius = 0.1f, .length = 5, .ignored = &crate};
    Physics::SphereCastBatch({&sphere, 1}, hits);
    EXPECT_NEAR(hits[0].distance, 2.9f, 1e-5f);
    EXPECT_EQ(Physics::BoxCastAll({.center = {0, 3, 0}, .half = Vector3(0.1f), .direction = -kUp, .length = 5, .ignored = &crate}, hits),
              1);
    // No direction or length: the box just stands there, its underside at 0.95 and so 5 cm inside
    // the crate, well above the ground.
    const BoxCast onCrate{.center = {0, 1.05f, 0}, .half = Vector3(0.1f)};
    std::vector<BoxCast> boxes(10, onCrate);
    // Boxes 1 and 8 ignore the crate and box 2 is lifted clear of it, so a wrong mix-up between
    // neighbours would show in the pattern of ten answers.
    boxes[1].ignored = boxes[8].ignored = &crate;
    boxes[2].center.y += 1;
    std::array<bool, 10> touching;
    Physics::BoxesTouch(boxes, touching);
    EXPECT_EQ(touching, (std::array{true, false, false, true, true, true, true, true, false, true}));
}

TEST(Queries, FindNothingWithValuesThatAreNoNumbers) {
    PhysicsLoop loop;
    auto& mesh = World::Create("Ground").Add<MeshCollider>();
    mesh.mesh = MakeMesh({{-9, 0, -9}, {0, 0, 9}, {9, 0, -9}}, {0, 1, 2});
    AddBox("Block", {0, 0.5f, 0}, Vector3(1));
    loop.Steps(1);

    const float nan = std::nanf("");
    // Its underside is at 0.9, already within the block that reaches up to 1, so it is sure to
    // report a hit.
    const SphereCast sound{.origin = {0, 1.2f, 0}, .direction = -kUp, .radius = 0.3f, .length = 0.2f};
    for (const SphereCast& cast :
         {SphereCast{Vector3(nan), -kUp, 0.3f, 0.2f}, {sound.origin, Vector3(nan), 0.3f, 0.2f}, {sound.origin, -kUp, 0.3f, nan}}) {
        std::array<Hit, 2> hits;
        // The good cast shares a batch with the bad one: NaN must neither find something nor spoil
        // its neighbour.
        Physics::SphereCastBatch(std::array{sound, cast}, hits);
        EXPECT_TRUE(hits[0]);
        EXPECT_FALSE(hits[1]);
        // Fifty times 0.2 is 10 m, enough to reach the ground, so a miss is due to the NaN and not
        // to a short ray. Where the length itself is NaN, it stays so.
        EXPECT_FALSE(Physics::RayCast({cast.origin, cast.direction}, 50 * cast.length, kAllLayers, hits[0]));
        EXPECT_FALSE(mesh.RayCast({cast.origin, cast.direction}, 50 * cast.length, hits[0]));
        EXPECT_EQ(Physics::SphereCastAll(cast, hits), 0);
        EXPECT_EQ(
            Physics::BoxCastAll({.center = cast.origin, .half = Vector3(1), .direction = cast.direction, .length = cast.length}, hits), 0);
    }
}
