/*
 * Hands the animated angle on to the cinematic camera in each frame, once OnCreate has found one.
 */
#include "camera/ZELK_FOVForCinematicCamera.h"

#include "camera/ZELK_CinematicCamera.h"

void ZELK_FOVForCinematicCamera::OnCreate() { cinematicCamera = Host().FindAbove<ZELK_CinematicCamera>(); }

void ZELK_FOVForCinematicCamera::OnFrame() {
    if (cinematicCamera) cinematicCamera->targetFOV = FOV;
}
