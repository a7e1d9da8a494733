// Numbers whose exact bits others rely on, and inputs at the edge of what floats can say.
#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "engine/math/Bounds.h"
#include "engine/math/Curve.h"
#include "engine/math/Gradient.h"
#include "engine/math/Noise.h"
#include "engine/math/Scalar.h"
#include "engine/math/Smoothing.h"

using namespace engine;

namespace {

const float kNan = std::numeric_limits<float>::quiet_NaN();

}

TEST(Scalar, ProductAndSumAreRoundedOneByOne) {
    // The exact square of 1 + 2^-12 is 1 + 2^-11 + 2^-24. Rounded to float it loses the last term,
    // a tie that goes to even, so adding b leaves 0. The volatile keeps the values from being
    // folded at compile time.
    volatile float a = 1 + 0x1p-12f, b = -(1 + 0x1p-11f);
    EXPECT_EQ(a * a + b, 0);  // fused into one operation, it would leave 2^-24
}

TEST(Scalar, RoundsHalvesToEvenAndHoldsTheRest) {
    // In exact terms 0.05f / 0.02f lies about 9e-8 above 2.5, less than half a float step there,
    // so float division gives 2.5, which rounds to 2; a wider division would lead to 3. NaN
    // becomes 0, and values beyond an int stop at its ends.
    const std::pair<float, int> cases[]{{2.5f, 2},          {3.5f, 4}, {-2.5f, -2},         {0.05f / 0.02f, 2},
                                        {0.07f / 0.02f, 4}, {kNan, 0}, {1e20f, 2147483647}, {-kNoLimit, -2147483647 - 1}};
    for (const auto& [value, rounded] : cases) EXPECT_EQ(RoundToInt(value), rounded) << value;
}

TEST(Scalar, HoldsToItsLimits) {
    // With its bounds crossed, 5 above 2, a value below both comes out at the first.
    EXPECT_EQ(Clamp(1, 5, 2), 5);
    EXPECT_EQ(Mix(2, 4, 7), 4);
    EXPECT_EQ(Fraction(10, 0, 2.5f), 0.75f);
    EXPECT_EQ(Fraction(3, 3, 9), 0);
    EXPECT_EQ(StepTo(1, 0, 0.25f), 0.75f);
    EXPECT_EQ(StepTo(1, 1.1f, 0.25f), 1.1f);
    EXPECT_TRUE(NearlyEqual(0.1f + 0.2f, 0.3f));
    EXPECT_FALSE(NearlyEqual(0, 1e-10f));
}

TEST(Scalar, WrapsAnglesIntoTheirRange) {
    // Adding 360 to -1e-9f rounds to 360 itself, which is outside a range that ends just before
    // 360, so 0 is expected. The half range keeps its upper end instead: -180 and 540 both become
    // 180.
    const float cases[][3]{{-1e-9f, 0, -1e-9f}, {360, 0, 0}, {-180, 180, 180}, {540, 180, 180}, {-90, 270, -90}, {725, 5, 5}};
    for (const auto& [angle, full, half] : cases) {
        EXPECT_EQ(Wrap360(angle), full) << angle;
        EXPECT_EQ(Wrap180(angle), half) << angle;
    }
}

TEST(Bounds, GrowsFromNothing) {
    Bounds box;
    EXPECT_TRUE(box.Empty());
    EXPECT_EQ(box.Half(), Vector3());
    box.Include(Bounds());
    box.Include(Vector3{4, 5, 6});
    box.Include(Vector3{6, 5, 2});
    EXPECT_EQ(box.Center(), Vector3(5, 5, 4));
    EXPECT_EQ(box.Half(), Vector3(1, 0, 2));
    EXPECT_EQ(box.SquaredDistance({5, 7, 4}), 4);
    EXPECT_TRUE(box.Contains({4, 5, 6}));
    EXPECT_FALSE(box.Contains({3.9f, 5, 6}));
}

TEST(Bounds, TurnsWithAMatrixAndTouchesAView) {
    // The columns send x to -2z and z to x, then move by 10 along x. Half sizes go through
    // absolute values: z gets 2 * 3 = 6 and x gets 0.5.
    const Matrix4 quarter{{0, 0, -2, 0}, {0, 1, 0, 0}, {1, 0, 0, 0}, {10, 0, 0, 1}};
    const Bounds box = Bounds({1, 0, 0}, {3, 1, 0.5f}).Transformed(quarter);
    EXPECT_EQ(box.Center(), Vector3(10, 0, -2));
    EXPECT_EQ(box.Half(), Vector3(0.5f, 1, 6));

    Frustum planes;  // the cube from 0 to 10
    for (int axis = 0; axis < 3; ++axis) {
        planes[axis].normal[axis] = 1;
        planes[axis + 3].normal[axis] = -1;
        planes[axis + 3].distance = 10;
    }
    EXPECT_TRUE(Bounds(Vector3(11), Vector3(1)).Touches(planes));
    EXPECT_FALSE(Bounds(Vector3(11.1f), Vector3(1)).Touches(planes));
}

