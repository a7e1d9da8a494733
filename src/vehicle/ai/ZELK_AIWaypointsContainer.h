#pragma once

#include <vector>

#include "engine/core/Layers.h"
#include "engine/core/Ref.h"
#include "vehicle/base/ZELK_GenericComponent.h"

class ZELK_Waypoint;

// A path for AI drivers: the waypoints below it, in the order of the tree.
class ZELK_AIWaypointsContainer : public ZELK_GenericComponent {
public:
    std::vector<engine::Ref<ZELK_Waypoint>> waypoints;  // in order; may hold destroyed ones

    int smoothingSubdivisions = 5;                                        // waypoints that SmoothWaypoints makes of each
    float groundOffset = 1;                                               // m above the ground, for PlaceWaypointsAboveGround
    float raycastStartHeight = 2;                                         // m above a waypoint, from where it looks for the ground
    engine::LayerMask groundLayerMask = engine::kAllLayers & ~(1u << 2);  // all but "Ignore Raycast"

    void GetAllWaypoints();  // collects them anew

    // For content
    void SmoothWaypoints();  // rounds the path off and closes it
    void PlaceWaypointsAboveGround();

    void OnCreate() override { GetAllWaypoints(); }
};
