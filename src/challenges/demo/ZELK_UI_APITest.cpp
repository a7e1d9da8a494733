/*
 * Passes panel actions on to the ZELK facade for one vehicle, kept in spawnedVehicle. SpawnKWEP
 * fills that reference, and while it is empty the other three methods do nothing.
 */
#include "challenges/demo/ZELK_UI_APITest.h"

#include "engine/render/Camera.h"
#include "vehicle/ZELK.h"
#include "vehicle/car/ZELK_CarController.h"

void ZELK_UI_APITest::SpawnKWEP() {
    const engine::Camera* const camera = engine::Camera::Main();
    if (!camera) return;
    // A further spawn replaces the reference, so the other methods then act on the latest vehicle.
    spawnedVehicle = ZELK::SpawnKWEP(spawnableVehicle.get(), camera->Host().Position(), camera->Host().Rotation(), false, false, false);
}

void ZELK_UI_APITest::Register(bool state) {
    if (!spawnedVehicle) return;
    if (state) ZELK::RegisterPlayerVehicle(spawnedVehicle.get(), false);
    else ZELK::DeRegisterPlayerVehicle();
}

void ZELK_UI_APITest::SetCanControl(bool state) {
    if (spawnedVehicle) ZELK::SetControl(spawnedVehicle.get(), state);
}

void ZELK_UI_APITest::SetEngine(bool state) {
    if (spawnedVehicle) ZELK::SetEngine(spawnedVehicle.get(), state);
}
