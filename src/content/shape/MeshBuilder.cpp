/*
 * Collects loose triangles from simple shapes and turns them into an indexed mesh. The shapes all
 * end in AddFace, which drops degenerate faces; Add, Move and Mirror then work on the plain list,
 * where no face knows its neighbours. Hem and Finish find these by calling Weld, which numbers the
 * distinct places of the corners. Corners without a normal of their own get a smoothed one in
 * Finish, so pieces that should shade as one must be together by then.
 */
#include "content/shape/MeshBuilder.h"

#include <algorithm>
#include <bit>
#include <cassert>
#include <cmath>
#include <numbers>
#include <utility>

#include "engine/math/Rotation.h"
#include "engine/render/Mesh.h"

using engine::Vector3;

namespace {

constexpr float kSamePlace = 1e-4f;      // m
constexpr float kSameNormal = 0.99995f;  // cosine

// Rounds to the nearest node of a 0.1 mm lattice. Two points weld only if they round alike,
// however close they are: 0.14 mm goes to node 1 and 0.16 mm to node 2.
glm::ivec3 PlaceOf(Vector3 position) { return glm::floor(position / kSamePlace + 0.5f); }

// Negative coordinates wrap round as unsigned numbers, which does no harm here. Weld uses only the
// low bits, so the shift folds the high ones into them.
std::uint32_t HashOf(glm::ivec3 place) {
    const glm::uvec3 bits(place);
    const std::uint32_t mixed = bits.x * 0x9E3779B1u + bits.y * 0x85EBCA77u + bits.z * 0xC2B2AE3Du;
    return mixed ^ mixed >> 15;
}

// Many short lists of numbers in two arrays.
class Chains {
public:
    static constexpr int kEnd = -1;

    explicit Chains(int lists) : first(lists, kEnd) {}

    // The new number becomes the head of its list and points to the old head, so lists run from
    // the newest back. After two calls for list 5, next is {-1, 0} and the walk is 1, 0, kEnd.
    // Numbers are implied by the order of calls, so Append must keep step with the array they
    // index.
    void Append(int list) { next.push_back(std::exchange(first[list], static_cast<int>(next.size()))); }  // the next number: 0, 1, 2...
    int First(int list) const { return first[list]; }
    int Next(int number) const { return next[number]; }

private:
    std::vector<int> first, next;
};

}

// Its direction is the face's outward normal if the corners run counterclockwise seen from
// outside; its length is twice the area.
Vector3 content::MeshBuilder::Face::Area() const {
    return glm::cross(corners[1].position - corners[0].position, corners[2].position - corners[0].position);
}

void content::MeshBuilder::AddFace(const Face& face) {
    assert(face.part >= 0);
    const glm::ivec3 a = PlaceOf(face.corners[0].position), b = PlaceOf(face.corners[1].position), c = PlaceOf(face.corners[2].position);
    // Shapes may thus pass quads that shrink to a triangle or a line, as at the poles of a Pebble.
    // It also lets Finish and Hem normalize the area of a face without dividing by zero.
    if (a != b && b != c && c != a && glm::length(face.Area()) > 0) faces.push_back(face);
}

void content::MeshBuilder::Triangle(int part, Vector3 a, Vector3 b, Vector3 c) { AddFace({{{a}, {b}, {c}}, part}); }

void content::MeshBuilder::Quad(int part, const Cell& cell) {
    AddFace({{cell[0], cell[1], cell[2]}, part});
    AddFace({{cell[0], cell[2], cell[3]}, part});
}

void content::MeshBuilder::Quad(int part, Vector3 a, Vector3 b, Vector3 c, Vector3 d) { Quad(part, Cell{{{a}, {b}, {c}, {d}}}); }

// Points are asked for up to and including columns and rows, and more than once, so point must
// give the same answer each time. The faces look toward the row direction crossed with the column
// direction; swapping the two turns the surface inside out.
void content::MeshBuilder::Grid(int columns, int rows, const Point& point, const PartOf& partOf) {
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column)
            Quad(partOf(column, row), point(column, row), point(column, row + 1), point(column + 1, row + 1), point(column + 1, row));
}

