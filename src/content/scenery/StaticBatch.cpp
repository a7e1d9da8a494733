/*
 * Gathers many small shapes into a few coloured meshes, one for each square of ground and kind of
 * material. StandAt sets a frame, the shape methods turn their corners into that frame at once and
 * append them to the piece that the frame's place selects, and Finish makes a visual of each
 * piece. Later changes of the frame leave earlier shapes alone. Finish also gives pieces a cheaper
 * mesh for far away, either from simpler batches or by leaving out tiny triangles.
 */
#include "content/scenery/StaticBatch.h"

#include <cmath>
#include <memory>
#include <numbers>

#include "content/materials/SceneMaterials.h"
#include "content/scenery/FarLevel.h"
#include "engine/core/SceneObject.h"
#include "engine/math/Noise.h"
#include "engine/render/Mesh.h"
#include "engine/render/MeshVisual.h"

using engine::Color;
using engine::Vector2;
using engine::Vector3;

namespace {

constexpr float kPiece = 120;  // m

constexpr float kSpeck = 0.03f;            // m²: a triangle of a letter or a slat
constexpr float kSpecksUnseenFrom = 180;   // m, where that is half a pixel
// Below this a second mesh is not worth keeping.
constexpr std::size_t kLeastSaving = 200;  // triangles

content::ColoredMesh WithoutSpecks(const content::ColoredMesh& mesh) {
    // All corners are copied and only triangles are dropped, so the remaining indices stay valid
    // without renumbering.
    content::ColoredMesh far = mesh;
    far.triangles.clear();
    for (auto corner = mesh.triangles.begin(); corner != mesh.triangles.end(); corner += 3) {
        const Vector3 a = mesh.positions[corner[0]], b = mesh.positions[corner[1]], c = mesh.positions[corner[2]];
        // Half the cross product's length is the area. Two sides of 0.2 m at a right angle give
        // 0.02 m² and go; two of 0.3 m give 0.045 m² and stay. The frame's scale is already in the
        // positions.
        if (glm::length(glm::cross(b - a, c - a)) / 2 > kSpeck) far.triangles.insert(far.triangles.end(), corner, corner + 3);
    }
    return far;
}

}

void content::StaticBatch::StandAt(Vector3 newPlace, engine::Quaternion newTurn, float newScale) {
    place = newPlace;
    turn = newTurn;
    scale = newScale;
}

content::ColoredMesh& content::StaticBatch::PieceFor(Color color) {
    // Rounds down rather than towards zero: x = -50 falls in square -1 and x = 50 in square 0,
    // where a plain cast would put both in 0 and make that piece twice as wide. The frame's place
    // decides, not the corners, so a shape that crosses a border stays whole.
    return pieces[{static_cast<int>(std::floor(place.x / kPiece)), static_cast<int>(std::floor(place.z / kPiece)), Grows(color)}];
}

void content::StaticBatch::AddCorner(ColoredMesh& piece, Vector3 position, Vector3 normal, Color color) const {
    piece.positions.push_back(place + turn * (position * scale));
    // The scale is the same along all axes, so a normal needs only the turn. It must come in with
    // unit length.
    piece.normals.push_back(turn * normal);
    piece.colors.push_back(color);
}

void content::StaticBatch::Flat(std::span<const Vector3> corners, Color color, std::span<const Vector2> uvs,
                                std::span<const Vector3> normals) {
    ColoredMesh& piece = PieceFor(color);
    const auto first = static_cast<std::uint32_t>(piece.positions.size()), count = static_cast<std::uint32_t>(corners.size());
    // The first three corners give the front, so they must not lie on one line.
    const Vector3 normal = glm::normalize(glm::cross(corners[1] - corners[0], corners[2] - corners[0]));
    for (std::uint32_t i = 0; i < count; ++i) AddCorner(piece, corners[i], normals.empty() ? normal : normals[i], color);
    // A fan from the first corner: four corners give 0, 1, 2 and 0, 2, 3. This is why the outline
    // must be convex.
    for (std::uint32_t i = 2; i < count; ++i) piece.triangles.insert(piece.triangles.end(), {first, first + i - 1, first + i});
    if (uvs.empty()) return;
    // Earlier corners without coordinates are padded with zeros, so that the new ones line up with
    // their positions. After two plain quads, a window's four coordinates go to 8 to 11.
    piece.uvs.resize(first);
    piece.uvs.insert(piece.uvs.end(), uvs.begin(), uvs.end());
}

