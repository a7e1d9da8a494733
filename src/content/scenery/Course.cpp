/*
 * Lays paint, blocks, signs and lamps in a frame that At sets, through calls that can be chained.
 * The frame is kept twice, in place and turn and in the batch, and both must agree whenever a
 * public method returns. What is seen goes mostly into the batch and reaches the scene in Finish,
 * while colliders and lights become objects at once and are placed with place + turn * point.
 * Methods that stand the batch elsewhere for a while put it back. Barrier and Fence give up the
 * caller's frame and end at the origin.
 */
#include "content/scenery/Course.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

#include "challenges/demo/ZELK_Prop.h"
#include "content/scenery/Crowd.h"
#include "content/scenery/Lettering.h"
#include "content/settings/Grounds.h"
#include "effects/lights/ZELK_TimeOfDay.h"
#include "engine/core/SceneObject.h"
#include "engine/math/Rotation.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/RigidBody.h"
#include "engine/render/Light.h"
#include "vehicle/base/ZELK_Events.h"

using namespace engine;
using content::Course;

namespace {

// Coats are lifted apart so that they don't flicker through each other: the second lies at 8 mm,
// the third at 12 mm.
constexpr float kCoat = 0.004f;  // m, of paint
constexpr float kProud = 0.03f;  // m by which letters stand off their board, so that they show from afar
constexpr float kBoard = 0.12f;  // m thick

// Dark letters on light boards.
Color InkOn(Color board) { return With(content::Pattern::Sign, board.r + 2 * board.g > 1.9f ? Course::kBlack : Course::kWhite); }

// Leaves 0.7 of a letter's height free at either end. Letters of 0.6 m get a board 1.2 m high and
// 0.84 m wider than the words.
Vector2 SignSize(std::string_view words, float height) { return {content::LetteringWidth(words, height) + 1.4f * height, 2 * height}; }

// Works the light on its object.
class TwilightSwitch : public Component {
public:
    // The event tells of changes, so the present state has to be read from the clock first.
    // Without a clock the light starts switched off.
    void OnStart() override {
        const ZELK_TimeOfDay* const clock = ZELK_TimeOfDay::Instance();
        Switch(clock && clock->IsNight());
        ZELK_Events::OnZELKDayNightChanged.Add(*this, &TwilightSwitch::Switch);
    }

private:
    // Needs a Light on the same object, which NightLight adds before this component.
    void Switch(bool on) { Host().Get<Light>()->SetEnabled(on); }
};

}

// Starts with a frame at the origin, so that place and turn have values before the first shape.
Course::Course(SceneObject& scene) : root(scene.AddChild("Course")), crowds(scene.AddChild("Crowds")) { At({}); }

// Forward may have any length: Barrier hands over whole straights.
Course& Course::At(Vector3 ground, Vector3 forward) {
    place = ground;
    turn = Facing(forward);
    batch.StandAt(place, turn);
    return *this;
}

void Course::Finish() { batch.Finish(root); }

// Paint

void Course::Paint(std::span<const Vector2> clockwise, Color color, int coat) {
    // The second coordinate of a corner becomes z, so clockwise on the plan is clockwise as seen
    // from above.
    std::vector<Vector3> corners;
    for (const Vector2& corner : clockwise) corners.emplace_back(corner.x, kCoat * static_cast<float>(coat), corner.y);
    batch.Flat(corners, color);
}

Course& Course::Field(Vector2 size, Color color, Vector2 center, int coat) {
    const Vector2 low = center - size / 2.0f, high = center + size / 2.0f;
    Paint(std::array{low, Vector2(low.x, high.y), high, Vector2(high.x, low.y)}, color, coat);
    return *this;
}

Course& Course::Line(Vector2 from, Vector2 to, float width, Color color, int coat) {
    const Vector2 along = glm::normalize(to - from) * width / 2.0f, left(-along.y, along.x);
    Paint(std::array{from - along + left, to + along + left, to + along - left, from - along - left}, color, coat);
    return *this;
}

