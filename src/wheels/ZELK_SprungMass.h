#pragma once

// Sprung masses: shares the mass of a body among its wheels so that its centre of mass stays where it is.

#include <span>

namespace ZELK_SprungMass {

// Wheel positions relative to the centre of mass, m; result in kg. False: equal shares, since no others would do.
bool Solve(std::span<const float> stationsX, std::span<const float> stationsZ, float totalMass, std::span<float> result);

}
