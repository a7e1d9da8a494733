#include "content/settings/Layers.h"

#include "engine/core/Layers.h"
#include "engine/physics/Physics.h"

void content::NameLayers() {
    using engine::Layers;
    Layers::SetName(kDefaultLayer, "Default");
    Layers::SetName(kIgnoreRaycastLayer, "Ignore Raycast");
    Layers::SetName(kInterfaceLayer, "UI");
    Layers::SetName(kVehicleLayer, "ZELK_Vehicle");
    Layers::SetName(kWheelLayer, "ZELK_WheelCollider");
    Layers::SetName(kDetachablePartLayer, "ZELK_DetachablePart");
    Layers::SetName(kPropLayer, "ZELK_Prop");
    Layers::SetName(kObstacleLayer, "ZELK_Obstacle");

    // Wheels look for ground on every layer that theirs meets. A car must not climb its own hanging bumper.
    for (const int layer : {kIgnoreRaycastLayer, kInterfaceLayer, kWheelLayer, kDetachablePartLayer, kPropLayer})
        engine::Physics::SetLayersIgnored(kWheelLayer, layer, true);
}