Course& Course::Ring(float radius, float width, Color color, int coat) {
    // A radius of 10 m gives 60 pieces. Below 8 m it stays at 48, and large rings stop at 128.
    const int pieces = std::clamp(RoundToInt(6 * radius), 48, 128);
    const auto way = [pieces](int piece) {
        const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(piece) / static_cast<float>(pieces);
        return Vector2(std::sin(angle), std::cos(angle));
    };
    // Where the width reaches the radius, the inner corners fall together in the middle and the
    // pieces become the triangles of a disc.
    const float inner = std::max(radius - width, 0.0f);
    for (int i = 0; i < pieces; ++i)
        Paint(std::array{way(i) * radius, way(i + 1) * radius, way(i + 1) * inner, way(i) * inner}, color, coat);
    return *this;
}

// Measures are shares of the length: the shaft runs from -0.5 to 0.1 and the head from there to
// 0.5. They meet without overlapping, so both can lie in the same coat.
Course& Course::Arrow(float length, Color color, Vector2 center) {
    const auto at = [&](float across, float along) { return center + Vector2(across, along) * length; };
    Paint(std::array{at(-0.22f, 0.1f), at(0, 0.5f), at(0.22f, 0.1f)}, color, 2);
    return Field(Vector2(0.12f, 0.6f) * length, color, at(0, -0.2f), 2);
}

// Unlike a bay, a lane begins at the frame's origin. Its arrow covers 0.5 to 5.5 m, whatever the
// size of the lane.
Course& Course::Lane(Vector2 size, Color color) {
    for (const float side : {-1.0f, 1.0f}) Line({side * size.x / 2, 0}, {side * size.x / 2, size.y}, 0.3f, color);
    return Arrow(5, color, {0, 3});
}

Course& Course::Bay(Vector2 size, Color color) {
    constexpr float kBorder = 0.2f;  // m
    const Vector2 half = size / 2.0f;
    Field(size, color);
    for (const float side : {-1.0f, 1.0f}) {
        // Border lines are centred on the edge of the field, so half their width lies outside it.
        Line({side * half.x, -half.y}, {side * half.x, half.y}, kBorder);
        Line({-half.x, side * half.y}, {half.x, side * half.y}, kBorder);
        // Three chevrons, each of two strokes that run from the sides forward to the middle. In a
        // bay 3 m wide a stroke starts 0.6 m to the side and gains 0.6 m along.
        for (const float along : {-0.2f * size.y, 0.0f, 0.2f * size.y})
            Line({side * 0.2f * size.x, along - 0.1f * size.x}, {0, along + 0.1f * size.x}, kBorder);
    }
    return *this;
}

Course& Course::HazardEdges(Vector2 size) {
    constexpr float kWidth = 0.5f;  // m
    // Pieces are 1 m long and centred on the frame: for a length of 10 m their middles run from
    // -4.5 to 4.5.
    for (int field = 0; field < static_cast<int>(size.y); ++field)
        for (const float side : {-1.0f, 1.0f})
            Field({kWidth, 1}, field % 2 ? kBlack : kYellow, {side * (size.x - kWidth) / 2, static_cast<float>(field) + (1 - size.y) / 2},
                  2);
    return *this;
}

Course& Course::Chequer(Vector2 size) {
    constexpr float kSquare = 0.5f;  // m, about
    // Rounds to whole squares, then stretches them to fill the size: 8 by 1.3 m become 16 by 3
    // squares of 0.5 by 0.433 m. At least one each way, so that the division holds for tiny sizes.
    const Vector2 count = glm::max(glm::round(size / kSquare), 1.0f), square = size / count;
    for (int row = 0; row < static_cast<int>(count.y); ++row)
        for (int column = 0; column < static_cast<int>(count.x); ++column)
            Field(square, (row + column) % 2 ? kWhite : kBlack, (Vector2(column, row) + 0.5f) * square - size / 2.0f, 3);
    return *this;
}

Course& Course::Words(std::string_view words, float height, Color color, Vector2 center) {
    // The letters look down into the ground with their tops forward, and so can be read from above
    // by who comes along forward.
    Inscribe({center.x, 3 * kCoat, center.y}, Facing(-kUp, kForward), words, height, color);
    return *this;
}

