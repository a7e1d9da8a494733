/*
 * Registers layers, shaders, settings, assets, vehicles and scenes in one sequence, and keeps a
 * flag by which code that builds from them can insist that this has happened.
 */
#include "content/Content.h"

#include <stdexcept>

#include "content/effects/LightMaterials.h"
#include "content/panels/Fonts.h"
#include "content/scenes/Scenes.h"
#include "content/settings/Grounds.h"
#include "content/settings/InputContent.h"
#include "content/settings/Layers.h"
#include "content/settings/Settings.h"
#include "content/vehicles/Vehicles.h"
#include "content/workshop/Catalog.h"

static bool registered = false;

void content::RegisterContent() {
    // Set first, so RequireContent already passes for whatever the calls below run.
    registered = true;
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

void content::RequireContent() {
    if (!registered) throw std::logic_error("Call content::RegisterContent() before anything is built of it, best at the start of main().");
}
