/*
 * Drives the instruments of the driving scene from the player's vehicle, once a frame. OnLateFrame
 * fetches the vehicle, settles which roots and buttons show, and then either writes blanks or
 * takes the car through the gauge, aid, light and status steps. The scale has to be resolved
 * before the engine speed is drawn, since needles and fills divide by it. The recording and
 * replaying signs have two writers, a running replay and the car's own recorder, and the result of
 * RefreshReplayIndicator decides between them.
 */
#include "ui/hud/ZELK_UI_ModernDashboard.h"

#include <optional>

#include "camera/ZELK_PhotoMode.h"
#include "damage/ZELK_Damage.h"
#include "effects/lights/ZELK_Lights.h"
#include "effects/rig/ZELK_BodyShellToggle.h"
#include "engine/core/Application.h"
#include "engine/core/Preferences.h"
#include "engine/core/Scenes.h"
#include "engine/core/Time.h"
#include "engine/math/Rotation.h"
#include "engine/ui/Button.h"
#include "engine/ui/Element.h"
#include "featurelab/ZELK_UI_FeatureSettings.h"
#include "input/touch/ZELK_UI_MobileLayoutManager.h"
#include "replay/ZELK_ReplayDirector.h"
#include "replay/panel/ZELK_UI_ReplayPanel.h"
#include "ui/Widgets.h"
#include "ui/ZELK_UI_PageFader.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/car/ZELK_OtherAddons.h"
#include "vehicle/control/ZELK_Stability.h"
#include "vehicle/drivetrain/ZELK_FuelTank.h"
#include "vehicle/recorder/ZELK_Recorder.h"
#include "vehicle/settings/ZELK_Settings.h"
#include "vehicle/trailer/ZELK_TrailerAttacher.h"

using namespace engine;
using namespace widgets;
using Dashboard = ZELK_UI_ModernDashboard;

namespace {

constexpr std::string_view kNothing = "—";
constexpr Color kReady{0.78f, 0.82f, 0.84f, 1};

// They hide what they must by themselves.
bool OthersOwnTheScreen() { return ZELK_PhotoMode::IsActiveOrReplay() || ZELK_UI_MobileLayoutManager::IsAnyEditing; }

// No value gives an empty bar and a dash, so a vehicle without the part can be told from one that
// stands at 0 percent.
void ShowShare(const Ref<Image>& bar, const Ref<Text>& label, std::optional<float> share) {
    Fill(bar, Clamp01(share.value_or(0)));
    if (share) Write(label, Percent(Clamp01(*share)));
    else Write(label, kNothing);
}

}

void Dashboard::ToggleSettings() {
    // One press closes one layer: an open feature lab goes first, and the settings page stays as
    // it is until the next press.
    if (featureSettings && featureSettings->IsFeatureLabOpen()) return featureSettings->CloseFeatureLab();
    if (!settings || ZELK_UI_MobileLayoutManager::IsAnyEditing) return;
    if (settings->Active()) CloseSettings();
    else settings->SetActive(true);
}

void Dashboard::CloseSettings() { ZELK_UI_PageFader::Close(settings.get()); }
void Dashboard::CloseCustomization() { ZELK_UI_PageFader::Close(customization.get()); }

void Dashboard::OpenCustomization() {
    CloseSettings();
    Show(customization, true);
}

void Dashboard::RestartScene() { Scenes::Load(Scenes::ActivePath()); }
void Dashboard::QuitGame() { Application::Quit(); }

void Dashboard::OnEnable() {
    ZELK_UIManager::OnEnable();
    // The style set on the component is the default for the lookup. A stored number outside the
    // enum does no harm, as ApplyGaugeStyle clamps it.
    gaugeStyle = static_cast<GaugeStyle>(Preferences::Int(gaugeStylePrefKey, static_cast<int>(gaugeStyle)));
    ApplyGaugeStyle();
}

void Dashboard::OnLateFrame() {
    carController = ZELKSceneManager().activePlayerVehicle;
    RefreshMobileDependentButtons();
    RefreshHUDVisibility();
    RefreshVehicleActions();
    // Comes before the return for a missing vehicle, so that the replay sign is also put up and
    // taken down when there is no car.
    const bool replayRuns = RefreshReplayIndicator();
    if (!carController) return ShowNoVehicle();

    ZELK_CarController& car = *carController;
    ResolveGaugeScale(car);
    ShowEngineSpeed(car);
    ShowSpeedAndGear(car);
    ShowAids(&car);
    ShowLights(car);
    RefreshVehicleStatus(&car);
    Fill(nosFill, NitrousLeft(car));
    // ShowRecorderMode sets both signs from the car's recorder and would overwrite what a running
    // replay has just set. With the HUD hidden or the screen in other hands, it could switch a
    // sign back on.
    if (replayRuns || OthersOwnTheScreen() || hudHidden) return;

    ShowRecorderMode(car);
    ShowGearSelectors(car, gearUpButton.get(), gearDownButton.get(), dnrpSelector.get());
}