// Place and turn stay as they are while the batch stands at the letters; from them it finds the
// way back, without which later shapes would land on the sign.
void Course::Inscribe(Vector3 center, Quaternion facing, std::string_view words, float height, Color color) {
    batch.StandAt(place + turn * center, turn * facing);
    Letter(batch, words, height, color);
    batch.StandAt(place, turn);
}

// What stands up

Course& Course::Solid(Vector3 center, Vector3 size) {
    auto& box = root.AddChild("Block").Add<BoxCollider>();
    // The batch's frame doesn't reach scene objects, so the same frame is applied by hand.
    box.Host().SetPosition(place + turn * center);
    box.Host().SetRotation(turn);
    box.size = size;
    box.material = HullMaterial();
    return *this;
}

Course& Course::Block(Vector3 center, Vector3 size, Color color) {
    batch.Box(center, size, color);
    return Solid(center, size);
}

Course& Course::Gate(float width, float height, std::string_view words, Color color) {
    constexpr float kPost = 0.4f, kBeam = 1.2f, kBand = 0.5f, kSunk = 1;  // m
    for (const float side : {-1.0f, 1.0f}) {
        // The width is the clear opening: at 8 m the posts stand at 4.2 m to either side.
        const float x = side * (width + kPost) / 2;
        // Sunk by 1 m: for a height of 5 m the post spans -1 to 5.
        Block({x, (height - kSunk) / 2, 0}, {kPost, height + kSunk, kPost}, kWhite);
        for (float y = kBand / 2; y < height - kBand; y += 2 * kBand) batch.Box({x, y, 0}, {kPost + kProud, kBand, kPost + kProud}, color);
    }
    // The beam is just drawn; the solid parts of a gate are its posts.
    batch.Box({0, height + kBeam / 2, 0}, {width + 2 * kPost, kBeam, kPost}, With(Pattern::Sign, color));
    if (words.empty()) return *this;
    // The width at height 1 serves as a scale. Words 12 m wide at that height, over an opening of
    // 8 m, get letters of 7.2 / 12 = 0.6 m; short ones stop at 0.66 m.
    const float letters = std::min(0.55f * kBeam, 0.9f * width / LetteringWidth(words, 1));
    Inscribe({0, height + kBeam / 2, -kPost / 2 - kProud}, {}, words, letters, InkOn(color));
    return *this;
}

Course& Course::Board(std::string_view words, Color color, float height) {
    constexpr float kClear = 1.6f;  // m
    const float width = SignSize(words, height).x;
    // Posts touch the back of the board, go 0.5 m into the ground and end 0.5 m above the board's
    // lower edge.
    for (const float side : {-1.0f, 1.0f}) Block({side * 0.35f * width, kClear / 2, kBoard}, {kBoard, kClear + 1, kBoard}, kSteel);
    return Sign({0, kClear + height, 0}, words, color, height);
}

