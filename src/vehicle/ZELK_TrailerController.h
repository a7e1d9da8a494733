#pragma once

#include "engine/math/Vector.h"
#include "vehicle/ZELK_GenericComponent.h"

namespace engine {
class RigidBody;
}

class ZELK_CarController;

// A trailer that vehicles can tow.
class ZELK_TrailerController : public ZELK_GenericComponent {
public:
    engine::Ref<ZELK_CarController> carController;              // that tows it
    bool attached = false;

    engine::RigidBody* Rigid();
    void AttachTrailer(ZELK_CarController*) {}
    void DetachTrailer() {}
};
