/*
 * Lamp colours follow directly from the challenge's state and remaining countdown in each frame,
 * so nothing is remembered here and a reset shows by itself. Show does the writing and passes over
 * whatever is unassigned or already right.
 */
#include "challenges/drag_racing/DragRaceLights.h"

#include "challenges/SetUpWarning.h"
#include "engine/render/Visual.h"

using namespace engine;

namespace QuorvanGames::Wendmoor::DragRacing {

using enum DragRaceState;

namespace {

constexpr std::string_view kLabel = "Drag Race Lights";

void Show(const Ref<Visual>& lamp, const std::shared_ptr<Material>& material) {
    if (!lamp || !material) return;
    if (lamp->materials.empty()) lamp->materials.push_back(material);
    else if (lamp->materials[0] != material) lamp->materials[0] = material;
}

}

void DragRaceLights::OnStart() {
    if (!challenge) WarnOfSetUp(kLabel, *this, "Challenge is not assigned. Drag the Drag Race from the Hierarchy.");
    else if (!off || !amber || !green || !red) WarnOfSetUp(kLabel, *this, "assign the Off, Amber, Green and Red materials.");
}

void DragRaceLights::OnFrame() {
    if (!challenge) return;
    // The tree of a lane that is not in use is treated as Staging, which leaves all its lamps on
    // the off material.
    const DragRaceState state = laneIndex == challenge->ActiveLane() ? challenge->State() : Staging;
    // Grows from 0 to the number of lamps. With three lamps and half the countdown left it is 1.5,
    // so lamps 0 and 1 are amber and lamp 2 is off.
    const double due = (1 - challenge->CountdownRemaining() / challenge->CountdownSeconds()) * static_cast<double>(amberLights.size());
    // The first one is not left to the rounding of the clock.
    for (std::size_t i = 0; i < amberLights.size(); ++i)
        Show(amberLights[i], state == Countdown && (i == 0 || due >= static_cast<double>(i)) ? amber : off);
    Show(greenLight, state == Green || state == Racing ? green : off);
    Show(redLight, state == FalseStart || state == OutOfLane ? red : off);
}

}
