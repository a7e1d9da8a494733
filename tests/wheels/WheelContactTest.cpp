// One contact out of a fan of spheres: slopes, walls, edges, and the axes of a wheel on them.
#include <gtest/gtest.h>

#include <array>
#include <cmath>

#include "engine/math/Rotation.h"
#include "wheels/ZELK_WheelAlignment.h"
#include "wheels/ZELK_WheelContact.h"

using namespace engine;

namespace {

// A wheel of radius 0.35 with 0.2 m of travel whose fan meets an endless plane.
class ContactTest : public testing::Test {
protected:
    // The cache has to be filled from the settings first, because Meet takes the number of samples
    // from it.
    ContactTest() { cache.RefreshContact(settings); }

    // Takes the place of the physics scene: builds the fan, works out where each sphere meets the
    // plane, and passes the hits on to validation and resolution. The memory is carried from call
    // to call, so the result depends on the calls before it.
    ZELK_ContactResult Meet(Vector3 planePoint, Vector3 normal, const ZELK_FallbackHit& fallback = {}) {
        const ZELK_ContactFrame frame = ZELK_WheelContact::Frame({0, 1, 0}, kUp, kForward, 0);
        constexpr int kMost = ZELK_WheelSettingsCache::MaxSamples;
        std::array<SphereCast, kMost> samples;
        std::array<Hit, kMost> hits;
        std::array<ZELK_ValidatedSample, kMost> validated;
        ZELK_WheelContact::BuildSamples(cache, frame, kAllLayers, samples);
        for (int i = 0; i < cache.sampleCount; ++i) {
            const SphereCast& s = samples[i];
            // A sphere touches when its centre is one radius from the plane. Straight down from
            // height 1 with radius 0.1 onto a plane at 0.5 this gives (-0.5 + 0.1) / -1 = 0.4.
            const float distance = (glm::dot(planePoint - s.origin, normal) + s.radius) / glm::dot(s.direction, normal);
            // Also rejects spheres that move parallel to the plane, where the division gives
            // infinity or NaN. A sphere that misses keeps its default hit.
            if (distance > 0 && distance <= s.length)
                hits[i] = {.point = s.origin + s.direction * distance - normal * s.radius, .normal = normal, .distance = distance};
        }
        ZELK_WheelContact::ValidateSamples(settings, cache, frame, samples, hits, validated);
        return ZELK_WheelContact::ResolveValidated(settings, cache, frame, validated, hits, 0.02f, memory, fallback);
    }

    static Vector3 Slope(float degrees) { return TurnAbout(kRight, -degrees) * kUp; }  // rises ahead

    ZELK_ContactSettings settings = ZELK_ContactSettings::Create(0.35f, 0.2f);
    ZELK_WheelSettingsCache cache;
    // Starts fresh in each test, because the framework makes a new fixture for each, and persists
    // between the calls of Meet within one.
    ZELK_ContactMemory memory;
};

}

TEST_F(ContactTest, StandsOnTheGroundWithItsLowestPoint) {
    // The mount is at 1 m, so a fully extended wheel reaches down to 1 - 0.2 - 0.35 = 0.45. Ground
    // at 0.65 uses up the whole travel.
    for (const float height : {0.46f, 0.5f, 0.65f}) {
        const ZELK_ContactResult contact = Meet({0, height, 0}, kUp);
        EXPECT_TRUE(contact.grounded && contact.tireCapable);
        EXPECT_NEAR(contact.compression, height - 0.45f, 1e-5f);
        EXPECT_NEAR(contact.hub.y, height + 0.35f, 1e-5f);
        EXPECT_NEAR(glm::distance(contact.point, {0, height, 0}), 0, 1e-5f);
    }
    const ZELK_ContactResult sunk = Meet({0, 0.68f, 0}, kUp);
    EXPECT_TRUE(sunk.bottomed);
    // Ground at 0.68 would need 0.23 m of compression, 0.03 more than the travel.
    EXPECT_NEAR(sunk.overtravel, 0.03f, 1e-5f);

    const ZELK_ContactResult air = Meet({0, 0.4f, 0}, kUp);
    EXPECT_FALSE(air.grounded);
    // In the air the hub hangs at full extension, 1 - 0.2.
    EXPECT_NEAR(air.hub.y, 0.8f, 1e-5f);
}

TEST_F(ContactTest, TellsASlopeFromAWall) {
    // The order of these calls is the test. From the ground 72 degrees still counts as ground, but
    // after the wall at 80 it doesn't until a slope of 60 has released the wheel. Without this gap
    // a slope near the limit would flicker between the two.
    EXPECT_TRUE(Meet({0, 0.55f, 0}, Slope(72)).grounded);
    EXPECT_FALSE(Meet({0, 0.55f, 0}, Slope(80)).grounded);
    EXPECT_TRUE(Meet({0, 0.55f, 0}, Slope(80)).wallContact);
    EXPECT_FALSE(Meet({0, 0.55f, 0}, Slope(72)).grounded);  // at a wall it takes a gentler slope to let go
    EXPECT_TRUE(Meet({0, 0.55f, 0}, Slope(60)).grounded);
    EXPECT_TRUE(Meet({0, 0.55f, 0}, Slope(72)).grounded);
}

