// Files and preferences, whose failures must not cost the user what was there before.
#include <gtest/gtest.h>

#include <string>

#include "engine/core/Application.h"
#include "engine/core/Component.h"
#include "engine/core/Files.h"
#include "engine/core/Log.h"
#include "engine/core/Preferences.h"
#include "engine/core/World.h"

using namespace engine;
namespace fs = std::filesystem;

namespace {

// A data folder of its own for each test.
class Storage : public testing::Test {
protected:
    // Both paths are read before the switch. Afterwards, DataFolder would already answer with the
    // test's own folder, and TearDown could not restore the former one.
    void SetUp() override {
        folder = Files::DataFolder() / testing::UnitTest::GetInstance()->current_test_info()->name();
        before = Files::DataFolder();
        Files::SetDataFolder(folder);
    }
    void TearDown() override { Files::SetDataFolder(before); }

    fs::path folder, before;
};
using FilesTest = Storage;
using PreferencesTest = Storage;

// Sets a preference at the last possible moment. The key looks like a path and the value holds a
// character beyond ASCII, and both must come back unchanged.
class SavesAtTheEnd : public Component {
public:
    void OnDestroy() override { Preferences::SetText("last/../car", "W\u00fcrger"); }
};

int warnings = 0;
// A plain function, so that the same address serves to add and to remove the listener; the count
// is therefore a global that the test resets.
void CountWarning(const std::string&, const std::string&, Log::Kind kind) { warnings += kind == Log::Kind::Warning; }

}

TEST_F(FilesTest, ReplaceTextAsAWhole) {
    const fs::path file = folder / "reports" / "today.txt";
    Files::WriteText(file, "first, and longer");
    Files::WriteText(file, "second");
    EXPECT_EQ(Files::ReadText(file), "second");
    // Counts all entries of the folder, so a helper file left behind by either write would show.
    EXPECT_EQ(std::distance(fs::directory_iterator(folder / "reports"), {}), 1);
}

TEST_F(FilesTest, TellPathAndReasonOfAFailure) {
    // A plain file stands where the next path needs a folder, which makes the write fail. The
    // message must name that path and give the system's reason, and the file must keep its text.
    Files::WriteText(folder / "file", "text");
    try {
        Files::WriteText(folder / "file" / "below.txt", "text");
        FAIL();
    } catch (const std::exception& error) {
        EXPECT_NE(std::string(error.what()).find(folder / "file"), std::string::npos) << error.what();
        EXPECT_NE(std::string(error.what()).find("Not a directory"), std::string::npos) << error.what();
    }
    EXPECT_THROW(Files::ReadText(folder / "nothing"), std::exception);
    EXPECT_EQ(Files::ReadText(folder / "file"), "text");
}

TEST_F(FilesTest, AreListedBesideALinkThatLeadsNowhere) {
    Files::WriteText(folder / "a.clip", "");
    // The link names itself as its target, so asking for its type gives an error and not just the
    // answer that it is missing. The listing has to pass over that.
    fs::create_symlink("b.clip", folder / "b.clip");
    EXPECT_EQ(Files::List(folder, ".clip"), std::vector{folder / "a.clip"});
}

TEST_F(FilesTest, AreWrittenBehindLinksAlsoWhenMissing) {
    fs::create_symlink("second", folder / "first");
    // The chain goes through a relative and an absolute link to a file whose folder does not exist
    // yet. The first round creates both, the second replaces the file, and replacing a link
    // instead of its target would fail the last check.
    fs::create_symlink(folder / "new" / "file", folder / "second");
    for (const char* const text : {"one", "two"}) {
        Files::WriteText(folder / "first", text);
        EXPECT_EQ(Files::ReadText(folder / "new" / "file"), text);
        EXPECT_TRUE(fs::is_symlink(folder / "first") && fs::is_symlink(folder / "second"));
    }
    fs::create_symlink("itself", folder / "itself");
    EXPECT_THROW(Files::WriteText(folder / "itself", ""), fs::filesystem_error);
    // Read as text, this target leads back to the link; followed by the file system, it fails at
    // the missing folder. Only the end of the call is checked, not its result.
    fs::create_symlink("missing/../circle", folder / "circle");
    Files::WriteText(folder / "circle", "");  // comes to an end
}

TEST_F(FilesTest, MakeNamesSafe) {
    EXPECT_EQ(Files::SafeName("a/b: c"), "a_b: c");
    // Left as it is, this name would mean the parent folder.
    EXPECT_EQ(Files::SafeName(".."), "__");
}

