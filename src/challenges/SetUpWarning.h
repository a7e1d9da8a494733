/*
 * Words and logs warnings about a wrongly set up scene in one common form that names the object
 * concerned. WarnOfSetUp sends its text through SetUpMessage, and WarnWithoutEventSystem uses it
 * only if the world holds no CanvasInput.
 */
#pragma once

#include <string>
#include <string_view>

#include "engine/core/Component.h"
#include "engine/core/Log.h"
#include "engine/core/SceneObject.h"
#include "engine/core/World.h"
#include "engine/ui/CanvasInput.h"

namespace QuorvanGames::Wendmoor {

// "Timed Stage Challenge on 'Stage': <problem>"
inline std::string SetUpMessage(std::string_view label, const engine::Component& component, std::string_view problem) {
    // Label and problem become strings first, as a string and a string_view cannot be joined by +
    // before C++26.
    return std::string(label) + " on '" + component.Host().name + "': " + std::string(problem);
}

inline void WarnOfSetUp(std::string_view label, const engine::Component& component, std::string_view problem) {
    engine::Log::Warning(SetUpMessage(label, component, problem));
}

inline void WarnWithoutEventSystem(std::string_view label, const engine::Component& hud) {
    if (!engine::World::Find<engine::CanvasInput>())
        WarnOfSetUp(label, hud, "the scene has no UI event system, so the HUD buttons do not respond. Add a CanvasInput to it.");
}

// These views point to literals, which last as long as the program, so they may be kept.
inline constexpr std::string_view kAssignChallenge = "ASSIGN THE CHALLENGE ON THIS HUD";
inline constexpr std::string_view kNoVehicle =
    "Vehicle is not assigned. Drag the ZELK vehicle from the Hierarchy, or set the Vehicle property after you spawn it.";
inline constexpr std::string_view kTemplateVehicle = "Vehicle refers to a template asset. Drag the vehicle from the scene hierarchy.";

}
