// A vehicle's lamps, its contact shadow, and what is left out of it from afar.

#include "content/effects/Lamps.h"
#include "content/settings/Layers.h"
#include "content/vehicles/VehicleBuilder.h"
#include "effects/lights/ZELK_LightCones.h"
#include "effects/lights/ZELK_Lights.h"
#include "effects/particles/ZELK_FakeShadow.h"
#include "effects/rig/ZELK_Lod.h"
#include "engine/core/SceneObject.h"
#include "engine/render/Visual.h"

using namespace engine;

// Needs the looks that AddBodyLooks has filled: their lenses become the lamps, and a vehicle whose
// spec places no light bar has no beacons and so gets no police lights.
void content::AddLights(SceneObject& root, const VehicleLooks& looks) {
    SceneObject& lights = root.AddChild("Lights").Add<ZELK_Lights>().Host();
    AddLamps(lights, looks.lenses);
    lights.AddChild("ZELK_LightCones").Add<ZELK_LightCones>();
    if (!looks.beacons.empty()) AddLightBar(root.AddChild("Police Lights"), looks.beacons);
    root.AddChild("Shadow").Add<ZELK_FakeShadow>().widthScale = 0.88f;  // without the mirrors
    root.AddChild("LOD").Add<ZELK_Lod>();
}

// Moves visuals out of the default layer only, so one that was given another layer keeps it. Run
// it once the visuals stand in the tree, since one added later is not moved.
void content::HideFromOwnReflection(SceneObject& root) {
    const auto hide = [](Visual& visual) {
        if (visual.Host().layer == kDefaultLayer) visual.Host().layer = kVehicleLayer;
    };
    root.Each<Visual>(hide, Inactive::Include);
}
