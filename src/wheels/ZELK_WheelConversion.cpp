/*
 * Derives a tyre from friction curves and assembles the contact, suspension and tyre settings of
 * one wheel in the world. Both curves pass through ConvertAxis, which takes a road tyre as its
 * reference and scales by how the curve differs from a usual one. The curves are stored beside the
 * derived tyre, so that SyncTire can tell later which axis to derive anew. Convert takes the tyre
 * from the stored data; the legacy curves yield just its flags there.
 */
#include "wheels/ZELK_WheelConversion.h"

#include <algorithm>
#include <cmath>

#include "engine/math/Scalar.h"

using Flags = ZELK_ConversionFlags;

namespace {

// What the friction curves of an ordinary wheel mean for a real tyre.
constexpr float kGripScaleLongitudinal = 0.98f, kGripScaleLateral = 0.69f;
constexpr float kPeakSlipRatioScale = 2, kPeakSlipAngleScale = 1.4f;
constexpr float kLoadSensitivity = 0.25f;
constexpr float kUsualForwardSlip = 0.4f, kUsualSidewaysSlip = 0.35f;  // at the peak

// The negated test flags NaN as well; a value right on a limit is not flagged.
float Clamp(float value, float low, float high, Flags& flags, Flags flag) {
    if (!(value >= low && value <= high)) flags |= flag;
    return engine::Clamp(value, low, high);
}

struct Curve {
    float extremumSlip, extremumValue, asymptoteSlip, asymptoteValue;

    bool operator==(const Curve&) const = default;
};

Curve Forward(const ZELK_TireSource& s) { return {s.fwdExtremumSlip, s.fwdExtremumValue, s.fwdAsymptoteSlip, s.fwdAsymptoteValue}; }
Curve Sideways(const ZELK_TireSource& s) { return {s.sideExtremumSlip, s.sideExtremumValue, s.sideAsymptoteSlip, s.sideAsymptoteValue}; }

struct Axis {
    float peakGrip, peakSlip, slideGrip, sharpness;
};

// A forward curve with 1 at slip 0.2 and 0.5 at slip 0.8 gives a grip of 0.98, a slide grip of
// 0.5, a peak slip of 2 * 0.105 * 0.5 = 0.105 and a sharpness of 0.95 - 0.1 * (4 - 2) = 0.75.
// Without a positive extremum value the grip is 0 and the slide grip that of the road tyre;
// without a positive extremum slip, peak slip and sharpness are the road tyre's.
Axis ConvertAxis(const Curve& curve, const Axis& road, float gripScale, float slipScale, float usualSlip, Flags& flags) {
    Axis axis{0, road.peakSlip, road.slideGrip, road.sharpness};
    if (curve.extremumValue > 0) {
        axis.peakGrip = curve.extremumValue * gripScale;
        axis.slideGrip = Clamp(curve.asymptoteValue / curve.extremumValue, 0.25f, 0.99f, flags, Flags::SlideGripClamped);
    } else {
        flags |= Flags::InvalidCurve;
    }
    if (curve.extremumSlip > 0) {
        axis.peakSlip = slipScale * road.peakSlip * Clamp(curve.extremumSlip / usualSlip, 0.5f, 2, flags, Flags::PeakSlipClamped);
        // The longer the way down to the full slide, the rounder the peak.
        axis.sharpness = engine::Clamp(road.sharpness - 0.1f * (curve.asymptoteSlip / curve.extremumSlip - 2), 0, 0.95f);
    } else {
        flags |= Flags::InvalidCurve;
    }
    return axis;
}

void ConvertLongitudinal(const ZELK_TireSource& curves, ZELK_TireAuthoring& tire, Flags& flags) {
    // The defaults are the reference, not the tyre passed in, so deriving again does not scale a
    // value that is already scaled.
    constexpr ZELK_TireAuthoring road;
    const Axis axis = ConvertAxis(Forward(curves), {0, road.peakSlipRatio, road.slideGripLongitudinal, road.sharpnessLongitudinal},
                                  kGripScaleLongitudinal, kPeakSlipRatioScale, kUsualForwardSlip, flags);
    tire.peakGripLongitudinal = axis.peakGrip;
    tire.peakSlipRatio = axis.peakSlip;
    tire.slideGripLongitudinal = axis.slideGrip;
    tire.sharpnessLongitudinal = axis.sharpness;
}

void ConvertLateral(const ZELK_TireSource& curves, ZELK_TireAuthoring& tire, Flags& flags) {
    constexpr ZELK_TireAuthoring road;
    const Axis axis = ConvertAxis(Sideways(curves), {0, road.peakSlipAngleDeg, road.slideGripLateral, road.sharpnessLateral},
                                  kGripScaleLateral, kPeakSlipAngleScale, kUsualSidewaysSlip, flags);
    tire.peakGripLateral = axis.peakGrip;
    tire.peakSlipAngleDeg = axis.peakSlip;
    tire.slideGripLateral = axis.slideGrip;
    tire.sharpnessLateral = axis.sharpness;
}

}

