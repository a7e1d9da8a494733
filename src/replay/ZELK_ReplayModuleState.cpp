/*
 * Saves and restores the state records of a vehicle's modules. Of and Restore share one walk,
 * EachRecord, which pairs each record with its module and hands both to a visitor that copies one
 * way or the other. A module added to the walk is therefore covered in both directions.
 */
#include "replay/ZELK_ReplayModuleState.h"

#include <algorithm>
#include <type_traits>

#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/car/ZELK_OtherAddons.h"
#include "vehicle/drivetrain/ZELK_Axles.h"

namespace {

// Each record with the module that it is of, which the vehicle may lack
template <class State, class Visit>
void EachRecord(State& state, ZELK_CarController& car, Visit visit) {
    visit(state.lamps, car.Lights());
    visit(state.engine, car.Engine());
    visit(state.clutch, car.Clutch());
    visit(state.gear, car.Gearbox());
    visit(state.fuel, car.Addon(&ZELK_OtherAddons::FuelTank));
    visit(state.nitrous, car.Addon(&ZELK_OtherAddons::Nos));
    visit(state.consequences, car.DamageMechanics());
    visit(state.esp, car.Stability());
    visit(state.driver, car.Addon(&ZELK_OtherAddons::AI));

    const auto eachOf = [&](auto& records, const auto& modules) {
        // The shorter of the two lists sets the end: four wheels leave the last four of eight
        // records at their defaults, and wheels beyond the eighth aren't recorded.
        for (std::size_t i = 0; i < std::min(modules.size(), records.size()); ++i) visit(records[i], modules[i].get());
    };
    if (ZELK_Axles* const axles = car.AxleManager()) eachOf(state.axles, axles->Axles());
    eachOf(state.wheels, car.AllWheelColliders());
}

template <class Record>
void GiveBack(const Record& record, std::type_identity_t<Record>& module) {
    // The parameter type is deduced from the record alone, so the module arrives as its base and
    // just that part is overwritten.
    module = record;
}

// Chosen over the template for wheels, which take their state back through a method of their own.
void GiveBack(const ZELK_WheelCondition& state, ZELK_WheelCollider& wheel) { wheel.RestoreState(state); }

}

ZELK_ReplayModuleState ZELK_ReplayModuleState::Of(ZELK_CarController& car) {
    ZELK_ReplayModuleState state;
    EachRecord(state, car, [](auto& record, const auto* module) {
        // Assigning the module to its base type copies the record part and leaves the rest behind.
        if (module) record = *module;
    });
    return state;
}

void ZELK_ReplayModuleState::Restore(ZELK_CarController& car) const {
    EachRecord(*this, car, [](const auto& record, auto* module) {
        if (module) GiveBack(record, *module);
    });
}
