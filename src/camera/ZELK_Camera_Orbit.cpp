// The player looks around and zooms.
#include <limits>

#include "camera/ZELK_Camera.h"
#include "camera/ZELK_CrashCamera.h"
#include "engine/core/Time.h"
#include "engine/input/Input.h"
#include "engine/math/Rotation.h"
#include "engine/ui/CanvasInput.h"
#include "engine/ui/Control.h"
#include "engine/ui/PointerEvent.h"
#include "engine/ui/ScrollArea.h"
#include "input/ZELK_InputManager.h"
#include "replay/ZELK_ReplayDirector.h"

using engine::Time;
using engine::Vector2;

namespace {

constexpr float kReturnTime = 2;    // s without input
constexpr float kReturnSpeed = 10;  // km/h

bool IsAngle(float degrees) { return std::abs(degrees) < 1e6f; }  // a number, and one that can still be turned by a degree

}

// Needs to run once a frame: it adds the input to the target angles and then lets the smoothed
// ones follow. While looking around requires holding, pointer movement is left to OnDrag, or it
// would count twice.
void ZELK_Camera::ReadLookAround() {
    const ZELK_InputManager& input = ZELK_InputManager::Instance();
    const Vector2 look = input.GetInputs()->mouseInput;
    // Other devices give a rate, which needs the frame time: 0.5 at a speed of 200 over 0.02 s
    // turns by 2 degrees. Pointer movement is already a distance and would depend on the frame
    // rate if it were multiplied.
    if (!input.OrbitInputIsPointer()) {
        orbitX += look.x * orbitXSpeed * Time::Delta();
        orbitY -= look.y * orbitYSpeed * Time::Delta();
    } else if (!useOrbitOnlyHolding) {
        orbitX += look.x;
        orbitY -= look.y;
    }
    SmoothOrbit();
    ReadZoom();
}

void ZELK_Camera::OnDrag(engine::PointerEvent& event) {
    if (!useOrbitOnlyHolding) return;
    // A drag of 50 at a speed of 200 turns by 10 degrees.
    orbitX += event.delta.x * orbitXSpeed / 1000;
    orbitY -= event.delta.y * orbitYSpeed / 1000;
    SmoothOrbit();
    // Set here as well as in KeepLookAround, which sees no change when the pitch is dragged
    // against its limit.
    orbitResetTimer = kReturnTime;
}

void ZELK_Camera::SmoothOrbit() {
    // Only the target is limited; the smoothed angle moves towards it and so stays within the
    // limits as well.
    orbitY = engine::Clamp(orbitY, minOrbitY, maxOrbitY);
    orbitX_Smoothed = engine::Mix(orbitX_Smoothed, orbitX, orbitSmooth * Time::Delta());
    orbitY_Smoothed = engine::Mix(orbitY_Smoothed, orbitY, orbitSmooth * Time::Delta());
}

void ZELK_Camera::ReadZoom() {
    const float scroll = engine::Input::Vector("<Mouse>/scroll").y;
    // The search through the canvases comes second, so it costs nothing in frames without
    // scrolling.
    if (scroll == 0 || PointerOverControl(engine::Input::Vector("<Mouse>/position"))) return;
    // The zoom is kept negated, which swaps the limits: a minimum of 0 and a maximum of 5 allow -5
    // to 0.
    zoomScroll = engine::Clamp(zoomScroll + scroll * zoomScrollMultiplier / 6000, -maximumScroll, -minimumScroll);
}

bool ZELK_Camera::PointerOverControl(Vector2 pixel) {
    // Static to reuse its memory between calls, so this must not run on two threads at once.
    static std::vector<engine::SceneObject*> hits;
    const engine::CanvasInput* const canvases = engine::CanvasInput::Current();
    if (!canvases) return false;
    canvases->HitsAt(pixel, hits);
    // Only a hit with a control or scroll area above it blocks the zoom; plain decoration doesn't.
    for (const engine::SceneObject* hit : hits)
        if (hit->FindAbove<engine::Control>() || hit->FindAbove<engine::ScrollArea>()) return true;
    return false;
}

