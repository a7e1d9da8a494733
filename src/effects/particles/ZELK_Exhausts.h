#pragma once

#include <vector>

#include "vehicle/base/ZELK_Component.h"

class ZELK_Exhaust;

// The manager of a vehicle's exhaust tips, which sit below it.
class ZELK_Exhausts : public ZELK_Component {
public:
    static constexpr int kExecutionOrder = -5;

    const std::vector<engine::Ref<ZELK_Exhaust>>& Exhaust() const { return _exhausts; }  // as found at creation; may hold destroyed ones
    void GetAllExhausts();                                                               // collects them anew, inactive ones too

    void OnCreate() override;

private:
    std::vector<engine::Ref<ZELK_Exhaust>> _exhausts;
};
