#include "engine/player/CommandLine.h"

#include <charconv>
#include <cmath>
#include <cstdlib>
#include <string_view>

namespace engine {

CommandLine CommandLine::Parse(int argc, const char* const* argv) {
    CommandLine line;
    for (int i = 1; i < argc; ++i) {
        const std::string_view option = argv[i];
        const auto value = [&]() -> std::string {
            if (i + 1 == argc) throw Error(std::string(option) + " needs a value.");
            return argv[++i];
        };
        if (option == "--help" || option == "-h") {
            line.help = true;
        } else if (option == "--scene") {
            line.scene = value();
        } else if (option == "--headless") {
            line.headless = true;
        } else if (option == "--seconds") {
            const std::string text = value();
            char* end = nullptr;
            const double seconds = std::strtod(text.c_str(), &end);
            if (text.empty() || *end || !std::isfinite(seconds) || seconds < 0)
                throw Error("--seconds needs a number, not '" + text + "'.");
            line.seconds = seconds;
        } else if (option == "--frame-rate") {
            const std::string text = value();
            int rate = 0;
            const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), rate);
            if (error != std::errc() || *end || rate <= 0) throw Error("--frame-rate needs a whole number above 0, not '" + text + "'.");
            line.frameRate = rate;
        } else if (option == "--picture") {
            line.picture = value();
        } else if (option == "--speed") {
            const std::string text = value();
            if (text != "real" && text != "fast") throw Error("--speed is real or fast, not '" + text + "'.");
            line.speed = text == "real" ? Speed::Real : Speed::Fast;
        } else {
            throw Error("There is no option '" + std::string(option) + "'.");
        }
    }
    return line;
}

std::string CommandLine::Help() {
    return "  --scene NAME        starts in this scene\n"
           "  --headless          runs without window and sound card, as it does where there is no display\n"
           "  --seconds N         ends after N seconds of the game's clock\n"
           "  --frame-rate N      frames a second (without it: 60, in a window the display's own)\n"
           "  --picture FILE      writes the last frame as PNG\n"
           "  --speed real|fast   like a clock, or as fast as possible (without a window: fast)\n"
           "  --help              shows this text\n";
}

}
