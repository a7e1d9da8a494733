#pragma once

#include <vector>

#include "vehicle/base/ZELK_Component.h"

class ZELK_Axle;
class ZELK_TireDeformation;

// The manager of a vehicle's axles, which sit below it.
class ZELK_Axles : public ZELK_Component {
public:
    static constexpr int kExecutionOrder = -5;

    std::vector<engine::Ref<ZELK_Axle>>& Axles();  // collected while it is empty; may hold destroyed ones
    void Add(ZELK_Axle& axle);                     // unless it is known
    ZELK_TireDeformation* TireDeformation();       // null: the vehicle has none
    void CreateAxles();                            // for content: one in front and one behind, unless there are axles

private:
    std::vector<engine::Ref<ZELK_Axle>> _axles;
    engine::Ref<ZELK_TireDeformation> _tireDeformation;
};
