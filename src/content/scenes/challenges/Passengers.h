#pragma once

#include <vector>

#include "challenges/minibus_route/Passenger.h"

namespace content {

// People in several clothes. Their models hang below the parent, out of sight.
std::vector<QuorvanGames::Wendmoor::MinibusRoute::PassengerStyle> AddPassengerStyles(engine::SceneObject& parent);

}
