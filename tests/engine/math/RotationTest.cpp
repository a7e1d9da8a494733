// Signs and edge cases of vectors and rotations, on which every frame of the program relies.
#include <gtest/gtest.h>

#include "engine/math/Rotation.h"

using namespace engine;

namespace {

// Checks vectors and rotations against results worked out by hand, above all where a direction is
// missing or not unique. ExpectNear compares by distance, because rounding makes exact equality
// too strict for most turned vectors; exact comparisons remain for defined fallbacks such as the
// zero vector. Angles are in degrees.
void ExpectNear(Vector3 expected, Vector3 actual, float tolerance = 1e-4f) {
    EXPECT_LE(glm::distance(expected, actual), tolerance) << "expected " << expected.x << ' ' << expected.y << ' ' << expected.z << ", got "
                                                          << actual.x << ' ' << actual.y << ' ' << actual.z;
}

}

TEST(Rotation, TurnsLeftHandedAboutZThenXThenY) {
    // Worked out: x = sin 40 * cos 30 = 0.5567, y = -sin 30 = -0.5, z = cos 40 * cos 30 = 0.6634.
    // A positive x angle tips forward downwards.
    ExpectNear({0.5567f, -0.5f, 0.6634f}, FromEuler({30, 40, 0}) * kForward);
    ExpectNear({-0.5f, 0.866f, 0}, FromEuler({0, 0, 30}) * kUp);
    ExpectNear(kRight, TurnAbout(kUp, 90) * kForward);
}

TEST(Rotation, GivesBackTheAnglesItWasMadeOf) {
    ExpectNear({30, 40, 50}, ToEuler(FromEuler({30, 40, 50})), 0.001f);
    ExpectNear({330, 359, 180}, ToEuler(FromEuler({-30, -1, 180})), 0.001f);
    // Looking straight down, y and z turn about the same line, so just their difference survives:
    // 50 - 20 = 30, with z given as 0.
    ExpectNear({90, 30, 0}, ToEuler(FromEuler({90, 50, 20})), 0.05f);

    // Angles a few millionths beside quarter turns: a tiny negative one plus 360 rounds to 360 as
    // a float, yet must stay below it.
    for (int i = 0; i < 1000; ++i) {
        const Vector3 tiny = Vector3(i % 7 - 3, i % 11 - 5, i % 13 - 6) * 1e-6f;
        const Vector3 angles = ToEuler(FromEuler(tiny + Vector3(i % 4 * 90, i % 5 * 90, i % 3 * 90)));
        for (const float angle : {angles.x, angles.y, angles.z}) ASSERT_TRUE(angle >= 0 && angle < 360) << angle;
        ASSERT_TRUE(angles.x <= 90 || angles.x >= 270) << angles.x;
    }
}

TEST(Rotation, FacesEveryDirection) {
    for (const Vector3& forward : {kForward, -kForward, kUp, -kUp, Vector3{1, 2, 3}, Vector3{0, 5, 1e-7f}}) {
        const Quaternion q = Facing(forward);
        EXPECT_NEAR(glm::length(q), 1, 1e-5f);
        ExpectNear(NormalizedOrZero(forward), q * kForward);
    }
    ExpectNear(kUp, Facing({3, 0, 4}) * kUp);
    EXPECT_EQ(Facing({}), Quaternion());
}

TEST(Rotation, TurnsFromEveryDirectionToEveryOther) {
    // Opposite directions leave the axis open, and the last entry is almost opposite to {1, 2, 3}.
    // The factor 3 below shows that length does not matter.
    const Vector3 directions[]{kRight, -kRight, kUp, -kUp, {1, 2, 3}, {-1, -2, -3}, {-1, -2, -3.00001f}};
    for (const Vector3& from : directions)
        for (const Vector3& to : directions) ExpectNear(NormalizedOrZero(to), TurnFromTo(from * 3.0f, to) * NormalizedOrZero(from));
    EXPECT_EQ(TurnFromTo({}, kUp), Quaternion());
}

TEST(Rotation, MixesTheShorterWayAndNeverBeyondTheEnds) {
    // The minus keeps the rotation but flips the quaternion's sign, so Mix must correct it to go
    // the short way: 10 + 0.25 * 40 = 20. A share of 15 stops at b.
    const Quaternion a = TurnAbout(kUp, 10), b = -TurnAbout(kUp, 50);
    EXPECT_NEAR(AngleBetween(Mix(a, b, 0.25f), TurnAbout(kUp, 20)), 0, 0.2f);
    EXPECT_NEAR(AngleBetween(Mix(a, b, 15), b), 0, 0.2f);
    EXPECT_NEAR(AngleBetween(a, b), 40, 0.001f);
}

TEST(Rotation, TellsAxisAndAngleAlsoOfNoTurn) {
    Vector3 axis;
    float degrees = 0;
    // The axis comes back with length 1, and 270 is not turned into 90 about the opposite axis.
    AxisAngle(TurnAbout({0, 0, 2}, 270), axis, degrees);
    ExpectNear(kForward, axis);
    EXPECT_NEAR(degrees, 270, 0.001f);
    AxisAngle({}, axis, degrees);
    EXPECT_FLOAT_EQ(glm::length(axis), 1);
    EXPECT_EQ(degrees, 0);
}

TEST(Vector, StaysFiniteWithoutADirection) {
    // Too short to give a reliable direction, so it counts as zero.
    EXPECT_EQ(NormalizedOrZero({1e-6f, 0, 0}), Vector3());
    EXPECT_EQ(AngleBetween(Vector3(), kUp), 0);
    EXPECT_EQ(ProjectOntoPlane({1, 2, 3}, {}), Vector3(1, 2, 3));
    ExpectNear({1, 0, 3}, ProjectOntoPlane({1, 2, 3}, {0, 9, 0}));
}

TEST(Vector, SlerpTurnsAndStretches) {
    // Direction and length are mixed separately: halfway between the two, with length (1 + 3) / 2
    // = 2.
    ExpectNear(NormalizedOrZero({1, 0, 1}) * 2.0f, Slerp(kRight, kForward * 3.0f, 0.5f));
    ExpectNear({0, 3, 0}, Slerp(kUp, kUp * 5.0f, 0.5f));
    // Between opposites any perpendicular direction will do, so the test asks just for a right
    // angle.
    EXPECT_NEAR(glm::dot(Slerp(kUp, -kUp, 0.5f), kUp), 0, 1e-5f);
    ExpectNear(-kUp, Slerp(kUp, -kUp, 7));
}
