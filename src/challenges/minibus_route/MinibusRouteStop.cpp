/*
 * Tests in the bay's own axes whether a bus stands wholly inside it.
 */
#include "challenges/minibus_route/MinibusRouteStop.h"

#include "engine/core/Strings.h"

using namespace engine;

namespace QuorvanGames::Wendmoor::MinibusRoute {

const std::string& MinibusRouteStop::StopName() const { return Trim(stopName).empty() ? Host().name : stopName; }

bool MinibusRouteStop::Contains(Vector3 position, Quaternion rotation, Vector2 footprint) const {
    const Vector3 center = Host().PointToLocal(position);
    const Vector3 right = Host().VectorToLocal(rotation * kRight) * (footprint.x / 2);
    const Vector3 forward = Host().VectorToLocal(rotation * kForward) * (footprint.y / 2);
    for (int axis = 0; axis < 3; ++axis)
        if (!Fits(center[axis], right[axis], forward[axis], size[axis] / 2)) return false;
    return true;
}

// The absolute values add up to the farthest corner's reach. By default a centred, aligned bus
// reaches 2.05 / 2 = 1.025 of 2.1 m sideways and 2.6 of 5.5 m lengthwise.
bool MinibusRouteStop::Fits(float center, float right, float forward, float halfSize) {
    return std::abs(center) + std::abs(right) + std::abs(forward) <= halfSize;
}

}
