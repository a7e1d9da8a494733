/*
 * Turns a ring of skidmark sections into vertex and index arrays. Fill walks the ring, joins a
 * section to its predecessor with one quad, and packs the quads from the start of the arrays
 * without gaps. The arrays are sized once for a full ring and overwritten in place, so what lies
 * beyond the returned quad count is left over from earlier fills.
 */
#include "effects/particles/ZELK_SkidmarkMesh.h"

#include <algorithm>
#include <cassert>

using namespace engine;

namespace {

constexpr float kTeleportDistance = 10;  // m between two sections that no wheel has rolled

bool Joinable(const ZELK_MarkSection& from, const ZELK_MarkSection& to) {
    return !NearlyEqual(from.pos, Vector3()) && !NearlyEqual(from.normal, Vector3()) && glm::distance(from.pos, to.pos) < kTeleportDistance;
}

// The length of the list is also the stride: for quad 2, four vertex values go to 8..11 and six
// indices to 12..17.
template <class T>
void Write(std::vector<T>& array, std::size_t quad, std::initializer_list<T> values) {
    std::ranges::copy(values, &array[quad * values.size()]);
}

}

ZELK_SkidmarkMesh::ZELK_SkidmarkMesh(std::size_t ringSize)
    : meshVertices(ringSize * kQuadVertices),
      meshNormals(meshVertices.size()),
      meshTangents(meshVertices.size()),
      meshColors(meshVertices.size()),
      meshUVs(meshVertices.size()),
      meshTriangles(ringSize * kQuadIndices) {}

std::size_t ZELK_SkidmarkMesh::Fill(std::span<const ZELK_MarkSection> ring, int marks) {
    assert(ring.size() * kQuadVertices == meshVertices.size());
    const int limit = static_cast<int>(ring.size());
    std::size_t quads = 0;
    for (const ZELK_MarkSection& section : ring.first(std::min(marks, limit))) {
        // A predecessor whose slot has been reused is gone. With a ring of 4 and 6 marks the slots
        // hold sections 4, 5, 2, 3; section 2 names section 1, which is below 6 - 4, and gets no
        // quad.
        if (section.lastIndex == -1 || section.lastIndex < marks - limit) continue;
        const ZELK_MarkSection& previous = ring[section.lastIndex % limit];
        if (Joinable(previous, section)) WriteQuad(quads, previous, section);
        else WriteEmptyQuad(quads);
        ++quads;
    }
    return quads;
}

void ZELK_SkidmarkMesh::WriteQuad(std::size_t quad, const ZELK_MarkSection& from, const ZELK_MarkSection& to) {
    const Color fromColor{0, 0, 0, from.intensity}, toColor{0, 0, 0, to.intensity};
    const auto first = static_cast<std::uint32_t>(quad * kQuadVertices);
    Write(meshVertices, quad, {from.posl, from.posr, to.posl, to.posr});
    Write(meshNormals, quad, {from.normal, from.normal, to.normal, to.normal});
    Write(meshTangents, quad, {from.tangent, from.tangent, to.tangent, to.tangent});
    Write(meshColors, quad, {fromColor, fromColor, toColor, toColor});
    Write(meshUVs, quad, {{0, 0}, {1, 0}, {0, 1}, {1, 1}});
    Write(meshTriangles, quad, {first, first + 2, first + 1, first + 2, first + 3, first + 1});
}

void ZELK_SkidmarkMesh::WriteEmptyQuad(std::size_t quad) {
    WriteQuad(quad, {}, {});
    // Six equal indices make triangles without area, so the quad keeps its place in the count but
    // draws nothing.
    std::fill_n(&meshUVs[quad * kQuadVertices], kQuadVertices, Vector2());
    std::fill_n(&meshTriangles[quad * kQuadIndices], kQuadIndices, 0);
}
