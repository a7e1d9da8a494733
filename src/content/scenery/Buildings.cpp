// A hamlet, and the arch over the starting line.
#include <array>

#include "content/scenery/Land.h"
#include "content/scenery/RoadLine.h"
#include "content/scenery/Scenery.h"
#include "content/scenery/StaticBatch.h"
#include "content/settings/Grounds.h"
#include "engine/core/SceneObject.h"
#include "engine/math/Rotation.h"
#include "engine/physics/BoxCollider.h"

using engine::Color;
using engine::SceneObject;
using engine::Vector2;
using engine::Vector3;

namespace {

constexpr Color kTiles{0.62f, 0.27f, 0.18f, 1}, kSlate{0.33f, 0.35f, 0.38f, 1}, kGlass{0.12f, 0.15f, 0.18f, 1},
    kPlanks{0.35f, 0.24f, 0.16f, 1};

// Sizes are whole ones, not halves: the size's x is the width across the ridge, z the length along
// it, and y stops at the eaves, so that the gable comes on top.
struct House {
    Vector2 place;      // x and z, m
    float heading = 0;  // degrees
    Vector3 size;       // m; height of the walls
    Color walls, roof = kTiles;
    // A house 8 m wide rises 4 * 0.85 = 3.4 m from the eaves to the ridge.
    float pitch = 0.85f;  // height of the gable by half its width
};

// Works in the frame that AddHouse has stood the batch in, with the foot of the house at y = 0.
// Panes go on the two long sides and are centred on the plane of the wall, so that 0.03 m stands
// out.
void AddWindows(content::StaticBatch& batch, const House& house) {
    constexpr float kFirst = 1.5f, kStorey = 2.7f, kEvery = 3;  // m
    // Walls of 5.6 m get rows at 1.5 and 4.2 m, walls of 3 m just the first. Along a house of 12 m
    // the panes stand at -4.5, -1.5, 1.5 and 4.5 m.
    for (const float side : {-1.0f, 1.0f})
        for (float y = kFirst; y < house.size.y; y += kStorey)
            for (float z = (kEvery - house.size.z) / 2; z < house.size.z / 2; z += kEvery)
                batch.Box({side * house.size.x / 2, y, z}, {0.06f, 1.25f, 1}, kGlass);
}

void AddHouse(SceneObject& scene, content::StaticBatch& batch, const content::Land& land, const House& house) {
    constexpr float kCellar = 2, kEaves = 0.5f, kThick = 0.16f;  // m
    // The land is measured once, under the middle of the house; the walls have to make up for any
    // slope around it.
    const Vector3 foot(house.place.x, land.Height(house.place), house.place.y), half = house.size / 2.0f;
    const engine::Quaternion turn = engine::TurnAbout(engine::kUp, house.heading);
    batch.StandAt(foot, turn);
    // Reaches from 2 m below the foot up to the eaves, so that no gap shows where the land falls
    // away.
    batch.Box({0, half.y - kCellar / 2, 0}, house.size + engine::kUp * kCellar, house.walls);
    AddWindows(batch, house);

    // The ridge runs along z.
    const float top = house.size.y + half.x * house.pitch;
    // The sign of the end also swaps left and right, which keeps the corners clockwise as seen
    // from outside at both ends.
    for (const float end : {-1.0f, 1.0f}) {
        const float z = end * half.z;
        batch.Flat(std::array{Vector3(end * half.x, house.size.y, z), Vector3(0, top, z), Vector3(-end * half.x, house.size.y, z)},
                   house.walls);
    }
    for (const float side : {-1.0f, 1.0f}) {
        // The eaves carry on the slope of the roof: 0.5 m further out means 0.5 * 0.85 = 0.425 m
        // lower, so walls of 5.6 m get eaves at 5.175 m.
        const float out = half.x + kEaves, low = house.size.y - kEaves * house.pitch, end = half.z + kEaves;
        // Facing reverses the order of the corners, and so the side from which the sheet is seen.
        const auto slope = [&](float lift, float facing, Color color) {
            batch.Flat(
                std::array{Vector3(side * out, low + lift, -side * facing * end), Vector3(side * out, low + lift, side * facing * end),
                           Vector3(0, top + lift, side * facing * end), Vector3(0, top + lift, -side * facing * end)},
                color);
        };
        // The upper sheet is seen from above. The one 0.16 m beneath it is seen from below, and
        // darker.
        slope(kThick, -1, house.roof);
        slope(0, 1, content::Shaded(house.roof, 0.5f));
    }
    batch.Box({half.x * 0.3f, top + 0.2f, half.z * 0.4f}, {0.6f, 1.6f, 0.6f}, content::Shaded(house.walls, 0.8f));

    auto& solid = scene.AddChild("House").Add<engine::BoxCollider>();
    solid.Host().SetPosition(foot + engine::kUp * half.y);
    solid.Host().SetRotation(turn);
    // The collider goes 1 m below the foot and 1 m above the eaves; the gable has no shape of its
    // own.
    solid.size = house.size + engine::kUp * 2.0f;
    solid.material = content::HullMaterial();
}

}

