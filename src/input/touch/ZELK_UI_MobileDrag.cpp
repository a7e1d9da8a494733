/*
 * Passes drags on a panel to the showroom camera, inactive or not; without one they do nothing.
 */
#include "input/touch/ZELK_UI_MobileDrag.h"

#include "camera/ZELK_ShowroomCamera.h"
#include "engine/core/World.h"

void ZELK_UI_MobileDrag::OnCreate() { showroomCamera = engine::World::Find<ZELK_ShowroomCamera>(engine::Inactive::Include); }

void ZELK_UI_MobileDrag::OnDrag(engine::PointerEvent& event) {
    if (showroomCamera) showroomCamera->OnDrag(event);
}
