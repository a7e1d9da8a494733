// A judge that lets everything pass would never be noticed: each bar, from just above and just below.
#include <gtest/gtest.h>

#include <vector>

#include "selfcheck/driving/ZELK_BehaviorTest.h"
#include "selfcheck/driving/ZELK_ESPDetailedTest.h"
#include "selfcheck/driving/ZELK_StabilityTest.h"

using Aids = ZELK_StabilityTest;
using Esp = ZELK_ESPDetailedTest;
using Behavior = ZELK_BehaviorTest;

namespace {

// So many samples, one for each physics step; describe(sample, index) fills them in.
template <class Sample>
std::vector<Sample> Record(int count, auto describe) {
    // Fields that describe leaves alone keep their defaults.
    std::vector<Sample> samples(count);
    for (int i = 0; i < count; ++i) {
        // At 0.02 s a step, counts turn into durations: 5 samples are 0.1 s, 50 are a second.
        samples[i].time = 0.02f * static_cast<float>(i);
        describe(samples[i], i);
    }
    return samples;
}

}

TEST(DrivingGrading, TheAidsMustActOnTheRightWheelAndInTime) {
    // The first samples, as many as correct says, brake the front-right wheel, the rest the
    // front-left one. With 5 samples, 2 right ones are enough and 1 is not; 4 samples are too few
    // to count as engaged, even if all are right.
    const auto oversteer = [](int engaged, int correct) {
        return Aids::EvaluateOversteer(Record<Aids::TestSample>(engaged, [&](auto& sample, int i) {
            sample.espEngaged = true;
            sample.brakeTorque[i < correct ? Aids::FR : Aids::FL] = 400;
        }));
    };
    EXPECT_EQ(oversteer(5, 2).summary, "ESP braked front-right (outside), peak 400 Nm");
    EXPECT_EQ(oversteer(5, 1).summary, "ESP braked wrong wheel");
    EXPECT_EQ(oversteer(4, 4).summary, "ESP never engaged");

    // The rear-left wheel stands still at the start of each 15 samples, so it locks twice. Two
    // locks of 0.20 s pass although they add up to 0.40 s: the single stretch counts, and 0.22 s
    // is too long. At 10 km/h the same lock is forgiven.
    const auto braking = [](int locked, float kmh) {
        return Aids::EvaluateABS(Record<Aids::TestSample>(30, [&](auto& sample, int i) {
            sample.absEngaged = true;
            sample.speed = kmh;
            sample.wheelSurfaceSpeed = {10, 10, i % 15 < locked ? 0.0f : 10.0f, 10};
        }));
    };
    EXPECT_TRUE(braking(10, 50).passed);
    EXPECT_EQ(braking(11, 50).summary, "RL locked for 0.22s");
    EXPECT_TRUE(braking(11, 10).passed);

    // Slip is graded in units of the tyre's own peak: 1.49 units on a peak of 0.1 are a slip of
    // 0.149. Only the rear wheels carry motor torque, so the large slip in front must not show in
    // the verdict.
    const auto launch = [](float peakUnits, float tyrePeak) {
        const auto samples = Record<Aids::TestSample>(100, [&](auto& sample, int) {
            sample.tcsEngaged = true;
            sample.slipRatio = {5, 5, 0.1f * peakUnits, 0.1f};  // the front wheels are not driven
            sample.motorTorque = {0, 0, 500, 500};
        });
        return Aids::EvaluateTCS(samples, {{{true, 0.1f}, {true, 0.1f}, {true, 0.1f}, {true, tyrePeak}}}, 0.35f);
    };
    EXPECT_EQ(launch(1.49f, 0.1f).summary, "TCS limited slip, peak 1.49 on RL");
    EXPECT_EQ(launch(1.51f, 0.1f).summary, "Excessive wheelspin on RL (peak 1.51)");
    EXPECT_EQ(launch(1.05f, 0.1f).summary, "No wheelspin detected");
    // A peak of 0 leaves nothing to measure slip against. The run has to fail, though 1.2 lies
    // between the values graded above.
    EXPECT_FALSE(launch(1.2f, 0).passed);
}

