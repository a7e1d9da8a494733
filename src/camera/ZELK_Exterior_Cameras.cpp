/*
 * Looks up each camera place on first use and keeps it; while a reference is empty, every call
 * searches again, inactive objects included.
 */
#include "camera/ZELK_Exterior_Cameras.h"

#include "camera/ZELK_HoodCamera.h"
#include "camera/ZELK_WheelCamera.h"

ZELK_HoodCamera* ZELK_Exterior_Cameras::HoodCamera() {
    if (!_hoodCamera) _hoodCamera = Host().FindBelow<ZELK_HoodCamera>(engine::Inactive::Include);
    return _hoodCamera.get();
}

ZELK_WheelCamera* ZELK_Exterior_Cameras::WheelCamera() {
    if (!_wheelCamera) _wheelCamera = Host().FindBelow<ZELK_WheelCamera>(engine::Inactive::Include);
    return _wheelCamera.get();
}
