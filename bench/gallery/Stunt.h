/*
 * Sets one vehicle on a wide block of ground and offers the steps from which a filmed manoeuvre is
 * put together. Drive copies the wishes into one shared inputs object, hands it to the car as an
 * override and lets time pass; SpeedUpTo repeats it in short steps. Strip only lets time pass, so
 * it photographs whatever the last Drive has set going.
 */
#pragma once

#include <string>

#include "Gallery.h"
#include "content/scenes/SceneKit.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/control/ZELK_Input.h"
#include "vehicle/control/ZELK_Stability.h"
#include "vehicle/settings/ZELK_Settings.h"
#include "wheels/ZELK_WheelCollider.h"

namespace gallery {

// A studio with one vehicle, which does as it is told, without aids.
struct Stunt : Studio {
    ZELK_CarController& car;
    engine::Shared<ZELK_Inputs> inputs;

    explicit Stunt(content::Vehicle vehicle, content::Ground ground = content::Ground::Asphalt)
        : car(AddVehicle(vehicle, {20, 0.02f, 20})) {
        // The block is 1 high, so its top lies at -0.48 + 0.5 = 0.02, the height at which the car
        // is placed.
        content::SceneKit::AddBlock(Root(), {0, -0.48f, 0}, {1500, 1, 1500}, ground);
        car.ineffectiveBehavior = true;
        ZELK_Services::ZELKSettings().multithreading = false;  // frames come faster here than a task in the background expects
        RunSeconds(0.5f);
        car.Stability()->ESP = car.Stability()->TCS = car.Stability()->ABS = false;
    }

    void Drive(const ZELK_Inputs& wishes, float seconds) {
        *inputs = wishes;
        car.Inputs()->OverrideInputs(inputs);
        car.Inputs()->overrideExternalInputs = true;
        RunSeconds(seconds);
    }

    void SpeedUpTo(float kmh) {
        // It gives up after 300 steps of 0.1 s, that is 30 s, if the car can't reach the speed.
        for (int i = 0; i < 300 && car.speed < kmh; ++i) Drive({.throttleInput = 0.8f}, 0.1f);
    }

    void HeatTyres() {
        for (const engine::Ref<ZELK_WheelCollider>& wheel : car.AllWheelColliders()) wheel->totalWheelTemp = 110;
    }

    void Film(engine::Vector3 from, engine::Vector3 at = {}, float fieldOfView = 40) { Look(car.Host(), from, at, fieldOfView); }

    void Strip(Sheet& sheet, std::string_view label, int pictures, float interval) {
        for (int i = 0; i < pictures; ++i) {
            // Time passes before the first picture, too. Later labels count from the picture
            // before: 0.04 s gives "+ 40 ms".
            RunSeconds(interval);
            sheet.Add(*this, i == 0 ? std::string(label) : "+ " + std::to_string(engine::RoundToInt(1000 * interval)) + " ms");
        }
    }
};

}
