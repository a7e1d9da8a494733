#pragma once

#include <functional>
#include <memory>
#include <span>
#include <vector>

#include "engine/math/Vector.h"

namespace engine {
class Mesh;
}

namespace content {

// The middle of a closed road: a cubic spline, so bends, crests and dips begin and end without a jerk.
class RoadLine {
public:
    struct RoadSample {
        engine::Vector3 position, forward, right;  // right is level: the road does not lean
        float bend = 0;                            // 1/m, positive to the right
    };

    // The line rounds off the polygon of these points.
    explicit RoadLine(std::span<const engine::Vector3> polygon);

    float Length() const { return length; }        // m
    RoadSample At(float along) const;              // m from its start, any lap
    float NearestTo(engine::Vector3 point) const;  // m from its start, to a metre; seen from above

    // Draws a profile along the road. Its points run from left to right, x metres beside the middle and y above it,
    // so that the upper side is the front. Texture coordinates are metres: across, and along. A stride above 1 leaves out rows.
    // What leaves its line says by how many metres, to the right and up, for each place along the road.
    std::shared_ptr<engine::Mesh> Sweep(std::span<const engine::Vector2> profile, float from, float to, float stride = 1,
                                        const std::function<engine::Vector2(float along)>& shift = {}) const;

private:
    std::vector<RoadSample> places;  // one every step, the first once more at the end
    float length = 0, step = 0;      // m
};

}
