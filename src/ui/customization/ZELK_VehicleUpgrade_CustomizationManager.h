#pragma once

#include "ui/customization/ZELK_UpgradeComponent.h"

class ZELK_Axle;
class ZELK_WheelCollider;

// Tunes the suspension of the front and the rear axle, and colours headlights and tyre smoke. Spring and damper rates are those in
// force, with the multipliers of the behaviour preset. A setter does nothing on a vehicle that lacks what it would change.
class ZELK_VehicleUpgrade_CustomizationManager : public ZELK_UpgradeComponent {
public:
    static constexpr float kSmokeAlpha = 0.35f;

    engine::Shared<ZELK_CustomizationData> customizationData;  // in force; once initialized, the loadout's own record
    ZELK_CustomizationData customizationDataDefault;           // stock, taken at the end of the first frame

    void ApplyWithoutSave(ZELK_CustomizationData data);
    void SetHeadlightsColor(engine::Color color);
    void SetSmokeColor(engine::Color color);
    bool TryGetSmokeColor(engine::Color& color);
    void SetFrontCambers(float degrees) { SetCamber(kFront, degrees); }
    void SetRearCambers(float degrees) { SetCamber(kRear, degrees); }
    void SetFrontSuspensionsTargetPos(float height) { SetRideHeight(kFront, height); }  // 0 lowest .. 1 highest
    void SetRearSuspensionsTargetPos(float height) { SetRideHeight(kRear, height); }
    void SetAllSuspensionsTargetPos(float height);
    void SetFrontSuspensionsDistances(float travel) { SetTravel(kFront, travel); }  // m
    void SetRearSuspensionsDistances(float travel) { SetTravel(kRear, travel); }
    void SetFrontSuspensionsSpringForce(float rate) { SetRate(kFront, kSpring, rate); }  // N/m
    void SetRearSuspensionsSpringForce(float rate) { SetRate(kRear, kSpring, rate); }
    void SetFrontSuspensionsSpringDamper(float rate) { SetRate(kFront, kDamper, rate); }  // N s/m
    void SetRearSuspensionsSpringDamper(float rate) { SetRate(kRear, kDamper, rate); }
    void Repair();

    using ZELK_UpgradeComponent::Initialize;
    void Initialize() override;  // takes effect at the end of the frame
    void Restore() override;
    void WriteTo(ZELK_CustomizationLoadout& loadout) override { loadout.customizationData = customizationData; }
    void OnEnable() override;

private:
    struct End;   // of the vehicle: its axle, and its fields in a record
    struct Rate;  // of a wheel: spring or damper
    static const End kFront, kRear;
    static const Rate kSpring, kDamper;

    engine::Routine InitializeAtEndOfFrame();
    ZELK_CustomizationData WithinReason(ZELK_CustomizationData data) const;
    void Capture(ZELK_CustomizationData& data);
    ZELK_Axle* AxleAt(const End& end);
    float RateInForce(const ZELK_WheelCollider& wheel, const Rate& kind);
    float Multiplier(const Rate& kind);

    void SetCamber(const End& end, float degrees);
    void SetRideHeight(const End& end, float height);
    void SetTravel(const End& end, float travel);
    void SetRate(const End& end, const Rate& kind, float rate);
    template <class Value>
    void Record(Value ZELK_CustomizationData::*field, Value value);

    bool initializationPending = false;
};
