/*
 * Registers the content before anything uses it, then runs the player from the hub scene and
 * returns its result.
 */
#include "content/Content.h"
#include "content/Demonstration.h"
#include "content/panels/ProgramIcon.h"
#include "content/scenes/Hub.h"

int main(int argc, char** argv) {
    content::RegisterContent();
    return engine::Player::Run(argc, argv, content::kHub, content::Demonstrate(),
                               {.title = "Wendmoor · ZELK vehicle simulation", .icon = content::DrawProgramIcon()});
}
