#pragma once

#include <string_view>

namespace engine {
class InputActions;
}

// Remembers which controls the player has rebound.
class ZELK_RebindSaveLoad {
public:
    static constexpr std::string_view RebindsKey = "ZELK_Rebinds";
    static constexpr std::string_view LegacyRebindsKey = "rebinds";                // of older builds, read when the other is absent
    static constexpr std::string_view RefusedRebindsKey = "ZELK_Rebinds_Refused";  // keeps a text that could not be loaded

    static void Save();
    static void Load();

    static bool ValidOverrides(const engine::InputActions& actions, std::string_view json, bool allowEmpty);
    static void PreserveAssignedRecoveryControls(engine::InputActions& actions);  // unbinds winch keys that the player gave away
};
