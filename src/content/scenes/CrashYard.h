#pragma once

namespace content {

inline constexpr const char* kCrashYard = "Scenes/CrashYard";

void AddCrashYardCard();  // all that wrecks a car, side by side, and the repair bay

}
