/*
 * Ties the controls of the settings to sound, gearbox, quality, hour, touch scheme and preset.
 * When enabled, a control takes over the current value where there is one, and its handler carries
 * the player's choice the other way. The gearbox also follows a change of vehicle, and the hour is
 * read from the clock every frame.
 */
#include "ui/settings/ZELK_UI_SettingsControls.h"

#include <algorithm>

#include "effects/lights/ZELK_TimeOfDay.h"
#include "engine/audio/Audio.h"
#include "engine/render/Graphics.h"
#include "engine/ui/Dropdown.h"
#include "engine/ui/Slider.h"
#include "engine/ui/Toggle.h"
#include "ui/Widgets.h"
#include "vehicle/ZELK.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;
using namespace widgets;

namespace {

using Transmission = ZELK_Gearbox::TransmissionType;
// The position here is the entry in the dropdown, in both directions, so the two must keep the
// same order. A type that is not listed leaves the dropdown as it was.
constexpr Transmission kTransmissions[] = {Transmission::Automatic, Transmission::Automatic_DNRP, Transmission::Manual};

// Joystick serves as the last valid scheme; numbers outside the range are neither shown nor passed
// on.
bool IsScheme(int index) { return index >= 0 && index <= static_cast<int>(ZELK_Settings::MobileController::Joystick); }

void ShowChoice(Dropdown* dropdown, int index) {
    if (dropdown) dropdown->SetSilently(index);
}

ZELK_TimeOfDay* RunningClock() {
    ZELK_TimeOfDay* clock = ZELK_TimeOfDay::Instance();
    return clock && clock->ActiveAndEnabled() ? clock : nullptr;
}

}

// Sound

void ZELK_UI_SetAudio::OnEnable() {
    if (!dropdown) dropdown = Host().Get<Dropdown>();
    // Sets the state to what it already is, for the sake of the dropdown and the toggle, which are
    // brought into line with it.
    SetAudioEnabled(!Audio::off);
    if (volumeSlider) volumeSlider->SetSilently(Audio::volume);
    Write(volumeLabel, Percent(Audio::volume));
}

void ZELK_UI_SetAudio::SetAudio(Dropdown* source) {
    // Entry 1 is off, and every other entry is on.
    if (source) SetAudioEnabled(source->Value() != 1);
}

void ZELK_UI_SetAudio::SetAudioEnabled(bool on) {
    Audio::off = !on;
    ShowChoice(dropdown.get(), on ? 0 : 1);
    if (!audioToggle) return;
    audioToggle->SetSilently(on);
    ShowHost(audioToggle->check, on);
}

void ZELK_UI_SetAudio::SetVolume(float volume) {
    Audio::volume = Clamp01(volume);
    Write(volumeLabel, Percent(Audio::volume));
}

// Gearbox

void ZELK_UI_SetGearbox::OnEnable() {
    ZELK_Events::OnVehicleChangedToVehicle.Add(*this, &ZELK_UI_SetGearbox::UpdateDropdown);
    // The event tells only of later changes, so the present vehicle is handed over here.
    UpdateDropdown(ZELKSceneManager().activePlayerVehicle.get());
}

void ZELK_UI_SetGearbox::OnDisable() { ZELK_Events::OnVehicleChangedToVehicle.Remove(*this, &ZELK_UI_SetGearbox::UpdateDropdown); }

void ZELK_UI_SetGearbox::UpdateDropdown(ZELK_CarController* car) {
    const ZELK_Gearbox* gearbox = car ? car->Gearbox() : nullptr;
    for (int index = 0; gearbox && index < std::ssize(kTransmissions); ++index)
        if (kTransmissions[index] == gearbox->transmissionType) ShowChoice(Host().Get<Dropdown>(), index);
}

void ZELK_UI_SetGearbox::GetGearbox(int index) {
    ZELK_CarController* car = ZELKSceneManager().activePlayerVehicle.get();
    // Without a vehicle or a gearbox the choice is dropped and not kept for the next car.
    if (car && car->Gearbox() && index >= 0 && index < std::ssize(kTransmissions)) car->Gearbox()->transmissionType = kTransmissions[index];
}

// Quality

void ZELK_UI_SetQuality::OnEnable() {
    if (!dropdown) dropdown = Host().Get<Dropdown>();
    ShowChoice(dropdown.get(), Graphics::QualityIndex());
}

void ZELK_UI_SetQuality::SetQualityLevel(Dropdown* source) {
    if (source) Graphics::SetQuality(source->Value());
}

// Hour

void ZELK_UI_TimeOfDay::OnCreate() {
    if (!slider) return;
    slider->wholeNumbers = false;
    // The range is set before the handler is added, so a value moved by the new range cannot reach
    // the clock.
    slider->SetRange(0, 24);
    slider->changed.Add(*this, &ZELK_UI_TimeOfDay::SetHour);
}

void ZELK_UI_TimeOfDay::OnEnable() {
    // No minute of the day equals -1, so the call below writes the label in any case.
    lastShownMinute = -1;
    OnFrame();
}

void ZELK_UI_TimeOfDay::OnFrame() {
    const ZELK_TimeOfDay* clock = RunningClock();
    for (const Ref<SceneObject>& row : rows) Show(row, clock != nullptr);
    if (!clock) return;
    const float hour = clock->Hour();
    const int minute = static_cast<int>(std::floor(hour * 60));
    // The text is made only when the minute changes: hour 13.51 is minute 810 and stays so until
    // 13.52 makes it 811.
    if (std::exchange(lastShownMinute, minute) != minute) Write(label, ZELK_TimeOfDay::FormatHour(hour));
    // A notification from here would run into SetHour and write the clock's own hour back to it.
    if (slider) slider->SetSilently(hour);
}

void ZELK_UI_TimeOfDay::SetHour(float hour) {
    if (ZELK_TimeOfDay* clock = RunningClock()) clock->SetHour(hour);
}

// Touch scheme

void ZELK_UI_SetMobileController::OnEnable() {
    if (const int index = static_cast<int>(ZELKSettings().mobileController); IsScheme(index)) ShowChoice(Host().Get<Dropdown>(), index);
}

void ZELK_UI_SetMobileController::SetMobileController(int index) {
    if (IsScheme(index)) ZELK::SetMobileController(static_cast<ZELK_Settings::MobileController>(index));
}

// Preset

void ZELK_UI_SetBehaviorType::OnEnable() {
    // Without the override, entry 0 is shown whatever index is stored.
    ShowChoice(Host().Get<Dropdown>(), ZELKSettings().overrideBehavior ? ZELKSettings().behaviorSelectedIndex : 0);
}

void ZELK_UI_SetBehaviorType::SetBehaviorType(int index) { ZELK::SetBehavior(index); }
