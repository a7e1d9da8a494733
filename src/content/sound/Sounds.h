#pragma once

class ZELK_Settings;

namespace content {

void AddSounds(ZELK_Settings& settings);  // the mixer, and the clips that a vehicle has unless it is given others

}
