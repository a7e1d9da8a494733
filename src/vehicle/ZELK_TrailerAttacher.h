#pragma once

#include "vehicle/ZELK_Component.h"

class ZELK_TrailerController;

// The hitch: one on the vehicle, one on the trailer.
class ZELK_TrailerAttacher : public ZELK_Component {
public:
    engine::Ref<ZELK_TrailerController> attachedTrailer;        // on a vehicle: what hangs on it

protected:
    bool NeedsVehicle() const override { return false; }
};
