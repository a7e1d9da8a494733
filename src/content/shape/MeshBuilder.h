#pragma once

#include <array>
#include <functional>
#include <memory>
#include <span>
#include <vector>

#include "engine/math/Bounds.h"
#include "engine/math/Vector.h"

namespace engine {
class Mesh;
}

namespace content {

// Collects triangles by part, one submesh each. Neighbours whose angle is small become one smooth surface.
class MeshBuilder {
public:
    using Point = std::function<engine::Vector3(int column, int row)>;
    using PartOf = std::function<int(int column, int row)>;  // of the cell that begins there

    struct Corner {
        engine::Vector3 position;
        engine::Vector3 normal;  // zero: that of the faces around it
        engine::Vector2 uv;
    };
    using Cell = std::array<Corner, 4>;

    // For meshes in which several parts share a submesh, and are told apart by the colour of their vertices.
    struct Look {
        int submesh = 0;
        engine::Color color{1};
        bool overlay = false;  // repeats other faces, and so has no say in the normals
    };

    void Triangle(int part, engine::Vector3 a, engine::Vector3 b, engine::Vector3 c);  // front as in engine::Mesh
    void Quad(int part, engine::Vector3 a, engine::Vector3 b, engine::Vector3 c, engine::Vector3 d);
    void Quad(int part, const Cell& cell);
    void Grid(int columns, int rows, const Point& point, const PartOf& partOf);  // cells; seen with columns to the right, rows upward
    void Box(int part, engine::Vector3 center, engine::Vector3 size, float bevel = 0);  // m
    void RoundedBox(int part, engine::Vector3 size, float radius, float spacing);       // m; about the origin, as a grid that can dent
    void Pebble(int part, engine::Vector3 center, engine::Vector3 size, float roundness, int around = 12,
                int rows = 6);                                                                // m; 1: an ellipsoid, toward 0: a box
    void Tube(int part, std::span<const engine::Vector3> line, float radius, int sides = 8);  // m; closed at both ends

    void Add(const MeshBuilder& other);
    void Move(engine::Quaternion turn, engine::Vector3 to);
    void Mirror();                               // adds what there is once more, left and right exchanged
    void Hem(int part, float gap, float depth);  // m; draws the open edges back by the gap, and folds a flange inward along them

    bool Empty() const { return faces.empty(); }
    engine::Bounds Extent() const;
    std::shared_ptr<engine::Mesh> Finish(float smoothUpTo = 38, std::span<const Look> looks = {}) const;  // degrees; by part

private:
    struct Face {
        Corner corners[3];
        int part;

        engine::Vector3 Area() const;  // the normal, as long as twice the area
    };
    struct Places {
        std::vector<int> ofCorner;  // three for each face
        int count = 0;
    };

    void AddFace(const Face& face);
    Places Weld() const;  // numbers the places at which corners meet

    std::vector<Face> faces;
};

}
