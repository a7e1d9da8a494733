#pragma once

#include "engine/core/Component.h"
#include "vehicle/base/ZELK_Services.h"

class ZELK_CarController;

// What a vehicle introduces itself to when it is created.
class IZELK_Component {
public:
    virtual ~IZELK_Component() = default;
    virtual void Initialize(ZELK_CarController* connectedCarController) = 0;
};

// Base of every module of a vehicle: finds the car controller above it and takes its place there.
// A module that overrides OnCreate, OnEnable or OnDisable calls the one here first.
class ZELK_Component : public engine::Component, public IZELK_Component, public ZELK_Services {
public:
    ZELK_CarController* CarController() {  // null: not below a vehicle
        ZELK_CarController* const car = _carController.get();
        return car ? car : FindCarController();
    }
    void SetCarController(ZELK_CarController* car);

    void Initialize(ZELK_CarController* connectedCarController) override;
    void Register(ZELK_CarController* car);  // takes the vehicle's place for this kind of module

    virtual void Reload() {}  // back to rest, each time the module is switched on or off

    void OnCreate() override;
    void OnEnable() override { Reload(); }
    void OnDisable() override { Reload(); }

protected:
    virtual bool NeedsVehicle() const { return true; }  // false: works, or waits, without one

private:
    ZELK_CarController* FindCarController();

    engine::Ref<ZELK_CarController> _carController;
};
