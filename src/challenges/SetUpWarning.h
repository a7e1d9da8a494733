#pragma once

#include <string>
#include <string_view>

#include "engine/core/Component.h"
#include "engine/core/Log.h"
#include "engine/core/SceneObject.h"

namespace QuorvanGames::Wendmoor {

// "Timed Stage Challenge on 'Stage': <problem>"
inline void WarnOfSetUp(std::string_view label, const engine::Component& component, std::string_view problem) {
    engine::Log::Warning(std::string(label) + " on '" + component.Host().name + "': " + std::string(problem));
}

}
