#pragma once

namespace QuorvanGames::Wendmoor::TrailerDelivery {

enum class DeliveryState { Idle, WaitingForHitch, Driving, Parking, Delivered };
enum class DeliveryInstruction { Ready, Hitch, ExitBay, EnterBay, Align, Stop, Hold, Complete };

// The rules of a delivery: hitch the trailer, bring it into the bay from outside, line it up, stop, and hold still.
class DeliveryRun {
public:
    DeliveryState State() const { return state; }
    DeliveryInstruction Instruction() const { return instruction; }
    float HeldSeconds() const { return static_cast<float>(heldSeconds); }
    bool UnderWay() const { return state != DeliveryState::Idle && state != DeliveryState::Delivered; }

    void Start();
    void Reset() { *this = {}; }
    bool Step(bool hitched, bool inside, bool aligned, bool stopped, double deltaSeconds, float holdDuration);  // true: it completes

private:
    bool Demand(DeliveryState next, DeliveryInstruction what);

    DeliveryState state = DeliveryState::Idle;
    DeliveryInstruction instruction = DeliveryInstruction::Ready;
    double heldSeconds = 0;  // without a break
    bool leftBay = false;    // the hitched trailer has been outside
};

}
