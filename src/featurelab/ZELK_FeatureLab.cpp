#include "featurelab/ZELK_FeatureLab.h"

#include <algorithm>
#include <exception>
#include <utility>

#include "camera/ZELK_PhotoMode.h"
#include "engine/core/Log.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "featurelab/ZELK_FeatureLabCatalog.h"
#include "ui/customization/ZELK_Customizer.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/car/ZELK_CarController.h"

using namespace engine;

namespace {

constexpr double kTickPeriod = 0.1;  // s of real time

// Until a vehicle has set up its modules and applied its preset
Routine Settle() {
    co_await NextPhysicsStep();
    co_await NextPhysicsStep();
}

// Of what the workshop has fitted, the part that entries can undo
std::string TuningOf(const ZELK_Customizer* customizer) {
    if (!customizer) return {};
    const ZELK_CustomizationLoadout& all = customizer->loadout;
    const ZELK_CustomizationLoadout tuning{.engineLevel = all.engineLevel,
                                           .handlingLevel = all.handlingLevel,
                                           .brakeLevel = all.brakeLevel,
                                           .speedLevel = all.speedLevel,
                                           .customizationData = all.customizationData};
    return tuning.ToJson();
}

void WarnOfFailure(const std::string& of, const ZELK_FeatureLabEntry& entry, const std::exception& error) {
    Log::Warning("ZELK_FeatureLab: " + of + " failed for '" + entry.id + "': " + error.what());
}

}

void ZELK_FeatureLab::OnCreate() {
    discarded = instance && instance != this;
    if (discarded) {
        World::Destroy(&Host());
        return;
    }
    instance = this;
    entries = ZELK_FeatureLabCatalog::Build();
}

void ZELK_FeatureLab::OnEnable() {
    if (discarded) return;
    ZELK_Events::OnVehicleChangedToVehicle.Add(*this, &ZELK_FeatureLab::OnVehicleChanged);
    ZELK_Events::OnBehaviorChanged.Add(*this, &ZELK_FeatureLab::OnBehaviorChanged);
    StartRoutine(TickLoop());
    if (HasVehicle()) ScheduleCapture();
}

void ZELK_FeatureLab::OnDisable() {
    if (discarded) return;
    ZELK_Events::OnVehicleChangedToVehicle.Remove(*this, &ZELK_FeatureLab::OnVehicleChanged);
    ZELK_Events::OnBehaviorChanged.Remove(*this, &ZELK_FeatureLab::OnBehaviorChanged);
    StopRoutines();
    if (!ZELK_PhotoMode::IsActiveOrReplay()) Time::scale = 1;  // the lab's slow motion ends with it
}

void ZELK_FeatureLab::OnDestroy() {
    if (instance == this) instance = nullptr;
}

bool ZELK_FeatureLab::HasVehicle() const { return static_cast<bool>(context.V()); }

void ZELK_FeatureLab::OnVehicleChanged(ZELK_CarController*) {
    std::erase_if(capturedDefaults, [](const Defaults& defaults) { return !defaults.vehicle; });
    ScheduleCapture();
    OnRebound.Raise();
}

void ZELK_FeatureLab::OnBehaviorChanged() {
    if (ActiveAndEnabled()) StartRoutine(ReboundWhenSettled());
}

Routine ZELK_FeatureLab::ReboundWhenSettled() {
    co_await Settle();
    OnRebound.Raise();
}

Routine ZELK_FeatureLab::TickLoop() {
    while (true) {
        co_await UnscaledSeconds(kTickPeriod);
        if (!ZELK_PhotoMode::IsActiveOrReplay()) OnTick.Raise();
    }
}

// Defaults

void ZELK_FeatureLab::ScheduleCapture() {
    captureRoutine.Stop();
    captureRoutine = StartRoutine(CaptureDefaults());
}

Routine ZELK_FeatureLab::CaptureDefaults() {
    co_await Settle();
    if (!HasVehicle() || OwnDefaults()) co_return;

    auto& values = capturedDefaults.emplace_back(Defaults{context.V(), TuningOf(context.V()->Customizer()), {}}).values;
    for (const auto& entry : entries) {
        if (!entry->IsAvailable(context)) continue;
        try {
            if (auto captured = entry->CaptureValue(context)) values[entry->id] = std::move(*captured);
        } catch (const std::exception& error) {
            WarnOfFailure("default capture", *entry, error);
        }
    }
    OnRebound.Raise();
}

const ZELK_FeatureLab::Defaults* ZELK_FeatureLab::OwnDefaults() const {
    const auto own = std::ranges::find(capturedDefaults, context.V(), &Defaults::vehicle);
    return own != capturedDefaults.end() && own->vehicle ? &*own : nullptr;
}

const ZELK_FeatureLabEntry::Captured* ZELK_FeatureLab::DefaultOf(const std::string& entryId) const {
    const Defaults* const own = OwnDefaults();
    if (!own) return nullptr;
    const auto captured = own->values.find(entryId);
    return captured == own->values.end() ? nullptr : &captured->second;
}

bool ZELK_FeatureLab::ResetEntry(const ZELK_FeatureLabEntry& entry) {
    if (!HasVehicle() || !Restore(entry)) return false;
    EndReset();
    return true;
}

int ZELK_FeatureLab::Reset(std::optional<ZELK_FeatureLabCategory> only) {
    if (!HasVehicle()) return 0;
    int restored = 0;
    for (const auto& entry : entries)
        if ((!only || entry->category == only) && Restore(*entry)) ++restored;
    if (restored > 0) EndReset();
    return restored;
}

// How the workshop has tuned the vehicle since the defaults were captured is no experiment of the lab, and stays.
void ZELK_FeatureLab::EndReset() {
    const Defaults* const own = OwnDefaults();  // none if a listener has given the player another vehicle
    ZELK_Customizer* const customizer = own ? own->vehicle->Customizer() : nullptr;
    if (customizer && own->tuning != TuningOf(customizer)) customizer->Initialize();
    OnRebound.Raise();
}

bool ZELK_FeatureLab::Restore(const ZELK_FeatureLabEntry& entry) {
    const Captured* const captured = DefaultOf(entry.id);
    if (!captured) return false;
    try {
        entry.RestoreValue(context, *captured);
        return true;
    } catch (const std::exception& error) {
        WarnOfFailure("reset", entry, error);
        return false;
    }
}
