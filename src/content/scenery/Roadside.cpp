// What tells drivers where the road goes: rails, posts and signs, and the arch over the starting line.
#include <algorithm>
#include <array>

#include "content/materials/SceneMaterials.h"
#include "content/scenery/Course.h"
#include "content/scenery/FarLevel.h"
#include "content/scenery/Land.h"
#include "content/scenery/RoadLine.h"
#include "content/scenery/Scenery.h"
#include "content/scenery/StaticBatch.h"
#include "content/settings/Grounds.h"
#include "engine/core/SceneObject.h"
#include "engine/math/Rotation.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/PhysicsMaterial.h"
#include "engine/render/MeshVisual.h"

using engine::Color;
using engine::SceneObject;
using engine::Vector2;
using engine::Vector3;

namespace {

constexpr Color kWhite{0.88f, 0.88f, 0.86f, 1}, kBlack{0.07f, 0.07f, 0.07f, 1}, kRed{0.78f, 0.09f, 0.07f, 1};
constexpr Color kSteel{0.62f, 0.64f, 0.66f, 1}, kReflector{0.95f, 0.62f, 0.15f, 1};

constexpr float kRailPlace = 6.4f, kPostPlace = 5.9f, kSignPlace = 7.4f;  // m from the middle
constexpr float kRailedBend = 1 / 130.0f, kSharpBend = 1 / 85.0f;         // 1/m

// Its ends swing away from the road: whoever has left the road is led back, and meets no blunt end.
struct Rail {
    float side, from, to;  // -1 left, 1 right; m along the road

    Vector2 Flare(float along) const {  // m to the right, and up: it follows the verge
        constexpr float kLength = 16, kMost = 3.6f, kFall = 0.03f;
        const float left = 1 - engine::Clamp01(std::min(along - from, to - along) / kLength), out = kMost * left * left;
        return {side * out, -kFall * out * out};
    }
    Vector3 At(const content::RoadLine& road, float along) const {
        const content::RoadLine::RoadSample place = road.At(along);
        const Vector2 flare = Flare(along);
        return place.position + place.right * (side * kRailPlace + flare.x) + engine::kUp * flare.y;
    }
};

// Its posts hold back who leans on it: a rail shall not carry a car round a bend.
std::shared_ptr<engine::PhysicsMaterial> RailMaterial() {
    static const auto material = std::make_shared<engine::PhysicsMaterial>(engine::PhysicsMaterial{"Rail", 1.35f});
    return material;
}

void AddRail(SceneObject& scene, content::StaticBatch& batch, const content::RoadLine& road, const Rail& plan) {
    // Both faces of a beam with two waves, from the lower edge of the one to that of the other
    constexpr Vector2 face[]{{0, 0.44f}, {0.06f, 0.5f}, {0.06f, 0.54f}, {0, 0.6f}, {0.06f, 0.66f}, {0.06f, 0.7f}, {0, 0.76f}};
    std::vector<Vector2> profile;
    for (const Vector2& point : face) profile.emplace_back(plan.side * kRailPlace - point.x - 0.02f, point.y);
    for (const Vector2& point : face) profile.emplace_back(plan.side * kRailPlace + point.x + 0.02f, 1.2f - point.y);

    SceneObject& rail = scene.AddChild("Rail");
    const Vector2 flat[]{profile.front(), profile[std::size(face) - 1], profile.back()};
    const auto flare = [&plan](float along) { return plan.Flare(along); };
    constexpr float kPiece = 70, kFlatFrom = 60;  // m
    for (float along = plan.from; along < plan.to; along += kPiece) {
        const float end = std::min(along + kPiece, plan.to);
        auto& visual = rail.AddChild("Piece").Add<engine::MeshVisual>();
        visual.mesh = road.Sweep(profile, along, end, 1, flare);
        visual.materials = {content::SceneMaterials::Steel()};
        content::AddFarLevel(visual, road.Sweep(flat, along, end, 2, flare), kFlatFrom);
    }

    constexpr float kPosts = 4, kLength = 8;  // m
    for (float along = plan.from; along < plan.to; along += kPosts) {
        batch.StandAt(plan.At(road, along), engine::Facing(road.At(along).forward));
        batch.Box({0, 0.2f, 0}, {0.06f, 1.1f, 0.1f}, kSteel);
    }
    for (float along = plan.from; along < plan.to; along += kLength) {
        const Vector3 first = plan.At(road, along), way = plan.At(road, std::min(along + kLength, plan.to)) - first;
        auto& box = rail.AddChild("Wall").Add<engine::BoxCollider>();
        box.Host().SetPosition(first + way / 2.0f + engine::kUp * 0.4f);
        box.Host().SetRotation(engine::Facing(way));
        box.size = {0.2f, 0.8f, glm::length(way)};  // not longer, as an end that juts out at a joint would catch a car
        box.material = RailMaterial();
    }
}

// Rails stand outside of bends, from a little before to a little after.
void PlanRails(std::vector<Rail>& rails, const content::RoadLine& road, float side) {
    constexpr float kStep = 5, kShortest = 20, kMore = 15;  // m
    float from = -1;
    for (float along = 0; along < road.Length() + kStep; along += kStep) {
        const bool needed = along < road.Length() && -side * road.At(along).bend > kRailedBend;
        if (needed && from < 0) from = along;
        if (needed || from < 0) continue;
        if (along - from > kShortest) rails.push_back({side, from - kMore, along + kMore});
        from = -1;
    }
}

// Whoever leaves one bend too wide shall not come behind the rail of the next.
void CloseShortGaps(std::vector<Rail>& rails) {
    constexpr float kShort = 60, kOverlap = 15;  // m
    std::ranges::sort(rails, {}, &Rail::from);
    for (std::size_t i = 1; i < rails.size(); ++i)
        if (const float end = rails[i - 1].to; rails[i].from > end - kOverlap && rails[i].from < end + kShort)
            rails[i].from = end - kOverlap;
}

void AddPosts(content::StaticBatch& batch, const content::RoadLine& road) {
    for (float along = 0; along < road.Length();) {
        const auto place = road.At(along);
        for (const float side : {-1.0f, 1.0f}) {
            if (-side * place.bend > kRailedBend) continue;  // the rail shows the way
            batch.StandAt(place.position + place.right * side * kPostPlace, engine::Facing(place.forward));
            batch.Box({0, 0.4f, 0}, {0.12f, 1.1f, 0.1f}, kWhite);
            batch.Box({0, 0.78f, 0}, {0.125f, 0.2f, 0.105f}, kBlack);
            batch.Box({0, 0.78f, 0}, {0.05f, 0.14f, 0.12f}, kReflector);
        }
        along += std::abs(place.bend) > kRailedBend ? 25 : 50;
    }
}

// Red arrows on white boards outside of sharp bends, for both ways.
void AddBendSigns(content::StaticBatch& batch, const content::RoadLine& road) {
    constexpr float kEvery = 14, kWidth = 0.9f, kLow = 1, kHigh = 1.9f;  // m
    for (float along = 0; along < road.Length(); along += kEvery) {
        const auto place = road.At(along);
        if (std::abs(place.bend) < kSharpBend) continue;
        const float outside = place.bend > 0 ? -1.0f : 1.0f;
        for (const float way : {-1.0f, 1.0f}) {
            // The board faces who comes along. He sees its left at negative x.
            batch.StandAt(place.position + place.right * outside * kSignPlace,
                          engine::Facing(place.forward * way - place.right * outside * 0.5f));
            const float toward = -outside * way;
            const auto flat = [&](float z, Color color, std::array<Vector2, 4> corners) {
                if (toward < 0) std::ranges::reverse(corners);  // mirrored, they run the other way round
                std::array<Vector3, 4> points;
                for (int i = 0; i < 4; ++i) points[i] = {toward * corners[i].x, corners[i].y, z};
                batch.Flat(points, color);
            };
            const float half = kWidth / 2, middle = (kLow + kHigh) / 2;
            flat(-0.03f, kWhite, {{{-half, kLow}, {-half, kHigh}, {half, kHigh}, {half, kLow}}});
            for (const float x : {-0.38f, 0.02f}) {
                flat(-0.04f, kRed, {{{x, kHigh - 0.08f}, {x + 0.18f, kHigh - 0.08f}, {x + 0.36f, middle}, {x + 0.18f, middle}}});
                flat(-0.04f, kRed, {{{x + 0.18f, middle}, {x + 0.36f, middle}, {x + 0.18f, kLow + 0.08f}, {x, kLow + 0.08f}}});
            }
            batch.Box({0, 0.9f, 0}, {0.07f, 2.2f, 0.05f}, kSteel);
        }
    }
}

}

