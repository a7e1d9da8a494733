#pragma once

#include <cstdint>
#include <span>

#include "vehicle/base/ZELK_UIComponent.h"

namespace engine {
class Button;
class Image;
class Text;
}
class ZELK_CarController;
class ZELK_UI_FeatureSettings;

// The interface over the driving scene: knows its panels, and shows the plain instruments. Every reference may be empty.
class ZELK_UIManager : public ZELK_UIComponent {
public:
    // A needle that turns with a number
    struct SpeedOMeter {
        enum class TurnAxis { X, Y, Z };

        engine::Ref<engine::SceneObject> needle;
        TurnAxis turnAxis = TurnAxis::Z;
        float multiplierRotation = -0.0245f;  // degrees per rpm
        float defRotation = -1;               // degrees at rest; -1: taken from the needle at the first call
        float currentRotation = 0;            // degrees
        float input = 0;                      // rpm

        void Operate(float newInput);
    };

    engine::Ref<ZELK_CarController> carController;  // the player's

    engine::Ref<engine::SceneObject> dashboard, mobileControllers, customization, settings, rebindInputs;
    engine::Ref<ZELK_UI_FeatureSettings> featureSettings;

    // Each panel has a dropdown: of several vehicles, and of a single one. Those for networked play stay hidden.
    engine::Ref<engine::SceneObject> spawnVehicles, spawnPrototypeVehicles, spawnNetworkVehicles, spawnNetworkPrototypeVehicles;
    engine::Ref<engine::SceneObject> spawnButton, spawnNetworkButton;

    engine::Ref<engine::SceneObject> dnrp, gearUp, gearDown;
    SpeedOMeter speedometer;
    engine::Ref<engine::Image> left, right, headlights, ESP, ABS, TCS;  // lamps
    engine::Ref<engine::Image> NOS, gas;                                // filled
    engine::Ref<engine::Text> speedText, speedUnitText, RPMText, gearText;
    engine::Ref<engine::SceneObject> recording, replaying;  // of the vehicle's recorder
    engine::Ref<engine::Button> rebindInputsButton, editControlsButton, resetControlsButton;

    static ZELK_UIManager* Instance();  // null: the scene has none
    bool IsMenuOpen() const;

    void ConfigureSpawnPanels();
    static void PopulateSpawnDropdown(engine::SceneObject* panel, std::span<const engine::Ref<ZELK_CarController>> vehicles);
    virtual void ZELK_InputManager_OnOptions();
    virtual void RefreshMobileDependentButtons();

    void OnCreate() override { ConfigureSpawnPanels(); }
    void OnEnable() override;
    void OnLateFrame() override;
    void OnDisable() override;

protected:
    static float ShownSpeed(const ZELK_CarController& car);  // km/h or mph, as the settings say
    static float NitrousLeft(ZELK_CarController& car);       // 0..1
    static void ShowGearSelectors(ZELK_CarController& car, engine::SceneObject* up, engine::SceneObject* down,
                                  engine::SceneObject* selector);

private:
    void HideWithoutVehicle();
    void ShowLamps(ZELK_CarController& car);
    void ShowNumbers(ZELK_CarController& car);
    void ShowRecorder(ZELK_CarController& car);

    inline static engine::Ref<ZELK_UIManager> instance;
    inline static std::uint64_t searched = 0;  // World::Additions() when the scene had none
};
