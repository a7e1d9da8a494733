// Trees, and the hedge at the end of the world.
#include <algorithm>
#include <array>
#include <random>

#include "content/scenery/Land.h"
#include "content/scenery/Scenery.h"
#include "content/scenery/StaticBatch.h"
#include "content/settings/Grounds.h"
#include "engine/core/SceneObject.h"
#include "engine/math/Noise.h"
#include "engine/math/Rotation.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/CapsuleCollider.h"

using engine::Color;
using engine::Mix;
using engine::Vector2;
using engine::Vector3;

namespace {

using content::Pattern;

constexpr Color Leaves(float red, float green, float blue) { return With(Pattern::Leaves, {red, green, blue}); }
constexpr Color Needles(float red, float green, float blue) { return With(Pattern::Needles, {red, green, blue}); }
constexpr Color kBark = With(Pattern::Bark, {0.36f, 0.29f, 0.23f});

// Each plant is built in three batches, which are swapped by distance, so its shapes must agree in
// outline. A near fir is 9.55 m high, the others 9.4 m.
enum class Seen { Near, Far, Distant };
constexpr float kFarFrom = 63, kDistantFrom = 280;  // m from a piece of the woods; at last a trunk is thinner than a pixel

// Where a plant stands, and what sets it apart from others
struct Spot {
    Vector3 place;
    float heading = 0, scale = 1;  // degrees
    float tone = 0;                // 0..1

