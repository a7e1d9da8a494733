/*
 * Keeps the photo interface in step with the photo mode and feeds it touch input. Entering hides
 * the listed objects and remembers which were shown; leaving brings those back. While feedingTouch
 * is set, OnFrame passes on sticks and elevation, and closes the interface if the mode has ended
 * elsewhere.
 */
#include "ui/ZELK_UI_PhotoMode.h"

#include <utility>

#include "camera/ZELK_PhotoMode.h"
#include "engine/ui/Slider.h"
#include "input/touch/ZELK_UI_Joystick.h"
#include "ui/Widgets.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;
using namespace widgets;

namespace {
ZELK_PhotoMode& Mode() { return ZELK_PhotoMode::Instance(); }
}

void ZELK_UI_PhotoMode::TogglePhotoMode() {
    if (Mode().InPhotoMode()) {
        Mode().ExitPhotoMode();
        return HidePhotoUI();
    }
    Mode().EnterPhotoMode();
    // Entering may not succeed, so the mode is asked again before anything is hidden.
    if (Mode().InPhotoMode()) ShowPhotoUI();
}

void ZELK_UI_PhotoMode::ShowPhotoUI() {
    // A second call would record the objects as already hidden, and HidePhotoUI would then restore
    // none of them.
    if (std::exchange(feedingTouch, true)) return;
    priorActiveStates = HideAll(hideWhilePhotoMode);
    Show(photoModeOverlay, true);
    Show(mobileJoysticksRoot, ZELKSettings().mobileControllerEnabled);
    ShowMode();
    if (!fovSlider) return;
    fovSlider->wholeNumbers = false;
    fovSlider->SetRange(Mode().minFOV, Mode().maxFOV);
    fovSlider->SetSilently(Mode().fieldOfView);
    // Passes on the slider's own value, so that slider, mode and label agree from the start.
    OnFOVChanged(fovSlider->Value());
}

void ZELK_UI_PhotoMode::HidePhotoUI() {
    feedingTouch = false;
    // Only what it has hidden itself: a replay that ended with the photo mode has just brought the rest back.
    for (std::size_t i = 0; i < std::min(hideWhilePhotoMode.size(), priorActiveStates.size()); ++i)
        if (priorActiveStates[i]) Show(hideWhilePhotoMode[i], true);
    Show(photoModeOverlay, false);
    Show(mobileJoysticksRoot, false);
}

void ZELK_UI_PhotoMode::CycleCameraMode() {
    Mode().CyclePhotoCameraMode();
    ShowMode();
}

void ZELK_UI_PhotoMode::SetOrbitMode() {
    Mode().SetCameraMode(ZELK_PhotoMode::PhotoCameraMode::Orbit);
    ShowMode();
}

void ZELK_UI_PhotoMode::SetFreeCamMode() {
    Mode().SetCameraMode(ZELK_PhotoMode::PhotoCameraMode::FreeCam);
    ShowMode();
}

void ZELK_UI_PhotoMode::ShowMode() {
    Write(modeLabel, std::string("Camera: ") + Mode().CurrentModeName());
    Show(elevationButtons, Mode().cameraMode == ZELK_PhotoMode::PhotoCameraMode::FreeCam);
    elevateUpHeld = elevateDownHeld = false;  // a hidden button hears of no release
}

void ZELK_UI_PhotoMode::OnFOVChanged(float value) {
    Mode().SetFieldOfView(value);
    Write(fovLabel, std::to_string(RoundToInt(value)));
}

Routine ZELK_UI_PhotoMode::TakePhoto() {
    constexpr double kShutter = 0.25;  // s
    const bool wasShown = hideWhileCapturing && hideWhileCapturing->Active();
    Show(hideWhileCapturing, false);
    // The hidden state needs a frame to take effect before the picture is captured.
    co_await NextFrame();
    Mode().CapturePhoto();
    co_await UnscaledSeconds(kShutter);
    // The mode may have ended meanwhile, and its overlay must not come back over the driving screen.
    Show(hideWhileCapturing, Mode().InPhotoMode() || (wasShown && hideWhileCapturing != photoModeOverlay));
}

void ZELK_UI_PhotoMode::OnFrame() {
    if (!feedingTouch) return;
    ZELK_PhotoMode& mode = Mode();
    if (!mode.InPhotoMode()) return HidePhotoUI();

    // Without visible joysticks zeros are written, so no earlier touch input lingers in the mode.
    const bool touch = Seen(mobileJoysticksRoot);
    mode.touchLeftStick = touch && leftJoystick ? leftJoystick->inputVector : Vector2{};
    mode.touchRightStick = touch && rightJoystick ? rightJoystick->inputVector : Vector2{};
    // Up alone gives 1, down alone -1, and both together cancel to 0.
    mode.touchElevation = touch ? static_cast<float>(elevateUpHeld - elevateDownHeld) : 0;
}
