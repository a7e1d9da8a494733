/*
 * Makes the ground around a road: a height for a given place, the colours on it, a near grid to
 * drive on and see, and a coarse one out to the mountains. Height is where all of it starts.
 * AddGround samples it into a grid that feeds the terrain for physics and, in pieces, Show, which
 * builds the visible meshes; AddHorizon does the same at 50 m without physics. OnGround follows
 * the triangles of the near grid, and Paint colours both. The methods rest on the road's points,
 * yards and patches given at construction.
 */
#include "content/scenery/Land.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <memory>

#include "content/materials/SceneMaterials.h"
#include "content/scenery/ColoredMesh.h"
#include "content/scenery/FarLevel.h"
#include "content/scenery/RoadLine.h"
#include "content/settings/Grounds.h"
#include "engine/core/SceneObject.h"
#include "engine/math/Noise.h"
#include "engine/physics/Terrain.h"
#include "engine/physics/TerrainCollider.h"
#include "engine/render/Graphics.h"
#include "engine/render/Mesh.h"
#include "engine/render/MeshVisual.h"
#include "engine/render/Simplifier.h"

using engine::Color;
using engine::Mix;
using engine::SmoothStep;
using engine::Vector2;
using engine::Vector3;

namespace {

constexpr float kCell = 5;                        // m, of the ground
constexpr int kCellsPerPiece = 30;                // of the look, so that what lies behind the eye is not drawn
constexpr float kFarCell = 50, kFarReach = 1500;  // m, of the horizon
constexpr float kThinnedFrom = 130;               // m from a piece

// -1..1; larger hills carry smaller ones.
float Hills(Vector2 place, float length) {
    // For a length of 170 m the three rounds have lengths of 170, 70 and 29 m and shares of 0.62,
    // 0.25 and 0.1.
    float sum = 0, share = 0.62f;
    for (int i = 0; i < 3; ++i) {
        sum += share * (2 * engine::Noise(place.x / length + 7.3f, place.y / length + 3.1f) - 1);
        length *= 0.41f;
        share *= 0.4f;
    }
    return sum * 1.6f;
}

// A regular grid of ground between two places.
struct Grid {
    Vector2 low;
    float cell;
    int across, along;  // cells

    Vector2 At(int x, int z) const { return low + Vector2(x, z) * cell; }
};

using HeightAt = std::function<float(int x, int z)>;
using ColorAt = std::function<Color(Vector2 place, float height, float steepness)>;
using Shown = std::function<bool(int x, int z)>;

// Never so far off that it would cover the road. Without its colours, each of which would count as a seam.
std::shared_ptr<engine::Mesh> Thinned(content::ColoredMesh mesh) {
    constexpr float kError = 0.2f, kLongestEdge = 22;  // m
    const auto shape = content::ColoredMesh{.positions = mesh.positions, .triangles = mesh.triangles}.Finish();
    // The bare shape has its corners in the same order, so the triangles that are left can index
    // the full mesh.
    mesh.triangles = engine::Simplifier(*shape).Reduce(kError, kLongestEdge).front();
    return mesh.Finish();
}

// Normals come from the heights around each corner, so that pieces join without a seam.
void Show(engine::SceneObject& host, const Grid& grid, const HeightAt& height, const ColorAt& color, const Shown& shown) {
    content::ColoredMesh mesh;
    for (int z = 0; z <= grid.along; ++z)
        for (int x = 0; x <= grid.across; ++x) {
            const Vector2 place = grid.At(x, z);
            const float y = height(x, z);
            // height is asked for one corner beyond the grid. A rise of 1 m per cell of 5 m along
            // x gives (-2, 10, 0), whose normalized y of 0.98 makes a steepness of 0.02.
            const Vector3 normal =
                glm::normalize(Vector3(height(x - 1, z) - height(x + 1, z), 2 * grid.cell, height(x, z - 1) - height(x, z + 1)));
            mesh.positions.emplace_back(place.x, y, place.y);
            mesh.normals.push_back(normal);
            mesh.colors.push_back(color(place, y, 1 - normal.y));
            // Hidden cells still leave their corner behind, since the indices count on full rows
            // of across + 1.
            if (x == grid.across || z == grid.along || !shown(x, z)) continue;
            const auto a = static_cast<std::uint32_t>(mesh.positions.size() - 1), c = a + grid.across + 1;
            mesh.triangles.insert(mesh.triangles.end(), {a, c, c + 1, a, c + 1, a + 1});  // the triangles of a terrain
        }
    if (mesh.triangles.empty()) return;

    auto& visual = host.AddChild("Ground").Add<engine::MeshVisual>();
    visual.mesh = mesh.Finish();
    visual.materials = {content::SceneMaterials::Land()};
    visual.castsShadow = false;
    // Comes after mesh, materials and shadow are set, as AddFarLevel reads them from the visual.
    // The horizon's wider cells get no second level.
    if (grid.cell == kCell && engine::Graphics::HasDevice()) content::AddFarLevel(visual, Thinned(mesh), kThinnedFrom);
}

}

