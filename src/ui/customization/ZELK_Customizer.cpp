/*
 * Keeps a vehicle's loadout under its key in the preferences and has the managers below the
 * customizer apply it. Creation claims the key, loads the record and, depending on the chosen
 * method, applies it then or at a later stage. Wheels and upgrades are held back until the
 * component has started, whichever method is chosen. When the store cannot be reached at load
 * time, the frame update loads and applies again as soon as it can.
 */
#include "ui/customization/ZELK_Customizer.h"

#include <initializer_list>

#include "engine/core/Log.h"
#include "engine/core/Preferences.h"
#include "engine/core/Random.h"
#include "ui/customization/Managers.h"
#include "vehicle/car/ZELK_CarController.h"

using namespace engine;

namespace {

// A vehicle may lack a manager, so null entries are skipped; the rest run in the order given.
void InitializeEach(std::initializer_list<ZELK_UpgradeComponent*> managers) {
    for (ZELK_UpgradeComponent* manager : managers)
        if (manager) manager->Initialize();
}

}

template <class Manager>
Manager* ZELK_Customizer::Find(Ref<Manager>& manager) {
    // A found manager is kept for later calls. While there is none, each call searches again, so a
    // manager added later is still picked up.
    if (!manager) manager = Host().FindBelow<Manager>(Inactive::Include);
    return manager.get();
}

ZELK_VehicleUpgrade_PaintManager* ZELK_Customizer::PaintManager() { return Find(paintManager); }
ZELK_VehicleUpgrade_WheelManager* ZELK_Customizer::WheelManager() { return Find(wheelManager); }
ZELK_VehicleUpgrade_UpgradeManager* ZELK_Customizer::UpgradeManager() { return Find(upgradeManager); }
ZELK_VehicleUpgrade_SpoilerManager* ZELK_Customizer::SpoilerManager() { return Find(spoilerManager); }
ZELK_VehicleUpgrade_SirenManager* ZELK_Customizer::SirenManager() { return Find(sirenManager); }
ZELK_VehicleUpgrade_CustomizationManager* ZELK_Customizer::CustomizationManager() { return Find(customizationManager); }
ZELK_VehicleUpgrade_DecalManager* ZELK_Customizer::DecalManager() { return Find(decalManager); }
ZELK_VehicleUpgrade_NeonManager* ZELK_Customizer::NeonManager() { return Find(neonManager); }

// Applying the loadout

void ZELK_Customizer::OnCreate() {
    ZELK_Component::OnCreate();
    // The key must be settled before Load reads under it, and Load must come before Initialize, or
    // the managers would apply the default loadout.
    EnsureUniqueSaveFileName();
    if (autoLoadLoadout) Load();
    if (initializeMethod == InitializeMethod::WhenCreated) Initialize();
}

void ZELK_Customizer::OnEnable() {
    ZELK_Component::OnEnable();
    if (initializeMethod == InitializeMethod::WhenEnabled) Initialize();
}

void ZELK_Customizer::OnStart() {
    // Set first, since InitializeWheelsAndUpgrades would otherwise only mark itself pending again.
    started = true;
    if (pendingWheelUpgrade) InitializeWheelsAndUpgrades();
    if (initializeMethod == InitializeMethod::BeforeFirstFrame) Initialize();
    if (initializeMethod == InitializeMethod::AfterFirstPhysicsStep) StartRoutine(InitializeAfterStep());
}

// Else the player's next change would store the stock vehicle over the saved one.
void ZELK_Customizer::OnFrame() {
    // Load sets loadsLater anew from the state of the store, so with the store in reach this
    // happens once and not in each frame.
    if (!loadsLater || !Preferences::InReach()) return;
    Load();
    Initialize();
}

Routine ZELK_Customizer::InitializeAfterStep() {
    co_await NextPhysicsStep();
    Initialize();
}

// Can be called again at any time. Before OnStart, as with WhenCreated, paint and the last five
// managers are initialized at once, while wheels and upgrades follow in OnStart.
void ZELK_Customizer::Initialize() {
    InitializeEach({PaintManager()});
    InitializeWheelsAndUpgrades();
    InitializeEach({SpoilerManager(), SirenManager(), CustomizationManager(), DecalManager(), NeonManager()});
}

void ZELK_Customizer::InitializeWheelsAndUpgrades() {
    pendingWheelUpgrade = !started;
    if (started) InitializeEach({WheelManager(), UpgradeManager()});
}

void ZELK_Customizer::HideAll() {
    if (SpoilerManager()) SpoilerManager()->DisableAll();
    if (SirenManager()) SirenManager()->DisableAll();
    if (DecalManager()) DecalManager()->DisableAll();
    if (NeonManager()) NeonManager()->DisableAll();
}

void ZELK_Customizer::ShowAll() {
    if (SpoilerManager()) SpoilerManager()->EnableAll();
    if (SirenManager()) SirenManager()->EnableAll();
    if (DecalManager()) DecalManager()->EnableAll();
    if (NeonManager()) NeonManager()->EnableAll();
}

// The store

void ZELK_Customizer::Save() { Preferences::SetText(saveFileName, loadout.ToJson()); }

void ZELK_Customizer::Load() {
    // Noted before the early return, so a key that seems missing only because the store is out of
    // reach is looked up again later. With no stored entry the loadout stays as it is; an
    // unreadable one is replaced by the defaults.
    loadsLater = !Preferences::InReach();
    if (!Preferences::Has(saveFileName)) return;
    const std::optional<ZELK_CustomizationLoadout> stored = ZELK_CustomizationLoadout::FromJson(Preferences::Text(saveFileName));
    if (!stored) Log::Warning("ZELK: the saved loadout '" + saveFileName + "' cannot be read; using the stock vehicle.");
    loadout = stored.value_or(ZELK_CustomizationLoadout());
}

void ZELK_Customizer::Delete() {
    if (autoSave) Preferences::Remove(saveFileName);  // else it leaves the store alone
    // Reset before the managers restore, so one that reads the loadout meanwhile finds stock
    // values.
    loadout = ZELK_CustomizationLoadout();
    for (ZELK_UpgradeComponent* manager :
         std::initializer_list<ZELK_UpgradeComponent*>{PaintManager(), WheelManager(), UpgradeManager(), SpoilerManager(), SirenManager(),
                                                       CustomizationManager(), DecalManager(), NeonManager()})
        if (manager) manager->Restore();
}

void ZELK_Customizer::SetUpForAuthoring() {
    if (const ZELK_CarController* car = CarController()) saveFileName = car->Host().name;
}

void ZELK_Customizer::EnsureUniqueSaveFileName() {
    if (saveFileName.empty()) {
        saveFileName = Random::NewId();
        Log::Warning("ZELK_Customizer on '" + Host().name + "' had an empty saveFileName - assigned a unique runtime key '" + saveFileName +
                     "'. Set a stable saveFileName in the inspector for persistent per-vehicle loadouts.");
    }
    // The last claimant of a key replaces an earlier one.
    _activeSaveKeys[saveFileName] = this;
}

// Gives up the claim only if it is still this customizer's. If A and then B claim the same key,
// destroying A must leave B's entry in place.
void ZELK_Customizer::ReleaseSaveKey() {
    if (const auto claim = _activeSaveKeys.find(saveFileName); claim != _activeSaveKeys.end() && claim->second == this)
        _activeSaveKeys.erase(claim);
}
