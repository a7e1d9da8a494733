// The suspension carries the car at its rest position, whatever it is made of, and stays stable.
#include <gtest/gtest.h>

#include <array>
#include <cmath>

#include "wheels/ZELK_SprungMass.h"
#include "wheels/ZELK_Suspension.h"

namespace {

// Checks the suspension's arithmetic without a world or a car: plain numbers go in and the results
// are compared. Derive prepares from settings, step and gravity what Evaluate needs, while
// ZELK_SuspensionMemory carries state from one Evaluate to the next. Settle joins them into the
// simulated drop of a single mass. The anti-roll bar, the spread of mass over the wheels and the
// angular mass are tested by themselves.
constexpr float kGravity = 9.81f, kStep = 0.02f;

// Lets a mass drop onto the spring for a while; returns its compression.
float Settle(const ZELK_SuspensionSettings& settings, float start, float seconds) {
    const ZELK_SuspensionDerived derived = ZELK_Suspension::Derive(settings, kStep, kGravity);
    ZELK_SuspensionMemory memory;
    float x = start, v = 0;
    for (int i = 0; i < seconds / kStep; ++i) {
        const ZELK_SuspensionInput input{
            .grounded = x > 0, .compression = x, .bodyRate = v, .axisRate = v, .gravityAlongAxis = kGravity, .deltaTime = kStep};
        // The speed is updated first, and the new speed then moves the mass. With the old one, an
        // undamped spring would gain energy at every step.
        v += (kGravity - ZELK_Suspension::Evaluate(settings, derived, input, memory).total / settings.sprungMass) * kStep;
        x += v * kStep;
    }
    return x;
}

}

TEST(Suspension, RestsAtItsTargetPositionWithEverySpring) {
    struct Case {
        float spring, damper, target, progression;
    };
    // The rest position is a share of the travel, not weight over spring rate: 375 kg would press
    // a spring of 5000 N/m by 0.74 m, yet it has to rest at 0.2 * 0.4 = 0.08 m.
    for (const Case& c : {Case{5000, 800, 0.4f, 0},
                          {32000, 2800, 0.4f, 0},
                          {60000, 5500, 0.5f, 2},
                          {300000, 9000, 0.3f, 0},
                          {32000, 200000, 0.4f, 0},
                          {1e9f, 1e9f, 0.4f, 0}}) {
        ZELK_SuspensionSettings settings = ZELK_SuspensionSettings::Create(0.2f, c.target, c.spring, c.damper, 375);
        settings.springProgression = c.progression;
        EXPECT_NEAR(Settle(settings, 0.1f, 30), 0.2f * c.target, 0.002f) << c.spring << ' ' << c.damper;
    }
}

TEST(Suspension, SoftensRatesThatTheStepCannotCarry) {
    const auto derive = [](float spring, float damper) {
        return ZELK_Suspension::Derive(ZELK_SuspensionSettings::Create(0.2f, 0.4f, spring, damper, 375), kStep, kGravity);
    };
    EXPECT_EQ(derive(32000, 2800).damperScale, 1);
    EXPECT_GT(derive(32000, 2800).bumpStiffness, 0);

    // In one step this damper would change the speed by 200000 * 0.02 / 375, over 10 times what
    // there is, and so throw the mass back. Hence it is clamped, and the bump stop gets no
    // stiffness.
    const ZELK_SuspensionDerived stiff = derive(32000, 200000);
    EXPECT_TRUE(stiff.authoredRatesUnstable && stiff.damperClamped);
    EXPECT_EQ(stiff.bumpStiffness, 0);

    EXPECT_TRUE(derive(1e8f, 2800).authoredRatesUnstable);
    EXPECT_LT(derive(1e8f, 2800).springScale, 0.1f);
}

TEST(Suspension, StopsAtBothEndsAndStartsAnewAfterLanding) {
    const ZELK_SuspensionSettings settings = ZELK_SuspensionSettings::Create(0.2f, 0.4f, 32000, 2800, 375);
    const ZELK_SuspensionDerived derived = ZELK_Suspension::Derive(settings, kStep, kGravity);
    // Left from an earlier contact: a road rate of 5 that must not add to the body's 1 on landing.
    ZELK_SuspensionMemory memory{.lastCompression = 0.19f, .roadRate = 5};
    ZELK_SuspensionInput input{
        .grounded = true, .compression = 0.2f, .bodyRate = 1, .axisRate = 1, .gravityAlongAxis = kGravity, .deltaTime = kStep};

    const ZELK_SuspensionForce landing = ZELK_Suspension::Evaluate(settings, derived, input, memory);
    EXPECT_FLOAT_EQ(landing.compressionRate, 1);  // nothing left of an older road
    EXPECT_GT(landing.bumpStop, 0);
    EXPECT_LE(landing.bumpStop, derived.stopForceCap);

    // The same memory goes through all three calls, so their order counts: landing, fully
    // extended, then off the ground.
    input.compression = 0;
    EXPECT_LT(ZELK_Suspension::Evaluate(settings, derived, input, memory).droopStop, 0);
    input.grounded = false;
    EXPECT_EQ(ZELK_Suspension::Evaluate(settings, derived, input, memory).total, 0);
    EXPECT_FALSE(memory.wasGrounded);
}

