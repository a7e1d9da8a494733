// Decals and neon: materials that projectors throw onto the body and onto the road.
#pragma once

#include <array>
#include <memory>
#include <vector>

#include "ui/customization/ZELK_UpgradeComponent.h"

namespace engine {
class Decal;
class Material;
}

// Operates the projector on or below its object.
class ZELK_VehicleUpgrade_Projector : public ZELK_Component {
protected:
    void Project(std::shared_ptr<engine::Material> material);
    void DefaultTo(const std::shared_ptr<engine::Material>& material);

private:
    engine::Ref<engine::Decal> projector;
};

class ZELK_VehicleUpgrade_Decal : public ZELK_VehicleUpgrade_Projector {
public:
    void SetDecal(std::shared_ptr<engine::Material> material) { Project(std::move(material)); }
    void Validate();  // for content: a projector without a material of its own gets that of the settings
};

class ZELK_VehicleUpgrade_Neon : public ZELK_VehicleUpgrade_Projector {
public:
    void SetNeonMaterial(std::shared_ptr<engine::Material> material) { Project(std::move(material)); }
    void Validate();  // likewise
};

class ZELK_VehicleUpgrade_DecalManager : public ZELK_UpgradeComponent {
public:
    enum Location { kFront, kBack, kLeft, kRight, kLocationCount };

    struct Slot {
        engine::Ref<ZELK_VehicleUpgrade_Decal> decal;
        int index = kStock;  // into decals
    };
    std::array<Slot, kLocationCount> slots;
    std::vector<std::shared_ptr<engine::Material>> decals;  // to choose from
    std::shared_ptr<engine::Material> decal_Null;           // shows nothing

    void Upgrade(int location, const std::shared_ptr<engine::Material>& material);
    void UpgradeWithoutSave(int location, const std::shared_ptr<engine::Material>& material);
    void DisableAll() { Blank(false); }
    void EnableAll() { Blank(true); }

    using ZELK_UpgradeComponent::Initialize;
    void Initialize() override;
    void Restore() override;
    void WriteTo(ZELK_CustomizationLoadout& loadout) override;

private:
    void Blank(bool shown);
    int Checked(int stored) const;
};

class ZELK_VehicleUpgrade_NeonManager : public ZELK_UpgradeComponent {
public:
    int index = kStock;                                    // into neons
    std::vector<std::shared_ptr<engine::Material>> neons;  // to choose from
    std::shared_ptr<engine::Material> neon_Null;           // shows nothing

    ZELK_VehicleUpgrade_Neon& Neon() { return FindOrAdd(_neon, "Neon"); }
    void Upgrade(const std::shared_ptr<engine::Material>& material);
    void UpgradeWithoutSave(const std::shared_ptr<engine::Material>& material);  // null: none
    void DisableAll() { Show(neon_Null, false); }
    void EnableAll() { Show(neon_Null, true); }

    using ZELK_UpgradeComponent::Initialize;
    void Initialize() override;
    void Restore() override { UpgradeWithoutSave(nullptr); }
    void WriteTo(ZELK_CustomizationLoadout& loadout) override { loadout.neonIndex = index; }

private:
    void Show(const std::shared_ptr<engine::Material>& material, bool shown);

    engine::Ref<ZELK_VehicleUpgrade_Neon> _neon;
};
