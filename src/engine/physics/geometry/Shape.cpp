#include "engine/physics/geometry/Shape.h"

#include <cmath>
#include <numbers>

#include "engine/physics/geometry/MeshSurface.h"

namespace engine {

namespace {

template <class Sweep>
void SweepTriangles(const TriangleTree& tree, Vector3 origin, Vector3 half, Sweep& sweep) {
    tree.EachAlong(origin, sweep.direction, half, sweep.nearest.distance, [&](const Triangle& triangle) {
        sweep.Add(triangle);
        return true;
    });
}

}

Box Shape::Around(const Pose& pose) const {
    Vector3 middle, extent = half;
    if (kind == Kind::Capsule) {
        extent = {radius, radius + halfLength, radius};
        if (halfLength == 0) return {pose.position - radius, pose.position + radius};  // a turned sphere is no larger
    } else if (kind != Kind::Box) {
        middle = (mesh->Triangles().Low() + mesh->Triangles().High()) * 0.5f;
        extent = (mesh->Triangles().High() - mesh->Triangles().Low()) * 0.5f;
    }
    middle = pose.ToWorld(middle);
    extent = BoxSweep{{}, pose.rotation, extent}.Extent();
    return {middle - extent, middle + extent};
}

float Shape::Volume() const {
    if (kind == Kind::Box) return 8 * half.x * half.y * half.z;
    if (kind == Kind::Capsule) return std::numbers::pi_v<float> * radius * radius * (2 * halfLength + radius * 4 / 3);
    float volume = 0;
    for (const Triangle& triangle : mesh->Triangles().Triangles())
        volume += glm::dot(triangle.corner, glm::cross(triangle.edge1, triangle.edge2)) / 6;
    return std::abs(volume);
}

bool Shape::Contains(Vector3 point) const {
    const TriangleTree& tree = mesh->Triangles();
    if (glm::any(glm::lessThan(point, tree.Low())) || glm::any(glm::greaterThan(point, tree.High()))) return false;
    for (const Triangle& triangle : tree.Triangles())
        if (glm::dot(triangle.normal, point - triangle.corner) > 0) return false;
    return !tree.Triangles().empty();
}

void Shape::Sweep(SphereSweep& sweep) const {
    switch (kind) {
        case Kind::Box: sweep.AddBox(half); return;
        case Kind::Capsule: sweep.AddCapsule(radius, halfLength); return;
        case Kind::Hull:
            // Deep inside, its triangles are out of reach.
            if (sweep.radius > 0 && Contains(sweep.origin)) sweep.AddInside();
            [[fallthrough]];
        case Kind::Surface: SweepTriangles(mesh->Triangles(), sweep.origin, Vector3(sweep.radius), sweep); sweep.FinishEdges();
    }
}

void Shape::Sweep(BoxSweep& sweep) const {
    switch (kind) {
        case Kind::Box:
            if (glm::all(glm::lessThanEqual(glm::abs(sweep.center), half))) sweep.AddInside();
            for (const Triangle& triangle : BoxTriangles(half)) sweep.Add(triangle);
            return;
        case Kind::Capsule: sweep.AddCapsule(radius, halfLength); return;
        case Kind::Hull:
            if (Contains(sweep.center)) sweep.AddInside();
            [[fallthrough]];
        case Kind::Surface: SweepTriangles(mesh->Triangles(), sweep.center, sweep.Extent(), sweep);
    }
}

bool Shape::Touches(Vector3 center, float reach) const {
    const auto near = [&](Vector3 point) { return SquaredDistance(point, center) <= reach * reach; };
    if (kind == Kind::Box) return near(glm::clamp(center, -half, half));
    if (kind == Kind::Capsule) {
        const Vector3 toAxis = center - NearestPoint({0, -halfLength, 0}, {0, 2 * halfLength, 0}, center);
        return glm::dot(toAxis, toAxis) <= (reach + radius) * (reach + radius);
    }
    if (kind == Kind::Hull && Contains(center)) return true;
    bool found = false;
    mesh->Triangles().EachNear({center - reach, center + reach}, [&](const Triangle& triangle) {
        found = near(NearestPoint(triangle, center));
        return !found;
    });
    return found;
}

bool Shape::Touches(const BoxSweep& box) const {
    if (kind == Kind::Capsule) return box.TouchesCapsule(radius, halfLength);
    if (kind == Kind::Box) {
        if (glm::all(glm::lessThanEqual(glm::abs(box.center), half))) return true;
        for (const Triangle& triangle : BoxTriangles(half))
            if (box.Touches(triangle)) return true;
        return false;
    }
    if (kind == Kind::Hull && Contains(box.center)) return true;
    bool found = false;
    const Vector3 extent = box.Extent();
    mesh->Triangles().EachNear({box.center - extent, box.center + extent}, [&](const Triangle& triangle) {
        found = box.Touches(triangle);
        return !found;
    });
    return found;
}

}