ZELK_WheelData ZELK_WheelConversion::FromLegacy(const ZELK_TireSource& curves, Flags& flags) {
    ZELK_WheelData data;
    data.tire = ConvertTire(curves, flags);
    data.tireSource = curves;
    return data;
}

ZELK_TireAuthoring ZELK_WheelConversion::ConvertTire(const ZELK_TireSource& curves, Flags& flags) {
    // Assigned, not added: flags that the caller set before are lost.
    flags = Flags::PeakSlipRelative | Flags::SharpnessRelative;
    ZELK_TireAuthoring tire;
    tire.loadSensitivity = kLoadSensitivity;
    ConvertLongitudinal(curves, tire, flags);
    ConvertLateral(curves, tire, flags);
    return tire;
}

bool ZELK_WheelConversion::SyncTire(ZELK_WheelData& data, const ZELK_TireSource& curves) {
    if (data.tireSource == curves) return false;
    Flags ignored{};
    // Both comparisons need the old source, so it is replaced after them.
    if (Forward(data.tireSource) != Forward(curves)) ConvertLongitudinal(curves, data.tire, ignored);
    if (Sideways(data.tireSource) != Sideways(curves)) ConvertLateral(curves, data.tire, ignored);
    data.tireSource = curves;
    return true;
}

ZELK_ConvertedWheel ZELK_WheelConversion::Convert(const ZELK_LegacyWheelData& legacy, const ZELK_WheelData& data, float sprungMass) {
    const float scale = std::abs(legacy.lossyScaleY);
    const float radius = scale * legacy.radius, travel = scale * legacy.suspensionDistance;
    const bool manualMass = data.sprungMassOverride > 0 && engine::Finite(data.sprungMassOverride);

    ZELK_ConvertedWheel wheel;
    // Run for its flags alone. It has to come before the bump stop test, since it overwrites them.
    ConvertTire(legacy.curves, wheel.flags);
    // With 0.2 m of travel and a target of 0.5 the limit is 0.05 m. This sets the flag and nothing
    // else; the zone is passed on as stored.
    if (data.bumpStopZone > travel * (1 - legacy.targetPosition) * 0.5f) wheel.flags |= Flags::BumpStopClamped;

    wheel.contact = ZELK_ContactSettings::Create(radius, travel);
    // Lengths in data are in world metres already, so unlike the legacy ones they are not scaled.
    wheel.contact.maxStepHeight = data.maxStepHeight;
    wheel.contact.contactPatchWidth = data.contactPatchWidth;

    wheel.suspension = ZELK_SuspensionSettings::Create(travel, legacy.targetPosition, legacy.spring, legacy.damper,
                                                       manualMass ? data.sprungMassOverride : sprungMass);
    wheel.suspension.springProgression = data.springProgression;
    wheel.suspension.damperReboundRatio = data.damperReboundRatio;
    wheel.suspension.bumpStopZone = data.bumpStopZone;
    wheel.suspension.droopStopZone = data.droopStopZone;

    wheel.tire = data.tire;
    // The inertia of a solid disc: 20 kg at a radius of 0.3 m give 0.9 kg m2.
    wheel.inertia = 0.5f * legacy.wheelMass * radius * radius;
    wheel.forceAppPointDistance = scale * legacy.forceAppPointDistance;
    return wheel;
}

ZELK_ConvertedWheel ZELK_WheelConversion::Convert(const ZELK_LegacyWheelData& legacy, float sprungMass) {
    Flags flags{};
    return Convert(legacy, FromLegacy(legacy.curves, flags), sprungMass);
}

void ZELK_WheelConversion::ScaleLateralRelaxation(ZELK_TireAuthoring& tire, float scale) {
    if (!(scale > 0) || !engine::Finite(scale)) return;
    // With 0.5 m and a ratio of 0.5 the longitudinal length is 0.25 m. A scale of 2 makes that 1 m
    // times 0.25, which is the same.
    tire.relaxationLengthLateral *= scale;
    tire.relaxationRatioLongitudinal /= scale;
}

// A force of 5000 N over 0.2 m makes 25000 N/m; without any travel the result is 0 instead of a
// division by zero.
float ZELK_WheelConversion::AntiRollStiffness(float antirollForce, float suspensionDistance) {
    return suspensionDistance > 0 ? antirollForce / suspensionDistance : 0;
}