TEST(Suspension, AntiRollBarMovesNoMoreThanTheLighterWheelCarries) {
    struct Case {
        float left, right;
        bool leftGrounded, rightGrounded;
        float newLeft, newRight;
    };
    // The bar moves 10000 * (0.1 - 0.05) = 500, so 4000 and 3000 become 4500 and 2500. A wheel
    // that carries 300 gives just 300. With one wheel in the air nothing moves over, and a
    // negative load counts as 0.
    for (const Case& c : {Case{4000, 3000, true, true, 4500, 2500},
                          {4000, 300, true, true, 4300, 0},
                          {4000, 3000, true, false, 4000, 0},
                          {-50, 3000, true, true, 0, 3000}}) {
        float left = -1, right = -1, bar = 0;
        ZELK_Suspension::ApplyAntiRoll(10000, 0.1f, 0.05f, c.left, c.right, c.leftGrounded, c.rightGrounded, left, right, bar);
        EXPECT_NEAR(left, c.newLeft, 0.01f);
        EXPECT_NEAR(right, c.newRight, 0.01f);
    }
}

TEST(SprungMass, KeepsTheCentreOfMassWhereItIs) {
    struct Case {
        std::array<float, 4> x, z;
        bool solved;
    };
    // In the second case the front pair takes 1.7 / 2.8 of 1500, about 911, and the rear 589,
    // since both then have the same moment about the centre. In the last, all wheels are on one
    // side of it, so no positive masses can balance.
    const Case cases[]{
        {{-0.8f, 0.8f, -0.8f, 0.8f}, {1.4f, 1.4f, -1.4f, -1.4f}, true},
        {{-0.8f, 0.8f, -0.8f, 0.8f}, {1.1f, 1.1f, -1.7f, -1.7f}, true},  // nose-heavy
        {{-0.6f, 1.0f, -0.6f, 1.0f}, {1.1f, 1.3f, -1.7f, -1.5f}, true},
        {{0, 0, 0, 0}, {1.5f, 0.5f, -1, -1.5f}, true},                  // all in one line
        {{0.1f, 0.8f, 0.1f, 0.8f}, {1.4f, 1.4f, -1.4f, -1.4f}, false},  // it would fall over
    };
    for (const Case& c : cases) {
        std::array<float, 4> mass{};
        EXPECT_EQ(ZELK_SprungMass::Solve(c.x, c.z, 1500, mass), c.solved);
        double sum = 0, x = 0, z = 0;
        for (int i = 0; i < 4; ++i) {
            sum += mass[i];
            x += mass[i] * c.x[i];
            z += mass[i] * c.z[i];
        }
        EXPECT_NEAR(sum, 1500, 0.01);
        if (c.solved) {
            EXPECT_NEAR(x, 0, 0.01);
            EXPECT_NEAR(z, 0, 0.01);
        } else {
            // Without a solution each wheel gets a quarter, so the sum still holds.
            EXPECT_EQ(mass[0], 375);
        }
    }
}

TEST(Suspension, KnowsTheMassThatRollAndPitchPresent) {
    const std::array<float, 4> x{-0.78f, 0.78f, -0.78f, 0.78f}, z{1.375f, 1.375f, -1.375f, -1.375f};
    const float roll = 510 / (4 * 0.78f * 0.78f), pitch = 2290 / (4 * 1.375f * 1.375f);
    // The smaller one counts: about 210 in roll against 303 in pitch.
    EXPECT_NEAR(ZELK_Suspension::AngularEffectiveMass({2290, 2410, 510}, {}, x, z), std::min(roll, pitch), 0.1f);
    // With both wheels on the centre line there is no arm in roll; the answer has to be 0, not the
    // outcome of a division by zero.
    EXPECT_EQ(ZELK_Suspension::AngularEffectiveMass({2290, 2410, 510}, {}, std::array{0.0f, 0.0f}, std::array{1.0f, -1.0f}), 0);
}

TEST(Suspension, DampsHarderInReboundByItsRatio) {
    ZELK_SuspensionSettings settings = ZELK_SuspensionSettings::Create(0.2f, 0.4f, 32000, 2800, 375);
    settings.damperReboundRatio = 3;
    const auto damper = [&](float rate) {
        ZELK_SuspensionMemory memory;
        const ZELK_SuspensionInput input{
            .grounded = true, .compression = 0.08f, .bodyRate = rate, .axisRate = rate, .gravityAlongAxis = kGravity, .deltaTime = kStep};
        return ZELK_Suspension::Evaluate(settings, ZELK_Suspension::Derive(settings, kStep, kGravity), input, memory).damper;
    };
    // A ratio of 3 splits the damper around its mean: 1400 in compression and 4200 in rebound
    // average 2800, so rates of 0.1 and -0.1 give 140 and -420.
    EXPECT_NEAR(damper(0.1f), 140, 1);
    EXPECT_NEAR(damper(-0.1f), -420, 1);
}
