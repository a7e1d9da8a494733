#include "featurelab/ZELK_FeatureLab.h"

#include <exception>
#include <utility>

#include "camera/ZELK_PhotoMode.h"
#include "engine/core/Log.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "featurelab/ZELK_FeatureLabCatalog.h"
#include "vehicle/base/ZELK_Events.h"

using namespace engine;

namespace {

constexpr double kTickPeriod = 0.1;  // s of real time

// Until a vehicle has set up its modules and applied its preset
Routine Settle() {
    co_await NextPhysicsStep();
    co_await NextPhysicsStep();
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

void ZELK_FeatureLab::OnVehicleChanged(ZELK_CarController* newVehicle) {
    capturedDefaults.clear();
    if (newVehicle) ScheduleCapture();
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
    if (!HasVehicle()) co_return;

    for (const auto& entry : entries) {
        if (!entry->IsAvailable(context)) continue;
        try {
            if (auto captured = entry->CaptureValue(context)) capturedDefaults[entry->id] = std::move(*captured);
        } catch (const std::exception& error) {
            WarnOfFailure("default capture", *entry, error);
        }
    }
    OnRebound.Raise();
}

bool ZELK_FeatureLab::ResetEntry(const ZELK_FeatureLabEntry& entry) {
    if (!HasVehicle() || !Restore(entry)) return false;
    OnRebound.Raise();
    return true;
}

int ZELK_FeatureLab::Reset(std::optional<ZELK_FeatureLabCategory> only) {
    if (!HasVehicle()) return 0;
    int restored = 0;
    for (const auto& entry : entries)
        if ((!only || entry->category == only) && Restore(*entry)) ++restored;
    if (restored > 0) OnRebound.Raise();
    return restored;
}

bool ZELK_FeatureLab::Restore(const ZELK_FeatureLabEntry& entry) {
    const auto captured = capturedDefaults.find(entry.id);
    if (captured == capturedDefaults.end()) return false;
    try {
        entry.RestoreValue(context, captured->second);
        return true;
    } catch (const std::exception& error) {
        WarnOfFailure("reset", entry, error);
        return false;
    }
}