void content::MeshBuilder::Box(int part, Vector3 center, Vector3 size, float bevel) {
    // Each face is shrunk by the bevel; strips along the edges and corners close the rest.
    const Vector3 half = size / 2.0f;
    // A corner of the box as the given face has it: out to the full half along that axis, drawn in
    // by the bevel along the others. For a cube of 0.1 m with bevel 0.01 the x face has it at
    // (0.05, 0.04, 0.04).
    const auto corner = [&](int x, int y, int z, int face) {
        Vector3 p = half - Vector3(bevel);
        p[face] = half[face];
        return center + p * Vector3(x, y, z);
    };
    for (int axis = 0; axis < 3; ++axis)
        for (const int side : {-1, 1}) {
            const auto at = [&](int u, int v) {
                int signs[3];
                signs[axis] = side;
                signs[(axis + 1) % 3] = u;
                // On the negative side v is reversed, which keeps the winding outward.
                signs[(axis + 2) % 3] = v * side;
                return corner(signs[0], signs[1], signs[2], axis);
            };
            Quad(part, at(-1, -1), at(1, -1), at(1, 1), at(-1, 1));
        }
    if (bevel <= 0) return;
    for (int axis = 0; axis < 3; ++axis) {
        const int first = (axis + 1) % 3, second = (axis + 2) % 3;
        for (const int u : {-1, 1})
            for (const int v : {-1, 1}) {
                const auto at = [&](int along, int face) {
                    int signs[3];
                    // Going from one edge to its mirror image would flip the winding; the product
                    // of the signs reverses the strip's direction to make up for it. The corner
                    // triangles below swap two corners for the same reason.
                    signs[axis] = -along * u * v;
                    signs[first] = u;
                    signs[second] = v;
                    return corner(signs[0], signs[1], signs[2], face);
                };
                Quad(part, at(-1, first), at(1, first), at(1, second), at(-1, second));
            }
    }
    for (const int x : {-1, 1})
        for (const int y : {-1, 1})
            for (const int z : {-1, 1}) {
                const bool even = x * y * z > 0;
                Triangle(part, corner(x, y, z, 0), corner(x, y, z, even ? 1 : 2), corner(x, y, z, even ? 2 : 1));
            }
}

void content::MeshBuilder::RoundedBox(int part, Vector3 size, float radius, float spacing) {
    const Vector3 half = size / 2.0f, core = glm::max(half - radius, Vector3(0));
    // With half 0.24, radius 0.05 and spacing 0.5 the core is 0.19 and there are ceil(0.38 / 0.5)
    // + 2 = 3 steps, with stations at -0.24, -0.19, 0.19 and 0.24.
    const glm::ivec3 steps = glm::ivec3(glm::ceil(2.0f * core / spacing)) + 2;  // the first and the last go round the edge
    const auto station = [&](int axis, int step) {
        if (step == 0 || step == steps[axis]) return step ? half[axis] : -half[axis];
        return core[axis] * (2 * engine::Fraction(1, static_cast<float>(steps[axis] - 1), static_cast<float>(step)) - 1);
    };
    for (int axis = 0; axis < 3; ++axis)
        for (const int side : {0, 1}) {
            const int up = (axis + 2 - side) % 3, along = (axis + 1 + side) % 3;
            const auto corner = [&](int column, int row) {
                Vector3 onBox;
                onBox[axis] = station(axis, side * steps[axis]);
                onBox[along] = station(along, column);
                onBox[up] = station(up, row);
                // The point on the sharp box is drawn to the rounded surface, away from the
                // nearest point of the core. Neighbouring faces compute the same place and normal
                // along their common edge, so no crease shows. The radius must be above 0, or
                // there is no direction to normalize.
                const Vector3 inner = glm::clamp(onBox, -core, core), normal = glm::normalize(onBox - inner);
                return Corner{inner + normal * (half - core), normal};
            };
            for (int row = 0; row < steps[up]; ++row)
                for (int column = 0; column < steps[along]; ++column)
                    Quad(part, {corner(column, row), corner(column, row + 1), corner(column + 1, row + 1), corner(column + 1, row)});
        }
}

void content::MeshBuilder::Pebble(int part, Vector3 center, Vector3 size, float roundness, int around, int rows) {
    constexpr float kHalfTurn = std::numbers::pi_v<float>;
    const auto power = [roundness](float base) { return std::copysign(std::pow(std::abs(base), roundness), base); };
    Grid(
        around, rows,
        [&](int column, int row) {
            const float angle = 2 * kHalfTurn * (static_cast<float>(column % around) + 0.5f) / static_cast<float>(around),
                        up = kHalfTurn * (static_cast<float>(row) / static_cast<float>(rows) - 0.5f);
            // At the poles the width is set to exactly 0: the cosine there is only nearly 0, and a
            // small roundness would enlarge it, 4e-8 to the power of 0.3 being about 0.006.
            const float wide = row % rows ? power(std::cos(up)) : 0;
            return center + size / 2.0f * Vector3(wide * power(std::cos(angle)), power(std::sin(up)), wide * power(std::sin(angle)));
        },
        [part](int, int) { return part; });
}