void Dashboard::RefreshHUDVisibility() {
    if (hudRoots.empty() || OthersOwnTheScreen()) return;
    const bool usable = carController && carController->canControl && carController->ActiveAndEnabled();
    const bool hide = IsMenuOpen() || (!usable && ZELKSceneManager().disableUIWhenNoPlayerVehicle);
    // Only a change gets past here. A second HideAll would record the roots as hidden already, and
    // Restore would then have nothing to bring back.
    if (hide == hudHidden) return;
    hudHidden = hide;
    if (hide) hudCachedStates = HideAll(hudRoots);
    else Restore(hudRoots, hudCachedStates);
}

void Dashboard::RefreshVehicleActions() {
    ZELK_CarController* car = carController.get();
    // The search through the vehicle's objects runs only when the vehicle changes. It takes in
    // inactive shells too, which is why the button's state is tested anew each frame.
    if (car != actionVehicle.get()) {
        actionVehicle = car;
        actionBodyShell = car ? car->Host().FindBelow<ZELK_BodyShellToggle>(Inactive::Include) : nullptr;
    }
    const ZELK_TrailerAttacher* coupling = car ? car->Addon(&ZELK_OtherAddons::TrailAttacher) : nullptr;
    Allow(trailerDetachButton, coupling && coupling->attachedTrailer);
    Allow(mechanicalRigButton, actionBodyShell && actionBodyShell->ActiveAndEnabled());
}

bool Dashboard::RefreshReplayIndicator() {
    if (!ZELK_ReplayDirector::IsActive()) {
        // The exchange hides the sign once, on the first frame after a replay. From then on it
        // belongs to ShowRecorderMode.
        if (std::exchange(replayIndicatorOwned, false)) Show(replayingIndicator, false);
        return false;
    }
    // In photo mode the replay still counts as running, but both signs stay as they are.
    if (ZELK_PhotoMode::IsActive()) return true;
    // The flag, not the pointer, tells that the search was made, so a scene without a panel is not
    // searched every frame.
    if (!std::exchange(replayPanelSearched, true)) replayPanel = Host().FindBelow<ZELK_UI_ReplayPanel>(Inactive::Include);
    // The sign stands in for the panel: it shows only while the panel does not.
    Show(replayingIndicator, !(replayPanel && replayPanel->ActiveAndEnabled() && replayPanel->IsShown()));
    Show(recordingIndicator, false);
    replayIndicatorOwned = true;
    return true;
}

// Blanks the compact style and the damage and fuel shares. The other gauges and the classic aid
// lamps keep their last look.
void Dashboard::ShowNoVehicle() {
    RefreshVehicleStatus(nullptr);
    Write(telemetrySpeedText, kNothing);
    Write(telemetryGearText, kNothing);
    Fill(telemetryRpmFill, 0);
    ShowAids(nullptr);
}

void Dashboard::ShowEngineSpeed(const ZELK_CarController& car) {
    const float share = Clamp01(car.engineRPM / gaugeFullScale);
    Fill(telemetryRpmFill, share);
    Fill(digitalRpmFill, share);
    // The arc leaves 60 degrees free at either end of the full circle, so the fill runs from
    // 60/360 to 300/360. At 4000 of 8000 rpm the share is 0.5, the fill 180/360 = 0.5 and the
    // needle stands at 120 - 120 = 0 degrees.
    Fill(rpmFill, (arcSweep * share + arcGapHalf) / 360);
    const Quaternion turn = TurnAbout(kForward, needleStartZ - arcSweep * share);
    for (const Element* pivot : {needlePivot.get(), analogNeedlePivot.get()})
        if (pivot) pivot->Host().SetLocalRotation(turn);
    // Unlike the fills, the number is not held to the scale. It is made only while the label can
    // be seen.
    if (digitalRpmText && digitalRpmText->ActiveAndEnabled()) digitalRpmText->Set(std::to_string(RoundToInt(car.engineRPM)));
}

