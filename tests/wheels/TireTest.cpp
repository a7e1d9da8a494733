// The tyre's curve keeps what its author asked for, and its slip follows the road at every speed.
#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "wheels/ZELK_Tire.h"
#include "wheels/ZELK_TireRelaxation.h"
#include "wheels/ZELK_WheelAlignment.h"
#include "wheels/ZELK_WheelConversion.h"

namespace {

// Checks the arithmetic of the tyre without a world: the baked curve, the combined force and its
// slope, the lag of the slip, and the conversion of legacy wheel curves. Authored values are baked
// into axes, and an axis yields the shape that the curve functions evaluate. The expected numbers
// come from closed formulas or from differences of the functions themselves. NaN and infinity
// serve as stored values that baking, relaxation and conversion have to survive.
const float kNan = std::numeric_limits<float>::quiet_NaN(), kInfinity = std::numeric_limits<float>::infinity();

const ZELK_TireParams kRoadTire = ZELK_Tire::Bake(ZELK_TireAuthoring::RoadCar());

}

TEST(Tire, CurveHasItsPeakAndItsSlideWhereAuthored) {
    for (const float slide : {0.25f, 0.55f, 0.89f, 0.99f})
        for (const float sharpness : {0.0f, 0.6f, 0.95f}) {
            SCOPED_TRACE(testing::Message() << "slide " << slide << ", sharpness " << sharpness);
            const ZELK_TireAxis axis = ZELK_Tire::BakeAxis(1, 0.158f, slide, sharpness);
            const ZELK_Tire::Shape<float> shape = ZELK_Tire::ShapeOf(axis);
            // The curve takes slip as a multiple of the peak slip, so the peak lies at 1 whatever
            // slip was authored.
            EXPECT_NEAR(ZELK_Tire::Curve(1.0f, shape), 1, 1e-6f);
            EXPECT_NEAR(ZELK_Tire::CurveWithSlope(1.0f, shape).slope, 0, 1e-4f);
            // A slip a million times that of the peak is close enough to the limit of the curve,
            // which is the slide grip.
            EXPECT_NEAR(ZELK_Tire::Curve(1e6f, shape), slide, 1e-3f);

            for (float slip = 0; slip < 3; slip += 0.013f) {
                const double x = static_cast<double>(axis.B) * slip;
                // Compares with the sine and arctangent form of the Magic Formula, worked out in
                // double. B applies to the raw slip while Curve wants it divided by the peak slip:
                // a slip of 0.079 goes in as 0.5.
                EXPECT_NEAR(ZELK_Tire::Curve(slip / 0.158f, shape), std::sin(axis.C * std::atan(x - axis.E * (x - std::atan(x)))), 2e-6);
            }
        }
}

TEST(Tire, ForceStaysWithinTheEllipseAndItsSlopeIsTrue) {
    const ZELK_Tire::Shape<float> x = ZELK_Tire::ShapeOf(kRoadTire.longitudinal), y = ZELK_Tire::ShapeOf(kRoadTire.lateral);
    constexpr float kStep = 0.01f;
    // The steps of both loops miss zero, so the origin, where slip has no direction, is checked on
    // its own below.
    for (float kappa = -5; kappa < 5; kappa += 0.43f)
        for (float alpha = -4; alpha < 4; alpha += 0.51f) {
            const ZELK_Tire::Force<float> force = ZELK_Tire::EvaluateWithSlope(kappa, alpha, x, y);
            EXPECT_LE(std::hypot(force.x, force.y), 1.0001f);
            // Exact equality: asking for the slope as well must not change the force by even a
            // rounding error.
            EXPECT_EQ(force.x, ZELK_Tire::Evaluate(kappa, alpha, x, y).x);
            // A central difference. The step is a compromise: a smaller one magnifies rounding,
            // and a larger one blurs the curvature. An error of 1e-7 in the force becomes about
            // 5e-6 here, far below the tolerance.
            const float slope =
                (ZELK_Tire::Evaluate(kappa + kStep, alpha, x, y).x - ZELK_Tire::Evaluate(kappa - kStep, alpha, x, y).x) / (2 * kStep);
            EXPECT_NEAR(force.slopeX, slope, 0.002f) << kappa << ' ' << alpha;
        }
    EXPECT_EQ(ZELK_Tire::EvaluateWithSlope(0.0f, 0.0f, x, y).x, 0);
    // Near zero the sine and the arctangents equal their arguments, which leaves K * C as the
    // slope.
    EXPECT_NEAR(ZELK_Tire::EvaluateWithSlope(0.0f, 0.0f, x, y).slopeX, x.K * x.C, 1e-4f);
    // Twice the reference load gives 1 / (1 + 0.25) = 0.8, so the force grows 1.6 times. A
    // straight loss would give 0.75.
    EXPECT_FLOAT_EQ(ZELK_Tire::LoadFactor(8000, 4000, 0.25f), 0.8f);
}

