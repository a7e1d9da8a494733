// What a collider looks like to the queries, in its own frame. Pure geometry.
#pragma once

#include <memory>

#include "engine/physics/geometry/Box.h"
#include "engine/physics/geometry/Pose.h"
#include "engine/physics/geometry/TriangleTree.h"

namespace engine {

class MeshSurface;

// The written values that decide a collider's shape.
struct ColliderSettings {
    Vector3 center, size;
    int axis = 0;
    const void* source = nullptr;  // mesh or terrain
    std::uint32_t version = 0;
    bool convex = false;

    bool operator==(const ColliderSettings&) const = default;
};

struct Shape {
    enum class Kind { Box, Capsule, Hull, Surface };  // a sphere is a capsule without length

    Kind kind = Kind::Box;
    Vector3 half;                             // m, of a box
    float radius = 0, halfLength = 0;         // m, of a capsule along y; halfLength without the ends
    std::shared_ptr<const MeshSurface> mesh;  // of a hull or a surface

    bool Solid() const { return kind != Kind::Surface; }
    Box Around(const Pose& pose) const;  // its bounding box in the world
    float Volume() const;                // m3, of solid shapes

    // All in the shape's frame.
    void Sweep(SphereSweep& sweep) const;
    void Sweep(BoxSweep& sweep) const;
    bool Touches(Vector3 center, float radius) const;
    bool Touches(const BoxSweep& box) const;
    bool Contains(Vector3 point) const;  // of a hull
};

struct PlacedShape {
    Shape shape;
    Vector3 center;  // m on the object, before its scale
    Quaternion rotation;
};

}
