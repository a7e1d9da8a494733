#pragma once

#include <memory>

namespace engine {
class Mesh;
}

namespace content {

enum WheelPart { kTyre, kRim, kBrake, kWheelPartCount };

// Its hub is the origin, its axle lies along x, and the outer side looks to the right.
struct WheelShape {
    float radius = 0.32f, width = 0.22f;  // m
    float rim = 0.7f;                     // share of the radius
    int spokes = 5;                       // 0: a disc of pressed steel
    float dish = 0.02f;                   // m that the hub lies further inside than the edge of the rim
    bool twin = false;                    // two, half a radius apart
};
std::shared_ptr<engine::Mesh> BuildWheelMesh(const WheelShape& shape);

}
