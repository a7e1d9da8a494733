#pragma once

#include <string>
#include <vector>

class ZELK_ReplayClipIO {
public:
    static std::vector<std::string> List() { return {}; }  // full paths, the newest first
};