// Each ring is the one before it, turned by as little as the line turns (parallel transport), so that the tube does not twist.
void content::MeshBuilder::Tube(int part, std::span<const Vector3> line, float radius, int sides) {
    const int last = static_cast<int>(line.size()) - 1;
    std::vector<engine::Quaternion> rings;
    engine::Quaternion ring;
    for (int i = 0; i <= last; ++i) {
        // The sum of the unit directions in and out sets the ring halfway into the bend. At either
        // end one of them is zero and the other decides alone.
        const Vector3 along =
            engine::NormalizedOrZero(line[i] - line[std::max(i - 1, 0)]) + engine::NormalizedOrZero(line[std::min(i + 1, last)] - line[i]);
        rings.push_back(ring = engine::TurnFromTo(ring * engine::kForward, along) * ring);
    }
    const auto point = [&](int column, int row) {
        // The first and the last row shrink to the end points and close the tube. A line of three
        // points has last = 2 and rows 0 to 4: centre, three rings, centre.
        const int i = std::clamp(row - 1, 0, last);
        const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(column % sides) / static_cast<float>(sides);
        return i == row - 1 ? line[i] + rings[i] * Vector3(std::sin(angle), std::cos(angle), 0) * radius : line[i];
    };
    Grid(sides, last + 2, point, [part](int, int) { return part; });
}

void content::MeshBuilder::Add(const MeshBuilder& other) { faces.insert(faces.end(), other.faces.begin(), other.faces.end()); }

// Normals are turned but not shifted, and a zero normal stays zero, so that Finish still smooths
// it.
void content::MeshBuilder::Move(engine::Quaternion turn, Vector3 to) {
    for (Face& face : faces)
        for (Corner& corner : face.corners) corner = {turn * corner.position + to, turn * corner.normal, corner.uv};
}

void content::MeshBuilder::Mirror() {
    // Taken before the loop, since the copies go into the same list. Swapping two corners of each
    // copy restores the winding that the reflection reverses.
    const std::size_t count = faces.size();
    for (std::size_t i = 0; i < count; ++i) {
        Face face = faces[i];
        for (Corner& corner : face.corners) corner.position.x *= -1, corner.normal.x *= -1;
        std::swap(face.corners[1], face.corners[2]);
        faces.push_back(face);
    }
}

// Draws the open edges back by gap and folds a strip of the given depth behind them. A neighbour
// that is added only later is not seen, and its edge counts as open.
void content::MeshBuilder::Hem(int part, float gap, float depth) {
    const Places places = Weld();
    const auto following = [](int corner) { return corner - corner % 3 + (corner + 1) % 3; };
    const auto at = [this](int corner) -> Corner& { return faces[corner / 3].corners[corner % 3]; };
    const int corners = static_cast<int>(places.ofCorner.size());
    Chains cornersAt(places.count);
    for (const int place : places.ofCorner) cornersAt.Append(place);

    // An edge is open when no face runs along it the other way.
    std::vector<int> open;
    std::vector<Vector3> back(places.count), down(places.count);
    for (int corner = 0; corner < corners; ++corner) {
        const int from = places.ofCorner[corner], to = places.ofCorner[following(corner)];
        int other = cornersAt.First(to);
        while (other != Chains::kEnd && places.ofCorner[following(other)] != from) other = cornersAt.Next(other);
        if (other != Chains::kEnd) continue;
        open.push_back(corner);
        const Vector3 normal = glm::normalize(faces[corner / 3].Area()), edge = at(following(corner)).position - at(corner).position;
        // The cross product points from the edge into its own face. Both ends gather from all
        // their open edges, so that a corner moves along the mean of them.
        for (const int place : {from, to}) back[place] += glm::normalize(glm::cross(normal, edge)), down[place] -= normal;
    }

    // All corners of a place move alike, also those of faces without an open edge, so seams stay
    // closed. The strips come after this loop because they start from the moved edge.
    for (int corner = 0; corner < corners; ++corner) at(corner).position += engine::NormalizedOrZero(back[places.ofCorner[corner]]) * gap;
    const auto folded = [&](int corner) {
        const int place = places.ofCorner[corner];
        // Along a straight edge this goes two parts down and one part inward, so a depth of 0.02 m
        // is about 0.018 down and 0.009 in.
        return at(corner).position + engine::NormalizedOrZero(2.0f * down[place] + back[place]) * depth;
    };
    for (const int corner : open)
        Quad(part, at(following(corner)).position, at(corner).position, folded(corner), folded(following(corner)));
}

engine::Bounds content::MeshBuilder::Extent() const {
    engine::Bounds extent;
    for (const Face& face : faces)
        for (const Corner& corner : face.corners) extent.Include(corner.position);
    return extent;
}

