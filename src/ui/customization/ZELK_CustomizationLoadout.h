// What the player has changed on one vehicle. Names and order of the fields are the stored format.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "engine/core/Fields.h"
#include "engine/core/Shared.h"
#include "engine/math/Vector.h"

namespace engine {
class Component;
}

struct ZELK_CustomizationData {
    bool initialized = false;                                                     // the values were taken from a vehicle
    float suspensionDistanceFront = 0.2f, suspensionDistanceRear = 0.2f;          // m
    float suspensionSpringForceFront = 55000, suspensionSpringForceRear = 55000;  // N/m, with the preset's multiplier
    float suspensionDamperFront = 3500, suspensionDamperRear = 3500;              // N s/m, likewise
    float suspensionTargetFront = 0.5f, suspensionTargetRear = 0.5f;              // ride height, 0 lowest .. 1 highest
    float cambersFront = 0, cambersRear = 0;                                      // degrees

    // Kept for host code; nothing applies them
    float gearShiftingThreshold = 0.8f, clutchThreshold = 0.1f;
    bool counterSteering = true, steeringLimiter = true;
    bool ABS = false, ESP = false, TCS = false, SH = false, NOS = false, revLimiter = false, automaticTransmission = false;

    engine::Color headlightColor{1}, wheelSmokeColor{1};

    ENGINE_FIELDS(initialized, suspensionDistanceFront, suspensionDistanceRear, suspensionSpringForceFront, suspensionSpringForceRear,
                  suspensionDamperFront, suspensionDamperRear, suspensionTargetFront, suspensionTargetRear, cambersFront, cambersRear,
                  gearShiftingThreshold, clutchThreshold, counterSteering, steeringLimiter, ABS, ESP, TCS, SH, NOS, revLimiter,
                  automaticTransmission, headlightColor, wheelSmokeColor)
};

struct ZELK_CustomizationLoadout {
    static constexpr int kStock = -1;  // for every index
    static constexpr engine::Color kNoPaint{1, 1, 1, 0};

    engine::Color paint = kNoPaint;
    int spoiler = kStock, siren = kStock;                                    // into the lists of their managers
    int wheel = kStock;                                                      // into ZELK_ChangableWheels
    int engineLevel = 0, handlingLevel = 0, brakeLevel = 0, speedLevel = 0;  // 0..5
    int decalIndexFront = kStock, decalIndexBack = kStock, decalIndexLeft = kStock, decalIndexRight = kStock;
    int neonIndex = kStock;
    engine::Shared<ZELK_CustomizationData> customizationData;  // the very record that the customization manager writes to

    ENGINE_FIELDS(paint, spoiler, siren, wheel, engineLevel, handlingLevel, brakeLevel, speedLevel, decalIndexFront, decalIndexBack,
                  decalIndexLeft, decalIndexRight, neonIndex, customizationData)

    bool IsPainted() const { return !engine::NearlyEqual(paint, kNoPaint); }
    void UpdateLoadout(engine::Component* component);  // takes the state of a manager; anything else changes nothing

    std::string ToJson() const;
    static std::optional<ZELK_CustomizationLoadout> FromJson(std::string_view text);  // what is missing keeps its default
};
