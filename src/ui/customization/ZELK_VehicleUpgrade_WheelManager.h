#pragma once

#include <vector>

#include "ui/customization/ZELK_UpgradeComponent.h"

class ZELK_WheelCollider;

// Fits a set from ZELK_ChangableWheels in place of the vehicle's own wheels. They take its radius.
class ZELK_VehicleUpgrade_WheelManager : public ZELK_UpgradeComponent {
public:
    int wheelIndex = kStock;

    void UpdateWheel(int index);
    bool UpdateWheelWithoutSave(int index);  // false, with an error: there is no such set
    void ChangeWheels(engine::SceneObject* wheelTemplate, bool applyRadius);
    engine::SceneObject* DefaultWheelObj();  // a hidden copy of a stock wheel; null: no wheel has a model

    using ZELK_UpgradeComponent::Initialize;
    void Initialize() override;
    void Restore() override;
    void WriteTo(ZELK_CustomizationLoadout& loadout) override { loadout.wheel = wheelIndex; }
    void OnDestroy() override;

private:
    struct StockRadius {
        engine::Ref<ZELK_WheelCollider> wheel;
        float radius = 0;  // m
    };

    void TakeOffFittedWheels(ZELK_CarController& car);
    void HideBelow(const engine::SceneObject& object);
    void FitCopy(const engine::SceneObject& wheelTemplate, const ZELK_WheelCollider& wheel);
    void FitRadius(ZELK_WheelCollider& wheel, float radius);

    std::vector<engine::Ref<engine::SceneObject>> instantiatedWheels, hiddenWheelParts;
    std::vector<StockRadius> stockRadii;
    engine::Ref<engine::SceneObject> defaultWheelObj;
};