    // Must come before the plant's shapes, which the batch places in the frame set here. The
    // offset is in the plant's own measure: it is turned and scaled along with it.
    void Stand(content::StaticBatch& batch, Vector3 offset = {}) const {
        const engine::Quaternion turn = engine::TurnAbout(engine::kUp, heading);
        batch.StandAt(place + turn * offset * scale, turn, scale);
    }
};

void AddBroadleaf(content::StaticBatch& batch, const Spot& spot, Seen seen) {
    // Pairs of radius and height, from the top down. The trunk begins 0.5 m below the ground, so
    // that it leaves no gap on a slope.
    constexpr Vector2 trunk[]{{0.04f, 5.2f}, {0.3f, -0.5f}};
    constexpr Vector2 crown[]{{0, 1.9f}, {1.3f, 1.4f}, {2, 0.2f}, {1.5f, -1}, {0, -1.5f}};
    constexpr Vector2 wholeCrown[]{{0, 7.3f}, {2.1f, 6.2f}, {3.1f, 3.9f}, {0, 2.1f}};
    const Color top = Mix(Leaves(0.38f, 0.50f, 0.20f), Leaves(0.52f, 0.52f, 0.22f), spot.tone), bottom = Leaves(0.20f, 0.30f, 0.12f);
    spot.Stand(batch);
    if (seen != Seen::Distant) batch.Round(trunk, seen == Seen::Far ? 3 : 6, kBark, kBark);
    if (seen != Seen::Near) return batch.Round(wholeCrown, seen == Seen::Far ? 5 : 4, top, bottom);
    // Four clumps of leaves, each with a frame of its own. The highest reaches 5.5 + 1.9 = 7.4 m,
    // close to the 7.3 m of the single crown that replaces them far away.
    for (const Vector3& offset :
         {Vector3(0.1f, 5.5f, 0), Vector3(1.4f, 3.9f, 0.7f), Vector3(-1.3f, 4.1f, 0.5f), Vector3(-0.1f, 3.5f, -1.3f)}) {
        spot.Stand(batch, offset);
        batch.Round(crown, 7, top, bottom, 0.5f);
    }
}

void AddFir(content::StaticBatch& batch, const Spot& spot, Seen seen) {
    constexpr Vector2 trunk[]{{0.03f, 7.5f}, {0.24f, -0.5f}};
    constexpr Vector2 whole[]{{0, 9.4f}, {2.1f, 1.3f}, {0, 1.5f}};
    // No trunk is drawn with this one, so the cone reaches lower, to 0.6 m.
    constexpr Vector2 distant[]{{0, 9.4f}, {2.2f, 0.6f}};
    const Color top = Mix(Needles(0.25f, 0.38f, 0.20f), Needles(0.20f, 0.34f, 0.23f), spot.tone), bottom = Needles(0.13f, 0.23f, 0.14f);
    spot.Stand(batch);
    if (seen == Seen::Distant) return batch.Round(distant, 5, top, Mix(top, bottom, 0.5f));
    batch.Round(trunk, seen == Seen::Far ? 3 : 5, kBark, kBark);
    if (seen == Seen::Far) return batch.Round(whole, 5, top, bottom);
    for (int i = 0; i < 4; ++i) {
        // Skirts one above the other, each 1.75 m higher and 0.42 m narrower: the lowest begins at
        // 1.2 m with a radius of 2.1 m, the fourth at 6.45 m with 0.84 m. Being 3.1 m high, they
        // overlap.
        const float low = 1.2f + 1.75f * static_cast<float>(i), width = 2.1f - 0.42f * static_cast<float>(i);
        const Vector2 skirt[]{{0, low + 3.1f}, {0.55f * width, low + 1.2f}, {width, low}, {0, low + 0.35f}};
        batch.Round(skirt, 7, top, bottom, 0.5f);
    }
}

void AddBush(content::StaticBatch& batch, const Spot& spot, Seen seen) {
    constexpr Vector2 leaves[]{{0, 1.5f}, {0.8f, 1.3f}, {1.2f, 0.7f}, {1, -0.2f}};
    const Color top = Mix(Leaves(0.36f, 0.46f, 0.20f), Leaves(0.48f, 0.48f, 0.24f), spot.tone);
    const Color bottom = Leaves(0.15f, 0.23f, 0.10f);
    spot.Stand(batch);
    if (seen == Seen::Distant) return batch.Round(std::array{leaves[0], leaves[2], leaves[3]}, 4, top, bottom);
    batch.Round(leaves, seen == Seen::Near ? 7 : 4, top, bottom, 0.8f);
}

// The batches hold looks only; this is what a car hits. Its size is fixed, whatever the tree's
// scale, and part of it lies in the ground.
void AddTrunk(engine::SceneObject& parent, Vector3 ground) {
    auto& trunk = parent.AddChild("Trunk").Add<engine::CapsuleCollider>();
    trunk.Host().SetPosition(ground + engine::kUp);
    trunk.radius = 0.25f;
    trunk.height = 3;
    trunk.material = content::HullMaterial();
}

// Nobody gets past it: what looks like a hedge is a high wall.
void AddBorder(engine::SceneObject& woods, content::StaticBatch& batch, const content::Land& land) {
    constexpr float kSegment = 5, kInside = 3, kHeight = 1.9f, kWidth = 1.5f, kWall = 40;  // m
    constexpr Color kTop = With(Pattern::Clipped, {0.40f, 0.53f, 0.21f}), kSide = With(Pattern::Clipped, {0.24f, 0.36f, 0.14f});
    const Vector2 half = land.Size() / 2.0f - kInside;
    for (int side = 0; side < 4; ++side) {
        // Sides 0 to 3 look out to +z, +x, -z and -x. Opposite sides share `along`, so only `out`
        // tells them apart.
        const Vector3 along = side % 2 ? engine::kForward : engine::kRight, out = (side < 2 ? 1.0f : -1.0f) * Vector3(along.z, 0, along.x);
        const float reach = side % 2 ? half.y : half.x, away = side % 2 ? half.x : half.y;

        auto& wall = woods.AddChild("Border").Add<engine::BoxCollider>();
        // The wall's inner face lies on that of the hedge and its 40 m go outward. With half the
        // land 100 m, the hedge runs at 97 m, the face at 96.25 m and the centre at 116.25 m.
        wall.Host().SetPosition(out * (away - kWidth / 2 + kWall / 2));
        // Lengthened by kWall at both ends, so that neighbours overlap and leave no gap at the
        // corners.
        wall.size = 2 * (reach + kWall) * along + kWall * glm::abs(out) + 2 * kWall * engine::kUp;
        wall.material = content::HullMaterial();

        const auto foot = [&](float at) {
            const Vector3 place = out * away + along * at;
            return place + engine::kUp * (land.Height({place.x, place.z}) - 0.2f);
        };
        const Vector3 wide = out * kWidth / 2.0f, high = engine::kUp * kHeight;
        for (float at = -reach; at < reach; at += kSegment) {
            const Vector3 from = foot(at), way = foot(std::min(at + kSegment, reach)) - from;
            batch.StandAt(from);
            // Seen from inside only.
            const bool turned = glm::dot(glm::cross(way, high), out) > 0;
            // Swaps the ends where needed, so that the faces are wound towards the middle; without
            // it two of the four sides would show their backs.
            const Vector3 begin = turned ? way : Vector3(), end = way - begin;
            batch.Flat(std::array{begin - wide, end - wide, end - wide + high, begin - wide + high}, kSide);
            batch.Flat(std::array{begin - wide + high, end - wide + high, end + wide + high, begin + wide + high}, kTop);
        }
    }
}

}