TEST_F(ContactTest, SmoothsTheNormalAndTiltsTheTyreNoFurtherThanADrivableSlope) {
    settings.maxDrivableSlopeDeg = 20;
    // The first contact gives the memory a level normal, from which the turn is then measured.
    Meet({0, 0.5f, 0}, kUp);
    const ZELK_ContactResult first = Meet({0, 0.5f, 0}, Slope(40));
    EXPECT_NEAR(AngleBetween(first.normal, kUp), glm::degrees(0.2f), 0.01f);  // 10 rad/s for 0.02 s
    // The 40 degrees are about 0.7 rad, or four steps at 0.2 rad each, so 50 steps are ample.
    for (int i = 0; i < 50; ++i) Meet({0, 0.5f, 0}, Slope(40));
    const ZELK_ContactResult last = Meet({0, 0.5f, 0}, Slope(40));
    EXPECT_NEAR(AngleBetween(last.normal, kUp), 40, 0.1f);
    // The normal itself follows the ground to 40 degrees, while the one used for friction stops at
    // the drivable limit, and the rolling direction with it.
    EXPECT_NEAR(AngleBetween(last.frictionNormal, kUp), 20, 0.1f);
    EXPECT_NEAR(AngleBetween(last.longitudinal, kForward), 20, 0.1f);
}

TEST_F(ContactTest, TakesTheSingleRayWhereTheFanFindsNothing) {
    const ZELK_FallbackHit ray{.valid = true, .distance = 0.3f, .point = {0, 0.75f, 0}, .normal = kUp};
    // The plane at -5 is out of reach of each sample, which leaves the ray to decide.
    const ZELK_ContactResult contact = Meet({0, -5, 0}, kUp, ray);
    EXPECT_TRUE(contact.grounded && contact.bottomed);
    EXPECT_EQ(contact.winningSample, -1);
    // The ray is 0.3 m long against 0.2 m of travel.
    EXPECT_NEAR(contact.overtravel, 0.1f, 1e-5f);
    // On level ground the middle sample wins, as it points straight at the lowest part of the
    // wheel.
    EXPECT_EQ(Meet({0, 0.5f, 0}, kUp, ray).winningSample, cache.sampleCount / 2);  // a good sample wins over it
}

TEST_F(ContactTest, FansOutAsFarAsTheStepIsHigh) {
    // At this angle the rim of a 0.35 m wheel is 0.15 m above its lowest point: acos(1 - 0.15 /
    // 0.35).
    EXPECT_NEAR(glm::degrees(ZELK_WheelContact::PhiMax(settings)), 55.15f, 0.01f);
    EXPECT_FLOAT_EQ(ZELK_WheelContact::SphereRadius(settings), 0.1f);
    // Pairs of wanted and resulting counts. The result is odd, so that one sample stays in the
    // middle: 8 falls to 7 and 10 to 9. It is at least 1 and at most 9.
    const int counts[][2]{{0, 1}, {7, 7}, {8, 7}, {9, 9}, {10, 9}, {12, 9}};
    for (const auto& [wanted, count] : counts) {
        settings.samples = wanted;
        EXPECT_EQ(ZELK_WheelContact::SampleCount(settings), count);
    }
}

TEST(WheelAlignment, CamberAndToeLeanTheRightWay) {
    using ZELK_WheelAlignment::CamberAtCompression, ZELK_WheelAlignment::RoadCamber, ZELK_WheelAlignment::ToeSteer;
    // The camber changes by 50 degrees per metre from the rest position at 0.08: -2 + 50 * 0.04 =
    // 0. Fully extended it is -2 - 50 * 0.08 = -6.
    EXPECT_NEAR(CamberAtCompression(-2, 50, 0.12f, 0.08f), 0, 1e-5f);
    EXPECT_NEAR(CamberAtCompression(-2, 50, 0, 0.08f), -6, 1e-5f);
    EXPECT_EQ(CamberAtCompression(-45, 1000, 0, 0), -30);
    // Positive toe turns a right wheel to the left, hence the negative angle.
    EXPECT_NEAR(glm::degrees(ToeSteer(0, 0.5f, 1)), -0.5f, 1e-5f);

    // Positive camber leans the top of a right wheel to the left, so its axle points up on the outside.
    Vector3 forward, right;
    ZELK_WheelAlignment::Axes(forward, right, kUp, kForward, 0, 5, 0);
    EXPECT_GT(right.y, 0);
    EXPECT_NEAR(glm::degrees(RoadCamber(right, kUp)), -5, 1e-3f);

    // Caster: the outer wheel of a turn leans into it.
    ZELK_WheelAlignment::Axes(forward, right, kUp, kForward, glm::radians(20.0f), 0, 8);
    EXPECT_NEAR(glm::degrees(std::atan2(forward.x, forward.z)), 20, 0.5f);
    // In this right turn the right end of the axle dips, so the top of the wheel leans to the
    // right.
    EXPECT_LT(right.y, 0);
}
