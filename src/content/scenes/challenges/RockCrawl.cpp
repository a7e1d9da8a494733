// A winding cut through a quarry. A line of low, pale rocks leads from gate to gate; the dark ones beside it are higher than the belly.
#include "content/scenes/challenges/RockCrawl.h"

#include <algorithm>
#include <array>
#include <numbers>

#include "challenges/rock_crawl/RockCrawlHUD.h"
#include "content/scenery/Course.h"
#include "content/scenery/Lettering.h"
#include "content/scenery/Quarry.h"
#include "content/scenery/Scenery.h"
#include "content/scenery/ServiceShed.h"
#include "content/scenery/Tick.h"
#include "content/scenes/challenges/ChallengeScene.h"
#include "content/sound/Signal.h"
#include "engine/math/Rotation.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/drivetrain/ZELK_Limiter.h"

using namespace engine;
using namespace content;
using namespace QuorvanGames::Wendmoor::RockCrawl;

namespace {

// Places along the cut are given by their z, in metres.
constexpr float kStart = -62, kFirstGate = -50, kGateSpacing = 21, kShed = 68, kEnd = 70;
// The number of names sets the number of gates and the place of the last one: -50 + 5 * 21 = 55. A
// name more or less also changes how many stretches ScatterRocks needs heights for.
constexpr const char* kGateNames[]{"Start", "The Wash", "Whaleback", "Rock Garden", "Off Camber", "Finish"};  // after what leads to them
constexpr float kLastGate = kFirstGate + kGateSpacing * (std::size(kGateNames) - 1);
// The flags stand 0.2 m inside the inner faces of the posts, which are 2.9 m from the middle.
constexpr float kHalfLine = 1.9f, kFlags = 2.7f;  // m from the middle
constexpr float kGateWidth = 5.8f;                // m: who keeps between the flags meets no post
constexpr Vector3 kPost{0.4f, 3, 0.4f};           // m
constexpr Color kPale{0.72f, 0.70f, 0.65f, 1}, kDark{0.47f, 0.32f, 0.24f, 1};

// A share of 0 is the gate itself and 1 the next gate: halfway from gate 1 to gate 2 is -50 + 21 *
// 1.5 = -18.5.
float Between(int gate, float share) { return kFirstGate + kGateSpacing * (static_cast<float>(gate) + share); }
// Takes the direction from two points 0.2 m apart in z, so the difference cannot be zero.
Vector3 Along(float z) { return glm::normalize(CrawlLine(z + 0.1f) - CrawlLine(z - 0.1f)); }
// Up crossed with the driving direction points right, so a negative distance lies to the left. It
// is measured square to the curve, not along x.
Vector3 Beside(float z, float right) { return CrawlLine(z) + glm::cross(kUp, Along(z)) * right; }
float Heading(float z) { return glm::degrees(std::atan2(Along(z).x, Along(z).z)); }

// The cut opens into a yard at each end.
std::vector<WallFoot> Outline() {
    constexpr float kHalfCut = 8.5f, kHalfYard = 12, kStep = 2.5f;  // m
    std::vector<WallFoot> outline;
    // The feet run clockwise in one closed loop: up the left side, round the far yard, down the
    // right side and round the near yard. The second member of a foot points out of the cut.
    for (const float way : {1.0f, -1.0f}) {
        for (float along = -kEnd; along < kEnd; along += kStep) {
            // The half width is 8.5 m up to 45 m from the middle and grows to 12 m at 65 m.
            const float half = Mix(kHalfCut, kHalfYard, SmoothStep(Fraction(kEnd - 25, kEnd - 5, std::abs(along))));
            outline.push_back({CrawlLine(way * along) - kRight * way * half, kRight * -way});
        }
        // Stops before 180 degrees because the next side begins on exactly that point; a double
        // point would make a wall of no length.
        for (float degrees = 0; degrees < 180; degrees += 10) {
            const Vector3 outward = TurnAbout(kUp, degrees) * (kRight * -way);
            outline.push_back({CrawlLine(way * kEnd) + outward * kHalfYard, outward});
        }
    }
    return outline;
}

// The OffRoader's belly is 0.35 m high. Gates stand clear, so that one can line up for them.
void ScatterRocks(Rocks& rocks) {
    // One limit for each stretch between gates, below the height of the belly. The loop takes its
    // count of stretches from here, so there must be one entry fewer than gate names.
    constexpr float kHighestOnLine[]{0.22f, 0.20f, 0.29f, 0.20f, 0.27f};  // m, from gate to gate
    constexpr float kCell = 1.45f, kClearOfGates = 0.08f;                 // m; share of the way between two
    // The fixed seed gives the same field on every run. A roll added, removed or moved changes the
    // rocks after it.
    Dice dice(3);
    for (int gate = 0; gate < static_cast<int>(std::size(kHighestOnLine)); ++gate)
        for (float share = kClearOfGates; share < 1 - kClearOfGates; share += kCell / kGateSpacing)
            for (int column = -4; column <= 4; ++column) {
                const float right = kCell * static_cast<float>(column) + dice.Between(-0.45f, 0.45f), width = dice.Between(0.9f, 1.5f);
                const Vector3 ground = Beside(Between(gate, share) + dice.Between(-0.45f, 0.45f), right);
                // A rock counts as on the line if it reaches in by a quarter of its width. At 2.2
                // m, one 1.4 m wide does (1.85) and is kept low, while one 1.0 m wide does not
                // (1.95) and may be higher.
                const bool onLine = std::abs(right) - width / 4 < kHalfLine;
                // On the line a rock gets 65 to 100 percent of the stretch's limit, so 0.143 to
                // 0.22 m on the first. Beside it the height grows from 0.33 m at 2 m to 0.45 m at
                // 5 m.
                const float height =
                    onLine ? kHighestOnLine[gate] * dice.Between(0.65f, 1) : Mix(0.33f, 0.45f, Fraction(2, 5, std::abs(right)));
                const float heading = dice.Between(0, 360);
                // This roll comes last, after place, size and heading are drawn, even for a cell
                // that stays empty. The two shares can thus be changed to thin or fill the field
                // without moving the other rocks.
                if (dice.Between(0, 1) < (onLine ? 0.7f : 0.55f))
                    rocks.Add(ground, {width, height, width * 1.2f}, heading, onLine ? kPale : kDark);
            }
}

// The big shapes lie in the middle of the stretch that leads to the gate named after them, such as
// the whaleback between gates 1 and 2. The two long ones take 19 of the 21 m between gates.
void AddLandmarks(Rocks& rocks, const std::vector<WallFoot>& outline) {
    const float whaleback = Between(1, 0.5f), camber = Between(3, 0.5f), squeeze = Between(4, 0.5f);
    rocks.Add(CrawlLine(whaleback), {11, 1.0f, 19}, Heading(whaleback), kPale);
    // Set 2.9 m to the right, so that the line crosses its left flank and the car leans.
    rocks.Add(Beside(camber, 2.9f), {10, 1.0f, 19}, Heading(camber), kPale);
    for (const float side : {-1.0f, 1.0f}) rocks.Add(Beside(squeeze, side * 4.2f), {3.6f, 2.8f, 4.4f}, Heading(squeeze), kDark);

    // Has its own dice, so the rubble at the walls stays put when ScatterRocks changes. Only sizes
    // above 0.8 are kept, which leaves about half of the feet bare.
    Dice dice(4);
    for (const WallFoot& foot : outline)
        if (const float size = dice.Between(-1, 2.8f); size > 0.8f)
            rocks.Add(foot.place, Vector3(1.2f, 0.65f, 1) * size, dice.Between(0, 360), Mix(kDark, kPale, 0.35f));
}

// A bed of sand under the line, between pennants.
void MarkLine(Course& course) {
    constexpr Color kSand{0.70f, 0.57f, 0.37f, 1};
    constexpr float kLift = 0.004f, kFlag = 1.0f;  // m
    // Beside returns places in the scene, so the frame must go back to the origin before they are
    // drawn as they are.
    course.At({});
    // A strip ends on the two points where the next begins, so the bed follows the curve without
    // gaps. It runs from -68 to 68.
    for (float z = kStart - 6; z < kShed; ++z)
        course.batch.Flat(std::array{Beside(z, -kHalfLine) + kUp * kLift, Beside(z + 1, -kHalfLine) + kUp * kLift,
                                     Beside(z + 1, kHalfLine) + kUp * kLift, Beside(z, kHalfLine) + kUp * kLift},
                          kSand);
    // Four pairs to a stretch, at 1/8, 3/8, 5/8 and 7/8 of the way, so none falls on a gate.
    for (float z = kFirstGate + kGateSpacing / 8; z < kLastGate; z += kGateSpacing / 4)
        for (const float side : {-1.0f, 1.0f}) {
            course.At(Beside(z, side * kFlags), Along(z));
            course.batch.Box({0, kFlag, 0}, {0.04f, 2 * kFlag, 0.04f}, Course::kWhite);
            course.batch.Box({side * 0.22f, 2 * kFlag - 0.16f, 0}, {0.4f, 0.3f, 0.02f}, Course::kOrange);
        }
    for (const float z : {kStart + 7, kLastGate + 5}) course.At(CrawlLine(z), Along(z)).Arrow(3.5f);
    course.At(CrawlLine(kLastGate), Along(kLastGate)).Chequer({kGateWidth, 1});
}

void AddPost(Course& course) {
    constexpr float kBand = 0.5f;  // m
    course.Block(kUp * (kPost.y / 2), kPost, Course::kWhite);
    // Counts down from the top: bands centred at 2.75, 1.75 and 0.75 m, with as much white
    // between. They are 0.03 m thicker than the post, so that the two colours never share a
    // surface.
    for (float y = kPost.y - kBand / 2; y > 0; y -= 2 * kBand)
        course.batch.Box(kUp * y, Vector3(kPost.x, kBand, kPost.z) + 0.03f, Course::kBlue);
}

// An arm of the gate's post, high above who gets off the line
void AddName(Course& course, float side, float gateWidth, std::string_view name) {
    constexpr float kLetters = 0.36f;
    const float width = LetteringWidth(name, kLetters) + 2 * kLetters;
    // The sign begins at the outer face of the post, 3.3 m from the middle, and grows away from
    // the gate, so a long name does not reach over the line.
    course.Sign({side * (gateWidth / 2 + kPost.x + width / 2), kPost.y - kLetters, 0}, name, Course::kBlue, kLetters);
}

// They have no beam: it would come between the camera and the car.
void AddGates(SceneObject& scene, Course& course, RockCrawlChallenge& crawl) {
    for (int i = 0; i < static_cast<int>(std::size(kGateNames)); ++i) {
        const float z = Between(i, 0);
        auto& gate = scene.AddChild(kGateNames[i]).Add<RockCrawlGate>();
        gate.width = kGateWidth;
        gate.Host().SetPosition(CrawlLine(z) + kUp * (gate.height / 2));
        gate.Host().SetRotation(Facing(Along(z)));
        // Gates are added in driving order. The tick below relies on it: gate i lights up once
        // more than i gates are passed, so the first does at a count of 1.
        crawl.gates.push_back(&gate);
        AddName(course.At(CrawlLine(z), Along(z)), i % 2 ? 1.0f : -1.0f, gate.width, kGateNames[i]);
        for (const float side : {-1.0f, 1.0f}) {
            // Half of width and post together puts the middle of a post at 3.1 m, which leaves the
            // full 5.8 m free between the inner faces.
            const Vector3 ground = Beside(z, side * (gate.width + kPost.x) / 2);
            AddPost(course.At(ground, Along(z)));
            AddTick(scene, ground + kUp * kPost.y, Along(z), 0.7f,
                    [crawl = Ref<RockCrawlChallenge>(&crawl), i] { return crawl->GatesPassed() > i; });
        }
        // The frame is set anew because the posts have moved it to the side.
        course.At(CrawlLine(z), Along(z)).Field({gate.width, 0.3f}, Course::kBlue, {}, 2);
    }
}

// So that a key held down does not mean a crash.
void SelectLowRange(ZELK_CarController& car) {
    constexpr float kTopSpeed = 17;  // km/h
    // Fills the limit of every gear with the same speed, so changing up does not get round it. The
    // car must carry a limiter.
    std::ranges::fill(car.Host().FindBelow<ZELK_Limiter>(Inactive::Include)->limitSpeedAtGear, kTopSpeed);
}

// The wall outline is made once, for the walls and for the rubble at their feet. Walls and rocks
// draw into the batch of the course, so they have to be added before Finish. The car starts 12 m
// before the first gate, and its pose there is marked for the retry, which is why MarkPose follows
// AddPlayer.
void Build(SceneObject& scene) {
    constexpr float kHour = 12.9f;  // the sun reaches the bottom of the cut
    ChallengeScene stage(scene, kHour);
    AddCountry(scene, {100, 220}, Ground::Gravel);
    auto& crawl = scene.AddChild("Rock Crawl").Add<RockCrawlChallenge>();

    Course course(scene);
    Rocks rocks(scene, course.batch);
    const std::vector<WallFoot> outline = Outline();
    AddQuarryWalls(scene, course.batch, outline);
    ScatterRocks(rocks);
    AddLandmarks(rocks, outline);
    MarkLine(course);
    AddGates(scene, course, crawl);
    AddServiceShed(scene, course, CrawlLine(kShed), Along(kShed), crawl);
    course.Finish();

    ZELK_CarController& car = stage.AddPlayer(kOffRoader, CrawlLine(kStart), Along(kStart));
    SelectLowRange(car);
    stage.RaiseCamera(8.2f, 4.3f, 18);
    crawl.SetVehicle(&car);
    crawl.retrySpawn = &stage.MarkPose(car.Host());
    stage.marshal.WatchGates([challenge = Ref<const RockCrawlChallenge>(&crawl)](const ZELK_CarController& driver) {
        constexpr float kBeyond = 3;  // m
        // Measured in the frame of the next gate, a car on its way there has a negative z. More
        // than 3 m beyond means it went by without the gate being counted, and the gate's
        // direction is returned. Otherwise, or with no gate left, there is no answer.
        const RockCrawlGate* const gate = challenge ? challenge->NextGate() : nullptr;
        const bool beyond = gate && gate->Host().PointToLocal(driver.Host().Position()).z > kBeyond;
        return beyond ? std::optional(gate->Host().Forward()) : std::nullopt;
    });

    auto& hud = stage.canvas.Add<RockCrawlHUD>();
    hud.challenge = &crawl;
    hud.resultNotification = &stage.banner;
    hud.status = &stage.AddLongStatus();
    hud.retryButton = &stage.AddRetry();
}

}

// Waves that die away towards the yards
Vector3 content::CrawlLine(float z) {
    // The swing is full within 26 m of the middle and gone from 55 m on, so the line is straight
    // in the yards. At z = 15.75, a quarter wave, x is 6. Rocks, walls, flags and gates take their
    // places from here, so a change moves them together.
    constexpr float kSwing = 6, kWave = 63;  // m
    const float fade = SmoothStep(Fraction(55, 26, std::abs(z)));
    return {kSwing * fade * std::sin(2 * std::numbers::pi_v<float> * z / kWave), 0, z};
}

void content::AddRockCrawlCard() {
    constexpr std::string_view kAdvice = "Feather the throttle, and keep to the pale rocks between the flags.";
    AddCard({.title = "Rock Crawl",
             .scene = "Scenes/RockCrawl",
             .goal = "Crawl through six gates to the shed. Of 100 points, reversing costs 5, a knock to the chassis 8, a rollover 30.",
             .controls = {kAdvice, kAdvice, kAdvice},
             .view = {{5.5f, 3.6f, -68.5f}, {0, 1.7f, -55}, 44}},
            &Build);
}
