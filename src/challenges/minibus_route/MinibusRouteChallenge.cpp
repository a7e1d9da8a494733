/*
 * Runs a bus route from the physics step. Each step scores the ride, works out a state from the
 * bus's pose and speed in the current bay, and lets dwell time grow while that state is Boarding.
 * The count of served stops doubles as the index of the current one, so serving a stop moves the
 * route on. Control taken from the driver for boarding is handed back when boarding breaks off,
 * the stop is served, or the route is reset or disabled.
 */
#include "challenges/minibus_route/MinibusRouteChallenge.h"

#include <utility>

#include "challenges/SetUpWarning.h"
#include "engine/core/Strings.h"
#include "engine/core/Time.h"
#include "engine/physics/RigidBody.h"
#include "vehicle/ZELK.h"
#include "vehicle/car/ZELK_CarController.h"

using namespace engine;

namespace QuorvanGames::Wendmoor::MinibusRoute {

using enum MinibusRouteState;

constexpr std::string_view kLabel = "Minibus Route Challenge";

// Set-up

ZELK_CarController* MinibusRouteChallenge::Vehicle() const { return vehicle.get(); }

// Assigning the same bus again keeps the progress. For another one the reset still releases the
// old bus, because boardingVehicle remembers it apart from vehicle.
void MinibusRouteChallenge::SetVehicle(ZELK_CarController* bus) {
    if (bus == vehicle.get()) return;
    vehicle = bus;
    CaptureStartPose();
    ResetRoute();
}

void MinibusRouteChallenge::OnCreate() {
    CaptureStartPose();
    ResetRoute();
    WarnAboutSetup();
}

// No further step would give control back, so it happens here. Stops served and score are kept.
void MinibusRouteChallenge::OnDisable() {
    RestoreVehicleControl();
    Interrupt();
}

void MinibusRouteChallenge::CaptureStartPose() {
    if (!vehicle) return;
    startPosition = vehicle->Host().Position();
    startRotation = vehicle->Host().Rotation();
}

void MinibusRouteChallenge::ResetRoute() {
    RestoreVehicleControl();
    Interrupt();
    stopsServed = passengersBoarded = 0;
    comfortScore = 100;
    // Worked out only at a reset, so a later change to the list of stops needs another reset to be
    // judged.
    validRoute = HasDistinctStops();
    state = validRoute && vehicle && vehicle->Rigid() ? Approach : Unavailable;
}

void MinibusRouteChallenge::Retry() {
    if (ZELK::IsReplayActive() || !vehicle || !vehicle->Host().InScene() || !vehicle->Rigid()) return;
    ZELK::Transport(vehicle.get(), retryPoint ? retryPoint->Position() : startPosition, retryPoint ? retryPoint->Rotation() : startRotation,
                    true);
    // Comes after the move, so that the jump is not measured as acceleration: the reset drops the
    // last motion sample.
    ResetRoute();
}

bool MinibusRouteChallenge::IsListedBefore(int index) const {
    for (int earlier = 0; earlier < index; ++earlier)
        if (GetStop(earlier) == GetStop(index)) return true;
    return false;
}

// An empty list, an empty element or a repeated stop makes the whole route unavailable. The empty
// element is tested first, so two of them are not compared as a repeat.
bool MinibusRouteChallenge::HasDistinctStops() const {
    for (int i = 0; i < StopCount(); ++i)
        if (!stops[i] || IsListedBefore(i)) return false;
    return !stops.empty();
}

void MinibusRouteChallenge::WarnAboutSetup() const {
    const auto warn = [this](const std::string& problem) { WarnOfSetUp(kLabel, *this, problem); };
    if (stops.empty()) warn("Stops is empty. Add each Minibus Route Stop in route order.");
    for (int i = 0; i < StopCount(); ++i) {
        const MinibusRouteStop* const stop = GetStop(i);
        if (!stop) warn("Stops element " + ToText(i) + " is empty. Assign a Minibus Route Stop or remove the element.");
        else if (IsListedBefore(i)) warn("Stops lists '" + stop->Host().name + "' more than once. Assign each stop once.");
        else if (!stop->Contains(stop->Host().Position(), stop->Host().Rotation(), Footprint()))
            warn("stop '" + stop->StopName() + "' is smaller than Vehicle Footprint (" + ToText(Footprint().x, "0.##") + " x " +
                 ToText(Footprint().y, "0.##") +
                 " m). Increase Size X and Z on the stop, or set Vehicle Footprint to the vehicle width and length.");
    }
}

void MinibusRouteChallenge::WarnAboutVehicle() const {
    if (!vehicle) WarnOfSetUp(kLabel, *this, kNoVehicle);
    else if (!vehicle->Host().InScene()) WarnOfSetUp(kLabel, *this, kTemplateVehicle);
}

// The step

void MinibusRouteChallenge::OnPhysicsStep() {
    // Checked once, at the first step and not in OnCreate, so a bus assigned in between causes no
    // warning.
    if (!std::exchange(vehicleChecked, true)) WarnAboutVehicle();
    if (state == Complete) return;
    if (!IsAvailable()) {
        state = Unavailable;
        if (!ZELK::IsReplayActive()) RestoreVehicleControl();
        return Interrupt();
    }
    // Control is left as it is during a replay. The first step afterwards either goes on boarding
    // or releases the bus.
    if (ZELK::IsReplayActive()) {
        state = Approach;
        return Interrupt();
    }

    const RigidBody& body = *vehicle->Rigid();
    // Speed is taken along the level heading and without sign, so slowing down in reverse counts
    // as braking too.
    const Vector3 velocity = body.Velocity(), levelForward = NormalizedOrZero(ProjectOntoPlane(body.Rotation() * kForward, kUp));
    SampleComfort(body.Position(), glm::length(velocity), std::abs(glm::dot(velocity, levelForward)), Time::Delta());

    state = GetBoardingState(*CurrentStop(), body);
    if (state == Boarding) return Board(*CurrentStop(), Time::Delta());
    // Any step outside Boarding clears the wait: a bus that rolls too fast or leaves the bay must
    // start its dwell again.
    RestoreVehicleControl();
    dwellSeconds = 0;
}

bool MinibusRouteChallenge::IsAvailable() const {
    return validRoute && vehicle && vehicle->ActiveAndEnabled() && vehicle->Rigid() && CurrentStop() && CurrentStop()->ActiveAndEnabled();
}

// Forgets the last motion sample, so the next one only sets a new baseline and no acceleration is
// computed across the gap. Score and stops served stay.
void MinibusRouteChallenge::Interrupt() {
    hasMotionSample = false;
    filteredAcceleration = dwellSeconds = 0;
}

void MinibusRouteChallenge::SampleComfort(Vector3 position, float speed, float longitudinalSpeed, float dt) {
    constexpr float kTimeConstant = 0.35f;  // s, of the low-pass
    constexpr float kPenalty = 7;           // points a second for each m/s2 too much
    constexpr float kLeastJump = 0.5f;      // m in a step that tell of a teleport
    // Twice the distance expected in a step, but at least 0.5 m, counts as a teleport. At 20 m/s
    // and 0.02 s the limit is 0.8 m, against 0.4 m of normal travel.
    if (hasMotionSample && glm::distance(position, previousPosition) > std::max(kLeastJump, 2 * speed * dt)) Interrupt();
    if (hasMotionSample) {
        // The exponential factor makes the smoothing depend on time and not on the step length. At
        // 0.02 s it is about 0.056, so a sudden 5 m/s2 first shows as about 0.28.
        filteredAcceleration += (1 - std::exp(-dt / kTimeConstant)) * ((longitudinalSpeed - previousSpeed) / dt - filteredAcceleration);
        // Braking is negative acceleration, hence the changed sign. With a limit of 1.8, a
        // filtered -2.8 gives an excess of 1, which costs 7 * 1 * 0.02 = 0.14 points in a step of
        // 0.02 s.
        const float excess = std::max({filteredAcceleration - comfortableAcceleration, -filteredAcceleration - comfortableBraking, 0.0f});
        comfortScore = std::max(comfortScore - kPenalty * excess * dt, 0.0f);
    }
    previousPosition = position;
    previousSpeed = longitudinalSpeed;
    hasMotionSample = true;
}

// The order decides what the driver is told first: get in, then line up, then stop. A bus facing
// backwards can pass the footprint test, which is symmetrical, so heading needs its own.
MinibusRouteState MinibusRouteChallenge::GetBoardingState(const MinibusRouteStop& stop, const RigidBody& body) const {
    constexpr float kLeastUpright = 0.8f;  // cosine
    const Quaternion rotation = body.Rotation();
    if (!stop.Contains(body.Position(), rotation, Footprint())) return Approach;
    if (AngleBetween(rotation * kForward, stop.Host().Forward()) > headingTolerance) return AlignForward;
    if (glm::dot(rotation * kUp, stop.Host().Up()) < kLeastUpright) return AlignForward;
    return glm::length(body.Velocity()) * kKphPerMps <= stopSpeedTolerance ? Boarding : StopVehicle;
}

float MinibusRouteChallenge::DwellDuration() const {
    constexpr float kShortest = 0.02f;  // s
    const MinibusRouteStop* const stop = CurrentStop();
    const float plain = stop && stop->dwellOverride > 0 ? stop->dwellOverride : dwellDuration;
    // The longest wins: a plain 2 s with a presentation of 9 s gives 9, and a presentation of 0
    // leaves the 2. The floor covers a duration of zero or less.
    return std::max({plain, stop && BoardingPresentationDuration ? BoardingPresentationDuration(*stop) : 0, kShortest});
}

void MinibusRouteChallenge::Board(const MinibusRouteStop& stop, float dt) {
    constexpr float kRounding = 0.0001f;  // s
    TakeVehicleControl();
    const float duration = DwellDuration();
    // Capped, so the clock rests at the full duration while the presentation is still unfinished.
    dwellSeconds = std::min(dwellSeconds + dt, duration);
    // The tolerance saves an extra step when the sum of many small steps ends just short of the
    // duration.
    if (dwellSeconds + kRounding >= duration && (!BoardingPresentationComplete || BoardingPresentationComplete(stop))) Serve(stop);
}

void MinibusRouteChallenge::Serve(const MinibusRouteStop& stop) {
    dwellSeconds = 0;
    passengersBoarded += stop.Passengers();
    state = ++stopsServed == StopCount() ? Complete : Approach;
    RestoreVehicleControl();
    // Raised last, when the state is final and control is back, so a listener that resets the
    // route is not overwritten here.
    if (state == Complete) onRouteCompleted.Raise();
}

void MinibusRouteChallenge::TakeVehicleControl() {
    // Control is held once for each boarding, to match the single release, while canControl is
    // cleared again at every step.
    if (boardingVehicle.get() != vehicle.get()) {
        RestoreVehicleControl();
        boardingVehicle = vehicle;
        vehicle->HoldControl();
    }
    vehicle->canControl = false;
}

void MinibusRouteChallenge::RestoreVehicleControl() {
    if (boardingVehicle) boardingVehicle->ReleaseControl();
    boardingVehicle = nullptr;
}

}