TEST(DrivingGrading, EspMustKeepItsBandsAndTheCarItsCourse) {
    // Each cycle has 20 samples with ESP engaged from the 5th to the 14th, counted from 0. In an
    // early start the yaw error stays at 1, under both limits of 6 and 2.5, instead of 8. Two good
    // cycles of three pass, one of three does not, and two cycles are too few even when both are
    // good.
    const auto hysteresis = [](int cycles, int earlyStarts) {
        const auto samples = Record<Esp::Sample>(20 * cycles, [&](auto& sample, int i) {
            sample.espEngaged = i % 20 >= 5 && i % 20 < 15;
            sample.yawErrorDegS = sample.espEngaged && i / 20 >= earlyStarts ? 8 : 1;
        });
        return Esp::EvaluateHysteresis(samples, 6, 2.5f, 0.1f).passed;
    };
    EXPECT_TRUE(hysteresis(3, 1));
    EXPECT_FALSE(hysteresis(3, 2));
    EXPECT_FALSE(hysteresis(2, 0));

    // Assigning the whole sample also replaces the time set by Record, so these verdicts rest on
    // counts: 4 sliding samples of 20 pass, 5 do not. The negative angles show that the side does
    // not matter.
    const auto moose = [](int sliding, float endSpeed) {
        const auto samples = Record<Esp::Sample>(
            20, [&](auto& sample, int i) { sample = {.speed = endSpeed, .yawActualDegS = -30, .sideslipDeg = i < sliding ? -21.0f : 0}; });
        return Esp::EvaluateMoose(samples).passed;
    };
    EXPECT_TRUE(moose(4, 16));
    EXPECT_FALSE(moose(5, 16));
    EXPECT_FALSE(moose(0, 15));

    // With the first value equal, the second has to drop from 40 to less than 10. A first value of
    // 101 instead of 100 fails even when the second is 0.
    EXPECT_TRUE(Esp::EvaluateSportVsNormal({100, 40}, {100, 9}).passed);
    EXPECT_FALSE(Esp::EvaluateSportVsNormal({100, 40}, {100, 10}).passed);
    EXPECT_FALSE(Esp::EvaluateSportVsNormal({100, 40}, {101, 0}).passed);
    // 3.6 s are 180 steps of 0.02 s, and both ends are sampled.
    EXPECT_EQ(Esp::PreserveSpeedSampleCount(3.6f, 0.02f), 181);
}

TEST(DrivingGrading, GripMustLastAndADriftMustChangeSides) {
    // One sample of 0.84 g breaks the stretch. A dip at 160 leaves 160 samples before it, or 3.20
    // s; at 140 it leaves 2.80 s, and the 1.18 s after it are not added.
    const auto skidpad = [](int dipAt) {
        const auto samples = Record<Behavior::TestSample>(200, [&](auto& sample, int i) {
            sample.yawRate = 30;
            sample.lateralG = i == dipAt ? 0.84f : 0.9f;
        });
        return Behavior::EvaluateSkidpad(samples).summary;
    };
    EXPECT_EQ(skidpad(160), "Peak 0.90 g, sustained 3.20 s");
    EXPECT_EQ(skidpad(140), "Grip not sustained");

    // The drift holds 40° and jumps to the new side at the given sample: 50 is 1.00 s, 110 is 2.20
    // s. At -4° the sign has changed, but that is too little to count as a reversal.
    const auto transition = [](int reversesAt, float newSide) {
        const auto samples =
            Record<Behavior::TestSample>(150, [&](auto& sample, int i) { sample.slipAngle = i < reversesAt ? 40 : newSide; });
        return Behavior::EvaluateTransitionSDrift(samples, 40).summary;
    };
    EXPECT_EQ(transition(50, -25), "Reversed at 1.00 s, new-side peak 25.0°");
    EXPECT_EQ(transition(50, -15), "New-side drift weak (peak |β| 15.0°)");
    EXPECT_EQ(transition(110, -25), "Reversal too slow (2.20 s)");
    EXPECT_EQ(transition(50, -4), "No sign reversal");
}

TEST(DrivingGrading, GraphsKeepEveryValueWithinTheirRows) {
    // A value beyond the scale lands on its edge row: 57 at the top and 3 at the bottom of a
    // signed graph.
    EXPECT_EQ(ZELK_ESPGraphs::SignedToY(500, 80), 57);
    EXPECT_EQ(ZELK_ESPGraphs::SignedToY(-80, 80), 3);
    EXPECT_EQ(ZELK_ESPGraphs::UnsignedToY(9000, 4000), 59);
    // Clamping by comparison lets NaN through, and turning NaN into an integer is undefined, so it
    // needs a row of its own.
    EXPECT_EQ(ZELK_ESPGraphs::SignedToY(std::numeric_limits<float>::quiet_NaN(), 80), 0);
}