// The inner block ends the application, so the destroy hook runs before anything is read back.
TEST_F(PreferencesTest, SurviveARestartAlsoWhenSetInADestroyHook) {
    {
        Application run{{.simulatedClock = true}};
        World::Create("Car").Add<SavesAtTheEnd>();
        Preferences::SetInt("runs", -3);
        Preferences::SetFloat("volume", 0.1f);
        run.RunFrame();
    }
    // Changing the data folder drops the values held in memory. Going there and back therefore
    // acts as a restart, and what follows comes from the file.
    Files::SetDataFolder(before);
    EXPECT_FALSE(Preferences::Has("runs"));
    Files::SetDataFolder(folder);
    EXPECT_EQ(Preferences::Text("last/../car"), "W\u00fcrger");
    EXPECT_EQ(Preferences::Int("runs"), -3);
    EXPECT_EQ(Preferences::Float("volume"), 0.1f);
    EXPECT_EQ(Preferences::Float("runs", 5), 5);  // of another kind
    Preferences::Remove("runs");
    EXPECT_FALSE(Preferences::Has("runs"));
}

TEST_F(PreferencesTest, StartAnewBesideADamagedFile) {
    Files::WriteText(folder / "preferences.json", "{\"volume\":");
    Log::written.Add(&CountWarning);
    warnings = 0;
    // The first question reads the file, which yields the fallback and one warning. The second
    // question must not warn again.
    EXPECT_EQ(Preferences::Float("volume", 0.5f), 0.5f);
    EXPECT_FALSE(Preferences::Has("volume"));
    EXPECT_EQ(warnings, 1);
    Log::written.Remove(&CountWarning);
    // The damaged text is kept under another name, so its content is not lost.
    EXPECT_EQ(Files::ReadText(folder / "preferences.broken.json"), "{\"volume\":");
}

TEST_F(PreferencesTest, WaitForAFileThatCantBeReadNow) {
    const fs::path file = folder / "preferences.json", elsewhere = folder / "elsewhere.json";
    Files::WriteText(elsewhere, R"({"runs":1,"volume":2})");
    fs::create_directory(file);  // as unreadable as one of another user
    EXPECT_FALSE(Preferences::Has("volume"));
    EXPECT_FALSE(Preferences::InReach());
    // Values can still be set while the file is out of reach, but saving throws, as it would
    // otherwise replace content that nobody has read.
    Preferences::SetInt("runs", 5);
    Preferences::SetInt("best", 3);
    EXPECT_THROW(Preferences::Save(), PreferencesError);

    fs::remove(file);
    fs::create_symlink(elsewhere, file);
    // Stands for a write that was cut short earlier; the count at the end expects it to be gone,
    // leaving the link and its target.
    Files::WriteText(folder / "elsewhere.json.unfinished-123456", "cut short");
    EXPECT_EQ(Preferences::Int("volume"), 2);
    Preferences::Save();
    // For runs the file's 1 wins over the 5 set while it could not be read. The file has no best,
    // so that value is added.
    EXPECT_EQ(Files::ReadText(elsewhere), R"({"best":3,"runs":1,"volume":2})");
    EXPECT_TRUE(fs::is_symlink(file));
    EXPECT_EQ(std::distance(fs::directory_iterator(folder), {}), 2);
}

TEST_F(PreferencesTest, KeepTheirValuesWhenSomethingFails) {
    Preferences::SetText("name", "good");
    // The byte 0xff never occurs in UTF-8. The text is refused before it replaces the old value.
    EXPECT_THROW(Preferences::SetText("name", "bad \xff"), PreferencesError);
    EXPECT_EQ(Preferences::Text("name"), "good");

    fs::remove_all(folder);
    // A file in place of the folder makes saving fail. The values stay in memory, so the second
    // attempt can create the folder and write them.
    Files::WriteText(folder, "a file where the folder should be");
    EXPECT_THROW(Preferences::Save(), PreferencesError);
    fs::remove(folder);
    Preferences::Save();
    EXPECT_NE(Files::ReadText(folder / "preferences.json").find("good"), std::string::npos);
}

TEST_F(PreferencesTest, KeepWhatASecondInstanceHasSaved) {
    Files::WriteText(folder / "preferences.json", R"({"both":1,"gone":1})");
    // Sets the value that is already there, which does not count as a change, so the 5 of the
    // other instance survives. Only ours and the removal of gone are carried into the newer file.
    Preferences::SetInt("both", 1);
    Preferences::SetInt("ours", 2);
    Preferences::Remove("gone");
    Files::WriteText(folder / "preferences.json", R"({"both":5,"gone":1,"theirs":3})");
    Preferences::Save();
    EXPECT_EQ(Files::ReadText(folder / "preferences.json"), R"({"both":5,"ours":2,"theirs":3})");
}

TEST_F(PreferencesTest, SetAsideAFileThatIsNestedTooDeeply) {
    // The brackets match, so the text is well formed, but a parser that calls itself for each
    // level could run out of stack. The file is treated as unusable and a new one is written.
    Files::WriteText(folder / "preferences.json", "{\"a\":" + std::string(200000, '[') + std::string(200000, ']') + "}");
    Preferences::SetInt("runs", 1);
    Preferences::Save();
    EXPECT_EQ(Files::ReadText(folder / "preferences.json"), R"({"runs":1})");
}
