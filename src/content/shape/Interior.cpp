#include "content/shape/Interior.h"

#include <cmath>
#include <numbers>

#include "content/shape/BodySpec.h"
#include "content/shape/MeshBuilder.h"
#include "engine/math/Rotation.h"

using engine::Mix;
using engine::Vector3;

namespace {

using namespace content;

constexpr float kSeat = 0.36f;  // m from the middle

// A soft board that bows toward the windscreen, with a lighter band facing the seats.
void AddDashboard(MeshBuilder& mesh, float front, float top, float halfWidth) {
    struct Point {
        float back, down;  // m from the foot of the windscreen
        BodyPart part;     // from here to the next
    };
    static constexpr Point kLine[]{
        {0.62f, 0.5f, kInterior},   {0.53f, 0.24f, kInterior}, {0.51f, 0.17f, kLining}, {0.5f, 0.09f, kChrome}, {0.498f, 0.082f, kInterior},
        {0.49f, 0.035f, kInterior}, {0.46f, 0.01f, kInterior}, {0.41f, 0, kInterior},   {0.2f, 0, kInterior},   {-0.05f, 0.04f, kInterior}};
    constexpr int kAcross = 12;
    mesh.Grid(
        kAcross, static_cast<int>(std::size(kLine)) - 1,
        [&](int column, int row) {
            const float across = 2 * static_cast<float>(column) / kAcross - 1;
            return Vector3(halfWidth * across, top - kLine[row].down - 0.02f * across * across,
                           front - kLine[row].back - 0.05f * across * across);
        },
        [](int, int row) { return kLine[row].part; });

    // A hood over a dark pane with two round frames before the driver, and a pane in the middle.
    mesh.Pebble(kInterior, {-kSeat, top - 0.015f, front - 0.42f}, {0.4f, 0.1f, 0.2f}, 0.6f);
    mesh.Box(kTrim, {-kSeat, top - 0.055f, front - 0.515f}, {0.3f, 0.09f, 0.01f}, 0.004f);
    for (const float x : {-0.07f, 0.07f}) {
        constexpr int kSteps = 24;
        mesh.Grid(
            kSteps, 1,
            [&](int column, int row) {
                const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(column % kSteps) / kSteps,
                            radius = row ? 0.039f : 0.036f;
                return Vector3(x - kSeat + radius * std::sin(angle), top - 0.055f + radius * std::cos(angle), front - 0.522f);
            },
            [](int, int) { return kChrome; });
    }
    mesh.Box(kTrim, {0.02f, top - 0.035f, front - 0.505f}, {0.22f, 0.12f, 0.015f}, 0.005f);
    for (const float x : {-0.2f, 0.22f}) mesh.Pebble(kTrim, {x, top - 0.06f, front - 0.5f}, {0.08f, 0.07f, 0.04f}, 0.8f);  // air
}

void AddSeat(MeshBuilder& mesh, Vector3 place, bool headrest) {
    MeshBuilder seat;
    seat.Pebble(kLining, {0, 0, 0}, {0.5f, 0.2f, 0.56f}, 0.45f);
    seat.Pebble(kLining, {0, 0.34f, -0.3f}, {0.48f, 0.68f, 0.17f}, 0.45f);
    if (headrest) seat.Pebble(kLining, {0, 0.74f, -0.32f}, {0.25f, 0.17f, 0.1f}, 0.5f);
    seat.Move({}, place);
    mesh.Add(seat);
}

}

void content::AddInterior(MeshBuilder& mesh, const BodySpec& spec, float originHeight) {
    const auto& cabin = spec.cabin;
    const float waist = spec.shoulder.At((cabin.front + cabin.rear) / 2) - originHeight;
    const Vector3 middle(0, waist - 0.3f, (cabin.front + cabin.rear + 0.1f) / 2),
        size(2 * spec.halfWidth - 0.26f, 0.54f, cabin.front - cabin.rear - 0.2f);

    MeshBuilder room;
    room.Box(kLining, middle, size);
    room.Flip();
    mesh.Add(room);

    const Vector3 low = middle - size / 2.0f + engine::kUp * 0.01f, high = low + size;
    mesh.Quad(kInterior, low, {low.x, low.y, high.z}, {high.x, low.y, high.z}, {high.x, low.y, low.z});  // carpet
    for (const float side : {-1.0f, 1.0f})
        for (const float z : cabin.seatRows)
            mesh.Pebble(kInterior, {side * (size.x / 2 - 0.02f), waist - 0.2f, z + 0.2f}, {0.12f, 0.07f, 0.6f}, 0.4f);  // armrests

    AddDashboard(mesh, cabin.front, spec.shoulder.At(cabin.front) - originHeight + 0.03f, 0.95f * cabin.halfWidth);
    for (const float z : cabin.seatRows)
        for (const float x : {-kSeat, kSeat}) AddSeat(mesh, {x, waist - 0.42f, z}, z - 0.35f > cabin.roofRear);

    // The mirror hangs from the upper edge of the windscreen and looks at the driver.
    MeshBuilder mirror;
    mirror.Pebble(kInterior, {}, {0.18f, 0.058f, 0.035f}, 0.4f);
    mirror.Box(kChrome, {0, 0, -0.017f}, {0.155f, 0.04f, 0.006f});
    mirror.Move(engine::TurnAbout(engine::kUp, 18),
                {0, cabin.height - cabin.crown - 0.15f - originHeight, Mix(cabin.front, cabin.roofFront, 0.66f) - 0.05f});
    mesh.Add(mirror);
}
