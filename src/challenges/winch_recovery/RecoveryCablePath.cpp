/*
 * Finds a short route for a cable between two points round fixed boxes, and its length. Solve
 * starts with the straight line and casts rays along the current path. Each newly struck box adds
 * twelve nodes round its edges, and FindRoute searches all nodes again, testing segments against
 * stored box extents instead of casting rays. This repeats until the rays find no box. If no route
 * exists, a box is struck twice or there are too many boxes, the path is left empty.
 */
#include "challenges/winch_recovery/RecoveryCablePath.h"

#include <algorithm>
#include <glm/gtc/matrix_transform.hpp>

#include "engine/physics/BoxCollider.h"

using namespace engine;

namespace QuorvanGames::Wendmoor::WinchRecovery {

const BoxCollider* RecoveryCablePath::FindBox(Vector3 start, Vector3 end, Hit& closest) {
    const float distance = glm::distance(start, end);
    // Points this close give no dependable direction, and equal ones would divide by zero.
    if (distance < 1e-4f) return nullptr;
    std::array<Hit, 24> hits;
    const int found = Physics::RayCastAll({start, (end - start) / distance}, distance, kLayers, hits);
    for (const Hit& hit : std::span(hits).first(found))  // the nearest first
        if (const auto* box = dynamic_cast<const BoxCollider*>(hit.collider); box && !box->Body()) {
            closest = hit;
            return box;
        }
    return nullptr;
}

const BoxCollider* RecoveryCablePath::FindBoxOnPath() const {
    Hit hit;
    for (int i = 1; i < count; ++i)
        if (const BoxCollider* box = FindBox(points[i - 1], points[i], hit)) return box;
    return nullptr;
}

bool RecoveryCablePath::Solve(Vector3 start, Vector3 end) {
    points[0] = nodes[kStart] = start;
    points[1] = nodes[kEnd] = end;
    count = 2;
    length = glm::distance(start, end);

    std::array<const BoxCollider*, MaxBoxes> boxes{};
    for (int known = 0;; ++known) {
        const BoxCollider* const box = FindBoxOnPath();
        if (!box) return true;
        // A box that is struck again already has its nodes in the graph, so adding it once more
        // would change nothing and the loop might not end.
        if (known == MaxBoxes || std::ranges::count(boxes, box)) break;
        boxes[known] = box;
        AddCorners(*box, known);
        if (!FindRoute(known + 1)) break;
    }
    count = 0;
    length = 0;
    return false;
}

// Three nodes on each upright edge: the cable passes beside the box where it would have met it, or over it, or under it.
void RecoveryCablePath::AddCorners(const BoxCollider& box, int index) {
    constexpr float kBlockedShare = 0.4f;  // of the clearance
    const SceneObject& object = box.Host();
    // Box sizes are in local units, so the clearance is divided by the scale: at scale 2, 0.05 m
    // becomes 0.025.
    const Vector3 half = box.size / 2.0f, clearance = Clearance / glm::abs(object.WorldScale()), reach = half + clearance;
    worldToBox[index] = glm::translate(Matrix4(1), -box.center) * object.WorldToLocal();
    // Blocking starts 0.02 m outside the box while nodes lie 0.05 m outside. A segment between
    // nodes along a face therefore isn't taken as touching its own box.
    halfExtents[index] = half + kBlockedShare * clearance;

    // Height of the midpoint between the cable's ends in the box's frame, kept within the box:
    // with a half height of 1, a midpoint at 1.5 gives 1.
    const float middle = Clamp((worldToBox[index] * Vector4((nodes[kStart] + nodes[kEnd]) / 2.0f, 1)).y, -half.y, half.y);
    int node = 2 + kCorners * index;
    for (const float x : {-reach.x, reach.x})
        for (const float z : {-reach.z, reach.z})
            for (const float y : {middle, reach.y, -reach.y}) nodes[node++] = object.PointToWorld(box.center + Vector3(x, y, z));
}

bool RecoveryCablePath::FindRoute(int boxCount) {
    const int nodeCount = 2 + kCorners * boxCount;
    std::array<float, MaxNodes> costs;
    std::array<bool, MaxNodes> visited{};
    std::array<int, MaxNodes> previous{};
    costs.fill(kNoLimit);
    costs[kStart] = 0;

    for (int from = kStart; from != kEnd;) {
        visited[from] = true;
        int nearest = -1;
        for (int to = 0; to < nodeCount; ++to) {
            if (visited[to]) continue;
            const float cost = costs[from] + glm::distance(nodes[from], nodes[to]);
            // The distance is compared first, so the costlier box test runs only for a segment
            // that would shorten the way.
            if (cost < costs[to] && !Blocked(nodes[from], nodes[to], boxCount)) {
                costs[to] = cost;
                previous[to] = from;
            }
            // Unreached nodes still cost kNoLimit and fail this strict comparison; if no other is
            // left, nearest stays -1 and there is no route.
            if (costs[to] < (nearest < 0 ? kNoLimit : costs[nearest])) nearest = to;
        }
        if (nearest < 0) return false;
        from = nearest;
    }

    length = costs[kEnd];
    count = 0;
    // The links lead from the end back to the start, hence the reversal below.
    for (int node = kEnd; node != kStart; node = previous[node]) points[count++] = nodes[node];
    points[count++] = nodes[kStart];
    std::reverse(points.begin(), points.begin() + count);
    return true;
}

bool RecoveryCablePath::Blocked(Vector3 a, Vector3 b, int boxCount) const {
    for (int i = 0; i < boxCount; ++i)
        if (Intersects(worldToBox[i] * Vector4(a, 1), worldToBox[i] * Vector4(b - a, 0), halfExtents[i])) return true;
    return false;
}

// The slab test. Touching counts.
bool RecoveryCablePath::Intersects(Vector3 start, Vector3 delta, Vector3 half) {
    float enter = 0, leave = 1;
    for (int axis = 0; axis < 3; ++axis) {
        if (std::abs(delta[axis]) < 1e-5f) {
            if (std::abs(start[axis]) > half[axis]) return false;
            continue;
        }
        // Fractions of the segment at which it crosses the two faces: from -2 with a delta of 4
        // and a half extent of 1 they are 0.25 and 0.75. The segment hits if the spans of all axes
        // overlap within 0 to 1.
        const float t1 = (-half[axis] - start[axis]) / delta[axis], t2 = (half[axis] - start[axis]) / delta[axis];
        enter = std::max(enter, std::min(t1, t2));
        leave = std::min(leave, std::max(t1, t2));
    }
    return enter <= leave;
}

}
