/*
 * Copies the state of the active player vehicle into the instruments in each late frame.
 * OnLateFrame first fetches the vehicle, then shows or hides the dashboard by it, and only with a
 * vehicle goes on to needle, lamps, texts and gear selectors. The spawn panels are filled on
 * creation, and the options event toggles the settings between OnEnable and OnDisable.
 */
#include "ui/ZELK_UIManager.h"

#include <cmath>
#include <string>
#include <vector>

#include "camera/ZELK_PhotoMode.h"
#include "effects/lights/ZELK_Lights.h"
#include "engine/core/World.h"
#include "engine/math/Rotation.h"
#include "engine/ui/Button.h"
#include "engine/ui/Dropdown.h"
#include "featurelab/ZELK_UI_FeatureSettings.h"
#include "input/ZELK_InputManager.h"
#include "ui/Widgets.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/car/ZELK_OtherAddons.h"
#include "vehicle/control/ZELK_Stability.h"
#include "vehicle/drivetrain/ZELK_FuelTank.h"
#include "vehicle/drivetrain/ZELK_Nos.h"
#include "vehicle/recorder/ZELK_Recorder.h"
#include "vehicle/settings/ZELK_DemoVehicles.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;
using namespace widgets;

// Reads the rotation back so that the other two axes keep their angles. Turning from the stored
// rest angle, not from the present one, keeps the needle from drifting. With a rest angle of 30
// and the default multiplier, 4000 rpm gives 30 - 98 = -68 degrees.
void ZELK_UIManager::SpeedOMeter::Operate(float newInput) {
    const int axis = static_cast<int>(turnAxis);
    if (!needle || axis < 0 || axis > 2) return;
    Vector3 angles = ToEuler(needle->LocalRotation());
    if (defRotation == -1) defRotation = angles[axis];
    input = newInput;
    angles[axis] = currentRotation = defRotation + multiplierRotation * input;
    needle->SetLocalRotation(FromEuler(angles));
}

ZELK_UIManager* ZELK_UIManager::Instance() {
    // After a vain search the count of additions is remembered, and the world is searched again
    // only once that count has changed. Frequent calls in a scene without an interface therefore
    // stay cheap.
    if (!instance && std::exchange(searched, World::Additions()) != World::Additions()) instance = World::Find<ZELK_UIManager>();
    return instance.get();
}

bool ZELK_UIManager::IsMenuOpen() const {
    return Seen(settings) || Seen(customization) || Seen(rebindInputs) || (featureSettings && featureSettings->IsFeatureLabOpen());
}

void ZELK_UIManager::ConfigureSpawnPanels() {
    const auto registry = ZELK_DemoVehicles::Instance();
    std::span<const Ref<ZELK_CarController>> vehicles;
    if (registry) vehicles = registry->vehicles;
    PopulateSpawnDropdown(spawnVehicles.get(), vehicles);
    PopulateSpawnDropdown(spawnPrototypeVehicles.get(), vehicles);

    // One panel at most is shown. With both present, three vehicles choose spawnVehicles and a
    // single one spawnPrototypeVehicles; if one panel is absent, the other serves for either
    // number. Without a registry the list is empty and both stay hidden.
    const bool several = spawnVehicles && (vehicles.size() > 1 || !spawnPrototypeVehicles);
    Show(spawnVehicles, !vehicles.empty() && several);
    Show(spawnPrototypeVehicles, !vehicles.empty() && !several);
    for (const Ref<SceneObject>& networked : {spawnNetworkVehicles, spawnNetworkPrototypeVehicles, spawnNetworkButton})
        Show(networked, false);
    Show(spawnButton, !vehicles.empty());
}

void ZELK_UIManager::PopulateSpawnDropdown(SceneObject* panel, std::span<const Ref<ZELK_CarController>> vehicles) {
    // The panel may be hidden while it is filled, so inactive objects are searched too.
    Dropdown* dropdown = panel ? panel->FindBelow<Dropdown>(Inactive::Include) : nullptr;
    if (!dropdown) return;
    std::vector<std::string> names;
    // A missing template still gets an entry, so that positions in the dropdown match those in
    // vehicles.
    for (const Ref<ZELK_CarController>& vehicle : vehicles)
        names.push_back(vehicle ? ZELK_DemoVehicles::GetDisplayName(vehicle->Host().name) : "(vehicle template missing)");
    dropdown->SetOptions(names);
    dropdown->SetSilently(0);
}

void ZELK_UIManager::OnEnable() {
    // Forgets the last vain search, which may have been made while this was disabled.
    searched = 0;
    ZELK_Events::Event_OnZELKUISpawned(*this);
    ZELK_InputManager::OnOptions.Add(*this, &ZELK_UIManager::ZELK_InputManager_OnOptions);
}

