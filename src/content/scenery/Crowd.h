#pragma once

#include <array>
#include <map>
#include <random>

#include "content/scenery/ColoredMesh.h"

namespace engine {
class SceneObject;
}

namespace content {

// Spectators who cheer. They throw no shadows, which under a roof nobody would miss.
class Crowd {
public:
    explicit Crowd(unsigned seed) : chance(seed) {}

    void Seat(engine::Vector3 edge);                // of a step, on which mostly somebody sits and looks back along z
    void Finish(engine::SceneObject& stand) const;  // in whose frame the places were given

private:
    using Block = std::array<ColoredMesh, 3>;  // from near to far

    std::minstd_rand chance;
    std::map<int, Block> blocks;  // from left to right, each a mesh of its own
};

}
