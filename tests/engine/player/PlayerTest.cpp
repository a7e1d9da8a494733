// The program from its command line to its exit code.

#include <gtest/gtest.h>

#include <cmath>
#include <filesystem>
#include <fstream>

#include "engine/core/Application.h"
#include "engine/core/Files.h"
#include "engine/core/Scenes.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/player/Player.h"
#include "engine/render/Camera.h"

using namespace engine;

namespace {

// One camera, marked main, is the whole scene: enough to draw a picture from, with nothing that
// writes output or ends the run.
void BuildYard(SceneObject& scene) {
    auto& camera = scene.AddChild("Camera").Add<Camera>();
    camera.background = Color{1, 0, 0, 1};
    camera.isMain = true;
}

struct Ended {
    int exitCode = 0;
    std::string output, errors;
};

// Runs the player in this process with both output streams captured. The scenes are added on each
// call, Yard before Ruin, and the complaint about an unknown scene lists them in that order.
Ended Start(std::vector<std::string> arguments, Player::Demonstration demonstration = {}) {
    Scenes::Add("Scenes/Yard", BuildYard);
    Scenes::Add("Scenes/Ruin", [](SceneObject&) { throw std::runtime_error("it fell down"); });
    // The path takes the place of argv[0]; the help text shows only its last part, "program".
    arguments.insert(arguments.begin(), {"path/to/program", "--headless"});
    std::vector<char*> argv;
    // The pointers lead into the strings themselves, so they are gathered only after the insert,
    // which may move the strings.
    for (std::string& argument : arguments) argv.push_back(argument.data());
    testing::internal::CaptureStdout();
    testing::internal::CaptureStderr();
    Ended ended;
    ended.exitCode = Player::Run(static_cast<int>(argv.size()), argv.data(), "Yard", std::move(demonstration));
    ended.output = testing::internal::GetCapturedStdout();
    ended.errors = testing::internal::GetCapturedStderr();
    return ended;
}

}

TEST(Player, RunsQuietlyForTheGivenTime) {
    // Static, so that the handler needs no capture. It notes the clock when the run quits.
    static double seconds;
    Application::quitting.Add([] { seconds = Time::Now(); });
    const Ended ended = Start({"--seconds", "3"});
    // The event outlives this run; a handler left on it would be called by later runs too.
    Application::quitting.Clear();
    EXPECT_NEAR(seconds, 3, 0.05);
    EXPECT_EQ(ended.exitCode, 0);
    EXPECT_EQ(ended.output + ended.errors, "");
}

TEST(Player, KeepsTheGivenFrameRate) {
    // Sends the measured rate out as the exit code. Frames of 0.04 s give 1 / 0.04 = 25; rounding
    // keeps a quotient just below 25 from being cut to 24.
    const auto tellRate = [](std::optional<double>) -> Routine {
        co_await NextFrame();
        Application::Quit(static_cast<int>(std::lround(1 / Time::Delta())));
    };
    EXPECT_EQ(Start({"--frame-rate", "25"}, tellRate).exitCode, 25);
    EXPECT_EQ(Start({}, tellRate).exitCode, 60);
}

TEST(Player, LetsADemonstrationActAndJudge) {
    // Static rather than captured: a coroutine made from a lambda does not keep its captures alive
    // once the lambda is gone.
    static std::string seen;
    seen.clear();
    const Ended ended = Start({"--seconds", "5"}, [](std::optional<double> seconds) -> Routine {
        seen += Scenes::ActiveName();
        const auto frame = Time::FrameCount();
        co_await NextFrame();
        seen += " " + std::to_string(Time::FrameCount() - frame);
        // Longer than the 5 s on the command line, yet the exit code 5 below comes from the
        // routine. With a demonstration the time is handed to it and does not end the run.
        co_await Seconds(20);
        Application::Quit(static_cast<int>(seconds.value_or(0)));
    });
    EXPECT_EQ(seen, "Yard 1");
    EXPECT_EQ(ended.exitCode, 5);
    EXPECT_EQ(Start({}, [](std::optional<double>) -> Routine { co_await NextFrame(); }).exitCode, 0);
    EXPECT_EQ(Start({},
                    [](std::optional<double>) -> Routine {
                        co_await NextFrame();
                        throw std::runtime_error("the car rolled over");
                    })
                  .exitCode,
              1);
}

TEST(Player, TellsWhatItDoesNotUnderstand) {
    const Ended unknown = Start({"--scene", "Moon"});
    EXPECT_EQ(unknown.exitCode, 2);
    EXPECT_EQ(unknown.errors, "There is no scene 'Moon'. These are known:\n  Scenes/Yard\n  Scenes/Ruin\n");

    struct Case {
        std::vector<std::string> arguments;
        const char* complaint;
    };
    for (const Case& each : {Case{{"--fly"}, "There is no option '--fly'."},
                             {{"--seconds"}, "--seconds needs a value."},
                             {{"--seconds", "ten"}, "--seconds needs a number, not 'ten'."},
                             {{"--frame-rate", "0"}, "--frame-rate needs a whole number above 0, not '0'."},
                             {{"--speed", "slow"}, "--speed is real or fast, not 'slow'."}}) {
        const Ended ended = Start(each.arguments);
        EXPECT_EQ(ended.exitCode, 2);
        EXPECT_TRUE(ended.errors.starts_with(each.complaint)) << ended.errors;
    }
    const Ended help = Start({"--help"});
    EXPECT_EQ(help.exitCode, 0);
    EXPECT_TRUE(help.output.starts_with("program [options]\n")) << help.output;
    // Ruin is known, but building it throws. That is a failure of the run, 1, and not of the
    // command line, 2.
    EXPECT_EQ(Start({"--scene", "Ruin"}).exitCode, 1);
}

TEST(Player, WritesThePictureOfTheLastFrame) {
    const std::filesystem::path file = Files::DataFolder() / "last.png";
    const Ended ended = Start({"--seconds", "0.1", "--picture", file.string()});
    ASSERT_EQ(ended.exitCode, 0) << ended.errors;
    std::ifstream picture(file, std::ios::binary);
    // A PNG has 8 bytes of signature, 8 of chunk length and type, then width and height in 4 bytes
    // each, highest first. The low two bytes are enough here: 7 << 8 | 128 = 1920.
    unsigned char header[24]{};
    picture.read(reinterpret_cast<char*>(header), sizeof header);
    EXPECT_EQ(std::string(reinterpret_cast<char*>(header) + 1, 3), "PNG");
    EXPECT_EQ(header[18] << 8 | header[19], 1920);
    EXPECT_EQ(header[22] << 8 | header[23], 1080);
    // /dev/null is no folder, so no file can be made below it.
    EXPECT_EQ(Start({"--seconds", "0.1", "--picture", "/dev/null/last.png"}).exitCode, 1);

    // An empty folder is the telling case, because std::filesystem::remove would delete it, while
    // it refuses a full one.
    const std::filesystem::path folder = Files::DataFolder() / "empty";
    std::filesystem::create_directory(folder);
    EXPECT_EQ(Start({"--seconds", "0.1", "--picture", folder.string()}).exitCode, 1);
    EXPECT_TRUE(std::filesystem::is_directory(folder));
}