// 0 inside and on the edge, as the place is then its own nearest point. low must not exceed high.
float content::Yard::Distance(Vector2 place) const { return glm::distance(place, glm::clamp(place, low, high)); }

content::Land::Land(Vector2 size, std::vector<Yard> yards, std::vector<Patch> patches)
    : size(size), yards(std::move(yards)), patches(std::move(patches)) {}

content::Land::Land(Vector2 size, const RoadLine& line, std::vector<Yard> yards, std::vector<Patch> patches)
    : Land(size, std::move(yards), std::move(patches)) {
    constexpr float kSpacing = 4;
    for (float along = 0; along < line.Length(); along += kSpacing) road.push_back(line.At(along).position);
}

float content::Land::Height(Vector2 place) const {
    // The nearer a piece of road, the more its height counts.
    float nearest = engine::kNoLimit, sum = 0, weights = 0;
    for (const Vector3& point : road) {
        const float x = point.x - place.x, z = point.z - place.y, squared = x * x + z * z + 0.01f;
        // Falls with the fourth power of the distance: a point 10 m off counts 16 times one 20 m
        // off. The 0.01 above keeps a place right on a point from dividing by zero.
        const float weight = 1 / (squared * squared);
        nearest = std::min(nearest, squared);
        sum += point.y * weight;
        weights += weight;
    }
    const float toRoad = std::sqrt(nearest);
    // Hills begin 16 m from the road, where the lowering further down has faded out, and are full
    // at 96 m.
    float height = (road.empty() ? 0 : sum / weights) + 5 * Hills(place, 170) * SmoothStep((toRoad - 16) / 80);

    // Outside, the land rises into mountains.
    const float outside = glm::distance(place, glm::clamp(place, -size / 2.0f, size / 2.0f));
    const float ridge = 1 - std::abs(Hills(place + 900.0f, 700));
    height += 230 * SmoothStep((outside - 40) / 1100) * ridge * ridge + 12 * SmoothStep(outside / 150) * (0.6f + Hills(place, 260));

    // What is built covers the ground: the road and its verges amply, slabs whose edges lie on edges of cells barely.
    constexpr float kBelowRoad = 0.4f, kBelowSlabs = 0.04f;
    float below = kBelowRoad * (1 - SmoothStep((toRoad - 9) / 7));
    for (const Yard& yard : yards) {
        // Level up to two cells around a yard, so that cells touching it have no slanting corner,
        // and back to the land after 30 m more. Where yards are closer together than that, the
        // later one in the list has the last word.
        const float away = SmoothStep((yard.Distance(place) - 2 * kCell) / 30);
        height = Mix(yard.height, height, away);
        below = Mix(kBelowSlabs, below, away);
    }
    return height - below;
}

// A plain Height would differ between corners, where the terrain is flat; this mixes the corners
// of the triangle the place is in. Within a cell at (0.6, 0.2) the shares are 0.4, 0.4 and 0.2.
// Cells are counted from 0 here and from -size / 2 in AddGround, so half the size must be a
// multiple of kCell.
Vector3 content::Land::OnGround(Vector2 place) const {
    const Vector2 low = glm::floor(place / kCell) * kCell, within = (place - low) / kCell;
    const Vector2 corner = low + (within.x > within.y ? Vector2(kCell, 0) : Vector2(0, kCell));
    const float least = std::min(within.x, within.y), most = std::max(within.x, within.y);
    return {place.x, Height(low) * (1 - most) + Height(corner) * (most - least) + Height(low + kCell) * least, place.y};
}

float content::Land::ToRoad(Vector2 place) const {
    float nearest = engine::kNoLimit;
    // Measures to points 4 m apart, so on the middle of the road it can still give up to 2 m.
    for (const Vector3& point : road) nearest = std::min(nearest, glm::distance(place, {point.x, point.z}));
    return nearest;
}

bool content::Land::InYard(Vector2 place, float margin) const {
    return std::ranges::any_of(yards, [&](const Yard& yard) { return yard.Distance(place) <= margin; });
}

bool content::Land::IsBare(Vector2 place) const { return std::max(Bare(place, Patch::Gravel), Bare(place, Patch::Sand)) > 0.05f; }

float content::Land::Bare(Vector2 place, Patch::Kind kind) const {
    float most = 0;
    for (const Patch& patch : patches) {
        if (patch.kind != kind) continue;
        const float edge = patch.radius * (0.75f + 0.5f * engine::Noise(place.x / 11, place.y / 11));
        // Fades over 6 m around a wavering edge: for an edge at 20 m it is 1 at 17 m, one half at
        // 20 m and 0 at 23 m. Overlapping patches do not add up; the strongest counts.
        most = std::max(most, SmoothStep((edge - glm::distance(place, patch.center)) / 6 + 0.5f));
    }
    return most;
}

