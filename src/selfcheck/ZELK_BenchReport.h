#pragma once

#include <optional>
#include <string>
#include <string_view>

// Where a bench keeps what it measured: <data folder>/<folder>/<prefix><local date and time><extension>
struct ZELK_BenchReport {
    std::string folder, prefix, extension;

    inline static int failures = 0;  // reports that could not be written

    // The file's full path. None: it could not be written, and a warning says why.
    std::optional<std::string> Write(std::string_view text) const;
};
