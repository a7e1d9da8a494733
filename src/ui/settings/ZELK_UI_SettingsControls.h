// Each of these ties a control of the settings to one value: shows it when it is enabled, and applies a change at once.
// None of them stores anything.
#pragma once

#include <vector>

#include "vehicle/base/ZELK_UIComponent.h"

namespace engine {
class Dropdown;
class Slider;
class Text;
class Toggle;
}
class ZELK_CarController;

class ZELK_UI_SetAudio : public ZELK_UIComponent {
public:
    engine::Ref<engine::Dropdown> dropdown;  // on, off; none: the one on this object
    engine::Ref<engine::Slider> volumeSlider;
    engine::Ref<engine::Text> volumeLabel;
    engine::Ref<engine::Toggle> audioToggle;

    void SetAudio(engine::Dropdown* source);
    void SetAudioEnabled(bool on);
    void SetVolume(float volume);  // 0..1

    void OnEnable() override;
};

// Its dropdown: automatic, D/N/R/P, manual
class ZELK_UI_SetGearbox : public ZELK_UIComponent {
public:
    void GetGearbox(int index);  // gives it to the player's vehicle

    void OnEnable() override;
    void OnDisable() override;

private:
    void UpdateDropdown(ZELK_CarController* car);
};

class ZELK_UI_SetQuality : public ZELK_UIComponent {
public:
    engine::Ref<engine::Dropdown> dropdown;  // the engine's levels; none: the one on this object

    void SetQualityLevel(engine::Dropdown* source);

    void OnEnable() override;
};

class ZELK_UI_TimeOfDay : public engine::Component {
public:
    std::vector<engine::Ref<engine::SceneObject>> rows;  // shown only where the scene has a clock
    engine::Ref<engine::Slider> slider;                  // needs no wiring
    engine::Ref<engine::Text> label;

    void SetHour(float hour);

    void OnCreate() override;
    void OnEnable() override;
    void OnFrame() override;

private:
    int lastShownMinute = -1;
};

// Its dropdown: buttons, tilt, wheel, stick
class ZELK_UI_SetMobileController : public ZELK_UIComponent {
public:
    void SetMobileController(int index);

    void OnEnable() override;
};

// Its dropdown: the presets of the settings
class ZELK_UI_SetBehaviorType : public ZELK_UIComponent {
public:
    void SetBehaviorType(int index);

    void OnEnable() override;
};
