// The small car with something to break: a flat panel at its nose, a bonnet on a hinge, a lamp, and the damage module's own values.
#pragma once

#include <functional>

#include "damage/ZELK_Damage.h"
#include "damage/ZELK_DetachablePart.h"
#include "tests/support/SmallCar.h"

struct CrashCar : SmallCar {
    static constexpr engine::Vector3 kNose{0, 0, 2};  // m, the middle of the panel; its vertices are 0.1 m apart

    // It has come to rest and is past its spawn protection. `author` changes the template.
    explicit CrashCar(TestWorld& world, const std::function<void(ZELK_Damage&)>& author = {});

    ZELK_Damage& damage;
    ZELK_DetachablePart& bonnet;

    void Hit(float scaledImpulse, engine::Vector3 localPoint = kNose);  // from straight ahead
    engine::Mesh& Panel() const;
    float DentDepth() const;                                                          // m, of the deepest vertex that is shown
    ZELK_WheelCollider& Wheel(int index) { return *car.AllWheelColliders()[index]; }  // front left, front right, ...
};

std::shared_ptr<engine::Mesh> MakePanel();
void Mechanical(ZELK_Damage& damage);  // an author: wheels move, and the mechanics are on
void SoftBody(ZELK_Damage& damage);    // another: the soft body dents

// Counts what an event of the bus tells.
class EventCount {
public:
    template <class... Args>
    explicit EventCount(engine::Event<Args...>& event) {
        event.Add(owner, [this](Args...) { ++count; });
    }
    int count = 0;

private:
    struct Owner : engine::Object {
    } owner;
};
