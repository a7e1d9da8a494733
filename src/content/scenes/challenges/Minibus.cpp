// A small town of four blocks, and a bus line through it.
#include "challenges/minibus_route/MinibusRouteHUD.h"
#include "challenges/minibus_route/MinibusSampleBoarding.h"
#include "content/scenery/Scenery.h"
#include "content/scenery/Town.h"
#include "content/scenes/challenges/ChallengeScene.h"
#include "content/scenes/challenges/Passengers.h"
#include "engine/math/Rotation.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/drivetrain/ZELK_Axle.h"
#include "vehicle/drivetrain/ZELK_Engine.h"

using namespace engine;
using namespace content;
using namespace QuorvanGames::Wendmoor::MinibusRoute;

namespace {

// Lays out the minibus challenge: streets, pavements and houses on a 100 m grid, yellow arrows,
// three stops, and the objects that run the ride. kLine and kStops are the shared plan: MarkLine
// paints from both, and Build starts the bus at the first point of kLine and turns kStops into
// route stops in table order. The helpers share one Course, whose At sets the frame for the
// drawing calls after it, so a helper sets its own frame before it draws. Finish comes after the
// last drawing.
constexpr float kGrid = 100, kHalfStreet = 7, kPavement = 4, kKerb = 0.215f;  // m
constexpr float kLane = 3.7f;                                                 // m from the middle of a street
// Clockwise seen from above: +z, +x, -z, -x. Station in kStops takes its heading from the last
// entry, so the order matters.
constexpr Vector3 kWays[]{kForward, kRight, {0, 0, -1}, {-1, 0, 0}};

// The bus line, in the right lane
constexpr Vector3 kLine[]{
    {kLane, 0, -85}, {kLane, 0, -kLane}, {kGrid + kLane, 0, -kLane}, {kGrid + kLane, 0, kGrid + kLane}, {40, 0, kGrid + kLane}};

// The ground is the middle of the bay on the road, and forward is the way the bus faces when it
// stands there.
struct Stop {
    const char* name;
    Vector3 ground, forward;
    int passengers;
};
// A stop has to lie on a leg of kLine and face along it. Station shares the last point of the
// line, so moving that point moves the stop too.
constexpr Stop kStops[]{
    {"Market", {kLane, 0, -45}, kForward, 3}, {"School", {55, 0, -kLane}, kRight, 2}, {"Station", kLine[4], kWays[3], 4}};

// A pavement with lamps, and houses behind it. The frame is on the kerb.
void AddStreetSide(Course& course, Vector3 kerb, Vector3 inward, float pavement, float houses, int seed) {
    course.At(kerb, inward).Block({0, kKerb / 2, kPavement / 2}, {pavement, kKerb, kPavement}, town::kPaving);
    course.At(kerb + 0.5f * inward, inward);
    // Here x counts from the middle of the pavement: one of 82 m gets lamps at -27, 2 and 31.
    for (float x = 14 - pavement / 2; x < pavement / 2; x += 29) town::AddStreetLamp(course, x);
    town::AddTerrace(course.At(kerb + kPavement * inward, inward), houses, seed);
}

// Rows are laid like the sails of a windmill, so that each corner belongs to one of them.
void AddTown(Course& course) {
    constexpr float kBlock = kGrid - 2 * kHalfStreet, kEdge = kGrid + kHalfStreet;
    int seed = 0;
    for (const Vector3& way : kWays) {
        // The four ways give the block centres (50, 50), (50, -50), (-50, -50) and (-50, 50) in x
        // and z.
        const Vector3 right = Facing(way) * kRight, center = (way + right) * (kGrid / 2);
        // The shift by half a pavement makes a strip cover one corner and stop short of the other.
        // The far strip spans x from -107 to 111, the right-hand one z from -111 to 107, so their
        // common corner is paved once.
        AddStreetSide(course, way * kEdge + right * (kPavement / 2), way, 2 * kEdge + kPavement, 2 * kEdge + 3 * kPavement, ++seed);
        for (const Vector3& inward : kWays)
            AddStreetSide(course, center - inward * (kBlock / 2) + Facing(inward) * kRight * (kPavement / 2), inward, kBlock - kPavement,
                          kBlock - 3 * kPavement - 0.2f, ++seed);
    }
    for (const float street : {-kGrid, 0.0f, kGrid})
        for (const float half : {-kGrid / 2, kGrid / 2})
            for (const bool northward : {false, true}) {
                course.At(northward ? Vector3(street, 0, half) : Vector3(half, 0, street), northward ? kForward : kRight);
                for (float z = -36; z < 36; z += 6) course.Line({0, z}, {0, z + 3});
                // The bound lies above 6 so that rounding in the sums of 1.2 cannot drop the last
                // bar. The bars end 41.5 m from the middle of the piece, 1.5 m short of the next
                // kerb line.
                for (float x = -6; x < 6.5f; x += 1.2f)
                    for (const float z : {-40.0f, 40.0f}) course.Field({0.6f, 3}, Course::kWhite, {x, z});
            }
}

// Yellow arrows along the line, and a board beyond each corner.
void MarkLine(Course& course) {
    for (std::size_t i = 1; i < std::size(kLine); ++i) {
        const Vector3 way = glm::normalize(kLine[i] - kLine[i - 1]);
        for (float along = 9; along < glm::distance(kLine[i], kLine[i - 1]); along += 11) {
            const Vector3 place = kLine[i - 1] + way * along;
            // Keeps the bays free of arrows: near Market at z = -45 the arrow at -43 is dropped,
            // while the one at -54, 9 m away, stays.
            if (std::ranges::none_of(kStops, [&](const Stop& stop) { return glm::distance(stop.ground, place) < 8; }))
                course.At(place, way).Arrow(4, Course::kYellow);
        }
    }
    course.At({9, 0, 9}).Board("Bus >", Course::kYellow, 0.8f);
    course.At({kGrid + 8, 0, -kLane}, kRight).Board("< Bus", Course::kYellow, 0.8f);
    course.At({kGrid + kLane, 0, kGrid + 8}).Board("< Bus", Course::kYellow, 0.8f);
}

MinibusRouteStop& AddStop(SceneObject& route, Course& course, const Stop& plan) {
    auto& stop = route.AddChild(plan.name).Add<MinibusRouteStop>();
    stop.Host().SetPosition(plan.ground + 0.5f * kUp);
    stop.Host().SetRotation(Facing(plan.forward));
    stop.passengers = plan.passengers;

    // Read only after SetRotation, because the sign and the shelter are placed by it. They stand
    // 8.9 and 9.7 m from the middle of the street, on the pavement that begins at 7.
    const Vector3 right = stop.Host().Right();
    constexpr float kGrace = 2;  // m of the box that are not painted, so that who looks parked is
    course.At(plan.ground, plan.forward).Bay({stop.size.x, stop.size.z - kGrace});
    course.At(plan.ground + 5.2f * right + 6.5f * plan.forward + 0.6f * kUp, plan.forward).Board(plan.name, Course::kGreen, 0.5f);
    town::AddShelter(course.At(plan.ground + 6.0f * right - 2.5f * plan.forward, right));
    return stop;
}

// Keys are down or up: with its own engine and brakes, one start and one stop would cost most of the comfort.
void Tame(ZELK_CarController& bus) {
    // The search includes parts that are switched off at this moment. The bus must carry an
    // engine, as the result is used at once.
    bus.Host().FindBelow<ZELK_Engine>(Inactive::Include)->maximumTorqueAsNM = 140;
    bus.Host().Each<ZELK_Axle>([](ZELK_Axle& axle) { axle.maxBrakeTorque = 1300; }, Inactive::Include);
}

// The arrows lead on past a bay, but the HUD still names its stop.
void TellWhoPassedABay(Marshal& marshal, MinibusRouteChallenge& route) {
    marshal.lost = {3,
                    {"Missed a stop: back up with {S}, or press Retry.", "Missed a stop: press LT fully to reverse.",
                     "Missed a stop: back up with the brake, or tap Retry."}};
    marshal.isLost = [line = Ref<MinibusRouteChallenge>(&route)](const ZELK_CarController& bus) {
        constexpr float kPassed = 4, kBeside = 10;  // m
        constexpr float kBacksUp = -2;              // km/h
        const MinibusRouteStop* const stop = line ? line->CurrentStop() : nullptr;
        // Without a current stop nobody is lost, and a driver who already backs up faster than 2
        // km/h is left alone.
        if (!stop || bus.speed < kBacksUp) return false;
        // In the stop's frame z counts along the bay and x across it. Past Market, a bus at z =
        // -40 is 5 m beyond and counts as lost; once it has turned right and is more than 10 m to
        // the side, it no longer does.
        const Vector3 place = stop->Host().PointToLocal(bus.Host().Position());
        return place.z > kPassed && std::abs(place.x) < kBeside;
    };
}

void Build(SceneObject& scene) {
    ChallengeScene stage(scene);
    AddCountry(scene, {250, 250});
    ZELK_CarController& bus = stage.AddPlayer(kMinibus, kLine[0], kForward);
    Tame(bus);
    stage.RaiseCamera(11, 3.5f, 12);

    Course course(scene);
    AddTown(course);
    MarkLine(course);
    auto& route = scene.AddChild("Route").Add<MinibusRouteChallenge>();
    // The stops enter the route in the order of kStops, which must therefore follow the order
    // along the line.
    for (const Stop& plan : kStops) route.stops.emplace_back(&AddStop(route.Host(), course, plan));
    route.SetVehicle(&bus);
    TellWhoPassedABay(stage.marshal, route);
    course.Finish();

    auto& boarding = scene.AddChild("Boarding").Add<MinibusSampleBoarding>();
    boarding.challenge = &route;
    // Both paths must exist in the bus model, since the child found is used without a test.
    boarding.leftDoor = bus.Host().FindChild("Parts/Door_Rear_L")->Get<Joint>();
    boarding.rightDoor = bus.Host().FindChild("Parts/Door_Rear_R")->Get<Joint>();
    boarding.styles = AddPassengerStyles(scene);

    auto& hud = stage.canvas.Add<MinibusRouteHUD>();
    hud.challenge = &route;
    hud.status = &stage.AddLongStatus();
    hud.resultNotification = &stage.banner;
    hud.retryButton = &stage.AddRetry();
}

}

void content::AddMinibusCard() {
    AddCard({.title = "Minibus",
             .scene = "Scenes/Minibus",
             .goal = "Follow the yellow arrows and stop in three green bays. Gentle driving keeps your riders happy.",
             .controls = {.keys = "Tap {W} and {S}. Stop with Space, the handbrake.",
                          .gamepad = "Ease the triggers. Stop with A, the handbrake.",
                          .touch = "Tap the pedals. Stop with P, the handbrake."},
             .view = {.from = {-2, 2.6f, -95}, .at = {4, 2, -80}, .fieldOfView = 42}},
            &Build);
}
