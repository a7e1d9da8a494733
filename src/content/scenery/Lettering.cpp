/*
 * Draws words as flat strokes into a batch. Each letter is looked up in a list of signs, and the
 * entry at the same index lists grid points as pairs of digits, which are joined one after
 * another. The wanted height sets the scale of the grid, and the width of the whole line is worked
 * out first, so that the words end up centred on the origin.
 */
#include "content/scenery/Lettering.h"

#include <array>
#include <cctype>

#include "content/scenery/StaticBatch.h"

using namespace engine;

namespace {

// On a grid of 4 by 6, y up. Two digits are a point, and a space lifts the pen.
constexpr std::string_view kSigns = "ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789+-/<>";
// clang-format off
constexpr std::string_view kStrokes[] = {
    "000516364540 0343", "00063645443303 3342413000", "4536160501103041", "00063645413000", "46060040 0333", "460600 0333",
    "45361605011030414323", "0006 4046 0343", "2026 1030 1636", "4641301001", "0006 461340 0313", "060040", "0006234640", "00064046",
    "100105163645413010", "00063645443303", "100105163645413010 2240", "00063645443303 2340", "453616050413334241301001", "2026 0646",
    "060110304146", "062046", "0610233046", "0046 0640", "062346 2320", "06460040",
    "100105163645413010", "152620 1030", "05163645440040", "05163645443323 334241301001", "30360242", "460604344341301001",
    "36160501103041423303", "064610", "13040516364544331302011030414233", "10304145361605041343",
    "0343 2125", "1333", "1036", "351331", "153311"};
// clang-format on
static_assert(std::size(kStrokes) == kSigns.size());

constexpr float kWidth = 4, kHeight = 6, kAdvance = 6.2f, kPen = 0.55f;  // of the grid; the pen's radius

// With round ends, which fill the corners between strokes.
void Stroke(content::StaticBatch& batch, Vector3 from, Vector3 to, float pen, Color color) {
    // The two points must differ, as a way of length zero has no direction to normalize.
    const Vector3 along = glm::normalize(to - from) * pen, left(-along.y, along.x, 0);
    const Vector3 frontLeft = (along + left) * 0.707f, frontRight = (along - left) * 0.707f;
    batch.Flat(std::array{from + left, to + left, to + frontLeft, to + along, to + frontRight, to - left, from - left, from - frontLeft,
                          from - along, from - frontRight},
               color);
}

}

float content::LetteringWidth(std::string_view words, float height) {
    // The gap after the last letter is taken off: two letters 3 m high are (2 * 6.2 - 2.2) * 3 / 6
    // = 5.1 m wide. The pen's radius, which sticks out at both ends, is not counted.
    return (static_cast<float>(words.size()) * kAdvance - (kAdvance - kWidth)) * height / kHeight;
}

void content::Letter(StaticBatch& batch, std::string_view words, float height, Color color) {
    const float unit = height / kHeight;
    Vector3 corner(-LetteringWidth(words, height) / 2, -height / 2, 0);
    for (const char letter : words) {
        const std::size_t index = kSigns.find(static_cast<char>(std::toupper(static_cast<unsigned char>(letter))));
        // A sign that is not in the list, such as a space, draws nothing but still moves the
        // corner on.
        const std::string_view strokes = index == kSigns.npos ? std::string_view() : kStrokes[index];
        const auto point = [&](std::size_t at) { return corner + Vector3(strokes[at] - '0', strokes[at + 1] - '0', 0) * unit; };
        // For T, "2026 0646", the pen goes from (2, 0) to (2, 6), skips three characters over the
        // space, and goes from (0, 6) to (4, 6).
        for (std::size_t at = 0; at + 2 < strokes.size();) {
            const bool lifted = strokes[at + 2] == ' ';
            if (!lifted) Stroke(batch, point(at), point(at + 2), kPen * unit, color);
            at += lifted ? 3 : 2;
        }
        corner.x += kAdvance * unit;
    }
}
