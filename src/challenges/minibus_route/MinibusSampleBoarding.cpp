/*
 * Shows passengers getting on and off, and makes the route wait for them. The challenge's dwell
 * clock drives a timetable: doors open, riders from the previous stop get out, the waiting group
 * gets in, doors shut. Each late frame derives door targets and passenger poses from that clock
 * and the number of stops served. In return the challenge asks, through two callbacks, how long
 * the dwell must be and whether everybody is seated behind latched doors.
 */
#include "challenges/minibus_route/MinibusSampleBoarding.h"

#include <utility>

#include "challenges/SetUpWarning.h"
#include "damage/ZELK_DetachablePart.h"
#include "engine/core/Strings.h"
#include "engine/math/Rotation.h"
#include "engine/physics/RigidBody.h"
#include "vehicle/ZELK.h"
#include "vehicle/car/ZELK_CarController.h"

using namespace engine;

namespace QuorvanGames::Wendmoor::MinibusRoute {

namespace {

constexpr float kTravelTime = Passenger::WalkTime + Passenger::StepTime;  // s
// Doors swing to 96% of their wider limit, so they stop short of it.
constexpr float kOpeningFraction = 0.96f;

// A limit of zero is refused because the opening angle derived from it would be zero as well.
bool IsDoor(const Joint& joint) {
    return joint.Host().Get<ZELK_DetachablePart>() && joint.Host().Get<RigidBody>() && joint.Connected() &&
           DrivenHinge::WiderLimit(joint) != 0 && joint.angularX == Joint::Motion::Locked;
}

}

// Set-up

void MinibusSampleBoarding::OnStart() {
    if (const std::string problem = FindProblem(); !problem.empty()) {
        WarnOfSetUp("Minibus Sample Boarding", *this, problem + " The route uses the plain dwell without passengers.");
        return SetEnabled(false);
    }
    const auto hingeOf = [](const Joint& door) {
        return DoorHinge{DrivenHinge(door.Host()), kOpeningFraction * DrivenHinge::WiderLimit(door)};
    };
    left = hingeOf(*leftDoor);
    right = hingeOf(*rightDoor);
    minibus = challenge->Vehicle();
    // Passengers come before the callbacks, which read the groups to work out the timetable.
    CreatePassengers();
    AttachPresentation();
}

// Returns the first problem found, or an empty text. Later set-up relies on it: stops are used
// without a null check, and a passenger's index picks his seat, so no group may outnumber the
// seats.
std::string MinibusSampleBoarding::FindProblem() const {
    if (!challenge) return "Challenge is not assigned. Assign the Minibus Route Challenge of the sample route.";
    if (!challenge->Vehicle())
        return "the challenge has no Vehicle when Play starts. Assign the Rozovov Arezada to Vehicle on the challenge.";
    if (!leftDoor || !rightDoor)
        return "Left Door or Right Door is not assigned. Assign the hinge joints of Door_Rear_L and Door_Rear_R on the Rozovov Arezada.";
    if (styles.empty()) return "Styles is empty. Add at least one passenger style.";
    for (std::size_t i = 0; i < styles.size(); ++i)
        if (!styles[i].Ready())
            return "Styles element " + ToText(i) + " needs a Model, the Idle, Walk, Step and Seated clips and a Scale above zero.";
    if (!IsDoor(*leftDoor) || !IsDoor(*rightDoor))
        return std::string(IsDoor(*leftDoor) ? "Right Door" : "Left Door") +
               " needs a ZELK_DetachablePart, a rigid body, a connected body, a locked angular X motion and angular X limits. Enable "
               "lockAtStart on the detachable part.";
    for (int i = 0; i < challenge->StopCount(); ++i) {
        const MinibusRouteStop* const stop = challenge->GetStop(i);
        if (!stop) return "Stops element " + ToText(i) + " on the challenge is empty. Assign every stop.";
        if (const auto seats = std::ssize(Seats); stop->Passengers() > seats)
            return "stop '" + stop->StopName() + "' has " + ToText(stop->Passengers()) + " Passengers. The Rozovov Arezada sample has " +
                   ToText(seats) + " seats. Set Passengers to " + ToText(seats) + " or fewer.";
    }
    return {};
}

void MinibusSampleBoarding::CreatePassengers() {
    // Runs on across stops, so styles keep rotating. With two styles and three passengers a stop,
    // the second stop begins with the second style.
    std::size_t count = 0;
    for (int stop = 0; stop < challenge->StopCount(); ++stop) {
        // A stop without passengers gets an empty group too, which keeps group and stop indices
        // equal.
        std::vector<Passenger>& group = groups.emplace_back();
        for (int i = 0; i < challenge->GetStop(stop)->Passengers(); ++i)
            group.emplace_back(Host(), "Stop " + ToText(stop + 1) + " Passenger " + ToText(i + 1), styles[count++ % styles.size()], i);
    }
}

// OnDisable takes the callbacks back, so they never outlive this component.
void MinibusSampleBoarding::AttachPresentation() {
    // A presentation that is already there is left in place. attached then stays false, so
    // OnDisable does not remove callbacks that belong to another.
    if (!challenge || challenge->BoardingPresentationDuration) return;
    challenge->BoardingPresentationDuration = [this](const MinibusRouteStop&) { return RequiredDwell(); };
    challenge->BoardingPresentationComplete = [this](const MinibusRouteStop& stop) { return BoardingComplete(stop); };
    attached = true;
}

void MinibusSampleBoarding::OnEnable() {
    // Groups are empty until OnStart has succeeded, so this serves a later enabling.
    if (!groups.empty()) AttachPresentation();
}

void MinibusSampleBoarding::OnDisable() {
    if (std::exchange(attached, false) && challenge) {
        challenge->BoardingPresentationDuration = nullptr;
        challenge->BoardingPresentationComplete = nullptr;
    }
    SnapDoorsShut();
    HidePassengers();
}

// The timetable of a stop

// For the whole group of a stop, in or out.
float MinibusSampleBoarding::TimeToPass(int stopIndex) const {
    if (stopIndex < 0 || stopIndex >= std::ssize(groups) || groups[stopIndex].empty()) return 0;
    // The first passenger sets off at once and each other one an interval later: three need two
    // intervals plus one travel time.
    return PassengerInterval * static_cast<float>(groups[stopIndex].size() - 1) + kTravelTime;
}

// Boarding waits until the previous stop's group is out. At the first stop the index is -1, which
// adds nothing.
float MinibusSampleBoarding::BoardStart(int stopIndex) const { return DoorOpeningTime + TimeToPass(stopIndex - 1); }

// When the last passenger has finished moving, even if people only get off. Zero means that nobody
// moves, and the doors then stay shut.
float MinibusSampleBoarding::LastEntry(int stopIndex) const {
    const float end = BoardStart(stopIndex) + TimeToPass(stopIndex);
    return stopIndex < std::ssize(groups) && end > DoorOpeningTime ? end : 0;
}

bool MinibusSampleBoarding::ServesMinibus() const { return challenge && minibus && challenge->Vehicle() == minibus.get(); }

// Zero leaves the challenge with its plain duration, since it takes the longer of the two.
float MinibusSampleBoarding::RequiredDwell() const {
    const float lastEntry = ServesMinibus() && DoorsWork() ? LastEntry(challenge->StopsServed()) : 0;
    return lastEntry > 0 ? lastEntry + DoorClosingTime : 0;
}

bool MinibusSampleBoarding::BoardingComplete(const MinibusRouteStop& stop) const {
    // Without the right bus or working doors nothing can be shown, so the route must not be kept
    // waiting.
    if (!ServesMinibus() || !DoorsWork()) return true;
    return visualPassengersBoarded == stop.Passengers() && left.hinge.IsLatched() && right.hinge.IsLatched();
}

// The frame

void MinibusSampleBoarding::OnLateFrame() {
    if (groups.empty() || !challenge) return;
    const int served = challenge->StopsServed();
    // Fewer stops served than in the last frame means that the route was reset.
    if (served < std::exchange(previousStopsServed, served)) SnapDoorsShut();

    const bool shown = ServesMinibus() && !ZELK::IsReplayActive();
    const bool boarding = shown && challenge->ActiveAndEnabled() && challenge->State() == MinibusRouteState::Boarding && DoorsWork();
    // Outside boarding the clock reads zero, which shuts the doors and puts a half-boarded group
    // back on the curb.
    const float dwell = boarding ? challenge->DwellSeconds() : 0;
    for (DoorHinge* door : {&left, &right}) door->SetOpen(dwell > 0 && dwell < LastEntry(served));

    // Counted afresh in each frame by ShowWaiting; otherwise the same riders would add up from
    // frame to frame.
    visualPassengersBoarded = 0;
    if (shown) ShowPassengers(dwell);
    else HidePassengers();
}

void MinibusSampleBoarding::DoorHinge::SetOpen(bool open) {
    if (!hinge.CanOperate()) return;
    if (open) return hinge.SwingTo(openingAngle);
    // Repeated in each frame until the door has settled and latches, which BoardingComplete waits
    // for.
    hinge.SwingShut();
    hinge.LatchIfSettled();
}

void MinibusSampleBoarding::SnapDoorsShut() {
    left.hinge.SnapShut();
    right.hinge.SnapShut();
}

void MinibusSampleBoarding::HidePassengers() {
    for (std::vector<Passenger>& group : groups)
        for (Passenger& passenger : group) passenger.Hide();
}

// Everybody rides for one stop; those of the last one stay aboard.
void MinibusSampleBoarding::ShowPassengers(float dwell) {
    const int current = challenge->StopsServed();
    for (int stop = 0; stop < std::ssize(groups); ++stop)
        for (int i = 0; i < std::ssize(groups[stop]); ++i) {
            const float sinceTurn = dwell - PassengerInterval * static_cast<float>(i);
            // With two stops served, group 2 boards by the clock and later groups wait at 0. Group
            // 1 gets off, and group 0, given the full travel time, stands where it got off.
            if (stop >= current) ShowWaiting(stop, i, stop == current ? sinceTurn - BoardStart(current) : 0);
            else ShowLeaving(stop, i, stop == current - 1 ? sinceTurn - DoorOpeningTime : kTravelTime);
        }
}

void MinibusSampleBoarding::ShowWaiting(int stopIndex, int index, float elapsed) {
    Passenger& passenger = groups[stopIndex][index];
    const MinibusRouteStop* const stop = challenge->GetStop(stopIndex);
    if (!stop) return passenger.Hide();
    const SceneObject &bus = minibus->Host(), &bay = stop->Host();
    const Vector3 curb = Passenger::CurbPoint(bay, index, false);
    if (elapsed <= 0) return passenger.Wait(curb, Facing(-bay.Right()), bus.Position());
    if (elapsed < kTravelTime) return passenger.Travel(bus, bay, curb, elapsed, false);
    passenger.Sit(bus, Seats[index]);
    // Counts the current stop's riders alone, as groups of later stops are passed an elapsed time
    // of 0.
    ++visualPassengersBoarded;
}

void MinibusSampleBoarding::ShowLeaving(int stopIndex, int index, float elapsed) {
    Passenger& passenger = groups[stopIndex][index];
    const SceneObject& bus = minibus->Host();
    // Comes before the next stop is looked up: the last group has none and would be hidden instead
    // of staying seated.
    if (elapsed <= 0) return passenger.Sit(bus, Seats[index]);
    const MinibusRouteStop* const stop = challenge->GetStop(stopIndex + 1);
    if (!stop) return passenger.Hide();
    const Vector3 curb = Passenger::CurbPoint(stop->Host(), index, true);
    if (elapsed < kTravelTime) passenger.Travel(bus, stop->Host(), curb, elapsed, true);
    else passenger.Wait(curb, stop->Host().Rotation(), bus.Position());
}

}
