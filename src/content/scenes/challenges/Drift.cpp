// A walled square of asphalt in the evening, with a figure of eight painted about two islands.
#include <random>

#include "challenges/drift/DriftHUD.h"
#include "content/scenery/Course.h"
#include "content/scenery/Scenery.h"
#include "content/scenes/SceneKit.h"
#include "content/scenes/challenges/ChallengeScene.h"
#include "engine/math/Rotation.h"
#include "engine/ui/FadeGroup.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/control/ZELK_Stability.h"

using namespace engine;
using namespace content;
using namespace QuorvanGames::Wendmoor::Drift;

namespace {

constexpr Vector2 kSquare{220, 140};        // m
// The driving line has a radius of 30 m and the lane reaches from 21 to 39 m about each island.
// The centres lie at x = -30 and 30, which is what makes the lines touch.
constexpr float kLoop = 30, kHalfLane = 9;  // m; the two loops touch at the origin
constexpr Vector3 kStart{0, 0, -48};

// The preset would hold every slide at 25 degrees, however it is driven. The limit is wider here, but not for a slow car:
// at full throttle it would turn on the spot for good.
class WideSlides : public Component {
public:
    // Sets the slide limit anew on each physics step, as it depends on the speed: 10 degrees at 20
    // km/h, 50 at 40, and at 30 km/h, halfway, 30 degrees.
    void OnPhysicsStep() override {
        constexpr float kNarrow = 10, kWide = 50, kSlow = 20, kFast = 40;  // degrees, at km/h
        ZELK_CarController& car = *Host().Get<ZELK_CarController>();
        if (ZELK_Stability* aids = car.Stability()) aids->maxDriftAngle = Mix(kNarrow, kWide, Fraction(kSlow, kFast, car.absoluteSpeed()));
    }
};

// Both loops lead forward where they touch.
void AddLoop(Course& course, float side, Color color) {
    constexpr float kIsland = 12, kKerb = 1.2f;  // m
    const Vector3 center = kRight * side * kLoop;
    course.At(center).Ring(kIsland, kIsland, color, 1).Ring(kIsland, kKerb).Ring(kIsland / 2, 0.4f);
    course.Ring(kLoop - kHalfLane, 0.6f, color);
    for (float degrees = 0; degrees < 360; degrees += 7.5f) {
        // At 0 degrees out points from the island's centre to the origin, and onward is forward
        // for either side, because side is multiplied in twice. So the same code draws both loops,
        // one the mirror image of the other.
        const Vector3 out = TurnAbout(kUp, side * degrees) * kRight * -side, onward = glm::cross(kUp, out) * side;
        // Within 45 degrees of the touching point the outer edge is left out, for it would run
        // into the other loop's lane: at 30 degrees a dash would be 32.7 m from the other centre.
        if (degrees > 45 && degrees < 315) course.At(center + out * (kLoop + kHalfLane), onward).Field({0.9f, 3.2f}, color);
        // Doubled, the steps of 7.5 degrees are whole numbers that % can test. A remainder by 30
        // picks each 15 degrees, one by 60 each 30.
        if (RoundToInt(2 * degrees) % 30 == 0)
            course.At(center + out * (kIsland - kKerb / 2), onward).Field({kKerb, 1.5f}, Course::kRed, {}, 3);
        if (RoundToInt(2 * degrees) % 60 != 0) continue;
        course.Cone(center + out * (kIsland + 1));
        // None at 0 degrees, where the arrows of both loops would lie on each other at the origin.
        if (degrees > 0) course.At(center + out * kLoop, onward).Arrow(5);
    }
}

// What earlier runs have left: the rear wheels of cars that slid round one of the loops.
void AddTyreMarks(Course& course) {
    constexpr Color kRubber{0.21f, 0.195f, 0.18f, 1};
    constexpr int kSlides = 44, kCoat = 4;
    constexpr float kStep = 4, kWidth = 0.22f, kTrack = 1.5f;  // degrees, m
    // The fixed seed gives the same marks each time the scene is built. The draws are taken in
    // order, so one more or one fewer changes the marks after it.
    std::minstd_rand chance(7);
    const auto between = [&](float low, float high) { return Mix(low, high, static_cast<float>(chance() % 1000) / 1000); };
    // AddLoop has left the course's origin elsewhere; the lines below count from the middle of the
    // square.
    course.At({});
    for (int slide = 0; slide < kSlides; ++slide) {
        const Vector2 center(slide % 2 ? kLoop : -kLoop, between(-4, 4));
        const float radius = between(16, kLoop + 5), from = between(0, 360), to = from + between(25, 110), drift = between(-0.05f, 0.05f);
        for (const float wheel : {0.0f, kTrack}) {
            const auto at = [&](float degrees) {
                const float angle = glm::radians(degrees);
                // Degrees count from the z axis towards x. With drift the radius changes by up to
                // 0.05 m a degree, so over 110 degrees the car has slid up to 5.5 m in or out.
                return center + Vector2(std::sin(angle), std::cos(angle)) * (radius + wheel + drift * (degrees - from));
            };
            for (float degrees = from; degrees < to; degrees += kStep)
                course.Line(at(degrees), at(degrees + kStep), kWidth, kRubber, kCoat);
        }
    }
}

void AddSurroundings(Course& course) {
    const Vector2 half = kSquare / 2.0f;
    course.Fence(kSquare, 1.3f);
    for (const float side : {-1.0f, 1.0f}) {
        for (const float x : {-66.0f, -22.0f, 22.0f, 66.0f}) course.At({x, 0, side * (half.y + 3)}, kForward * side).Grandstand(38, 8);
        // Floodlights stand in the gaps: the stands at 22 and 66 are 38 m wide, so one ends at 41
        // and the next begins at 47, with a light at 44.
        for (const float x : {-88.0f, -44.0f, 0.0f, 44.0f, 88.0f}) course.At({x, 0, side * (half.y + 5)}, kForward * side).Floodlight(20);
        course.At({side * (half.x + 3), 0, 0}, kRight * side).Board("Drift Square", Course::kOrange, 2.4f);
        course.At({side * 90, 0, 0}, kRight * side).Words("Drift", 12);
    }
    course.At(kStart).Bay({4, 7}, Course::kOrange).At(kStart + kForward * 6.0f).Chequer({8, 1}).At(kStart + kForward * 16.0f).Arrow(5);
}

void AddHud(ChallengeScene& stage, DriftChallenge& challenge) {
    auto& hud = stage.canvas.Add<DriftHUD>();
    hud.challenge = &challenge;
    hud.resultNotification = &stage.banner;
    hud.readout = &kit::Label(stage.plate, "", kit::kHeading, "Readout");
    hud.bestReadout = &kit::Label(stage.plate, "", kit::kCaption, "Best");
    hud.guidance = &kit::Label(stage.plate, "", kit::kBody, "Guidance");
    hud.retrySpawn = &stage.MarkPose(challenge.Vehicle()->Host());

    // The result covers the plate.
    const Element& plate = Element::On(stage.plate);
    SceneObject& panel = kit::Card(stage.screen, "Drift Result", kit::kUpperLeft, plate.sizeDelta.x, glm::abs(plate.position));
    hud.resultGroup = &panel.Add<FadeGroup>();
    hud.resultTitle = &kit::Label(panel, "", kit::kHeading.Centred(), "Title");
    hud.resultScore = &kit::Label(panel, "0", kit::kFigure.Centred(), "Score");
    hud.resultBest = &kit::Readout(panel, "Personal best", "");

    Button& run = stage.AddRetry("Start Run");
    run.clicked.Wire(hud, &DriftHUD::Retry);
    // Finds the label by its words, so they must be the same as those given to AddRetry, or
    // runButtonLabel is not set.
    run.Host().Each<Text>([&](Text& label) {
        if (label.Value() == "Start Run") hud.runButtonLabel = &label;
    });
}

// The square invites to slide at once, but points only count in a run.
void TellWhoOnlyPractises(Marshal& marshal, DriftChallenge& challenge) {
    marshal.lost = {5, {"Press Backspace to start a run.", "Press Select to start a run.", "Tap Start Run, or Retry."}};
    // The marshal keeps this function beyond the call, so it holds a Ref and tests it first. Being
    // lost makes the time count even while the car moves freely about the square.
    marshal.isLost = [drift = Ref<DriftChallenge>(&challenge)](const ZELK_CarController&) {
        return drift && !drift->IsRunning() && !drift->Finished();
    };
}

void Build(SceneObject& scene) {
    constexpr float kHour = 16.6f;
    ChallengeScene stage(scene, kHour);
    AddCountry(scene, kSquare + 30.0f);
    Course course(scene);
    AddLoop(course, -1, Course::kBlue);
    AddLoop(course, 1, Course::kOrange);
    AddTyreMarks(course);
    AddSurroundings(course);
    course.Finish();

    ZELK_CarController& car = stage.AddPlayer(kCoupe, kStart, kForward, "Drift");
    car.Host().Add<WideSlides>();
    stage.RaiseCamera(7.5f, 3, 12);

    auto& challenge = scene.AddChild("Drift Challenge").Add<DriftChallenge>();
    challenge.settings = std::make_shared<DriftSettings>(DriftSettings{.name = "Drift Pilot Settings", .personalBestId = "DriftSquare"});
    // Comes before AddHud, which marks the retry pose from the challenge's vehicle.
    challenge.SetVehicle(&car);
    AddHud(stage, challenge);
    TellWhoOnlyPractises(stage.marshal, challenge);
}

}

void content::AddDriftCard() {
    AddCard({.title = "Drift",
             .scene = "Scenes/Drift",
             .goal = "Slide about the two islands for a minute. A wide angle scores more, and an unbroken drift up to double.",
             .controls = {"Backspace starts the run. Steer and tap Space to slide.", "Select starts the run. Steer and tap the handbrake.",
                          "Tap Start Run. Steer and tap the handbrake to slide."},
             .view = {{1.5f, 1.2f, 6.5f}, {1.5f, 0.5f, 0}, 40}},
            &Build);
}
