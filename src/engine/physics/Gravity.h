#pragma once

namespace engine {

inline constexpr float kStandardGravity = 9.81f;  // m/s2, one g; Physics::gravity is what pulls in the scene

}
