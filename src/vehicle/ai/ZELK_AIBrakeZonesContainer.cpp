/*
 * Collects the brake zones below its object and, when it is created, moves each to the layer that
 * ray casts skip by default.
 */
#include "vehicle/ai/ZELK_AIBrakeZonesContainer.h"

#include "engine/core/Layers.h"
#include "vehicle/ai/ZELK_AIBrakeZone.h"

using namespace engine;

void ZELK_AIBrakeZonesContainer::GetAllBrakeZones() {
    brakeZones.clear();
    Host().Each<ZELK_AIBrakeZone>([this](ZELK_AIBrakeZone& zone) { brakeZones.emplace_back(&zone); }, Inactive::Include);
}

void ZELK_AIBrakeZonesContainer::OnCreate() {
    GetAllBrakeZones();
    const int unseen = Layers::Find("Ignore Raycast");
    // A project without that layer leaves the zones on their own.
    if (unseen < 0) return;
    for (const auto& zone : brakeZones) zone->Host().layer = unseen;
}
