/*
 * Measures text on a label without running a frame or drawing. The fixture sets a string and asks
 * for its preferred size, and the tests compare such sizes with each other, so few of them depend
 * on the metrics of a particular font. Style changes stay on the label until a test changes them
 * back.
 */
#include "engine/core/Log.h"
#include "engine/ui/Font.h"
#include "tests/engine/ui/Screen.h"

using namespace engine;

struct Texts : Interface {
    Text& text = Add(canvas, "Label", 0, 0, 400, 40).Host().Add<Text>();

    // The string stays set, so a test can change the style and ask PreferredSize again for the
    // same text.
    Vector2 Measure(std::string_view value, float width = kNoLimit) {
        text.Set(value);
        return text.PreferredSize(width);
    }
};

TEST_F(Texts, MeasureAtOnceAndInProportionToTheirSize) {
    const Vector2 small = Measure("214 km/h");
    EXPECT_NEAR(small.y, 23.3f, 0.03f);
    text.style.size = 40;
    EXPECT_EQ(text.PreferredSize(), small * 2.0f);
}

TEST_F(Texts, HideOnlyColourTags) {
    const float plain = Measure("Gear").x;
    EXPECT_EQ(Measure("<color=#FFB43A>Ge</color>ar").x, plain);
    EXPECT_EQ(Measure("<color=#ffb43a>Gear").x, plain);
    for (const char* literal : {"<Waiting...>", "<", "<color=#FFB4>", "<color=red>", "<b>"}) {
        const float shown = Measure(literal).x;
        // Measured again with tags off: an equal width means that nothing was hidden while they
        // were on.
        text.style.tags = false;
        EXPECT_EQ(text.PreferredSize().x, shown) << literal;
        // The next literal has to be measured with tags on first.
        text.style.tags = true;
    }
}

TEST_F(Texts, WrapAtBlanksAndLongWordsAnywhere) {
    const float line = Measure("one").y;
    // Turns a height into a number of lines by dividing by the height of one.
    const auto lines = [&](std::string_view value, float width) { return std::lround(Measure(value, width).y / line); };
    const float words = Measure("one two").x;
    EXPECT_EQ(lines("one two", words), 1);  // fits into its own width
    EXPECT_EQ(lines("one two ", words), 1);
    EXPECT_EQ(lines("one two three", words), 2);
    // The last line break opens an empty third line, which counts.
    EXPECT_EQ(lines("one\ntwo\n", kNoLimit), 3);
    EXPECT_EQ(lines("Rindfleisch", Measure("Rindf").x), 3);
    EXPECT_LE(Measure("one two three", words).x, words);

    text.style.wrap = false;
    EXPECT_EQ(lines("one two three", words), 1);
    EXPECT_EQ(Measure("").y, line);
    EXPECT_EQ(Measure("\xC3").x, Measure("\xEF\xBF\xBD").x);  // a damaged character still shows as one
}

TEST_F(Texts, AFontThatCannotBeReadIsReplacedAndToldOnce) {
    const Vector2 usual = Measure("Gear");
    int errors = 0;
    struct Listener : Object {
    } listener;
    Log::written.Add(listener, [&](const std::string&, const std::string&, Log::Kind kind) { errors += kind == Log::Kind::Error; });
    text.style.font = std::make_shared<Font>(Font{.regular = "/nowhere/Font.ttf", .bold = {}});
    // The replacement must measure like the usual font. The new string after it forces another
    // measurement with the broken font still set, which must not log a second error.
    EXPECT_EQ(text.PreferredSize(), usual);
    Measure("Gear 2");
    EXPECT_EQ(errors, 1);
}
