/*
 * Turns drags on the screen into the showroom camera's orbit; without such a camera they do
 * nothing.
 */
#include "input/ZELK_UI_MobileDrag.h"

#include "camera/ZELK_ShowroomCamera.h"
#include "engine/core/World.h"
#include "engine/ui/PointerEvent.h"

void ZELK_UI_MobileDrag::OnCreate() { showroomCamera = engine::World::Find<ZELK_ShowroomCamera>(engine::Inactive::Include); }

void ZELK_UI_MobileDrag::OnDrag(engine::PointerEvent& event) {
    ZELK_ShowroomCamera* camera = showroomCamera.get();
    if (!camera) return;
    // At dragSpeed 5, a drag of 10 adds 1.
    camera->orbitX += event.delta.x * camera->dragSpeed * 0.02f;
    camera->orbitY -= event.delta.y * camera->dragSpeed * 0.02f;
}
