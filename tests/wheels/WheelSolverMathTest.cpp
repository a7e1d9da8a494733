// Formulas that the driving aids and the AI drivers count on.
#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <numbers>

#include "wheels/ZELK_WheelSolverMath.h"

using namespace engine;
using namespace ZELK_WheelSolverMath;

TEST(WheelSolverMath, LimitsSteeringToWhatTheTyreCanUse) {
    const float peak = std::tan(0.15f);
    // The sideways speed is `speed * tan(heading)`, so each case reads as angles in radians.
    const auto limit = [&](float requested, float heading, float speed) {
        return LimitSteerToPeakSlip(requested, speed, speed * std::tan(heading), peak, 1, 1);
    };
    // The wheel may point 0.15 rad past the direction of travel: -0.05 + 0.15 = 0.10.
    EXPECT_NEAR(limit(0.3f, -0.05f, 20), 0.1f, 1e-5f);
    EXPECT_NEAR(limit(0.3f, -0.05f, 6), 0.2f, 1e-5f);  // half way into its speed range
    EXPECT_EQ(limit(0.3f, -0.05f, 4), 0.3f);
    // The usable range starts at 0.3 - 0.15 = 0.15, across from the request, so the result stops
    // at 0.
    EXPECT_EQ(limit(-0.02f, 0.3f, 20), 0);  // never to the other side
    EXPECT_EQ(LimitSteerToPeakSlip(0.3f, NAN, 0, peak, 1, 1), 0.3f);
    // atan(2.5 * 9.81 / 20²) is 3.51 degrees, and the last argument adds 2.
    EXPECT_NEAR(GripSteerLimitDeg(2.5f, 1, 20, 9.81f, 2), 5.51f, 0.01f);
    EXPECT_TRUE(std::isinf(GripSteerLimitDeg(2.5f, 1, 1, 9.81f, 2)));
}

TEST(WheelSolverMath, TellsATeleportFromSpeed) {
    // 60 m/s for 0.02 s makes 1.2 m, so this move is explained; the 4 m below are not.
    EXPECT_FALSE(IsTeleport({}, {0, 0, 60}, {0, 0, 1.2f}, {0, 0, 60}, 0.02f));
    EXPECT_FALSE(IsTeleport({}, {0, 0, 60}, {0, 0, 0.1f}, {}, 0.02f));  // stopped by a wall
    EXPECT_TRUE(IsTeleport({}, {0, 0, 60}, {0, 0, 4}, {0, 0, 60}, 0.02f));
}

TEST(WheelSolverMath, AidsLetGoQuicklyAndGripAgain) {
    float brake = 1;
    // The assignment inside the check feeds each result into the next step: 1 * 0.8, then 0.8 *
    // 0.8. The lines below start from that 0.64.
    for (const float expected : {0.8f, 0.64f}) EXPECT_NEAR(brake = AbsBrakeFraction(brake, 1.5f, 1, true, 0.02f), expected, 1e-5f);
    EXPECT_NEAR(AbsBrakeFraction(brake, 0.5f, 1, true, 0.02f), 0.88f, 1e-5f);
    EXPECT_EQ(AbsBrakeFraction(brake, 1.05f, 1, true, 0.02f), brake);
    EXPECT_EQ(AbsBrakeFraction(brake, 1.5f, 0, true, 0.02f), 1);

    // One step covers 0.4 of the way to the target; below, 0.5 + 0.4 * (0.9 - 0.5) = 0.66.
    EXPECT_NEAR(TcsDriveFraction(1, 2.2f, 1, true, 0.02f), 0.6f, 1e-5f);       // on its way to 0
    EXPECT_NEAR(TcsDriveFraction(0.5f, 1.21f, 1, true, 0.02f), 0.66f, 1e-5f);  // spins a little: on its way up to 0.9
    EXPECT_EQ(TcsDriveFraction(0.0001f, 3, 1, true, 0.02f), 0);                // and it arrives
    EXPECT_NEAR(TcsDriveFraction(0.5f, 0.9f, 1, true, 0.02f), 0.58f, 1e-5f);
    EXPECT_EQ(TcsDriveFraction(0.5f, 5, 1, false, 0.02f), 1);
    EXPECT_EQ(TcsModulatedCut(0.5f, 0.25f), 0.5f);
}

TEST(WheelSolverMath, GivesAiDriversSaneSpeeds) {
    EXPECT_NEAR(AiCornerSpeed(1, 0.5f, 1), 3.13f, 0.01f);
    EXPECT_NEAR(AiApproachSpeed(10, 50, 1, 0.9f), std::sqrt(100 + 2 * 0.9f * 9.81f * 50), 1e-3f);
    EXPECT_NEAR(AiStoppingLookAhead(30, 1, 0), 900 / (2 * 0.9f * 9.81f) + 10, 1e-3f);
    // Without grip no distance is enough, and the answer is the largest finite float, not
    // infinity.
    EXPECT_EQ(AiStoppingLookAhead(30, 0, 0), std::numeric_limits<float>::max());
    EXPECT_EQ(AiSlideBrakeScale(NAN), 1);
    EXPECT_EQ(AiSlideBrakeScale(1.5f), 0.5f);
    EXPECT_EQ(AiGripOrFallback(true, NAN, 0.7f), 0.7f);
    EXPECT_EQ(AiThrottleScale(10, 3), 0.2f);
}

TEST(WheelSolverMath, FindsTheNearestPointOfAWheel) {
    const auto nearest = [](Vector3 p, float steer) { return ClosestPointOnWheelBounds(p, {0, 1, 0}, {}, steer, 0.5f, 0.2f); };
    EXPECT_LT(glm::distance(nearest({5, 1, 0}, 0), {0.1f, 1, 0}), 1e-5f);
    EXPECT_LT(glm::distance(nearest({0, 9, 0}, 0), {0, 1.5f, 0}), 1e-5f);
    // Steered by 90 degrees the tread faces x, so the radius counts there instead of half the
    // width.
    EXPECT_LT(glm::distance(nearest({5, 1, 0}, 90), {0.5f, 1, 0}), 1e-5f);
    EXPECT_EQ(WrapSpin(2 * std::numbers::pi_v<float>), 0);
    // A full turn minus 1e-9 rounds to 2 pi in a float, which has to come out as 0 too.
    EXPECT_EQ(WrapSpin(-1e-9f), 0);
}
