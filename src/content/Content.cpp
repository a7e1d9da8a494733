#include "content/Content.h"

#include "content/Grounds.h"
#include "content/InputContent.h"
#include "content/Layers.h"
#include "content/Settings.h"
#include "content/scenes/Scenes.h"
#include "content/vehicles/Vehicles.h"

void content::RegisterContent() {
    NameLayers();
    AddSettings();
    AddGrounds();
    AddInputActions();
    AddVehicles();
    AddScenes();
}
