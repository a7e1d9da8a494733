#pragma once

#include <array>
#include <span>

#include "engine/physics/Physics.h"

namespace engine {
class BoxCollider;
}

namespace QuorvanGames::Wendmoor::WinchRecovery {

// The way of a taut cable round fixed boxes: Dijkstra's search in the visibility graph of their corners (Lozano-Pérez and
// Wesley 1979). A box joins the graph when the best way so far runs into it.
class RecoveryCablePath {
public:
    static constexpr int MaxBoxes = 4, kCorners = 12, MaxNodes = 2 + kCorners * MaxBoxes;
    static constexpr float Clearance = 0.05f;                                                 // m between cable and edge
    static constexpr engine::LayerMask kLayers = engine::kAllLayers & ~engine::LayerMask{4};  // all but the one that rays ignore

    bool Solve(engine::Vector3 start, engine::Vector3 end);  // false: there is none, and the path is empty
    int Count() const { return count; }
    float Length() const { return length; }  // m
    engine::Vector3 operator[](int i) const { return points[i]; }

    static const engine::BoxCollider* FindBox(engine::Vector3 start, engine::Vector3 end, engine::Hit& closest);  // the nearest fixed one

private:
    static constexpr int kStart = 0, kEnd = 1;  // nodes

    const engine::BoxCollider* FindBoxOnPath() const;
    void AddCorners(const engine::BoxCollider& box, int index);
    bool FindRoute(int boxCount);
    bool Blocked(engine::Vector3 a, engine::Vector3 b, int boxCount) const;
    static bool Intersects(engine::Vector3 start, engine::Vector3 delta, engine::Vector3 half);

    std::array<engine::Matrix4, MaxBoxes> worldToBox;   // about its centre
    std::array<engine::Vector3, MaxBoxes> halfExtents;  // a little more than the box, less than its corner nodes
    std::array<engine::Vector3, MaxNodes> nodes, points;
    int count = 0;
    float length = 0;
};

}
