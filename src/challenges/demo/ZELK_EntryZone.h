#pragma once

#include <vector>

#include "vehicle/base/ZELK_GenericComponent.h"

class ZELK_CarController;

// On a trigger: does something to each vehicle that enters. A vehicle has many colliders: it enters with the first, and is inside
// until the last has left. What a replay shows neither enters nor leaves.
class ZELK_EntryZone : public ZELK_GenericComponent {
public:
    void OnPhysicsStep() override;
    void OnTriggerBegin(engine::Collider& other) override { Notice(other); }
    void OnTriggerStay(engine::Collider& other) override { Notice(other); }

protected:
    virtual void OnEntry(ZELK_CarController& car) = 0;

private:
    struct Visitor {
        engine::Ref<ZELK_CarController> car;
        bool touches = true;  // in the last step
    };
    void Notice(const engine::Collider& other);

    std::vector<Visitor> inside;
};
