#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/core/Transient.h"
#include "ui/customization/ZELK_UpgradeComponent.h"

namespace engine {
class Material;
class Visual;
}

// Recolours one body material wherever its vehicle shows it. It writes to the vehicle's own copies, which are made when first needed.
class ZELK_VehicleUpgrade_Paint : public ZELK_Component {
public:
    static constexpr float kRimLift = 0.35f;  // by which "_RimColor" is lighter than the paint

    std::shared_ptr<engine::Material> paintMaterial;  // as authored; never changed
    std::string id = "_BaseColor";

    void UpdatePaint(engine::Color color);

    void OnCreate() override;

private:
    struct Slot {
        engine::Ref<engine::Visual> renderer;
        int index = 0;
    };

    void FindSlots();  // adds those that show the shared material now
    void TakeOwnMaterials();

    std::vector<Slot> paintSlots;
    engine::Transient<std::vector<std::shared_ptr<engine::Material>>> instanceMaterials;
};

class ZELK_VehicleUpgrade_PaintManager : public ZELK_UpgradeComponent {
public:
    std::vector<engine::Ref<ZELK_VehicleUpgrade_Paint>> paints;
    engine::Color color{1};                                   // the present paint
    std::vector<std::optional<engine::Color>> defaultColors;  // by painter; none without a body material

    void Paint(engine::Color newColor);
    void PaintWithoutSave(engine::Color newColor);

    void GetAllPainters() { CollectChildren(paints); }
    void SetUpForAuthoring();  // lists the painters, and makes one if there is none

    using ZELK_UpgradeComponent::Initialize;
    void Initialize() override;
    void Restore() override;
    void WriteTo(ZELK_CustomizationLoadout& loadout) override { loadout.paint = color; }
};