void content::StaticBatch::Box(Vector3 center, Vector3 size, Color color) {
    const Vector3 half = size / 2.0f;
    for (int axis = 0; axis < 3; ++axis)
        for (const float side : {-1.0f, 1.0f}) {
            Vector3 out, u, v;
            out[axis] = half[axis] * side;
            // The side flips u as well as out, which reverses the winding on the opposite face, so
            // both faces front outwards.
            u[(axis + 1) % 3] = half[(axis + 1) % 3] * side;
            v[(axis + 2) % 3] = half[(axis + 2) % 3];
            Flat(std::array{center + out - u - v, center + out + u - v, center + out + u + v, center + out - u + v}, color);
        }
}

// Needs at least two points, and neighbours that differ, since the colour divides by rows - 1 and
// the normal comes from the way between neighbours. The top colour alone picks the piece, even
// where the bottom one is of another kind.
void content::StaticBatch::Round(std::span<const Vector2> profile, int sides, Color top, Color bottom, float roughness) {
    ColoredMesh& piece = PieceFor(top);
    const auto first = static_cast<std::uint32_t>(piece.positions.size());
    const auto rows = static_cast<int>(profile.size());
    const auto closed = [&](int row) { return row < rows && profile[row].x == 0; };
    std::vector<Vector3> around;
    for (int side = 0; side <= sides; ++side) {
        const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(side) / static_cast<float>(sides);
        around.emplace_back(std::cos(angle), 0, std::sin(angle));
    }
    for (int row = 0; row < rows; ++row) {
        const Vector2 point = profile[row], way = profile[std::min(row + 1, rows - 1)] - profile[std::max(row - 1, 0)];
        const Vector2 outward = glm::normalize(Vector2(-way.y, way.x));
        const Color color = engine::Mix(top, bottom, static_cast<float>(row) / static_cast<float>(rows - 1));
        // The last column repeats the first, so a quad can use side + 1 without wrapping. The
        // remainder in the noise gives both the same dent; otherwise the seam would gape.
        for (int side = 0; side <= sides; ++side) {
            float radius = point.x;
            if (roughness > 0 && radius > 0)
                radius *= 1 + roughness * (engine::Noise(place.x + 1.7f * (side % sides), place.z + 2.3f * row + 0.5f) - 0.5f);
            AddCorner(piece, around[side] * radius + engine::kUp * point.y, around[side] * outward.x + engine::kUp * outward.y, color);
            if (row + 1 == rows || side == sides) continue;
            const std::uint32_t a = first + row * (sides + 1) + side, c = a + sides + 1;
            // At a radius of exactly 0 the row shrinks to a point, and one of the quad's two
            // triangles has no area. It is left out, so a cone's tip costs one triangle per side.
            if (!closed(row)) piece.triangles.insert(piece.triangles.end(), {a, a + 1, c + 1});
            if (!closed(row + 1)) piece.triangles.insert(piece.triangles.end(), {a, c + 1, c});
        }
    }
}

// Simpler batches are matched by square and material, so they must be stood in the same squares as
// this one. A piece without a counterpart simply gets no such level.
void content::StaticBatch::Finish(engine::SceneObject& parent, std::initializer_list<Simpler> simpler) const {
    for (const auto& [where, made] : pieces) {
        auto& visual = parent.AddChild("Things").Add<engine::MeshVisual>();
        visual.mesh = made.Finish();
        visual.materials = {where.grows ? SceneMaterials::Foliage() : SceneMaterials::VertexColored()};
        visual.castsShadow = castsShadow;
        for (const Simpler& level : simpler)
            if (const auto far = level.batch.pieces.find(where); far != level.batch.pieces.end())
                AddFarLevel(visual, far->second.Finish(), level.from);
        if (simpler.size() > 0) continue;
        // The lists hold three indices per triangle. Of 1000 triangles, 790 left are few enough
        // for a far level, 800 are not.
        if (const ColoredMesh far = WithoutSpecks(made); far.triangles.size() + 3 * kLeastSaving < made.triangles.size())
            AddFarLevel(visual, far.Finish(), kSpecksUnseenFrom);
    }
}
