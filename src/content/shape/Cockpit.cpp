/*
 * Builds the meshes of the instruments, their needle, the steering wheel and the lever out of
 * simple shapes. Each Build function collects shapes in a MeshBuilder, tagged with a Part, and
 * Finished turns these tags into colours and coatings. Lower z is nearer to the driver, so small
 * steps in z decide what covers what on a dial. The needle, the wheel and the lever have their
 * pivot at the origin, so that they can be turned there.
 */
#include "content/shape/Cockpit.h"

#include <cmath>
#include <string>

#include "content/shape/Livery.h"
#include "content/shape/MeshBuilder.h"
#include "engine/math/Rotation.h"

using namespace engine;

namespace {

using namespace content;
using namespace content::cockpit;

// Indices into the looks in Finished, whose order has to match: kRed is 5 and takes the sixth
// entry.
enum Part { kLeather, kPlastic, kMetal, kFace, kWhite, kRed, kBlue };

// The alpha holds the number of the coating, not an opacity.
MeshBuilder::Look Coated(Coating coating, Vector3 color) { return {.color = {color, static_cast<float>(coating)}}; }

std::shared_ptr<Mesh> Finished(const MeshBuilder& mesh) {
    const MeshBuilder::Look looks[]{Coated(Coating::Upholstery, {0.2f, 0.2f, 0.21f}), Coated(Coating::Plastic, {0.13f, 0.13f, 0.14f}),
                                    Coated(Coating::Polished, {0.7f, 0.71f, 0.73f}),  Coated(Coating::Lens, {0.06f, 0.07f, 0.085f}),
                                    Coated(Coating::Lens, {0.92f, 0.95f, 1}),         Coated(Coating::Lens, {1, 0.24f, 0.12f}),
                                    Coated(Coating::Lens, {0.2f, 0.45f, 0.7f})};
    return mesh.Finish(62, looks);
}

// Degrees clockwise from the top
Vector3 OnClock(float degrees, float radius) { return TurnAbout(-kForward, degrees) * kUp * radius; }

// A band between two circles about z, each given by its radius and its z.
void AddBand(MeshBuilder& mesh, Part part, Vector2 inner, Vector2 outer, float from = 0, float to = 360) {
    // One step for every 10 degrees or part of them: 36 for a full circle, 25 for the 250 degrees
    // of a dial.
    const int steps = static_cast<int>(std::ceil((to - from) / 10));
    const auto point = [&](int step, int row) {
        const Vector2 circle = row ? outer : inner;
        return OnClock(Mix(from, to, static_cast<float>(step) / static_cast<float>(steps)), circle.x) + kForward * circle.y;
    };
    mesh.Grid(steps, 1, point, [part](int, int) { return part; });
}

void AddStroke(MeshBuilder& mesh, Part part, Vector3 from, Vector3 to, float width) {
    // Both ends reach 0.3 of the width too far, so that the strokes of a numeral overlap at its
    // corners. Dividing by 0.6 makes left half a width long. The stroke must have some length and
    // lie at one z.
    const Vector3 along = glm::normalize(to - from) * (0.3f * width), left = glm::cross(kForward, along) / 0.6f;
    mesh.Quad(part, from - along + left, to + along + left, to + along - left, from - along - left);
}

// Each digit is one line through a grid of 5 by 7 points, told as pairs of column and row.
void AddNumeral(MeshBuilder& mesh, Part part, int number, Vector3 center, float height) {
    constexpr std::string_view kDigits[]{"100105163645413010",         "052620",   "05163645440040",
                                         "05163645443323334241301001", "30360242", "460603344341301001",
                                         "3616050110304142331302",     "064610",   "13040516364544331302011030414233",
                                         "1030414536160504133344"};
    const std::string text = std::to_string(number);
    // Seven rows have six gaps between them, so a digit is exactly as high as asked. Row 0 is the
    // lowest.
    const Vector3 cell(height / 8.5f, height / 6, 0);
    constexpr float kAdvance = 6.2f;  // columns
    Vector3 corner = center - cell * Vector3((kAdvance * static_cast<float>(text.size() - 1) + 4) / 2, 3, 0);
    for (const char digit : text) {
        const std::string_view line = kDigits[digit - '0'];
        const auto point = [&](std::size_t i) { return corner + cell * Vector3(line[i] - '0', line[i + 1] - '0', 0); };
        // Reads pairs, so the strings need an even length. A minus sign has no entry in the table,
        // so the number must not be negative.
        for (std::size_t i = 2; i < line.size(); i += 2) AddStroke(mesh, part, point(i - 2), point(i), 0.14f * height);
        corner.x += kAdvance * cell.x;
    }
}

MeshBuilder Dial(const Scale& scale, float x) {
    constexpr float kRadius = 0.056f, kInk = -0.002f;  // m; the marks lie before the face
    constexpr int kTicksPerStep = 4;
    MeshBuilder dial;
    AddBand(dial, kFace, {0, -0.001f}, {kRadius, -0.001f});
    AddBand(dial, kMetal, {kRadius, -0.001f}, {kRadius + 0.002f, -0.006f});
    AddBand(dial, kMetal, {kRadius + 0.002f, -0.006f}, {kRadius + 0.005f, 0});
    AddBand(dial, kBlue, {0.019f, kInk}, {0.0205f, kInk}, -kDialSweep / 2, kDialSweep / 2);

    const bool longNumerals = scale.End() >= 100;
    // Includes the last tick, so that both ends of the scale get a numeral: 8 steps give 33 ticks
    // and 9 numerals.
    for (int tick = 0; tick <= scale.steps * kTicksPerStep; ++tick) {
        const float value = static_cast<float>(tick * scale.step) / kTicksPerStep;
        // Runs from -125 degrees at 0 to 125 at the end, so an upright needle shows the middle of
        // the scale. Whatever turns the needle has to use the same rule. End must not be 0.
        const float angle = kDialSweep * (value / static_cast<float>(scale.End()) - 0.5f);
        const auto at = [&](float radius) { return OnClock(angle, radius) + kForward * kInk; };
        const Part part = value >= scale.redFrom ? kRed : kWhite;
        const bool numbered = tick % kTicksPerStep == 0;
        AddStroke(dial, part, at(numbered ? 0.048f : 0.051f), at(0.054f), numbered ? 0.002f : 0.001f);
        if (numbered) AddNumeral(dial, part, static_cast<int>(value), at(0.037f), longNumerals ? 0.0078f : 0.011f);
    }
    dial.Move({}, kRight * x);
    return dial;
}

// From the pane round the dials over its lip to its back, which sinks into the dashboard.
void AddHood(MeshBuilder& mesh) {
    struct Rim {
        float grow, z;  // m
    };
    constexpr Rim kRims[]{{0, 0},          {0.002f, -0.04f}, {0.006f, -0.046f}, {0.011f, -0.04f},
                          {0.012f, 0.03f}, {0.005f, 0.12f},  {-0.03f, 0.2f},    {-0.064f, 0.22f}};
    constexpr int kAround = 32;
    constexpr Vector2 kHalf(0.138f, 0.064f);
    const auto point = [&](int step, int row) {
        if (row == 0) return Vector3();
        const Rim& rim = kRims[row - 1];
        const Vector2 round(OnClock(360.0f / kAround * static_cast<float>(step % kAround), 1));
        // An exponent below 1 swells the circle towards a rectangle: at 45 degrees both shares
        // rise from 0.71 to 0.83. The sign is put back afterwards, because pow needs a base that
        // is not negative.
        const Vector2 place = glm::sign(round) * glm::pow(glm::abs(round), Vector2(0.55f)) * (kHalf + rim.grow);
        // What stands out towards the driver does so fully at the top but only by 0.3 at the
        // bottom: the lip's 0.046 m shrink to 0.014.
        return Vector3(place, rim.z < 0 ? rim.z * (0.65f + 0.35f * round.y) : rim.z);
    };
    mesh.Grid(kAround, std::size(kRims), point, [](int, int row) { return row < 2 ? kPlastic : kLeather; });
}

}