void content::AddHamlet(SceneObject& scene, const Land& land, Vector2 place) {
    constexpr Color kWhite{0.86f, 0.84f, 0.78f, 1}, kOchre{0.82f, 0.70f, 0.48f, 1}, kRose{0.80f, 0.62f, 0.54f, 1},
        kStone{0.66f, 0.63f, 0.57f, 1};
    const House houses[]{{{0, 0}, 20, {8, 5.6f, 12}, kWhite},
                         {{19, 6}, 105, {7.5f, 3, 10}, kOchre},
                         {{-18, 9}, -15, {8, 5.6f, 10}, kRose},
                         {{-4, 24}, 80, {9, 3.2f, 16}, kPlanks, kSlate},  // a barn
                         {{24, 27}, 10, {7, 5.6f, 9}, kWhite},
                         {{-28, 31}, 50, {7, 3, 11}, kOchre},
                         {{3, 47}, 95, {8, 7, 17}, kStone, kSlate, 1.1f},  // the church and its tower
                         {{-8.5f, 46}, 95, {5, 15, 5}, kStone, kSlate, 2.2f}};
    StaticBatch batch;
    // Taken by value, since the place is moved from the hamlet's frame to the scene's.
    for (House house : houses) {
        house.place += place;
        AddHouse(scene, batch, land, house);
    }
    batch.Finish(scene);
}

void content::AddStartArch(SceneObject& scene, const RoadLine& road, float along) {
    constexpr float kHalf = 6.6f, kLow = 5.2f, kSquare = 0.55f;  // m
    constexpr Color kSteel{0.62f, 0.64f, 0.66f, 1}, kLight{0.9f, 0.9f, 0.88f, 1}, kDark{0.06f, 0.06f, 0.07f, 1};
    const RoadLine::RoadSample place = road.At(along);
    StaticBatch batch;
    batch.StandAt(place.position, engine::Facing(place.forward));
    for (const float side : {-1.0f, 1.0f}) {
        // Posts reach from 0.5 m below the road to 6.5 m above it.
        batch.Box({side * kHalf, 3, 0}, {0.35f, 7, 0.35f}, kSteel);
        auto& post = scene.AddChild("Start").Add<engine::BoxCollider>();
        // Colliders don't pass through the batch, so the place of the post is worked out again
        // from the road's own directions.
        post.Host().SetPosition(place.position + place.right * side * kHalf + engine::kUp * 3.0f);
        post.size = {0.4f, 7, 0.4f};
        post.material = HullMaterial();
    }
    // 13.2 m in squares of 0.55 m make 24 columns, whose middles run from -6.325 to 6.325 m; the
    // outer edges then meet the middles of the posts.
    const int columns = static_cast<int>(2 * kHalf / kSquare);
    for (int row = 0; row < 2; ++row)
        for (int column = 0; column < columns; ++column)
            batch.Box({(static_cast<float>(column) - static_cast<float>(columns - 1) / 2) * kSquare,
                       kLow + (static_cast<float>(row) + 0.5f) * kSquare, 0},
                      {kSquare, kSquare, 0.2f}, (row + column) % 2 ? kLight : kDark);
    batch.Finish(scene);
}
