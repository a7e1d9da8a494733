#pragma once

// Small formulas that the wheel solver shares with the driving aids and the AI drivers.
// All of them are safe against NaN and infinity.

#include "engine/math/Vector.h"

struct ZELK_ConvertedWheel;

// A wheel in the frame of its car. The anchor is the hub with the suspension fully compressed.
struct ZELK_WheelSolverConstants {
    engine::Vector3 localAnchor;  // m
    engine::Vector3 localAxis;    // up the suspension
    engine::Vector3 localForward;
    engine::Vector3 localWheelPosition;  // m
    float radius = 0, travel = 0;        // m
    float forceAppPointDistance = 0;     // m above the contact point
    float inertia = 0;                   // kg m2
    float sprungMass = 0;                // kg
    float antiRoll = 0;                  // N/m
};

namespace ZELK_WheelSolverMath {

ZELK_WheelSolverConstants ComputeConstants(const ZELK_ConvertedWheel& converted, engine::Vector3 bodyPosition,
                                           engine::Quaternion bodyRotation, engine::Vector3 wheelPosition, engine::Quaternion wheelRotation,
                                           engine::Vector3 center, float lossyScaleY, float sprungMass, float antiRoll);

// The body is not where its speed would have taken it.
bool IsTeleport(engine::Vector3 lastPosition, engine::Vector3 lastVelocity, engine::Vector3 position, engine::Vector3 velocity, float step);

// Steering
float LimitSteerToPeakSlip(float requestedRad, float forwardSpeed, float rightSpeed, float peakSlipTan, float limitScale,
                           float multiplier);                                                     // radians
float GripSteerLimitDeg(float wheelbase, float mu, float speed, float gravity, float marginDeg);  // degrees, infinity: no limit

// Slip read-outs
float LegacyForwardSlip(float slipRatio, float peakSlipRatio);       // 0.4 at the peak
float LegacySidewaysSlip(float slipLateral, float peakSlipLateral);  // -0.249 at the peak
float LateralPeakUnits(float slipAngleDeg, float peakSlipTan);       // 1: at the peak
float AbsCombinedSlip(float longitudinalPeakUnits, float lateralPeakUnits);

// Driving aids; fractions 0..1 are what is left of the brake or the drive
float AbsBrakeFraction(float fraction, float longitudinalPeakUnits, float brakeInput, bool grounded, float step);
float AbsModulatedCut(float fraction, float scaledAbsIntensity);
bool AbsRelease(float longitudinalPeakUnits, float brakeInput, bool grounded);
float AbsCutRequest(float absIntensity, float handbrakeInput);
float TcsDriveFraction(float fraction, float drivePeakUnits, float throttleInput, bool grounded, float step);
float TcsModulatedCut(float fraction, float scaledTcsIntensity);

// AI drivers; speeds in m/s, distances in m
inline constexpr float AiCornerGripMargin = 1;    // of the grip that a corner speed uses
inline constexpr float AiBrakeGripMargin = 0.9f;  // of the grip that a stopping distance counts on
float AiSlideBrakeScale(float steeredLateralPeakUnits);
float AiGripOrFallback(bool hasGroundedWheel, float minGrip, float fallback);
float AiStoppingLookAhead(float speed, float muLongitudinal, float minimum);
float AiCornerSpeed(float mu, float radius, float margin);
float AiApproachSpeed(float cornerSpeed, float distance, float mu, float margin);
float AiThrottleScale(float forwardSpeed, float drivenCombinedPeakUnits);

// Geometry
engine::Vector3 ClosestPointOnWheelBounds(engine::Vector3 position, engine::Vector3 hub, engine::Quaternion wheelRotation, float steerDeg,
                                          float radius, float width);
float WrapSpin(float radians);  // 0 <= result < 2 pi
float SprungMassOrOverride(float solved, float overrideKg);

}
