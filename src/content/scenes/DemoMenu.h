#pragma once

namespace content {

inline constexpr const char* kDemoMenu = "Scenes/DemoMenu";

// A second menu, for programmers, with its small examples and the registry of their paths. Only "--scene DemoMenu" leads there.
void AddDemoScenes();

}
