// Records as text, also text that somebody else wrote.
#include <gtest/gtest.h>

#include <cstring>
#include <limits>

#include "engine/core/Json.h"
#include "engine/core/Random.h"

using namespace engine;

namespace {

enum class Side { Left, Right };

struct Dent {
    int mesh = -1;
    // Optional, so that an absent list and an empty one stay different in the text and after
    // reading.
    std::optional<std::vector<Vector3>> vertices;
    ENGINE_FIELDS(mesh, vertices)
};

class Damage {
public:
    std::string car = "none";
    float strength = 0.5f;
    // Starts with one true element, which shows whether reading replaces the list or adds to it.
    std::vector<bool> broken{true};
    Side side = Side::Right;
    Quaternion tilt;
    Color paint{1};
    std::vector<Dent> dents;
    Shared<Dent> worst;

    int Secret() const { return secret; }
    // Private members can be listed too, as the macro stands inside the class.
    ENGINE_FIELDS(car, strength, broken, side, tilt, paint, dents, worst, secret)

private:
    int secret = 7;
};

}

TEST(Json, ReadsBackEveryBit) {
    Random::Seed(3);
    Damage damage;
    // Holds a non-ASCII letter, quotes and a line break, which have to survive the escaping.
    damage.car = "Zw\u00f6lf \"Zylinder\"\n";
    damage.tilt = {0.1f, 0.2f, -0.0f, 0.4f};
    damage.worst->mesh = 12;
    std::vector<Vector3>& vertices = damage.dents.emplace_back().vertices.emplace();
    for (int i = 0; i < 1000; ++i) vertices.push_back({Random::Between(-1, 1), Random::Between(-1e-7f, 1e-7f), Random::Between(0, 1e30f)});
    // The smallest and the largest positive float, and a negative zero, where rounding or a lost
    // sign would show.
    vertices.push_back({std::numeric_limits<float>::denorm_min(), std::numeric_limits<float>::max(), -0.0f});

    for (const auto layout : {Json::Layout::Compact, Json::Layout::Indented}) {
        const auto read = Json::Read<Damage>(Json::Write(damage, layout));
        ASSERT_TRUE(read);
        EXPECT_EQ(read->car, damage.car);
        EXPECT_EQ(read->side, Side::Right);
        EXPECT_EQ(read->tilt, damage.tilt);
        EXPECT_EQ(read->worst->mesh, 12);
        ASSERT_EQ(read->dents.at(0).vertices->size(), vertices.size());
        // Compares bytes, because == takes -0.0f and 0.0f for equal and would miss a lost sign.
        EXPECT_EQ(std::memcmp(read->dents[0].vertices->data(), vertices.data(), vertices.size() * sizeof(Vector3)), 0);
    }
}

TEST(Json, WritesMembersInOrderAndLeavesOutAbsentOnes) {
    EXPECT_EQ(Json::Write(Dent{3}), R"({"mesh":3})");
    // JSON has no infinity, so it becomes null. 0.1f is written as 0.1, not with the further
    // digits of its exact value, and 1 keeps its decimal point.
    EXPECT_EQ(Json::Write(Dent{3, std::vector<Vector3>{{1, 0.1f, std::numeric_limits<float>::infinity()}}}),
              R"({"mesh":3,"vertices":[{"x":1.0,"y":0.1,"z":null}]})");
    Damage damage;
    damage.car = "\xff";
    // The byte 0xff is never valid in UTF-8; the writer puts the replacement character in its
    // place. Reading such a byte is refused instead, as tested further down.
    EXPECT_NE(Json::Write(damage).find("\ufffd"), std::string::npos);
}

TEST(Json, KeepsDefaultsForWhatIsMissingOrDoesNotFit) {
    const auto damage =
        Json::Read<Damage>(R"({"car":5, "strength":2, "side":null, "broken":[false,7], "dents":[{"vertices":[]},{"mesh":99999999999}],
                                               "paint":{"g":0}, "worst":null, "secret":8, "unknown":[[]]})");
    ASSERT_TRUE(damage);
    EXPECT_EQ(damage->car, "none");
    EXPECT_EQ(damage->strength, 2);
    EXPECT_EQ(damage->side, Side::Right);
    // The text sets the length. 7 is no bool, so the second element stays at false, the default of
    // a new element, not the true of the member's own default list.
    EXPECT_EQ(damage->broken, (std::vector<bool>{false, false}));
    // Only g is named, so the other channels keep the values from Color{1}.
    EXPECT_EQ(damage->paint, Color(1, 0, 1, 1));
    EXPECT_EQ(damage->worst->mesh, -1);
    EXPECT_EQ(damage->Secret(), 8);
    EXPECT_TRUE(damage->dents.at(0).vertices);  // empty, not absent
    EXPECT_FALSE(damage->dents.at(1).vertices);
    // 99999999999 does not fit into an int, so this one field keeps its default while the rest of
    // the record is read.
    EXPECT_EQ(damage->dents[1].mesh, -1);
}

TEST(Json, RefusesWhatIsNoRecord) {
    // Unlike a field that does not fit, these fail as a whole: 1e999 is beyond double, and 1e39 is
    // a double but beyond the largest float, about 3.4e38.
    for (const char* text : {"", "{", "null", "[1]", "{\"strength\":1e999}", "{\"strength\":1e39}", "{\"car\":\"\xff\"}"})
        EXPECT_FALSE(Json::Read<Damage>(text)) << text;
    // Well-formed but nested 200000 deep, which could exhaust the stack of a recursive parser.
    EXPECT_FALSE(Json::Read<Damage>("{\"a\":" + std::string(200000, '[') + std::string(200000, ']') + ",\"b\":1}"));
    // The text begins with an escaped quote, so the brackets after it are still inside the string.
    EXPECT_TRUE(Json::Read<Damage>("{\"car\":\"\\\"" + std::string(100, '[') + "\"}"));  // brackets in a text do not count
}
