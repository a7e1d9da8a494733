#pragma once

#include <functional>

#include "engine/math/Vector.h"

namespace content {

struct BodySpec;
class MeshBuilder;

// The wall of windows and pillars: by the way round it, as on a Ring, and from 0 at its foot to 1 at the eaves.
struct Greenhouse {
    std::function<engine::Vector3(float around, float up)> at;
    float pillar;  // the way round to the windscreen's pillar
};

// What one sees through the glass, and what the driver sees: dashboard, doors, seats, pillars and the mirror.
void AddInterior(MeshBuilder& mesh, const BodySpec& spec, const Greenhouse& greenhouse, float originHeight);

// About the origin, looking backward. It is convex, so that sky, horizon and ground all show in it.
MeshBuilder MirrorGlass(engine::Vector2 size);        // m
engine::Quaternion MirrorAim(engine::Vector3 toEye);  // the turn with which it shows the road behind

float CabinFloor(const BodySpec& spec);  // m above the road

}
