#include "content/Content.h"

#include "content/effects/LightMaterials.h"
#include "content/panels/Fonts.h"
#include "content/scenes/Scenes.h"
#include "content/settings/Grounds.h"
#include "content/settings/InputContent.h"
#include "content/settings/Layers.h"
#include "content/settings/Settings.h"
#include "content/vehicles/Vehicles.h"
#include "content/workshop/Catalog.h"

void content::RegisterContent() {
    NameLayers();
    AddLightShaders();
    AddSettings();
    AddGrounds();
    AddInputActions();
    AddFonts();
    catalog::AddAssets();
    AddVehicles();
    AddScenes();
}
