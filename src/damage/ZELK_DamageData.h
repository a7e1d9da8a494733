#pragma once

// Takes all damage of a vehicle away and puts it back: as JSON in the preferences, or as a snapshot in memory for the replay.
// What does not fit the vehicle is refused, and the vehicle stays as it is.

#include <cstdint>
#include <memory>
#include <string>

#include "damage/ZELK_Damage.h"

class ZELK_DamageData {
public:
    struct ZELK_DamageSnapshot {
        ZELK_Damage::DamageData data;
        std::int64_t bytes = 0;  // of the data, estimated
        bool repaired = false;   // the vehicle was undamaged

        std::int64_t ApproximateBytes() const { return bytes; }
    };

    static std::string KeyOf(const std::string& saveName) { return saveName + "_DamageData"; }  // in the preferences
    static void SaveDamageRaw(ZELK_CarController& carController, const std::string& saveName);
    static void SaveDamage(ZELK_CarController& carController, const std::string& saveName) { SaveDamageRaw(carController, saveName); }
    static void LoadDamageRaw(ZELK_CarController& carController, const std::string& saveName);
    static void LoadDamage(ZELK_CarController& carController, const std::string& saveName) { LoadDamageRaw(carController, saveName); }

    static std::shared_ptr<ZELK_DamageSnapshot> CaptureSnapshot(ZELK_CarController* carController);  // none without a damage module
    static bool RestoreSnapshot(ZELK_CarController* carController, const ZELK_DamageSnapshot* snapshot, bool quiet);  // quiet: no debris
    static std::int64_t EstimateBytes(const ZELK_Damage::DamageData& data);

private:
    static bool ApplyDamageData(ZELK_CarController& carController, ZELK_Damage& damage, ZELK_Damage::DamageData data, bool fromFile);
};