TEST(Tire, BakesWhateverIsStored) {
    // C fixes the level to which the curve falls, sin(C * pi / 2): 1.6293 leads to 0.55 of the
    // peak, and 1.3014 to 0.89.
    EXPECT_NEAR(kRoadTire.longitudinal.C, 1.6293f, 1e-4f);
    EXPECT_NEAR(kRoadTire.lateral.C, 1.3014f, 1e-4f);

    ZELK_TireAuthoring wild{.peakGripLateral = kNan,
                            .peakSlipRatio = -1,
                            .peakSlipAngleDeg = 0,
                            .slideGripLongitudinal = 7,
                            .sharpnessLongitudinal = kInfinity,
                            .relaxationLengthLateral = 0};
    const ZELK_TireParams tire = ZELK_Tire::Bake(wild);
    EXPECT_FLOAT_EQ(tire.lateral.peakGrip, 0.95f);
    // The angle is raised to a least value of 0.1 degrees, and the peak slip is kept as its
    // tangent.
    EXPECT_FLOAT_EQ(tire.lateral.peakSlip, std::tan(0.1f * 0.017453292f));
    EXPECT_FLOAT_EQ(tire.sigmaLateral, 0.02f);
    // The negative slip ratio, the slide grip above the peak and the infinite sharpness all belong
    // to this axis, so one check covers the three.
    EXPECT_TRUE(std::isfinite(tire.longitudinal.B));
}

TEST(Tire, SlipFollowsTheRoadTheSameForEveryStepLength) {
    // 0.5 m of tyre, 10 m/s, 1 m/s sideways: after a long way the slip is 0.1; a standing tyre just gathers the way.
    for (const int steps : {1, 7, 100}) {
        // Each step count covers the same 0.05 s. At 10 m/s that is 0.5 m, one relaxation length,
        // after which the slip has reached 1 - 1/e of its final 0.1, about 0.063.
        float rolling = 0, standing = 0;
        for (int i = 0; i < steps; ++i) {
            const float h = 0.05f / static_cast<float>(steps);
            const ZELK_TireRelaxation::Lag fast = ZELK_TireRelaxation::Coefficients(10, h, 0.5f),
                                           slow = ZELK_TireRelaxation::Coefficients(0, h, 0.5f);
            rolling = rolling * fast.decay + fast.gain;
            standing = standing * slow.decay + slow.gain;
        }
        EXPECT_NEAR(rolling, 0.1f * (1 - std::exp(-1.0f)), 1e-5f) << steps;
        // Without rolling nothing decays, and the gain is time over length: 0.05 / 0.5 = 0.1.
        EXPECT_NEAR(standing, 0.1f, 1e-5f) << steps;
    }
    // Each slip is computed from the one before, so a NaN let through once would stay for good.
    EXPECT_EQ(ZELK_TireRelaxation::ClampState(kNan), 0);
    EXPECT_EQ(ZELK_TireRelaxation::Coefficients(kInfinity, 0.02f, 0.5f).decay, 0);
}

