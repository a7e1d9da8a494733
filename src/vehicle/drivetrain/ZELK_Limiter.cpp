/*
 * Keeps the car near the speed set for its current gear. Each physics step compares the speed with
 * the limit, and the share by which it is over sets both how much fuel is cut and how hard the
 * body is held back.
 */
#include "vehicle/drivetrain/ZELK_Limiter.h"

#include "engine/core/Log.h"
#include "engine/math/Scalar.h"
#include "engine/math/Vector.h"
#include "engine/physics/RigidBody.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/drivetrain/ZELK_Engine.h"
#include "vehicle/drivetrain/ZELK_Gearbox.h"

void ZELK_Limiter::OnPhysicsStep() {
    // Cleared first, so that each early return below leaves it false.
    limitingNow = false;
    ZELK_CarController* const car = CarController();
    ZELK_Gearbox* const gearbox = car ? car->Gearbox() : nullptr;
    ZELK_Engine* const engine = car ? car->Engine() : nullptr;
    if (!gearbox || !engine) return;

    if (autoSet) limitSpeedAtGear = gearbox->TargetSpeeds();
    if (gearbox->currentGear < 0 || gearbox->currentGear >= std::ssize(limitSpeedAtGear)) return;
    const float limit = limitSpeedAtGear[gearbox->currentGear], speed = car->absoluteSpeed();
    if (limit <= 0 || speed <= limit) return;

    limitingNow = true;
    // At a limit of 100 km/h, 101 is half of the band: half of the fuel is left and the push is
    // half of its strength.
    const float over = engine::Fraction(limit, limit + LimitBandKmh, speed);
    engine->LimitFuel(1 - over);
    if (applyDownhillForce) ApplyDownhillForce(over);
}

void ZELK_Limiter::ApplyDownhillForce(float overLimit) {
    // Multiplying by the mass makes the strength an acceleration, equal for light and heavy cars.
    if (engine::RigidBody* body = CarController()->Rigid())
        body->AddForce(-engine::NormalizedOrZero(body->Velocity()) * downhillForceStrength * overLimit * body->mass);
}

void ZELK_Limiter::CreateLimits() {
    ZELK_CarController* const car = CarController();
    if (!car) return;
    if (const ZELK_Gearbox* gearbox = car->Gearbox()) {
        limitSpeedAtGear.assign(gearbox->gearRatios.size(), -1);
    } else {
        engine::Log::Error("No ZELK_Gearbox found on this vehicle. ZELK_Limiter requires a gearbox to limit speed by gear.");
        SetEnabled(false);
    }
}
