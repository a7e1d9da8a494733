/*
 * Passes drags on to the active player camera and marks its orbit as held until the drag ends;
 * without a camera nothing happens.
 */
#include "input/touch/ZELK_UI_Drag.h"

#include "camera/ZELK_Camera.h"
#include "vehicle/ZELK_SceneManager.h"

void ZELK_UI_Drag::OnDrag(engine::PointerEvent& event) {
    ZELK_Camera* camera = ZELKSceneManager().activePlayerCamera.get();
    if (!camera) return;
    camera->OnDrag(event);
    camera->orbitHolding = true;
}

void ZELK_UI_Drag::OnEndDrag(engine::PointerEvent&) {
    if (ZELK_Camera* camera = ZELKSceneManager().activePlayerCamera.get()) camera->orbitHolding = false;
}
