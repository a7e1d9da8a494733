/*
 * Turns measurements into a delivery state and instruction. Step tests its conditions in a fixed
 * order and passes the first unmet one to Demand, which also clears the hold time, so only
 * consecutive good steps add up.
 */
#include "challenges/trailer_delivery/DeliveryRun.h"

namespace QuorvanGames::Wendmoor::TrailerDelivery {

using enum DeliveryState;
using enum DeliveryInstruction;

void DeliveryRun::Start() {
    leftBay = false;
    Demand(WaitingForHitch, Hitch);
}

bool DeliveryRun::Step(bool hitched, bool inside, bool aligned, bool stopped, double deltaSeconds, float holdDuration) {
    if (!UnderWay()) return false;
    if (!hitched) return Demand(WaitingForHitch, Hitch);
    leftBay |= !inside;
    if (!inside) return Demand(Driving, EnterBay);
    // A trailer hitched inside the bay has to leave it once; losing the hitch later doesn't clear
    // leftBay.
    if (!leftBay) return Demand(Driving, ExitBay);
    if (!aligned) return Demand(Driving, Align);
    if (!stopped) return Demand(Driving, Stop);

    // Summed steps can land a hair below the duration; without this margin that would cost one
    // more step.
    constexpr double kRounding = 1e-6;  // s
    heldSeconds += deltaSeconds;
    const bool done = heldSeconds + kRounding >= holdDuration;
    state = done ? Delivered : Parking;
    instruction = done ? Complete : Hold;
    return done;
}

bool DeliveryRun::Demand(DeliveryState next, DeliveryInstruction what) {
    state = next;
    instruction = what;
    heldSeconds = 0;
    return false;
}

}
