/*
 * Builds the stone of a quarry: a closed wall of layers with pines on its rim, and single rocks.
 * What is seen goes into the caller's batch, while what is hit becomes mesh colliders under the
 * scene, made from the same corners. The wall repeats one profile at each place of the outline,
 * with some disorder, and joins neighbouring profiles by bands. Rocks prepares its shapes once and
 * then hands them out in turn. Dice with fixed seeds supply the disorder.
 */
#include "content/scenery/Quarry.h"

#include <array>
#include <numeric>

#include "content/scenery/StaticBatch.h"
#include "content/settings/Grounds.h"
#include "content/sound/Signal.h"
#include "engine/core/SceneObject.h"
#include "engine/math/Noise.h"
#include "engine/math/Rotation.h"
#include "engine/physics/MeshCollider.h"
#include "engine/render/Mesh.h"

using namespace engine;
using content::Dice;

namespace {

// Every three positions are one triangle that shares no corner with others, so the indices simply
// count up.
std::shared_ptr<Mesh> MeshOf(const std::vector<Vector3>& triangles) {
    std::vector<std::uint32_t> corners(triangles.size());
    std::iota(corners.begin(), corners.end(), 0u);
    auto mesh = std::make_shared<Mesh>();
    mesh->SetPositions(triangles);
    mesh->SetTriangles(corners);
    mesh->RecalculateBounds();
    return mesh;
}

MeshCollider& AddStone(SceneObject& object, std::shared_ptr<Mesh> mesh) {
    auto& collider = object.Add<MeshCollider>();
    collider.mesh = std::move(mesh);
    collider.material = content::MaterialOf(content::Ground::Rock);
    return collider;
}

// Three uneven rings under a flat top.
std::vector<Vector3> MakeRockShape(Dice& dice) {
    constexpr int kSides = 7;
    constexpr Vector2 kRings[]{{0.2f, 1}, {0.41f, 0.68f}, {0.53f, -0.1f}};  // radius, height
    Vector3 corners[std::size(kRings)][kSides];
    for (int side = 0; side < kSides; ++side) {
        // A side strays by at most a quarter of its 51 degrees, so neighbours stay at least half a
        // side apart and cannot swap places.
        const Vector3 way = TurnAbout(kUp, (static_cast<float>(side) + dice.Between(-0.25f, 0.25f)) * 360 / kSides) * kForward;
        // All rings of a side share one direction and one reach, which keeps its flank in an
        // upright plane. Only the middle ring also varies in height, so the top stays flat.
        const float reach = dice.Spread(0.12f);
        for (std::size_t ring = 0; ring < std::size(kRings); ++ring)
            corners[ring][side] = way * kRings[ring].x * reach + kUp * kRings[ring].y * (ring == 1 ? dice.Spread(0.12f) : 1);
    }
    std::vector<Vector3> triangles;
    for (int side = 0; side < kSides; ++side) {
        const int next = (side + 1) % kSides;
        // The top is a fan round kUp, the middle of the first ring. No triangles close the
        // underside, which lies below the ground.
        triangles.insert(triangles.end(), {kUp, corners[0][side], corners[0][next]});
        for (std::size_t ring = 1; ring < std::size(kRings); ++ring) {
            const Vector3 *upper = corners[ring - 1], *lower = corners[ring];
            triangles.insert(triangles.end(), {upper[side], lower[side], lower[next], upper[side], lower[next], upper[next]});
        }
    }
    return triangles;
}

void AddPine(content::StaticBatch& batch, Vector3 ground, float height) {
    // Pairs of radius and height, for a tree of height 1. The trunk begins below the ground, so
    // that no gap shows under it on a slope.
    constexpr Vector2 kTrunk[]{{0.03f, 0.3f}, {0.04f, -0.2f}};
    constexpr Vector2 kCrown[]{{0, 1}, {0.14f, 0.68f}, {0.08f, 0.68f}, {0.21f, 0.42f}, {0.13f, 0.42f}, {0.28f, 0.16f}, {0, 0.18f}};
    constexpr Color kBark = With(content::Pattern::Bark, {0.30f, 0.22f, 0.15f}),
                    kTips = With(content::Pattern::Needles, {0.20f, 0.36f, 0.20f}),
                    kShade = With(content::Pattern::Needles, {0.11f, 0.23f, 0.14f});
    batch.StandAt(ground, {}, height);
    batch.Round(kTrunk, 5, kBark, kBark);
    batch.Round(kCrown, 8, kTips, kShade, 0.3f);
}

}