Course& Course::Grandstand(float width, int rows) {
    constexpr float kTread = 1, kRise = 0.6f, kFirst = 1.6f, kSeat = 0.8f, kHeadroom = 3.4f;  // m
    // The seed comes from the place, so a stand that isn't moved keeps its crowd.
    Crowd crowd(static_cast<unsigned>(RoundToInt(std::abs(place.x + 3 * place.z))) + 1);
    for (int row = 0; row < rows; ++row) {
        const float top = kFirst + kRise * static_cast<float>(row), z = kTread * (static_cast<float>(row) + 0.5f);
        // Steps are solid from the ground up; for six rows their tops go from 1.6 to 4.6 m.
        Block({0, top / 2, z}, {width, top, kTread}, kConcrete);
        // The seat is given as the front edge of the step, which Crowd takes as the origin of a
        // figure.
        for (float x = (kSeat - width) / 2; x < (width - kSeat) / 2; x += kSeat) crowd.Seat({x, top, z - kTread / 2});
    }
    SceneObject& seats = crowds.AddChild("Crowd");
    // Seats were given in the course's frame, so the object that holds them has to carry it.
    seats.SetPosition(place);
    seats.SetRotation(turn);
    crowd.Finish(seats);

    // Corrugated iron on girders, which rise toward the front.
    constexpr float kPitch = 6, kGirders = 6;  // degrees; m apart, at most
    const float depth = kTread * static_cast<float>(rows), roof = kFirst + kRise * static_cast<float>(rows) + kHeadroom;
    // The posts stand at the back, where the tilted roof is lower than at its middle: for six rows
    // 8.6 - 3 * tan 6° = 8.29 m. A width of 20 m makes 4 spans, hence 5 girders.
    const float post = roof - depth / 2 * std::tan(glm::radians(kPitch)), spans = std::ceil(width / kGirders);
    for (const float share : {-0.49f, 0.0f, 0.49f}) batch.Box({share * width, post / 2, depth}, {0.25f, post, 0.25f}, kSteel);
    // From here to the next StandAt, shapes are given from the middle of the tilted roof.
    batch.StandAt(place + turn * Vector3(0, roof, depth / 2), turn * TurnAbout(kRight, kPitch));
    batch.Box({}, {width + 1, 0.1f, depth + 1}, With(Pattern::Planks, {0.8f, 0.82f, 0.84f}));
    batch.Box({0, 0, -depth / 2 - 0.5f}, {width + 1.1f, 0.6f, 0.1f}, kBlue);
    // Spans the same 0.98 of the width as the posts do, so that the outer girders end up above the
    // outer posts.
    for (float span = 0; span <= spans; ++span)
        batch.Box({(span / spans - 0.5f) * 0.98f * width, -0.2f, 0}, {0.16f, 0.3f, depth + 0.8f}, kSteel);
    batch.StandAt(place, turn);
    return *this;
}

Course& Course::Floodlight(float height) {
    Block({0, height / 2 - 1, 0}, {0.35f, height + 2, 0.35f}, kSteel);
    batch.Box({0, height, -0.2f}, {3.2f, 1.7f, 0.25f}, kBlack);
    for (const float x : {-1.0f, 0.0f, 1.0f})
        for (const float y : {-0.4f, 0.4f}) batch.Box({x, height + y, -0.35f}, {0.8f, 0.6f, 0.1f}, With(Pattern::Lamp, kWhite));
    // The light starts in front of the lamps, outside their case. From 14 m it aims at the ground
    // 21 m ahead of the mast and ranges 98 m.
    return NightLight({0, height, -1}, {0, 0, -1.5f * height}, {0.9f, 0.95f, 1, 1}, 7 * height);
}

Course& Course::Banner(Color color, float clear) {
    constexpr float kFolds = 6, kCloth = 3, kDepth = 0.1f;  // m
    const float pole = clear + kCloth + 0.1f;
    const auto hem = [](float fold, float y) {
        // The wave grows from nothing at the pole to 0.1 m at the free edge, 1 m away.
        return Vector3(0.05f + fold / kFolds, y, kDepth * std::sin(1.3f * fold + 0.6f * y) * fold / kFolds);
    };
    for (float fold = 0; fold < kFolds; ++fold) {
        std::array cloth{hem(fold, clear), hem(fold, clear + kCloth), hem(fold + 1, clear + kCloth), hem(fold + 1, clear)};
        batch.Flat(cloth, With(Pattern::Plaster, color));
        // A flat is seen from one side, so the cloth is laid again with its corners reversed.
        std::ranges::reverse(cloth);
        batch.Flat(cloth, With(Pattern::Plaster, color));
    }
    return Block({0, pole / 2, 0}, {0.12f, pole, 0.12f}, kSteel);
}

// What hangs above

Course& Course::Sign(Vector3 center, std::string_view words, Color color, float height) {
    batch.Box(center, {SignSize(words, height), kBoard}, With(Pattern::Sign, color));
    // Steps toward who comes along: half the board, and then the letters' own distance.
    Inscribe(center - kForward * (kBoard / 2 + kProud), {}, words, height, InkOn(color));
    return *this;
}

