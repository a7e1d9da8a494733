/*
 * Builds a drive-through bay: a painted floor, a canopy on four posts with a sign at both ends,
 * and a trigger zone that carries the repair component. What is seen is gathered in a StaticBatch,
 * while the colliders are attached to the bay's object. Both use the bay's own axes, with the
 * middle of the floor as origin and +z as the way through, so the batch must be given the same
 * place and turn as the object.
 */
#include "content/scenes/RepairBay.h"

#include <array>
#include <string_view>

#include "challenges/demo/ZELK_RepairStation.h"
#include "content/scenery/StaticBatch.h"
#include "content/settings/Grounds.h"
#include "content/settings/Layers.h"
#include "engine/core/SceneObject.h"
#include "engine/math/Rotation.h"
#include "engine/physics/BoxCollider.h"

using namespace engine;

namespace {

using content::StaticBatch;

constexpr Vector3 kRoom{7, 4.6f, 11};  // m under the canopy
constexpr float kFascia = 1.2f;        // m high
constexpr Color kGreen{0.10f, 0.48f, 0.27f, 1}, kWhite{0.92f, 0.92f, 0.90f, 1}, kYellow{0.92f, 0.72f, 0.10f, 1},
    kBlack{0.08f, 0.08f, 0.09f, 1};

// clang-format off
constexpr std::string_view kSign[]{"###  #### ###   ##  ### ### ",
                                   "#  # #    #  # #  #  #  #  #",
                                   "###  ###  ###  ####  #  ### ",
                                   "# #  #    #    #  #  #  # # ",
                                   "#  # #### #    #  # ### #  #"};
// clang-format on

// A rectangle of paint, from its least to its greatest x and z. Later coats lie higher.
void Paint(StaticBatch& batch, Vector2 low, Vector2 high, int coat, Color color) {
    // Each coat lies 3 mm above the last, so the white cross at 6 mm does not flicker against the
    // green at 3 mm. Areas of the same coat should not overlap unless their colour is the same.
    constexpr float kCoat = 0.003f;  // m
    const float y = kCoat * static_cast<float>(coat);
    batch.Flat(std::array{Vector3(low.x, y, low.y), Vector3(low.x, y, high.y), Vector3(high.x, y, high.y), Vector3(high.x, y, low.y)},
               color);
}

void PaintFloor(StaticBatch& batch) {
    constexpr float kBorder = 0.5f, kCross = 1.6f, kArm = 0.5f;  // m
    const Vector2 half{kRoom.x / 2, kRoom.z / 2};
    // Green fills x from -3 to 3, which leaves half a metre on each side for the striped border.
    Paint(batch, {kBorder - half.x, -half.y}, {half.x - kBorder, half.y}, 1, kGreen);
    Paint(batch, {-kCross, -kArm}, {kCross, kArm}, 2, kWhite);
    Paint(batch, {-kArm, -kCross}, {kArm, kCross}, 2, kWhite);
    // One field per metre, yellow first and then black, from z -5.5 to 5.5. The length of the room
    // has to be a whole number, or the cast would leave the last piece bare.
    for (int field = 0; field < static_cast<int>(kRoom.z); ++field) {
        const float z = static_cast<float>(field) - half.y;
        for (const float x : {-half.x, half.x - kBorder}) Paint(batch, {x, z}, {x + kBorder, z + 1}, 1, field % 2 ? kBlack : kYellow);
    }
}

// On the end of the canopy that faces -z, the other way round on the other.
void WriteSign(StaticBatch& batch, float end) {
    constexpr float kDot = 0.16f;  // m
    // The middle of the pattern, counted in dots: 28 columns and 5 rows give (13.5, 2). The width
    // is read from the first row, so the rows must be equally long for the sign to sit centred.
    const Vector2 middle = Vector2(kSign[0].size() - 1, std::size(kSign) - 1) / 2.0f;
    for (std::size_t row = 0; row < std::size(kSign); ++row)
        for (std::size_t column = 0; column < kSign[row].size(); ++column) {
            if (kSign[row][column] == ' ') continue;
            const Vector2 dot = (Vector2(column, row) - middle) * kDot;
            // The first column lies at x = -2.16 m on the -z end and at +2.16 m on the other, so
            // the text reads from left to right for both viewers. Rows run downward, hence the
            // minus before dot.y.
            batch.Box({-end * dot.x, kRoom.y + kFascia / 2 - dot.y, end * kRoom.z / 2}, {kDot, kDot, 0.08f}, kWhite);
        }
}

void AddCanopy(SceneObject& bay, StaticBatch& batch) {
    constexpr float kPost = 0.3f, kInset = 1.5f;  // m
    // Draws a box and adds a collider of the same measures, so that what is seen is also what is
    // hit.
    const auto addSolid = [&](Vector3 center, Vector3 size, Color color) {
        batch.Box(center, size, color);
        auto& solid = bay.Add<BoxCollider>();
        solid.center = center;
        solid.size = size;
        solid.material = content::HullMaterial();
    };
    // Wider than the room by a post on each side: 7.6 m, which ends flush with the outer faces of
    // the posts. They stand outside the 7 m, so the full width stays free to drive through.
    addSolid(kUp * (kRoom.y + kFascia / 2), {kRoom.x + 2 * kPost, kFascia, kRoom.z}, kGreen);
    for (const float end : {-1.0f, 1.0f}) {
        WriteSign(batch, end);
        for (const float side : {-1.0f, 1.0f})
            addSolid({side * (kRoom.x + kPost) / 2, kRoom.y / 2, end * (kRoom.z / 2 - kInset)}, {kPost, kRoom.y, kPost}, kWhite);
    }
}

}

SceneObject& content::AddRepairBay(SceneObject& scene, Vector3 ground, Vector3 forward) {
    SceneObject& bay = scene.AddChild("Repair Bay");
    bay.SetPosition(ground);
    bay.SetRotation(Facing(forward));

    StaticBatch batch;
    // Needs the position and rotation set above. The finished batch goes into the scene and not
    // under the bay, so moving the bay later would take along only its colliders and the zone.
    batch.StandAt(ground, bay.Rotation());
    PaintFloor(batch);
    AddCanopy(bay, batch);
    batch.Finish(scene);

    // Smaller than the floor, so that the panels spring back when the car is in the bay, not when its nose is.
    SceneObject& zone = bay.AddChild("Repair Station");
    zone.layer = kIgnoreRaycastLayer;
    auto& trigger = zone.Add<BoxCollider>();
    trigger.trigger = true;
    // 5 m wide, 3 m high and 5.5 m long on a floor of 7 by 11 m. Raised by half its height, it
    // starts at the ground.
    trigger.size = {kRoom.x - 2, 3, kRoom.z / 2};
    trigger.center = kUp * trigger.size.y / 2.0f;
    zone.Add<ZELK_RepairStation>();
    return bay;
}
