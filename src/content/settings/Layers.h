#pragma once

namespace content {

// The layers of scene objects, by number.
enum Layer {
    kDefaultLayer = 0,
    kIgnoreRaycastLayer = 2,  // areas that only notice who enters them
    kInterfaceLayer = 5,
    kVehicleLayer = 8,
    kWheelLayer = 9,
    kDetachablePartLayer = 10,
    kPropLayer = 11,  // loose things that wheels never feel
    kObstacleLayer = 12,
};

void NameLayers();  // and says which of them pass through each other

}