Course& Course::NightLight(Vector3 from, Vector3 toward, Color color, float range) {
    auto& light = root.AddChild("Night Light").Add<Light>();
    light.Host().SetPosition(place + turn * from);
    light.Host().SetRotation(turn * Facing(toward - from));
    light.kind = Light::Kind::Spot;
    light.detail = Light::Detail::Vertex;  // it gives way to those of vehicles
    light.color = color;
    light.intensity = 0.45f;
    light.range = range;
    light.angle = 150;
    // Comes after the Light, which the switch looks up on this object.
    light.Host().Add<TwilightSwitch>();
    return *this;
}

// In the scene's frame

// Each straight is one collider, so that a car slides along it without catching on a seam.
Course& Course::Barrier(std::span<const Vector3> line, float height) {
    constexpr float kThick = 0.6f, kPiece = 3, kSunk = 0.5f;  // m
    for (std::size_t i = 1; i < line.size(); ++i) {
        const Vector3 way = line[i] - line[i - 1];
        // With the usual 0.9 m the barrier spans -0.5 to 0.9 m. Neighbouring points must differ,
        // since the way between them gives the direction.
        const float length = glm::length(way), y = (height - kSunk) / 2;
        At(line[i - 1], way).Solid({0, y, length / 2}, {kThick, height + kSunk, length});
        // A straight of 10 m gets 3 pieces of 3.33 m, each drawn 0.04 m shorter so that the joints
        // show.
        const int pieces = std::max(RoundToInt(length / kPiece), 1);
        for (int piece = 0; piece < pieces; ++piece) {
            At(line[i - 1] + way * (static_cast<float>(piece) + 0.5f) / static_cast<float>(pieces), way);
            // Counting the straight as well lets each one start with the other colour than the one
            // before.
            batch.Box({0, y, 0}, {kThick, height + kSunk, length / static_cast<float>(pieces) - 0.04f}, (i + piece) % 2 ? kRed : kWhite);
        }
    }
    // The frame was moved for every piece; whoever goes on in a frame of their own has to call At
    // again.
    return At({});
}

Course& Course::Fence(Vector2 size, float height) {
    // Half the barrier's thickness is added, so that its inner face lies on the rectangle: for 70
    // m the line runs at 35.3 m and the face at 35.
    const Vector2 half = size / 2.0f + 0.3f;
    const Vector3 first(-half.x, 0, -half.y);
    return Barrier(std::array{first, Vector3(-half.x, 0, half.y), Vector3(half.x, 0, half.y), Vector3(half.x, 0, -half.y), first}, height);
}

SceneObject& Course::Cone(Vector3 ground) {
    // Pairs of radius and height, from the top down. Neighbouring bands share a pair, so that no
    // gap opens between the colours.
    constexpr Vector2 kTip[]{{0, 0.7f}, {0.035f, 0.7f}, {0.08f, 0.48f}}, kBand[]{{0.08f, 0.48f}, {0.115f, 0.32f}},
        kFoot[]{{0.115f, 0.32f}, {0.18f, 0.04f}};
    // The number counts whatever root already holds, not just cones, so adding things in another
    // order changes the names.
    SceneObject& cone = root.AddChild("Cone " + std::to_string(root.Children().size()));  // a clip of a replay finds it by its name
    // A batch of its own, since the cone moves and can't be merged with what stands still.
    StaticBatch shape;
    shape.StandAt({});
    shape.Round(kTip, 10, kOrange, kOrange);
    shape.Round(kBand, 10, kWhite, kWhite);
    shape.Round(kFoot, 10, kOrange, kOrange);
    shape.Box({0, 0.02f, 0}, {0.44f, 0.04f, 0.44f}, kOrange);
    shape.Finish(cone);
    cone.SetPosition(ground);

    auto& box = cone.Add<BoxCollider>();
    box.size = {0.36f, 0.7f, 0.36f};
    // The cone's origin is at its foot, so the box is raised by half its height.
    box.center = kUp * box.size.y / 2.0f;
    box.material = MaterialOf(Ground::Asphalt);
    cone.Add<RigidBody>().mass = 3;
    cone.Add<ZELK_Prop>().destroyAfterCollision = 0;
    return cone;
}
