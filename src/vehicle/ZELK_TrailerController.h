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
    bool manualSetCameraDistanceAndHeight = false;              // the next two hold for the player's camera while it is towed
    float TPSDistance = 20, TPSHeight = 6;                      // m

    engine::RigidBody* Rigid();
    engine::Vector3 CenterPosition();                           // m, world: the middle of what it shows
    void AttachTrailer(ZELK_CarController*) {}
    void DetachTrailer() {}

private:
    engine::Ref<engine::SceneObject> _centerPosition;
};
