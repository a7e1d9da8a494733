#pragma once

#include <vector>

#include "vehicle/base/ZELK_UIComponent.h"

namespace engine {
class Slider;
class Text;
}
class ZELK_UI_Joystick;

// The controls of ZELK_PhotoMode on the screen. Every reference may be empty.
class ZELK_UI_PhotoMode : public ZELK_UIComponent {
public:
    std::vector<engine::Ref<engine::SceneObject>> hideWhilePhotoMode;
    engine::Ref<engine::SceneObject> photoModeOverlay;
    engine::Ref<engine::SceneObject> hideWhileCapturing;  // usually the overlay
    engine::Ref<engine::Text> modeLabel, fovLabel;
    engine::Ref<engine::Slider> fovSlider;
    engine::Ref<engine::SceneObject> mobileJoysticksRoot;
    engine::Ref<ZELK_UI_Joystick> leftJoystick, rightJoystick;
    engine::Ref<engine::SceneObject> elevationButtons;  // only the free camera moves up and down

    // For the controls
    void TogglePhotoMode();
    void CycleCameraMode();
    void SetOrbitMode();
    void SetFreeCamMode();
    void OnFOVChanged(float value);
    void Capture() { StartRoutine(TakePhoto()); }
    void StartElevateUp() { elevateUpHeld = true; }
    void StopElevateUp() { elevateUpHeld = false; }
    void StartElevateDown() { elevateDownHeld = true; }
    void StopElevateDown() { elevateDownHeld = false; }

    void ShowPhotoUI();  // also for a photo mode that somebody else has entered

    void OnFrame() override;

private:
    void HidePhotoUI();
    void ShowMode();
    engine::Routine TakePhoto();

    std::vector<bool> priorActiveStates;  // of the hidden roots
    bool feedingTouch = false;            // this panel has opened the mode
    bool elevateUpHeld = false, elevateDownHeld = false;
};
