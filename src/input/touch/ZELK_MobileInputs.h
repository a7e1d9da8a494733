#pragma once

#include "engine/core/Ref.h"
#include "engine/core/SceneObject.h"
#include "vehicle/base/ZELK_GenericComponent.h"

class ZELK_UIController;
class ZELK_UI_Joystick;
class ZELK_UI_SteeringWheelController;

// The touch controls of the screen as a whole: shows them when they are of use and sums them up.
class ZELK_MobileInputs : public ZELK_GenericComponent {
public:
    static constexpr int kExecutionOrder = -51;  // after the buttons, before the input manager

    engine::Ref<engine::SceneObject> mobileCanvas;                             // shown and hidden as a whole
    engine::Ref<ZELK_UIController> throttle, brake, left, right, ebrake, nos;  // each may be missing
    engine::Ref<ZELK_UI_SteeringWheelController> steeringWheel;
    engine::Ref<ZELK_UI_Joystick> joystick;

    float throttleInput = 0, brakeInput = 0, ebrakeInput = 0, nosInput = 0;  // 0..1
    float steerInput = 0;                                                    // -1 left .. 1 right

    static ZELK_MobileInputs* Instance();  // may be null
    static void ResetInstance();
    void ClearInputs() { throttleInput = brakeInput = ebrakeInput = nosInput = steerInput = 0; }
    void ShowSteeringControls();  // those of the chosen kind

    void OnCreate() override;
    void OnEnable() override;
    void OnFrame() override;
    void OnDestroy() override;

private:
    bool MenuOpen() const;
    bool PlayerReady() const;
    void ShowNitrousButton();
    void Compose();

    inline static engine::Ref<ZELK_MobileInputs> instance;
    inline static bool instanceSearched = false;  // a scene without one is searched only once

    bool missingCanvasWarned = false;
};
