// Spoilers and sirens: a vehicle carries all that it can have, and at most one of each kind is active.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "ui/customization/ZELK_UpgradeComponent.h"

namespace engine {
class Material;
class MeshVisual;
}

class ZELK_VehicleUpgrade_Spoiler : public ZELK_Component {
public:
    engine::Ref<engine::MeshVisual> bodyRenderer;
    int index = -1;  // its slot that takes the paint; -1: none
    std::string id = "_BaseColor";

    void UpdatePaint(engine::Color color);
    void RemovePaint();
    void SetUpForAuthoring();  // takes the first mesh below it

private:
    std::shared_ptr<engine::Material> stockMaterial;  // while it is painted
};

class ZELK_VehicleUpgrade_SpoilerManager : public ZELK_UpgradeComponent {
public:
    std::vector<engine::Ref<ZELK_VehicleUpgrade_Spoiler>> spoilers;
    int spoilerIndex = kStock;
    bool paintSpoilers = true;

    void Upgrade(int index);
    bool UpgradeWithoutSave(int index);  // false: there is no such spoiler
    void Paint(engine::Color color);
    void DisableAll();
    void EnableAll();
    void GetAllSpoilers() { CollectChildren(spoilers); }

    using ZELK_UpgradeComponent::Initialize;
    void Initialize() override;
    void Restore() override;
    void WriteTo(ZELK_CustomizationLoadout& loadout) override { loadout.spoiler = spoilerIndex; }
};

// Marks a light bar.
class ZELK_VehicleUpgrade_Siren : public ZELK_Component {};

class ZELK_VehicleUpgrade_SirenManager : public ZELK_UpgradeComponent {
public:
    std::vector<engine::Ref<ZELK_VehicleUpgrade_Siren>> sirens;
    int sirenIndex = kStock;

    void Upgrade(int index);
    bool UpgradeWithoutSave(int index);  // false: there is no such siren
    void DisableAll();
    void EnableAll();
    void GetAllSirens() { CollectChildren(sirens); }

    using ZELK_UpgradeComponent::Initialize;
    void Initialize() override;
    void Restore() override;
    void WriteTo(ZELK_CustomizationLoadout& loadout) override { loadout.siren = sirenIndex; }
};
