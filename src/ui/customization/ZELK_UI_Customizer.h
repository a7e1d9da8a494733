// The workshop's panel and its buttons. Each acts on the vehicle that the player drives at that moment, and does nothing when
// that lacks the manager for it.
#pragma once

#include <memory>
#include <string>

#include "vehicle/base/ZELK_UIComponent.h"

namespace engine {
class Button;
class Image;
class Material;
class Slider;
class Text;
}

class ZELK_Customizer;
class ZELK_VehicleUpgrade_Track;
class ZELK_VehicleUpgrade_UpgradeManager;

class ZELK_UI_Customizer : public ZELK_UIComponent {
public:
    engine::Ref<engine::SceneObject> paints, wheels, customization, upgrades, spoilers, sirens, decals, neons;
    engine::Ref<engine::Button> paintsButton, wheelsButton, customizationButton, upgradesButton, spoilersButton, sirensButton, decalsButton,
        neonsButton;

    // Of the player's vehicle; null: there is none.
    static ZELK_Customizer* PlayerCustomizer();
    template <class Manager>
    static Manager* Player(Manager* (ZELK_Customizer::*manager)()) {
        ZELK_Customizer* const customizer = PlayerCustomizer();
        return customizer ? (customizer->*manager)() : nullptr;
    }

    void OpenCustomizationPanel(engine::SceneObject* panel);
    void CloseCustomizationPanels();

    void OnFrame() override;
};

class ZELK_UI_Color : public ZELK_UIComponent {
public:
    enum class PickedColor { Orange, Red, Green, Blue, Black, White, Cyan, Magenta, Pink };
    PickedColor _pickedColor = PickedColor::Orange;

    static engine::Color ColorOf(PickedColor picked);
    void OnClick();
};

class ZELK_UI_Wheel : public ZELK_UIComponent {
public:
    int wheelIndex = 0;
    void OnClick();
};

class ZELK_UI_Spoiler : public ZELK_UIComponent {
public:
    int index = 0;
    void OnClick();
};

class ZELK_UI_Siren : public ZELK_UIComponent {
public:
    int index = 0;
    void Upgrade();
};

class ZELK_UI_Decal : public ZELK_UIComponent {
public:
    int location = 0;  // front, back, left, right
    std::shared_ptr<engine::Material> material;

    void Upgrade();
    void SetLocation(int newLocation) { location = newLocation; }
};

class ZELK_UI_DecalSetLocation : public ZELK_UIComponent {
public:
    int location = 0;

    void Upgrade();  // hands it to all decal buttons
    void SetLocation(int newLocation) { location = newLocation; }
};

class ZELK_UI_Neon : public ZELK_UIComponent {
public:
    std::shared_ptr<engine::Material> material;
    void Upgrade();
};

class ZELK_UI_DeleteCustomization : public ZELK_UIComponent {
public:
    void OnClick();
};

// Raises one track by a level, and shows where it stands and what the next level brings.
class ZELK_UI_Upgrade : public ZELK_UIComponent {
public:
    enum class UpgradeClass { Engine, Handling, Brake, Speed };

    UpgradeClass upgradeClass = UpgradeClass::Engine;
    engine::Ref<engine::Text> levelText;  // these four are optional
    engine::Ref<engine::Slider> levelSlider;
    engine::Ref<engine::Image> previewFill;
    engine::Ref<engine::Text> statText;

    void OnClick();
    void RefreshUI(ZELK_VehicleUpgrade_UpgradeManager& manager);
    std::string GetStatText(ZELK_VehicleUpgrade_UpgradeManager& manager, int level) const;  // "424 > 436 Nm"
    static std::string FormatStatValue(float value);

    void OnEnable() override;

private:
    ZELK_VehicleUpgrade_Track& TrackOf(ZELK_VehicleUpgrade_UpgradeManager& manager) const;
};
