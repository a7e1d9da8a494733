#pragma once

#include <string_view>

// The release of the package, as reports name it.
struct ZELK_Version {
    static constexpr std::string_view version = "1.0.0";
};
