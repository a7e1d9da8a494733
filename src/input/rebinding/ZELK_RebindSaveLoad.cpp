/*
 * Moves the player's binding overrides between the action asset and the preferences, as JSON text.
 * Load checks the text before it touches the actions, applies it, and then unbinds default
 * recovery and winch controls that the player has given to something else. If applying throws, the
 * actions get back the overrides they had, and the refused text is kept under a key of its own.
 * Save writes nothing when neither key is stored and no valid override exists.
 */
#include "input/rebinding/ZELK_RebindSaveLoad.h"

#include <algorithm>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "engine/core/Json.h"
#include "engine/core/Log.h"
#include "engine/core/Preferences.h"
#include "engine/core/Strings.h"
#include "engine/input/InputActions.h"
#include "input/ZELK_InputActions.h"
#include "input/ZELK_InputManager.h"

using engine::InputActions;
using engine::InputBinding;
using engine::Log;
using engine::Preferences;

namespace {

const std::string kNoOverrides = R"({"bindings":[]})";

struct BindingOverride {
    std::string id;
    std::optional<std::string> path, interactions, processors;

    ENGINE_FIELDS(id, path, interactions, processors)
};

struct BindingOverrides {
    std::vector<BindingOverride> bindings;

    ENGINE_FIELDS(bindings)
};

std::shared_ptr<InputActions> PlayersActions() {
    const auto asset = ZELK_InputActions::Instance();
    return asset ? asset->inputActions : nullptr;
}

// Skips blanks before each token, so { "bindings" : [ passes, while an object whose first key is
// another one fails.
bool BeginsWithBindings(std::string_view json) {
    for (const std::string_view token : {"{", "\"bindings\"", ":", "["}) {
        // With only blanks left, or nothing, find_first_not_of returns npos; the minimum keeps
        // remove_prefix within the text.
        json.remove_prefix(std::min(json.find_first_not_of(" \t\r\n"), json.size()));
        if (!json.starts_with(token)) return false;
        json.remove_prefix(token.size());
    }
    return true;
}

// The next save writes over what the player had, so the text goes elsewhere first.
void KeepRefused(const std::string& text, std::string_view reason) {
    Preferences::SetText(ZELK_RebindSaveLoad::RefusedRebindsKey, text);
    Log::Warning("ZELK: the saved controls do not fit this version and were not loaded (" + std::string(reason) +
                 "). They are kept in the preferences under '" + std::string(ZELK_RebindSaveLoad::RefusedRebindsKey) + "'.");
}

}

void ZELK_RebindSaveLoad::Save() {
    const auto actions = PlayersActions();
    if (!actions) return;

    // With nothing loaded and nothing rebound, writing would only wipe out what a second instance has saved meanwhile.
    const std::string overrides = actions->OverridesAsJson();
    // Passing false makes an empty list count as nothing rebound. Once either key is stored the
    // text is written even when empty, so a reset to the defaults replaces the overrides saved
    // before.
    const bool untouched =
        !Preferences::Has(RebindsKey) && !Preferences::Has(LegacyRebindsKey) && !ValidOverrides(*actions, overrides, false);
    if (!untouched) Preferences::SetText(RebindsKey, overrides);
}

void ZELK_RebindSaveLoad::Load() {
    const auto actions = PlayersActions();
    if (!actions) return;

    const bool current = Preferences::Has(RebindsKey);
    const std::string text = Preferences::Text(current ? RebindsKey : LegacyRebindsKey);
    // Under the current key an empty list is a state worth loading. Under the legacy key it fails
    // here but passes the second check, so Load returns without a warning and without keeping a
    // copy.
    if (!ValidOverrides(*actions, text, current)) {
        const bool merelyEmpty = ValidOverrides(*actions, text, true);
        if (!merelyEmpty) KeepRefused(text, "a binding is unknown or the text is damaged");
        return;
    }

    // Taken before the first change, because an exception may leave only a part of the new
    // overrides applied.
    const std::string backup = actions->OverridesAsJson();
    try {
        actions->LoadOverrides(text.empty() ? kNoOverrides : text);
        PreserveAssignedRecoveryControls(*actions);
    } catch (const std::exception& error) {
        actions->LoadOverrides(backup);
        return KeepRefused(text, error.what());
    }
    // Reached only after a successful load, so a refused legacy text is never copied to the
    // current key.
    if (!current) Preferences::SetText(RebindsKey, text);
}

// A single entry with an unknown id, or with none of the three override fields, refuses the whole
// text.
bool ZELK_RebindSaveLoad::ValidOverrides(const InputActions& actions, std::string_view json, bool allowEmpty) {
    if (json.empty()) return allowEmpty;
    if (!BeginsWithBindings(json)) return false;

    const auto overrides = engine::Json::Read<BindingOverrides>(json);
    if (!overrides) return false;
    if (overrides->bindings.empty()) return allowEmpty;
    return std::all_of(overrides->bindings.begin(), overrides->bindings.end(), [&](const BindingOverride& entry) {
        return actions.FindBinding(entry.id) && (entry.path || entry.interactions || entry.processors);
    });
}

void ZELK_RebindSaveLoad::PreserveAssignedRecoveryControls(InputActions& actions) {
    const engine::InputMap* driving = actions.FindMap(ZELK_InputManager::DRIVING_MAP_NAME);
    if (!driving) return;

    std::set<std::string> taken;  // in small letters
    for (const auto& map : actions.Maps())
        for (const auto& action : map->Actions())
            for (const InputBinding& binding : action->Bindings()) {
                const std::string path = engine::Lower(binding.overridePath.value_or(""));
                // An override equal to its own default takes nothing from anyone, and an empty one
                // is an unbinding; neither claims a control.
                if (!path.empty() && path != engine::Lower(binding.path)) taken.insert(path);
            }

    for (const auto& action : driving->Actions()) {
        const std::string& name = action->Name();
        if (!name.starts_with("Recovery ") && name != "Winch Attach" && name != "Winch Detach") continue;
        for (int i = 0; i < std::ssize(action->Bindings()); ++i) {
            const InputBinding& binding = action->Bindings()[i];
            const bool overridden = binding.overridePath || binding.overrideInteractions || binding.overrideProcessors;
            const bool single = binding.kind == InputBinding::Kind::Control || binding.kind == InputBinding::Kind::Part;
            // If the player moved another action to a path that is also a default here, that
            // default gets an empty override, so one press does not trigger both. Bindings with an
            // override of their own are left alone, as are the heads of composites.
            if (single && !overridden && taken.contains(engine::Lower(binding.path))) action->OverridePath(i, "");
        }
    }
}
