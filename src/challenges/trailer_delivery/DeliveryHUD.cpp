/*
 * Shows the current instruction of a trailer delivery, with the held time while the rig must stand
 * still. OnFrame polls the challenge and rewrites the text only when the instruction or the
 * displayed tenth changes. Retry puts car and trailer back at their spawns if it can, then starts
 * the delivery again.
 */
#include "challenges/trailer_delivery/DeliveryHUD.h"

#include "challenges/SetUpWarning.h"
#include "engine/core/Strings.h"
#include "ui/Widgets.h"
#include "vehicle/ZELK.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/trailer/ZELK_TrailerController.h"

using namespace engine;

namespace QuorvanGames::Wendmoor::TrailerDelivery {

using enum DeliveryInstruction;
using Outcome = WendmoorTaskNotification::Outcome;

constexpr std::string_view kLabel = "Delivery HUD";

void DeliveryHUD::OnCreate() {
    if (!challenge) {
        WarnOfSetUp(kLabel, *this, "Challenge is not assigned. Drag the Trailer Delivery from the Hierarchy to Challenge.");
        widgets::Write(readout, kAssignChallenge);
    }
    if (!readout) WarnOfSetUp(kLabel, *this, "Readout is not assigned. Assign the instruction Text to Readout.");
    // The negations turn both references into booleans, which differ when exactly one is assigned.
    if (!towRetrySpawn != !trailerRetrySpawn)
        WarnOfSetUp(kLabel, *this,
                    "only one Retry Spawn is assigned, so Retry does not move the vehicles. Assign both Tow Retry Spawn and Trailer "
                    "Retry Spawn, or clear both.");
}

void DeliveryHUD::OnStart() { WarnWithoutEventSystem(kLabel, *this); }

void DeliveryHUD::OnFrame() {
    if (!challenge || !readout) return;
    const DeliveryInstruction instruction = challenge->Instruction();
    // Held time matters only during Hold. It is 0 otherwise, so it cannot cause a rewrite under
    // another instruction.
    const int tenths = instruction == Hold ? static_cast<int>(challenge->HeldSeconds() * 10) : 0;
    if (instruction == displayed && tenths == displayedHoldTenths) return;
    // Stored before Words() is called, which reads both values from here.
    displayed = instruction;
    displayedHoldTenths = tenths;

    const Outcome outcome = instruction == Complete ? Outcome::Success : Outcome::None;
    if (resultNotification) resultNotification->SetResult(outcome, "Trailer delivered.");
    readout->Set(WendmoorTaskNotification::FormatFor(*readout, Words(), outcome));
}

std::string DeliveryHUD::Words() const {
    switch (*displayed) {
        case Hitch: return hitchInstruction;
        case ExitBay: return "Pull forward out of the bay, then reverse in.";
        case EnterBay: return "Reverse until the trailer is fully inside the bay.";
        case Align: return "Point the trailer front in the bay's marked direction.";
        case Stop: return "Stop both the tow car and trailer.";
        case Hold:
            // Uses the stored tenths, so the text agrees with the value that triggered the write:
            // 1.27 s held is stored as 12 and reads 1.2.
            return "Hold position   " + ToText(displayedHoldTenths / 10.0, "0.0") + " / " + ToText(challenge->holdDuration, "0.##") + " s";
        case Complete: return "DELIVERY COMPLETE";
        default: return "Ready for delivery";
    }
}

void DeliveryHUD::Retry() {
    if (!challenge) return;
    // With a spawn missing or during a replay, the vehicles stay where they are and only the
    // delivery starts again.
    if (towRetrySpawn && trailerRetrySpawn && !ZELK::IsReplayActive()) ResetRig();
    challenge->StartDelivery();
}

void DeliveryHUD::ResetRig() {
    ZELK_CarController* const car = challenge->TowVehicle();
    ZELK_TrailerController* const trailer = challenge->Trailer();
    // Everything is checked before the first change, so the car is not moved without its trailer.
    if (!car || !trailer || !car->Host().InScene() || !trailer->Host().InScene() || !trailer->Rigid()) return;
    // Car and trailer are placed one after the other, so the hitch is released first. The towed
    // trailer may be another than the challenge's; it is then detached but not moved.
    if (ZELK_TrailerController* towed = car->ConnectedTrailer()) towed->DetachTrailer();
    ZELK::Transport(car, towRetrySpawn->Position(), towRetrySpawn->Rotation());
    ZELK_SceneManager::TeleportRigidbody(trailer->Rigid(), trailerRetrySpawn->Position(), trailerRetrySpawn->Rotation(), true);
}

}
