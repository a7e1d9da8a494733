/*
 * Moves the part along the car's up by the engine's current vibration, and puts it back when
 * disabled.
 */
#include "effects/particles/ZELK_ExhaustVibration.h"

#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/drivetrain/ZELK_Engine.h"

using namespace engine;

void ZELK_ExhaustVibration::OnEnable() {
    ZELK_Component::OnEnable();
    ZELK_CarController* const car = CarController();
    const Vector3 up = car ? car->Host().Up() : kUp;
    restPosition = Host().LocalPosition();
    localDirection = Host().Parent() ? Host().Parent()->DirectionToLocal(up) : up;
    engine = car ? car->Engine() : nullptr;
}

void ZELK_ExhaustVibration::OnLateFrame() {
    // Counted from the rest position rather than added to the last one, so the shaking cannot make
    // the part drift.
    Host().SetLocalPosition(restPosition + localDirection * (engine ? amplitude * engine->EngineVibration() : 0));
}

void ZELK_ExhaustVibration::OnDisable() {
    Host().SetLocalPosition(restPosition);
    ZELK_Component::OnDisable();
}
