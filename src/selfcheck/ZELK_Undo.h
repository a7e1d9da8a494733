// Notes what a probe changes in the running game, and puts it back, the last change first. As a local of a routine it does so
// however the routine ends: at its end, by an exception, or stopped in one of its waits.
//
//     ZELK_Undo undo;
//     undo.Set(Time::scale, 0.2f);
//     undo.Set(car, &ZELK_CarController::canControl, false);
//     undo.SetEnabled(crashCamera, false);
#pragma once

#include <functional>
#include <type_traits>
#include <utility>
#include <vector>

#include "engine/core/Component.h"

class ZELK_Camera;
class ZELK_CarController;
class ZELK_Gearbox;
class ZELK_Input;

class ZELK_Undo {
public:
    ZELK_Undo() = default;
    ZELK_Undo(const ZELK_Undo&) = delete;
    ~ZELK_Undo() { Restore(); }

    void Add(std::function<void()> putBack) { steps.push_back(std::move(putBack)); }
    void Restore();  // what a step throws is logged, and the others still run

    // A variable that outlives the scene. After Keep it may be written freely.
    template <class T>
    void Keep(T& variable) {
        Add([&variable, was = variable] { variable = was; });
    }
    template <class T>
    void Set(T& variable, std::type_identity_t<T> value) {
        Keep(variable);
        variable = std::move(value);
    }

    // A field of a component, which may be gone by the time of the restore
    template <class Owner, class Base, class T>
    void Keep(Owner& owner, T Base::*field) {
        Add([kept = engine::Ref<Owner>(&owner), field, was = owner.*field] {
            if (kept) (*kept).*field = was;
        });
    }
    template <class Owner, class Base, class T>
    void Set(Owner& owner, T Base::*field, std::type_identity_t<T> value) {
        Keep(owner, field);
        owner.*field = std::move(value);
    }

    // Null is left alone.
    void SetEnabled(engine::Component* component, bool enabled);
    void SetActive(engine::SceneObject* object, bool active);
    void KeepInputs(ZELK_Input* input);        // who drives, and with which record
    void KeepGear(ZELK_Gearbox* gearbox);      // a shift that runs at the restore is given up
    void KeepEngine(ZELK_CarController& car);  // whether it runs
    void KeepMode(ZELK_Camera& camera);

    // An object or component that the probe made: the restore destroys it.
    template <class T>
    T& Own(T& made) {
        Destroy(made);
        return made;
    }

private:
    void Destroy(engine::Object& made);

    std::vector<std::function<void()>> steps;
};
