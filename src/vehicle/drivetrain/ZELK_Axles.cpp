/*
 * Keeps the list of a vehicle's axles and the tyre deformation module that belongs to it, both
 * looked up on demand and remembered. It can also build a default pair of axles where there are
 * none.
 */
#include "vehicle/drivetrain/ZELK_Axles.h"

#include <algorithm>

#include "damage/tire/ZELK_TireDeformation.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/drivetrain/ZELK_Axle.h"

using engine::Ref;

std::vector<Ref<ZELK_Axle>>& ZELK_Axles::Axles() {
    // Searches only while the list is empty, so an axle that appears later has to come in through
    // Add.
    if (_axles.empty()) Host().Each<ZELK_Axle>([this](ZELK_Axle& axle) { _axles.push_back(&axle); }, engine::Inactive::Include);
    return _axles;
}

void ZELK_Axles::Add(ZELK_Axle& axle) {
    // Fetching the list first runs the search; a bare push into an empty list would keep the other
    // axles from being found.
    std::vector<Ref<ZELK_Axle>>& axles = Axles();
    if (std::ranges::find(axles, &axle) == axles.end()) axles.push_back(&axle);
}

// It may sit on another vehicle's axles after parts were exchanged, so each find is asked whose it is.
ZELK_TireDeformation* ZELK_Axles::TireDeformation() {
    ZELK_CarController* const car = CarController();
    if (!car) return nullptr;
    const auto own = [car](const ZELK_TireDeformation* module) { return module && module->Host().FindAbove<ZELK_CarController>() == car; };
    const auto onChildOf = [&own](const engine::SceneObject& object) -> ZELK_TireDeformation* {
        for (const engine::SceneObject* child : object.Children())
            if (auto* module = child->Get<ZELK_TireDeformation>(); own(module)) return module;
        return nullptr;
    };

    // The remembered module is tested again on each call, and a failed search is repeated on the
    // next one.
    if (own(_tireDeformation.get())) return _tireDeformation.get();
    ZELK_TireDeformation* found = onChildOf(Host());
    if (!found) found = car->Host().Get<ZELK_TireDeformation>();
    if (!found) found = onChildOf(car->Host());
    _tireDeformation = found;
    return found;
}

void ZELK_Axles::CreateAxles() {
    // Forces a new search, so that stale entries do not pass for axles.
    _axles.clear();
    if (!Axles().empty()) return;

    auto& front = Host().AddChild("ZELK_Axle_Front").Add<ZELK_Axle>();
    front.isSteer = front.isBrake = true;

    auto& rear = Host().AddChild("ZELK_Axle_Rear").Add<ZELK_Axle>();
    rear.isBrake = rear.isHandbrake = true;
    // At full braking the rear gets 3250 N m against 5000 in front.
    rear.brakeMultiplier = 0.65f;

    _axles = {&front, &rear};
}