// The texts are short enough for a string's own storage, and a label that gets the same one again does nothing.
void Dashboard::ShowSpeedAndGear(const ZELK_CarController& car) {
    const std::string speed = std::to_string(RoundToInt(ShownSpeed(car)));
    const std::string_view unit = ZELKSettings().useMPH ? "MPH" : "KM/H";
    // Reverse is tested first and wins over neutral. Gears count from 0, so currentGear 2 reads
    // "D3"; the negative codes keep clear of them.
    const int code = car.direction != 1 ? -2 : car.NGearNow ? -1 : car.currentGear;
    const std::string gear = code == -2 ? "R" : code == -1 ? "N" : "D" + std::to_string(code + 1);
    Write(speedText, speed);
    Write(telemetrySpeedText, speed);
    Write(speedUnitText, unit);
    Write(telemetrySpeedUnitText, unit);
    Write(gearText, gear);
    Write(telemetryGearText, gear);
}

void Dashboard::ShowAids(ZELK_CarController* car) {
    const ZELK_Stability* aids = car ? car->Stability() : nullptr;
    // The member pointers let one lambda serve all three aids. Without a stability part the
    // compact marks go idle, while the classic ones are not painted at all.
    const auto show = [&](const Graphics& classic, const Graphics& compact, bool ZELK_Stability::*on, bool ZELK_Stability::*engaged) {
        SetTelemetryIndicator(compact, aids && aids->Enabled() && aids->*on, aids && aids->*engaged);
        if (aids) SetIndicator(classic, aids->*engaged);
    };
    show(absIndicator, telemetryAbsIndicator, &ZELK_Stability::ABS, &ZELK_Stability::ABSEngaged);
    show(espIndicator, telemetryEspIndicator, &ZELK_Stability::ESP, &ZELK_Stability::ESPIndicatorEngaged);
    show(tcsIndicator, telemetryTcsIndicator, &ZELK_Stability::TCS, &ZELK_Stability::TCSEngaged);
}

Color Dashboard::Pulse() const {
    // The weight swings between 0.4 and 1, so an engaged lamp never sinks to the idle colour.
    // Unscaled time keeps it pulsing while the game stands still.
    return Mix(indicatorIdleColor, indicatorActiveColor, 0.4f + 0.6f * PingPong(Time::UnscaledNow() * indicatorBlinkSpeed));
}

void Dashboard::SetIndicator(const Graphics& targets, bool engaged) const {
    const Color color = engaged ? Pulse() : indicatorIdleColor;
    for (const Ref<Drawable>& graphic : targets) Paint(graphic, color);
}

void Dashboard::SetTelemetryIndicator(const Graphics& targets, bool ready, bool engaged) const {
    enum { kLabel, kDot };
    const Color color = !ready ? indicatorIdleColor : engaged ? Pulse() : kReady;
    for (std::size_t i = 0; i < targets.size(); ++i) {
        Drawable* graphic = targets[i].get();
        if (!graphic) continue;
        // The position in the list is the role, so an empty entry must keep its place. Ready but
        // not engaged shows label and ring; engaged adds the dot; not ready leaves the label
        // alone, in the idle colour.
        graphic->SetEnabled(i == kLabel || (ready && (i != kDot || engaged)));
        graphic->color = color;
    }
}

void Dashboard::ShowLights(ZELK_CarController& car) {
    const ZELK_Lights* lights = car.Lights();
    if (!lights) return;
    Paint(leftIndicatorImage, lights->indicatorsLeft ? iconOnColor : iconOffColor);
    Paint(rightIndicatorImage, lights->indicatorsRight ? iconOnColor : iconOffColor);
    Paint(headlightImage, lights->lowBeamHeadlights ? iconOnColor : iconOffColor);
}

void Dashboard::RefreshVehicleStatus(ZELK_CarController* car) {
    const ZELK_Damage* damage = car ? car->Damage() : nullptr;
    const ZELK_FuelTank* tank = car ? car->Addon(&ZELK_OtherAddons::FuelTank) : nullptr;
    ShowShare(damageFill, damagePercentText, damage && damage->Enabled() ? std::optional(damage->GetOverallDamageRatio()) : std::nullopt);
    ShowShare(fuelFill, fuelPercentText, tank && tank->Enabled() ? std::optional(tank->fuelTankFillAmount) : std::nullopt);
}

void Dashboard::ShowRecorderMode(ZELK_CarController& car) {
    const ZELK_Recorder* recorder = car.Addon(&ZELK_OtherAddons::Recorder);
    // Both signs follow one mode, so at most one is lit, and without a recorder both go out.
    Show(recordingIndicator, recorder && recorder->mode == ZELK_Recorder::RecorderMode::Record);
    Show(replayingIndicator, recorder && recorder->mode == ZELK_Recorder::RecorderMode::Play);
}
