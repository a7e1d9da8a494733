#pragma once

#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/core/Event.h"
#include "featurelab/ZELK_FeatureLabEntry.h"
#include "vehicle/base/ZELK_GenericComponent.h"

// The scene's catalog of features, and the value that each had when the player's vehicle first came: its default.
class ZELK_FeatureLab : public ZELK_GenericComponent {
public:
    static ZELK_FeatureLab* Instance() { return instance.get(); }  // null: the scene has none

    engine::Ref<engine::SceneObject> spawnAnchor;    // where a respawn puts the vehicle
    engine::Ref<engine::SceneObject> trailerAnchor;  // the trailer's parking spot

    engine::Event<> OnRebound;  // every value shown must be read again
    engine::Event<> OnTick;     // ten times a real second, but not in photo mode or a replay

    const ZELK_FeatureLabContext& Context() const { return context; }
    const ZELK_FeatureLabEntries& Entries() const { return entries; }  // from OnCreate on

    bool HasVehicle() const;
    bool HasDefaultFor(const std::string& entryId) const { return DefaultOf(entryId) != nullptr; }

    // Back to the defaults
    bool ResetEntry(const ZELK_FeatureLabEntry& entry);
    int ResetCategory(ZELK_FeatureLabCategory category) { return Reset(category); }  // how many were restored
    int ResetAll() { return Reset(std::nullopt); }

    void OnCreate() override;
    void OnEnable() override;
    void OnDisable() override;
    void OnDestroy() override;

private:
    using Captured = ZELK_FeatureLabEntry::Captured;
    struct Defaults {
        engine::Ref<ZELK_CarController> vehicle;
        std::string tuning;                                // by the workshop, then
        std::unordered_map<std::string, Captured> values;  // by the entry's id
    };

    void OnVehicleChanged(ZELK_CarController* newVehicle);
    void OnBehaviorChanged();

    void ScheduleCapture();
    engine::Routine CaptureDefaults();
    engine::Routine ReboundWhenSettled();
    engine::Routine TickLoop();

    const Defaults* OwnDefaults() const;                          // of the player's vehicle; null: none yet
    const Captured* DefaultOf(const std::string& entryId) const;  // null: the vehicle has none
    void EndReset();
    int Reset(std::optional<ZELK_FeatureLabCategory> only);
    bool Restore(const ZELK_FeatureLabEntry& entry);

    inline static engine::Ref<ZELK_FeatureLab> instance;

    ZELK_FeatureLabContext context;
    ZELK_FeatureLabEntries entries;
    std::vector<Defaults> capturedDefaults;  // of each vehicle: one that is swapped away comes back as the lab left it
    engine::RoutineHandle captureRoutine;
    bool discarded = false;
};
