#include "content/Content.h"
#include "content/scenes/FreeDrive.h"
#include "engine/player/Player.h"

int main(int argc, char** argv) {
    content::RegisterContent();
    return engine::Player::Run(argc, argv, content::kFreeDrive);
}
