/*
 * Lays the surface of the road and its verges into the scene. Each strip is a profile swept along
 * the road line, once in full as a collider and again in short pieces to be drawn, each with a
 * coarser mesh for the distance. The caller of a strip passes a function that colours each corner
 * by its place and its distance along the road.
 */
#include <cmath>
#include <functional>

#include "content/materials/SceneMaterials.h"
#include "content/scenery/FarLevel.h"
#include "content/scenery/Land.h"
#include "content/scenery/RoadLine.h"
#include "content/scenery/Scenery.h"
#include "engine/core/SceneObject.h"
#include "engine/math/Scalar.h"
#include "engine/physics/MeshCollider.h"
#include "engine/render/Mesh.h"
#include "engine/render/MeshVisual.h"

using namespace engine;

namespace {

constexpr float kFarStride = 3, kFarFrom = 130;  // rows of which one is kept, from so many m on

using ColorAt = std::function<Color(Vector3 place, float along)>;

void AddStrip(SceneObject& scene, const content::RoadLine& road, content::Stretch stretch, std::span<const Vector2> profile,
              content::Ground ground, const std::shared_ptr<Material>& look, const ColorAt& color) {
    // Gravel that begins at the start or reaches the end of the road leaves an empty paved
    // stretch, which is dropped here.
    if (stretch.to <= stretch.from) return;
    SceneObject& strip = scene.AddChild("Road");
    auto& collider = strip.Add<MeshCollider>();
    collider.mesh = road.Sweep(profile, stretch.from, stretch.to);
    collider.material = content::MaterialOf(ground);

    constexpr int kPieces = 14;  // so that what lies behind the eye is not drawn
    // One piece ends at exactly the distance where the next begins, so no gap opens: 1400 m are
    // cut at 100, 200 and so on.
    const auto cut = [&](int piece) { return stretch.from + (stretch.to - stretch.from) * static_cast<float>(piece) / kPieces; };
    for (int i = 0; i < kPieces; ++i) {
        // The near and the far mesh have different corners, so each needs its own colours. The
        // distance along the road is read back from the texture coordinates that Sweep wrote.
        const auto sweep = [&](float stride) {
            const std::shared_ptr<Mesh> mesh = road.Sweep(profile, cut(i), cut(i + 1), stride);
            std::vector<Color> colors;
            for (std::size_t corner = 0; corner < mesh->Positions().size(); ++corner)
                colors.push_back(color(mesh->Positions()[corner], mesh->Uvs()[corner].y));
            mesh->SetColors(colors);
            return mesh;
        };
        auto& visual = strip.AddChild("Piece").Add<MeshVisual>();
        visual.mesh = sweep(1);
        visual.materials = {look};
        visual.castsShadow = false;
        content::AddFarLevel(visual, sweep(kFarStride), kFarFrom);
    }
}

}

void content::AddRoad(SceneObject& scene, const RoadLine& road, const Land& land, Stretch gravel) {
    // Kerbs are red and white in bends.
    constexpr float kCalm = 1 / 160.0f, kSharp = 1 / 110.0f;  // 1/m
    const Vector2 surface[]{{-kRoadEdge, 0}, {-2.5f, 0}, {0, 0}, {2.5f, 0}, {kRoadEdge, 0}};
    // The gravel must not run across the start, or these two stretches would overlap. Alpha falls
    // from 1 at a radius of 160 m to 0 at 110 m; at 130 m it is about 0.49.
    for (const Stretch paved : {Stretch{0, gravel.from}, Stretch{gravel.to, road.Length()}})
        AddStrip(scene, road, paved, surface, Ground::Asphalt, SceneMaterials::Road(),
                 [&](Vector3, float along) { return Color(1, 1, 1, 1 - Fraction(kCalm, kSharp, std::abs(road.At(along).bend))); });
    AddStrip(scene, road, gravel, surface, Ground::Gravel, SceneMaterials::Of(Ground::Gravel), [](Vector3, float) { return Color(1); });

    // Verges fall into the ground beside them, in its colours.
    const auto& right = kVergeProfile;
    // Sweep wants points from left to right, so mirroring also turns their order round: (4, 0),
    // (6, -1) would become (-6, -1), (-4, 0). Without that the left verge would face down.
    Vector2 left[std::size(kVergeProfile)];
    for (std::size_t i = 0; i < std::size(right); ++i) left[std::size(right) - 1 - i] = {-right[i].x, right[i].y};
    for (const std::span<const Vector2> side : {std::span<const Vector2>(left), std::span<const Vector2>(right)})
        AddStrip(scene, road, {0, road.Length()}, side, Ground::Grass, SceneMaterials::Land(),
                 [&](Vector3 place, float) { return land.ColorAt(place); });
}
