// Numbers, names and characters as the program shows and stores them.
#include <gtest/gtest.h>

#include <limits>

#include "engine/core/Component.h"
#include "engine/core/Log.h"
#include "engine/core/Strings.h"
#include "engine/core/World.h"

using namespace engine;

namespace {

// The gap before 7 leaves values such as 3 without a name.
enum class Gear { Park, Reverse, Drive = 7 };

}

TEST(ToText, WritesNumbersByPattern) {
    constexpr float kInfinity = std::numeric_limits<float>::infinity();
    // Each row gives value, pattern and expected text. Exact halves go to the even digit, so 2.5
    // gives 2 and 7.25 gives 7.2, and a negative value that rounds to zero loses its sign. An
    // empty pattern keeps seven significant digits, while R writes as many as are needed to read
    // the same float back: 16777216 keeps all eight.
    const struct {
        float value;
        const char *pattern, *text;
    } cases[]{{3.14159f, "F2", "3.14"},
              {-0.001f, "F2", "0.00"},
              {2.5f, "F0", "2"},
              {1e30f, "F0", "1000000015047466219876688855040"},
              {7, "0", "7"},
              {7.25f, "0.0", "7.2"},
              {-7, "000", "-007"},
              {0.04f, "00.0", "00.0"},
              {1.5f, "0.##", "1.5"},
              {2, "0.##", "2"},
              {10, "0.##", "10"},
              {-0.001f, "0.##", "0"},
              {0.123456f, "0.######", "0.123456"},
              {1234567, "N0", "1,234,567"},
              {-999.5f, "N1", "-999.5"},
              {1000, "N0", "1,000"},
              {1234, "E3", "1.234E+003"},
              {0.001234f, "E3", "1.234E-003"},
              {0.12345f, "G3", "0.123"},
              {12345, "G3", "1.23E+04"},
              {0.1f, "R", "0.1"},
              {100000, "R", "100000"},
              {16777216, "R", "1.6777216E+07"},
              {0.1f + 0.2f, "R", "0.3"},
              {0.1f, "", "0.1"},
              {1.0f / 3, "", "0.3333333"},
              {0.0001f, "", "0.0001"},
              {0.00001f, "", "1E-05"},
              {1234567, "", "1234567"},
              {12345678, "", "1.234568E+07"},
              {-0.0f, "", "0"},
              {-kInfinity, "F2", "-Infinity"},
              {std::numeric_limits<float>::quiet_NaN(), "", "NaN"}};
    for (const auto& [value, pattern, text] : cases) EXPECT_EQ(ToText(value, pattern), text) << pattern;

    EXPECT_EQ(ToText(7, "00"), "07");
    // The magnitude of this number does not fit into the signed type, so a conversion that negates
    // first would overflow.
    EXPECT_EQ(ToText(std::numeric_limits<std::int64_t>::min()), "-9223372036854775808");
}

TEST(ToText, WritesFlagsAndEnumeratorsByName) {
    EXPECT_EQ(ToText(true), "True");
    EXPECT_EQ(ToText(Gear::Reverse), "Reverse");
    EXPECT_EQ(ToText(Gear::Drive), "Drive");
    // A value without an enumerator is written as its number, also when negative.
    EXPECT_EQ(ToText(Gear(3)), "3");
    EXPECT_EQ(ToText(Gear(-1)), "-1");
    EXPECT_EQ(ToText(Log::Kind::Warning), "Warning");
}

TEST(ToText, NamesObjects) {
    // No TestRun is made here: a template can exist without one, and the test destroys it by hand.
    SceneObject& engine = World::CreateTemplate("Engine");
    EXPECT_EQ(ToText(engine), "Engine (engine.SceneObject)");
    EXPECT_EQ(TypeName(typeid(int)), "int");
    World::DestroyNow(&engine);
}

TEST(Strings, CountAndCutWholeCharacters) {
    const std::string text = "a\u00e9\u20ac\U0001F697z";  // of 1, 2, 3, 4 and 1 bytes
    // The count is in characters, not bytes: two of them take 1 + 2 = 3 bytes. A count beyond the
    // end returns the whole text.
    EXPECT_EQ(FirstCharacters(text, 2), "a\u00e9");
    EXPECT_EQ(FirstCharacters(text, 4), "a\u00e9\u20ac\U0001F697");
    EXPECT_EQ(FirstCharacters(text, 9), text);
    EXPECT_EQ(FirstCharacters(text, 0), "");
    // The last but one character lies beyond the 16-bit range and takes two units, so five
    // characters give 1 + 1 + 1 + 2 + 1 = 6.
    EXPECT_EQ(Utf16Length(text), 6u);
}

TEST(Strings, CompareAndTrim) {
    EXPECT_TRUE(SameIgnoringCase("Gear Up", "gEAR uP"));
    EXPECT_FALSE(SameIgnoringCase("Gear", "Gears"));
    // Only the ASCII letters change; the bytes of the sharp s pass through.
    EXPECT_EQ(Upper("stra\u00dfe 1"), "STRA\u00dfE 1");
    EXPECT_EQ(Trim(" \t two words\n"), "two words");
    EXPECT_EQ(Trim("  "), "");
}