std::shared_ptr<Mesh> content::cockpit::BuildInstruments(const Scale& engineSpeed, const Scale& roadSpeed) {
    MeshBuilder mesh;
    AddHood(mesh);
    mesh.Add(Dial(engineSpeed, -kDialOffset));
    mesh.Add(Dial(roadSpeed, kDialOffset));

    // The steering column, with a stalk on each side
    const Vector3 hub = TurnAbout(kRight, -kDialPitch) * (kWheelHub - kDials);
    // The hub is given from kDials and turned back by kDialPitch, since this mesh lies in the
    // frame of the leaning dials. The column thus follows when one of those constants changes.
    mesh.Tube(kPlastic, std::array{hub + kForward * 0.03f, hub + Vector3(0, -0.015f, 0.3f)}, 0.036f);
    for (const float side : {-1.0f, 1.0f})
        mesh.Tube(kPlastic, std::array{hub + kForward * 0.09f, hub + Vector3(side * 0.15f, 0.025f, 0.07f)}, 0.007f, 6);
    return Finished(mesh);
}

std::shared_ptr<Mesh> content::cockpit::BuildNeedle() {
    // Before the marks, which lie at -0.002, and behind the front of the cap at -0.008, which
    // hides the needle's root.
    constexpr float kLift = -0.004f;  // m
    MeshBuilder mesh;
    mesh.Quad(kRed, {-0.002f, -0.012f, kLift}, {-0.0007f, 0.051f, kLift}, {0.0007f, 0.051f, kLift}, {0.002f, -0.012f, kLift});
    AddBand(mesh, kPlastic, {0, -0.008f}, {0.007f, -0.007f});
    AddBand(mesh, kMetal, {0.007f, -0.007f}, {0.0085f, -0.003f});
    return Finished(mesh);
}

