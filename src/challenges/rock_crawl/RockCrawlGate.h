#pragma once

#include <optional>

#include "engine/core/Component.h"

namespace QuorvanGames::Wendmoor::RockCrawl {

// An opening about its object's place, crossed along its forward.
class RockCrawlGate : public engine::Component {
public:
    float width = 4.6f, height = 4;  // m

    // The share of the way, 0..1, at which it leads through the opening from the back.
    std::optional<float> TryGetCrossing(engine::Vector3 previousPosition, engine::Vector3 position) const {
        const engine::Vector3 a = Host().PointToLocal(previousPosition), b = Host().PointToLocal(position);
        if (a.z > 0 || b.z <= 0) return {};
        const float fraction = -a.z / (b.z - a.z);
        const engine::Vector3 off = glm::abs(engine::Mix(a, b, fraction));
        return off.x <= width / 2 && off.y <= height / 2 ? std::optional(fraction) : std::nullopt;
    }
};

}
