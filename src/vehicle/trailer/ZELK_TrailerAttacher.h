#pragma once

#include "vehicle/base/ZELK_Component.h"

namespace engine {
class BoxCollider;
}

class ZELK_TrailerController;

// The coupling of a vehicle, or of a trailer. Where the two touch, the trailer is hitched.
class ZELK_TrailerAttacher : public ZELK_Component {
public:
    engine::Ref<engine::BoxCollider> trigger;
    engine::Ref<ZELK_TrailerController> attachedTrailer;  // on a vehicle: what hangs on it

    ZELK_TrailerController* Trailer();  // that it belongs to; null: it is a vehicle's
    void SetUpForAuthoring();           // the trigger

    void OnTriggerBegin(engine::Collider& other) override;
    void OnDisable() override;  // lets its trailer go

protected:
    bool NeedsVehicle() const override { return false; }
};
