#pragma once

#include <map>
#include <string>
#include <utility>

#include "engine/core/AtStart.h"
#include "engine/core/Finally.h"
#include "ui/customization/ZELK_CustomizationLoadout.h"
#include "vehicle/base/ZELK_Component.h"

class ZELK_VehicleUpgrade_CustomizationManager;
class ZELK_VehicleUpgrade_DecalManager;
class ZELK_VehicleUpgrade_NeonManager;
class ZELK_VehicleUpgrade_PaintManager;
class ZELK_VehicleUpgrade_SirenManager;
class ZELK_VehicleUpgrade_SpoilerManager;
class ZELK_VehicleUpgrade_UpgradeManager;
class ZELK_VehicleUpgrade_WheelManager;

// Remembers what the player changed on a vehicle, and has the managers below it apply that.
class ZELK_Customizer : public ZELK_Component {
public:
    static constexpr int kExecutionOrder = 10;  // after the wheels have put their models on pivots

    enum class InitializeMethod { WhenCreated, WhenEnabled, BeforeFirstFrame, AfterFirstPhysicsStep };

    std::string saveFileName;  // key in the preferences
    bool autoLoadLoadout = true;
    bool autoSave = true;  // after every change
    InitializeMethod initializeMethod = InitializeMethod::BeforeFirstFrame;
    ZELK_CustomizationLoadout loadout;

    inline static std::map<std::string, engine::Ref<ZELK_Customizer>> _activeSaveKeys;  // who claimed each last
    static void ResetActiveSaveKeys() { _activeSaveKeys.clear(); }

    // Null: the vehicle has none.
    ZELK_VehicleUpgrade_PaintManager* PaintManager();
    ZELK_VehicleUpgrade_WheelManager* WheelManager();
    ZELK_VehicleUpgrade_UpgradeManager* UpgradeManager();
    ZELK_VehicleUpgrade_SpoilerManager* SpoilerManager();
    ZELK_VehicleUpgrade_SirenManager* SirenManager();
    ZELK_VehicleUpgrade_CustomizationManager* CustomizationManager();
    ZELK_VehicleUpgrade_DecalManager* DecalManager();
    ZELK_VehicleUpgrade_NeonManager* NeonManager();

    using ZELK_Component::Initialize;
    void Initialize();  // applies the loadout
    ZELK_CustomizationLoadout& GetLoadout() { return loadout; }
    void Save();
    void Load();     // does not apply it
    void Delete();   // from the store and from the vehicle
    void HideAll();  // spoilers, sirens, decals and neon; the loadout stays
    void ShowAll();
    void ReleaseSaveKey();

    template <class Change>
    void WithoutAutoSave(Change change) {
        const engine::Finally putBack{[this, before = std::exchange(autoSave, false)] { autoSave = before; }};
        change();
    }

    void SetUpForAuthoring();  // takes the vehicle's name for its key

    void OnCreate() override;
    void OnEnable() override;
    void OnStart() override;
    void OnFrame() override;
    void OnDestroy() override { ReleaseSaveKey(); }

private:
    template <class Manager>
    Manager* Find(engine::Ref<Manager>& manager);
    void EnsureUniqueSaveFileName();
    void InitializeWheelsAndUpgrades();
    engine::Routine InitializeAfterStep();

    inline static const engine::AtStart resetAtStart{&ResetActiveSaveKeys};

    engine::Ref<ZELK_VehicleUpgrade_PaintManager> paintManager;
    engine::Ref<ZELK_VehicleUpgrade_WheelManager> wheelManager;
    engine::Ref<ZELK_VehicleUpgrade_UpgradeManager> upgradeManager;
    engine::Ref<ZELK_VehicleUpgrade_SpoilerManager> spoilerManager;
    engine::Ref<ZELK_VehicleUpgrade_SirenManager> sirenManager;
    engine::Ref<ZELK_VehicleUpgrade_CustomizationManager> customizationManager;
    engine::Ref<ZELK_VehicleUpgrade_DecalManager> decalManager;
    engine::Ref<ZELK_VehicleUpgrade_NeonManager> neonManager;
    bool started = false;
    bool pendingWheelUpgrade = false;  // wheels and upgrades wait for the start
    bool loadsLater = false;           // the store was out of reach
};
