#pragma once

#include "engine/player/Player.h"

namespace content {

// Shows without anybody watching that the program works: an AI driver takes the player's car round the road, and lines of text
// tell how. The run fails when the car gets stuck or leaves the road, or when any warning or error is logged from now on.
// In the scene of a self-check, that runs instead.
engine::Player::Demonstration Demonstrate();

}
