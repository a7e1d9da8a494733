// An oval amid grandstands, with two jumps on each straight. Whoever misses one comes round again.
#include <array>

#include "challenges/stunt_arena/StuntArenaHUD.h"
#include "content/scenery/Course.h"
#include "content/scenery/Scenery.h"
#include "content/scenery/Tick.h"
#include "content/scenes/SceneKit.h"
#include "content/scenes/challenges/ChallengeScene.h"
#include "damage/ZELK_Damage.h"
#include "engine/math/Rotation.h"
#include "vehicle/car/ZELK_CarController.h"

using namespace engine;
using namespace content;
using namespace QuorvanGames::Wendmoor::StuntArena;

namespace {

// Builds an oval stadium and four jumps, then hands ramps, car and HUD to the challenge. The table
// kJumps drives the second half: Build sends each entry through AddRamp, AddPad, FillGap and
// AddRunUp, which measure from the floor below the lip along the driving direction. AddRamp comes
// first because AddPad fills in the ramp it returns. The painting goes through one Course, whose
// At sets the frame for the calls after it and which is finished once after the last jump.
constexpr float kRadius = 26, kHalfStraight = 85, kHalfTrack = 11;  // m, of the oval's middle line; it is driven clockwise
constexpr Vector3 kStart{-kRadius, 0, -78};
constexpr float kRampWidth = 5, kLipHeight = 1.2f;  // m
constexpr Vector3 kPad{8, 0.3f, 14};                // m
// With a pad 14 m long this covers 11 to 25 m beyond the lip. The gap has to fit into the 11 m
// before it.
constexpr float kToPad = 18;                        // m from the lip to its centre: 50 to 70 km/h land on it
constexpr float kPadTop = 0.02f;                    // m; a higher edge stops a short jump dead
constexpr float kGapMiddle = 6;                     // m beyond the lip

// A bonus of 0 stands for a plain pad without a target.
struct JumpSpec {
    const char* name;
    Vector3 belowLip, forward;
    Color color;
    enum { Cones, Pool, Hoop, Hoops } gap;
    int bonus = 0;
};
// Listed in driving order: up the left straight, down the right one. The lips on a straight are 72
// m apart: a pad ends 25 m beyond its lip and the next run-up begins 36 m before the next, which
// leaves 11 m between them.
constexpr JumpSpec kJumps[]{
    {"1 Cones", {-kRadius, 0, -32}, kForward, Course::kGreen, JumpSpec::Cones},
    {"2 Pool", {-kRadius, 0, 40}, kForward, Course::kBlue, JumpSpec::Pool},
    {"3 Hoop", {kRadius, 0, 22}, {0, 0, -1}, Course::kOrange, JumpSpec::Hoop},
    {"4 Target", {kRadius, 0, -50}, {0, 0, -1}, Course::kRed, JumpSpec::Hoops, 400},
};
constexpr Color kFestive[]{Course::kRed, Course::kYellow, Course::kBlue, Course::kWhite, Course::kGreen, Course::kOrange};

// The stadium

// 0 to 180 degrees lead round the far bend, 180 to 360 round the near one.
Vector3 Outward(float degrees) { return TurnAbout(kUp, degrees) * -kRight; }
// The flag picks the end of the oval and must suit the angle: true for 0 to 180, false for 180 to
// 360. So 90 is the farthest point of the far bend and 270 that of the near one.
Vector3 OnBend(float degrees, float radius, bool far) {
    return Outward(degrees) * radius + kForward * (far ? kHalfStraight : -kHalfStraight);
}

// Only the bends get points, 19 each with both ends. The straights are the long pieces from the
// end of one bend to the start of the other, and the first point is repeated to close the line.
std::vector<Vector3> Oval(float radius) {
    std::vector<Vector3> line;
    for (const bool far : {true, false})
        for (float degrees = 0; degrees <= 180; degrees += 10) line.push_back(OnBend(far ? degrees : degrees + 180, radius, far));
    line.push_back(line.front());
    return line;
}

void AddTrack(SceneObject& scene, Course& course) {
    constexpr float kInner = kRadius - kHalfTrack, kOuter = kRadius + kHalfTrack;
    course.Barrier(Oval(kOuter + 1), 1.3f);
    for (const float radius : {kInner, kOuter - 1}) {
        const std::vector<Vector3> edge = Oval(radius);
        for (std::size_t i = 1; i < edge.size(); ++i) course.Line({edge[i - 1].x, edge[i - 1].z}, {edge[i].x, edge[i].z}, 0.35f);
    }
    // Starting at 15 in steps of 30 gives six places on a bend and never hits 180, where the two
    // bends would both claim the angle. Outward turned on by 90 degrees is the driving direction.
    for (float degrees = 15; degrees < 360; degrees += 30) {
        course.At(OnBend(degrees, kRadius, degrees < 180), Outward(degrees + 90)).Arrow(6, Course::kYellow);
        course.At(OnBend(degrees, kOuter + 1.6f, degrees < 180), Outward(degrees)).Board(">>>", Course::kYellow, 0.9f);
    }
    course.At(kStart + kForward * 4.0f).Chequer({2 * kHalfTrack - 2, 1.5f});

    // The grass comes out 0.01 m above the floor, and the words on it at 0.02, so that neither
    // surface lies within another.
    SceneKit::AddBlock(scene, {0, -0.09f, 0}, {2 * kInner - 3, 0.2f, 2 * kHalfStraight}, Ground::Grass);
    for (const float side : {-1.0f, 1.0f}) course.At({side * 6, 0.02f, 0}, kRight * -side).Words("Stunt Arena", 7);
}

void AddStands(Course& course) {
    constexpr float kFront = kRadius + kHalfTrack + 4;  // m
    for (const float side : {-1.0f, 1.0f}) {
        for (const float z : {-57.0f, 0.0f, 57.0f}) course.At({side * kFront, 0, z}, kRight * side).Grandstand(52, 8);
        // The lamps stand in the 5 m between two stands, which are 52 m wide and 57 m apart, and
        // just past the outer ones.
        for (const float z : {-86.0f, -28.5f, 28.5f, 86.0f}) course.At({side * (kFront + 2), 0, z}, kRight * side).Floodlight(18);
    }
    for (const bool far : {true, false})
        for (const float part : {30.0f, 60.0f, 90.0f, 120.0f, 150.0f}) {
            const float degrees = far ? part : part + 180;
            course.At(OnBend(degrees, kFront, far), Outward(degrees)).Grandstand(20, 8);
        }
}

// Pennants on a sagging line across the track
void AddBunting(Course& course, Vector3 ground, Vector3 forward) {
    constexpr float kReach = kHalfTrack + 2, kHeight = 9, kSag = 1.6f, kPennant = 0.8f;  // m
    course.At(ground, forward);
    for (const float side : {-1.0f, 1.0f}) course.Block({side * kReach, kHeight / 2, 0}, {0.2f, kHeight, 0.2f}, Course::kWhite);
    // A parabola through both poles: 9 m high at 13 m from the middle, 7.4 m in the middle.
    const auto onLine = [](float x) { return Vector3(x, kHeight - kSag * (1 - x * x / (kReach * kReach)), 0); };
    std::size_t count = 0;
    for (float x = -kReach; x + kPennant <= kReach; x += kPennant) {
        const Vector3 left = onLine(x), right = onLine(x + kPennant), tip = onLine(x + kPennant / 2) - kUp;
        const Color color = kFestive[count++ % std::size(kFestive)];
        // Drawn twice with the corners in opposite order, so that a pennant shows from both sides.
        course.batch.Flat(std::array{left, right, tip}, color);
        course.batch.Flat(std::array{right, left, tip}, color);
    }
}

// The jumps

// A slab that rises to `top`, with painted flanks and a chevron.
Collider& AddSlope(SceneObject& scene, Course& course, Vector3 top, Vector3 uphill, float length, Color color) {
    constexpr float kThick = 1.4f;  // m: down into the floor
    const Quaternion turn = Facing(uphill);
    // The block is placed by its centre, so half the thickness and half the length are taken off
    // in the turned frame. That puts the upper front edge exactly at `top`.
    SceneObject& slab = SceneKit::AddBlock(scene, top + turn * Vector3(0, -kThick / 2, -length / 2), {kRampWidth, kThick, length});
    slab.SetRotation(turn);
    course.At(top - uphill * (length / 2), uphill);
    // The paint stands 2 mm above the surface and 1 cm out at the sides, so that it covers the
    // block instead of flickering with it.
    course.batch.Box({0, 0.002f - kThick / 2, 0}, {kRampWidth + 0.02f, kThick, length + 0.02f}, color);
    for (const float side : {-1.0f, 1.0f}) {
        course.Field({0.25f, length}, Course::kWhite, {side * (kRampWidth - 0.25f) / 2, 0}, 2);
        for (float along = 0.3f - length / 2; along < length / 2 - 0.7f; along += 1.1f)
            course.Line({side * 1.5f, along}, {0, along + 0.6f}, 0.25f);
    }
    return *slab.Get<BoxCollider>();
}

// Its foot is rounded: a car's nose would strike a slope of 15 degrees.
StuntRamp& AddRamp(SceneObject& scene, Course& course, const JumpSpec& jump) {
    // From the lip down to the foot. The pieces drop 0.86, 0.23 and 0.11 m, together the 1.2 m of
    // kLipHeight, so a new slope or length has to keep that sum. They reach about 5.8 m back, just
    // within the 6 m that AddRunUp leaves for them.
    constexpr struct {
        float slope, length;  // degrees, m
    } kFromTheLip[]{{15, 3.33f}, {10, 1.3f}, {5, 1.3f}};
    auto& ramp = scene.AddChild(jump.name).Add<StuntRamp>();
    Vector3 top = jump.belowLip + kUp * kLipHeight;
    for (const auto& piece : kFromTheLip) {
        const Vector3 uphill = Facing(jump.forward) * TurnAbout(kRight, -piece.slope) * kForward;
        Collider& surface = AddSlope(scene, course, top, uphill, piece.length, jump.color);
        // Only the first piece, the one at the lip, becomes the takeoff surface. The ramp's own
        // frame sits there too and points up the slope.
        if (!ramp.takeoffSurface) {
            ramp.takeoffSurface = &surface;
            ramp.Host().SetPosition(top);
            ramp.Host().SetRotation(Facing(uphill));
        }
        // The lower end of this piece is the upper end of the next, so the pieces meet without a
        // step.
        top -= uphill * piece.length;
    }
    return ramp;
}

void AddPad(SceneObject& scene, Course& course, const JumpSpec& jump, StuntRamp& ramp) {
    const Vector3 center = jump.belowLip + jump.forward * kToPad + kUp * kPadTop;
    // The block hangs below its surface, so only 0.02 m of its 0.3 m shows above the floor.
    SceneObject& pad = SceneKit::AddBlock(scene, center - kUp * (kPad.y / 2), kPad);
    pad.SetRotation(Facing(jump.forward));
    ramp.landingPad = pad.Get<BoxCollider>();
    course.At(center, jump.forward).HazardEdges({kPad.x + 1.2f, kPad.z});
    if (jump.bonus == 0) {
        course.Bay({kPad.x, kPad.z}, jump.color);
        return;
    }
    ramp.bonusPoints = jump.bonus;
    ramp.bonusTarget = &ramp.Host().AddChild("Target");
    // Place and rotation are set in the scene, not relative to the parent. The ramp is tilted by
    // 15 degrees, and the target must lie flat on the pad.
    ramp.bonusTarget->SetPosition(center);
    ramp.bonusTarget->SetRotation(pad.Rotation());
    course.Field({kPad.x, kPad.z}, jump.color).Field(ramp.bonusTargetSize, Course::kYellow, {}, 2);
    course.Ring(1.8f, 0.45f, jump.color, 3)
        .Ring(0.8f, 0.8f, jump.color, 3)
        .Words("+" + std::to_string(jump.bonus), 1.8f, Course::kWhite, {0, 5});
}

void AddHoop(Course& course, Vector3 ground, Vector3 forward, Color color) {
    constexpr float kHoopRadius = 4.6f, kMiddle = 3, kPiece = 0.82f;  // m
    // Covers 130 degrees to either side of the top and leaves the bottom open. With the middle at
    // 3 m and a radius of 4.6, the ends come down to about 0.04 m above the floor, 3.5 m to the
    // side, where the black feet stand.
    for (int i = -13; i <= 13; ++i) {
        course.batch.StandAt(ground + kUp * kMiddle, Facing(forward) * TurnAbout(kForward, 10 * static_cast<float>(i)));
        // The pieces are 0.82 m long but only 0.80 m apart, so they overlap a little; the
        // different depths keep their faces from coinciding. For a negative odd i the remainder is
        // -1, which still counts as true.
        course.batch.Box({0, kHoopRadius, 0}, {kPiece, 0.4f, i % 2 ? 0.4f : 0.44f}, i % 2 ? Course::kWhite : color);
    }
    // The hoop's pieces moved the batch about, so the feet need the frame on the ground again.
    course.At(ground, forward);
    for (const float side : {-1.0f, 1.0f}) course.Block({side * 3.9f, 0.3f, 0}, {1.2f, 0.6f, 0.9f}, Course::kBlack);
}

// Nothing in a gap stops a car that falls short.
void FillGap(SceneObject& scene, Course& course, const JumpSpec& jump) {
    // Turns a place in the gap into one in the scene, counted from 6 m beyond the lip. For the
    // first jump, 3 across and 2 along is (-23, 0, -24).
    const auto at = [&](float across, float along) {
        return jump.belowLip + Facing(jump.forward) * Vector3(across, 0, kGapMiddle + along);
    };
    switch (jump.gap) {
        case JumpSpec::Cones:
            for (const float along : {-2.0f, 0.0f, 2.0f})
                for (const float across : {-3.0f, -1.0f, 1.0f, 3.0f}) course.Cone(at(across, along));
            break;
        case JumpSpec::Pool:
            // The pool reaches from 2 to 10 m beyond the lip and ends 1 m before the pad. Its
            // surface is only 0.01 m above the floor, so it has no edge to hit.
            SceneKit::AddBlock(scene, at(0, 0) - kUp * 0.09f, {12, 0.2f, 8}, Ground::Wet);
            course.At(at(0, 0) + kUp * 0.01f, jump.forward).Field({12, 8}, {0.25f, 0.62f, 0.80f, 1}).HazardEdges({13, 8});
            break;
        case JumpSpec::Hoop: AddHoop(course, at(0, 0), jump.forward, jump.color); break;
        case JumpSpec::Hoops:
            for (const float along : {-3.0f, 0.0f, 3.0f}) AddHoop(course, at(0, along), jump.forward, jump.color);
    }
}

void AddRunUp(Course& course, const JumpSpec& jump) {
    // The run-up covers 36 to 6 m before the lip; the last 6 m belong to the ramp.
    constexpr float kLength = 30, kFoot = 6;  // m
    course.At(jump.belowLip - jump.forward * (kFoot + kLength / 2), jump.forward);
    for (const float side : {-1.0f, 1.0f}) course.Field({0.35f, kLength}, jump.color, {side * (kRampWidth - 0.35f) / 2, 0});
    course.Words("60", 2.6f, Course::kWhite, {0, -10}).Arrow(6);
    AddBunting(course, jump.belowLip + jump.forward * kToPad, jump.forward);
    // AddBunting has moved the frame to the pad, so the gate sets its own at the foot of the ramp.
    course.At(jump.belowLip - jump.forward * kFoot, jump.forward).Gate(11, 5.5f, jump.name, jump.color);
}

void Build(SceneObject& scene) {
    constexpr float kHour = 14.2f;
    ChallengeScene stage(scene, kHour);
    AddCountry(scene, {110, 280});
    auto& arena = scene.AddChild("Stunt Arena").Add<StuntArenaChallenge>();

    Course course(scene);
    AddTrack(scene, course);
    AddStands(course);
    for (const JumpSpec& jump : kJumps) {
        StuntRamp& ramp = AddRamp(scene, course, jump);
        AddPad(scene, course, jump, ramp);
        FillGap(scene, course, jump);
        AddRunUp(course, jump);
        // The tick belongs above the gate of AddRunUp, which is 5.5 m high and stands 6 m before
        // the lip. The two distances have to change together.
        AddTick(scene, jump.belowLip - jump.forward * 6.0f + kUp * 6.7f, jump.forward, 2.2f,
                [arena = Ref<StuntArenaChallenge>(&arena), ramp = Ref<StuntRamp>(&ramp)] { return arena->HasScored(*ramp); });
        arena.ramps.push_back(&ramp);
    }
    course.Finish();

    // The start is 46 m before the first lip, which leaves 40 m to gain speed before the ramp
    // begins.
    ZELK_CarController& car = stage.AddPlayer(kCoupe, kStart, kForward);
    car.Host().FindBelow<ZELK_Damage>(Inactive::Include)->wheelDamageMultiplier /= 2;  // short jumps land on the wheels again and again
    stage.RaiseCamera(7, 2.7f, 11);
    arena.SetVehicle(&car);
    // Marked straight after the car is placed, so that a retry begins at the start.
    arena.retryPose = &stage.MarkPose(car.Host());

    auto& hud = stage.canvas.Add<StuntArenaHUD>();
    hud.challenge = &arena;
    hud.resultNotification = &stage.banner;
    hud.status = &stage.AddLongStatus();
    hud.retry = &stage.AddRetry();
}

}

// The text names four ramps and a target on the last pad, so it has to follow any change to
// kJumps.
void content::AddStuntArenaCard() {
    constexpr std::string_view kAdvice = "Take each ramp straight, at about 60 km/h.";
    AddCard({.title = "Stunt Arena",
             .scene = "Scenes/StuntArena",
             .goal = "Jump all four ramps and land on their pads. Air time, a true landing and the last pad's target earn points.",
             .controls = {kAdvice, kAdvice, kAdvice},
             .view = {{kRadius - 5, 3.2f, -30}, {kRadius, 3, -50}, 42}},
            &Build);
}
