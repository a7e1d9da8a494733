// Four tracks that each raise one of a vehicle's values in five equal steps.
#pragma once

#include <optional>
#include <vector>

#include "ui/customization/ZELK_UpgradeComponent.h"

class ZELK_Axle;
class ZELK_Differential;

// A track takes its stock value from the vehicle when it is first applied.
class ZELK_VehicleUpgrade_Track : public ZELK_Component {
public:
    static constexpr int kTopLevel = 5;

    float efficiency;  // times the stock value at the top level
    float stock = -1;  // of the value that the player is shown; -1: not taken yet

    int Level() const { return level; }
    void SetLevel(int newLevel);  // ignores those above the top
    float Raised(float value, int atLevel) const;
    virtual std::optional<float> Value() = 0;  // as it is now; none: the vehicle lacks the module
    virtual void UpdateStats() = 0;            // applies the level; without the module it logs an error and switches itself off
    virtual void Restore();

protected:
    explicit ZELK_VehicleUpgrade_Track(float efficiency) : efficiency(efficiency) {}
    void GiveUp(const char* error);

private:
    int level = 0;
};

// A track that raises a single field of one module, and notices when that is gone.
class ZELK_VehicleUpgrade_FieldTrack : public ZELK_VehicleUpgrade_Track {
public:
    std::optional<float> Value() override;
    void UpdateStats() override;
    void Restore() override;
    void OnFrame() override;

protected:
    ZELK_VehicleUpgrade_FieldTrack(float efficiency, const char* missing) : ZELK_VehicleUpgrade_Track(efficiency), missing(missing) {}
    virtual float* Field() = 0;  // null without the module

private:
    const char* missing;  // the error then
};

// The engine's torque
class ZELK_VehicleUpgrade_Engine : public ZELK_VehicleUpgrade_FieldTrack {
public:
    ZELK_VehicleUpgrade_Engine();

protected:
    float* Field() override;
};

// The strength of the traction helper
class ZELK_VehicleUpgrade_Handling : public ZELK_VehicleUpgrade_FieldTrack {
public:
    ZELK_VehicleUpgrade_Handling();

protected:
    float* Field() override;
};

// The brake torque of all axles. The front one's is shown.
class ZELK_VehicleUpgrade_Brake : public ZELK_VehicleUpgrade_Track {
public:
    ZELK_VehicleUpgrade_Brake() : ZELK_VehicleUpgrade_Track(1.2f) {}

    std::optional<float> Value() override;
    void UpdateStats() override;

private:
    struct StockBrake {
        engine::Ref<ZELK_Axle> axle;
        float torque = 0;  // N m
    };

    float StockOf(ZELK_Axle& axle);

    std::vector<StockBrake> defAxleBrakes;
};

// The top speed, by a longer final drive
class ZELK_VehicleUpgrade_Speed : public ZELK_VehicleUpgrade_Track {
public:
    ZELK_VehicleUpgrade_Speed() : ZELK_VehicleUpgrade_Track(1.1f) {}

    std::optional<float> Value() override;
    void UpdateStats() override;

private:
    struct StockDrive {
        engine::Ref<ZELK_Differential> differential;
        float finalDriveRatio = 0;
    };

    void CaptureBase(ZELK_CarController& car);

    bool baseCaptured = false;
    std::vector<StockDrive> stockDifferentials;
};

class ZELK_VehicleUpgrade_UpgradeManager : public ZELK_UpgradeComponent {
public:
    // Made when they are missing
    ZELK_VehicleUpgrade_Engine& Engine() { return FindOrAdd(engine, "Engine"); }
    ZELK_VehicleUpgrade_Brake& Brake() { return FindOrAdd(brake, "Brake"); }
    ZELK_VehicleUpgrade_Handling& Handling() { return FindOrAdd(handling, "Handling"); }
    ZELK_VehicleUpgrade_Speed& Speed() { return FindOrAdd(speed, "Speed"); }

    int EngineLevel() { return Engine().Level(); }
    int BrakeLevel() { return Brake().Level(); }
    int HandlingLevel() { return Handling().Level(); }
    int SpeedLevel() { return Speed().Level(); }

    // By one level, up to the top
    void Upgrade(ZELK_VehicleUpgrade_Track& track);
    void UpgradeEngine() { Upgrade(Engine()); }
    void UpgradeBrake() { Upgrade(Brake()); }
    void UpgradeHandling() { Upgrade(Handling()); }
    void UpgradeSpeed() { Upgrade(Speed()); }

    void UpgradeEngineWithoutSave(int level) { Apply(Engine(), level); }
    void UpgradeBrakeWithoutSave(int level) { Apply(Brake(), level); }
    void UpgradeHandlingWithoutSave(int level) { Apply(Handling(), level); }
    void UpgradeSpeedWithoutSave(int level) { Apply(Speed(), level); }

    using ZELK_UpgradeComponent::Initialize;
    void Initialize() override;
    void Restore() override;
    void WriteTo(ZELK_CustomizationLoadout& loadout) override;

private:
    static void Apply(ZELK_VehicleUpgrade_Track& track, int level);

    ::engine::Ref<ZELK_VehicleUpgrade_Engine> engine;
    ::engine::Ref<ZELK_VehicleUpgrade_Brake> brake;
    ::engine::Ref<ZELK_VehicleUpgrade_Handling> handling;
    ::engine::Ref<ZELK_VehicleUpgrade_Speed> speed;
};