content::MeshBuilder::Places content::MeshBuilder::Weld() const {
    // A power of two, so that a mask can pick the bucket; the 1 added keeps it valid without
    // faces.
    const auto buckets = static_cast<std::uint32_t>(std::bit_ceil(faces.size() + 1));
    Chains placesIn(static_cast<int>(buckets));
    std::vector<glm::ivec3> known;
    Places places;
    places.ofCorner.reserve(3 * faces.size());
    for (const Face& face : faces)
        for (const Corner& corner : face.corners) {
            const glm::ivec3 place = PlaceOf(corner.position);
            const auto bucket = static_cast<int>(HashOf(place) & (buckets - 1));
            int number = placesIn.First(bucket);
            while (number != Chains::kEnd && known[number] != place) number = placesIn.Next(number);
            // A new place gets the next number, and known and placesIn grow together, so that a
            // number found in a bucket indexes known.
            if (number == Chains::kEnd) {
                number = places.count++;
                known.push_back(place);
                placesIn.Append(bucket);
            }
            places.ofCorner.push_back(number);
        }
    return places;
}

std::shared_ptr<engine::Mesh> content::MeshBuilder::Finish(float smoothUpTo, std::span<const Look> looks) const {
    const auto lookOf = [&](int part) { return looks.empty() ? Look{.submesh = part} : looks[part]; };
    const Places places = Weld();
    Chains cornersAt(places.count), verticesAt(places.count);
    for (const int place : places.ofCorner) cornersAt.Append(place);

    std::vector<Vector3> areas, ways;
    for (const Face& face : faces) {
        ways.push_back(glm::normalize(face.Area()));
        // An overlay adds nothing to the normals around it, yet takes its own from the faces it
        // lies on.
        areas.push_back(lookOf(face.part).overlay ? Vector3() : face.Area());
    }
    const float smooth = std::cos(glm::radians(smoothUpTo));
    // Sums the faces at the place that turn from this one by no more than smoothUpTo, larger ones
    // weighing more. At 40 degrees the sides of a cube stay sharp, as their cosine is 0 against
    // 0.77. If only overlays are found, the face's own direction serves.
    const auto smoothNormal = [&](std::size_t face, int place) {
        Vector3 sum;
        for (int corner = cornersAt.First(place); corner != Chains::kEnd; corner = cornersAt.Next(corner))
            if (glm::dot(ways[face], ways[corner / 3]) >= smooth) sum += areas[corner / 3];
        return sum == Vector3() ? ways[face] : glm::normalize(sum);
    };

    std::vector<Vector3> positions, normals;
    std::vector<engine::Vector2> uvs;
    std::vector<engine::Color> colors;
    std::vector<std::vector<std::uint32_t>> triangles;
    for (std::size_t i = 0; i < places.ofCorner.size(); ++i) {
        const Corner& corner = faces[i / 3].corners[i % 3];
        const Look look = lookOf(faces[i / 3].part);
        const int place = places.ofCorner[i];
        const Vector3 normal = corner.normal == Vector3() ? smoothNormal(i / 3, place) : corner.normal;
        // A vertex is shared only if normals agree within about 0.6 degrees and uv and colour are
        // equal; otherwise the place gets another vertex.
        const auto serves = [&](int vertex) {
            return glm::dot(normals[vertex], normal) >= kSameNormal && uvs[vertex] == corner.uv && colors[vertex] == look.color;
        };

        int vertex = verticesAt.First(place);
        const Vector3 position = vertex == Chains::kEnd ? corner.position : positions[vertex];  // the same to the bit, so that seams hold
        while (vertex != Chains::kEnd && !serves(vertex)) vertex = verticesAt.Next(vertex);
        if (vertex == Chains::kEnd) {
            vertex = static_cast<int>(positions.size());
            verticesAt.Append(place);
            positions.push_back(position);
            normals.push_back(normal);
            uvs.push_back(corner.uv);
            colors.push_back(look.color);
        }
        // Submesh numbers that no face uses stay as empty lists, so that the others keep their
        // index.
        if (static_cast<int>(triangles.size()) <= look.submesh) triangles.resize(look.submesh + 1);
        triangles[look.submesh].push_back(static_cast<std::uint32_t>(vertex));
    }

    auto mesh = std::make_shared<engine::Mesh>();
    mesh->SetPositions(positions);
    mesh->SetNormals(normals);
    mesh->SetUvs(uvs);
    if (!looks.empty()) mesh->SetColors(colors);
    for (std::size_t submesh = 0; submesh < triangles.size(); ++submesh) mesh->SetTriangles(triangles[submesh], static_cast<int>(submesh));
    mesh->RecalculateBounds();
    return mesh;
}
