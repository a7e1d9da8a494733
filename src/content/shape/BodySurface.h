#pragma once

#include "content/shape/BodySpec.h"

namespace content {

// The skin of a car body below its windows, as a function of the way round its outline and the height.
class BodySurface {
public:
    struct Arch {
        float z, hub, radius;  // m: place, height above the road, and the opening
    };

    BodySurface(const BodySpec& spec, std::vector<Arch> arches, float originHeight);

    const Ring outline;
    const std::vector<Arch> arches;  // front first

    engine::Vector3 At(float around, float height) const;  // height above the road; the result from the origin
    engine::Vector3 Normal(float around, float height) const;
    float Shoulder(float around) const;  // heights above the road
    float Sill(float around) const;

private:
    struct Spot {
        engine::Vector2 place, normal;  // from above
        float end;                      // 0 on the sides, 1 in the middle of front and rear
    };
    Spot SpotAt(float around) const;
    float Inset(const Spot& spot, float up) const;  // m behind the outline, by the share of the height

    const BodySpec& spec;
    float originHeight;
};

}
