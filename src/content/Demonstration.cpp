/*
 * Runs the program unattended and passes success or failure to Quit. A scene with a self-check
 * runs that; otherwise the routine leaves the menu if it starts there, then drives the road or, in
 * another scene, just waits. The routines share a problem text, which ends the drive as soon as it
 * is filled, and a count of complaints from the log, which lets the run go on but still makes it
 * fail.
 */
#include "content/Demonstration.h"

#include <chrono>
#include <cmath>
#include <cstdio>
#include <string>

#include "challenges/hub/WendmoorDemoHub.h"
#include "content/scenery/RoadLine.h"
#include "content/scenes/FreeDrive.h"
#include "content/scenes/Hub.h"
#include "content/scenes/checks/SelfCheck.h"
#include "content/vehicles/Driver.h"
#include "engine/core/Application.h"
#include "engine/core/Log.h"
#include "engine/core/Scenes.h"
#include "engine/core/Strings.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/ui/Button.h"
#include "engine/ui/Text.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/car/ZELK_CarController.h"

using namespace engine;

namespace {

constexpr double kSeconds = 60, kSecondsElsewhere = 10;  // when nobody says how long

int complaints = 0;

// The comparison counts as 1 for anything but Info, and as 0 for Info.
void CountComplaint(const std::string&, const std::string&, Log::Kind kind) { complaints += kind != Log::Kind::Info; }

// Real time that physics steps take, from before the first hook to after the simulation.
class StepClock : public Component {
public:
    static constexpr int kExecutionOrder = -30000;

    void OnPhysicsStep() override { begin = Clock::now(); }
    // Call it once after each step: begin is renewed only by the next step, so a second call would
    // count the same stretch again.
    void Stop() {
        taken += Clock::now() - begin;
        ++steps;
    }
    double MeanMilliseconds() const { return steps ? std::chrono::duration<double, std::milli>(taken).count() / steps : 0; }

private:
    using Clock = std::chrono::steady_clock;
    Clock::time_point begin;
    Clock::duration taken{};
    int steps = 0;
};

// What there is to tell of a drive. It is asked after each physics step.
class Trip {
public:
    explicit Trip(ZELK_CarController& car) : car(car), along(road.NearestTo(car.Host().Position())) {}

    std::string Advance() {  // what went wrong, empty: nothing
        const Vector3 position = car.Host().Position();
        const float now = road.NearestTo(position), half = road.Length() / 2;
        // The road is a loop, so a step across its start looks like almost a whole lap. On 4000 m,
        // going from 3990 to 10 gives -3980, which is below -2000, so 4000 is added and 20 m
        // remain. Driving backwards over the start gives -20 in the same way.
        const float way = now - along;
        distance += way < -half ? way + road.Length() : way > half ? way - road.Length() : way;
        along = now;
        topSpeed = std::max(topSpeed, car.speed);

        constexpr float kStanding = 3, kBeside = 6.5f;  // km/h, m from the middle
        constexpr double kPatience = 5;                 // s
        // The clock starts when the trip is made, so a car that never sets off also counts as
        // stuck after kPatience.
        if (car.speed > kStanding) lastMoved = Time::Now();
        const std::string where = " at " + ToText(along / 1000, "0.00") + " km.";
        if (Time::Now() - lastMoved > kPatience) return "The car got stuck" + where;
        if (glm::distance(road.At(along).position, position) > kBeside) return "The car left the road" + where;
        return {};
    }

    void PrintLine(int second) const {
        // Gears count from 0 in the car, so its gear 0 is printed as 1.
        std::printf("%4d s %5.0f km/h   gear %d %6.0f rpm   at %.2f km\n", second, car.speed, car.currentGear + 1, car.engineRPM,
                    along / 1000);
    }
    void PrintSummary() const {
        std::printf("\nDrove %.2f km, %.1f laps, up to %.0f km/h.\n", distance / 1000, distance / road.Length(), topSpeed);
    }

private:
    ZELK_CarController& car;
    // Declared before along, because members are initialised in this order and the constructor
    // asks the road for the value of along.
    const content::RoadLine& road = content::FreeDriveRoad();
    float along, distance = 0, topSpeed = 0;  // m, m, km/h
    double lastMoved = Time::Now();
};

Routine DriveRound(double seconds, std::string& problem) {
    ZELK_CarController& car = *ZELK_SceneManager::Instance().activePlayerVehicle;
    content::AddDriver(car);
    auto& clock = World::Create("Step Clock").Add<StepClock>();
    Trip trip(car);
    int second = 0;
    for (const double begin = Time::Now(); Time::Now() - begin < seconds && problem.empty();) {
        co_await NextPhysicsStep();
        // Stopped before anything else, so that judging the trip and printing do not count as part
        // of the step.
        clock.Stop();
        problem = trip.Advance();
        // With second at 0, the first line comes after one full second and is numbered 1. At most
        // one line is printed per physics step.
        if (Time::Now() - begin >= second + 1) trip.PrintLine(++second);
    }
    trip.PrintSummary();
    std::printf("A physics step took %.2f ms.\n", clock.MeanMilliseconds());
}

// By the buttons that a player would press: the first card, and Play.
Routine LeaveMenu(std::string& problem) {
    auto& hub = *World::Find<QuorvanGames::Wendmoor::WendmoorDemoHub>();
    std::printf("The menu offers %zu cards. Playing %s.\n\n", hub.modules.size(), hub.modules.front().Title.c_str());
    hub.moduleButtons.front()->Click();
    hub.playButton->Click();
    while (hub.IsLoading()) co_await NextFrame();
    // Still being at the menu after loading means that no scene was entered, so the menu's own
    // status text becomes the problem.
    if (hub.IsAtMenu()) problem = hub.statusLabel->Value();
}

Routine Run(std::optional<double> seconds) {
    // Lives in this coroutine's frame, which outlasts the routines awaited below, so they can hold
    // it by reference.
    std::string problem;
    if (Scenes::ActivePath() == content::kHub) co_await LeaveMenu(problem);
    co_await NextFrame();  // by then the car is the player's
    const bool onTheRoad = Scenes::ActivePath() == content::kFreeDrive || Scenes::ActivePath() == content::kNightDrive;
    if (onTheRoad) co_await DriveRound(seconds.value_or(kSeconds), problem);
    else co_await Seconds(seconds.value_or(kSecondsElsewhere));

    std::printf(complaints ? "%d warnings and errors.\n" : "No warnings.\n", complaints);
    if (!problem.empty()) std::fprintf(stderr, "%s\n", problem.c_str());
    Application::Quit(complaints || !problem.empty());
}

}

Player::Demonstration content::Demonstrate() {
    // Added now rather than in the function returned below, so complaints logged before that
    // function runs count too.
    Log::written.Add(&CountComplaint);
    return [](std::optional<double> seconds) { return SceneHasSelfCheck() ? RunSelfCheck(seconds) : Run(seconds); };
}
