#pragma once

#include <string>

#include "engine/core/Component.h"

namespace QuorvanGames::Wendmoor::MinibusRoute {

// A boarding bay. Its object stands in the middle and faces as the bus must.
class MinibusRouteStop : public engine::Component {
public:
    std::string stopName;               // blank: that of its object
    engine::Vector3 size{4.2f, 2, 11};  // m
    int passengers = 3;
    float dwellOverride = 0;  // s; 0: the route's duration

    const std::string& StopName() const;
    int Passengers() const { return std::max(passengers, 0); }

    // Whether a flat rectangle of that width and length lies inside with all its corners.
    bool Contains(engine::Vector3 position, engine::Quaternion rotation, engine::Vector2 footprint) const;
    static bool Fits(float center, float right, float forward, float halfSize);  // the same along one axis
};

}
