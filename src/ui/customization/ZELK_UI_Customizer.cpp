/*
 * Connects the workshop's buttons to the managers of the vehicle being driven. Clicks that change
 * the vehicle look it up anew through PlayerCustomizer, directly or by way of Player, so no button
 * holds on to a car that the player has left. The panel closes its sections before it opens one,
 * and on each frame allows only the buttons whose manager exists. The upgrade button also shows
 * the level and its effect, when it is enabled and after a click.
 */
#include "ui/customization/ZELK_UI_Customizer.h"

#include "engine/core/Strings.h"
#include "engine/core/World.h"
#include "engine/ui/Button.h"
#include "engine/ui/Slider.h"
#include "ui/Widgets.h"
#include "ui/customization/Managers.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/car/ZELK_CarController.h"

using namespace engine;
using namespace widgets;
using Panel = ZELK_UI_Customizer;
using Track = ZELK_VehicleUpgrade_Track;

ZELK_Customizer* Panel::PlayerCustomizer() {
    ZELK_CarController* const car = ZELKSceneManager().activePlayerVehicle.get();
    return car ? car->Customizer() : nullptr;
}

void Panel::OpenCustomizationPanel(SceneObject* panel) {
    CloseCustomizationPanels();
    Show(panel, true);
}

void Panel::CloseCustomizationPanels() {
    // A new section has to be listed here too, or it would stay open beside the next one.
    for (const Ref<SceneObject>& panel : {paints, wheels, customization, upgrades, spoilers, sirens, decals, neons}) Show(panel, false);
}

void Panel::OnFrame() {
    // Asked on each frame, since the answer follows the active vehicle, which can change while the
    // panel is open.
    Allow(paintsButton, Player(&ZELK_Customizer::PaintManager));
    Allow(wheelsButton, Player(&ZELK_Customizer::WheelManager));
    Allow(customizationButton, Player(&ZELK_Customizer::CustomizationManager));
    Allow(upgradesButton, Player(&ZELK_Customizer::UpgradeManager));
    Allow(spoilersButton, Player(&ZELK_Customizer::SpoilerManager));
    Allow(sirensButton, Player(&ZELK_Customizer::SirenManager));
    Allow(decalsButton, Player(&ZELK_Customizer::DecalManager));
    Allow(neonsButton, Player(&ZELK_Customizer::NeonManager));
}

// Parts

Color ZELK_UI_Color::ColorOf(PickedColor picked) {
    switch (picked) {
        // The one alpha above 1 in this switch, so code that takes these colours must not count on
        // 1 as the limit.
        case PickedColor::Orange: return {1, 0.5f, 0, 1.5f};
        case PickedColor::Red: return {1, 0, 0, 1};
        case PickedColor::Green: return {0, 1, 0, 1};
        case PickedColor::Blue: return {0, 0, 1, 1};
        case PickedColor::Black: return {0, 0, 0, 1};
        case PickedColor::White: return {1, 1, 1, 1};
        case PickedColor::Cyan: return {0, 1, 1, 1};
        case PickedColor::Magenta: return {1, 0, 1, 1};
        case PickedColor::Pink: return {1, 0, 0.5f, 1};
    }
    return Color{0};
}

void ZELK_UI_Color::OnClick() {
    if (auto* manager = Panel::Player(&ZELK_Customizer::PaintManager)) manager->Paint(ColorOf(_pickedColor));
}

void ZELK_UI_Wheel::OnClick() {
    if (auto* manager = Panel::Player(&ZELK_Customizer::WheelManager)) manager->UpdateWheel(wheelIndex);
}

void ZELK_UI_Spoiler::OnClick() {
    if (auto* manager = Panel::Player(&ZELK_Customizer::SpoilerManager)) manager->Upgrade(index);
}

void ZELK_UI_Siren::Upgrade() {
    if (auto* manager = Panel::Player(&ZELK_Customizer::SirenManager)) manager->Upgrade(index);
}

