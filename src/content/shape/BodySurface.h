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

    engine::Vector3 At(float around, float height, float outward = 0) const;  // height above the road; the result from the origin
    float Shoulder(float around) const;                                       // heights above the road
    float Sill(float around) const;
    float Lower(float around) const;          // the sill, or the edge of an arch
    const Arch* ArchAt(float around) const;   // null: none there
    float Deck(float across, float z) const;  // height of bonnet and boot; across: -1..1 from edge to edge

    // Places from the middle of the rear round the right side to the middle of the front, dense where the shape bends
    const std::vector<float>& Columns() const { return columns; }

private:
    struct Spot {
        engine::Vector2 place, normal;  // from above
        float end;                      // 0 on the sides, 1 in the middle of front and rear
    };
    Spot SpotAt(float around) const;
    float Inset(const Spot& spot, float up) const;  // m behind the outline, by the share of the height

    const BodySpec& spec;
    std::vector<Arch> arches;
    float originHeight;
    std::vector<float> columns;
};

}
