/*
 * Checks that overridden control paths come through saving and loading, and that the conflict
 * lookup names the action holding a control. Overrides are set on the player's InputActions,
 * travel as text through Preferences by way of ZELK_RebindSaveLoad, and are read back as effective
 * paths. The Rebinds fixture clears the stored keys, so its tests write the text they need, while
 * SurviveARestart leaves the loading to ZELK_SceneManager.
 */
#include <gtest/gtest.h>

#include "engine/core/Files.h"
#include "engine/core/Preferences.h"
#include "input/rebinding/ZELK_BindingRules.h"
#include "input/rebinding/ZELK_RebindSaveLoad.h"
#include "tests/input/Player.h"
#include "vehicle/ZELK_SceneManager.h"

using engine::InputActions;
using engine::Preferences;

namespace {

// The action must exist and have that binding, since neither is checked. An override counts ahead
// of the default, even an empty one.
std::string PathOf(const InputActions& actions, const char* action, int binding = 0) {
    return actions.Find(action)->Bindings()[binding].EffectivePath();
}

// Each test has preferences of its own.
class Rebinds : public testing::Test {
protected:
    Rebinds() {
        // The player is a member and so is built before this body. Clearing the keys this late is
        // enough, because a new Player alone still has its default paths, as SurviveARestart
        // shows.
        for (const char* key : {"ZELK_Rebinds", "rebinds", "ZELK_Rebinds_Refused"}) Preferences::Remove(key);
    }
    Player player;
};

}

TEST(RebindsOfAPlayer, SurviveARestart) {
    {
        Player player;
        ZELK_SceneManager::Instance();
        player.actions.Find("Vehicle/Throttle")->OverridePath(0, "<Keyboard>/u");
        // An empty override is a choice of its own and differs from none: it must come back as "",
        // not as the default path.
        player.actions.Find("Vehicle/Handbrake")->OverridePath(0, "");
    }
    Player player;
    EXPECT_EQ(PathOf(player.actions, "Vehicle/Throttle"), "<Keyboard>/w");
    ZELK_SceneManager::Instance();
    EXPECT_EQ(PathOf(player.actions, "Vehicle/Throttle"), "<Keyboard>/u");
    EXPECT_EQ(PathOf(player.actions, "Vehicle/Handbrake"), "");
    EXPECT_EQ(PathOf(player.actions, "Vehicle/Brake"), "<Keyboard>/s");
}

TEST_F(Rebinds, AreOnTheDiskOnceTheAppIsPaused) {
    ZELK_SceneManager::Instance();
    player.actions.Find("Vehicle/Throttle")->OverridePath(0, "<Keyboard>/f9");
    player.app.SetPaused(true);
    EXPECT_NE(engine::Files::ReadText(engine::Files::DataFolder() / "preferences.json").find("<Keyboard>/f9"), std::string::npos);
}

TEST_F(Rebinds, TakeOverTheTextOfOlderBuilds) {
    player.actions.Find("Vehicle/Throttle")->OverridePath(0, "<Keyboard>/u");
    const std::string text = player.actions.OverridesAsJson();
    // Without this the path u could be left over from the first line instead of coming from the
    // loaded text.
    player.actions.Find("Vehicle/Throttle")->ClearOverride(0);
    Preferences::SetText(ZELK_RebindSaveLoad::LegacyRebindsKey, text);
    ZELK_RebindSaveLoad::Load();
    EXPECT_EQ(PathOf(player.actions, "Vehicle/Throttle"), "<Keyboard>/u");
    EXPECT_EQ(Preferences::Text(ZELK_RebindSaveLoad::RebindsKey), text);
}

