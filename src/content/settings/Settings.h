#pragma once

namespace content {

// The behaviour presets, in the order of the settings.
enum Preset { kBalanced, kDrift, kRace, kArcade };

void AddSettings();

}
