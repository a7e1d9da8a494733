// The driver's workplace. It is the same in every vehicle, laid out from the driver's eyes.
#pragma once

#include <memory>

#include "engine/math/Vector.h"

namespace engine {
class Mesh;
}

namespace content::cockpit {

// m from the eyes
inline constexpr engine::Vector3 kWheelHub{0, -0.275f, 0.44f};
inline constexpr engine::Vector3 kDials{0, -0.218f, 0.6f};  // the middle between them
inline constexpr engine::Vector3 kLeverPivot{0.36f, -0.64f, 0.3f};

inline constexpr float kWheelRadius = 0.175f;  // m, to the middle of the rim
inline constexpr float kLeverLength = 0.16f;   // m, to the middle of the knob
inline constexpr float kDialPitch = 16;        // degrees that the dials lean back
inline constexpr float kDialOffset = 0.064f;   // m to the left for engine speed, to the right for road speed
inline constexpr float kDialSweep = 250;       // degrees from 0 to the end of a scale

struct Scale {
    int step, steps;  // between two numerals, and how many of those
    float redFrom;    // in the same unit

    int End() const { return step * steps; }
};

// All for the cabin's material. They turn about z, along which the driver looks at them; the lever stands on y.
std::shared_ptr<engine::Mesh> BuildInstruments(const Scale& engineSpeed, const Scale& roadSpeed);  // about kDials, in their hood
std::shared_ptr<engine::Mesh> BuildNeedle();                                                       // pointing up
std::shared_ptr<engine::Mesh> BuildSteeringWheel();
std::shared_ptr<engine::Mesh> BuildLever();

}