Color content::Land::ColorAt(Vector3 place) const { return Paint({place.x, place.z}, place.y, 0); }

Color content::Land::Paint(Vector2 place, float height, float steepness) const {
    constexpr Color kMeadow{0.29f, 0.41f, 0.18f, 1}, kDry{0.43f, 0.45f, 0.24f, 1}, kWood{0.19f, 0.30f, 0.17f, 1};
    constexpr Color kGravel{0.58f, 0.55f, 0.50f, 1}, kSand{0.80f, 0.70f, 0.48f, 1}, kRock{0.50f, 0.49f, 0.47f, 1};
    Color color = Mix(kMeadow, kDry, 0.7f * SmoothStep(2.2f * engine::Noise(place.x / 60 + 40, place.y / 60) - 0.7f));
    color = Mix(color, kWood, SmoothStep((height - 25) / 40));
    color = Mix(color, kRock, SmoothStep((height - 120) / 70) + SmoothStep((steepness - 0.12f) / 0.1f));
    // What is mixed in later covers what came before, so sand lies over gravel and both lie over
    // rock.
    color = Mix(color, kGravel, Bare(place, Patch::Gravel));
    return Mix(color, kSand, Bare(place, Patch::Sand));
}

void content::Land::AddGround(engine::SceneObject& scene) const {
    engine::SceneObject& object = scene.AddChild("Land");
    object.SetPosition({-size.x / 2, 0, -size.y / 2});
    auto data = std::make_shared<engine::TerrainData>();
    const int across = static_cast<int>(size.x / kCell), along = static_cast<int>(size.y / kCell);
    data->size = {size.x, 0, size.y};
    data->heightsAcross = across + 1;
    data->heightsAlong = along + 1;
    data->paintWidth = across;
    data->paintHeight = along;
    data->paintLayers = 3;

    // One more all round, for the normals at the edge.
    const Grid grid{-size / 2.0f, kCell, across, along};
    std::vector<float> heights;
    for (int z = -1; z <= along + 1; ++z)
        for (int x = -1; x <= across + 1; ++x) heights.push_back(Height(grid.At(x, z)));
    const auto height = [&](int x, int z) { return heights[(z + 1) * (across + 3) + x + 1]; };

    for (int z = 0; z <= along; ++z)
        for (int x = 0; x <= across; ++x) data->heights.push_back(height(x, z));
    for (int z = 0; z < along; ++z)
        for (int x = 0; x < across; ++x) {
            const Vector2 middle = grid.At(x, z) + kCell / 2;
            // Sand goes first and gravel gets a share of what it leaves, so the three layers add
            // up to 1.
            const float sand = Bare(middle, Patch::Sand), gravel = Bare(middle, Patch::Gravel) * (1 - sand);
            data->paint.insert(data->paint.end(), {1 - sand - gravel, gravel, sand});
        }
    object.Add<engine::Terrain>().data = data;
    object.Add<engine::TerrainCollider>().material = FieldMaterial();

    const auto color = [this](Vector2 place, float y, float steepness) { return Paint(place, y, steepness); };
    for (int z = 0; z < along; z += kCellsPerPiece)
        for (int x = 0; x < across; x += kCellsPerPiece) {
            const Grid piece{grid.At(x, z), kCell, std::min(kCellsPerPiece, across - x), std::min(kCellsPerPiece, along - z)};
            const auto shown = [&](int i, int j) { return !InYard(piece.At(i, j) + kCell / 2, 0); };
            Show(
                scene, piece, [&](int i, int j) { return height(x + i, z + j); }, color, shown);
        }
}

void content::Land::AddHorizon(engine::SceneObject& scene) const {
    const int cells = static_cast<int>(2 * kFarReach / kFarCell);
    const Grid grid{Vector2(-kFarReach), kFarCell, cells, cells};
    std::vector<float> heights;
    for (int z = -1; z <= cells + 1; ++z)
        for (int x = -1; x <= cells + 1; ++x) heights.push_back(Height(grid.At(x, z)) - 1);  // where it meets the ground, that covers it
    Show(
        scene, grid, [&](int x, int z) { return heights[(z + 1) * (cells + 3) + x + 1]; },
        [this](Vector2 place, float y, float steepness) { return Paint(place, y, steepness); },
        [&](int x, int z) {
            const Vector2 middle = grid.At(x, z) + kFarCell / 2;
            // For land 1000 m wide the cell around 475 m is dropped and the one around 525 m
            // drawn.
            return std::abs(middle.x) > size.x / 2 || std::abs(middle.y) > size.y / 2;
        });
}