TEST_F(Rebinds, KeepATextThatCannotBeLoaded) {
    const std::string known = player.actions.Find("Vehicle/Brake")->Bindings()[0].id;
    const std::string unknown = "00000000-0000-0000-0000-000000000001";
    // Loading is all or nothing. The fifth text has a usable entry for Brake next to an unknown
    // id, and Brake must still keep s. The third differs from the accepted empty list in the next
    // test by its version member alone.
    for (const std::string& text : {
             std::string("not JSON"),
             std::string(200000, ' ') + "not JSON",
             std::string(R"({"version":1,"bindings":[]})"),
             R"({"bindings":[{"id":")" + known + R"("}]})",
             R"({"bindings":[{"id":")" + known + R"(","path":"<Keyboard>/x"},{"id":")" + unknown + R"(","path":"<Keyboard>/y"}]})",
             R"({"bindings":[{"id":")" + known + R"(","path":7}]})",
         }) {
        player.actions.Find("Vehicle/Throttle")->OverridePath(0, "<Keyboard>/u");
        Preferences::SetText(ZELK_RebindSaveLoad::RebindsKey, text);
        ZELK_RebindSaveLoad::Load();
        // Save writes the overrides in force over the rebinds key, so the refused text survives
        // only if it has been copied to the refused key.
        ZELK_RebindSaveLoad::Save();
        EXPECT_EQ(PathOf(player.actions, "Vehicle/Throttle"), "<Keyboard>/u") << text;
        EXPECT_EQ(PathOf(player.actions, "Vehicle/Brake"), "<Keyboard>/s") << text;
        EXPECT_EQ(Preferences::Text(ZELK_RebindSaveLoad::RefusedRebindsKey), text);
    }
}

TEST_F(Rebinds, AnEmptyTextClearsThemOnlyUnderTheCurrentKey) {
    const auto load = [&](std::string_view key, std::string_view text) {
        player.actions.Find("Vehicle/Throttle")->OverridePath(0, "<Keyboard>/u");
        Preferences::SetText(key, text);
        ZELK_RebindSaveLoad::Load();
        Preferences::Remove(key);
        return PathOf(player.actions, "Vehicle/Throttle");
    };
    for (const char* text : {"", R"({"bindings":[]})"}) {
        EXPECT_EQ(load(ZELK_RebindSaveLoad::LegacyRebindsKey, text), "<Keyboard>/u") << text;
        EXPECT_EQ(load(ZELK_RebindSaveLoad::RebindsKey, text), "<Keyboard>/w") << text;
    }
    EXPECT_FALSE(Preferences::Has(ZELK_RebindSaveLoad::RefusedRebindsKey));
}

TEST_F(Rebinds, AKeyThatThePlayerGaveAwayLeavesTheWinch) {
    player.actions.Find("Vehicle/Throttle")->OverridePath(0, "<Keyboard>/G");
    ZELK_RebindSaveLoad::Save();
    ZELK_RebindSaveLoad::Load();
    // Winch Attach was not overridden here; the load empties it because Throttle now holds its
    // key, while Detach on h is left alone.
    EXPECT_EQ(PathOf(player.actions, "Vehicle/Winch Attach"), "");
    EXPECT_EQ(PathOf(player.actions, "Vehicle/Winch Detach"), "<Keyboard>/h");
}

TEST_F(Rebinds, ConflictsNameWhoUsesTheControl) {
    struct Case {
        const char* action;
        int binding;
        const char* path;
        const char* conflict;
    };
    const int padSteering = 0, keySteeringLeft = 2;
    // A path conflicts also with another part of the same action: d for the left key of Steering
    // names its right one. The binding being changed does not count, so w for Throttle gives an
    // empty string, as does y, which nobody uses.
    for (const Case& c : {
             Case{"Vehicle/Throttle", 0, "<Keyboard>/s", "Input already used by Brake."},
             Case{"Vehicle/Throttle", 0, "<Keyboard>/a", "Input already used by Steering (Left)."},
             Case{"Vehicle/Throttle", 0, "<Keyboard>/leftArrow", "Input already used by Steering (Left)."},
             Case{"Vehicle/Throttle", 0, "<Keyboard>/j", "Input already used by Recovery Cable (Out)."},
             Case{"Vehicle/Throttle", 0, "<Keyboard>/w", ""},
             Case{"Vehicle/Throttle", 0, "<Keyboard>/y", ""},
             Case{"Vehicle/Throttle", 0, "<Keyboard>/shift", "Input already used by Nitrous."},  // either shift key
             Case{"Vehicle/Steering", keySteeringLeft, "<Keyboard>/d", "Input already used by Steering (Right)."},
             Case{"Vehicle/Steering", padSteering, "<Gamepad>/rightStick/x", "Input already used by Look Around."},
             Case{"Vehicle/Handbrake", 1, "<Gamepad>/leftStick/left", "Input already used by Steering."},  // bits of its x
             Case{"Vehicle/Handbrake", 1, "<Gamepad>/leftStick/up", "Input already used by Recovery Stick Vertical."},
         })
        EXPECT_EQ(ZELK_BindingRules::FindBindingConflict(*player.actions.Find(c.action), c.binding, c.path), c.conflict) << c.path;
}
