#include "effects/rig/ZELK_Regrip.h"

#include <algorithm>
#include <cmath>

#include "engine/math/Scalar.h"

using namespace engine;

namespace {

constexpr float kLeftCenter = -26, kRightCenter = 26, kCarryLimit = 38;  // the wheel carries a hand so far to both sides of its centre
constexpr float kTransferArc = 44;                                       // that the wheel turns during a flight
constexpr float kFlightArc = 120;                                        // that the hand goes back on the rim meanwhile
constexpr float kShortestFlight = 0.1f;                                  // s
constexpr float kOpeningShare = 0.28f;                                   // of a flight, and as much for closing
constexpr float kMinimumRelease = 0.4f;                                  // from which a hand has let go
constexpr float kOpenTime = 0.06f, kCloseTime = 0.1f;                    // s, of a hand that lands early
constexpr float kStillSpeed = 5, kStillTime = 0.16f;                     // degrees/s, s: the wheel stands
constexpr float kLeastTravel = 0.001f, kStraight = 0.1f;
constexpr float kHomingSpeed = 120;  // degrees/s of the hands on a wheel that stands straight

// Perlin's smootherstep
float Ease(float t) { return t * t * t * (t * (6 * t - 15) + 10); }

// A hand that is beyond the limit already does not jump back.
float CarryGrip(float arc, float travel, float center) {
    return Clamp(arc + travel, std::min(arc, center - kCarryLimit), std::max(arc, center + kCarryLimit));
}

}

void ZELK_Regrip::Update(float sweep, float wheelSpeed, bool shifting, float dt) {
    const float travel = sweep - previousSweep;
    previousSweep = sweep;
    const bool turning = wheelSpeed > kStillSpeed;
    stillTime = turning ? 0 : std::min(stillTime + dt, kStillTime);
    const bool still = stillTime >= kStillTime;

    const Hand flying = landing ? Hand::None : activeHand;
    if (flying != Hand::Left) leftArc = CarryGrip(leftArc, travel, kLeftCenter);
    if (flying != Hand::Right) rightArc = CarryGrip(rightArc, travel, kRightCenter);

    if (activeHand != Hand::None) {
        landing = landing || travel * transferDirection < -kLeastTravel || still || shifting;
        return landing ? Land(shifting, dt) : Fly(travel, dt);
    }
    if (still && std::abs(sweep) < kStraight)
        for (float* arc : {&leftArc, &rightArc}) *arc = StepTo(*arc, 0, kHomingSpeed * dt);
    if (turning && !shifting && std::abs(travel) >= kLeastTravel) TakeOff(travel);
}

void ZELK_Regrip::TakeOff(float travel) {
    carrySinceLanding += std::abs(travel);
    if (carrySinceLanding < kLeastCarry) return;

    const float direction = travel < 0 ? -1 : 1;
    const bool left = lastHand != Hand::Left && direction * (leftArc - kLeftCenter) >= kCarryLimit;
    const bool right = lastHand != Hand::Right && direction * (rightArc - kRightCenter) >= kCarryLimit;
    if (!left && !right) return;

    activeHand = right && (!left || direction < 0) ? Hand::Right : Hand::Left;
    transferDirection = direction;
    transferStart = ActiveArc();
    transferProgress = 0;
    landing = false;
}

// A flight goes on only while the wheel turns.
void ZELK_Regrip::Fly(float travel, float dt) {
    const float p = transferProgress = std::min(1.0f, transferProgress + std::min(std::abs(travel) / kTransferArc, dt / kShortestFlight));
    ActiveArc() = transferStart + transferDirection * (kTransferArc * p - kFlightArc * Ease(p));
    transferOpen = Ease(Clamp01(std::min(p, 1 - p) / kOpeningShare));
    if (transferOpen >= kMinimumRelease) lastHand = activeHand;
    if (p >= 1) CloseGrip();
}

// A hand that has begun to open is seen to let go before it closes.
void ZELK_Regrip::Land(bool shifting, float dt) {
    if (transferOpen > 0 && lastHand != activeHand && !shifting) {
        transferOpen = StepTo(transferOpen, kMinimumRelease, dt / kOpenTime);
        if (transferOpen >= kMinimumRelease) lastHand = activeHand;
        return;
    }
    if (transferOpen > 0) lastHand = activeHand;
    transferOpen = StepTo(transferOpen, 0, dt / kCloseTime);
    if (transferOpen <= 0) CloseGrip();
}

void ZELK_Regrip::CloseGrip() {
    activeHand = Hand::None;
    carrySinceLanding = 0;
}