void content::AddRoadside(SceneObject& scene, const RoadLine& road) {
    StaticBatch batch;
    std::vector<Rail> rails;
    for (const float side : {-1.0f, 1.0f}) PlanRails(rails, road, side);
    CloseShortGaps(rails);
    for (const Rail& rail : rails) AddRail(scene, batch, road, rail);
    AddPosts(batch, road);
    AddBendSigns(batch, road);
    batch.Finish(scene);
}

void content::AddStartArch(SceneObject& scene, const RoadLine& road, float along) {
    constexpr float kHalf = 6.6f, kLow = 5.2f, kSquare = 0.55f;  // m
    const RoadLine::RoadSample place = road.At(along);
    Course course(scene);
    course.At(place.position, place.forward);
    for (const float side : {-1.0f, 1.0f}) {
        course.batch.Box({side * kHalf, 3, 0}, {0.35f, 7, 0.35f}, kSteel);
        course.Solid({side * kHalf, 3, 0}, {0.4f, 7, 0.4f});
    }
    course.Solid({0, kLow + kSquare, 0}, {2 * kHalf, 2 * kSquare, 0.2f});  // the roadside camera would stand behind it
    const int columns = static_cast<int>(2 * kHalf / kSquare);
    for (int row = 0; row < 2; ++row)
        for (int column = 0; column < columns; ++column)
            course.batch.Box({(static_cast<float>(column) - static_cast<float>(columns - 1) / 2) * kSquare,
                              kLow + (static_cast<float>(row) + 0.5f) * kSquare, 0},
                             {kSquare, kSquare, 0.2f}, (row + column) % 2 ? kWhite : kBlack);
    course.Finish();
}
