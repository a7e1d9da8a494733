#include "content/scenes/Scenes.h"

#include "content/scenes/FreeDrive.h"
#include "engine/core/Scenes.h"

void content::AddScenes() { engine::Scenes::Add(kFreeDrive, &BuildFreeDrive); }