void content::AddQuarryWalls(SceneObject& scene, StaticBatch& batch, const std::vector<WallFoot>& outline) {
    constexpr Color kRust{0.66f, 0.42f, 0.27f, 1}, kOchre{0.78f, 0.60f, 0.38f, 1}, kCream{0.84f, 0.74f, 0.57f, 1},
        kScree{0.66f, 0.59f, 0.48f, 1}, kTurf = With(Pattern::Clipped, {0.36f, 0.45f, 0.22f});
    // Each entry gives its colour to the band that leads up to it from the entry before. Steep
    // bands are walls; flat ones, such as that from 1.0 m out and 3.8 m up to 4.0 m out and 4.0 m
    // up, are benches.
    constexpr struct {
        float out, up;  // m from the foot
        Color below;
    } kLayers[]{{0, -0.2f, kRust},     {0.4f, 1.5f, kRust},   {0.6f, 2.3f, kCream}, {1.0f, 3.8f, kOchre}, {4.0f, 4.0f, kScree},
                {4.5f, 5.6f, kOchre},  {4.7f, 6.3f, kRust},   {5.2f, 7.8f, kCream}, {8.0f, 8.1f, kScree}, {8.6f, 9.8f, kRust},
                {9.1f, 11.2f, kOchre}, {13.0f, 11.8f, kTurf}, {28, -0.2f, kTurf}};
    constexpr std::size_t kRim = std::size(kLayers) - 2;
    Dice dice(1);
    std::vector<std::array<Vector3, std::size(kLayers)>> corners(outline.size());
    for (std::size_t i = 0; i < outline.size(); ++i) {
        const WallFoot& foot = outline[i];
        // The buttress shifts a whole profile outwards, while the swell stretches its heights: at
        // 1.25, the rim at 11.8 m rises to 14.75 m.
        const float buttress = dice.Between(0, 0.9f), swell = Mix(0.7f, 1.25f, Noise(foot.place.x * 0.05f + 9, foot.place.z * 0.04f + 9));
        for (std::size_t layer = 0; layer < std::size(kLayers); ++layer)
            corners[i][layer] = foot.place + foot.outward * (kLayers[layer].out + buttress + dice.Between(-0.3f, 0.3f)) +
                                kUp * (kLayers[layer].up * swell + dice.Between(-0.15f, 0.15f));
    }

    // A layer is smooth along the wall, with an edge above and below.
    const auto cornersFrom = [&](std::size_t i) -> const auto& { return corners[i % corners.size()]; };
    // The layer must be 1 or more, as the normal is that of the band between it and the one
    // before.
    const auto normal = [&](std::size_t i, std::size_t layer) {
        const Vector3 low = cornersFrom(i)[layer - 1];
        return glm::normalize(glm::cross(cornersFrom(i)[layer] - low, cornersFrom(i + 1)[layer] - low));
    };
    std::vector<Vector3> solid;
    batch.StandAt({});
    for (std::size_t i = 0; i < corners.size(); ++i) {
        const auto &here = corners[i], &next = cornersFrom(i + 1);
        for (std::size_t layer = 1; layer < std::size(kLayers); ++layer) {
            // Each end takes the mean of the normals on both sides of it, so that adjoining pieces
            // agree there. The size is added before 1 is taken off, as i is unsigned and would
            // wrap round at 0.
            const Vector3 middle = normal(i, layer), begin = glm::normalize(normal(i + corners.size() - 1, layer) + middle),
                          end = glm::normalize(middle + normal(i + 1, layer));
            batch.Flat(std::array{here[layer - 1], here[layer], next[layer], next[layer - 1]}, kLayers[layer].below, {},
                       std::array{begin, begin, end, end});
            // The four corners of the drawn piece again, as two triangles.
            solid.insert(solid.end(), {here[layer - 1], here[layer], next[layer], here[layer - 1], next[layer], next[layer - 1]});
        }
    }
    AddStone(scene.AddChild("Quarry Walls"), MeshOf(solid));
    // Numbers up to 3 leave the place empty, so the trees that do grow are between 3 and 8 m high.
    for (const auto& profile : corners)
        if (const float height = dice.Between(-3, 8); height > 3) AddPine(batch, profile[kRim], height);
}

// The batch is kept by reference and must outlive the rocks. Shapes and hulls are filled together,
// so that one index serves both.
content::Rocks::Rocks(SceneObject& scene, StaticBatch& batch) : root(scene.AddChild("Rocks")), batch(batch) {
    constexpr int kShapes = 7;
    Dice dice(2);
    for (int i = 0; i < kShapes; ++i) hulls.push_back(MeshOf(shapes.emplace_back(MakeRockShape(dice))));
}

void content::Rocks::Add(Vector3 ground, Vector3 size, float heading, Color color) {
    // Shapes are taken in turn: the eighth rock has that of the first again.
    const std::size_t kind = count++ % shapes.size();
    SceneObject& rock = root.AddChild("Rock");
    rock.SetPosition(ground);
    rock.SetRotation(TurnAbout(kUp, heading));
    // This scales the collider only. The drawn corners are multiplied by the size below, as the
    // batch is told just place and rotation.
    rock.SetLocalScale(size);
    AddStone(rock, hulls[kind]).convex = true;

    // The count has already been raised, so the first rock has seed 1. A rock's shades thus depend
    // on how many were added before it.
    Dice dice(count);
    const Color own = Shaded(color, dice.Spread(0.1f));
    const std::vector<Vector3>& corners = shapes[kind];
    batch.StandAt(ground, rock.Rotation());
    for (std::size_t i = 0; i < corners.size(); i += 3)
        batch.Flat(std::array{corners[i] * size, corners[i + 1] * size, corners[i + 2] * size}, Shaded(own, dice.Spread(0.03f)));
}
