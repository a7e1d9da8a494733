#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "engine/math/Vector.h"

namespace engine {
class Mesh;
}

namespace content {

// Collects triangles by part, one submesh each. Neighbours whose angle is small become one smooth surface.
class MeshBuilder {
public:
    static constexpr int kHole = -1;  // the part of what is left out

    using Point = std::function<engine::Vector3(int column, int row)>;
    using PartOf = std::function<int(int column, int row)>;  // of the cell that begins there

    void Triangle(int part, engine::Vector3 a, engine::Vector3 b, engine::Vector3 c);  // front as in engine::Mesh
    void Quad(int part, engine::Vector3 a, engine::Vector3 b, engine::Vector3 c, engine::Vector3 d);
    void Grid(int columns, int rows, const Point& point, const PartOf& partOf);  // cells; seen with columns to the right, rows upward
    void Box(int part, engine::Vector3 center, engine::Vector3 size, float bevel = 0);     // m
    void Pebble(int part, engine::Vector3 center, engine::Vector3 size, float roundness);  // m; 1: an ellipsoid, toward 0: a box

    void Add(const MeshBuilder& other);
    void Move(engine::Quaternion turn, engine::Vector3 to);
    void Flip();    // what was seen from outside is seen from within
    void Mirror();  // adds what there is once more, left and right exchanged

    std::shared_ptr<engine::Mesh> Finish(float smoothUpTo = 38) const;  // degrees

private:
    struct Face {
        engine::Vector3 corners[3];
        int part;
    };
    std::vector<Face> faces;
};

}
