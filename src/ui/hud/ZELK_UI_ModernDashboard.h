#pragma once

#include <string_view>
#include <vector>

#include "ui/ZELK_UIManager.h"

namespace engine {
class Drawable;
class Dropdown;
class Element;
}
class ZELK_BodyShellToggle;
class ZELK_UI_ReplayPanel;

// The instruments of the driving scene, in five styles that share one scale of engine speeds. Every reference may be empty.
class ZELK_UI_ModernDashboard : public ZELK_UIManager {
public:
    enum class GaugeStyle { Radial, Analog, Digital, Minimal, Telemetry };
    using Graphics = std::vector<engine::Ref<engine::Drawable>>;
    using Labels = std::vector<engine::Ref<engine::Element>>;

    static constexpr std::string_view gaugeStylePrefKey = "ZELK_ModernGaugeStyle";
    static constexpr float arcSweep = 240, arcGapHalf = 60, needleStartZ = 120;  // degrees

    engine::Ref<engine::Button> trailerDetachButton, mechanicalRigButton;

    GaugeStyle gaugeStyle = GaugeStyle::Radial;
    std::vector<engine::Ref<engine::SceneObject>> gaugeStyleRoots;  // of the first four styles
    engine::Ref<engine::SceneObject> legacyClusterRoot;             // around those
    engine::Ref<engine::Dropdown> gaugeStyleDropdown;
    bool autoMaxRPM = true;  // the scale follows the vehicle
    float maxRPM = 8000;     // else, and for a vehicle that names none

    engine::Ref<engine::Image> rpmFill, digitalRpmFill;  // radial; horizontal
    engine::Ref<engine::Element> needlePivot, analogNeedlePivot;
    Labels radialTicks, analogTicks;  // none: the children "Tick_0", "Tick_1" and so on of the style's root
    engine::Ref<engine::Text> digitalRpmText;

    Graphics absIndicator, espIndicator, tcsIndicator;
    engine::Color indicatorActiveColor{1, 0.76f, 0.2f, 1}, indicatorIdleColor{0.28f, 0.3f, 0.33f, 1};
    float indicatorBlinkSpeed = 6;  // half periods a second
    engine::Ref<engine::Image> leftIndicatorImage, rightIndicatorImage, headlightImage;
    engine::Color iconOnColor{1}, iconOffColor{0.36f, 0.39f, 0.42f, 1};

    // The compact style
    engine::Ref<engine::SceneObject> telemetryRoot;
    engine::Ref<engine::Text> telemetrySpeedText, telemetrySpeedUnitText, telemetryGearText;
    engine::Ref<engine::Image> telemetryRpmFill;
    Labels telemetryTicks;
    Graphics telemetryAbsIndicator, telemetryEspIndicator, telemetryTcsIndicator;  // label, dot, ring

    engine::Ref<engine::Image> damageFill, fuelFill, nosFill;
    engine::Ref<engine::Text> fuelPercentText, damagePercentText;
    engine::Ref<engine::Element> vehicleStatusPanel;  // is placed below the compact style, or below the next one
    engine::Ref<engine::Element> legacyUtilityPanel;

    engine::Ref<engine::SceneObject> recordingIndicator, replayingIndicator, gearUpButton, gearDownButton, dnrpSelector;
    std::vector<engine::Ref<engine::SceneObject>> hudRoots;  // hidden by menus, and without a vehicle

    // For buttons
    void SetGaugeStyle(int styleIndex);  // and remembers it
    void ToggleSettings();
    void CloseSettings();
    void OpenCustomization();
    void CloseCustomization();
    void RestartScene();
    void QuitGame();

    void ZELK_InputManager_OnOptions() override { ToggleSettings(); }
    void OnEnable() override;
    void OnLateFrame() override;

private:
    struct Scale {
        float step = 1000;  // rpm
        int divisions = 8;
    };
    struct Dial {
        Labels pool;
        float radius = -1;  // units, of the labels' circle; -1: not measured yet
    };

    void ApplyGaugeStyle();
    GaugeStyle AvailableStyle() const;
    engine::SceneObject* StyleRoot(int index) const;
    void ResolveGaugeScale(const ZELK_CarController& car);
    static void LayOutDial(Dial& dial, const Labels& authored, const engine::SceneObject* root, const engine::Element* pivot, Scale scale);
    void LayOutStrip(Scale scale);

    void RefreshHUDVisibility();
    void RefreshVehicleActions();
    bool RefreshReplayIndicator();  // true: a replay runs
    void ShowNoVehicle();
    void ShowEngineSpeed(const ZELK_CarController& car);
    void ShowSpeedAndGear(const ZELK_CarController& car);
    void ShowAids(ZELK_CarController* car);
    void ShowLights(ZELK_CarController& car);
    void RefreshVehicleStatus(ZELK_CarController* car);
    void ShowRecorderMode(ZELK_CarController& car);
    engine::Color Pulse() const;
    void SetIndicator(const Graphics& targets, bool engaged) const;
    void SetTelemetryIndicator(const Graphics& targets, bool ready, bool engaged) const;

    engine::Ref<ZELK_CarController> actionVehicle;
    engine::Ref<ZELK_BodyShellToggle> actionBodyShell;

    float gaugeFullScale = 8000;    // rpm
    float resolvedFromMaxRPM = -1;  // for which the scale was made
    Dial radial, analog;
    Labels telemetryTickPool;

    bool hudHidden = false;
    std::vector<bool> hudCachedStates;  // of the roots before that

    bool replayIndicatorOwned = false, replayPanelSearched = false;
    engine::Ref<ZELK_UI_ReplayPanel> replayPanel;
};