void ZELK_UI_Decal::Upgrade() {
    if (auto* manager = Panel::Player(&ZELK_Customizer::DecalManager)) manager->Upgrade(location, material);
}

void ZELK_UI_DecalSetLocation::Upgrade() {
    // Changes no vehicle: it only sets where the next decal goes. Inactive buttons are included,
    // so those on a closed panel get the location too.
    World::Each<ZELK_UI_Decal>([this](ZELK_UI_Decal& button) { button.SetLocation(location); }, Inactive::Include);
}

void ZELK_UI_Neon::Upgrade() {
    if (auto* manager = Panel::Player(&ZELK_Customizer::NeonManager)) manager->Upgrade(material);
}

void ZELK_UI_DeleteCustomization::OnClick() {
    if (ZELK_Customizer* customizer = Panel::PlayerCustomizer()) customizer->Delete();
}

// Upgrades

Track& ZELK_UI_Upgrade::TrackOf(ZELK_VehicleUpgrade_UpgradeManager& manager) const {
    switch (upgradeClass) {
        case UpgradeClass::Handling: return manager.Handling();
        case UpgradeClass::Brake: return manager.Brake();
        case UpgradeClass::Speed: return manager.Speed();
        // Leaves the switch for the return below, which also serves a value outside the enum.
        case UpgradeClass::Engine: break;
    }
    return manager.Engine();
}

void ZELK_UI_Upgrade::OnEnable() {
    if (auto* manager = Panel::Player(&ZELK_Customizer::UpgradeManager)) RefreshUI(*manager);
}

void ZELK_UI_Upgrade::OnClick() {
    auto* const manager = Panel::Player(&ZELK_Customizer::UpgradeManager);
    if (!manager) return;
    // Comes before RefreshUI, which reads the level back from the track.
    manager->Upgrade(TrackOf(*manager));
    RefreshUI(*manager);
}

void ZELK_UI_Upgrade::RefreshUI(ZELK_VehicleUpgrade_UpgradeManager& manager) {
    const int level = TrackOf(manager).Level();
    Write(levelText, ToText(level));
    if (levelSlider) {
        // The slider only displays the level, so it takes no input.
        levelSlider->interactable = false;
        levelSlider->wholeNumbers = true;
        levelSlider->SetRange(0, Track::kTopLevel);
        levelSlider->SetSilently(static_cast<float>(level));
    }
    ShowHost(previewFill, level < Track::kTopLevel);
    // Shows the level that the next click would reach: with a top level of 5, level 2 fills 3 / 5
    // = 0.6. At the top, level + 1 is out of range and is held at 1.
    Fill(previewFill, Clamp01(static_cast<float>(level + 1) / Track::kTopLevel));
    Write(statText, GetStatText(manager, level));
}

std::string ZELK_UI_Upgrade::GetStatText(ZELK_VehicleUpgrade_UpgradeManager& manager, int level) const {
    Track& track = TrackOf(manager);
    const std::optional<float> now = track.Value();
    if (!now) return "";

    // Without a stock value the present one is the base, so handling above zero then reads 100%.
    const float base = track.stock > 0 ? track.stock : *now;
    // Handling is shown relative to its base: stock 0.5, now 0.55 and next 0.6 give "110 > 120%".
    // A base of zero or less cannot be divided by sensibly, so the plain number is shown without a
    // unit.
    const bool handling = upgradeClass == UpgradeClass::Handling, inPercent = handling && base > 0;
    const char* const unit = inPercent ? "%" : handling ? "" : upgradeClass == UpgradeClass::Speed ? " km/h" : " Nm";
    const auto shown = [&](float value) { return FormatStatValue(inPercent ? value / base * 100 : value); };
    // The next value is worked out from the base, not from the present value, so steps do not
    // build on each other here.
    return level >= Track::kTopLevel ? shown(*now) + unit : shown(*now) + " > " + shown(track.Raised(base, level + 1)) + unit;
}

std::string ZELK_UI_Upgrade::FormatStatValue(float value) { return std::abs(value) < 10 ? ToText(value, "F2") : ToText(RoundToInt(value)); }