TEST(Curve, IsSmoothBetweenItsKeysAndHeldBeyond) {
    const Curve friction{{{0, 1}, {100, 0.2f}, {200, 0.15f}}};
    const std::pair<float, float> cases[]{{50, 0.6f}, {100, 0.2f}, {300, 0.15f}, {-5, 1}, {kNan, 1}, {kNoLimit, 0.15f}};
    for (const auto& [x, y] : cases) EXPECT_FLOAT_EQ(friction.At(x), y) << x;
    EXPECT_EQ(Curve().At(3), 0);
    EXPECT_FLOAT_EQ(Curve::Line(1, 10, 5, 30).At(2), 15);

    Curve torque{{{0, 0}, {1, 1}, {2, 0.5f}}};
    torque.Smooth();
    // The middle key takes the mean of the slopes on its two sides, (1 - 0.5) / 2 = 0.25; the last
    // one has a single neighbour and takes that slope.
    EXPECT_EQ(torque.keys[1].slopeIn, 0.25f);
    EXPECT_EQ(torque.keys[2].slopeOut, -0.5f);
}

TEST(Gradient, MixesColoursAndAlphasApart) {
    // The 9 in the colour keys must not show in any result. Alpha follows its own keys: 1 up to
    // 0.5, then down to 0.
    const Gradient smoke{{{Color(1, 0, 0, 9), 0}, {Color(0, 0, 1, 9), 1}}, {{1, 0.5f}, {0, 1}}};
    EXPECT_EQ(smoke.At(0.25f), Color(0.75f, 0, 0.25f, 1));
    EXPECT_EQ(smoke.At(0.75f), Color(0.25f, 0, 0.75f, 0.5f));
    EXPECT_EQ(smoke.At(2), Color(0, 0, 1, 0));
    EXPECT_EQ(Gradient().At(0.5f), Color(1));
}

TEST(Smoothing, ArrivesWithoutPassingTheTarget) {
    float value = 0, velocity = 0;
    for (int i = 0; i < 15; ++i) value = Follow(value, 1, velocity, 0.3f, 0.02f);
    EXPECT_NEAR(value, 0.5929f, 1e-4f);

    value = velocity = 0;
    for (int i = 0; i < 10; ++i) value = Follow(value, 100, velocity, 0.1f, 0.02f, 10);
    EXPECT_NEAR(value, 1.617f, 1e-3f);

    // Follow writes to velocity through the reference, so the old value is kept to show that a
    // step of no length changes nothing.
    const float before = velocity;
    EXPECT_EQ(Follow(value, 100, velocity, 0.1f, 0), value);
    EXPECT_EQ(velocity, before);

    velocity = 1000;
    // At this speed one step would overshoot by far. The value must land on the target and the
    // velocity must be cleared, or the next step would carry it past.
    EXPECT_EQ(Follow(0, 1, velocity, 0.3f, 0.02f), 1);
    EXPECT_EQ(velocity, 0);

    velocity = 0;
    EXPECT_GT(FollowAngle(350, 10, velocity, 0.3f, 0.02f), 350);
}

TEST(Noise, FillsItsRangeOnThePlaneAndOnTheAxes) {
    double sum = 0, squares = 0, onAxis = 0;
    constexpr int kSide = 400;
    for (int i = 0; i < kSide * kSide; ++i) {
        const float value = Noise((i % kSide - 200) * 0.37f, (i / kSide - 200) * 0.41f);
        ASSERT_TRUE(value >= 0 && value <= 1) << value;
        sum += value;
        squares += value * value;
        // With the second coordinate at 0 the samples run along a grid line, where noise could go
        // flat without being noticed in the sums over the plane.
        const float line = Noise(i * 0.013f, 0) - 0.5f;
        onAxis += line * line;
    }
    const double count = kSide * kSide, mean = sum / count;
    EXPECT_NEAR(mean, 0.5, 0.01);
    EXPECT_GT(std::sqrt(squares / count - mean * mean), 0.1);
    EXPECT_GT(std::sqrt(onAxis / count), 0.1);
    EXPECT_EQ(Noise(1.5f, 2.5f), Noise(1.5f, 2.5f));
    EXPECT_NEAR(Noise(3 - 1e-4f, 0.3f), Noise(3, 0.3f), 1e-3f);
}