TEST(WheelConversion, MakesARoadTireOfTheUsualCurves) {
    const ZELK_LegacyWheelData usual{.radius = 0.35f,
                                     .suspensionDistance = 0.2f,
                                     .targetPosition = 0.6f,
                                     .wheelMass = 20,
                                     .curves = {0.4f, 1, 0.8f, 0.5f, 0.35f, 1, 0.5f, 0.75f}};
    ZELK_ConversionFlags flags{};
    ZELK_WheelData data = ZELK_WheelConversion::FromLegacy(usual.curves, flags);
    // Equality, not Has, so any further flag fails the test.
    EXPECT_EQ(flags, ZELK_ConversionFlags::PeakSlipRelative | ZELK_ConversionFlags::SharpnessRelative);
    EXPECT_FLOAT_EQ(data.tire.peakGripLongitudinal, 0.98f);
    EXPECT_FLOAT_EQ(data.tire.peakSlipRatio, 0.21f);
    EXPECT_FLOAT_EQ(data.tire.slideGripLongitudinal, 0.5f);
    EXPECT_FLOAT_EQ(data.tire.sharpnessLongitudinal, 0.95f);
    EXPECT_FLOAT_EQ(data.tire.peakGripLateral, 0.69f);
    EXPECT_FLOAT_EQ(data.tire.peakSlipAngleDeg, 12.6f);
    EXPECT_NEAR(data.tire.sharpnessLateral, 0.657f, 1e-3f);
    EXPECT_FLOAT_EQ(data.tire.loadSensitivity, 0.25f);

    // What was edited by hand stays, unless the curve of its axis changes.
    data.tire.peakGripLongitudinal = 1.3f;
    ZELK_TireSource curves = usual.curves;
    EXPECT_FALSE(ZELK_WheelConversion::SyncTire(data, curves));
    // Only the side curve differs from the stored source now, so the lateral values are converted
    // again, while the hand-set 1.3 on the other axis survives.
    curves.sideAsymptoteValue = 0.5f;
    EXPECT_TRUE(ZELK_WheelConversion::SyncTire(data, curves));
    EXPECT_FLOAT_EQ(data.tire.peakGripLongitudinal, 1.3f);
    EXPECT_FLOAT_EQ(data.tire.slideGripLateral, 0.5f);

    data.bumpStopZone = 0.05f;
    data.sprungMassOverride = kInfinity;
    const ZELK_ConvertedWheel wheel = ZELK_WheelConversion::Convert(usual, data, 300);
    EXPECT_TRUE(Has(wheel.flags, ZELK_ConversionFlags::BumpStopClamped));
    // An override that isn't finite gives way to the mass passed in.
    EXPECT_EQ(wheel.suspension.sprungMass, 300);
    // The inertia of a solid disc, here 1.225 kg m².
    EXPECT_FLOAT_EQ(wheel.inertia, 0.5f * 20 * 0.35f * 0.35f);

    curves.fwdExtremumValue = 0;
    curves.sideExtremumSlip = 1.2f;
    const ZELK_TireAuthoring broken = ZELK_WheelConversion::ConvertTire(curves, flags);
    EXPECT_EQ(broken.peakGripLongitudinal, 0);
    // The slide grip is relative to the peak, and a peak of zero leaves no ratio to form, so the
    // road car's value steps in.
    EXPECT_FLOAT_EQ(broken.slideGripLongitudinal, ZELK_TireAuthoring::RoadCar().slideGripLongitudinal);
    // The slip of 1.2 is more than three times the usual 0.35, yet the angle merely doubles from
    // 12.6, because the clamp cuts it off.
    EXPECT_FLOAT_EQ(broken.peakSlipAngleDeg, 25.2f);
    EXPECT_TRUE(Has(flags, ZELK_ConversionFlags::InvalidCurve) && Has(flags, ZELK_ConversionFlags::PeakSlipClamped));
}