// Two seconds after the last input the view returns behind a vehicle that drives.
void ZELK_Camera::KeepLookAround() {
    // The threshold is the smallest normal float, so practically every difference counts as input.
    const auto changed = [](float now, float before) { return std::abs(now - before) > std::numeric_limits<float>::min(); };
    const bool chases = cameraMode == CameraMode::TPS || cameraMode == CameraMode::TRUCKTRAILER;

    if (changed(orbitX, oldOrbitX)) {
        // The angle is a heading in the world, except where TPS1 adds it to that of the vehicle.
        const bool addsToVehicle = cameraMode == CameraMode::TPS && tPSMode == TPSMode::TPS1 && TPSLockY;
        const bool worldHeading = chases && !addsToVehicle;
        // An old angle of 0 marks a view that has been reset. The first look then starts from the
        // heading the rig has now, since 0 would swing the view round to the world's zero heading.
        if (worldHeading && oldOrbitX == 0 && orbitX != 0) orbitX = orbitX_Smoothed = engine::ToEuler(Host().Rotation()).y;
        oldOrbitX = orbitX;
        orbitResetTimer = kReturnTime;
    }
    if (changed(orbitY, oldOrbitY)) {
        if (chases && oldOrbitY == 0) {  // on from the slope that it follows
            // On a slope of 10 degrees an input of 2 gives a target of 12, while the smoothed
            // pitch starts at 10, so nothing jumps. Wrapping turns an angle such as 350 into -10
            // before the limits are applied.
            orbitY_Smoothed = engine::Wrap180(engine::ToEuler(TPSLastRotation).x);
            orbitY = engine::Clamp(orbitY + orbitY_Smoothed, minOrbitY, maxOrbitY);
        }
        oldOrbitY = orbitY;
        orbitResetTimer = kReturnTime;
    }
    orbitResetTimer = engine::Clamp(orbitResetTimer - Time::Delta(), 0, kReturnTime);
    // The old angles are cleared along with the new ones, or the next call would take the reset
    // for input and restart the timer.
    if (orbitReset && orbitResetTimer == 0 && cameraTarget.playerVehicle->absoluteSpeed() >= kReturnSpeed)
        orbitX = orbitY = oldOrbitX = oldOrbitY = 0;  // the next look begins where the camera looks then
}

void ZELK_Camera::SeedTPSOrbit(float pitch, float yaw) {
    // A NaN would never leave the smoothed angles again, because each blend starts from the last
    // value.
    if (!IsAngle(pitch) || !IsAngle(yaw)) return;
    // All three copies get the same value: no glide towards it, and no change for KeepLookAround
    // to react to.
    orbitX = orbitX_Smoothed = oldOrbitX = yaw;
    orbitY = orbitY_Smoothed = oldOrbitY = pitch;
    orbitResetTimer = kReturnTime;
}

void ZELK_Camera::ApplyActivityOpeningOrbit(ZELK_CarController* vehicle, Vector2 opening) {
    if (!vehicle || cameraTarget.playerVehicle != vehicle || !useOrbitInTPSCameraMode) return;
    if (ZELK_CrashCamera::IsActive() || ZELK_ReplayDirector::IsActive()) return;
    if (!IsAngle(opening.x) || !IsAngle(opening.y)) return;

    if (cameraMode != CameraMode::TPS) {
        cameraMode = CameraMode::TPS;
        // Comes before the seeding below, so that the opening angles have the last word.
        ResetCamera();
    }
    lastCameraMode = CameraMode::TPS;
    const float pitch = engine::Clamp(opening.y, minOrbitY, maxOrbitY);
    // The opening is relative to the vehicle: 30 degrees with the vehicle heading 90 is 120 in the
    // world. TPS1 with TPSLockY gets the plain 30, as it adds the vehicle's heading itself, while
    // TPSLastRotation takes the world heading in both cases.
    const float heading = opening.x + engine::ToEuler(GetPlayerRotation()).y;
    SeedTPSOrbit(pitch, tPSMode == TPSMode::TPS1 && TPSLockY ? opening.x : heading);
    TPSLastRotation = engine::FromEuler({pitch, heading, 0});
}