void content::AddTree(engine::SceneObject& parent, StaticBatch& batch, Vector3 ground, float scale) {
    AddBroadleaf(batch, {.place = ground, .heading = 100 * ground.x, .scale = scale}, Seen::Near);
    AddTrunk(parent, ground);
}

void content::AddWoods(engine::SceneObject& scene, const Land& land, std::span<const Vector2> built) {
    constexpr float kSpacing = 9, kClearing = 9, kTreesFrom = 16, kBushesFrom = 30;  // m; of a road
    constexpr float kTreesInside = 10;                                               // m; 6 from the hedge
    const Vector2 half = land.Size() / 2.0f;
    engine::SceneObject& woods = scene.AddChild("Woods");
    StaticBatch near, far, distant;
    // A fixed seed: the woods, and with them the trunks a car can hit, are the same each time.
    std::minstd_rand numbers(7);
    const auto random = [&numbers] {
        return static_cast<float>(numbers() - numbers.min()) / static_cast<float>(numbers.max() - numbers.min());
    };

    constexpr float kBeyond = 180;  // m outside, where nobody comes
    for (float z = -half.y - kBeyond; z < half.y + kBeyond; z += kSpacing)
        for (float x = -half.x - kBeyond; x < half.x + kBeyond; x += kSpacing) {
            // One try per cell, anywhere in it. Braces fix the order of the two draws. Six numbers
            // are drawn before the first `continue`, so a changed limit adds or removes plants
            // without moving the others.
            const Vector2 place{x + kSpacing * random(), z + kSpacing * random()};
            const float chance = random(), size = random(), tone = random(), kind = random();
            // Noise up to 0.5 gives open land with a chance of 0.03, from 0.62 on dense wood with
            // 0.78; in between it climbs, to 0.405 at 0.56.
            const float density = 0.03f + 0.75f * engine::SmoothStep((engine::Noise(place.x / 85 + 11, place.y / 85 + 5) - 0.5f) / 0.12f);
            if (chance > density) continue;
            const float toRoad = land.ToRoad(place), inside = std::min(half.x - std::abs(place.x), half.y - std::abs(place.y));
            const bool bush = kind < 0.12f;
            // A car passes through a bush, and would take the chase camera into it.
            if (toRoad < (bush ? kBushesFrom : kTreesFrom) || land.InYard(place, 12) || land.IsBare(place)) continue;
            if (std::ranges::any_of(built, [&](Vector2 other) { return glm::distance(place, other) < kClearing; })) continue;

            const bool outside = inside < 0;
            if (!bush && !outside && inside < kTreesInside) continue;  // a car would be caught between trunk and hedge
            // `kind` serves twice: below 0.12 it makes a bush, then up to this limit a fir. Where
            // the noise is 0.5 the limit is 0.6, so about 48 % are firs and 40 % broadleaved.
            const bool fir = !bush && kind < 0.3f + 0.6f * engine::Noise(place.x / 140, place.y / 140 + 30);
            const Spot spot{{place.x, land.Height(place), place.y}, 360 * tone, 0.75f + 0.6f * size, tone};
            const auto add = bush ? AddBush : fir ? AddFir : AddBroadleaf;
            // Beyond the edge even the near batch gets the coarse shape. All three batches must
            // get the same plants, or some would appear or vanish at a swap.
            add(near, spot, outside ? Seen::Far : Seen::Near);
            add(far, spot, Seen::Far);
            add(distant, spot, Seen::Distant);
            if (!bush && !outside) AddTrunk(woods, spot.place);
        }
    near.Finish(woods, {{far, kFarFrom}, {distant, kDistantFrom}});

    StaticBatch hedge;
    AddBorder(woods, hedge, land);
    hedge.Finish(woods);
}
