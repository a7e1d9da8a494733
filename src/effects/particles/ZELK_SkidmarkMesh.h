// From a ring of skidmark sections to the arrays of a mesh. Touches no engine object, so it may run on any thread.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "engine/math/Vector.h"

// A cut across a skidmark. Section number k lies in slot k modulo the size of its ring.
struct ZELK_MarkSection {
    engine::Vector3 pos;         // m, world, a little above the ground
    engine::Vector3 normal;      // of the ground
    engine::Vector4 tangent;     // toward the left edge
    engine::Vector3 posl, posr;  // m, world: the edges
    float intensity = 0;         // 0..1
    int lastIndex = 0;           // number of the section before it in the same mark; -1: the mark begins here
};

// One quad for each section that has a predecessor.
struct ZELK_SkidmarkMesh {
    static constexpr std::size_t kQuadVertices = 4, kQuadIndices = 6;

    std::vector<engine::Vector3> meshVertices, meshNormals;
    std::vector<engine::Vector4> meshTangents;
    std::vector<engine::Color> meshColors;  // black, with the intensity as alpha
    std::vector<engine::Vector2> meshUVs;   // x: left edge to right edge, y: earlier section to later one
    std::vector<std::uint32_t> meshTriangles;

    explicit ZELK_SkidmarkMesh(std::size_t ringSize);

    // marks: sections ever added to the ring. Returns how many quads it wrote.
    std::size_t Fill(std::span<const ZELK_MarkSection> ring, int marks);

private:
    void WriteQuad(std::size_t quad, const ZELK_MarkSection& from, const ZELK_MarkSection& to);
    void WriteEmptyQuad(std::size_t quad);
};
