#pragma once

// From the stored description of a wheel to what the solver works with. Wheels that have only friction curves get their tyre from them.

#include <cstdint>

#include "wheels/ZELK_Suspension.h"
#include "wheels/ZELK_WheelContact.h"
#include "wheels/ZELK_WheelData.h"

// The older description of a wheel.
struct ZELK_LegacyWheelData {
    float radius = 0, suspensionDistance = 0;  // m, local
    float targetPosition = 0;                  // 0..1
    float spring = 0, damper = 0;              // N/m, N s/m
    float forceAppPointDistance = 0;           // m, local
    float lossyScaleY = 1;                     // of the wheel object
    float wheelMass = 0;                       // kg
    ZELK_TireSource curves;
};

enum class ZELK_ConversionFlags : std::uint32_t {
    None = 0,
    PeakSlipRelative = 1,  // slips at the peak are relative to the road tyre
    SharpnessRelative = 2,
    SlideGripClamped = 4,
    PeakSlipClamped = 8,
    BumpStopClamped = 16,
    InvalidCurve = 32,
};
constexpr ZELK_ConversionFlags operator|(ZELK_ConversionFlags a, ZELK_ConversionFlags b) {
    return ZELK_ConversionFlags(std::uint32_t(a) | std::uint32_t(b));
}
constexpr ZELK_ConversionFlags& operator|=(ZELK_ConversionFlags& a, ZELK_ConversionFlags b) { return a = a | b; }
constexpr bool Has(ZELK_ConversionFlags flags, ZELK_ConversionFlags flag) { return std::uint32_t(flags) & std::uint32_t(flag); }

struct ZELK_ConvertedWheel {
    ZELK_ContactSettings contact;
    ZELK_SuspensionSettings suspension;
    ZELK_TireAuthoring tire;
    float inertia = 0;                // kg m2
    float forceAppPointDistance = 0;  // m
    ZELK_ConversionFlags flags = ZELK_ConversionFlags::None;
};

namespace ZELK_WheelConversion {

ZELK_WheelData FromLegacy(const ZELK_TireSource& curves, ZELK_ConversionFlags& flags);
ZELK_TireAuthoring ConvertTire(const ZELK_TireSource& curves, ZELK_ConversionFlags& flags);

// Derives the axes anew whose friction curve has changed; edits of the other one stay. False: nothing changed.
bool SyncTire(ZELK_WheelData& data, const ZELK_TireSource& curves);

ZELK_ConvertedWheel Convert(const ZELK_LegacyWheelData& legacy, const ZELK_WheelData& data, float sprungMass);
ZELK_ConvertedWheel Convert(const ZELK_LegacyWheelData& legacy, float sprungMass);

void ScaleLateralRelaxation(ZELK_TireAuthoring& tire, float scale);      // the longitudinal length stays
float AntiRollStiffness(float antirollForce, float suspensionDistance);  // N/m

}
