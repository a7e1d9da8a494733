/*
 * Parks one vehicle at a fixed place and swaps the driving view for the showroom view and its
 * canvas. EnableCustomization takes control from the car and keeps a reference to it, which
 * DisableCustomization needs to give control back.
 */
#include "challenges/demo/ZELK_CustomizationDemo.h"

#include "camera/ZELK_Camera.h"
#include "camera/ZELK_ShowroomCamera.h"
#include "engine/core/World.h"
#include "ui/Widgets.h"
#include "vehicle/ZELK.h"
#include "vehicle/car/ZELK_CarController.h"

ZELK_CustomizationDemo* ZELK_CustomizationDemo::Instance() {
    // The scene is searched again whenever the reference is empty, so without one each call costs
    // a search.
    if (!instance) instance = engine::World::Find<ZELK_CustomizationDemo>();
    return instance.get();
}

void ZELK_CustomizationDemo::EnableCustomization(ZELK_CarController* car) {
    vehicle = car;
    ShowShowroom(true);
    if (location) ZELK::Transport(car, location->Position(), location->Rotation());
    ZELK::SetControl(car, false);
}

void ZELK_CustomizationDemo::DisableCustomization() {
    ShowShowroom(false);
    if (vehicle) ZELK::SetControl(vehicle.get(), true);
    vehicle = nullptr;
}

void ZELK_CustomizationDemo::ShowShowroom(bool shown) {
    widgets::ShowHost(KWEPCamera, !shown);
    widgets::ShowHost(showroomCamera, shown);
    widgets::Show(modificationCanvas, shown);
}