void ZELK_UIManager::OnDisable() {
    ZELK_Events::Event_OnZELKUIDestroyed(*this);
    ZELK_InputManager::OnOptions.Remove(*this, &ZELK_UIManager::ZELK_InputManager_OnOptions);
}

void ZELK_UIManager::ZELK_InputManager_OnOptions() {
    if (!settings) return;
    settings->SetActive(!settings->Active());
    // Customization must not stay open once the settings are closed.
    if (!settings->Active()) Show(customization, false);
}

void ZELK_UIManager::RefreshMobileDependentButtons() {
    const bool mobile = ZELKSettings().mobileControllerEnabled;
    Allow(rebindInputsButton, !mobile);
    Allow(editControlsButton, mobile);
    Allow(resetControlsButton, mobile);
}

void ZELK_UIManager::OnLateFrame() {
    carController = ZELKSceneManager().activePlayerVehicle;
    HideWithoutVehicle();
    RefreshMobileDependentButtons();
    if (!carController) return;

    ZELK_CarController& car = *carController;
    speedometer.Operate(car.engineRPM);
    ShowLamps(car);
    ShowNumbers(car);
    ShowRecorder(car);
    ShowGearSelectors(car, gearUp.get(), gearDown.get(), dnrp.get());
}

void ZELK_UIManager::HideWithoutVehicle() {
    // Photo mode and replay have their own say over what is visible; setting the dashboard here in
    // each frame would work against them.
    if (!ZELKSceneManager().disableUIWhenNoPlayerVehicle || ZELK_PhotoMode::IsActiveOrReplay()) return;
    if (ZELKSettings().mobileControllerEnabled) Show(mobileControllers, static_cast<bool>(carController));
    Show(dashboard, static_cast<bool>(carController));
}

// A lit lamp is opaque white, an unlit one black at 0.2 alpha. If the vehicle lacks the component,
// its lamps keep their last look.
void ZELK_UIManager::ShowLamps(ZELK_CarController& car) {
    const auto light = [](const Ref<Image>& lamp, bool on) { Paint(lamp, on ? Color{1} : Color{0, 0, 0, 0.2f}); };
    if (const ZELK_Stability* stability = car.Stability()) {
        light(ESP, stability->ESPIndicatorEngaged);
        light(ABS, stability->ABSEngaged);
        light(TCS, stability->TCSEngaged);
    }
    if (const ZELK_Lights* lights = car.Lights()) {
        light(headlights, lights->lowBeamHeadlights);
        light(left, lights->indicatorsLeft);
        light(right, lights->indicatorsRight);
    }
}

void ZELK_UIManager::ShowNumbers(ZELK_CarController& car) {
    const ZELK_FuelTank* tank = car.Addon(&ZELK_OtherAddons::FuelTank);
    Fill(NOS, NitrousLeft(car));
    Fill(gas, tank ? tank->fuelTankFillAmount : 0);

    Write(speedText, std::to_string(std::lround(ShownSpeed(car))));
    Write(speedUnitText, ZELKSettings().useMPH ? "MPH" : "KMH");
    Write(RPMText, std::to_string(std::lround(car.engineRPM)));
    // The direction is tested before neutral, so "R" wins when both apply. Gears count from 0:
    // currentGear 0 is shown as "1".
    Write(gearText, car.direction != 1 ? "R" : car.NGearNow ? "N" : std::to_string(car.currentGear + 1));
}

void ZELK_UIManager::ShowRecorder(ZELK_CarController& car) {
    const ZELK_Recorder* recorder = car.Addon(&ZELK_OtherAddons::Recorder);
    if (!recorder) return;
    Show(recording, recorder->mode == ZELK_Recorder::RecorderMode::Record);
    Show(replaying, recorder->mode == ZELK_Recorder::RecorderMode::Play);
}

// A transmission of another type, or no gearbox at all, hides all three.
void ZELK_UIManager::ShowGearSelectors(ZELK_CarController& car, SceneObject* up, SceneObject* down, SceneObject* selector) {
    using Type = ZELK_Gearbox::TransmissionType;
    const ZELK_Gearbox* gearbox = car.Gearbox();
    const bool manual = gearbox && gearbox->transmissionType == Type::Manual;
    Show(up, manual);
    Show(down, manual);
    Show(selector, gearbox && gearbox->transmissionType == Type::Automatic_DNRP);
}

float ZELK_UIManager::ShownSpeed(const ZELK_CarController& car) {
    constexpr float kMilesPerKilometre = 0.621371f;
    // At 100 km/h this gives about 62.1 in mph, which ShowNumbers rounds to "62".
    return car.absoluteSpeed() * (ZELKSettings().useMPH ? kMilesPerKilometre : 1);
}

float ZELK_UIManager::NitrousLeft(ZELK_CarController& car) {
    const ZELK_Nos* nos = car.Addon(&ZELK_OtherAddons::Nos);
    return nos ? nos->amount : 0;
}
