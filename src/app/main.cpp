#include "content/Content.h"
#include "content/Demonstration.h"
#include "content/scenes/FreeDrive.h"

int main(int argc, char** argv) {
    content::RegisterContent();
    return engine::Player::Run(argc, argv, content::kFreeDrive, content::Demonstrate());
}