std::shared_ptr<Mesh> content::cockpit::BuildSteeringWheel() {
    constexpr int kAround = 48, kThick = 8;
    constexpr float kGrip = 0.0145f;  // m
    MeshBuilder mesh;
    const auto onRim = [](int column, int row) {
        const Vector3 section = OnClock(360.0f / kThick * static_cast<float>(row % kThick), kGrip);
        // The shift by half a column centres column 0 on the top, from -3.75 to 3.75 degrees,
        // where it becomes the metal mark. The remainders make the last column and row meet the
        // first ones exactly.
        return OnClock(360.0f / kAround * (static_cast<float>(column % kAround) - 0.5f), kWheelRadius + section.y) + kForward * section.x;
    };
    mesh.Grid(kAround, kThick, onRim, [](int column, int) { return column == 0 ? kMetal : kLeather; });  // a mark at the top

    mesh.Pebble(kLeather, {0, -0.012f, 0.012f}, {0.13f, 0.11f, 0.065f}, 0.65f);
    AddBand(mesh, kMetal, {0.011f, -0.022f}, {0.016f, -0.02f});
    for (const float side : {-1.0f, 1.0f}) {
        // Ends at 0.1725 m from the middle, inside the rim, which begins at 0.1605, so no gap
        // shows.
        mesh.Box(kPlastic, {side * 0.11f, -0.002f, 0.008f}, {0.125f, 0.04f, 0.018f}, 0.006f);
        mesh.Box(kMetal, {side * 0.11f, -0.022f, 0.004f}, {0.12f, 0.008f, 0.014f}, 0.003f);
        mesh.Box(kMetal, {side * 0.017f, -0.115f, 0.008f}, {0.012f, 0.115f, 0.014f}, 0.004f);
    }
    return Finished(mesh);
}

std::shared_ptr<Mesh> content::cockpit::BuildLever() {
    MeshBuilder mesh;
    mesh.Pebble(kLeather, {0, 0.01f, 0}, {0.075f, 0.11f, 0.085f}, 1.3f);  // gaiter
    // Starts at the pivot, inside the gaiter, which hides its lower end when the lever tilts.
    mesh.Tube(kMetal, std::array{Vector3(), kUp * kLeverLength}, 0.007f);
    mesh.Pebble(kPlastic, kUp * kLeverLength, Vector3(0.044f), 0.9f);
    return Finished(mesh);
}
