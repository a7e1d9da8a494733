#pragma once

// Everything that the program offers to drive, and to drive on, built in code.
namespace content {

// Names the layers, and registers all assets and scenes. Each is built when it is first asked for.
void RegisterContent();

void RequireContent();  // throws if that was forgotten

}
